/*
 * Cuts the bytes of a stream into runs of text, group braces, control words and binary data, and
 * hands each piece to an RtfInterpreter that lives for one parse. Bytes are looked at through
 * peekByte, which refills the buffer when it is used up, so a word or an escape may straddle two
 * refills. Runs of text and binary data go straight from the buffer, in as many pieces as the
 * refills make of them.
 */
#include "formats/rtf/rtf_parser.h"

#include "core/text/string_convert.h"
#include "formats/book_parts.h"
#include "formats/rtf/rtf_interpreter.h"
#include "stream/encoding/ascii_chars.h"

namespace {

constexpr std::string_view kMagic = "{\\rtf";
constexpr uint32_t kRefillSize = 16 * 1024;
constexpr size_t kMaxWordLength = 32;

constexpr bool isDigit(int byte)
{
    return byte >= '0' && byte <= '9';
}

// Bytes from 0x80 up count as text and are left to the interpreter's code page. Of those below the
// space, parseDocument keeps the tab, as a space, and drops the rest, line ends included.
constexpr bool endsText(uint8_t byte)
{
    return byte == '\\' || byte == '{' || byte == '}' || byte < ' ';
}

} // namespace

bool LVRtfParser::detectFormat()
{
    _stream->MoveTo(0);
    const bool isRtf = readStreamBytes(_stream, uint32_t(kMagic.size())) == kMagic;
    rewind();
    return isRtf;
}

bool LVRtfParser::parseDocument()
{
    rewind();
    RtfInterpreter interpreter(*_callback, _budget);
    for (int byte; !_stopRequested && (byte = peekByte()) != kEnd;) {
        if (!endsText(uint8_t(byte))) {
            readText(interpreter);
            continue;
        }
        takeByte();
        if (byte == '\\')
            readControl(interpreter);
        else if (byte == '{')
            interpreter.beginGroup();
        else if (byte == '\t')
            interpreter.addBytes(" ");
        else if (byte == '}' && !interpreter.endGroup())
            break;
    }
    interpreter.finish();
    // A parse that was stopped on request counts as a success; otherwise a book without content
    // fails.
    return _stopRequested || !interpreter.isEmpty();
}

int LVRtfParser::peekByte()
{
    if (bytesUnread() == 0) {
        refillBuffer(kRefillSize);
        reportProgress();
    }
    return bytesUnread() > 0 ? _bytes[_bytePos] : kEnd;
}

int LVRtfParser::takeByte()
{
    const int byte = peekByte();
    // At the end the position stays put, so further calls return kEnd again.
    _bytePos += byte != kEnd;
    return byte;
}

// Relies on the caller's peekByte: the buffer holds at least one byte and the first is text, so
// each call moves on.
void LVRtfParser::readText(RtfInterpreter& interpreter)
{
    const uint8_t* start = _bytes.data() + _bytePos;
    const size_t length = size_t(std::find_if(start, start + bytesUnread(), endsText) - start);
    interpreter.addBytes({reinterpret_cast<const char*>(start), length});
    _bytePos += uint32_t(length);
}

void LVRtfParser::readControl(RtfInterpreter& interpreter)
{
    if (isAsciiLetter(uint8_t(peekByte())))
        return readControlWord(interpreter);
    char symbol = char(takeByte());
    if (symbol == '\'') {
        const int high = hexDigitValue(uint32_t(takeByte()));
        const int low = hexDigitValue(uint32_t(takeByte()));
        // "\'e9" gives 14 << 4 | 9, the byte 0xE9. If either digit is not hexadecimal, both are
        // used up and a question mark stands in.
        symbol = high < 0 || low < 0 ? '?' : char(high << 4 | low);
        interpreter.addBytes({&symbol, 1});
    } else if (symbol == '\\' || symbol == '{' || symbol == '}') {
        interpreter.addBytes({&symbol, 1});
    } else {
        interpreter.control(isLineEnd(Char32(symbol)) ? "par" : std::string_view(&symbol, 1), {});
    }
}

void LVRtfParser::readControlWord(RtfInterpreter& interpreter)
{
    std::string word;
    while (isAsciiLetter(uint8_t(peekByte())) && word.size() < kMaxWordLength)
        word += char(takeByte());
    const int sign = peekByte() == '-' && takeByte() ? -1 : 1;
    std::optional<int> parameter;
    // The sum is made in 64 bits and capped at INT32_MAX, which can still be negated below: the
    // digits of "\fs24" give 2, then 24.
    while (isDigit(peekByte()))
        parameter = int(std::min<int64_t>(int64_t(parameter.value_or(0)) * 10 + takeByte() - '0', INT32_MAX));
    if (parameter)
        *parameter *= sign;
    // One space ends the word and belongs to it; a second one would be text.
    if (peekByte() == ' ')
        takeByte();

    // What follows this word is raw data, in which braces and backslashes mean nothing, so it must
    // be taken here by its length.
    if (word == "bin")
        readBinary(interpreter, parameter.value_or(0));
    else
        interpreter.control(word, parameter);
}

void LVRtfParser::readBinary(RtfInterpreter& interpreter, int length)
{
    while (length > 0 && peekByte() != kEnd) {
        const uint32_t count = std::min(uint32_t(length), bytesUnread());
        interpreter.addBinary({_bytes.data() + _bytePos, count});
        _bytePos += count;
        length -= int(count);
    }
}
