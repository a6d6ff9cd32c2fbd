// A colour channel of a progressive JPEG picture, which is complete only after the last of its scans. Until then the
// library works on 16 bits for each pixel. Nearly all of them are 0, so the others are kept, in a quarter of the room.
#pragma once

#include <cstddef>
#include <cstdint>
#include <cstdio>
#include <vector>

#include <jpeglib.h>

#include "graphics/pixel_memory.h"

class JpegCoefficients {
public:
    // The budget is what all channels of the picture may take together. It must outlive them.
    JpegCoefficients(size_t blocksPerRow, size_t rowCount, uint64_t& budget);

    // These rows of blocks, to read and to change until the next call. Null when memory or the budget runs out.
    JBLOCKARRAY unpackRows(size_t first, size_t count);

private:
    // For each block a bit for each coefficient that isn't 0, then these.
    struct PackedRow {
        PixelArray<JCOEF> numbers; // null while all are 0
        size_t count = 0;
    };

    bool packRow(PackedRow& row, const JBLOCK* blocks);
    void unpackRow(const PackedRow& row, JBLOCK* blocks) const;

    const size_t _blocksPerRow;
    uint64_t& _budget;
    std::vector<PackedRow> _rows;

    size_t _firstUnpacked = 0;
    std::vector<JBLOCKROW> _unpackedRows;
    PixelArray<JCOEF> _unpacked;
    std::vector<JCOEF> _packingRoom;
};
