// Resamples a picture: averages over the area where an axis shrinks, interpolates where it grows.
// For smooth image drawing and the glyphs of colour fonts.
#pragma once

#include <memory>

#include "core/basic_types.h"
#include "graphics/pixel_memory.h"

// The four bytes of a pixel are scaled alike, whatever they mean; forceOpaque sets the top one to 0xFF.
// Null for an empty size or source, and when memory runs out.
PixelArray<Color32> qSmoothScaleImage(const Color32* source, int sourceWidth, int sourceHeight, bool forceOpaque,
                                      int width, int height);

// The same row by row, for a picture that is still being decoded. Both sizes are at least 1 x 1.
class SmoothRowScaler {
public:
    // With rowsInOrder only as many rows of the source are kept as one row of the result needs. Null without memory.
    static std::unique_ptr<SmoothRowScaler> create(int sourceWidth, int sourceHeight, int width, int height,
                                                   bool rowsInOrder);
    virtual ~SmoothRowScaler() = default;

    virtual Color32* placeOfSourceRow(int y) = 0; // for the caller to fill
    virtual int lastSourceRowFor(int y) const = 0;
    virtual void scaleRow(int y, Color32* pixels) = 0; // from the top, once its source rows are there
};
