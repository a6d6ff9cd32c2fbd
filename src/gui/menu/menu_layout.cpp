// A menu's skin, its size and place, and the room of its bars and rows. A menu that does not fill the screen is as
// large as its rows need; one that does divides its client area among the rows of a page.
#include <algorithm>

#include "gui/menu/menu.h"

namespace {

constexpr int kPageIndicatorHeight = 34;
constexpr int kExtraMenuWidth = 60;
constexpr int kWidestMenu = 600;

constexpr int kSettingsSeparatorHeight = 1;
constexpr int kSettingsTitlePadding = 24;
constexpr int kSettingsStatusPadding = 12;
constexpr int kFewestSettingsRows = 4;
constexpr int kMostSettingsRows = 10;
constexpr int kRowsOfShortSettingsPage = 6; // fewer would make them too tall

} // namespace

// -- the skin ---------------------------------------------------------------------------------------------------------

ZRMenuSkinRef ZRMenu::getSkin()
{
    // Looked up again when the skin name has changed, or after reconfigure has dropped the skin.
    // While the manager has none, the one found before is given, which may be null.
    if ((!_menuSkin || _menuSkinName != _skinName) && _wm->getSkin()) {
        _menuSkin = _wm->getSkin()->getMenuSkin(resolveSkinName());
        _menuSkinName = _skinName;
    }
    return _menuSkin;
}

ZRRectSkinRef ZRMenu::itemSkin()
{
    const ZRMenuSkinRef skin = getSkin();
    return skin ? skin->getItemSkin() : nullptr;
}

ImageSourceRef ZRMenu::getSkinImage(const String32& name) const
{
    const ZRSkinRef skin = _wm->getSkin();
    if (!skin || name.isEmpty())
        return {};
    return skin->getImage(name.findAscii(".png") < 0 ? name + U".png" : name);
}

// -- page size --------------------------------------------------------------------------------------------------------

void ZRMenu::reconfigure(int changes)
{
    // These go first, or the page size below would still be worked out from the old skin and
    // fonts.
    _menuSkin.clear();
    _settingsLabelFont.clear();
    _settingsValueFont.clear();

    const bool isSettings = getRootPropsMenu();
    // Once set this stays set, even if a later skin does not ask for the full screen.
    _fullscreen = _fullscreen || isSettings || (getSkin() && getSkin()->_fullscreen);
    ZRGUIWindowBase::reconfigure(changes);
    setPageSize(isSettings ? settingsPageSize() : skinPageSize());

    for (ZRMenu* subMenu : subMenus())
        subMenu->reconfigure(changes);
}

int ZRMenu::skinPageSize()
{
    const ZRMenuSkinRef skin = getSkin();
    if (!skin)
        return _pageSize;

    // The upper limit wins over the lower: 8 rows with a minimum of 10 and a maximum of 6 give 6.
    // A maximum of 0 is no limit.
    const int rows = std::max(_pageSize, skin->_minItemCount);
    return skin->_maxItemCount > 0 ? std::min(rows, skin->_maxItemCount) : rows;
}

int ZRMenu::settingsPageSize()
{
    const int labelHeight = menuFontHeight(false);
    const int valueHeight = menuFontHeight(true);
    // The same sums as in getTitleRect and getStatusRect, to be changed together with them. With
    // labels 20 high and values 16 the bars take 108, and a screen of 600 leaves 492: rows that
    // show values are 60 high and 8 fit, while those of a menu with a property name are 48 high
    // and 10 fit.
    const int bars = 2 * labelHeight + kSettingsTitlePadding + 2 * valueHeight + kSettingsStatusPadding;
    const bool rowsShowValues = _propName.isEmpty();
    const int rowHeight = 2 * labelHeight + (rowsShowValues ? valueHeight + 4 : 8);

    const int fitting = (_wm->currentScreen()->getHeight() - bars) / rowHeight;
    const int rows = std::clamp(fitting, kFewestSettingsRows, kMostSettingsRows);
    // A short menu gets fewer, taller rows: 3 items where 8 would fit give a page of 6. Where only
    // 4 fit it stays 4.
    return _items.empty() ? rows : std::min(rows, std::max(itemCount(), kRowsOfShortSettingsPage));
}

int ZRMenu::menuFontHeight(bool valueFont)
{
    const FontRef font = getMenuFont(valueFont);
    // Without fonts the heights are 0, yet the row height in settingsPageSize is still 4 or 8, so
    // its division holds.
    return font ? font->fontHeight() : 0;
}

// -- rows -------------------------------------------------------------------------------------------------------------

int ZRMenu::skinSeparatorHeight()
{
    const ZRMenuSkinRef skin = getSkin();
    return skin && skin->getSeparatorSkin() ? skin->getSeparatorSkin()->getMinSize().y : 0;
}

int ZRMenu::getSeparatorHeight()
{
    return getRootPropsMenu() ? kSettingsSeparatorHeight : skinSeparatorHeight();
}

int ZRMenu::getItemHeight()
{
    if (_fullscreen) {
        Rect client;
        getClientRect(client);
        // The gaps go off first: a client area 487 high with 8 rows and gaps of 1 gives 60. A
        // remainder stays below the last row.
        return (client.height() - getSeparatorHeight() * (_pageSize - 1)) / _pageSize;
    }

    const ZRRectSkinRef skin = itemSkin();
    const FontRef font = skin ? skin->getFont() : FontRef();
    return font ? std::max(font->fontHeight() * 5 / 4, getSkin()->getMinSize().y) : 0;
}

