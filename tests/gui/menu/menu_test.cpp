// Menus as a reader works them, by keys and by touch.
#include <numeric>

#include "gui/menu/menu_fixture.h"
#include "gui/skin/skin_file.h"
#include "support/recording_log.h"
#include "view/doc_view_commands.h"

namespace {

// The command a menu posts about itself when it is closed by Done or by paging back from its first
// page.
constexpr int kMenuId = 77;
constexpr int kFirstRowId = 1000;
constexpr int kRows = 11; // on a page of the shipped skin

class Menus : public MenuFixture {
protected:
    // Without a key the menu is tied to no property, and choosing one of its rows posts the id of
    // that row.
    std::unique_ptr<ZRMenu> makeMenu(ZRMenu* parent, const Char32* skin, const char* key = nullptr)
    {
        std::unique_ptr<ZRMenu> menu(
            new ZRMenu(&wm, parent, kMenuId, U"Menu", {.props = key ? props : nullptr, .propName = key}));
        menu->setSkinName(skin);
        menu->setAccelerators(wm.getAccTables().find("menu"));
        return menu;
    }

    // Row i posts kFirstRowId + i, which lets a test read the chosen row from the posted command.
    static void addCommands(ZRMenu& menu, int count)
    {
        for (int i = 0; i < count; ++i)
            menu.addItem(
                std::make_unique<ZRMenuItem>(&menu, kFirstRowId + i, String32(U"Row ") + String32::fromInt(i)));
    }

    static ZRMenu& addValues(ZRMenu& menu, const std::vector<int>& values)
    {
        for (const int value : values) {
            const String32 text = String32::fromInt(value);
            // The number serves both as the label and as the value stored in the property. The id
            // is 0, since these rows are told apart by value.
            menu.addItem(std::make_unique<ZRMenuItem>(&menu, 0, text, ImageSourceRef(), FontRef(), text));
        }
        return menu;
    }

    ZRMenu& addSubMenu(ZRMenu& parent, const char* key = nullptr)
    {
        // The parent owns the new menu from here on, and the reference comes from what addItem
        // returns. The skin name is taken over from the parent.
        ZRMenu& menu = *parent.addItem(makeMenu(&parent, parent.getSkinName().data(), key));
        menu.reconfigure(SCREEN_CHANGE_SKIN);
        return menu;
    }

    ZRMenu& showCommands(int count, const Char32* skin = U"#main")
    {
        std::unique_ptr<ZRMenu> menu = makeMenu(nullptr, skin);
        addCommands(*menu, count);
        menu->reconfigure(SCREEN_CHANGE_SKIN);
        return show(std::move(menu));
    }

    // Its rows: a size that steps, a switch, and a list of three.
    ZRMenu& showSettings()
    {
        std::unique_ptr<ZRMenu> root = makeMenu(nullptr, kSettingsSkinName);
        root->attachProperties(props, U"Profile");
        // The values are out of order on purpose: the list shows them as given, while the step
        // buttons go by size.
        addValues(addSubMenu(*root, "size"), {20, 10, 14, 12}).setStepInPlace(true);
        addValues(addSubMenu(*root, "switch"), {1, 0});
        addValues(addSubMenu(*root, "list"), {1, 2, 3});
        // Taken after the properties are attached, as the state that
        // propertiesChangedSinceSnapshot() compares with.
        root->snapshotProperties();
        root->reconfigure(SCREEN_CHANGE_SKIN);
        return show(std::move(root));
    }

    // Shared by the menus of one test, which sets a starting value here and reads the result back.
    PropsHandle props = createEmptyProps();
};

} // namespace

