/*
 * Converts text between UTF-8, CESU-8, UTF-16, one-byte code pages and 32-bit code points, with
 * the code point string as the hub: a UTF-16 string made from UTF-8 passes through it. The
 * overloads for C strings and string objects hand over to a version that takes a pointer and a
 * count, which sizes the result and fills it through its raw data. The counting helpers therefore
 * have to agree unit for unit with the decoders and with the write functions below.
 */
#include "core/text/string_convert.h"

#include <iterator>

#include "core/text/char_buffers.h"
#include "core/text/unicode_units.h"

// Every conversion counts the units of its result first and then writes them in one pass.

namespace {

// A four-byte sequence carries 3 + 6 + 6 + 6 = 21 bits, so 0x1FFFFF is the last value that fits.
constexpr Char32 kFirstBeyondUtf8 = 0x200000;

// U+1F600 less 0x10000 is 0xF600, whose bits above the lowest ten are 0x3D, which gives 0xD83D.
// Below 0x10000 the subtraction would wrap, so callers check the range first.
constexpr Char32 highSurrogateOf(Char32 c)
{
    return 0xD800 + ((c - 0x10000) >> 10);
}

constexpr Char32 lowSurrogateOf(Char32 c)
{
    // Subtracting 0x10000 leaves the low ten bits as they are, so they can come straight from c:
    // U+1F600 gives 0xDE00.
    return 0xDC00 | (c & 0x3FF);
}

constexpr Char8 continuationByte(Char32 bits)
{
    return static_cast<Char8>(0x80 | (bits & 0x3F));
}

// Writes one to four bytes and returns the place after them, so that calls can be chained. U+20AC
// takes the three-byte branch and becomes E2 82 AC. Surrogate values take that branch too, which
// writeCesu8Sequence relies on.
Char8* writeUtf8Sequence(Char8* out, Char32 c)
{
    if (c < 0x80) {
        *out++ = static_cast<Char8>(c);
    } else if (c < 0x800) {
        *out++ = static_cast<Char8>(0xC0 | c >> 6);
        *out++ = continuationByte(c);
    } else if (c < 0x10000) {
        *out++ = static_cast<Char8>(0xE0 | c >> 12);
        *out++ = continuationByte(c >> 6);
        *out++ = continuationByte(c);
    } else if (c < kFirstBeyondUtf8) {
        *out++ = static_cast<Char8>(0xF0 | c >> 18);
        *out++ = continuationByte(c >> 12);
        *out++ = continuationByte(c >> 6);
        *out++ = continuationByte(c);
    } else {
        *out++ = '?';
    }
    return out;
}

Char8* writeCesu8Sequence(Char8* out, Char32 c)
{
    // Values too big for UTF-8 also go this way, so they become a single "?" and not a pair of
    // surrogates.
    if (c < 0x10000 || c >= kFirstBeyondUtf8)
        return writeUtf8Sequence(out, c);
    // The inner call writes the high half and returns where the low half goes. Each half takes
    // three bytes: U+1F600 becomes ED A0 BD ED B8 80.
    return writeUtf8Sequence(writeUtf8Sequence(out, highSurrogateOf(c)), lowSurrogateOf(c));
}

Char16* writeUtf16Sequence(Char16* out, Char32 c)
{
    if (c < 0x10000) {
        *out++ = static_cast<Char16>(c);
    } else if (c < kFirstBeyondUtf8) {
        *out++ = static_cast<Char16>(highSurrogateOf(c));
        *out++ = static_cast<Char16>(lowSurrogateOf(c));
    } else {
        *out++ = u'?';
    }
    return out;
}

// The result gets its full length at once, because the callers write through mutableData, which
// doesn't make the string longer. They must fill exactly `length` units: unwritten ones would stay
// zero inside the text.
template <class Unit>
BasicString<Unit> stringOfLength(int length)
{
    BasicString<Unit> result;
    result.resize(length, Unit(0));
    return result;
}

// Cyrillic from U+0410 to U+0451 and Latin from U+00C0 to U+00FE.
constexpr Char32 kFirstCyrillic = 0x0410;
constexpr const Char8* kCyrillicInLatin[] = {
    "A", "B", "V", "G",  "D",  "E",  "ZH", "Z",  "I",  "j", "K", "L",  "M",  "N",  "O",  "P", "R",
    "S", "T", "U", "F",  "H",  "TS", "CH", "SH", "SH", "'", "Y", "'",  "E",  "YU", "YA", "a", "b",
    "v", "g", "d", "e",  "zh", "z",  "i",  "j",  "k",  "l", "m", "n",  "o",  "p",  "r",  "s", "t",
    "u", "f", "h", "ts", "ch", "sh", "sh", "'",  "y",  "'", "e", "yu", "ya", "E",  "e",
};
// The table is indexed by the distance from U+0410, so a lost entry would shift all the letters
// after it. U+0416 is entry 6, "ZH".
static_assert(std::size(kCyrillicInLatin) == 0x0452 - kFirstCyrillic);

constexpr Char32 kFirstAccented = 0x00C0;
constexpr const Char8* kAccentedInLatin[] = {
    "A", "A",  "A", "A", "AE", "A", "AE", "C",  "E", "E", "E",  "E", "I",  "I", "I", "I",  "D", "N",  "O",  "O", "O",
    "O", "OE", "x", "O", "U",  "U", "U",  "UE", "Y", "p", "SS", "a", "a",  "a", "a", "ae", "a", "ae", "c",  "e", "e",
    "e", "e",  "i", "i", "i",  "i", "d",  "n",  "o", "o", "o",  "o", "oe", "x", "o", "u",  "u", "u",  "ue", "y", "p",
};
// The table ends with U+00FE, so U+00FF has no entry and transliterates to "?".
static_assert(std::size(kAccentedInLatin) == 0x00FF - kFirstAccented);

} // namespace

