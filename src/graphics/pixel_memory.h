// Memory for pictures, whose size often comes from a book: a hostile one is refused instead of ending the process.
#pragma once

#include <cstddef>
#include <cstdint>
#include <cstdlib>
#include <memory>

struct PixelDeleter {
    void operator()(void* pixels) const { std::free(pixels); }
};

template <class Pixel>
using PixelArray = std::unique_ptr<Pixel[], PixelDeleter>;

// Twenty-five million pixels in colour: a device has a few hundred megabytes for everything.
constexpr uint64_t kMaxPictureBytes = 96u << 20;

// Zeroed pixels and `extra` more behind them. Null when a side is below 1, the picture is too large or memory runs out.
// Pages that are never written cost no memory.
template <class Pixel>
PixelArray<Pixel> allocatePixels(int64_t width, int64_t height, int extra = 0)
{
    constexpr int64_t kMaxPixels = kMaxPictureBytes / sizeof(Pixel);
    if (width < 1 || height < 1 || width > kMaxPixels || height > kMaxPixels / width)
        return nullptr;
    return PixelArray<Pixel>(static_cast<Pixel*>(std::calloc(size_t(width * height + extra), sizeof(Pixel))));
}
