// Turning pages, and keeping the place through everything that makes new ones.
#include <functional>
#include <set>

#include "core/setting_keys.h"
#include "dom/document.h"
#include "dom/page/shown_place.h"
#include "graphics/gray_draw_buf.h"
#include "view/page_texts.h"
#include "view/screen_word_picker.h"
#include "view/view_fixture.h"

using Reading = ViewFixture;

// The first page's text is taken before any step forward, so the loop adds only what follows. Both
// modes go through the same book, since pages and scrolled screens divide it in different ways.
TEST_F(Reading, EveryParagraphIsShownOnTheWayThrough)
{
    for (const ViewMode mode : {ViewMode::Pages, ViewMode::Scroll}) {
        view.setViewMode(mode);
        view.doCommand(DCMD_TO_START);
        // At the start there is nothing to step back to, so the command returns false. The loop
        // below ends by the same answer at the other end of the book.
        EXPECT_FALSE(view.doCommand(DCMD_STEP_PAGES_BACK));
        std::string text = utf8(view.pageText());
        while (view.doCommand(DCMD_STEP_PAGES_FORWARD))
            text += utf8(view.pageText());
        for (int chapter = 1; chapter <= 4; ++chapter) {
            // The space after the number keeps c1p1 from being found inside c1p10, so each of the
            // 120 paragraphs must be there itself.
            for (int paragraph = 1; paragraph <= 30; ++paragraph)
                EXPECT_NE(text.find("c" + std::to_string(chapter) + "p" + std::to_string(paragraph) + " "), text.npos)
                    << chapter << " " << paragraph << " in mode " << int(mode);
        }
    }
}

TEST_F(Reading, TheTopOfEachPageLeadsBackToIt)
{
    view.checkRender();
    ASSERT_GT(view.totalPages(), 20);
    for (int page = 0; page < view.totalPages(); ++page) {
        ASSERT_TRUE(view.jumpToPage(page));
        // The position goes through its stored string and back, as it does when a place is kept
        // between readings. A page whose top resolved to a neighbour would make the view drift.
        const String32 path = view.topPositionPointer().toStoredPathString();
        EXPECT_EQ(view.pageOfPointer(view.document()->positionFromString(path)), page);
    }
    // The loop has left the view on its last page, and a jump past the end must return false and
    // still leave it there.
    EXPECT_FALSE(view.jumpToPage(1000));
    EXPECT_EQ(view.currentPageIndex(), view.totalPages() - 1);
    EXPECT_FALSE(view.pageImageFor(1));
}

TEST_F(Reading, ThePlaceOutlastsNewLayoutsAndReopening)
{
    view.jumpToPage(13);
    const String32 place = view.topPositionPointer().toStoredPathString();
    // The place has to be saved before the book is opened again and restored after it. A failed
    // ASSERT_TRUE leaves only this lambda, so the loop over the changes would go on.
    const auto reopen = [&] {
        view.savePosition();
        ASSERT_TRUE(viewer.open(folder.file("tides.fb2")));
        view.restorePosition();
    };
    // The changes build on one another and nothing is reset between them. All are measured against
    // the one place taken at the start, so small shifts that add up over several layouts and
    // reopenings would show too.
    const std::function<void()> changes[] = {
        [&] { set(Setting::kFontSize, "31"); },    reopen, [&] { set(Setting::kFontFace, "DejaVu Sans"); },
        [&] { set(Setting::kMarginLeft, "5"); },   reopen, [&] { view.Resize(900, 500); },
        [&] { set(Setting::kViewMode, "0"); },     reopen, [&] { set(Setting::kInterlineSpace, "150"); },
        [&] { view.doCommand(DCMD_BOLD_TOGGLE); }, reopen, [&] { view.doCommand(DCMD_BOLD_TOGGLE); },
        [&] { set(Setting::kViewMode, "1"); },
    };
    for (const auto& change : changes) {
        change();
        const Rect shown = view.getVisibleDocRect();
        const int y = view.document()->positionFromString(place).screenPoint().y;
        // The bottom of the rectangle is exclusive. The difference of the two addresses is the
        // index of the change, counted from 0, so 1 stands for the first reopening.
        EXPECT_TRUE(y >= shown.top && y < shown.bottom) << "after change " << &change - changes;
    }
}

