// One window: its areas, bars, controls and toolbar, worked by keys and touches.
#include <gtest/gtest.h>

#include "gui/doc_view_window.h"
#include "gui/ellipsized_text.h"
#include "gui/settings_buttons.h"
#include "gui/skin/skin_file.h"
#include "gui/tool_bar.h"
#include "support/fixed_font.h"
#include "support/recording_screen.h"
#include "support/synthetic_image.h"
#include "support/texts.h"
#include "view/doc_view.h"

namespace {

using Commands = std::vector<std::pair<int, int>>;

// The windows 'turning' and the dialog have a second form for a turned screen, 'plain' has none.
// The tests of names depend on that difference.
constexpr const char* kSkin = "<?xml version='1.0'?><ZRQSkin><window id='plain'/><window id='turning'/>"
                              "<window id='turning-rotated'/><dialog/><dialog-rotated/></ZRQSkin>";

// Remembers how it was drawn last, and is black while pressed.
class PlainButton : public ZRButtonSkin {
public:
    void drawButton(LVDrawBuf& buffer, const Rect& rect, int state) override
    {
        lastRect = rect;
        lastState = state;
        buffer.fillRectangle(rect, state & kButtonPressed ? 0x000000 : 0xFFFFFF);
    }

    Rect lastRect;
    // Remains -1 until the button is drawn for the first time.
    int lastState = -1;
};

ZRButtonSkinRef makeButton(Point size = {50, 40})
{
    ZRButtonSkinRef button(new PlainButton);
    button->setMinSize(size);
    return button;
}

const PlainButton& drawn(const ZRButtonSkinRef& button)
{
    // The cast is unchecked, so this may be used only for buttons that come from makeButton.
    return static_cast<const PlainButton&>(*button);
}

ZRRectSkinRef makePart(int height)
{
    ZRRectSkinRef part(new ZRRectSkin);
    // The width is left at 0, since these parts serve as bars of which only the height matters.
    part->setMinSize({0, height});
    return part;
}

// Opens some protected members to the tests and records what reaches the window instead of acting
// on it.
class TestWindow : public ZRGUIWindowBase {
public:
    using ZRGUIWindowBase::_page;
    using ZRGUIWindowBase::_pages;
    using ZRGUIWindowBase::_passKeys;
    using ZRGUIWindowBase::resolveSkinName;
    using ZRGUIWindowBase::ZRGUIWindowBase;

    // Taking each command here keeps it from going any further, so the record is the whole outcome
    // of a key or a tap.
    bool onCommand(int command, int param) override
    {
        commands.emplace_back(command, param);
        return true;
    }
    bool onClientTouch(Point point, int action) override
    {
        // Points go into the same list as commands, as x and y. Only the release is noted, so one
        // tap leaves one entry.
        if (action == ZRTOUCH_UP)
            commands.emplace_back(point.x, point.y);
        return true;
    }
    // Pages count from 1, so there is no way back on page 1 and none forward on the last one.
    bool canScroll(bool forward) override { return forward ? _page < _pages : _page > 1; }
    void draw() override
    {
        // The toolbar comes second, or the window's own background would cover it. Its place is
        // fixed at rows 700 to 739, where the toolbar tests touch it.
        ZRGUIWindowBase::draw();
        if (toolBar)
            toolBar->draw(toolBar->getSkin(), canvas(), {0, 700, 600, 740});
    }

    Commands commands;
    std::unique_ptr<ZRToolBar> toolBar;
};

class GuiWindowTest : public testing::Test {
protected:
    GuiWindowTest()
    {
        // The skin must be in place before the window looks up its part of it. That part is
        // shared: what a test changes through the member skin is what the window uses from then
        // on.
        wm.setSkin(openDefaultSkin(String8(kSkin)));
        window = new TestWindow(&wm);
        window->setSkinName(U"#plain");
        skin = window->getSkin();
        wm.activateWindow(window);
    }

