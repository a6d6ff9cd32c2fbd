/*
 * Takes a Word file to the point where its text, pictures and formatting are registered in the
 * WordDocument. A guess at the version chooses between plain files, whose whole content serves as
 * every stream, and compound files, whose streams are opened first. Both ways then read the exact
 * version from the header and hand on a WordSource that bundles streams, header and version. From
 * there the order is the same: refuse variants that can't be handled, locate the text, and read
 * properties and notes last. Text that can't be located ends the setup, while pictures that can't
 * be located are only reported.
 */
#include "worddoc/document_setup.h"

#include <numeric>

#include "worddoc/formatting/property_readers.h"
#include "worddoc/storage/compound_file.h"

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
// The lengths of the text kinds are consecutive 32-bit values from this offset on, or from 76 in
// Word 97. The third length is thus at 52 + 8 = 60, or at 76 + 8 = 84.
constexpr uint32_t kTextLengthsField = 52;
constexpr uint32_t kTextLengthsField8 = 76;
constexpr uint16_t kTwoByteIdentifiers[] = {0xA697, 0xA699, 0x8098, 0x8099}; // the East Asian editions of Word 6 and 7

constexpr uint32_t kFlagsField = 10;
enum HeaderFlag : uint16_t { FastSaved = 0x0004, HasPictures = 0x0008, Encrypted = 0x0100, UsesTable1 = 0x0200 };

constexpr char kEncrypted[] = "Encrypted documents are not supported";
constexpr char kNoText[] = "I can't find the text of this document";

// Hands the reason back unchanged, so that a caller can report the message and leave in one
// statement.
WordResult refuse(WordResult reason, const char* message)
{
    wordErrorMessage("%s", message);
    return reason;
}

bool hasFlag(WordBytes header, HeaderFlag flag)
{
    return header.u16(kFlagsField) & flag;
}

WordTextLengths textLengths(const WordSource& source)
{
    // Word 1 and 2 store only five lengths. The entries that are not read stay zero, so sums over
    // the whole array hold for every version.
    const uint32_t field = source.version == Word97 ? kTextLengthsField8 : kTextLengthsField;
    WordTextLengths lengths{};
    for (size_t i = 0; i < (source.version >= Word6 ? kWordTextKindCount : kWinWord12TextKinds); ++i)
        lengths[i] = source.header.u32(field + 4 * i);
    return lengths;
}

uint64_t totalTextLength(const WordSource& source)
{
    const WordTextLengths lengths = textLengths(source);
    // The start value makes the sum 64 bits wide. Two damaged lengths of 0x80000000 would add up
    // to 0 in 32 bits and pass for an empty text.
    return std::accumulate(lengths.begin(), lengths.end(), uint64_t(0));
}

// Of a file that was cut off, the text that is left.
bool addPlainText(WordDocument& document, const WordStream& file, uint32_t start, uint64_t end)
{
    // With a start of 128, an end of 5000 and a file of 3000 bytes, the block gets 3000 - 128 =
    // 2872 bytes. If the end is not behind the start, the length is 0, because the unsigned
    // subtraction would wrap.
    end = std::min<uint64_t>(end, file.size());
    return wordAddTextBlock(document, {start, start, end > start ? uint32_t(end - start) : 0});
}

WordResult readFormatting(WordDocument& document, const WordSource& source)
{
    wordReadProperties(document, source);
    wordReadNotes(document, source);
    return WordResult::Converted;
}

// -- plain files ------------------------------------------------------------------------------------------------------

WordResult wordInitDosDocument(WordDocument& document, const WordSource& source)
{
    if (source.version != WordDos)
        return refuse(WordResult::Damaged, "This file is not from 'Word for DOS'.");
    if (source.header.u8(kDosFlagsField) & kDosAutosave)
        return refuse(WordResult::UnsupportedVariant, "Word for DOS: autosave documents are not supported");
    // The header gives the end of the text as a position in the file, not as a length.
    if (!addPlainText(document, source.document, source.textStart(), source.header.u32(kDosTextEndField)))
        return WordResult::Damaged;
    return readFormatting(document, source);
}

WordResult wordInitMacDocument(WordDocument& document, const WordSource& source)
{
    if (source.version != WordMac4 && source.version != WordMac5)
        return refuse(WordResult::Damaged, "This file is not from ''Mac Word 4 or 5'.");
    if (source.header.u8(kFlagsField) & kMacFastSaved)
        return refuse(WordResult::UnsupportedVariant, "MacWord: fast saved documents are not supported yet");
    // Mac files store their numbers with the high byte first, and this header names both ends of
    // the text.
    if (!addPlainText(document, source.document, source.header.u32BigEndian(kMacTextStartField),
                      source.header.u32BigEndian(kMacTextEndField)))
        return WordResult::Damaged;
    return readFormatting(document, source);
}

