/*
 * Finds the stretching part and the content place of a nine-patch by decoding the image once into
 * a callback that looks only at its border. The top row and left column give the frame, the bottom
 * row and right column the content. Positions of marks are turned into margins at the end, and the
 * image keeps them.
 */
#include "graphics/images/image_source.h"

#include <algorithm>

namespace {

// Collects the marks in the border of a nine-patch. Until inMargins() the rectangles hold the columns and rows of the
// marks, right and bottom just behind the last one.
class ZRNinePatchDecoder : public LVImageDecoderCallback {
public:
    ZRNinePatchDecoder(int width, int height) : _width(width), _height(height) {}

    void beginDecode(LVImageSource&) override {}
    bool lineDecoded(LVImageSource&, int row, const Color32* pixels) override
    {
        if (_width < 1 || row < 0 || row >= _height)
            return true;
        if (row == 0)
            collectColumns(pixels, _marks.frame);
        else if (row == _height - 1)
            collectColumns(pixels, _marks.content);
        else
            collectRow(row, pixels);
        return true;
    }
    void endDecode(LVImageSource&, bool) override {}

    bool isNinePatch() const
    {
        // Both axes need a mark, and one in the corner, at column 0, rules the image out.
        const Rect& frame = _marks.frame;
        return frame.left > 0 && frame.top > 0 && !frame.isEmpty();
    }

    NinePatchInfo inMargins() const { return {marginsAround(_marks.frame), marginsAround(_marks.content)}; }

private:
    // Opaque black only; a transparent black pixel has a top byte other than 0.
    static bool isMark(Color32 pixel) { return pixel == 0; }

    void collectColumns(const Color32* pixels, Rect& marks) const
    {
        for (int x = 0; x < _width; ++x) {
            if (!isMark(pixels[x]))
                continue;
            // Right is at least 1 once a mark was met, so 0 means none yet. Gaps between marks are
            // ignored.
            if (marks.right == 0)
                marks.left = x;
            marks.right = x + 1;
        }
    }

    void collectRow(int row, const Color32* pixels)
    {
        const auto collect = [row](Color32 pixel, Rect& marks) {
            if (!isMark(pixel))
                return;
            // Row 0 never gets here, so 0 can stand for no mark yet.
            if (marks.top == 0)
                marks.top = row;
            marks.bottom = row + 1;
        };
        collect(pixels[0], _marks.frame);
        collect(pixels[_width - 1], _marks.content);
    }

    Rect marginsAround(const Rect& marks) const
    {
        // The 1 taken off is the border. In a width of 10, marks in columns 3 to 6 give left 3 and
        // right 7, so both margins are 2 in an inner image of 8.
        return {std::max(marks.left - 1, 0), std::max(marks.top - 1, 0), std::max(_width - marks.right - 1, 0),
                std::max(_height - marks.bottom - 1, 0)};
    }

    int _width;
    int _height;
    NinePatchInfo _marks;
};

} // namespace

const NinePatchInfo* LVImageSource::findNinePatchBorders()
{
    if (_ninePatchInfo)
        return _ninePatchInfo.get();
    ZRNinePatchDecoder decoder(imageWidth(), imageHeight());
    decodeTo(&decoder);
    // Only a find is kept; an image without marks is decoded again at the next call.
    if (decoder.isNinePatch())
        _ninePatchInfo = std::make_unique<NinePatchInfo>(decoder.inMargins());
    return _ninePatchInfo.get();
}
