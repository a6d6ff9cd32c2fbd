/*
 * Decodes a PNG stream with libpng into rows of Color32 pixels. decodeTo() reads the header, then
 * passRowsOn() starts the reader, goes through the passes and gives the callback each row during
 * the last one. Pictures with a palette, or with gray of up to 8 bits, are read as one byte a
 * pixel and coloured from a table; for others the library delivers finished pixels. Its errors and
 * the reader's own limits on input jump back to the attempt() around the call, and the step
 * returns false.
 */
#include "graphics/images/png_image.h"

#include <algorithm>
#include <array>

#include <png.h>

#include "core/log.h"
#include "graphics/images/library_codec.h"
#include "graphics/pixel_math.h"

namespace {

// Three for each chunk before the pixels, and one for each kilobyte in it. Layout asks for the header of every picture.
constexpr size_t kMaxReadsOfHeader = 1 << 16;

class PngReader {
public:
    explicit PngReader(LVStream& stream);
    // Accepts null for both, so it also fits a reader whose creation failed.
    ~PngReader() { png_destroy_read_struct(&_png, &_info, nullptr); }
    PngReader(const PngReader&) = delete;
    PngReader& operator=(const PngReader&) = delete;

    bool readHeader();
    bool start();
    bool readRow(uint8_t* samples);
    const Color32* pixelsOf(const uint8_t* samples);

    int width() const { return int(_width); }
    int height() const { return int(_height); }
    int passCount() const { return _passCount; }           // known after start(), as is the size of a row
    int sampleBytes() const { return _isIndexed ? 1 : 4; } // for each pixel

private:
    void readColorTable();
    static void leaveOnError(png_structp png, png_const_charp message);
    static void logWarning(png_structp png, png_const_charp message);
    static void readBytes(png_structp png, png_bytep bytes, size_t count);

