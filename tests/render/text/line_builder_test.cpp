/*
 * Checks how a line is built once its words are known: alignment, stretching, hanging punctuation,
 * height and baseline, and the flags of its words. The tests add sources, format them and read
 * positions from the finished lines. At the default size a character is 10 pixels wide, and a line
 * is 20 high with its baseline at 16. Vertical positions of words are relative to the baseline and
 * grow downwards.
 */
#include "text_fixture.h"

namespace {

class LineBuilding : public TextFixture {
protected:
    void formatHanging(int width, int overflow) { text->format(width, 1000, {}, overflow, overflow, true); }
    const FormattedLine& line(size_t index = 0) const { return text->lines()[index]; }
    const FormattedWord& word(size_t index) const { return text->words(line())[index]; }
};

constexpr uint32_t lastLine(uint32_t alignment)
{
    // The last line's alignment sits in the same flags word, shifted, so it can be combined with
    // the paragraph's own.
    return alignment << LSRC_LAST_LINE_ALIGN_SHIFT;
}

TEST_F(LineBuilding, AlignsAndJustifies)
{
    // "aa bb cc" leaves 11 of 91 pixels. Centring rounds 5.5 down to 5, and justifying gives 6 to
    // the first gap and 5 to the second. "ddd e" leaves 41, which counts only when the last line
    // has an alignment of its own.
    const struct {
        uint32_t flags;
        Numbers first;
        Numbers last;
    } cases[] = {
        {LSRC_ALIGN_LEFT, {0, 30, 60}, {0, 40}},
        {LSRC_ALIGN_RIGHT, {11, 41, 71}, {41, 81}},
        {LSRC_ALIGN_CENTER, {5, 35, 65}, {20, 60}},
        {LSRC_ALIGN_JUSTIFY, {0, 36, 71}, {0, 40}},
        {LSRC_ALIGN_JUSTIFY | lastLine(LSRC_ALIGN_JUSTIFY), {0, 36, 71}, {0, 81}},
        {LSRC_ALIGN_JUSTIFY | lastLine(LSRC_ALIGN_RIGHT) | LSRC_LAST_ALIGN_NOT_FIRST, {0, 36, 71}, {41, 81}},
    };
    for (const auto& each : cases) {
        restart();
        add("aa bb cc ddd e", each.flags);
        format(91);
        EXPECT_EQ(wordPositions(*text, 0), each.first) << each.flags;
        EXPECT_EQ(wordPositions(*text, 1), each.last) << each.flags;
    }
}

TEST_F(LineBuilding, TheBlanksOfALongTableTakeNoMemoryForWords)
{
    add("a" + std::string(1'000'000, ' ') + "b", LSRC_PREFORMATTED);
    format(1000);
    EXPECT_LT(text->formatter()->words.capacity(), 100'000u);
}

TEST_F(LineBuilding, AnOnlyLineOrOneThatALineFeedEndsIsNotStretched)
{
    // This line is first and last at once, so LSRC_LAST_ALIGN_NOT_FIRST keeps it from moving
    // right.
    add("a b", LSRC_ALIGN_JUSTIFY | lastLine(LSRC_ALIGN_RIGHT) | LSRC_LAST_ALIGN_NOT_FIRST);
    add("a b\nc", LSRC_ALIGN_JUSTIFY);
    format(100);
    EXPECT_EQ(wordPositions(*text, 0), (Numbers{0, 20}));
    EXPECT_EQ(wordPositions(*text, 1), (Numbers{0, 20}));
}

TEST_F(LineBuilding, JustifiesToTheMarginWhenTheLastSpaceIsASourceOfItsOwn)
{
    add("aa bb", LSRC_ALIGN_JUSTIFY);
    add(" cccc", 0, {.size = 40});
    format(70);
    // The 20-pixel space at the break takes no width, so "bb" ends at 70, and its larger font
    // doesn't raise the line.
    EXPECT_EQ(wordPositions(*text), (Numbers{0, 50}));
    EXPECT_EQ(line().height, 20);
}

TEST_F(LineBuilding, TheSpaceAfterADialogueDashAndLockedSpacesKeepTheirWidth)
{
    add("\u2014 aa bb cccc", LSRC_ALIGN_JUSTIFY);
    add("aa", LSRC_ALIGN_JUSTIFY);
    add(" ", LSRC_LOCKED_SPACING);
    add("b cc dddd");
    format(100);
    // All 30 spare pixels go to the gap before "bb", since the one behind the dash is fixed.
    EXPECT_EQ(wordPositions(*text, 0), (Numbers{0, 20, 80}));
    EXPECT_EQ(wordPositions(*text, 2), (Numbers{0, 20, 30, 80}));
}

TEST_F(LineBuilding, SpacesLettersUpToTheLimitBeforeItWidensGaps)
{
    text->setMaxAddedLetterSpacing(10);
    add("aaa bbb cccccccccc", LSRC_ALIGN_JUSTIFY);
    format(120);
    // A limit of 10 allows 2 pixels per letter at this size. "bbb" is 30 + 2 * 2 = 34 wide and
    // starts at 120 - 34 = 86; the gap takes the rest.
    EXPECT_EQ(word(0).addedSpacing, 2);
    EXPECT_EQ(word(1).width, 34); // nothing behind the line's last letter
    EXPECT_EQ(wordPositions(*text), (Numbers{0, 86}));

    // Of 8 spare pixels the letters take 6, one behind each character but the last, and the gap
    // gets 2.
    format(78); // one pixel is enough
    EXPECT_EQ(word(0).addedSpacing, 1);
    EXPECT_EQ(wordPositions(*text), (Numbers{0, 46}));
}

TEST_F(LineBuilding, PunctuationHangsAsFarAsTheMarginAllows)
{
    add("\u201Caa bb. cc hy\u00ADphen dddddd", LSRC_ALIGN_JUSTIFY | LSRC_HYPHENATE);
    formatHanging(70, 20);
    EXPECT_LT(line().x, -2);
    EXPECT_GT(wordPositions(*text)[1], 42);
    // "hy-" is 30 wide and may pass the margin by 7, so it starts at 77 - 30 = 47.
    EXPECT_EQ(wordPositions(*text, 1), (Numbers{0, 47})); // 70 % of the hyphen

    formatHanging(70, 3);
    EXPECT_EQ(wordPositions(*text), (Numbers{-2, 42}));
    format(70);
    EXPECT_EQ(wordPositions(*text), (Numbers{0, 40}));
}

TEST_F(LineBuilding, FittedGlyphsStayInsideTheLineAndOffObjects)
{
    static_cast<FixedFont*>(fonts.font().get())->overhang = 2;
    add("a", LSRC_ALIGN_LEFT | LSRC_FIT_GLYPHS);
    addImage(10, 10);
    add("b", LSRC_FIT_GLYPHS);
    format(100);
    // Each letter keeps its overhang of 2 free on both sides: "a" covers 2 to 12, the picture 14
    // to 24.
    EXPECT_EQ(wordPositions(*text), (Numbers{2, 14, 26}));
}

TEST_F(LineBuilding, GrowsAroundRaisedLoweredAndLargerText)
{
    // Extra line height is halved, so 30 puts the baseline at 16 + 5 = 21. Raised text adds to
    // height and baseline, lowered text to the height alone. A confined source is held inside the
    // line instead: at size 10 it reaches 8 above its baseline and 2 below, which limits y to -8
    // and 2.
    const struct {
        Look look;
        uint32_t flags;
        Numbers heightBaselineY;
    } cases[] = {
        {{.size = 10}, 0, {20, 16, 0}},
        {{.size = 40}, 0, {40, 32, 0}},
        {{.lineHeight = 30}, 0, {30, 21, 0}},
        {{.verticalOffset = -6}, LSRC_VALIGN_SUPER, {26, 22, -6}},
        {{.verticalOffset = 3}, LSRC_VALIGN_SUB, {23, 16, 3}},
        {{.size = 10, .verticalOffset = -12}, LSRC_STRUT_CONFINED, {20, 16, -8}},
        {{.size = 10, .verticalOffset = 12}, LSRC_STRUT_CONFINED, {20, 16, 2}},
        {{.size = 10}, LSRC_VALIGN_TOP, {20, 16, -8}},
        {{.size = 10}, LSRC_VALIGN_BOTTOM, {20, 16, 2}},
    };
    for (const auto& each : cases) {
        restart();
        add("a", LSRC_ALIGN_LEFT);
        add("b", each.flags, each.look);
        format(100);
        EXPECT_EQ((Numbers{line().height, line().baseline, word(1).y}), each.heightBaselineY) << &each - cases;
    }
}

TEST_F(LineBuilding, PlacesPicturesByTheirAlignment)
{
    // By default the picture stands on the baseline, and the 4 pixels below it make 64. In the
    // middle its centre lies 5 above the baseline, so that is at 30 + 5 = 35.
    const struct {
        uint32_t flags;
        int offset;
        Numbers heightBaselineTop;
    } cases[] = {
        {0, 0, {64, 60, 0}},
        {LSRC_VALIGN_TOP, 0, {60, 16, 0}},
        {LSRC_VALIGN_BOTTOM, 0, {60, 56, 0}},
        {LSRC_VALIGN_MIDDLE, -5, {60, 35, 0}},
        {LSRC_VALIGN_TEXT_TOP, -16, {60, 16, 0}},
        {LSRC_VALIGN_TEXT_BOTTOM, 4, {60, 56, 0}},
    };
    for (const auto& each : cases) {
        restart();
        add("a", LSRC_ALIGN_LEFT);
        addImage(30, 60, each.flags, each.offset);
        format(100);
        EXPECT_EQ((Numbers{line().height, line().baseline, line().baseline + word(1).y - 60}), each.heightBaselineTop)
            << each.flags;
    }
}

TEST_F(LineBuilding, ALinkStartsOnceAlsoBehindACollapsedSpace)
{
    add("a ", LSRC_ALIGN_LEFT);
    add(" bb cc", LSRC_LINK);
    format(40);
    Numbers starts;
    for (const FormattedWord& each : text->formatter()->words)
        starts.push_back(bool(each.flags & WORD_LINK_START));
    // The link's leading space collapses, so "bb" carries the start; "cc" on the next line doesn't
    // repeat it.
    EXPECT_EQ(starts, (Numbers{0, 1, 0}));
}

} // namespace
