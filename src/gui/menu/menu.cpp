/*
 * Shows rows in pages, moves a hover over them, and turns a chosen row into a posted command, a
 * stored property value or an opened sub-menu. Keys, digits, buttons and swipes meet in a few
 * methods: setCurPage() for the page, selectItem() for the hover, onItemSelect() for the choice
 * and closeMenu() for leaving. A sub-menu is a row owned by its parent and, once opened, also a
 * window on the manager's stack, so its removal must settle who deletes it. The methods here keep
 * _topItem a multiple of _pageSize; a _hoverIndex of -1 means no hover.
 */
#include "gui/menu/menu.h"

#include <algorithm>

#include "core/log.h"
#include "gui/page_swipe.h"
#include "view/doc_view_commands.h"

namespace {

constexpr int kLongestCycledMenu = 3; // a sub-menu this short is not opened: choosing it takes its next value
constexpr int kLongJumpPages = 10;

// The digits 1 to 9 stand for the first nine rows of a page, 0 for the tenth.
int rowOfDigit(int digit)
{
    return digit == 0 ? 9 : digit - 1;
}

} // namespace

// The page size is at least 1 because rows are divided by it to find their page.
ZRMenu::ZRMenu(ZRGUIWindowManager* wm, ZRMenu* parent, int id, String32 label, MenuOptions options)
    : ZRGUIWindowBase(wm), ZRMenuItem(parent, id, std::move(label), std::move(options.image), std::move(options.font)),
      _props(std::move(options.props)), _propName(options.propName), _pageSize(std::max(options.pageSize, 1)),
      _valueFont(std::move(options.valueFont))
{
    if (options.imageName)
        _imageName = String32(options.imageName);
    _fullscreen = false;
}

ZRMenu::~ZRMenu()
{
    // The rows go first, so that open sub-menus are closed while this object is still a whole
    // ZRMenu.
    clearItems();

    // The manager deletes a sub-menu that it finds on its stack, whatever the parent knows of that.
    if (const int index = _menu ? _menu->indexOfItem(this) : -1; index >= 0)
        _menu->takeItem(index).release();
}

ZRMenu& ZRMenu::root()
{
    return _menu ? _menu->root() : *this;
}

bool ZRMenu::followsParentMenu() const
{
    // The parent pointer alone isn't enough: it stays set after the parent has given up the row.
    return _menu && _menu->indexOfItem(this) >= 0;
}

// -- rows -------------------------------------------------------------------------------------------------------------

void ZRMenu::insertItem(int index, std::unique_ptr<ZRMenuItem> item)
{
    // An index out of range is accepted: -1 inserts at the front, and one beyond the count
    // appends.
    _items.insert(_items.begin() + std::clamp(index, 0, itemCount()), std::move(item));
    invalidateLayout();
}

std::unique_ptr<ZRMenuItem> ZRMenu::takeItem(int index)
{
    // The index must be valid, as it isn't checked here. Ownership passes to the caller.
    std::unique_ptr<ZRMenuItem> item = std::move(_items[size_t(index)]);
    _items.erase(_items.begin() + index);
    keepPlaceOnRows();
    invalidateLayout();
    return item;
}

void ZRMenu::keepPlaceOnRows()
{
    _hoverIndex = std::min(_hoverIndex, itemCount() - 1);
    // When the last page vanishes, the view falls back to the one before: with 2 pages of 5 left,
    // a top row of 10 becomes 5. An empty menu ends with top row 0 and no hover.
    _topItem = std::min(_topItem, std::max(pageCountOfItems() - 1, 0) * _pageSize);
}

void ZRMenu::removeItem(int index)
{
    if (!itemAt(index))
        return;

    // Taken out of the rows before anything is deleted, so that the destructor of a sub-menu no
    // longer finds itself in its parent.
    std::unique_ptr<ZRMenuItem> item = takeItem(index);
    if (ZRMenu* subMenu = item->asSubMenu(); subMenu && _wm->hasWindow(subMenu)) {
        // Given up before the window closes, or both the manager and this pointer would delete the
        // sub-menu.
        item.release();
        _wm->closeWindow(subMenu);
    }
}

void ZRMenu::clearItems()
{
    while (!_items.empty())
        removeItem(itemCount() - 1);
}

ZRMenuItem* ZRMenu::itemAt(int index) const
{
    // Null for an index out of range, so callers can pass a hover of -1 without a test of their
    // own.
    return index >= 0 && index < itemCount() ? _items[size_t(index)].get() : nullptr;
}

int ZRMenu::indexOfItem(const ZRMenuItem* item) const
{
    return findItem([item](const ZRMenuItem& row) { return &row == item; });
}

