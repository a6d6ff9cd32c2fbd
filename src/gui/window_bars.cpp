// The bars of a window that carry buttons: the title bar, and the scroll bar in its three forms.
#include <algorithm>

#include "graphics/images/image_factory.h"
#include "gui/settings_buttons.h"
#include "gui/window_base.h"
#include "view/doc_view_commands.h"

namespace {

// Draws the title bar and the scroll bar and, in the same pass, makes the controls that answer
// touches on them, so that what is shown and what can be touched share one rectangle. drawTitleBar
// sets out the battery, an optional scroll bar, the icon, the close button and the caption, and
// leaves the scroll bar to createControls. That hands a ScrollPosition to a short-lived
// ScrollBarPainter, which picks tabs, a counter or a slider by the skin and the room. Controls are
// added while the window's controlsCreated() is false, so later redraws paint without adding them
// twice.
constexpr int kGap = 8;
constexpr int kMinTabWidth = 40;
constexpr int kBatteryRoom = 60; // for the icon in its own size

Point minSizeOf(const ZRButtonSkinRef& button)
{
    return button ? button->getMinSize() : Point();
}

// In the middle of the bar's height.
Rect placeInBar(const Rect& bar, int left, Point size)
{
    const int top = bar.top + (bar.height() - size.y) / 2;
    return {left, top, left + size.x, top + size.y};
}

int batteryScale(const Rect& title)
{
    // Grows in whole steps: a title 119 high still gives 1, one of 120 gives 2. Below 60 the
    // division gives 0, which max lifts to 1.
    return std::max(title.height() / kBatteryRoom, 1);
}

// Which units of how many are on the screen.
struct ScrollPosition {
    int firstIndex;
    int count;
    int pageSize;

    // Rounds up, so that a partly filled last page counts: 65 units at 10 a page give (65 + 9) /
    // 10 = 7. A page size below 1 gives 0 pages and spares the division.
    int pages() const { return pageSize < 1 ? 0 : (count + pageSize - 1) / pageSize; }
    int currentPage() const { return pages() < 1 ? 0 : firstIndex / pageSize + 1; } // from 1
    bool canMove(bool forward) const { return forward ? firstIndex < count - pageSize : firstIndex > 0; }
    String32 text() const { return String32::fromInt(currentPage()) + U" / " + String32::fromInt(pages()); }
};

class ScrollBarPainter {
public:
    ScrollBarPainter(ZRGUIWindowBase& window, LVDrawBuf& canvas, ZRScrollSkin& skin, const Rect& bar,
                     const ScrollPosition& position)
        : _window(window), _canvas(canvas), _skin(skin), _bar(bar), _position(position)
    {
    }

    // The first form that the skin and the room allow wins: tabs, then the counter when there is
    // no horizontal frame image, then a slider. The horizontal image decides for a vertical bar
    // too.
    void draw(bool vertical)
    {
        _skin.draw(_canvas, _bar);
        if (tabsFit())
            drawTabs();
        else if (!_skin._hFrameImage)
            drawCounter();
        else if (vertical)
            drawVerticalBar();
        else
            drawHorizontalBar();
    }

private:
    // -- a tab for each page ------------------------------------------------------------------------------------------

    bool tabsFit() const
    {
        // With fewer than two pages the tabs count as fitting whatever the width; drawTabs then
        // paints nothing, so neither counter nor slider appears. The null tests come first because
        // tabWidth() dereferences the tab skin.
        const bool hasTabs = _skin._bottomTabSkin && _skin._bottomActiveTabSkin && _skin._bottomPageBoundSkin;
        return hasTabs && (_position.pages() < 2 || _position.pages() <= _bar.width() / tabWidth());
    }

    int tabWidth() const
    {
        const int width = std::max(_skin._bottomTabSkin->getMinSize().x, kMinTabWidth);
        const int limit = _skin._bottomTabSkin->getMaxSize().x;
        return limit > 0 ? std::min(width, limit) : width;
    }

    Rect tabRect(int page) const
    {
        // Neighbours overlap by a sixth of the bar's height. At height 30 and tab width 50 the
        // tabs start 45 apart, so page 3 begins 90 to the right of the bar's left edge.
        const int overlap = _bar.height() / 6;
        const int left = _bar.left + (page - 1) * (tabWidth() - overlap);
        return {left, _bar.top, left + tabWidth(), _bar.bottom};
    }

    void drawTab(ZRRectSkin& tabSkin, int page)
    {
        tabSkin.draw(_canvas, tabRect(page));
        tabSkin.drawText(_canvas, tabRect(page), String32::fromInt(page));
    }