TEST_F(Reading, BlankLinesAboveThePlaceMayEndThePageBefore)
{
    std::string book = "<html><body>";
    for (int i = 0; i < 60; ++i)
        book += "<p>Line " + std::to_string(i) + ".</p><p>&nbsp;</p><p>&nbsp;</p>";
    ASSERT_TRUE(open("blank.html", book));
    for (int page = 0; view.jumpToPage(page); ++page) {
        const std::string text = utf8(view.pageText());
        const size_t start = text.find("Line");
        const std::string line = text.substr(start, text.find('.', start) + 1 - start);
        // Size 20 comes last, so after the first round every page is looked up in the layout of
        // that size, and each round begins from the same pagination.
        for (const char* size : {"22", "24", "27", "31", "36", "20"}) {
            set(Setting::kFontSize, size);
            EXPECT_TRUE(shows(line)) << line << " at size " << size;
        }
    }
}

TEST_F(Reading, APictureAboveAScrolledScreenStaysAboveIt)
{
    // The 900px below the text leave room to scroll until the picture is out of sight.
    ASSERT_TRUE(open("tall.html", "<html><body><div><img style='width: 200px; height: 560px' "
                                  "src='data:image/gif;base64,R0lGODlhAQABAIAAAHBwcHBwcCwAAAAAAQABAAACAkQBADs='></div>"
                                  "<p id='p' style='margin: 60px 0 900px'>Text</p>"));
    view.setViewMode(ViewMode::Scroll);
    view.checkRender();
    // The paragraph has a 60px margin above it, so a screen that starts 30px above the paragraph
    // begins inside that margin, with the picture wholly above. A new layout must not bring the
    // picture back and push the text down.
    view.jumpToY(view.document()->positionFromString(U"#p").screenPoint().y - 30);
    ASSERT_TRUE(shows("Text"));
    set(Setting::kFontSize, "21");
    EXPECT_TRUE(shows("Text"));
}

TEST_F(Reading, APlaceWhosePathLeadsNowhereIsFoundByItsShareOfTheBook)
{
    view.jumpToPage(13);
    // The entry is changed through this pointer after the book has been opened again, so it has to
    // outlive the reopening and be the one that restorePosition reads.
    ZRHistoryEntry* entry = view.savePosition();
    ASSERT_TRUE(viewer.open(folder.file("tides.fb2")));
    entry->lastPosition.startText = U"/FictionBook/body/gone[3]/text().0";
    view.restorePosition();
    // With the path useless only the share of the book is left, and that is less exact than a
    // path, so one page either way is allowed.
    EXPECT_NEAR(view.currentPageIndex(), 13, 1);
}

TEST_F(Reading, TheCoverOutlastsANewLayoutAndReopening)
{
    std::string book = novel();
    // The cover's href names the id of the binary inserted below, so the two insertions belong
    // together.
    book.insert(book.find("</title-info>"), "<coverpage><image l:href='#c'/></coverpage>");
    book.insert(book.find("</FictionBook>"),
                "<binary id='c'>R0lGODlhAQABAIAAAAAAAP///ywAAAAAAQABAAACAkQBADs=</binary>");
    ASSERT_TRUE(open("covered.fb2", book));
    ASSERT_EQ(view.currentPageIndex(), 0);
    // Without this check the rest would prove little, as page 0 is also where a book opens when no
    // place is kept.
    ASSERT_TRUE(view.pages()[0].isCover());
    set(Setting::kFontSize, "31");
    EXPECT_EQ(view.currentPageIndex(), 0);
    view.savePosition();
    ASSERT_TRUE(viewer.open(folder.file("covered.fb2")));
    view.restorePosition();
    EXPECT_EQ(view.currentPageIndex(), 0);
}

TEST_F(Reading, TheFirstLineOfAPageBelongsToItAlsoInAPaddedParagraph)
{
    constexpr std::string_view kLine = "line\n";
    std::string text;
    for (int i = 0; i < 100; ++i)
        text += kLine;
    ASSERT_TRUE(open("padded.html", "<html><body><pre id='p' style='padding: 30px'>" + text + "</pre></body></html>"));
    view.checkRender();
    ASSERT_GT(view.totalPages(), 3);
    ldomNode* lines = view.document()->elementById(U"p")->firstTextDescendant();
    for (size_t i = 0; i < text.size(); i += kLine.size()) {
        const ldomXPointerBase line(lines, int(i));
        Rect letter;
        ASSERT_TRUE(line.computeRect(letter, /*extended=*/true));
        // The page is found in two ways, from the position and from the height at which its letter
        // is drawn. The 30px of padding would set them apart if one of them left it out.
        EXPECT_EQ(view.pageOfPointer(line), view.pages().pageIndexAtY(letter.top)) << i;
    }
}

