/*
 * Turns the bytes of a text into characters, one piece at a time. select() or setByteTable() sets
 * the mode, and decode() hands a Passage to the loop for that mode, which moves its two pointers
 * along. Decoding keeps no state between calls: a character that is cut off at the end of a piece
 * stays unread, and the caller has to pass its bytes again at the start of the next piece. The
 * loops for East Asian texts leave the byte structure to a template and the tables to a charset
 * type.
 */
#include "stream/encoding/text_decoder.h"

#include <algorithm>
#include <iterator>
#include <string_view>
#include <utility>

#include "core/text/unicode_units.h"
#include "stream/encoding/ascii_chars.h"
#include "stream/encoding/code_page_tables.h"
#include "stream/encoding/code_pages.h"
#include "stream/encoding/multibyte_tables.h"

namespace {

// The names are one string, separated by blanks.
struct Encoding {
    TextDecoderMode mode;
    std::string_view names;
};

// Searched from the top and before the byte tables, so a name listed here takes precedence.
// "utf-16" and "utf-32" without a byte order mean little-endian.
constexpr Encoding kEncodings[] = {
    {TextDecoderMode::Utf8, "utf-8 utf8 unicode-1-1-utf-8 unicode11utf8 unicode20utf8 x-unicode20utf8"},
    {TextDecoderMode::Utf16LE, "utf-16 utf-16le unicode unicodefeff ucs-2 iso-10646-ucs-2 csunicode"},
    {TextDecoderMode::Utf16BE, "utf-16be unicodefffe"},
    {TextDecoderMode::Utf32LE, "utf-32 utf-32le"},
    {TextDecoderMode::Utf32BE, "utf-32be"},
    {TextDecoderMode::Gbk,
     "gbk gb2312 gb18030 cp936 cp-936 cp10008 gb_2312 gb_2312-80 x-gbk chinese iso-ir-58 csgb2312 "
     "csiso58gb231280"},
    {TextDecoderMode::ShiftJis, "shift_jis shift-jis sjis x-sjis ms_kanji windows-31j ms932 cp932 cp10001 csshiftjis"},
    {TextDecoderMode::ShiftJis2004, "shift_jis-2004 shift_jisx0213"},
    {TextDecoderMode::EucJis2004, "euc-jis-2004 euc-jisx0213 euc-jis"},
    {TextDecoderMode::EucJp, "euc-jp eucjp x-euc-jp cseucpkdfmtjapanese"},
    {TextDecoderMode::Big5, "big5 big-5 big5-2003 big5-hkscs big-five bigfive cn-big5 x-x-big5 cp950 cp10002 csbig5"},
    {TextDecoderMode::EucKr, "euc-kr euc_kr euckr cp949 windows-949 cp51949 cp10003 korean ks_c_5601-1987 "
                             "ks_c_5601-1989 ksc5601 ksc_5601 iso-ir-149 cseuckr csksc56011987"},
};

// What is still to be read, and the room still to be filled.
struct Passage {
    // Moves up to inEnd; what lies between them after decoding is unread.
    const uint8_t* in;
    const uint8_t* inEnd;
    Char32* out;
    Char32* outEnd;
    // False for the last piece, where waiting for further bytes would be in vain.
    bool moreFollows;
    // Set from `out`, so it has to be declared after it. It marks how far back this call can look
    // at its own output.
    const Char32* outStart = out;

