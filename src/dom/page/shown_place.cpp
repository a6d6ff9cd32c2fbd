#include "dom/page/shown_place.h"

#include <algorithm>

#include "core/text/char_classes.h"
#include "dom/document.h"
#include "dom/place/position.h"
#include "dom/tree/node.h"

namespace {

// To the first character of a text that is no blank. False for other nodes, unless they are pictures.
bool stepToContent(ldomXPointerEx& place)
{
    if (place.atElement())
        return place.node()->nameId() == ElementId::img || place.node()->nameId() == ElementId::image;
    const String32 text = place.nodeText();
    const auto* content =
        std::find_if_not(text.begin() + std::clamp(place.offset(), 0, text.length()), text.end(), isBlankChar);
    place.setOffset(int(content - text.begin()));
    return content != text.end();
}

} // namespace

int shownTopOf(const ldomXPointerBase& position)
{
    const int top = position.screenPoint().y;
    if (top >= 0 || !position.isSet() || ldomXPointerEx(position).isVisible())
        return top;
    if (ldomXPointerEx next = position; next.stepToNextVisibleText())
        return next.screenPoint().y;
    if (ldomXPointerEx previous = position; previous.stepToPrevVisibleText())
        return previous.screenPoint().y;
    return -1;
}

ldomXPointerBase firstContentFrom(const ldomXPointerBase& position, int bottom)
{
    ldomXPointerEx place(position);
    while (place.isSet() && !(stepToContent(place) && place.isVisible())) {
        if (!place.stepToFirstChild() && !place.stepPastSubtree())
            return {};
        if (Rect block; computeBlockRect(place, block) && block.top >= bottom)
            return {};
    }
    return place;
}

ldomXPointerBase targetOfAnchor(const ldomXPointerBase& anchor)
{
    constexpr int kMostBlankPages = 4;
    Rect block;
    if (!computeBlockRect(anchor, block))
        return anchor;
    const int bottom = block.bottom + kMostBlankPages * anchor.document()->pageHeight();
    const ldomXPointerBase content = firstContentFrom(anchor, bottom);
    return content.isSet() ? content : anchor;
}
