// Boxes that are drawn without a skin.
#pragma once

#include "graphics/draw_buf.h"

// Negative amounts grow the rectangle. The caller keeps twice the inset within the size: a width
// of 10 inset by 6 puts left at 6 and right at 4.
constexpr Rect inset(const Rect& rect, int dx, int dy)
{
    return {rect.left + dx, rect.top + dy, rect.right - dx, rect.bottom - dy};
}

constexpr Rect inset(const Rect& rect, int by)
{
    return inset(rect, by, by);
}

// Along the inside of the rectangle's edges.
inline void drawFrame(LVDrawBuf& buffer, const Rect& rect, int thickness, Color32 color)
{
    // All four strips stay inside: a height of 50 and a thickness of 2 fill 0 to 2 and 48 to 50.
    // The corners are filled twice.
    buffer.fillRectangle({rect.left, rect.top, rect.right, rect.top + thickness}, color);
    buffer.fillRectangle({rect.left, rect.bottom - thickness, rect.right, rect.bottom}, color);
    buffer.fillRectangle({rect.left, rect.top, rect.left + thickness, rect.bottom}, color);
    buffer.fillRectangle({rect.right - thickness, rect.top, rect.right, rect.bottom}, color);
}
