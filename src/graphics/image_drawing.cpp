/*
 * Draws an image at any size while its rows are being decoded, without keeping the scaled picture.
 * The constructor works out the visible part and chooses between smoothing and maps that name a
 * source column or row for each target one. lineDecoded then either draws all target rows that use
 * the row just received, or stores it in the smooth scaler and draws what has become complete.
 * endDecode finishes smoothed images, so it must be called for them.
 */
#include "graphics/image_drawing.h"

#include <algorithm>
#include <climits>

#include "graphics/base_draw_buf.h"
#include "graphics/color_rows.h"
#include "graphics/pixel_math.h"

LVImageScaledDrawCallback::LVImageScaledDrawCallback(LVBaseDrawBuf& target, const ImageSourceRef& image, int x, int y,
                                                     int width, int height, const ImageDrawingOptions& options)
    : _target(target), _x(x), _y(y), _sourceWidth(image->imageWidth()), _sourceHeight(image->imageHeight()),
      _options(options), _hasBorder(image->ninePatchInfo()), _rowsComeInOrder(image->promisesRowsInOrder())
{
    // Counted from the corner of the image, not of the target. An image 100 wide at x -20 with a
    // clip from 0 to 50 is visible from 20 to 70.
    const Rect clip = target.drawableRect();
    const Rect visible = {std::max(clip.left - x, 0), std::max(clip.top - y, 0), std::min(clip.right - x, width),
                          std::min(clip.bottom - y, height)};
    // Leaves the maps empty and no scaler, so rows that still arrive find nothing to draw.
    if (visible.isEmpty() || _sourceWidth < 1 || _sourceHeight < 1)
        return;
    _visible = visible;

    const bool isScaled = width != _sourceWidth || height != _sourceHeight;
    constexpr int kMaxSmoothedSide = 16384; // smoothing also works on what isn't visible
    if (options.smooth && isScaled && !_hasBorder && std::max(width, height) <= kMaxSmoothedSide)
        _smoothScaler = SmoothRowScaler::create(_sourceWidth, _sourceHeight, width, height, _rowsComeInOrder);
    if (_smoothScaler) {
        _nextSmoothRow = visible.top;
        // The scaler writes rows of the full width; the visible part is cut out afterwards.
        _visibleColors.resize(size_t(width));
        // Without a known order, missing rows can't be told from late ones. All start out
        // invisible, rows that come overwrite them, and drawing waits for endDecode.
        if (!_rowsComeInOrder)
            blankRemainingRows();
        return;
    }

    const PixelRange columns = {visible.left, visible.right};
    const PixelRange rows = {visible.top, visible.bottom};
    if (_hasBorder) {
        const Rect& frame = image->ninePatchInfo()->frame;
        _columnMap = makeNinePatchScaleMap(_sourceWidth, width, frame.left, frame.right, columns);
        _rowMap = makeNinePatchScaleMap(_sourceHeight, height, frame.top, frame.bottom, rows);
    } else {
        _columnMap = makeLinearScaleMap(_sourceWidth, width, columns);
        _rowMap = makeLinearScaleMap(_sourceHeight, height, rows);
    }
    _visibleColors.resize(_columnMap.size());
}

bool LVImageScaledDrawCallback::lineDecoded(LVImageSource&, int row, const Color32* pixels)
{
    // The outermost pixels of a nine-patch are not part of the picture.
    const int border = _hasBorder ? 1 : 0;
    if (row < border || row >= _sourceHeight - border)
        return true;
    if (_smoothScaler) {
        // Colours are weighted by opacity before they are mixed, so that transparent pixels don't
        // tint their neighbours. drawSmoothRowsAbove takes the weighting back.
        std::transform(pixels, pixels + _sourceWidth, _smoothScaler->placeOfSourceRow(row), multipliedByOpacity);
        if (_rowsComeInOrder)
            drawSmoothRowsAbove(_filledSourceRows = row + 1);
        return true;
    }

    // Needs the map in ascending order. Enlarging repeats a source row in it, shrinking leaves
    // rows out.
    const auto [first, end] = std::equal_range(_rowMap.begin(), _rowMap.end(), row);
    if (first == end)
        return true;
    std::transform(_columnMap.begin(), _columnMap.end(), _visibleColors.begin(),
                   [pixels](int column) { return pixels[column]; });
    for (auto entry = first; entry != end; ++entry)
        drawRow(_visible.top + int(entry - _rowMap.begin()), _visibleColors.data());
    return true;
}

