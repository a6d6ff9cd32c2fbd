/*
 * Lays small sample books out and checks when a render call does the work and when it returns
 * false because nothing that shapes the pages has changed. A test parses text into a SampleBook,
 * changes an input and renders again; the return value, the callbacks and the hash of the render
 * context tell whether a layout took place. Font weight, kerning and the hyphenation minimum are
 * set outside the book, yet they count as input too. The last test needs no layout and checks how
 * an automatic image scale is resolved.
 */
#include <gtest/gtest.h>

#include <functional>

#include "core/docview_callback.h"
#include "dom/sample_book.h"
#include "render/text/formatted_text_cache.h"
#include "style/language/hyphenation_manager.h"
#include "style/style_metrics.h"

namespace {

class DocumentRenderTest : public testing::Test {
protected:
    // Both settings are static and outlive a test, so a value left behind would alter the layouts
    // of the tests that run later.
    void TearDown() override
    {
        setBaseFontWeight(400);
        HyphenationManager::setLeftMinimum(0);
    }

    FixedFontManager fonts;
};

// Appends one word for each callback, so a single string shows both the order and the number of
// the calls.
struct LayoutEvents : LVDocViewCallback {
    void OnFormatBegin() override { seen += "begin "; }
    void OnFormatDone() override { seen += "done "; }
    void OnRenderComplete() override { seen += "complete "; }

    std::string seen;
};

} // namespace

TEST_F(DocumentRenderTest, LaysOutOnceAndThenGivesTheSamePages)
{
    SampleBook book;
    book.parse(sampleParagraphs(12));
    LayoutEvents events;
    EXPECT_TRUE(book.render(&events));
    EXPECT_EQ(events.seen, "begin done complete ");
    // Twelve paragraphs of 20 each.
    EXPECT_EQ(book->totalRenderedHeight(), 240);
    EXPECT_EQ(book->formattedTextCache().capacity(), FormattedTextCache::kMaxCapacity);
    const std::vector<PageEntry> pages = book.pageEntries();
    ASSERT_EQ(pages.size(), 3u);

    // With the list emptied, the second call has to fill it from what the document kept. It
    // returns false and adds no event, yet the pages are the same.
    book.pages.clear();
    EXPECT_FALSE(book.render(&events));
    EXPECT_EQ(events.seen, "begin done complete ");
    EXPECT_EQ(book.pageEntries(), pages);
}

TEST_F(DocumentRenderTest, LaysOutAgainAfterAnythingThatShapesThePages)
{
    // Each change is made on top of the earlier ones, to the same book. The last three ignore the
    // book and touch only shared state, which the hash therefore has to take in as well.
    const std::pair<const char*, std::function<void(SampleBook&)>> changes[] = {
        {"width", [](SampleBook& book) { ++book.width; }},
        {"height", [](SampleBook& book) { ++book.height; }},
        {"font", [](SampleBook& book) { book.fontSize += 2; }},
        {"stylesheet", [](SampleBook& book) { book->loadStyleSheetText("p { margin: 1px }", true); }},
        {"flags", [](SampleBook& book) { book->setDocFlag(DOC_FLAG_ENABLE_FOOTNOTES, false); }},
        {"interline", [](SampleBook& book) { book->setInterlineScale(1200); }},
        {"spaces", [](SampleBook& book) { book->setTextSpacing({.spaceWidthScalePercent = 80}); }},
        {"blocks", [](SampleBook& book) { book->setBlockRenderingFlags(0); }},
        {"pictures", [](SampleBook& book) { book.settings->putInt("zrengine.image.scaling.zoomin.block.scale", 3); }},
        {"weight", [](SampleBook&) { setBaseFontWeight(500); }},
        {"kerning", [](SampleBook&) { globalFontManager->changeKerningMode(KerningOn); }},
        {"hyphenation", [](SampleBook&) { HyphenationManager::setLeftMinimum(4); }},
    };
    SampleBook book;
    book.parse(sampleParagraphs(12));
    book.render();
    for (const auto& [name, change] : changes) {
        const uint32_t hashBefore = book->renderContextHash();
        change(book);
        EXPECT_TRUE(book.render()) << name;
        EXPECT_NE(book->renderContextHash(), hashBefore) << name;
        // This second call shows that the change has been dealt with, so the next round's layout
        // is due to its own change alone.
        EXPECT_FALSE(book.render()) << name;
    }
}

