/*
 * Counts and decodes text in UTF-8, CESU-8 and UTF-16, and sizes text for writing. The counters
 * and the decoders for exact counts must step over the input in the same way, because those
 * decoders don't check for the end and rely on the count. For UTF-8 and CESU-8 both take their
 * step from sequenceLength, so a change there affects both sides. The chunk decoders check both
 * buffers themselves and report how far they came.
 */
#include "core/text/unicode_units.h"

#include <cstring>

#include "core/text/char_buffers.h"

namespace {

// Most text is ASCII for long stretches: those are taken a machine word at a time.
using Word = size_t;
constexpr int kWordSize = sizeof(Word);
// All ones divided by 0xFF: in 32 bits, 0xFFFFFFFF / 0xFF is 0x01010101.
constexpr Word kLowBits = Word(-1) / 0xFF; // 0x01 in every byte
constexpr Word kHighBits = kLowBits << 7;  // 0x80 in every byte

// Copied with memcpy because the bytes may lie at any address, where reading through a Word
// pointer would be undefined. The caller makes sure that a whole word is there.
Word loadWord(const uint8_t* bytes)
{
    Word word;
    std::memcpy(&word, bytes, sizeof(word));
    return word;
}

bool isAsciiWord(Word word)
{
    return (word & kHighBits) == 0;
}

// Subtracting 1 from each byte turns a 0 into 0xFF, which sets its high bit; a byte from 0x80 up
// shows through the plain word. Bytes 0x01 to 0x7F become 0x00 to 0x7E without a borrow and leave
// all high bits clear.
bool isAsciiWordWithoutZero(Word word)
{
    return (((word - kLowBits) | word) & kHighBits) == 0;
}

void copyAsciiWord(const uint8_t* bytes, Char32* out)
{
    uint8_t word[kWordSize]; // which `out` can't overlap, so that all is widened at once
    std::memcpy(word, bytes, sizeof word);
    for (int i = 0; i < kWordSize; ++i)
        out[i] = word[i];
}

// By the lead byte alone; stray continuation bytes and 0xF8 to 0xFF stand for themselves.
inline int sequenceLength(uint8_t lead)
{
    if (lead < 0xC0 || lead >= 0xF8)
        return 1;
    return lead < 0xE0 ? 2 : lead < 0xF0 ? 3 : 4;
}

// Doesn't check the continuation bytes, it just masks them. E2 82 AC gives 0x2000 | 0x80 | 0x2C =
// 0x20AC. A stray byte loses its high bit: 0xE9 as a sequence of one would be 0x69.
inline Char32 decodeSequence(const uint8_t* bytes, int length)
{
    switch (length) {
    case 1:
        return bytes[0] & 0x7F;
    case 2:
        return Char32(bytes[0] & 0x1F) << 6 | (bytes[1] & 0x3F);
    case 3:
        return Char32(bytes[0] & 0x0F) << 12 | Char32(bytes[1] & 0x3F) << 6 | (bytes[2] & 0x3F);
    default:
        return Char32(bytes[0] & 0x07) << 18 | Char32(bytes[1] & 0x3F) << 12 | Char32(bytes[2] & 0x3F) << 6 |
               (bytes[3] & 0x3F);
    }
}

constexpr int kCesu8PairLength = 6;

// Two halves of a surrogate pair in three bytes each: only the lead byte 0xED leads to surrogates.
bool isCesu8Pair(const uint8_t* bytes, const uint8_t* end)
{
    // The length is tested before the fourth byte is read. Behind 0xED, a second byte of 0xA0 to
    // 0xAF makes a high surrogate and 0xB0 to 0xBF a low one; bits 0x30 tell them apart.
    return bytes[0] == 0xED && end - bytes >= kCesu8PairLength && bytes[3] == 0xED && (bytes[1] & 0x30) == 0x20 &&
           (bytes[4] & 0x30) == 0x30;
}

// ED A0 BD ED B8 80 decodes to 0xD83D and 0xDE00, which join to 0x1F600.
Char32 decodeCesu8Pair(const uint8_t* bytes)
{
    return joinSurrogates(decodeSequence(bytes, 3), decodeSequence(bytes + 3, 3));
}

bool areContinuationBytes(const uint8_t* bytes, int count)
{
    for (int i = 0; i < count; ++i) {
        if ((bytes[i] & 0xC0) != 0x80)
            return false;
    }
    return true;
}

// Unsigned, so that lead bytes compare as 0x80 and above whatever the sign of Char8.
const uint8_t* asBytes(const Char8* text)
{
    return reinterpret_cast<const uint8_t*>(text);
}

const Char8* asText(const uint8_t* bytes)
{
    return reinterpret_cast<const Char8*>(bytes);
}

} // namespace

