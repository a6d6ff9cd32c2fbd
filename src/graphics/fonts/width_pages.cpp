/*
 * Fills the tables that text measuring reads; memory is taken when a first value arrives, and
 * later values replace earlier ones.
 */
#include "graphics/fonts/width_pages.h"

#include <algorithm>

void WidthPages::store(Char32 code, uint16_t value)
{
    const uint32_t number = code / kPageSize;
    if (number >= kPageCount)
        return;
    std::unique_ptr<uint16_t[]>& page = _pages[number];
    if (!page) {
        page = std::make_unique_for_overwrite<uint16_t[]>(kPageSize);
        std::fill_n(page.get(), kPageSize, kUnknown);
    }
    page[code % kPageSize] = value;
}

void WidthPages::clear()
{
    for (std::unique_ptr<uint16_t[]>& page : _pages)
        page.reset();
}

void KerningTable::store(uint32_t left, uint32_t right, int pixels)
{
    if (!_pairs)
        _pairs = std::make_unique<Pair[]>(kSlotCount);
    // Pairs 1, 62 and 2, 1 share slot 123: the later one evicts the earlier.
    _pairs[slotOf(left, right)] = {uint16_t(left), uint16_t(right), int16_t(pixels)};
}
