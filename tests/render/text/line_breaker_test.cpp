#include <random>

#include "support/styled_document.h"
#include "text_fixture.h"

namespace {

class LineBreaking : public TextFixture {};

TEST_F(LineBreaking, EndsLinesWhereTheRulesSay)
{
    // Most widths are chosen so that one character decides. "one two" needs exactly 70 and the
    // space behind it may stick out; at 69 "two" moves down, where "two three" would need 90. Word
    // joiners count as a character here, unlike soft hyphens: "a", joiner, dash, joiner and "bbb"
    // make 70, which is why that text doesn't fit into 60.
    const struct {
        const char* why;
        const char* text;
        int width;
        Lines lines;
    } cases[] = {
        {"all fits", "one two", 70, {"one two"}},
        {"the space may stick out", "one two three", 70, {"one two", "three"}},
        {"a pixel too few", "one two three", 69, {"one", "two", "three"}},
        {"spaces collapse", "  one   two   three  ", 70, {"one two", "three"}},
        {"a long word is cut", " abcdefgh", 30, {"abc", "def", "gh"}},
        {"a line holds one character at least", "ab c", 0, {"a", "b", "c"}},
        {"no-break space", "a bb\u00A0cc", 60, {"a", "bb\u00A0cc"}},
        {"not after an opening quote", "aa \u201C bbb", 60, {"aa", "\u201C bbb"}},
        {"not before a closing quote", "aa bbb \u201D", 70, {"aa", "bbb \u201D"}},
        {"quotes that close with an opening mark", "„aa“ bbb »cc« ddd", 90, {"„aa“ bbb", "»cc« ddd"}},
        {"quotes that open with a closing mark", "aa bbb ”cc”", 80, {"aa bbb", "”cc”"}},
        {"spaces within guillemets", "aa l’« bb » cc", 80, {"aa", "l’« bb »", "cc"}},
        {"signs between words", "aa < bb = cc + dd", 40, {"aa <", "bb =", "cc +", "dd"}},
        {"an equation with a short name", "aa x = 5 b", 60, {"aa", "x = 5", "b"}},
        {"but not a row of signs behind one", "aaa b == cc", 50, {"aaa b", "== cc"}},
        {"signs in brackets", "aa (= bb cc =)", 60, {"aa", "(= bb", "cc =)"}},
        {"an option", "aaaa -bb", 60, {"aaaa", "-bb"}},
        {"a variable", "aaaa ${bb}", 80, {"aaaa", "${bb}"}},
        {"a word that begins with a colon", "aaaa :bb:", 70, {"aaaa", ":bb:"}},
        {"but not with a percent sign", "aa 5 %-bb", 60, {"aa", "5 %-bb"}},
        {"nor with a typed dash", "aaa --bb", 70, {"aaa --", "bb"}},
        {"a speech", "aa bb! - cc", 60, {"aa bb!", "- cc"}},
        {"no dash begins a Russian line", "аа бб. - вв", 60, {"аа", "бб. -", "вв"}},
        {"nor one without a space", "аа бб. -вв", 70, {"аа", "бб. -вв"}},
        {"an ending behind a formula", "aa \U0001D465 -bb", 50, {"aa", "\U0001D465 -bb"}},
        {"a price", "aaa $5 bb", 50, {"aaa", "$5 bb"}},
        {"the sign behind an amount", "aa 55 $ b", 50, {"aa", "55 $", "b"}},
        {"the sign before one, however it is spaced", "(aa) $ 55", 70, {"(aa)", "$ 55"}},
        {"after a dash", "aaaa bb-cccc", 100, {"aaaa bb-", "cccc"}},
        {"after a long dash", "aa bb\u2E3Acccc", 80, {"aa bb\u2E3A", "cccc"}},
        {"not within a row of them", "aa bb\u2E3A\u2E3Acc", 60, {"aa", "bb\u2E3A\u2E3Acc"}},
        {"after a dash with word joiners only when the word would be torn",
         "a\u2060\u2014\u2060bbb",
         60,
         {"a\u2060\u2014\u2060", "bbb"}},
        {"but no dash stays alone", "a \u2014\u2060bbb", 40, {"a", "\u2014\u2060bb", "b"}},
        {"a dash keeps its quote and its word", "aa bbb\u2014\u201D", 70, {"aa", "bbb\u2014\u201D"}},
        {"nor its stop", "aa (bbb-) cc", 70, {"aa", "(bbb-)", "cc"}},
        {"a minus keeps its number", "at -55 it", 40, {"at", "-55", "it"}},
        {"where no rule allows a break, at a space", "( bbbb", 50, {"(", "bbbb"}},
        {"or at a no-break space", "aa\u00A0bb", 40, {"aa\u00A0", "bb"}},
        {"also one that doesn't fit any more", "hy\u00ADphen\u00A0bb", 60, {"hy\u00ADphen\u00A0", "bb"}},
        {"line feed", "a\n\nb c", 100, {"a", "b c"}},
        {"between ideographs", "一二三四五", 30, {"一二三", "四五"}},
        {"ligatures and letters of formulas are none", "a o\uFB03\U0001D465e", 50, {"a", "o\uFB03\U0001D465e"}},
        {"a stop takes its character along", "一二三。五", 30, {"一二", "三。五"}},
        {"an opening quote stays with its text", "一二`三", 30, {"一二", "`三"}},
        {"also one with a space behind", "一：“ 二三", 40, {"一：", "“ 二三"}},
        {"a bracket stays with its text", "一二「四五", 30, {"一二", "「四五"}},
        {"also when a stop takes its character along", "一二「四。五", 40, {"一二", "「四。五"}},
        {"a line may end with a stop", "一二，四五", 30, {"一二，", "四五"}},
        {"or with a quotation", "“二”四五", 30, {"“二”", "四五"}},
        {"but not start with a small kana", "キロメートル", 30, {"キロ", "メート", "ル"}},
        {"a row of marks is broken within", "一！！！！二", 40, {"一！！！", "！二"}},
        {"a no-break space holds them together", "一二\u00A0三四", 30, {"一", "二\u00A0三", "四"}},
        {"between alphabets", "ab三cd五", 30, {"ab三", "cd五"}},
        {"no room for these rules", "一。二", 10, {"一", "。", "二"}},
    };
    for (const auto& each : cases) {
        restart();
        add(each.text, LSRC_ALIGN_LEFT);
        EXPECT_EQ(format(each.width), each.lines) << each.why;
    }
}

TEST_F(LineBreaking, PartsASignFromItsBracketInCodeSoThatNoLineIsBlank)
{
    // "(= bb" would fit into 50 as a whole, but moving it down would leave a line with just the
    // two leading spaces. With "aa" in front the first line isn't blank, so the sign stays with
    // its bracket.
    add("  (= bb", LSRC_ALIGN_LEFT | LSRC_PREFORMATTED);
    EXPECT_EQ(format(50), (Lines{"  (=", "bb"}));

    restart();
    add("aa (= bb", LSRC_ALIGN_LEFT | LSRC_PREFORMATTED);
    EXPECT_EQ(format(60), (Lines{"aa", "(= bb"}));
}

TEST_F(LineBreaking, TheIndentGivesWayToAWidePicture)
{
    add(" ", LSRC_ALIGN_LEFT, {.indent = 20});
    addImage(95, 20);
    // The indent shrinks to what the picture leaves: 100 - 95 = 5, and to nothing once the picture
    // is wider than the line. The space before it collapses, so there is one word position.
    for (const auto& [width, x] : {std::pair(200, 20), {100, 5}, {90, 0}}) {
        format(width);
        EXPECT_EQ(wordPositions(*text), Numbers{x}) << width;
    }
}

TEST_F(LineBreaking, TheIndentGivesWayToTheFirstWord)
{
    // With an indent of 80 just 20 of 100 pixels remain for "aaaa", so the indent falls to 100 -
    // 40 = 60 instead of the word being cut or moved down.
    const struct {
        int indent;
        int x;
        Lines lines;
    } cases[] = {
        {30, 30, {"aaaa bb", "cc"}},
        {60, 60, {"aaaa", "bb cc"}},
        {80, 60, {"aaaa", "bb cc"}},
    };
    for (const auto& each : cases) {
        restart();
        add("aaaa bb cc", LSRC_ALIGN_LEFT, {.indent = each.indent});
        EXPECT_EQ(format(100), each.lines) << each.indent;
        EXPECT_EQ(text->lines()[0].x, each.x) << each.indent;
    }
}

TEST_F(LineBreaking, HyphenatesAtTheLastPointThatFitsWithItsHyphen)
{
    add("aa hy\u00ADphen\u00ADation", LSRC_ALIGN_LEFT | LSRC_HYPHENATE);
    // "aa hyphen" is 90 wide and the added hyphen makes it exactly 100. One pixel less sends the
    // break back to the earlier point.
    EXPECT_EQ(format(100), (Lines{"aa hy\u00ADphen\u00AD-", "ation"}));
    EXPECT_EQ(text->lines()[0].width, 100);
    EXPECT_EQ(format(99), (Lines{"aa hy\u00AD-", "phen\u00ADation"}));

    // The word is 110 wide and fits a line of its own, so nothing forces a hyphen and the flags
    // alone decide.
    for (const uint32_t flags : {0u, LSRC_HYPHENATE | LSRC_NOWRAP}) {
        restart();
        add("aa hy\u00ADphen\u00ADation", LSRC_ALIGN_LEFT | flags);
        EXPECT_EQ(format(110)[0], "aa");
    }
}

TEST_F(LineBreaking, HyphenatesAWordThatFitsNoLineWhateverItsStyleSays)
{
    // A word wider than the 90 pixels first moves to a new line and is divided there: "a hyphen-"
    // would fit, yet "a" stays alone. The hyphenation point is used if the rest then fits one
    // line, as "phenates" does with 80. "phenationss" would need 110 and a third line, so that
    // word is cut after nine letters without a hyphen. Code is cut the same way, even at a soft
    // hyphen.
    const struct {
        const char* text;
        uint32_t flags;
        Lines lines;
    } cases[] = {
        {"a hy\u00ADphen\u00ADation", 0, {"a", "hy\u00ADphen\u00AD-", "ation"}},
        {"a hy\u00ADphen\u00ADation", LSRC_NOWRAP, {"a", "hy\u00ADphen\u00AD-", "ation"}},
        {"hy\u00ADphenates", 0, {"hy\u00AD-", "phenates"}},
        {"hy\u00ADphenate\u2014s", 0, {"hy\u00ADphenate", "\u2014s"}},
        {"hy\u00ADphenationss", 0, {"hy\u00ADphenati", "onss"}},
        {"code\u00ADcode\u00ADcode", LSRC_PREFORMATTED, {"code\u00ADcode\u00ADc", "ode"}},
        {"aa hy\u00ADphens", 0, {"aa", "hy\u00ADphens"}},
        {"wordwords\u00A0wordwordwords", 0, {"wordwords\u00A0", "wordwordw", "ords"}},
        {"{\n  codecode", LSRC_PREFORMATTED, {"{", "", "codecode"}},
    };
    for (const auto& each : cases) {
        restart();
        add(each.text, LSRC_ALIGN_LEFT | each.flags);
        EXPECT_EQ(format(90), each.lines);
    }

    // The 21 letters fill three lines of nine, nine and three. "hy-" would leave 19 letters, which
    // need three more lines.
    restart();
    add("hy\u00ADphenationphenationp", LSRC_ALIGN_LEFT);
    EXPECT_EQ(format(95), (Lines{"hy\u00ADphenati", "onphenati", "onp"})) << "a hyphen would cost a line";
}

TEST_F(LineBreaking, AddsNoHyphenToCode)
{
    // The word needs 80 of 60 pixels, so it must be divided even where hyphens are off. The <i>
    // shows that text nested deeper in <code> still counts as code.
    StyledDocument book("<p id='text'>word&shy;word</p><p id='code'><code><i>word&shy;word</i></code></p>",
                        "p { hyphens: none }");
    book.layOut(60, 100);
    EXPECT_EQ(linesOf(*formattedTextOf(book.byId("text"))), (Lines{"word\u00AD-", "word"}));
    EXPECT_EQ(linesOf(*formattedTextOf(book.byId("code"))), (Lines{"word\u00ADwo", "rd"}));
}

TEST_F(LineBreaking, BreaksAddressesBehindTheirSignsWithoutAHyphen)
{
    // "a wiki.deb-" would fit into 120, but the break behind the dot wins because it needs no
    // hyphen. Dots in numbers and abbreviations offer no such break: "a 3." would fit into 80, yet
    // "3.14159" moves down whole. A slash between words doesn't prevent hyphenation either.
    const struct {
        const char* text;
        int width;
        Lines lines;
    } cases[] = {
        {"a wi\u00ADki.deb\u00ADian.org", 120, {"a wi\u00ADki.", "deb\u00ADian.org"}},
        {"a some\u00ADbody@exam\u00ADple.org", 150, {"a some\u00ADbody@", "exam\u00ADple.org"}},
        {"a 3.14159 e.g.oo", 80, {"a", "3.14159", "e.g.oo"}},
        {"a and/com\u00ADpany", 100, {"a and/com\u00AD-", "pany"}},
    };
    for (const auto& each : cases) {
        restart();
        add(each.text, LSRC_ALIGN_LEFT | LSRC_HYPHENATE);
        EXPECT_EQ(format(each.width), each.lines);
    }
}

TEST_F(LineBreaking, SpacesIdeographsEvenly)
{
    add("一二三abc", LSRC_ALIGN_JUSTIFY);
    format(35);
    // Five spare pixels go to two gaps, the odd one to the first: 10 + 3 = 13, then 23 + 2 = 25.
    EXPECT_EQ(wordPositions(*text), (Numbers{0, 13, 25}));
}

TEST_F(LineBreaking, LeavesALineThatIsFullEnoughUnhyphenated)
{
    add(std::string(93, 'a') + " bb\u00ADcccccc", LSRC_ALIGN_LEFT | LSRC_HYPHENATE);
    // The letters and their space take 940, which leaves 60 of 1000 or 40 of 980, on either side
    // of the default threshold of 5 %. "bb-" would fit in both cases.
    EXPECT_EQ(format(1000)[1], "cccccc");        // 6 % would stay unused
    EXPECT_EQ(format(980)[1], "bb\u00ADcccccc"); // 4 %
}

TEST_F(LineBreaking, NarrowsSpacesToTakeAnotherWord)
{
    text->setSpaceCondensing(50);
    add("aa bb cc dd", LSRC_ALIGN_LEFT);
    // At 50 % each space may shrink from 10 to 5, so "aa bb cc" goes from 80 down to 70 and no
    // further.
    EXPECT_EQ(format(70), (Lines{"aa bb cc", "dd"}));
    EXPECT_EQ(wordPositions(*text), (Numbers{0, 25, 50}));
    EXPECT_EQ(format(69), (Lines{"aa bb", "cc dd"}));
}

TEST_F(LineBreaking, KeepsPreformattedSpacesAndEmptyLines)
{
    text->setSpaceWidthScale(50);
    add("  a  b\n\nc\n", LSRC_ALIGN_RIGHT | LSRC_PREFORMATTED);
    add("a b", LSRC_ALIGN_LEFT);
    format(200);
    // The empty line counts, but the line feed at the very end opens no further one.
    EXPECT_EQ(ofEachLine(*text, &FormattedLine::y), (Numbers{0, 20, 40, 60}));
    // Preformatted spaces keep their 10 pixels and the line starts at 0 despite the right
    // alignment; the space scale narrows just the ordinary space below to 5.
    EXPECT_EQ(wordPositions(*text, 0), (Numbers{0, 20, 50}));
    EXPECT_EQ(wordPositions(*text, 3), (Numbers{0, 15}));
}

TEST_F(LineBreaking, IndentsTheBlockOnceAndParagraphsThatAskForIt)
{
    add("aa bb", LSRC_ALIGN_LEFT, {.indent = 20});
    add("cc", LSRC_ALIGN_LEFT, {.indent = 20});
    add("dd ee ff", LSRC_ALIGN_LEFT | LSRC_OWN_INDENT, {.indent = -30});
    format(50);
    // The indent of "cc" is ignored because it isn't the block's first paragraph and lacks
    // LSRC_OWN_INDENT. A negative indent leaves the first line at 0 and moves the following ones
    // in.
    EXPECT_EQ(ofEachLine(*text, &FormattedLine::x), (Numbers{20, 0, 0, 0, 30}));
}

TEST_F(LineBreaking, ATabReachesToTheHangingIndent)
{
    add("1\t", LSRC_ALIGN_LEFT, {.indent = -40});
    add("aa bb");
    format(70);
    EXPECT_EQ(wordPositions(*text, 0), (Numbers{0, 40}));
    EXPECT_EQ(wordPositions(*text, 1), (Numbers{40}));
}

TEST_F(LineBreaking, ControlCharactersTakeNoRoom)
{
    add("\u2068a\u2069b\x01", LSRC_ALIGN_LEFT);
    EXPECT_EQ(format(20), Lines{"ab"});
}

TEST_F(LineBreaking, ABlankParagraphHasALineUnlessItIsTheLast)
{
    add(" ", LSRC_ALIGN_LEFT);
    add("a", LSRC_ALIGN_LEFT);
    add(" ", LSRC_ALIGN_LEFT);
    EXPECT_EQ(text->format(100, 1000), 40);
}

TEST_F(LineBreaking, GoesOnPastCharactersThatTheFontCannotMeasure)
{
    struct : FixedFont {
        // Reports no character as measured and writes no widths. The breaker must still advance,
        // or it would never reach the end of the text.
        int measureChars(const Char32*, int, uint16_t*, uint8_t*, int, Char32, const TextMeasuring&) override
        {
            return 0;
        }
    } broken;
    textFormatterAddText(text->formatter(), U"abc", {.lineHeight = 20, .flags = LSRC_ALIGN_LEFT, .font = &broken});
    EXPECT_EQ(format(100), Lines{"abc"});
}

TEST_F(LineBreaking, TakesMoreSourcesAndLongerRunsThanSixteenBitsCount)
{
    // Each number is a paragraph with a line of its own. The 100005 letters give 10000 full lines
    // and one of five, so 70000 + 10001 = 80001.
    for (int i = 0; i < 70000; ++i)
        add(std::to_string(i), LSRC_ALIGN_LEFT);
    add(std::string(100005, 'x'), LSRC_ALIGN_LEFT | LSRC_HYPHENATE);
    const Lines lines = format(100);
    ASSERT_EQ(lines.size(), 80001u);
    EXPECT_EQ(lines[69999], "69999");
    EXPECT_EQ(lines.back(), "xxxxx");
}

TEST_F(LineBreaking, SettingsOutsideTheirRangeAreIgnored)
{
    // 500 is the largest scale accepted, so 501 leaves it in place. The other three calls lie just
    // outside their ranges and leave the defaults.
    text->setSpaceWidthScale(500);
    text->setSpaceWidthScale(501);
    text->setSpaceCondensing(24);
    text->setUnusedSpaceThreshold(-1);
    text->setMaxAddedLetterSpacing(21);
    const TextFormatSettings& settings = text->formatter()->settings;
    EXPECT_EQ((Numbers{settings.spaceWidthScale, settings.minSpaceCondensing, settings.unusedSpaceThreshold,
                       settings.maxAddedLetterSpacing}),
              (Numbers{500, 100, 5, 0}));
}

TEST_F(LineBreaking, AFormatterWithUsedMemoryIsAsNew)
{
    text->formatter()->skipAlignment = true;
    text->setSpaceWidthScale(200);
    add("old text", LSRC_ALIGN_LEFT);
    format(100);
    // The old text must be gone before the next one is made, so that its formatter can be taken
    // over.
    text.reset();

    FormattedText next;
    EXPECT_TRUE(next.sources().empty() && next.lines().empty());
    EXPECT_TRUE(next.formatter()->reusable && !next.formatter()->skipAlignment);
    EXPECT_EQ(next.formatter()->settings.spaceWidthScale, 100);
}

// Pages are cut by the quick lines and drawn with the full ones.
class RandomText : public TextFixture {
protected:
    // Gives 0 to limit - 1; the limit must be above zero.
    int below(int limit) { return int(_random() % unsigned(limit)); }

