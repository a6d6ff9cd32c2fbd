/*
 * Changes the size of an image while its rows pass from the source's decoder to the caller's
 * callback. StretchedRows stands between the two: for each source row it works out which target
 * rows show it, stretches the pixels into a buffer one row long and sends that buffer once for
 * each of those rows. Columns and rows have an axis each, so they can be stretched in different
 * modes. The buffer is reused, so its pixels hold only until the next source row is stretched.
 */
#include "graphics/images/stretch_image.h"

#include <algorithm>
#include <utility>

#include "graphics/pixel_memory.h"

namespace {

// -- columns ----------------------------------------------------------------------------------------------------------

void splitRow(const StretchedAxis& axis, const Color32* source, Color32* target)
{
    // With 5 source columns, split 2 and length 8, columns 0 and 1 are copied, column 2 fills
    // places 2 to 5, and columns 3 and 4 end the row. At length 3 nothing is filled and columns 0,
    // 1 and 4 remain: what is left of the split has precedence.
    const int repeated = std::min(axis.split, axis.length);
    const int behind = std::max(repeated, axis.length - axis.sourceLength + axis.split + 1);
    std::copy_n(source, repeated, target);
    std::fill(target + repeated, target + behind, source[axis.split]);
    std::copy_n(source + axis.sourceLength - (axis.length - behind), axis.length - behind, target + behind);
}

void scaleRow(const StretchedAxis& axis, const Color32* source, Color32* target)
{
    // Whole numbers carry the remainder, so no error builds up. From 3 columns to 5, the sources
    // are 0, 0, 1, 1, 2. After the last pixel the pointer stands just behind the row, but is not
    // read there.
    int64_t part = 0; // of the way to the next source column, in 1 / axis.length
    for (int x = 0; x < axis.length; ++x) {
        target[x] = *source;
        for (part += axis.sourceLength; part >= axis.length; part -= axis.length)
            ++source;
    }
}

// A tile begins at the split column.
void tileRow(const StretchedAxis& axis, const Color32* source, Color32* target)
{
    // With 4 source columns and split 1 the row starts at column 3, so that column 0 lands at
    // place 1. The outer remainder turns 4 into 0 when split is 0. Only the first piece starts
    // inside the tile; the loop sets column to 0 for those after it.
    int column = (axis.sourceLength - axis.split) % axis.sourceLength;
    for (int x = 0; x < axis.length; column = 0) {
        const int count = std::min(axis.sourceLength - column, axis.length - x);
        std::copy_n(source + column, count, target + x);
        x += count;
    }
}

void stretchRow(const StretchedAxis& axis, const Color32* source, Color32* target)
{
    switch (axis.mode) {
    case ImageStretch::Keep:
        // A narrower source leaves the rest of the target untouched; it keeps the transparent
        // white from the constructor of StretchedRows.
        std::copy_n(source, std::min(axis.sourceLength, axis.length), target);
        break;
    case ImageStretch::Split:
        splitRow(axis, source, target);
        break;
    case ImageStretch::Scale:
        scaleRow(axis, source, target);
        break;
    case ImageStretch::Tile:
        tileRow(axis, source, target);
        break;
    }
}

// -- rows -------------------------------------------------------------------------------------------------------------

struct TargetRows {
    // From first to just before end; an empty range means that the source row is not shown.
    int64_t first;
    int64_t end;
    int64_t step = 1;
};

// Where a split image puts a row. Too low for all of them, it keeps those at the bottom.
TargetRows splitTargetRows(const StretchedAxis& axis, int row)
{
    // Negative when the image shrinks. From 5 rows to 8 with split 2, row 1 stays, row 2 fills
    // rows 2 to 5, and row 3 moves to 6.
    const int64_t grown = int64_t(axis.length) - axis.sourceLength;
    if (row > axis.split)
        return {row + grown, row + grown + 1};
    if (row == axis.split)
        return {row, row + grown + 1};
    // From 5 rows to 3 with split 2, grown is -2: row 0 stays, row 1 is covered, row 2 has an
    // empty range, and rows 3 and 4 move to 1 and 2.
    const bool isCovered = row > axis.split + grown;
    return {row, isCovered ? row : row + 1};
}

TargetRows targetRows(const StretchedAxis& axis, int row)
{
    switch (axis.mode) {
    case ImageStretch::Split:
        return splitTargetRows(axis, row);
    case ImageStretch::Scale:
        // The end of one range is the start of the next, so the target has neither gaps nor
        // overlaps. From 3 rows to 5 the ranges are 0 to 1, 1 to 3 and 3 to 5; when shrinking,
        // some are empty.
        return {int64_t(row) * axis.length / axis.sourceLength, (int64_t(row) + 1) * axis.length / axis.sourceLength};
    case ImageStretch::Tile: // the split row comes to the top: the opposite of what the split column does
        // With 4 source rows and split 1, row 1 goes to 0, 4, 8 and so on, and row 0 to 3, 7, 11.
        return {(int64_t(axis.sourceLength) + row - axis.split) % axis.sourceLength, axis.length, axis.sourceLength};
    default:
        return {row, int64_t(row) + 1};
    }
}

// -- decoding ---------------------------------------------------------------------------------------------------------

class StretchedRows : public LVImageDecoderCallback {
public:
    StretchedRows(LVStretchImgSource& image, const StretchedAxis& columns, const StretchedAxis& rows,
                  PixelArray<Color32> pixels, LVImageDecoderCallback& target)
        : _image(image), _columns(columns), _rows(rows), _pixels(std::move(pixels)), _target(target)
    {
        constexpr Color32 kTransparentWhite = 0xFFFFFFFF; // behind the end of an image that keeps its size
        std::fill_n(_pixels.get(), columns.length, kTransparentWhite);
    }

