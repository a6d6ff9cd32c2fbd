/*
 * Flattens a drawing into packed 24-bit RGB in memory, whatever its own depth, and has libpng
 * write it out in a single call.
 */
#include "bench/support/png_file.h"

#include <png.h>

#include <vector>

#include "graphics/draw_buf.h"

bool savePng(const LVDrawBuf& picture, const std::string& path)
{
    std::vector<Color32> row(size_t(picture.bufferWidth()));
    std::vector<uint8_t> bytes;
    for (int y = 0; y < picture.bufferHeight(); ++y) {
        picture.readRowColors(y, row.data());
        // The top byte is dropped: 0x00FF8000 becomes FF 80 00.
        for (const Color32 color : row)
            bytes.insert(bytes.end(), {uint8_t(color >> 16), uint8_t(color >> 8), uint8_t(color)});
    }
    png_image image{};
    image.version = PNG_IMAGE_VERSION;
    image.width = png_uint_32(picture.bufferWidth());
    image.height = png_uint_32(picture.bufferHeight());
    image.format = PNG_FORMAT_RGB;
    // The stride of 0 says that rows lie packed, as the loop left them.
    return png_image_write_to_file(&image, path.c_str(), 0, bytes.data(), 0, nullptr) != 0;
}
