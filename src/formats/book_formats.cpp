/*
 * Finds out which format a book has and supplies the functions that read it. Each format is a row
 * of function pointers in a table, and a search takes the first row whose recogniser accepts the
 * stream, so the order of the rows decides. For the formats of text, templates make the recogniser
 * and the importer out of a parser class and a writer class. The caller keeps the row that was
 * found and later calls its import function to fill the document.
 */
#include "formats/book_formats.h"

#include <algorithm>
#include <span>

#include "core/doc_properties.h"
#include "dom/build/html_filter.h"
#include "dom/document.h"
#include "formats/book_contents.h"
#include "formats/book_parts.h"
#include "formats/chm/chm_import.h"
#include "formats/epub/epub_import.h"
#include "formats/office/docx_import.h"
#include "formats/office/fb3_import.h"
#include "formats/office/odt_import.h"
#include "formats/palm/palm_import.h"
#include "formats/rtf/rtf_parser.h"
#include "formats/word/word_import.h"
#include "stream/parser/html_parser.h"
#include "stream/plain_text/text_parser_variants.h"

namespace {

// -- formats of text --------------------------------------------------------------------------------------------------

template <class Parser>
Parser makeParser(const LVStreamRef& stream, LVXMLParserCallback& receiver, bool preformatted)
{
    // Parsers differ in what their constructors take, and the choice is made while compiling: a
    // branch that doesn't fit the parser is never instantiated. The flag for preformatted text is
    // dropped for a parser that can't take it.
    if constexpr (std::is_same_v<Parser, LVXMLParser>)
        return Parser(stream, &receiver, /*allowXhtml=*/false, /*fb2Only=*/true);
    else if constexpr (std::is_constructible_v<Parser, LVStreamRef, LVXMLParserCallback*, bool>)
        return Parser(stream, &receiver, preformatted);
    else
        return Parser(stream, &receiver);
}

template <class Parser, DocFormat format>
DocFormat recogniseBy(const LVStreamRef& stream)
{
    // Detection needs a parser, and a parser needs a receiver, though nothing is to be built yet.
    // This parser is gone afterwards, so parseWith has to detect again with its own.
    LVXMLParserCallback deaf;
    return makeParser<Parser>(stream, deaf, false).detectFormat() ? format : DocFormatNone;
}

template <class Parser, class Writer>
ImportResult parseWith(const BookImport& book)
{
    // Has to be declared before the parser, which holds a pointer to it and so must be destroyed
    // first.
    Writer writer(&book.document, book.headerOnly);
    Parser parser = makeParser<Parser>(book.stream, writer, book.document.docFlag(DOC_FLAG_PREFORMATTED_TEXT));
    parser.setProgressListener(book.progress);
    // Parser and writer work with the same budget here.
    if constexpr (std::is_same_v<Parser, LVRtfParser>)
        parser.setBudget(writer.budget());
    if (!parser.detectFormat() || !parser.parseDocument()) // the detection selects the encoding
        return ImportResult::Damaged;

    if constexpr (std::is_base_of_v<LVTextParser, Parser>) {
        const TocEntry& toc = *book.document.toc();
        // No entries, or a single one without children, is no useful table of contents, so the
        // titles are listed instead. A single entry that has children is kept.
        if (toc.childCount() == 0 || (toc.childCount() == 1 && toc.childAt(0)->childCount() == 0))
            listAllTitles(book.document);
    }
    return ImportResult::Done;
}

template <class Parser, class Writer, DocFormat format>
constexpr BookFormat kParsed = {recogniseBy<Parser, format>, nullptr, parseWith<Parser, Writer>};

// -- all formats, in the order in which they are asked ----------------------------------------------------------------

constexpr BookFormat kPackedFormats[] = {
    {recogniseEpubBook, openEpubParts, importEpubBook}, {recogniseFb3Book, openBookParts, importFb3Book},
    {recogniseDocxBook, openBookParts, importDocxBook}, {recogniseOdtBook, openBookParts, importOdtBook},
    {recogniseChmBook, openChmParts, importChmBook},    {recognisePalmBook, openPalmParts, importPalmBook},
    {recogniseWordBook, nullptr, importWordBook},
};

// The first to accept wins, so plain text comes after the formats with marks of their own.
constexpr BookFormat kTextFormats[] = {
    kParsed<LVXMLParser, ldomDocumentWriter, DocFormatFb2>,
    kParsed<LVRtfParser, ldomDocumentWriter, DocFormatRtf>,
    kParsed<LVHTMLParser, ldomDocumentWriterFilter, DocFormatHtml>,
    kParsed<LVTextBookmarkParser, ldomDocumentWriter, DocFormatBookmarks>,
    kParsed<LVTextParser, ldomDocumentWriterFilter, DocFormatText>,
};

// A table of its own, so that findTextFormat can ask about the file's name before it is tried.
constexpr BookFormat kLastResort[] = {kParsed<LVTextRobustParser, ldomDocumentWriterFilter, DocFormatText>};

constexpr const Char8* kPackedExtensions[] = {".epub", ".fb3", ".doc", ".docx", ".odt",
                                              ".chm",  ".pdb", ".prc", ".mobi"};
constexpr const Char8* kTextExtensions[] = {".fb2", ".html", ".htm", ".xhtml", ".txt", ".tcr", ".pml", ".rtf"};

bool hasExtension(String32 name, std::span<const Char8* const> extensions)
{
    // The name is a copy, so the caller's stays as it is. The extensions in the lists must be in
    // lower case, or they would never match.
    name.toLowerCase();
    return std::ranges::any_of(extensions, [&](const Char8* extension) { return name.endsWithAscii(extension); });
}

FoundFormat findAmong(std::span<const BookFormat> formats, const LVStreamRef& stream)
{
    for (const BookFormat& format : formats) {
        // This rewinding serves the first format; the one after the recogniser serves the next
        // format and the caller.
        stream->MoveTo(0);
        const DocFormat id = format.recognise(stream);
        stream->MoveTo(0);
        if (id != DocFormatNone)
            return {&format, id};
    }
    return {};
}

} // namespace

FoundFormat findPackedFormat(const LVStreamRef& stream)
{
    return findAmong(kPackedFormats, stream);
}

FoundFormat findTextFormat(const LVStreamRef& stream, const String32& fileName)
{
    FoundFormat found = findAmong(kTextFormats, stream);
    // The name counts only here: an RTF text named "a.doc" has already been found by its content,
    // while an unrecognised "a.doc" ends with no reader.
    if (!found.reader && !hasExtension(fileName, kPackedExtensions))
        found = findAmong(kLastResort, stream);
    return found;
}

bool isBookFileName(const String32& name)
{
    return hasExtension(name, kPackedExtensions) || hasExtension(name, kTextExtensions);
}