Point ZRMenu::getMaxItemSize()
{
    // The width is that of _rect, so getRect must have run before.
    if (_fullscreen)
        return {_rect.width(), getItemHeight()};

    const ZRRectSkinRef skin = itemSkin();
    if (!skin)
        return {};

    // Every row is measured, not just those of the page, so the menu keeps its size when a page is
    // turned.
    Point largest = getSubMenuItemSize(*skin);
    for (const auto& item : _items) {
        const Point size = item->getItemSize(*skin);
        largest = {std::max(largest.x, size.x), std::max(largest.y, size.y)};
    }
    return largest;
}

// The menu's own row, with room for the longest of its values.
Point ZRMenu::getSubMenuItemSize(ZRRectSkin& skin)
{
    Point size = getItemSize(skin);
    if (!hasProperty() || !_valueFont)
        return size;

    int valueWidth = 0;
    for (const auto& item : _items)
        valueWidth = std::max(valueWidth, _valueFont->textWidth(item->getLabel().data(), item->getLabel().length()));
    if (valueWidth > 0)
        size.x += skin.sideBorders() + valueWidth;
    return size;
}

Rect ZRMenu::getRowRect(int index)
{
    Rect client;
    getClientRect(client);
    const int height = getMaxItemSize().y;
    // Counted from the first row of the page: with _topItem 8, rows of 40 and gaps of 2, row 10
    // starts 84 below the client's top. drawClient steps by the same pitch.
    const int top = client.top + (index - _topItem) * (height + getSeparatorHeight());
    return {client.left, top, client.right, top + height};
}

// -- the window and its bars ------------------------------------------------------------------------------------------

Point ZRMenu::getMenuSize()
{
    const Rect screen = _wm->currentScreen()->getRect();
    if (_fullscreen)
        return {screen.width(), screen.height()};

    const ZRMenuSkinRef skin = getSkin();
    if (!skin)
        return {};

    const Point row = getMaxItemSize();
    // With 20 items and pages of 8 there are 8 rows, 7 gaps and the page indicator; with 3 items
    // there are 3 rows and 2 gaps. An empty menu has no gaps, rather than -1.
    const int rows = std::min(_pageSize, itemCount());
    Point client{row.x + kExtraMenuWidth, row.y * rows + getSeparatorHeight() * std::max(rows - 1, 0)};
    if (_pageSize < itemCount())
        client.y += kPageIndicatorHeight;
    if (const ZRRectSkinRef shortcut = skin->getItemShortcutSkin())
        client.x += shortcut->sideBorders() + shortcut->getMinSize().x;
    if (const ZRRectSkinRef item = skin->getItemSkin())
        client.x += item->sideBorders();

    // The width is capped before the skin works out the window from it; the screen is the last
    // limit.
    const Point window = skin->getWindowSize({std::min(client.x, kWidestMenu), client.y});
    return {std::min(window.x, screen.width()), std::min(window.y, screen.height())};
}

// In the bottom left corner.
Rect ZRMenu::getRect()
{
    const Point size = getMenuSize();
    const Rect screen = _wm->currentScreen()->getRect();
    // Kept in _rect too, from which bars and full-screen rows are measured, so draw calls this
    // before it lays out anything.
    _rect = {screen.left, screen.bottom - size.y, screen.left + size.x, screen.bottom};
    return _rect;
}

bool ZRMenu::isTouchSettings()
{
    return _fullscreen && _skinName == kSettingsSkinName && _wm->currentScreen()->isTouchSupported();
}

bool ZRMenu::hasSettingsBars()
{
    return getRootPropsMenu() && _wm->currentScreen()->isTouchSupported();
}

bool ZRMenu::getTitleRect(Rect& rect)
{
    if (!ZRGUIWindowBase::getTitleRect(rect))
        return false;

    if (hasSettingsBars()) {
        rect.bottom = rect.top + 2 * menuFontHeight(false) + kSettingsTitlePadding;
    } else if (_fullscreen && _skinName == kSettingsSkinName) {
        Rect status;
        getStatusRect(status);
        // Title and rows share the height above the status bar, hence one part more than there are
        // rows: 540 with 8 rows and no separators gives 60. With touch the title copies the status
        // bar's height instead.
        const int rowHeight = (status.top - rect.top - skinSeparatorHeight() * (_pageSize - 1)) / (_pageSize + 1);
        rect.bottom = rect.top + (isTouchSettings() ? status.height() : std::max(rect.height(), rowHeight));
    }
    return true;
}

bool ZRMenu::getStatusRect(Rect& rect)
{
    if (hasSettingsBars()) {
        rect = _rect;
        rect.top = rect.bottom - 2 * menuFontHeight(true) - kSettingsStatusPadding;
    } else if (isTouchSettings() && getSkin()) {
        // Both bars are as high as a row, for the finger.
        Rect title;
        // It has to be the base class's: this class's getTitleRect calls getStatusRect, and the
        // two would call each other without end.
        ZRGUIWindowBase::getTitleRect(title);
        rect = getSkin()->insideBorders(_rect);
        // Two parts more than the rows, for title and status: 800 with 8 rows and no separators
        // gives 80.
        const int rowHeight = (rect.height() - skinSeparatorHeight() * (_pageSize - 1)) / (_pageSize + 2);
        rect.top = rect.bottom - std::max(title.height(), rowHeight);
    } else {
        return ZRGUIWindowBase::getStatusRect(rect);
    }
    return !rect.isEmpty();
}

bool ZRMenu::getScrollRect(Rect& rect)
{
    return isTouchSettings() ? getStatusRect(rect) : ZRGUIWindowBase::getScrollRect(rect);
}
