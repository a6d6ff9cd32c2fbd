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

String32 countedLetters(const String32& text)
{
    String32 letters;
    for (const Char32 c : text.view()) {
        if (isCounted(c))
            letters += c;
    }
    return letters;
}

String32 lettersFrom(const ldomXPointerBase& position, int count)
{
    String32 letters;
    ldomXPointerEx at(position);
    for (bool isText = at.atTextNode() || at.stepToNextText(); isText; isText = at.stepToNextText()) {
        const String32 text = at.nodeText(); // may be as long as a book
        for (int i = std::max(at.offset(), 0); i < text.length(); ++i) {
            if (letters.length() == count)
                return letters;
            if (isCounted(text[i]))
                letters += text[i];
        }
    }
    return letters;
}

LetterCount::LetterCount(const ldomDocument& document)
{
    for (ldomXPointerEx text(document.rootElement(), 0); text.stepToNextText();) {
        _texts.push_back({text.node(), _total});
        _total += int(std::ranges::count_if(text.nodeText(), isCounted));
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

std::optional<int> LetterCount::find(const String32& letters, int near, int reach) const
{
    const auto isBefore = [=](const Text& text) { return text.lettersBefore < near - reach; };
    auto text = std::ranges::partition_point(_texts, isBefore);
    if (text != _texts.begin())
        --text;
    const int start = text != _texts.end() ? text->lettersBefore : 0;
    String32 around;
    for (; text != _texts.end() && text->lettersBefore <= near + reach; ++text)
        around += countedLetters(ldomXPointerBase(text->node, 0).nodeText());

    std::optional<int> nearest;
    for (size_t at = 0; (at = around.view().find(letters.view(), at)) != around.view().npos; ++at) {
        const int found = start + int(at);
        if (std::abs(found - near) <= (nearest ? std::abs(*nearest - near) : reach))
            nearest = found;
    }
    return nearest;
}
