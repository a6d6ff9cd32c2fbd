// The centre of the user interface: it owns the stack of windows, routes input down that stack, redraws what is dirty
// and has the screen send it to the panel. It also keeps what all windows share: skin, key maps and battery icons.
// Everything here runs on one thread.
#pragma once

#include <ctime>
#include <memory>
#include <vector>

#include "core/text/string_classes.h"
#include "graphics/images/image_source.h"
#include "gui/dialog_commands.h"
#include "gui/event_queue.h"
#include "gui/key_accelerators.h"
#include "gui/keyboard_layouts.h"
#include "gui/screen.h"
#include "gui/skin/skin_container.h"
#include "gui/skin/skin_list.h"
#include "gui/window.h"

// The last part of the path that loadSkin opened last.
extern String32 currentSkinFileName;

class ZRGUIStringTranslator {
public:
    virtual ~ZRGUIStringTranslator() = default;
    virtual String32 translateString(const char* key, const char* defaultText) = 0; // both UTF-8
};

class ZRGUIWindowManager : public ZRGUIStringTranslator {
public:
    explicit ZRGUIWindowManager(ZRGUIScreenBase* screen); // not owned; a subclass may give none and set its own
    ~ZRGUIWindowManager() override;

    // -- the stack of windows -----------------------------------------------------------------------------------------

    void activateWindow(ZRGUIWindow* window); // puts it on top, visible; a new window is the manager's from now on
    void closeWindow(ZRGUIWindow* window);    // deletes it, also when it never was on the stack
    void closeAllWindows();

    int getWindowCount() const { return int(_windows.size()); }
    ZRGUIWindow* getWindow(int index) const; // 0 is the bottom; null outside the stack
    ZRGUIWindow* getTopVisibleWindow() const;
    bool hasWindow(const ZRGUIWindow* window) const { return indexOf(window) >= 0; }

    // -- the screen ---------------------------------------------------------------------------------------------------

    ZRGUIScreenBase* currentScreen() const { return _screen; }

    // Draws the dirty windows, or all. Without flushNow the panel waits until no event is left.
    void update(bool full, bool flushNow = true);
    void checkWindowsAbove(ZRGUIWindow* window); // a partial update, at once, of this window and those above it

    int getOrientation() const { return _orientation; } // in quarter turns, 0 to 3
    void setOrientation(int orientation) { _orientation = orientation; }
    void reconfigure(int width, int height, int orientation); // posts a full update when the size changes
    void reconfigureWindows(int changes);

    // -- input, delivered at once: true when a window took it ---------------------------------------------------------

    virtual bool onKeyPressed(int key, int flags);
    virtual bool onTouch(int x, int y, int action);
    bool sendCommand(int command, int param = 0); // posts no update

    // -- posted events ------------------------------------------------------------------------------------------------

    void postEvent(std::unique_ptr<ZRGUIEvent> event);
    void postCommand(int command, int param = 0);
    void postUpdate(bool full);
    ZRGUIEvent* peekEvent();
    std::unique_ptr<ZRGUIEvent> popEvent();

    bool handleEvent(ZRGUIEvent* event);
    bool processPostedEvents(bool wait = false); // until none is left; false when there was none
    void processAndUpdate() { processPostedEvents(false); }
    virtual int runEventLoop(); // until no window is left

    // Called before the queue is looked at: a subclass may post the platform's input here, and wait for it when told.
    virtual void lockQueue(bool /*wait*/) {}
    virtual void idle() {}

    // -- skins and key maps -------------------------------------------------------------------------------------------

    LVCountedRef<ZRSkinContainer> getSkin() const { return _skin; }
    void setSkin(LVCountedRef<ZRSkinContainer> skin);
    bool loadSkin(const String32& path);       // false: the built-in skin is current now
    bool loadSkinByName(const String32& name); // of the skin list; false: nothing has changed
    ZRSkinList& getSkinList() { return _skinList; }
    const String32& getSkinPath() const { return _skinPath; }

    KeyAcceleratorTableList& getAccTables() { return _accTables; }
    KeyAcceleratorTableList& getSkinKeyMaps() { return _skinKeyMaps; }
    void loadSkinKeyMaps(); // with the definitions that lie beside the key-map path
    const String32& getKeyMapPath() const { return _keyMapPath; }
    void setKeyMapPath(const String32& path) { _keyMapPath = path; }
    KeyboardLayoutList& getKeyboardLayouts() { return _keyboardLayouts; }

    // -- waiting, battery, texts --------------------------------------------------------------------------------------

    // Shows an image of the skin in the middle of the panel, over a gauge when the percentage is one of 0 to 100.
    void showWaitIcon(const String32& imageName, int percent = -1);
    void showProgress(const String32& imageName, int percent); // the same, but seldom enough to be called in a loop

    virtual bool getBatteryStatus(int& percent, bool& charging);
    const ImageSourceRefArray& getBatteryIcons() const { return _batteryIcons; }
    void setBatteryIcons(const ImageSourceRefArray& icons) { _batteryIcons = icons; }
    void drawBattery(LVDrawBuf& buffer, const Rect& rect, int scale = 1);

    String32 translateString(const char* key, const char* defaultText) override;
    void setTranslator(LVRef<ZRGUIStringTranslator> translator) { _translator = std::move(translator); }

protected:
    // What the key means on the turned screen, by the key map's tables "key-substitution-90", "-180" and "-270".
    void substituteKey(int& key, int& flags) const;

    ZRGUIScreenBase* _screen;
    bool _ownsScreen = false;

private:
    int indexOf(const ZRGUIWindow* window) const; // -1 when it is not on the stack
    std::vector<ZRGUIWindow*> uncoveredWindows(int lowestIndex) const;
    void drawWindows(int lowestIndex, bool all);

    template <class Offer>
    ZRGUIWindow* offerFromTop(const char* operation, const char* what, Offer offer);

    int uprightPanelWidth() const;
    void adoptSkin(const String32& path, LVCountedRef<ZRSkinContainer> skin);
    static void dropUnusedFonts();

    std::vector<ZRGUIWindow*> _windows; // owned; the last is on top
    EventQueue _events;
    int _orientation = 0;
    bool _stopped = false;
    bool _swallowTouches = false; // the rest of a gesture, after a long press

    LVCountedRef<ZRSkinContainer> _skin;
    String32 _skinPath;
    ZRSkinList _skinList;
    KeyAcceleratorTableList _accTables;
    KeyAcceleratorTableList _skinKeyMaps;
    String32 _keyMapPath;
    KeyboardLayoutList _keyboardLayouts;

    std::time_t _lastProgressTime = 0;
    int _lastProgressPercent = -1;
    bool _lastWaitWasComplete = true;
    ImageSourceRefArray _batteryIcons;
    LVRef<ZRGUIStringTranslator> _translator;
};
