#include "app/settings/style_menus.h"

#include "app/settings/font_menus.h"
#include "app/settings/settings_items.h"
#include "app/settings/value_tables.h"
#include "core/translation/translator.h"

namespace {

// Builds a menu for each kind of text, with a sub-menu in it for each CSS property. The value
// tables give plain values; declarationsOf puts the property's name before them, so that a whole
// declaration such as "text-align: justify" is stored. addStyleMenus makes these tables once,
// walks through the kinds and has addStyleValueMenu build each sub-menu under a key joined from
// the kind's prefix and the property's suffix. Kinds and properties are independent lists, so an
// entry added to one is combined with all of the other.
constexpr int kTypefaceRowFontSize = 36;

// -- the values of the properties, without the property's name --------------------------------------------------------

ValueTable alignments()
{
    // Built by hand, since "Left" and "Right" need the CSS context for their translation, which
    // the label and value pairs given to translatedTable don't carry.
    return {
        {translateToString32("Justify"), U"justify"},
        {String32(translateInContext("CSS", "Left")), U"left"},
        {translateToString32("Center"), U"center"},
        {String32(translateInContext("CSS", "Right")), U"right"},
    };
}

ValueTable indents()
{
    // A negative indent lets the first line stick out before the others: -2em begins it two font
    // sizes further out.
    return translatedTable({
        {N_("No indent"), "0em"},
        {N_("Small indent"), "1.2em"},
        {N_("Big indent"), "2em"},
        {N_("Small outdent"), "-1.2em"},
        {N_("Big outdent"), "-2em"},
    });
}

// Also serves as a mark: addStyleValueMenu compares a property's maker with this function to know
// where the typefaces belong. A second property with this table would get them too.
ValueTable genericFamilies()
{
    // The last value is itself a CSS list of fonts, tried from left to right, with the generic
    // monospace at the end.
    return translatedTable({
        {N_("[Default sans-serif font]"), "sans-serif"},
        {N_("[Default serif font]"), "serif"},
        {N_("[Default monospace font]"), R"("Courier New", "Courier", monospace)"},
    });
}

ValueTable fontSizes()
{
    return translatedTable({
        {N_("Bigger (105%)"), "105%"},
        {N_("Bigger (110%)"), "110%"},
        {N_("Bigger (115%)"), "115%"},
        {N_("Bigger (120%)"), "120%"},
        {N_("Bigger (150%)"), "150%"},
        {N_("Smaller (95%)"), "95%"},
        {N_("Smaller (90%)"), "90%"},
        {N_("Smaller (85%)"), "85%"},
        {N_("Smaller (80%)"), "80%"},
        {N_("Smaller (70%)"), "70%"},
        {N_("Smaller (60%)"), "60%"},
    });
}

ValueTable fontWeights()
{
    return translatedTable(
        {{N_("Normal"), "normal"}, {N_("Bold"), "bold"}, {N_("Bolder"), "bolder"}, {N_("Lighter"), "lighter"}});
}

ValueTable fontStyles()
{
    return translatedTable({{N_("Normal"), "normal"}, {N_("Italic"), "italic"}});
}

ValueTable lengths(const std::vector<int>& numbers, const Char32* unit)
{
    ValueTable table = numberTable(numbers, unit);
    // The label is made with the unit and so replaces the bare number as the value; a plain 2
    // would be no valid letter spacing in CSS.
    for (ValueChoice& choice : table)
        choice.value = choice.label;
    return table;
}

ValueTable lineHeights()
{
    return lengths({75, 80, 85, 90, 95, 100, 105, 110, 115, 120, 130, 140, 150}, U"%");
}

ValueTable letterSpacings()
{
    return lengths({0, 1, 2, 3, 4, 5}, U"px");
}

ValueTable decorations()
{
    return translatedTable({
        {N_("None"), "none"},
        {N_("Underline"), "underline"},
        {N_("Line through"), "line-through"},
        {N_("Overline"), "overline"},
    });
}

ValueTable verticalAlignments()
{
    return translatedTable({{N_("Baseline"), "baseline"}, {N_("Subscript"), "sub"}, {N_("Superscript"), "super"}});
}

ValueTable colors()
{
    return translatedTable({{N_("Black"), "black"}, {N_("Gray"), "gray"}, {N_("White"), "white"}});
}

ValueTable verticalMargins()
{
    return translatedTable({
        {"0", "0em"},
        {N_("0.2 of line height"), "0.2em"},
        {N_("0.3 of line height"), "0.3em"},
        {N_("0.5 of line height"), "0.5em"},
        {N_("1 line height"), "1em"},
        {N_("2 of line height"), "2em"},
    });
}

ValueTable sideMargins()
{
    return translatedTable({
        {"0", "0em"},
        {N_("0.5 of line height"), "0.5em"},
        {N_("1 line height"), "1em"},
        {N_("1.5 of line height"), "1.5em"},
        {N_("2 of line height"), "2em"},
        {N_("4 of line height"), "4em"},
        {/* xgettext:no-c-format */ N_("5% of line width"), "5%"},
        {/* xgettext:no-c-format */ N_("10% of line width"), "10%"},
        {/* xgettext:no-c-format */ N_("15% of line width"), "15%"},
        {/* xgettext:no-c-format */ N_("20% of line width"), "20%"},
        {/* xgettext:no-c-format */ N_("30% of line width"), "30%"},
    });
}

// -- the properties and the kinds of text -----------------------------------------------------------------------------

struct StyleProperty {
    const char* label;
    // Begins with a dot and follows the kind's prefix: "styles.title" and ".align" make the key
    // "styles.title.align".
    const char* keySuffix;
    const char* icon;
    // Goes into the stored value and so must be the exact CSS name; the key's suffix may differ,
    // as .align does for text-align.
    const char* cssName;
    // Called once in each run of addStyleMenus, though thirteen kinds of text use the result.
    ValueTableMaker values;
};

// The position counts twice: the index matches an entry with its table in addStyleMenus, and the
// ids of the sub-menus follow the order. An entry put in the middle shifts the ids behind it, in
// its own kind and in those that follow.
constexpr StyleProperty kProperties[] = {
    {N_("Text alignment"), ".align", "zrq_style_text_align", "text-align", alignments},
    {N_("First line indent"), ".text-indent", "zrq_style_text_indent", "text-indent", indents},
    {N_("Font face"), ".font-face", "zrq_style_font_face", "font-family", genericFamilies},
    {N_("Font size"), ".font-size", "zrq_style_font_size", "font-size", fontSizes},
    {N_("Font weight"), ".font-weight", "zrq_style_font_weight", "font-weight", fontWeights},
    {N_("Font style"), ".font-style", "zrq_style_font_style", "font-style", fontStyles},
    {N_("Interline space"), ".line-height", "zrq_style_line_height", "line-height", lineHeights},
    {N_("Letter spacing"), ".letter-spacing", "zrq_style_letter_spacing", "letter-spacing", letterSpacings},
    {N_("Text decoration"), ".text-decoration", "zrq_style_text_decor", "text-decoration", decorations},
    {N_("Text vertical alignment"), ".vertical-align", "zrq_style_text_valign", "vertical-align", verticalAlignments},
    {N_("Text color"), ".color", "zrq_style_text_color", "color", colors},
    {N_("Background color"), ".background-color", "zrq_style_back_color", "background-color", colors},
    {N_("Margin before"), ".margin-top", "zrq_style_margin_before", "margin-top", verticalMargins},
    {N_("Margin after"), ".margin-bottom", "zrq_style_margin_after", "margin-bottom", verticalMargins},
    {N_("Margin left"), ".margin-left", "zrq_style_margin_left", "margin-left", sideMargins},
    {N_("Margin right"), ".margin-right", "zrq_style_margin_right", "margin-right", sideMargins},
};

struct TextKind {
    const char* label; // translated
    const char* keyPrefix;
    const char* icon;
};

// A function and not a constant like kProperties, because the labels are translated at run time,
// two of them in the CSS context.
std::vector<TextKind> textKinds()
{
    return {
        {translateUiText("Default paragraph formatting"), "styles.def", "zrq_option_styles_default"},
        {translateInContext("CSS", "Title"), "styles.title", "zrq_option_styles_title"},
        {translateUiText("Subtitle"), "styles.subtitle", "zrq_option_styles_subtitile"},
        {translateUiText("Preformatted text / code"), "styles.pre", "zrq_option_styles_pre"},
        {translateUiText("Link"), "styles.link", "zrq_option_styles_link"},
        {translateInContext("CSS", "Cite"), "styles.cite", "zrq_option_styles_cite"},
        {translateUiText("Epigraph"), "styles.epigraph", "zrq_option_styles_epigraph"},
        {translateUiText("Poem"), "styles.poem", "zrq_option_styles_poem"},
        {translateUiText("Text / Cite / Epigraph author"), "styles.text-author", "zrq_option_styles_author"},
        {translateUiText("Footnote"), "styles.footnote", "zrq_option_styles_footnote"},
        {translateUiText("Footnote link"), "styles.footnote-link", "zrq_option_styles_footnote_link"},
        {translateUiText("Footnote title"), "styles.footnote-title", "zrq_option_styles_footnote_title"},
        {translateUiText("Annotation"), "styles.annotation", "zrq_option_styles_annotation"},
    };
}

// -- the menus --------------------------------------------------------------------------------------------------------

// Stores the empty value too, which other menus take for the mark of a command.
class ZRStyleMenu : public ZRMenu {
public:
    using ZRMenu::ZRMenu;

