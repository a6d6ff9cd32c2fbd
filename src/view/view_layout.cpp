// The geometry of the window, and the layout that is made for it when somebody asks.
#include "view/doc_view.h"

#include "core/doc_properties.h"
#include "core/log.h"
#include "core/perf_timer.h"
#include "core/setting_keys.h"
#include "dom/document.h"
#include "graphics/fonts/font_manager.h"
#include "render/text/formatted_text_cache.h"
#include "style/style_metrics.h"
#include "view/view_style_sheet.h"

namespace {

constexpr int kMinSide = 80;
constexpr int kMaxSide = 32767;
// At font size 24 a window must be at least 480 pixels wide for two pages, or the columns would
// get too narrow.
constexpr int kMinSpreadWidthInEms = 20;
constexpr int kReadersFaceBias = 4096;      // outweighs weight and slant, but neither a face's name nor monospace
constexpr int kFirstSaveMilliseconds = 100; // the first page must not wait for the whole cache file

HighlightOptions highlightOptionsOf(const ZRPropAccessor& settings)
{
    // The mask leaves only the bits of kRgbBits in each colour, so others that are stored with it
    // don't reach the highlights.
    return {.selectionColor = settings.valueOf(Setting::kSelectionColor) & kRgbBits,
            .commentColor = settings.valueOf(Setting::kCommentColor) & kRgbBits,
            .correctionColor = settings.valueOf(Setting::kCorrectionColor) & kRgbBits,
            .bookmarkHighlightMode = settings.valueOf(Setting::kHighlightBookmarks)};
}

} // namespace

// -- geometry ---------------------------------------------------------------------------------------------------------

void LVDocView::Resize(int width, int height)
{
    ZRLog::writeTrace("LVDocView:Resize(%dx%d)", width, height);
    // Clamped before the comparison, so that a window reported twice as 0x0 counts as 80x80 both
    // times and the second report doesn't throw the layout away.
    width = std::clamp(width, kMinSide, kMaxSide);
    height = std::clamp(height, kMinSide, kMaxSide);
    if (width == _width && height == _height) {
        ZRLog::writeTrace("Size is not changed: %dx%d", width, height);
        return;
    }
    _width = width;
    _height = height;
    ZRLog::writeTrace("LVDocView:Resize() :  new size: %dx%d", width, height);
    // Only marks the layout as out of date. Several changes in a row thus cost one layout, made by
    // the next checkRender().
    requestRender();
}

int LVDocView::pagesOnScreen() const
{
    // The width must be at least 6/5 of the height, written without division: 1200x1000 just
    // passes with 6000 on both sides. The same window fails at font size 61, which asks for 1220
    // pixels.
    const bool isWide = _width >= kMinSpreadWidthInEms * _fontSize && 5 * _width >= 6 * _height;
    return isPageMode() && isWide ? _pagesSetting : 1;
}

// The rectangles of a spread overlap or part so that their texts stand one margin apart, not two.
void LVDocView::updatePageRects()
{
    // With a single page both rectangles are the whole window, so odd and even page numbers can
    // use them alike.
    _pageRects[0] = _pageRects[1] = {0, 0, _width, _height};
    if (pagesOnScreen() == 1)
        return;
    const int gap = std::max({_margins.left, _margins.right, _fontSize * 12 / 10});
    // With margins of 40, font size 20 and width 1000 the gap is 40 and the overlap 20: the pages
    // meet as 0..520 and 480..1000, and their texts end at 480 and begin at 520. With margins of 5
    // the gap is 24 and the overlap -7, which moves the pages apart.
    const int overlap = (_margins.left + _margins.right - gap) / 2;
    _pageRects[0].right = _width / 2 + overlap;
    _pageRects[1].left = _width / 2 - overlap;
}

Rect LVDocView::effectivePageMargins(int pageIndex) const
{
    // Even indexes are on the left and odd ones on the right, counted from 0.
    return _pageRects[pageIndex & 1];
}

Rect LVDocView::pageMarginsFor(int pageIndex) const
{
    Rect area = effectivePageMargins(pageIndex);
    // The cover has no header, so its area ends at 0 and has no height.
    if (pageIndex == 0 && _showCover)
        return {area.left, area.top, area.right, 0};
    return _header.areaOn(area);
}

int LVDocView::textWidth() const
{
    // The left page stands for both. In a window of odd width it is the narrower by one pixel, so
    // its lines fit on the right page too.
    return _pageRects[0].width() - _margins.left - _margins.right;
}

int LVDocView::textHeight() const
{
    return _pageRects[0].height() - _margins.top - _margins.bottom - _header.headerHeight();
}

// The part of the window that shows text in scroll mode.
Rect LVDocView::scrollBand() const
{
    const int top = _margins.top + std::max(_header.topHeight() - PageHeader::kInset, 0);
    const int bottom = _height - _margins.bottom - (_header.headerHeight() - _header.topHeight());
    // Margins and header may use up a low window, and the band still keeps a height of one pixel.
    return {_margins.left, top, _width - _margins.right, std::max(bottom, top + 1)};
}

int LVDocView::pageHeightAt(int index) const
{
    // Gives 0 in scroll mode and for an index that is no page, so callers need no check of their
    // own.
    return isPageMode() && isPageIndex(index) ? _pages[index].height : 0;
}

