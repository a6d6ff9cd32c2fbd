// The menus of typefaces, font sizes and page orientations. Those of sizes and orientations also open alone: a choice
// is then stored, and the menu's id is posted.
#pragma once

#include <span>

#include "gui/menu/menu.h"

// A row that is drawn in the font it offers. The font is opened only when the row is shown.
class OnDemandFontMenuItem : public ZRMenuItem {
public:
    // The fallback face serves when the face has no letters.
    OnDemandFontMenuItem(ZRMenu* menu, int id, String32 label, String32 value, int size, String8 face,
                         String8 fallbackFace);

    FontRef getFont() override;

private:
    int _size;
    String8 _face;
    String8 _fallbackFace;
};

// One row for each typeface, whose value is its name behind the prefix.
void addTypefaceItems(ZRMenu& menu, int size, const String32& valuePrefix = {});

// The caller adds the menu to the parent or, without one, activates it.
std::unique_ptr<ZRMenu> createFontSizeMenu(ZRGUIWindowManager* wm, ZRMenu* parent, std::span<const int> sizes,
                                           const Char8* icon, const PropsHandle& settings, const Char8* key);
std::unique_ptr<ZRMenu> createOrientationMenu(ZRGUIWindowManager* wm, ZRMenu* parent, const PropsHandle& settings);
