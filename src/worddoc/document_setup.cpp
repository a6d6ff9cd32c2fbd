#include "worddoc/document_setup.h"

#include <numeric>

#include "worddoc/formatting/format_records.h"
#include "worddoc/formatting/list_tables.h"
#include "worddoc/formatting/notes.h"
#include "worddoc/formatting/property_readers.h"
#include "worddoc/formatting/style_sheet.h"
#include "worddoc/storage/compound_file.h"
#include "worddoc/storage/data_blocks.h"
#include "worddoc/storage/piece_table.h"
#include "worddoc/storage/text_blocks.h"

namespace {

constexpr uint32_t kDosHeaderSize = 128;
constexpr uint32_t kDosTextEndField = 14;
constexpr uint32_t kDosFlagsField = 117;
constexpr uint8_t kDosAutosave = 0x02;

constexpr uint32_t kMacHeaderSize = 256;
constexpr uint32_t kMacTextStartField = 20;
constexpr uint32_t kMacTextEndField = 24;
constexpr uint8_t kMacFastSaved = 0x20;

constexpr uint32_t kWinWord12HeaderSize = 384;
constexpr size_t kWinWord12TextKinds = 5;
constexpr uint32_t kOleHeaderSize = 768;
constexpr uint32_t kTextLengthsField = 52;
constexpr uint32_t kTextLengthsField8 = 76;
constexpr uint16_t kTwoByteIdentifiers[] = {0xA697, 0xA699, 0x8098, 0x8099}; // the East Asian editions of Word 6 and 7

constexpr uint32_t kFlagsField = 10;
enum HeaderFlag : uint16_t { FastSaved = 0x0004, HasPictures = 0x0008, Encrypted = 0x0100, UsesTable1 = 0x0200 };

constexpr char kEncrypted[] = "Encrypted documents are not supported";
constexpr char kNoText[] = "I can't find the text of this document";

WordRefusal lastRefusal = WordRefusal::Damaged;

WordVersion refuse(WordRefusal refusal, const char* message)
{
    wordErrorMessage("%s", message);
    lastRefusal = refusal;
    return WordNone;
}

bool hasFlag(WordBytes header, HeaderFlag flag)
{
    return header.u16(kFlagsField) & flag;
}

WordTextLengths textLengths(const WordSource& source)
{
    const uint32_t field = source.version == Word97 ? kTextLengthsField8 : kTextLengthsField;
    WordTextLengths lengths{};
    for (size_t i = 0; i < (source.version >= Word6 ? kWordTextKindCount : kWinWord12TextKinds); ++i)
        lengths[i] = source.header.u32(field + 4 * i);
    return lengths;
}

uint64_t totalTextLength(const WordSource& source)
{
    const WordTextLengths lengths = textLengths(source);
    return std::accumulate(lengths.begin(), lengths.end(), uint64_t(0));
}

// Of a file that was cut off, the text that is left.
bool addPlainText(const WordStream& file, uint32_t start, uint64_t end)
{
    end = std::min<uint64_t>(end, file.size());
    return wordAddTextBlock({start, start, end > start ? uint32_t(end - start) : 0});
}

WordVersion readFormatting(const WordSource& source)
{
    wordReadProperties(source);
    wordReadNotes(source);
    return source.version;
}

// -- plain files ------------------------------------------------------------------------------------------------------

WordVersion wordInitDosDocument(WordFile&, const WordSource& source)
{
    if (source.version != WordDos)
        return refuse(WordRefusal::Damaged, "This file is not from 'Word for DOS'.");
    if (source.header.u8(kDosFlagsField) & kDosAutosave)
        return refuse(WordRefusal::UnsupportedVariant, "Word for DOS: autosave documents are not supported");
    if (!addPlainText(source.document, source.textStart(), source.header.u32(kDosTextEndField)))
        return WordNone;
    return readFormatting(source);
}

WordVersion wordInitMacDocument(WordFile&, const WordSource& source)
{
    if (source.version != WordMac4 && source.version != WordMac5)
        return refuse(WordRefusal::Damaged, "This file is not from ''Mac Word 4 or 5'.");
    if (source.header.u8(kFlagsField) & kMacFastSaved)
        return refuse(WordRefusal::UnsupportedVariant, "MacWord: fast saved documents are not supported yet");
    if (!addPlainText(source.document, source.header.u32BigEndian(kMacTextStartField),
                      source.header.u32BigEndian(kMacTextEndField)))
        return WordNone;
    return readFormatting(source);
}

WordVersion wordInitWinWord12Document(WordFile& file, const WordSource& source)
{
    if (source.version != Word1 && source.version != Word2)
        return refuse(WordRefusal::Damaged, "This file is not from ''Win Word 1 or 2'.");
    if (hasFlag(source.header, FastSaved))
        return refuse(WordRefusal::UnsupportedVariant, "Word2: fast saved documents are not supported yet");
    if (hasFlag(source.header, Encrypted))
        return refuse(WordRefusal::Encrypted, kEncrypted);
    if (!addPlainText(source.document, source.textStart(), source.textStart() + totalTextLength(source)))
        return refuse(WordRefusal::Damaged, kNoText);
    wordSplitTextKinds(file, textLengths(source));
    return readFormatting(source);
}

WordVersion initPlainFile(WordFile& file, uint32_t size, uint32_t headerSize,
                          WordVersion (*setUp)(WordFile&, const WordSource&))
{
    const WordStream stream = WordStream::wholeFile(file, size);
    const auto header = stream.readTable(0, headerSize);
    return header ? setUp(file, {stream, stream, *header, wordVersionFromHeader(*header)}) : WordNone;
}

// -- compound files ---------------------------------------------------------------------------------------------------

bool locateText(const WordSource& source)
{
    if (source.version == Word97)
        return wordReadPieceTable8(source);
    const bool twoByte = std::ranges::count(kTwoByteIdentifiers, source.header.u16(0)) > 0;
    if (hasFlag(source.header, FastSaved))
        return wordReadPieceTable6(source, twoByte);
    return wordAddTextChain(source.document, source.textStart(), totalTextLength(source), twoByte, 0);
}

bool locatePictures(const WordSource& source, const WordStream& data)
{
    if (source.version == Word97)
        return wordAddDataChain(data, 0, data.size());
    if (hasFlag(source.header, FastSaved))
        return wordAddFastSavedData(source);
    return wordAddDataChain(source.document, source.textStart(), source.document.size() - source.textStart());
}

WordVersion initStreams(WordFile& file, const WordSource& source, const WordStream& data)
{
    if (source.version < Word6)
        return refuse(WordRefusal::UnsupportedVariant, "This file is from a version of Word before Word 6.");
    if (hasFlag(source.header, Encrypted))
        return refuse(WordRefusal::Encrypted, kEncrypted);
    if (!locateText(source))
        return refuse(WordRefusal::Damaged, kNoText);
    wordSplitTextKinds(file, textLengths(source));

    if (hasFlag(source.header, HasPictures) && wordGetOptions().readPictures && !locatePictures(source, data)) {
        wordFreeDataBlocks();
        wordErrorMessage("I can't find the data of this document");
    }
    return readFormatting(source);
}

WordVersion wordInitOleDocument(WordFile& file, uint32_t size)
{
    const std::optional<WordCompoundFile> streams = wordOpenCompoundFile(file, size);
    if (!streams)
        return WordNone;
    if (streams->document.size() < kOleHeaderSize)
        return refuse(WordRefusal::Damaged, "I'm afraid the text stream of this file is too small to handle.");
    const auto header = streams->document.readTable(0, kOleHeaderSize);
    if (!header)
        return WordNone;

    const WordVersion version = wordVersionFromHeader(*header);
    const WordStream& tableStream = hasFlag(*header, UsesTable1) ? streams->table1 : streams->table0;
    const WordStream& tables = version == Word97 ? tableStream : streams->document;
    return initStreams(file, {streams->document, tables, *header, version}, streams->data);
}

} // namespace

WordVersion wordInitDocument(WordFile& file, uint32_t size)
{
    lastRefusal = WordRefusal::Damaged;
    switch (wordGuessVersion(file, size)) {
    case WordDos:
        return initPlainFile(file, size, kDosHeaderSize, wordInitDosDocument);
    case Word2:
        return initPlainFile(file, size, kWinWord12HeaderSize, wordInitWinWord12Document);
    case WordMac5:
        return initPlainFile(file, size, kMacHeaderSize, wordInitMacDocument);
    case Word6:
        return wordInitOleDocument(file, size);
    default:
        return WordNone;
    }
}

WordRefusal wordLastRefusal()
{
    return lastRefusal;
}

void wordFreeDocument()
{
    wordFreeTextBlocks();
    wordFreeDataBlocks();
    wordFreeLists();
    wordFreeFormatRecords();
    wordFreeStyleSheet();
    wordFreeModifierLists();
    wordFreeNotes();
}
