/*
 * Keeps the coefficients of a JPEG component in little memory by storing only those that are not
 * zero. A packed row holds, for each block, a 64-bit mask and then the numbers whose bits are set.
 * unpackRows() opens one window of rows at a time and packs the previous window first, so changes
 * made through its pointers are kept. The memory for packed rows is charged to a budget that the
 * caller owns.
 */
#include "graphics/images/jpeg_coefficients.h"

#include <algorithm>
#include <bit>
#include <cstring>

namespace {

using Mask = uint64_t; // a bit for each coefficient of a block

constexpr size_t kMaskSize = sizeof(Mask) / sizeof(JCOEF);

Mask maskOf(const JCOEF* block)
{
    constexpr size_t kGroup = 4; // most are empty
    Mask mask = 0;
    for (size_t first = 0; first < DCTSIZE2; first += kGroup) {
        // Four coefficients are tested as one 64-bit number, so an empty group costs a single
        // comparison.
        if (uint64_t group; std::memcpy(&group, block + first, sizeof group), group == 0)
            continue;
        for (size_t i = first; i < first + kGroup; ++i)
            mask |= Mask(block[i] != 0) << i;
    }
    return mask;
}

template <class Visit>
void forEachBit(Mask mask, Visit visit)
{
    // Clears the lowest set bit each time, so indexes ascend. Packing and unpacking both rely on
    // this order.
    for (; mask != 0; mask &= mask - 1)
        visit(std::countr_zero(mask));
}

} // namespace

// The packing room fits the worst case, a mask and all 64 coefficients for each block.
JpegCoefficients::JpegCoefficients(size_t blocksPerRow, size_t rowCount, uint64_t& budget)
    : _blocksPerRow(blocksPerRow), _budget(budget), _rows(rowCount), _packingRoom(blocksPerRow * (kMaskSize + DCTSIZE2))
{
}

JBLOCKARRAY JpegCoefficients::unpackRows(size_t first, size_t count)
{
    // Must come before the buffer is replaced or refilled. Pointers from an earlier call are void
    // after this one.
    for (size_t i = 0; i < _unpackedRows.size(); ++i) {
        if (!packRow(_rows[_firstUnpacked + i], _unpackedRows[i]))
            return nullptr;
    }
    if (count > _unpackedRows.size()) {
        _unpacked = allocatePixels<JCOEF>(int64_t(_blocksPerRow * DCTSIZE2), int64_t(count));
        if (!_unpacked)
            return nullptr;
    }

    _firstUnpacked = first;
    _unpackedRows.resize(count);
    for (size_t i = 0; i < count; ++i) {
        _unpackedRows[i] = reinterpret_cast<JBLOCKROW>(_unpacked.get()) + i * _blocksPerRow;
        unpackRow(_rows[first + i], _unpackedRows[i]);
    }
    return _unpackedRows.data();
}

bool JpegCoefficients::packRow(PackedRow& row, const JBLOCK* blocks)
{
    JCOEF* end = _packingRoom.data();
    for (const JBLOCK* block = blocks; block != blocks + _blocksPerRow; ++block) {
        // A block with numbers only at 0 and 5 has the mask 0x21 and takes 4 + 2 = 6 places
        // instead of 64.
        const Mask mask = maskOf(*block);
        std::memcpy(end, &mask, sizeof mask);
        end += kMaskSize;
        forEachBit(mask, [&](int i) { *end++ = (*block)[i]; });
    }

    const size_t count = size_t(end - _packingRoom.data());
    // A row of unchanged length is overwritten in place, without touching the budget.
    if (count != row.count) {
        // The old row is given back before the new one is tested, so only the growth needs room.
        // On failure the row stays empty and uncharged.
        _budget += row.count * sizeof(JCOEF);
        row = {};
        if (count * sizeof(JCOEF) > _budget)
            return false;
        row.numbers = allocatePixels<JCOEF>(int64_t(count), 1);
        if (!row.numbers)
            return false;
        row.count = count;
        _budget -= count * sizeof(JCOEF);
    }
    std::copy_n(_packingRoom.data(), count, row.numbers.get());
    return true;
}

void JpegCoefficients::unpackRow(const PackedRow& row, JBLOCK* blocks) const
{
    // Only nonzero numbers are stored, so the rest must be cleared first. A row never packed has
    // no numbers and stays all zero.
    std::fill_n(&blocks[0][0], _blocksPerRow * DCTSIZE2, JCOEF(0));
    const JCOEF* next = row.numbers.get();
    for (JBLOCK* block = blocks; next && block != blocks + _blocksPerRow; ++block) {
        Mask mask;
        // Copied bytewise because the mask may start at any coefficient, not just where a 64-bit
        // number may lie.
        std::memcpy(&mask, next, sizeof mask);
        next += kMaskSize;
        forEachBit(mask, [&](int i) { (*block)[i] = *next++; });
    }
}
