// What a style means in pixels, fonts, colours and formatter flags, for all of layout and drawing; and the two
// process-wide settings that scale it. They change only between layouts.
#pragma once

#include <algorithm>
#include <cstdint>

#include "core/basic_types.h"
#include "core/ref.h"
#include "style/css/style_value.h"

class ldomNode;
class LVFont;
enum class LineDirection : uint8_t;
struct StyleRecord;

// -- settings ---------------------------------------------------------------------------------------------------------

constexpr int kCssDpi = 96;
// kCssDpi scales nothing. 0 chooses the legacy metrics: physical units give 0, and a length may vanish.
extern constinit int renderDpi;
int applyRenderDpi(int value);

// The weight of normal text; all others move with it.
void setBaseFontWeight(int weight);
int getBaseFontWeight();

// -- lengths ----------------------------------------------------------------------------------------------------------

constexpr int kOwnFontSize = -1;
// No length gives more pixels, so that layout can add some without overflow.
constexpr int kMaxLengthPixels = 1 << 24;

constexpr int clampPixels(int64_t pixels)
{
    return int(std::clamp<int64_t>(pixels, -kMaxLengthPixels, kMaxLengthPixels));
}

// Of a font size or a line height, whose percentages are those of a font size too.
constexpr bool dependsOnFontSize(StyleLength length)
{
    return length.isPercent() || (length.unit >= StyleLengthUnit::em && length.unit <= StyleLengthUnit::ch);
}

// `base` is 100 %, `em` the font size. Keywords give 0, unless keywordAsEm asks for numbers without a unit to count as
// em. A length other than 0 gives at least a pixel.
int lengthToPixels(ldomNode* node, StyleLengthUnit unit, int32_t value, int base, int em = kOwnFontSize,
                   bool keywordAsEm = false);

inline int lengthToPixels(ldomNode* node, StyleLength length, int base, int em = kOwnFontSize, bool keywordAsEm = false)
{
    return lengthToPixels(node, length.unit, length.value, base, em, keywordAsEm);
}

// The page's "html", or what stands for it: its font size is 1rem. Null outside of pages.
const ldomNode* pageAround(const ldomNode* node);

// -- borders, by BorderSide -------------------------------------------------------------------------------------------

int getBorderWidth(ldomNode* node, int side);
int getBorderWidth(ldomNode* node, const StyleRecord& style, int side); // for who has the node's style at hand

// Where two borders of a table meet, the wider one is drawn: gives the target the node's border when that is wider
// than runningWidth, or as wide and preferred.
void collapseBorderSide(StyleRecord& targetStyle, int& runningWidth, int side, ldomNode* node, bool preferOnTie);

// -- text -------------------------------------------------------------------------------------------------------------

// documentId lets the document's own fonts take part; -1 doesn't.
void getFont(LVGuardedRef<LVFont>& result, ldomNode* node, const StyleRecord& style, int documentId);

// The LSRC_ flags with the style's white-space rule and hints, and on request its alignment in that direction.
uint32_t getTextAlignFlags(bool computeAlignment, const StyleRecord* style, uint32_t flags, LineDirection direction);

// kSourceColorNone or kSourceColorInvisible, where the style gives no colour to draw with.
Color32 textColorOf(const StyleRecord& style);
Color32 backgroundColorOf(const StyleRecord& style);