    void drawTabs()
    {
        if (_position.pages() < 2)
            return;
        for (int page = 1; page <= _position.pages(); ++page) {
            if (page != _position.currentPage())
                drawTab(*_skin._bottomTabSkin, page);
            // The current page gets a control as well. Where two tabs overlap, the left one was
            // added first and gets the touch, since addControl keeps equal priorities in order.
            if (!_window.controlsCreated()) {
                _window.addControl(std::make_unique<ZRCommandControl>(&_window, tabRect(page), CONTROL_PRIORITY_LINK,
                                                                      DCMD_TO_PAGE_INDEX, page - 1));
            }
        }
        // The current tab comes last, so that it lies on top of its neighbours and of the bound
        // skin.
        _skin._bottomPageBoundSkin->draw(_canvas, _bar);
        drawTab(*_skin._bottomActiveTabSkin, _position.currentPage());
    }

    // -- "3 / 7" between two buttons ----------------------------------------------------------------------------------

    void drawCounter()
    {
        const String32 text = _position.text();
        const Point backSize = minSizeOf(_skin._leftButton);
        const Point forwardSize = minSizeOf(_skin._rightButton);
        const int textWidth = _skin.measureText(text).x + kGap;
        // In a bar 400 wide with two buttons of 40 and a text of 72 + 8, 240 are spare. Centred,
        // 120 of them go before the back button; any other alignment puts 180 there, which moves
        // the group to the right.
        const int spare = _bar.width() - backSize.x - textWidth - forwardSize.x;
        const int spareBefore = _skin.getHAlign() == kSkinHAlignCenter ? spare / 2 : spare * 3 / 4;

        const Rect back = placeInBar(_bar, _bar.left + spareBefore, backSize);
        const Rect forward = placeInBar(_bar, back.right + textWidth, forwardSize);
        drawButton(_skin._leftButton, back, false);
        drawButton(_skin._rightButton, forward, true);
        _skin.drawText(_canvas, {back.right, _bar.top, forward.left, _bar.bottom}, text);
    }

    // -- a slider between two buttons ---------------------------------------------------------------------------------

    void drawHorizontalBar()
    {
        const Rect body{_bar.left + minSizeOf(_skin._leftButton).x, _bar.top,
                        _bar.right - minSizeOf(_skin._rightButton).x, _bar.bottom};
        drawButton(_skin._leftButton, {_bar.left, _bar.top, body.left, _bar.bottom}, false);
        drawButton(_skin._rightButton, {body.right, _bar.top, _bar.right, _bar.bottom}, true);

        Rect slider = body;
        narrowToVisibleShare(slider.left, slider.right);
        drawStretched(_skin._hFrameImage, body);
        drawSlider(_skin._hSliderImage, slider);
    }

    void drawVerticalBar()
    {
        const Rect body{_bar.left, _bar.top + minSizeOf(_skin._upButton).y, _bar.right,
                        _bar.bottom - minSizeOf(_skin._downButton).y};
        drawButton(_skin._upButton, {_bar.left, _bar.top, _bar.right, body.top}, false);
        drawButton(_skin._downButton, {_bar.left, body.bottom, _bar.right, _bar.bottom}, true);

        Rect slider = body;
        narrowToVisibleShare(slider.top, slider.bottom);
        drawStretched(_skin._vFrameImage, body);
        drawSlider(_skin._vSliderImage, slider);
    }

    void narrowToVisibleShare(int& start, int& end) const
    {
        // All units fit, so the slider fills the whole track. This also catches a count of 0, by
        // which the lines below would divide.
        if (_position.count <= std::max(_position.pageSize, 0))
            return;
        const int64_t length = end - start;
        // The end is set first, while start still holds the beginning of the track. A track from
        // 100 to 500 with units 10 to 19 of 40 in view gives end 100 + 400 * 20 / 40 = 300 and
        // start 100 + 400 * 10 / 40 = 200. The 64-bit length keeps the products from overflowing.
        end = start + int(length * (_position.firstIndex + _position.pageSize) / _position.count);
        start += int(length * _position.firstIndex / _position.count);
    }

    void drawSlider(const ImageSourceRef& image, const Rect& rect)
    {
        drawStretched(image, rect);
        if (image && _skin._showPageNumbers)
            _skin.drawText(_canvas, rect, _position.text());
    }

    void drawStretched(const ImageSourceRef& image, const Rect& rect)
    {
        if (!image || rect.isEmpty())
            return;
        const ImageSourceRef stretched =
            makeStretchImageSource(image, rect.width(), rect.height(), ImageStretch::Split, ImageStretch::Split);
        _canvas.drawImage(stretched, rect.left, rect.top, rect.width(), rect.height(), false);
    }

    void drawButton(const ZRButtonSkinRef& button, const Rect& rect, bool forward)
    {
        if (!button)
            return;
        button->drawButton(_canvas, rect, _position.canMove(forward) ? kButtonEnabled : kButtonDisabled);
        // A disabled button gets its control too: controls are made once and stay until they are
        // cleared, while the position may change before the next drawing.
        if (!_window.controlsCreated())
            _window.addControl(std::make_unique<ZRScrollButtonControl>(&_window, rect, button, forward));
    }