std::vector<ZRMenu*> ZRMenu::subMenus() const
{
    std::vector<ZRMenu*> menus;
    for (const auto& item : _items) {
        if (ZRMenu* menu = item->asSubMenu())
            menus.push_back(menu);
    }
    return menus;
}

// -- pages and the hover ----------------------------------------------------------------------------------------------

void ZRMenu::setPageSize(int pageSize)
{
    _pageSize = std::max(pageSize, 1);
    const bool hoverIsBelowTop = _hoverIndex >= _topItem;
    // Keeps the hovered row in view, or else the old top row, and rounds down to a page start:
    // with a hover of 7 and a new size of 3 the top row becomes 6.
    _topItem = (hoverIsBelowTop ? _hoverIndex : _topItem) / _pageSize * _pageSize;
    invalidateLayout();
}

bool ZRMenu::setCurPage(int page)
{
    // Pages out of range are clamped: with 3 pages of 5, page 7 gives top row 10 and page -1 gives
    // 0. The hover stays put; callers use the result to decide whether to move it.
    const int top = std::max(std::min(page, pageCountOfItems() - 1), 0) * _pageSize;
    if (top == _topItem)
        return false;

    _topItem = top;
    invalidateLayout();
    return true;
}

bool ZRMenu::canScroll(bool forward)
{
    return forward ? _topItem + _pageSize < itemCount() : _topItem > 0;
}

void ZRMenu::selectItem(int index)
{
    if (_items.empty())
        return;

    // The hover wraps within the shown page: on rows 5 to 9, index 4 becomes 9 and index 10
    // becomes 5.
    if (index < _topItem)
        index = getPageEndIndex() - 1;
    else if (index >= getPageEndIndex())
        index = _topItem;
    if (index != _hoverIndex)
        showHoverOn(index);
}

void ZRMenu::highlightItem(int id)
{
    ZRLog::writeDebug("Highlighting menu item");
    const ZRMenuItem* hovered = itemAt(_hoverIndex);
    const bool isHovered = hovered && hovered->getId() == id; // rows may share an id
    showHoverOn(isHovered ? _hoverIndex : findItem([id](const ZRMenuItem& row) { return row.getId() == id; }));
}

void ZRMenu::showHoverOn(int index)
{
    // The old row is left before the new one is entered. An index of -1 only clears the hover.
    if (ZRMenuItem* left = itemAt(_hoverIndex))
        left->onLeave();
    _hoverIndex = index;
    if (ZRMenuItem* entered = itemAt(index))
        entered->onEnter();

    setDirty();
    _wm->checkWindowsAbove(this);
}

int ZRMenu::findItemToHighlight()
{
    return indexOfCurrentValue();
}

int ZRMenu::defaultHoverIndex()
{
    // A menu with properties starts without a hover when no row matches the current value; other
    // menus start on the top row.
    return _props || _items.empty() ? -1 : _topItem;
}

void ZRMenu::broughtToTop()
{
    _hoverIndex = findItemToHighlight();
    if (_hoverIndex < 0)
        _hoverIndex = defaultHoverIndex();
    // Turns to the page of the hovered row: with 5 rows a page, row 12 lies on page 2.
    if (_hoverIndex >= 0)
        setCurPage(_hoverIndex / _pageSize);
    invalidateLayout();
}

// -- commands ---------------------------------------------------------------------------------------------------------

bool ZRMenu::onKeyPressed(int key, int flags)
{
    // The base's answer is ignored: a menu takes each key, so that none falls through to the
    // windows below.
    ZRGUIWindowBase::onKeyPressed(key, flags);
    return true;
}

// A swipe that ends on a row must not choose it: it would throw the reader out of the contents, into some chapter.
bool ZRMenu::onTouchEvent(int x, int y, int action)
{
    if (action == ZRTOUCH_DOWN)
        _downPoint = {x, y};
    // Only a release can complete a swipe. With 0 pages the touch goes on to the base as usual.
    const int pages = action == ZRTOUCH_UP ? pagesSwipedTo({x, y}) : 0;
    if (pages == 0)
        return ZRGUIWindowBase::onTouchEvent(x, y, action);

    ZRGUIWindowBase::onTouchEvent(_rect.left - 1, y, ZRTOUCH_MOVE); // leaves no button pressed
    // The hover moves by as many rows as the pages hold. If the page was clamped at either end,
    // selectItem() brings the hover back onto it.
    turnPageWithHover(currentPageIndex() + pages, pages * _pageSize);
    return true;
}

int ZRMenu::pagesSwipedTo(Point up) const
{
    // Movement must be more sideways than up or down; an exact diagonal isn't a swipe.
    const bool isLevel = std::abs(up.x - _downPoint.x) > std::abs(up.y - _downPoint.y);
    return isLevel ? pagesSwiped(_downPoint, up, _rect.width()) : 0;
}

