// What the settings menu offers, group by group. The numbers are the ids of the menus.
#include <array>
#include <numeric>

#include "app/commands.h"
#include "app/device_features.h"
#include "app/font_sizes.h"
#include "app/settings/font_menus.h"
#include "app/settings/font_sample.h"
#include "app/settings/settings_items.h"
#include "app/settings/settings_menu.h"
#include "app/settings/style_menus.h"
#include "app/settings/tap_zone_settings.h"
#include "app/settings/value_tables.h"
#include "app/tap_actions.h"
#include "core/setting_keys.h"
#include "core/translation/translator.h"
#include "dom/cache/cache_directory.h"
#include "gui/tap_zones.h"
#include "style/language/hyphenation_manager.h"

using namespace Setting;
using namespace Values;

namespace {

// Builds the tree of the settings: up to six groups, filled with menus that are tied to
// properties. A row is described by a Node, which addMenu turns into a menu, ties to its property
// and fills with values; other helpers wrap addMenu for typefaces and stepping, or add menus made
// elsewhere. The properties are reached through the root, which must have them before buildTree
// runs. The device, the skins, the dictionaries and the document cache decide which optional rows
// appear.
constexpr int kFirstStyleMenuId = 384;

// Whole sizes from 8 to 100, both ends included: 100 - 8 + 1 = 93 entries. They are computed at
// compile time, and the menu's maker gets a span over this array, which lasts as long as the
// program.
constexpr auto kStatusFontSizes = [] {
    constexpr int kSmallest = 8;
    constexpr int kLargest = 100;
    std::array<int, kLargest - kSmallest + 1> sizes{};
    std::iota(sizes.begin(), sizes.end(), kSmallest);
    return sizes;
}();

// -- the kinds of nodes -----------------------------------------------------------------------------------------------

struct Node {
    // Not unique: the four rows for tap zone sizes share 361, so a menu can't be told by its id
    // alone.
    int id;
    const char* label; // not translated yet
    const char* icon;
    // Null for a menu that only holds other menus; it is then not tied to a property.
    const char* key = nullptr;
    // A function rather than a table, so the labels are made when the menu is built and the nodes
    // themselves can be constexpr. Null where the rows come from elsewhere, as with typefaces and
    // sub-menus.
    ValueTableMaker values = nullptr;
};

// The menu must already hang below a root with properties attached. Rows built with this share the
// root's store, so what one writes another can read.
const PropsHandle& settingsOf(ZRMenu& menu)
{
    return menu.getRootPropsMenu()->getProps();
}

bool hasTouchPanel(const ZRMenu& menu)
{
    return menu.getWindowManager()->currentScreen()->isTouchSupported();
}

// Label and description come in untranslated, only marked by N_ at the call, and are translated
// here.
ZRMenu& addGroup(ZRMenu& root, int id, const char* label, const char* description)
{
    return addSettingsSubMenu(
        std::make_unique<ZRSettingsGroupMenu>(root, id, translateToString32(label), translateToString32(description)));
}

ZRMenu& addMenu(ZRMenu& parent, const Node& node)
{
    // The menu joins its parent first, which gives it the parent's keys and the skin of the
    // settings. Property and rows follow through the returned reference, since the pointer has
    // been given away.
    ZRMenu& menu = addSettingsSubMenu(std::make_unique<ZRMenu>(parent.getWindowManager(), &parent, node.id,
                                                               translateToString32(node.label),
                                                               MenuOptions{.imageName = node.icon}));
    if (node.key) {
        menu.setProps(settingsOf(parent));
        menu.setPropName(node.key);
    }
    if (node.values)
        fillMenuFromValueTable(menu, node.values());
    return menu;
}

void addMenus(ZRMenu& parent, std::span<const Node> nodes)
{
    for (const Node& node : nodes)
        addMenu(parent, node);
}

void addSteppingMenu(ZRMenu& parent, const Node& node)
{
    // Stepping is switched on after the menu is built and filled, so its node looks like any
    // other.
    addMenu(parent, node).setStepInPlace(true);
}

void addFontFaceMenu(ZRMenu& parent, const Node& node)
{
    // Typeface rows take their size from the parent's menu font; with none, 0 is passed on instead
    // of reading through an empty reference.
    const FontRef labelFont = parent.getMenuFont(false);
    addTypefaceItems(addMenu(parent, node), labelFont ? labelFont->fontSize() : 0);
}

void addFontSizeMenu(ZRMenu& parent, std::span<const int> sizes, const char* icon, const char* key)
{
    // The maker is given the property's key and the settings, so the finished menu goes straight
    // to addItem and not through addMenu.
    parent.addItem(createFontSizeMenu(parent.getWindowManager(), &parent, sizes, icon, settingsOf(parent), key));
}

// -- the groups -------------------------------------------------------------------------------------------------------

void addFontAndText(ZRMenu& root)
{
    ZRMenu& group = addGroup(root, 374, N_("Font & text"), N_("Font face, size, weight and spacing"));
    addFontFaceMenu(group, {301, N_("Font face"), "zrq_option_font_face", kFontFace});
    addFontSizeMenu(group, kBookFontSizes, "zrq_option_font_size", kFontSize);
    addMenu(group, {340, N_("Font weight"), "zrq_option_font_weight", kEmbolden, fontWeight});
    addMenu(group, {310, N_("Document embedded fonts"), "zrq_option_embedded_fonts", kEmbeddedFonts, onOff});
    addSteppingMenu(group,
                    {307, N_("Line spacing"), "zrq_option_format_interline_space", kInterlineSpace, lineSpacing});
    // Reads the same properties that the menus above write, so the sample follows their choices
    // without being told.
    group.addItem(std::make_unique<ZRSettingsFontSample>(&group, root.getProps()));
}

void addPageLayout(ZRMenu& root)
{
    ZRMenu& group = addGroup(root, 375, N_("Page layout"), N_("Margins, hyphenation and footnotes"));
    // ZRHyphenationMenu goes through the dictionary list in its constructor, so without a list the
    // menu can't be built and is left out.
    if (HyphenationManager::dictionaryList())
        addSettingsSubMenu(std::make_unique<ZRHyphenationMenu>(group, 338));

    // Has no key: it only groups the four margins, which share one table of values but store under
    // separate keys.
    ZRMenu& sides = addMenu(group, {333, N_("Page margins"), "zrq_option_margins"});
    addSteppingMenu(sides, {334, N_("Top margin"), "zrq_option_margins_top", kMarginTop, margins});
    addSteppingMenu(sides, {337, N_("Bottom margin"), "zrq_option_margins_bottom", kMarginBottom, margins});
    addSteppingMenu(sides, {335, N_("Left margin"), "zrq_option_margins_left", kMarginLeft, margins});
    addSteppingMenu(sides, {336, N_("Right margin"), "zrq_option_margins_right", kMarginRight, margins});

    addMenu(group, {326, N_("Footnotes at page bottom"), "zrq_option_page_footnotes", kFootnotes, onOff});
}

void addStatusLineSettings(ZRMenu& group)
{
    // One more entry here is all a new row needs, as addMenus does the rest. The three frontlight
    // rows have no icon.
    static constexpr Node kRows[] = {
        {359, N_("Font weight"), "zrq_option_status_font_weight", kHeaderEmbolden, statusWeight},
        {315, N_("Time format"), "zrq_option_status_time_format", kClockFormat, timeFormat},
        {316, N_("Show time"), "zrq_option_status_show_time", kShowClock, onOff},
        {317, N_("Show title"), "zrq_option_status_show_title", kShowTitle, onOff},
        {318, N_("Show battery"), "zrq_option_status_show_battery", kShowBattery, onOff},
        {319, N_("Show battery percent"), "zrq_option_status_battery_percent", kBatteryPercent, onOff},
        {370, N_("Show frontlight icon"), nullptr, kShowFrontLight, onOff},
        {371, N_("Show frontlight brightness"), nullptr, kShowBrightness, onOff},
        {372, N_("Show frontlight temperature (%)"), nullptr, kShowTemperature, onOff},
        {320, N_("Show position percent"), "zrq_option_status_pos_percent", kShowPercent, onOff},
        {321, N_("Show page count"), "zrq_option_status_page_count", kShowPageCount, onOff},
        {357, N_("Show page count till chapter end"), "zrq_option_status_chapter_end", kShowChapterRemains, onOff},
        {322, N_("Show page number"), "zrq_option_status_page_number", kShowPageNumber, onOff},
        {358, N_("Show chapter marks"), "zrq_option_status_chapter_marks", kChapterMarks, onOff},
    };
    ZRMenu& menu = addMenu(group, {312, N_("Status line settings"), "zrq_option_status"});
    // The status line has a face and size apart from the book's: kHeaderFontFace here against
    // kFontFace in addFontAndText, and sizes from 8 to 100 instead of kBookFontSizes.
    addFontFaceMenu(menu, {381, N_("Font face"), "zrq_option_status_font_face", kHeaderFontFace});
    addFontSizeMenu(menu, kStatusFontSizes, "zrq_option_status_font_size", kHeaderFontSize);
    addMenus(menu, kRows);
}

void addScreenAndSleep(ZRMenu& root)
{
    static constexpr Node kRows[] = {
        {331, N_("Landscape pages"), "zrq_option_display_landscape", kLandscapePages, landscapePages},
        {311, N_("Inverse display"), "zrq_option_display_inverse", kInverse, inverse},
        {313, N_("Highlight bookmarks"), "zrq_option_display_bm_highlight", kHighlightBookmarks, bookmarkHighlight},
        {341, N_("Display update mode"), "zrq_option_display_update_mode", kFullUpdateInterval, updateMode},
    };
    ZRGUIWindowManager* wm = root.getWindowManager();
    ZRMenu& group = addGroup(root, 376, N_("Screen & sleep"), N_("Refresh, orientation and status line"));
    addMenu(group, {314, N_("Status line"), "zrq_option_page_status", kStatusLine, statusLine});
    addStatusLineSettings(group);
    group.addItem(createOrientationMenu(wm, &group, root.getProps()));
    addMenus(group, kRows);
    if (hasTouchPanel(root))
        addMenu(group, {362, N_("Standby"), "zrq_option_display_standby", kStandbyMinutes, standby});
    // With a single skin there is nothing to choose, so the menu appears from two on.
    if (wm->getSkinList().length() > 1)
        addSettingsSubMenu(std::make_unique<ZRSkinSelectMenu>(wm, &group, root.getProps()));
}

void addTouchControls(ZRMenu& group)
{
    static constexpr Node kRows[] = {
        {361, N_("Height of the upper tap zone"), "zrq_option_tap_zone_upper_height", Setting::kTapZoneUpperHeight,
         tapZoneSize},
        {361, N_("Height of the middle tap zone"), "zrq_option_tap_zone_mid_height", Setting::kTapZoneMiddleHeight,
         tapZoneSize},
        {361, N_("Width of the left tap zone"), "zrq_option_tap_zone_left_width", Setting::kTapZoneLeftWidth,
         tapZoneSize},
        {361, N_("Width of the middle tap zone"), "zrq_option_tap_zone_mid_width", Setting::kTapZoneMiddleWidth,
         tapZoneSize},
        {363, N_("Page Turn Swipes"), "zrq_option_ctrl_page_turn_swipes", kSwipeTurnsPage, onOff},
        {364, N_("Front Light Swipes"), "zrq_option_ctrl_front_light_swipes", kSwipeChangesLight, frontLightSwipes},
        {365, N_("Pinch zoom"), "zrq_option_ctrl_pinch_zoom", kPinchZooms, onOff},
    };
    // Short and long taps get the same kind of menu; the key prefix keeps their stored actions
    // apart.
    const auto addTapZones = [&group](const char* label, const char* keyPrefix) {
        addSettingsSubMenu(std::make_unique<ZRTapZoneSettingsMenuItem>(group, settingsOf(group),
                                                                       translateToString32(label), keyPrefix));
    };
    addTapZones(N_("Tap action"), kTapActionPrefix);
    addTapZones(N_("Long tap action"), kLongTapActionPrefix);
    addMenus(group, kRows);
}

void addControls(ZRMenu& root)
{
    // A device with neither would show an empty group. With only one of the two, the group holds
    // just the rows for that one: touch alone gives no rotation, a gyroscope alone no taps.
    if (!deviceHasGyroscope() && !hasTouchPanel(root))
        return;

    ZRMenu& group = addGroup(root, 382, N_("Controls"), N_("Buttons, taps and gestures"));
    if (deviceHasGyroscope()) {
        addMenu(group, {344, N_("Rotate"), "zrq_option_control_rotate", kRotateMode, rotate});
        addMenu(group, {345, N_("Page turn angle"), "zrq_option_control_turn", kRotateAngle, turnAngle});
    }
    if (hasTouchPanel(root))
        addTouchControls(group);
}

void addFontSettings(ZRMenu& group)
{
    ZRMenu& menu = addMenu(group, {379, N_("Font settings"), "zrq_option_font_settings"});
    addMenu(menu, {304, N_("Font antialiasing"), "zrq_option_font_antialiasing", kAntialiasing, antialiasing});
    addMenu(menu, {305, N_("Font hinting"), "zrq_option_font_hinting", kHinting, hinting});
    addMenu(menu, {328, N_("Font kerning"), "zrq_option_font_kerning", kKerning, onOff});
    addMenu(menu, {330, N_("Tracking"), "zrq_option_font_tracking", kTracking, tracking});
    addMenu(menu, {355, N_("Font Gamma"), "zrq_option_font_gamma", kGamma, fontGamma});
    // Offers typefaces in the same way as the book's font face but stores under kFallbackFace, so
    // the two are chosen independently.
    addFontFaceMenu(menu, {302, N_("Fallback font face"), "zrq_option_font_fallback_face", kFallbackFace});
}

void addFormattingSettings(ZRMenu& group)
{
    static constexpr Node kText[] = {
        {332, N_("Preformatted text"), "zrq_option_format_pre", kPreformattedText, onOff},
        {324, N_("Space condensing percent"), "zrq_option_format_space_condens", kSpaceCondensing, spaceCondensing},
        {325, N_("Space expanding percent"), "zrq_option_format_space_expand", kSpaceExpanding, spaceExpanding},
        {343, N_("Floating punctuation"), "zrq_option_format_floating_punct", kFloatingPunctuation, onOff},
    };
    static constexpr Node kImages[] = {
        {351, N_("Block image scaling mode"), "zrq_option_scaling_block_mode", kBlockZoomMode, scalingMode},
        {352, N_("Block image max zoom"), "zrq_option_scaling_block_max_zoom", kBlockZoomScale, maxZoom},
        {353, N_("Inline image scaling mode"), "zrq_option_scaling_inline_mode", kInlineZoomMode, scalingMode},
        {354, N_("Inline image max zoom"), "zrq_option_scaling_inline_max_zoom", kInlineZoomScale, maxZoom},
    };
    ZRMenu& menu = addMenu(group, {380, N_("Formatting settings"), "zrq_option_format"});
    addMenus(menu, kText);
    // Image scaling is created inside the formatting menu and filled in one step, so its rows lie
    // one level deeper than those of kText.
    addMenus(addMenu(menu, {350, N_("Image scaling"), "zrq_option_scaling"}), kImages);
}

void addAdvanced(ZRMenu& root)
{
    ZRMenu& group = addGroup(root, 377, N_("Advanced"), N_("Rendering, document styles and cache"));
    addFontSettings(group);
    addFormattingSettings(group);
    addMenu(group, {346, N_("Gray buffer depth (needs restart)"), "zrq_option_display_buffer_depth", kBufferDepth,
                    bufferDepth});
    addMenu(group,
            {366, N_("Custom system theme (needs restart)"), "zrq_option_custom_system_theme", kCustomTheme, onOff});
    if (usesLargeTouchSkin())
        addMenu(group,
                {367, N_("Use new TOC menu"), "zrq_option_use_new_touch_toc", "quorvel.toc.use_new_touch_toc", onOff});

    ZRMenu& styles = addMenu(group, {383, N_("Style settings"), "zrq_option_styles"});
    addMenu(styles, {309, N_("Document embedded styles"), "zrq_option_styles_embedded", kEmbeddedStyles, onOff});
    // The style menus are numbered from 384 on, just above 383, the highest id written out here.
    // Thirteen kinds of text with sixteen properties each take 13 * (1 + 16) = 221 ids, which run
    // to 604; a new fixed id must stay out of that range.
    addStyleMenus(styles, root.getProps(), kFirstStyleMenuId);

    // Checked once, while the tree is built: a cache opened later doesn't bring the row into a
    // menu that already exists.
    if (ldomDocCache::isOpen())
        group.addItem(std::make_unique<ZRClearCacheMenuItem>(&group));
}

void addAboutAndUpdates(ZRMenu& root)
{
    ZRMenu& group = addGroup(root, 378, N_("About & updates"), N_("Version and software updates"));
    // Puts in the default before the menu is tied to the property, so that the row has a value to
    // show when nothing was stored yet. An earlier choice is left alone.
    root.getProps()->putTextIfAbsent8(kOtaAutoCheck, "1");
    addMenu(group, {369, N_("Check for updates automatically"), nullptr, kOtaAutoCheck, onOff});
    group.addItem(std::make_unique<ZROTAUpdateMenuItem>(&group));
    group.addItem(std::make_unique<ZRVersionMenuItem>(&group, 373));
}

} // namespace

// Runs once, from the constructor, after the properties are attached. The order of the calls is
// the order in which the groups are added, and a second run would add them all again.
void ZRSettingsMenu::buildTree()
{
    addFontAndText(*this);
    addPageLayout(*this);
    addScreenAndSleep(*this);
    addControls(*this);
    addAdvanced(*this);
    addAboutAndUpdates(*this);
}