    bool holds(int byteCount) const { return inEnd - in >= byteCount; }
    bool hasRoom(int charCount) const { return outEnd - out >= charCount; }
    // Where the meaning of a byte depends on those behind it: the next call begins with it.
    bool waitsFor(int byteCount) const { return moreFollows && !holds(byteCount) && out != outStart; }
    // Checks neither end; the loops ask holds() and hasRoom() first. A byte count of 0 adds a
    // further character for the code just read.
    void write(Char32 character, int byteCount)
    {
        *out++ = character;
        in += byteCount;
    }
};

// The same character that the two-byte tables hold for a code without a character.
constexpr Char32 kInvalid = '?';

// -- Unicode ----------------------------------------------------------------------------------------------------------

// Some programs write a character above U+FFFF as two surrogates of three bytes each. The bytes at the end that may be
// such a pair's beginning have to wait for the rest.
int openSurrogatePairLength(const uint8_t* bytes, int byteCount)
{
    // U+1F600 may come as ED A0 BD ED B8 80. A piece that ends after the third, fourth or fifth of
    // these bytes gives 3, 4 or 5. The complete pair gives 0, because its last three bytes begin
    // with a second half.
    for (int length = 3; length <= std::min(byteCount, 5); ++length) {
        const uint8_t* start = bytes + byteCount - length;
        // A second byte of 0xA0 to 0xAF belongs to a high surrogate, one of 0xB0 to 0xBF to a low
        // one.
        const bool isFirstHalf = start[0] == 0xED && 0xA0 <= start[1] && start[1] <= 0xAF && (start[2] & 0xC0) == 0x80;
        if (isFirstHalf && (length < 4 || start[3] == 0xED) && (length < 5 || (start[4] & 0xF0) == 0xB0))
            return length;
    }
    return 0;
}

void decodeUtf8(Passage& text)
{
    int byteCount = int(text.inEnd - text.in);
    int charCount = int(text.outEnd - text.out);
    // The bytes held back are left out of the count, so they stay unread and are joined with their
    // other half in the next call.
    byteCount -= openSurrogatePairLength(text.in, byteCount);
    // The counts go in as what is available; their values after the call move the two pointers.
    decodeUtf8Chunk(reinterpret_cast<const Char8*>(text.in), byteCount, text.out, charCount);
    text.in += byteCount;
    text.out += charCount;
}

template <bool isBigEndian>
void decodeUtf16(Passage& text)
{
    const auto unitAt = [](const uint8_t* bytes) {
        return isBigEndian ? Char32(bytes[0] << 8 | bytes[1]) : Char32(bytes[1] << 8 | bytes[0]);
    };
    while (text.holds(2) && text.hasRoom(1)) {
        const Char32 unit = unitAt(text.in);
        if (!isHighSurrogate(unit)) {
            text.write(unit, 2);
            continue;
        }
        // The second half may be in the next piece, so the first one isn't consumed yet.
        if (!text.holds(4))
            break;
        const Char32 next = unitAt(text.in + 2);
        // D83D and DE00 become U+1F600. After a high surrogate without its partner only two bytes
        // are consumed, so the next unit is read again as a character of its own.
        if (isLowSurrogate(next))
            text.write(joinSurrogates(unit, next), 4);
        else
            text.write(unit, 2);
    }
}

// No character needs the highest byte; it is ignored.
template <bool isBigEndian>
void decodeUtf32(Passage& text)
{
    // One to three bytes at the end stay unread. Big-endian 00 01 F6 00 gives U+1F600.
    while (text.holds(4) && text.hasRoom(1)) {
        const uint8_t* bytes = text.in;
        text.write(isBigEndian ? Char32(bytes[1] << 16 | bytes[2] << 8 | bytes[3])
                               : Char32(bytes[2] << 16 | bytes[1] << 8 | bytes[0]),
                   4);
    }
}

// -- One and two bytes a character ------------------------------------------------------------------------------------

void decodeByteTable(Passage& text, const Char32* characters)
{
    // Each byte gives exactly one character, so the shorter of input and room decides.
    const int count = int(std::min(text.inEnd - text.in, text.outEnd - text.out));
    for (int i = 0; i < count; ++i)
        text.out[i] = characters[text.in[i]];
    text.in += count;
    text.out += count;
}

// The code page of Vietnamese has the tones as marks behind the vowels.
constexpr std::u32string_view kVowels = U"aăâeêioôơuưyAĂÂEÊIOÔƠUƯY";

// Each string follows the order of kVowels, since a vowel's index there picks the composed letter
// here: "ê" has index 4, and with the mark 0x301 it becomes "ế". A change to one string must be
// made in all of them.
constexpr std::pair<Char32, std::u32string_view> kVowelsWithTone[] = {
    {0x300, U"àằầèềìòồờùừỳÀẰẦÈỀÌÒỒỜÙỪỲ"}, {0x301, U"áắấéếíóốớúứýÁẮẤÉẾÍÓỐỚÚỨÝ"}, {0x303, U"ãẵẫẽễĩõỗỡũữỹÃẴẪẼỄĨÕỖỠŨỮỸ"},
    {0x309, U"ảẳẩẻểỉỏổởủửỷẢẲẨẺỂỈỎỔỞỦỬỶ"}, {0x323, U"ạặậẹệịọộợụựỵẠẶẬẸỆỊỌỘỢỤỰỴ"},
};

// 0 when they are not a vowel and a tone.
Char32 composeVietnamese(Char32 vowel, Char32 mark)
{
    const auto* tone = std::ranges::find(kVowelsWithTone, mark, &std::pair<Char32, std::u32string_view>::first);
    // An unknown mark and a letter that isn't a vowel both end as npos.
    const size_t index = tone == std::end(kVowelsWithTone) ? kVowels.npos : kVowels.find(vowel);
    return index == kVowels.npos ? 0 : tone->second[index];
}

void decodeVietnamese(Passage& text, const Char32* characters)
{
    // A vowel at the end of a piece waits for a possible tone. If it is the first character of the
    // call, it is written at once, so that the call gets ahead even with a single byte.
    while (text.holds(1) && text.hasRoom(1) && !text.waitsFor(2)) {
        const Char32 character = characters[text.in[0]];
        // At the end of the text there is no second byte, and the vowel stands alone.
        const Char32 composed = text.holds(2) ? composeVietnamese(character, characters[text.in[1]]) : 0;
        if (composed)
            text.write(composed, 2);
        else
            text.write(character, 1);
    }
}

// The trails 0x40 to 0x7E take the columns 0 to 62 and 0x80 to 0xFE the columns 63 to 189; 0x7F is
// skipped. B0 A1 is at 47 * 190 + 96 = 9026. pair() relies on isLead() for the lower and upper
// bound of the row.
struct Gbk {
    static bool isLead(uint8_t byte) { return 0x81 <= byte && byte <= 0xFE; }
    static Char32 single(uint8_t byte) { return byte; }
    static Char32 pair(uint8_t lead, uint8_t trail)
    {
        if (trail < 0x40 || trail == 0x7F || trail == 0xFF)
            return kInvalid;
        return kGbkTable[(lead - 0x81) * 190 + trail - (trail < 0x7F ? 0x40 : 0x41)];
    }
};

// Accepts more leads than the table has rows for; the others are computed. Their three ranges join
// without a gap: leads from 0xFA give U+E000 to U+E310, those from 0x8E U+E311 to U+EEB7, those
// from 0x81 U+EEB8 to U+F6B0.
struct Big5 {
    static constexpr int kTrails = 157;

