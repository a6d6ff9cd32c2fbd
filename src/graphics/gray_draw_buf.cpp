/*
 * Keeps gray pixels in memory and fills, inverts, turns, reads and converts them. Work on a
 * rectangle starts by cutting it to the clip; colours become a byte that repeats the level for the
 * pixels in it, so whole bytes are written and only the edges need masks. Own memory ends in a
 * guard byte, which is checked after some of the writing and before the memory is given up.
 * Resizing, quarter turns and conversion make a new array and pass it to takePixels with its size
 * and row length, which must match.
 */
#include "graphics/gray_draw_buf.h"

#include <cstring>
#include <utility>

#include "core/fatal_error.h"
#include "graphics/packed_pixels.h"
#include "graphics/pixel_math.h"

namespace {

constexpr uint8_t kGuardByte = 0xA5;

void fillPixels(uint8_t* row, const PixelSpan& span, uint8_t fill)
{
    replaceBits(row[span.firstByte], fill, span.firstMask);
    // A span within one byte ends here, as firstMask then bounds it on both sides. Going on would
    // give memset a length of -1, turned into a huge size.
    if (span.firstByte == span.lastByte)
        return;
    std::memset(row + span.firstByte + 1, fill, size_t(span.lastByte - span.firstByte - 1));
    replaceBits(row[span.lastByte], fill, span.lastMask);
}

// Black and white change places in the four pixels of a byte, the grays between them stay.
constexpr uint8_t invertExtremes(uint8_t pixels)
{
    // Levels 0, 1, 2, 3 are the byte 0x1B: isExtreme becomes 0x41, times 3 it is the mask 0xC3,
    // and the result 0xD8 holds 3, 1, 2, 0.
    const int isExtreme = ~(pixels ^ pixels >> 1) & 0x55; // both bits of the pixel are the same
    return uint8_t(pixels ^ isExtreme * 3);
}

constexpr uint8_t reversePixelOrder(uint8_t pixels, int storedBits)
{
    if (storedBits == 8)
        return pixels;
    // Halves of the byte change places, then pairs of bits, then single bits. Depth 2 stops after
    // the pairs, because the two bits of a pixel must keep their order: 0x1B becomes 0xB1, then
    // 0xE4.
    pixels = uint8_t(pixels << 4 | pixels >> 4);
    pixels = uint8_t((pixels & 0x33) << 2 | (pixels & 0xCC) >> 2);
    return storedBits == 2 ? pixels : uint8_t((pixels & 0x55) << 1 | (pixels & 0xAA) >> 1);
}

// Fills the rows of the target, which is as wide as the source is high, one after the other.
template <int StoredBits>
void copyQuarterTurned(const uint8_t* source, int width, int height, int sourceRowBytes, uint8_t* target,
                       int targetRowBytes, bool clockwise)
{
    for (int row = 0; row < width; ++row, target += targetRowBytes) {
        // Clockwise, target row 0 is the left column of the source read from the bottom up, so the
        // top left pixel ends at the top right. The other way, row 0 is the right column read
        // downwards.
        const int sourceX = clockwise ? row : width - 1 - row;
        for (int x = 0; x < height; ++x) {
            const int sourceY = clockwise ? height - 1 - x : x;
            writePixel<StoredBits>(target, x,
                                   readPixel<StoredBits>(source + size_t(sourceY) * size_t(sourceRowBytes), sourceX));
        }
    }
}

template <int BitsPerPixel>
void expandRow(const uint8_t* row, int width, Color32* colors)
{
    for (int x = 0; x < width; ++x)
        colors[x] = grayToColor(expandGray(readPixel<storedBits(BitsPerPixel)>(row, x), BitsPerPixel));
}

} // namespace

// -- pixel memory -----------------------------------------------------------------------------------------------------

