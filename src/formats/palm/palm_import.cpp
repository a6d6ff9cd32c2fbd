/*
 * Decides how a Palm book is to be read and feeds its text to the parser that fits. An eReader
 * book goes to its own importer. For the others the header is checked first, then the records are
 * unpacked, and the text is parsed as plain text or turned into HTML. The pictures must have been
 * named in the container by then, since the cover is looked up there by name.
 */
#include "formats/palm/palm_import.h"

#include "core/doc_properties.h"
#include "core/text/string_convert.h"
#include "dom/build/html_filter.h"
#include "dom/document.h"
#include "formats/book_contents.h"
#include "formats/palm/ereader_import.h"
#include "formats/palm/mobi_contents.h"
#include "formats/palm/mobi_markup.h"
#include "formats/palm/palm_database.h"
#include "stream/encoding/ascii_chars.h"
#include "stream/parser/html_parser.h"
#include "stream/plain_text/text_parser_variants.h"
#include "stream/stream_tools.h"

namespace {

bool holdsHtml(const PalmDatabase& database)
{
    if (database.kind() != PalmBookKind::PalmDoc)
        return database.kind() == PalmBookKind::Mobi;
    // A PalmDoc book does not say what its text is, so the first record alone is unpacked to look
    // for the tag. With an unknown compression the answer is no.
    PalmTextLayout firstRecord = MobiHeader(database).text;
    firstRecord.recordCount = 1;
    return startsWithIgnoringCase(unpackPalmText(database, firstRecord, SIZE_MAX).value_or(""), "<html");
}

void nameMobiImages(PalmDatabase& database)
{
    // The number in a name is the distance from the first picture plus 1, whatever the records
    // between hold: with the first at 120, record 122 becomes image 3.
    const uint32_t first = MobiHeader(database).firstImageRecord;
    for (uint32_t i = first; i < database.recordCount(); ++i)
        database.nameRecord(mobiImageName(i - first + 1), i);
}

// It reads the caller's bytes.
LVStreamRef streamOver(const std::string& bytes)
{
    return LVMemoryStreamFor(bytes.data(), uint32_t(bytes.size()), /*copy=*/false, OpenRead);
}

ImportResult importPlainText(const std::string& text, const BookImport& book)
{
    ldomDocumentWriterFilter writer(&book.document);
    // Each attempt gets a stream of its own, as the first may have read part of it. The robust
    // parser runs only when the other fails to detect or to parse the text.
    const auto parseWith = [&](LVTextParser&& parser) {
        parser.setProgressListener(book.progress);
        return parser.detectFormat() && parser.parseDocument();
    };
    const bool preformatted = book.document.docFlag(DOC_FLAG_PREFORMATTED_TEXT);
    const bool isRead = parseWith(LVTextParser(streamOver(text), &writer, preformatted)) ||
                        parseWith(LVTextRobustParser(streamOver(text), &writer, preformatted));
    return isRead ? ImportResult::Done : ImportResult::Damaged;
}

void parseHtml(const std::string& html, const Char32* encoding, const BookImport& book)
{
    ldomDocumentWriterFilter writer(&book.document);
    LVHTMLParser parser(streamOver(html), &writer);
    parser.setProgressListener(book.progress);
    if (encoding)
        parser.selectEncoding(encoding);
    else
        parser.autodetectEncoding(/*utfOnly=*/false);
    parser.parseDocument();
}

void addMobiContents(const std::vector<MobiIndexEntry>& index, ldomDocument& document)
{
    std::vector<ContentsEntry> entries;
    // The ids come from the same offsets that importMobiText() passed on as targets, so the
    // anchors are in the document once it has been parsed.
    for (const MobiIndexEntry& entry : index)
        entries.push_back({entry.label, U"#" + String32(mobiAnchorId(entry.textOffset).c_str()), int(entry.depth)});
    addContents(document, entries, [&](const String32& link) { return document.positionFromString(link); });
}

// The same in any encoding.
std::string asCharacterReferences(const String32& text)
{
    // An "é" becomes "&#233;", which is plain ASCII and so survives whatever encoding the parser
    // chooses.
    std::string html;
    for (const Char32 character : text.view())
        html += "&#" + std::to_string(uint32_t(character)) + ";";
    return html;
}

void importMobiText(std::string text, bool isCut, const PalmDatabase& database, const MobiHeader& header,
                    const BookImport& book)
{
    const std::vector<MobiIndexEntry> index = readMobiContents(database, header);
    std::vector<uint32_t> targets;
    for (const MobiIndexEntry& entry : index)
        targets.push_back(entry.textOffset);
    const bool hasCover = database.FindItemInfo(header.metadata.coverFile) != nullptr;
    const String8 cover = hasCover ? string32ToUtf8(header.metadata.coverFile) : String8();

    // Offsets count bytes of the unpacked text, so nothing may be put into it before this call.
    // The notice for a cut book is added only afterwards.
    text = mobiTextAsHtml(text, std::move(targets), cover.view());
    if (isCut)
        text += "<p>" + asCharacterReferences(translateToString32(kBookIsTooLarge)) + "</p>";
    parseHtml(text, header.encoding, book);
    addMobiContents(index, book.document);
}

ImportResult importDocOrMobi(const PalmDatabase& database, const BookImport& book)
{
    const MobiHeader header(database);
    // Both checks come before anything is written to the document.
    if (header.isEncrypted)
        return ImportResult::Protected;
    if (header.isKf8)
        return ImportResult::UnsupportedVariant;
    // Written before the text is unpacked, so that a caller who wants only the header is spared
    // that work.
    header.metadata.writeTo(book.document);
    if (book.headerOnly)
        return ImportResult::Done;

    const size_t limit = maxPalmText(budgetFor(book.document));
    // No value means an unknown compression, while an empty text means that nothing could be
    // unpacked.
    std::optional<std::string> text = unpackPalmText(database, header.text, limit);
    if (!text)
        return ImportResult::UnsupportedVariant;
    if (text->empty())
        return ImportResult::Damaged;
    if (!holdsHtml(database))
        return importPlainText(*text, book);
    // Taken before the text is moved away. Unpacking stops after the record that reaches the
    // limit, so the size may exceed it.
    const bool isCut = text->size() >= limit;
    importMobiText(std::move(*text), isCut, database, header, book);
    return ImportResult::Done;
}

} // namespace

DocFormat recognisePalmBook(const LVStreamRef& stream)
{
    if (PalmDatabase::kindOf(stream) == PalmBookKind::None)
        return DocFormatNone;
    const LVCountedRef<PalmDatabase> database = PalmDatabase::open(stream);
    // A table that open() refuses counts as plain text here, and so does an eReader book.
    return database && holdsHtml(*database) ? DocFormatHtml : DocFormatText;
}

LVContainerRef openPalmParts(const LVStreamRef& stream)
{
    const LVCountedRef<PalmDatabase> database = PalmDatabase::open(stream);
    if (database && database->kind() == PalmBookKind::EReader)
        nameEReaderImages(*database);
    else if (database)
        nameMobiImages(*database);
    return database;
}

ImportResult importPalmBook(const BookImport& book)
{
    // A missing container, or one of another class, gives null here.
    const auto* database = dynamic_cast<const PalmDatabase*>(book.document.container().get());
    if (!database)
        return ImportResult::Damaged;
    return database->kind() == PalmBookKind::EReader ? importEReaderBook(*database, book)
                                                     : importDocOrMobi(*database, book);
}
