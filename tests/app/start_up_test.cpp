/*
 * Checks the steps of a start: finding fonts, starting the engine with its cache of font metadata,
 * merging key maps from several directories, and drawing battery icons. Most tests build small
 * inputs in a temporary directory or take the installed data files, then call the functions
 * directly. The engine test works on the process-wide globalFontManager, so it shuts the engine
 * down before each start and once more at its end.
 */
#include <gtest/gtest.h>

#include <filesystem>

#include "app/battery_icons.h"
#include "app/engine_start_up.h"
#include "app/key_map_loading.h"
#include "graphics/fonts/font_manager.h"
#include "gui/window_manager.h"
#include "support/data_files.h"
#include "support/recording_screen.h"
#include "support/temporary_directory.h"
#include "support/texts.h"

namespace fs = std::filesystem;

TEST(EngineStartUp, FindsFontsByExtensionInAnyCaseButNotInSubFolders)
{
    const TemporaryDirectory folder;
    // A directory named like a font. Neither it nor the font inside may be found, which the count
    // of one below confirms.
    fs::create_directory(folder.file("sub.ttf"));
    for (const char* name : {"A.TTF", "a.ttf.bak", "sub.ttf/b.ttf"})
        writeFile(folder.file(name), "x");
    String32List dirs, extensions, found;
    dirs.add(text32(folder.file("missing")));
    extensions.add(U".ttf");
    EXPECT_FALSE(findFontFiles(dirs, extensions, found, true));

    dirs.add(text32(folder.path()));
    ASSERT_TRUE(findFontFiles(dirs, extensions, found, true));
    ASSERT_EQ(found.count(), 1);
    EXPECT_EQ(utf8(found[0]), folder.file("A.TTF"));
}

TEST(EngineStartUp, NeedsAFontAndRemembersThoseBesideTheProgram)
{
    const TemporaryDirectory folder;
    const std::string cache = folder.file("state/fonts.ini");
    // Starts from scratch each time, so cache hits must come from the file that an earlier start
    // left. A failed start gives -1, which keeps it apart from a start without hits.
    const auto cacheHitsOfStart = [&](const std::string& program) {
        shutdownZREngine();
        String32List dirs;
        return InitZREngine(program.c_str(), dirs, text32(cache)) ? globalFontManager->metadataCacheHits() : -1;
    };
    EXPECT_EQ(cacheHitsOfStart(folder.file("reader")), -1);
    EXPECT_EQ(cacheHitsOfStart(dataFile("reader")), 0);
    // The second start with the same program path takes the metadata of nine fonts from the cache
    // that the first one wrote.
    EXPECT_EQ(cacheHitsOfStart(dataFile("reader")), 9);
    shutdownZREngine();
}

TEST(KeyMapLoading, LaysLaterFoldersOverEarlierOnesAndRefusesPaths)
{
    const TemporaryDirectory folder;
    const auto addMap = [&](const std::string& dir, const std::string& map) {
        fs::create_directory(folder.file(dir));
        writeFile(folder.file(dir + "/keydefs.ini"), "UNUSED=1\n");
        writeFile(folder.file(dir + "/map.ini"), "[main]\n" + map);
        return folder.file(dir);
    };
    const std::string first = addMap("first", "24=102\n25=103\n");
    // One directory ends in a slash and the other doesn't. Both must work, and the reported path
    // must not get a second slash.
    const std::string second = addMap("second", "25=110\n") + "/";
    const char* const dirs[] = {first.c_str(), second.c_str(), "/nowhere", nullptr};
    RecordingScreen screen;
    ZRGUIWindowManager wm(&screen);

    EXPECT_FALSE(loadKeyMaps(&wm, "other.ini", dirs));
    // This file exists, so the refusal is due to the path in the name.
    EXPECT_FALSE(loadKeyMaps(&wm, "../first/map.ini", dirs));
    ASSERT_TRUE(loadKeyMaps(&wm, "map.ini", dirs));
    const auto table = wm.getAccTables().find("main");
    // Key 24 is in the first map alone and keeps 102, while key 25 is in both and takes 110 from
    // the later one.
    EXPECT_EQ(table->find(24, 0)->command, 102);
    EXPECT_EQ(table->find(25, 0)->command, 110);
    EXPECT_EQ(utf8(wm.getKeyMapPath()), second + "map.ini");
}

TEST(KeyMapLoading, HasTheInstalledKeysBuiltIn)
{
    const std::string folder = dataFile("keymaps");
    const char* const dirs[] = {folder.c_str(), nullptr};
    RecordingScreen screen;
    ZRGUIWindowManager installed(&screen);
    ZRGUIWindowManager builtIn(&screen);
    ASSERT_TRUE(loadKeyMaps(&installed, "keymaps.ini", dirs));
    loadBuiltInKeyMaps(builtIn);
    for (const char* name : {"main", "menu", "dialog", "dict"})
        EXPECT_TRUE(std::ranges::equal(*builtIn.getAccTables().find(name), *installed.getAccTables().find(name)))
            << name;
}

TEST(BatteryIcons, GrowDarkerWithEveryLevel)
{
    const ImageSourceRefArray icons = makeBatteryIcons();
    ASSERT_EQ(icons.size(), 10u);
    int lastBrightness = INT32_MAX;
    for (const ImageSourceRef& icon : std::span(icons).subspan(1)) {
        LVGrayDrawBuf picture(36, 19, 8);
        picture.drawImageDefault(icon, 0, 0, 36, 19);
        // Sums the 36 pixels of row 9, the middle one of 19. Darker pixels have smaller values, so
        // each sum must be strictly below the last.
        int brightness = 0;
        for (int x = 0; x < 36; ++x)
            brightness += picture.rowPointer(9)[x];
        EXPECT_LT(brightness, lastBrightness);
        lastBrightness = brightness;
    }
}
