/*
 * Checks how a position moves through text, and what it says of itself, by characters, words and
 * sentences. stops() records each place a step lands on until the step returns false,
 * placesWhere() each character position where a test holds. Both pass their places to marked(),
 * which prints them as bars in document order. An expected string is thus the whole text, hidden
 * letters included, and one comparison shows the places hit and those passed over.
 */
#include <gtest/gtest.h>

#include <map>

#include "dom/place/position.h"
#include "placed_document.h"

namespace {

using Position = ldomXPointerEx;
using Places = std::multimap<const ldomNode*, int>;

// All text of the document, with a bar at each of the places.
std::string marked(ldomDocument& document, const Places& places)
{
    String32 text;
    for (Position position(document.rootElement(), 0); position.stepToNextText();) {
        const String32 own = position.nodeText();
        const auto [first, last] = places.equal_range(position.node());
        // Runs up to the length itself, as the end of one text node and the start of the next are
        // different places; with both marked, two bars stand together.
        for (int offset = 0; offset <= own.length(); ++offset) {
            text.appendRepeated('|', int(std::count(first, last, Places::value_type(position.node(), offset))));
            if (offset < own.length())
                text += own[offset];
        }
    }
    return utf8(text);
}

enum From { kStart, kEnd };

// The place started from gets no bar, only those a step has reached, so going forward a word start
// at the very front is missing.
std::string stops(std::string_view xml, From from, const std::function<bool(Position&)>& step)
{
    const auto document = parseWithRenderMethods("<body>" + std::string(xml) + "</body>");
    Position position(document->rootElement()->firstTextDescendant(), 0);
    if (from == kEnd) {
        position = Position(document->rootElement(), 0);
        position.stepToLastTextDescendant(true);
    }
    Places places;
    // The limit is for a step that returns true without moving on: the loop still ends, and the
    // comparison fails.
    while (places.size() < 100 && step(position))
        places.emplace(position.node(), position.offset());
    return marked(*document, places);
}

std::string placesWhere(std::string_view xml, bool (Position::*test)() const)
{
    const auto document = parseWithRenderMethods("<body>" + std::string(xml) + "</body>");
    Places places;
    for (Position position(document->rootElement(), 0); position.stepToNextChar();) {
        if ((position.*test)())
            places.emplace(position.node(), position.offset());
    }
    return marked(*document, places);
}

TEST(PositionWords, StepsByCharacters)
{
    const char* xml = "<p>ab<del>h</del><b>c</b></p>";
    EXPECT_EQ(stops(xml, kStart, [](Position& p) { return p.stepToNextChar(); }), "a|b|h|c|");
    EXPECT_EQ(stops(xml, kEnd, [](Position& p) { return p.stepToPrevChar(); }), "|a|bh|c");
}

TEST(PositionWords, StepsByWords)
{
    struct Case {
        const char* xml;
        const char* nextStarts;
        const char* nextEnds;
        const char* prevStarts;
        const char* prevEnds;
    };
    // A hyphen parts words, a full stop alone is none, and 中 and 文 are a word each. In ab中cd a
    // word starts at 中 but none at the c, which leaves ab and 中cd.
    const Case cases[] = {
        {"<p>one, two-3 </p>", "one, |two-|3 ", "one|, two|-3| ", "|one, |two-|3 ", "one|, two|-3| "},
        {"<p>ab中cd</p>", "ab|中cd", "ab|中cd|", "|ab|中cd", "ab|中cd"},
        {"<p>中文</p>", "中|文", "中|文|", "|中|文", "中|文"},
        {"<p>a <del>h </del><b>.</b> b</p><p>c</p>", "a h . |b|c", "a| h . b|c|", "|a h . |b|c", "a| h . b|c"},
    };
    for (const Case& c : cases) {
        EXPECT_EQ(stops(c.xml, kStart, [](Position& p) { return p.stepToNextWordStart(); }), c.nextStarts);
        EXPECT_EQ(stops(c.xml, kStart, [](Position& p) { return p.stepToNextWordEnd(); }), c.nextEnds);
        EXPECT_EQ(stops(c.xml, kEnd, [](Position& p) { return p.stepToPrevWordStart(); }), c.prevStarts);
        EXPECT_EQ(stops(c.xml, kEnd, [](Position& p) { return p.stepToPrevWordEnd(); }), c.prevEnds);
    }
}

TEST(PositionWords, StepsCanBeBoundedAndPartedBySpacesAlone)
{
    const char* xml = "<p>a-b, c中 <i>d</i></p><p>e</p>";
    // With true the steps stay in their paragraph: the last bar stands after d, and the end of e
    // is not reached.
    EXPECT_EQ(stops(xml, kStart, [](Position& p) { return p.stepToNextWordEnd(true); }), "a|-b|, c|中| d|e");
    EXPECT_EQ(stops(xml, kStart, [](Position& p) { return p.stepToWordEnd(); }), "a|-b|, c中| de");
    EXPECT_EQ(stops(xml, kStart, [](Position& p) { return p.stepToSpacedWordEnd(); }), "a-b,| c中| de");
    EXPECT_EQ(stops(xml, kStart, [](Position& p) { return p.stepToNextSpacedWordStart(); }), "a-b, |c|中 |d|e");
    EXPECT_EQ(stops(xml, kEnd, [](Position& p) { return p.stepToPrevSpacedWordEnd(); }), "a-b,| c|中| d|e");
}

TEST(PositionWords, KnowsTheBoundsOfWords)
{
    const char* xml = "<p>ab, c中d</p>";
    // Between c and 中 there is a start but no end, between 中 and d an end but no start, so the two
    // need not pair up in mixed scripts.
    EXPECT_EQ(placesWhere(xml, &Position::atWordStart), "|ab, |c|中d");
    EXPECT_EQ(placesWhere(xml, &Position::atWordEnd), "ab|, c中|d|");
    EXPECT_EQ(placesWhere(xml, &Position::atWordChar), "|a|b, |c|中|d");
}

TEST(PositionSentences, KnowsTheirBounds)
{
    // A colon, the point in 3.5 and quotes around a word end nothing. A closing quote or a loose
    // mark after the stop belongs to the sentence before it. A paragraph without a stop is a
    // sentence too. The two bars before C are the end of the space and the start of the next text
    // node.
    const std::array<const char*, 3> cases[] = {
        {"<p>One. Two: 3.5… end</p>", "|One. |Two: 3.5… |end", "One.| Two: 3.5…| end|"},
        {"<p>Quoi ? Oui. ! a</p>", "|Quoi ? |Oui. ! |a", "Quoi ?| Oui. !| a|"},
        {"<p>“Go.” He \"went\" on.</p>", "|“Go.” |He \"went\" on.", "“Go.”| He \"went\" on.|"},
        {"<p>Head</p><p>A <i>b.</i> <i>C</i></p>", "|Head|A b. ||C", "Head|A b.| C|"},
    };
    for (const auto& [xml, starts, ends] : cases) {
        EXPECT_EQ(placesWhere(xml, &Position::atSentenceStart), starts);
        EXPECT_EQ(placesWhere(xml, &Position::atSentenceEnd), ends);
    }
}

TEST(PositionSentences, StepsFromOneToTheNextAcrossHeadings)
{
    const char* xml = "<p>A b. C d!</p><p>The head</p><p>E f. G</p>";
    EXPECT_EQ(stops(xml, kStart, [](Position& p) { return p.stepToNextSentenceStart(); }),
              "A b. |C d!|The head|E f. |G");
    // From within the first sentence this goes to the end of the one after it, so "A b." gets no
    // bar.
    EXPECT_EQ(stops(xml, kStart, [](Position& p) { return p.stepToNextSentenceEnd(); }), "A b. C d!|The head|E f.| G|");
    EXPECT_EQ(stops(xml, kEnd, [](Position& p) { return p.stepToPrevSentenceStart(); }), "|A b. |C d!|The head|E f. G");
    EXPECT_EQ(stops(xml, kEnd, [](Position& p) { return p.stepToPrevSentenceEnd(); }), "A b.| C d!|The head|E f.| G");
}

TEST(PositionSentences, SeeksTheOneAroundAPosition)
{
    const auto document = parseWithRenderMethods("<p>One. Two <b>bold</b> words. Three.</p>");
    // One position is inside the bold text, the other on its element, yet both bounds lie in the
    // text nodes around it.
    Position start = positionAt(document, "/p/b/text().2");
    Position end = positionAt(document, "/p/b");
    ASSERT_TRUE(start.seekSentenceStart() && end.seekSentenceEnd());
    EXPECT_EQ(marked(*document, {{start.node(), start.offset()}, {end.node(), end.offset()}}),
              "One. |Two bold words.| Three.");
}

} // namespace
