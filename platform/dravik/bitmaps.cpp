// Bitmaps. A file of one holds its block as it lies in memory.
#include <cstdlib>
#include <cstring>
#include <fstream>
#include <limits>

#include "environment.h"
#include "screen.h"

using namespace dravik;

namespace {

// One byte a pixel. BitmapFromScreen relies on it to take all its rows in one copy, with no
// packing in between.
constexpr int kByteDepth = 8;

size_t dataSize(const ibitmap& bitmap)
{
    return size_t(bitmap.height) * bitmap.scanline;
}

// Header and pixels share one malloc block, so a single free() gives back both. Null comes back
// for a negative side, one above 32767 or a failed malloc. A side of 0 is allowed and gives a
// header with no pixels.
ibitmap* newWhiteBitmap(int width, int height, int depth)
{
    constexpr int kLargestSide = std::numeric_limits<short>::max();
    if (width < 0 || width > kLargestSide || height < 0 || height > kLargestSide)
        return nullptr;
    const int scanline = packedRowBytes(width, depth);
    auto* bitmap = static_cast<ibitmap*>(malloc(sizeof(ibitmap) + size_t(height) * size_t(scanline)));
    if (!bitmap)
        return nullptr;
    bitmap->width = uint16_t(width);
    bitmap->height = uint16_t(height);
    bitmap->depth = uint16_t(depth);
    bitmap->scanline = uint16_t(scanline);
    memset(bitmap->data, kWhite, dataSize(*bitmap));
    return bitmap;
}

} // namespace

// A hardware depth of 2, 3 or 8 is kept; any other becomes 4.
ibitmap* NewBitmap(int w, int h)
{
    const int depth = GetHardwareDepth();
    return newWhiteBitmap(w, h, depth == 2 || depth == 3 || depth == kByteDepth ? depth : 4);
}

// Takes only the sides and the depth from the file's header; the scanline is worked out anew. If
// the pixels end too early, the half-filled bitmap is freed and null returned.
ibitmap* LoadBitmap(const char* path)
{
    std::ifstream file(path, std::ios::binary);
    ibitmap header;
    if (!file.read(reinterpret_cast<char*>(&header), sizeof header))
        return nullptr;
    ibitmap* bitmap = newWhiteBitmap(header.width, header.height, header.depth);
    if (bitmap && file.read(reinterpret_cast<char*>(bitmap->data), std::streamsize(dataSize(*bitmap))))
        return bitmap;
    free(bitmap);
    return nullptr;
}

int SaveBitmap(const char* path, const ibitmap* bitmap)
{
    if (!bitmap)
        return 0;
    logCall("SaveBitmap");
    makeParentFolders(path);
    std::ofstream file(path, std::ios::binary);
    // One write covers header and pixels, as they are contiguous. A file that didn't open shows up
    // in the check after the flush too, so it needs no test of its own.
    file.write(reinterpret_cast<const char*>(bitmap), std::streamsize(sizeof(ibitmap) + dataSize(*bitmap)));
    return file.flush().good();
}

ibitmap* BitmapFromScreen(int x, int y, int w, int h)
{
    ibitmap* bitmap = newWhiteBitmap(w, h, kByteDepth);
    // With no pixels there is no first row to copy from, so an empty bitmap is returned as it is.
    if (bitmap && dataSize(*bitmap) > 0)
        memcpy(bitmap->data, screenBuffer().part({x, y, w, h}).row(0), dataSize(*bitmap));
    return bitmap;
}

// A desktop has neither a library of covers nor a theme.
ibitmap* GetBookCover(const char*, int, int)
{
    return nullptr;
}

ibitmap* GetResource(const char*)
{
    return nullptr;
}

void DrawBitmap(int x, int y, const ibitmap* bitmap)
{
    if (bitmap)
        StretchBitmap(x, y, bitmap->width, bitmap->height, bitmap, 0);
}

void StretchBitmap(int x, int y, int w, int h, const ibitmap* bitmap, int flags)
{
    if (bitmap)
        Stretch(bitmap->data, bitmap->depth, bitmap->width, bitmap->height, bitmap->scanline, x, y, w, h, flags);
}
