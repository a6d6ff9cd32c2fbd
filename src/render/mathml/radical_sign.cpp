/*
 * Describes the hook of a radical sign as an SVG picture in a URL and later draws it from that URL
 * without an SVG parser. mathmlRadicalSignImage writes the picture; drawRadicalSign reads back
 * width, height and thickness alone, and pathOf computes the same three points for both. The path
 * and the colour in the URL are not read again. The format strings of writer and reader must
 * therefore agree to the letter up to the stroke width.
 */
#include "render/mathml/radical_sign.h"

#include <cmath>
#include <cstdio>
#include <vector>

#include "graphics/draw_buf.h"

namespace {

constexpr char kUrlPrefix[] = "data:image/svg;-zr-plain,";

struct Hook {
    int width = 0;
    int height = 0;
    int thickness = 0;
};

// Begins just outside the bottom right corner, where the stem ends, rises to the top edge and ends in a short tick.
std::array<Point, 3> pathOf(const Hook& hook)
{
    // The stem rises at 45 degrees, h + 2 pixels both ways. A hook of 18 x 10 gives (20, 12), (8,
    // 0) and (5, 3).
    const int w = hook.width;
    const int h = hook.height;
    return {Point{w + 2, h + 2}, Point{w - h, 0}, Point{w - h - h / 3, h / 3}};
}

// A book can write such a URL too, so the numbers have three digits at most.
bool readHook(const String8& url, Hook& hook)
{
    // The URL must have been checked for the prefix, which is skipped here; the -1 is for its
    // closing zero. A width of 1000 fails, because the quote is expected after the third digit.
    const int fields = std::sscanf(url.data() + std::size(kUrlPrefix) - 1,
                                   "<svg version='1.1' width='%3d' height='%3d' viewBox='%*[^']'><path fill='none'"
                                   " stroke-linecap='square' stroke-linejoin='miter' stroke-width='%3d.25'",
                                   &hook.width, &hook.height, &hook.thickness);
    return fields == 3 && hook.width > 0 && hook.height > 0 && hook.thickness > 0;
}

float distanceToSegment(float x, float y, Point from, Point to)
{
    const float dx = float(to.x - from.x);
    const float dy = float(to.y - from.y);
    x -= float(from.x);
    y -= float(from.y);
    // The nearest point of the line is held between the two ends; a segment without length would
    // divide zero by zero.
    const float along = from == to ? 0 : std::clamp((x * dx + y * dy) / (dx * dx + dy * dy), 0.0f, 1.0f);
    return std::hypot(x - along * dx, y - along * dy);
}

// How much of each pixel of `area` the stroke covers.
std::vector<uint8_t> strokeCoverage(const Hook& hook, const Rect& area)
{
    const auto [start, peak, end] = pathOf(hook);
    // Half the stroke, with the quarter pixel that the URL adds, and half a pixel for a soft edge.
    // For thickness 2 this is 1.625: a pixel centre 0.625 away is covered fully, one at 1.125 gets
    // 127, one at 1.625 nothing.
    const float reach = (float(hook.thickness) + 0.25f) / 2 + 0.5f;
    std::vector<uint8_t> coverage;
    coverage.reserve(size_t(area.width()) * size_t(area.height()));
    for (int row = area.top; row < area.bottom; ++row) {
        for (int column = area.left; column < area.right; ++column) {
            const float x = float(column) + 0.5f;
            const float y = float(row) + 0.5f;
            // The nearer segment decides, so the joint at the peak is not counted twice.
            const float distance = std::min(distanceToSegment(x, y, start, peak), distanceToSegment(x, y, peak, end));
            coverage.push_back(uint8_t(255 * std::clamp(reach - distance, 0.0f, 1.0f)));
        }
    }
    return coverage;
}

} // namespace

RadicalSignImage mathmlRadicalSignImage(int fontSize, int thickness, Color32 color)
{
    const int width = fontSize / 2;
    const int height = 3 * fontSize / 10;
    // From font size 20 on, the room is two pixels larger than the hook: size 40 asks for 20 x 12
    // and draws 18 x 10.
    const int slack = width >= 10 ? 2 : 0;
    const Hook hook = {width - slack, height - slack, thickness};
    const auto [start, peak, end] = pathOf(hook);

    char url[400];
    std::snprintf(url, sizeof url,
                  "%s<svg version='1.1' width='%d' height='%d' viewBox='0 0 %d %d'><path fill='none'"
                  " stroke-linecap='square' stroke-linejoin='miter' stroke-width='%d.25' stroke='#%06x'"
                  " d='M %d %d L %d %d L %d %d'/></svg>",
                  kUrlPrefix, hook.width, hook.height, hook.width, hook.height, hook.thickness, unsigned(color),
                  start.x, start.y, peak.x, peak.y, end.x, end.y);
    return {String8(url), width, height};
}

bool isRadicalSignUrl(const String8& url)
{
    return url.startsWithChars(kUrlPrefix);
}

void drawRadicalSign(const String8& url, LVDrawBuf& buffer, const Rect& box, Color32 color)
{
    Hook hook;
    if (!isRadicalSignUrl(url) || !readHook(url, hook))
        return;

    const Rect area = {0, -hook.thickness, hook.width, hook.height}; // the stroke rounds the peak above the top edge
    const std::vector<uint8_t> coverage = strokeCoverage(hook, area);
    // Aligned to the bottom right corner, so that the stem ends at the radicand whatever the size
    // of the cell.
    buffer.blendGlyph(box.right - area.width(), box.bottom - area.height(),
                      {coverage.data(), GlyphBitmapKind::Gray, area.width(), area.height(), area.width()}, &color);
}