LVGrayDrawBuf::LVGrayDrawBuf(int width, int height, int bitsPerPixel, uint8_t* pixels) : _bitsPerPixel(bitsPerPixel)
{
    const bool isGrayDepth = (bitsPerPixel >= 1 && bitsPerPixel <= 4) || bitsPerPixel == 8;
    if (!isGrayDepth) {
        raiseFatalError(-5, "wrong bpp");
        return;
    }
    // Borrowed pixels have no guard byte behind them and are not cleared; only own memory starts
    // out black.
    if (pixels)
        borrowPixels(pixels, width, height, rowBytesFor(width, bitsPerPixel));
    else
        takePixels(allocateGuarded(width, height, bitsPerPixel), width, height, rowBytesFor(width, bitsPerPixel));
    resetClipRectangle();
}

LVGrayDrawBuf::~LVGrayDrawBuf()
{
    // The last moment at which an overrun of own memory can still be noticed.
    checkGuard();
}

int LVGrayDrawBuf::rowBytesFor(int width, int bitsPerPixel)
{
    // Rounded up to whole bytes: 10 pixels of depth 2 are 20 bits and take 3 bytes. The product is
    // 64 bits wide, so a large width can't overflow it.
    return int((int64_t(width) * storedBits(bitsPerPixel) + 7) / 8);
}

PixelArray<uint8_t> LVGrayDrawBuf::allocateGuarded(int width, int height, int bitsPerPixel)
{
    const int rowBytes = rowBytesFor(width, bitsPerPixel);
    PixelArray<uint8_t> pixels = allocatePixels<uint8_t>(rowBytes, height, 1);
    // The one extra byte asked for above lies at this index, directly behind the last row.
    if (pixels)
        pixels[size_t(rowBytes) * size_t(height)] = kGuardByte;
    return pixels;
}

bool LVGrayDrawBuf::isGuardIntact() const
{
    // The order matters: without pixels, or with borrowed ones, there is no guard byte to read,
    // and the buffer counts as intact.
    return !_pixels || !ownsPixels() || _pixels[pixelBytes()] == kGuardByte;
}

void LVGrayDrawBuf::checkGuard() const
{
    if (!isGuardIntact())
        raiseFatalError(-5, "corrupted bitmap buffer");
}

void LVGrayDrawBuf::resizeTo(int width, int height)
{
    // Must come before the old memory goes, as its guard byte goes with it. The picture is not
    // carried over.
    checkGuard();
    takePixels(nullptr, 0, 0, 0); // the old memory goes first: there may not be room for both
    takePixels(allocateGuarded(width, height, _bitsPerPixel), width, height, rowBytesFor(width, _bitsPerPixel));
    resetClipRectangle();
}

// -- fills ------------------------------------------------------------------------------------------------------------

void LVGrayDrawBuf::clearTo(Color32 color)
{
    if (!_pixels)
        return;
    // Ignores the clip and also sets the unused bits at the row ends.
    std::memset(_pixels, colorToGrayFill(color, _bitsPerPixel), pixelBytes());
    resetClipRectangle();
}

void LVGrayDrawBuf::fillRectangle(const Rect& rect, Color32 color)
{
    Rect visible = rect;
    if (!clipRectangle(visible))
        return;
    const uint8_t fill = colorToGrayFill(color, _bitsPerPixel);
    const PixelSpan span(visible.left, visible.right, storedBits(_bitsPerPixel));
    for (int y = visible.top; y < visible.bottom; ++y)
        fillPixels(rowPointer(y), span, fill);
}

