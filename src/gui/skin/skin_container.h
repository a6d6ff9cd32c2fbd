// ZRSkinContainer: a skin, from which windows, menus and controls get their looks and pictures. skin_file.h opens one.
// An item is named by the path of its element, "/ZRQSkin/menu[2]", or by "#" and its id. Asking gives an item even
// where the skin has none, one with all its defaults: hasItem tells the difference.
#pragma once

#include "gui/skin/menu_skin.h"
#include "stream/stream.h"

class ZRSkinContainer : public LVRefCounter {
public:
    virtual bool hasItem(const String32& name) = 0;
    virtual const SkinScale& scale() const = 0; // the items and pictures have it already

    // Shared with whoever else asks for that name.
    virtual ZRRectSkinRef getRectSkin(const String32& name) = 0;
    virtual ZRScrollSkinRef getScrollSkin(const String32& name) = 0;
    virtual ZRWindowSkinRef getWindowSkin(const String32& name) = 0;
    virtual ZRMenuSkinRef getMenuSkin(const String32& name) = 0;
    virtual ZRToolBarSkinRef getToolBarSkin(const String32& name) = 0;
    virtual LVRef<ZRIconSkin> getIconSkin(const String32& name) = 0;

    // By the name of a file in the skin; empty when there is none.
    virtual ImageSourceRef getImage(const String32& fileName) = 0;
    virtual LVStreamRef openStream(const String32& fileName) = 0;
    virtual void clearImageCache() = 0;
};

using ZRSkinRef = LVCountedRef<ZRSkinContainer>;