TEST_F(Reading, PagesOfFootnotesAloneAreNeverSkipped)
{
    std::string book = novel(2, 3);
    std::string note;
    for (int i = 0; i < 80; ++i)
        note += "<p>A line of the note.</p>";
    // The citation goes into the first section, and its note of 80 paragraphs is too long for the
    // room under the text, so it runs on over pages that hold nothing else.
    book.insert(book.find("</section>"), "<p>Cited<a type='note' l:href='#n'>1</a></p>");
    book.insert(book.find("</FictionBook>"), "<body name='notes'><section id='n'>" + note + "</section></body>");
    ASSERT_TRUE(open("noted.fb2", book));
    view.checkRender();
    // A page that holds only footnotes takes no height of the book's text, which is how it is
    // recognised here.
    ASSERT_EQ(view.pages()[2].height, 0);

    view.jumpToPage(2);
    // Page 2 has no text of its own to point to, so its top position belongs to page 1. Restoring
    // by that position alone would therefore lead a page too far back, yet page 2 is expected
    // below.
    EXPECT_EQ(view.pageOfPointer(view.topPositionPointer()), 1);
    view.savePosition();
    ASSERT_TRUE(viewer.open(folder.file("noted.fb2")));
    view.restorePosition();
    EXPECT_EQ(view.currentPageIndex(), 2);
    set(Setting::kFontSize, "24");
    EXPECT_TRUE(shows("Cited"));
}

TEST_F(Reading, TheRestOfATallLineIsNeverSkipped)
{
    // A line height without a unit is a multiple of the font size. Forty times that is more than
    // one page, so the line takes two pages and "Next" begins the third.
    ASSERT_TRUE(open("tall.html", "<html><body><p style='line-height: 40'>Tall</p>"
                                  "<p style='page-break-before: always'>Next</p></body></html>"));
    ASSERT_TRUE(view.jumpToPage(1));
    ASSERT_EQ(view.totalPages(), 3);
    // Page 1 shows only the rest of the line, and the line's position is on page 0, where it
    // begins.
    EXPECT_EQ(view.pageOfPointer(view.topPositionPointer()), 0);
}

TEST_F(Reading, EachPageOfATallTableRowOrLineHasAPositionOfItsOwn)
{
    std::string lines;
    for (int i = 0; i < 80; ++i)
        lines += "line<br>";
    const std::string beside = "<span style='display: inline-block; vertical-align: top'>";
    // In both shapes a short "a" stands beside the tall part and ends on the first page. From the
    // second page on, the position has to come from inside the tall part.
    for (const std::string& html : {"<table><tr><td valign='top'>a</td><td>" + lines + "</td></tr></table>",
                                    "<p>" + beside + "a</span>" + beside + lines + "</span></p>"}) {
        ASSERT_TRUE(open("tall.html", "<html><body>" + html + "</body></html>"));
        // The label is the first nine characters of the markup, "<table><t" or "<p><span ", enough
        // to tell the two cases apart.
        for (int page = 0; view.jumpToPage(page); ++page)
            EXPECT_EQ(view.pageOfPointer(view.topPositionPointer()), page) << html.substr(0, 9);
        EXPECT_GT(view.totalPages(), 2);
    }
}

TEST_F(Reading, EachPageOfATallTableRowHasItsTextWhereverTheTallCellStands)
{
    std::string lines;
    for (int i = 0; i < 80; ++i)
        lines += "<p><a href='#" + std::to_string(i) + "'>line" + std::to_string(i) + "</a></p>";
    // The percent sign marks where the tall cell's lines go: in the first cell, the last, or one
    // followed by an empty cell. A search that looks only at the first or last cell of a row would
    // fail in one of them.
    for (const char* row : {"<td>%</td><td>a</td>", "<td>a</td><td>%</td>", "<td>a</td><td>%</td><td></td>"}) {
        std::string html = "<html><body><table><tr valign='top'>" + std::string(row) + "</tr></table>";
        html.replace(html.find('%'), 1, lines);
        ASSERT_TRUE(open("row.html", html));
        view.jumpToPage(1);
        ASSERT_GT(view.totalPages(), 2);
        ldomXRangeList links;
        view.getCurrentPageLinks(links);
        // Every line is a link of its own, so the links found on the page show which lines were
        // reached. The first of them must begin on this page and not at the top of the row.
        ASSERT_GT(links.count(), 5) << row;
        EXPECT_EQ(view.pageOfPointer(links[0]->start()), 1) << row;
        EXPECT_EQ(view.pageOfPointer(view.midScreenBlockPointer()), 1) << row;
    }
}

