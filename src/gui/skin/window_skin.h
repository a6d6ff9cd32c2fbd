// ZRWindowSkin: the frame of a window and the skins of its parts, each of which may be missing.
#pragma once

#include "gui/skin/scroll_skin.h"
#include "gui/skin/tool_bar_skin.h"

class ZRWindowSkin : public ZRRectSkin {
public:
    // The title skin's minimum size is the title's whole geometry: its width moves the left edge of title and client.
    Point getTitleSize() const { return _titleSkin ? _titleSkin->getMinSize() : Point(); }
    Rect getTitleRect(const Rect& window) const;
    Rect getClientRect(const Rect& window) const override; // inside the borders, below the title
    Point getWindowSize(Point clientSize) const;

    ZRRectSkinRef getTitleSkin() const { return _titleSkin; }
    ZRRectSkinRef getClientSkin() const { return _clientSkin; }
    ZRRectSkinRef getStatusSkin() const { return _statusSkin; }
    ZRRectSkinRef getInputSkin() const { return _inputSkin; }

    ZRRectSkinRef _titleSkin;
    ZRRectSkinRef _clientSkin;
    ZRRectSkinRef _statusSkin;
    ZRRectSkinRef _inputSkin;
    ZRScrollSkinRef _scrollSkin;
    ZRToolBarSkinRef _toolbar1Skin;
    ZRToolBarSkinRef _toolbar2Skin;
    ZRButtonSkinRef _closeButtonSkin;
    bool _fullscreen = false;
};

using ZRWindowSkinRef = LVCountedRef<ZRWindowSkin>;
