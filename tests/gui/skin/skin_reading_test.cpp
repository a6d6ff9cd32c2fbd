/*
 * Feeds small skin descriptions to the reader and checks the items that come out. Most go as XML
 * through skinOf(), which has just the built-in pictures to draw on; tests that need files write a
 * folder or a zip archive and call openSkin(). Items are then asked for by "#id" or by a path such
 * as "/ZRQSkin/part[2]", and their values show what was parsed, inherited or left at its default.
 * The size parser, the cache and the list of skins are also tested on their own.
 */
#include <gtest/gtest.h>

#include <filesystem>

#include "core/translation/translator.h"
#include "gui/skin/built_in_skin.h"
#include "gui/skin/skin_cache.h"
#include "gui/skin/skin_file.h"
#include "gui/skin/skin_list.h"
#include "support/data_files.h"
#include "support/recording_log.h"
#include "support/temporary_directory.h"
#include "support/texts.h"
#include "support/zip_writer.h"

namespace {

// The built-in pictures are 44 x 48 and 36 x 48.
const std::string kWide = "'std_menu_item_background.xpm'";
// The quotes are part of both strings, so they can follow an attribute name directly. The
// differing widths let buttonWidths() tell which picture a button was given.
const std::string kNarrow = "'std_menu_shortcut_background.xpm'";

std::string skinXml(const std::string& items)
{
    return "<?xml version='1.0' encoding='UTF-8'?><ZRQSkin>" + items + "</ZRQSkin>";
}

ZRSkinRef skinOf(const std::string& items)
{
    return openDefaultSkin(String8(skinXml(items).c_str()));
}

// A count of zero or less gives an empty text, which ends the recursion.
std::string repeated(const std::string& text, int count)
{
    return count > 0 ? text + repeated(text, count - 1) : "";
}

// The buttons get their minimum width from their pictures, so the result reads as 44 for kWide and
// 36 for kNarrow.
std::vector<int> buttonWidths(const ZRToolBarSkin& toolBar)
{
    std::vector<int> widths;
    for (int i = 0; i < toolBar.getButtonCount(); ++i)
        widths.push_back(toolBar.getButton(i)->getMinSize().x);
    return widths;
}

// A picture that the build has made, 96 x 96.
std::string somePng()
{
    const LVStreamRef stream = openSkin(text32(dataFile("skins/touch.zrqskin")))->openStream(U"close.png");
    std::string bytes(stream->GetLength(), 0);
    uint32_t count = 0;
    EXPECT_EQ(stream->ReadData(bytes.data(), uint32_t(bytes.size()), &count), StreamStatus());
    return bytes;
}

} // namespace

TEST(SkinSizes, AreParsedAndResolved)
{
    // Sizes are resolved against 600, and negative ones count from the far end: -10 gives 590, and
    // -5% gives 600 - 30 = 570. 268435457 is 0x10000001, which would run into the bit that marks a
    // percentage. 99999999% no longer fits an int once it is turned into hundredths. Both are
    // refused.
    const std::pair<const char*, std::optional<int>> cases[] = {
        {"24", 24},   {"24px", 24},  {" 24 px", 24}, {"0x10", 16}, {"0", 0},          {"-10", 590},
        {"50%", 300}, {"50 %", 300}, {"0%", 0},      {"-5%", 570}, {"50.5%", {}},     {"wide", {}},
        {"%", {}},    {"px", {}},    {"", {}},       {"4,5", {}},  {"268435457", {}}, {"99999999%", {}},
    };
    for (const auto& [text, pixels] : cases) {
        const std::optional<int> size = parseSkinSize(text32(text));
        // A text that does not parse stays apart from one that resolves to 0, as "0" and "0%" do.
        EXPECT_EQ(size ? std::optional(resolveSkinSize(*size, 600)) : std::nullopt, pixels) << text;
    }
}