    static bool isLead(uint8_t byte) { return 0x81 <= byte && byte <= 0xFE; }
    static Char32 single(uint8_t) { return kInvalid; }
    static Char32 pair(uint8_t lead, uint8_t trail)
    {
        if (trail < 0x40 || (0x7F <= trail && trail <= 0xA0) || trail == 0xFF)
            return kInvalid;
        // 0x7E gives column 62 and 0xA1 column 63, so the gap between the two ranges of trails
        // takes no room.
        const int column = trail - (trail < 0x7F ? 0x40 : 0x62);
        // Around the table lie the codes that users gave their own characters, kept in the Private Use Area.
        if (lead < 0x8E)
            return 0xEEB8 + (lead - 0x81) * kTrails + column;
        if (lead < 0xA1)
            return 0xE311 + (lead - 0x8E) * kTrails + column;
        if (lead > 0xF9)
            return 0xE000 + (lead - 0xFA) * kTrails + column;
        return kBig5Table[(lead - 0xA1) * kTrails + column];
    }
};

// As Windows has it: the syllables that KS X 1001 lacks stand around its codes.
struct EucKr {
    static bool isLead(uint8_t byte) { return 0x81 <= byte && byte <= 0xFE; }
    static Char32 single(uint8_t) { return kInvalid; }
    static Char32 pair(uint8_t lead, uint8_t trail)
    {
        // The columns run through from 0x41 to 0xFE, including trails that stand for no character.
        return 0x41 <= trail && trail <= 0xFE ? kCp949Table[(lead - 0x81) * 190 + trail - 0x41] : kInvalid;
    }
};

// Charset::isLead() must accept only bytes for which pair() has a row. A zero byte becomes '?', an
// invalid pair is consumed as a whole, and a lead byte at the end of the piece stays unread.
template <class Charset>
void decodePairs(Passage& text)
{
    while (text.holds(1) && text.hasRoom(1)) {
        const uint8_t byte = text.in[0];
        if (byte < 0x80)
            text.write(byte != 0 ? byte : kInvalid, 1);
        else if (!Charset::isLead(byte))
            text.write(Charset::single(byte), 1);
        else if (text.holds(2))
            text.write(Charset::pair(byte, text.in[1]), 2);
        else
            break;
    }
}

// -- Japanese ---------------------------------------------------------------------------------------------------------

// A code of JIS X 0213 may stand for a letter and a combining mark, so these loops end with room for one character to
// spare.
constexpr int kMaxJisCharacters = 2;

constexpr Char32 kYenSign = 0xA5;
constexpr int kPriceStart = 3; // bytes that tell a price

// Japanese fonts draw the backslash as a yen sign, so prices are written with it: "\1,200", "\3万". In "C:\1999",
// "data\12" and "'\33'" it is what it is.
Char32 backslashOrYen(const Passage& text)
{
    constexpr std::string_view kBeforePrices = " \t\r\n(>=+-~,";
    // Looks back at what this call has written, past one colon: in "C:\1999" the character before
    // is the C, which rules out a price. At the start of the output a blank is assumed.
    const Char32* end = text.out;
    if (end != text.outStart && end[-1] == ':')
        --end;
    const Char32 before = end == text.outStart ? U' ' : end[-1];
    // The cast to char is reached only for ASCII, where it loses nothing.
    const bool canPriceFollow = before >= 0x80 || kBeforePrices.find(char(before)) != kBeforePrices.npos;
    // A price doesn't begin with 0, so "\0" keeps its backslash.
    if (!canPriceFollow || !text.holds(kPriceStart) || !isAsciiDigit(text.in[1]) || text.in[1] == '0')
        return '\\';
    const uint8_t next = text.in[2];
    // A single digit isn't enough: "\1," and "\12" are prices, "\5" before a blank is not.
    return isAsciiDigit(next) || next == ',' || next >= 0x80 ? kYenSign : U'\\';
}

// What nearly every Japanese text is in, whatever name it gives.
struct Windows31J {
    static Char32 backslash(const Passage& text) { return backslashOrYen(text); }
    static constexpr Char32 kTilde = '~';

