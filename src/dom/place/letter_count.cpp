/*
 * Turns a position into a count of letters and back. The constructor walks the document once and
 * notes for each text node how many letters precede it; both directions look up a node there and
 * count only inside it. They must share isCounted with it, or a count wouldn't lead back to its
 * place.
 */
#include "dom/place/letter_count.h"

#include <algorithm>

#include "core/text/char_classes.h"
#include "dom/document.h"

namespace {

bool isCounted(Char32 c)
{
    return !isBlankChar(c) && c != '-' && c != '>' && c != kSoftHyphen;
}

} // namespace

const CountedText* textAt(std::span<const CountedText> texts, ldomXPointerEx& place)
{
    if (!place.atTextNode() && !place.stepToNextText())
        return nullptr;
    const auto text = std::ranges::find(texts, place.node(), &CountedText::node);
    return text != texts.end() ? &*text : nullptr;
}

const CountedText* textWithLetter(std::span<const CountedText> texts, int lettersBefore)
{
    // Of texts with 0, 5, 5 and 9 letters before them, 5 picks the third, as the second has no
    // letters of its own.
    const auto behind = std::ranges::upper_bound(texts, lettersBefore, {}, &CountedText::lettersBefore);
    return behind != texts.begin() ? &*std::prev(behind) : nullptr;
}

LetterCount::LetterCount(const ldomDocument& document)
{
    int total = 0;
    for (ldomXPointerEx text(document.rootElement(), 0); text.stepToNextText();) {
        _texts.push_back({text.node(), total});
        total += int(std::ranges::count_if(text.nodeText(), isCounted));
    }
}

int LetterCount::before(const ldomXPointerBase& position) const
{
    ldomXPointerEx place(position);
    const CountedText* text = textAt(_texts, place);
    if (!text)
        return 0;
    const String32 passed = place.nodeText().substr(0, place.offset());
    return text->lettersBefore + int(std::ranges::count_if(passed, isCounted));
}

ldomXPointerBase LetterCount::positionAfter(int count) const
{
    const CountedText* text = textWithLetter(_texts, count);
    if (!text)
        return {};
    const String32 letters = ldomXPointerBase(text->node, 0).nodeText();
    int left = count - text->lettersBefore;
    for (int i = 0; i < letters.length(); ++i) {
        // Uncounted characters leave `left` alone: in "a-b c" two letters lead to offset 4.
        if (isCounted(letters[i]) && left-- == 0)
            return {text->node, i};
    }
    return {};
}

ldomXPointerBase LetterCount::endOf(int count) const
{
    // Stays right behind the letter, where positionAfter goes on to the next: 2 in "ab cd" gives
    // offset 2, not 3. A count of 0 gives an unset position.
    const ldomXPointerBase last = positionAfter(count - 1);
    return last.isSet() ? ldomXPointerBase(last.node(), last.offset() + 1) : last;
}
