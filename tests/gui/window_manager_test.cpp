// The stack of windows, the routing of input, and what reaches the panel.
#include "gui/window_manager.h"

#include <gtest/gtest.h>

#include <functional>

#include "gui/tap_zones.h"
#include "gui/window_base.h"
#include "support/recording_log.h"
#include "support/recording_screen.h"
#include "support/temporary_directory.h"
#include "support/texts.h"

namespace {

using Calls = std::vector<std::string>;

// Rectangles are given by their edges: left, top, right, bottom. kDialog is thus 400 wide and 200
// high and leaves a margin of kScreen uncovered on each side, which the tests of overlap and of
// touches beside it rely on.
constexpr Rect kScreen{0, 0, 600, 800};
constexpr Rect kDialog{100, 200, 500, 400};

// Tells what is done to it, and draws a plain rectangle.
class Probe : public ZRGUIWindowBase {
public:
    // The record is held by reference, so that the note written by the destructor can still be
    // read after the window is gone.
    Probe(ZRGUIWindowManager* wm, std::string name, Calls& calls)
        : ZRGUIWindowBase(wm), _name(std::move(name)), _calls(calls)
    {
    }
    ~Probe() override { note("deleted"); }

    bool onKeyPressed(int key, int) override { return answer("key " + std::to_string(key)); }
    bool onCommand(int command, int) override { return answer("command " + std::to_string(command)); }
    bool onTouchEvent(int, int, int action) override { return answer("touch " + std::to_string(action)); }
    void broughtToTop() override { note("top"); }
    void activated() override { note("activated"); }
    void deactivated() override { note("deactivated"); }
    void reconfigure(int changes) override { note("reconfigure " + std::to_string(changes)); }
    bool followsParentMenu() const override { return isSubMenu; }
    void closing() override
    {
        note("closing");
        whenClosing();
    }
    // The note "lost" stands for the manager telling the window that its picture on the screen no
    // longer counts. The base is still called, so that redrawing goes on as in a real window.
    void markForFullRedraw() override
    {
        note("lost");
        ZRGUIWindowBase::markForFullRedraw();
    }
    void draw() override
    {
        note("draw");
        canvas().fillRectangle(_rect, color);
    }

    bool takesInput = true;
    bool isSubMenu = false;
    Color32 color = 0xFFFFFF;
    // Runs inside the input handler, after the call has been noted. A test uses it to change or
    // close windows in the midst of routing.
    std::function<void()> whenAsked = [] {};
    std::function<void()> whenClosing = [] {};

private:
    void note(const std::string& what) { _calls.push_back(_name + " " + what); }
    bool answer(const std::string& what)
    {
        note(what);
        // Read before the reaction runs. A window that closes itself there is deleted, so the
        // answer and the function being run must both live on the stack, and no member may be
        // touched after the call.
        const bool takes = takesInput;
        std::function<void()> reaction = whenAsked; // it may delete this
        reaction();
        return takes;
    }

    std::string _name;
    Calls& _calls;
};

class WindowManagerTest : public testing::Test {
protected:
    // Drawn, and nothing of that is on record.
    Probe* open(const std::string& name, const Rect& rect = kScreen)
    {
        // The window belongs to the manager from activateWindow on, and closeWindow deletes it. A
        // test must not use the returned pointer after closing the window.
        auto* window = new Probe(&wm, name, calls);
        window->setRect(rect);
        wm.activateWindow(window);
        // Drawing now leaves the window without pending work. Both records are emptied only
        // afterwards, so that a test sees just what it causes itself.
        wm.update(true);
        calls.clear();
        screen.updates.clear();
        return window;
    }
    Calls takeCalls() { return std::exchange(calls, {}); }
    Calls processed()
    {
        wm.processPostedEvents();
        return takeCalls();
    }

