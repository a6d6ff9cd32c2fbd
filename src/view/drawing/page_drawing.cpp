// A screen as pixels: one page, a spread, or a band of the book in scroll mode.
#include "view/doc_view.h"

#include "core/log.h"
#include "dom/document.h"
#include "render/drawing/node_drawing.h"

namespace {

// The left page of a spread names the authors, the right one tells all the rest.
uint32_t spreadHeaderItems(uint32_t items, int pageIndex)
{
    // Even indices are left pages. Authors, title and clock leave the authors on page index 4, and
    // title and clock on 5. Items named in neither mask, such as the chapter marks, stay on both.
    constexpr uint32_t kRightPageOnly =
        HeaderPageNumber | HeaderPageCount | HeaderTitle | HeaderClock | HeaderBattery | HeaderPercent;
    return items & ~(pageIndex % 2 == 0 ? kRightPageOnly : uint32_t(HeaderAuthors));
}

} // namespace

void LVDocView::drawScreenTo(LVDrawBuf& buffer, int y, int pageIndex, bool resize)
{
    syncPosition();
    if (resize)
        buffer.resizeTo(_width, _height);
    buffer.resetClipRectangle();
    buffer.setForeground(_textColor);
    buffer.setSmoothScaling(true);                     // or small print in a picture can't be read
    buffer.setDitherImages(buffer.bitsPerPixel() < 8); // or few grays make blots of a photograph
    // Set afresh for each screen, because drawScroll() turns it off and leaves it so.
    buffer.setSkipClippedGlyphs(true);
    paintBackground(buffer);
    // The background is already painted here, so a view that isn't ready yet gives an empty screen
    // instead of stale pixels.
    if (!_document || !_document->rootElement() || !_mainFont || !_header.hasFont())
        return;
    _document->beginScreen();
    // In page mode y counts only when no page index is given; scroll mode goes by y alone.
    if (isPageMode())
        drawPages(buffer, pageIndex == ScreenKey::kNone ? _pages.pageIndexAtY(y) : pageIndex);
    else
        drawScroll(buffer, y);
    // The pages and bands leave their own clip rectangle behind, which would confine whatever is
    // drawn on the buffer next.
    buffer.resetClipRectangle();
}

void LVDocView::paintBackground(LVDrawBuf& buffer, int transparency)
{
    buffer.setBackground(_backgroundColor);
    if (transparency <= 0)
        buffer.clearTo(_backgroundColor);
    else
        buffer.fillRectangle(buffer.fullRect(), (_backgroundColor & kRgbBits) | Color32(transparency) << 24);

    if (buffer.bitsPerPixel() == 32 && pagesOnScreen() == 2) {
        const int fold = buffer.bufferWidth() / 2;
        // Halfway between each channel and 0x40: white gives 0x9E9E9E, black 0x202020. The mask
        // clears the low bits, so the shift moves no bit of one channel into the one below, and a
        // carry out of a channel comes back to it.
        const Color32 foldColor = ((_backgroundColor & 0xFCFCFC) + 0x404040) >> 1;
        buffer.fillRectangle({fold, 0, fold + 1, buffer.bufferHeight()}, foldColor);
    }
}

void LVDocView::drawPages(LVDrawBuf& buffer, int firstIndex)
{
    // When the book ends on the left page of a spread, the loop stops there and the right half
    // keeps its background.
    for (int i = 0; i < pagesOnScreen() && isPageIndex(firstIndex + i); ++i)
        DrawDocument(buffer, _pages[firstIndex + i], _pageRects[i]);
}

void LVDocView::DrawDocument(LVDrawBuf& buffer, const PageEntry& page, const Rect& pageRect)
{
    buffer.setClipRectangle(pageRect);
    if (page.isCover()) {
        const int right = pagesOnScreen() == 2 ? _pageRects[1].left : pageRect.right; // clear of the page beside it
        return drawCoverTo(buffer, {pageRect.left, pageRect.top, std::min(right, pageRect.right), pageRect.bottom});
    }

    if (!_selectionSpans.isEmpty())
        ZRLog::writeTrace("Entering DrawDocument() : %d ranges", _selectionSpans.count());

    // With no header the rectangle is empty, so its height adds nothing to the top of the text
    // below.
    const Rect header = _header.isShown() ? pageMarginsFor(page.index) : Rect();
    const int top = pageRect.top + _margins.top + (_header.isAtTop() ? header.height() : 0);
    // As high as the page's own content, not as the page rectangle: a page that ends early doesn't
    // show the first lines of the next one.
    const Rect band{pageRect.left, top, pageRect.right, top + page.height};
    drawBand(buffer, band, page.start);
    drawFootnotes(buffer, page, band);

    if (_header.isShown()) { // last, since a picture behind the text fills the whole page
        buffer.setClipRectangle(pageRect);
        // Clears from the page's outer edge to the inner edge of the header, so the margin outside
        // the header line is covered as well.
        buffer.fillRectangle(_header.isAtTop() ? Rect{pageRect.left, pageRect.top, pageRect.right, header.bottom}
                                               : Rect{pageRect.left, header.top, pageRect.right, pageRect.bottom},
                             _backgroundColor);
        const uint32_t items =
            pagesOnScreen() == 2 ? spreadHeaderItems(_header.headerItems(), page.index) : _header.headerItems();
        _header.paintHeaderLine(buffer, header, page.index, items, _pages.count());
    }
}