    bool onItemSelect(int index, int /*param*/) override
    {
        // An index that isn't a valid selection stores nothing, but still counts as handled.
        if (isValidSelection(index))
            storeValueAndClose(itemAt(index)->getPropValue());
        return true;
    }
};

String32 declarationStart(const StyleProperty& property)
{
    return String32(property.cssName) + U": ";
}

ValueTable declarationsOf(const StyleProperty& property)
{
    // The row "-" has an empty value, which stands for no declaration at all. The others keep
    // their label and get the full text: "Bold" stores "font-weight: bold".
    ValueTable table = {{U"-", U""}};
    for (const ValueChoice& choice : property.values())
        table.push_back({choice.label, declarationStart(property) + choice.value});
    return table;
}

void addStyleValueMenu(ZRMenu& parent, int id, const StyleProperty& property, const ValueTable& declarations,
                       const PropsHandle& settings, const char* keyPrefix)
{
    const String8 key = String8(keyPrefix) + property.keySuffix;
    // Written with new, as make_unique can't deduce a type for the braced options.
    ZRMenu& menu = addSettingsSubMenu(std::unique_ptr<ZRMenu>(
        new ZRStyleMenu(parent.getWindowManager(), &parent, id, translateToString32(property.label),
                        {.imageName = property.icon, .props = settings, .propName = key.data()})));
    fillMenuFromValueTable(menu, declarations);
    // Comes after the table's rows, so the typefaces follow "-" and the three generic families.
    // The prefix "font-family: " makes their values declarations like the rest.
    if (property.values == genericFamilies)
        addTypefaceItems(menu, kTypefaceRowFontSize, declarationStart(property));
}

} // namespace

void addStyleMenus(ZRMenu& parent, const PropsHandle& settings, int firstId)
{
    std::vector<ValueTable> declarations; // made once: all kinds share their texts
    for (const StyleProperty& property : kProperties)
        declarations.push_back(declarationsOf(property));

    // Each kind takes one id for itself and one for each of the sixteen properties: from 384 the
    // first kind has 384, its sub-menus 385 to 400, and the second kind begins at 401.
    int id = firstId;
    for (const TextKind& kind : textKinds()) {
        ZRMenu& menu = addSettingsSubMenu(std::make_unique<ZRMenu>(
            parent.getWindowManager(), &parent, id++, String32(kind.label), MenuOptions{.imageName = kind.icon}));
        // One index serves both lists, as declarations was filled from kProperties in the same
        // order just above.
        for (size_t i = 0; i < declarations.size(); ++i)
            addStyleValueMenu(menu, id++, kProperties[i], declarations[i], settings, kind.keyPrefix);
    }
}