void LVGrayDrawBuf::fillRectangleWithPattern(const Rect& rect, Color32 color0, Color32 color1,
                                             const std::array<uint8_t, 4>& pattern)
{
    Rect visible = rect;
    if (!clipRectangle(visible))
        return;
    // One of 1, 2 or 8, since depths 3 and 4 are stored in bytes. Being a power of two, it can
    // serve below as a mask for the byte within a tile.
    const int bits = storedBits(_bitsPerPixel);
    const uint8_t fill0 = colorToGrayFill(color0, _bitsPerPixel);
    const uint8_t fill1 = colorToGrayFill(color1, _bitsPerPixel);

    // Eight pixels of each pattern row, ready to be repeated: they take as many bytes as a pixel takes bits.
    uint8_t tiles[4][8] = {};
    for (int row = 0; row < 4; ++row) {
        for (int x = 0; x < 8; ++x) {
            const PixelSpan pixel(x, x + 1, bits);
            // The highest bit of a pattern row is its leftmost pixel; a set bit takes color1.
            replaceBits(tiles[row][pixel.firstByte], pattern[size_t(row)] & (0x80 >> x) ? fill1 : fill0,
                        pixel.firstMask);
        }
    }

    const PixelSpan span(visible.left, visible.right, bits);
    for (int y = visible.top; y < visible.bottom; ++y) {
        uint8_t* row = rowPointer(y);
        // The tiles are anchored to the buffer, not to the rectangle, so patterned areas that
        // touch join without a seam. At depth 2 a tile is two bytes, and byte 5 of a row takes
        // tile byte 1.
        for (int i = span.firstByte; i <= span.lastByte; ++i)
            replaceBits(row[i], tiles[y & 3][i & (bits - 1)], span.maskOf(i));
    }
}

void LVGrayDrawBuf::invertRectangle(const Rect& rect)
{
    Rect visible = rect;
    if (_bitsPerPixel == 1 || !clipRectangle(visible))
        return;
    const PixelSpan span(visible.left, visible.right, storedBits(_bitsPerPixel));
    for (int y = visible.top; y < visible.bottom; ++y) {
        uint8_t* row = rowPointer(y);
        if (_bitsPerPixel == 2) {
            for (int i = span.firstByte; i <= span.lastByte; ++i)
                replaceBits(row[i], invertExtremes(row[i]), span.maskOf(i));
        } else {
            // With a byte for each pixel no mask is needed. At depth 4 the level 3 in the top bits
            // becomes 12.
            for (int i = span.firstByte; i <= span.lastByte; ++i)
                row[i] = uint8_t(~row[i]);
        }
    }
    checkGuard();
}

void LVGrayDrawBuf::invertAll()
{
    // Unlike invertRectangle this ignores the clip and turns over the grays of depth 2 and the
    // pixels of depth 1 as well. Without pixels the range is empty.
    uint8_t* const end = _pixels + pixelBytes();
    for (uint8_t* byte = _pixels; byte != end; ++byte)
        *byte = uint8_t(~*byte);
}

void LVGrayDrawBuf::drawImage(const LVRef<LVImageSource>& image, int x, int y, int width, int height, bool)
{
    // The last argument is not used: whether to dither is decided by the setting of the buffer.
    drawScaledImage(image, x, y, width, height, _ditherImages);
}

// -- turns ------------------------------------------------------------------------------------------------------------

void LVGrayDrawBuf::rotateBy(int quarterTurns)
{
    // 1 is a quarter clockwise, 3 a quarter the other way; other values, 0 included, change
    // nothing.
    if (quarterTurns == 2)
        turnHalf();
    else if (quarterTurns == 1 || quarterTurns == 3)
        turnQuarter(quarterTurns == 1);
}

void LVGrayDrawBuf::turnHalf()
{
    const int bits = storedBits(_bitsPerPixel);
    // Reversing all bytes turns both the order of the rows and that of the bytes in each row,
    // which works because rows have no gaps. For packed pixels the order inside each byte is still
    // wrong after that.
    std::reverse(_pixels, _pixels + pixelBytes());
    if (bits == 8)
        return;

    // The unused bits at the end of each row are now at its start.
    const int unusedBits = _rowBytes * 8 - _width * bits;
    for (int y = 0; y < _height; ++y) {
        uint8_t* row = rowPointer(y);
        for (int i = 0; i < _rowBytes; ++i)
            row[i] = reversePixelOrder(row[i], bits);
        // Moves the row left over the unused bits. At depth 2 and width 10 there are 4 of them, so
        // byte i is read from bit i * 8 + 4. Going from left to right, a byte is overwritten only
        // after its bits were used.
        for (int i = 0; unusedBits && i < _rowBytes; ++i)
            row[i] = eightBitsFrom(row, _rowBytes, i * 8 + unusedBits);
    }
}

