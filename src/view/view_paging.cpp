// Where the reader is: from the reading position to the page or y on the screen, and back.
#include "view/doc_view.h"

#include "dom/document.h"
#include "dom/page/hit_test.h"
#include "dom/page/shown_place.h"

namespace {

constexpr int kMaxScrollBarValue = 16384;

// A search that goes from one row of pixels to the next meets the same position again and again.
class TopFinder {
public:
    int operator()(const ldomXPointerBase& position)
    {
        if (position != _position) {
            _position = position;
            _top = position.screenPoint().y;
        }
        return _top;
    }

private:
    ldomXPointerBase _position;
    int _top = -1;
};

} // namespace

// -- moving -----------------------------------------------------------------------------------------------------------

void LVDocView::syncPosition()
{
    checkRender();
    if (std::exchange(_isPosValid, true))
        return;
    const int y = std::max(shownTopOf(_position), 0);
    if (isPageMode())
        jumpToPage(_position.isSet() ? _pages.pageIndexAtY(y) : 0, !_position.isSet());
    else
        scrollTo(y, lastScrollY(), false);
}

void LVDocView::jumpToPointer(const ldomXPointerBase& position)
{
    checkRender();
    _position = position;
    _isPosValid = false;
}

bool LVDocView::jumpToPage(int index, bool updatePosition, bool alignToSpread)
{
    checkRender();
    if (_pages.isEmpty())
        return false;
    int shown = isPageIndex(index) ? index : isPageMode() && index > 0 ? _pages.count() - 1 : 0;
    if (alignToSpread)
        shown = firstPageOfScreen(shown);
    showPlace(pageStartY(shown), shown, updatePosition);
    return isPageIndex(index);
}

void LVDocView::jumpToY(int y, bool updatePosition, bool allowPastEnd)
{
    checkRender();
    if (isPageMode())
        jumpToPage(_pages.pageIndexAtY(y), updatePosition);
    else
        scrollTo(y, allowPastEnd ? y : lastScrollY(), updatePosition);
}

bool LVDocView::jumpToScrollPos(int scrollPos)
{
    const int y = scrollPosToY(scrollPos);
    if (isPageMode() && y == getDocY())
        return false;
    jumpToY(y);
    return true;
}

bool LVDocView::moveByScreens(int count)
{
    syncPosition();
    const int oldY = _posY;
    const int oldPage = _pageIndex;
    const auto stepped = [=](int from, int step) {
        return int(std::clamp<int64_t>(from + int64_t(count) * step, -1, INT32_MAX));
    };
    if (isPageMode()) {
        jumpToPage(stepped(oldPage, pagesOnScreen()));
        return _pageIndex != oldPage;
    }
    scrollTo(stepped(oldY, scrollBand().height()), lastScrollY(), true);
    return _posY != oldY;
}

// Where the screen ends with the book.
int LVDocView::lastScrollY()
{
    return docFullHeight() - scrollBand().height();
}

void LVDocView::scrollTo(int y, int maxY, bool updatePosition)
{
    y = std::max(std::min(y, maxY), 0);
    showPlace(y, _pages.pageIndexAtY(y), updatePosition);
}

// Leaves the place alone when the page is on the screen.
void LVDocView::showPageAt(int y, bool updatePosition)
{
    const int page = _pages.pageIndexAtY(y);
    if (const int first = currentPageIndex(); page < first || page >= first + pagesOnScreen())
        jumpToPage(page, updatePosition);
}

void LVDocView::showPlace(int y, int pageIndex, bool updatePosition)
{
    _posY = y;
    _pageIndex = pageIndex;
    _isPosValid = true;
    // A cover has no position of its own; the unset one leads back to it.
    const bool showsCover = y == 0 && isPageIndex(pageIndex) && _pages[pageIndex].isCover();
    if (updatePosition)
        _position = showsCover ? ldomXPointerBase() : topPositionPointer();
}

// -- in pages and pixels ----------------------------------------------------------------------------------------------