    static void write(Passage& text, int index, int byteCount) { text.write(kCp932Table[index], byteCount); }
    // Row and column count from 0. Only codes of three bytes in EUC-JP come here.
    static void writePlane2(Passage& text, int row, int column) { text.write(kJisx0212Table[row * 94 + column], 3); }
};

// backslash() and kTilde take effect in Shift_JIS only; decodeEucJp() calls backslashOrYen() for
// either charset and leaves "~" alone.
struct Jis2004 {
    static Char32 backslash(const Passage&) { return kYenSign; }
    static constexpr Char32 kTilde = 0x203E; // an overline

    static void write(Passage& text, int index, int byteCount);
    static void writePlane2(Passage& text, int row, int column);
};

void Jis2004::write(Passage& text, int index, int byteCount)
{
    const uint16_t value = kJisx0213Table[index];
    // The marks lie where Unicode has its surrogates, so no real character of the table can be
    // mistaken for one. 0xD802 means entry 2 of the supplementary characters, 0xDC01 the letter at
    // 2 and its mark at 3 of the pairs.
    if (value < kJisSupplementaryMark || value >= kJisMarksEnd) {
        text.write(value, byteCount);
    } else if (value < kJisPairMark) {
        text.write(0x20000 + kJisx0213Supplementary[value - kJisSupplementaryMark], byteCount);
    } else {
        const uint16_t* pair = kJisx0213Pairs + 2 * (value - kJisPairMark);
        text.write(pair[0], byteCount);
        // The bytes were consumed with the letter. The room for this second character is what
        // kMaxJisCharacters provides for.
        text.write(pair[1], 0);
    }
}

// Where the table has a row of the second plane, or -1.
constexpr int jisPlane2RowIndex(int row)
{
    // Indexed by the row, counted from 1. Row 8 comes second because the table is in the order of
    // Shift_JIS codes.
    constexpr int8_t kFirstRows[] = {-1, 0, -1, 2, 3, 4, -1, -1, 1, -1, -1, -1, 5, 6, 7, 8};
    if (row < int(std::size(kFirstRows)))
        return kFirstRows[row] < 0 ? -1 : kJisPlane1Rows + kFirstRows[row];
    // Row 78 gives 103 and row 94 gives 119, the last row of the table. Rows 16 to 77 have none.
    return row < 78 ? -1 : kJisPlane1Rows + 9 + row - 78;
}

// Used for EUC-JP, whose codes name the plane. Shift_JIS codes run on into the second plane and
// reach it through write().
void Jis2004::writePlane2(Passage& text, int row, int column)
{
    // The caller counts rows from 0, the function from 1.
    const int rowIndex = jisPlane2RowIndex(row + 1);
    if (rowIndex < 0)
        text.write(kInvalid, 3);
    else
        write(text, rowIndex * 94 + column, 3);
}

constexpr Char32 halfWidthKatakana(uint8_t byte)
{
    // 0xA1 gives U+FF61, 0xDF gives U+FF9F.
    return 0xFF61 + byte - 0xA1;
}

constexpr bool isHalfWidthKatakana(uint8_t byte)
{
    return 0xA1 <= byte && byte <= 0xDF;
}

// The single bytes have to be sorted out first: half-width katakana lie between the two ranges of
// leads, 0x81 to 0x9F and 0xE0 to 0xFC, and would otherwise be taken for leads.
template <class Charset>
void decodeShiftJis(Passage& text)
{
    while (text.holds(1) && text.hasRoom(kMaxJisCharacters)) {
        const uint8_t byte = text.in[0];
        // Whether it is a yen sign depends on the two bytes behind it.
        if (byte == '\\' && text.waitsFor(kPriceStart))
            break;
        if (byte < 0x80) {
            const Char32 character = byte == '\\' ? Charset::backslash(text) : byte == '~' ? Charset::kTilde : byte;
            text.write(character != 0 ? character : kInvalid, 1);
        } else if (isHalfWidthKatakana(byte)) {
            text.write(halfWidthKatakana(byte), 1);
        } else if (byte == 0x80 || byte == 0xA0 || byte > 0xFC) {
            text.write(kInvalid, 1);
        } else if (text.holds(2)) {
            const uint8_t trail = text.in[1];
            if (trail < 0x40 || trail == 0x7F || trail > 0xFC) {
                text.write(kInvalid, 2);
                continue;
            }
            // Closes the gap between the ranges of leads: 0x9F gives 30 and 0xE0 gives 31.
            const int leadIndex = byte - (byte < 0xA0 ? 0x81 : 0xC1);
            // A lead covers two rows of 94 characters. 82 A0 gives 188 + 95 = 283, the same index
            // as A4 A2 in EUC-JP, so both encodings share one table.
            Charset::write(text, leadIndex * 188 + trail - (trail < 0x7F ? 0x40 : 0x41), 2);
        } else {
            break;
        }
    }
}

constexpr bool isEucByte(uint8_t byte)
{
    return 0xA1 <= byte && byte <= 0xFE;
}

// The first byte tells the length: 0x8E begins a half-width katakana of two bytes, 0x8F a code of
// three, and 0xA1 to 0xFE one of two. A code cut off at the end of the piece is left unread; an
// invalid one is consumed and gives one '?'.
template <class Charset>
void decodeEucJp(Passage& text)
{
    constexpr uint8_t kKatakanaLead = 0x8E;
    constexpr uint8_t kPlane2Lead = 0x8F;
    while (text.holds(1) && text.hasRoom(kMaxJisCharacters)) {
        const uint8_t byte = text.in[0];
        if (byte == '\\' && text.waitsFor(kPriceStart))
            break;
        if (byte < 0x80) {
            text.write(byte == '\\' ? backslashOrYen(text) : byte != 0 ? byte : kInvalid, 1);
            continue;
        }
        if (byte != kKatakanaLead && byte != kPlane2Lead && !isEucByte(byte)) {
            text.write(kInvalid, 1);
            continue;
        }
        if (!text.holds(2))
            break;
        const uint8_t second = text.in[1];
        if (byte == kKatakanaLead) {
            text.write(isHalfWidthKatakana(second) ? halfWidthKatakana(second) : kInvalid, 2);
        } else if (!isEucByte(second)) {
            // Applies after 0x8F too, so the third byte isn't looked at and is then read as a new
            // character.
            text.write(kInvalid, 2);
        } else if (byte != kPlane2Lead) {
            // A4 A2 gives 3 * 94 + 1 = 283.
            Charset::write(text, (byte - 0xA1) * 94 + second - 0xA1, 2);
        } else if (text.holds(3)) {
            const uint8_t third = text.in[2];
            if (isEucByte(third))
                Charset::writePlane2(text, second - 0xA1, third - 0xA1);
            else
                text.write(kInvalid, 3);
        } else {
            break;
        }
    }
}

} // namespace