// -- to code points ---------------------------------------------------------------------------------------------------

String32 utf8ToString32(const Char8* text)
{
    // The null check has to come before the length is measured.
    return text ? utf8ToString32N(text, cstrLength8(text)) : String32();
}

String32 utf8ToString32N(const Char8* bytes, int count)
{
    if (!bytes || count <= 0)
        return String32();
    String32 result = stringOfLength<Char32>(utf8CharCountN(bytes, count));
    // The decoder is told how many characters to produce, not where the bytes end, so the count
    // above decides how far it reads.
    decodeUtf8Units(bytes, result.mutableData(), result.length());
    return result;
}

String32 utf8String8ToString32(const String8& text)
{
    return utf8ToString32N(text.data(), text.length());
}

String32 localEncodingToString32(const String8& text)
{
    // The local encoding is taken to be UTF-8.
    return utf8String8ToString32(text);
}

String32 cesu8ToString32(const Char8* text)
{
    return text ? cesu8ToString32N(text, cstrLength8(text)) : String32();
}

String32 cesu8ToString32N(const Char8* bytes, int count)
{
    if (!bytes || count <= 0)
        return String32();
    String32 result = stringOfLength<Char32>(cesu8CharCountN(bytes, count));
    // This decoder also gets the end of the bytes, unlike the UTF-8 one.
    decodeCesu8Units(bytes, result.mutableData(), result.length(), bytes + count);
    return result;
}

String32 cesu8String8ToString32(const String8& text)
{
    return cesu8ToString32N(text.data(), text.length());
}

String32 utf16ToString32(const Char16* units)
{
    return units ? utf16ToString32N(units, cstrLength16(units)) : String32();
}

String32 utf16ToString32N(const Char16* units, int count)
{
    if (!units || count <= 0)
        return String32();
    String32 result = stringOfLength<Char32>(utf16CharCountN(units, count));
    decodeUtf16Units(units, result.mutableData(), result.length());
    return result;
}

String32 utf16String16ToString32(const String16& text)
{
    return utf16ToString32N(text.data(), text.length());
}

// -- from code points -------------------------------------------------------------------------------------------------

String8 chars32ToUtf8(const Char32* units, int count)
{
    if (count < 1)
        return String8();
    // A value beyond UTF-8 must be counted as one byte here, since it is written as "?".
    String8 result = stringOfLength<Char8>(utf8ByteCountN32(units, count));
    encodeUtf8Units(units, count, result.mutableData());
    return result;
}

// Writes no terminating zero.
Char8* encodeUtf8Units(const Char32* units, int count, Char8* out)
{
    for (int i = 0; i < count; ++i)
        out = writeUtf8Sequence(out, units[i]);
    return out;
}

String8 string32ToUtf8(const String32& text)
{
    return chars32ToUtf8(text.data(), text.length());
}