void LVDocView::drawPageHeader(LVDrawBuf& buffer, int pageIndex)
{
    if (!isPageIndex(pageIndex) || _pages[pageIndex].isCover() || !_header.isShown())
        return;
    const Rect header = pageMarginsFor(pageIndex);
    Rect strip = header;
    // Down to the end of the buffer, so that the margin below the line is cleared along with it.
    if (!_header.isAtTop())
        strip.bottom = buffer.bufferHeight();
    const DrawBufStateSaver saver(buffer);
    buffer.setClipRectangle(strip);
    buffer.fillRectangle(strip, _backgroundColor);
    _header.paintHeaderLine(buffer, header, pageIndex, _header.headerItems(), _pages.count());
}

// The band includes the side margins, into which punctuation hangs.
void LVDocView::drawBand(LVDrawBuf& buffer, const Rect& band, int documentY)
{
    if (band.isEmpty())
        return;
    buffer.setClipRectangle(band);
    ldomHighlightSpanList bookmarks = bookmarkSpansIn(documentY, documentY + band.height());
    drawDocumentNode(_document->rootElement(), buffer,
                     {.bandTop = band.top,
                      .bandHeight = band.height(),
                      .origin = {band.left + _margins.left, band.top - documentY},
                      .pageHeight = _height,
                      .marks = &_selectionSpans,
                      .bookmarks = &bookmarks});
}

void LVDocView::drawFootnotes(LVDrawBuf& buffer, const PageEntry& page, const Rect& textBand)
{
    if (page.footnotes.empty())
        return;
    // The notes stand at the foot of the text area, however short the text is. From a band top of
    // 50 and a text height of 700, two fragments of 40 and 30 start at 680, and are drawn at 680
    // and 720.
    int top = textBand.top + textHeight();
    for (const FootnoteFragment& fragment : page.footnotes)
        top -= fragment.height;

    int y = top;
    for (const FootnoteFragment& fragment : page.footnotes) {
        // Each fragment is a window on its own stretch of the document; the clip keeps out the
        // lines before and after it.
        buffer.setClipRectangle({textBand.left, y, textBand.right, y + fragment.height});
        drawDocumentNode(_document->rootElement(), buffer,
                         {.bandTop = y,
                          .bandHeight = fragment.height,
                          .origin = {textBand.left + _margins.left, y - fragment.start},
                          .pageHeight = _height,
                          .marks = &_selectionSpans,
                          .isExcerpt = true});
        y += fragment.height;
    }

    constexpr Color32 kFaint = 0x55000000;
    const int ruleWidth = textBand.width() / 7;
    const int ruleLeft = page.type & PAGE_FOOTNOTES_MOSTLY_RTL ? textBand.right - _margins.right - ruleWidth
                                                               : textBand.left + _margins.left;
    // A third of the font size above the first note: 8 pixels at size 24.
    const int ruleY = top - _fontSize / 3;
    // The rule lies above the notes, where the clip of the last fragment would cut it off.
    buffer.resetClipRectangle();
    buffer.fillRectangle({ruleLeft, ruleY, ruleLeft + ruleWidth, ruleY + 1}, (_textColor & kRgbBits) | kFaint);
}

void LVDocView::drawScroll(LVDrawBuf& buffer, int y)
{
    // The cover moves with the text: at y = 100 and a top margin of 20 its area starts at -80.
    // Once y reaches the cover's height, it is skipped.
    if (!_pages.isEmpty() && _pages[0].isCover() && y < _pages[0].height)
        drawCoverTo(buffer, {_margins.left, _margins.top - y, _width - _margins.right, _height - _margins.bottom - y});
    if (_header.isShown()) {
        const int pageIndex = _pages.pageIndexAtY(y);
        _header.paintHeaderLine(buffer, pageMarginsFor(pageIndex), pageIndex, _header.headerItems(), _pages.count());
    }
    // A line on the edge is shown in two parts, of which a step by one screen skips neither.
    buffer.setSkipClippedGlyphs(false);
    // This band starts at 0 and not at the left margin, which drawBand() adds itself.
    const Rect band = scrollBand();
    drawBand(buffer, {0, band.top, _width, band.bottom}, y);
}