TEST_F(Reading, APageAmidEmptyOnesHasAPosition)
{
    ASSERT_TRUE(open("void.html", "<html><body><p>a</p><a><div style='padding: 300in 0'>b</div></a></body></html>"));
    view.checkRender();
    ASSERT_GT(view.totalPages(), 20);
    // The letter b stands between two equal stretches of padding, so it falls near the middle of
    // the book. Of 40 pages, 10 and 30 would be tried: one in the padding above it and one in that
    // below.
    for (const int quarter : {1, 3}) {
        view.jumpToPage(view.totalPages() * quarter / 4);
        EXPECT_TRUE(view.topPositionPointer().isSet());
    }
}

TEST_F(Reading, TheReadersFaceStandsInForOnesThatAreNotThere)
{
    ASSERT_TRUE(open("faces.html", "<html><body style='font-family: Absent, sans-serif'><p id='p'>a <b id='b'>b</b> "
                                   "<i id='m' style='font-family: Absent, monospace'>c</i></p></body></html>"));
    // The layout has to be brought up to date first, since a changed setting gives the nodes new
    // fonts. The name is copied into a string, so the result doesn't depend on the font staying
    // alive.
    const auto faceOf = [&](const Char32* id) {
        view.checkRender();
        return std::string(view.document()->elementById(id)->font()->typefaceName().view());
    };
    for (const char* face : {"PT Serif", "Liberation Serif", "FreeSerif"}) {
        set(Setting::kFontFace, face);
        EXPECT_EQ(faceOf(U"p"), face);
        EXPECT_EQ(faceOf(U"b"), face);
        // A fixed-width family keeps its meaning: the missing face is replaced by some monospaced
        // one, whichever is installed, and not by the reader's.
        EXPECT_NE(faceOf(U"m").find("Mono"), std::string::npos);
    }
}

TEST_F(Reading, TheBoxOfAnUnreadablePictureKeepsItsThinFrame)
{
    writeFile(folder.file("a.svg"), "<svg xmlns='http://www.w3.org/2000/svg'/>");
    ASSERT_TRUE(open("box.html", "<html><body><img style='width: 100%' src='a.svg'></body></html>"));
    // The image has one byte a pixel and 400 pixels a row, so this is row 70, which crosses the
    // box.
    const std::string row = pixels().substr(70 * 400, 400);
    // Of the 400 pixels 398 are white, which leaves one for the frame on each side.
    EXPECT_EQ(std::ranges::count(row, '\xFF'), 398);
}

TEST_F(Reading, PicturesAreDitheredOnAPanelOfFewGrays)
{
    ASSERT_TRUE(open("gray.html", "<html><body><img style='width: 100%' src='data:image/gif;base64,"
                                  "R0lGODlhAQABAIAAAHBwcHBwcCwAAAAAAQABAAACAkQBADs='></body></html>"));
    // Two bits a pixel give four grays, too few for most shades of a picture.
    LVGrayDrawBuf buffer(400, 600, 2);
    view.drawScreenTo(buffer, 0, 0, false);
    const uint8_t* row = buffer.rowPointer(200);
    const uint8_t* next = buffer.rowPointer(201);
    // Dithering varies its pattern from row to row. Without it, two neighbouring rows in the
    // middle of an evenly coloured picture would be equal.
    EXPECT_FALSE(std::equal(row, row + buffer.rowBytes(), next));
}

TEST_F(Reading, AHiddenPlaceLeadsToTheTextBehindIt)
{
    ASSERT_TRUE(open("hidden.html", "<html><body><p>First</p><p style='page-break-before: always'>Second</p>"
                                    "<h1 id='h' style='display: none'>Hidden</h1><p>Third</p></body></html>"));
    view.document()->toc()->addChild(U"Hidden", view.document()->positionFromString(U"#h"), {});
    // The new entry is the last child. Its heading has no box and so no page of its own; it gets
    // that of "Third", the text behind it, on the second page.
    EXPECT_EQ(view.getToc()->childAt(view.getToc()->childCount() - 1)->page(), 1);
    ASSERT_TRUE(view.goLink(U"#h"));
    EXPECT_TRUE(shows("Third"));
}