TEST(SkinSizes, ListsCountOnlyWhenWhole)
{
    // A percentage is kept in hundredths with 0x10000000 added: 50% is 5000, or 0x1388, and 100%
    // is 10000, or 0x2710.
    EXPECT_EQ(parseSkinPoint(U"50% , 100%"), (Point{0x10001388, 0x10002710}));
    EXPECT_EQ(parseSkinPixelRect(U"0,8, 7,6"), (Rect{0, 8, 7, 6}));
    for (const char* text : {"1", "1,", ",1", "1,x", "1,2,3"})
        EXPECT_FALSE(parseSkinPoint(text32(text))) << text;
    // A pixel rectangle needs exactly four numbers and refuses percentages, with or without a
    // space before the sign.
    for (const char* text : {"1,2,3", "1,2,3,4,5", ",1,2,3", "1,2,3,", "1,2,3,50%", "1,2,3,50 %"})
        EXPECT_FALSE(parseSkinPixelRect(text32(text))) << text;
}

TEST(SkinFile, ShrinksAsAWholeOnANarrowerPanel)
{
    // Closes the root element that each case opens for itself, because panel-width is an attribute
    // of the root.
    const std::string part = "<part id='a' pos='-100,0' size='50%,20'><text size='42'/><border widths='1,2,48,0'/>"
                             "<size minvalue='0,120'/></part><menu id='m' min-item-count='11'/></ZRQSkin>";
    const TemporaryDirectory folder;
    writeFile(folder.file("close.png"), somePng());
    struct Case {
        const char* root;
        int panelWidth;
        int fontSize;
        Rect borders;
        int minHeight;
        Rect place; // in a parent of 400 x 100
        int imageSide;
    };
    // On half the width, pixel values are halved, but a border of 1 stays 1 so that it does not
    // vanish. The position -100 becomes -50, which gives 400 - 50 = 350, while the 50% width
    // remains 200. The height of 20 is raised to the minimum, 60 or 120. A wider panel, a width of
    // 0 and a root without panel-width leave the skin as it is.
    const Case cases[] = {
        {"<ZRQSkin panel-width='1000'>", 500, 21, {1, 1, 24, 0}, 60, {350, 0, 550, 60}, 48},
        {"<ZRQSkin panel-width='1000'>", 1000, 42, {1, 2, 48, 0}, 120, {300, 0, 500, 120}, 96},
        {"<ZRQSkin panel-width='1000'>", 1400, 42, {1, 2, 48, 0}, 120, {300, 0, 500, 120}, 96},
        {"<ZRQSkin panel-width='1000'>", 0, 42, {1, 2, 48, 0}, 120, {300, 0, 500, 120}, 96},
        {"<ZRQSkin>", 500, 42, {1, 2, 48, 0}, 120, {300, 0, 500, 120}, 96},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.root + std::to_string(c.panelWidth));
        writeFile(folder.file("zrqskin.xml"), "<?xml version='1.0'?>" + (c.root + part));
        // Opened anew for each case, after the file is written, so no item or picture of the
        // previous scale is met again.
        const ZRSkinRef skin = openSkin(text32(folder.path()), c.panelWidth);
        const ZRRectSkinRef item = skin->getRectSkin(U"#a");
        EXPECT_EQ(item->getFontSize(), c.fontSize);
        EXPECT_EQ(item->getBorderWidths(), c.borders);
        EXPECT_EQ(item->getMinSize().y, c.minHeight);
        EXPECT_EQ(item->getRect({0, 0, 400, 100}), c.place);
        // A count of rows is not a length and must not shrink.
        EXPECT_EQ(skin->getMenuSkin(U"#m")->_minItemCount, 11);
        EXPECT_EQ(skin->getImage(U"close.png")->imageWidth(), c.imageSide);
    }
}

