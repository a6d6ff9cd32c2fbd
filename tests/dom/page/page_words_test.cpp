/*
 * Picks words on a laid-out page: the fixture lays out a small book, fills a list with the words
 * of the whole body, and the tests then move a selection through that list or narrow it by typed
 * letters. Layout comes first because the spans are places on the page.
 */
#include "dom/page/page_words.h"

#include <gtest/gtest.h>

#include "support/styled_document.h"
#include "support/texts.h"

namespace {

using enum WordMoveDirection;

class PageWords : public testing::Test {
protected:
    PageWords()
    {
        book.layOut();
        words.fillFromRange(ldomXRange(book.body(), true));
    }
    static std::string textOf(const ldomPageWord* word) { return word ? utf8(word->text()) : "none"; }
    std::string move(WordMoveDirection direction, int count = 1)
    {
        return textOf(words.moveSelection(direction, count));
    }

    StyledDocument book{"<p>ant Bee cat</p><p>dog elk fox</p><p>be</p><p>gnu hen ice</p>"};
    ldomPageWordList words;
};

TEST_F(PageWords, KnowWhereTheyStand)
{
    ASSERT_EQ(words.count(), 10);
    EXPECT_EQ(words.wordAt(4)->span(), (ldomHighlightSpan{{40, 20}, {70, 20}}));
    EXPECT_EQ(utf8(words.wordAt(4)->range().collectText()), "elk");
}

TEST_F(PageWords, AWordThatThePageCutsIsWholeAndStandsWhereItsPartDoes)
{
    ldomNode* text = book.body()->firstTextDescendant();
    ldomPageWordList page;
    // Offsets 5 to 10 hold "ee ca". The texts still come back whole, but the spans cover just the
    // letters inside the range.
    page.fillFromRange(ldomXRange({text, 5}, {text, 10}, 0));
    ASSERT_EQ(page.count(), 2);
    EXPECT_EQ(textOf(page.wordAt(0)), "Bee");
    EXPECT_EQ(textOf(page.wordAt(1)), "cat");
    EXPECT_EQ(page.wordAt(0)->span(), (ldomHighlightSpan{{50, 0}, {70, 0}}));
    EXPECT_EQ(page.wordAt(1)->span(), (ldomHighlightSpan{{80, 0}, {100, 0}}));
}

TEST_F(PageWords, TheFirstMoveSelectsTheCentralWord)
{
    EXPECT_EQ(move(Right), "elk");
    EXPECT_EQ(ldomPageWordList().moveSelection(Right, 1), nullptr);
}

TEST_F(PageWords, SidewaysMovesGoOnInTheNextLineAndRoundThePage)
{
    words.setSelection(words.wordAt(2));
    EXPECT_EQ(move(Right), "dog");
    EXPECT_EQ(move(Left), "cat");
    EXPECT_EQ(move(Left, 2), "ant");
    EXPECT_EQ(move(Left), "ice");
    EXPECT_EQ(move(Right), "ant");
}

TEST_F(PageWords, MovesUpAndDownKeepTheColumnOverAShortLine)
{
    words.setSelection(words.wordAt(2));
    // The column of cat outlasts the stop at be, which ends left of it, so the next step down
    // reaches ice and not gnu.
    EXPECT_EQ(move(Down, 2), "be");
    EXPECT_EQ(move(Down), "ice");
    EXPECT_EQ(move(Up, 3), "cat");
}

TEST_F(PageWords, TypingNarrowsFromTheSelectedWordOn)
{
    words.setSelection(words.wordAt(0));
    // Each call gives the letters allowed at the next place, in either case: abc, then DEF fits
    // "Be". When nothing fits, the selection stays.
    EXPECT_EQ(textOf(words.narrowByPrefix(U"abc")), "ant");
    EXPECT_EQ(textOf(words.narrowByPrefix(U"DEF")), "Bee");
    EXPECT_EQ(textOf(words.narrowByPrefix(U"xyz")), "none");
    EXPECT_EQ(textOf(words.getSelectedWord()), "Bee");

    words.setSelection(words.wordAt(9));
    EXPECT_EQ(textOf(words.firstMatchingWord()), "be");
    EXPECT_EQ(textOf(words.narrowByPrefix(U"def")), "Bee");
    EXPECT_EQ(textOf(words.widenPrefix()), "Bee");

    // A move drops the typed letters, so nothing is left to widen. The setSelection above kept
    // them.
    move(Right);
    EXPECT_EQ(textOf(words.widenPrefix()), "none");
}

} // namespace