int LVDocView::docFullHeight()
{
    checkRender();
    return _document ? _document->totalRenderedHeight() : 0;
}

// -- layout -----------------------------------------------------------------------------------------------------------

void LVDocView::requestRender()
{
    _isRendered = false;
    _isPosValid = false;
    // Done at once and not with the layout, since the text size and page margins are read from
    // these rectangles.
    updatePageRects();
    dropPageImageCache();
    if (_document)
        _document->formattedTextCache().clear();
}

// The gate that whatever needs pages or heights goes through first. It costs nothing while the
// layout is valid. Afterwards the page images are dropped, as they show the former layout, and the
// position must be worked out again.
void LVDocView::checkRender()
{
    if (_isRendered)
        return;
    ZRLog::writeTrace("LVDocView::checkRender() : render is required");
    Render();
    dropPageImageCache();
    _isRendered = true; // also without a document or a font: asking again would not help
    _isPosValid = false;
}

// A width or height of 0 stands for the text area of the window, and a null list for the view's
// own pages.
void LVDocView::Render(int width, int height, PageList* pages)
{
    const PerfTimer timer("document.layout");
    if (!_document || !_document->rootElement())
        return;
    // Must come before the sizes are read, because new fonts can change the page rectangles and
    // the header height that they depend on.
    updateRenderProps(width, height);
    if (!_mainFont || !_header.hasFont())
        return;

    width = width ? width : textWidth();
    height = height ? height : textHeight();
    ZRLog::writeDebug("Render(width=%d, height=%d, fontSize=%d, currentFontSize=%d, 0 char width=%d)", width, height,
                      _fontSize, _mainFont->fontSize(), _mainFont->charWidth('0'));
    // Room for the cover above the text: a height of 800 and a bottom margin of 20 give 880.
    const int coverHeight = _showCover ? height + 4 * _margins.bottom : 0;
    if (_document->renderDocument(pages ? pages : &_pages, hasOpenDocument() ? _callback : nullptr,
                                  {.width = width,
                                   .pageHeight = height,
                                   .showCover = _showCover,
                                   .topOffset = coverHeight,
                                   .font = _mainFont,
                                   .properties = _props,
                                   .leftOverflow = _margins.left,
                                   .rightOverflow = _margins.right}))
        globalFontManager->collectGarbage();
    forgetChapters();
    // Set before the steps below, so that a checkRender() among them returns at once instead of
    // starting another layout.
    _isRendered = true;

    ZRLog::writeDebug("Updating selections...");
    updateSelections();
    ZRLog::writeDebug("Render is finished");
    startCachingWhenLarge();
    refreshBookmarkHighlights();
}

void LVDocView::updateRenderProps(int width, int height)
{
    if (!_document || !_document->rootElement())
        return;
    _showCover = !getCoverImageSource().isNull();
    // Fonts come before the rectangles, since the font size decides whether two pages fit and how
    // far apart they stand.
    updateFonts();
    updatePageRects();
    if (!_mainFont || !_header.hasFont())
        return;
    updateDocStyleSheet();
    _document->setRenderProps(width ? width : textWidth(), height ? height : textHeight(), _mainFont, _props);
    _document->setHighlightOptions(highlightOptionsOf(*_props));
}

void LVDocView::updateFonts()
{
    updateFontSize();
    // The font size is brought up to date even without a font manager, but the fonts stay as they
    // were. Render() stops if there are none.
    if (!globalFontManager)
        return;
    // Where a book names only faces that aren't there, the reader's serves, and not whichever was loaded before.
    globalFontManager->setTypefaceBias(_fontFace, kReadersFaceBias, true);
    _mainFont = globalFontManager->findOrCreateFont(_fontSize, getBaseFontWeight(), false, GenericFontFamily::SansSerif,
                                                    _fontFace);
    _header.updateFont();
}

void LVDocView::updateDocStyleSheet()
{
    // requestRender() clears _isRendered, so the sheet is loaded again for each new layout, and
    // between layouts only when the styles have changed.
    if (_isRendered && !_stylesChanged)
        return;
    const String8 css = expandStyleSheetVariables(_styleSheetText, *_props->subAccessor(Setting::kStylesPrefix));
    _document->loadStyleSheetText(css.data(), true);
    _stylesChanged = false;
}

// Marks and section pages are made from page numbers and heights, which a new layout changes. The
// numbering of the contents starts again from its first entry.
void LVDocView::forgetChapters()
{
    _chapterMarks.clear();
    _sectionPages.clear();
    _numberedTocEntries = 0;
}

void LVDocView::startCachingWhenLarge()
{
    if (_isSwappedToCache)
        return;
    // A book without a known size counts as 0 and stays out of the cache while the minimum is
    // above 0.
    const int size = _docProps->intOr(DocProperty::kFileSize, 0);
    const int minSize = _props->valueOf(Setting::kMinSizeToCache);
    ZRLog::writeInfo("Check whether to swap: file size = %d, min size to cache = %d", size, minSize);
    if (size < minSize)
        return;
    swapToCache(DeadlineTimer(kFirstSaveMilliseconds));
    // Set whether or not the save was finished in its time, so that later layouts don't start it
    // again. A book below the minimum never gets here and is checked anew after each layout.
    _isSwappedToCache = true;
}
