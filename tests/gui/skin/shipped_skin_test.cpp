// The skin and the key maps that the build makes hold all that the windows ask for by name.
#include <gtest/gtest.h>

#include "gui/key_accelerators.h"
#include "gui/skin/skin_file.h"
#include "support/data_files.h"
#include "support/recording_log.h"
#include "support/texts.h"

namespace {

constexpr int kSmallestTarget = 94; // for a finger

// A missing picture gives the default Point instead of a null access, so a caller that compares
// sizes reports it as a wrong size.
Point sizeOf(const ImageSourceRef& image)
{
    return image ? Point{image->imageWidth(), image->imageHeight()} : Point();
}

// The shorter side decides, so a picture of 200 x 93 fails. The pressed picture must have exactly
// the size of the normal one, which also turns down a button that has no pressed picture.
bool canBeTapped(const ZRButtonSkinRef& button)
{
    const Point size = button ? sizeOf(button->_normalImage) : Point();
    return std::min(size.x, size.y) >= kSmallestTarget && sizeOf(button->_pressedImage) == size;
}

// The tap checks stand before the disabled pictures because they end the chain at a null button,
// whose fields must not be read.
bool canBePaged(const ZRScrollSkinRef& scroll)
{
    return scroll && canBeTapped(scroll->_leftButton) && canBeTapped(scroll->_rightButton) &&
           scroll->_leftButton->_disabledImage && scroll->_rightButton->_disabledImage &&
           scroll->getMinSize().y >= kSmallestTarget;
}

class ShippedSkin : public testing::Test {
protected:
    // A fatal failure here makes GoogleTest skip the test body, so the tests can use skin without
    // a null check of their own.
    void SetUp() override { ASSERT_TRUE(skin); }

    const ZRSkinRef skin = openSkin(text32(dataFile("skins/touch.zrqskin")));
};

} // namespace

TEST_F(ShippedSkin, HasBothNames)
{
    // Both archives must be the same byte for byte, so what the other tests find in the touch skin
    // holds for the classic one too.
    EXPECT_EQ(readFile(dataFile("skins/classic.zrqskin")), readFile(dataFile("skins/touch.zrqskin")));
    EXPECT_TRUE(skin->openStream(U"icons-licence.txt"));
}

TEST_F(ShippedSkin, FullScreenMenusCanBeWorkedByTouch)
{
    for (const std::string id : {"#main", "#touch-toc", "#bookmarks", "#recent-books", "#settings"}) {
        // The rotated form shows 8 rows in place of 11; the other checks are the same for both
        // forms.
        for (const auto& [name, rows] : {std::pair(id, 11), std::pair(id + "-rotated", 8)}) {
            SCOPED_TRACE(name);
            const ZRMenuSkinRef menu = skin->getMenuSkin(text32(name));
            // Fatal, because the title and client parts are dereferenced further down.
            ASSERT_TRUE(menu->_fullscreen && menu->getTitleSkin() && menu->getClientSkin());
            EXPECT_FALSE(menu->_showShortcuts);
            EXPECT_EQ(bool(menu->getStatusSkin()), id != "#touch-toc"); // which has no hint to show
            EXPECT_EQ(menu->_minItemCount, rows);
            EXPECT_EQ(menu->getBorderWidths(), Rect());
            EXPECT_EQ(menu->getTitleSize(), (Point{0, 120}));
            EXPECT_EQ(menu->getSeparatorSkin()->getMinSize().y, 1);
            EXPECT_TRUE(canBeTapped(menu->_closeButtonSkin));
            EXPECT_TRUE(canBePaged(menu->_scrollSkin));
            // The fields are read here rather than the getters: getSelItemSkin() gives an item
            // even for a menu that defines none, which would hide a part that is absent from the
            // skin.
            for (const ZRRectSkinRef& part :
                 {menu->_titleSkin, menu->_clientSkin, menu->_itemSkin, menu->_selItemSkin}) {
                // A part without a background also reports white, so the colour alone proves
                // nothing. The icon list shows that a background was really given.
                EXPECT_TRUE(part->getBackgroundIcons() && part->getBackgroundColor() == 0xFFFFFF);
                EXPECT_EQ(utf8(part->getFontFace()), "DejaVu Sans");
                EXPECT_TRUE(part->getTextAlign() & kSkinEllipsis);
            }
        }
    }
    EXPECT_EQ(skin->getMenuSkin(U"#main")->getValueSkin()->getTextHAlign(), kSkinHAlignRight);
    EXPECT_EQ(skin->getMenuSkin(U"#bookmarks")->getValueSkin()->getTextHAlign(), kSkinHAlignLeft);
}