int LVDocView::currentPageIndex()
{
    syncPosition();
    return _pageIndex;
}

int LVDocView::getDocY()
{
    syncPosition();
    return _posY;
}

// The number of pages, with the empty half of the last spread.
int LVDocView::pageSlots() const
{
    return _pages.count() + _pages.count() % pagesOnScreen();
}

// Of the nearest page that exists.
int LVDocView::pageStartY(int index) const
{
    return _pages.isEmpty() ? 0 : _pages[std::clamp(index, 0, _pages.count() - 1)].start;
}

int LVDocView::prevScreenY()
{
    syncPosition();
    return isPageMode() ? pageStartY(_pageIndex - pagesOnScreen()) : std::max(_posY - scrollBand().height(), 0);
}

int LVDocView::nextScreenY()
{
    syncPosition();
    if (isPageMode())
        return pageStartY(_pageIndex + pagesOnScreen());
    return std::max(std::min(_posY + scrollBand().height(), lastScrollY()), 0);
}

int LVDocView::scrollPosToY(int scrollPos)
{
    const int fullHeight = docFullHeight();
    if (isPageMode())
        return pageStartY(std::clamp(scrollPos, 0, _pages.count()) * pagesOnScreen());
    const ScrollInfo info = scrollInfo();
    if (scrollPos >= info.maxPos) // what the scale leaves over belongs to the last position
        return fullHeight;
    return int(std::clamp<int64_t>(int64_t(scrollPos) << info.scale, 0, fullHeight));
}

Rect LVDocView::getVisibleDocRect()
{
    syncPosition();
    if (!isPageMode() || !isPageIndex(_pageIndex))
        return {0, _posY, _width, _posY + scrollBand().height()};
    const int lastShown = std::min(_pageIndex + pagesOnScreen(), _pages.count()) - 1;
    return {0, _posY, _width, _pages[lastShown].end()};
}

ScrollInfo LVDocView::scrollInfo()
{
    syncPosition();
    if (isPageMode()) {
        const int last = _pages.count() - 1;
        String32 text;
        if (last > 0)
            text = _pageIndex > 0 ? String32::fromInt(_pageIndex) + U" / " + String32::fromInt(last) : U"cover";
        return {_pageIndex / pagesOnScreen(), pageSlots() / pagesOnScreen() - 1, 1, 0, text};
    }

    int scale = 0;
    while (docFullHeight() >> scale > kMaxScrollBarValue)
        ++scale;
    const int full = docFullHeight() >> scale;
    const int pos = _posY >> scale;
    const int pageSize = std::max(scrollBand().height() >> scale, 1);
    return {pos, std::max(lastScrollY(), 0) >> scale, pageSize, scale,
            String32::fromInt(bookPercent(pos, full) / 100) + U"%"};
}

int LVDocView::positionPercent()
{
    syncPosition();
    return isPageMode() ? bookPercent(_pageIndex, pageSlots()) : bookPercent(_posY, docFullHeight());
}

int LVDocView::positionEndPercent()
{
    constexpr int kIntoLastLine = 10;
    syncPosition();
    const int end = isPageMode() ? nextScreenY() : _posY + _height - _margins.top - _margins.bottom;
    return bookPercent(end - kIntoLastLine, docFullHeight());
}

// -- in positions -----------------------------------------------------------------------------------------------------

ldomXPointerBase LVDocView::positionAtY(int y, PointDirection direction)
{
    return _document ? _document->positionAtPoint({0, y}, direction) : ldomXPointerBase();
}