    // Members are destroyed in reverse order: the manager goes first, while the screen it points
    // to and the record its windows write to still exist.
    Calls calls;
    RecordingScreen screen;
    ZRGUIWindowManager wm{&screen};
};

// -- events -----------------------------------------------------------------------------------------------------------

TEST_F(WindowManagerTest, InputKeepsItsOrderAheadOfOneUpdateThatIsFullIfAnyWas)
{
    using Type = ZRGUIEvent::Type;
    // Both orders of the two updates must give one result: the partial one first and then the full
    // one, or the other way round.
    for (const bool fullComesFirst : {false, true}) {
        wm.postUpdate(fullComesFirst);
        // The same key twice gives two events. Updates are merged, but input is not.
        wm.postEvent(std::make_unique<ZRGUIKeyDownEvent>(7, 0));
        wm.postEvent(std::make_unique<ZRGUIKeyDownEvent>(7, 0));
        wm.postUpdate(!fullComesFirst);
        wm.postCommand(9);

        // A null event marks the end of the queue. The command was posted after both updates and
        // still comes out before the merged one, whose first parameter is 1 for a full update.
        std::vector<std::pair<Type, int>> events;
        while (const auto event = wm.popEvent())
            events.emplace_back(event->type(), event->param1());
        EXPECT_EQ(events,
                  (decltype(events){{Type::KeyDown, 7}, {Type::KeyDown, 7}, {Type::Command, 9}, {Type::Update, 1}}));
    }
    EXPECT_FALSE(wm.processPostedEvents());
}

TEST_F(WindowManagerTest, APostedKeyStopsAtTheTopVisibleWindowAndOtherInputGoesOn)
{
    Probe* book = open("book");
    Probe* dialog = open("dialog", kDialog);
    // This window is the highest in the stack but invisible, so routing has to begin at the
    // dialog.
    open("hidden")->setVisible(false);
    dialog->takesInput = false;

    // The dialog refuses the key, and still the book is not asked. The command below, refused in
    // the same way, does go on to the book.
    wm.postEvent(std::make_unique<ZRGUIKeyDownEvent>(1, 0));
    EXPECT_EQ(processed(), (Calls{"dialog key 1"}));
    wm.postCommand(2);
    EXPECT_EQ(processed(), (Calls{"dialog command 2", "book command 2"}));
    // An event that names its window goes straight there, past the dialog above it.
    wm.postEvent(std::make_unique<ZRGUICommandEvent>(3, 0, book));
    EXPECT_EQ(processed(), (Calls{"book command 3"}));

    // Called directly rather than posted, a refused key does travel down the stack. The result is
    // true because the book takes it in the end. Both calls deliver at once and leave nothing in
    // the queue.
    EXPECT_TRUE(wm.onKeyPressed(4, 0));
    EXPECT_TRUE(wm.sendCommand(5));
    EXPECT_EQ(takeCalls(), (Calls{"dialog key 4", "book key 4", "dialog command 5", "book command 5"}));
    EXPECT_EQ(wm.peekEvent(), nullptr);
}

TEST_F(WindowManagerTest, KeysTurnWithTheScreen)
{
    open("book");
    // The first stream defines the key names, the second the tables that use them. Only the half
    // turn, orientation 2, has a substitution, so 105 becomes 106 there and stays 105 at 0 and 1.
    wm.getAccTables().openFromStreams(streamOf("LEFT=105\n").get(),
                                      streamOf("[key-substitution-180]\nLEFT=106\n").get());
    for (const int orientation : {0, 1, 2}) {
        wm.setOrientation(orientation);
        wm.onKeyPressed(105, 0);
    }
    EXPECT_EQ(takeCalls(), (Calls{"book key 105", "book key 105", "book key 106"}));
}

TEST_F(WindowManagerTest, TheRestOfAGestureIsDroppedAfterALongPress)
{
    open("book");
    // After the long press neither the move nor the release arrives, so that one gesture does not
    // act twice.
    for (const int action : {ZRTOUCH_DOWN, ZRTOUCH_DOWN_LONG, ZRTOUCH_MOVE, ZRTOUCH_UP})
        wm.onTouch(10, 10, action);
    EXPECT_EQ(processed(), (Calls{"book touch 1", "book touch 2"}));

    // The release of this one goes to another program.
    for (const int action : {ZRTOUCH_DOWN, ZRTOUCH_DOWN_LONG, ZRTOUCH_DOWN, ZRTOUCH_UP})
        wm.onTouch(10, 10, action);
    EXPECT_EQ(processed(), (Calls{"book touch 1", "book touch 2", "book touch 1", "book touch 6"}));
}

TEST_F(WindowManagerTest, ATouchBesideADialogRaisesTheWindowBelow)
{
    Probe* book = open("book");
    open("dialog", kDialog);
    // The point lies outside kDialog, so the book below is raised. The touch is used up by that:
    // the result is true, yet no window notes a touch.
    EXPECT_TRUE(wm.onTouch(10, 10, ZRTOUCH_DOWN));
    EXPECT_EQ(takeCalls(), (Calls{"dialog deactivated", "book top"}));
    EXPECT_EQ(wm.getTopVisibleWindow(), book);
}

// -- closing ----------------------------------------------------------------------------------------------------------

TEST_F(WindowManagerTest, ClosingAWindowDirtiesOnlyThoseBelow)
{
    Probe* book = open("book");
    Probe* middle = open("middle");
    Probe* top = open("top");
    // The closed window lies between the two others. What it covered in the book has to be drawn
    // again, while the top window has lost nothing. It is still told that it is active, though it
    // was on top before.
    wm.closeWindow(middle);
    EXPECT_EQ(takeCalls(), (Calls{"middle closing", "middle deleted", "top activated"}));
    EXPECT_TRUE(book->isDirty());
    EXPECT_FALSE(top->isDirty());

    // Closing the active window has a fixed order: it is deactivated, told of the closing and
    // deleted, and only then does the next one become active.
    wm.closeWindow(top);
    EXPECT_EQ(takeCalls(), (Calls{"top deactivated", "top closing", "top deleted", "book activated"}));
}

TEST_F(WindowManagerTest, WindowsMayCloseWhileInputGoesDownTheStack)
{
    open("book");
    Probe* menu = open("menu");
    Probe* subMenu = open("sub");
    subMenu->takesInput = false;
    // The window being asked closes itself and also the one that would be asked next. The walk
    // down the stack must therefore not hold on to a window or a position across the call, and the
    // command still has to reach the book.
    subMenu->whenAsked = [&] {
        wm.closeWindow(subMenu);
        wm.closeWindow(menu);
    };
    EXPECT_TRUE(wm.sendCommand(1));
    EXPECT_EQ(calls.back(), "book command 1");
    EXPECT_EQ(std::count(calls.begin(), calls.end(), "menu command 1"), 0);
}

TEST_F(WindowManagerTest, EventsForAClosedWindowGoWithIt)
{
    Probe* dialog = open("dialog");
    wm.onTouch(10, 10, ZRTOUCH_UP);
    wm.closeWindow(dialog);
    // An event can carry a pointer to its target window. One left waiting here would be handled
    // after that window was deleted.
    EXPECT_EQ(wm.peekEvent(), nullptr);
}

TEST_F(WindowManagerTest, EveryWindowIsClosedOnceThoughOneTakesOthersAlong)
{
    open("book");
    Probe* first = open("first");
    Probe* second = open("second");
    // Two more windows disappear from the stack while closeAllWindows is busy with this one, so a
    // list of windows noted beforehand would hold deleted ones.
    open("menu")->whenClosing = [&] {
        wm.closeWindow(first);
        wm.closeWindow(second);
    };
    wm.closeAllWindows();
    EXPECT_EQ(wm.getWindowCount(), 0);
    for (const std::string name : {"book", "first", "second", "menu"}) {
        // Entries are counted instead of comparing the whole record, which leaves the order of
        // closing open.
        EXPECT_EQ(std::count(calls.begin(), calls.end(), name + " closing"), 1) << name;
        EXPECT_EQ(std::count(calls.begin(), calls.end(), name + " deleted"), 1) << name;
    }
}

TEST_F(WindowManagerTest, TheEventLoopEndsWithTheLastWindow)
{
    Probe* book = open("book");
    // The only window closes itself while its command is handled. The loop then returns 0 instead
    // of waiting for more events, and with no window left nothing is sent to the panel.
    book->whenAsked = [&] { wm.closeWindow(book); };
    wm.postCommand(1);
    EXPECT_EQ(wm.runEventLoop(), 0);
    EXPECT_EQ(wm.getWindowCount(), 0);
    EXPECT_TRUE(screen.updates.empty());
}

// -- redrawing --------------------------------------------------------------------------------------------------------

TEST_F(WindowManagerTest, ABurstOfInputCostsOneRedraw)
{
    open("book");
    Probe* dialog = open("dialog", kDialog);
    // The colour has to change as well: a redraw that leaves the same pixels sends nothing to the
    // panel. Two commands mark the dialog dirty twice, but it is drawn once, after both. The book
    // is not dirty and stays out of the record.
    dialog->whenAsked = [&] {
        dialog->color = 0;
        dialog->setDirty();
    };
    wm.postCommand(1);
    wm.postCommand(2);
    EXPECT_EQ(processed(), (Calls{"dialog command 1", "dialog command 2", "dialog draw"}));
    EXPECT_EQ(screen.updates, (ScreenUpdates{{kDialog, false}}));
}

TEST_F(WindowManagerTest, ThePanelWaitsWhileEventsDo)
{
    open("book")->takesInput = false;
    wm.postCommand(1);
    // With a command still waiting the update is put off, not lost. Once the queue has been worked
    // off it goes out, and it is still a full one, although no window took the command.
    wm.update(true, false);
    EXPECT_TRUE(screen.updates.empty());
    wm.processPostedEvents();
    EXPECT_EQ(screen.updates, (ScreenUpdates{{kScreen, true}}));
}

TEST_F(WindowManagerTest, AWindowIsNeverPaintedOverThoseAboveIt)
{
    // This window covers rows 0 to 299 and the dialog rows 200 to 399, so they overlap. The strip
    // starts at row 700 and must stay out of the record.
    Probe* upperHalf = open("half", {0, 0, 600, 300});
    open("dialog", kDialog);
    open("strip", {0, 700, 600, 800});
    upperHalf->color = 0;
    for (const bool atOnce : {false, true}) {
        upperHalf->setDirty();
        // Two ways to the same repair: either call draws the dirty window and then what it has
        // painted over.
        atOnce ? wm.checkWindowsAbove(upperHalf) : wm.update(false);
        EXPECT_EQ(takeCalls(), (Calls{"half draw", "dialog lost", "dialog draw"}));
        // Both points lie in the upper window, but only the first lies in the dialog too.
        // Different colours there prove that the dialog is back on top.
        EXPECT_NE(screen.shown().pixelAt(300, 250), screen.shown().pixelAt(50, 250));
    }
    EXPECT_EQ(screen.updates, (ScreenUpdates{{{0, 0, 600, 300}, false}})); // the second time nothing has changed
}

TEST_F(WindowManagerTest, AWindowWhollyUnderADialogIsNotDrawn)
{
    open("book");
    // Lies inside kDialog on all four sides, so none of it could be seen and even a full update
    // skips it. The book reaches beyond the dialog and is drawn.
    open("small", {200, 250, 300, 300});
    open("dialog", kDialog);
    wm.update(true);
    EXPECT_EQ(takeCalls(), (Calls{"book lost", "book draw", "dialog lost", "dialog draw"}));
}

TEST_F(WindowManagerTest, OnlyANewSizeReconfiguresTheWindows)
{
    open("book");
    open("sub")->isSubMenu = true;
    // The size stays 600 by 800. The new orientation is kept, but no window is told and nothing is
    // redrawn.
    wm.reconfigure(600, 800, 2);
    EXPECT_EQ(wm.getOrientation(), 2);
    EXPECT_EQ(processed(), Calls{});

    // Now the sides are swapped. The book is told at once, while the submenu is left out because
    // it follows its parent. The redraw waits in the queue and covers the new size.
    wm.reconfigure(800, 600, 1);
    EXPECT_EQ(takeCalls(), (Calls{"book reconfigure 3"}));
    wm.processPostedEvents();
    EXPECT_EQ(screen.updates, (ScreenUpdates{{{0, 0, 800, 600}, true}}));
}

TEST(GuiScreenTest, APartialFlushSendsTheBandOfChangedRows)
{
    RecordingScreen screen;
    screen.getCanvas()->clearTo(0xFFFFFF);
    screen.flush(true);
    EXPECT_EQ(screen.takeUpdates(), (ScreenUpdates{{kScreen, true}}));

    // The changed rows are 40 to 44 and 55 to 59. One band is sent for both, including the
    // unchanged rows between them.
    screen.getCanvas()->fillRectangle({10, 40, 20, 45}, 0);
    screen.getCanvas()->fillRectangle({150, 55, 160, 60}, 0);
    // The rectangles reach beyond the canvas, and the last one has no width and must not widen the
    // result. The left and right edges, 5 and 200, come from the other two, the top and bottom, 40
    // and 60, from the changed rows.
    screen.invalidateRect({5, -10, 100, 100});
    screen.invalidateRect({50, 50, 200, 900});
    screen.invalidateRect({500, 0, 500, 800});
    screen.flush(false);
    EXPECT_EQ(screen.takeUpdates(), (ScreenUpdates{{{5, 40, 200, 60}, false}}));

    // The whole screen is marked, but no pixel differs from what was sent before, so neither flush
    // reaches the panel.
    screen.invalidateRect(kScreen);
    screen.flush(false);
    screen.flush(false);
    EXPECT_TRUE(screen.updates.empty());
}

TEST(GuiScreenTest, EveryNthUpdateIsFull)
{
    RecordingScreen screen;
    for (const auto& [interval, expected] :
         {std::pair{0, "......"}, {1, "FFFFFF"}, {3, "..F..F"}, {4, "...F.."}, {3, "..F..F"}}) {
        // Setting an interval starts the count afresh. The round with 4 ends two updates after its
        // full one. Were these two carried over, the last round with 3 would begin with a full
        // update instead of "..F".
        screen.setFullUpdateInterval(interval);
        std::string kinds;
        while (kinds.size() < 6)
            kinds += screen.checkFullUpdate() ? 'F' : '.';
        EXPECT_EQ(kinds, expected) << interval;
    }
}

// -- skins ------------------------------------------------------------------------------------------------------------

class SkinSwitchingTest : public WindowManagerTest {
protected:
    SkinSwitchingTest()
    {
        // Both folders start alike, but the partial skin lacks the settings menu. The damaged one
        // is a file of two bytes, which can be listed but not opened.
        const std::string begin = "<?xml version='1.0'?><ZRQSkin><window id='a'/><menu id='main'/>";
        std::filesystem::create_directory(folder.file("good.zrqskin"));
        std::filesystem::create_directory(folder.file("partial.zrqskin"));
        writeFile(folder.file("good.zrqskin/zrqskin.xml"), begin + "<menu id='settings'/></ZRQSkin>");
        writeFile(folder.file("partial.zrqskin/zrqskin.xml"), begin + "</ZRQSkin>");
        writeFile(folder.file("good.zrqskin/keymaps.ini"), "[tools]\n1=CLOSE\n");
        writeFile(folder.file("damaged.zrqskin"), "PK");
        writeFile(folder.file("keydefs.ini"), "CLOSE=500\n");
        // No keymaps.ini is written at this path, only a keydefs.ini beside it, so a [tools] table
        // can come only from the skin.
        wm.setKeyMapPath(text32(folder.file("keymaps.ini")));
        wm.getSkinList().scanDirectory(nullptr, text32(folder.path()));
    }

