// The selection, the links of the page, and the way between points of the window and places of the document.
#include "view/doc_view.h"

#include "core/log.h"
#include "dom/document.h"
#include "dom/page/range_text.h"

namespace {

// Each link that can be seen and followed, once; also one that began on an earlier page.
class LinkKeeper : public ldomNodeCallback {
public:
    explicit LinkKeeper(ldomXRangeList& links) : _links(links) {}

    bool visitElement(const ldomXPointerEx& position) override
    {
        if (position.node()->nameId() == ElementId::a)
            keep(position.node());
        return true;
    }

    void visitText(const ldomXRange& part) override
    {
        // Only the first text can belong to a link that began before the screen; later links are
        // met as elements. The flag holds across both pages of a spread, since a link that runs on
        // to the second was already found on the first.
        if (std::exchange(_hasSeenText, true))
            return;
        ldomNode* node = part.start().node();
        // Climbs because the text may sit deeper in the link, for instance inside emphasis.
        while (node && node->nameId() != ElementId::a)
            node = node->parentNode();
        if (node)
            keep(node);
    }

private:
    void keep(ldomNode* link)
    {
        const auto isThisLink = [=](const ldomXRange* range) { return range->start().node() == link; };
        const ldomXPointerEx position(link, 0);
        // A link without children has nothing to select. The last test is needed because a link
        // can be met both as an element and through its first text.
        if (link->childCount() > 0 && position.isVisible() && !position.getLinkHref().isEmpty() &&
            std::ranges::none_of(_links, isThisLink))
            _links.add(new ldomXRange(link, true));
    }

    ldomXRangeList& _links;
    bool _hasSeenText = false;
};

struct ImageCounter : ldomNodeCallback {
    bool visitElement(const ldomXPointerEx& position) override
    {
        // The comparison adds 0 or 1; both the HTML and the FictionBook names for a picture count.
        count += position.node()->nameId() == ElementId::img || position.node()->nameId() == ElementId::image;
        return true;
    }

    int count = 0;
};

// -1 when the selection is none of them.
int indexOfSelected(const ldomXRangeList& links, const ldomXRangeList& selection)
{
    // Only the start node of the first selected range is compared. The test for an empty selection
    // guards the access to its first range.
    for (int i = 0; i < links.count() && !selection.isEmpty(); ++i) {
        if (links[i]->start().node() == selection[0]->start().node())
            return i;
    }
    return -1;
}

} // namespace

// -- the selection ----------------------------------------------------------------------------------------------------

void LVDocView::markNode(ldomNode* node)
{
    markRange(ldomXRange(node));
}

void LVDocView::markRange(const ldomXRange& range)
{
    // Marking the same range again would only drop the page images and build the same highlight
    // anew.
    if (_document && _document->selections().count() == 1 && *_document->selections()[0] == range)
        return;
    ldomXRangeList ranges;
    ranges.add(new ldomXRange(range));
    replaceSelection(std::move(ranges));
}

// An empty list of words removes the selection.
void LVDocView::markWordList(std::span<const ldomWordRef> words)
{
    ldomXRangeList ranges;
    for (const ldomWordRef& word : words)
        ranges.add(new ldomXRange({word.node, word.start}, {word.node, word.end}, ldomXRange::kPlainMark));
    replaceSelection(std::move(ranges));
}

void LVDocView::markRangeList(const ldomXRangeList& ranges)
{
    // The ranges are kept as given, overlaps included; updateSelections flattens a copy for
    // drawing.
    replaceSelection(ldomXRangeList(ranges, /*flatten=*/false));
}

void LVDocView::unmarkAll()
{
    replaceSelection({});
}

// All changes of the selection above end here. The ranges come by value so that they can be
// swapped in; the old ones leave with the parameter, so a pointer to a selected range is good only
// until the next change.
void LVDocView::replaceSelection(ldomXRangeList ranges)
{
    if (!_document) {
        ZRLog::writeError("attempt to return NULL pointer as document!");
        return;
    }
    // From nothing to nothing there is no need to lay out or redraw.
    if (ranges.isEmpty() && _document->selections().isEmpty())
        return;
    _document->selections().swap(ranges);
    updateSelections();
}

void LVDocView::updateSelections()
{
    // The highlight spans are computed from the layout, so it must be up to date first.
    checkRender();
    dropPageImageCache();
    // Cleared before the test for a document, so that no highlight outlives its text.
    _selectionSpans.clear();
    if (!_document)
        return;
    ZRLog::writeTrace("updateSelections() : selection count = %d", _document->selections().count());
    ldomXRangeList(_document->selections(), /*flatten=*/true).buildHighlightSpans(_selectionSpans);
}

// -- what the screen holds --------------------------------------------------------------------------------------------

void LVDocView::getCurrentPageLinks(ldomXRangeList& links)
{
    links.clear();
    // One keeper serves all pages on the screen, so a link that spans two of them is listed once.
    LinkKeeper keeper(links);
    for (const ldomXRange& range : rangesOnScreen())
        range.visitNodes(keeper);
}

ldomXRange* LVDocView::pickFirstPageLink()
{
    ldomXRangeList links;
    getCurrentPageLinks(links);
    if (links.isEmpty())
        return nullptr;
    markRange(*links[0]);
    // Points into the document's selection, not into links, which ends with this method.
    return _document->selections()[0];
}