int utf8CharCount(const Char8* text)
{
    return utf8CharCountN(text, cstrLength8(text));
}

int cesu8CharCount(const Char8* text)
{
    return cesu8CharCountN(text, cstrLength8(text));
}

int utf16CharCount(const Char16* text)
{
    return utf16CharCountN(text, cstrLength16(text));
}

int utf8CharCountN(const Char8* text, int length)
{
    const uint8_t* bytes = asBytes(text);
    int count = 0;
    int pos = 0;
    while (pos < length) {
        // A word that holds a 0 must go the slow way, since the text ends there.
        if (length - pos >= kWordSize && isAsciiWordWithoutZero(loadWord(bytes + pos))) {
            pos += kWordSize;
            count += kWordSize;
            continue;
        }
        if (bytes[pos] == 0)
            break;
        const int step = sequenceLength(bytes[pos]);
        if (step > length - pos)
            break;
        pos += step;
        ++count;
    }
    return count;
}

int cesu8CharCountN(const Char8* text, int length)
{
    const uint8_t* bytes = asBytes(text);
    const uint8_t* end = bytes + length;
    int count = 0;
    while (bytes < end && *bytes != 0) {
        // A pair counts as one character, as decodeCesu8Units writes one for it.
        const int step = isCesu8Pair(bytes, end) ? kCesu8PairLength : sequenceLength(*bytes);
        if (step > end - bytes)
            break;
        bytes += step;
        ++count;
    }
    return count;
}

int utf16CharCountN(const Char16* units, int length)
{
    int count = 0;
    for (int pos = 0; pos < length && units[pos] != 0; ++count) {
        if (isHighSurrogate(units[pos])) {
            // A high surrogate takes the next unit with it, whatever that is, just as
            // decodeUtf16Units does. Where there is none, counting ends before it.
            if (length - pos < 2 || units[pos + 1] == 0)
                break;
            ++pos;
        }
        ++pos;
    }
    return count;
}

const Char8* decodeUtf8Units(const Char8* text, Char32* out, int count)
{
    const uint8_t* bytes = asBytes(text);
    const Char32* outEnd = out + count;
    while (out < outEnd) {
        // Characters still to come are bytes still to come, at least.
        if (outEnd - out >= kWordSize && isAsciiWord(loadWord(bytes))) {
            copyAsciiWord(bytes, out);
            bytes += kWordSize;
            out += kWordSize;
            continue;
        }
        const int length = sequenceLength(*bytes);
        *out++ = decodeSequence(bytes, length);
        bytes += length;
    }
    return asText(bytes);
}

const Char8* decodeCesu8Units(const Char8* text, Char32* out, int count, const Char8* end)
{
    const uint8_t* bytes = asBytes(text);
    // The count, not the end, stops this loop; the end serves the pair test alone.
    for (int i = 0; i < count; ++i) {
        if (isCesu8Pair(bytes, asBytes(end))) {
            out[i] = decodeCesu8Pair(bytes);
            bytes += kCesu8PairLength;
        } else {
            const int length = sequenceLength(*bytes);
            out[i] = decodeSequence(bytes, length);
            bytes += length;
        }
    }
    return asText(bytes);
}

const Char16* decodeUtf16Units(const Char16* units, Char32* out, int count)
{
    for (int i = 0; i < count; ++i) {
        const Char32 unit = *units++;
        if (isHighSurrogate(unit)) {
            const Char32 next = *units++;
            // A high surrogate without its partner still uses up both units and leaves its own low
            // seven bits: 0xD841 becomes 0x41.
            out[i] = isLowSurrogate(next) ? joinSurrogates(unit, next) : unit & 0x7F;
        } else {
            out[i] = isLowSurrogate(unit) ? unit & 0x7F : unit;
        }
    }
    return units;
}

