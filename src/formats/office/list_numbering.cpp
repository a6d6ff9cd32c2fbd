/*
 * Turns the number patterns of list levels into finished labels, and finished labels back into
 * numbers. ListCounter::next keeps the present numbers, puts them into a copy of the patterns and
 * hands that to labelledItem, which fills in the placeholders; itemWithLabel goes the other way.
 * hasPlainLabel then tells whether a label says no more than the number that a list draws by
 * itself.
 */
#include "formats/office/list_numbering.h"

#include <algorithm>

#include "render/text/list_marker.h"
#include "stream/encoding/ascii_chars.h"

namespace {

constexpr size_t kMaxPatternLength = 100; // it is repeated with every item

std::u32string_view withoutPunctuation(std::u32string_view label)
{
    constexpr std::u32string_view kPunctuation = U" .()";
    // Punctuation alone gives an empty view: the first search fails and is cut to the size, the
    // second fails too, and npos + 1 is 0.
    label.remove_prefix(std::min(label.find_first_not_of(kPunctuation), label.size()));
    return label.substr(0, label.find_last_not_of(kPunctuation) + 1);
}

void appendNumeral(ListItem& item, const ListItem& level)
{
    const uint8_t format = item.isLegal ? inDigits(level.numberFormat) : level.numberFormat;
    for (const char16_t c : wordNumberText(format, level.number))
        item.label += Char32(c);
}

} // namespace

bool ListItem::hasPlainLabel() const
{
    // "3." is plain for the number 3; "2.1." with the number 1 is not, as "2.1" differs from "1".
    const String32 drawn = isBulletFormat(numberFormat) ? String32() : listNumberText(drawnStyle(), number);
    return label.isEmpty() || withoutPunctuation(label.view()) == withoutPunctuation(drawn.view());
}

ListStyleType ListItem::drawnStyle() const
{
    switch (numberFormat) {
    case WordBullet:
        return ListStyleType::Disc;
    case WordNoNumber:
        return ListStyleType::None;
    case WordUpperRoman:
        return ListStyleType::UpperRoman;
    case WordLowerRoman:
        return ListStyleType::LowerRoman;
    case WordUpperLetter:
        return ListStyleType::UpperAlpha;
    case WordLowerLetter:
        return ListStyleType::LowerAlpha;
    default:
        return ListStyleType::Decimal;
    }
}

ListItem labelledItem(std::span<const ListItem> levels)
{
    ListItem item = levels.back();
    item.label.clear();
    if (item.numberFormat == WordBullet)
        return item;
    const std::u32string_view pattern = levels.back().label.view().substr(0, kMaxPatternLength);
    for (size_t i = 0; i < pattern.size(); ++i) {
        // With the numbers 2 and 1, "%1.%2." becomes "2.1.". The difference is unsigned, so "%0"
        // wraps to a huge index and is dropped, as is a level deeper than the item.
        if (pattern[i] != '%' || i + 1 == pattern.size() || !isAsciiDigit(pattern[i + 1]))
            item.label += pattern[i];
        else if (const size_t level = pattern[++i] - U'1'; level < levels.size())
            appendNumeral(item, levels[level]);
    }
    return item;
}

ListItem itemWithLabel(const String32& label, int level)
{
    constexpr std::u32string_view kBullets = U"•·-–—o"; // the letter serves as a hollow one
    if (label.length() == 1 && kBullets.find(label[0]) != kBullets.npos)
        return {.level = level};
    String32 numeral;
    numeral.append(withoutPunctuation(label.view()));
    // "b)" gives the number 2. A lone "o" has left as a bullet above, but "o." comes here as the
    // letter 15.
    const bool isLetter = numeral.length() == 1 && numeral[0] >= 'a' && numeral[0] <= 'z';
    if (isLetter)
        return {.level = level, .numberFormat = WordLowerLetter, .number = int(numeral[0] - 'a') + 1, .label = label};
    return {.level = level, .numberFormat = WordDigits, .number = numeral.toInt(), .label = label};
}

ListItem ListCounter::next(int level, std::optional<int> restart)
{
    const size_t index = size_t(std::clamp(level, 0, ListItem::kMaxLevel));
    std::optional<int>& number = _numbers[index];
    number = restart ? *restart : number ? *number + 1 : firstItems[index].number;
    std::fill(_numbers.begin() + std::ptrdiff_t(index) + 1, _numbers.end(), std::nullopt);

    ByListLevel<ListItem> items = firstItems;
    // The first numbers of the levels above are stored as well, so that later items count on from
    // them: after a first item "1.1" on the second level, the next on the first level is 2.
    for (size_t i = 0; i <= index; ++i)
        items[i].number = *(_numbers[i] = _numbers[i].value_or(items[i].number));
    items[index].level = int(index);
    return labelledItem(std::span(items).first(index + 1));
}