TEST_F(Reading, AnEmptyAnchorLeadsToTheTextBehindIt)
{
    const std::string anchor = "<a id='x'></a>";
    const std::string next = "<h1 style='page-break-before: always'>Heading</h1>";
    // In the first three places the anchor stands before the page break, so its own spot is on
    // page 0 and only the heading behind it is on page 1. In the last two it follows the heading,
    // inside a cell or an inline block with nothing in it.
    for (const std::string& place :
         {"<p>" + anchor + "</p>" + next, anchor + next, "<div style='float: left'>" + anchor + "</div>" + next,
          next + "<table><tr><td>" + anchor + "</td><td>Cell</td></tr></table>",
          next + "<p><span style='display: inline-block'>" + anchor + "</span>Text</p>"}) {
        SCOPED_TRACE(place);
        ASSERT_TRUE(open("anchor.html", "<html><body><p>First</p>" + place + "</body></html>"));
        view.document()->toc()->addChild(U"Anchor", view.document()->positionFromString(U"#x"), {});
        EXPECT_EQ(view.getToc()->childAt(view.getToc()->childCount() - 1)->page(), 1);
        ASSERT_TRUE(view.goLink(U"#x"));
        EXPECT_EQ(view.currentPageIndex(), 1);
    }
}

TEST_F(Reading, AnchorsInARowLeadWhereEachLeadsByItself)
{
    // Here a and b are empty and c is hidden, so several anchors in a row have to look further on
    // for their text. At the other end, j has no text behind it at all.
    const std::string empty = "<p id='a'></p><div><p id='b'></p><h1 id='c' style='display: none'>x</h1></div>";
    ASSERT_TRUE(open("anchors.html", "<html><body>" + empty +
                                         "<p id='d'>One<b id='e'></b></p><p id='f'></p><p id='g'>"
                                         "Two</p><p id='h'></p><div style='height: 9000px'></div><p id='i'>Three</p>"
                                         "<p id='j'></p></body></html>"));
    view.checkRender();
    AnchorTargets targets;
    // One object answers for all the anchors, while targetOfAnchor finds each from nothing. The
    // ids run from a to j, then go back, skip about and repeat, so whatever the object keeps from
    // earlier calls must not change an answer.
    for (const char id : std::string_view("abcdefghijbdjhaa")) {
        const auto anchor = view.document()->positionFromString(String32((std::string("#") + id).c_str()));
        EXPECT_EQ(targets.of(anchor), targetOfAnchor(anchor)) << id;
    }
}

TEST_F(Reading, ScrollingByLinesReachesTheLastOne)
{
    view.setViewMode(ViewMode::Scroll);
    view.doCommand(DCMD_TO_FINISH);
    EXPECT_FALSE(view.doCommand(DCMD_STEP_LINE_FORWARD));
    EXPECT_EQ(view.getVisibleDocRect().bottom, view.docFullHeight());
    // The last chapter must begin on a page that exists, so its index is below the count.
    EXPECT_LT(view.getSectionPages().back(), view.totalPages());

    view.jumpToY(0);
    // The far end of the scroll bar must lead to the same end of the book as the command did, and
    // the position read back must be the maximum itself.
    EXPECT_TRUE(view.jumpToScrollPos(view.scrollInfo().maxPos));
    EXPECT_EQ(view.getVisibleDocRect().bottom, view.docFullHeight());
    EXPECT_EQ(view.scrollInfo().pos, view.scrollInfo().maxPos);
}

TEST_F(Reading, AWideWindowShowsSpreads)
{
    view.Resize(1200, 800);
    view.requestFontSize(30);
    view.setViewMargins(50, 8, 20, 8);
    view.checkRender();
    // Each page is 610 wide, so the two overlap by 20, from 590 to 610, around the middle of the
    // window at 600.
    EXPECT_EQ(view.effectivePageMargins(0), (Rect{0, 0, 610, 800}));
    EXPECT_EQ(view.effectivePageMargins(1), (Rect{590, 0, 1200, 800}));
    // A spread begins with an even page, so a jump to page 7 makes page 6 the current one. Page 7
    // is then on the right, where the point at x 800 lies.
    view.jumpToY(view.pages()[7].start);
    EXPECT_EQ(view.currentPageIndex(), 6);
    EXPECT_EQ(view.pageOfPointer(view.positionAtPoint({800, 300})), 7);
    // With letters this large the same window is too narrow for two pages.
    view.requestFontSize(61);
    EXPECT_EQ(view.pagesOnScreen(), 1);
}

