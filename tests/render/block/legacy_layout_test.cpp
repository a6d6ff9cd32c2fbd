// In the fixed font a character is 10 x 20 pixels; the page is 200 x 100.
#include <gtest/gtest.h>

#include "style/block_rendering_flags.h"
#include "support/layout_cases.h"

TEST(LegacyLayout, Boxes)
{
    const char* two = "<p id='a'>x</p><p id='b'>x</p>";
    const char* table = "<table id='a'><tr><td>x</td></tr></table>";
    // Margins are summed rather than merged: b starts at 20 + 10 + 20 = 50, while its negative
    // margins leave it at 0,20. Border and padding take 4 pixels a side, so in a box of 180 the
    // child gets 180 - 8 = 172. Automatic margins put a table 120 wide at (200 - 120) / 2 = 40.
    expectBoxes(
        {
            {"margins add up", two, "#a{margin-bottom:10px} #b{margin-top:20px}", "b 0,50 200x20"},
            {"negative margins", two, "#b{margin:-5px 0 0 -5px}", "b 0,20 200x20"},
            {"no widths, no floats", two, "#a{width:50%; float:left}", "a 0,0 200x20; b 0,20 200x20"},
            {"insets", "<div id='a'><p id='b'>x</p></div>", "#a{padding:3px; border:1px solid; margin:0 10px}",
             "a 10,0 180x28; b 14,4 172x20"},
            {"height", "<div id='a'><p>x</p></div>", "#a{height:200%}", "a 0,0 200x40"},
            {"rule", "<hr id='a'/>", "#a{width:50%; padding-top:2px}", "a 50,0 100x2"},
            {"centred table", table, "#a{width:60%; margin:0 auto}", "a 40,0 120x20"},
            {"shrunk table on the right", table, "#a{margin-left:auto}", "a 190,0 10x20"},
            {"cells of text and of blocks", "<table><tr><td>x</td><td><p id='a'>x</p></td></tr></table>", "",
             "a 10,0 10x20"},
        },
        BRF_LEGACY);
}

TEST(LegacyLayout, Pages)
{
    const char* two = "<p id='a'>x</p><div id='b'><p>x</p></div>";
    const char* four = "<p>1<br/>2<br/>3<br/>4</p><p id='a'>1<br/>2</p>";
    // The break comes before the margin and padding of b, so its 5 + 5 + 20 rows fill 20-50. After
    // row 80 one more line would fit, but orphans:2 asks for two, and a border of 5 plus a line
    // would end at 105, past the page. The brackets hold the rows of the note on the page that
    // refers to it.
    expectPages(
        {
            {"forced before", two, "#b{page-break-before:always}", "0-20 20-40"},
            {"forced once", two, "#b{page-break-before:always; margin-top:5px; padding-top:5px}", "0-20 20-50"},
            {"forced after", two, "#a{page-break-after:always; margin-bottom:5px}", "0-25 25-45"},
            {"orphans", four, "#a{orphans:2}", "0-80 80-120"},
            {"a border stays with its text", four, "#a{border-top:5px solid}", "0-80 80-125"},
            {"footnote", "<p><a href='#n'>*</a></p><p id='n'>note</p>",
             "#n{-zr-hint:footnote-inpage; page-break-before:always}", "0-20[20-40] 20-40"},
        },
        BRF_LEGACY);
}
