// The document window and the view dialog at work: commands, searching, and the pages and menus that they open.
#include "app/fb2_fragment.h"
#include "app/reader_fixture.h"
#include "core/setting_keys.h"
#include "dom/document.h"
#include "gui/menu/menu.h"

namespace {

class DocumentCommands : public ReaderFixture {
protected:
    // Empty when the top window is not a menu, so a menu that failed to open shows up as a
    // mismatch of the ids.
    std::vector<int> menuCommands() const
    {
        std::vector<int> ids;
        const ZRMenu* menu = topAs<ZRMenu>();
        for (int i = 0; menu && i < menu->itemCount(); ++i)
            ids.push_back(menu->itemAt(i)->getId());
        return ids;
    }
};

class DocumentSearch : public ReaderFixture {
protected:
    // The text of each selected range, in the order in which the document keeps its selections.
    std::vector<std::string> markedWords() const
    {
        std::vector<std::string> words;
        for (const ldomXRange* range : view().document()->selections())
            words.push_back(utf8(range->collectText()));
        return words;
    }

    // Looks into each visible page on its own, so text that runs from one page of a spread onto
    // the other does not count.
    bool isOnScreen(const String32& word) const
    {
        return std::ranges::any_of(view().rangesOnScreen(),
                                   [&](const ldomXRange& page) { return page.collectText().find(word) >= 0; });
    }
};

bool has(const std::string& text, const std::string& part)
{
    return text.find(part) != text.npos;
}

TEST_F(DocumentCommands, GoToAPageOrAPercent)
{
    const int last = view().totalPages() - 1;
    // Commands count pages from 1 and the view from 0, so page 3 is index 2. Numbers out of range
    // end at the first or the last page. The toolbar rows start from where the row before them has
    // left the view, so their order matters.
    const std::tuple<int, int, int> cases[] = {
        {ACMD_GO_PAGE, 3, 2},
        {ACMD_GO_PAGE, INT32_MIN, 0},
        {ACMD_PAGE_BASE + 5, 0, 4},
        {ACMD_PAGE_BASE + 5000, 0, last},
        {ACMD_GO_PERCENT, 0, 0},
        {ACMD_GO_PERCENT, 100, last},
        {ACMD_TOOLBAR_BUTTON, NAV_PREV_PAGE, last - 1},
        {ACMD_TOOLBAR_BUTTON, NAV_NEXT_PAGE, last},
    };
    for (const auto& [id, parameter, page] : cases) {
        command(id, parameter);
        EXPECT_EQ(view().currentPageIndex(), page) << id << " " << parameter;
    }
    command(ACMD_GO_PERCENT, 50);
    EXPECT_NEAR(view().currentPageIndex(), last / 2, 1);
}

TEST_F(DocumentCommands, EveryWindowOpensOverTheBookAndClosesWithoutMovingIt)
{
    command(ACMD_GO_PAGE, 2);
    for (const int opener :
         {ACMD_MAIN_MENU, ACMD_SETTINGS_MENU, ACMD_FONT_SIZE_SETTINGS, ACMD_ORIENTATION_SETTINGS, ACMD_RECENT_BOOKS,
          ACMD_BOOKMARK_LIST, ACMD_GO_BOOKMARK, ACMD_CITATIONS_LIST, ACMD_CITE_DIALOG, ACMD_ABOUT, ACMD_SHOW_MANUAL,
          ACMD_SHOW_KEY_MAPPING, ACMD_GO_PAGE_DIALOG, ACMD_GO_PERCENT_DIALOG, ACMD_GO_LINK, ACMD_SEARCH_DIALOG,
          ACMD_DICTIONARY, ACMD_DICTIONARY_KEYBOARD}) {
        // Assertions that end the test are used here because a window left open would receive the
        // commands meant for the next round.
        command(opener);
        ASSERT_NE(top(), window) << opener;
        command(ACMD_DLG_CLOSE);
        ASSERT_EQ(top(), window) << opener;
        EXPECT_EQ(view().currentPageIndex(), 1) << opener;
    }
}

TEST_F(DocumentCommands, TheMainMenuIsTheKeyMapsOrElseTheBuiltInOne)
{
    const LVRef<KeyAcceleratorTable> items(new KeyAcceleratorTable);
    wm.getAccTables().set(U"mainMenuItems", items);
    // Opens the menu, notes its ids and closes it again, so that each call sees the table as it is
    // at that moment.
    const auto offered = [this] {
        command(ACMD_MAIN_MENU);
        const std::vector<int> ids = menuCommands();
        command(ACMD_DLG_CLOSE);
        return ids;
    };
    // One item is not enough to replace the built-in menu. The table is shared with the window
    // manager's, so items added later act without setting it again.
    items->add(1, 0, DCMD_TO_FINISH, 0);
    EXPECT_EQ(offered(), (std::vector{217, 203, 215, 213, 218, 233, 214, 219, 205, 226}));
    // Any existing file will do as the manual. It adds one more item, 225, before the last one.
    ASSERT_TRUE(window->setManualFile(text32(bookPath)));
    EXPECT_EQ(offered(), (std::vector{217, 203, 215, 213, 218, 233, 214, 219, 205, 225, 226}));

    // With a second item the key map's own menu takes over, and both commands appear in the order
    // of their keys.
    items->add(2, 0, ACMD_ABOUT, 0);
    EXPECT_EQ(offered(), (std::vector{110, 217}));
    command(ACMD_MAIN_MENU);
    // Digit 1 picks the first item, which leads to the end of the book.
    command(ACMD_DLG_DIGIT_1);
    EXPECT_EQ(view().currentPageIndex(), view().totalPages() - 1);
}

TEST_F(DocumentCommands, TheManualIsReadInAWindowOfItsOwn)
{
    // Without a manual, a window with a message opens instead.
    command(ACMD_SHOW_MANUAL);
    EXPECT_TRUE(has(topText(), "No manual currently available"));
    command(ACMD_TOOLBAR_BUTTON, NAV_BACK);

    // A file of blanks is no book, so no window may be left on top of the reader's.
    window->setManualFile(text32(addBook("stump.fb2", std::string(100, ' '))));
    command(ACMD_SHOW_MANUAL);
    EXPECT_EQ(top(), window);

    window->setManualFile(text32(addBook("manual.fb2", sampleBook("Manual"))));
    command(ACMD_SHOW_MANUAL);
    // The command goes to the window on top, so the manual turns to index 3 while the book behind
    // it stays on its first page.
    command(ACMD_GO_PAGE, 4);
    EXPECT_EQ(topAs<ZRViewDialog>()->getDocView()->currentPageIndex(), 3);
    EXPECT_EQ(view().currentPageIndex(), 0);

    // Turned like this, the book's own view shows two pages side by side, as the search test below
    // relies on. The manual keeps to one.
    wm.reconfigure(screen.getHeight(), screen.getWidth(), 1);
    settle();
    EXPECT_EQ(topAs<ZRViewDialog>()->getDocView()->pagesOnScreen(), 1);
}

TEST_F(DocumentCommands, ADialogsPageFillsItsClientAreaAlsoAfterARotation)
{
    auto* dialog = new ZRViewDialog(&wm, U"Title", sampleBook().c_str(), screen.getRect(), true);
    wm.activateWindow(dialog);
    // Width and height are swapped anew in each round, which covers the way into the other
    // orientation and the way back.
    for (int turn = 1; turn <= 2; ++turn) {
        wm.reconfigure(screen.getHeight(), screen.getWidth(), turn);
        settle();
        Rect client;
        ASSERT_TRUE(dialog->getClientRect(client));
        EXPECT_EQ(dialog->getRect(), screen.getRect());
        EXPECT_EQ(dialog->getDocView()->width(), client.width());
        EXPECT_EQ(dialog->getDocView()->height(), client.height());
        // The book's view behind the dialog must follow the rotation too, although it is covered.
        EXPECT_EQ(view().height(), screen.getHeight());
    }
}

TEST_F(DocumentCommands, TheKeyHelpNamesEveryBinding)
{
    // With no key bound there is nothing to list, and no empty window may open.
    window->setAccelerators(LVRef(new KeyAcceleratorTable));
    command(ACMD_SHOW_KEY_MAPPING);
    EXPECT_EQ(top(), window);

    window->getAccelerators()->add('7', KEY_FLAG_LONG_PRESS, DCMD_CHAPTER_STEP, 1);
    // Both codes lead to the same command, and the help must show a single row for them. The first
    // and the last place of "Next Page" are compared to prove it.
    for (const int code : {25, 407}) // one key to the reader
        window->getAccelerators()->add(code, KEY_FLAG_SHORT_PRESS, DCMD_STEP_PAGES_FORWARD, 0);
    command(ACMD_SHOW_KEY_MAPPING);
    const std::string text = topText();
    EXPECT_TRUE(has(text, "Long '7'|Next Chapter")) << text;
    EXPECT_TRUE(has(text, "Next Page")) << text;
    EXPECT_EQ(text.find("Next Page"), text.rfind("Next Page")) << text;
}

TEST_F(DocumentCommands, TheInformationPageShowsWhatIsKnownAsItStands)
{
    // This book has no description and no battery state has arrived yet, so the headings that
    // would have nothing below them must be left out. The tag-like part of the file name has to
    // appear literally.
    openBook("a<b>.fb2", wrapTextAsFb2("<p>Text</p>").data());
    command(ACMD_ABOUT);
    for (const char* absent : {"Book info", "Document info", "Archive name", "Battery state"})
        EXPECT_FALSE(has(topText(), absent)) << absent;
    EXPECT_TRUE(has(topText(), "File name|a<b>.fb2")) << topText();
    command(ACMD_DLG_CLOSE);

    // The title contains an escaped closing tag that would break the page's table if it were not
    // escaped again. The second document author gives the last name first in the file but is shown
    // as "A B C".
    openBook("full.fb2", R"(<?xml version="1.0"?><FictionBook><description>
        <title-info><genre>sf</genre><genre>humor</genre><book-title>R&amp;D &lt;/table&gt;</book-title>
          <translator><first-name>Tom</first-name><last-name>Ray</last-name></translator></title-info>
        <document-info><author><nickname>scan</nickname></author>
          <author><last-name>C</last-name><first-name>A</first-name><middle-name>B</middle-name></author></document-info>
        <publish-info><isbn>12-3</isbn></publish-info>
        </description><body><section><title><p>One</p></title><p>Text</p></section></body></FictionBook>)");
    view().header().updateBatteryState(BatteryDischarging, 1, 57);
    command(ACMD_ABOUT);
    for (const char* row : {"Current page|1", "Battery state|57%", "Current chapter|One", "Title|R&D </table>",
                            "Genres|sf, humor", "Translator|Tom Ray", "Document author|scan A B C", "ISBN|12-3"})
        EXPECT_TRUE(has(topText(), row)) << row << " in " << topText();
}

// -- searching --------------------------------------------------------------------------------------------------------

TEST_F(DocumentSearch, StepsFromHitToHitOnPagesOnSpreadsAndOnAScroll)
{
    // Walks over both hits from the start of the book. It compares vertical positions rather than
    // page numbers, so the same steps also serve the scroll. A failed ASSERT leaves only this
    // lambda, and the test goes on with the next mode.
    const auto stepThroughBothHits = [this] {
        command(DCMD_TO_START);
        std::vector<int> tops;
        // The first search may hit the current page (origin 0), the later ones start beyond it
        // (origin 1). Stopping at three hits keeps a search that does not advance from looping
        // forever. The capitals show that case is ignored.
        for (int origin = 0; tops.size() < 3 && window->findPagesText(U"ZEBRA", origin, 1) >= 0; origin = 1) {
            EXPECT_TRUE(isOnScreen(U"zebra"));
            EXPECT_EQ(markedWords(), std::vector<std::string>{"zebra"});
            tops.push_back(view().getDocY());
        }
        ASSERT_EQ(tops.size(), 2u);

        // Origin -1 searches the rest of the document from its far end. Standing on the second hit
        // and going forward, it reaches the first one, and going backward from there it reaches
        // the second again.
        const std::tuple<int, int, int> steps[] = {{-1, 1, tops[0]}, {-1, -1, tops[1]}, {1, -1, tops[0]}};
        for (const auto& [origin, direction, top] : steps) {
            EXPECT_GE(window->findPagesText(U"zebra", origin, direction), 0);
            EXPECT_EQ(view().getDocY(), top);
        }
        // Standing on the first hit, nothing is left before it.
        EXPECT_EQ(window->findPagesText(U"zebra", 1, -1), -1);
    };
    stepThroughBothHits();
    wm.reconfigure(screen.getHeight(), screen.getWidth(), 1);
    ASSERT_EQ(view().pagesOnScreen(), 2);
    stepThroughBothHits();
    command(DCMD_VIEW_MODE_SWITCH);
    stepThroughBothHits();
}

TEST_F(DocumentSearch, FindsEachWordOfALongParagraphOnItsOwnPageInBothDirections)
{
    std::string text;
    // Every word is spread over three pieces of text, so a search within single pieces would find
    // none. The letters at both ends keep "w1x" from matching inside "w11x".
    for (int i = 0; i < 900; ++i)
        text += "w<emphasis>" + std::to_string(i) + "</emphasis>x ";
    openBook("long.fb2", wrapTextAsFb2(("<p>" + text + "</p>").c_str()).data());
    ASSERT_GT(view().totalPages(), 2);
    for (int i = 0; i < 900; i += 7) {
        const String32 word = text32("w" + std::to_string(i) + "x");
        for (const int direction : {1, -1}) {
            // Each direction starts from the end of the book where its search begins, so that
            // origin 0 covers all pages.
            view().doCommand(direction > 0 ? DCMD_TO_START : DCMD_TO_FINISH);
            ASSERT_GE(window->findPagesText(word, 0, direction), 0) << i;
            EXPECT_TRUE(isOnScreen(word)) << i;
            // The only hit is on the page now shown. Neither the pages beyond it nor those on the
            // other side may report it again.
            EXPECT_EQ(window->findPagesText(word, 1, direction), -1) << i;
            EXPECT_EQ(window->findPagesText(word, -1, direction), -1) << i;
        }
    }

    view().jumpToPage(1);
    // The page's text starts with a word such as "w123x". Cutting off the "w" leaves a number at
    // which stoi stops before the "x".
    const int first = std::stoi(utf8(view().rangesOnScreen()[0].collectText()).substr(1));
    const String32 acrossPages = text32("w" + std::to_string(first - 1) + "x w" + std::to_string(first) + "x");
    // The phrase ends one page and begins the next. It is reported for the page on which it
    // starts, and the second call checks that the following page does not claim it as well.
    EXPECT_EQ(window->findPagesText(acrossPages, -1, 1), 0);
    EXPECT_EQ(window->findPagesText(acrossPages, 1, 1), -1);
}

TEST_F(DocumentSearch, AWordOnEveryPageIsFoundOnEveryPage)
{
    const int last = view().totalPages() - 1;
    // Each hit also moves the view, which is why the same call yields the next page every time.
    for (int page = 1; page <= last; ++page)
        ASSERT_EQ(window->findPagesText(U"e", 1, 1), page);
    for (int page = last - 1; page >= 0; --page)
        ASSERT_EQ(window->findPagesText(U"e", 1, -1), page);
}

TEST_F(DocumentSearch, AMissChangesNothing)
{
    const int page = window->findPagesText(U"zebra", 0, 1);
    // An empty pattern counts as a miss too. Neither may turn the page or clear the marks of the
    // last hit.
    for (const Char32* pattern : {U"giraffe", U""})
        EXPECT_EQ(window->findPagesText(pattern, 0, 1), -1);
    EXPECT_EQ(view().currentPageIndex(), page);
    EXPECT_EQ(markedWords().size(), 1u);
}

} // namespace
