/*
 * Draws a gauge from two split pictures, the frame first and the slider over it.
 */
#include "gui/skin/scroll_skin.h"

void ZRScrollSkin::drawGauge(LVDrawBuf& buffer, const Rect& rect, int percent) const
{
    // A square counts as horizontal. With 25 percent, a body 200 wide is filled for 50.
    const bool isVertical = rect.width() < rect.height();
    const Rect body = insideBorders(rect);
    Rect filled = body;
    if (isVertical)
        filled.bottom = body.top + percent * body.height() / 100;
    else
        filled.right = body.left + percent * body.width() / 100;

    drawSplitImage(buffer, isVertical ? _vFrameImage : _hFrameImage, body);
    drawSplitImage(buffer, isVertical ? _vSliderImage : _hSliderImage, filled);
}
