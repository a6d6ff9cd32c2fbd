/*
 * Joins the Word reader to a stream on one side and to a document on the other. The wordFile
 * functions give the reader its bytes, and convert runs it with a WordBook that writes into the
 * document. The entry points at the end turn the outcome into what their callers expect.
 */
#include "formats/word/word_import.h"

#include "core/log.h"
#include "dom/build/document_writer.h"
#include "formats/word/word_book.h"
#include "worddoc/word_reader.h"

struct WordFile {
    LVStream& stream;
};

void wordFileRewind(WordFile& file)
{
    file.stream.MoveTo(0);
}

int wordFileGetc(WordFile& file)
{
    return file.stream.GetByte();
}

// MoveTo takes 32 bits, so larger offsets are refused before the cast could cut them. A short read
// is a failure too.
bool wordFileReadAt(std::span<uint8_t> buffer, uint64_t offset, WordFile& file)
{
    return offset <= INT32_MAX && file.stream.MoveTo(uint32_t(offset)) == offset &&
           file.stream.ReadFully(buffer.data(), uint32_t(buffer.size())) == buffer.size();
}

namespace {

const char* guessAboutOtherFormat(WordFile& file)
{
    if (wordIsRtfFile(file))
        return ". It is probably a Rich Text Format file";
    return wordIsWordPerfectFile(file) ? ". It is probably a Word Perfect file" : "";
}

WordResult convert(const LVStreamRef& stream, ldomDocument& document)
{
    WordFile file{*stream};
    if (!isWordBinary(stream)) {
        ZRLog::writeError("not a Word Document%s", guessAboutOtherFormat(file));
        return WordResult::Damaged;
    }
    ldomDocumentWriter writer(&document);
    WordBook book(writer);
    wordOutDocumentBegin(book);
    const WordResult result = wordConvertDocument(file, stream->GetLength(), book);
    // Runs after a failed conversion as well, so that the elements still open are closed.
    wordOutDocumentEnd(book);
    return result;
}

} // namespace

bool isWordBinary(const LVStreamRef& stream)
{
    WordFile file{*stream};
    return wordGuessVersion(file, stream->GetLength()) != WordNone;
}

bool importWordBinary(const LVStreamRef& stream, ldomDocument& document)
{
    // On false the document may already hold the part that was converted before the failure.
    return convert(stream, document) == WordResult::Converted;
}

DocFormat recogniseWordBook(const LVStreamRef& stream)
{
    return isWordBinary(stream) ? DocFormatDoc : DocFormatNone;
}

ImportResult importWordBook(const BookImport& book)
{
    switch (convert(book.stream, book.document)) {
    case WordResult::Converted:
        return ImportResult::Done;
    case WordResult::Encrypted:
        return ImportResult::Protected;
    case WordResult::UnsupportedVariant:
        return ImportResult::UnsupportedVariant;
    default:
        return ImportResult::Damaged;
    }
}
