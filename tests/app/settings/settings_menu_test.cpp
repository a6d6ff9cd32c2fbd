// The tree of the settings: what it offers, and that each choice lands under its key.
#include "app/settings/settings_menu.h"

#include <set>

#include "app/commands.h"
#include "app/font_sizes.h"
#include "app/reader_fixture.h"
#include "app/settings/font_menus.h"
#include "app/settings/tap_zone_settings.h"
#include "app/settings/value_tables.h"
#include "app/tap_actions.h"
#include "core/setting_keys.h"
#include "dom/cache/cache_directory.h"
#include "gui/menu/menu_fixture.h"
#include "gui/screen_flags.h"
#include "style/language/hyph_method.h"
#include "style/language/text_language.h"

namespace {

// Goes depth first and puts each menu ahead of its submenus. Rows that lead to no submenu give
// null and are passed over.
void collectMenus(ZRMenu& menu, std::vector<ZRMenu*>& menus)
{
    menus.push_back(&menu);
    for (int i = 0; i < menu.itemCount(); ++i) {
        if (ZRMenu* subMenu = menu.itemAt(i)->asSubMenu())
            collectMenus(*subMenu, menus);
    }
}

// A menu that sets a value has a property name; mere groups have none and are dropped. The
// pointers belong to the tree under root, so they must not be used after it closes.
std::vector<ZRMenu*> valueMenusOf(ZRMenu& root)
{
    std::vector<ZRMenu*> menus;
    collectMenus(root, menus);
    std::erase_if(menus, [](const ZRMenu* menu) { return menu->getPropName().isEmpty(); });
    return menus;
}

// Compares the whole label and gives the first match, or -1 if there is none.
int rowOf(const ZRMenu& menu, const std::string& label)
{
    for (int i = 0; i < menu.itemCount(); ++i) {
        if (utf8(menu.itemAt(i)->getLabel()) == label)
            return i;
    }
    return -1;
}

class SettingsMenu : public MenuFixture {
protected:
    // The menu works on the fixture's own settings, so a choice can be read back through stored().
    ZRSettingsMenu& showSettings()
    {
        return show(std::make_unique<ZRSettingsMenu>(&wm, settings, ACMD_SAVE_SETTINGS, wm.getAccTables().find("menu"),
                                                     screen.getRect(), String32()));
    }

    // Pages on to each of the rows, and taps it.
    void tapThrough(std::initializer_list<const char*> labels)
    {
        for (const char* label : labels) {
            const int row = rowOf(*top(), label);
            // A failed assertion leaves just this method, and the calling test runs on.
            ASSERT_GE(row, 0) << label;
            // A menu may open on a later page, so the count of steps below has to start from the
            // first. With ten rows to a page, row 12 takes 12 / 10 = 1 step.
            top()->setCurPage(0);
            settle();
            for (int page = 0; page < row / top()->getPageSize(); ++page)
                tapNextSettingsPage();
            tapRow(row);
        }
    }

    // The substitute text tells a key that was never set from one stored with an empty value.
    std::string stored(const char* key) const { return utf8(settings->textOr(key, "(absent)")); }

    PropsHandle settings = createEmptyProps();
};

using SettingsInTheReader = ReaderFixture;

} // namespace

TEST_F(SettingsMenu, EveryValueIsStoredUnderAKeyOfItsOwn)
{
    std::set<std::string> keys;
    for (ZRMenu* menu : valueMenusOf(showSettings())) {
        const std::string key = menu->getPropName().data();
        SCOPED_TRACE(key);
        // insert() reports false for a key already met, which means two menus would overwrite each
        // other's choice.
        EXPECT_TRUE(keys.insert(key).second);
        EXPECT_GE(menu->itemCount(), 2);

        std::set<std::string> values;
        for (int row = 0; row < menu->itemCount(); ++row) {
            const std::string value = utf8(menu->itemAt(row)->getPropValue());
            EXPECT_TRUE(values.insert(value).second) << value;
            // Selects directly, without touch or paging, so menus deep in the tree need not be
            // opened.
            menu->onItemSelect(row, 0);
            ASSERT_EQ(utf8(menu->currentValue()), value);
        }
    }
    // The bound is 263. It guards against a walk that misses part of the tree, since the checks in
    // the loop would then pass unnoticed.
    EXPECT_GT(keys.size(), 13u * 16 + 55);
    // Choosing a value posts nothing by itself; the save command comes with leaving the menu.
    EXPECT_EQ(posted, Commands());
}

