/*
 * Decodes a JPEG stream with libjpeg into rows of Color32 pixels. decodeTo() reads the header for
 * the size and, if there is a callback, starts the library and hands over one row after the other.
 * The steps have a fixed order: readHeader(), start(), then readRow() once for each row. Each of
 * them runs its library calls inside attempt(), while the library calls back into static functions
 * that find their reader through client_data. An error or an exceeded limit in one of those jumps
 * back to attempt(), and the step returns false.
 */
#include "graphics/images/jpeg_image.h"

#include <array>
#include <cstdio>
#include <memory>
#include <vector>

#include <jpeglib.h>

#include <jerror.h>

#include "core/log.h"
#include "graphics/images/jpeg_coefficients.h"
#include "graphics/images/library_codec.h"

namespace {

// Each scan of a progressive picture goes over all of its pixels, however little data it has.
constexpr uint64_t kMaxScannedPixels = 1u << 30;
constexpr int kMaxScans = 64; // three times as many as any program writes

constexpr uint64_t kMaxPixelsUnpacked = 8u << 20; // between the scans; packing them costs time
constexpr uint64_t kMaxPixelsAtFullScale = 64u << 20;

class JpegReader {
public:
    explicit JpegReader(LVStream& stream);
    // Also works when readHeader() gave up before it created anything: _state starts zeroed, and
    // the library skips a null memory manager.
    ~JpegReader() { jpeg_destroy_decompress(&_state); }
    // Not to be copied, as the library holds pointers to the members and to the reader itself.
    JpegReader(const JpegReader&) = delete;
    JpegReader& operator=(const JpegReader&) = delete;

    bool readHeader();
    bool start();
    bool readRow(Color32* pixels);

    int width() const { return int(_state.output_width); }
    int height() const { return int(_state.output_height); }

private:
    template <class Step>
    bool attempt(const Step& step);

    // A template because the library passes some callbacks a j_common_ptr and others a
    // j_decompress_ptr; both have client_data.
    template <class Library>
    static JpegReader& readerOf(Library* state)
    {
        return *static_cast<JpegReader*>(state->client_data);
    }
    [[noreturn]] static void leaveOnError(j_common_ptr state);
    static void logWarning(j_common_ptr state);
    static void limitScans(j_common_ptr state);

    static void markStart(j_decompress_ptr state) { readerOf(state)._isAtStart = true; }
    static boolean refill(j_decompress_ptr state);
    static void skip(j_decompress_ptr state, long count);

    static jvirt_barray_ptr addCoefficients(j_common_ptr state, int pool, boolean zeroed, JDIMENSION blocksPerRow,
                                            JDIMENSION rowCount, JDIMENSION maxRows);
    static JBLOCKARRAY unpackCoefficients(j_common_ptr state, jvirt_barray_ptr coefficients, JDIMENSION firstRow,
                                          JDIMENSION rowCount, boolean writable);

    // Counts the picture at full size, whatever scale was chosen, and in 64 bits so that the
    // product can't overflow.
    uint64_t pixelCount() const { return uint64_t(_state.image_width) * _state.image_height; }
    void chooseScale();

