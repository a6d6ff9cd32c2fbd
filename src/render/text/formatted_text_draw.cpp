// Draws formatted lines from the back to the front: backgrounds, bookmarks, words, marks; and the floats over all.
#include <optional>

#include "dom/page/highlight.h"
#include "dom/tree/node.h"
#include "dom/tree/render_box.h"
#include "graphics/draw_buf.h"
#include "graphics/fonts/font.h"
#include "render/block/formatted_line_rules.h"
#include "render/drawing/node_drawing.h"
#include "render/drawing/picture_drawing.h"
#include "render/mathml/bracket_pieces.h"
#include "render/text/format_pass.h"
#include "style/render_method.h"

namespace {

constexpr Color32 kBookmarkShade = 0xAAAAAA;
constexpr Color32 kBookmarkShadeOnBlack = 0x555555;
constexpr uint32_t kUnderlineBookmarks = 2; // as the setting has it
constexpr uint32_t kDecorations = LSRC_UNDERLINE | LSRC_OVERLINE | LSRC_LINE_THROUGH;
// drawText copies these bits from the source's flags into the options for the font without
// translating them, so both sets must have equal values.
static_assert(kDecorations == (kTextUnderline | kTextOverline | kTextLineThrough));

bool isOpaqueEnough(Color32 color)
{
    // The top bit alone decides: 0x7F in the highest byte still paints, 0x80 doesn't.
    return !(color & 0x80000000);
}

// A bracket that is stretched to a line keeps the room that it has above and below itself in its font, or it would
// tower over the letters. The box of an accent is lower than a line: it has been cut to the ink.
int blankAroundStretched(LVFont& font, Char32 character, int boxHeight)
{
    GlyphMetrics glyph;
    if (boxHeight < font.fontHeight() || !font.glyphMetrics(character, glyph))
        return 0;
    return std::max(font.fontHeight() - glyph.height, 0);
}

// Spans within the text, and the same in document coordinates for the boxes inside it, made when first needed.
class SpanList {
public:
    // An empty list is treated like a missing one, so the other methods need a single test.
    explicit SpanList(const ldomHighlightSpanList* spans) : _spans(spans && !spans->isEmpty() ? spans : nullptr) {}

    template <class Paint>
    void forEachPieceIn(const Rect& line, Paint paint) const
    {
        if (!_spans)
            return;
        for (const ldomHighlightSpan& span : *_spans) {
            if (Rect piece; span.clipToRect(line, piece))
                paint(piece);
        }
    }

    // The offset comes from the final block around the box and not from the box itself, so the
    // list made for the first box serves the later ones of the same text. The result points into
    // this object and lives no longer than it.
    const ldomHighlightSpanList* forBox(ldomNode* box)
    {
        if (!_spans)
            return nullptr;
        if (_translated.isEmpty())
            translateHighlightSpans(*_spans, _translated, box);
        return &_translated;
    }

private:
    const ldomHighlightSpanList* _spans;
    ldomHighlightSpanList _translated;
};

class TextPainter {
public:
    TextPainter(const FormattedText& text, LVDrawBuf& buffer, Point origin, const ldomHighlightSpanList* marks,
                const ldomHighlightSpanList* bookmarks)
        : _text(text), _buffer(buffer), _origin(origin), _clip(buffer.clipRect()), _marks(marks), _bookmarks(bookmarks)
    {
    }

    void drawLines();
    void drawFloats();

private:
    bool isBoxText() const;
    bool isWhole(const FormattedLine& line) const;
    bool isOnPage(const FormattedLine& line) const;
    bool isHidden(const FormattedWord& word) const;
    bool holdsBlock(const FormattedLine& line) const;
    Rect inBuffer(const Rect& rect) const
    {
        return {rect.left + _origin.x, rect.top + _origin.y, rect.right + _origin.x, rect.bottom + _origin.y};
    }
    Point baselineStartOf(const FormattedLine& line, const FormattedWord& word) const
    {
        return {_origin.x + line.x + word.x, _origin.y + line.y + line.baseline + word.y};
    }

    void drawLine(const FormattedLine& line);
    void drawBackgrounds(const FormattedLine& line);
    void drawBookmark(Rect piece);
    void drawText(const FormattedLine& line, const FormattedWord& word, const FormattedWord* previous);
    void drawImage(const FormattedLine& line, const FormattedWord& word);
    void drawInlineBox(const FormattedLine& line, ldomNode* node);
    void drawBox(ldomNode* node, int y, int height, bool hasOwnMarks = true);

