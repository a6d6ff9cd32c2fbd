// The engine's pictures in the form that the device's library draws.
#pragma once

#include <cstdint>
#include <cstdlib>
#include <functional>
#include <memory>

#include "graphics/images/image_source.h"

struct ibitmap;
class LVDrawBuf;

struct SdkBitmapDeleter {
    void operator()(ibitmap* bitmap) const { std::free(bitmap); }
};
using SdkBitmap = std::unique_ptr<ibitmap, SdkBitmapDeleter>;

// Null without an image, or without memory. What is transparent in the image becomes white.
SdkBitmap toSdkBitmap(const ImageSourceRef& image);
// A new bitmap, white at first, with what `paint` draws.
SdkBitmap paintSdkBitmap(int width, int height, const std::function<void(LVDrawBuf&)>& paint);

// The engine keeps a pixel of 4 bits in the high half of a byte, the device two in one: (count + 1) / 2 bytes.
void packNibbles(const uint8_t* pixels, int count, uint8_t* packed);