TEST_F(Menus, CommandsMovePageAndHover)
{
    // Each step goes on from the state the last one left, so their order matters. With 25 rows the
    // pages start at 0, 11 and 22, the last with three rows. Paging keeps the place of the hover
    // on the page, 1 to 12 to 23, while the scroll and ten-page commands leave the hover at 0.
    // Targets beyond either end stop at the first or last page.
    const struct {
        int command;
        int param;
        int top;
        int hover;
    } steps[] = {
        {ACMD_DLG_SELECT_PREV, 0, 0, 10}, // round within the page
        {ACMD_DLG_SELECT_NEXT, 0, 0, 0},   {ACMD_DLG_SELECT_NEXT, 0, 0, 1},
        {ACMD_DLG_PAGE_DOWN, 0, 11, 12},   {ACMD_TOOLBAR_BUTTON, NAV_NEXT_PAGE, 22, 23},
        {ACMD_DLG_PAGE_DOWN, 0, 22, 23},   {ACMD_DLG_SELECT_NEXT, 0, 22, 24},
        {ACMD_DLG_SELECT_NEXT, 0, 22, 22}, {ACMD_TOOLBAR_BUTTON, NAV_PREV_PAGE, 11, 11},
        {DCMD_TO_PAGE_INDEX, -5, 0, 0},    {ACMD_DLG_FORWARD_10, 0, 22, 0},
        {ACMD_DLG_SCROLL_BACK, 0, 11, 0},  {ACMD_DLG_SCROLL_FORWARD, INT32_MAX, 22, 0},
        {ACMD_DLG_BACK_10, 0, 0, 0},
    };
    ZRMenu& menu = showCommands(25);
    for (const auto& step : steps) {
        SCOPED_TRACE(&step - steps);
        command(step.command, step.param);
        EXPECT_EQ(menu.getTopItem(), step.top);
        EXPECT_EQ(menu.getHoverIndex(), step.hover);
        EXPECT_TRUE(panelIsUpToDate());
    }
    // Moving about is the menu's own business, so nothing may reach the window below.
    EXPECT_EQ(posted, Commands());
}

TEST_F(Menus, TextsOfSettingsShrinkWithTheSkin)
{
    // The font follows the width the skin is opened for: half of 1072 gives half of 42.
    for (const auto& [panelWidth, size] : {std::pair(1072, 42), std::pair(536, 21)}) {
        wm.setSkin(openSkin(text32(dataFile("skins/touch.zrqskin")), panelWidth));
        EXPECT_EQ(showSettings().getMenuFont(false)->fontSize(), size);
    }
}

TEST_F(Menus, MovingTheHoverSendsOnlyItsTwoRows)
{
    for (const bool settings : {false, true}) {
        ZRMenu& menu = settings ? showSettings() : showCommands(25);
        menu.selectItem(1);
        // Discards the updates made so far, so that only those caused by the key are looked at.
        screen.takeUpdates();
        key(kDown);

        const ScreenUpdates updates = screen.takeUpdates();
        ASSERT_EQ(updates.size(), 1u);
        EXPECT_FALSE(updates[0].full);
        // The one update may reach from the top of the row that loses the hover to the bottom of
        // the row that gains it.
        EXPECT_GE(updates[0].rect.top, menu.getRowRect(1).top);
        EXPECT_LE(updates[0].rect.bottom, menu.getRowRect(2).bottom);
        EXPECT_TRUE(panelIsUpToDate());
    }
}

TEST_F(Menus, RowsAreClearedAlsoWhereTheSkinLeavesTheGroundToTheWindow)
{
    wm.loadSkin({}); // the built-in one
    showCommands(5);
    for (int move = 0; move < 3; ++move) {
        key(kDown);
        EXPECT_TRUE(panelIsUpToDate());
    }
}

