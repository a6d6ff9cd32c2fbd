/*
 * Rewrites texts set in a symbol typeface when neither the element's font nor an embedded font has
 * that name. showTextInSymbols makes this decision once, from the first typeface that the element
 * names. showTexts then carries the chosen symbol font down the tree and replaces the texts in
 * place.
 */
#include "dom/build/symbol_text.h"

#include <algorithm>

#include "core/text/string_convert.h"
#include "dom/document.h"
#include "graphics/fonts/font.h"
#include "stream/encoding/ascii_chars.h"
#include "stream/encoding/symbol_fonts.h"
#include "style/css/font_family_list.h"
#include "style/style_record.h"

namespace {

bool hasFaceAttribute(const ldomNode& element)
{
    return element.nameId() == ElementId::font && element.hasAttribute(AttributeId::face);
}

// An inherited typeface is written without the quotes of a list.
bool namesTypefaces(const ldomNode& element)
{
    const String8& typefaces = element.style()->fontName;
    return typefaces.isEmpty() || typefaces[0] == '"' || hasFaceAttribute(element);
}

// A "face" attribute wins over the computed style; only the first name counts, not the fallbacks
// after it.
String8 firstTypeface(const ldomNode& element)
{
    if (!hasFaceAttribute(element))
        return String8(firstOfJoinedList(element.style()->fontName.view()));
    String8List names;
    splitFontFamilyList(string32ToUtf8(element.attributeValue(AttributeId::face)).data(), names);
    return names.isEmpty() ? String8() : names[0];
}

bool isShownIn(const ldomNode& element, std::string_view typeface)
{
    const auto hasThatName = [=](const DocumentFontEntry& font) {
        return equalIgnoringCase(font.face.view(), typeface);
    };
    // The font in use may be a substitute, so its own name is compared with the wanted one.
    return equalIgnoringCase(element.font()->typefaceName().view(), typeface) ||
           std::ranges::any_of(element.document()->embeddedFonts(), hasThatName);
}

void showTexts(ldomNode& element, SymbolFont font)
{
    for (int i = 0; i < element.childCount(); ++i) {
        ldomNode& child = *element.childAt(i);
        if (child.isText()) {
            String32 text = child.textContent();
            // The span has a fixed length, so characters are replaced one for one in this copy,
            // which setText then stores.
            showSymbols(font, {text.mutableData(), size_t(text.length())});
            child.setText(text);
            child.makePersistent();
        } else if (child.style() && child.nameId() != ElementId::stylesheet && !namesTypefaces(child)) {
            showTexts(child, font);
        }
    }
}

} // namespace

void showTextInSymbols(ldomNode& element)
{
    // An element that merely inherits its typeface is left alone here, because showTexts reaches
    // it from the ancestor that names the typeface.
    if (!element.style() || !namesTypefaces(element))
        return;
    const String8 typeface = firstTypeface(element);
    const SymbolFont font = symbolFontNamed(typeface.view());
    if (font != SymbolFont::None && element.font() && !isShownIn(element, typeface.view()))
        showTexts(element, font);
}