// An unknown name gives false and leaves the former mode and table in force.
bool TextDecoder::select(const Char32* name)
{
    for (const Encoding& encoding : kEncodings) {
        if (isEncodingNameAmong(name, encoding.names)) {
            _mode = encoding.mode;
            _hasByteTable = false;
            return true;
        }
    }
    const Char32* table = findCharsetTable(name);
    if (table)
        setByteTable(table);
    // Has to follow setByteTable(), which sets the mode to ByteTable. The Vietnamese loop reads
    // the characters that were copied there.
    if (table == kCp1258Table)
        _mode = TextDecoderMode::Vietnamese;
    return table != nullptr;
}

// The table covers the bytes from 0x80 on and is copied, so it need not outlive the call. Null
// leaves the mode as it is and only drops the table; in ByteTable mode decode() then reads the
// text as UTF-8.
void TextDecoder::setByteTable(const Char32* table)
{
    _hasByteTable = table != nullptr;
    if (!table)
        return;
    _mode = TextDecoderMode::ByteTable;
    for (int byte = 0; byte < 0x80; ++byte)
        _byteChars[byte] = Char32(byte);
    std::copy_n(table, 0x80, _byteChars + 0x80);
}

bool TextDecoder::isWide() const
{
    // Relies on the order of the enumeration: the modes of UTF-16 and UTF-32 must stand together,
    // with these two at the ends.
    return TextDecoderMode::Utf16BE <= _mode && _mode <= TextDecoderMode::Utf32LE;
}