TEST_F(Menus, KeysChooseOrClose)
{
    // Up from the first row of page two, 11, wraps round to 21. Digits count rows on the page: 3
    // on page two is row 13, and 0 stands for the tenth row. The last page has no ninth row, so
    // that key does nothing and Back then closes without a command. Paging back from the first
    // page closes with the menu's own id.
    const struct {
        std::vector<int> keys;
        Commands posted;
    } cases[] = {
        {{kDown, kDown, kOk}, {{kFirstRowId + 2, 0}}},
        {{kPageForward, kUp, kOk}, {{kFirstRowId + 21, 0}}},
        {{kPageForward, '3'}, {{kFirstRowId + 13, 0}}},
        {{'0'}, {{kFirstRowId + 9, 0}}},
        {{kPageForward, kPageForward, '9', kBack}, {}}, // no such row
        {{kPageBack}, {{kMenuId, 0}}},
    };
    for (const auto& test : cases) {
        SCOPED_TRACE(&test - cases);
        showCommands(25);
        for (const int code : test.keys)
            key(code);
        // Takes the commands and leaves the list empty for the next case.
        EXPECT_EQ(std::exchange(posted, {}), test.posted);
        // Only Ground is left, so the menu has closed.
        EXPECT_EQ(wm.getWindowCount(), 1);
        EXPECT_TRUE(panelIsUpToDate());
    }
}

TEST_F(Menus, TheRowUnderTheFingerIsChosen)
{
    ZRMenu& menu = showCommands(25);
    key(kPageForward);
    touch(onRow(13), ZRTOUCH_DOWN);
    touch(onRow(15), ZRTOUCH_MOVE);
    EXPECT_EQ(menu.getHoverIndex(), 15);

    // Moves the hover away from row 15 while the finger has not been lifted, so the next tap must
    // go by the place touched and not by the hover.
    key(kDown);
    tapRow(15); // the control that was touched last
    EXPECT_EQ(posted, (Commands{{kFirstRowId + 15, 0}}));
}

TEST_F(Menus, ASwipeTurnsThePageAndChoosesNothing)
{
    // A quarter of the width, 268 of 1072 pixels, is far enough to count as a swipe.
    const int farther = screen.getWidth() / 4;
    ZRMenu& menu = showCommands(25);
    // A swipe to the left goes to the next page. The third and the last find no further page and
    // must leave the menu where it is.
    const struct {
        int distance;
        int top;
    } swipes[] = {{-farther, kRows}, {-farther, 2 * kRows}, {-farther, 2 * kRows},
                  {farther, kRows},  {farther, 0},          {farther, 0}};
    for (const auto& swipe : swipes) {
        const Point down = onRow(menu.getTopItem() + 1);
        touch(down, ZRTOUCH_DOWN);
        touch({down.x + swipe.distance, down.y}, ZRTOUCH_MOVE);
        touch({down.x + swipe.distance, down.y}, ZRTOUCH_UP);
        EXPECT_EQ(menu.getTopItem(), swipe.top);
        EXPECT_EQ(menu.getHoverIndex(), swipe.top + 1);
        EXPECT_TRUE(panelIsUpToDate());
    }
    EXPECT_EQ(posted, Commands());
}

TEST_F(Menus, EveryRowTakesTapsWhenAMenuReopensOnAnotherPage)
{
    // Two values more than fit on a page, so that the menu has a second page to be left on.
    std::vector<int> values(kRows + 2);
    std::iota(values.begin(), values.end(), 1);
    props->putInt("n", 1);
    ZRMenu& root = showCommands(0);
    addValues(addSubMenu(root, "n"), values);
    // The submenu was added after its parent had been shown, so the new row has to be drawn before
    // it can be tapped.
    settle();

    // The stored value is 1, so the menu opens on the first page, is turned to the second and
    // closed. When it opens again its rows must take taps at their new places: row 10 holds the
    // value 11.
    tapRow(0);
    key(kPageForward);
    key(kBack);
    tapRow(0);
    tapRow(kRows - 1);
    EXPECT_EQ(props->intOr("n", 0), kRows);
    EXPECT_EQ(top(), &root);
    EXPECT_TRUE(panelIsUpToDate());
}

