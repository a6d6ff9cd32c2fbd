/*
 * Drives the reader's dialogs as a user would, by commands, keys and touches, and checks what the
 * user would notice: the marked text, the current page and the window on top. The fixture supplies
 * the screen, the window manager and a book, and the helpers here open small books, type digits
 * and find links on the screen. Most steps build on the state that the step before left, so their
 * order within a test matters. One test works without the fixture, on a bare drawing buffer.
 */
#include <filesystem>

#include "app/dialogs/cite_window.h"
#include "app/dialogs/links_dialog.h"
#include "app/dialogs/search_steps.h"
#include "app/dialogs/toc_dialog.h"
#include "app/fb2_fragment.h"
#include "app/reader_fixture.h"
#include "dom/document.h"
#include "support/data_files.h"

namespace {

class Dialogs : public ReaderFixture {
protected:
    // Takes digits only, and relies on the ten digit commands being numbered in sequence.
    void type(std::string_view digits)
    {
        for (const char digit : digits)
            command(ACMD_DLG_DIGIT_0 + (digit - '0'));
    }
    void openBody(const std::string& body) { openBook("body.fb2", wrapTextAsFb2(body.c_str()).data()); }
    void rotate()
    {
        // Swaps the sides and switches the orientation between 0 and 1, so a second call restores
        // the first state.
        wm.reconfigure(screen.getHeight(), screen.getWidth(), 1 - wm.getOrientation());
        settle();
    }
    void addDictionary()
    {
        const std::string folder = root.file("mnt/ext1/system/share/zrq/dict/");
        std::filesystem::create_directories(folder);
        // An index line gives the word, the offset and the length, both in base 64. "river" has
        // offset A = 0 and length F = 5, which is "water"; "rivet" has offset F = 5 and length D =
        // 3, which is "pin". Finding "pin" therefore proves that "rivet" was looked up and not its
        // neighbour.
        writeFile(folder + "tiny.index", "river\tA\tF\nrivet\tF\tD\n");
        writeFile(folder + "tiny.dict", "waterpin");
    }

    // The marked texts, each closed by "|".
    std::string marked() const
    {
        // Paragraphs within one range are joined by "/", so "One./Two.|" is one range over two
        // paragraphs and "River|river|" is two ranges. Nothing marked gives an empty string.
        std::string text;
        for (const ldomXRange* range : view().document()->selections())
            text += utf8(range->collectText('/')) + "|";
        return text;
    }
    bool shows(const char* text) const { return view().pageText().findAscii(text) >= 0; }

    // The page must show at least one link. The point lies just inside the left end of the link's
    // first line, at half its height, and is turned from document into screen coordinates in
    // place.
    static Point firstLinkPointOf(LVDocView& page)
    {
        ldomXRangeList links;
        page.getCurrentPageLinks(links);
        LVValueArray<Rect> lines;
        links[0]->collectLineRects(lines);
        Point point{lines[0].left + 5, lines[0].top + lines[0].height() / 2};
        EXPECT_TRUE(page.docPointToScreen(point));
        return point;
    }

