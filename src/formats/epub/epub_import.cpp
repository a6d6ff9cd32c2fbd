/*
 * Recognises EPUB archives, opens them and feeds their text into the document. The import takes
 * the package from the document's container, writes the metadata, loads the fonts and then sends
 * the spine, part by part, through one writer and one joined book. Each part arrives as parser
 * events, whatever its kind: markup is parsed, while a picture or an SVG file becomes a small page
 * of image tags. The contents come last, since their links are looked up in the joined text.
 */
#include "formats/epub/epub_import.h"

#include <algorithm>

#include "core/paths.h"
#include "core/text/string_convert.h"
#include "dom/build/document_writer.h"
#include "dom/document.h"
#include "formats/element_reader.h"
#include "formats/epub/epub_contents.h"
#include "formats/epub/epub_encryption.h"
#include "formats/joined_book.h"
#include "stream/parser/html_parser.h"
#include "stream/parser/text_loading.h"
#include "stream/plain_text/tag_writer.h"
#include "stream/zip/zip_archive.h"
#include "style/css/font_face_rules.h"

namespace {

constexpr std::string_view kMimeType = "application/epub+zip";

// A book made by the rules begins with its type, unpacked, so that nobody needs to read the archive's directory.
bool beginsWithMimeType(const LVStreamRef& stream)
{
    constexpr uint32_t kFirstNameOffset = 30;
    // The name of the first file starts at byte 30 and its content follows directly, so 30 + 8 +
    // 20 = 58 bytes are enough. An archive with an extra field in between fails here and is told
    // by its directory in recogniseEpubBook().
    const std::string expected = std::string("mimetype").append(kMimeType);
    const std::string start = readStreamBytes(stream, kFirstNameOffset + uint32_t(expected.size()));
    return start.starts_with("PK\3\4") && start.ends_with(expected);
}

class SvgImageReader : public ElementReader {
public:
    std::vector<String32> images;

private:
    void startElement(std::u32string_view name) override
    {
        if (name == U"image")
            images.push_back(attribute(U"href"));
    }
};

void writePictures(std::span<const String32> sources, LVXMLParserCallback& part)
{
    TagWriter tags(part);
    part.OnParseStart(nullptr);
    tags.open(U"body");
    for (const String32& source : sources) {
        tags.openWith(U"div", U"style", U"text-align: center");
        tags.emptyWith(U"img", U"src", source);
        tags.close(U"div");
    }
    tags.close(U"body");
    part.OnParseEnd();
}

void parseMarkup(const LVStreamRef& stream, LVXMLParserCallback& part)
{
    // The XML parser has the first try. A part that it doesn't recognise, or in which it sees no
    // body, goes through the loose HTML parser.
    if (LVXMLParser xml(stream, &part, /*allowXhtml=*/true, /*fb2Only=*/false); xml.detectFormat()) {
        xml.parseDocument();
        if (xml.isBodySeen())
            return;
    }
    LooseHtmlPage page(part);
    LVHTMLParser html(stream, &page);
    html.detectFormat(); // for the encoding
    html.parseDocument();
}

void importPart(LVContainer& parts, const EpubItem& item, LVXMLParserCallback& part)
{
    if (item.isPicture()) {
        // The page made for a picture stands at the picture's own path, so the bare file name is
        // the right relative link. The stream is opened just to see that the picture is there; a
        // missing one leaves the part without content.
        const String32 name = LVPathFileName(item.path);
        if (parts.OpenItemStream(item.path, OpenRead))
            writePictures({&name, 1}, part);
        return;
    }
    const LVStreamRef stream = openPartForParsing(parts, item.path);
    if (!stream)
        return;
    if (item.isSvg()) {
        SvgImageReader svg;
        svg.readXml(stream, 4 * ElementReader::kMaxListSize); // it may hold its pictures
        writePictures(svg.images, part);
    } else {
        parseMarkup(stream, part);
    }
}

void importFonts(const EpubPackage& package, ldomDocument& document)
{
    for (const String32& path : package.styleSheets) {
        const String32 text = loadStreamText(openPartForParsing(*document.container(), path));
        addFontFaces(string32ToUtf8(text), LVPathDirectoryPart(path, false), document.embeddedFonts());
    }
    document.loadEmbeddedFontFaces();
}

ImportResult importText(const BookImport& book, const EpubPackage& package)
{
    std::vector<String32> paths;
    // Empty paths are kept, so that an index means the same item in `paths` and in the spine.
    for (const EpubSpineItem& item : package.spine)
        paths.push_back(item.path);

    ldomDocumentWriter writer(&book.document);
    JoinedBook joined(book, writer, paths);
    for (size_t i = 0; i < paths.size(); ++i) {
        // An item with an empty path, or one for which beginPart() gives no receiver, is passed
        // over, and the rest of the book is still read.
        if (LVXMLParserCallback* part = paths[i].isEmpty() ? nullptr : joined.beginPart(i, package.spine[i].isLinear))
            importPart(*book.document.container(), package.spine[i], *part);
    }
    if (!joined.finish())
        return ImportResult::Damaged;
    importEpubContents(package, joined, book.document);
    return ImportResult::Done;
}

void writeProtectionNotice(const String32& title, ldomDocument& document)
{
    ldomDocumentWriter writer(&document);
    TagWriter tags(writer);
    writer.OnParseStart(nullptr);
    tags.open(U"body");
    tags.element(U"h1", title.view());
    tags.element(U"p", U"This book is protected, and its text cannot be shown.");
    tags.close(U"body");
}

} // namespace

DocFormat recogniseEpubBook(const LVStreamRef& stream)
{
    if (beginsWithMimeType(stream))
        return DocFormatEpub;
    // For other archives the directory has to be read; then either the right type or the presence
    // of the container file is enough.
    const LVContainerRef parts = openBookParts(stream);
    const bool isEpub =
        parts && (readMimeType(*parts) == kMimeType || parts->OpenItemStream(kEpubContainerFile, OpenRead));
    return isEpub ? DocFormatEpub : DocFormatNone;
}

LVContainerRef openEpubParts(const LVStreamRef& stream)
{
    const LVContainerRef archive = LVOpenArchiveFromStream(stream);
    return archive ? new EpubParts(archive) : nullptr;
}

ImportResult importEpubBook(const BookImport& book)
{
    // The package comes from the container that openEpubParts() made; with a container of another
    // class the import ends as damaged.
    auto* parts = dynamic_cast<EpubParts*>(book.document.container().get());
    const EpubPackage* package = parts ? parts->package() : nullptr;
    if (!package)
        return ImportResult::Damaged;
    package->metadata.writeTo(book.document);
    // The metadata is written by now, so a caller that wants just the header gets it without any
    // text or fonts being read.
    if (book.headerOnly)
        return ImportResult::Done;

    // One protected item in the spine is enough to show the notice instead of the whole book;
    // protected files outside the spine don't count here.
    if (std::ranges::any_of(package->spine, [parts](const EpubItem& item) { return parts->isProtected(item.path); })) {
        writeProtectionNotice(package->metadata.title, book.document);
        return ImportResult::Done;
    }
    importFonts(*package, book.document); // before the text, which is styled while it is read
    return importText(book, *package);
}
