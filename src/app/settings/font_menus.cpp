/*
 * Builds the menus of font size and page orientation and the rows of a typeface menu. A font row
 * keeps only a size and face names, and getFont() makes the font when it is first asked for, so a
 * long list opens without loading them all. The create functions give their menus a skin and keys
 * of their own, add the rows, and call reconfigure() last.
 */
#include "app/settings/font_menus.h"

#include "app/commands.h"
#include "app/settings/font_sample.h"
#include "app/settings/value_tables.h"
#include "core/log.h"
#include "core/setting_keys.h"
#include "core/text/string_convert.h"
#include "core/text/string_list.h"
#include "core/translation/translator.h"
#include "graphics/fonts/font_manager.h"

namespace {

constexpr int kFontSizePageSize = 10;
constexpr char kDefaultFontSize[] = "32";

String32List typefaceNames()
{
    // Stays empty without a font manager; a typeface menu then gets no rows, and the size menu an
    // empty face name.
    String32List names;
    if (globalFontManager)
        globalFontManager->typefaceNameList(names);
    return names;
}

FontRef regularFont(int size, const String8& face)
{
    if (!globalFontManager)
        return {};
    return globalFontManager->findOrCreateFont(size, kRegularWeight, false, GenericFontFamily::SansSerif, face);
}

// What a menu needs to open without a parent, too.
void equipToStandAlone(ZRMenu& menu, const Char8* icon)
{
    menu.setSkinName(kSettingsSkinName);
    menu.setAccelerators(menu.getWindowManager()->getAccTables().find("menu"));
    // Only a menu that opens without a parent needs its icon set here.
    if (menu.isTopLevel())
        menu.setItemImage(menu.getSkinImage(String32(icon)));
}

// Shows sizes too that are none of its rows: a pinch sets any.
class FontSizeMenu : public ZRMenu {
public:
    using ZRMenu::ZRMenu;

    String32 getValueText() override
    {
        // The value is read from the settings and not from the chosen row. A stored 37 shows as
        // "37 px" when there is a root settings menu and as "37" otherwise; 32 is shown while
        // nothing is stored.
        const String32 size = _props->textOr(_propName.data(), kDefaultFontSize);
        return getRootPropsMenu() ? size + U" px" : size;
    }
};

} // namespace

OnDemandFontMenuItem::OnDemandFontMenuItem(ZRMenu* menu, int id, String32 label, String32 value, int size, String8 face,
                                           String8 fallbackFace)
    : ZRMenuItem(menu, id, std::move(label), {}, {}, std::move(value)), _size(size), _face(std::move(face)),
      _fallbackFace(std::move(fallbackFace))
{
}

FontRef OnDemandFontMenuItem::getFont()
{
    // Once made, the font is kept for the life of the row. While none could be made, each call
    // tries again.
    if (_font)
        return _font;

    ZRLog::writeTrace("Creating font %s[%d] on demand", _face.data(), _size);
    _font = regularFont(_size, _face);
    // The letter A is the test of whether a face can show ordinary text. A face that lacks it,
    // such as one of symbols only, is replaced by the fallback face, and so is one that couldn't
    // be made.
    if (GlyphMetrics metrics; !_font || !_font->glyphMetrics(U'A', metrics))
        _font = regularFont(_size, _fallbackFace);
    return _font;
}

void addTypefaceItems(ZRMenu& menu, int size, const String32& valuePrefix)
{
    ZRLog::writeTrace("getting font face list");
    const String32List faces = typefaceNames();
    ZRLog::writeTrace("faces found: %d", faces.count());

    const String8 fallbackFace = menu.getItemFontFace();
    for (int i = 0; i < faces.count(); ++i) {
        // The id is the place in the list of faces. The prefix goes into the value only, so the
        // label stays the plain name.
        menu.addItem(std::make_unique<OnDemandFontMenuItem>(&menu, i, faces[i], valuePrefix + faces[i], size,
                                                            string32ToUtf8(faces[i]), fallbackFace));
    }
}

std::unique_ptr<ZRMenu> createFontSizeMenu(ZRGUIWindowManager* wm, ZRMenu* parent, std::span<const int> sizes,
                                           const Char8* icon, const PropsHandle& settings, const Char8* key)
{
    // A braced list with named fields can't be passed through make_unique(), hence the plain new,
    // whose result the pointer owns at once.
    std::unique_ptr<ZRMenu> menu(
        new FontSizeMenu(wm, parent, ACMD_FONT_SIZE_MENU, translateToString32("Font size"),
                         {.imageName = icon, .props = settings, .propName = key, .pageSize = kFontSizePageSize}));
    menu->setFullscreen(true);
    menu->setStepInPlace(true);
    equipToStandAlone(*menu, icon);

    const String32List faces = typefaceNames();
    // The first face of the list serves while the settings name none.
    String32 bookFace = faces.isEmpty() ? String32() : faces[0];
    settings->lookupText(Setting::kFontFace, bookFace);

    const String8 face = string32ToUtf8(bookFace);
    const String8 fallbackFace = menu->getItemFontFace();
    const String32 sample = sampleSentence();
    for (const int size : sizes) {
        const String32 number = String32::fromInt(size);
        // Every row has the id 0, so it is the value that tells the sizes apart: size 40 has the
        // value "40" and a label of that number and the sample sentence, drawn in the book's face.
        menu->addItem(std::make_unique<OnDemandFontMenuItem>(menu.get(), 0, number + U" " + sample, number, size, face,
                                                             fallbackFace));
    }
    menu->reconfigure(SCREEN_CHANGE_SKIN);
    return menu;
}

std::unique_ptr<ZRMenu> createOrientationMenu(ZRGUIWindowManager* wm, ZRMenu* parent, const PropsHandle& settings)
{
    constexpr Char8 kIcon[] = "zrq_option_orientation";
    std::unique_ptr<ZRMenu> menu(
        new ZRMenu(wm, parent, ACMD_ORIENTATION_MENU, translateToString32("Page orientation"),
                   {.imageName = kIcon, .props = settings, .propName = Setting::kOrientation}));
    equipToStandAlone(*menu, kIcon);
    // The rows come from the table of values, so a change to the choices belongs there.
    fillMenuFromValueTable(*menu, Values::orientation());
    menu->reconfigure(SCREEN_CHANGE_SKIN);
    return menu;
}
