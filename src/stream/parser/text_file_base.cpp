/*
 * Turns the stream's bytes into characters and lines. fillCharBuffer() tops up the byte buffer and
 * decodes into _chars behind the unread characters; readLinePiece() takes lines from there,
 * calling hasChar() whenever the array runs out. The encoding comes from a byte-order mark, a
 * guess over a sample or the text's own declaration; while only ASCII has been seen it can stay
 * open, and a later fill that meets other bytes tries to settle it. A new encoding touches only
 * bytes not yet decoded.
 */
#include "stream/parser/text_file_base.h"

#include <algorithm>
#include <cwchar>

#include "core/log.h"
#include "stream/encoding/ascii_chars.h"
#include "stream/encoding/encoding_detector.h"
#include "stream/encoding/encoding_statistics.h"

namespace {

constexpr uint32_t kDetectionSampleSize = 128 * 1024;
constexpr uint32_t kRefillSize = 8192;
constexpr uint32_t kMinUnreadBytes = 4096; // enough for kMinUnreadChars in every encoding

constexpr int kMaxWordLength = 1000; // what has no blank for longer is cut anywhere

constexpr Char32 kByteOrderMark = 0xFEFF;
constexpr uint32_t kMaxMarkSize = 4; // in UTF-32
constexpr Char32 kReplacement = 0xFFFD;
constexpr Char32 kDosEndOfText = 0x1A; // Ctrl-Z, as the last character of a file
constexpr Char32 kHeadingStart = 0x14;
constexpr Char32 kHeadingEnd = 0x15;
constexpr Char32 kRuleLine[] = U"* * *";

// Every character of a book passes here; the C library looks at several at a time.
bool holdsNul(const Char32* text, int length)
{
    // The cast is right only where wchar_t is as wide as Char32; on Windows, where it has 16 bits,
    // the build stops here.
    static_assert(sizeof(wchar_t) == sizeof(Char32));
    return std::wmemchr(reinterpret_cast<const wchar_t*>(text), 0, size_t(length)) != nullptr;
}

constexpr bool isBlank(Char32 c)
{
    return c == ' ' || c == '\t';
}

// The accents, and the marks that voice a Japanese syllable.
constexpr bool isCombiningMark(Char32 c)
{
    return (c >= 0x300 && c < 0x370) || c == 0x3099 || c == 0x309A;
}

// A line between the two heading marks loses them; a line that only draws a rule becomes "* * *".
bool takeHeadingMarks(String32& line)
{
    std::u32string_view text = line.view();
    size_t start = text.find_first_not_of(U" \t");
    if (start == text.npos)
        return false;

    // Two blanks, the start mark, "One" and the end mark make 7 characters with start 2, so
    // substr(3, 3) gives "One". The marks differ, so the count can't be negative.
    if (text[start] == kHeadingStart && text.back() == kHeadingEnd) {
        line = line.substr(int(start) + 1, int(text.size() - start) - 2);
        return true;
    }
    Char32 mark = text[start];
    bool isRule = (mark == '*' || mark == '-' || mark == '=') &&
                  std::all_of(text.begin() + start, text.end(), [=](Char32 c) { return isBlank(c) || c == mark; });
    if (isRule)
        line = kRuleLine;
    return isRule;
}

} // namespace

void LVTextFileBase::rewind()
{
    LVFileParserBase::rewind();
    _charCount = _charPos = 0;
    _endOfText = _streamSize == 0;
    // Only the mark is decoded: every look at a text begins and ends here.
    Char32 first = 0;
    // Room for one character makes the decoder stop right behind the mark, so _bytePos is where
    // the text begins; anything else is read again from 0.
    _hasByteOrderMark = !_endOfText && ReadTextBytes(0, kMaxMarkSize, &first, 1) == 1 && first == kByteOrderMark;
    if (!_hasByteOrderMark)
        _bytePos = 0;
}

bool LVTextFileBase::autodetectEncoding(bool utfOnly)
{
    uint32_t size = _stream.isNull() ? 0 : std::min(_stream->GetLength(), kDetectionSampleSize);
    if (size < kMinDetectableSize)
        return false;

    std::vector<uint8_t> sample(size);
    // refillBuffer() reads on from wherever the stream stands, so taking the sample must not leave
    // it moved.
    uint32_t oldPosition = _stream->GetPosition();
    int length = _stream->MoveTo(0) == 0 ? int(_stream->ReadFully(sample.data(), size)) : 0;
    _stream->MoveTo(oldPosition);
    if (length == 0)
        return false;

    _utf8Evidence = findUtf8Evidence(sample.data(), length);
    DetectedEncoding detected;
    const bool isFound =
        detectByteOrderMark(sample.data(), length, detected) ||
        (!utfOnly && autodetectCodePage(sample.data(), length, detected, hasXmlTags(sample.data(), length)));
    if (isFound) {
        selectEncoding(String32(detected.codePage.data()).data());
        // Comes after selectEncoding(), which clears the flag.
        _isEncodingOpen = _utf8Evidence == Utf8Evidence::None && !_decoder.isWide();
    }
    return utfOnly || isFound;
}

