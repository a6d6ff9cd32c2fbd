// Documents thrown together from blocks, floats and tables: whatever they look like, drawing must find what layout
// left.
#include <gtest/gtest.h>

#include <random>

#include "render/text/formatted_text.h"
#include "render/text/formatted_text_cache.h"
#include "support/layout_cases.h"

namespace {

// Doubled entries come up twice as often: div, p and td have two chances in 13. Table parts are
// picked without regard to their parent, so a cell may stand outside a table.
constexpr const char* kTags[] = {"div", "div", "p",  "p",     "span",    "li", "table",
                                 "tr",  "td",  "td", "thead", "caption", "hr"};
constexpr const char* kDeclarations[] = {"float:left",
                                         "float:right",
                                         "float:left;width:30%",
                                         "float:right;width:40px;height:70px",
                                         "clear:both",
                                         "margin:10px",
                                         "margin-top:25px",
                                         "margin:0 auto;width:60%",
                                         "padding:4px",
                                         "padding:0 30%",
                                         "border:2px solid",
                                         "height:45px",
                                         "width:0",
                                         "direction:rtl",
                                         "display:inline-block",
                                         "display:table-cell",
                                         "display:list-item",
                                         "text-indent:-15px",
                                         "page-break-before:always",
                                         "page-break-inside:avoid",
                                         "border-collapse:collapse",
                                         "border-spacing:3px"};
constexpr const char* kAbsurdDeclarations[] = {
    "margin:-8000000px",      "margin:8000000%",          "padding:8000000px",
    "width:8000000%",         "height:8000000em",         "min-width:8000000px",
    "border:8000000px solid", "border-spacing:8000000px", "text-indent:-8000000px"};

// Builds nested markup from a seed. One seed and mode give the same text again, also with another
// standard library, because the standard fixes the numbers of std::mt19937 and below() cuts them
// with a remainder instead of a library distribution.
class RandomMarkup {
public:
    RandomMarkup(unsigned seed, bool isAbsurd) : _random(seed), _isAbsurd(isAbsurd) {}

    // Calls element() with one level less each time and falls back on text() at depth 0, which
    // ends the recursion. A depth of 2 gives at most two elements inside each other.
    std::string content(int depth)
    {
        std::string html;
        for (size_t count = 1 + below(3); count > 0; --count)
            html += depth == 0 || below(4) == 0 ? text() : element(depth - 1);
        return html;
    }

private:
    // Gives 0 to limit - 1; a limit of 0 would divide by zero.
    size_t below(size_t limit) { return _random() % limit; }
    std::string pick(std::span<const char* const> items) { return items[below(items.size())]; }

    std::string text()
    {
        std::string words;
        // The count may be 0, which makes empty paragraphs and cells.
        for (size_t count = below(8); count > 0; --count)
            words += std::string(1 + below(6), 'x') + " ";
        return words;
    }

    std::string element(int depth)
    {
        const std::string tag = pick(kTags);
        std::string html = "<" + tag + " style='";
        // Without absurd lengths the condition stops at _isAbsurd and draws no number, so the same
        // seed leads to different documents in the two modes.
        for (size_t count = below(3); count > 0; --count)
            html += (_isAbsurd && below(4) == 0 ? pick(kAbsurdDeclarations) : pick(kDeclarations)) + ";";
        html += below(4) == 0 ? "' rowspan='2' colspan='2'>" : "'>";
        return html + content(depth) + "</" + tag + ">";
    }

    std::mt19937 _random;
    bool _isAbsurd;
};

// The number of paragraphs whose lines, formatted again without the flow, reach out of their box.
int countOverflowingParagraphs(const LaidOut& page)
{
    int count = 0;
    const auto check = [&](ldomNode* element) {
        ldomRenderBoxAccess box(element);
        if (element->renderMethod() != RenderMethod::final || !box.hasBoxFlag(kBoxInnerSet))
            return;
        LVRef<FormattedText> text;
        const int height = element->formatFinalBlock(text, box, box.getInnerBoxWidth());
        // Counts one where the text ends below the box: from an inner top of 4, a height of 40
        // ends at 44 and is too much for a box of 43.
        count += box.getInnerBoxY() + height > box.getHeight();
    };
    // The texts that layout kept must go first, or the check could measure those instead of
    // formatting afresh.
    page->formattedTextCache().clear();
    page->rootElement()->visitElementsPostOrder(check);
    return count;
}

// Layout warns on standard output of every table without room.
std::unique_ptr<LaidOut> layOutSilently(const std::string& html, uint32_t flags)
{
    // Google Test allows one capture of standard output at a time, so this one must be ended by
    // GetCapturedStdout() before the next begins; its text is dropped.
    testing::internal::CaptureStdout();
    auto page = std::make_unique<LaidOut>(html, "", flags);
    testing::internal::GetCapturedStdout();
    return page;
}

} // namespace

TEST(RandomLayout, ParagraphsKeepTheirHeightAndPagesTheirOrder)
{
    for (unsigned seed = 0; seed < 400; ++seed) {
        const std::string html = RandomMarkup(seed, false).content(seed % 3 + 2);
        const auto page = layOutSilently(html, BRF_FULL_FEATURED);
        EXPECT_EQ(countOverflowingParagraphs(*page), 0) << html;

        // Pages may leave gaps between them but not overlap: after one that ends at 80, a start of
        // 75 fails and one of 90 passes.
        int end = 0;
        for (const PageEntry& entry : page->pages()) {
            EXPECT_TRUE(entry.start >= end && entry.height >= 0 && entry.height <= 100) << html;
            end = entry.end();
        }
        EXPECT_LE(end, (*page)->totalRenderedHeight()) << html;
    }
}

TEST(RandomLayout, AbsurdLengthsGivePagesOfTheUsualHeight)
{
    // Listed twice, the full mode gets half of the seeds.
    const uint32_t modes[] = {BRF_FULL_FEATURED, BRF_FULL_FEATURED, BRF_ENHANCED_LAYOUT, BRF_LEGACY};
    for (unsigned seed = 0; seed < 400; ++seed) {
        const std::string html = RandomMarkup(seed, true).content(4);
        const auto page = layOutSilently(html, modes[seed % std::size(modes)]);
        EXPECT_TRUE(std::ranges::all_of(page->pages(), [](const PageEntry& entry) { return entry.height <= 100; }))
            << html;
    }
}
