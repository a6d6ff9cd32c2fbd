// Key-map files, merging and overriding of their tables, and the list of keyboard layouts.
#include <gtest/gtest.h>

#include <set>

#include "gui/key_accelerators.h"
#include "gui/keyboard_layouts.h"
#include "support/recording_log.h"
#include "support/texts.h"

namespace {

// The text starts with a byte order mark and mixes both kinds of line end. GO is defined twice,
// and the later 201 is the one that counts in the tests below.
constexpr std::string_view kDefinitions = "\xEF\xBB\xBF# keys\r\n"
                                          "NEXT = 0x28\r\n"
                                          "A='a'\n"
                                          "LONG=1\n"
                                          "BACK=-1\n"
                                          "GO=200\n"
                                          "GO=201\n";

KeyAcceleratorTableList read(std::string_view map, std::string_view definitions = kDefinitions)
{
    KeyAcceleratorTableList tables;
    const bool opened = tables.openFromStreams(streamOf(definitions).get(), streamOf(map).get());
    EXPECT_EQ(opened, !tables.isEmpty());
    return tables;
}

// Writes each entry as key,flags=command,param; in the order of the table, so comparisons also fix
// that order.
std::string dump(const LVRef<KeyAcceleratorTable>& table)
{
    if (!table)
        return "none";
    std::ostringstream out;
    for (const KeyAccelerator& entry : *table)
        out << entry.key << ',' << entry.flags << '=' << entry.command << ',' << entry.param << ';';
    return out.str();
}

TEST(KeyMapTest, ReadsBindings)
{
    // A bare 1 is the key code 1, while '1' in quotes is the character code 49. An unknown
    // parameter becomes 0. A second section of the same name replaces the first, bindings outside
    // a named section are dropped, and so is a last line without a line end. Section names are
    // case-sensitive, and a section without bindings gives no table.
    const std::pair<const char*, const char*> cases[] = {
        {"[main]\nNEXT=GO\n", "40,0=201,0;"},
        {"[main] a remark\r NEXT , LONG = GO , BACK \r", "40,1=201,-1;"},
        {"[main\n105,0=0xCA,10\n", "105,0=202,10;"},
        {"[main]\n1=GO\n'1'=GO\nя=GO\n", "1,0=201,0;49,0=201,0;1103,0=201,0;"},
        {"[main]\nNEXT=GO,UNKNOWN\n#105=GO\nno binding\n", "40,0=201,0;"},
        {"[main]\n105=GO\n106=GO\n105=300\n", "105,0=300,0;106,0=201,0;"},
        {"[main]\n105=GO\n[main]\n106=GO\n", "106,0=201,0;"},
        {"104=GO\n[main]\n105=GO\n[]\n106=GO\n[\n107=GO\n", "105,0=201,0;"},
        {"[main]\n105=GO\n106=20", "105,0=201,0;"},
        {"[Main]\n105=GO\n[main]\n", "none"},
    };
    const RecordingLog log(ZRLog::ERROR);
    for (const auto& [map, expected] : cases)
        EXPECT_EQ(dump(read(map).find("main")), expected) << map;
    // None of the oddities above counts as an error, not even the unknown parameter.
    EXPECT_EQ(log.lines(), std::vector<std::string>{});
}

TEST(KeyMapTest, ALineThatMakesNoSenseIsLoggedAndSkipped)
{
    const RecordingLog log(ZRLog::ERROR);
    // Of the definitions only NEXT and GO hold, and of the bindings only the last. The definitions
    // are read first, so their complaints come first in the log.
    const auto tables =
        read("[main]\nNEXT,=GO\n0=GO\nNEXT=STOP\n105=GO\n", "word\n= \nZERO=0\nX=12ab\nNEXT=40\nGO=2\n");
    EXPECT_EQ(dump(tables.find("main")), "105,0=2,0;");
    EXPECT_EQ(log.lines(), (std::vector<std::string>{
                               "ERROR Invalid definition in line word",
                               "ERROR Invalid definition in line = ",
                               "ERROR Unknown key definition in line ZERO=0",
                               "ERROR Unknown key definition in line X=12ab",
                               "ERROR unknown key definition NEXT, in line NEXT,=GO",
                               "ERROR unknown key definition 0 in line 0=GO",
                               "ERROR unknown command definition STOP in line NEXT=STOP",
                           }));
}

TEST(KeyMapTest, WithoutBothFilesAndADefinitionThereAreNoTables)
{
    const RecordingLog log(ZRLog::ERROR);
    // The list starts out filled, to show that a failed opening empties it.
    KeyAcceleratorTableList tables = read("[main]\n105=201\n");
    EXPECT_FALSE(tables.openFromStreams(streamOf(kDefinitions).get(), nullptr));
    EXPECT_TRUE(tables.isEmpty());
    // With both streams missing only the definition file is reported, as the expected log shows.
    EXPECT_FALSE(tables.openFromStreams(nullptr, nullptr));
    // The single definition lacks its line end and is therefore not read.
    EXPECT_TRUE(read("[main]\n105=201\n", "GO=201").isEmpty());
    EXPECT_EQ(log.lines(),
              (std::vector<std::string>{"ERROR cannot open keymap file", "ERROR cannot open keymap def file",
                                        "ERROR No definitions read from defFile"}));
}

TEST(KeyMapTest, ADamagedByteCostsNoOtherSection)
{
    const std::string section = "[main]\nNEXT,LONG=GO,-10\n'1'=0x10\n";
    for (size_t at = 0; at < section.size(); ++at) {
        // \xFF never occurs in UTF-8, and \xE0 announces a character of three bytes, which must
        // not swallow what follows it.
        for (const char byte : {'\0', '\n', '\xFF', '\xE0', '=', ',', '[', '-'}) {
            std::string map = section;
            map[at] = byte;
            // The added line end keeps [menu] at the start of a line even when the damaged byte
            // was the last line end of the section.
            EXPECT_EQ(dump(read(map + "\n[menu]\n105=GO\n").find("menu")), "105,0=201,0;") << map;
        }
    }
}

TEST(KeyMapTest, MergingChangesTablesInPlace)
{
    KeyAcceleratorTableList tables = read("[main]\n105=201\n106=203\n");
    // Whoever holds the table must see the merge, so entries are changed in the same object: 105
    // is replaced, 106 stays and 107 is added.
    const LVRef<KeyAcceleratorTable> held = tables.find("main");
    tables.merge(read("[main]\n107=204\n105=202\n[menu]\n105=500\n"));
    EXPECT_EQ(dump(held), "105,0=202,0;106,0=203,0;107,0=204,0;");
    EXPECT_EQ(dump(tables.find("menu")), "105,0=500,0;");
}

TEST(KeyMapTest, SettingsOverrideACopyOfTheTable)
{
    const KeyAcceleratorTableList tables = read("[main]\n105=201\n106=203\n");
    const PropsHandle props = createEmptyProps();
    // Settings for another table leave main as it is, and the very same object comes back, not a
    // copy. For menu there is no table to override, so the result is null despite the setting.
    props->putCharsText("keymap.menu.105.0", "1,1");
    EXPECT_TRUE(tables.findWithPropOverrides("main", props) == tables.find("main"));
    EXPECT_FALSE(tables.findWithPropOverrides("menu", props));

    // The name of a setting ends in key and flags, and its value is command and parameter as
    // numbers. GO is not a number and 107 lacks its flags, so both are passed over. A new pair of
    // key and flags goes to the end of the table.
    props->putCharsText("keymap.main.105.0", "202,3");
    props->putCharsText("keymap.main.105.1", "0x10,-1");
    props->putCharsText("keymap.main.106.0", "GO,0");
    props->putCharsText("keymap.main.107", "201,0");
    EXPECT_EQ(dump(tables.findWithPropOverrides("main", props)), "105,0=202,3;106,0=203,0;105,1=16,-1;");
    EXPECT_EQ(dump(tables.find("main")), "105,0=201,0;106,0=203,0;");
}

TEST(KeyboardLayoutListTest, SwitchingBeginsInEnglishAndVisitsEachLayoutOnce)
{
    KeyboardLayoutList list;
    EXPECT_FALSE(list.getCurrentLayout());
    EXPECT_FALSE(list.prevLayout());

    // Two names share this bundle, so the list has four names but only three layouts to visit.
    const LVRef<KeyboardLayoutBundle> english(new KeyboardLayoutBundle);
    list.set(U"english", english);
    list.set(U"british", english);
    list.set(U"german", LVRef<KeyboardLayoutBundle>(new KeyboardLayoutBundle));
    list.set(U"russian", LVRef<KeyboardLayoutBundle>(new KeyboardLayoutBundle));
    EXPECT_TRUE(list.getCurrentLayout() == english);

    const auto second = list.nextLayout();
    const auto third = list.nextLayout();
    // Which of the other two layouts comes second is left open; they only have to differ from each
    // other and from English.
    EXPECT_EQ((std::set{english.get(), second.get(), third.get()}).size(), 3u);
    EXPECT_TRUE(list.nextLayout() == english);
    // Going back visits the layouts in the opposite order and also wraps around at English.
    EXPECT_TRUE(list.prevLayout() == third);
    EXPECT_TRUE(list.prevLayout() == second);
    EXPECT_TRUE(list.prevLayout() == english);
}

} // namespace