TEST_F(Menus, AShortSubMenuCyclesItsValue)
{
    props->putInt("n", 2);
    ZRMenu& root = showCommands(0);
    addValues(addSubMenu(root, "n"), {1, 2, 3});
    settle();
    // From 2 the taps lead to 3 and round to 1. The parent stays on top, so the submenu itself
    // does not open.
    for (const int expected : {3, 1}) {
        tapRow(0);
        EXPECT_EQ(props->intOr("n", 0), expected);
        EXPECT_EQ(top(), &root);
        EXPECT_TRUE(panelIsUpToDate());
    }
}

TEST_F(Menus, AChainClosesWhateverWasOpened)
{
    // Goes through each depth from no submenu to two, with each number of them closed again, and
    // both ways of closing the rest.
    for (int opened = 0; opened <= 2; ++opened) {
        for (int closedAgain = 0; closedAgain <= opened; ++closedAgain) {
            for (const bool byManager : {false, true}) {
                // Counted anew each time, because closeAllWindows() takes Ground away as well and
                // later rounds start from zero windows.
                const int windowsBefore = wm.getWindowCount();
                ZRMenu& root = showCommands(0);
                ZRMenu& child = addSubMenu(root);
                // Added before the child's commands, so the deeper menu is row 0 and tapping row 0
                // leads down each level.
                addCommands(addSubMenu(child), 4);
                addCommands(child, 4);
                settle();
                for (int i = 0; i < opened; ++i)
                    tapRow(0);
                ASSERT_EQ(wm.getWindowCount(), windowsBefore + 1 + opened);
                for (int i = 0; i < closedAgain; ++i)
                    key(kBack);

                if (byManager)
                    wm.closeAllWindows();
                else
                    top()->closeRootMenu(0);
                EXPECT_EQ(wm.getWindowCount(), byManager ? 0 : windowsBefore);
            }
        }
    }
}

TEST_F(Menus, PageAndHoverStayOnRowsThatExist)
{
    ZRMenu& menu = showCommands(kRows + 1);
    key(kPageForward);
    // Row 11 was alone on the second page. With it gone the menu has to fall back to the first
    // page and hover on row 10.
    menu.removeItem(kRows);
    EXPECT_EQ(menu.getTopItem(), 0);
    EXPECT_EQ(menu.getHoverIndex(), kRows - 1);

    menu.clearItems();
    // A page without rows must not upset the paging arithmetic, and the hover becomes -1. Choosing
    // then only logs an error.
    menu.setPageSize(0);
    const RecordingLog log(ZRLog::ERROR);
    for (const int code : {kDown, kUp, kPageForward, kOk})
        key(code);
    EXPECT_EQ(menu.getHoverIndex(), -1);
    EXPECT_TRUE(log.has("ERROR ZRMenu::onItemSelect() - invalid selection: -1"));
}

TEST_F(Menus, AMenuThatOpensOnALaterPageHoversThere)
{
    std::unique_ptr<ZRMenu> menu = makeMenu(nullptr, U"#main");
    addCommands(*menu, 25);
    menu->reconfigure(SCREEN_CHANGE_SKIN);
    // Set before the menu is shown; the hover must start on the first row of that page, 2 * 11 =
    // 22.
    menu->setCurPage(2);
    show(std::move(menu));
    key(kOk);
    EXPECT_EQ(posted, (Commands{{kFirstRowId + 22, 0}}));
}

TEST_F(Menus, TheHoverStaysInSightWhenTheScreenTurns)
{
    ZRMenu& menu = showCommands(25);
    // Wraps from row 0 to row 10. After the turn a page holds 8 rows, so row 10 lies on the page
    // from 8 to 15, which has to be the one shown.
    key(kUp);
    turnScreen();
    EXPECT_EQ(menu.getPageSize(), 8);
    EXPECT_EQ(menu.getTopItem(), 8);
    tapRow(15);
    EXPECT_EQ(posted, (Commands{{kFirstRowId + 15, 0}}));
}

