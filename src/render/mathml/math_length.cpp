/*
 * Turns the text of an attribute into a style length, trying a single digit first, then the named
 * spaces, then the CSS parser. mathLengthOf() lowers the case beforehand, whereas
 * parseMathLength() compares names as they come and so needs them in lower case.
 */
#include "render/mathml/math_length.h"

#include <algorithm>
#include <string_view>

#include "core/text/string_convert.h"
#include "render/mathml/math_element.h"

namespace {

// 0 for any other text.
int eighteenthsOfNamedSpace(std::u32string_view name, bool allowNegative)
{
    static constexpr std::u32string_view kNames[] = {
        U"veryverythinmathspace", U"verythinmathspace",  U"thinmathspace",          U"mediummathspace",
        U"thickmathspace",        U"verythickmathspace", U"veryverythickmathspace",
    };
    constexpr std::u32string_view kNegative = U"negative";
    // The recursion passes false, so a doubled prefix is no name.
    if (allowNegative && name.starts_with(kNegative))
        return -eighteenthsOfNamedSpace(name.substr(kNegative.size()), false);

    const auto* found = std::ranges::find(kNames, name);
    // The position gives the size: thinmathspace at index 2 yields 3, a sixth of an em. As the
    // first name yields 1, 0 is free to mean no match.
    return found == std::end(kNames) ? 0 : int(found - kNames) + 1;
}

int eighteenthsOf(const String32& value, MathLengthOptions options)
{
    if (options.allowDigit && value.length() == 1 && value[0] >= '1' && value[0] <= '5')
        return int(value[0] - '0');
    return options.allowNamedSpaces ? eighteenthsOfNamedSpace(value.view(), options.allowNegative) : 0;
}

} // namespace

bool parseMathLength(const String32& value, StyleLength& length, MathLengthOptions options)
{
    if (value.isEmpty())
        return false;
    if (const int eighteenths = eighteenthsOf(value, options)) {
        length = {StyleLengthUnit::em, eighteenths * StyleLength::kOne / 18};
        return true;
    }

    // Has to outlive the parsing, since the cursor points into it.
    const String8 text = string32ToUtf8(value);
    const Char8* cursor = text.data();
    StyleLength parsed;
    if (!parseStyleLength(cursor, parsed,
                          {.allowPercent = options.allowPercent, .allowNegative = options.allowNegative}))
        return false;
    // Keywords can parse without giving a size. The result is still in a local here, so refusing
    // it leaves nothing to undo.
    if (parsed.isInherit() || parsed.isUnspecified())
        return false;
    length = parsed;
    return true;
}

std::optional<StyleLength> mathLengthOf(const ldomNode* element, uint16_t attributeId, MathLengthOptions options)
{
    StyleLength length;
    if (!parseMathLength(mathmlLowerAttribute(element, attributeId), length, options))
        return std::nullopt;
    return length;
}
