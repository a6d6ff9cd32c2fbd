#include "dom/place/letter_count.h"

#include <algorithm>
#include <functional>

#include "core/text/char_classes.h"
#include "dom/document.h"

int lettersBefore(const ldomXPointerBase& position)
{
    if (!position.isSet())
        return 0;
    const ldomXPointerEx end(position);
    int count = 0;
    for (ldomXPointerEx text(position.document()->rootElement(), 0); text.stepToNextText();) {
        if (text.comparePosition(end) >= 0)
            break;
        String32 letters = text.nodeText();
        if (text.node() == end.node())
            letters = letters.substr(0, end.offset());
        count += int(std::ranges::count_if(letters, std::not_fn(isBlankChar)));
    }
    return count;
}

ldomXPointerBase positionAfterLetters(const ldomDocument& document, int count)
{
    for (ldomXPointerEx text(document.rootElement(), 0); text.stepToNextText();) {
        const String32 letters = text.nodeText();
        for (int i = 0; i < letters.length(); ++i) {
            if (!isBlankChar(letters[i]) && count-- == 0)
                return {text.node(), i};
        }
    }
    return {};
}
