// Resamples a picture: averages over the area where an axis shrinks, interpolates where it grows.
// For smooth image drawing and the glyphs of colour fonts.
#pragma once

#include "core/basic_types.h"
#include "graphics/pixel_memory.h"

// The four bytes of a pixel are scaled alike, whatever they mean; forceOpaque sets the top one to 0xFF.
// Null for an empty size or source, and when memory runs out.
PixelArray<Color32> qSmoothScaleImage(const Color32* source, int sourceWidth, int sourceHeight, bool forceOpaque,
                                      int width, int height);
