// A window's skin, its areas, its input and the frame around its content. The bars with buttons: window_bars.cpp.
#include "gui/window_base.h"

#include <algorithm>

#include "core/log.h"

namespace {

// Gives a window its skin, divides its rectangle into title, client, scroll, status and input
// areas, and paints them. The skin is looked up when first needed and kept until the name or the
// screen changes; the area getters work out their rectangles from it on demand. A draw runs
// through title, status and client in turn, and controls are made on the way. Keys become posted
// commands through the accelerator table, while touches are queued and then go to the control of
// highest priority under the point. clearControls drops the controls so that the next draw makes
// them anew.
constexpr int kMinStatusTextWidth = 100; // a narrower place shows nothing worth reading

int minHeightOf(const ZRRectSkinRef& part)
{
    return part ? part->getMinSize().y : 0;
}

Rect topStrip(const Rect& rect, int height)
{
    // A height of 0 gives an empty strip that still marks the top edge; getClientRect relies on
    // that.
    return {rect.left, rect.top, rect.right, rect.top + height};
}

Rect bottomStrip(const Rect& rect, int height)
{
    return {rect.left, rect.bottom - height, rect.right, rect.bottom};
}

// The wider of the two parts that `taken` leaves of a bar.
Rect widerSideOf(Rect bar, const Rect& taken)
{
    // A bar from 0 to 600 with 400 to 560 taken has 400 left on one side and 40 on the other, so
    // it becomes 0 to 400. On a tie the right side is kept.
    if (taken.left - bar.left > bar.right - taken.right)
        bar.right = taken.left;
    else
        bar.left = taken.right;
    return bar;
}

// Left of the battery, and no wider than a quarter of the title when the skin asks for half or more.
Rect scrollRectInTitle(const ZRScrollSkin& scrollSkin, const Rect& title)
{
    Rect rect = scrollSkin.getRect(title);
    // In a title from 0 to 800 and 60 high, a skin that asks for 400 gets 600 to 800 instead; the
    // battery's width of 60 then shifts that to 540 to 740.
    if (rect.width() >= title.width() / 2)
        rect = {title.right - title.width() / 4, title.top, title.right, title.bottom};
    const int batteryWidth = titleBatteryRect(title).width();
    return {rect.left - batteryWidth, rect.top, rect.right - batteryWidth, rect.bottom};
}

} // namespace

ZRGUIWindowBase::ZRGUIWindowBase(ZRGUIWindowManager* wm) : _wm(wm), _rect(wm->currentScreen()->getRect()) {}

ZRGUIWindowBase::~ZRGUIWindowBase() = default;

// -- the skin ---------------------------------------------------------------------------------------------------------

void ZRGUIWindowBase::setSkinName(const String32& name)
{
    _skinName = name;
    _fallbackSkinName.clear();
    _skin.clear();
}

void ZRGUIWindowBase::setSkinNameOrDefault(const String32& name, const String32& fallback)
{
    if (!_wm->getSkin())
        return;
    // The name is set first because resolveSkinName reads it. setSkinName also clears the
    // fallback, so that is stored afterwards. Without a manager skin the names stay as they were.
    setSkinName(name);
    if (_wm->getSkin()->hasItem(resolveSkinName()))
        _fallbackSkinName = fallback;
    else
        setSkinName(fallback);
}

String32 ZRGUIWindowBase::resolveSkinName() const
{
    // "#settings" stays as it is, while "menu" becomes "/ZRQSkin/menu". An odd orientation tries
    // the rotated twin of that, then the twin of the fallback, and ends with the plain name when
    // neither exists. An empty fallback is passed over.
    const String32 name = _skinName.startsWithAscii("#") ? _skinName : String32(U"/ZRQSkin/") + _skinName;
    if (_wm->getOrientation() % 2 == 0)
        return name;
    for (const String32& upright : {name, _fallbackSkinName}) {
        const String32 rotated = upright + U"-rotated";
        if (!upright.isEmpty() && _wm->getSkin()->hasItem(rotated))
            return rotated;
    }
    return name;
}