    void fill()
    {
        static const char* const pieces[] = {"a",  "word",   " ",      " ",      " ",      "  ",
                                             "-",  "\u00AD", "\n",     "\u00A0", "\u201C", "一",
                                             "。", "\u201D", "\u2068", "long",   "\t",     "\u0301"};
        static const uint32_t flags[] = {0,           LSRC_ALIGN_JUSTIFY, LSRC_ALIGN_CENTER,   LSRC_PREFORMATTED,
                                         LSRC_LINK,   LSRC_VALIGN_TOP,    LSRC_VALIGN_BOTTOM,  LSRC_STRUT_CONFINED,
                                         LSRC_NOWRAP, LSRC_FIT_GLYPHS,    LSRC_LOCKED_SPACING, 0};
        restart();
        // Both settings cover their whole accepted range, 25 to 100 and 0 to 20, because values
        // outside would be ignored.
        text->setSpaceCondensing(25 + below(76));
        text->setMaxAddedLetterSpacing(below(21));
        for (int sources = 1 + below(8); sources > 0; --sources) {
            std::string chars;
            // The count may be zero, so empty sources occur too.
            for (int count = below(9); count > 0; --count)
                chars += pieces[below(std::size(pieces))];
            const uint32_t sourceFlags = flags[below(std::size(flags))] | LSRC_HYPHENATE;
            if (below(8) == 0)
                addImage(below(90), below(60), sourceFlags);
            else
                add(chars, sourceFlags,
                    {.size = 10 + 2 * below(12), .verticalOffset = below(7) - 3, .indent = below(9)});
        }
    }

