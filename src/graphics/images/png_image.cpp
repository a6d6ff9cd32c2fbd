#include "graphics/images/png_image.h"

#include <png.h>

#include "core/log.h"
#include "graphics/images/library_codec.h"

namespace {

class PngReader {
public:
    explicit PngReader(LVStream& stream);
    ~PngReader() { png_destroy_read_struct(&_png, &_info, nullptr); }
    PngReader(const PngReader&) = delete;
    PngReader& operator=(const PngReader&) = delete;

    bool readHeader();
    bool start();
    bool readRow(Color32* pixels);

    int width() const { return int(_width); }
    int height() const { return int(_height); }
    int passCount() const { return _passCount; } // known after start()

private:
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
};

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
        // Texts and colour profiles may unpack to megabytes.
        png_set_keep_unknown_chunks(_png, PNG_HANDLE_CHUNK_NEVER, nullptr, -1);
        png_read_info(_png, _info);
        _width = png_get_image_width(_png, _info);
        _height = png_get_image_height(_png, _info);
        if (!isDecodableSize(_width, _height))
            png_error(_png, "the picture is too large");
    });
}

// Whatever the file holds, rows come as Color32 pixels.
bool PngReader::start()
{
    return _errorExit.attempt([this] {
        const int colorType = png_get_color_type(_png, _info);
        png_set_expand(_png); // palettes, less than 8 bits and a transparent colour
        png_set_strip_16(_png);
        if (!(colorType & PNG_COLOR_MASK_COLOR))
            png_set_gray_to_rgb(_png);
        png_set_invert_alpha(_png);
        png_set_filler(_png, 0, PNG_FILLER_AFTER);
        png_set_bgr(_png);
        _passCount = png_set_interlace_handling(_png);
        png_read_update_info(_png, _info);
    });
}

bool PngReader::readRow(Color32* pixels)
{
    return _errorExit.attempt([this, pixels] { png_read_row(_png, reinterpret_cast<png_bytep>(pixels), nullptr); });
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
    if (reader._stream.ReadFully(bytes, uint32_t(count)) != count)
        reader._errorExit.leave();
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
    const auto pixels = allocatePixels<Color32>(reader.width(), isInterlaced ? reader.height() : 1);
    if (!pixels)
        return false;
    for (int pass = 1; pass <= passCount; ++pass) {
        for (int y = 0; y < reader.height(); ++y) {
            Color32* row = pixels.get() + (isInterlaced ? size_t(y) * size_t(reader.width()) : 0);
            if (!reader.readRow(row))
                return false;
            if (pass == passCount && !callback.lineDecoded(source, y, row))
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
    if (!isDecoded)
        _width = _height = 0;
    if (callback)
        callback->endDecode(*this, !isDecoded);
    return isDecoded;
}