ldomXPointerBase LVDocView::topPositionPointer(bool precise)
{
    syncPosition();
    if (!isPageIndex(_pageIndex))
        return {};
    if (!precise)
        return positionAtY(_posY, kPointExact);
    if (isPageMode())
        return firstPositionOn(_pages[_pageIndex]);

    // A line that the top of the screen cuts has not been read, but a tall picture would push the text off the screen.
    const int height = scrollBand().height();
    const ldomXPointerBase cut = positionAtY(_posY, kPointForwardToLineStart);
    const ldomXPointerBase whole = firstPositionOn({.start = _posY, .height = int16_t(height)});
    Rect line; // beside a cell that goes on, one that ended above the screen may be found
    const bool isCut = cut.computeRect(line) && line.top < _posY && _posY < line.bottom;
    return isCut && whole.screenPoint().y - line.top < height ? cut : whole;
}

// One that leads back to this page, whenever the page has any: what is found at its top may have begun before it.
// A page that only continues a footnote or a tall line belongs to the text before it, or the reader would miss it.
ldomXPointerBase LVDocView::firstPositionOn(const PageEntry& page)
{
    ldomXPointerBase later;
    if (const ldomXPointerBase first = firstPositionOnRows({page.start, page.end()}, &later); first.isSet()) {
        // After the next layout the blank lines here may end the page before.
        const ldomXPointerBase content = firstContentFrom(first, page.end());
        const int contentTop = content.screenPoint().y;
        return contentTop >= first.screenPoint().y && contentTop < page.end() ? content : first;
    }
    // The steps grow with the distance, since hundreds of pages before this one may have no position either.
    constexpr int kDistancePerStep = 64;
    TopFinder topOf;
    for (int y = std::min(page.start, page.end() - 1); y >= 0; y -= 1 + (page.start - y) / kDistancePerStep) {
        const ldomXPointerBase earlier = positionAtY(y, kPointBackwardToLineStart);
        if (const int top = topOf(earlier); top >= 0 && top < page.end())
            return earlier;
    }
    return later;
}

ldomXPointerBase LVDocView::midScreenBlockPointer()
{
    syncPosition();
    if (!isPageIndex(_pageIndex) || (isPageMode() && _pages[_pageIndex].isCover()))
        return {};
    const int bottom = isPageMode() ? _pages[_pageIndex].end() : std::min(_posY + _height, docFullHeight() - 1);
    const int middleY = (_posY + bottom) / 2;
    ldomXPointerBase middle = positionAtY(middleY, kPointForward);         // also in an indented one
    if (const int top = middle.screenPoint().y; top >= 0 && top < _posY) { // beside it the page has other cells
        if (const ldomXPointerBase line = lineEdgeOnRows(*_document, {middleY, bottom}, false); line.isSet())
            middle = line;
    }
    if (!middle.isSet() || ldomXPointerEx(middle).atFinalBlock())
        return middle;

    using Position = ldomXPointerEx;
    for (const auto step :
         {&Position::climbToFinalBlock, &Position::stepToPrevFinalBlock, &Position::stepToNextFinalBlock}) {
        if (Position block(middle); (block.*step)())
            return block;
    }
    return middle;
}

ldomXPointerBase LVDocView::pageStartPointer(int index)
{
    checkRender();
    return isPageIndex(index) ? positionAtY(_pages[index].start, kPointExact) : ldomXPointerBase();
}

int LVDocView::pageOfPointer(const ldomXPointerBase& position)
{
    checkRender();
    const int y = topOnItsPage(position);
    return y < 0 ? 0 : _pages.pageIndexAtY(y);
}

// Lays out no paragraph that lies on other pages, so that hundreds of places can be asked for.
bool LVDocView::isPointerOnPage(const ldomXPointerBase& position, int page)
{
    checkRender();
    Rect block;
    if (!computeBlockRect(position, block))
        return false;
    const int first = _pages.pageIndexAtY(block.top);
    const int last = _pages.pageIndexAtY(block.bottom);
    return first <= page && page <= last && pageOfPointer(position) == page;
}

