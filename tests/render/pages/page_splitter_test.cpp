#include <gtest/gtest.h>

#include <string>

#include "core/docview_callback.h"
#include "render/pages/page_list.h"
#include "render/pages/page_split_context.h"
#include "support/page_dump.h"

namespace {

constexpr int kPageHeight = 100;
constexpr int kFootnoteGap = 10;
constexpr int kBreakBefore = lineBreakFlags(LINE_BREAK_ALWAYS, LINE_BREAK_AUTO);
constexpr int kBreakAfter = lineBreakFlags(LINE_BREAK_AUTO, LINE_BREAK_ALWAYS);

struct Band {
    int height;
    int flags = 0;
    int gap = 0; // above it; negative when it overlaps the one before
};

class PageSplitting : public testing::Test {
protected:
    void add(int count, Band band)
    {
        for (int i = 0; i < count; ++i) {
            y += band.gap;
            context.addLine(y, y + band.height, band.flags);
            y += band.height;
        }
    }
    // The body stands at y = start, on a page of its own.
    void addFootnote(const Char32* id, int start, int lineCount, int flags = 0)
    {
        y = start;
        add(1, {0, kBreakBefore});
        context.enterFootNote(id);
        add(lineCount, {20, flags});
        context.leaveFootNote();
    }
    std::string split()
    {
        context.splitIntoPages();
        return pageDump(pages);
    }

    PageList pages;
    PageSplitContext context{&pages, kPageHeight, kFootnoteGap, true};
    int y = 0;
};

} // namespace

TEST(PageSplitter, ObeysTheBreakRules)
{
    const struct {
        const char* name;
        std::vector<Band> bands;
        const char* pages;
    } cases[] = {
        {"nothing", {}, ""},
        {"exactly full", {{50}, {50}, {50}}, "0-100 100-150"},
        {"forced after", {{10, kBreakAfter}, {10}}, "0-10 10-20"},
        {"forced before the first line", {{10, kBreakBefore}, {10}}, "0-20"},
        {"avoid outweighs always", {{10, LINE_KEEP_WITH_NEXT}, {10, kBreakBefore}}, "0-20"},
        {"kept together", {{40}, {40, LINE_KEEP_WITH_NEXT}, {40}, {20}, {1}}, "0-40 40-140 140-141"},
        {"no break allowed", {{60, LINE_KEEP_WITH_NEXT}, {60}}, "0-60 60-120"},
        {"too much kept together", {{10}, {60}, {60, LINE_KEEP_WITH_PREVIOUS}}, "0-10 10-70 70-130"},
        {"space at a break", {{90}, {20, LINE_DROP_AT_BREAK}, {5, LINE_DROP_AT_BREAK}, {10}}, "0-90 115-125"},
        {"space at the start", {{20, LINE_DROP_AT_BREAK}, {10}}, "20-30"},
        {"tall line", {{30}, {220}, {40}, {20}}, "0-100 100-200 200-290 290-310"},
        {"tall first line", {{250}}, "0-100 100-200 200-250"},
        {"line inside another", {{90}, {10, kBreakBefore, -50}}, "0-90"},
        {"overlapping line", {{90}, {40, 0, -20}}, "0-90 90-110"},
        {"a blank page", {{10}, {10, kBreakBefore | LINE_BLANK}, {10, kBreakBefore}}, "0-10 20-30"},
        {"a line upon a blank one", {{20, LINE_BLANK}, {10, 0, -15}, {10, kBreakBefore, 5}}, "0-20 20-30"},
        {"a blank book", {{10, LINE_BLANK}}, "0-10"},
    };
    for (const auto& c : cases) {
        PageList pages;
        PageSplitContext context(&pages, kPageHeight);
        int y = 0;
        for (const Band& band : c.bands)
            y = context.addLine(y + band.gap, y + band.gap + band.height, band.flags).end();
        context.splitIntoPages();
        EXPECT_EQ(pageDump(pages), c.pages) << c.name;
    }
}

TEST_F(PageSplitting, AFootnoteTakesRoomOnEveryPageThatCitesIt)
{
    for (int i = 0; i < 5; ++i) {
        add(1, {20});
        context.addLink(U"note");
        context.addLink(U"no such note");
    }
    addFootnote(U"note", 1000, 1);
    EXPECT_EQ(split(), "0-60[1000-1020] 60-100[1000-1020] 1000-1020");
}

TEST_F(PageSplitting, FootnotesStandInTheOrderOfTheirLinks)
{
    add(1, {20});
    context.addLink(U"a");
    context.addLink(U"b", 0);
    EXPECT_EQ(context.linkCount(), 2);
    addFootnote(U"a", 1000, 1);
    addFootnote(U"b", 2000, 1);
    EXPECT_EQ(split(), "0-20[2000-2020][1000-1020] 1000-1020 2000-2020");
}

