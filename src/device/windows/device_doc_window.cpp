#include "device/windows/device_doc_window.h"

#include <algorithm>
#include <utility>

#include <dravik.h>

#include "app/messages.h"
#include "core/log.h"
#include "core/text/string_convert.h"
#include "device/activity.h"
#include "device/device_globals.h"
#include "device/device_screen.h"
#include "device/dictionary/dialog.h"
#include "device/reader_timers.h"
#include "device/services/book_cover.h"
#include "device/services/front_light.h"
#include "device/services/rotation.h"
#include "device/shell_state.h"
#include "device/start_up.h"
#include "device/windows/page_gestures.h"
#include "device/windows/quick_menu.h"
#include "device/windows/quick_menu_items.h"
#include "gui/frames.h"
#include "net/updater.h"
#include "view/doc_view.h"

namespace {

// `target` is what follows "file:": "//path" or "//path#anchor".
void openBookOnDevice(const String32& target)
{
    constexpr int kSlashes = 2;
    constexpr int kShortestTarget = 6;
    if (!target.startsWithAscii("//") || target.length() < kShortestTarget)
        return;
    const String32 place = target.substr(kSlashes);
    const int hash = place.findChar('#');
    const String32 path = hash > 0 ? place.substr(0, hash) : place;
    const String32 anchor = hash > 0 ? place.substr(hash + 1) : String32();
    OpenBook(string32ToUtf8(path).data(), string32ToUtf8(anchor).data(), 1);
}

} // namespace

ZRQuorvelDocView::ZRQuorvelDocView(ZRGUIWindowManager* windowManager, const String32& dataDir)
    : V3DocViewWin(windowManager, dataDir), _gestures(std::make_unique<PageGestures>(*this))
{
    shellState.docWindow = this;
}

ZRQuorvelDocView::~ZRQuorvelDocView()
{
    shellState.docWindow = nullptr;
}

// -- life on the stack ------------------------------------------------------------------------------------------------

void ZRQuorvelDocView::broughtToTop()
{
    setDirty();
    readingOn();
}

void ZRQuorvelDocView::readingOn()
{
    ZRLog::writeTrace("readingOn()");
    startTiltWatch();
}

void ZRQuorvelDocView::readingOff()
{
    ZRLog::writeTrace("readingOff()");
    stopTiltWatch();
}

void ZRQuorvelDocView::closing()
{
    ZRLog::writeTrace("V3DocViewWin::closing();");
    readingOff();
    releaseGlobalOrientation();
    V3DocViewWin::closing();
    shellState.globals->markReadingProgress(*_docview);
    if (!shellState.exiting) {
        freeCoverBitmap();
        CloseApp();
    }
}

void ZRQuorvelDocView::reconfigure(int changes)
{
    endFlipping();          // while the number still means a page of this layout
    if (!isDeviceBoxOpen()) // the device's menu borrows their labels and picture, and the screen can turn under it
        _quickMenuItems.reset();
    V3DocViewWin::reconfigure(changes);
}

bool ZRQuorvelDocView::onClientTouch(Point point, int action)
{
    return _gestures->onTouch(point, action);
}

// -- drawing ----------------------------------------------------------------------------------------------------------

// The touch menu lies only in the device's buffer. The page is about to cover it, and it must not go on unseen.
void ZRQuorvelDocView::markForFullRedraw()
{
    if (shellState.touchQuickMenuOpen)
        shellState.openQuickMenu->SelfClose();
    V3DocViewWin::markForFullRedraw();
}

void ZRQuorvelDocView::refresh()
{
    updateFrontLightStatus(*_docview);
    V3DocViewWin::refresh();
}

void ZRQuorvelDocView::draw()
{
    if (_pendingPage == kNotFlipping)
        V3DocViewWin::draw();
    else
        drawPendingPageNumber();
}

// -- fast flipping: while a key is held, only the number of the page changes ------------------------------------------