TEST_F(SettingsInTheReader, AChosenDictionaryHoldsForTheBookWhateverItsLanguage)
{
    openBook("a.html", "<html lang='en'><body><p>Text</p></body></html>");
    const struct {
        const char* row;
        const char* method; // of English text
    } steps[] = {
        {"German", "hyph-de.pattern"},
        {"[By the book's language]", "hyph-en-us.pattern"},
        {"[No Hyphenation]", "@none"},
        {"[By the book's language]", "hyph-en-us.pattern"},
    };
    // The book's language is chosen once after a fixed dictionary and once after none, so both
    // kinds of override have to be undone.
    for (const auto& step : steps) {
        SCOPED_TRACE(step.row);
        command(ACMD_SETTINGS_MENU);
        // Collected anew in each round, because the tree of the round before is closed by
        // NAV_DONE.
        const std::vector<ZRMenu*> menus = valueMenusOf(*topAs<ZRMenu>());
        // The first star gives the element found, the second the menu it points to; a menu with
        // this key must exist.
        ZRMenu& menu = **std::ranges::find_if(
            menus, [](const ZRMenu* one) { return one->getPropName() == Setting::kHyphenationDictionary; });
        menu.onItemSelect(rowOf(menu, step.row), 0);
        EXPECT_EQ(utf8(menu.getValueText()), step.row);
        command(ACMD_TOOLBAR_BUTTON, NAV_DONE);
        // Asks for English in each step, so the German patterns show that the choice overrides the
        // language of the text.
        EXPECT_EQ(utf8(TextLanguageManager::getConfigForLang(U"en")->hyphMethodInEffect().id()), step.method);
    }
}

TEST_F(SettingsMenu, ChoicesAreReachedByTouch)
{
    const struct {
        std::initializer_list<const char*> path;
        const char* key;
        const char* value;
    } cases[] = {
        {{"Font & text", "Font face", "DejaVu Sans"}, Setting::kFontFace, "DejaVu Sans"},
        {{"Font & text", "Font weight", "0.25 (Slightly heavier)"}, Setting::kEmbolden, "0.25"},
        {{"Page layout", "Page margins", "Left margin", "45"}, Setting::kMarginLeft, "45"},
        {{"Screen & sleep", "Skin", "classic"}, "app.skin.file", "classic"},
        {{"Advanced", "Font settings", "Font Gamma", "1.05"}, Setting::kGamma, "1.05"},
        {{"Advanced", "Style settings", "Title", "Font size", "Bigger (120%)"},
         "styles.title.font-size",
         "font-size: 120%"},
        {{"Advanced", "Style settings", "Title", "Font size", "-"}, "styles.title.font-size", ""},
        {{"Advanced", "Style settings", "Poem", "Font face", "DejaVu Sans"},
         "styles.poem.font-face",
         "font-family: DejaVu Sans"},
    };
    // The settings are kept from one case to the next. The "-" case thus finds the 120% stored
    // just before and has to replace it with an empty value.
    for (const auto& test : cases) {
        showSettings();
        tapThrough(test.path);
        EXPECT_EQ(stored(test.key), test.value);
        EXPECT_TRUE(panelIsUpToDate());
        tapDone();
        // Empties the list as it is compared, so the next case sees its own commands alone.
        EXPECT_EQ(std::exchange(posted, {}), (Commands{{ACMD_SAVE_SETTINGS, 0}}));
        // One tap on Done closes the nested menus together, down to the window that was there
        // before them.
        ASSERT_EQ(wm.getWindowCount(), 1);
    }
}

TEST_F(SettingsMenu, ClearingTheCacheKeepsWhatWasChangedBefore)
{
    const TemporaryDirectory cache;
    ASSERT_TRUE(ldomDocCache::openDirectory(text32(cache.path()), 1000));
    showSettings();
    // The directory is open just while the menu is built. The tap then has to post its command
    // without it.
    ldomDocCache::close();
    tapThrough({"Advanced", "Clear cache"});
    // The order matters: the save is queued ahead of the clearing, so changed settings are stored
    // before the cache is dealt with.
    EXPECT_EQ(posted, (Commands{{ACMD_SAVE_SETTINGS, 0}, {QV_CMD_CLEAR_CACHE, 0}}));
    EXPECT_EQ(wm.getWindowCount(), 1);
}

TEST_F(SettingsMenu, ComputedTablesHaveTheirValues)
{
    const struct {
        ValueTable table;
        size_t count;
        size_t index;
        const char* label;
        const char* value;
    } cases[] = {
        {Values::fontGamma(), 41, 14, "1.0", "1.0"},    {Values::fontGamma(), 41, 40, "11.0", "11.0"},
        {Values::margins(), 44, 42, "250", "250"},      {Values::tracking(), 21, 3, "15", "15"},
        {Values::lineSpacing(), 20, 18, "180%", "180"}, {Values::turnAngle(), 11, 10, "70°", "10"},
    };
    for (const auto& test : cases) {
        // Stops before the index is used on a table of the wrong length.
        ASSERT_EQ(test.table.size(), test.count) << test.label;
        // Label and stored value are compared apart, as they can differ: "180%" is stored as
        // "180", and "70°" as "10".
        EXPECT_EQ(utf8(test.table[test.index].label), test.label);
        EXPECT_EQ(utf8(test.table[test.index].value), test.value);
    }
}

