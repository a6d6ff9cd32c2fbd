/*
 * Builds a tall bracket out of separate glyphs: two ends, a middle for those that have one, and an
 * extension drawn once into each gap. The painter first measures the glyphs and derives one scale
 * from their common ink width, then checks that the ends and the middle fit the height, and only
 * then draws. A refusal therefore leaves the buffer untouched.
 */
#include "render/mathml/bracket_pieces.h"

#include <algorithm>
#include <array>

#include "graphics/draw_buf.h"
#include "graphics/fonts/font.h"

namespace {

struct Bracket {
    Char32 whole;
    Char32 top;
    Char32 middle; // 0: has none
    Char32 bottom;
    Char32 extension;
};

constexpr Bracket kBrackets[] = {
    {'(', 0x239B, 0, 0x239D, 0x239C}, {')', 0x239E, 0, 0x23A0, 0x239F},      {'[', 0x23A1, 0, 0x23A3, 0x23A2},
    {']', 0x23A4, 0, 0x23A6, 0x23A5}, {'{', 0x23A7, 0x23A8, 0x23A9, 0x23AA}, {'}', 0x23AB, 0x23AC, 0x23AD, 0x23AA},
};

struct Piece {
    Char32 character;
    GlyphMetrics glyph;
};

// Draws the pieces so small that together they fit into the width of the bracket's box.
class BracketPainter {
public:
    BracketPainter(LVDrawBuf& buffer, LVFont& font, const Rect& box, const TextDrawing& options)
        : _buffer(buffer), _font(font), _box(box), _options(options)
    {
    }

    bool draw(const Bracket& bracket);

private:
    bool measure(const Bracket& bracket);
    // Rounds to the nearest pixel, and serves widths and heights alike so that the ends and the
    // middle keep their shape: with a width of 20 and a room of 15, a length of 10 becomes 8.
    int scaled(int length) const { return (length * _room + _width / 2) / _width; }
    int heightOf(const Piece& piece) const { return scaled(piece.glyph.height); }
    void drawPiece(const Piece& piece, int top, int bottom);

    LVDrawBuf& _buffer;
    LVFont& _font;
    const Rect& _box;
    // A copy, because drawPiece sets the fitted size anew for each piece.
    TextDrawing _options;
    std::array<Piece, 4> _pieces; // top, middle, bottom, extension
    int _left = 0;                // of all pieces, in the size of the font
    int _width = 1;
    int _room = 1; // for their ink, in the box
};

bool BracketPainter::measure(const Bracket& bracket)
{
    // The extension stands in for a missing middle, so that the loop below needs no exception;
    // draw gives it no height of its own.
    const Char32 middle = bracket.middle ? bracket.middle : bracket.extension;
    _pieces = {Piece{bracket.top, {}}, {middle, {}}, {bracket.bottom, {}}, {bracket.extension, {}}};
    int right = 0;
    _left = INT16_MAX;
    for (Piece& piece : _pieces) {
        if (!_font.glyphMetrics(piece.character, piece.glyph) || piece.glyph.width == 0)
            return false;
        // The pieces share one left edge and one width, which keeps their strokes in line: ink
        // from 2 to 9 and from 5 to 8 gives a left of 2 and a width of 7.
        _left = std::min<int>(_left, piece.glyph.originX);
        right = std::max<int>(right, piece.glyph.originX + piece.glyph.width);
    }
    _width = right - _left;
    // Three quarters of the box, but never more than the natural width, so pieces are not
    // enlarged: a width of 7 gets 6 in a box of 8, and 7 in a box of 20. The blank-glyph check
    // above keeps the upper bound of the clamp at 1 or more.
    _room = std::clamp(_box.width() * 3 / 4, 1, _width);
    return true;
}

bool BracketPainter::draw(const Bracket& bracket)
{
    if (!measure(bracket))
        return false;
    const auto& [top, middle, bottom, extension] = _pieces;
    const int middleHeight = bracket.middle ? heightOf(middle) : 0;
    if (heightOf(top) + middleHeight + heightOf(bottom) > _box.height())
        return false;

    // Without a middle this is the centre of the box, where the two extensions meet. In a box from
    // 0 to 100 with ends 20 high, they run from 18 to 52 and from 48 to 82.
    const int middleTop = (_box.top + _box.bottom - middleHeight) / 2;
    const int topEnd = _box.top + heightOf(top);
    const int bottomStart = _box.bottom - heightOf(bottom);
    constexpr int kOverlap = 2; // the ends of a piece may be blurred
    drawPiece(top, _box.top, topEnd);
    drawPiece(extension, topEnd - kOverlap, middleTop + kOverlap);
    if (bracket.middle)
        drawPiece(middle, middleTop, middleTop + middleHeight);
    drawPiece(extension, middleTop + middleHeight - kOverlap, bottomStart + kOverlap);
    drawPiece(bottom, bottomStart, _box.bottom);
    return true;
}

// The font leaves room for a glyph's bearings, and in a tall box a pixel above and below.
void BracketPainter::drawPiece(const Piece& piece, int top, int bottom)
{
    if (bottom <= top)
        return;
    const int left = std::max<int>(piece.glyph.originX, 0);
    const int width = std::max(scaled(piece.glyph.width), 1);
    // Where the ink is to begin; the text itself starts further left by the bearing, which is
    // counted in the fitted width.
    const int x = _box.left + (_box.width() - _room) / 2 + scaled(piece.glyph.originX - _left);
    _options.fittedWidth = left + width + std::max<int>(piece.glyph.rightBearing, 0);
    // A piece 30 high with a fitted width of 9 gets the margin, as 9 < 32: it is fitted to a
    // height of 32 and starts a pixel higher, so that its ink fills the 30.
    const int margin = _options.fittedWidth < bottom - top + 2 ? 1 : 0;
    _options.fittedHeight = bottom - top + 2 * margin;
    _font.drawText(_buffer, x - left, top - margin, &piece.character, 1, 0, _options);
}

} // namespace

bool drawBracketFromPieces(LVDrawBuf& buffer, LVFont& font, Char32 bracket, const Rect& box, const TextDrawing& options)
{
    const auto found = std::ranges::find(kBrackets, bracket, &Bracket::whole);
    return found != std::end(kBrackets) && BracketPainter(buffer, font, box, options).draw(*found);
}
