// The base of every window: a frame drawn from the skin, of title bar, client area and status line, with a table that
// turns keys into commands and a list of controls that turn touches into commands.
// Controls are made by the drawing that shows them, while `_controlsCreated` is false; a `draw` sets it at its end.
#pragma once

#include <memory>
#include <vector>

#include "gui/controls.h"
#include "gui/skin/window_skin.h"
#include "gui/window.h"
#include "gui/window_manager.h"

constexpr Char32 kSettingsSkinName[] = U"#settings";

class ZRGUIWindowBase : public ZRGUIWindow {
public:
    explicit ZRGUIWindowBase(ZRGUIWindowManager* wm); // visible, dirty, and as large as the screen
    ~ZRGUIWindowBase() override;

    ZRGUIWindowManager* getWindowManager() const override { return _wm; }

    // -- skin and texts -----------------------------------------------------------------------------------------------

    // "#" and an id, or a path below the skin's root. On a turned screen the skin's "-rotated" twin is preferred.
    void setSkinName(const String32& name);
    void setSkinNameOrDefault(const String32& name, const String32& fallback);
    const String32& getSkinName() const { return _skinName; }
    LVCountedRef<ZRWindowSkin> getSkin(); // null when the manager has no skin

    void setTitle(const String32& title) { _caption = title; }
    const String32& getTitle() const { return _caption; }
    void setStatusText(const String32& text) { _statusText = text; }
    virtual String32 getStatusText() { return _statusText; }

    // -- input --------------------------------------------------------------------------------------------------------

    void setAccelerators(LVRef<KeyAcceleratorTable> table) { _acceleratorTable = std::move(table); }
    LVRef<KeyAcceleratorTable> getAccelerators() const { return _acceleratorTable; }
    bool passesKeys() const { return _passKeys; }

    bool dispatchEvent(ZRGUIEvent* event) override;
    bool onKeyPressed(int key, int flags) override;
    bool onTouch(int x, int y, int action) override;
    bool onTouchEvent(int x, int y, int action) override;
    bool onCommand(int /*command*/, int /*param*/) override { return !_passCommands; }
    virtual bool onClientTouch(Point /*point*/, int /*action*/) { return false; } // from a ZRClientControl
    virtual bool canScroll(bool /*forward*/) { return false; }

    void addControl(std::unique_ptr<ZRGUIControl> control);
    void clearControls(); // the next draw makes new ones
    bool controlsCreated() const { return _controlsCreated; }

    // -- place --------------------------------------------------------------------------------------------------------

    bool isVisible() const override { return _visible; }
    void setVisible(bool visible) override;
    bool isFullscreen() const { return _fullscreen; }
    void setFullscreen(bool fullscreen) { _fullscreen = fullscreen; }
    Rect getRect() override { return _rect; }
    virtual void setRect(const Rect& rect);
    void reconfigure(int changes) override;

    // False when the rectangle is empty.
    virtual bool getTitleRect(Rect& rect);
    virtual bool getStatusRect(Rect& rect);
    bool getClientRect(Rect& rect) override;
    virtual bool getScrollRect(Rect& rect);
    bool getInputRect(Rect& rect);

    // -- drawing ------------------------------------------------------------------------------------------------------

    bool isDirty() override { return _dirty; }
    void setDirty() override { _dirty = true; }
    void markForFullRedraw() override { setDirty(); }
    void refresh() override;
    virtual void draw();
    virtual bool isTouchSettings() { return false; } // true puts the scroll bar into the status line

    // -- life on the stack --------------------------------------------------------------------------------------------

    void broughtToTop() override { setDirty(); }
    void activated() override {}
    void deactivated() override {}
    void closing() override {}

protected:
    LVDrawBuf& canvas() const { return *_wm->currentScreen()->getCanvas(); }

    // The name under which the manager's skin is asked for this window; there must be a skin.
    String32 resolveSkinName() const;

    virtual void drawTitleBar();
    virtual void drawStatusBar();
    virtual void drawClient();
    void drawStatusText(LVDrawBuf& buffer, const Rect& rect, ZRRectSkin& statusSkin);
    void drawInputArea();

    // Draws a scroll bar that shows `pageSize` of `count` units from `firstIndex` on, and makes its controls.
    virtual void createControls(const LVCountedRef<ZRScrollSkin>& skin, const Rect& rect, bool vertical, int firstIndex,
                                int count, int pageSize);
    String32 getScrollLabel(int page, int pages) const;
    Point getScrollSize(int page, int pages);

    ZRGUIWindowManager* _wm;
    Rect _rect;
    bool _visible = true;
    bool _fullscreen = true; // follows the screen's size
    bool _dirty = true;
    bool _passKeys = false;     // keys that the table doesn't know are left to the windows below
    bool _passCommands = false; // the same for commands that reach the base
    int _page = 0;              // what the scroll bar shows, from 1
    int _pages = 0;
    LVRef<KeyAcceleratorTable> _acceleratorTable;

    String32 _skinName;
    String32 _fallbackSkinName; // its "-rotated" twin serves when _skinName has none
    LVCountedRef<ZRWindowSkin> _skin;
    String32 _caption;
    String32 _statusText;
    String32 _inputText;
    ImageSourceRef _icon;

    bool _controlsCreated = false;

private:
    Rect innerRect(); // inside the skin's border
    ZRGUIControl* controlAt(Point point) const;
    bool movePressTo(ZRGUIControl* control, int action);
    int drawTitleIcon(const Rect& title);
    int drawCloseButton(ZRWindowSkin& skin, const Rect& title, int left);

    std::vector<std::unique_ptr<ZRGUIControl>> _controls; // the highest priority first
    ZRGUIControl* _pressedControl = nullptr;
};

// "3 / 7": the page of a scroll bar's first unit, and how many there are.
String32 scrollPageText(int firstIndex, int count, int pageSize);

// The right end of a title bar, which shows the battery. A bar twice as high shows it twice as large.
Rect titleBatteryRect(const Rect& title);

// Of the arrows that take the place of the close button and the paging buttons in the skin of the settings.
int navigationButtonWidth(const Rect& bar);
