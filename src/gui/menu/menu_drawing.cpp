// Drawing a menu's rows, which also makes the controls that take their touches.
#include "core/log.h"
#include "gui/menu/menu.h"
#include "gui/menu/settings_row.h"

namespace {

constexpr int kNarrowestShortcut = 36;
constexpr int kValueMargin = 8;

// A row of the page that is shown: the hover follows the finger, and the release chooses.
class ZRMenuItemControl : public ZRGUIControl {
public:
    ZRMenuItemControl(ZRMenu* menu, const Rect& rect, int indexOnPage)
        : ZRGUIControl(menu, rect, CONTROL_PRIORITY_BUTTON), _menu(menu), _index(indexOnPage)
    {
    }

    bool onTouch(int action) override
    {
        if (action == ZRTOUCH_UP)
            postCommand(ACMD_DLG_SELECT, 0);
        else if (action == ZRTOUCH_DOWN_LONG)
            postCommand(ACMD_DLG_CONTEXT_MENU, 0);
        return false;
    }

    bool setState(bool pressed) override
    {
        if (!pressed)
            return false;
        ZRMenu* menu = _menu; // a subclass may answer with new rows, and this control is gone then
        menu->selectItem(menu->getTopItem() + _index);
        return menu->isDirty();
    }

private:
    ZRMenu* _menu;
    int _index;
};

struct RowSkins {
    ZRRectSkinRef label;
    ZRRectSkinRef shortcut;
};

// Skins count rows from 1: their even rows have the odd indexes.
RowSkins rowSkins(const ZRMenuSkin& skin, int index, bool hovered)
{
    const auto choose = [index](const ZRRectSkinRef& even, const ZRRectSkinRef& plain) {
        return index % 2 == 1 && even ? even : plain;
    };
    if (hovered) {
        return {choose(skin.getEvenSelItemSkin(), skin.getSelItemSkin()),
                choose(skin.getEvenSelItemShortcutSkin(), skin.getSelItemShortcutSkin())};
    }
    return {choose(skin.getEvenItemSkin(), skin.getItemSkin()),
            choose(skin.getEvenItemShortcutSkin(), skin.getItemShortcutSkin())};
}

// The digit that chooses the row, at its left. Gives the width that it took.
int drawShortcut(LVDrawBuf& buffer, ZRRectSkin& skin, const Rect& row, int indexOnPage)
{
    const Rect rect{row.left, row.top, row.left + std::max(skin.getMinSize().x, kNarrowestShortcut), row.bottom};
    skin.draw(buffer, rect);
    skin.drawText(buffer, rect, String32::fromInt(indexOnPage < 9 ? indexOnPage + 1 : 0));
    return rect.width();
}

} // namespace

void ZRMenu::markForFullRedraw()
{
    _fullRedraw = true;
    setDirty();
}

void ZRMenu::invalidateLayout()
{
    clearControls();
    markForFullRedraw();
}

void ZRMenu::draw()
{
    _pages = pageCountOfItems();
    _page = _pages > 0 ? _topItem / _pageSize + 1 : 0;
    _caption = _label;
    _icon = getItemImage();
    _rect = getRect();

    if (_fullRedraw || !_controlsCreated) {
        _fullRedraw = true;
        ZRGUIWindowBase::draw();
    } else {
        drawTitleBar();
        drawClient();
        drawStatusBar();
    }
    _fullRedraw = false;
}

void ZRMenu::drawClient()
{
    const ZRMenuSkinRef skin = getSkin();
    Rect client;
    if (!skin || !getClientRect(client))
        return;

    ZRLog::writeTrace("enter ZRMenu::drawClient()");
    canvas().setForeground(kBlackColor);
    canvas().setBackground(kWhiteColor);
    const ZRRectSkinRef clientSkin = skin->getClientSkin();
    if (clientSkin && _fullRedraw)
        clientSkin->draw(canvas(), client);

    Rect row = getRowRect(_topItem);
    const int pitch = row.height() + getSeparatorHeight();
    for (int index = _topItem; index < getPageEndIndex(); ++index, row.top += pitch, row.bottom += pitch) {
        if (!_fullRedraw && !itemAt(index)->isDirty())
            continue;
        if (!_fullRedraw)
            clearRow(*skin, client, row);
        drawRow(*skin, index, row);
        if (_fullRedraw && index - _topItem < _pageSize - 1)
            drawSeparator(*skin, row);
    }
    ZRLog::writeTrace("exit ZRMenu::drawClient()");
}