TEST(SkinReading, PlacesAPartInItsParent)
{
    // The parent is 600 x 100. With pos='5,9' the top moves to 19, and the 21 rows are centred in
    // the 91 that remain: 19 + 35 = 54. A negative position counts from the far edge, 800 - 10 =
    // 790, and the part may then reach beyond its parent. A maximum of 0 sets no limit, and where
    // the minimum exceeds the maximum, the maximum wins.
    const std::pair<const char*, Rect> cases[] = {
        {">", {200, 10, 800, 110}},
        {"size='50%,100%' halign='center'>", {350, 10, 650, 110}},
        {"size='100,20' halign='right' valign='bottom'>", {700, 90, 800, 110}},
        {"size='100,21' pos='5,9' valign='center'>", {205, 54, 305, 75}},
        {"pos='-10,0' halign='right'>", {790, 10, 1390, 110}},
        {"size='10,10'><size minvalue='32,0' maxvalue='0,0'/>", {200, 10, 232, 20}},
        {"><size minvalue='700,80' maxvalue='50,60'/>", {200, 10, 250, 70}},
    };
    for (const auto& [rest, rect] : cases) {
        // The cases start inside the opening tag, so each brings its own '>'.
        const ZRSkinRef skin = skinOf(std::string("<part id='a' ") + rest + "</part>");
        EXPECT_EQ(skin->getRectSkin(U"#a")->getRect({200, 10, 800, 110}), rect) << rest;
    }
}

TEST(SkinReading, TakesWhatParsesAndKeepsTheRest)
{
    const RecordingLog log;
    const ZRSkinRef skin = skinOf(
        "<part><text face='Serif' size='30px' color='#F80' bold='yes' italic='true' wordwrap='true' halign='right'"
        " valign='bottom'/><background color='red' htransform='Tile' split='3,4'/></part>"
        "<part><text bold='TRUE' color='#12' size='5000' halign='Right'/><border widths='1,2,3'/></part>");

    const ZRRectSkinRef good = skin->getRectSkin(U"/ZRQSkin/part");
    EXPECT_EQ(utf8(good->getFontFace()), "Serif");
    EXPECT_EQ(good->getFontSize(), 30);
    // In the short form each digit counts twice, so #F80 is FF8800.
    EXPECT_EQ(good->getTextColor(), 0xFF8800u);
    EXPECT_TRUE(good->getFontBold() && good->getFontItalic());
    // The word wrap and both alignments end up in one set of flags.
    EXPECT_EQ(good->getTextAlign(), 0xA2u);
    EXPECT_EQ(good->getBackgroundColor(), 0xFF0000u);
    EXPECT_EQ(good->getBackgroundIcons()->first()->_hTransform, ImageStretch::Tile);
    EXPECT_EQ(good->getBackgroundIcons()->first()->_split, (Point{3, 4}));

    // None of the second part's values can be used, so the defaults stay, such as a font size of
    // 24.
    const ZRRectSkinRef bad = skin->getRectSkin(U"/ZRQSkin/part[2]");
    EXPECT_EQ(bad->getFontSize(), 24);
    EXPECT_EQ(bad->getBackgroundColor(), 0xFFFFFFu);
    // The message about the unusable part is the last line only because that part was asked for
    // after the good one.
    EXPECT_TRUE(log.lines().back().starts_with("INFO Rect skin reading failed: /ZRQSkin")) << log.lines().back();
}

