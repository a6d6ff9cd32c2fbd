/*
 * Checks the table of contents as it is made from headings or style hints and as it is saved and
 * read back, and the heights found for page marks. outline() turns the tree into one string with
 * children in brackets, so a case compares names and nesting together. Tests that need heights
 * render a SampleBook, where a line is as high as the font size.
 */
#include "dom/toc.h"

#include <gtest/gtest.h>

#include "dom/sample_book.h"
#include "support/texts.h"

namespace {

// "One(Two Three) Four"; "-" for an entry without a name.
std::string outline(const TocEntry& parent)
{
    std::string text;
    for (const TocEntry* entry : parent.children()) {
        text += (entry->index() > 0 ? " " : "") + (entry->name().isEmpty() ? "-" : utf8(entry->name()));
        if (entry->childCount() > 0)
            text += "(" + outline(*entry) + ")";
    }
    return text;
}

class TocTest : public testing::Test {
    FixedFontManager _fonts;
};

} // namespace

TEST_F(TocTest, IsMadeOfHeadings)
{
    // Each level above an entry needs a parent, so an h3 that comes first gets two nameless ones,
    // and the h2 after it goes under the outer of them. Breaks and line ends in a title become
    // single spaces, and a soft hyphen is dropped.
    const std::pair<const char*, const char*> cases[] = {
        {"<h1>A</h1><h2>B</h2><div><h2>C</h2></div><h1>D</h1>", "A(B C) D"},
        {"<h3>A</h3><h2>B</h2>", "-(-(A) B)"},
        {"<h1>Hy&shy;<i>phen</i></h1>", "Hyphen"},
        {"<h1>\n  Chapter I<br>\n  <b>Down<br></b>Under </h1>", "Chapter I Down Under"},
        {"<h1>Chapter I<br>Down</h1>", "Chapter I Down"},
        {"<p>A</p>", ""},
    };
    for (const auto& [html, expected] : cases) {
        const auto document = parseHtml(html);
        // Must be gone afterwards, even when the text has no headings to replace it.
        document->toc()->addChild(U"old", {}, {});
        document->makeHeadingToc();
        EXPECT_EQ(outline(*document->toc()), expected);
    }
}

TEST_F(TocTest, FollowsTheHintsOfTheStyles)
{
    SampleBook book(".no { -zr-hint: toc-ignore } .two { -zr-hint: toc-level4 toc-level2 }");
    book.parse("<h1>A</h1><h1 class='no'>B</h1><p class='two'>C</p>");
    book.render();
    book->makeHintedToc();
    // Of the two levels in the hint the entry takes 2; at level 4 it would hang under nameless
    // ones.
    EXPECT_EQ(outline(*book->toc()), "A(C)");
    EXPECT_EQ(book->toc()->childAt(0)->childAt(0)->documentY(), 40);

    const auto merged = parseXml("<body><DocFragment>a</DocFragment><DocFragment>b</DocFragment></body>");
    merged->makeHintedToc();
    EXPECT_EQ(outline(*merged->toc()), "- -");
}

TEST_F(TocTest, ReadsBackWholeOrNotAtAll)
{
    const auto document = parseHtml(sampleParagraphs(3));
    const ldomXPointerBase second(document->elementById(U"p1"), 0);
    TocEntry* part = document->toc()->addChild(U"Часть", second, {});
    part->setPage(7);
    part->addChild(U"Lost", {}, U"/html/nowhere");
    PackBuffer buffer(0, true);
    ASSERT_TRUE(document->toc()->serialize(buffer));

    TocEntry root(nullptr);
    PackBuffer whole(buffer.data(), buffer.position());
    ASSERT_TRUE(root.deserialize(document.get(), whole));
    EXPECT_EQ(outline(root), "Часть(Lost)");
    EXPECT_EQ(root.childAt(0)->page(), 7);
    EXPECT_EQ(root.childAt(0)->resolvePosition().node(), second.node());
    EXPECT_EQ(root.childAt(0)->childAt(0)->level(), 2);
    // The path leads nowhere, so the entry is kept but has no height.
    EXPECT_EQ(root.childAt(0)->childAt(0)->documentY(), -1);

    // Every shorter length must fail, as an entry lost unnoticed would leave half a table.
    for (int length = 0; length < buffer.position(); ++length) {
        PackBuffer cut(buffer.data(), length);
        EXPECT_FALSE(root.deserialize(document.get(), cut)) << length;
    }
}

TEST_F(TocTest, AnEndlessTitleDoesNotSpoilTheSave)
{
    const auto document = emptyDocument();
    // More characters than a 16-bit length can count.
    document->toc()->addChild(text32(std::string(100000, 'x')), {}, {});
    PackBuffer buffer(0, true);
    EXPECT_TRUE(document->toc()->serialize(buffer));
}

TEST_F(TocTest, AHiddenPageMarkTakesThePlaceOfTheNearestText)
{
    SampleBook book(".hidden { display: none }");
    book.parse(sampleParagraphs(2) + "<div class='hidden'><p id='inside'>x</p></div><p id='shown'>y</p>" +
               "<div class='hidden'><p id='last'>z</p></div>");
    for (const Char32* path : {U"#p1", U"#inside", U"#last", U"#absent"})
        book->pageMap()->addPage(U"i", {}, path);
    const auto tops = [&book] {
        std::vector<int> found;
        for (int i = 0; i < book->pageMap()->itemCount(); ++i)
            found.push_back(book->pageMap()->itemAt(i)->documentY());
        return found;
    };

    book.render();
    // #inside takes the text after it, at 40. #last has none after it and takes the one before,
    // again at 40. A path to no element gives -1.
    EXPECT_EQ(tops(), (std::vector{20, 40, 40, -1}));

    book->pageMap()->markPagesValid();
    book.fontSize = 10;
    book.render();
    // Half the font size means a new layout, which ends the validity of the pages and halves the
    // heights.
    EXPECT_FALSE(book->pageMap()->hasValidPages());
    EXPECT_EQ(tops(), (std::vector{10, 20, 20, -1}));
}