TEST_F(PageSplitting, AFootnoteFollowsItsLineToTheNextPage)
{
    add(1, {20});
    context.addLink(U"stays");
    add(1, {20, LINE_KEEP_WITH_NEXT});
    context.addLink(U"moves");
    add(1, {20});
    addFootnote(U"stays", 1000, 1);
    addFootnote(U"moves", 2000, 1);
    EXPECT_EQ(split(), "0-20[1000-1020] 20-60[2000-2020] 1000-1020 2000-2020");
}

TEST_F(PageSplitting, ALongFootnoteEndsThePageAndGoesOnBelowTheNext)
{
    add(2, {20});
    context.addLink(U"note");
    add(3, {20});
    addFootnote(U"note", 1000, 4);
    EXPECT_EQ(split(), "0-40[1000-1040] 40-80[1040-1080] 80-100 1000-1080");
}

TEST_F(PageSplitting, AFootnoteOutlastsTheText)
{
    addFootnote(U"note", 0, 5);
    add(1, {40});
    context.addLink(U"note");
    EXPECT_EQ(split(), "0-100 100-140[0-40] 140-140[40-80] 140-140[80-100]");
}

TEST_F(PageSplitting, ALongFootnoteIsNotRepeatedWithoutEnd)
{
    for (int i = 0; i < 300; ++i) {
        add(1, {100});
        context.addLink(U"note");
    }
    addFootnote(U"note", 100'000, 1000);
    split();
    EXPECT_GT(pages.count(), 1000);
    EXPECT_LT(pages.count(), 20'000);
}

TEST_F(PageSplitting, PagesKnowTheirDirectionAndFragment)
{
    add(2, {20, LINE_RTL});
    add(1, {20});
    context.addLink(U"note");
    context.setNonLinear(true);
    add(1, {20, kBreakBefore});
    add(1, {20, LINE_RTL});
    context.setNonLinear(false);
    addFootnote(U"note", 1000, 1, LINE_RTL);

    ASSERT_EQ(split(), "0-60[1000-1020] 60-100 1000-1020");
    EXPECT_EQ(pages[0].type, PAGE_NORMAL | PAGE_MOSTLY_RTL | PAGE_FOOTNOTES_MOSTLY_RTL);
    EXPECT_EQ(pages[1].type, PAGE_NORMAL);
    EXPECT_EQ(pages[1].nonLinear, 1);
    EXPECT_EQ(pages[2].nonLinear, 0);
    EXPECT_TRUE(pages.hasNonLinear());
}

TEST(PageSplitContext, MeasuringContextsPassTheirProgressOn)
{
    struct Recorder : LVDocViewCallback {
        void OnFormatProgress(int percent) override { percents.push_back(percent); }
        std::vector<int> percents;
    } recorder;

    PageSplitContext measuring(nullptr, kPageHeight, 0, false);
    {
        PageList pages;
        PageSplitContext context(&pages, kPageHeight);
        context.reportProgressTo(&recorder, 100, 0);
        measuring.updateRenderProgress(1); // too little
        measuring.updateRenderProgress(1);
        EXPECT_FALSE(context.updateRenderProgress(50)); // too soon
    }
    measuring.updateRenderProgress(1); // nobody is left to tell
    EXPECT_EQ(recorder.percents, std::vector{2});
}

TEST_F(PageSplitting, AFootnoteWithoutRoomTakesItsLineAlong)
{
    add(4, {20});
    context.addLink(U"n"); // 20 pixels are left, of which the gap takes 10
    add(1, {20});
    addFootnote(U"n", 200, 1);
    EXPECT_EQ(split(), "0-60 60-100[200-220] 200-220");
}

TEST_F(PageSplitting, AHeadingWithALongFootnoteStaysWithItsText)
{
    add(2, {20});
    add(1, {20, LINE_KEEP_WITH_NEXT});
    context.addLink(U"n");
    add(1, {20});
    addFootnote(U"n", 200, 3);
    EXPECT_EQ(split(), "0-40 40-60[200-260] 60-80 200-260");
}

TEST_F(PageSplitting, AFootnoteWhoseOwnPlaceIsOnThePageIsNotRepeated)
{
    add(1, {20});
    context.addLink(U"n");
    context.enterFootNote(U"n");
    add(1, {20});
    context.leaveFootNote();
    add(3, {20});
    EXPECT_EQ(split(), "0-100");
}
