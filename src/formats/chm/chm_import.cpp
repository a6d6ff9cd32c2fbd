/*
 * Turns a CHM book into one document. importChmBook() first reads the description, which gives the
 * metadata, a fallback encoding and the names of the contents file and the first page. Then it
 * parses the contents and resolves their links through PageOrder, which settles the order of the
 * pages at the same time. Only after that are the pages parsed, one after the other, into the
 * joined book, and the contents are added last. Parts are known by lower-case paths, so links are
 * brought to that form too.
 */
#include "formats/chm/chm_import.h"

#include <set>

#include "core/paths.h"
#include "core/text/text_tools.h"
#include "dom/build/html_filter.h"
#include "dom/document.h"
#include "formats/book_metadata.h"
#include "formats/book_parts.h"
#include "formats/chm/chm_container.h"
#include "formats/chm/chm_directory.h"
#include "formats/element_reader.h"
#include "formats/joined_book.h"
#include "stream/encoding/language_ids.h"
#include "stream/parser/html_parser.h"

namespace {

// -- "#SYSTEM" --------------------------------------------------------------------------------------------------------

struct ChmDescription {
    BookMetadata metadata;
    String32 encoding; // of what names none; empty when the book has no language
    String32 contentsFile;
    String32 firstPage;
};

// A code page of 1251 gives "cp1251". A decoder made just for the test tells whether the name is
// known; if not, cp1252 stands in.
String32 encodingOfLanguage(int languageId)
{
    const String32 name = U"cp" + String32::fromInt(langIdToCodePage(languageId));
    return TextDecoder().select(name.data()) ? name : U"cp1252";
}

String32 decode(std::string_view bytes, const String32& encoding)
{
    constexpr size_t kMaxLength = 1000;
    TextDecoder decoder;
    decoder.select(encoding.isEmpty() ? U"cp1252" : encoding.data());
    bytes = bytes.substr(0, kMaxLength);
    // The buffer starts as zeros and the result ends at the first one, so neither the unused room
    // nor what follows a terminator in the record gets into the text.
    std::u32string text(bytes.size() + 2, 0);
    decoder.decode(reinterpret_cast<const uint8_t*>(bytes.data()), int(bytes.size()), text.data(), int(text.size()));
    return text.c_str();
}

// From byte 4 on, records of a code, a length and the data.
ChmDescription readDescription(LVContainer& parts)
{
    enum Code { ContentsFile = 0, FirstPage = 2, Title = 3, Language = 4 };
    constexpr uint32_t kMaxSize = 1024 * 1024;
    const std::string file = readStreamBytes(parts.OpenItemStream(U"/#SYSTEM", OpenRead), kMaxSize);
    std::map<uint64_t, std::string_view> records;
    // A record takes 4 bytes and its data: one at 4 with 6 bytes of data puts the next at 14. The
    // condition guarantees a whole record header, so substr() can't throw, and data cut off by the
    // end of the file are taken as far as they go.
    for (size_t offset = 4; offset + 4 <= file.size();) {
        const auto length = size_t(littleEndianAt(file, offset + 2, 2));
        // The first record of a code wins. The views point into `file`, which must live as long as
        // they are used.
        records.emplace(littleEndianAt(file, offset, 2), std::string_view(file).substr(offset + 4, length));
        offset += 4 + length;
    }

    ChmDescription description;
    // The language comes first because the texts below need its encoding. A missing record is an
    // empty view, which reads as 0 and leaves the encoding empty.
    if (const auto languageId = int(littleEndianAt(records[Language], 0, 2))) {
        description.encoding = encodingOfLanguage(languageId);
        if (const Char8* code = langIdToLanguageCode(languageId))
            description.metadata.language = String32(code);
    }
    description.metadata.title = decode(records[Title], description.encoding);
    description.contentsFile = chmPathOf(decode(records[ContentsFile], description.encoding));
    description.firstPage = chmPathOf(decode(records[FirstPage], description.encoding));
    return description;
}

// A missing file is like an empty one: the receiver hears nothing.
void parseHtml(const LVStreamRef& stream, const String32& encoding, LVXMLParserCallback& receiver)
{
    if (!stream)
        return;
    LVHTMLParser parser(stream, &receiver);
    // The book's encoding is set before the format is detected, so that it is only the default and
    // a page can still name its own.
    if (!encoding.isEmpty())
        parser.selectEncoding(encoding.data());
    parser.detectFormat(); // for the encoding that the page itself names
    parser.parseDocument();
}

// -- links ------------------------------------------------------------------------------------------------------------

// The file in lower case, as the parts are known, and without the book's own name: "ms-its:book.chm::/page.htm".
String32 plainLink(const String32& link)
{
    // A link out of the book stays as it is, since the case of its path may count.
    if (link.findAscii("://") >= 0)
        return link;
    const int bookEnd = link.findAscii("::");
    const String32 local = bookEnd < 0 ? link : link.substr(bookEnd + 2);
    // Without a "#" the whole link is the file. The fragment keeps its case:
    // "book.chm::/Page.htm#Top" becomes "/page.htm#Top".
    const int fileLength = int(std::min(local.view().find('#'), local.view().size()));
    String32 file = local.substr(0, fileLength);
    file.toLowerCase();
    return file + local.substr(fileLength);
}

// Passes a page on with its links in the form that PageOrder gives the paths, so that both can be
// matched.
class ChmPage : public LooseHtmlPage {
public:
    using LooseHtmlPage::LooseHtmlPage;