TEST_F(SettingsMenu, WithoutTouchItIsWorkedByKeys)
{
    // Must be set before the menu is built, because the tree leaves out the tap zone menus for a
    // screen without touch.
    screen.touch = false;
    ZRSettingsMenu& menu = showSettings();
    // Opening the menu stores this one entry itself, and that must not count as a change by the
    // user.
    EXPECT_EQ(settings->entryCount(), 1);
    EXPECT_EQ(stored("zrq.ota.auto.check"), "1");
    EXPECT_FALSE(menu.propertiesChangedSinceSnapshot());
    EXPECT_EQ(menu.getStatusText().findChar(U'$'), -1);
    for (ZRMenu* values : valueMenusOf(menu))
        EXPECT_FALSE(values->getPropName().startsWithChars("app.tapzone."));

    for (const int code : {kDown, kDown, kOk, kUp, kOk, kDown, kDown, kOk, kBack})
        key(code);
    EXPECT_EQ(stored(Setting::kFootnotes), "0");
    key(kOk, KEY_FLAG_LONG_PRESS);
    // The whole run of keys, the long press included, posts a single save.
    EXPECT_EQ(posted, (Commands{{ACMD_SAVE_SETTINGS, 0}}));
}

TEST_F(SettingsMenu, ATouchedZoneGetsTheChosenAction)
{
    showSettings();
    tapThrough({"Controls", "Long tap action"});
    const auto* grid = dynamic_cast<ZRTapZoneSettings*>(top());
    ASSERT_TRUE(grid);

    // Zones count from 1, row by row: a point at the right of the top row is in zone 3, one at the
    // left of the bottom row in zone 7.
    for (const auto& [zone, point] : {std::pair(3, Point{1000, 200}), std::pair(7, Point{50, 1400})}) {
        tap(point);
        // The tap has opened the list of actions, now on top. The zone number serves as row here
        // merely to pick a different action for each zone.
        const String32 action = top()->itemAt(zone)->getPropValue();
        tapRow(zone);
        // The choice closes the list and returns to the same grid, which must then show the new
        // label.
        EXPECT_EQ(top(), grid);
        EXPECT_EQ(stored((kLongTapActionPrefix + std::to_string(zone)).c_str()), utf8(action));
        EXPECT_EQ(utf8(grid->zoneActionLabel(zone)), utf8(tapActionLabel(findTapZoneActionIndex(action))));
        EXPECT_TRUE(panelIsUpToDate());
        turnScreen();
        // The second turn restores the screen, so that the next point still falls into its zone.
        turnScreen();
    }
    tapBack();
    // The window underneath, the settings and "Controls" remain, so the next path starts from
    // "Controls".
    EXPECT_EQ(wm.getWindowCount(), 3);
    EXPECT_TRUE(panelIsUpToDate());

    tapThrough({"Tap action"});
    tap({500, 700});
    turnScreen();
    // The list of actions lies over the grid and must take the new size of the screen too.
    EXPECT_EQ(top()->getRect(), screen.getRect());
    wm.closeAllWindows(); // the actions go before their grid
}

TEST_F(SettingsMenu, WithoutAntialiasingAFullUpdateIsPendingWhileItIsOpen)
{
    // Stored before the menu is shown, as the flag is expected as soon as it opens.
    settings->putInt(Setting::kAntialiasing, 0);
    showSettings();
    EXPECT_TRUE(menuFullUpdatePending);
    tapBack();
    EXPECT_FALSE(menuFullUpdatePending);
}

TEST_F(SettingsMenu, SizesAndOrientationsOpenAlone)
{
    settings->putInt(Setting::kFontSize, 42);
    ZRMenu& sizes = show(createFontSizeMenu(&wm, nullptr, kBookFontSizes, "", settings, Setting::kFontSize));
    EXPECT_EQ(utf8(sizes.getValueText()), "42");
    // The menu opens with the current size, 42, hovered, so the row after it is 43.
    tapRow(sizes.getHoverIndex() + 1);
    EXPECT_EQ(stored(Setting::kFontSize), "43");

    show(createOrientationMenu(&wm, nullptr, settings));
    tapRow(3);
    EXPECT_EQ(stored("zrq.quorvel.orientation"), "3");
    // Each menu posts its own command once a choice is made, in the order they were used.
    EXPECT_EQ(posted, (Commands{{ACMD_FONT_SIZE_MENU, 0}, {ACMD_ORIENTATION_MENU, 0}}));
}

// Otherwise a row shows no value, and none of its choices is ticked.
TEST_F(SettingsInTheReader, EveryDefaultIsOneOfTheChoices)
{
    // These two are left out of the check, as are the style keys below.
    const std::set<std::string> setByTheDevice = {"app.skin.file", "zrq.quorvel.orientation"};
    command(ACMD_SETTINGS_MENU);
    for (ZRMenu* menu : valueMenusOf(*topAs<ZRMenu>())) {
        const String8& key = menu->getPropName();
        if (!key.startsWithChars(Setting::kStylesPrefix) && !setByTheDevice.contains(key.data())) {
            // An empty text means that the current value matches no row; the message names the key
            // and that value.
            EXPECT_FALSE(menu->getValueText().isEmpty()) << key.data() << '=' << utf8(menu->currentValue());
        }
    }
}
