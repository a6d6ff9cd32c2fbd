// ZRQuorvelDocView: the window of the open book on the device. It adds to V3DocViewWin the device's commands, the
// gestures on the page, fast flipping while a key is held, and what the device must know when the book is closed.
#pragma once

#include <memory>
#include <optional>

#include "app/document_window.h"
#include "device/device_screen.h"

class PageGestures;
class QuickMenuItems;
class ZRQuorvelDravikWindow;
class ZRQvDictionaryDialog;

class ZRQuorvelDocView : public V3DocViewWin {
public:
    // It is shellState.docWindow while it lives.
    ZRQuorvelDocView(ZRGUIWindowManager* windowManager, const String32& dataDir);
    ~ZRQuorvelDocView() override;

    // -- the window (device_doc_window.cpp) ---------------------------------------------------------------------------

    void broughtToTop() override;
    void activated() override { readingOn(); }
    void deactivated() override { readingOff(); }
    void closing() override; // also ends the program, unless the device is doing so already
    void reconfigure(int changes) override;
    void markForFullRedraw() override;
    void refresh() override;
    void draw() override;
    bool onClientTouch(Point point, int action) override; // a TouchAction, or kMultiTouchAction

    void OnFormatBegin() override;
    void OnFormatDone() override;
    void OnOutsideLink(const String32& link, ldomNode* node) override;
    void showWaitProgress(const String32& iconName, int percent) override;

    String32 findSettingsOf(const String32& book, const PropsHandle& defaults) override;
    void showVersion() override;
    void requestUpdateCheck() override;

    // -- commands (device_doc_commands.cpp) ---------------------------------------------------------------------------

    bool onCommand(int command, int parameter) override;
    void setPendingLink(const String32& href) { _pendingLinkHref = href; } // if the next command is ACMD_GO_LINK
    bool followLink(const String32& href);                                 // and offers the way back
    void endFlipping(); // goes to the page whose number is shown, if a held key is flipping

    // -- the windows that it opens (device_doc_openers.cpp) -----------------------------------------------------------

    void showContents();
    bool showLinksDialog(bool toolbarFirst);
    void showDictionary(std::optional<Point> finger = {}); // at the word under it, or where it was left
    ZRQvDictionaryDialog* getDictionaryDialog();           // made at the first call

private:
    static constexpr int kNotFlipping = -1;

    void readingOn();
    void readingOff();

    bool flipBy(int screens);
    void drawPendingPageNumber();

    void openDeviceDialog(ZRQuorvelDravikWindow* window);
    QuickMenuItems& quickMenuItems();
    void runQuickMenuItem(int index);
    void goToPage(int page);
    bool switchBook(int command, int parameter);
    void searchEnteredText();

    const std::unique_ptr<PageGestures> _gestures;
    std::unique_ptr<QuickMenuItems> _quickMenuItems; // made when they are needed, for the skin of that time
    std::unique_ptr<ZRQvDictionaryDialog> _dictionaryDialog;
    String32 _pendingLinkHref;

    int _pendingPage = kNotFlipping; // the index of the page that fast flipping is heading for
    bool _flipToggle = false;        // every second repeat of the key is left out
    std::optional<PanelRefreshScope> _flippingRefresh;
};