// An English novel may go on for a hundred pages until the first "café" tells its encoding.
void LVTextFileBase::decideEncoding()
{
    if (findUtf8Evidence(_bytes.data() + _bytePos, int(bytesUnread())) == Utf8Evidence::None)
        return;
    refillBuffer(kRefillSize); // a longer sample makes the guess safer
    // Taken only now, since the refill may shift or reallocate the bytes.
    const uint8_t* sample = _bytes.data() + _bytePos;
    const int length = int(bytesUnread());
    DetectedEncoding detected;
    // The qualified name keeps a derived parser's override out of this. When no guess succeeds the
    // flag stays set, and a later fill tries again.
    if (autodetectCodePage(sample, length, detected, hasXmlTags(sample, length)))
        LVTextFileBase::selectEncoding(String32(detected.codePage.data()).data());
}

void LVTextFileBase::selectEncoding(const Char32* name)
{
    if (!_decoder.select(name))
        return;
    _encodingName = name;
    _isEncodingOpen = false;
}

void LVTextFileBase::selectDeclaredEncoding(const Char32* name)
{
    if (!_hasByteOrderMark && !_decoder.isWide() && isPlausibleDeclaration(name, _utf8Evidence))
        selectEncoding(name);
}

int LVTextFileBase::ReadTextBytes(uint32_t position, uint32_t size, Char32* out, int maxChars)
{
    if (!fillBufferAt(position, size)) {
        ZRLog::writeError("LVTextFileBase::ReadTextBytes seek error! cannot set pos to %d to read %d bytes",
                          int(position), int(size));
        return 0;
    }
    return decodeTextChars(out, maxChars);
}

int LVTextFileBase::decodeTextChars(Char32* out, int room)
{
    // Tells the decoder whether a character cut off at the buffer's end may still be completed.
    const bool moreFollows = bytesUnread() > 0 && !_stream->AtEnd();
    TextDecoder::Decoded decoded =
        _decoder.decode(_bytes.data() + _bytePos, int(bytesUnread()), out, room, moreFollows);
    _bytePos += decoded.bytesRead;
    if (holdsNul(out, decoded.charsWritten)) // some readers of text would stop there
        std::replace(out, out + decoded.charsWritten, Char32(0), kReplacement);
    const bool endsWithMark = decoded.charsWritten > 0 && out[decoded.charsWritten - 1] == kDosEndOfText &&
                              bytesUnread() == 0 && !moreFollows;
    return decoded.charsWritten - endsWithMark;
}

int LVTextFileBase::fillCharBuffer(int wanted)
{
    int unread = _charCount - _charPos;
    if (unread > wanted)
        return unread;
    if (bytesUnread() < kMinUnreadBytes)
        refillBuffer(kRefillSize);
    // Before the decoding below, so that the first byte beyond ASCII is already read in the
    // encoding chosen.
    if (_isEncodingOpen)
        decideEncoding();

    // With 196 characters unread, they move to the front and 3900 more fit behind them.
    std::copy(_chars + _charPos, _chars + _charCount, _chars);
    _charPos = 0;
    int added = decodeTextChars(_chars + unread, kCharBufferSize - unread);
    if (added == 0)
        _bytePos = _byteCount; // the text ends inside a character
    _charCount = unread + added;
    _chars[_charCount] = 0;
    return _charCount;
}

bool LVTextFileBase::refillAtEnd()
{
    if (!_endOfText)
        _endOfText = fillCharBuffer() == 0;
    return !_endOfText;
}

bool LVTextFileBase::readLinePiece(int maxLength, String32& piece)
{
    bool isCut = false;
    bool isEnded = false;
    while (!isCut && !isEnded && hasChar()) {
        const Char32* start = _chars + _charPos;
        const Char32* end = _chars + _charCount;
        // With maxLength 100 and 30 characters in the piece, the next 69 can't be the place of a
        // cut and are only searched for a line end.
        const int uncut = std::clamp(maxLength - 1 - piece.length(), 0, int(end - start)); // no line is cut there
        const Char32* p = std::find_if(start, start + uncut, isLineEnd);
        while (p < end && !isLineEnd(*p) && !isCut) {
            int length = piece.length() + int(p - start) + 1;
            // Looks at the character behind, so that an accent stays with its letter; at the end
            // of the array the cut waits for the refill.
            bool isWordTooLong = length >= maxLength + kMaxWordLength && p + 1 < end && !isCombiningMark(p[1]);
            // The blank stays in the piece: with maxLength 5, "one two three" gives "one two " and
            // "three".
            isCut = length >= maxLength && (isBlank(*p) || isWordTooLong);
            ++p;
        }
        piece.append(std::u32string_view(start, size_t(p - start)));
        _charPos = int(p - _chars);
        isEnded = !isCut && p < end;
    }

    if (isEnded) {
        // Two different line ends, as in CR LF, count as one and two equal ones as two, so blank
        // lines survive. The first is copied because hasChar() may refill _chars.
        Char32 first = _chars[_charPos++];
        if (hasChar() && isLineEnd(_chars[_charPos]) && _chars[_charPos] != first)
            ++_charPos;
    }
    // Also true when the text ran out, so a last line without a line end counts as ended.
    return !isCut;
}

String32 LVTextFileBase::readLine(int maxLength, uint32_t* flags)
{
    String32 line;
    bool isEnded = readLinePiece(maxLength, line);
    if (flags) {
        *flags = isEnded ? uint32_t(TEXT_LINE_ENDED) : 0u;
        if (takeHeadingMarks(line))
            *flags |= TEXT_LINE_HEADING;
    }
    return line;
}