    // Top, height, baseline and the sources of the links that start there, line after line.
    Numbers whatLayoutReads() const
    {
        // Horizontal positions are left out on purpose: lines made with skipAlignment need to
        // agree just in what is collected here.
        Numbers values;
        for (const FormattedLine& line : text->lines()) {
            values.insert(values.end(), {line.y, line.height, line.baseline, line.flags});
            for (const FormattedWord& word : text->words(line)) {
                if (word.flags & WORD_LINK_START)
                    values.push_back(word.source);
            }
        }
        return values;
    }

    static std::u32string lettersOf(std::u32string text)
    {
        // Blanks may collapse and U+2068 is dropped, so neither can be compared. Soft hyphens stay
        // in and must survive.
        std::erase_if(text, [](Char32 c) { return c <= ' ' || c == 0xA0 || c == 0x2068; });
        return text;
    }

private:
    // The fixed seed repeats the same texts in every run, so a reported round can be reproduced.
    std::mt19937 _random{7};
};

TEST_F(RandomText, LinesOnlyGivesTheSameLinesAndNoLetterIsLost)
{
    for (int round = 0; round < 5000; ++round) {
        fill();
        const int width = below(250);
        text->format(width, 1000, {}, 10, 10, true);
        const Numbers full = whatLayoutReads();
        const Lines fullLines = linesOf(*text);

        // Compares the letters in order, so one that is shown twice or in the wrong place fails as
        // well.
        std::u32string shown;
        for (const FormattedWord& word : text->formatter()->words)
            shown += text->textOf(word);
        const std::vector<Char32>& all = text->formatter()->text;
        ASSERT_EQ(lettersOf(shown), lettersOf({all.begin(), all.end()})) << round;

        // The same text is formatted again, now without alignment. What layout reads must agree
        // before completeLines(), the words of each line after it.
        text->formatter()->skipAlignment = true;
        text->format(width, 1000, {}, 10, 10, true);
        ASSERT_EQ(whatLayoutReads(), full) << round;
        ASSERT_FALSE(text->formatter()->reusable);
        text->completeLines();
        ASSERT_EQ(linesOf(*text), fullLines) << round;
    }
}

} // namespace