LVCountedRef<ZRWindowSkin> ZRGUIWindowBase::getSkin()
{
    if (!_skin && _wm->getSkin())
        _skin = _wm->getSkin()->getWindowSkin(resolveSkinName());
    return _skin;
}

// -- place ------------------------------------------------------------------------------------------------------------

void ZRGUIWindowBase::setVisible(bool visible)
{
    _visible = visible;
    setDirty();
}

void ZRGUIWindowBase::setRect(const Rect& rect)
{
    _rect = rect;
    setDirty();
}

void ZRGUIWindowBase::reconfigure(int /*changes*/)
{
    // After a turn the same name may resolve to the rotated twin, so the cached skin has to go.
    _skin.clear();
    const Rect screen = _wm->currentScreen()->getRect();
    Rect rect = _fullscreen ? screen : getRect();
    // A window past the right edge moves left and keeps its width: 300 to 800 on a screen 600 wide
    // becomes 100 to 600. One wider than the screen starts at 0 and loses the excess.
    if (rect.right > screen.right) {
        rect.left = std::max(screen.right - rect.width(), 0);
        rect.right = screen.right;
    }
    setRect(rect);
    clearControls();
    setDirty();
}

Rect ZRGUIWindowBase::innerRect()
{
    // The call to getSkin() fills _skin, so it must come before the member is used.
    return getSkin() ? _skin->insideBorders(_rect) : _rect;
}

bool ZRGUIWindowBase::getTitleRect(Rect& rect)
{
    rect = topStrip(innerRect(), getSkin() ? minHeightOf(_skin->_titleSkin) : 0);
    return !rect.isEmpty();
}

bool ZRGUIWindowBase::getStatusRect(Rect& rect)
{
    const ZRWindowSkinRef skin = getSkin();
    if (!skin) {
        // Without a skin the empty strip lies at the window's top, which makes the client area
        // empty as well.
        rect = topStrip(_rect, 0);
        return false;
    }
    int height = minHeightOf(skin->_statusSkin);
    if (skin->_scrollSkin && skin->_scrollSkin->_location == ZRScrollSkin::Location::Status)
        height = std::max(height, getScrollSize(_page, _pages).y);
    rect = bottomStrip(innerRect(), height);
    return !rect.isEmpty();
}

bool ZRGUIWindowBase::getClientRect(Rect& rect)
{
    Rect title;
    Rect status;
    // The return values don't matter here: an empty strip still gives the edge at which the client
    // area begins or ends.
    getTitleRect(title);
    getStatusRect(status);
    const Rect inner = innerRect();
    rect = {inner.left, title.bottom, inner.right, status.top};
    return !rect.isEmpty();
}

bool ZRGUIWindowBase::getScrollRect(Rect& rect)
{
    const ZRWindowSkinRef skin = getSkin();
    rect = skin ? innerRect() : topStrip(_rect, 0);
    if (!skin || !skin->_scrollSkin)
        return false;

    const int height = getScrollSize(_page, _pages).y;
    // Outside the title the bar is placed within a strip at the bottom, as high as the taller of
    // scroll bar and status line. Inside the title it needs a title skin; without one it takes a
    // strip of its own at the top.
    if (skin->_scrollSkin->_location != ZRScrollSkin::Location::Title) {
        rect = skin->_scrollSkin->getRect(bottomStrip(rect, std::max(height, minHeightOf(skin->_statusSkin))));
    } else if (skin->_titleSkin) {
        getTitleRect(rect);
        rect = scrollRectInTitle(*skin->_scrollSkin, rect);
    } else {
        rect = topStrip(rect, height);
    }
    return !rect.isEmpty();
}

bool ZRGUIWindowBase::getInputRect(Rect& rect)
{
    rect = _rect;
    const ZRWindowSkinRef skin = getSkin();
    Rect status;
    if (!skin || !skin->_inputSkin || !skin->_statusSkin || !getStatusRect(status))
        return false;
    rect = skin->_inputSkin->getRect(status);
    return !rect.isEmpty();
}