TEST(SkinReading, InheritsValuesOneByOneAndChildrenWhole)
{
    // '#c' builds on '#b', and that on '#a'. A base is found by '#' and its id; a plain 'a' or an
    // unknown id finds nothing, and the menu is read without a base.
    const ZRSkinRef skin =
        skinOf("<menu id='a' fullscreen='true' min-item-count='5'><text size='10' bold='true'/>"
               " <title><text size='11'/></title><item id='row'><text size='12' bold='true'/></item>"
               " <value><text size='13' bold='true'/></value></menu>"
               "<menu id='b' base='#a' min-item-count='many'><text size='20'/><title/>"
               " <item><text size='22'/></item><value base='#row'><text size='23'/></value></menu>"
               "<menu id='c' base='#b' show-shortcuts='no'/><menu id='no-hash' base='a'/><menu id='lost' base='#z'/>");

    const ZRMenuSkinRef menu = skin->getMenuSkin(U"#c");
    EXPECT_TRUE(menu->_fullscreen && menu->getFontBold() && !menu->_showShortcuts);
    // The 'many' in '#b' does not parse, so the 5 from '#a' stands.
    EXPECT_EQ(menu->_minItemCount, 5);
    EXPECT_EQ(menu->getFontSize(), 20);
    EXPECT_EQ(menu->getTitleSkin()->getFontSize(), 11) << "an empty child replaces nothing";
    // The item of '#b' has content and replaces that of '#a' as a whole, so the bold set there is
    // lost. The value below is bold again because it names '#row' as its own base.
    EXPECT_FALSE(menu->getItemSkin()->getFontBold());
    EXPECT_TRUE(menu->getValueSkin()->getFontBold());
    EXPECT_EQ(menu->getValueSkin()->getFontSize(), 23);
    // No menu here defines these two, yet the getters give a part for them; for the even item and
    // the client area they give null.
    EXPECT_TRUE(menu->getSelItemSkin() && menu->getSeparatorSkin());
    EXPECT_FALSE(menu->getEvenItemSkin() || menu->getClientSkin());

    EXPECT_FALSE(skin->getMenuSkin(U"#no-hash")->_fullscreen);
    EXPECT_FALSE(skin->getMenuSkin(U"#lost")->_fullscreen);
}

TEST(SkinReading, ChainsOfBasesEnd)
{
    std::string items = "<menu id='self' base='#self'><text size='7'/><item base='#self'/></menu>"
                        "<part id='0'><text size='9'/></part>";
    // Each part builds on the one before, and the font size stands in '0' alone. '#14' reaches it
    // over 14 bases, but a fifteenth is too many, so '#15' falls back to 24.
    for (int i = 1; i <= 15; ++i)
        items += "<part id='" + std::to_string(i) + "' base='#" + std::to_string(i - 1) + "'/>";
    const ZRSkinRef skin = skinOf(items);

    // Both the menu and its item name '#self' as their base. Reading must still end, and the item
    // takes its size from the menu's own text.
    EXPECT_EQ(skin->getMenuSkin(U"#self")->getItemSkin()->getFontSize(), 7);
    EXPECT_EQ(skin->getRectSkin(U"#14")->getFontSize(), 9);
    EXPECT_EQ(skin->getRectSkin(U"#15")->getFontSize(), 24);
}

TEST(SkinReading, ListsEndAtTheirLimitOrTheFirstEmptyChild)
{
    const std::string fill = "<background color='#000'/>";
    const ZRSkinRef skin =
        skinOf("<bar id='long'>" + repeated(fill, 16) + repeated("<button normal=" + kWide + "/>", 64) +
               "</bar><bar id='gap'>" + fill + fill + "<background/>" + fill + "</bar>");
    // At most 15 backgrounds and 63 buttons are read; the bar holds one more of both. In '#gap'
    // the empty third background ends the list, so the filled one after it is not read.
    EXPECT_EQ(skin->getToolBarSkin(U"#long")->getBackgroundIcons()->length(), 15);
    EXPECT_EQ(skin->getToolBarSkin(U"#long")->getButtonCount(), 63);
    EXPECT_EQ(skin->getToolBarSkin(U"#gap")->getBackgroundIcons()->length(), 2);
}