    ZRGUIWindowBase& _window;
    LVDrawBuf& _canvas;
    ZRScrollSkin& _skin;
    const Rect _bar;
    const ScrollPosition _position;
};

} // namespace

Rect titleBatteryRect(const Rect& title)
{
    return {title.right - kBatteryRoom * batteryScale(title), title.top, title.right, title.bottom};
}

int navigationButtonWidth(const Rect& bar)
{
    // Two such buttons leave at least the bar's height between them, and neither is wider than
    // three heights. A bar of 600 by 80 gives min(260, 240) = 240, one of 400 by 80 gives 160.
    return std::min((bar.width() - bar.height()) / 2, bar.height() * 3);
}

String32 scrollPageText(int firstIndex, int count, int pageSize)
{
    return ScrollPosition{firstIndex, count, pageSize}.text();
}

void ZRGUIWindowBase::createControls(const LVCountedRef<ZRScrollSkin>& skin, const Rect& rect, bool vertical,
                                     int firstIndex, int count, int pageSize)
{
    if (skin)
        ScrollBarPainter(*this, canvas(), *skin, rect, {firstIndex, count, pageSize}).draw(vertical);
}

void ZRGUIWindowBase::drawTitleBar()
{
    const ZRWindowSkinRef skin = getSkin();
    Rect title;
    if (!skin || !skin->_titleSkin || !getTitleRect(title))
        return;
    ZRRectSkin& titleSkin = *skin->_titleSkin;
    titleSkin.draw(canvas(), title);
    const Rect battery = titleBatteryRect(title);
    _wm->drawBattery(canvas(), titleSkin.insideBorders(battery), batteryScale(title));
    int captionRight = std::min(title.right, battery.left - kGap + titleSkin.getBorderWidths().right);

    // With touch settings drawStatusBar draws the scroll bar instead, so the conditions in the two
    // methods must stay in step.
    const bool holdsScrollBar =
        skin->_scrollSkin && skin->_scrollSkin->_location == ZRScrollSkin::Location::Title && !isTouchSettings();
    if (Rect scroll; holdsScrollBar && getScrollRect(scroll)) {
        // Here a page is one unit: _page counts from 1 and becomes a first index from 0, with a
        // page size of 1.
        createControls(skin->_scrollSkin, scroll, false, _page - 1, _pages, 1);
        captionRight = scroll.left;
    }

    const DrawBufStateSaver state(canvas());
    canvas().setForeground(titleSkin.getTextColor());
    canvas().setBackground(titleSkin.getBackgroundColor());
    // Icon, close button and caption follow one another from the left. A helper that draws nothing
    // returns 0, so the next part moves up.
    int left = title.left + drawTitleIcon(title);
    left += drawCloseButton(*skin, title, left);
    titleSkin.drawText(canvas(), {left, title.top, captionRight, title.bottom}, _caption);
}

// In the middle of a square at the left end. Gives the width that it takes.
int ZRGUIWindowBase::drawTitleIcon(const Rect& title)
{
    if (!_icon)
        return 0;
    const int width = _icon->imageWidth();
    const int height = _icon->imageHeight();
    const int middle = title.height() / 2;
    canvas().drawImage(_icon, title.left + middle - width / 2, title.top + middle - height / 2, width, height, false);
    return width + kGap;
}

// Gives the width that it takes. The settings have a wide arrow in its place.
int ZRGUIWindowBase::drawCloseButton(ZRWindowSkin& skin, const Rect& title, int left)
{
    ZRButtonSkinRef button = skin._closeButtonSkin;
    if (!button || !_wm->currentScreen()->isTouchSupported())
        return 0;

    Rect rect = placeInBar(title, left, button->getMinSize());
    if (_skinName == kSettingsSkinName) {
        // Takes the full height of the title and at least the skin's minimum width. Rectangle and
        // button are both replaced before the drawing, so the control made below matches what is
        // shown.
        rect = {left, title.top, left + std::max(rect.width(), navigationButtonWidth(title)), title.bottom};
        button = ZRButtonSkinRef(new ZRSettingsNavigationButtonSkin(skin._titleSkin, false));
    }
    button->drawButton(canvas(), rect, kButtonEnabled);
    if (!_controlsCreated) {
        addControl(std::make_unique<ZRButtonControl>(this, rect, button,
                                                     ButtonCommands{.command = ACMD_TOOLBAR_BUTTON,
                                                                    .param = NAV_BACK,
                                                                    .longCommand = ACMD_TOOLBAR_BUTTON_LONG,
                                                                    .longParam = NAV_BACK,
                                                                    .substituteParam = NAV_BACK}));
    }
    return rect.width() + kGap;
}
