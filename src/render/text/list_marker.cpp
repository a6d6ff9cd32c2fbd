/*
 * Works out a list item's number, turns it into marker text and measures that in the item's font.
 * markerText picks a bullet or asks itemNumber for a number, which listNumberText writes in
 * digits, letters or Roman numerals. The number comes from the item's value attribute, from the
 * number before it, or from a count back through its siblings. The document holds the last item
 * counted in a list, which shortens the next count, and the measured widths of its markers.
 */
#include "render/text/list_marker.h"

#include <algorithm>
#include <optional>

#include "dom/document.h"
#include "style/language/text_language.h"
#include "style/style_record.h"

namespace {

constexpr const Char32* kRomanNumerals[] = {
    U"i",    U"ii",  U"iii", U"iv",  U"v",    U"vi",    U"vii", U"viii", U"ix",  U"x",    U"xi",    U"xii",
    U"xiii", U"xiv", U"xv",  U"xvi", U"xvii", U"xviii", U"xix", U"xx",   U"xxi", U"xxii", U"xxiii",
};
constexpr int kLetterCount = 26;

int clampNumber(int64_t number)
{
    return int(std::clamp<int64_t>(number, INT32_MIN, INT32_MAX));
}

std::optional<int> numberAttribute(const ldomNode* element, uint16_t attributeId)
{
    int32_t number = 0;
    if (element->hasAttribute(attributeId) && element->attributeValue(attributeId).parseInt(number))
        return number;
    return std::nullopt;
}

bool isItem(const ldomNode* node)
{
    const StyleRecord* style = node->style();
    return style && isListItem(style->display);
}

int stepOf(const ldomNode* list)
{
    // The attribute's presence is enough, whatever its value; without a list the count goes up.
    return list && list->hasAttribute(AttributeId::reversed) ? -1 : 1;
}

int firstNumberOf(const ldomNode* list)
{
    if (const std::optional<int> start = numberAttribute(list, AttributeId::start))
        return *start;
    if (stepOf(list) > 0)
        return 1;
    // A reversed list without a start begins at its item count, so three plain items get 3, 2, 1.
    int itemCount = 0;
    for (const ldomNode* child = list->firstChildThroughBoxes(true); child;
         child = child->nextSiblingThroughBoxes(true))
        itemCount += isItem(child);
    return itemCount;
}

// Counts back to the nearest item whose number is known.
int countItemNumber(const ldomNode* item, const ldomNode* list, ldomDocument::NumberedItem known)
{
    const int step = stepOf(list);
    int64_t distance = 0;
    for (const ldomNode* node = item; node; node = node->previousSiblingThroughBoxes(true)) {
        // With the fifth item known as 5, the seventh adds a step for itself and one for the
        // sixth: 5 + 2 = 7.
        if (node->nodeIndex() == known.nodeIndex)
            return clampNumber(known.number + distance);
        if (!isItem(node))
            continue;
        if (const std::optional<int> value = numberAttribute(node, AttributeId::value))
            return clampNumber(*value + distance);
        distance += step;
    }
    // The distance includes the item's own step, so one is taken off: a third item from start 1
    // gives 1 - 1 + 3 = 3.
    return clampNumber(int64_t(firstNumberOf(list)) - step + distance);
}

// `previous` is the number of the item before, or 0 when the caller doesn't know it.
int itemNumber(const ldomNode* item, int previous)
{
    if (const std::optional<int> value = numberAttribute(item, AttributeId::value))
        return *value;
    const ldomNode* list = item->parentThroughBoxes();
    if (previous != 0 || !list)
        return clampNumber(int64_t(previous) + stepOf(list));

    // Items are asked for one after the other: counting each from the list's start would take the square of its length.
    auto& lastItems = item->document()->lastNumberedItems();
    const int number = countItemNumber(item, list, lastItems.get(list->nodeIndex()));
    // This helps only later items: walking back from an earlier one never meets the record.
    lastItems.set(list->nodeIndex(), {item->nodeIndex(), number});
    return number;
}

String32 markerText(const ldomNode* item, const StyleRecord& style, int& counter)
{
    switch (style.listStyleType) {
    case ListStyleType::Inherit:
    case ListStyleType::Disc:
        return U"\u2022";
    case ListStyleType::Circle:
        return U"\u25E6";
    case ListStyleType::Square:
        return U"\u25AA";
    case ListStyleType::None:
        return {};
    default:
        // Takes the previous number in and hands this item's out; bullets leave the counter as it
        // was.
        counter = itemNumber(item, counter);
        return listNumberText(style.listStyleType, counter);
    }
}

} // namespace

String32 listNumberText(ListStyleType type, int number)
{
    const bool isRoman = type == ListStyleType::LowerRoman || type == ListStyleType::UpperRoman;
    const bool isAlpha = type == ListStyleType::LowerAlpha || type == ListStyleType::UpperAlpha;
    String32 text;
    // 23 gives "xxiii.", while 24, 0 or a negative number falls through to digits; letters
    // likewise end at 26.
    if (isRoman && number >= 1 && number <= int(std::size(kRomanNumerals)))
        text = kRomanNumerals[number - 1];
    else if (isAlpha && number >= 1 && number <= kLetterCount)
        text += Char32('a' + number - 1);
    else
        text = String32::fromInt(number);

    if (type == ListStyleType::UpperRoman || type == ListStyleType::UpperAlpha)
        text.toUpperCase();
    return text + U".";
}

bool ldomNode::buildListMarkerText(int& counter, String32& text, int& width)
{
    text = style() && font() ? markerText(this, *style(), counter) : String32();
    width = 0;
    if (text.isEmpty())
        return false;

    // The two spaces and an eighth of the font size count in the width, but not in the text handed
    // out.
    const String32 spaced = text + U"  ";
    width = font()->textWidth(spaced.data(), spaced.length(), TextLanguageManager::getConfigForNode(this)) +
            font()->fontSize() / 8;
    return true;
}

LVRef<ListMarkerWidths> ldomDocument::findListMarkerWidths(uint32_t nodeIndex) const
{
    return _listMarkerWidths.get(toNodeIndex(nodeIndex));
}

void ldomDocument::storeListMarkerWidths(uint32_t nodeIndex, LVRef<ListMarkerWidths> widths)
{
    _listMarkerWidths.set(toNodeIndex(nodeIndex), std::move(widths));
}
