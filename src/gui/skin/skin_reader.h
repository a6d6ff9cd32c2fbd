// SkinReader: fills the items of a skin from their elements. What an element and its bases don't give, or give in a
// form that doesn't parse, stays as the item has it. A child replaces the inherited one whole.
#pragma once

#include "gui/skin/skin_container.h"
#include "gui/skin/skin_element.h"

class SkinReader {
public:
    explicit SkinReader(ZRSkinContainer& skin) : _skin(skin), _scale(skin.scale()) {}

    // True when anything was read.
    bool read(const SkinElement& element, ZRIconSkin& icon);
    bool read(const SkinElement& element, ZRRectSkin& skin);
    bool read(const SkinElement& element, ZRButtonSkin& button);
    bool read(const SkinElement& element, ZRScrollSkin& scroll);
    bool read(const SkinElement& element, ZRToolBarSkin& toolBar);
    bool read(const SkinElement& element, ZRWindowSkin& window);
    bool read(const SkinElement& element, ZRMenuSkin& menu);

private:
    template <class Handle>
    Handle readItem(ldomNode* element); // empty when nothing was read
    template <class Handle>
    bool readChild(const SkinElement& parent, const char* name, Handle& child);
    template <class List, class Item>
    LVRef<List> readList(const ldomNode* parent, const char* name, int maxLength);

    bool readImage(const SkinElement& element, const char* child, const char* attribute, ImageSourceRef& image);
    LVRef<ZRButtonList> readButtons(std::span<ldomNode* const> lineage);
    void overrideButtons(const ldomNode* toolBar, ZRButtonList& buttons);

    ZRSkinContainer& _skin; // for its pictures
    const SkinScale& _scale;
};
