/*
 * Reads ranges of styled documents as running text, as single words and as pieces cut by marks,
 * and compares the results as plain strings. The helpers put separators behind words and pieces,
 * so a wrong cut shows as clearly as a wrong letter.
 */
#include "dom/page/range_text.h"

#include <gtest/gtest.h>

#include "support/styled_document.h"
#include "support/texts.h"

namespace {

std::string wordsOf(const ldomXRange& range)
{
    ldomWordRefList words;
    range.collectWords(words);
    std::string joined;
    for (const ldomWordRef& word : words)
        joined += utf8(word.text()) + "|";
    return joined;
}

TEST(RangeText, BlocksArePartedByOneDelimiterAndHintsHaveTheLastWord)
{
    // The hints overrule the layout: skip drops the text, inline joins a paragraph to the one
    // before it, and block parts even an inline element from its surroundings.
    const char* css = ".skip { -zr-hint: text-selection-skip } .in { -zr-hint: text-selection-inline }"
                      ".out { -zr-hint: text-selection-block } .no { display: none } .ib { display: inline-block }";
    const std::pair<const char*, const char*> cases[] = {
        {"<p>a<b>b</b></p><div></div><div></div><p>c</p>", "ab\nc"},
        {"<p>hy&#xAD;phen</p>", "hyphen"},
        {"<p>line one<br>line <b>two<br></b> three<br> <br>four</p>", "line one\nline two\nthree\nfour"},
        {"<p>a<b class='skip'>1</b><b class='no'>2</b>b</p>", "ab"},
        {"<p>a</p><p class='in'>b</p>", "ab"},
        {"<p>a<b class='out'>b</b></p>", "a\nb"},
        {"<p>a<b class='ib'>b</b></p>", "ab"},
    };
    for (const auto& [html, text] : cases) {
        const StyledDocument book(html, css);
        EXPECT_EQ(utf8(ldomXRange(book.body(), true).collectText()), text) << html;
    }
}

TEST(RangeText, ARangeBeginsAndEndsInsideTextsAndLeavesOutTheWordThatItsEndCuts)
{
    const StyledDocument book("<p id='a'>first one</p><p id='b'>second two three</p>");
    const ldomXPointerEx start(book.byId("a")->firstChildNode(), 2);
    ldomNode* second = book.byId("b")->firstChildNode();
    // In "second two three" the word two covers offsets 7 to 10. An end at 9 cuts it: the text
    // keeps "tw", but the words leave it out until the end reaches 10. A cut start does leave its
    // rest as a word, "rst".
    EXPECT_EQ(utf8(ldomXRange(start, {second, 9}).collectText()), "rst one\nsecond tw");
    EXPECT_EQ(wordsOf({start, {second, 9}}), "rst|one|second|");
    EXPECT_EQ(wordsOf({start, {second, 10}}), "rst|one|second|two|");
    EXPECT_EQ(wordsOf({start, start}), "");
}

TEST(RangeText, EveryIdeographIsAWordAndHiddenTextHasNone)
{
    const StyledDocument book("<p>ab漢字cd, soft&#xAD;ly!</p><p style='display: none'>hidden</p><p>end</p>");
    EXPECT_EQ(wordsOf(ldomXRange(book.body(), true)), "ab|漢|字|cd|softly|end|");
}

TEST(RangeText, AnApostropheBelongsToTheWordUnlessTheLanguageJoinsTwoWithIt)
{
    const StyledDocument book(
        "<p>‘Don’t,’ it's five o'clock’</p><p lang='fr'>l’homme</p><p lang='it-CH'>dell'arte</p>");
    // An apostrophe inside an English word stays, and one at its edge is a quotation mark and
    // goes. In French and Italian, whatever the region, it parts two words and belongs to neither.
    EXPECT_EQ(wordsOf(ldomXRange(book.body(), true)), "Don’t|it's|five|o'clock|l|homme|dell|arte|");
}

TEST(RangeText, MarksCutATextIntoPieces)
{
    const StyledDocument book("<p>0123456789</p>");
    ldomNode* text = book.body()->firstTextDescendant();
    ldomXRangeList marks;
    const auto pieces = [&] {
        ldomMarkedTextList list;
        marks.splitTextByMarks(list, text);
        std::string told;
        for (const ldomMarkedText* piece : list)
            told += utf8(piece->text) + "@" + std::to_string(piece->offset) + "=" + std::to_string(piece->flags) + " ";
        return told;
    };
    EXPECT_EQ(pieces(), "0123456789@0=0 ");
    marks.add(new ldomXRange({text, 2}, {text, 6}, 2));
    marks.add(new ldomXRange({text, 4}, {text, 10}, 4));
    // The marks cover 2 to 6 and 4 to 10, so the text is cut at 2, 4 and 6. Flags of overlapping
    // marks are combined: 45 has 1, 2 and 4, hence 7. The 1 is in each piece once there are marks;
    // the unmarked text above had 0.
    EXPECT_EQ(pieces(), "01@0=1 23@2=3 45@4=7 6789@6=5 ");
}

} // namespace
