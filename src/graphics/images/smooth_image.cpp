/*
 * Scales another image smoothly while it is decoded. A callback between source and target puts the
 * source's rows, their colours multiplied by opacity, into a SmoothRowScaler and takes scaled rows
 * out. If the source promises its rows in order, each scaled row goes on as soon as the last row
 * it needs has come; otherwise all of them wait for endDecode().
 */
#include "graphics/images/smooth_image.h"

#include <algorithm>
#include <climits>

#include "graphics/pixel_math.h"
#include "graphics/smooth_scaler.h"

namespace {

class SmoothedRows : public LVImageDecoderCallback {
public:
    SmoothedRows(LVSmoothImgSource& image, const LVImageSource& source, SmoothRowScaler& scaler,
                 LVImageDecoderCallback& target)
        : _image(image), _sourceWidth(source.imageWidth()), _sourceHeight(source.imageHeight()),
          _rowsComeInOrder(source.promisesRowsInOrder()), _scaler(scaler), _target(target),
          _pixels(size_t(image.imageWidth()))
    {
        constexpr Color32 kInvisible = 0xFF000000; // for rows that never come
        for (int row = 0; !_rowsComeInOrder && row < _sourceHeight; ++row)
            std::fill_n(_scaler.placeOfSourceRow(row), _sourceWidth, kInvisible);
    }

    void beginDecode(LVImageSource&) override { _target.beginDecode(_image); }
    bool lineDecoded(LVImageSource&, int row, const Color32* pixels) override
    {
        if (row < 0 || row >= _sourceHeight)
            return true;
        std::transform(pixels, pixels + _sourceWidth, _scaler.placeOfSourceRow(row), multipliedByOpacity);
        // If a scaled row needs the source up to row 5, it goes on when row 5 arrives, since 5 <
        // 6.
        return !_rowsComeInOrder || passRowsAbove(row + 1);
    }
    void endDecode(LVImageSource&, bool failed) override
    {
        // Larger than any row number, so that all scaled rows are passed on, with invisible pixels
        // where the source sent nothing.
        if (!_rowsComeInOrder)
            passRowsAbove(INT_MAX);
        _target.endDecode(_image, failed);
    }

private:
    // Those that need no row of the source from there on.
    bool passRowsAbove(int sourceRow)
    {
        bool goOn = true;
        for (; goOn && _nextRow < _image.imageHeight() && _scaler.lastSourceRowFor(_nextRow) < sourceRow; ++_nextRow) {
            _scaler.scaleRow(_nextRow, _pixels.data());
            // Undoes the multiplication from lineDecoded(), as the target expects plain colours.
            std::ranges::transform(_pixels, _pixels.begin(), dividedByOpacity);
            goOn = _target.lineDecoded(_image, _nextRow, _pixels.data());
        }
        // False once the target wants no more; lineDecoded() hands this to the source, which can
        // then stop.
        return goOn;
    }

    LVSmoothImgSource& _image;
    const int _sourceWidth;
    const int _sourceHeight;
    const bool _rowsComeInOrder;
    SmoothRowScaler& _scaler;
    LVImageDecoderCallback& _target;
    std::vector<Color32> _pixels; // of the row that is passed on
    int _nextRow = 0;
};

} // namespace

bool LVSmoothImgSource::decodeTo(LVImageDecoderCallback* callback)
{
    if (!callback)
        return _source->decodeTo(nullptr);
    const int sourceWidth = _source->imageWidth();
    const int sourceHeight = _source->imageHeight();
    if (std::min({sourceWidth, sourceHeight, _width, _height}) < 1)
        return false;
    const auto scaler =
        SmoothRowScaler::create(sourceWidth, sourceHeight, _width, _height, _source->promisesRowsInOrder());
    if (!scaler)
        return false;
    // Keeps references to the scaler and the callback, so both must outlive it.
    SmoothedRows rows(*this, *_source, *scaler, *callback);
    return _source->decodeTo(&rows);
}
