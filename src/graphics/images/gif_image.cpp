/*
 * Turns the first picture of a GIF stream into rows of Color32 pixels. decodeTo() makes a new
 * GifReader for each call and asks it for the header, then the picture, then the rows; the order
 * matters, since each step uses what the one before has stored. The reader goes through the stream
 * once, keeps the colour indexes of the frame in file order, and looks up colours only when a row
 * is composed. What the frame leaves uncovered gets the background colour.
 */
#include "graphics/images/gif_image.h"

#include <algorithm>
#include <vector>

#include "core/log.h"
#include "graphics/images/gif_lzw.h"
#include "graphics/pixel_memory.h"
#include "stream/cached_stream.h"

namespace {

constexpr uint32_t kMinFileSize = 32;
constexpr int kMaxScreenSide = 4095;
constexpr uint8_t kExtensionMark = 0x21;
constexpr uint8_t kGraphicControlLabel = 0xF9;
constexpr uint8_t kPictureMark = 0x2C;
// The top byte is transparency, so 0xFF hides the pixel; colours from a table have 0 there and are
// opaque.
constexpr Color32 kTransparent = 0xFF000000;

// Low byte first: 0x40, 0x01 gives 320.
constexpr int uint16At(const uint8_t* bytes)
{
    return bytes[0] | bytes[1] << 8;
}

// The flags byte of the file and the one of a picture tell of their colour tables alike.
constexpr bool hasColorTable(uint8_t flags)
{
    return flags & 0x80;
}

// The low three bits hold the size less one: 7 means 8 bits, a table of 256 colours.
constexpr int colorTableBits(uint8_t flags)
{
    return (flags & 7) + 1;
}

// The file: a header with the size of the screen, a colour table, and blocks that begin with a mark. The first picture
// covers a part of the screen and may have a colour table of its own. Blocks hold their data in sub-blocks of up to 255
// bytes, an empty one at the end.
class GifReader {
public:
    explicit GifReader(const LVStreamRef& stream) : _input(LVWrapCachedStream(stream, 4096)) {}

    bool readHeader();
    bool readPicture();
    void composeRow(int y, Color32* pixels) const;

    int screenWidth() const { return _screenWidth; }
    int screenHeight() const { return _screenHeight; }

private:
    bool readBytes(uint8_t* bytes, uint32_t count) { return _input->ReadFully(bytes, count) == count; }
    bool readColors(int bits);
    bool readSubBlock();
    bool readExtension();
    bool readFrame();
    bool readFramePixels();
    int storedRowOf(int frameRow) const;

    const LVStreamRef _input;
    int _screenWidth = 0;
    int _screenHeight = 0;
    uint8_t _screenFlags = 0;
    uint8_t _backgroundIndex = 0;

    std::array<Color32, 256> _colors = {}; // black where the file gives none
    Color32 _background = 0;
    bool _hasTransparency = false;
    uint8_t _transparentIndex = 0;

    Rect _frame;
    bool _isInterlaced = false;
    PixelArray<uint8_t> _indexes; // the frame's, its rows in the order of the file

