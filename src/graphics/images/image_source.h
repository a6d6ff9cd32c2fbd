// An image that decodes itself on demand, row by row, into whoever wants to draw or keep it.
// Rows are Color32 pixels, transparency in the top byte. Sources are shared in ImageSourceRef handles; the empty handle
// stands for no image.
#pragma once

#include <memory>
#include <vector>

#include "core/basic_types.h"
#include "core/ref.h"
#include "graphics/cacheable_object.h"

class LVImageSource;
class LVStream;
class ldomNode;

using ImageSourceRef = LVRef<LVImageSource>;
using ImageSourceRefArray = std::vector<ImageSourceRef>;

// Receives an image: beginDecode once, lineDecoded for each row from the top (only a tiled image gives its rows in
// another order), endDecode once unless the source failed before. Rows outside the image's height are to be ignored.
class LVImageDecoderCallback {
public:
    virtual ~LVImageDecoderCallback() = default;
    virtual void beginDecode(LVImageSource& source) = 0;
    virtual bool lineDecoded(LVImageSource& source, int row, const Color32* pixels) = 0; // true to go on
    virtual void endDecode(LVImageSource& source, bool failed) = 0;
};

// Distances from the edges of the inner image, which is the image without its border of marks.
struct NinePatchInfo {
    Rect frame;   // around the part that stretches
    Rect content; // around the place for content
};

class LVImageSource : public CacheableObject {
public:
    virtual int imageWidth() const = 0;
    virtual int imageHeight() const = 0;

    // Decodes the whole image; false when it can't be. Without a callback only the header is read, which gives the
    // size.
    virtual bool decodeTo(LVImageDecoderCallback* callback) = 0;

    virtual bool promisesRowsInOrder() const { return false; } // a receiver then need not keep them all

    virtual ldomNode* sourceNode() const { return nullptr; } // the element that shows the image
    virtual LVStream* sourceStream() const { return nullptr; }
    virtual void releaseMemory() {}

    // Black marks in the one-pixel border tell which part stretches. Null when there are none, or before the image was
    // examined, which decodes it. Nothing in the reader examines one.
    const NinePatchInfo* ninePatchInfo() const { return _ninePatchInfo.get(); }
    const NinePatchInfo* findNinePatchBorders();

private:
    std::unique_ptr<NinePatchInfo> _ninePatchInfo;
};