bool ZRMenu::onCommand(int command, int param)
{
    ZRLog::writeTrace("ZRMenu::onCommand(%d, %d)", command, param);
    // Comes first because the back button has another meaning in a settings menu than in
    // navigate().
    if (getRootPropsMenu() && onSettingsCommand(command, param))
        return true;
    // Digits count from the top of the page: with top row 10, digit 3 chooses row 12 and digit 0
    // row 19.
    if (command >= ACMD_DLG_DIGIT_0 && command <= ACMD_DLG_DIGIT_9)
        return onItemSelect(_topItem + rowOfDigit(command - ACMD_DLG_DIGIT_0), KEY_FLAG_SHORT_PRESS);
    if (command >= ACMD_DLG_LONG_DIGIT_0 && command <= ACMD_DLG_LONG_DIGIT_9)
        return onItemSelect(_topItem + rowOfDigit(command - ACMD_DLG_LONG_DIGIT_0), KEY_FLAG_LONG_PRESS);
    if (onPagingCommand(command, param))
        return true;

    switch (command) {
    case ACMD_DLG_CLOSE:
        closeMenu(0);
        return true;
    case ACMD_DLG_OK:
        selectAndClose(_id, false, param);
        return true;
    case ACMD_DLG_SELECT_NEXT:
        // Without a hover, the next row is the top one. Going back without a hover gives -2, which
        // selectItem() wraps to the last row of the page.
        selectItem(_hoverIndex < 0 ? _topItem : _hoverIndex + 1);
        return true;
    case ACMD_DLG_SELECT_PREV:
        selectItem(_hoverIndex - 1);
        return true;
    case ACMD_DLG_SELECT:
        return onItemSelect(_hoverIndex, param);
    case ACMD_TOOLBAR_BUTTON:
    case ACMD_TOOLBAR_BUTTON_LONG:
        return navigate(param);
    default:
        // Unknown commands are logged but still taken, so they don't reach the windows below.
        ZRLog::writeError("ZRMenu::onCommand() - unsupported command %d, %d", command, param);
        return true;
    }
}

bool ZRMenu::onSettingsCommand(int command, int param)
{
    const bool isButton = command == ACMD_TOOLBAR_BUTTON || command == ACMD_TOOLBAR_BUTTON_LONG;
    // The parameter packs two values: 7 is split into 3 and 1.
    if (command == GCMD_STEP_CHOICE || command == GCMD_STEP_VALUE)
        stepSubMenuValue(param / 2, param & 1, command == GCMD_STEP_VALUE);
    else if (isButton && param == NAV_DONE)
        closeRootMenu(root().getId());
    else if (isButton && param == NAV_BACK)
        closeMenu(0);
    else
        return false;
    return true;
}

bool ZRMenu::onPagingCommand(int command, int param)
{
    const int page = currentPageIndex();
    // No number means one page, and a negative one turns the direction round. There are no more
    // pages than rows, so the clamp loses nothing and keeps the sums below from overflowing.
    const int pages = param == 0 ? 1 : std::clamp(param, -itemCount(), itemCount());
    // Page up and page down take the hover along. Scrolling and the jumps of ten leave it where it
    // was, even if that is off the page.
    switch (command) {
    case DCMD_TO_PAGE_INDEX:
        turnPageWithHover(param, -_pageSize);
        return true;
    case ACMD_DLG_PAGE_DOWN:
        turnPageWithHover(page + 1, _pageSize);
        return true;
    case ACMD_DLG_PAGE_UP:
        turnPageBack(param);
        return true;
    case ACMD_DLG_SCROLL_FORWARD:
        setCurPage(page + pages);
        return true;
    case ACMD_DLG_SCROLL_BACK:
        setCurPage(page - pages);
        return true;
    case ACMD_DLG_FORWARD_10:
        setCurPage(page + kLongJumpPages);
        return true;
    case ACMD_DLG_BACK_10:
        setCurPage(page - kLongJumpPages);
        return true;
    default:
        return false;
    }
}

bool ZRMenu::navigate(int button)
{
    switch (button) {
    case NAV_BACK:
        // Going back sends this menu's id if it is a top-level menu, whereas a settings menu goes
        // back without a command.
        selectAndClose(_id, false, 0);
        return true;
    case NAV_NEXT_PAGE:
        return onPagingCommand(ACMD_DLG_PAGE_DOWN, 1);
    case NAV_PREV_PAGE:
        return onPagingCommand(ACMD_DLG_PAGE_UP, 1);
    default:
        return false;
    }
}

