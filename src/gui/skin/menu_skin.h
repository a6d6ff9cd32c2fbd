// ZRMenuSkin: a window skin with the looks of a menu's rows. Those for even rows are there only when the skin gives
// them; the other six always are once the menu's element was read, and are missing when the skin has no such element.
#pragma once

#include "gui/skin/window_skin.h"

class ZRMenuSkin : public ZRWindowSkin {
public:
    ZRRectSkinRef getSeparatorSkin() const { return _separatorSkin; }
    ZRRectSkinRef getValueSkin() const { return _valueSkin; }
    ZRRectSkinRef getItemSkin() const { return _itemSkin; }
    ZRRectSkinRef getItemShortcutSkin() const { return _itemShortcutSkin; }
    ZRRectSkinRef getSelItemSkin() const { return _selItemSkin; }
    ZRRectSkinRef getSelItemShortcutSkin() const { return _selItemShortcutSkin; }
    ZRRectSkinRef getEvenItemSkin() const { return _evenItemSkin; }
    ZRRectSkinRef getEvenItemShortcutSkin() const { return _evenItemShortcutSkin; }
    ZRRectSkinRef getEvenSelItemSkin() const { return _evenSelItemSkin; }
    ZRRectSkinRef getEvenSelItemShortcutSkin() const { return _evenSelItemShortcutSkin; }

    ZRRectSkinRef _separatorSkin;
    ZRRectSkinRef _valueSkin;
    ZRRectSkinRef _itemSkin;
    ZRRectSkinRef _itemShortcutSkin;
    ZRRectSkinRef _selItemSkin;
    ZRRectSkinRef _selItemShortcutSkin;
    ZRRectSkinRef _evenItemSkin;
    ZRRectSkinRef _evenItemShortcutSkin;
    ZRRectSkinRef _evenSelItemSkin;
    ZRRectSkinRef _evenSelItemShortcutSkin;
    int _minItemCount = -1; // rows on a page; -1 sets no limit
    int _maxItemCount = -1;
    bool _showShortcuts = true;
};

using ZRMenuSkinRef = LVCountedRef<ZRMenuSkin>;
