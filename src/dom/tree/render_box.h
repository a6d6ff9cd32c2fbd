// What layout found out about an element, and which style and font it has: two fixed records for every element, kept
// in storages of their own by node number and saved to the cache file as they lie in memory.
#pragma once

#include <algorithm>
#include <cstdint>

#include "core/basic_types.h"

class ldomNode;
enum class LineDirection : uint8_t;

// Indexes into the document's font and style tables; 0 is none.
struct NodeStyleSlot {
    uint16_t fontIndex = 0;
    uint16_t styleIndex = 0;

    bool operator==(const NodeStyleSlot&) const = default;
};

enum BoxFlag : uint16_t {
    kBoxDirectionMask = 0x0007,  // a LineDirection
    kBoxInnerSet = 0x0008,       // the inner box fields hold; the children stand relative to the inner box
    kBoxLaidOut = 0x0010,        // laid out, with its baseline set
    kBoxFloatsHandedOn = 0x0020, // a final block's own floats went to the surrounding flow
    kBoxFloatNodeList = 0x0040,  // the float footprint is a list of nodes, not corner boxes
    kBoxRightFloat = 0x0080,
    kBoxRubyCell = 0x0100,
    kBoxChildrenReordered = 0x0200, // the children don't stand in document order: a re-ordered table, a MathML row
    kBoxPlacedInLine = 0x0400,      // an inline box that a formatted line has placed
    kBoxStretched = 0x0800,         // a stretched MathML operator
    kBoxChildrenStacked = 0x1000,   // see render/block/stacked_children.h
    kBoxSelectorCache = 0x8000,     // before layout: the fields hold what selectors found out
};

// Until an element is laid out, others keep notes in the fields of its box:
// - style/css/selector_cache, while elements are styled: y, height and both overflows, under kBoxSelectorCache. Layout
//   begins by emptying all boxes.
// - render/mathml/formula_twins, in the inline boxes of formulas: height and both overflows.
// - render/block/intrinsic_widths, in inline boxes: the first four of floatFootprint.
// The notes of the last two hold until kBoxLaidOut is set, and exclude each other's fields.
struct ldomRenderBox {
    static constexpr int kMaxFloatNodes = 5;

    int32_t y = 0; // like x, relative to the parent's inner box when it has one, else to its box
    int32_t height = 0;
    int16_t x = 0;
    int16_t width = 0;
    int16_t innerWidth = 0;
    int16_t innerX = 0; // like innerY, relative to this box
    int16_t innerY = 0;
    int16_t baselineOffset = 0;
    int16_t sideSpaceLeft = 0;
    int16_t sideSpaceRight = 0;
    int32_t overflowTop = 0; // how far content reaches above the box
    int32_t overflowBottom = 0;
    uint32_t languageNode = 0; // node index of the element whose language applies
    uint16_t flags = 0;
    uint16_t floatNodeCount = 0;
    int32_t floatFootprint[kMaxFloatNodes] = {}; // node indexes, or corner boxes and side levels
    uint32_t listItemNode = 0;                   // node index of the list item whose marker this box shows

    LineDirection direction() const { return LineDirection(flags & kBoxDirectionMask); }
};
static_assert(sizeof(ldomRenderBox) == 64);

// A working copy of one element's box, written back by flush() and by the destructor when it was changed.
// 16-bit fields keep the low bits of what is set; side spaces and overflows are never negative.
class ldomRenderBoxAccess {
public:
    explicit ldomRenderBoxAccess(const ldomNode* node);
    ~ldomRenderBoxAccess()
    {
        if (_modified)
            storeToNode();
    }
    ldomRenderBoxAccess(const ldomRenderBoxAccess&) = delete;
    ldomRenderBoxAccess& operator=(const ldomRenderBoxAccess&) = delete;

    void flush();  // after writing a change, the next access reads the stored box again
    void reload(); // flushes, and the next access reads the stored box again in any case
    void storeToNode();
    void zeroAll();

    int getX() const { return box().x; }
    int getY() const { return box().y; }
    int getWidth() const { return box().width; }
    int getHeight() const { return box().height; }
    Rect getBoxRect() const { return {getX(), getY(), getX() + getWidth(), getY() + getHeight()}; }
    int getInnerBoxX() const { return box().innerX; }
    int getInnerBoxY() const { return box().innerY; }
    int getInnerBoxWidth() const { return box().innerWidth; }
    int getBaselineOffset() const { return box().baselineOffset; }
    int getSideSpaceLeft() const { return box().sideSpaceLeft; }
    int getSideSpaceRight() const { return box().sideSpaceRight; }
    int getOverflowTop() const { return box().overflowTop; }
    int getOverflowBottom() const { return box().overflowBottom; }
    uint32_t getLanguageNode() const { return box().languageNode; }
    uint32_t getListItemNode() const { return box().listItemNode; }
    uint16_t getBoxFlags() const { return box().flags; }
    bool hasBoxFlag(BoxFlag flag) const { return getBoxFlags() & flag; }
    LineDirection getDirection() const { return box().direction(); }

    void setX(int value) { set(box().x, value); }
    void setY(int value) { set(box().y, value); }
    void setWidth(int value) { set(box().width, value); }
    void setHeight(int value) { set(box().height, value); }
    void setInnerBoxX(int value) { set(box().innerX, value); }
    void setInnerBoxY(int value) { set(box().innerY, value); }
    void setInnerBoxWidth(int value) { set(box().innerWidth, value); }
    void setBaselineOffset(int value) { set(box().baselineOffset, value); }
    void setSideSpaceLeft(int value) { set(box().sideSpaceLeft, std::max(value, 0)); }
    void setSideSpaceRight(int value) { set(box().sideSpaceRight, std::max(value, 0)); }
    void setOverflowTop(int value) { set(box().overflowTop, std::max(value, 0)); }
    void setOverflowBottom(int value) { set(box().overflowBottom, std::max(value, 0)); }
    void setLanguageNode(uint32_t nodeIndex) { set(box().languageNode, nodeIndex); }
    void setListItemNode(uint32_t nodeIndex) { set(box().listItemNode, nodeIndex); }
    void setBoxFlags(int flags) { set(box().flags, flags); }
    void addDirection(LineDirection direction) { setBoxFlags(getBoxFlags() | int(direction)); }
    void setBoxFlag(BoxFlag flag, bool on = true) { setBoxFlags(on ? getBoxFlags() | flag : getBoxFlags() & ~flag); }

    // The floats that reach into a final block: either corner boxes with side levels, or (kBoxFloatNodeList) nodes.
    void getFloatCornerBoxes(int& leftWidth, int& leftHeight, int& rightWidth, int& rightHeight) const;
    void setFloatCornerBoxes(int leftWidth, int leftHeight, int rightWidth, int rightHeight);
    void getFloatSideLevels(int& left, int& right) const;
    void setFloatSideLevels(int left, int right);
    int getFloatNodes(uint32_t nodeIndexes[ldomRenderBox::kMaxFloatNodes]) const; // their count
    void setFloatNodes(int count, const uint32_t* nodeIndexes);

private:
    ldomRenderBox& box() const
    {
        if (_stale) [[unlikely]]
            readFromNode();
        return _box;
    }
    template <class Field, class Value>
    void set(Field& field, Value value)
    {
        _modified |= field != value;
        field = Field(value);
    }
    void readFromNode() const;

    mutable ldomRenderBox _box;
    const ldomNode* _node;
    bool _modified = false;
    mutable bool _stale = false;
};