    void show()
    {
        // Controls are made while drawing, from the skin as it is then. The old ones have to go
        // first, or a change of skin or page would not reach them. The texts of this drawing are
        // left for the test to take.
        window->clearControls();
        FixedFont::takeDrawnTexts();
        wm.update(true);
        screen.updates.clear();
    }
    void showPage(int page, int pages)
    {
        window->_page = page;
        window->_pages = pages;
        show();
    }
    void addScrollSkin()
    {
        skin->_scrollSkin = new ZRScrollSkin;
        skin->_scrollSkin->setFontSize(20);
        skin->_scrollSkin->setMinSize({0, 60});
        skin->_scrollSkin->_leftButton = makeButton();
        skin->_scrollSkin->_rightButton = makeButton();
    }
    // A tap on the button is recorded as {command, 0}. Call this after show(), which drops all
    // controls.
    ZRButtonSkinRef addButton(const Rect& rect, int command)
    {
        const ZRButtonSkinRef button = makeButton();
        window->addControl(
            std::make_unique<ZRButtonControl>(window, rect, button, ButtonCommands{command, 0, command, 1}));
        return button;
    }

    Commands touch(Point point, int action)
    {
        // Controls post their commands, so the queue has to be worked off before the record is
        // taken. Taking it also empties it for the next touch.
        wm.onTouch(point.x, point.y, action);
        wm.processPostedEvents();
        return std::exchange(window->commands, {});
    }
    Commands tap(Point point)
    {
        // The press alone must not cause a command. What is returned comes from the release.
        EXPECT_EQ(touch(point, ZRTOUCH_DOWN), Commands{});
        return touch(point, ZRTOUCH_UP);
    }
    Commands longPress(Point point)
    {
        EXPECT_EQ(touch(point, ZRTOUCH_DOWN), Commands{});
        // Returns without a release, since the long press itself causes the command. The next
        // gesture starts with a new press.
        return touch(point, ZRTOUCH_DOWN_LONG);
    }
    Rect area(bool (ZRGUIWindowBase::*get)(Rect&))
    {
        Rect rect;
        // A getter that returns false means there is no such area. That becomes an empty
        // rectangle, whatever the getter may have written.
        return (window->*get)(rect) ? rect : Rect();
    }