TEST_F(DocumentRenderTest, TrackingSpacesTheLettersOfAllText)
{
    SampleBook book;
    book.parse("<p id='a'>abc</p>");
    // The third letter stands at 20 after two letters of 10. Tracking of 250 adds 5 after each of
    // them, which gives 30; -50 gives the same place as 0.
    for (const auto& [tracking, left] : {std::pair{0, 20}, {250, 30}, {-50, 20}}) {
        book.settings->putInt("zrengine.style.tracking", tracking);
        book.render();
        EXPECT_EQ(ldomXPointerBase(book->elementById(U"a")->firstChildNode(), 2).screenPoint().x, left) << tracking;
    }
}

TEST_F(DocumentRenderTest, PutsTheCoverFirstWhileItIsWanted)
{
    SampleBook book;
    book.parse(sampleParagraphs(1));
    // The third value returns to a state that was already laid out once, and must still count as a
    // change.
    for (const bool hasCover : {true, false, true}) {
        book.hasCover = hasCover;
        EXPECT_TRUE(book.render());
        EXPECT_EQ(book.pages.count(), hasCover ? 2 : 1);
        EXPECT_EQ(book.pages[0].isCover(), hasCover);
    }
}

TEST_F(DocumentRenderTest, KeepsTheStylesThatItGotWhileItWasBuilt)
{
    struct : LVDocViewCallback {
        void OnStylesRecalcBegin() override { ++restyles; }
        int restyles = 0;
    } events;
    SampleBook book("p { margin-top: 5px }");
    book.render(&events); // of nothing, but now it has its settings
    ASSERT_EQ(events.restyles, 1);

    SampleBook built("p { margin-top: 5px }");
    // The properties have to be set before parsing, so that the nodes get their styles while they
    // are built. The render below then has no restyling to report and the shared counter stays at
    // 1. The height of 100 is four lines of 20, each with its margin of 5.
    built->setRenderProps(built.width, built.height, book->defaultFont(), built.settings);
    built.parse(sampleParagraphs(4));
    EXPECT_TRUE(built.render(&events));
    EXPECT_EQ(events.restyles, 1);
    EXPECT_EQ(built->totalRenderedHeight(), 100);
}

TEST(ImageScaling, ResolvesAnAutomaticScaleByTheFontSize)
{
    // A given scale of 0 is resolved by font size: 31 yields 1, 32 and 49 yield 2, and 50 yields
    // 3. A scale of 1, whether resolved or given, turns the mode to 0. A given 4 stays 4 even at
    // font size 10.
    const struct {
        int givenMode, givenScale, fontSize;
        ImageScalingOptions expected;
    } cases[] = {
        {1, 0, 31, {0, 1}}, {1, 0, 32, {1, 2}}, {1, 0, 49, {1, 2}},
        {2, 0, 50, {2, 3}}, {2, 1, 50, {0, 1}}, {1, 4, 10, {1, 4}},
    };
    for (const auto& it : cases) {
        const PropsHandle settings = createEmptyProps();
        settings->putInt("zrengine.image.scaling.zoomout.inline.mode", it.givenMode);
        settings->putInt("zrengine.image.scaling.zoomout.inline.scale", it.givenScale);
        ldomDocument document;
        EXPECT_TRUE(document.updateImageScaling(*settings, it.fontSize));
        EXPECT_EQ(document.imageScaling().zoomOutInline, it.expected) << it.fontSize;
        EXPECT_EQ(document.imageScaling().zoomInInline, ImageScalingOptions());
        // The resolved number goes into the document only. As the 0 survives in the settings,
        // another font size can resolve it anew.
        EXPECT_EQ(settings->intOr("zrengine.image.scaling.zoomout.inline.scale", -1), it.givenScale)
            << "the choice stays";
        EXPECT_FALSE(document.updateImageScaling(*settings, it.fontSize));
    }
}
