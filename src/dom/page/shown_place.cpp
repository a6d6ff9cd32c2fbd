#include "dom/page/shown_place.h"

#include "dom/place/position.h"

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
