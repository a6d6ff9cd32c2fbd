/*
 * Searches ranges and whole documents for a pattern and writes the hits as strings to compare. One
 * hit can consist of several word references, one for each text node it runs through. The first
 * tests look at matching itself, the later ones at how rows of the page and the height of the
 * found area limit a search.
 */
#include <gtest/gtest.h>

#include "dom/page/range_text.h"
#include "support/styled_document.h"
#include "support/texts.h"

namespace {

constexpr bool kForward = false;
constexpr bool kBackward = true;
constexpr int kAll = 100;

// Each hit as the number of its paragraph and its offsets.
std::string told(const ldomWordRefList& hits)
{
    std::string text;
    for (const ldomWordRef& hit : hits) {
        text += text.empty() ? "" : " ";
        text += std::to_string(hit.node->parentNode()->indexInParent()) + ":" + std::to_string(hit.start) + "-" +
                std::to_string(hit.end);
    }
    return text;
}

TEST(TextSearch, FindsAPatternInVisibleText)
{
    // Hits may overlap: aa is in aaa at 0 and 1. A maximum of 1 still yields both hits of the
    // first text, since the text is finished before the search stops. Ignoring case also equates
    // typographic quotes with plain ones and a no-break space with a space. Soft hyphens are
    // passed over but count in the offsets: in x-a-b the hit runs from 2 to 5.
    const struct {
        const char* html;
        const char* pattern;
        bool anyCase;
        bool reverse;
        int maxCount;
        const char* hits;
    } cases[] = {
        {"<p>aaa</p>", "aa", false, kForward, kAll, "0:0-2 0:1-3"},
        {"<p>ab ab</p><p>ab</p>", "ab", false, kBackward, kAll, "1:0-2 0:3-5 0:0-2"},
        {"<p>ab ab</p><p>ab</p>", "ab", false, kForward, 1, "0:0-2 0:3-5"},
        {"<p>Мир мир МИР</p>", "Мир", false, kForward, kAll, "0:0-3"},
        {"<p>Мир мир МИР</p>", "Мир", true, kForward, kAll, "0:0-3 0:4-7 0:8-11"},
        {"<p>ЁЖ Čaj ΟΔΌΣ</p>", "ёж čAJ οδός", true, kForward, kAll, "0:0-11"},
        {"<p>“I don’t,” said Mr.&#xA0;Ray</p>", "\"i don't,", true, kForward, kAll, "0:0-9"},
        {"<p>“I don’t,” said Mr.&#xA0;Ray</p>", "mr. ray", true, kForward, kAll, "0:16-23"},
        {"<p>I don’t</p>", "don't", false, kForward, kAll, ""},
        {"<p>x&#xAD;a&#xAD;b</p>", "ab", false, kForward, kAll, "0:2-5"},
        {"<p>a&#xAD;b</p>", "ab", false, kBackward, kAll, "0:0-3"},
        {"<p>a&#xAD;</p>", "ab", false, kForward, kAll, ""},
        {"<p style='display: none'>ab</p><p>ab</p>", "ab", false, kForward, kAll, "1:0-2"},
        {"<p>ab</p>", "", false, kForward, kAll, ""},
    };
    for (const auto& test : cases) {
        const StyledDocument book(test.html);
        ldomWordRefList hits;
        // The list starts with a leftover entry, which must be gone afterwards even when nothing
        // is found.
        hits.add({});
        const bool found = ldomXRange(book.body(), true)
                               .scanForPattern({text32(test.pattern), test.anyCase, test.reverse, test.maxCount}, hits);
        EXPECT_EQ(told(hits), test.hits) << test.html;
        EXPECT_EQ(found, !hits.isEmpty());
    }
}

// Hits as their words, with "+" between those of one hit.
std::string textsOf(const ldomWordRefList& hits)
{
    std::string text;
    for (const ldomWordRef& word : hits)
        text += (text.empty() ? "" : word.continuesHit ? "+" : ", ") + utf8(word.text());
    return text;
}

TEST(TextSearch, AHitRunsThroughTheTextsOfOneParagraph)
{
    // Ruby annotations, floats inside the text and hidden elements are jumped over, so "old 12man"
    // holds "old man", while a float that opens the paragraph joins the text behind it. A run of
    // spaces or a line break followed by a space matches a single space. Blocks, list items and
    // table cells end the text, so no hit crosses them.
    const struct {
        const char* html;
        const char* pattern;
        const char* hits;
    } cases[] = {
        {"<p>Then <abbr>Mr.</abbr> Ray <b>s<i>a</i>id</b></p>", "mr. ray said", "Mr.+ Ray +s+a+id"},
        {"<p>a<b>b</b>a<b>b</b></p>", "ab", "a+b, a+b"},
        {"<p>a&#xAD;<b>&#xAD;b</b></p>", "ab", "a+b"},
        {"<p>one <b> two</b></p>", "one two", "one + two"},
        {"<p>one<br> two</p>", "one two", "one+ two"},
        {"<p>one<br>two</p>", "onetwo", ""},
        {"<pre>one\n  two</pre>", "one two", "one\n  two"},
        {"<pre>one   two</pre>", " two", "   two"},
        {"<p><span style='float: left'>M</span>r. Ray</p>", "mr. ray", "M+r. Ray"},
        {"<p>old <span style='float: left'>12</span>man</p>", "old man", "old +man"},
        {"<p>old <span style='display: none'>12</span>man</p>", "old man", "old +man"},
        {"<p>old <span style='display: inline-block'>man</span>!</p>", "old man!", "old +man+!"},
        {"<p><ruby>漢<rt>かん</rt>字<rt>じ</rt></ruby>だ</p>", "漢字だ", "漢+字+だ"},
        {"<p><ruby>漢<rt>かん</rt>字<rt>じ</rt></ruby>だ</p>", "かんじ", ""},
        {"<div><div style='float: left'>a</div>b</div>", "ab", ""},
        {"<p>a</p><p>b</p>", "ab", ""},
        {"<ul><li>a<li>b</ul>", "ab", ""},
        {"<table><tr><td>a<td>b</table>", "ab", ""},
        {"<p>a<span style='display: inline-table'><span style='display: table-cell'>b</span></span></p>", "ab", ""},
    };
    for (const auto& test : cases) {
        const StyledDocument book(test.html);
        // Searching backwards changes the order of hits but not that of the words in one hit, so
        // both directions share one expected string; the two hits of "a+b" look alike.
        for (const bool reverse : {kForward, kBackward}) {
            ldomWordRefList hits;
            ldomXRange(book.body(), true).scanForPattern({text32(test.pattern), true, reverse, kAll}, hits);
            EXPECT_EQ(textsOf(hits), test.hits) << test.html;
        }
    }
}

// Six paragraphs of one line, 20 pixels each.
class TextSearchOnPages : public testing::Test {
protected:
    // The rows begin at 0, 20, 40, 60, 80 and 100, and the one at 40 has no x. The numbers in the
    // tests below rest on this.
    TextSearchOnPages() { book.layOut(); }

