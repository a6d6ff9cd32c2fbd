/*
 * Lets the engine draw into a gray buffer of its own, then copies that row by row into a bitmap of
 * the device's library. At a depth of 4 the rows are packed on the way.
 */
#include "device/services/sdk_bitmap.h"

#include <algorithm>
#include <cstring>

#include <dravik.h>

#include "graphics/gray_draw_buf.h"

void packNibbles(const uint8_t* pixels, int count, uint8_t* packed)
{
    const int pairs = count / 2;
    // The left pixel goes into the high half: 0xA0 and 0x70 become 0xA7.
    for (int i = 0; i < pairs; ++i)
        packed[i] = uint8_t((pixels[2 * i] & 0xF0) | pixels[2 * i + 1] >> 4);
    // The last pixel of an odd row has a byte to itself, with the low half zero.
    if (count % 2 != 0)
        packed[pairs] = pixels[count - 1] & 0xF0;
}

SdkBitmap paintSdkBitmap(int width, int height, const std::function<void(LVDrawBuf&)>& paint)
{
    SdkBitmap bitmap(width > 0 && height > 0 ? NewBitmap(width, height) : nullptr);
    if (!bitmap)
        return nullptr;
    LVGrayDrawBuf buffer(bitmap->width, bitmap->height, std::min<int>(bitmap->depth, 8));
    if (!buffer.rowPointer(0))
        return nullptr;
    buffer.clearTo(DK_WHITE);
    paint(buffer);
    for (int y = 0; y < bitmap->height; ++y) {
        // Rows are `scanline` bytes apart, which need not be the width.
        uint8_t* row = bitmap->data + y * bitmap->scanline;
        if (bitmap->depth == 4)
            packNibbles(buffer.rowPointer(y), bitmap->width, row);
        else
            memcpy(row, buffer.rowPointer(y), size_t(std::min<int>(bitmap->scanline, buffer.rowBytes())));
    }
    return bitmap;
}

SdkBitmap toSdkBitmap(const ImageSourceRef& image)
{
    if (!image)
        return nullptr;
    return paintSdkBitmap(image->imageWidth(), image->imageHeight(), [&](LVDrawBuf& buffer) {
        buffer.drawImageDefault(image, 0, 0, buffer.bufferWidth(), buffer.bufferHeight());
    });
}
