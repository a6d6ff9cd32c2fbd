/*
 * Checks how page break rules set on a block reach the content inside it. The queries start from
 * an inner node and look at the blocks around it, so one rule on a section must count for its
 * first or last content, or for all of it. Heights set by hand stand in for a layout where the
 * answer depends on them.
 */
#include "render/page_break_rules.h"

#include <gtest/gtest.h>

#include "dom/tree/render_box.h"
#include "render/pages/page_split_context.h"
#include "support/styled_document.h"

namespace {

constexpr char kSection[] = "<div id='section'><p id='first'>a</p><p id='second'>b</p></div><div id='next'>c</div>";

TEST(PageBreakRulesTest, ABreakBeforeASectionIsUsedOnceByItsFirstContent)
{
    const StyledDocument book(kSection, "div { page-break-before: right }");
    // With a height of 6 the first paragraph counts as content, so it uses up the break and the
    // second gets none. At 5 it is passed over, and the break moves on to the second paragraph,
    // even when asked through its text node.
    ldomRenderBoxAccess(book.byId("first")).setHeight(6);
    EXPECT_EQ(getPageBreakBefore(book.byId("second")), PageBreak::Auto);

    ldomRenderBoxAccess(book.byId("first")).setHeight(5);
    EXPECT_EQ(getPageBreakBefore(book.byId("second")->childAt(0)), PageBreak::Right);
    // The section itself reports no break, or there would be one for it and one for its content.
    // The computed style of a block still holds the rule.
    EXPECT_EQ(getPageBreakBefore(book.byId("section")), PageBreak::Auto);
    EXPECT_EQ(book.styleOf("next").pageBreakBefore, PageBreak::Right);
}

TEST(PageBreakRulesTest, RulesAfterReachTheLastChildAndRulesInsideAll)
{
    const StyledDocument book(kSection, "#section { page-break-after: always; page-break-inside: avoid }");
    EXPECT_EQ(getPageBreakAfter(book.byId("first")), PageBreak::Auto);
    EXPECT_EQ(getPageBreakAfter(book.byId("second")), PageBreak::Always);
    EXPECT_EQ(getPageBreakInside(book.byId("first")->childAt(0)), PageBreak::Avoid);
    EXPECT_EQ(getPageBreakInside(book.byId("next")), PageBreak::Auto);
}

TEST(PageBreakRulesTest, TheLegacyRuleLeavesABreakToTheSpaceOfEnclosingBlocks)
{
    // A paragraph's own margin doesn't weaken its break. Padding on the block around it does, and
    // the rule becomes automatic, unless that block demands a break too; then the paragraph keeps
    // it.
    const std::pair<std::string, int> cases[] = {
        {"", LINE_BREAK_AUTO},
        {"p { page-break-before: avoid }", LINE_BREAK_AVOID},
        {"p { page-break-before: verso; margin-top: 1em }", LINE_BREAK_ALWAYS},
        {"p { page-break-before: always } div { padding-top: 1em }", LINE_BREAK_AUTO},
        {"p, div { page-break-before: always } div { padding-top: 1em }", LINE_BREAK_ALWAYS},
    };
    for (const auto& [css, rule] : cases)
        EXPECT_EQ(legacyBreakBeforeRule(StyledDocument(kSection, css).byId("first"), 200), rule) << css;
}

} // namespace