TEST_F(ShippedSkin, OtherWindowsHaveTheirParts)
{
    const ZRMenuSkinRef zones = skin->getMenuSkin(U"#tapSettings");
    EXPECT_TRUE(zones->_fullscreen && canBeTapped(zones->_closeButtonSkin) && zones->getItemSkin()->getWordWrap());
    EXPECT_TRUE(!zones->_scrollSkin && zones->_minItemCount == -1);

    const ZRMenuSkinRef toc = skin->getMenuSkin(U"#toc");
    EXPECT_TRUE(toc->getStatusSkin() && toc->getStatusSkin()->getWordWrap() && toc->getInputSkin());

    for (const Char32* name : {U"#dialog", U"#dict", U"#dict-list", U"#vkeyboard"})
        EXPECT_TRUE(skin->getWindowSkin(name)->_titleSkin && skin->getWindowSkin(name)->_clientSkin) << utf8(name);
    EXPECT_TRUE(canBeTapped(skin->getWindowSkin(U"#dialog")->_closeButtonSkin));
    EXPECT_TRUE(canBePaged(skin->getWindowSkin(U"#dialog")->_scrollSkin));
    EXPECT_TRUE(skin->getMenuSkin(U"#t9input")->_clientSkin && skin->getWindowSkin(U"#cite-dialog")->_clientSkin);
    EXPECT_TRUE(skin->getScrollSkin(U"#progress")->_hFrameImage && skin->getScrollSkin(U"#progress")->_hSliderImage);
}

TEST_F(ShippedSkin, TheDictionaryListFillsItsHalfOfTheSmallerPanel)
{
    for (const auto& [name, screenHeight] : {std::pair(U"#dict-list", 1448), std::pair(U"#dict-list-rotated", 1072)}) {
        const ZRMenuSkinRef list = skin->getMenuSkin(name);
        // Half of the screen height less 30: 1448 gives a window 694 high, and 1072 gives one 506
        // high.
        const Rect window{0, 0, 1072, screenHeight / 2 - 30};
        // Whole-number arithmetic, so the multiplication has to come first. An item 50 high gives
        // 50 * 3 / 4 + 1 = 38, while 3 / 4 on its own would be 0.
        const int rowPitch = list->getItemSkin()->getMinSize().y * 3 / 4 + 1;
        EXPECT_FALSE(list->_fullscreen);
        // The list and the #dict window must leave the same client area in the same window.
        EXPECT_EQ(list->getClientRect(window), skin->getWindowSkin(U"#dict")->getClientRect(window));
        // The division rounds down, so a row that would fit just in part is not counted. If the
        // item height or the borders change in the skin, the row count there has to change with
        // them.
        EXPECT_EQ(list->_minItemCount, list->getClientRect(window).height() / rowPitch);
        EXPECT_EQ(list->_maxItemCount, list->_minItemCount);
    }
}

TEST_F(ShippedSkin, ToolbarsHaveAButtonForEveryCommand)
{
    KeyAcceleratorTableList tables;
    // The key names come from the build's keydefs.ini and the bindings from the skin's own
    // keymaps.ini. Both raw pointers belong to temporaries that die with this statement, so the
    // tables must have finished reading by then.
    ASSERT_TRUE(tables.openFromStreams(streamOf(readFile(dataFile("keymaps/keydefs.ini"))).get(),
                                       skin->openStream(U"keymaps.ini").get()));
    // The commands stand in button order, since entry i of the table is compared with button i of
    // the bar.
    const std::pair<std::string, std::vector<int>> cases[] = {
        {"cite", {501, 509, 510, 504, 513, 512, 511, 500}},
        {"links", {106, 105, 500}},
    };
    for (const auto& [name, commands] : cases) {
        const ZRToolBarSkinRef bar = skin->getWindowSkin(text32("#" + name + "-dialog"))->_toolbar1Skin;
        const LVRef<KeyAcceleratorTable> table = tables.find(text32(name + "-toolbar"));
        ASSERT_TRUE(bar && table);
        // Fatal, as is the check of rects below, because the loop uses one index for the table,
        // the commands and the rectangles.
        ASSERT_EQ(table->count(), int(commands.size()));
        const std::vector<Rect> rects = bar->getButtonRects(bar->getRect({0, 0, 1072, 1448}));
        // A button that finds no room gets no rectangle, so equal counts mean that the whole bar
        // fits the panel.
        ASSERT_EQ(rects.size(), commands.size());
        for (int i = 0; i < table->count(); ++i) {
            const ZRButtonSkinRef button = bar->getButton(i);
            // The key of a toolbar entry is the button's number counted from 1: the third button
            // of "cite" must be {3, 0, 510, 0}.
            EXPECT_EQ((*table)[i], (KeyAccelerator{i + 1, 0, commands[size_t(i)], 0}));
            EXPECT_TRUE(canBeTapped(button));
            // Buttons at the edge are cut to the room left, so a rectangle of the picture's own
            // size shows that nothing was cut off.
            EXPECT_EQ((Point{rects[size_t(i)].width(), rects[size_t(i)].height()}), sizeOf(button->_normalImage));
            // The selected and disabled pictures are required for "links" alone; for "cite" the
            // first operand already makes this true.
            EXPECT_TRUE(name != "links" || (button->_selectedImage && button->_disabledImage));
        }
    }
}

