// One element on its way through the enhanced block layout: what its style, its attributes and its place in the flow
// mean, worked out once for the steps that size it and lay out its content.
#pragma once

#include <cstdint>
#include <optional>

#include "render/block/box_edges.h"
#include "style/style_record.h"

class BlockFlowState;
enum class TextRoom : uint8_t;
class ldomNode;

struct BlockElement {
    BlockElement(const BlockFlowState& flow, ldomNode* element, int containerWidth, uint32_t flags);

    bool hasFlag(uint32_t flag) const { return flags & flag; }
    bool isRtl() const { return direction == LineDirection::Rtl; }
    bool isFootnoteBody() const { return !footnoteId.isEmpty(); }
    bool hasBackground() const { return style->backgroundColor.isColor() || !style->backgroundImage.isEmpty(); }
    bool hasAutoMargin(BoxSide side) const { return style->margin[side].is(LengthKeyword::automatic); }
    bool avoidsBreakInside() const { return style->pageBreakInside == PageBreak::Avoid; }
    bool hasMarkerOutside() const;
    int markerRoom() const; // what an outside marker takes from the start of the lines

    // Whether there is so little room between its insets that words are torn.
    bool isTooNarrowForText();

    // Reports the top border and padding. A footnote's body gets this line in any case, to stay with what follows.
    void appendTopInset(BlockFlowState& flow) const;

    ldomNode* const node;
    const uint16_t nameId;
    const StyleRef style;
    const uint32_t flags;
    const int containerWidth;
    const LineDirection direction;
    const uint32_t languageNode;
    const String32 footnoteId;

    const bool isFloatBox;
    const bool isShrinkingBox;    // a float box or an inline-block box: as wide as its content
    const bool fillsShrinkingBox; // the content of one
    const bool isFlowTop;         // its margins collapse with no others: the root of the pass, or of a box's content

    const BoxEdges borders;
    BoxEdges insets; // borders and paddings
    BoxEdges margins;
    TextRoom textRoom;  // of the block around it, until it is known better
    int widestLine = 0; // with its insets, where isTooNarrowForText has measured the words

    // The results of block_width.h.
    int width = 0;
    std::optional<int> heightWish;
    int minWidth = -1;
    bool mayShrink = false; // a table without a width of its own
};