bool ZRQuorvelDocView::flipBy(int screens)
{
    _flipToggle = !_flipToggle;
    if (!_flipToggle)
        return false;
    if (_pendingPage == kNotFlipping) {
        _flippingRefresh.emplace(*shellState.screen, PanelRefresh::AsCallerSays);
        _pendingPage = _docview->currentPageIndex();
    }
    const int64_t wanted = _pendingPage + int64_t(screens) * _docview->pagesOnScreen();
    _pendingPage = int(std::clamp<int64_t>(wanted, 0, std::max(_docview->totalPages() - 1, 0)));
    setDirty();
    _wm->postUpdate(false); // the end of the book is shown too
    return _pendingPage == wanted;
}

void ZRQuorvelDocView::endFlipping()
{
    if (_pendingPage == kNotFlipping)
        return;
    _flippingRefresh.reset();
    _flipToggle = false;
    _docview->jumpToPage(std::exchange(_pendingPage, kNotFlipping));
    setDirty();
}

// The page under the box isn't drawn anew, so the box keeps the width of the longest number.
void ZRQuorvelDocView::drawPendingPageNumber()
{
    constexpr int kMinWidth = 60;
    constexpr int kPadding = 8;
    constexpr int kRightMargin = 5;
    constexpr int kBottomMargin = 30;

    const ZRRectSkinRef style = _wm->getSkin() ? _wm->getSkin()->getWindowSkin(U"#dialog")->getClientSkin() : nullptr;
    if (!style)
        return;
    const String32 number = String32::fromInt(_pendingPage + 1);
    const Point size = style->measureText(number);
    const int width =
        std::max(kMinWidth, style->measureText(String32::fromInt(_docview->totalPages())).x + 2 * kPadding);
    const Rect screen = _wm->currentScreen()->getRect();
    const int top = screen.bottom - size.y - kBottomMargin;
    const Rect box{screen.right - kRightMargin - width, top, screen.right - kRightMargin, top + size.y * 3 / 2};

    const Color32 ink = _docview->textColor();
    const Color32 paper = _docview->backgroundColor();
    int depth = 0;
    for (const Color32 color : {ink, paper, ink, paper}) // a double frame
        canvas().fillRectangle(inset(box, depth++), color);
    style->drawText(canvas(), inset(box, depth), number, {}, ink, paper, kSkinHAlignCenter | kSkinVAlignCenter);
}

// -- what the view reports --------------------------------------------------------------------------------------------

void ZRQuorvelDocView::OnFormatBegin()
{
    cancelCacheSaving();
    lockOrientationForLayout();
    V3DocViewWin::OnFormatBegin();
}

void ZRQuorvelDocView::OnFormatDone()
{
    V3DocViewWin::OnFormatDone();
    scheduleCacheSaving();
    releaseGlobalOrientation();
}

void ZRQuorvelDocView::showWaitProgress(const String32& iconName, int percent)
{
    const PanelRefreshScope gaugeAlone(*shellState.screen, PanelRefresh::AsInDialog);
    V3DocViewWin::showWaitProgress(iconName, percent);
}

void ZRQuorvelDocView::OnOutsideLink(const String32& link, ldomNode* /*node*/)
{
    String32 scheme;
    String32 target;
    if (!link.splitPairAscii(":", scheme, target))
        Message(ICON_WARNING, "ZRQ", "@Is_ext_link", kUsualMessageMs);
    else if (scheme == "file")
        openBookOnDevice(target);
}

String32 ZRQuorvelDocView::findSettingsOf(const String32& book, const PropsHandle& defaults)
{
    return findSettingsFile(book, defaults);
}

// -- for the settings menu --------------------------------------------------------------------------------------------

void ZRQuorvelDocView::showVersion()
{
    showVersionDialog();
}

void ZRQuorvelDocView::requestUpdateCheck()
{
    OTA_requestCheck(kMasterChannel);
}
