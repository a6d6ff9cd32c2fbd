// QuickMenuItems: the nine cells of the quick menu, row by row. Their labels and actions come from the key maps' table
// "quickMenuItems", else from the device's theme, which has defaults; their picture from the skin.
#pragma once

#include <array>

#include "core/text/string_classes.h"
#include "device/services/sdk_bitmap.h"

class KeyAcceleratorTable;
class ZRGUIWindowManager;
struct KeyAction;

class QuickMenuItems {
public:
    // The cells, named by their default actions.
    enum Cell : int { GoToPage, Exit, Search, Bookmarks, Middle, Rotate, Dictionary, Contents, Settings, kCount };

    explicit QuickMenuItems(ZRGUIWindowManager& windowManager);

    const KeyAction& action(int cell) const { return *_actions[size_t(cell)]; }

    // For the device's menu; both live as long as the items.
    const char** labels() { return _labelTexts.data(); }
    const ibitmap* getQuickMenuBitmap();

private:
    void takeFromKeyMap(const KeyAcceleratorTable& table);
    void takeFromTheme();
    ImageSourceRef findSkinPicture() const;

    ZRGUIWindowManager& _windowManager;
    std::array<const KeyAction*, kCount> _actions{};
    std::array<String8, kCount> _labels;
    std::array<const char*, kCount> _labelTexts{};
    SdkBitmap _ownBitmap;
};