TEST_F(Reading, ATapFindsTheWordThatIsDrawnUnderIt)
{
    for (const ViewMode mode : {ViewMode::Pages, ViewMode::Scroll}) {
        view.setViewMode(mode);
        view.jumpToPage(2);
        const std::string plain = pixels();
        ldomXRange word;
        ASSERT_TRUE(ldomXRange::selectWordAt(word, view.positionAtPoint({80, 284})));
        word.setFlags(ldomXRange::kPlainMark);
        view.markRange(word);
        const std::string marked = pixels();
        // The first byte that differs, divided by the 400 bytes of a row, is the row where the
        // mark begins: byte 108000 is in row 270. It may lie from 252 to 288, close to the tap at
        // 284.
        const int firstRow = int(std::ranges::mismatch(plain, marked).in1 - plain.begin()) / 400;
        EXPECT_NEAR(firstRow, 284 - 14, 18);
        Rect rect;
        ASSERT_TRUE(view.positionScreenRect(word.start(), rect));
        EXPECT_TRUE(rect.top <= 284 && 284 < rect.bottom) << rect.top << " to " << rect.bottom;
        // The mark has to go before the next mode, whose first image must be without one.
        view.unmarkAll();
    }
}

TEST_F(Reading, ChaptersByContentsAndByMarks)
{
    std::vector<TocEntry*> items;
    ASSERT_TRUE(view.collectTocItems(items));
    ASSERT_EQ(items.size(), 4u);
    // The second page of the chapter is used, so the title has to come from a heading on an
    // earlier page.
    view.jumpToPage(items[1]->page() + 1);
    EXPECT_EQ(utf8(getPositionTitle(view)), "Chapter 2");
    view.doCommand(DCMD_CHAPTER_STEP, 1);
    EXPECT_TRUE(shows("Chapter 3"));
    view.doCommand(DCMD_CHAPTER_STEP, -1);
    EXPECT_TRUE(shows("Chapter 2"));

    EXPECT_EQ(view.getChapterMarks(4, 3), (std::vector{0, kWholeBook})); // too many for the room
    // With enough room there are six marks: the two ends above and one for each of the four
    // chapters.
    EXPECT_EQ(view.getChapterMarks(100, 3).size(), 6u);
    // The number is copied before the new font size lays the book out again, and the entry is then
    // fetched anew.
    const int oldPage = items[3]->page();
    set(Setting::kFontSize, "30");
    EXPECT_GT(view.getToc()->childAt(3)->page(), oldPage);
}

TEST_F(Reading, BooksWithoutSectionsHaveChaptersByTheirTitles)
{
    std::string lines;
    for (int i = 0; i < 20; ++i)
        lines += "\\uText\\u\n";
    const std::pair<std::string, std::string> books[] = {
        {"a.html", "<html><body><h1>One</h1><p>a</p><h1 style='page-break-before: always'>Two</h1><p>b</p>"},
        {"a.pml", "\\X0One\\X0\n" + lines + "\\X0Two\\X0\n" + lines + lines},
    };
    for (const auto& [name, text] : books) {
        ASSERT_TRUE(open(name, text));
        ASSERT_EQ(view.getToc()->childCount(), 2) << name;
        // Chapters are counted from 0, so this is the second one.
        ASSERT_TRUE(view.jumpToChapter(1));
        EXPECT_TRUE(shows("Two")) << name;
    }
}

TEST_F(Reading, TheTextOfAPageBeginsWithTheCellThatGoesOn)
{
    std::string lines;
    for (int i = 0; i < 60; ++i)
        lines += "Line" + std::to_string(i) + "<br/>";
    // "Who" ends on the first page while the cell beside it goes on, so later pages begin in the
    // middle of the second cell. None of its lines may be lost where one page ends and the next
    // begins.
    ASSERT_TRUE(open("cells.html", "<html><body><table><tr><td>Who</td><td>" + lines +
                                       "</td></tr><tr><td>Next</td><td>Last</td></tr></table></body></html>"));
    std::string text;
    for (int page = 0; view.jumpToPage(page); ++page)
        text += utf8(view.pageText());
    for (int i = 0; i < 60; ++i)
        EXPECT_NE(text.find("Line" + std::to_string(i)), text.npos) << i;
}

TEST_F(Reading, AChapterBeginsWithItsTextNotWithTheSpaceAbove)
{
    ASSERT_TRUE(open("space.fb2", "<FictionBook><body><section><p>First</p></section><section><empty-line/>"
                                  "<p style='page-break-before: always'>Second</p></section></body></FictionBook>"));
    // The second section opens with an empty line that still fits on page 0, but its text starts
    // on page 1, and that is the page that counts.
    EXPECT_EQ(view.getSectionPages(), (std::vector{0, 0, 1}));
}