TEST_F(Menus, ASmallMenuStandsInTheCornerAndShowsAllItsRows)
{
    ZRMenu& menu = showCommands(3, U"#dict-list");
    const Rect rect = menu.getRect();
    EXPECT_EQ(rect.left, 0);
    EXPECT_EQ(rect.bottom, screen.getHeight());
    EXPECT_LT(rect.right, screen.getWidth());

    Rect client;
    menu.getClientRect(client);
    // The last row ends exactly where the client area ends, so no row is cut off and no gap
    // remains.
    EXPECT_EQ(menu.getRowRect(2).bottom, client.bottom);
    tapRow(2);
    EXPECT_EQ(posted, (Commands{{kFirstRowId + 2, 0}}));
}

TEST_F(Menus, KeysWorkWithoutAnySkin)
{
    // First the skin container is there but lacks the named skin, then there is no container at
    // all. Either way Down moves from row 0 to row 1 and OK chooses it.
    for (const bool hasContainer : {true, false}) {
        if (!hasContainer)
            wm.setSkin(nullptr);
        showCommands(3, U"#missing");
        key(kDown);
        key(kOk);
        EXPECT_EQ(std::exchange(posted, {}), (Commands{{kFirstRowId + 1, 0}}));
    }
}

TEST_F(Menus, SettingsRowsStepTheirValues)
{
    props->putInt("size", 13);
    ZRMenu& root = showSettings();
    EXPECT_TRUE(root.isFullscreen());

    // 13 is not among the values, so plus goes to the next larger one, 14. At 20 there is nothing
    // larger and the value stays. Minus then goes down by size to 14 and 12.
    const std::pair<bool, int> steps[] = {{true, 14}, {true, 20}, {true, 20}, {false, 14}, {false, 12}};
    for (const auto& [plus, expected] : steps) {
        tapRowButton(0, plus);
        EXPECT_EQ(props->intOr("size", 0), expected);
        EXPECT_TRUE(panelIsUpToDate());
    }
    // The buttons of a switch choose a side and do not toggle: the second gives 0 however often it
    // is tapped, the first gives 1.
    for (const bool second : {true, true, false}) {
        tapRowButton(1, second);
        EXPECT_EQ(props->intOr("switch", -1), second ? 0 : 1);
        EXPECT_TRUE(panelIsUpToDate());
    }
    EXPECT_EQ(top(), &root);
}

TEST_F(Menus, ButtonsFollowAValueChosenFromTheList)
{
    props->putInt("size", 20);
    showSettings();
    tapRow(0);
    // Row 1 of the list as given is 10, so plus then leads to 12. At the starting value of 20
    // there was nothing to step up to, hence the button has to come back to life.
    tapRow(1);
    tapRowButton(0, true); // was disabled
    EXPECT_EQ(props->intOr("size", 0), 12);
}

TEST_F(Menus, DoneAppliesAndCancelDoesNot)
{
    ZRMenu& root = showSettings();
    tapRow(2);
    // Leaves the list without a choice, so nothing counts as changed.
    tapBack();
    EXPECT_FALSE(root.propertiesChangedSinceSnapshot());
    tapRow(2);
    tapRow(1);
    EXPECT_TRUE(root.propertiesChangedSinceSnapshot());
    EXPECT_TRUE(panelIsUpToDate());
    // Now the settings menu itself is on top. It closes without posting its id, although a value
    // was changed.
    tapBack();
    EXPECT_EQ(wm.getWindowCount(), 1);
    EXPECT_EQ(posted, Commands());

    showSettings();
    tapRow(2);
    // Tapped while the list is still open, Done closes the whole chain and posts the id of the
    // settings menu once.
    tapDone();
    EXPECT_EQ(wm.getWindowCount(), 1);
    EXPECT_EQ(posted, (Commands{{kMenuId, 0}}));
}