    std::string find(bool reverse, int minY, int maxY, int maxHeight = 0, int measureFromY = -1)
    {
        ldomWordRefList hits;
        book->findText({U"x", false, reverse, kAll, maxHeight, measureFromY}, minY, maxY, hits);
        return told(hits);
    }

    StyledDocument book{"<p>x-</p><p>x-</p><p>--</p><p>x-</p><p>x-</p><p>x-</p>"};
};

TEST_F(TextSearchOnPages, KeepsToTheRowsItIsGiven)
{
    // Bounds of -1 leave the search open at both ends.
    EXPECT_EQ(find(kForward, -1, -1), "0:0-1 1:0-1 3:0-1 4:0-1 5:0-1");
    // Rows that the bounds merely touch count: 25 is inside the row from 20 to 40, and 70 inside
    // the one from 60 to 80.
    EXPECT_EQ(find(kForward, 25, 70), "1:0-1 3:0-1");
    EXPECT_EQ(find(kBackward, 25, 70), "3:0-1 1:0-1");
    EXPECT_EQ(find(kForward, 45, 50), "");
}

TEST_F(TextSearchOnPages, StopsWhenTheHitsWouldSpreadTooFar)
{
    // The height is measured from the first hit: row 60 is exactly 60 below row 0 and stays, row
    // 80 is too far.
    EXPECT_EQ(find(kForward, 0, 0, 60), "0:0-1 1:0-1 3:0-1");
    // Hits above 50 are free. Measuring starts with the first hit beyond it, at 60, so row 80 is
    // within 20 and row 100 is not.
    EXPECT_EQ(find(kForward, 0, 0, 20, 50), "0:0-1 1:0-1 3:0-1 4:0-1");
    EXPECT_EQ(find(kBackward, 0, 0, 20), "5:0-1 4:0-1");

    ldomWordRefList hits;
    // With the last argument set, the hit exactly 60 below the first is left out, though the
    // search above kept it at the same limit.
    ldomXRange(book.body(), true).scanForPattern({U"x", false, kForward, kAll, 60}, hits, true);
    EXPECT_EQ(told(hits), "0:0-1 1:0-1");
}

} // namespace
