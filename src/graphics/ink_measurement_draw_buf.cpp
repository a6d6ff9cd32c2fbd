/*
 * Measures drawing by its bounds alone. The drawing methods reduce their arguments to a rectangle,
 * which growInk joins to the area found so far, and getInkArea reports the result. _ink means
 * something only while _hasInk is set, so clearing the flag is enough to start again.
 */
#include "graphics/ink_measurement_draw_buf.h"

LVInkMeasurementDrawBuf::LVInkMeasurementDrawBuf(bool drawInvisible, bool ignoreDecorations)
    : _drawInvisible(drawInvisible), _ignoreDecorations(ignoreDecorations)
{
}

bool LVInkMeasurementDrawBuf::getInkArea(Rect& ink) const
{
    if (_hasInk)
        ink = _ink;
    return _hasInk;
}

Rect LVInkMeasurementDrawBuf::clipRect() const
{
    // Ink from 10 to 50 across gives a clip from -990 to 1050.
    constexpr int kMargin = 1000;
    const Rect ink = _hasInk ? _ink : Rect{};
    return {ink.left - kMargin, ink.top - kMargin, ink.right + kMargin, ink.bottom + kMargin};
}

void LVInkMeasurementDrawBuf::growInk(const Rect& rect)
{
    // Sorted first, so a rectangle from 30 to 10 counts as 10 to 30. The first one replaces _ink,
    // as joining would count its unset value.
    const auto [left, right] = std::minmax({rect.left, rect.right});
    const auto [top, bottom] = std::minmax({rect.top, rect.bottom});
    if (_hasInk)
        _ink = {std::min(_ink.left, left), std::min(_ink.top, top), std::max(_ink.right, right),
                std::max(_ink.bottom, bottom)};
    else
        _ink = {left, top, right, bottom};
    _hasInk = true;
}

void LVInkMeasurementDrawBuf::fillRectangle(const Rect& rect, Color32 color)
{
    if (!_ignoreDecorations && color != _backgroundColor)
        growInk(rect);
}

void LVInkMeasurementDrawBuf::fillRectangleWithPattern(const Rect& rect, Color32 color0, Color32,
                                                       const std::array<uint8_t, 4>&)
{
    fillRectangle(rect, color0);
}

void LVInkMeasurementDrawBuf::drawDashedLine(const Rect& rect, Color32, int, int, DashDirection)
{
    if (!_ignoreDecorations)
        growInk(rect);
}

void LVInkMeasurementDrawBuf::blendGlyph(int x, int y, const GlyphPixels& glyph, const Color32*)
{
    // Counts even when decorations are ignored, and with the whole pixel box, empty edges
    // included.
    growInk({x, y, x + glyph.width, y + glyph.height});
}

void LVInkMeasurementDrawBuf::drawImage(const LVRef<LVImageSource>&, int x, int y, int width, int height, bool)
{
    growInk({x, y, x + width, y + height});
}