void ZRMenu::turnPageWithHover(int page, int hoverShift)
{
    // At the last page nothing turns, so the hover stays too. Otherwise, with 5 rows a page, hover
    // 7 moves to 12.
    if (setCurPage(page) && _hoverIndex >= 0)
        selectItem(_hoverIndex + hoverShift);
}

// Before the first page lies the way out.
void ZRMenu::turnPageBack(int param)
{
    if (_topItem == 0)
        selectAndClose(_id, false, param);
    else
        turnPageWithHover(currentPageIndex() - 1, -_pageSize);
}

// -- choosing ---------------------------------------------------------------------------------------------------------

bool ZRMenu::isValidSelection(int index) const
{
    if (!itemAt(index))
        ZRLog::writeError("ZRMenu::onItemSelect() - invalid selection: %d", index);
    return itemAt(index) != nullptr;
}

bool ZRMenu::onItemSelect(int index, int param)
{
    // An invalid choice counts as taken, so a digit without a row neither closes the menu nor goes
    // to another window.
    if (!isValidSelection(index))
        return true;

    ZRMenuItem& item = *itemAt(index);
    if (item.onSelect())
        return true;

    // The order decides: a sub-menu opens or takes its next value, a row with a value stores it,
    // and any other row sends its id. In a settings menu that last case closes the whole tree.
    if (ZRMenu* subMenu = item.asSubMenu())
        chooseSubMenu(*subMenu);
    else if (!item.getPropValue().isEmpty())
        storeValueAndClose(item.getPropValue());
    else if (getRootPropsMenu())
        closeRootMenu(item.getId(), param);
    else
        selectAndClose(item.getId(), true, param);
    return true;
}

void ZRMenu::chooseSubMenu(ZRMenu& subMenu)
{
    if (getRootPropsMenu() || subMenu.itemCount() > kLongestCycledMenu) {
        _wm->activateWindow(&subMenu);
        return;
    }
    subMenu.cycleValue();
    // Named by its base, so that the sub-menu is marked as a row of this menu.
    subMenu.ZRMenuItem::setDirty();
    setDirty();
}

void ZRMenu::storeValueAndClose(const String32& value)
{
    ZRLog::writeTrace("Setting property value");
    // Stored before the menu closes, so that whoever handles the posted id finds the new value.
    if (hasProperty())
        _props->putText(_propName.data(), value);
    selectAndClose(_id, false, 0);
}

// -- closing ----------------------------------------------------------------------------------------------------------

void ZRMenu::selectAndClose(int command, bool highlight, int param)
{
    if (highlight && isTopLevel())
        highlightItem(command);
    closeMenu(command, param);
}

void ZRMenu::closeMenu(int command, int param)
{
    // Only a top-level menu posts the command and goes away. A sub-menu is just hidden, and its
    // command is dropped.
    if (isTopLevel()) {
        closeRootMenu(command, param);
        return;
    }
    if (!hideWithSubMenus())
        return;

    _menu->invalidateLayout(); // its rows and buttons show this menu's value
    ZRGUIWindow* top = _wm->getTopVisibleWindow();
    if (!top)
        return;

    _wm->activateWindow(top);
    // A window smaller than the screen leaves others visible around it where this menu was, so all
    // are redrawn.
    if (top->getRect() != _wm->currentScreen()->getRect()) {
        for (int i = 0; i < _wm->getWindowCount(); ++i)
            _wm->getWindow(i)->markForFullRedraw();
    }
}

// False when none of them was shown.
bool ZRMenu::hideWithSubMenus()
{
    bool wasShown = false;
    // The call must run for each sub-menu, whatever the earlier ones gave. Written with || it
    // would stop at the first that was shown.
    for (ZRMenu* subMenu : subMenus())
        wasShown |= subMenu->hideWithSubMenus();
    // A sub-menu that was never opened isn't on the manager's stack and has nothing to hide.
    if (!_wm->hasWindow(this) || !isVisible())
        return wasShown;

    setVisible(false);
    deactivated();
    return true;
}

void ZRMenu::closeRootMenu(int command, int param)
{
    // Command 0 closes without sending anything. Others are posted rather than sent, so they are
    // handled after this call and not in the middle of closing.
    if (command != 0)
        _wm->postCommand(command, param);
    // This may delete the menu whose method is running, so no member may be used afterwards.
    _wm->closeWindow(&root());
}

// Sub-menus that were opened are still on the manager's stack, hidden, and go while their parents are whole.
void ZRMenu::closing()
{
    // From the end, because each removal shifts the rows behind it. Plain rows stay until the
    // destructor.
    for (int index = itemCount() - 1; index >= 0; --index) {
        if (itemAt(index)->isSubMenu())
            removeItem(index);
    }
}
