// Single settings. Each costs as little as it can: nothing, a repainted header, new page images, or a new layout.
#include "view/doc_view.h"

#include "core/log.h"
#include "core/setting_keys.h"
#include "dom/document.h"
#include "style/style_metrics.h"

// -- the page ---------------------------------------------------------------------------------------------------------

void LVDocView::setViewMargins(int left, int top, int right, int bottom)
{
    // The new margins are in place before the comparison. If both sums stay the same, the text
    // area keeps its size and only moves: left 10 and right 30 changed to 20 and 20 needs new
    // images, but no layout.
    const Rect old = std::exchange(_margins, {left, top, right, bottom});
    if (left + right == old.left + old.right && top + bottom == old.top + old.bottom)
        dropPageImageCache();
    else
        requestRender();
}

void LVDocView::applyPageMarginProps()
{
    // A side without a stored value keeps its present margin. The cap is a fifth of the screen's
    // side, so 600 pixels of width allow at most 120 on the left and on the right.
    const auto margin = [this](const Char8* key, int now, int side) {
        return std::min(_props->intOr(key, now), side / 5);
    };
    setViewMargins(margin(Setting::kMarginLeft, _margins.left, _width),
                   margin(Setting::kMarginTop, _margins.top, _height),
                   margin(Setting::kMarginRight, _margins.right, _width),
                   margin(Setting::kMarginBottom, _margins.bottom, _height));
}

void LVDocView::setPagesPerScreen(int count)
{
    // Any value but 2 means one page.
    count = count == 2 ? 2 : 1;
    if (std::exchange(_pagesSetting, count) != count)
        requestRender();
    else
        dropPageImageCache();
}

void LVDocView::setViewMode(ViewMode mode, int pagesPerScreen)
{
    // Another count leaves both the page setting and its stored value alone, so that the mode can
    // change by itself.
    const bool setsPages = pagesPerScreen == 1 || pagesPerScreen == 2;
    if (mode == _viewMode && (!setsPages || pagesPerScreen == _pagesSetting))
        return;
    // Assigned before isPageMode() is asked, so that the stored value tells the new mode.
    _viewMode = mode;
    _props->putInt(Setting::kViewMode, isPageMode());
    if (setsPages) {
        _pagesSetting = pagesPerScreen;
        _props->putInt(Setting::kLandscapePages, pagesPerScreen);
    }
    requestRender();
}

void LVDocView::setInterlineSpace(int percent)
{
    if (std::exchange(_interlineSpace, percent) == percent)
        return;
    // Hands the new spacing to the document and requests the layout.
    applyDocumentOptions();
}

void LVDocView::setStyleSheetText(const String8& css)
{
    _styleSheetText = css;
    applyStyles();
}

void LVDocView::setColors(Color32 text, Color32 background, Color32 header)
{
    _textColor = text;
    _backgroundColor = background;
    // Without a colour of its own the header follows the text, also when applyColors() has swapped
    // text and background.
    _header.setColor(header == kNoHeaderColor ? text : header);
    dropPageImageCache();
}

void LVDocView::setDefaultImageDepth(int bitsPerPixel)
{
    if (std::exchange(_defaultImageDepth, bitsPerPixel) != bitsPerPixel)
        dropPageImageCache();
}

// -- the text's font --------------------------------------------------------------------------------------------------

void LVDocView::setMainFontFace(const String8& faces)
{
    _fontFace = faces;
    requestRender();
}

void LVDocView::setFontSizeList(std::span<const int> sizes, bool cycle)
{
    // The sizes have to come in ascending order: stepFontSize() takes the first as the smallest
    // and the last as the largest. The present size stays until the next request.
    _fontSizes.assign(sizes.begin(), sizes.end());
    _cycleFontSizes = cycle;
}

int LVDocView::nearestFontSize(int size) const
{
    const auto distance = [=](int allowed) { return std::abs(int64_t(allowed) - size); };
    // Of two sizes equally near, the one earlier in the list wins: with 20 and 24 allowed, 22
    // becomes 20. An empty list allows every size.
    return _fontSizes.empty() ? size : *std::ranges::min_element(_fontSizes, {}, distance);
}

void LVDocView::updateFontSize()
{
    const bool scales = _props->valueOf(Setting::kScaleFontWithDpi);
    // The requested size is what the reader chose and what is stored; this one is used for the
    // text. It is fitted to the list again, because scaling may have led away from it.
    _fontSize = nearestFontSize(scales ? applyRenderDpi(_requestedFontSize) : _requestedFontSize);
}

void LVDocView::requestFontSize(int size)
{
    if (size == _requestedFontSize)
        return;
    // updateFontSize() works from this member, so it must be set first. The stored value is the
    // fitted size, not the one asked for.
    _requestedFontSize = nearestFontSize(size);
    _props->putInt(Setting::kFontSize, _requestedFontSize);
    updateFontSize();
    ZRLog::writeDebug("New requested font size: %d (asked: %d)", _requestedFontSize, size);
    requestRender();
}

// Moves on by delta until the nearest allowed size is another one. With 20 and 28 allowed, a delta
// of 1 from 20 tries 21 to 24, which all fall back to 20, and 25 gives 28.
void LVDocView::stepFontSize(int delta)
{
    constexpr int kMaxSteps = 15;
    constexpr int kSmallestTried = 11;
    const bool cycles = _cycleFontSizes && !_fontSizes.empty();
    int size = _requestedFontSize;
    for (int step = 0; step < kMaxSteps && _mainFont; ++step) {
        size += delta;
        // When cycling, a step beyond either end of the list comes out at the other: 29 after a
        // largest size of 28 gives the smallest.
        const int candidate = cycles && size < _fontSizes.front()  ? _fontSizes.back()
                              : cycles && size > _fontSizes.back() ? _fontSizes.front()
                                                                   : nearestFontSize(size);
        if (candidate != _requestedFontSize)
            return requestFontSize(candidate);
        // Ends a downward search that finds no smaller size; kMaxSteps does so for the other
        // cases.
        if (size <= kSmallestTried)
            return;
    }
}

// -- the header -------------------------------------------------------------------------------------------------------

bool LVDocView::canRepaintHeaderAlone() const
{
    // The top byte of a colour is zero when it is opaque.
    const bool isOpaque = _backgroundColor >> 24 == 0;
    return isPageMode() && pagesOnScreen() == 1 && isOpaque;
}

// The cheap way keeps the page images and marks only their headers; otherwise the images are
// dropped whole.
void LVDocView::repaintHeader()
{
    if (canRepaintHeaderAlone())
        _pageImages.markHeadersStale();
    else
        dropPageImageCache();
}
