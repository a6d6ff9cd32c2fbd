/*
 * Chooses and builds the image source for each kind of input, and hides the concrete classes
 * behind ImageSourceRef. Streams are told apart by their first bytes and must pass a header check
 * before a handle is given out. The functions that wrap another image pass an empty handle on as
 * an empty one, so calls can be nested without tests between them. Some return the source itself
 * when wrapping would change nothing or cost too much.
 */
#include "graphics/images/image_factory.h"

#include <algorithm>

#include "core/log.h"
#include "graphics/images/gif_image.h"
#include "graphics/images/jpeg_image.h"
#include "graphics/images/png_image.h"
#include "graphics/images/recolor_images.h"
#include "graphics/images/smooth_image.h"
#include "graphics/images/stored_images.h"
#include "graphics/images/stretch_image.h"
#include "graphics/images/xpm_image.h"
#include "graphics/pixel_memory.h"
#include "stream/stream_tools.h"

namespace {

// Stands in for an image with a drawn box, so it needs no data and its size is simply what the
// caller asked for.
class LVDummyImageSource : public LVImageSource {
public:
    LVDummyImageSource(ldomNode* node, int width, int height) : _node(node), _width(width), _height(height) {}

    int imageWidth() const override { return _width; }
    int imageHeight() const override { return _height; }
    ldomNode* sourceNode() const override { return _node; }

    bool decodeTo(LVImageDecoderCallback* callback) override
    {
        // The size is known from the start, so a call for the header alone has nothing to do.
        if (!callback)
            return true;
        callback->beginDecode(*this);
        drawBox(*callback);
        callback->endDecode(*this, false);
        return true;
    }

private:
    void drawBox(LVImageDecoderCallback& callback)
    {
        // One buffer serves all rows and is changed only where the picture changes. With 5 x 4
        // pixels, row 0 is black, row 1 gets white in columns 1 to 3, row 2 reuses it, and row 3
        // is filled black again. In a box one pixel wide the filled range is empty and the column
        // stays black.
        const PixelArray<Color32> row = allocatePixels<Color32>(_width, 1); // black
        for (int y = 0; row && y < _height; ++y) {
            const bool isLast = y == _height - 1;
            if (y == 1 || isLast) // the rows between them are alike, and a stylesheet may ask for very many
                std::fill(row.get() + 1, row.get() + std::max(_width - 1, 1), isLast ? kBlackColor : kWhiteColor);
            if (!callback.lineDecoded(*this, y, row.get()))
                return;
        }
    }

    ldomNode* _node;
    int _width;
    int _height;
};

// Never gives an empty handle: unknown data ends up as the box. The sources made here belong to no
// node.
ImageSourceRef sourceForData(std::span<const uint8_t> firstBytes, const LVStreamRef& stream)
{
    if (LVPngImageSource::recognises(firstBytes))
        return ImageSourceRef(new LVPngImageSource(nullptr, stream));
    if (LVJpegImageSource::recognises(firstBytes))
        return ImageSourceRef(new LVJpegImageSource(nullptr, stream));
    if (LVGifImageSource::recognises(firstBytes))
        return ImageSourceRef(new LVGifImageSource(nullptr, stream));
    return makeDummyImageSource(nullptr, 50, 50);
}

} // namespace

// -- images of their own ----------------------------------------------------------------------------------------------

ImageSourceRef makeImageSourceFromStream(const LVStreamRef& stream)
{
    if (!stream)
        return {};
    uint8_t firstBytes[16];
    stream->MoveTo(0);
    const uint32_t count = stream->ReadFully(firstBytes, sizeof firstBytes);
    // Back to the start, since the bytes read for the test are part of the image too.
    stream->MoveTo(0);
    // Tells a stream that can't be read from one that is empty: the first gives no image, the
    // second goes on with no bytes and becomes the box.
    if (count == 0 && stream->GetLength() > 0)
        return {};
    // A short stream passes on only the bytes that were read, so the rest of the array is never
    // looked at.
    const ImageSourceRef source = sourceForData({firstBytes, count}, stream);
    // Without a callback only the header is read, so damage further on shows up only when the
    // image is drawn.
    return source->decodeTo(nullptr) ? source : ImageSourceRef();
}