TEST(SkinReading, ToolbarsOverrideInheritedButtons)
{
    const std::string narrow = "<button normal=" + kNarrow + "/>";
    const auto change = [&](const char* item) { return "<override item='" + (item + ("'>" + narrow)) + "</override>"; };
    const ZRSkinRef skin = skinOf("<bar id='a'>" + repeated("<button normal=" + kWide + "/>", 3) + "</bar>" +
                                  "<bar id='b' base='#a'>" + change("2") + change("4") + change("1") + "</bar>" +
                                  "<bar id='c' base='#b'>" + change("3") + "</bar>" + //
                                  "<bar id='d' base='#b'>" + narrow + "</bar>");
    // Buttons are numbered from 1. The override of button 2 works, the one of button 4 finds
    // nothing and ends the list, and so the one of button 1 after it has no effect.
    EXPECT_EQ(buttonWidths(*skin->getToolBarSkin(U"#b")), (std::vector{44, 36, 44}));
    EXPECT_EQ(buttonWidths(*skin->getToolBarSkin(U"#c")), (std::vector{44, 36, 36}));
    // A bar with buttons of its own takes none from its base.
    EXPECT_EQ(buttonWidths(*skin->getToolBarSkin(U"#d")), (std::vector{36}));
    // Read last, to show that the overrides changed copies and left the buttons of '#a' alone.
    EXPECT_EQ(buttonWidths(*skin->getToolBarSkin(U"#a")), (std::vector{44, 44, 44}));
}

TEST(SkinReading, ScrollBarsAndTheirButtons)
{
    const ZRSkinRef skin =
        skinOf("<scroll id='s' location='Title' autohide='true' show-page-numbers='false'><hbody frame=" + kWide +
               "/>" + "<leftbutton id='left' normal=" + kWide + " pressed=" + kNarrow +
               "><border widths='1,2,3,4'/><size minvalue='500,500'/></leftbutton>" +
               "<rightbutton base='#left' normal=" + kNarrow + "/><upbutton normal='missing.png'/></scroll>");
    const ZRScrollSkinRef scroll = skin->getScrollSkin(U"#s");
    EXPECT_EQ(scroll->_location, ZRScrollSkin::Location::Title);
    EXPECT_TRUE(scroll->_autohide && !scroll->_showPageNumbers && scroll->_hFrameImage);
    EXPECT_FALSE(scroll->_upButton || scroll->_hSliderImage);
    // The size comes from the picture and the borders, 44 + 1 + 3 by 48 + 2 + 4, and the minimum
    // of 500 in the XML does not count. The right button inherits the borders but has the narrow
    // picture: 36 + 4 = 40.
    EXPECT_EQ(scroll->_leftButton->getMinSize(), (Point{48, 54}));
    EXPECT_EQ(scroll->_rightButton->getMinSize(), (Point{40, 54}));
    // Borders come from the base, but pictures do not.
    EXPECT_FALSE(scroll->_rightButton->_pressedImage);
}

TEST(SkinReading, ChineseHasItsOwnFace)
{
    const ZRSkinRef skin = skinOf("<part id='a'><text face='Arial'/></part><part id='b' pos='1,1'/>");
    // Set after the skin is opened but before its items are asked for, which is when they are
    // read. Even an explicit face gives way to the Chinese one.
    interfaceLanguage = U"zh";
    EXPECT_EQ(utf8(skin->getRectSkin(U"#a")->getFontFace()), "AR PL New Sung");
    EXPECT_EQ(utf8(skin->getRectSkin(U"#b")->getFontFace()), "AR PL New Sung");
    // The language is a global, so it is reset for the tests that follow. The checks above are not
    // fatal, so this line is reached even when they fail.
    interfaceLanguage.clear();
}

TEST(SkinFile, EveryNameGivesAnItem)
{
    const ZRSkinRef skin = openDefaultSkin(String8(builtInSkinXml));
    EXPECT_TRUE(skin->hasItem(U"#main") && skin->hasItem(U"/ZRQSkin/menu[2]/title"));
    // hasItem() tells whether the skin really has the item, while the getters below give something
    // for unknown names too.
    for (const Char32* name : {U"#main-rotated", U"#", U"/ZRQSkin/menu[3]", U"/ZRQSkin/-rotated"})
        EXPECT_FALSE(skin->hasItem(name)) << utf8(name);
    EXPECT_EQ(skin->getWindowSkin(U"#none"), skin->getWindowSkin(U"#main")); // or the window would be invisible
    // For the bare root or an empty name the item has no borders, and the client area is the whole
    // window.
    for (const Char32* name : {U"/ZRQSkin/", U""})
        EXPECT_EQ(skin->getWindowSkin(name)->getClientRect({0, 0, 60, 80}), (Rect{0, 0, 60, 80})) << utf8(name);
    EXPECT_EQ(skin->getMenuSkin(U"#main"), skin->getMenuSkin(U"#main"));
}