void decodeUtf8Chunk(const Char8* text, int& byteCount, Char32* out, int& outCount)
{
    const uint8_t* const start = asBytes(text);
    const uint8_t* const end = start + byteCount;
    const uint8_t* bytes = start;
    Char32* const outStart = out;
    const Char32* const outEnd = out + outCount;

    while (bytes < end && out < outEnd) {
        // Both sides need room for a whole word here, because outCount is a capacity and says
        // nothing about the bytes left.
        if (end - bytes >= kWordSize && outEnd - out >= kWordSize && isAsciiWord(loadWord(bytes))) {
            copyAsciiWord(bytes, out);
            bytes += kWordSize;
            out += kWordSize;
            continue;
        }
        const int length = sequenceLength(*bytes);
        if (length > end - bytes)
            break;
        // Just the lead byte is given up, so the bytes behind it get their own chance: C3 41
        // becomes '?' and 'A'. A stray byte has a length of 1, passes this test and is masked
        // instead.
        if (!areContinuationBytes(bytes + 1, length - 1)) {
            *out++ = '?';
            ++bytes;
        } else if (length == 3 && isCesu8Pair(bytes, end) && areContinuationBytes(bytes + 4, 2)) {
            *out++ = decodeCesu8Pair(bytes);
            bytes += kCesu8PairLength;
        } else {
            *out++ = decodeSequence(bytes, length);
            bytes += length;
        }
    }
    byteCount = int(bytes - start);
    outCount = int(out - outStart);
}

void decodeUtf16Chunk(const Char16* units, int& unitCount, Char32* out, int& outCount)
{
    int pos = 0;
    int written = 0;
    while (pos < unitCount && written < outCount) {
        const Char32 unit = units[pos];
        if (isHighSurrogate(unit)) {
            if (pos + 1 == unitCount)
                break;
            const Char32 next = units[pos + 1];
            out[written++] = isLowSurrogate(next) ? joinSurrogates(unit, next) : '?';
            // Unlike decodeUtf16Units, this consumes a lone high surrogate by itself, and the unit
            // after it is decoded in the next round.
            pos += isLowSurrogate(next) ? 2 : 1;
        } else {
            out[written++] = isLowSurrogate(unit) ? unit & 0x7F : unit;
            ++pos;
        }
    }
    unitCount = pos;
    outCount = written;
}

int utf8ByteCount32(const Char32* text)
{
    return utf8ByteCountN32(text, cstrLength32(text));
}

int utf8ByteCountN32(const Char32* text, int count)
{
    int bytes = 0;
    for (int i = 0; i < count; ++i) {
        const Char32 c = text[i];
        // Each comparison adds a byte: 0x20AC passes two and takes 1 + 1 + 1 = 3. From 0x200000
        // on, 4 - 3 leaves the one byte for '?'.
        bytes += 1 + (c >= 0x80) + (c >= 0x800) + (c >= 0x10000) - 3 * (c >= 0x200000);
    }
    return bytes;
}

int cesu8ByteCountN32(const Char32* text, int count)
{
    int bytes = 0;
    for (int i = 0; i < count; ++i) {
        const Char32 c = text[i];
        // Above 0xFFFF this makes 1 + 1 + 1 + 3 = 6, two surrogates of three bytes; from 0x200000
        // on, 6 - 5 leaves one.
        bytes += 1 + (c >= 0x80) + (c >= 0x800) + 3 * (c >= 0x10000) - 5 * (c >= 0x200000);
    }
    return bytes;
}

int utf16UnitCountN32(const Char32* text, int count)
{
    // One unit for each code point to begin with; the loop adds the second half of each pair. A
    // negative count gives 0.
    int units = count > 0 ? count : 0;
    for (int i = 0; i < count; ++i)
        units += text[i] >= 0x10000 && text[i] < 0x200000;
    return units;
}