TEST_F(Reading, TheHeaderCountsDownToEachChaptersEnd)
{
    const TocEntry& contents = *view.getToc();
    const int count = view.totalPages();
    for (int chapter = 1; chapter < 4; ++chapter) {
        const int next = contents.childAt(chapter)->page();
        for (int page = contents.childAt(chapter - 1)->page(); page < next; ++page) {
            // The middle number counts the pages left, this one included. With the next chapter on
            // page index 7 of 40 pages, index 5 gives "6 / 2 / 40", and the chapter's last page
            // gives 1, never 0.
            EXPECT_EQ(utf8(formatPageNumberText(view, page, count, true)),
                      std::to_string(page + 1) + " / " + std::to_string(next - page) + " / " + std::to_string(count));
        }
    }
}

TEST_F(Reading, LinksLeadOnAndBack)
{
    ASSERT_TRUE(view.doCommand(DCMD_LINK_SELECT_FIRST));
    ASSERT_TRUE(view.doCommand(DCMD_LINK_FOLLOW));
    EXPECT_TRUE(shows("Chapter 2"));
    ASSERT_TRUE(view.doCommand(DCMD_HISTORY_BACK));
    EXPECT_TRUE(shows("Chapter 1"));
    // Only one link has been followed, so after one step back the history has no earlier place.
    EXPECT_FALSE(view.doCommand(DCMD_HISTORY_BACK));
    ASSERT_TRUE(view.doCommand(DCMD_HISTORY_FORWARD));
    EXPECT_TRUE(shows("Chapter 2"));

    ASSERT_TRUE(view.stepLinkBackward(false));
    // False here means that the view itself didn't go anywhere: the address leads out of the book
    // and is handed to the viewer instead.
    EXPECT_FALSE(view.followSelectedLink());
    EXPECT_EQ(utf8(viewer.outsideLink), "https://example.org/");
    EXPECT_FALSE(view.stepLinkForward(false));
    EXPECT_FALSE(view.goLink(U"#nowhere"));
}

TEST_F(Reading, SentencesAndWordsAreSelectedByCommands)
{
    const auto selected = [&] { return utf8(view.document()->selections()[0]->collectText()); };
    view.goLink(U"#c2");
    for (const int command : {DCMD_SENTENCE_SELECT_FIRST, DCMD_SENTENCE_SELECT_NEXT, DCMD_SENTENCE_SELECT_NEXT})
        ASSERT_TRUE(view.doCommand(command));
    EXPECT_EQ(selected(), "Paragraph c2p1 begins here.");
    // Moving the start by two words drops "Paragraph c2p1", and moving the end by two adds "The
    // water" from the next sentence.
    view.doCommand(DCMD_SELECTION_START_BY_WORDS, 2);
    view.doCommand(DCMD_SELECTION_END_BY_WORDS, 2);
    EXPECT_EQ(selected(), "begins here. The water");
    {
        // The picker lives only in this block. When it is destroyed it must take its selection
        // with it, which the check after the block relies on.
        ScreenWordPicker picker(view);
        ASSERT_TRUE(picker.selectedWord());
        const std::string middle = selected();
        picker.stepSelection(WordMoveDirection::Right);
        EXPECT_NE(selected(), middle);
    }
    EXPECT_TRUE(view.document()->selections().isEmpty());
}

