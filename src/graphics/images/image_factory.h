// Makes every image source there is: from files and streams, from icons in the program, and from other images.
#pragma once

#include <cstdint>
#include <span>

#include "core/text/string_classes.h"
#include "graphics/images/image_source.h"
#include "stream/stream.h"

class LVDrawBuf;

// -- images of their own ----------------------------------------------------------------------------------------------

// PNG, JPEG or GIF, told by the data. Other data gives a white box of 50 x 50 pixels in a black frame; a stream that
// can't be read or a broken header gives the empty handle.
ImageSourceRef makeImageSourceFromStream(const LVStreamRef& stream);
ImageSourceRef makeImageSourceFromStreamCopy(const LVStreamRef& stream); // reads it all now
ImageSourceRef makeImageSourceFromFile(const String32& path);            // reads it all now

ImageSourceRef makeXpmImageSource(std::span<const char* const> lines);

// A white box in a black frame.
ImageSourceRef makeDummyImageSource(ldomNode* node, int width, int height);
bool isDummyImageSource(const LVImageSource& source);

// Shows the pixels that the buffer has at the time.
ImageSourceRef makeDrawBufImageSource(const LVRef<LVDrawBuf>& buffer);

// -- images of other images -------------------------------------------------------------------------------------------

// How one axis gets its new length; skins and settings store the numbers.
enum class ImageStretch {
    Keep = 0,  // cut, or left empty behind the end
    Split = 1, // the split row or column is repeated, or those behind it left out
    Scale = 2,
    Tile = 3, // repeated; a tile starts at the split column, but the split row comes to the top
};

// Empty for an empty source. A split point outside the image stands for its middle.
ImageSourceRef makeStretchImageSource(const ImageSourceRef& source, int width, int height, ImageStretch horizontal,
                                      ImageStretch vertical, int splitX = -1, int splitY = -1);

// Of another size, with soft edges. Empty for an empty source.
ImageSourceRef makeSmoothImageSource(const ImageSourceRef& source, int width, int height);

// More transparent: 0 changes nothing, 255 hides the image.
ImageSourceRef makeAlphaImageSource(const ImageSourceRef& source, int alpha);

// A decoded copy, in colour or with 64 grays; the source itself when the copy would take more than the limit.
ImageSourceRef makeUnpackedImageSource(const ImageSourceRef& source, int64_t maxBytes, bool gray);