    void OnTagAttribute(const Char32* prefix, const Char32* name, const Char32* value) override
    {
        const bool isLink = std::u32string_view(name) == U"href";
        // The string from plainLink() lives until the call has returned, so its data may be passed
        // on.
        LooseHtmlPage::OnTagAttribute(prefix, name, isLink ? plainLink(value).data() : value);
    }
};

// -- contents ---------------------------------------------------------------------------------------------------------

// <ul> <li> <object type="text/sitemap"> <param name="Name" value="title"> <param name="Local" value="link"> ...
class SitemapReader : public ElementReader {
public:
    std::vector<ContentsEntry> entries;

private:
    // Each object opens an entry at the current depth, and the parameters after it fill the latest
    // entry. An object inside two open lists gets depth 2, one before any list 0.
    void startElement(std::u32string_view name) override
    {
        if (name == U"ul")
            ++_depth;
        else if (name == U"object")
            entries.push_back({{}, {}, _depth});
        else if (name == U"param" && !entries.empty())
            readParameter(entries.back());
    }

    void endElement(std::u32string_view name) override
    {
        if (name == U"ul")
            --_depth;
        else if (name == U"object" && !entries.empty() && entries.back().title.isEmpty())
            entries.pop_back(); // it describes the list itself
    }

    void readParameter(ContentsEntry& entry) const
    {
        String32 name = attribute(U"name");
        name.toLowerCase();
        // Only the first title and the first link of an entry count; later parameters of the same
        // name don't replace them.
        if (name == "name" && entry.title.isEmpty())
            entry.title = attribute(U"value");
        else if (name == "local" && entry.link.isEmpty())
            entry.link = plainLink(attribute(U"value"));
    }

    int _depth = 0;
};

// The file that the description names is taken if it exists. Otherwise the largest ".hhc" is, and
// the first of equally large ones.
String32 findContentsFile(LVContainer& parts, const String32& named)
{
    if (parts.OpenItemStream(named, OpenRead))
        return named;
    const LVContainerItemInfo* largest = nullptr;
    for (int i = 0; i < parts.GetItemCount(); ++i) {
        const LVContainerItemInfo* item = parts.GetItemInfo(i);
        // The container lists its names in lower case, so this finds ".HHC" as well.
        if (String32(item->GetItemName()).endsWithAscii(".hhc") &&
            (!largest || item->GetItemSize() > largest->GetItemSize()))
            largest = item;
    }
    return largest ? largest->GetItemName() : nullptr;
}

// The pages in their order, each once.
class PageOrder {
public:
    explicit PageOrder(LVContainer& parts) : _parts(parts) {}

    bool add(const String32& path) // false when the book has no such page
    {
        if (!_parts.OpenItemStream(path, OpenRead))
            return false;
        // A page that is already known keeps its earlier place, and the answer is still true: the
        // caller wants to know whether it exists.
        if (_known.insert(path).second)
            paths.push_back(path);
        return true;
    }