TEST_F(ShippedSkin, HasThePicturesThatAreAskedForByName)
{
    std::vector<std::pair<std::string, Point>> pictures = {
        {"zrq_wait_icon", {240, 160}},      {"standby", {96, 96}},
        {"zrq_logo_screen", {1072, 1448}},  {"zrq_logo_screen_landscape", {1448, 1072}},
        {"zrq_dict_tools", {576, 96}},      {"zrq_qv_quickmenu", {720, 720}},
        {"zrq_option_font_size", {96, 96}}, {"zrq_option_orientation", {96, 96}},
    };
    // Adds a plain and a "_tap" picture for each of these names, 16 on top of the 8 above.
    for (const std::string name :
         {"home", "toc", "bookmarks", "bookmarks_alt", "dictionary", "search", "rotate", "settings"}) {
        pictures.push_back({"icon_" + name, {128, 128}});
        pictures.push_back({"icon_" + name + "_tap", {128, 128}});
    }
    for (const auto& [name, size] : pictures)
        EXPECT_EQ(sizeOf(skin->getImage(text32(name + ".png"))), size) << name;
}

TEST(ShippedKeyMaps, BindEveryWindowsKeys)
{
    // Has to exist before the tables are opened, or their warnings would go unrecorded.
    const RecordingLog log(ZRLog::WARN);
    KeyAcceleratorTableList tables;
    ASSERT_TRUE(tables.openFromFiles(dataFile("keymaps/keydefs.ini").c_str(), dataFile("keymaps/keymaps.ini").c_str()));
    EXPECT_EQ(log.lines(), std::vector<std::string>());

    // With the last line of each table, which is the one that gets lost.
    const std::pair<const char*, std::vector<KeyAccelerator>> cases[] = {
        {"main", {{24, 1, 6221, 10}, {106, 1, 6222, 10}, {352, 0, 6201}, {352, 1, 202}, {158, 0, 201}, {'2', 0, 231}}},
        {"menu", {{103, 0, 528}, {108, 0, 527}, {25, 0, 529}, {352, 0, 531}, {352, 1, 501}, {'9', 0, 513}}},
        {"bookmarks", {{24, 0, 530}, {352, 1, 532}, {158, 0, 500}, {158, 1, 228}, {'0', 0, 504}, {'9', 1, 523}}},
        {"dialog", {{103, 0, 503}, {106, 0, 502}, {352, 0, 501}, {158, 1, 526}, {'9', 0, 513}}},
        {"browse", {{105, 0, 102}, {407, 0, 103}, {352, 0, 500}, {'3', 0, 219}}},
        {"dict", {{105, 0, 6210}, {106, 0, 6211}, {103, 0, 6212}, {108, 0, 6213}, {158, 0, 500}}},
        {"cite", {{24, 0, 509}, {25, 0, 510}, {108, 0, 504}, {103, 0, 513}, {106, 0, 512}, {158, 0, 500}}},
        {"vkeyboard", {{24, 0, 503}, {158, 1, 526}, {'9', 0, 513}}},
        {"txkeyboard", {{407, 0, 502}, {352, 0, 501}, {'9', 0, 513}}},
    };
    for (const auto& [name, bindings] : cases) {
        const LVRef<KeyAcceleratorTable> table = tables.find(name);
        ASSERT_TRUE(table) << name;
        for (const KeyAccelerator& binding : bindings) {
            // The lookup needs the flags as well as the key, because one key can be bound twice:
            // in "main", 352 gives 6201 with flags 0 and 202 with flags 1. The comparison then
            // covers the command and the last number too.
            const KeyAccelerator* found = table->find(binding.key, binding.flags);
            EXPECT_TRUE(found && *found == binding) << name << ", key " << binding.key;
        }
    }
    // The way back, from a command to its key. Key 24 also stands above with flags 1 and command
    // 6221, so it carries more than one binding.
    EXPECT_EQ(tables.find("main")->findCommand(102, 0)->key, 24);
    EXPECT_EQ(tables.find("main")->findCommand(103, 0)->key, 25);
}