    std::array<uint8_t, 255> _subBlockBytes;
    // A view of _subBlockBytes, so the next readSubBlock() overwrites what it shows. Empty means
    // that the chain has ended.
    std::span<const uint8_t> _subBlock;
};

// Leaves the stream just behind the 13 bytes, where readPicture() expects the file's colour table
// or the first block.
bool GifReader::readHeader()
{
    uint8_t header[13];
    if (_input->GetLength() < kMinFileSize || !readBytes(header, sizeof header) ||
        !LVGifImageSource::recognises(header))
        return false;
    _screenWidth = uint16At(header + 6);
    _screenHeight = uint16At(header + 8);
    _screenFlags = header[10];
    _backgroundIndex = header[11];
    const auto isValid = [](int side) { return side >= 1 && side <= kMaxScreenSide; };
    return isValid(_screenWidth) && isValid(_screenHeight);
}

bool GifReader::readPicture()
{
    if (hasColorTable(_screenFlags) && !readColors(colorTableBits(_screenFlags)))
        return false;
    // Extensions are passed over until a picture comes; the end of the stream or any other mark
    // gives false.
    for (;;) {
        const int mark = _input->GetByte();
        if (mark == kPictureMark)
            return readFrame();
        if (mark != kExtensionMark || !readExtension())
            return false;
    }
}

bool GifReader::readColors(int bits)
{
    std::array<uint8_t, 3 * 256> bytes;
    const size_t count = size_t(1) << bits;
    if (!readBytes(bytes.data(), uint32_t(3 * count)))
        return false;
    // A frame's table replaces the file's wholly: entries behind a shorter one turn black instead
    // of keeping old colours.
    _colors = {};
    for (size_t i = 0; i < count; ++i)
        _colors[i] = Color32(bytes[3 * i] << 16 | bytes[3 * i + 1] << 8 | bytes[3 * i + 2]);
    return true;
}

bool GifReader::readSubBlock()
{
    const int size = _input->GetByte();
    // One byte can't name more than the 255 bytes of the buffer. Size 0 succeeds and gives an
    // empty span.
    if (size < 0 || !readBytes(_subBlockBytes.data(), uint32_t(size)))
        return false;
    _subBlock = {_subBlockBytes.data(), size_t(size)};
    return true;
}

bool GifReader::readExtension()
{
    const int label = _input->GetByte();
    if (!readSubBlock())
        return false;
    // Bit 0 of the first byte tells that the fourth one names a transparent colour.
    if (label == kGraphicControlLabel && _subBlock.size() >= 4 && (_subBlock[0] & 1)) {
        _hasTransparency = true;
        _transparentIndex = _subBlock[3];
    }
    // Skips to the empty sub-block; otherwise the next mark would be read from the middle of the
    // data.
    while (!_subBlock.empty()) {
        if (!readSubBlock())
            return false;
    }
    return true;
}

bool GifReader::readFrame()
{
    uint8_t header[9];
    if (!readBytes(header, sizeof header))
        return false;
    const int left = uint16At(header);
    const int top = uint16At(header + 2);
    _frame = {left, top, left + uint16At(header + 4), top + uint16At(header + 6)};
    // composeRow() copies a frame row into a screen row without clipping, so the frame must lie
    // within the screen.
    if (_frame.isEmpty() || _frame.right > _screenWidth || _frame.bottom > _screenHeight)
        return false;

    const uint8_t flags = header[8];
    _isInterlaced = flags & 0x40;
    if (hasColorTable(flags)) {
        if (!readColors(colorTableBits(flags)))
            return false;
    } else if ((flags & 7) && colorTableBits(flags) != colorTableBits(_screenFlags)) {
        return false; // other colours than the file's, and none given
    }
    // Must follow readColors(), which would overwrite the entry. The background is fetched later
    // still, so it is transparent too when it has the same index.
    if (_hasTransparency)
        _colors[_transparentIndex] = kTransparent;
    _background = _colors[_backgroundIndex];
    return readFramePixels();
}

bool GifReader::readFramePixels()
{
    const int minimumCodeSize = _input->GetByte();
    if (minimumCodeSize < 0 || !readSubBlock() || _subBlock.empty())
        return false;
    _indexes = allocatePixels<uint8_t>(_frame.width(), _frame.height());
    if (!_indexes)
        return false;

    const std::span<uint8_t> pixels(_indexes.get(), size_t(_frame.width()) * size_t(_frame.height()));
    GifLzwDecoder decoder(minimumCodeSize, pixels);
    // Sub-blocks are read up to the empty one even after the end code, so a file cut before it is
    // refused.
    while (!_subBlock.empty()) {
        if (!decoder.decode(_subBlock) || !readSubBlock())
            return false;
    }
    const auto missing = pixels.subspan(decoder.pixelCount());
    // The end code may come early; the pixels left get the transparent index, or 0 when the file
    // names none.
    std::fill(missing.begin(), missing.end(), _transparentIndex);
    return true;
}

void GifReader::composeRow(int y, Color32* pixels) const
{
    // Frame pixels replace this colour even where they are transparent; nothing is blended.
    std::fill_n(pixels, _screenWidth, _background);
    if (y < _frame.top || y >= _frame.bottom)
        return;
    const size_t width = size_t(_frame.width());
    const uint8_t* indexes = _indexes.get() + size_t(storedRowOf(y - _frame.top)) * width;
    std::transform(indexes, indexes + width, pixels + _frame.left, [this](uint8_t index) { return _colors[index]; });
}

// An interlaced picture first holds every eighth row, then those in the middle between them, and so on.
int GifReader::storedRowOf(int frameRow) const
{
    if (!_isInterlaced)
        return frameRow;
    struct Pass {
        int first;
        int step;
    };
    // With 10 rows the file holds 0, 8, 4, 2, 6, 1, 3, 5, 7, 9. Row 6 is not in the first two
    // passes, which hold 2 + 1 rows, and is number 6 / 4 = 1 of the third, so its place is 4.
    int rowsBefore = 0;
    for (const auto [first, step] : {Pass{0, 8}, Pass{4, 8}, Pass{2, 4}}) {
        if (frameRow % step == first)
            return rowsBefore + frameRow / step;
        // Rounded up, and 0 when the frame ends above the pass: 3 rows give (3 - 4 + 7) / 8 = 0
        // for the second.
        rowsBefore += (_frame.height() - first + step - 1) / step;
    }
    return rowsBefore + frameRow / 2;
}

} // namespace

bool LVGifImageSource::recognises(std::span<const uint8_t> firstBytes)
{
    constexpr uint8_t kStart[] = {'G', 'I', 'F', '8'};
    return firstBytes.size() >= 6 && std::equal(std::begin(kStart), std::end(kStart), firstBytes.begin()) &&
           (firstBytes[4] == '7' || firstBytes[4] == '9') && firstBytes[5] == 'a';
}

bool LVGifImageSource::decodeTo(LVImageDecoderCallback* callback)
{
    const auto refuse = [this](const char* cause) {
        ZRLog::writeError("GIF %s: %s", _stream->nameForLog().data(), cause);
        return false;
    };
    GifReader reader(_stream);
    if (!reader.readHeader())
        return refuse("its header is cut, or names an impossible size");
    _width = reader.screenWidth();
    _height = reader.screenHeight();
    if (!callback)
        return true;
    // Comes before beginDecode(), so the callback hears nothing of a refused picture.
    if (!reader.readPicture())
        return refuse("its first picture is missing, cut or damaged");

    callback->beginDecode(*this);
    std::vector<Color32> pixels(size_t(_width), 0);
    for (int y = 0; y < _height; ++y) {
        reader.composeRow(y, pixels.data());
        // A receiver that stops early is no failure: endDecode() still follows and the result is
        // true.
        if (!callback->lineDecoded(*this, y, pixels.data()))
            break;
    }
    callback->endDecode(*this, false);
    return true;
}