    TemporaryDirectory folder;
};

TEST_F(SkinSwitchingTest, ASkinBringsItsKeyMapsAndADamagedOneOfTheListChangesNothing)
{
    ASSERT_EQ(wm.getSkinList().length(), 3);
    ASSERT_TRUE(wm.loadSkinByName(U"good"));
    EXPECT_EQ(utf8(currentSkinFileName), "good.zrqskin");
    ASSERT_TRUE(wm.getSkinKeyMaps().find("tools"));
    EXPECT_EQ((*wm.getSkinKeyMaps().find("tools"))[0], (KeyAccelerator{1, 0, ACMD_DLG_CLOSE, 0}));

    // Three kinds of failure: a file that does not open, a skin without a menu it needs, and a
    // name that is not in the list. Each must leave the very same skin object in place and post no
    // redraw.
    const ZRSkinRef good = wm.getSkin();
    for (const Char32* unusable : {U"damaged", U"partial", U"absent"})
        EXPECT_FALSE(wm.loadSkinByName(unusable));
    EXPECT_TRUE(wm.getSkin() == good);
    EXPECT_EQ(wm.peekEvent(), nullptr);
}

TEST_F(SkinSwitchingTest, APathThatDoesNotOpenEndsInTheBuiltInSkin)
{
    const std::string goodPath = folder.file("good.zrqskin");
    ASSERT_TRUE(wm.loadSkin(text32(goodPath)));
    open("book");
    // Unlike a failed choice from the list, a failed path does replace the skin. The window '#a'
    // of the good skin is gone, the path of the good skin is kept, and the open windows are
    // reconfigured and redrawn despite the result false.
    EXPECT_FALSE(wm.loadSkin(text32(folder.file("damaged.zrqskin"))));
    ASSERT_TRUE(wm.getSkin());
    EXPECT_FALSE(wm.getSkin()->hasItem(U"#a"));
    EXPECT_EQ(utf8(wm.getSkinPath()), goodPath);
    EXPECT_EQ(processed(), (Calls{"book reconfigure 0", "book lost", "book draw"}));
}

TEST_F(SkinSwitchingTest, TheFirstWaitIconOfEachWaitFlashesAndProgressIsShownSeldom)
{
    const String32 image = U"std_menu_shortcut_background.xpm";
    RecordingLog log;
    // No skin has been loaded yet, so the image cannot be found. That is logged and adds nothing
    // to the screen's record.
    wm.showWaitIcon(image, 0);
    EXPECT_TRUE(
        log.has("ERROR ZRGUIWindowManager::showWaitIcon(" + utf8(image) + "): image not found in current skin"));

    wm.loadSkin({});
    wm.showProgress(image, 10);
    // Every pixel now differs from what the panel shows, so a second showing would have something
    // to send. That the count stays at one proves that the progress itself was held back.
    screen.getCanvas()->invertAll();
    wm.showProgress(image, 20);
    ASSERT_EQ(screen.updates.size(), 1u);

    // The three updates on record are the first progress, this icon and the next one. Only this
    // one is partial, and its rectangle contains the middle of the screen, 300, 400.
    wm.showWaitIcon(image, 100);
    wm.showWaitIcon(image, -1);
    ASSERT_EQ(screen.updates.size(), 3u);
    EXPECT_TRUE(screen.updates[0].full);
    EXPECT_FALSE(screen.updates[1].full);
    EXPECT_TRUE(screen.updates[1].rect.isPointInside({300, 400}));
    EXPECT_TRUE(screen.updates[2].full);
}

TEST_F(WindowManagerTest, TapZonesDivideTheClientArea)
{
    const PropsHandle props = createEmptyProps();
    Probe* book = open("book");
    EXPECT_EQ(getTapZone(book, 0, 0, props), 9); // no skin, no client area

    wm.loadSkin({});
    // The columns break at 198 and 396 and the rows at 264 and 528: 33 percent of 600 and of 800,
    // and twice that. Zones count from the left and from the top. Points outside are drawn to the
    // nearest edge, so -5, 900 is in zone 7.
    const std::pair<Point, int> cases[] = {{{197, 263}, 1}, {{198, 263}, 2}, {{396, 264}, 6}, {{395, 527}, 5},
                                           {{300, 528}, 8}, {{-5, 900}, 7},  {{900, -5}, 3}};
    for (const auto& [point, zone] : cases)
        EXPECT_EQ(getTapZone(book, point.x, point.y, props), zone) << point.x << ", " << point.y;

    // Ten percent of 600 ends the first column at 60, which puts x = 60 in the second. The huge
    // height of the second row must not overflow: the row simply reaches the bottom, and y = 799
    // is still in it.
    props->putInt("app.tapzone.width.1", 10);
    props->putInt("app.tapzone.height.2", INT32_MAX);
    EXPECT_EQ(getTapZone(book, 60, 799, props), 5);
}

} // namespace
