/*
 * Reads record 0 of a PalmDoc or MOBI book into the layout of its text, its flags and its
 * metadata. The constructor takes the fields that both kinds have and sets defaults, which the
 * MOBI header then overrides, and the extended list overrides or adds to the metadata in turn.
 * Short texts go through one decoder that depends on the encoding, so the encoding has to be set
 * before the first of them is read.
 */
#include "formats/palm/mobi_header.h"

#include "core/text/string_convert.h"
#include "formats/palm/palm_database.h"
#include "stream/encoding/code_pages.h"
#include "stream/encoding/language_ids.h"
#include "stream/parser/parser_callback.h"
#include "stream/parser/text_references.h"

namespace {

constexpr uint32_t kPalmDocHeaderSize = 16;
constexpr size_t kMaxTextLength = 16000;
constexpr Char32 kUtf8[] = U"utf-8";

// Offsets in record 0.
namespace Field {
constexpr uint32_t kCompression = 0;
constexpr uint32_t kTextRecordCount = 8;
constexpr uint32_t kEncryption = 12;
constexpr uint32_t kHeaderLength = 20;
constexpr uint32_t kEncoding = 28;
constexpr uint32_t kVersion = 36;
constexpr uint32_t kNameOffset = 84;
constexpr uint32_t kNameLength = 88;
constexpr uint32_t kLanguageId = 92;
constexpr uint32_t kFirstImage = 108;
constexpr uint32_t kHuffmanRecord = 112;
constexpr uint32_t kHuffmanRecordCount = 116;
constexpr uint32_t kFlags = 128;
constexpr uint32_t kTrailerFlags = 242;
constexpr uint32_t kIndexRecord = 244;
} // namespace Field

enum ExtendedType : uint32_t {
    Author = 100,
    Description = 103,
    Subject = 105,
    Cover = 201,
    Title = 503,
    Language = 524
};

// The result is null for another code page, and decode then takes the text as windows-1252.
const Char32* encodingOf(uint32_t codePage)
{
    return codePage == 65001 ? kUtf8 : codePage == 1252 ? U"windows-1252" : nullptr;
}

} // namespace

MobiHeader::MobiHeader(const PalmDatabase& database)
{
    const std::string record = database.record(0);
    text.compression = PalmCompression(bigEndianAt(record, Field::kCompression, 2));
    text.recordCount = bigEndianAt(record, Field::kTextRecordCount, 2);
    // In such a short PalmDoc record the bytes at 12 are a reading position, and one that isn't 0
    // would look like encryption.
    const bool holdsReadingPosition = database.kind() == PalmBookKind::PalmDoc && record.size() <= kPalmDocHeaderSize;
    isEncrypted = !holdsReadingPosition && bigEndianAt(record, Field::kEncryption, 2) != 0;
    // Text fills the records from 1 to recordCount, so pictures can start right after it. A MOBI
    // header may say otherwise.
    firstImageRecord = text.recordCount + 1;

    if (bytesAt(record, kPalmDocHeaderSize).starts_with("MOBI"))
        readMobiFields(record);
    // The last resort, when neither the header nor the extended list gave a title.
    if (metadata.title.isEmpty())
        metadata.title = decode(database.title());
}

void MobiHeader::readMobiFields(std::string_view record)
{
    constexpr uint32_t kKf8Version = 8;
    constexpr uint32_t kHasExtendedEntries = 0x40;
    // The header's stated length leaves out the 16 bytes before it. Cutting there makes the fields
    // that a short header lacks read as absent, not as bytes of what follows: with a length of 228
    // the view ends at 244, so the trailer flags are there but the index record is kNone.
    const std::string_view header = bytesAt(
        record, 0,
        std::min<uint64_t>(record.size(), kPalmDocHeaderSize + uint64_t(bigEndianAt(record, Field::kHeaderLength, 4))));
    const auto field = [header](uint32_t offset, uint32_t absent = 0) {
        return bigEndianAt(header, offset, 4, absent);
    };

    encoding = encodingOf(field(Field::kEncoding));
    isKf8 = field(Field::kVersion) == kKf8Version;
    // Without the field, the value from the constructor stays.
    firstImageRecord = field(Field::kFirstImage, firstImageRecord);
    indexRecord = field(Field::kIndexRecord, kNone);
    text.huffmanRecord = field(Field::kHuffmanRecord);
    text.huffmanRecordCount = field(Field::kHuffmanRecordCount);
    text.trailerFlags = bigEndianAt(header, Field::kTrailerFlags, 2);
    // The name's offset counts from the start of the record and may lie behind the header, so it
    // is taken from the whole record.
    metadata.title = decode(bytesAt(record, field(Field::kNameOffset), field(Field::kNameLength)));
    if (const Char8* language = langIdToLanguageCode(int(field(Field::kLanguageId) & 0xFFFF)))
        metadata.language = String32(language);
    // The list starts right where the header ends, which is why the exact size of the header
    // matters.
    if (field(Field::kFlags) & kHasExtendedEntries)
        readExtendedEntries(record.substr(header.size()));
}

// The count at 8; from 12 the entries: type, whole length, data.
void MobiHeader::readExtendedEntries(std::string_view list)
{
    constexpr uint32_t kEntryHeaderSize = 8;
    if (!list.starts_with("EXTH"))
        return;
    std::string_view rest = bytesAt(list, 12);
    for (uint32_t left = bigEndianAt(list, 8, 4); left > 0; --left) {
        const uint32_t length = bigEndianAt(rest, 4, 4);
        // The length includes the 8 bytes of the entry's own header: 14 means 6 bytes of data. A
        // smaller one than 8 would make the subtraction below wrap around. Entries read before a
        // broken one are kept.
        if (length < kEntryHeaderSize || length > rest.size())
            return;
        const std::string_view data = bytesAt(rest, kEntryHeaderSize, length - kEntryHeaderSize);
        switch (bigEndianAt(rest, 0, 4)) {
        case Author:
            metadata.addAuthor(decode(data));
            break;
        case Description:
            metadata.description = decode(data);
            break;
        case Subject:
            metadata.addKeyword(decode(data));
            break;
        case Cover:
            // The index counts from 0, the names of pictures from 1. Data that is too short also
            // reads as kNone, which means no cover.
            if (const uint32_t index = bigEndianAt(data, 0, 4, kNone); index != kNone)
                metadata.coverFile = mobiImageName(index + 1);
            break;
        case Title:
            // An empty title doesn't replace the name from the header.
            metadata.title = data.empty() ? metadata.title : decode(data);
            break;
        case Language:
            metadata.language = decode(data);
            break;
        }
        rest.remove_prefix(length);
    }
}

String32 MobiHeader::decode(std::string_view bytes) const
{
    bytes = beforeZero(bytes.substr(0, kMaxTextLength));
    // This compares pointers, not characters. It works because encodingOf hands out kUtf8 itself.
    // The copy gives the bytes the closing zero that the conversion needs.
    String32 decoded = encoding == kUtf8 ? utf8ToString32(std::string(bytes).c_str()) : decodeWindows1252(bytes);
    const bool hasReferences = decoded.findChar(';') >= 0; // some makers of books write "&amp;", most a plain "&"
    normalizeParsedText(decoded, hasReferences ? 0u : uint32_t(TF_NO_ENTITIES), nullptr);
    decoded.trim();
    return decoded;
}

String32 mobiImageName(uint32_t number)
{
    return U"mobi_image_" + String32::fromUInt(number);
}

String32 decodeWindows1252(std::string_view bytes)
{
    return codePageToString32(String8(bytes.data(), int(bytes.size())), getCodePageTable(1252));
}