// A skin may leave the ground to the window, or to the client area.
void ZRMenu::clearRow(ZRMenuSkin& skin, const Rect& client, const Rect& row)
{
    const DrawBufStateSaver saved(canvas());
    canvas().setClipRectangle(row);
    skin.draw(canvas(), _rect);
    if (const ZRRectSkinRef clientSkin = skin.getClientSkin())
        clientSkin->draw(canvas(), client);
}

void ZRMenu::drawRow(ZRMenuSkin& skin, int index, const Rect& row)
{
    const bool hovered = index == _hoverIndex;
    const RowSkins skins = rowSkins(skin, index, hovered);
    if (!skins.label)
        return;

    // Rows are repainted one by one, so none may leave ink in another.
    const DrawBufStateSaver saved(canvas());
    canvas().setClipRectangle(intersection(row, canvas().clipRect()));

    Rect labelRect = row;
    if (skin._showShortcuts && skins.shortcut)
        labelRect.left += drawShortcut(canvas(), *skins.shortcut, row, index - _topItem);

    ZRMenuItem& item = *itemAt(index);
    skins.label->setTextAlign(skins.label->getTextAlign() | kSkinExtendTab);
    item.drawItem(canvas(), labelRect, *skins.label, skin.getValueSkin().get(), hovered);
    item.markDrawn();

    // After the row's own buttons, which get the touch where they overlap it.
    if (!_controlsCreated && !item.isPreview())
        addRowControl(item, index, row);
}

void ZRMenu::addRowControl(ZRMenuItem& item, int index, Rect row)
{
    if (ZRMenu* subMenu = item.asSubMenu(); subMenu && subMenu->canStepInPlace())
        row.bottom = row.top + row.height() / 2; // the lower half belongs to the buttons
    addControl(std::make_unique<ZRMenuItemControl>(this, row, index - _topItem));
}

void ZRMenu::drawSeparator(ZRMenuSkin& skin, const Rect& row)
{
    const Rect rect{row.left, row.bottom, row.right, row.bottom + getSeparatorHeight()};
    if (rect.isEmpty())
        return;

    if (!getRootPropsMenu())
        skin.getSeparatorSkin()->draw(canvas(), rect);
    else if (skin.getItemSkin())
        canvas().fillRectangle(rect, skin.getItemSkin()->getTextColor());
}

// -- the menu as a row of its parent ----------------------------------------------------------------------------------

void ZRMenu::drawItem(LVDrawBuf& buffer, const Rect& rect, ZRRectSkin& skin, ZRRectSkin* valueSkin, bool hovered)
{
    if (_menu && getRootPropsMenu()) {
        drawTouchSettingsItem(*_menu, *this, buffer, rect, hovered);
        return;
    }

    const Rect textRect = drawRowGround(buffer, rect, skin);
    const String32 value = getValueText();
    if (!value.isEmpty() && !valueSkin) {
        drawValueBelowLabel(buffer, textRect, skin, value);
        return;
    }
    skin.drawText(buffer, textRect, _label);
    if (!value.isEmpty())
        valueSkin->drawText(buffer, textRect, value);
}

void ZRMenu::drawValueBelowLabel(LVDrawBuf& buffer, const Rect& rect, ZRRectSkin& skin, const String32& value)
{
    skin.drawText(buffer, {rect.left, rect.top, rect.right, rect.bottom - rect.height() * 2 / 5}, _label);

    const Rect valueRect{rect.left, rect.top + rect.height() * 3 / 8, rect.right - kValueMargin, rect.bottom};
    skin.drawText(buffer, valueRect, value, _valueFont, skin.getTextColor(), skin.getBackgroundColor(),
                  kSkinHAlignRight | kSkinVAlignCenter);
}