String32 ZRGUIWindowBase::getScrollLabel(int page, int pages) const
{
    return String32::fromInt(page) + U" of " + String32::fromInt(pages);
}

Point ZRGUIWindowBase::getScrollSize(int page, int pages)
{
    const ZRScrollSkinRef scroll = getSkin() ? _skin->_scrollSkin : ZRScrollSkinRef();
    if (!scroll)
        return {};

    const FontRef font = scroll->getFont();
    const String32 label = getScrollLabel(page, pages);
    const int frameHeight = scroll->_hFrameImage ? scroll->_hFrameImage->imageHeight() : 0;
    Point size{font ? font->textWidth(label) : 0, std::max({font ? font->fontHeight() : scroll->getFontSize(),
                                                            minHeightOf(scroll->_bottomTabSkin), frameHeight})};

    // A bar that hides itself for a single page goes without the skin's minimum height and the
    // quarter of the window's width, but the size of its label still counts. If either side is 0,
    // both are reported as 0.
    const bool hidden = pages <= 1 && scroll->_autohide;
    if (!hidden) {
        size.y = std::max(size.y, scroll->getMinSize().y);
        if (scroll->_bottomTabSkin || scroll->_hFrameImage)
            size.x = std::max(size.x, _rect.width() / 4);
    }
    return size.x != 0 && size.y != 0 ? size : Point();
}

// -- drawing ----------------------------------------------------------------------------------------------------------

void ZRGUIWindowBase::refresh()
{
    draw();
    _dirty = false;
}

void ZRGUIWindowBase::draw()
{
    ZRLog::writeTrace("getting skin at ZRGUIWindowBase::draw()");
    const ZRWindowSkinRef skin = getSkin();
    if (!skin)
        return;
    ZRLog::writeTrace("enter ZRGUIWindowBase::draw()");
    ZRLog::writeTrace("drawing window skin background at ZRGUIWindowBase::draw()");
    skin->draw(canvas(), _rect);
    ZRLog::writeTrace("start drawing at ZRGUIWindowBase::draw()");
    drawTitleBar();
    drawStatusBar();
    drawClient();
    // Set after all three parts, since the flag stops the making of controls. Without a skin the
    // method returns earlier, so the first real drawing can still make them.
    _controlsCreated = true;
    ZRLog::writeTrace("exit ZRGUIWindowBase::draw()");
}

void ZRGUIWindowBase::drawStatusBar()
{
    const ZRWindowSkinRef skin = getSkin();
    Rect status;
    if (!skin || !getStatusRect(status))
        return;
    if (skin->_statusSkin)
        skin->_statusSkin->draw(canvas(), status);

    Rect scroll;
    const bool holdsScrollBar =
        skin->_scrollSkin && (skin->_scrollSkin->_location == ZRScrollSkin::Location::Status || isTouchSettings());
    // The status text gets what is left: first the scroll bar and then the input area cut the
    // strip, and the wider remainder is kept each time.
    if (holdsScrollBar && getScrollRect(scroll)) {
        createControls(skin->_scrollSkin, scroll, false, _page - 1, _pages, 1);
        status = widerSideOf(status, scroll);
    }
    if (Rect input; getInputRect(input))
        status = widerSideOf(status, input);

    if (skin->_statusSkin)
        drawStatusText(canvas(), status, *skin->_statusSkin);
    drawInputArea();
}

void ZRGUIWindowBase::drawStatusText(LVDrawBuf& buffer, const Rect& rect, ZRRectSkin& statusSkin)
{
    const String32 text = getStatusText();
    const Rect inside = statusSkin.insideBorders(rect);
    if (!text.isEmpty() && inside.width() > kMinStatusTextWidth)
        statusSkin.drawText(buffer, inside, text);
}

