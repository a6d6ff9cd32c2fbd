/*
 * Translates the words and colours in a skin's attributes into the values that items hold. Most
 * parsers look the text up in a short table; an unknown word gives nothing, and the reader then
 * leaves the item's field alone.
 */
#include "gui/skin/skin_values.h"

#include "core/text/string_convert.h"
#include "gui/skin/skin_align.h"
#include "style/css/style_value.h"

namespace {

// The text must match a word exactly, case included. Callers name the type themselves, because it
// can't be deduced from the braced table.
template <class Value>
std::optional<Value> matchWord(const String32& text, std::initializer_list<std::pair<const char*, Value>> words)
{
    for (const auto& [word, value] : words) {
        if (text == word)
            return value;
    }
    return std::nullopt;
}

} // namespace

std::optional<String32> parseSkinString(const String32& text)
{
    return text.isEmpty() ? std::nullopt : std::optional(text);
}

std::optional<bool> parseSkinBool(const String32& text)
{
    return matchWord<bool>(text, {{"true", true}, {"yes", true}, {"false", false}, {"no", false}});
}

std::optional<uint32_t> parseSkinHAlign(const String32& text)
{
    return matchWord<uint32_t>(text,
                               {{"left", kSkinHAlignLeft}, {"center", kSkinHAlignCenter}, {"right", kSkinHAlignRight}});
}

std::optional<uint32_t> parseSkinVAlign(const String32& text)
{
    return matchWord<uint32_t>(text,
                               {{"top", kSkinVAlignTop}, {"center", kSkinVAlignCenter}, {"bottom", kSkinVAlignBottom}});
}

std::optional<ImageStretch> parseSkinTransform(const String32& text)
{
    // The words of the table are in lower case, so a copy of the text is lowered to match.
    String32 word = text;
    word.toLowerCase();
    return matchWord<ImageStretch>(word, {{"none", ImageStretch::Keep},
                                          {"split", ImageStretch::Split},
                                          {"stretch", ImageStretch::Scale},
                                          {"tile", ImageStretch::Tile}});
}

std::optional<Color32> parseSkinColor(const String32& text)
{
    const String8 utf8 = string32ToUtf8(text);
    // The cursor points into utf8, which has to stay alive while the colour is parsed.
    const Char8* cursor = utf8.data();
    StyleLength color;
    return parseStyleColor(cursor, color) ? std::optional(Color32(color.value)) : std::nullopt;
}
