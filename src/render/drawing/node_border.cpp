#include "render/drawing/node_border.h"

#include <array>

#include "graphics/draw_buf.h"
#include "style/style_metrics.h"
#include "style/style_record.h"

namespace {

constexpr int kDefaultWidth = 2;
constexpr int kEndlessDash = 1 << 16;

struct Side {
    BorderStyle style = BorderStyle::None; // None: not drawn
    int width = 0;
    Color32 color = 0;
    Color32 light = 0xAAAAAA;
    Color32 dark = 0x555555;

    // What it takes of a corner. A broken line leaves the corner to its neighbour.
    int widthInCorner() const { return style == BorderStyle::Dotted || style == BorderStyle::Dashed ? 0 : width; }
};

Color32 darkened(Color32 color)
{
    const auto channel = [color](int shift) { return ((color >> shift & 0xFF) * 160 / 255) << shift; };
    return channel(16) | channel(8) | channel(0);
}

Side sideOf(ldomNode* node, const StyleRecord& style, BorderSide which, Color32 textColor)
{
    const StyleLength width = style.borderWidth[which];
    const StyleLength color = style.borderColor[which];
    const bool hasWidth = width.value != 0 || width.isInherit() || width.isUnspecified();
    if (style.borderStyle(which) == BorderStyle::None || !hasWidth || color.is(LengthKeyword::transparent))
        return {};

    const int pixels = lengthToPixels(node, width, 0);
    Side side = {style.borderStyle(which), pixels > 0 ? pixels : kDefaultWidth, textColor};
    if (color.isColor()) {
        side.color = side.light = Color32(color.value);
        side.dark = darkened(side.color);
    }
    return side;
}

// Paints one side as lines of one pixel along its edge. Line 0 is the outermost.
class SidePainter {
public:
    SidePainter(LVDrawBuf& buffer, const Rect& box, const std::array<Side, 4>& sides, BorderSide which);

    void paint();

private:
    // The first and last pixel of one line, from which the others follow by the slopes of the corners.
    struct Mitre {
        int line;
        int first;
        int last;
    };

    void paintDashed(Color32 color, int dash, int gap);
    void paintDouble();
    void paintCarved(Color32 outer, Color32 inner);
    void fillLines(int from, int to, const Mitre& mitre, Color32 color);
    template <class Paint>
    void forVisibleLines(int from, int to, const Mitre& mitre, Paint paintLine) const;
    int middleLine() const { return (int(_edge + _inward * _side.width / 2.0) - _edge) * _inward; }

    LVDrawBuf& _buffer;
    const Side& _side;
    bool _horizontal;
    int _inward; // 1 for the top and left side, else -1
    int _edge;   // the row or column of line 0
    Mitre _outer;
    int _startNeighbour; // the widths of the sides that it meets
    int _endNeighbour;
};

SidePainter::SidePainter(LVDrawBuf& buffer, const Rect& box, const std::array<Side, 4>& sides, BorderSide which)
    : _buffer(buffer), _side(sides[which]), _horizontal(which == kBorderTop || which == kBorderBottom),
      _inward(which == kBorderTop || which == kBorderLeft ? 1 : -1),
      _edge(std::array{box.top, box.right - 1, box.bottom - 1, box.left}[which]),
      _outer(_horizontal ? Mitre{0, box.left, box.right - 1} : Mitre{0, box.top, box.bottom - 1}),
      _startNeighbour(sides[_horizontal ? kBorderLeft : kBorderTop].widthInCorner()),
      _endNeighbour(sides[_horizontal ? kBorderRight : kBorderBottom].widthInCorner())
{
}

void SidePainter::paint()
{
    const Color32 sunken = _inward > 0 ? _side.dark : _side.light; // the light comes from the top left
    const Color32 raised = _inward > 0 ? _side.light : _side.dark;
    switch (_side.style) {
    case BorderStyle::Solid:
        return paintDashed(_side.color, kEndlessDash, 0);
    case BorderStyle::Dotted:
        return paintDashed(_side.color, _side.width, _side.width);
    case BorderStyle::Dashed:
        return paintDashed(_side.color, 3 * _side.width, 3 * _side.width);
    case BorderStyle::Double:
        return paintDouble();
    case BorderStyle::Groove:
        return paintCarved(sunken, raised);
    case BorderStyle::Ridge:
        return paintCarved(raised, sunken);
    case BorderStyle::Inset:
        return paintDashed(sunken, kEndlessDash, 0);
    case BorderStyle::Outset:
        return paintDashed(raised, kEndlessDash, 0);
    case BorderStyle::None:
        return;
    }
}

void SidePainter::paintDashed(Color32 color, int dash, int gap)
{
    const DashDirection direction = _horizontal ? DashDirection::Horizontal : DashDirection::Vertical;
    forVisibleLines(0, _side.width - 1, _outer,
                    [&](const Rect& line) { _buffer.drawDashedLine(line, color, dash, gap, direction); });
}

// The inner stroke ends one line inside the border's width, which keeps a gap even in a thin border.
void SidePainter::paintDouble()
{
    const auto strokeIn = [](int half) { return half / (half > 2 ? 3 : 2); };
    const int middle = middleLine();
    fillLines(0, strokeIn(middle), _outer, _side.color);

    const Mitre inner = {_side.width, _outer.first + _startNeighbour, _outer.last - _endNeighbour};
    fillLines(_side.width - strokeIn(_side.width - middle), _side.width, inner, _side.color);
}

void SidePainter::paintCarved(Color32 outer, Color32 inner)
{
    const Mitre middle = {middleLine(), int(_outer.first + _startNeighbour / 2.0),
                          int(_outer.last - _endNeighbour / 2.0)};
    fillLines(0, middle.line, _outer, outer);
    fillLines(middle.line, _side.width - 1, middle, inner);
}

void SidePainter::fillLines(int from, int to, const Mitre& mitre, Color32 color)
{
    forVisibleLines(from, to, mitre, [&](const Rect& line) { _buffer.fillRectangle(line, color); });
}

// Lines outside the clip are not visited: a book can ask for millions of them.
template <class Paint>
void SidePainter::forVisibleLines(int from, int to, const Mitre& mitre, Paint paintLine) const
{
    const Rect clip = _buffer.clipRect();
    const auto [nearest, farthest] = std::minmax({((_horizontal ? clip.top : clip.left) - _edge) * _inward,
                                                  ((_horizontal ? clip.bottom : clip.right) - _edge) * _inward});
    const double startSlope = double(_startNeighbour) / _side.width;
    const double endSlope = double(_endNeighbour) / _side.width;

    for (int line = std::max(from, nearest); line <= std::min(to, farthest); ++line) {
        const int start = int(mitre.first + (line - mitre.line) * startSlope);
        const int end = int(mitre.last - (line - mitre.line) * endSlope + 1);
        const int across = _edge + line * _inward;
        if (start < end)
            paintLine(_horizontal ? Rect{start, across, end, across + 1} : Rect{across, start, across + 1, end});
    }
}

} // namespace

void drawNodeBorder(ldomNode* node, const StyleRecord& style, LVDrawBuf& buffer, const Rect& box)
{
    constexpr std::array kSides = {kBorderTop, kBorderRight, kBorderBottom, kBorderLeft};
    if (std::ranges::all_of(kSides, [&](BorderSide side) { return style.borderStyle(side) == BorderStyle::None; }))
        return;

    std::array<Side, 4> sides;
    for (const BorderSide side : kSides)
        sides[side] = sideOf(node, style, side, buffer.textColor());
    for (const BorderSide side : kSides)
        SidePainter(buffer, box, sides, side).paint();
}
