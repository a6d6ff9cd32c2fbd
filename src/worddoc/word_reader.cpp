/*
 * Tells which Word version wrote a file, in two stages. The guess compares the first bytes with
 * known signatures and yields only a family; wordVersionFromHeader then takes the exact version,
 * the platform and the character table from the numbers in the header. Tests for two other formats
 * and the error output stand beside them.
 */
#include "worddoc/word_reader.h"

#include <cstdarg>
#include <cstdio>
#include <initializer_list>

#include "stream/encoding/code_page_tables.h"
#include "stream/encoding/code_pages.h"
#include "stream/encoding/language_ids.h"
#include "worddoc/storage/compound_file.h"
#include "worddoc/word_output.h"

namespace {

constexpr uint32_t kMinDosSize = 128;
constexpr uint32_t kMinWinWord12Size = 384;

constexpr uint32_t kVersionField = 2;
constexpr uint32_t kProductHighByte = 5;
constexpr uint32_t kLanguageField = 6;
constexpr uint32_t kCharacterSetField = 20;
constexpr uint16_t kFirstSwappedNumber = 4096; // no version is that high: the header is big-endian
constexpr uint16_t kFirstWord97Number = 106;   // Word itself writes 193, other programs less
constexpr uint16_t kMacCharacterSet = 256;
constexpr uint8_t kWord7Product = 0xE0;

// Rewinds first, so the tests can follow each other in any order. A file shorter than the
// signature fails, since the -1 at its end equals none of the bytes.
bool beginsWith(WordFile& file, std::initializer_list<int> signature)
{
    wordFileRewind(file);
    return std::ranges::all_of(signature, [&](int byte) { return wordFileGetc(file) == byte; });
}

bool isDosFile(WordFile& file, uint32_t size)
{
    return size >= kMinDosSize && beginsWith(file, {0x31, 0xBE, 0x00, 0x00, 0x00, 0xAB});
}

bool wordIsWinWord12File(WordFile& file, uint32_t size)
{
    // The third byte is the low byte of the version number: 0x21 is 33 for Word 1 and 0x2D is 45
    // for Word 2. The guess calls both Word2.
    return size >= kMinWinWord12Size &&
           (beginsWith(file, {0x9B, 0xA5, 0x21, 0x00}) || beginsWith(file, {0xDB, 0xA5, 0x2D, 0x00}));
}

bool wordIsMacWord45File(WordFile& file)
{
    // Here the number is big-endian: 0x001C is 28 and 0x0023 is 35, the two Macintosh versions
    // that wordVersionFromHeader tells apart.
    return beginsWith(file, {0xFE, 0x37, 0x00, 0x1C, 0x00, 0x00}) ||
           beginsWith(file, {0xFE, 0x37, 0x00, 0x23, 0x00, 0x00});
}

// It should consist of whole blocks, but some programs leave the last one short, and others add a byte or two.
bool isCompoundFile(WordFile& file, uint32_t size)
{
    return size >= kWordMinCompoundFileSize && beginsWith(file, {0xD0, 0xCF, 0x11, 0xE0, 0xA1, 0xB1, 0x1A, 0xE1});
}

const char32_t* tableOfLanguage(uint16_t languageId)
{
    // A language that is not known falls back to the Western table.
    return langIdToLanguageCode(languageId) ? getCodePageTable(langIdToCodePage(languageId)) : kCp1252Table;
}

// Word 7 shares its numbers with Word 6 for the Macintosh.
bool isMacWord6(WordBytes header)
{
    const uint16_t characterSet = header.u16(kCharacterSetField);
    // A character set of 0 means Windows and 256 means Macintosh. Any other value means Macintosh
    // unless the product byte is that of Word 7.
    return characterSet != 0 && (characterSet == kMacCharacterSet || header.u8(kProductHighByte) != kWord7Product);
}

} // namespace

WordVersion wordGuessVersion(WordFile& file, uint32_t size)
{
    if (isDosFile(file, size))
        return WordDos;
    if (wordIsWinWord12File(file, size))
        return Word2;
    if (wordIsMacWord45File(file))
        return WordMac5;
    return isCompoundFile(file, size) ? Word6 : WordNone;
}

bool wordIsRtfFile(WordFile& file)
{
    return beginsWith(file, {'{', '\\', 'r', 't', 'f', '1'});
}

bool wordIsWordPerfectFile(WordFile& file)
{
    return beginsWith(file, {0xFF, 'W', 'P', 'C'});
}

WordOrigin wordVersionFromHeader(WordBytes header)
{
    uint16_t number = header.u16(kVersionField);
    // A big-endian 28 is read as 0x1C00, which is 7168, and becomes 28 again by the swap.
    if (number >= kFirstSwappedNumber)
        number = __builtin_bswap16(number);

    const auto onMacintosh = [](WordVersion version) { return WordOrigin{version, true, kCp1252Table}; };
    const auto onWindows = [&](WordVersion version) {
        return WordOrigin{version, false, tableOfLanguage(header.u16(kLanguageField))};
    };
    switch (number) {
    // Also the result for a header too short to hold the number, since WordBytes reads 0 there.
    case 0:
        return onWindows(WordDos);
    case 28:
        return onMacintosh(WordMac4);
    case 33:
        return onWindows(Word1);
    case 35:
        return onMacintosh(WordMac5);
    case 45:
        return onWindows(Word2);
    case 101:
    case 102:
        return onWindows(Word6);
    case 103:
    case 104:
        return isMacWord6(header) ? onMacintosh(Word6) : onWindows(Word7);
    default:
        // Numbers below 106 without a case of their own, such as 105, give WordNone.
        return onWindows(number >= kFirstWord97Number ? Word97 : WordNone);
    }
}

// Adds the line feed itself, so the format should not end in one.
void wordErrorMessage(const char* format, ...)
{
    va_list arguments;
    va_start(arguments, format);
    std::vfprintf(stderr, format, arguments);
    va_end(arguments);
    std::fputc('\n', stderr);
}
