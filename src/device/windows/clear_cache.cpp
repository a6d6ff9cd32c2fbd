#include "device/windows/clear_cache.h"

#include <cerrno>

#include <dirent.h>

#include <dravik.h>

#include "app/messages.h"
#include "core/files.h"
#include "core/log.h"
#include "core/text/string_convert.h"
#include "core/text/string_list.h"
#include "core/translation/translator.h"
#include "dom/cache/cache_directory.h"
#include "dom/document.h"

namespace {

// Appends the name of every entry, "." and ".." too. Gives 0, or the number of the error.
int getdir(const char* path, String32List& names)
{
    ZRLog::writeTrace("getdir(): Open: %s", path);
    DIR* directory = opendir(path);
    if (!directory) {
        const int error = errno;
        ZRLog::writeTrace("getdir(): ERR=%d", error);
        return error;
    }
    while (const dirent* entry = readdir(directory))
        names.add(utf8ToString32(entry->d_name));
    closedir(directory);
    ZRLog::writeTrace("getdir(): OK");
    return 0;
}

void report(int icon, const char* message)
{
    ZRLog::writeTrace("QV_CMD_CLEAR_CACHE: %s", message);
    showMessage(icon, translateUiText(message));
}

// False when a file stays that should have gone.
bool removeFiles(const String32& directory, const String32List& names, const String32& pathInUse)
{
    bool areAllGone = true;
    for (const String32& name : names) {
        const String32 path = directory + name;
        const bool isSpared = path == pathInUse || name == "zrqcache.inx" || name.endsWithAscii(".keep");
        if (!isSpared && !LVIsExistingDirectory(path) && !LVUnlinkFile(path))
            areAllGone = false;
    }
    return areAllGone;
}

} // namespace

void clearCacheExceptFor(const ldomDocument* openDocument)
{
    const String32 directory = ldomDocCache::directory();
    const String32 pathInUse = openDocument ? openDocument->cacheFileName() : String32();
    String32List names;
    if (ldomDocCache::isOpen() && getdir(string32ToUtf8(directory).data(), names) != 0)
        report(ICON_WARNING, N_("Unable to list the directory contents!"));
    else if (ldomDocCache::isOpen() && removeFiles(directory, names, pathInUse))
        report(ICON_INFORMATION, N_("Cache cleared."));
    else
        report(ICON_WARNING, N_("Unable to clear cache!"));
}