void LVGrayDrawBuf::turnQuarter(bool clockwise)
{
    const int rowBytes = rowBytesFor(_height, _bitsPerPixel);
    // The sides change places, so the row length differs and the turn can't be done in place.
    PixelArray<uint8_t> turned = allocateGuarded(_height, _width, _bitsPerPixel);
    if (turned && _pixels) {
        const int bits = storedBits(_bitsPerPixel);
        const auto copy = bits == 1 ? copyQuarterTurned<1> : bits == 2 ? copyQuarterTurned<2> : copyQuarterTurned<8>;
        copy(_pixels, _width, _height, _rowBytes, turned.get(), rowBytes, clockwise);
    }
    takePixels(std::move(turned), _height, _width, rowBytes);
}

void LVGrayDrawBuf::convertToMonochrome(bool dither)
{
    if (_bitsPerPixel != 2)
        return;
    constexpr uint8_t kNearest[4][4] = {{0, 0, 0, 0}, {0, 0, 0, 0}, {1, 1, 1, 1}, {1, 1, 1, 1}};
    // Indexed by level, then by place in a 2 x 2 square. Level 1 is white in one pixel of four,
    // where x is even and y odd; level 2 in two of four, where x is odd.
    constexpr uint8_t kDithered[4][4] = {{0, 0, 0, 0}, {0, 0, 1, 0}, {0, 1, 0, 1}, {1, 1, 1, 1}};
    const auto& bits = dither ? kDithered : kNearest;

    const int rowBytes = rowBytesFor(_width, 1);
    PixelArray<uint8_t> converted = allocateGuarded(_width, _height, 1);
    for (int y = 0; converted && y < _height; ++y) {
        const uint8_t* levels = rowPointer(y);
        uint8_t* row = converted.get() + size_t(y) * size_t(rowBytes);
        for (int x = 0; x < _width; ++x)
            writePixel<1>(row, x, bits[readPixel<2>(levels, x)][y % 2 * 2 + x % 2]);
    }
    // Only now, since the loop reads the old rows through rowPointer. The depth changes along with
    // the pixels, because everything else interprets them by it.
    takePixels(std::move(converted), _width, _height, rowBytes);
    _bitsPerPixel = 1;
    checkGuard();
}

// -- reading ----------------------------------------------------------------------------------------------------------

uint32_t LVGrayDrawBuf::pixelAt(int x, int y) const
{
    const uint8_t* row = rowPointer(y);
    // Outside the buffer the answer is 0, the same as for black.
    if (!row || x < 0 || x >= _width)
        return 0;
    switch (_bitsPerPixel) {
    case 1:
        return readPixel<1>(row, x);
    case 2:
        return readPixel<2>(row, x);
    // The stored value, not a colour: 0 or 1, 0 to 3, or at the other depths the whole byte, with
    // the level in its top bits.
    default:
        return row[x];
    }
}

void LVGrayDrawBuf::readRowColors(int y, Color32* colors) const
{
    const uint8_t* row = rowPointer(y);
    if (!row)
        return;
    // The depth is chosen once a row, so the loop over the pixels has it as a constant. `colors`
    // needs room for the whole width and stays untouched when there is no such row.
    switch (_bitsPerPixel) {
    case 1:
        return expandRow<1>(row, _width, colors);
    case 2:
        return expandRow<2>(row, _width, colors);
    case 3:
        return expandRow<3>(row, _width, colors);
    case 4:
        return expandRow<4>(row, _width, colors);
    default:
        return expandRow<8>(row, _width, colors);
    }
}
