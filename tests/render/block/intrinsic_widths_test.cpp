// In the fixed font a character is 10 pixels wide.
#include "render/block/intrinsic_widths.h"

#include <gtest/gtest.h>

#include "style/block_rendering_flags.h"
#include "support/fixed_font.h"
#include "support/layout_cases.h"

namespace {

// Measures how narrow and how wide the content of a block can get, and compares both numbers with
// sums made by hand. The narrowest width is that of the widest piece that can't be broken, the
// widest that of the longest line without wrapping. A table of cases runs through this helper,
// which turns the order round and gives the minimum first. Both values start at -1, which no case
// expects, so a result that was never written shows up.
std::pair<int, int> widthsOf(const LaidOut& page, uint32_t flags = BRF_FULL_FEATURED)
{
    int maxWidth = -1;
    int minWidth = -1;
    measureIntrinsicWidths(page.byId("a"), maxWidth, minWidth, {}, false, flags);
    return {minWidth, maxWidth};
}

} // namespace

TEST(IntrinsicWidths, OfContentAndStyle)
{
    // "xx xxxx" can break at its space: 40 for the longer word, 70 in one line. A dot or slash may
    // end a line between letters, "xx." "xxxx/" "x", but a dot within a number may not. For the
    // two paragraphs the margin 5, the padding 2 and the border 2 are added, 30 + 9 = 39 and 50 +
    // 9 = 59. Sums end at 32767, and huge spans in a table must not widen it.
    const struct {
        std::string content;
        const char* css;
        int minimal, maximal;
        uint32_t flags = BRF_FULL_FEATURED;
    } cases[] = {
        {"", "", 0, 0},
        {"xx xxxx", "", 40, 70},
        {"xx <b> x</b>x ", "", 20, 50},
        {"xx.xxxx/x", "", 50, 90},
        {"12.50", "", 50, 50},
        {"U.S.A.", "", 60, 60},
        {"漢字漢字", "", 10, 40},
        {"漢「字」。漢", "", 30, 60},
        {"𝑥𝑦", "", 20, 20},
        {"xxxx<br/>xx", "", 40, 40},
        {"x  x\nxx", "#a{white-space:pre}", 20, 40},
        {std::string(700, 'x'), "", 7000, 7000},
        {std::string(7000, 'x'), "", 32767, 32767},
        {"xx xxx", "#a{text-indent:20px}", 40, 80},
        {"x<img/>x", "img{width:12px}", 12, 32},
        {"x<img/>x", "img{width:12px} #a{white-space:nowrap}", 32, 32},
        {"x<span>xx xxx</span>", "span{display:inline-block}", 30, 70},
        {"x", "#a::before{content:'yy'}", 30, 30},
        {"<p>xx xx</p><p>xxx</p>", "p{margin-left:5px} #a{padding:0 1px; border-left:2px solid}", 39, 59},
        {"xxxxxxx", "#a{margin:0 20% 0 10%}", 102, 102},
        {"x", "#a{margin:0 60%}", 10, 10},
        {"x", "#a{width:200px; padding:0 5px}", 210, 210},
        {"x", "#a{width:200px; padding:0 5px}", 200, 200, BRF_FULL_FEATURED & ~BRF_CONTENT_BOX_SIZES},
        {"x", "#a{width:200px}", 10, 10, BRF_FULL_FEATURED & ~BRF_CSS_WIDTHS},
        {"x xxx xxx", "#a{min-width:40px; max-width:60px}", 40, 60},
        {"<table><tr><td>x x</td><td>xx</td></tr></table>", "table{border-spacing:2px}", 36, 56},
        {"<table><tr><td colspan='2'>xxxxx</td></tr><tr><td>x</td><td>xxx</td></tr></table>", "", 55, 55},
        {"<table><tr><td rowspan='2'>xx</td></tr><tr><td>xxx</td></tr></table>", "", 50, 50},
        {"<table><caption>xxxx xx</caption><tr><td>x</td></tr></table>", "", 40, 40},
        {"xx xx", "#a{padding-left:15px; text-indent:-20px}", 40, 50},
        {"<table><tr><td colspan='0'>x</td><td colspan='2000000000' rowspan='99999999999'>x</td></tr></table>", "", 20,
         20},
    };
    for (const auto& c : cases) {
        // The flags apply only to the measuring, as the layout before it uses its defaults. Long
        // contents are cut to 80 characters in a failure message.
        EXPECT_EQ(widthsOf(LaidOut("<div id='a'>" + c.content + "</div>", c.css), c.flags),
                  std::pair(c.minimal, c.maximal))
            << c.content.substr(0, 80) << " with " << c.css;
    }
}

TEST(IntrinsicWidths, EndWithAFontThatMeasuresNothing)
{
    // Returning 0 says that not a single character was measured. The measuring has to stop there
    // instead of asking again for the same text without end.
    struct MuteFont : FixedFont {
        using FixedFont::FixedFont;
        int measureChars(const Char32*, int, uint16_t*, uint8_t*, int, Char32, const TextMeasuring&) override
        {
            return 0;
        }
    };
    const LaidOut page("<p id='a'>xx xx</p>", "");
    // The font is exchanged after the layout, so only the measuring below meets it.
    page.byId("a")->setFont(FontRef(new MuteFont(33)));
    EXPECT_EQ(widthsOf(page), std::pair(0, 0));
}
