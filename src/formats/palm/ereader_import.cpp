/*
 * Imports an eReader book from a Palm database. The header in record 0 tells the compression,
 * where the text ends, and which records hold pictures and metadata. The import checks the header,
 * writes title and author, then unpacks the whole text and feeds it line by line to the PML
 * importer, which builds the document through the tag writer. Pictures take a separate path: their
 * records get the names that stand in them.
 */
#include "formats/palm/ereader_import.h"

#include "dom/build/document_writer.h"
#include "dom/document.h"
#include "formats/book_contents.h"
#include "formats/palm/mobi_header.h"
#include "formats/palm/palm_database.h"
#include "stream/plain_text/pml_import.h"
#include "stream/plain_text/text_parser.h"

namespace {

// Record 0, whose fields have 16 bits.
constexpr size_t kHeaderSize = 132;
constexpr uint32_t kCompressionField = 0;
constexpr uint32_t kTextEndField = 12;
constexpr uint32_t kFirstImageField = 40;
constexpr uint32_t kMetadataField = 44;
// The first record after the pictures, not the last picture.
constexpr uint32_t kImagesEndField = 52;

constexpr uint32_t kImageNameOffset = 4;
constexpr uint32_t kImageNameSize = 32;
constexpr uint32_t kImageHeaderSize = 62;

// The values of the field for compression that mean encryption.
bool isProtected(uint32_t compression)
{
    return compression == 260 || compression == 272;
}

BookMetadata readMetadata(const PalmDatabase& database, uint32_t index)
{
    constexpr uint32_t kMaxSize = 4096;
    // Index 0 is the header itself, so it means that there is no metadata record.
    const std::string record = index == 0 ? std::string() : database.record(index, kMaxSize);
    const std::string_view title = beforeZero(record);
    BookMetadata metadata;
    metadata.title = decodeWindows1252(title.empty() ? database.title() : title);
    // The author follows the zero that ends the title: after "Emma" it starts at byte 5. The
    // record's own title counts here, even when it is empty and the database's title is used
    // instead.
    metadata.addAuthor(decodeWindows1252(beforeZero(bytesAt(record, title.size() + 1))));
    return metadata;
}

// With its line end; an endless one is cut at a blank.
std::string_view firstLine(std::string_view text)
{
    const std::string_view start = text.substr(0, LVTextParser::kMaxParaLength);
    size_t end = start.find_first_of("\r\n");
    // Only a line that goes on beyond the limit is cut at a blank. The last line of the text stays
    // whole.
    if (end == start.npos && start.size() < text.size())
        end = start.rfind(' ');
    // The result is never empty for text that isn't, and the loop in writeText relies on this to
    // come to an end.
    return end == start.npos ? start : start.substr(0, end + 1);
}

void writeText(std::string_view text, ldomDocument& document)
{
    ldomDocumentWriter writer(&document);
    TagWriter tags(writer);
    writer.OnParseStart(nullptr);
    tags.open(U"FictionBook");
    tags.open(U"body");
    PmlImporter importer(tags);
    while (!text.empty()) {
        const std::string_view line = firstLine(text);
        // The importer gets the line without its end, but the whole length is removed below.
        importer.importLine(decodeWindows1252(line.substr(0, line.find_first_of("\r\n"))));
        text.remove_prefix(line.size());
    }
    importer.finish();
    tags.close(U"body");
    tags.close(U"FictionBook");
}

} // namespace

void nameEReaderImages(PalmDatabase& database)
{
    const std::string header = database.record(0);
    // The header may name more records than the database has.
    const uint32_t end = std::min(bigEndianAt(header, kImagesEndField, 2), database.recordCount());
    for (uint32_t i = bigEndianAt(header, kFirstImageField, 2); i < end; ++i) {
        // The name stands in the first bytes, so the picture itself isn't read here.
        const std::string start = database.record(i, kImageHeaderSize);
        database.nameRecord(decodeWindows1252(bytesAt(start, kImageNameOffset, kImageNameSize)), i, kImageHeaderSize);
    }
}

ImportResult importEReaderBook(const PalmDatabase& database, const BookImport& book)
{
    const std::string header = database.record(0);
    PalmTextLayout layout;
    layout.compression = PalmCompression(bigEndianAt(header, kCompressionField, 2));
    // The field counts record 0 too: 5 means text in records 1 to 4. The maximum keeps a field of
    // 0 from wrapping around.
    layout.recordCount = std::max(bigEndianAt(header, kTextEndField, 2), 1u) - 1;
    // Tested before the variant, or an encrypted book would be reported as unsupported.
    if (isProtected(uint32_t(layout.compression)))
        return ImportResult::Protected;
    if (header.size() != kHeaderSize ||
        (layout.compression != PalmCompression::PalmDoc && layout.compression != PalmCompression::Zlib))
        return ImportResult::UnsupportedVariant;

    // Comes before the text is unpacked, because a caller that wants only the header needs no
    // more.
    readMetadata(database, bigEndianAt(header, kMetadataField, 2)).writeTo(book.document);
    if (book.headerOnly)
        return ImportResult::Done;
    // A failure to unpack and an empty text both end as Damaged.
    const std::string text = unpackPalmText(database, layout, maxPalmText(budgetFor(book.document))).value_or("");
    if (text.empty())
        return ImportResult::Damaged;
    writeText(text, book.document);
    listAllTitles(book.document);
    return ImportResult::Done;
}