    // Under the links dialog, which squeezes the page into the room above its toolbar.
    Point firstLinkPoint() const
    {
        Rect tools;
        topAs<ZRLinksDialog>()->toolbar()->getRect(tools);
        const Point point = firstLinkPointOf(view());
        // Scales the height by the share of the screen above the toolbar: with the toolbar at 700
        // on a screen 800 high, a y of 400 becomes 350. Needs the links dialog on top.
        return {point.x, point.y * tools.top / screen.getHeight()};
    }
};

// -- all of them ------------------------------------------------------------------------------------------------------

TEST_F(Dialogs, KeepTheirPlaceThroughARotationAndAreNeverBuriedByATap)
{
    addDictionary();
    // The cite dialog has to come last, because it alone stays open after the tap at the end of
    // the loop.
    for (const int opener : {ACMD_GO_PERCENT_DIALOG, ACMD_SEARCH_DIALOG, ACMD_DICTIONARY, ACMD_CITE_DIALOG}) {
        command(opener);
        const Rect upright = top()->getRect();
        rotate();
        const Rect turned = top()->getRect();
        // The intersection equals the dialog only if no part of it lies outside the turned screen.
        EXPECT_EQ(intersection(turned, screen.getRect()), turned) << opener;
        EXPECT_GT(turned.top, screen.getHeight() / 3) << opener;
        rotate();
        EXPECT_EQ(top()->getRect(), upright) << opener;

        // A tap outside closes the other three dialogs but leaves the cite dialog open. In both
        // cases the main window remains at the bottom.
        tap({10, 10});
        EXPECT_EQ(wm.getWindowCount(), opener == ACMD_CITE_DIALOG ? 2 : 1);
        EXPECT_EQ(wm.getWindow(0), window);
    }
}

TEST(StripWindow, SqueezingBlendsASkippedRowOnlyAtTwoBits)
{
    // Eight rows become six, and rows 0 and 4 get no place of their own. At two bits the third
    // result is the mean of rows 3 and 4, pixel by pixel and rounded down: 3 and 1 give 2, 3 and 0
    // give 1, 0 and 1 give 0, 3 and 3 give 3. At eight bits it is row 3 unchanged.
    for (const auto& [depth, thirdRow] : {std::pair{2, 0b10'01'00'11}, std::pair{8, 0b11'11'00'11}}) {
        // Four pixels at two bits fill exactly one byte, so the first byte is the whole row; at
        // eight bits it is the first pixel.
        LVGrayDrawBuf buffer(4, 8, depth);
        const uint8_t rows[] = {0, 1, 2, 0b11'11'00'11, 0b01'00'01'11, 5, 6, 7};
        for (int y = 0; y < 8; ++y)
            buffer.rowPointer(y)[0] = rows[y];
        squeezeRows(buffer, 6);
        const int expected[] = {1, 2, thirdRow, 5, 6, 7};
        for (int y = 0; y < 6; ++y)
            EXPECT_EQ(buffer.rowPointer(y)[0], expected[y]) << depth << " " << y;
    }
}

// -- numbers and contents ---------------------------------------------------------------------------------------------

TEST_F(Dialogs, ANumberNeverPassesTheMaximumAndIsPostedOnlyWithinItsRange)
{
    // Each run starts from page 5, so a result of 5 means that no page was posted. The dialog
    // accepts 1 to 12, and OK closes it in every case.
    const auto pageAfter = [this](std::string_view digits, int erased) {
        command(ACMD_GO_PAGE, 5);
        wm.activateWindow(new ZRNumberEditDialog(&wm, U"Page", {}, ACMD_GO_PAGE, 1, 12));
        type(digits);
        // While digits are left, this command takes away the last one instead of closing the
        // dialog.
        for (int i = 0; i < erased; ++i)
            command(ACMD_DLG_CLOSE);
        command(ACMD_DLG_OK);
        EXPECT_EQ(top(), window);
        return view().currentPageIndex() + 1;
    };
    // Neither 13 nor 132 gets through. Erasing the 2 of "12" leaves 1, and both 0 and an empty
    // entry are outside the range.
    EXPECT_EQ(pageAfter("132", 0), 12);
    EXPECT_EQ(pageAfter("12", 1), 1);
    EXPECT_EQ(pageAfter("0", 0), 5);
    EXPECT_EQ(pageAfter("", 0), 5);

    command(ACMD_GO_PERCENT_DIALOG); // where 0 would be the start of the book
    command(ACMD_DLG_OK);
    EXPECT_EQ(view().currentPageIndex() + 1, 5);
}

TEST_F(Dialogs, TheContentsOpenAtTheCurrentChapterAndTakeAPageNumber)
{
    std::string body;
    // Forty chapters are more than the list shows at once, and each begins a page, so chapter and
    // page numbers agree.
    for (int i = 1; i <= 40; ++i)
        body += "<section><title><p>Part " + std::to_string(i) + "</p></title><p>Text</p></section>";
    openBody(body);
    command(ACMD_GO_PAGE, 25);
    command(ACMD_GO_PAGE_DIALOG);
    const ZRTOCDialog& dialog = *topAs<ZRTOCDialog>();
    const int rows = dialog.rowsPerPage();
    // The division rounds down to the first row of a list page: with 10 rows, entry 24 is on the
    // list page that begins at 20.
    EXPECT_EQ(dialog.topIndex(), 24 / rows * rows);

    command(ACMD_DLG_BACK_10);
    EXPECT_EQ(dialog.topIndex(), 0);
    // With no number begun, a 0 turns to the next page of the list.
    type("0");
    EXPECT_EQ(dialog.topIndex(), rows);
    command(ACMD_DLG_FORWARD_10);
    // Ten list pages forward stop at the last one, which begins at 30 if there are 10 rows.
    EXPECT_EQ(dialog.topIndex(), 39 / rows * rows);
    rotate();
    EXPECT_LT(dialog.rowsPerPage(), rows);
    rotate();

    // Here the 0 follows a 1 and belongs to the number. Page 10 has index 9.
    type("10");
    command(ACMD_DLG_OK);
    EXPECT_EQ(view().currentPageIndex(), 9);
}

// -- keyboards and searching ------------------------------------------------------------------------------------------

TEST_F(Dialogs, ATypedWordIsSearchedAndItsHitsAreSteppedThroughByTouch)
{
    command(ACMD_SEARCH_DIALOG);
    // Each letter is a row digit and a column digit. The alphabet begins at 21, and column 0 is
    // the tenth: "a" is 21, "t" is 30 and "z" is 46. The pair "01" names no row and is dropped as
    // a whole, so the pairs after it stay in step.
    type("46"
         "25"
         "01"
         "22"
         "23"); // "zebc": no row is 0
    // A row digit without its column. The first close takes back this digit and the second a whole
    // letter, which leaves "zeb" for the "ra" to complete.
    type("3");
    command(ACMD_DLG_CLOSE); // the digit
    command(ACMD_DLG_CLOSE); // the "c"
    type("38"
         "21");
    command(ACMD_DLG_OK);
    ASSERT_TRUE(topAs<ZRSelNavigationDialog>());
    EXPECT_EQ(marked(), "zebra|");

    const int first = view().currentPageIndex();
    const Point left{10, 700}, middle{530, 700}, right{1060, 700};
    // The hits lie on two pages. Next from the second wraps round to the first, and previous from
    // the first wraps round to the second.
    tap(right);
    const int second = view().currentPageIndex();
    EXPECT_GT(second, first);
    tap(right);
    EXPECT_EQ(view().currentPageIndex(), first);
    tap(left);
    EXPECT_EQ(view().currentPageIndex(), second);
    swipe(left, right);
    EXPECT_EQ(view().currentPageIndex(), first);
    // Closing the navigation also clears the marks.
    tap(middle);
    EXPECT_EQ(top(), window);
    EXPECT_EQ(marked(), "");
}

TEST_F(Dialogs, ATypedWordIsLookedUp)
{
    addDictionary();
    command(ACMD_DICTIONARY_KEYBOARD);
    for (const char* letter : {"38", "29", "42", "25", "30"}) // "rivet", by row and column
        type(letter);
    command(ACMD_DLG_OK);
    EXPECT_NE(topText().find("pin"), std::string::npos) << topText();
}

TEST_F(Dialogs, ATypedWordIsLookedUpWithoutAnyKeys)
{
    addDictionary();
    command(ACMD_DICTIONARY_KEYBOARD);
    const Rect keyboard = top()->getRect();
    // The keyboard is eleven columns wide, the first of them taken by the digits. Rows and columns
    // count from 0 here and the rows go upwards, so "r", typed as 38 on the keys, is row 2 and
    // column 7. The 40 aims at the middle of a row 85 high.
    const auto tapKey = [&](int row, int column) { // from the lower left corner, beside the digits
        const int width = keyboard.width() / 11;
        tap({keyboard.left + width * (column + 1) + width / 2, keyboard.bottom - 85 * row - 40});
    };
    const Point done{keyboard.right - 30, keyboard.top + 50}, back{keyboard.right - 160, keyboard.top + 50};
    tapKey(2, 7);                   // r
    tapKey(3, 8);                   // i
    for (const int column : {1, 1}) // v, and one too many
        tapKey(1, column);
    // Takes back the second "v", which leaves "riv". That is no entry of the dictionary, yet the
    // text shown includes the one for "rivet".
    tap(back);
    tap(done);
    EXPECT_NE(topText().find("pin"), std::string::npos) << topText();
}

TEST_F(Dialogs, AWordOfThePageIsPickedByItsDigitsAndLookedUp)
{
    addDictionary();
    // The soft hyphen inside "rivet" must not keep the word from being matched and looked up.
    openBody("<p>A River is a river, a ri&#xAD;vet is not; so sit.</p>");
    command(ACMD_DICTIONARY);
    // A digit stands for several letters: "r" and "s" share the 4, so 42 fits "river", "rivet" and
    // "sit". Both places of the same word are marked together, whatever their case.
    type("42");
    EXPECT_EQ(marked(), "River|river|");
    // Stepping back from the first match wraps round to the last.
    command(ACMD_DLG_SCROLL_BACK);
    EXPECT_EQ(marked(), "sit|");
    // A digit that would leave no match is dropped, so the 5 below extends 42 and not 423.
    type("3"); // no word goes on so
    EXPECT_EQ(marked(), "sit|");
    // Now 425 leaves "river" and "rivet", and one step forward reaches the second.
    type("5");
    command(ACMD_DLG_SCROLL_FORWARD);
    command(ACMD_DLG_OK);
    EXPECT_EQ(marked(), "");
    EXPECT_NE(topText().find("pin"), std::string::npos) << topText();
    command(ACMD_DLG_CLOSE);

    command(ACMD_DICTIONARY);
    // With the only digit taken back no word is chosen, and OK just closes the dialog.
    type("4");
    command(ACMD_DLG_CLOSE);
    command(ACMD_DLG_OK); // on no word
    EXPECT_EQ(top(), window);
}

// -- citations --------------------------------------------------------------------------------------------------------

TEST_F(Dialogs, ACitationIsShapedByParagraphsAndSentences)
{
    openBody("<p>One. Two.</p><p><emphasis>Three <strong>big</strong> cats.</emphasis> Four.</p><empty-line/>"
             "<p>Five. Six.</p>");
    command(ACMD_CITE_DIALOG);
    // Goes back to the first paragraph, wherever the citation began; further steps back change
    // nothing.
    type("555");
    // The digits work in pairs, back and forward. 1 and 2 move the start by a paragraph, 3 and 4
    // by a sentence; 5 and 6 move the whole citation to a neighbouring paragraph; 7 and 8 move the
    // end by a sentence, 9 and 0 by a paragraph. Each row goes on from the one before. Doubled
    // digits also test the limits: in "44" the second step would empty the citation and does
    // nothing.
    const std::pair<const char*, const char*> steps[] = {
        {"5", "One. Two.|"},
        {"7", "One.|"},
        {"7", "One.|"},
        {"88", "One. Two./Three big cats.|"},
        {"4", "Two./Three big cats.|"},
        {"44", "Three big cats.|"},
        {"3", "Two./Three big cats.|"},
        {"00", "Two./Three big cats. Four./Five. Six.|"},
        {"2", "Three big cats. Four./Five. Six.|"},
        {"99", "Three big cats. Four.|"},
        {"66", "Five. Six.|"},
        {"1", "Three big cats. Four./Five. Six.|"},
    };
    for (const auto& [digits, text] : steps) {
        type(digits);
        EXPECT_EQ(marked(), text) << digits;
    }
}

TEST_F(Dialogs, ACitationFollowsItsEndOverThePageAndIsOnDiskWhenConfirmed)
{
    command(ACMD_CITE_DIALOG);
    // Six paragraphs further, the end lies beyond the first page, and the view has to follow it.
    type("000000");
    EXPECT_GT(view().currentPageIndex(), 0);
    // Read before OK, which clears the selection.
    const String32 cited = view().document()->selections()[0]->collectText();
    // Asking for the key help leaves the cite window on top, and OK still confirms the citation.
    window->showKeyHelp();
    ASSERT_TRUE(topAs<CiteWindow>());
    command(ACMD_DLG_OK);
    EXPECT_EQ(marked(), "");

    // Nothing is closed in an orderly way here, so the bookmark is found only if OK itself wrote
    // it to disk.
    restartAfterPowerLoss();
    const auto& bookmarks = view().currentHistoryRecord()->bookmarks;
    ASSERT_EQ(bookmarks.count(), 1);
    EXPECT_EQ(utf8(bookmarks[0]->selectionText), utf8(cited));
}

TEST_F(Dialogs, ACitationBeginsInTheMiddleOfThePageEvenWhenThatIsIndented)
{
    openBody("<p>One.</p><cite><p>Two.</p><p>Three.</p><p>Four.</p></cite><p>Five.</p>");
    command(ACMD_CITE_DIALOG);
    // The second of five paragraphs, which the cite element indents, is chosen, and not one of the
    // two without an indent.
    EXPECT_EQ(marked(), "Two.|");
}

TEST_F(Dialogs, ACitationBeginsWithAWholeParagraphUnlessThatIsLongerThanThePage)
{
    openBody("<p>See <strong>this</strong>.</p><p>Two.</p>");
    command(ACMD_CITE_DIALOG);
    // The strong element does not split the paragraph, although its text comes in three pieces.
    EXPECT_EQ(marked(), "See this.|");
    command(ACMD_DLG_CLOSE);

    std::string chapter = "<html><body><p>";
    for (int line = 100; line < 200; ++line)
        chapter += "Line " + std::to_string(line) + ".<br/>";
    openBook("lines.html", chapter + "</p></body></html>");
    command(ACMD_GO_PAGE, 2);
    const std::string first = utf8(view().pageText()).substr(0, 9);
    command(ACMD_CITE_DIALOG);
    EXPECT_EQ(marked(), first + "|");
}

TEST_F(Dialogs, ACitationShrinksByHeadingsAndVersesToo)
{
    openBody("<subtitle>Head</subtitle><p>One verse</p><p>and another</p><p>The end.</p>");
    command(ACMD_CITE_DIALOG);
    // Three steps back to the heading, then four forward with the end. Only three paragraphs
    // follow, so the last step has no effect.
    type("5550000");
    for (const char* text :
         {"Head/One verse/and another/The end.|", "Head/One verse/and another|", "Head/One verse|"}) {
        EXPECT_EQ(marked(), text);
        // A paragraph without a full stop, such as a verse, counts as one sentence, so each step
        // removes a whole paragraph.
        type("7");
    }
}

TEST_F(Dialogs, APageWithOnlyAPictureHasNothingToCiteUntilTheReaderStepsToText)
{
    openBook("picture.html", "<html><body><p>Before.</p><p style='page-break-before: always'> <img style='width: 50%' "
                             "src='data:image/gif;base64,R0lGODlhAQABAIAAAHBwcHBwcCwAAAAAAQABAAACAkQBADs='> </p>"
                             "<p style='page-break-before: always'>After.</p></body></html>");
    // The page breaks leave the picture alone on the second page.
    command(ACMD_GO_PAGE, 2);
    command(ACMD_CITE_DIALOG);
    EXPECT_EQ(marked(), "");
    // Confirming an empty selection must not store a bookmark.
    command(ACMD_DLG_OK);
    EXPECT_EQ(view().currentHistoryRecord()->bookmarks.count(), 0);
    command(ACMD_CITE_DIALOG);
    type("6");
    EXPECT_EQ(marked(), "After.|");
}

TEST_F(Dialogs, APageWithoutTextHasNothingToCiteOrToLookUp)
{
    addDictionary();
    openBody("<empty-line/>");
    for (const int opener : {ACMD_CITE_DIALOG, ACMD_DICTIONARY}) {
        command(opener);
        // Without text none of the digits has anything to act on, and OK still closes the dialog.
        type("0123456789");
        command(ACMD_DLG_OK);
        EXPECT_EQ(top(), window);
    }
    EXPECT_EQ(view().currentHistoryRecord()->bookmarks.count(), 0);
}

TEST_F(Dialogs, WithoutCommandsInTheSkinTheCiteToolsAreModesOfThePageKeys)
{
    // Without key maps the digits still work, but the page keys act on the tool that is selected.
    wm.getSkinKeyMaps().clear();
    openBody("<p>One.</p><p>Two.</p><p>Three.</p>");
    command(ACMD_CITE_DIALOG);
    type("55");
    command(ACMD_DLG_SCROLL_FORWARD);
    EXPECT_EQ(marked(), "Two.|");
    // Selects another tool. Before this the page keys moved the whole citation; now they move its
    // start, and stepping back adds "One." in front.
    command(QV_CMD_RIGHT);
    command(ACMD_DLG_SCROLL_BACK);
    EXPECT_EQ(marked(), "One./Two.|");
}

// -- links ------------------------------------------------------------------------------------------------------------

TEST_F(Dialogs, ATappedLinkIsFollowedAndOneKeyLeadsBack)
{
    command(ACMD_GO_PAGE, 2);
    // Loading the book again drops the history. With neither a link on the page nor a way back,
    // the command opens no dialog.
    view().LoadDocumentFromArchive(text32(bookPath)); // without a way back
    view().jumpToPage(1);
    command(ACMD_GO_LINK);
    EXPECT_EQ(top(), window);

    view().jumpToPage(0);
    command(ACMD_GO_LINK);
    EXPECT_EQ(marked(), "onward|");
    tap(firstLinkPoint());
    // The target page has no link to take the focus, so the OK that follows leads back to the
    // first page while the dialog stays open.
    EXPECT_TRUE(shows("Mark2x1 "));
    command(ACMD_DLG_OK);
    ASSERT_TRUE(topAs<ZRLinksDialog>());
    EXPECT_EQ(view().currentPageIndex(), 0);

    // The long tap ends the dialog on the target page, with the marks cleared.
    longTap({1000, 700});
    EXPECT_EQ(top(), window);
    EXPECT_TRUE(shows("Mark2x1 "));
    EXPECT_EQ(marked(), "");
}

TEST_F(Dialogs, ALinkInTheLastLineIsNotHiddenByTheToolbar)
{
    const auto openWithLinkAfter = [this](int lines) {
        std::string body;
        for (int i = 0; i < lines; ++i)
            body += "<p>Line</p>";
        openBody(body + "<p><a href='#end'>last</a></p><section><title><p id='end'>The end</p></title></section>");
        view().jumpToPage(0);
    };
    int lines = 15;
    // Adds lines until one more would push the link off the first page. If it is still shown after
    // 20 lines but not after 21, the loop ends with 20, and the link is in the last line that
    // fits.
    for (openWithLinkAfter(lines + 1); shows("last");)
        openWithLinkAfter(++lines + 1);
    openWithLinkAfter(lines);
    // Makes sure that the link does lie at the bottom, where the toolbar would cover it if the
    // page were not squeezed.
    ASSERT_GT(firstLinkPointOf(view()).y, screen.getHeight() - 120);

    command(ACMD_GO_LINK);
    tap(firstLinkPoint());
    EXPECT_TRUE(shows("The end"));
}

TEST_F(Dialogs, TheManualIsPagedAndItsLinksAreFollowedByTouchAndByKeys)
{
    constexpr int kDown = 108, kOk = 352, kBack = 158;
    window->setManualFile(text32(dataFile("manual/zrq-manual-en.fb2")));
    command(ACMD_SHOW_MANUAL);
    ZRViewDialog& help = *topAs<ZRViewDialog>();
    LVDocView& manual = *help.getDocView();
    Point link = firstLinkPointOf(manual);
    // The link's point is relative to the manual's own view, which does not begin at the corner of
    // the screen.
    link = {link.x + help.pageArea().left, link.y + help.pageArea().top};

    // At the height of the link but beside it, a tap turns the page and adds nothing to the
    // history.
    tap({screen.getWidth() - 100, link.y}); // beside the link
    EXPECT_EQ(manual.currentPageIndex(), 1);
    EXPECT_FALSE(manual.canNavigateBack());
    tap({10, 700});
    EXPECT_EQ(manual.currentPageIndex(), 0);

    tap(link);
    EXPECT_TRUE(manual.pageText().startsWithAscii("Turning pages"));
    ASSERT_TRUE(manual.navigateBack());

    // Down twice puts the focus on the second link, and OK follows it. After the Back key the
    // manual is still open, at the chapter that the link named.
    for (const int code : {kDown, kDown, kOk, kBack}) // the second link
        key(code);
    EXPECT_EQ(top(), &help);
    EXPECT_TRUE(manual.pageText().startsWithAscii("Tap zones"));
}

TEST_F(Dialogs, TheFocusRunsThroughTheLinksAndThenTheButtons)
{
    openBody("<p id='a'><a href='#a'>one</a> <a href='#a'>two</a></p>");
    command(ACMD_GO_LINK);
    const LinksToolbar& toolbar = *topAs<ZRLinksDialog>()->toolbar();
    // The result names either the marked link or the command of the selected button, so it shows
    // at once where the focus is.
    const auto focusAfter = [&](int id) {
        command(id);
        return marked() + (toolbar.getSelected() ? std::to_string(toolbar.getSelected()->_command) : "");
    };
    // Begins on "one". Behind the second link comes the only button that takes the focus, and then
    // the first link again.
    for (const char* focus : {"two|", "500", "one|"})
        EXPECT_EQ(focusAfter(ACMD_DLG_SCROLL_FORWARD), focus);
    for (const char* focus : {"500", "two|"})
        EXPECT_EQ(focusAfter(ACMD_DLG_SCROLL_BACK), focus);
    EXPECT_EQ(focusAfter(ACMD_DLG_OK), "106"); // also within the page there is a way back now
}

TEST_F(Dialogs, OnlyLinksThatCanBeSeenAndFollowedTakeTheFocusAndTheDigits)
{
    // Three anchors must be passed over: one without a target, one hidden itself and one inside a
    // hidden element.
    openBook("a.html", "<html><body><p><a name='b'>name</a> <a href='#b' style='display: none'>unseen</a> "
                       "<span style='display: none'><a href='#b'>nor this</a></span> <a href='#b'>one</a> "
                       "<a href='#b'>two</a></p></body></html>");
    command(ACMD_GO_LINK);
    EXPECT_EQ(marked(), "one|");
    command(ACMD_DLG_SCROLL_FORWARD);
    EXPECT_EQ(marked(), "two|");
    command(ACMD_DLG_SCROLL_FORWARD);
    // The focus has left the links for the toolbar, so no text is marked.
    EXPECT_EQ(marked(), "");
}

TEST_F(Dialogs, WithoutCommandsInTheSkinTheLinksCanStillBeLeftByTheirToolbar)
{
    wm.getSkinKeyMaps().clear();
    openBody("<p id='a'><a href='#a'>one</a></p>");
    command(ACMD_GO_LINK);
    command(ACMD_DLG_SCROLL_BACK); // from the first link to the last button
    command(ACMD_DLG_OK);
    EXPECT_EQ(top(), window);
}

TEST_F(Dialogs, TheLinksOfAnotherFileTakeThePlaceOfTheOld)
{
    // The target has to exist before the second link is followed.
    addBook("end.html", "<html><body><p>The end</p></body></html>");
    openBook("start.html", "<html><body><p><a href='end.html'>go</a> <a href='end.html'>on</a></p></body></html>");
    command(ACMD_GO_LINK);
    // Measured now, because the page behind the link has no links to measure.
    const Point link = firstLinkPoint();
    type("2");
    EXPECT_TRUE(shows("The end"));
    // The old place of the link and its number must do nothing on the new page. Were one of them
    // still followed, the single step back would not end at "go".
    tap(link);
    command(ACMD_DLG_SELECT, 1);
    command(DCMD_HISTORY_BACK);
    EXPECT_EQ(marked(), "go|");
}

} // namespace