    // The fonts and the screen stand before the manager, so they outlive it and its windows. The
    // window is a plain pointer because the manager owns it.
    FixedFontManager fonts;
    RecordingScreen screen;
    ZRGUIWindowManager wm{&screen};
    TestWindow* window;
    ZRWindowSkinRef skin;
};

// -- the frame --------------------------------------------------------------------------------------------------------

TEST_F(GuiWindowTest, OnlyNamesThatTheSkinHasCount)
{
    // Orientations 1 and 3 are the turned ones and prefer a "-rotated" entry. If the name has
    // none, that of the fallback wins even over the plain name: "#plain" with the fallback
    // "#turning" gives "#turning-rotated". Without any turned form the plain one is used. A name
    // without '#' is a path below the root of the skin.
    const struct {
        const Char32* name;
        const Char32* fallback;
        int orientation;
        const char* expected;
    } cases[] = {
        {U"#turning", U"#plain", 2, "#turning"},
        {U"#turning", U"#plain", 1, "#turning-rotated"},
        {U"#absent", U"#plain", 0, "#plain"},
        {U"#absent", U"#plain", 3, "#plain"},
        {U"#plain", U"#turning", 1, "#turning-rotated"},
        {U"dialog", U"#plain", 3, "/ZRQSkin/dialog-rotated"},
    };
    for (const auto& one : cases) {
        wm.setOrientation(one.orientation);
        window->setSkinNameOrDefault(one.name, one.fallback);
        EXPECT_EQ(utf8(window->resolveSkinName()), one.expected);
    }
}

TEST_F(GuiWindowTest, TitleAndStatusTakeTheirRoomFromTheClientArea)
{
    // The widths are in the order left, top, right, bottom, so 600 by 800 leaves 597 as the right
    // and 796 as the bottom edge. A touch at x = 598 is in the border and is not taken.
    skin->setBorderWidths({1, 2, 3, 4});
    EXPECT_EQ(area(&ZRGUIWindowBase::getClientRect), (Rect{1, 2, 597, 796}));
    EXPECT_FALSE(wm.onTouch(598, 100, ZRTOUCH_DOWN));

    skin->_titleSkin = makePart(50);
    skin->_statusSkin = makePart(30);
    // The title takes 50 from the top, 2 to 52, and the status 30 from the bottom, 796 to 766.
    EXPECT_EQ(area(&ZRGUIWindowBase::getTitleRect), (Rect{1, 2, 597, 52}));
    EXPECT_EQ(area(&ZRGUIWindowBase::getClientRect), (Rect{1, 52, 597, 766}));

    addScrollSkin();
    // The page bar shares the bottom with the status line instead of standing above it: 796 - 60 =
    // 736, not 706. With _autohide it takes nothing here, and the 30 of the status line remain.
    EXPECT_EQ(area(&ZRGUIWindowBase::getScrollRect), (Rect{1, 736, 597, 796}));
    EXPECT_EQ(area(&ZRGUIWindowBase::getClientRect).bottom, 736);
    skin->_scrollSkin->_autohide = true;
    EXPECT_EQ(area(&ZRGUIWindowBase::getClientRect).bottom, 766);

    skin->_scrollSkin->_location = ZRScrollSkin::Location::Title;
    // In the title the bar gets a quarter of the inner width, 596 / 4 = 149, and ends 60 before
    // the right edge. Its rows are those of the title.
    EXPECT_EQ(area(&ZRGUIWindowBase::getScrollRect), (Rect{597 - 149 - 60, 2, 597 - 60, 52}));
}

TEST_F(GuiWindowTest, ADialogIsKeptOnANarrowerScreen)
{
    window->setFullscreen(false);
    window->setRect({200, 10, 500, 90});
    // The dialog is 300 wide and would end at 500, so it moves left by 100 and keeps its width. At
    // 250 it no longer fits and is narrowed to the screen. Its rows stay as they are both times.
    wm.reconfigure(400, 800, 0);
    EXPECT_EQ(window->getRect(), (Rect{100, 10, 400, 90}));
    wm.reconfigure(250, 800, 0);
    EXPECT_EQ(window->getRect(), (Rect{0, 10, 250, 90}));
}

TEST_F(GuiWindowTest, KeysBecomeCommands)
{
    const LVRef<KeyAcceleratorTable> table(new KeyAcceleratorTable);
    // Three cases: 105 held long has a command, 106 is listed only to be ignored and counts as not
    // taken, and a short 105 is not listed at all. The window swallows such an unlisted key unless
    // _passKeys is set.
    table->add(105, KEY_FLAG_LONG_PRESS, 201, 7);
    table->add(106, KEY_FLAG_SHORT_PRESS, ACMD_IGNORE, 0);
    window->setAccelerators(table);
    EXPECT_TRUE(wm.onKeyPressed(105, KEY_FLAG_LONG_PRESS));
    EXPECT_FALSE(wm.onKeyPressed(106, KEY_FLAG_SHORT_PRESS));
    EXPECT_TRUE(wm.onKeyPressed(105, KEY_FLAG_SHORT_PRESS));
    window->_passKeys = true;
    EXPECT_FALSE(wm.onKeyPressed(105, KEY_FLAG_SHORT_PRESS));
    // Commands from keys are posted, so the record is empty until now. Of all the keys only the
    // long 105 left one.
    wm.processPostedEvents();
    EXPECT_EQ(window->commands, (Commands{{201, 7}}));
}

TEST_F(GuiWindowTest, TheTitleStandsBesideTheCloseButtonOfATouchScreen)
{
    skin->_titleSkin = makePart(60);
    skin->_closeButtonSkin = makeButton();
    window->setTitle(U"Contents");
    for (const bool isTouchScreen : {true, false}) {
        // Has to be set before show(), because the drawing decides whether there is a close
        // button.
        screen.touch = isTouchScreen;
        show();
        const std::vector<DrawnText> texts = FixedFont::takeDrawnTexts();
        ASSERT_EQ(texts.size(), 1u);
        EXPECT_EQ(texts[0].text, "Contents");
        // The button is 50 wide and the text starts 8 after it. Without a touch screen the title
        // gets the whole bar from 0 on, and a tap in the same place does nothing.
        EXPECT_EQ(texts[0].x, isTouchScreen ? 58 : 0);
        EXPECT_EQ(tap({25, 30}), (isTouchScreen ? Commands{{ACMD_TOOLBAR_BUTTON, NAV_BACK}} : Commands{}));
    }
}

TEST_F(GuiWindowTest, ThePageCountersButtonsWorkWhereThereIsAPageToGoTo)
{
    addScrollSkin();
    showPage(1, 7);
    EXPECT_EQ(FixedFont::takeDrawnTexts().at(0).text, "1 / 7");
    const PlainButton& back = drawn(skin->_scrollSkin->_leftButton);
    // The bar covers rows 740 to 799, and a button of 40 is centred in it: 750 to 790. Between the
    // two buttons 58 remain for the counter.
    EXPECT_EQ(back.lastRect, (Rect{331, 750, 381, 790}));
    EXPECT_EQ(drawn(skin->_scrollSkin->_rightButton).lastRect, (Rect{439, 750, 489, 790}));
    // There is nothing before page 1, so the button is drawn disabled and the tap has no effect.
    EXPECT_EQ(tap({350, 770}), Commands{});
    EXPECT_EQ(back.lastState, kButtonDisabled);
    EXPECT_EQ(tap({450, 770}), (Commands{{ACMD_TOOLBAR_BUTTON, NAV_NEXT_PAGE}}));

    showPage(7, 7);
    EXPECT_EQ(tap({450, 770}), Commands{});
    // The command comes with the long press. The release that follows must not add a second one.
    EXPECT_EQ(touch({350, 770}, ZRTOUCH_DOWN_LONG), (Commands{{ACMD_TOOLBAR_BUTTON_LONG, NAV_PREV_PAGE}}));
    EXPECT_EQ(touch({350, 770}, ZRTOUCH_UP), Commands{});

    // Without a skin for the button there is no control either, although page 7 has a page before
    // it. Drawing again is needed to drop the old control.
    skin->_scrollSkin->_leftButton.clear();
    showPage(7, 7);
    EXPECT_EQ(tap({350, 770}), Commands{});
}

TEST_F(GuiWindowTest, ASkinCanCentreThePageCounter)
{
    addScrollSkin();
    skin->_scrollSkin->setHAlign(kSkinHAlignCenter);
    showPage(1, 7);
    // The gap left of the first button must equal the gap right of the second one.
    EXPECT_EQ(drawn(skin->_scrollSkin->_leftButton).lastRect.left,
              screen.getWidth() - drawn(skin->_scrollSkin->_rightButton).lastRect.right);
}

TEST_F(GuiWindowTest, ALongTitleEndsBeforeTheBatteryWhichGrowsWithTheBar)
{
    window->setTitle(text32(std::string(100, 'a')));
    // The battery starts at 540 in a bar of 40 and at 480 in one of 120, so it takes 60 or 120 of
    // the 600.
    for (const auto& [height, batteryLeft] : {std::pair(40, 540), std::pair(120, 480)}) {
        skin->_titleSkin = makePart(height);
        skin->_titleSkin->setEllipsis(true);
        show();
        const String32 title = text32(FixedFont::takeDrawnTexts().at(0).text);
        EXPECT_TRUE(title.endsWithChars(U"…"));
        // The title starts at 0, so its width is also its right edge. It has to lie within the 30
        // before the battery: not over it, and not cut much shorter than needed.
        EXPECT_NEAR(skin->_titleSkin->measureText(title).x, batteryLeft - 15, 15);
    }
}

TEST_F(GuiWindowTest, TheSliderCoversThePagesShareOfTheBar)
{
    const auto plainImage = [](Color32 color) {
        return ImageSourceRef(new SyntheticImage(8, 8, [color](int, int) { return color; }));
    };
    addScrollSkin();
    skin->_scrollSkin->_hFrameImage = plainImage(0xFFFFFF);
    skin->_scrollSkin->_hSliderImage = plainImage(0x000000);
    showPage(3, 5);
    // With a button of 50 at each end the track runs from 50 to 550. Five pages get 100 each, so
    // page 3 covers 250 up to but not including 350. Row 742 is above the buttons, which would
    // hide the slider.
    for (const int x : {50, 249, 250, 349, 350, 549})
        EXPECT_EQ(screen.shown().pixelAt(x, 742) == 0, x >= 250 && x < 350) << x;
}

TEST_F(GuiWindowTest, PageTabsAreShownWhileTheyFit)
{
    addScrollSkin();
    ZRScrollSkin& scroll = *skin->_scrollSkin;
    // One part without a size of its own serves for all three roles.
    scroll._bottomTabSkin = scroll._bottomActiveTabSkin = scroll._bottomPageBoundSkin = makePart(0);
    showPage(1, 15);
    // Page indexes count from 0 and tabs are 30 apart, so x = 110 falls on index 3. Fifteen tabs
    // still fit. With one page more the bar goes back to the counter.
    EXPECT_EQ(tap({3 * 30 + 20, 770}), (Commands{{DCMD_TO_PAGE_INDEX, 3}}));
    showPage(1, 16);
    EXPECT_EQ(FixedFont::takeDrawnTexts().at(0).text, "1 / 16");
}

// -- controls ---------------------------------------------------------------------------------------------------------

TEST_F(GuiWindowTest, TheHighestControlTakesTheTouch)
{
    // The priority decides, not the order of adding: the link is added last and is larger, yet the
    // button wins where they overlap. The client control comes last and reports the point itself.
    // Right edges are outside, so x = 100 misses the button.
    window->addControl(std::make_unique<ZRClientControl>(window, Rect{0, 0, 300, 300}));
    addButton({0, 0, 100, 100}, 2);
    window->addControl(std::make_unique<ZRCommandControl>(window, Rect{0, 0, 200, 200}, CONTROL_PRIORITY_LINK, 1, 9));
    EXPECT_EQ(tap({99, 99}), (Commands{{2, 0}}));
    EXPECT_EQ(tap({100, 99}), (Commands{{1, 9}}));
    EXPECT_EQ(tap({250, 20}), (Commands{{250, 20}}));
    EXPECT_EQ(tap({300, 20}), Commands{});
}

TEST_F(GuiWindowTest, EveryPressAndReleaseReachesThePanel)
{
    const Rect rect{10, 20, 60, 60};
    screen.getCanvas()->clearTo(0xFFFFFF);
    show();
    // The button is black while pressed and white again when released, so each step changes pixels
    // and sends one partial update of just its rectangle. The second round shows that nothing is
    // left over from the first.
    addButton(rect, 1);
    for (int time = 0; time < 2; ++time) {
        EXPECT_EQ(tap({30, 30}), (Commands{{1, 0}}));
        EXPECT_EQ(screen.takeUpdates(), (ScreenUpdates{{rect, false}, {rect, false}})) << time;
    }
}

TEST_F(GuiWindowTest, ThePressFollowsTheFinger)
{
    const ZRButtonSkinRef first = addButton({0, 0, 50, 50}, 1);
    const ZRButtonSkinRef second = addButton({50, 0, 100, 50}, 2);
    touch({10, 10}, ZRTOUCH_DOWN);
    // The finger slides from one button to the other. The first is released, the second pressed,
    // and the command is that of the button under the finger at the end.
    touch({60, 10}, ZRTOUCH_MOVE);
    EXPECT_EQ(drawn(first).lastState, kButtonEnabled);
    EXPECT_EQ(drawn(second).lastState, kButtonEnabled | kButtonPressed);
    EXPECT_EQ(touch({60, 10}, ZRTOUCH_UP), (Commands{{2, 0}}));

    touch({10, 10}, ZRTOUCH_DOWN);
    // Letting go outside all buttons cancels the press: no command, and the button is drawn at
    // rest again.
    EXPECT_EQ(touch({10, 300}, ZRTOUCH_UP), Commands{});
    EXPECT_EQ(drawn(first).lastState, kButtonEnabled);
}

TEST_F(GuiWindowTest, AControlMayDropAllControlsWhenPressed)
{
    struct PageTurner : ZRCommandControl {
        using ZRCommandControl::ZRCommandControl;
        bool setState(bool) override
        {
            // This can destroy the very control whose method is running, and the others as well.
            // Nothing of it may be used afterwards, neither here nor by the window that made the
            // call.
            _window->clearControls();
            return true;
        }
    };
    window->addControl(std::make_unique<PageTurner>(window, Rect{0, 0, 50, 50}, CONTROL_PRIORITY_BUTTON, 1, 0));
    EXPECT_EQ(touch({10, 10}, ZRTOUCH_UP), Commands{});
}

TEST_F(GuiWindowTest, ASettingsButtonNeverStaysPressed)
{
    for (const bool enabled : {true, false}) {
        // Also removes the control of the round before, which would otherwise still lie under the
        // same rectangle.
        show();
        const ZRButtonSkinRef button(
            new ZRSettingsTextButtonSkin(fonts.font(), U"Done", 0x000000, 0xFFFFFF, false, enabled));
        const Rect rect{0, 0, 200, 60};
        // Drawn by hand to learn the colour of the button at rest, against which the later states
        // are compared.
        button->drawButton(*screen.getCanvas(), rect, kButtonEnabled);
        window->addControl(
            std::make_unique<ZRSettingsButtonControl>(window, rect, button, ButtonCommands{1, 0, 2}, enabled));
        const auto fill = [&] { return screen.getCanvas()->pixelAt(8, 30); };
        const uint32_t resting = fill();

        touch({10, 10}, ZRTOUCH_DOWN);
        EXPECT_EQ(fill() != resting, enabled);
        // Neither the long press nor the release after it gives a command, but the fill has to
        // return to the resting colour. A plain tap works again afterwards, if the button is
        // enabled.
        EXPECT_EQ(touch({10, 10}, ZRTOUCH_DOWN_LONG), Commands{});
        EXPECT_EQ(touch({10, 10}, ZRTOUCH_UP), Commands{});
        EXPECT_EQ(fill(), resting);
        EXPECT_EQ(tap({10, 10}), (enabled ? Commands{{1, 0}} : Commands{}));
    }
}

TEST_F(GuiWindowTest, ALabelIsCutToItsRoom)
{
    // Each character is 10 wide. At 79 the eight letters no longer fit, and six with the ellipsis
    // take 70. At 20 one letter and the ellipsis just fit. Below that nothing is left, not even
    // the ellipsis alone.
    const std::pair<int, const char*> cases[] = {{80, "Settings"}, {79, "Settin…"}, {20, "S…"}, {19, ""}};
    for (const auto& [width, expected] : cases)
        EXPECT_EQ(utf8(ellipsizedText(U"Settings", *fonts.font(), width)), expected);
}

TEST_F(GuiWindowTest, ATooWideLabelIsDrawnSmallerAndOnlyThenCut)
{
    // At 60 the whole word is still there, though it needs 80 at full size, so the font was made
    // smaller. At 30 that is not enough. The five characters left would need 50 at full size, so
    // the cut is made in the smaller font.
    const std::pair<int, const char*> cases[] = {{80, "Settings"}, {60, "Settings"}, {30, "Sett…"}};
    for (const auto& [width, expected] : cases) {
        FixedFont::takeDrawnTexts();
        drawEllipsizedText(*screen.getCanvas(), {0, 0, width, 30}, U"Settings", fonts.font(), 0, false);
        EXPECT_EQ(FixedFont::takeDrawnTexts().at(0).text, expected) << width;
    }
}

// -- the toolbar ------------------------------------------------------------------------------------------------------

// Three buttons of 50 from the left edge on.
class ToolBarTest : public GuiWindowTest {
protected:
    ToolBarTest()
    {
        // The entries are out of order on purpose: the number before the '=' says which button is
        // meant. LONG marks the command for a long press. Number 9 has no button, and the fourth
        // button of the skin has no entry, so three buttons are shown.
        wm.getSkinKeyMaps().openFromStreams(streamOf("LONG=1\n").get(),
                                            streamOf("[tools]\n3=13\n1=11,5\n2=12\n2,LONG=22,6\n9=19\n").get());
        barSkin->setHAlign(kSkinHAlignLeft);
        barSkin->_buttons = LVRef<ZRButtonList>(new ZRButtonList);
        for (int i = 0; i < 4; ++i)
            barSkin->_buttons->add(makeButton());
        window->toolBar = std::make_unique<ZRToolBar>(window, U"tools", barSkin, false);
        bar = window->toolBar.get();
        EXPECT_FALSE(bar->loadButtons(U"absent"));
        EXPECT_TRUE(bar->loadButtons(U"tools"));
        // Comes last, because the bar is drawn with the buttons loaded so far.
        show();
    }
    int stateOf(int index) const { return drawn(barSkin->getButton(index)).lastState; }

