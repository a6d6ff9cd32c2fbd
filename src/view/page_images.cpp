/*
 * Draws whole screens into buffers and keeps up to three, keyed by page or by scroll position.
 * pageImageFor() has preparePageImage() draw and store the screen on a miss, then takes it from
 * the cache through find(). Lookups and stores share one use counter, which ranks the images by
 * age. A header can go stale alone and is repainted inside the cached image once that screen is
 * current.
 */
#include "view/page_images.h"

#include "core/perf_timer.h"
#include "graphics/color_draw_buf.h"
#include "graphics/gray_draw_buf.h"
#include "view/doc_view.h"

// -- the cache --------------------------------------------------------------------------------------------------------

void PageImageCache::store(ScreenKey key, LVRef<LVDrawBuf> buffer, bool isHeaderStale)
{
    // Equal keys aren't searched for, so call find() first, as preparePageImage() does.
    entryToReplace(key.page) = {std::move(buffer), key, ++_useCount, isHeaderStale};
}

// The smallest tuple goes: a free entry, then the farthest page, then the oldest use. With 5, 6
// and 8 held, storing 7 gives distances 2, 1 and 1, so 5 goes. Among scroll positions every page
// is kNone, and age decides.
PageImageCache::Entry& PageImageCache::entryToReplace(int page)
{
    const auto worthKeeping = [=](const Entry& entry) {
        return std::tuple(!entry.buffer.isNull(), -std::abs(entry.key.page - page), entry.lastUse);
    };
    return *std::ranges::min_element(_entries, {}, worthKeeping);
}

LVRef<PageImageHolder> PageImageCache::find(ScreenKey key, bool* isHeaderStale)
{
    for (Entry& entry : _entries) {
        if (!entry.buffer || entry.key != key)
            continue;
        entry.lastUse = ++_useCount;
        // Reporting the flag clears it; a null pointer leaves it set for a later caller.
        if (isHeaderStale)
            *isHeaderStale = std::exchange(entry.isHeaderStale, false);
        return LVRef(new PageImageHolder(entry.buffer));
    }
    return {};
}

void PageImageCache::markHeadersStale()
{
    for (Entry& entry : _entries)
        entry.isHeaderStale = true;
}

bool ensureDrawBufSize(LVRef<LVDrawBuf>& slot, int width, int height)
{
    if (slot && slot->bufferWidth() == width && slot->bufferHeight() == height)
        return true;
    // Letting go first means the slot doesn't hold the old buffer while the new one is allocated.
    slot.clear();
    slot = LVRef<LVDrawBuf>(new LVColorDrawBuf(width, height, 16));
    return false;
}

// -- the view's images ------------------------------------------------------------------------------------------------

ScreenKey LVDocView::screenKeyAt(int offset)
{
    syncPosition();
    if (!isPageMode())
        return {.position = offset < 0 ? prevScreenY() : offset > 0 ? nextScreenY() : _posY};
    // With two pages on screen, offset 1 from page 10 gives 12. Past either end the key stays
    // unset.
    const int page = _pageIndex + std::clamp(offset, -1, 1) * pagesOnScreen();
    // A book without any text has no pages, and still a screen: an empty one.
    return {.page = isPageIndex(page) || offset == 0 ? page : ScreenKey::kNone};
}

LVRef<PageImageHolder> LVDocView::pageImageFor(int offset)
{
    const PerfTimer timer("page.image");
    preparePageImage(offset);
    bool isHeaderStale = false;
    const ScreenKey key = screenKeyAt(offset);
    // A neighbour's flag is left alone, so its header is still repainted when it becomes the
    // current screen.
    const LVRef<PageImageHolder> image = _pageImages.find(key, offset == 0 ? &isHeaderStale : nullptr);
    if (isHeaderStale)
        drawPageHeader(*image->drawBuffer(), key.page);
    return image;
}

void LVDocView::preparePageImage(int offset)
{
    const ScreenKey key = screenKeyAt(offset);
    if (!key.isSet() || _pageImages.find(key))
        return;
    const int depth = _bitsPerPixel == kDefaultDepth ? _defaultImageDepth : _bitsPerPixel;
    const LVRef<LVDrawBuf> buffer(depth >= 16 ? static_cast<LVDrawBuf*>(new LVColorDrawBuf(_width, _height, depth))
                                              : new LVGrayDrawBuf(_width, _height, depth));
    drawScreenTo(*buffer, key.position, key.page, false);
    // The header of a page drawn in advance shows the time and the progress of now.
    _pageImages.store(key, buffer, offset != 0 && canRepaintHeaderAlone());
}

bool LVDocView::prefetchNeighbourPage(int direction)
{
    const bool isSinglePage = isPageMode() && pagesOnScreen() == 1;
    if (std::abs(direction) != 1 || !isSinglePage || !hasCachedCurrentPageImage() ||
        !isPageIndex(_pageIndex + direction) || hasCachedPageImage(direction))
        return false;
    preparePageImage(direction);
    return true;
}

bool LVDocView::hasCachedPageImage(int offset)
{
    // The flags come first because screenKeyAt() would sync the position.
    return _isRendered && _isPosValid && _pageImages.find(screenKeyAt(offset));
}

void LVDocView::dropPageImageCache()
{
    _pageImages.clear();
    if (_callback)
        _callback->OnPageImagesDropped();
}