// Nearly every paragraph lies on one page, and that of a first line is known. Then the text needn't be laid out to tell
// on which page the position is.
int LVDocView::topOnItsPage(const ldomXPointerBase& position) const
{
    Rect block;
    if (!computeBlockRect(position, block))
        return -1;
    const int top = std::max(block.top, 0);
    if (_pages.pageIndexAtY(top) == _pages.pageIndexAtY(std::max(block.bottom - 1, top)))
        return top;

    const ldomXPointerEx place(position);
    ldomNode* paragraph = place.finalBlockNode();
    if (place.offset() != 0 || !place.isFirstTextInBlock() || paragraph != place.enclosingFinalNode())
        return place.screenPoint().y;
    paragraph->computeAbsoluteRect(block, true);
    return block.top;
}

int LVDocView::pageIndexOfNode(ldomNode* node)
{
    checkRender();
    const int y = topOnItsPage({node, 0});
    return y < 0 ? -1 : _pages.pageIndexAtY(y);
}

// -- the text of a page -----------------------------------------------------------------------------------------------

LVRef<ldomXRange> LVDocView::rangeOfPage(int index)
{
    syncPosition();
    if (!isPageMode()) {
        const int cutLine = positionAtY(_posY, kPointForwardToLineStart).screenPoint().y; // or no screen would have it
        const int top = cutLine < 0 ? _posY : std::min(cutLine, _posY);
        return rangeBetween(top, std::min(_posY + scrollBand().height(), docFullHeight() - 1));
    }
    if (!isPageIndex(index))
        index = _pageIndex;
    if (!isPageIndex(index) || _pages[index].isCover())
        return {};
    return rangeBetween(_pages[index].start, _pages[index].end());
}

// What is found beside the first row may have begun before it. `later` becomes what begins behind the last row.
ldomXPointerBase LVDocView::firstPositionOnRows(DocRows rows, ldomXPointerBase* later)
{
    TopFinder topOf;
    ldomXPointerBase found;
    for (int y = rows.top; y < rows.bottom && !found.isSet(); ++y) {
        const ldomXPointerBase position = positionAtY(y, kPointForwardToLineStart);
        const int top = topOf(position);
        if (rows.hold(top) && y == rows.top)
            return position;
        if (top >= rows.bottom) {
            if (later)
                *later = position;
            break;
        }
        if (top >= rows.top)
            found = position;
    }
    // In a table row that began before, the first cell may have ended while another goes on.
    const ldomXPointerBase first = _document ? lineEdgeOnRows(*_document, rows, /*atEnd=*/false) : ldomXPointerBase();
    return first.isSet() ? first : found;
}

ldomXPointerBase LVDocView::endPositionOnRows(DocRows rows)
{
    TopFinder topOf;
    for (int y = rows.bottom; y >= rows.top; --y) {
        const ldomXPointerBase end = _document->positionAtPoint({_width, y}, kPointBackwardToLineEnd);
        if (rows.hold(topOf(lastCharBefore(end))))
            return end;
    }
    return lineEdgeOnRows(*_document, rows, /*atEnd=*/true);
}

LVRef<ldomXRange> LVDocView::rangeBetween(int top, int bottom)
{
    const ldomXPointerBase start = firstPositionOnRows({top, bottom});
    const ldomXPointerBase end = start.isSet() ? endPositionOnRows({top, bottom}) : ldomXPointerBase();
    return end.isSet() ? LVRef(new ldomXRange(start, end)) : LVRef<ldomXRange>();
}

String32 LVDocView::pageText(int index)
{
    const LVRef<ldomXRange> range = rangeOfPage(index);
    return range ? range->collectText() : String32();
}

int LVDocView::pageCharCount()
{
    return int(std::ranges::count_if(pageText(), [](Char32 c) { return c >= '0'; }));
}

std::vector<ldomXRange> LVDocView::rangesOnScreen()
{
    std::vector<ldomXRange> ranges;
    for (int i = 0; i < pagesOnScreen() && isPageIndex(currentPageIndex() + i); ++i) {
        if (const LVRef<ldomXRange> range = rangeOfPage(_pageIndex + i))
            ranges.push_back(*range);
    }
    return ranges;
}