    ZRToolBarSkinRef barSkin{new ZRToolBarSkin};
    // Owned by the window, so it dangles once window->toolBar is reset.
    ZRToolBar* bar;
};

TEST_F(ToolBarTest, ButtonsPostWhatTheSkinsKeyMapSays)
{
    // Covers the toolbar too and would record a point for any touch it got. The tap at 160, beside
    // the three buttons, leaves nothing, so the bar keeps touches to its empty part for itself.
    window->addControl(std::make_unique<ZRClientControl>(window, window->getRect()));
    EXPECT_EQ(tap({10, 720}), (Commands{{11, 5}}));
    EXPECT_EQ(tap({160, 720}), Commands{});
    EXPECT_EQ(longPress({60, 720}), (Commands{{22, 6}}));
    // The third button has no LONG entry. A general command is posted instead, with the number of
    // the button, 3, as its parameter.
    EXPECT_EQ(longPress({110, 720}), (Commands{{ACMD_TOOLBAR_BUTTON_LONG, 3}}));

    bar->setEnabled(0, false);
    EXPECT_EQ(tap({10, 720}), Commands{});
}

TEST_F(ToolBarTest, OnlyTheButtonUnderTheFingerLooksPressed)
{
    touch({60, 720}, ZRTOUCH_DOWN);
    EXPECT_TRUE(stateOf(1) & kButtonPressed);
    touch({110, 720}, ZRTOUCH_MOVE);
    EXPECT_EQ(stateOf(1), kButtonEnabled);
    EXPECT_TRUE(stateOf(2) & kButtonPressed);
    // The release is far above the bar, so the press is cancelled and the bar is at rest again.
    EXPECT_EQ(touch({110, 300}, ZRTOUCH_UP), Commands{});
    EXPECT_EQ(stateOf(2), kButtonEnabled);
    EXPECT_FALSE(bar->isActive());
}

TEST_F(ToolBarTest, KeysMoveTheSelectionOverTheEnabledButtons)
{
    bar->setEnabled(1, false);
    EXPECT_EQ(bar->getSelected(), nullptr);
    // With nothing selected the first enabled button is chosen. The states are seen only after
    // drawing, hence the update.
    EXPECT_TRUE(bar->selectNext(false));
    wm.update(false);
    EXPECT_EQ(stateOf(0), kButtonEnabled | kButtonSelected);
    EXPECT_EQ(stateOf(1), kButtonDisabled);

    EXPECT_TRUE(bar->selectNext(false));
    // The argument says whether to go round at the end. Without it the call fails and the
    // selection stays at index 2, which was reached by skipping the disabled 1.
    EXPECT_FALSE(bar->selectNext(false));
    EXPECT_EQ(bar->getSelectedIndex(), 2);
    EXPECT_TRUE(bar->selectNext(true));
    EXPECT_FALSE(bar->selectPrev(false));
    EXPECT_TRUE(bar->selectPrev(true));
    EXPECT_EQ(bar->getSelectedIndex(), bar->findButton(13, 0));

    bar->setEnabled(0, false);
    wm.update(false);
    // Only button 2 is left, so going round ends where it began. That counts as success but
    // changes nothing, and the window must not become dirty. With no button enabled the call
    // fails.
    EXPECT_TRUE(bar->selectNext(true));
    EXPECT_FALSE(window->isDirty());
    bar->setEnabled(2, false);
    EXPECT_FALSE(bar->selectNext(true));
}

TEST_F(ToolBarTest, ItsControlComesBackAfterATurnAndGoesWithIt)
{
    wm.reconfigure(700, 800, 0);
    // The new size takes the old controls away, and the redraw waiting in the queue makes them
    // anew. Without this step the tap would find no button.
    wm.processPostedEvents();
    EXPECT_EQ(tap({10, 720}), (Commands{{11, 5}}));

    touch({10, 720}, ZRTOUCH_DOWN);
    // The bar goes while one of its buttons is pressed. Its control has to go too, or the release
    // would reach a deleted toolbar.
    window->toolBar.reset();
    EXPECT_FALSE(window->controlsCreated());
    EXPECT_EQ(touch({10, 720}, ZRTOUCH_UP), Commands{});
}

// -- a document in a window -------------------------------------------------------------------------------------------

TEST_F(GuiWindowTest, ADocumentWindowShowsThePageBelowItsTitleAndTurnsIt)
{
    skin->_titleSkin = makePart(50);
    auto* reader = new ZRDocViewWindow(&wm);
    reader->setSkinName(U"#plain");
    reader->getSkin();
    // With the title of 50 this leaves a page of 400 by 250, the size checked at the end.
    reader->setRect({0, 0, 400, 300});
    wm.activateWindow(reader);

    LVDocView& view = *reader->getDocView();
    std::string text;
    // Enough words for more than one such page, so that there is a page to turn to.
    for (int i = 0; i < 300; ++i)
        text += "word" + std::to_string(i) + " ";
    ASSERT_TRUE(view.LoadDocument(streamOf("<html><body><p>" + text + "</p></body></html>"), U"words.html"));
    wm.update(true);
    EXPECT_FALSE(reader->isDirty());
    EXPECT_FALSE(reader->canScroll(false));
    screen.updates.clear();

    wm.postCommand(DCMD_STEP_PAGES_FORWARD);
    wm.processPostedEvents();
    EXPECT_EQ(view.currentPageIndex(), 1);
    EXPECT_TRUE(reader->canScroll(false));
    ASSERT_EQ(screen.updates.size(), 1u);
    // The title has not changed, so the single update must start below it.
    EXPECT_GE(screen.updates[0].rect.top, 50);
    EXPECT_EQ(view.pageImageFor(0)->drawBuffer()->fullRect(), (Rect{0, 0, 400, 250}));
}

} // namespace
