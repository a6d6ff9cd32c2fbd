/*
 * Fills the window manager's accelerator tables from key map files in a list of folders, or from
 * the maps built into the program. Each source is read into a table list of its own and then
 * merged, so a folder whose files don't open adds nothing.
 */
#include "app/key_map_loading.h"

#include "app/built_in_keys.h"
#include "core/files.h"
#include "core/log.h"
#include "core/paths.h"
#include "core/text/string_convert.h"
#include "gui/window_manager.h"
#include "stream/stream_tools.h"

namespace {

bool loadKeyMapsFrom(String8 dir, const char* keyMapFile, ZRGUIWindowManager& windowManager)
{
    if (!isPathDelimiter(Char32(dir.lastChar())))
        dir += '/';
    const String8 mapPath = dir + keyMapFile;
    KeyAcceleratorTableList tables;
    if (!LVIsExistingFileUtf8(mapPath) || !tables.openFromFiles((dir + "keydefs.ini").data(), mapPath.data()))
        return false;
    // With several usable folders, the path of the last one remains.
    windowManager.setKeyMapPath(utf8String8ToString32(mapPath));
    windowManager.getAccTables().merge(tables);
    return true;
}

} // namespace

bool loadKeyMaps(ZRGUIWindowManager* windowManager, const char* keyMapFile, const char* const* dirs)
{
    // The name can come from a settings file beside a book, which must not reach out of these folders.
    if (std::ranges::any_of(std::string_view(keyMapFile), isPathDelimiter)) {
        ZRLog::writeError("The key map %s is refused: its name holds a path", keyMapFile);
        return false;
    }
    bool isLoaded = false;
    // The list ends with a null pointer. The |= doesn't stop at a success, so every folder is
    // merged in turn.
    for (; *dirs; ++dirs)
        isLoaded |= loadKeyMapsFrom(*dirs, keyMapFile, *windowManager);
    // Tables merged earlier also count, so the error is logged only when there are no keys at all.
    if (windowManager->getAccTables().isEmpty())
        ZRLog::writeError("keymap files keydefs.ini and keymaps.ini were not found! "
                          "please place them to ~/.zrengine or /etc/zrq");
    return isLoaded;
}

void loadBuiltInKeyMaps(ZRGUIWindowManager& windowManager)
{
    const auto streamOf = [](std::string_view text) {
        return LVMemoryStreamFor(text.data(), uint32_t(text.size()), false, OpenRead);
    };
    KeyAcceleratorTableList tables;
    tables.openFromStreams(streamOf(builtInKeyDefinitions).get(), streamOf(builtInKeyMap).get());
    windowManager.getAccTables().merge(tables);
}
