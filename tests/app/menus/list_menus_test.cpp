/*
 * Drives the recent books, bookmark, citation and contents menus through the running reader. A
 * test sends commands or taps, the fixture handles the events that follow, and the test then reads
 * either the rows of the menu on top or the state of the view and its history. Rows and
 * currentPageIndex() count from 0, while ACMD_GO_PAGE and the digit commands count from 1, so page
 * 5 is index 4 and digit 3 is row 2.
 */
#include "app/menus/bookmark_menu.h"
#include "app/menus/cites_menu.h"
#include "app/menus/recent_books_menu.h"
#include "app/menus/toc_menu.h"
#include "app/reader_fixture.h"

namespace {

class ListMenus : public ReaderFixture {
protected:
    // A ZRMenu must be on top when this or a helper built on it is called, because topAs() gives
    // null for a window of another kind.
    ZRMenu& menu() const { return *topAs<ZRMenu>(); }
    std::string label(int row) const { return utf8(menu().itemAt(row)->getLabel()); }
    // The cast is to a reference, so a row of another kind throws std::bad_cast.
    std::string secondLine(int row) const
    {
        return utf8(dynamic_cast<ZRTwoLineMenuItem&>(*menu().itemAt(row)).secondLine());
    }
    void tapRow(int row)
    {
        const Rect rect = menu().getRowRect(row);
        tap({rect.width() / 2, rect.top + rect.height() / 2});
    }
    void addOldBooks(int count)
    {
        // Counting down saves 1.txt last, which makes it the most recent of these books.
        for (int i = count; i > 0; --i)
            view().history().savePosition(text32("/old/" + std::to_string(i) + ".txt"), 1, {}, {}, U"Series", {});
    }
    void citePage(int page)
    {
        // The page has to be shown first, since rangeOfPage() takes the page the view stands on.
        command(ACMD_GO_PAGE, page);
        view().addRangeBookmark(*view().rangeOfPage(), BookmarkKind::Comment, {});
    }
};

TEST_F(ListMenus, EveryWayOutLeavesThemClosed)
{
    for (const int opener : {ACMD_RECENT_BOOKS, ACMD_BOOKMARK_LIST, ACMD_CITATIONS_LIST}) {
        for (const int closer : {ACMD_DLG_OK, ACMD_DLG_CLOSE, ACMD_DLG_PAGE_UP, ACMD_TOOLBAR_BUTTON}) {
            command(opener);
            command(closer, closer == ACMD_TOOLBAR_BUTTON ? NAV_BACK : 0);
            // An assertion, because a menu left open would receive the next opener.
            ASSERT_EQ(top(), window) << opener << " " << closer;
        }
    }
}

TEST_F(ListMenus, TheyOpenEmptyWithoutABook)
{
    view().buildBlankDocument();
    for (const int opener : {ACMD_RECENT_BOOKS, ACMD_BOOKMARK_LIST, ACMD_CITATIONS_LIST}) {
        command(opener);
        command(QV_CMD_DELETE_ITEM);
        command(ACMD_DLG_CLOSE);
        ASSERT_EQ(top(), window);
    }
}

TEST_F(ListMenus, ARecentBookOpensAlsoAfterAnEarlierRecordWasDeleted)
{
    openBook("second.fb2", sampleBook("Second"));
    addOldBooks(1);
    // openBook() saves the position of the book it leaves, so Second is recorded again after
    // 1.txt. The rows are therefore Second, 1.txt and Sample; Third, being open, is not listed.
    openBook("third.fb2", sampleBook("Third"));
    command(ACMD_RECENT_BOOKS);
    ASSERT_EQ(menu().itemCount(), 3);
    EXPECT_EQ(label(0) + "|" + secondLine(0), "Ann Author|Second");
    EXPECT_EQ(label(1) + "|" + secondLine(1), "|1.txt");

    // Long digit 2 deletes row 1, and the history keeps Third, Second and Sample. Sample moves up
    // into row 1, where the tap must find it.
    command(ACMD_DLG_LONG_DIGIT_2);
    EXPECT_EQ(view().history().entries().count(), 3);
    tapRow(1);
    EXPECT_EQ(utf8(view().bookTitle()), "Sample");
}

TEST_F(ListMenus, ADeletedRecordDoesNotGiveWayToThatOfAnEarlierEdition)
{
    // Two records share the path and differ in size, yet they make one row. Deleting just the
    // newer would bring the older one up when the list opens again.
    for (const uint32_t size : {1, 2})
        view().history().savePosition(U"/old/paper.txt", size, {}, {}, {}, {});
    command(ACMD_RECENT_BOOKS);
    ASSERT_EQ(menu().itemCount(), 1);
    command(QV_CMD_DELETE_ITEM);
    command(ACMD_DLG_CLOSE);
    command(ACMD_RECENT_BOOKS);
    EXPECT_EQ(menu().itemCount(), 0);
}

TEST_F(ListMenus, RecentBooksOutlastATrimmedHistory)
{
    addOldBooks(40);
    command(ACMD_RECENT_BOOKS);
    window->saveHistory();
    for (int page = 0; page < 4; ++page)
        command(ACMD_DLG_PAGE_DOWN);
    // Indices of the 33 entries expected below end at 32, so this row lies past them, and neither
    // deleting nor selecting may reach for an entry by row number.
    ASSERT_GE(menu().getHoverIndex(), 33);
    command(QV_CMD_DELETE_ITEM);
    command(ACMD_DLG_SELECT);
    EXPECT_EQ(view().history().entries().count(), 33);
    EXPECT_EQ(utf8(view().fileName()), bookPath);
}

TEST_F(ListMenus, TheRowsKeepTheirBooksWhenASaveAddsThoseOfAnotherReader)
{
    openBook("second.fb2", sampleBook("Second"));
    command(ACMD_RECENT_BOOKS);
    auto& books = view().history().entries();
    auto* other = new ZRHistoryEntry;
    other->setFile(U"/b/other.fb2", 1, 0);
    // Sample's record moves from index 1 to 2 while the open menu still shows it in row 0.
    books.insert(1, other);
    tapRow(0);
    EXPECT_EQ(utf8(view().bookTitle()), "Sample");

    command(ACMD_RECENT_BOOKS);
    // Exchanges the contents and leaves the pointers, so neither index nor address leads to the
    // book of row 0. That is second.fb2, now at 2; other.fb2 at 1 must survive.
    std::swap(*books[1], *books[2]);
    command(ACMD_DLG_LONG_DIGIT_1);
    ASSERT_EQ(books.count(), 2);
    EXPECT_EQ(utf8(books[1]->fileName), "other.fb2");
}

TEST_F(ListMenus, ABookmarkIsSetFoundAgainAndDeleted)
{
    command(ACMD_GO_PAGE, 5);
    command(ACMD_BOOKMARK_LIST);
    EXPECT_EQ(label(2), "Empty slot");
    tapRow(2);

    command(ACMD_GO_PAGE, 9);
    command(ACMD_GO_BOOKMARK);
    // Page 9 has no bookmark yet, so no row is the current one.
    EXPECT_EQ(menu().getHoverIndex(), -1);
    EXPECT_TRUE(label(2).starts_with("Page 5 (") && label(2).ends_with("%) Chapter 2")) << label(2);
    command(ACMD_DLG_LONG_DIGIT_1); // sets
    command(ACMD_GO_BOOKMARK);
    command(ACMD_DLG_DIGIT_3);
    EXPECT_EQ(view().currentPageIndex(), 4);

    command(ACMD_BOOKMARK_LIST);
    EXPECT_EQ(menu().getHoverIndex(), 2);
    command(QV_CMD_DELETE_ITEM);
    EXPECT_EQ(label(2), "Empty slot");
    command(ACMD_BOOKMARK_MODE);
    tapRow(0);
    EXPECT_EQ(view().currentPageIndex(), 8);
    EXPECT_EQ(view().currentHistoryRecord()->bookmarks.count(), 1);
}

TEST_F(ListMenus, BookmarkSlotsFillWholePagesAndReachPastTheLastInUse)
{
    command(DCMD_SHORTCUT_MARK_SAVE, 1);
    command(DCMD_SHORTCUT_MARK_SAVE, 44);
    command(ACMD_BOOKMARK_LIST);
    EXPECT_GT(menu().itemCount(), 44);
    // The exact count depends on how many rows fit on a page.
    EXPECT_EQ(menu().itemCount() % menu().getPageSize(), 0);
    EXPECT_EQ(menu().getHoverIndex(), 1);
}

TEST_F(ListMenus, CitationsLeadToTheirPagesAndTheLastGivesWayToMakingOne)
{
    citePage(3);
    citePage(7);
    command(DCMD_SHORTCUT_MARK_SAVE, 1);
    command(ACMD_CITATIONS_LIST);
    ASSERT_EQ(menu().itemCount(), 2);
    EXPECT_EQ(menu().getHoverIndex(), 1);
    command(ACMD_DLG_DIGIT_1);
    EXPECT_EQ(view().currentPageIndex(), 2);

    command(ACMD_CITATIONS_LIST);
    // The third deletion meets a list without citations and must not take the plain bookmark,
    // which is never listed here.
    for (int i = 0; i < 3; ++i)
        command(QV_CMD_DELETE_ITEM);
    EXPECT_EQ(view().currentHistoryRecord()->bookmarks.count(), 1);
    EXPECT_EQ(label(0), "Cite selection dialog");
    command(ACMD_DLG_SELECT);
    EXPECT_TRUE(top() != window && !topAs<ZRMenu>());
}

TEST_F(ListMenus, TheContentsOpenAtTheCurrentChapterAndLeadToAnother)
{
    std::vector<QvTocEntry> chapters;
    for (int page = 1; page <= 14; ++page)
        chapters.push_back({page % 2 + 1, page, page, "Title"});
    window->openTocMenu(chapters.data(), int(chapters.size()), 13);
    // Destroys the entries before the menu is drawn, so it must not rely on the caller's array
    // after openTocMenu().
    chapters.clear();
    settle();
    EXPECT_EQ(label(12), "     >  Title");
    EXPECT_EQ(label(13), "Title");
    // The first row of the page that holds row 12: with ten rows to a page, 12 / 10 * 10 = 10.
    EXPECT_EQ(menu().getTopItem(), 12 / menu().getPageSize() * menu().getPageSize());
    tapRow(13);
    EXPECT_EQ(view().currentPageIndex(), 13);

    window->openTocMenu(nullptr, 0, 1);
    EXPECT_EQ(label(0), "Empty TOC");
    command(ACMD_DLG_SELECT);
    EXPECT_EQ(view().currentPageIndex(), 0);
}

} // namespace