    void beginDecode(LVImageSource&) override { _target.beginDecode(_image); }
    bool lineDecoded(LVImageSource&, int row, const Color32* pixels) override
    {
        // Surplus rows are skipped without stopping the decoder, as later ones may still be
        // needed.
        if (row < 0 || row >= _rows.sourceLength)
            return true;
        const TargetRows targets = targetRows(_rows, row);
        // A split image that shrinks can give negative rows. Tiled rows start at 0 or above, so
        // this doesn't disturb their step.
        const int64_t first = std::max<int64_t>(targets.first, 0);
        const int64_t end = std::min<int64_t>(targets.end, _rows.length);
        if (first >= end)
            return true;
        stretchRow(_columns, pixels, _pixels.get());
        bool goOn = true;
        for (int64_t target = first; target < end; target += targets.step)
            goOn = _target.lineDecoded(_image, int(target), _pixels.get());
        return goOn;
    }
    void endDecode(LVImageSource&, bool failed) override { _target.endDecode(_image, failed); }

private:
    LVStretchImgSource& _image;
    // References to the axes of the image, which must outlive this object.
    const StretchedAxis& _columns;
    const StretchedAxis& _rows;
    PixelArray<Color32> _pixels; // of the row that is passed on
    LVImageDecoderCallback& _target;
};

} // namespace

StretchedAxis::StretchedAxis(int sourceLength, int length, ImageStretch mode, int split)
    : sourceLength(sourceLength), length(length), mode(mode), split(split)
{
    // A tile repeats, so its split may be wrapped: 7 in a source of 5 becomes 2. In other modes a
    // split outside the source means the middle. The parameter hides the member, hence
    // this->split.
    if (mode == ImageStretch::Tile && sourceLength > 0 && split >= sourceLength)
        this->split = split % sourceLength;
    if (this->split < 0 || this->split >= sourceLength)
        this->split = sourceLength / 2;
}

bool LVStretchImgSource::decodeTo(LVImageDecoderCallback* callback)
{
    if (!callback)
        return _source->decodeTo(nullptr);
    // The source lengths are divisors in targetRows and tileRow, so they must not be 0 there.
    if (_columns.sourceLength < 1 || _rows.sourceLength < 1 || _rows.length < 1)
        return false;
    PixelArray<Color32> pixels = allocatePixels<Color32>(_columns.length, 1);
    if (!pixels)
        return false;
    StretchedRows rows(*this, _columns, _rows, std::move(pixels), *callback);
    return _source->decodeTo(&rows);
}