// The result says how many bytes were read and how many characters written. Fewer bytes than given
// are read when the room is full or a character is incomplete. The Japanese modes need room for at
// least two characters, or they read nothing.
TextDecoder::Decoded TextDecoder::decode(const uint8_t* bytes, int byteCount, Char32* out, int room,
                                         bool moreFollows) const
{
    Passage text = {bytes, bytes + byteCount, out, out + room, moreFollows};
    switch (_mode) {
    case TextDecoderMode::Utf8:
        decodeUtf8(text);
        break;
    case TextDecoderMode::Utf16BE:
        decodeUtf16<true>(text);
        break;
    case TextDecoderMode::Utf16LE:
        decodeUtf16<false>(text);
        break;
    case TextDecoderMode::Utf32BE:
        decodeUtf32<true>(text);
        break;
    case TextDecoderMode::Utf32LE:
        decodeUtf32<false>(text);
        break;
    case TextDecoderMode::ByteTable:
        if (_hasByteTable)
            decodeByteTable(text, _byteChars);
        else
            decodeUtf8(text);
        break;
    case TextDecoderMode::Vietnamese:
        decodeVietnamese(text, _byteChars);
        break;
    case TextDecoderMode::Gbk:
        decodePairs<Gbk>(text);
        break;
    case TextDecoderMode::EucJp:
        // The loop knows how bytes form a code, its argument which characters the codes stand for;
        // the four Japanese modes combine two of each.
        decodeEucJp<Windows31J>(text);
        break;
    case TextDecoderMode::EucJis2004:
        decodeEucJp<Jis2004>(text);
        break;
    case TextDecoderMode::ShiftJis:
        decodeShiftJis<Windows31J>(text);
        break;
    case TextDecoderMode::ShiftJis2004:
        decodeShiftJis<Jis2004>(text);
        break;
    case TextDecoderMode::Big5:
        decodePairs<Big5>(text);
        break;
    case TextDecoderMode::EucKr:
        decodePairs<EucKr>(text);
        break;
    }
    return {int(text.in - bytes), int(text.out - out)};
}
