/*
 * Prepares the text of an element in a formula for layout. mathmlTextFor drops it where MathML
 * expects elements alone, trims it and passes it through the helpers; an empty result means that
 * nothing is left to show. The order of the steps matters: the blank ends are judged against the
 * raw text, the variant depends on the length after padding, and escaping comes last, so that
 * quotes are sought in the final characters.
 */
#include "render/mathml/math_building.h"

#include <utility>

#include "core/text/char_classes.h"
#include "dom/build/element_builder.h"
#include "dom/tree/node.h"
#include "render/mathml/math_element.h"
#include "render/mathml/math_names.h"
#include "render/mathml/math_variant.h"

namespace {

constexpr Char32 kMinusSign = 0x2212;
constexpr Char32 kBeforePrime[] = U"\u200A\u2060"; // a hair space at which no line breaks

// Elements foreign to MathML keep their text, except mathBox; of MathML's own, only the token
// elements do.
bool keepsText(uint16_t id)
{
    return isMathTokenId(id) || !(isMathElementId(id) || id == ElementId::mathBox);
}

MathVariant variantFor(const ldomElementBuilder& token, const String32& text)
{
    // A lone x becomes italic, sin stays upright; a variant set in the context overrules both,
    // even when it is Normal. A prime with kBeforePrime in front is three characters long and so
    // no variable.
    const bool isVariable = token.nameId() == ElementId::mi && text.length() == 1;
    return token.mathContext().variant.value_or(isVariable ? MathVariant::Italic : MathVariant::Normal);
}

void applyVariant(String32& text, MathVariant variant)
{
    if (variant == MathVariant::Normal)
        return;
    for (Char32& character : std::span(text.mutableData(), size_t(text.length())))
        character = styledMathChar(character, variant);
}

// An accent stands in a cell of its own, where a combining mark would have nothing to sit on.
Char32 spacingFormOf(Char32 character)
{
    static constexpr std::pair<Char32, Char32> kForms[] = {
        {0x0300, '`'},    {0x0301, 0x00B4}, {0x0302, 0x02C6}, {0x0303, '~'},    {0x0304, 0x00AF}, {0x0305, 0x00AF},
        {0x0306, 0x02D8}, {0x0307, 0x02D9}, {0x0308, 0x00A8}, {0x030A, 0x02DA}, {0x030C, 0x02C7}, {0x0332, '_'},
    };
    for (const auto& [combining, spacing] : kForms) {
        if (combining == character)
            return spacing;
    }
    return character;
}

// The words of a text keep off the letters beside it.
String32 withBlankEnds(const String32& trimmed, std::u32string_view text)
{
    String32 padded;
    // A first character that differs from the trimmed one was a blank; however many there were,
    // one no-break space replaces them. Neither text may be empty.
    if (text.front() != trimmed[0])
        padded.append(kNoBreakSpace);
    padded.append(trimmed);
    if (text.back() != trimmed.lastChar())
        padded.append(kNoBreakSpace);
    return padded;
}

String32 withEscaped(const String32& text, const String32& quote)
{
    // An empty quote is found at once and takes nothing off the rest, so the loop below would not
    // end.
    if (quote.isEmpty())
        return text;
    String32 escaped;
    // An occurrence has at least one character and adds one backslash, so twice the length is
    // enough.
    escaped.reserve(2 * text.length());
    std::u32string_view rest = text.view();
    for (size_t found; (found = rest.find(quote.view())) != rest.npos;
         rest.remove_prefix(found + quote.view().size())) {
        escaped.append(rest.substr(0, found));
        escaped.append(U'\\');
        escaped.append(quote);
    }
    escaped.append(rest);
    return escaped;
}

String32 withQuotesEscaped(const ldomNode* literal, const String32& text)
{
    const String32 left = mathAttributeOr(literal, AttributeId::lquote, U"\"");
    const String32 right = mathAttributeOr(literal, AttributeId::rquote, U"\"");
    const String32 escaped = withEscaped(text, left);
    // Escaping twice for the same quote would put two backslashes before it.
    return right == left ? escaped : withEscaped(escaped, right);
}

} // namespace

String32 mathmlTextFor(const ldomElementBuilder& element, const Char32* text, int length)
{
    const uint16_t id = element.nameId();
    if (!keepsText(id))
        return {};
    String32 kept(text, length);
    kept.trim();
    if (kept.isEmpty())
        return kept;

    if (id == ElementId::mtext)
        kept = withBlankEnds(kept, {text, size_t(length)});
    else if (id == ElementId::mi && isPrimeSign(kept[0]) && element.builtNode()->indexInParent() > 0)
        kept = String32(kBeforePrime) + kept;

    applyVariant(kept, variantFor(element, kept));
    // Only a hyphen that is the whole operator becomes a minus; in -= it stays.
    const bool isMinus = id == ElementId::mo && kept == U"-";
    const Char32 first = isMinus ? kMinusSign : spacingFormOf(kept[0]);
    kept.mutableData()[0] = first;
    return id == ElementId::ms ? withQuotesEscaped(element.builtNode(), kept) : kept;
}
