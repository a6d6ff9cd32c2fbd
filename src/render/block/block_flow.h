// What block layout remembers between elements during one pass: how far down it is, the content box of each open block,
// the floats in its way, and the margin that waits to be placed. All vertical content leaves it as LayoutLines with
// their break rules. Coordinates count from the top left corner of the area that the pass lays out into.
#pragma once

#include <algorithm>
#include <cstdint>
#include <optional>
#include <vector>

#include "render/pages/page_split_context.h"
#include "style/style_codes.h"

class ldomNode;
struct LayoutArea;

// Whether the words of an open block fit into its width. Only known once it was narrow enough for doubts.
enum class TextRoom : uint8_t { unmeasured, enough, scarce };

// The frame in which the children of an open block are laid out.
struct FlowLevelRecord {
    LineDirection direction{};
    uint32_t languageNode = 0;
    int left = 0; // of the block's content
    int right = 0;
    int leftLimit = 0; // how far glyphs may hang out
    int rightLimit = 0;
    int top = 0;  // of the block's box: its children's y counts from here
    int minY = 0; // what its content has reached
    int maxY = 0;
    bool avoidInside = false; // this block or one around it wants to stay on one page
    TextRoom textRoom = TextRoom::unmeasured;
};

struct FlowFloatRecord {
    Rect rect; // with the margins of the floating element
    ldomNode* element = nullptr;
    int level = 0; // that owns it
    int innerShift = 0;
    bool isRight = false;
    bool placed = false;       // by the flow; else a paragraph has placed it in its text
    std::vector<int> breaks{}; // of one that is higher than a page: where it may end inside, from its top

    bool keepsTogetherAt(int y) const
    {
        return rect.top < y && y < rect.bottom && !std::ranges::binary_search(breaks, y - rect.top);
    }
};

// Where a page may not break around a span of empty space.
struct SpaceRules {
    bool avoidBefore = false;
    bool keepTogether = false;
    bool avoidAfter = false;
    bool endsWithPage = false; // what doesn't fit on the page is left out
};

class BlockFlowState {
public:
    struct NewLevel {
        int x = 0; // from the left of the current level
        int width = 0;
        std::optional<int> leftOverflow; // none: the limit of the current level holds
        std::optional<int> rightOverflow;
        bool avoidInside = false;
        LineDirection direction{};
        uint32_t languageNode = 0;
        TextRoom textRoom = TextRoom::unmeasured;
    };
    struct LevelExtent {
        int height = 0;
        int overflowTop = 0;
        int overflowBottom = 0;
    };

    BlockFlowState(PageSplitContext& pageContext, ldomNode* root, const LayoutArea& area, int baselineMode,
                   uint32_t flags);

    PageSplitContext& pageContext() const { return _pageContext; }
    bool hasFlag(uint32_t flag) const { return _flags & flag; }
    int width() const { return _width; }
    int y() const { return _y; }
    int yInLevel() const { return _y - frame().top; }
    int marginCap() const { return _pageContext.pageHeight(); } // no empty space is higher

    // -- nesting: level 0 holds the root of the pass ------------------------------------------------------------------

    int level() const { return int(_levels.size()) - 1; }
    const FlowLevelRecord& frame() const { return _levels.back(); }
    void enterLevel(const NewLevel& block);
    LevelExtent leaveLevel();
    void reach(int y); // content of the current level overflows to there
    int nextLineY() const { return _y + pendingMarginHeight(); }
    void raiseNextLineTo(int y); // floats beside it begin there

    // -- content: each places the pending margin first ----------------------------------------------------------------

    void appendLine(int height, int flags, int baseline);
    void appendPadding(int height, int flags);
    void addVerticalSpace(int height, SpaceRules rules);
    // A table reports its lines itself, between these two.
    void beginTable();
    void endTable(int height);

    // -- vertical margins (block_flow_margins.cpp) --------------------------------------------------------------------

    // Adjoining margins collapse into one, with one break rule, until content follows.
    void collectMargin(ldomNode* element, int margin, int breakRule, bool isTop);
    void applyPendingMargin(int nextBreakBefore = LINE_BREAK_AUTO);
    void applyLastMargin(); // of the pass
    void suppressMargins(); // until content or a forced break arrives

    // -- floats (block_flow_floats.cpp) -------------------------------------------------------------------------------

    const std::vector<FlowFloatRecord>& floats() const { return _floats; }
    // Moves a float box that was laid out on its own to the first place where it fits, below the pending margin.
    void placeFloat(ldomNode* floatBox, Clear clear, bool isRight);
    void addFloat(FlowFloatRecord record);
    void clearFloats(Clear sides); // goes on below them

    int finishBaseline(ldomNode* root);

private:
    struct PendingMargin {
        bool isPending = false;
        int positive = 0; // the largest and the smallest that were collected
        int negative = 0;
        int breakRule = LINE_BREAK_AUTO;
        int consumed = 0; // clearing floats has taken the flow down by that much already
        // The outermost element whose top margin this is. Its box stands at the old y and moves down with the margin.
        ldomNode* target = nullptr;
        int targetLevel = 0;
        bool targetAvoidsInside = false;
    };

    struct KeptRows { // no page may end between the two
        int top;
        int bottom;
    };

    bool mayMoveUp() const;
    void moveBy(int distance);
    void beginContent(int breakBefore);
    void endContent(int height);
    void reportContentLine(int height, int flags);
    void emitLine(int top, int bottom, int flags);
    void emitSeparator(bool avoidBreak);
    void emitSpanLines(int height, SpaceRules rules);

    void chooseMarginTarget(ldomNode* element);
    void mergeMarginBreakRule(int breakRule);
    int pendingMarginHeight() const;
    std::optional<int> marginLineFlags(int height, int nextBreakBefore) const;
    void emitMarginLine(int height, int nextBreakBefore);
    void moveMarginTarget(int distance);
    void resumeMargins();

    int floatHomeLevel() const { return _isMainFlow ? 1 : 2; }
    bool floatOverlaps(int top, int bottom) const;
    bool movesWithMargin(const FlowFloatRecord& record) const
    {
        return _margin.target && record.level > _margin.targetLevel && !record.placed;
    }
    bool floatKeepsTogetherAt(int y) const;
    std::vector<KeptRows> rowsKeptByFloats(int top, int bottom) const;
    int bottomOfFloats(Clear sides) const;
    Rect findRoomForFloat(int top, int width) const;
    void descendTo(int y);
    void containFloatsOfClosedLevel();
    void removeEndedFloats();
    void sendFloatsHome();

    PageSplitContext& _pageContext;
    const uint32_t _flags;
    const int _width;
    const bool _isMainFlow; // its lines end up on pages
    int _y = 0;
    std::vector<FlowLevelRecord> _levels;
    std::vector<FlowFloatRecord> _floats;

    PendingMargin _margin;
    bool _marginsSuppressed = false;

    int _lastBreakAfter = LINE_BREAK_AUTO;
    bool _contentSinceBreak = false;
    bool _atStartOfAvoidInside = false;
    bool _separatorPending = false; // such a block has closed, and a break behind it must become possible

    std::optional<int> _floatTop; // of the floats beside the next line

    const int _baselineMode;
    std::optional<int> _baseline;
};