TEST_F(Reading, TheRunningTextHasTheReadersFaceAndOtherFamiliesHaveOrHaveNotSerifs)
{
    struct Case {
        const char* readers;
        const char* runningFamily;
        const char* faces; // of the running text, "sans-serif" and "serif"
    };
    // The running text gets the reader's face whatever family the book gives it, and so does any
    // element that asks for that same family. Another family gets a relative with or without
    // serifs: under PT Serif, sans-serif becomes PT Sans, but stays PT Serif if the running text
    // is itself sans-serif.
    const Case cases[] = {
        {"PT Serif", "inherit", "PT Serif|PT Sans|PT Serif|"},
        {"PT Serif", "serif", "PT Serif|PT Sans|PT Serif|"},
        {"PT Serif", "sans-serif", "PT Serif|PT Serif|PT Serif|"},
        {"DejaVu Sans", "inherit", "DejaVu Sans|DejaVu Sans|DejaVu Serif|"},
        {"DejaVu Sans", "serif", "DejaVu Sans|DejaVu Sans|DejaVu Sans|"},
        // It doesn't tell whether it has serifs.
        {"TeX Gyre Termes Math", "inherit", "TeX Gyre Termes Math|TeX Gyre Termes Math|TeX Gyre Termes Math|"},
    };
    // The text closes the i element that each start opens. The 99 letters in pre outnumber the
    // running text, yet they must not make the fixed-width family count as the book's main one.
    const std::string text =
        "</i>the running text, <b>most of the letters</b> there are<pre>" + std::string(99, 'x') +
        "</pre><p id='q' style='font-family: sans-serif'>a</p><p id='r' style='font-family: serif'>"
        "b</p><p id='s' style='font-family: Absent, sans-serif'>c</p>";
    for (const Case& c : cases) {
        set(Setting::kFontFace, c.readers);
        const std::string family = "font-family: " + std::string(c.runningFamily);
        // The family is set on html by a style sheet, on body, or on a div inside it. The result
        // must be the same wherever the running text gets it from.
        for (const std::string& start :
             {"<head><style>html {" + family + "}</style></head><body><i id='p'>",
              "<body style='" + family + "'><i id='p'>", "<body><div style='" + family + "'><i id='p'>"}) {
            SCOPED_TRACE(c.readers + start);
            ASSERT_TRUE(open("a.html", "<html>" + start + text));
            view.checkRender();
            const auto faceOf = [&](const Char32* id) {
                return view.document()->elementById(id)->font()->typefaceName().data() + std::string("|");
            };
            EXPECT_EQ(faceOf(U"p") + faceOf(U"q") + faceOf(U"r"), c.faces);
            // A list that begins with a missing face is treated as the running text, even where
            // plain sans-serif gives another face.
            EXPECT_EQ(faceOf(U"s"), faceOf(U"p"));
        }
    }
}

TEST_F(Reading, UnderAFixedWidthFaceHeadingsKeepTheirFamily)
{
    set(Setting::kFontFace, "PT Mono");
    // A fixed-width face for the running text must not spread to a heading that asks for
    // sans-serif.
    ASSERT_TRUE(open("a.html", "<p>the running text</p><h1 id='h' style='font-family: sans-serif'>a</h1>"));
    view.checkRender();
    EXPECT_STREQ(view.document()->elementById(U"h")->font()->typefaceName().data(), "PT Sans");
}

TEST_F(Reading, ASelectionThatMovesOnStaysInView)
{
    // The five sentences lie on three pages, so the steps to the third and to the fifth each have
    // to turn the page.
    ASSERT_TRUE(open("short.html", "<html><body><p>One. Two.</p><p style='page-break-before: always'>Three. Four.</p>"
                                   "<p style='page-break-before: always'>Five.</p>"));
    const auto selectionIsShown = [&] {
        const int y = view.document()->selections()[0]->start().screenPoint().y;
        const Rect shown = view.getVisibleDocRect();
        return y >= shown.top && y < shown.bottom;
    };
    view.doCommand(DCMD_SENTENCE_SELECT_FIRST);
    for (int sentence = 2; sentence <= 5; ++sentence) {
        ASSERT_TRUE(view.doCommand(DCMD_SENTENCE_SELECT_NEXT));
        EXPECT_TRUE(selectionIsShown()) << sentence;
    }
    ASSERT_TRUE(open("tides.fb2", novel(1)));
    view.setViewMode(ViewMode::Scroll);
    view.doCommand(DCMD_SENTENCE_SELECT_FIRST);
    // In a scrolled book the view has to follow by less than a page, so it is checked after every
    // step until no sentence is left.
    while (view.doCommand(DCMD_SENTENCE_SELECT_NEXT))
        EXPECT_TRUE(selectionIsShown());
}

TEST_F(Reading, APageDrawnInAdvanceLooksLikeOneDrawnNow)
{
    set(Setting::kShowClock, "0");
    set(Setting::kShowPercent, "1");
    view.jumpToPage(5);
    // Nothing is prepared until the current page has been drawn, which the call to pixels does.
    EXPECT_FALSE(view.prefetchNeighbourPage(1)); // the current page comes first
    pixels();
    ASSERT_TRUE(view.prefetchNeighbourPage(1));
    // The battery changes after the page was prepared, so its header would be out of date if the
    // stored image were shown as it is.
    view.header().updateBatteryState(BatteryDischarging, 0, 57);
    view.moveByScreens(1);
    ASSERT_TRUE(view.hasCachedCurrentPageImage());
    const std::string prepared = pixels();
    // Dropping the cache forces the second image to be drawn from nothing. The clock is off
    // because a minute passing between the two drawings would make them differ.
    view.dropPageImageCache();
    EXPECT_TRUE(prepared == pixels());
}