    const FormattedText& _text;
    LVDrawBuf& _buffer;
    const Point _origin;
    // Copied before drawLines and drawInlineBox change the clip of the buffer, so that every test
    // of what is on the page uses the page's own rectangle.
    const Rect _clip;
    SpanList _marks;
    SpanList _bookmarks;
};

void TextPainter::drawLines()
{
    if (isBoxText()) {
        drawLine(_text.lines().front());
        return;
    }
    std::optional<DrawBufStateSaver> pageClip;
    for (const FormattedLine& line : _text.lines()) {
        const int top = _origin.y + line.y;
        // Relies on the lines being in order from top to bottom: the first one below the page ends
        // the search.
        if (top >= _clip.bottom)
            break;
        if (!isOnPage(line))
            continue;
        // With a clip from 50 to 750 in a buffer 800 high, a whole line may paint from 0 to 800,
        // and a cut line that starts on the page from 0 to 750. A cut line that started above the
        // page sets no clip here, as its upper part must not show again.
        if (const bool whole = isWhole(line); whole || (top >= _clip.top && _buffer.skipsClippedGlyphs())) {
            if (!pageClip)
                pageClip.emplace(_buffer);
            // Also for raised initials and accents.
            _buffer.setClipRectangle({_clip.left, 0, _clip.right, whole ? _buffer.bufferHeight() : _clip.bottom});
        }
        drawLine(line);
    }
}

// A buffer that doesn't skip clipped glyphs has no whole lines. Its lines are then drawn on each
// page they overlap and cut by the clip.
bool TextPainter::isWhole(const FormattedLine& line) const
{
    return _buffer.skipsClippedGlyphs() && fitsIntoMargin(line.height, _text.formatter()->pageHeight);
}

// Of lines that begin above the page's end. The lower margin has more room than the upper one, below the header.
bool TextPainter::isOnPage(const FormattedLine& line) const
{
    const int top = _origin.y + line.y;
    if (!isWhole(line))
        return top + line.height > _clip.top;
    const int head = top + line.height / 4;
    return head >= _clip.top && head < _clip.bottom;
}

// Such text fills the box of its element, wherever its line is.
bool TextPainter::isBoxText() const
{
    if (_text.lines().size() != 1)
        return false;
    const std::span<const FormattedWord> words = _text.words(_text.lines().front());
    return !words.empty() && (_text.sourceOf(words.front()).flags & LSRC_BOX_TEXT);
}

bool TextPainter::isHidden(const FormattedWord& word) const
{
    return textSourceStyleValue(_text.sourceOf(word), SourceStyleValue::Hidden) && !_buffer.drawsInvisibleContent();
}

// A mark that is inverted twice is gone. So a block in a line inverts its own, and the line those of any other box.
bool TextPainter::holdsBlock(const FormattedLine& line) const
{
    // drawLine and drawInlineBox both ask this, and must get the same answer: either the line
    // inverts the marks or the box receives them.
    const std::span<const FormattedWord> words = _text.words(line);
    return words.size() == 1 && words[0].flags & WORD_INLINE_BOX &&
           _text.sourceOf(words[0]).node->isInlineBoxAroundBlock();
}

void TextPainter::drawLine(const FormattedLine& line)
{
    const Rect box{line.x, line.y, line.x + line.width, line.y + line.height};
    drawBackgrounds(line);
    _bookmarks.forEachPieceIn(box, [this](const Rect& piece) { drawBookmark(inBuffer(piece)); });

    // Hidden words are skipped before this is set, so a decoration can reach back over them to the
    // last visible word of the same source.
    const FormattedWord* previous = nullptr;
    for (const FormattedWord& word : _text.words(line)) {
        if (isHidden(word))
            continue;
        if (word.flags & WORD_IMAGE)
            drawImage(line, word);
        else if (word.flags & WORD_INLINE_BOX)
            drawInlineBox(line, _text.sourceOf(word).node);
        else
            drawText(line, word, previous);
        previous = &word;
    }

    // Inverting works on the pixels that are already there, so it has to follow the backgrounds
    // and the words.
    if (!holdsBlock(line))
        _marks.forEachPieceIn(box, [this](const Rect& piece) { _buffer.invertRectangle(inBuffer(piece)); });
}

// Neighbours of one colour share a rectangle, so that the gaps of a justified line are filled too.
void TextPainter::drawBackgrounds(const FormattedLine& line)
{
    Color32 color = kSourceColorNone;
    Rect run{0, line.y, 0, line.y + line.height};
    const auto fillRun = [&] {
        if (isOpaqueEnough(color))
            _buffer.fillRectangle(inBuffer(run), color);
    };

    // Words at 0 to 30 and 36 to 60 with one background give a single rectangle from 0 to 60. A
    // change of colour starts the next run at its own word, so the gap before that word stays
    // unfilled. Objects and hidden words neither end a run nor extend it.
    for (const FormattedWord& word : _text.words(line)) {
        if (word.isObject() || isHidden(word))
            continue;
        if (const Color32 background = _text.sourceOf(word).background; background != color) {
            fillRun();
            color = background;
            run.left = line.x + word.x;
        }
        run.right = line.x + word.x + word.width;
    }
    // The loop fills a run when the next colour begins, which leaves the last one to be filled
    // here.
    fillRun();
}

// The rule lies along the foot of the line, below the underline of links.
void TextPainter::drawBookmark(Rect piece)
{
    constexpr int kLineHeightsInRule = 24;
    // The upper bits have to go, because the shade is chosen by comparing plain numbers: white
    // text, 0xFFFFFF, is above 0xAAAAAA and gets the dark shade, black text the light one.
    const Color32 ink = _buffer.textColor() & kRgbBits;
    if (_text.formatter()->settings.highlightValues.back() != kUnderlineBookmarks) {
        _buffer.fillRectangle(piece, ink > kBookmarkShade ? kBookmarkShadeOnBlack : kBookmarkShade);
        return;
    }
    // A piece 48 high gets a rule of 2 pixels; one of 20 would get 0 and is raised to 1.
    piece.top = piece.bottom - std::max(piece.height() / kLineHeightsInRule, 1);
    _buffer.fillRectangle(piece, ink);
}

void TextPainter::drawText(const FormattedLine& line, const FormattedWord& word, const FormattedWord* previous)
{
    const TextSource& source = _text.sourceOf(word);
    const bool hyphenated = word.flags & WORD_HYPHEN;
    std::u32string_view text = _text.textOf(word);
    // For a word of nothing but soft hyphens the search returns npos, and adding 1 wraps to 0: the
    // text becomes empty and the next test leaves. A word that ends in a hyphen keeps its
    // characters, as addHyphen is set for it.
    if (!hyphenated && text.ends_with(kSoftHyphen)) // a font shows a last one
        text = text.substr(0, text.find_last_not_of(kSoftHyphen) + 1);
    if (text.empty() || source.colour == kSourceColorInvisible)
        return;

    // The other bits of the source's flags mean something else to the font, hence the mask.
    // addedSpacing is what the alignment of the line put between the letters, and the word's width
    // already includes it.
    TextDrawing options{.addHyphen = hyphenated,
                        .language = source.language,
                        .flags = source.flags & kDecorations,
                        .letterSpacing = source.letterSpacing + word.addedSpacing,
                        .decorationWidth = word.width};
    // If the previous word ends at 50 and this one starts at 56, the decoration reaches back 6
    // pixels and closes the gap, however far the line was stretched. Between different sources the
    // gap stays free, since the neighbour may have no decoration.
    if (previous && previous->source == word.source)
        options.decorationBack = word.x - (previous->x + previous->width);

    Point corner = baselineStartOf(line, word);
    // The position so far is on the baseline, but the font is given the top of its own line.
    corner.y -= source.font->fontBaseline();
    // A stretched character ignores the place of its word: it starts at the origin of the text and
    // takes its size from the box of the parent element. Of a blank of 10 pixels, 5 go above it
    // and the height shrinks by 10, which leaves 5 below.
    if ((source.flags & LSRC_BOX_TEXT) && source.node) {
        ldomRenderBoxAccess box(source.node->parentNode());
        const int blank = blankAroundStretched(*source.font, text.front(), box.getHeight());
        corner = {_origin.x, _origin.y + blank / 2};
        options.flags |= kTextFitted;
        options.fittedWidth = box.getWidth();
        options.fittedHeight = box.getHeight() - blank;
    }
    const Rect fitted = {corner.x, corner.y, corner.x + options.fittedWidth, corner.y + options.fittedHeight};

    // Saved only when the source brings a colour of its own. The saver puts the old ones back when
    // the method ends, so the next word doesn't inherit them.
    std::optional<DrawBufStateSaver> colors;
    if (source.colour != kSourceColorNone || source.background != kSourceColorNone)
        colors.emplace(_buffer);
    if (source.colour != kSourceColorNone)
        _buffer.setForeground(source.colour);
    if (source.background != kSourceColorNone)
        _buffer.setBackground(source.background);
    // Plain text skips the pieces by the first test. Fitted text goes to the font only when it
    // can't be put together from pieces; the options then carry the size to fit.
    if (!(options.flags & kTextFitted) || !drawBracketFromPieces(_buffer, *source.font, text.front(), fitted, options))
        source.font->drawText(_buffer, corner.x, corner.y, text.data(), int(text.size()), kMissingGlyph, options);
}

void TextPainter::drawImage(const FormattedLine& line, const FormattedWord& word)
{
    const TextSource& source = _text.sourceOf(word);
    // The picture stands on the baseline, moved by the word's own offset, and extends upwards by
    // its height.
    const auto [left, bottom] = baselineStartOf(line, word);
    drawPicture(source.node, _buffer, {left, bottom - source.height, left + source.width, bottom});
}

// A box in a line may reach into the page's margins, but not where the page cuts its line: a formula can be higher than
// a page. An embedded block runs over pages like any other.
void TextPainter::drawInlineBox(const FormattedLine& line, ldomNode* node)
{
    const DrawBufStateSaver clip(_buffer);
    // Only the side that the page cuts is closed. A formula from 600 to 900 on a page that ends at
    // 750 stops there but may still reach up into the margin; on the next page its upper side is
    // closed instead. A box around a block keeps the clip in force.
    if (!node->isInlineBoxAroundBlock()) {
        const int top = _origin.y + line.y;
        const bool whole = isWhole(line);
        Rect reach = _buffer.fullRect();
        if (!whole && top < _clip.top)
            reach.top = _clip.top;
        if (!whole && top + line.height > _clip.bottom)
            reach.bottom = _clip.bottom;
        _buffer.setClipRectangle(reach);
    }
    ldomRenderBoxAccess box(node);
    // The box has its own top, which placeInlineBoxes stored in the same coordinates as the
    // line's; it can differ from the top of the line.
    drawBox(node, box.getY(), line.height, holdsBlock(line));
}

void TextPainter::drawFloats()
{
    for (const FormattedFloat& placed : _text.floats()) {
        // Without a source there is no node to draw.
        if (!placed.source)
            continue;
        ldomRenderBoxAccess box(placed.source->node);
        // What overflows the float counts too, so that a float outside the page is still drawn
        // when its overflow reaches in.
        const int top = _origin.y + placed.y - box.getOverflowTop();
        const int bottom = _origin.y + placed.y + placed.height + box.getOverflowBottom();
        if (top < _clip.bottom && bottom > _clip.top)
            drawBox(placed.source->node, placed.y,
                    std::max(_text.formatter()->pageHeight, placed.height + box.getOverflowBottom()));
    }
}

// The position is relative to the text, and the origin is added here. Bookmarks go down to the box
// even where the line has painted them: a second fill in one colour does no harm, unlike a second
// inversion.
void TextPainter::drawBox(ldomNode* node, int y, int height, bool hasOwnMarks)
{
    drawDocumentNode(node, _buffer,
                     {.bandTop = _origin.y + y,
                      .bandHeight = height,
                      .origin = _origin,
                      .pageHeight = _text.formatter()->pageHeight,
                      .marks = hasOwnMarks ? _marks.forBox(node) : nullptr,
                      .bookmarks = _bookmarks.forBox(node)});
}

} // namespace

void FormattedText::draw(LVDrawBuf& buffer, int x, int y, const ldomHighlightSpanList* marks,
                         const ldomHighlightSpanList* bookmarks)
{
    // The painter goes through the lines as they stand, so they have to be complete before it
    // starts.
    completeLines();
    TextPainter painter(*this, buffer, {x, y}, marks, bookmarks);
    painter.drawLines();
    painter.drawFloats();
}

void translateHighlightSpans(const ldomHighlightSpanList& source, ldomHighlightSpanList& target, ldomNode* node)
{
    // The search starts at the parent, so a node that is itself a final block takes the one around
    // it.
    ldomNode* block = node->parentNode();
    while (block && block->renderMethod() != RenderMethod::final)
        block = block->parentNode();
    Rect content;
    if (block)
        block->computeAbsoluteRect(content, true);
    // With the block's content at 100, 2000 a span at 5, 30 moves to 105, 2030. The spans are
    // appended and the target isn't cleared, so the caller has to pass an empty list.
    for (const ldomHighlightSpan& span : source)
        target.add(span.shifted(content.left, content.top));
}
