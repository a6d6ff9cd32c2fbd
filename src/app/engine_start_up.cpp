/*
 * Creates the global font manager, fills it with fonts found in folders, and takes the
 * process-wide objects down again. InitZREngine() scans the folders only if the manager starts
 * without fonts, passing each file found to addFontFileCached(). Whatever goes wrong on the way,
 * the number of registered fonts at the end decides the result.
 */
#include "app/engine_start_up.h"

#include <cstdio>

#include "core/log.h"
#include "core/paths.h"
#include "core/perf_timer.h"
#include "core/text/string_convert.h"
#include "graphics/fonts/font_manager.h"
#include "stream/open_path.h"
#include "style/language/hyphenation_manager.h"

namespace {

String32 fontDirBeside(const char* programPath)
{
    const String32 folder = LVPathDirectoryPart(utf8ToString32(programPath), false);
    // The folder ends in its delimiter, which is reused after the name: "/opt/app/reader" gives
    // "/opt/app/fonts/". An empty folder gives "fonts/".
    String32 fontDir = folder + U"fonts";
    fontDir += folder.isEmpty() ? U'/' : folder.lastChar();
    return fontDir;
}

bool hasExtensionAmong(String32 name, const String32List& extensions)
{
    // Works on the copy passed by value, so "Serif.TTF" matches ".ttf" and the caller's name keeps
    // its case.
    name.toLowerCase();
    return std::ranges::any_of(extensions, [&](const String32& extension) { return name.endsWith(extension); });
}

void registerFonts(const String32List& dirs)
{
    String32List extensions;
    for (const Char32* extension : {U".ttf", U".otf", U".pfa", U".pfb"})
        extensions.add(extension);
    String32List files;
    findFontFiles(dirs, extensions, files, true);
    ZRLog::writeDebug("%d font files found", files.count());

    for (const String32& file : files) {
        const String8 path = string32ToUtf8(file);
        ZRLog::writeTrace("loading font: %s", path.data());
        // A file that can't be added is passed over, and the rest are still tried.
        if (!globalFontManager->addFontFileCached(path))
            ZRLog::writeTrace("    failed\n");
    }
}

} // namespace

bool InitZREngine(const char* programPath, String32List& fontDirs, const String32& metadataCachePath)
{
    const PerfTimer timer("startup.fonts");
    ZRLog::writeTrace("InitZREngine(%s)", programPath);
    for (const String32& dir : fontDirs)
        ZRLog::writeTrace(" fontDir: %s", string32ToUtf8(dir).data());

    if (createGlobalFontManager({})) {
        // Set before any font is added, so that the cached registration below has its folder; the
        // cache is synchronised once all are in.
        globalFontManager->setMetadataCacheDir(string32ToUtf8(metadataCachePath));
        if (globalFontManager->registeredFontCount() == 0) {
            fontDirs.add(fontDirBeside(programPath));
            registerFonts(fontDirs);
            globalFontManager->syncMetadataCache();
        }
    }

    // The manager is null if it couldn't be created, and that ends in the same failure as having
    // no fonts.
    const int fontCount = globalFontManager ? globalFontManager->registeredFontCount() : 0;
    if (fontCount == 0) {
        puts("Fatal Error: Cannot open font file(s) .ttf \nCannot work without font");
        return false;
    }
    printf("%d fonts loaded.\n", fontCount);
    return true;
}

void shutdownZREngine()
{
    HyphenationManager::shutdown();
    destroyGlobalFontManager();
    // Comes last, so that the two steps above can still log.
    ZRLog::installLogger(nullptr);
}

bool findFontFiles(const String32List& dirs, const String32List& extensions, String32List& found, bool withPath)
{
    // The list may arrive with entries in it; only those added here count for the result.
    const int countBefore = found.count();
    for (const String32& dir : dirs) {
        // A folder that can't be opened is skipped without failing the search.
        const LVContainerRef folder = LVOpenDirectoryAt(dir);
        if (!folder)
            continue;
        ZRLog::writeTrace("Checking directory %s", string32ToUtf8(dir).data());
        // Both "/fonts" and "/fonts/" give the prefix "/fonts/".
        const String32 prefix = !withPath ? String32() : dir.lastChar() == '/' ? dir : dir + U"/";
        for (int i = 0; i < folder->GetItemCount(); ++i) {
            const LVContainerItemInfo& item = *folder->GetItemInfo(i);
            if (!item.IsItemContainer() && hasExtensionAmong(item.GetItemName(), extensions))
                found.add(prefix + item.GetItemName());
        }
    }
    return found.count() > countBefore;
}