TEST(SkinFile, BuiltInSkin)
{
    const ZRSkinRef skin = openDefaultSkin(String8(builtInSkinXml));
    const ZRMenuSkinRef main = skin->getMenuSkin(U"#main");
    EXPECT_EQ(main->getClientRect({0, 0, 100, 100}), (Rect{32, 8, 92, 92}));
    // The reverse of getClientRect(): a client area of 60 x 84 plus borders of 32 + 8 and 8 + 8
    // makes 100 x 100.
    EXPECT_EQ(main->getWindowSize({60, 84}), (Point{100, 100}));

    const ZRMenuSkinRef settings = skin->getMenuSkin(U"#settings");
    EXPECT_EQ(settings->getTitleRect({0, 0, 100, 100}), (Rect{8, 8, 92, 48}));
    EXPECT_EQ(settings->getTitleSkin()->getFontSize(), 28);
    EXPECT_EQ(settings->getItemShortcutSkin()->getBackgroundIcons()->first()->_image->imageWidth(), 36);
    EXPECT_FALSE(skin->openStream(U"keymaps.ini"));
}

TEST(SkinFile, TellsWhyItDoesNotOpen)
{
    const TemporaryDirectory folder;
    // Each case gets one step further: no archive, an archive without the description, and a
    // description that is not XML.
    const std::pair<std::string, const char*> cases[] = {
        {"no archive", "specified archive or directory not found"},
        {makeZip({{"other.xml", skinXml("")}}), "zrqskin.xml not found"},
        {makeZip({{"zrqskin.xml", "no XML at all"}}), "error while parsing zrqskin.xml"},
    };
    for (const auto& [bytes, cause] : cases) {
        // A new log for each case, so that the message of an earlier one cannot satisfy the check.
        const RecordingLog log;
        writeFile(folder.file("a.zrqskin"), bytes);
        EXPECT_FALSE(openSkin(text32(folder.file("a.zrqskin"))));
        EXPECT_TRUE(log.has(std::string("ERROR cannot open skin: ") + cause)) << cause;
    }
    EXPECT_FALSE(openSkin(text32(folder.file("missing"))));
    EXPECT_FALSE(openDefaultSkin(String8()));
}

TEST(SkinFile, SurvivesEveryDamagedByte)
{
    // The menu names itself as its base and the picture is cut to 80 bytes, so even the undamaged
    // skin takes the reader through awkward input.
    const std::string xml =
        skinXml("<menu id='m' base='#m'><item pos='1,2%'><background image='a.png'/></item></menu>");
    const std::string sound = makeZip({{"zrqskin.xml", xml, 0}, {"a.png", somePng().substr(0, 80), 0}});
    const TemporaryDirectory folder;
    int opened = 0;
    // Damages one byte at a time in a new copy. XOR with 0x55 flips four bits, so the byte is sure
    // to change. Opening may fail, but a skin that does open must still give its menu.
    for (size_t i = 0; i < sound.size(); ++i) {
        std::string damaged = sound;
        damaged[i] ^= 0x55;
        writeFile(folder.file("a.zrqskin"), damaged);
        if (const ZRSkinRef skin = openSkin(text32(folder.file("a.zrqskin")))) {
            EXPECT_TRUE(skin->getMenuSkin(U"#m"));
            ++opened;
        }
    }
    // Were no damaged archive to open, the check inside the loop would not have run even once.
    EXPECT_GT(opened, 0);
}