    LVStream& _stream;
    LibraryErrorExit _errorExit;
    jpeg_decompress_struct _state = {};
    jpeg_error_mgr _errors;
    jpeg_progress_mgr _progress = {};
    // Starts with no bytes in its buffer, so that the library's first read goes to refill().
    jpeg_source_mgr _source = {};
    bool _isAtStart = true;
    std::array<JOCTET, 4096> _input;
    std::vector<std::unique_ptr<JpegCoefficients>> _coefficients;
    uint64_t _coefficientBudget = kMaxPictureBytes;
};

JpegReader::JpegReader(LVStream& stream) : _stream(stream)
{
    // This fills in all the default handlers, so our own must be set after it.
    _state.err = jpeg_std_error(&_errors);
    _state.client_data = this;
    _errors.error_exit = leaveOnError;
    _errors.output_message = logWarning;
    _progress.progress_monitor = limitScans;
    _source.init_source = markStart;
    _source.fill_input_buffer = refill;
    _source.skip_input_data = skip;
    _source.resync_to_restart = jpeg_resync_to_restart;
    _source.term_source = [](j_decompress_ptr) {};
}

template <class Step>
bool JpegReader::attempt(const Step& step)
{
    if (_errorExit.attempt(step))
        return true;
    ZRLog::writeError("JPEG setjmp error handling");
    ZRLog::writeDebug("JPEG decoder cleanup");
    return false;
}

bool JpegReader::readHeader()
{
    if (_stream.MoveTo(0) != 0)
        return false;
    return attempt([this] {
        // Clears the whole structure except err and client_data. That is why the constructor sets
        // those two, and why the source, the progress monitor and the memory limit follow only
        // here.
        jpeg_create_decompress(&_state);
        _state.mem->max_memory_to_use = long(kMaxPictureBytes);
        _state.src = &_source;
        _state.progress = &_progress;
        jpeg_read_header(&_state, TRUE);
        chooseScale();
    });
}

// Beyond that size a picture is larger than any screen also at a half or a quarter, and ready much sooner.
void JpegReader::chooseScale()
{
    // The divisor counts twice, for width and height. 20000 x 10000 is 200 million pixels, above
    // the limit of about 67 million; with 2 it is 50 million, so the loop stops and the output is
    // 10000 x 5000. It ends at 8 even if the picture is still larger.
    while (pixelCount() / (_state.scale_denom * _state.scale_denom) > kMaxPixelsAtFullScale &&
           _state.scale_denom < DCTSIZE)
        _state.scale_denom *= 2;
    // Fills in output_width and output_height now, so that width() and height() are right before
    // start().
    jpeg_calc_output_dimensions(&_state);
}

bool JpegReader::start()
{
    return attempt([this] {
        // Only with several scans does the library keep the coefficients of the whole picture. It
        // requests the arrays during jpeg_start_decompress, so both functions must be replaced
        // before that. 4000 x 3000 pixels are packed, 3000 x 2000 are not.
        if (jpeg_has_multiple_scans(&_state) && pixelCount() > kMaxPixelsUnpacked) {
            _state.mem->request_virt_barray = addCoefficients;
            _state.mem->access_virt_barray = unpackCoefficients;
        }
        const bool isForPrinting = _state.jpeg_color_space == JCS_CMYK || _state.jpeg_color_space == JCS_YCCK;
        _state.out_color_space = isForPrinting ? JCS_CMYK : JCS_EXT_BGRX; // BGRX: the bytes of a Color32
        // With several scans this reads all of them before it returns, so most calls of
        // limitScans() happen here.
        jpeg_start_decompress(&_state);
    });
}

// Four inks a pixel. Adobe's programs, which write nearly all such files, store them inverted; others do as they do,
// but without their marker.
void convertInks(Color32* pixels, int width)
{
    for (int x = 0; x < width; ++x) {
        const auto* inks = reinterpret_cast<const uint8_t*>(pixels + x);
        // Inverted, 255 means no ink, so each ink times the black one gives red, green or blue.
        // Inks of 200, 100, 0 and 128 become 100, 50 and 0. They lie in the pixel that is being
        // replaced, which works because all three are mixed before it is assigned. The top byte
        // becomes 0, which is opaque.
        const auto mixed = [inks](int ink) { return uint32_t(inks[ink]) * inks[3] / 255; };
        pixels[x] = mixed(0) << 16 | mixed(1) << 8 | mixed(2);
    }
}

// Needs room for width() pixels. refill() never tells the library to wait, so a call that succeeds
// has delivered its row.
bool JpegReader::readRow(Color32* pixels)
{
    const bool isRead = attempt([this, pixels] {
        auto* row = reinterpret_cast<JSAMPROW>(pixels);
        jpeg_read_scanlines(&_state, &row, 1);
    });
    if (!isRead)
        return false;

    if (_state.out_color_space == JCS_CMYK) {
        convertInks(pixels, width());
    } else {
        for (int x = 0; x < width(); ++x)
            pixels[x] &= kRgbBits; // the library leaves anything in the fourth byte
    }
    return true;
}

// -- called by the library --------------------------------------------------------------------------------------------

void JpegReader::leaveOnError(j_common_ptr state)
{
    // A plain array, since the jump below runs no destructors. The text must be formatted and
    // logged before it.
    char message[JMSG_LENGTH_MAX];
    state->err->format_message(state, message);
    ZRLog::writeError("zr_jpeg_error: %s", message);
    readerOf(state)._errorExit.leave();
}

void JpegReader::logWarning(j_common_ptr state)
{
    char message[JMSG_LENGTH_MAX];
    state->err->format_message(state, message);
    ZRLog::writeWarn("zr_jpeg_warning: %s", message);
}

void JpegReader::limitScans(j_common_ptr state)
{
    // The product limits large pictures and kMaxScans small ones. At 64 Mi pixels 16 scans come to
    // exactly the limit and pass; the 17th ends the decoding.
    JpegReader& reader = readerOf(state);
    const int scan = reader._state.input_scan_number;
    if (scan > kMaxScans || uint64_t(scan) * reader.pixelCount() > kMaxScannedPixels) {
        ZRLog::writeError("zr_jpeg_error: too many scans for a picture of this size");
        reader._errorExit.leave();
    }
}

boolean JpegReader::refill(j_decompress_ptr state)
{
    JpegReader& reader = readerOf(state);
    uint32_t count = 0;
    const StreamStatus status = reader._stream.ReadData(reader._input.data(), uint32_t(reader._input.size()), &count);
    // ERREXIT doesn't return. A failed read and an empty stream are errors, but a picture that
    // merely breaks off gets a warning and is shown as far as it goes.
    if (count == 0) {
        if (status != StreamOk && !reader._stream.AtEnd())
            ERREXIT(state, JERR_FILE_READ);
        if (reader._isAtStart)
            ERREXIT(state, JERR_INPUT_EMPTY);
        WARNMS(state, JWRN_JPEG_EOF);
        reader._input[0] = 0xFF; // an end marker: the library then fills up the rest of the picture
        reader._input[1] = JPEG_EOI;
        count = 2;
    }
    reader._isAtStart = false;
    // The library reads straight from _input, so these bytes must stay until it asks again.
    reader._source.next_input_byte = reader._input.data();
    reader._source.bytes_in_buffer = count;
    return TRUE;
}

void JpegReader::skip(j_decompress_ptr state, long count)
{
    if (count <= 0)
        return;
    jpeg_source_mgr& source = readerOf(state)._source;
    size_t left = size_t(count);
    // With 1000 bytes in the buffer and 6000 to skip, 5000 are left after the first round and 904
    // after the second; the last buffer keeps 3192. Past the end of the stream refill() still
    // brings 2 bytes each time, so the loop ends.
    while (left > source.bytes_in_buffer) {
        left -= source.bytes_in_buffer;
        refill(state);
    }
    source.next_input_byte += left;
    source.bytes_in_buffer -= left;
}

// The library only passes its handle on to the second function.
jvirt_barray_ptr JpegReader::addCoefficients(j_common_ptr state, int, boolean, JDIMENSION blocksPerRow,
                                             JDIMENSION rowCount, JDIMENSION)
{
    JpegReader& reader = readerOf(state);
    // The library keeps the bare address as its handle. Through the unique_ptr it stays the same
    // when the vector grows. All channels draw on one budget.
    reader._coefficients.push_back(
        std::make_unique<JpegCoefficients>(blocksPerRow, rowCount, reader._coefficientBudget));
    return reinterpret_cast<jvirt_barray_ptr>(reader._coefficients.back().get());
}

JBLOCKARRAY JpegReader::unpackCoefficients(j_common_ptr state, jvirt_barray_ptr coefficients, JDIMENSION firstRow,
                                           JDIMENSION rowCount, boolean)
{
    const JBLOCKARRAY rows = reinterpret_cast<JpegCoefficients*>(coefficients)->unpackRows(firstRow, rowCount);
    if (!rows)
        ERREXIT1(state, JERR_OUT_OF_MEMORY, 0);
    return rows;
}

} // namespace

// -- the picture ------------------------------------------------------------------------------------------------------

bool LVJpegImageSource::recognises(std::span<const uint8_t> firstBytes)
{
    return firstBytes.size() >= 2 && firstBytes[0] == 0xFF && firstBytes[1] == 0xD8;
}

bool LVJpegImageSource::decodeTo(LVImageDecoderCallback* callback)
{
    JpegReader reader(*_stream);
    if (!reader.readHeader())
        return false;
    // The size after chooseScale(), which can be smaller than the one in the file.
    _width = reader.width();
    _height = reader.height();
    if (!callback)
        return true;

    callback->beginDecode(*this);
    if (!reader.start())
        return false;
    std::vector<Color32> pixels(size_t(_width), 0);
    for (int y = 0; y < _height; ++y) {
        if (!reader.readRow(pixels.data()))
            return false;
        // A callback that has enough may stop here, and the picture still counts as decoded. The
        // same buffer takes the next row, so its pixels hold only during the call.
        if (!callback->lineDecoded(*this, y, pixels.data()))
            break;
    }
    callback->endDecode(*this, false);
    return true;
}
