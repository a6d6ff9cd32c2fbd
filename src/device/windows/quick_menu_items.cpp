/*
 * Labels and actions are filled once, in the constructor, from one source for all cells, and
 * pointers to the label texts are then collected for the device's menu. The picture waits for its
 * first request. A cell's number is its index everywhere: in the key map table, the theme's keys
 * and the defaults.
 */
#include "device/windows/quick_menu_items.h"

#include <algorithm>

#include <dravik.h>

#include "app/command_names.h"
#include "app/commands.h"
#include "app/device_features.h"
#include "core/log.h"
#include "core/text/string_convert.h"
#include "device/device_globals.h"
#include "device/key_actions.h"
#include "device/shell_state.h"
#include "gui/window_manager.h"

namespace {

struct DefaultItem {
    const char* label;
    const char* action;
};

constexpr std::array<DefaultItem, QuickMenuItems::kCount> kDefaultItems = {{
    {"@Goto_page", "@KA_goto"},
    {"@Exit", "@KA_exit"},
    {"@Search", "@KA_srch"},
    {"@Bookmarks", "@KA_obmk"},
    {"@Menu", "@KA_none"},
    {"@Rotate", "@KA_rtte"},
    {"@Dictionary", "@KA_dict"},
    {"@Contents", "@KA_cnts"},
    {"@Settings", "@KA_conf"},
}};

// "quickmenu.3.text", "quickmenu.3.action"
const char* themeText(size_t cell, const char* field, const char* defaultText)
{
    const String8 key = String8("quickmenu.") + String8::fromInt(int(cell)) + "." + field;
    return GetThemeString(key.data(), defaultText);
}

} // namespace

QuickMenuItems::QuickMenuItems(ZRGUIWindowManager& windowManager) : _windowManager(windowManager)
{
    const LVRef<KeyAcceleratorTable> table = windowManager.getAccTables().find("quickMenuItems");
    // A table of any other size is passed over as a whole: with eight entries, all nine cells come
    // from the theme.
    if (table && table->count() == kCount)
        takeFromKeyMap(*table);
    else
        takeFromTheme();
    // Must follow the filling: these pointers lead into the strings of _labels, so a label changed
    // later needs its pointer taken anew.
    std::ranges::transform(_labels, _labelTexts.begin(), &String8::data);
}

void QuickMenuItems::takeFromKeyMap(const KeyAcceleratorTable& table)
{
    for (size_t cell = 0; cell < kCount; ++cell) {
        const KeyAccelerator& entry = table[int(cell)];
        // An entry with this command becomes the title, in whichever cell it stands, and its param
        // is not used.
        const bool isTitle = entry.command == QV_CMD_MENU;
        _labels[cell] = isTitle ? String8(qvTranslate("@Menu")) : getCommandName(entry.command, entry.param);
        _actions[cell] = isTitle ? &keyActionNamed("@KA_none") : &keyActionOf(entry.command, entry.param);
    }
}

void QuickMenuItems::takeFromTheme()
{
    for (size_t cell = 0; cell < kCount; ++cell) {
        // Each field falls back by itself: a theme that sets only "quickmenu.3.action" keeps the
        // label "@Bookmarks".
        _labels[cell] = themeText(cell, "text", kDefaultItems[cell].label);
        _actions[cell] = &keyActionNamed(themeText(cell, "action", kDefaultItems[cell].action));
    }
}

const ibitmap* QuickMenuItems::getQuickMenuBitmap()
{
    constexpr int kBlankSide = 128;
    if (!_ownBitmap)
        _ownBitmap = toSdkBitmap(findSkinPicture());
    if (!_ownBitmap) {
        // The theme's bitmap isn't kept in _ownBitmap, so the next call searches the skin again.
        if (const ibitmap* ofTheme = GetResource("quickmenu"))
            return ofTheme;
        _ownBitmap = paintSdkBitmap(kBlankSide, kBlankSide, [](LVDrawBuf&) {});
    }
    return _ownBitmap.get();
}

// A picture may have words in it, and then one version for each language.
ImageSourceRef QuickMenuItems::findSkinPicture() const
{
    const ZRSkinRef skin = _windowManager.getSkin();
    if (!skin)
        return {};
    if (const String8& language = shellState.globals->language(); !language.isEmpty()) {
        // For the language "de" this gives "zrq_qv_quickmenu_de.png"; without that picture, the
        // plain name below is tried.
        const String8 name = String8("zrq_qv_quickmenu_") + language + ".png";
        ZRLog::writeDebug("Quick menu image name: %s", name.data());
        if (const ImageSourceRef picture = skin->getImage(utf8String8ToString32(name)))
            return picture;
    }
    return skin->getImage(U"zrq_qv_quickmenu.png");
}