String8 string32ToLocalEncoding(const String32& text)
{
    return string32ToUtf8(text);
}

String8 chars32ToCesu8(const Char32* units, int count)
{
    if (count < 1)
        return String8();
    String8 result = stringOfLength<Char8>(cesu8ByteCountN32(units, count));
    Char8* out = result.mutableData();
    for (int i = 0; i < count; ++i)
        out = writeCesu8Sequence(out, units[i]);
    return result;
}

String8 string32ToCesu8(const String32& text)
{
    return chars32ToCesu8(text.data(), text.length());
}

String16 chars32ToUtf16(const Char32* units, int count)
{
    if (count < 1)
        return String16();
    // Code points from 0x10000 to 0x1FFFFF need two units each, the others one.
    String16 result = stringOfLength<Char16>(utf16UnitCountN32(units, count));
    Char16* out = result.mutableData();
    for (int i = 0; i < count; ++i)
        out = writeUtf16Sequence(out, units[i]);
    return result;
}

String16 string32ToString16(const String32& text)
{
    return chars32ToUtf16(text.data(), text.length());
}

// -- one byte a character ---------------------------------------------------------------------------------------------

String32 codePageToString32(const String8& text, const Char32* table)
{
    String32 result = stringOfLength<Char32>(text.length());
    Char32* out = result.mutableData();
    for (Char8 unit : text) {
        // Where Char8 is signed, bytes from 0x80 up would be negative without this cast and would
        // miss the table. Byte 0xC0 reads table[0x40].
        const uint8_t byte = static_cast<uint8_t>(unit);
        *out++ = table && byte >= 0x80 ? table[byte - 0x80] : byte;
    }
    return result;
}

String8 string32ToCodePage(const String32& text, const uint8_t* const* pages)
{
    String8 result = stringOfLength<Char8>(text.length());
    Char8* out = result.mutableData();
    for (Char32 c : text) {
        // The range check keeps the index within the 256 pages. U+0410 looks at entry 0x10 of page
        // 4.
        const uint8_t* page = c < 0x10000 ? pages[c >> 8] : nullptr;
        *out++ = page ? static_cast<Char8>(page[c & 0xFF]) : '?';
    }
    return result;
}

String8 transliterateToLatin(const String32& text)
{
    String8 result;
    // A guess at the room needed, a quarter more than the characters: 8 give 10. The 64-bit
    // product keeps a long text from overflowing before the division.
    result.reserve(int(int64_t(text.length()) * 5 / 4));
    for (Char32 c : text) {
        // Char32 is unsigned, so a value below the lower bound wraps to a huge one and a single
        // comparison checks both ends. A line feed, 0x0A, fails it this way and ends up as "?".
        // The two table tests below work alike.
        if (c - 0x20 < 0x60)
            result.append(static_cast<Char8>(c));
        else if (c - kFirstCyrillic < std::size(kCyrillicInLatin))
            result.appendChars(kCyrillicInLatin[c - kFirstCyrillic]);
        else if (c - kFirstAccented < std::size(kAccentedInLatin))
            result.appendChars(kAccentedInLatin[c - kFirstAccented]);
        else
            result.append('?');
    }
    result.shrinkToFit();
    return result;
}

// -- constructors from UTF-8 ------------------------------------------------------------------------------------------

namespace {

template <class Unit>
BasicString<Unit> fromCodePoints(const String32& text)
{
    // Only the branch that fits Unit is compiled; the other would return a string of the wrong
    // width.
    if constexpr (IsChar32<Unit>)
        return text;
    else
        return string32ToString16(text);
}

} // namespace

template <class Unit>
BasicString<Unit>::BasicString(const Char8* utf8) requires IsWideChar<Unit>
    : BasicString(fromCodePoints<Unit>(utf8ToString32(utf8)))
{
}

template <class Unit>
BasicString<Unit>::BasicString(const Char8* utf8, int byteCount) requires IsWideChar<Unit>
    : BasicString(fromCodePoints<Unit>(utf8ToString32N(utf8, byteCount)))
{
}

// The constructor templates are defined in this source file, so other files can link only to the
// widths instantiated here.
#define INSTANTIATE_FOR_WIDE(String)                                                                                   \
    template String::BasicString(const Char8*);                                                                        \
    template String::BasicString(const Char8*, int);
INSTANTIATE_FOR_WIDE(String16)
INSTANTIATE_FOR_WIDE(String32)