ImageSourceRef makeImageSourceFromStreamCopy(const LVStreamRef& stream)
{
    // The handle is tested here because the copy is made before makeImageSourceFromStream() could
    // test it.
    return stream ? makeImageSourceFromStream(LVMemoryCopyOfStream(stream)) : ImageSourceRef();
}

ImageSourceRef makeImageSourceFromFile(const String32& path)
{
    return makeImageSourceFromStream(LVReadFileIntoMemory(path));
}

ImageSourceRef makeXpmImageSource(std::span<const char* const> lines)
{
    const ImageSourceRef source(new LVXPMImageSource(lines));
    // A width of 0 is how the source tells that the lines gave no image.
    return source->imageWidth() > 0 ? source : ImageSourceRef();
}

ImageSourceRef makeDummyImageSource(ldomNode* node, int width, int height)
{
    return ImageSourceRef(new LVDummyImageSource(node, width, height));
}

bool isDummyImageSource(const LVImageSource& source)
{
    // Goes by the class, not the look: a box wrapped by one of the functions below is no longer
    // recognised.
    return dynamic_cast<const LVDummyImageSource*>(&source) != nullptr;
}

ImageSourceRef makeDrawBufImageSource(const LVRef<LVDrawBuf>& buffer)
{
    return buffer ? ImageSourceRef(new LVDrawBufImgSource(buffer)) : ImageSourceRef();
}

// -- images of other images -------------------------------------------------------------------------------------------

ImageSourceRef makeStretchImageSource(const ImageSourceRef& source, int width, int height, ImageStretch horizontal,
                                      ImageStretch vertical, int splitX, int splitY)
{
    if (!source)
        return {};
    // Each axis is described on its own by the old length, the new length, the mode and the split
    // point.
    return ImageSourceRef(new LVStretchImgSource(source, {source->imageWidth(), width, horizontal, splitX},
                                                 {source->imageHeight(), height, vertical, splitY}));
}

ImageSourceRef makeSmoothImageSource(const ImageSourceRef& source, int width, int height)
{
    return source ? ImageSourceRef(new LVSmoothImgSource(source, width, height)) : source;
}

ImageSourceRef makeAlphaImageSource(const ImageSourceRef& source, int alpha)
{
    // With an alpha of 0 or less the source comes back unwrapped, which saves a pass over each
    // row.
    return source && alpha > 0 ? ImageSourceRef(new LVAlphaTransformImgSource(source, alpha)) : source;
}

ImageSourceRef makeUnpackedImageSource(const ImageSourceRef& source, int64_t maxBytes, bool gray)
{
    if (!source)
        return source;
    const int width = source->imageWidth();
    const int height = source->imageHeight();
    const int64_t pixelCount = int64_t(width) * height;
    const int64_t pixelBytes = gray ? 1 : 4;
    // Dividing the limit avoids a product that could overflow. With a limit of 1,600,000 bytes,
    // 1000 x 500 pixels are too many in colour, where 400,000 are allowed, but fit in gray.
    if (width < 1 || height < 1 || pixelCount > maxBytes / pixelBytes)
        return source;

    ZRLog::writeTrace("Unpacking image %dx%d (%d)", width, height, int(pixelCount * pixelBytes));
    // The copy has 8 bits for a gray pixel and 32 for a coloured one, in line with the bytes
    // counted above.
    const ImageSourceRef unpacked(new LVUnpackedImgSource(source, gray ? 8 : 32));
    ZRLog::writeTrace("Unpacking done");
    return unpacked->imageWidth() > 0 ? unpacked : source; // there may be no memory for the copy
}
