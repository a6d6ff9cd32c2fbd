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
    if (!place.atTextNode() && !place.stepToNextText())
        return 0;
    const auto text = std::ranges::find(_texts, place.node(), &Text::node);
    if (text == _texts.end())
        return 0;
    const String32 passed = place.nodeText().substr(0, place.offset());
    return text->lettersBefore + int(std::ranges::count_if(passed, isCounted));
}

ldomXPointerBase LetterCount::positionAfter(int count) const
{
    const auto behind = std::ranges::upper_bound(_texts, count, {}, &Text::lettersBefore);
    if (behind == _texts.begin())
        return {};
    const Text& text = *std::prev(behind);
    const String32 letters = ldomXPointerBase(text.node, 0).nodeText();
    int left = count - text.lettersBefore;
    for (int i = 0; i < letters.length(); ++i) {
        if (isCounted(letters[i]) && left-- == 0)
            return {text.node, i};
    }
    return {};
}

ldomXPointerBase LetterCount::endOf(int count) const
{
    const ldomXPointerBase last = positionAfter(count - 1);
    return last.isSet() ? ldomXPointerBase(last.node(), last.offset() + 1) : last;
}
