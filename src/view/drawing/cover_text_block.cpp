/*
 * Finds a large font size at which a text fits its area on one line or two, and draws it. The
 * constructor does the whole layout: for each cut of the text, fit() steps down through the sizes,
 * and layoutAtSize() tries one line, then a split at each kind of delimiter, with measure() as the
 * judge. The lines, font and line height of the last try stay in the object, where height() and
 * draw() find them.
 */
#include "view/drawing/cover_text_block.h"

#include "graphics/draw_buf.h"
#include "graphics/fonts/font_manager.h"

namespace {

constexpr int kLargestSize = 50;
constexpr int kSmallestSize = 11;
constexpr std::u32string_view kDelimiters = U"|,;:- _."; // the best places to break first

} // namespace

CoverTextBlock::CoverTextBlock(const String32& text, Look look, const Rect& area) : _look(std::move(look)), _area(area)
{
    for (const int length : {80, 50, 32, 16}) {
        _text = text.length() > length ? text.substr(0, length) + U"..." : text;
        if (fit())
            return;
    }
    layoutAtSize(2);
}

bool CoverTextBlock::fit()
{
    // An area of 400 by 90 starts at min(40, 30, 50) = 30, goes on by twos to 20, then by ones to
    // 11. An area narrower than 110 or lower than 33 starts below 11, so no size is tried here.
    int size = std::min({_area.width() / 10, _area.height() / 3, kLargestSize});
    for (; size >= kSmallestSize; size -= size > 30 ? 3 : size > 20 ? 2 : 1) {
        if (layoutAtSize(size))
            return true;
    }
    return false;
}

bool CoverTextBlock::layoutAtSize(int size)
{
    // Without a font the lines stay empty, so draw() has nothing to loop over and doesn't touch
    // the null font.
    _lines.clear();
    _font = globalFontManager->findOrCreateFont(size, _look.bold ? 800 : kRegularWeight, _look.italic,
                                                GenericFontFamily::SansSerif, _look.faces);
    if (!_font)
        return false;
    _lineHeight = _font->fontHeight() * 120 / 100;
    _lines = {_text};
    if (measure() || std::ranges::any_of(kDelimiters, [this](Char32 delimiter) { return splitNearMiddle(delimiter); }))
        return true;
    // Left for the constructor's last call, which ignores the result: the halves aren't measured
    // and may stick out of the area.
    _lines = {_text.substr(0, _text.length() / 2), _text.substr(_text.length() / 2)};
    return false;
}

bool CoverTextBlock::splitNearMiddle(Char32 delimiter)
{
    const int middle = _text.length() / 2;
    int best = -1;
    for (int i = 0; i < _text.length(); ++i) {
        if (_text[i] == delimiter && (best < 0 || std::abs(i - middle) < std::abs(best - middle)))
            best = i;
    }
    if (best < 0)
        return false;
    // A bar is dropped; another delimiter stays at the end of the first line. "One: Two" becomes
    // "One:" and "Two" once measure() has trimmed the space.
    _lines = {_text.substr(0, delimiter == '|' ? best : best + 1), _text.substr(best + 1)};
    return measure();
}

bool CoverTextBlock::measure()
{
    int width = 0;
    for (String32& line : _lines) {
        line.trim();
        width = std::max(width, _font->textWidth(line));
    }
    return width < _area.width() && height() < _area.height();
}

void CoverTextBlock::draw(LVDrawBuf& buffer, Alignment alignment, bool centerVertically) const
{
    int y = _area.top + (centerVertically ? (_area.height() - height()) / 2 : 0);
    for (const String32& line : _lines) {
        const int slack = _area.width() - _font->textWidth(line);
        const int x = _area.left + (alignment == Right ? slack : alignment == Center ? slack / 2 : 0);
        _font->drawText(buffer, x, y, line.data(), line.length(), '?', {.glyphColor = &_look.color});
        y += _lineHeight;
    }
}