WordResult wordInitWinWord12Document(WordDocument& document, const WordSource& source)
{
    if (source.version != Word1 && source.version != Word2)
        return refuse(WordResult::Damaged, "This file is not from ''Win Word 1 or 2'.");
    if (hasFlag(source.header, FastSaved))
        return refuse(WordResult::UnsupportedVariant, "Word2: fast saved documents are not supported yet");
    if (hasFlag(source.header, Encrypted))
        return refuse(WordResult::Encrypted, kEncrypted);
    // There is no end field here: the end is the start plus the lengths of all text kinds.
    if (!addPlainText(document, source.document, source.textStart(), source.textStart() + totalTextLength(source)))
        return refuse(WordResult::Damaged, kNoText);
    wordSplitTextKinds(document, textLengths(source));
    return readFormatting(document, source);
}

// Document, tables and data are the same stream here, so every position in the header counts from
// the start of the file. The set-up function gets the version found in the header, which can be
// more exact than the guess that led here.
WordResult initPlainFile(WordDocument& document, uint32_t size, uint32_t headerSize,
                         WordResult (*setUp)(WordDocument&, const WordSource&))
{
    const WordStream stream = WordStream::wholeFile(document.file, size);
    const auto header = stream.readTable(0, headerSize);
    if (!header)
        return WordResult::Damaged;
    document.origin = wordVersionFromHeader(*header);
    return setUp(document, {stream, stream, stream, *header, document.origin.version});
}

// -- compound files ---------------------------------------------------------------------------------------------------

bool locateText(WordDocument& document, const WordSource& source)
{
    // Word 97 goes through the piece table whether or not the file was fast saved. Word 6 and 7
    // need it only for fast saved files, and otherwise have their text in one run from
    // textStart().
    if (source.version == Word97)
        return wordReadPieceTable8(document, source);
    const bool twoByte = std::ranges::count(kTwoByteIdentifiers, source.header.u16(0)) > 0;
    if (hasFlag(source.header, FastSaved))
        return wordReadPieceTable6(document, source, twoByte);
    return wordAddTextChain(document, source.document, source.textStart(), totalTextLength(source), twoByte, 0);
}

bool locatePictures(WordData& data, const WordSource& source)
{
    // Word 97 has a data stream of its own, which is taken whole. Earlier versions keep this data
    // in the document stream, so everything from the start of the text to the end of the stream is
    // registered.
    if (source.version == Word97)
        return wordAddDataChain(data, source.data, 0, source.data.size());
    if (hasFlag(source.header, FastSaved))
        return wordAddFastSavedData(data, source);
    return wordAddDataChain(data, source.document, source.textStart(), source.document.size() - source.textStart());
}

WordResult initStreams(WordDocument& document, const WordSource& source)
{
    if (source.version < Word6)
        return refuse(WordResult::UnsupportedVariant, "This file is from a version of Word before Word 6.");
    if (hasFlag(source.header, Encrypted))
        return refuse(WordResult::Encrypted, kEncrypted);
    if (!locateText(document, source))
        return refuse(WordResult::Damaged, kNoText);
    wordSplitTextKinds(document, textLengths(source));

    // The pictures are looked for only if the header announces them and the options ask for them.
    // A failure costs the pictures but not the document: the data is emptied, so that no partial
    // entries remain, and the conversion goes on.
    if (hasFlag(source.header, HasPictures) && document.options.readPictures &&
        !locatePictures(document.data, source)) {
        document.data = {};
        wordErrorMessage("I can't find the data of this document");
    }
    return readFormatting(document, source);
}

WordResult wordInitOleDocument(WordDocument& document, uint32_t size)
{
    const std::optional<WordCompoundFile> streams = wordOpenCompoundFile(document.file, size);
    if (!streams)
        return WordResult::Damaged;
    if (streams->isProtectedPackage)
        return refuse(WordResult::Encrypted, kEncrypted);
    // Checked before the header is read, so that a short stream gets a message of its own.
    if (streams->document.size() < kOleHeaderSize)
        return refuse(WordResult::Damaged, "I'm afraid the text stream of this file is too small to handle.");
    const auto header = streams->document.readTable(0, kOleHeaderSize);
    if (!header)
        return WordResult::Damaged;

    document.origin = wordVersionFromHeader(*header);
    const WordVersion version = document.origin.version;
    // The flag decides between the two table streams for Word 97 only. Word 6 and 7 have their
    // tables in the document stream, whatever the flag says.
    const WordStream& tableStream = hasFlag(*header, UsesTable1) ? streams->table1 : streams->table0;
    const WordStream& tables = version == Word97 ? tableStream : streams->document;
    return initStreams(document, {streams->document, tables, streams->data, *header, version});
}

} // namespace

WordResult wordInitDocument(WordDocument& document, uint32_t size)
{
    // The guess names a family, not the exact version: the branch for Word2 also accepts Word 1,
    // the one for WordMac5 also Mac Word 4, and the one for Word6 every compound file up to Word
    // 97.
    switch (wordGuessVersion(document.file, size)) {
    case WordDos:
        return initPlainFile(document, size, kDosHeaderSize, wordInitDosDocument);
    case Word2:
        return initPlainFile(document, size, kWinWord12HeaderSize, wordInitWinWord12Document);
    case WordMac5:
        return initPlainFile(document, size, kMacHeaderSize, wordInitMacDocument);
    case Word6:
        return wordInitOleDocument(document, size);
    default:
        return WordResult::Damaged;
    }
}