void ZRGUIWindowBase::drawInputArea()
{
    Rect input;
    if (!getInputRect(input))
        return;
    const ZRRectSkinRef inputSkin = getSkin()->_inputSkin;
    inputSkin->draw(canvas(), input);
    if (!_inputText.isEmpty())
        inputSkin->drawText(canvas(), input, _inputText);
}

void ZRGUIWindowBase::drawClient()
{
    const ZRWindowSkinRef skin = getSkin();
    if (Rect client; skin && skin->_clientSkin && getClientRect(client))
        skin->_clientSkin->draw(canvas(), client);
}

// -- input ------------------------------------------------------------------------------------------------------------

bool ZRGUIWindowBase::dispatchEvent(ZRGUIEvent* event)
{
    return event->isForWindow() && event->handle(this);
}

bool ZRGUIWindowBase::onKeyPressed(int key, int flags)
{
    // True means that the key goes no further. Unknown keys are swallowed unless _passKeys is set;
    // a key bound to ACMD_IGNORE is let through whatever that flag says.
    if (!_acceleratorTable) {
        ZRLog::writeTrace("ZRGUIWindowBase::onKeyPressed( %d, %d) - no accelerator table specified!", key, flags);
        return !_passKeys;
    }
    const KeyAccelerator* bound = _acceleratorTable->find(key, flags);
    if (!bound) {
        ZRLog::writeTrace("Accelerator not found for key %d(%d)", key, flags);
        return !_passKeys;
    }
    ZRLog::writeTrace("Accelerator applied: key %d(%d) -> command(%d,%d)", key, flags, bound->command, bound->param);
    if (bound->command == ACMD_IGNORE)
        return false;
    _wm->postEvent(std::make_unique<ZRGUICommandEvent>(bound->command, bound->param, this));
    return true;
}

bool ZRGUIWindowBase::onTouch(int x, int y, int action)
{
    if (!innerRect().isPointInside({x, y}))
        return false;
    _wm->postEvent(std::make_unique<ZRGUITouchEvent>(x, y, action, this));
    return true;
}

bool ZRGUIWindowBase::onTouchEvent(int x, int y, int action)
{
    // _pressedControl is read again after the move, as clearControls may have set it to null. Once
    // onTouch has run, the return uses local values alone.
    const bool changed = movePressTo(controlAt({x, y}), action);
    // Pressing may have turned a page and dropped the controls; the touch itself may even close the window.
    const bool handled = _pressedControl && _pressedControl->isEnabled() && _pressedControl->onTouch(action);
    return changed || handled;
}

ZRGUIControl* ZRGUIWindowBase::controlAt(Point point) const
{
    // The list runs from the highest priority down, so the first hit wins where controls overlap.
    for (const std::unique_ptr<ZRGUIControl>& control : _controls) {
        if (control->isPointInside(point))
            return control.get();
    }
    return nullptr;
}

// A new touch presses a control also when it was the one touched last. True when something looks different now.
bool ZRGUIWindowBase::movePressTo(ZRGUIControl* control, int action)
{
    // Sliding about on one control changes nothing. Sliding off to an empty place passes null,
    // which releases the former control and presses none.
    if (control == _pressedControl && action != ZRTOUCH_DOWN)
        return false;
    ZRGUIControl* former = std::exchange(_pressedControl, control);
    const bool released = former && former != control && former->setState(false);
    const bool pressed = _pressedControl && _pressedControl->setState(true);
    return released || pressed;
}

void ZRGUIWindowBase::addControl(std::unique_ptr<ZRGUIControl> control)
{
    // Equal priorities keep the order in which they came: adding a 3 to 5, 3, 1 puts it between
    // the 3 and the 1.
    const auto firstLower = std::find_if(_controls.begin(), _controls.end(),
                                         [&](const auto& other) { return other->priority() < control->priority(); });
    _controls.insert(firstLower, std::move(control));
}

void ZRGUIWindowBase::clearControls()
{
    // The pointer refers to an entry of the list, so it must not outlive the entries.
    _pressedControl = nullptr;
    _controls.clear();
    _controlsCreated = false;
}