    // Gives the link from the book's root, which is where most links start, even those of a list in a folder.
    String32 addLinked(const String32& link, const String32& listPath)
    {
        const int fileLength = int(std::min(link.view().find('#'), link.view().size()));
        const String32 file = link.substr(0, fileLength);
        // For "a%20b.htm" in the list "/toc/list.hhc" the order is "/a%20b.htm", "/a b.htm", then
        // the same two names in "/toc". The name as written goes first, because a file's name may
        // really contain a "%".
        for (const String32& folder : {String32(U"/"), LVPathDirectoryPart(listPath, false)}) {
            for (const String32& name : {file, percentDecode(file)}) {
                // The kind is checked before add(), which would otherwise take a picture into the
                // pages.
                if (const String32 path = chmPathOf(LVJoinRelativePath(folder, name)); isText(path) && add(path))
                    return path + link.substr(fileLength);
            }
        }
        // The entry then has no link, but the caller keeps it with its title.
        return {};
    }

    // Pages that no contents entry leads to follow at the end, in the order of the container.
    void addRemaining()
    {
        for (int i = 0; i < _parts.GetItemCount(); ++i) {
            const String32 path = _parts.GetItemInfo(i)->GetItemName();
            if (path.endsWithAscii(".htm") || path.endsWithAscii(".html"))
                add(path);
        }
    }

    std::vector<String32> paths;

private:
    // Contents also point to pictures and downloads.
    static bool isText(const String32& path)
    {
        // "htm" may be anywhere in the file's name, which also admits ".xhtml" and ".shtml". A
        // name without a dot counts as text too.
        return LVPathFileName(path).findAscii("htm") >= 0 || path.endsWithAscii(".txt") || path.endsWithAscii(".xml") ||
               path.endsWithAscii(".php") || path.endsWithAscii(".asp") || LVPathFileName(path).findChar('.') < 0;
    }

    LVContainer& _parts;
    std::set<String32> _known;
};

} // namespace

// Looks only at the signature and the version, so a book can be recognised here and still be
// refused by ChmContainer::open(). A stream of fewer than 8 bytes gives version 0 and is no CHM.
DocFormat recogniseChmBook(const LVStreamRef& stream)
{
    const std::string start = readStreamBytes(stream, 8);
    const uint64_t version = littleEndianAt(start, 4, 4);
    return start.starts_with("ITSF") && (version == 2 || version == 3) ? DocFormatChm : DocFormatNone;
}

LVContainerRef openChmParts(const LVStreamRef& stream)
{
    return ChmContainer::open(stream);
}

ImportResult importChmBook(const BookImport& book)
{
    if (!book.document.container())
        return ImportResult::Damaged;
    LVContainer& parts = *book.document.container();
    const ChmDescription description = readDescription(parts);
    description.metadata.writeTo(book.document);
    // The metadata are written by now, and no page has to be parsed for them.
    if (book.headerOnly)
        return ImportResult::Done;

    const String32 contentsFile = findContentsFile(parts, description.contentsFile);
    SitemapReader contents;
    parseHtml(parts.OpenItemStream(contentsFile, OpenRead), description.encoding, contents);
    PageOrder pages(parts);
    // This replaces the links in place and adds the pages in the order of the contents, so it has
    // to come before the two calls below.
    for (ContentsEntry& entry : contents.entries)
        entry.link = pages.addLinked(entry.link, contentsFile);
    // If the contents list the first page, it stays where they put it; otherwise it comes after
    // their pages.
    pages.add(description.firstPage);
    pages.addRemaining();

    ldomDocumentWriterFilter writer(&book.document);
    // The list of paths must be complete here, as a part's number is its index in it.
    JoinedBook joined(book, writer, pages.paths);
    for (size_t i = 0; i < pages.paths.size(); ++i) {
        LVXMLParserCallback* part = joined.beginPart(i);
        if (!part) // the book is too large, and has ended
            break;
        ChmPage page(*part);
        parseHtml(openPartForParsing(parts, pages.paths[i]), description.encoding, page);
    }
    if (!joined.finish())
        return ImportResult::Damaged;
    joined.addContents(contentsFile, contents.entries);
    // Without a usable contents file, the parts themselves have to supply the table of contents.
    if (book.document.toc()->childCount() == 0)
        joined.addContentsOfParts();
    return ImportResult::Done;
}