TEST(SkinFile, AFolderGivesOnlyItsOwnFiles)
{
    const TemporaryDirectory folder;
    std::filesystem::create_directories(folder.file("skin/more"));
    writeFile(folder.file("skin/zrqskin.xml"), skinXml(""));
    for (const char* name : {"outside.png", "skin/more/in..side.png"})
        writeFile(folder.file(name), somePng());

    const ZRSkinRef skin = openSkin(text32(folder.file("skin")));
    // Two dots within a file name are allowed; it is ".." as a step in the path that is refused.
    ASSERT_TRUE(skin->getImage(U"more/in..side.png"));
    // The outside picture does exist, so a null result means that the path was refused. A folder
    // and an empty name give no picture either.
    for (const std::string& name : {std::string("../outside.png"), std::string("more/../../outside.png"),
                                    folder.file("outside.png"), std::string("more"), std::string()})
        EXPECT_FALSE(skin->getImage(text32(name))) << name;
}

TEST(SkinFile, RemembersAMissingImageUntilTheCacheIsCleared)
{
    const TemporaryDirectory folder;
    writeFile(folder.file("zrqskin.xml"), skinXml(""));
    const ZRSkinRef skin = openSkin(text32(folder.path()));
    EXPECT_FALSE(skin->getImage(U"late.png"));
    writeFile(folder.file("late.png"), somePng());
    // The failed lookup is cached like a found picture, so the new file goes unnoticed until the
    // cache is cleared.
    EXPECT_FALSE(skin->getImage(U"late.png"));
    skin->clearImageCache();
    EXPECT_TRUE(skin->getImage(U"late.png"));
}

TEST(SkinCache, DropsTheLeastRecentlyUsed)
{
    ZRSkinCache<int> cache(2);
    int made = 0;
    std::vector<int> given;
    // With room for two, 'c' pushes out 'b', because 'a' was asked for again in between. 'a' is
    // thus still 1, and 'b' has to be made anew as 4. The function runs only when a name is not in
    // the cache.
    for (const Char32* name : {U"a", U"b", U"a", U"c", U"a", U"b"})
        given.push_back(cache.get(name, [&] { return ++made; }));
    EXPECT_EQ(given, (std::vector{1, 2, 1, 3, 1, 4}));
}

TEST(SkinList, ListsSkinsAndNothingElse)
{
    const TemporaryDirectory folder;
    ZRSkinList list;
    // An empty folder name counts as success and adds nothing, whereas a missing folder or one
    // without skins is a failure.
    EXPECT_TRUE(list.scanDirectory(nullptr, String32()));
    EXPECT_FALSE(list.scanDirectory(nullptr, text32(folder.file("missing"))));
    writeFile(folder.file("notes.txt"), "x");
    EXPECT_FALSE(list.scanDirectory(nullptr, text32(folder.path())));

    const RecordingLog log;
    writeFile(folder.file("a.zrqskin"), makeZip({{"zrqskin.xml", skinXml("")}}));
    EXPECT_TRUE(list.scanDirectory("flash", text32(folder.path())));
    // The same folder without a prefix and with a closing slash. Scans add to the list, so the one
    // file is now in it twice, as "flash_a" and as "a".
    EXPECT_TRUE(list.scanDirectory(nullptr, text32(folder.path() + "/")));
    EXPECT_TRUE(log.has("INFO 1 items found in skin directory"));
    EXPECT_EQ(list.length(), 2);
    // The prefix is joined with '_' in the name and with ':' in the label, and the search goes by
    // name.
    EXPECT_FALSE(list.findByName(U"flash:a"));
    ASSERT_TRUE(list.findByName(U"flash_a") && list.findByName(U"a"));
    EXPECT_EQ(utf8(list.findByName(U"flash_a")->getLabel()), "flash:a");
    EXPECT_EQ(utf8(list.findByName(U"flash_a")->getPath()), folder.file("a.zrqskin"));
    EXPECT_TRUE(list.findByName(U"a")->openSkin());
}