// Returns the newly selected link, or null with the selection removed when the step leaves the
// screen without wrapping.
ldomXRange* LVDocView::stepLinkSelection(int direction, bool wrap)
{
    ldomXRangeList links;
    getCurrentPageLinks(links);
    const int count = links.count();
    if (count == 0)
        return nullptr;

    const int selected = indexOfSelected(links, _document->selections());
    // With 5 links and none selected, a step of 1 gives -1 + 1 = 0, the first, and a step of -1
    // gives 4, the last.
    int index = selected < 0 && direction < 0 ? count - 1 : selected + direction;
    // Adding count first keeps a step back from the first link positive: (-1 + 5) % 5 = 4. From
    // the last, (5 + 5) % 5 = 0. Direction 0 is left out, or with no link selected it would pick
    // the last one.
    if (wrap && direction != 0)
        index = (index + count) % count;
    if (index < 0 || index >= count) {
        unmarkAll();
        return nullptr;
    }
    markRange(*links[index]);
    return _document->selections()[0];
}

int LVDocView::getPageImageCount()
{
    ImageCounter counter;
    if (const LVRef<ldomXRange> range = rangeOfPage()) {
        range->visitNodes(counter);
        if (range->end().atElement() && range->end().offset() == 0) // a picture that ends the screen is its end
            counter.visitElement(range->end());
    }
    return counter.count;
}

// -- points -----------------------------------------------------------------------------------------------------------

Rect LVDocView::textAreaOf(int pageOnScreen) const
{
    const Rect& page = _pageRects[pageOnScreen];
    // The header takes room only at the top: with a page top of 0, a margin of 20 and a header of
    // 30, the text starts at 50.
    return {page.left + _margins.left, page.top + _margins.top + _header.topHeight(), page.right - _margins.right,
            page.bottom - _margins.bottom};
}

// Changes the point only when it returns true. In scroll mode each point has a place: with a band
// top of 50 and _posY of 1000, y = 80 becomes 1030.
bool LVDocView::windowToDocPoint(Point& point)
{
    syncPosition();
    if (!isPageMode()) {
        point = {point.x - _margins.left, point.y - scrollBand().top + _posY};
        return true;
    }
    for (int i = 0; i < pagesOnScreen() && isPageIndex(_pageIndex + i); ++i) {
        const Rect area = textAreaOf(i);
        const PageEntry& page = _pages[_pageIndex + i];
        // A page may be shorter than its area. Below its end the sum would reach into the next
        // page, which isn't shown there.
        if (area.isPointInside(point) && point.y - area.top < page.height) {
            point = {point.x - area.left, point.y - area.top + page.start};
            return true;
        }
    }
    return false;
}

// The inverse of windowToDocPoint. In scroll mode it returns true even for points outside the
// window.
bool LVDocView::docPointToScreen(Point& point, bool countPageEnd, bool clamp)
{
    syncPosition();
    if (!isPageMode()) {
        point = {point.x + _margins.left, point.y + scrollBand().top - _posY};
        return true;
    }
    if (!isPageIndex(_pageIndex))
        return false;

    // The bool adds 1 to the limit: on a page that ends at 2500, y = 2500 is past it, but not with
    // countPageEnd.
    const auto isPast = [&](const PageEntry& page) { return point.y >= page.end() + countPageEnd; };
    const int onScreen = pagesOnScreen() == 2 && isPageIndex(_pageIndex + 1) && isPast(_pages[_pageIndex]) ? 1 : 0;
    const PageEntry& page = _pages[_pageIndex + onScreen];
    if (!clamp && (point.y < _posY || isPast(page)))
        return false;
    const Rect area = textAreaOf(onScreen);
    // Only matters with clamp: a point above the page lands on its top edge, one below on its
    // bottom edge.
    point = {point.x + area.left, area.top + std::clamp<int>(point.y - page.start, 0, page.height)};
    return true;
}

ldomXPointerBase LVDocView::positionAtPoint(Point point, bool strict)
{
    // The point is a copy, so the caller's stays in window coordinates.
    return _document && windowToDocPoint(point) ? _document->positionAtPoint(point, {}, strict) : ldomXPointerBase();
}

ImageSourceRef LVDocView::getImageByPoint(Point point)
{
    const ldomXPointerBase position = positionAtPoint(point);
    const ImageSourceRef image = position.atElement() ? position.node()->openImageSource() : ImageSourceRef();
    if (image) {
        ZRLog::writeDebug("getImageByPoint(%d, %d) : found image %d x %d", point.x, point.y, image->imageWidth(),
                          image->imageHeight());
    }
    return image;
}

bool LVDocView::positionRect(const ldomXPointerBase& position, Rect& rect)
{
    // The rectangle comes from the layout, which may be out of date.
    checkRender();
    if (position.isSet() && position.computeRect(rect))
        return true;
    rect = {};
    return false;
}

bool LVDocView::positionScreenRect(const ldomXPointerBase& position, Rect& rect, bool moveIntoView)
{
    if (!positionRect(position, rect))
        return false;
    Point topLeft{rect.left, rect.top};
    Point bottomRight{rect.right, rect.bottom};
    // The last line of a page ends where the page does.
    if (docPointToScreen(topLeft) && docPointToScreen(bottomRight, /*countPageEnd=*/true)) {
        rect = {topLeft.x, topLeft.y, bottomRight.x, bottomRight.y};
        return true;
    }
    rect = {};
    if (!moveIntoView)
        return false;
    // This only notes the new position; the move happens in syncPosition, which docPointToScreen
    // calls on the second try. Passing false there ends the recursion after one retry.
    jumpToPointer(position);
    return positionScreenRect(position, rect, false);
}