    LVStream& _stream;
    LibraryErrorExit _errorExit;
    png_structp _png;
    png_infop _info = nullptr;
    png_uint_32 _width = 0;
    png_uint_32 _height = 0;
    int _passCount = 0;
    size_t _maxInputOfRow = 0;
    size_t _inputLeft = SIZE_MAX; // for the call that reads
    size_t _readsLeft = SIZE_MAX;
    bool _isIndexed = false; // samples are places in the table: many times faster than the library's way to colours
    // Has an entry for each value of a byte, so a sample beyond the end of a short palette finds
    // 0, opaque black.
    std::array<Color32, 256> _colorTable = {};
    PixelArray<Color32> _pixels; // of one row
};

// Passes `this` as the error pointer, from which leaveOnError() gets back to the reader. If the
// library can't create its structure it returns null, which readHeader() checks.
PngReader::PngReader(LVStream& stream)
    : _stream(stream), _png(png_create_read_struct(PNG_LIBPNG_VER_STRING, this, leaveOnError, logWarning))
{
}

bool PngReader::readHeader()
{
    if (!_png || _stream.MoveTo(0) != 0)
        return false;
    return _errorExit.attempt([this] {
        _info = png_create_info_struct(_png);
        if (!_info)
            png_error(_png, "cannot create png info struct");
        png_set_read_fn(_png, this, readBytes);
        _readsLeft = kMaxReadsOfHeader;
        // Texts and colour profiles may unpack to megabytes.
        png_set_keep_unknown_chunks(_png, PNG_HANDLE_CHUNK_NEVER, nullptr, -1);
        // Reads up to the first pixel data. The setting above spares the palette and tRNS, which
        // readColorTable() needs later.
        png_read_info(_png, _info);
        // From here on the input is limited by bytes for each row instead of by the number of
        // reads.
        _readsLeft = SIZE_MAX;
        _width = png_get_image_width(_png, _info);
        _height = png_get_image_height(_png, _info);
    });
}

// Asks for samples that are Color32 pixels, or for one byte each where a table gives their colours.
bool PngReader::start()
{
    const int colorType = png_get_color_type(_png, _info);
    // Gray of 16 bits has too many values for the table, and gray with an alpha channel has two
    // samples a pixel; both take the other way.
    _isIndexed = colorType == PNG_COLOR_TYPE_PALETTE ||
                 (colorType == PNG_COLOR_TYPE_GRAY && png_get_bit_depth(_png, _info) <= 8);
    if (_isIndexed) {
        readColorTable();
        _pixels = allocatePixels<Color32>(_width, 1);
        if (!_pixels)
            return false;
    }
    return _errorExit.attempt([this, colorType] {
        // Checked here and not in readHeader(), so that a caller who only wants the size gets it
        // for a huge picture too.
        if (!isDecodableSize(_width, _height))
            png_error(_png, "the picture is too large");
        if (_isIndexed) {
            // Spreads samples of 1, 2 or 4 bits to a byte each without changing their values, as
            // they are places in the table.
            png_set_packing(_png);
        } else {
            png_set_expand(_png); // a transparent colour
            png_set_strip_16(_png);
            if (!(colorType & PNG_COLOR_MASK_COLOR))
                png_set_gray_to_rgb(_png);
            // The fourth byte of a Color32 is transparency, not opacity: 0 is opaque. Hence alpha
            // is inverted, and a picture without it gets a filler of 0.
            png_set_invert_alpha(_png);
            png_set_filler(_png, 0, PNG_FILLER_AFTER);
            png_set_bgr(_png);
        }
        _passCount = png_set_interlace_handling(_png);
        // Applies the settings above, so they must all come before it. Only afterwards does
        // png_get_rowbytes give the size of a converted row.
        png_read_update_info(_png, _info);
        // With the last row the library unpacks whatever else there is, which may be gigabytes.
        constexpr size_t kMaxOverhead = 16; // of tiny chunks
        constexpr size_t kReadAhead = 8192;
        // For 1000 pixels of 4 bytes that is 16 * 4000 + 8192 = 72192 bytes of input for one row.
        _maxInputOfRow = kMaxOverhead * png_get_rowbytes(_png, _info) + kReadAhead;
    });
}

void PngReader::readColorTable()
{
    // These starting values stand when the picture has no transparency, as the library then leaves
    // them alone.
    png_bytep opacities = nullptr;
    int opacityCount = 0;
    png_color_16p transparentGray = nullptr;
    png_get_tRNS(_png, _info, &opacities, &opacityCount, &transparentGray);

    if (png_get_color_type(_png, _info) == PNG_COLOR_TYPE_PALETTE) {
        png_colorp palette = nullptr;
        int colorCount = 0;
        png_get_PLTE(_png, _info, &palette, &colorCount);
        for (int i = 0; i < colorCount; ++i) {
            // The list of opacities may be shorter than the palette; the colours after its end are
            // opaque. An opacity of 200 becomes a transparency of 55.
            const unsigned transparency = i < opacityCount ? 255u - opacities[i] : 0;
            _colorTable[size_t(i)] =
                transparency << 24 | palette[i].red << 16 | palette[i].green << 8 | palette[i].blue;
        }
        return;
    }
    // The largest sample. With 2 bits it is 3, and the grays 0 to 3 become 0, 85, 170 and 255.
    const unsigned white = (1u << png_get_bit_depth(_png, _info)) - 1;
    for (unsigned gray = 0; gray <= white; ++gray)
        _colorTable[gray] = grayToColor(uint8_t(gray * 255 / white));
    // The mask keeps the place within the entries just filled, whatever the file says.
    if (transparentGray)
        _colorTable[transparentGray->gray & white] |= 0xFF000000;
}

// In an interlaced picture a pass writes only its own pixels, so `samples` must still hold what
// earlier passes left in this row.
bool PngReader::readRow(uint8_t* samples)
{
    _inputLeft = _maxInputOfRow;
    return _errorExit.attempt([this, samples] { png_read_row(_png, samples, nullptr); });
}

// For indexed samples the result lies in _pixels and holds until the next call; otherwise it is
// `samples` itself.
const Color32* PngReader::pixelsOf(const uint8_t* samples)
{
    if (!_isIndexed)
        return reinterpret_cast<const Color32*>(samples);
    std::transform(samples, samples + _width, _pixels.get(), [this](uint8_t sample) { return _colorTable[sample]; });
    return _pixels.get();
}

// -- called by the library --------------------------------------------------------------------------------------------

void PngReader::leaveOnError(png_structp png, png_const_charp message)
{
    ZRLog::writeError("libpng: %s", message);
    static_cast<PngReader*>(png_get_error_ptr(png))->_errorExit.leave();
}

void PngReader::logWarning(png_structp, png_const_charp message)
{
    ZRLog::writeWarn("libpng: %s", message);
}

void PngReader::readBytes(png_structp png, png_bytep bytes, size_t count)
{
    PngReader& reader = *static_cast<PngReader*>(png_get_io_ptr(png));
    // The library relies on getting all the bytes it asked for, so a short read has to leave as
    // well. Nothing is logged on this way out.
    if (count > reader._inputLeft || reader._readsLeft-- == 0 ||
        reader._stream.ReadFully(bytes, uint32_t(count)) != count)
        reader._errorExit.leave();
    reader._inputLeft -= count;
}

// -- rows -------------------------------------------------------------------------------------------------------------

// False when the picture is damaged or too large for the memory.
bool passRowsOn(PngReader& reader, LVImageSource& source, LVImageDecoderCallback& callback)
{
    callback.beginDecode(source);
    if (!reader.start())
        return false;

    const int passCount = reader.passCount();
    const bool isInterlaced = passCount > 1; // each pass adds pixels to the rows
    const int64_t rowBytes = int64_t(reader.width()) * reader.sampleBytes();
    // An interlaced picture needs all of its rows at once, any other just one that is used again.
    // At one byte a pixel, 1000 x 800 interlaced takes 800000 bytes.
    const auto samples = allocatePixels<uint8_t>(rowBytes, isInterlaced ? reader.height() : 1);
    if (!samples)
        return false;
    for (int pass = 1; pass <= passCount; ++pass) {
        // The library expects a call for each row in each pass, even where the pass adds nothing
        // to that row.
        for (int y = 0; y < reader.height(); ++y) {
            uint8_t* row = samples.get() + (isInterlaced ? y * rowBytes : 0);
            if (!reader.readRow(row))
                return false;
            // Only the last pass completes a row. A callback that stops here has what it wanted,
            // so this is no failure.
            if (pass == passCount && !callback.lineDecoded(source, y, reader.pixelsOf(row)))
                return true;
        }
    }
    return true;
}

} // namespace

// -- the picture ------------------------------------------------------------------------------------------------------

bool LVPngImageSource::recognises(std::span<const uint8_t> firstBytes)
{
    return firstBytes.size() >= 4 && png_sig_cmp(firstBytes.data(), 0, 4) == 0;
}

bool LVPngImageSource::decodeTo(LVImageDecoderCallback* callback)
{
    PngReader reader(*_stream);
    bool isDecoded = reader.readHeader();
    if (isDecoded) {
        _width = reader.width();
        _height = reader.height();
        if (callback)
            isDecoded = passRowsOn(reader, *this, *callback);
    }
    // Comes before endDecode(), so that the callback already sees the size of 0 x 0 after a
    // failure.
    if (!isDecoded)
        _width = _height = 0;
    if (callback)
        callback->endDecode(*this, !isDecoded);
    return isDecoded;
}
