// The window manager's skin and the key maps that come with it.
#include <algorithm>

#include "core/log.h"
#include "core/paths.h"
#include "core/text/string_convert.h"
#include "gui/skin/built_in_skin.h"
#include "gui/skin/skin_file.h"
#include "gui/window_manager.h"
#include "stream/open_path.h"

String32 currentSkinFileName;

namespace {

// Without them there would be no way to choose another skin.
bool hasMenus(ZRSkinContainer& skin, const String32& name)
{
    if (skin.hasItem(U"#main") && skin.hasItem(U"#settings"))
        return true;
    ZRLog::writeError("cannot use skin %s: it has no menu \"main\" or \"settings\"", string32ToUtf8(name).data());
    return false;
}

} // namespace

void ZRGUIWindowManager::setSkin(LVCountedRef<ZRSkinContainer> skin)
{
    // With no skin before, there is nothing to switch: windows aren't reconfigured and no update
    // is posted.
    const bool isFirstSkin = !_skin;
    _skin = std::move(skin);
    if (isFirstSkin)
        return;
    // Windows go first, so that fonts they give up here can be dropped by the next call.
    reconfigureWindows(SCREEN_CHANGE_SKIN);
    dropUnusedFonts();
    postUpdate(true);
}

void ZRGUIWindowManager::adoptSkin(const String32& path, LVCountedRef<ZRSkinContainer> skin)
{
    _skinPath = path;
    currentSkinFileName = path.substr(path.findLastChars(U"/") + 1);
    // The skin must be in place before its key maps are loaded, since loadSkinKeyMaps reads them
    // out of _skin.
    setSkin(std::move(skin));
    loadSkinKeyMaps();
}

int ZRGUIWindowManager::uprightPanelWidth() const
{
    // The shorter side, so turning the screen doesn't change it: 600 x 800 and 800 x 600 both give
    // 600.
    return std::min(_screen->getWidth(), _screen->getHeight());
}

bool ZRGUIWindowManager::loadSkin(const String32& path)
{
    const ZRSkinRef skin = path.isEmpty() ? ZRSkinRef() : openSkin(path, uprightPanelWidth());
    if (!skin) {
        // False still leaves a usable skin, the built-in one.
        setSkin(openDefaultSkin(String8(builtInSkinXml)));
        return false;
    }
    adoptSkin(path, skin);
    return true;
}

bool ZRGUIWindowManager::loadSkinByName(const String32& name)
{
    const ZRSkinListItem* item = _skinList.findByName(name);
    const ZRSkinRef skin = item ? item->openSkin(uprightPanelWidth()) : ZRSkinRef();
    // Unlike loadSkin, a failure here keeps the present skin. The null test must come first, as
    // hasMenus looks into the skin.
    if (!skin || !hasMenus(*skin, name))
        return false;
    adoptSkin(item->getPath(), skin);
    return true;
}

void ZRGUIWindowManager::loadSkinKeyMaps()
{
    // Cleared first, so that no map of the previous skin outlives it.
    _skinKeyMaps.clear();
    if (!_skin)
        return;
    // The definitions lie beside the user's key map, the maps themselves inside the skin.
    const String32 definitionsPath = LVJoinRelativePath(LVPathDirectoryPart(_keyMapPath, true), U"keydefs.ini");
    _skinKeyMaps.openFromStreams(LVOpenPathStream(definitionsPath, OpenRead).get(),
                                 _skin->openStream(U"keymaps.ini").get());
}