void LVImageScaledDrawCallback::endDecode(LVImageSource&, bool)
{
    if (!_smoothScaler)
        return;
    // When decoding stopped early, the rows that never came are filled first, as the scaler would
    // otherwise read places without a value.
    blankRemainingRows();
    drawSmoothRowsAbove(INT_MAX);
}

// For rows that never come.
void LVImageScaledDrawCallback::blankRemainingRows()
{
    constexpr Color32 kInvisible = 0xFF000000;
    while (_filledSourceRows < _sourceHeight) {
        std::fill_n(_smoothScaler->placeOfSourceRow(_filledSourceRows++), _sourceWidth, kInvisible);
        if (_rowsComeInOrder)
            drawSmoothRowsAbove(_filledSourceRows);
    }
}

void LVImageScaledDrawCallback::drawSmoothRowsAbove(int sourceRow)
{
    // A target row has to wait until the last source row it mixes is filled. _nextSmoothRow keeps
    // its value between calls, so no row is drawn twice.
    for (; _nextSmoothRow < _visible.bottom && _smoothScaler->lastSourceRowFor(_nextSmoothRow) < sourceRow;
         ++_nextSmoothRow) {
        _smoothScaler->scaleRow(_nextSmoothRow, _visibleColors.data());
        const std::span visible = std::span(_visibleColors).subspan(size_t(_visible.left), size_t(_visible.width()));
        std::ranges::transform(visible, visible.begin(), dividedByOpacity);
        drawRow(_nextSmoothRow, visible.data());
    }
}

void LVImageScaledDrawCallback::drawRow(int row, const Color32* colors)
{
    drawColorRow(_target.rowPointer(_y + row), _target.bitsPerPixel(), _x + _visible.left,
                 {colors, size_t(_visible.width())}, {_options.dither, _options.invert, {_visible.left, row}});
}

// -- scale maps -------------------------------------------------------------------------------------------------------

std::vector<int> makeLinearScaleMap(int sourceLength, int n, PixelRange range)
{
    std::vector<int> map;
    map.reserve(size_t(range.end - range.first));
    // Source length 2 and n 5 give 0, 0, 0, 1, 1. The product is taken in 64 bits, as it can
    // exceed an int.
    for (int i = range.first; i < range.end; ++i)
        map.push_back(int(int64_t(i) * sourceLength / n));
    return map;
}

std::vector<int> makeNinePatchScaleMap(int sourceLength, int n, int start, int end, PixelRange range)
{
    // Too little room for both fixed ends: they shrink in proportion. Ends of 10 and 30 in a
    // length of 20 become 5 and 15.
    if (const int fixed = start + end; n < fixed) {
        const int64_t missing = fixed - n;
        start -= int(missing * start / fixed);
        end -= int(missing * end / fixed);
    }
    const int sourceMiddle = std::max(sourceLength - start - end - 2, 0);
    // Can be 0 or, through rounding, -1 after the ends shrank; then no i gets to the division by
    // it.
    const int middle = n - start - end;

    std::vector<int> map;
    map.reserve(size_t(range.end - range.first));
    // Source length 12 with ends of 3, stretched to 20: 0 to 2 take pixels 1 to 3, 3 to 16 spread
    // over 4 to 7, and 17 to 19 take 8 to 10. Pixels 0 and 11 are left out.
    for (int i = range.first; i < range.end; ++i) {
        if (i < start)
            map.push_back(i + 1);
        else if (i < n - end)
            map.push_back(start + 1 + int(int64_t(i - start) * sourceMiddle / middle));
        else
            map.push_back(sourceLength - 1 - (n - i));
    }
    return map;
}
