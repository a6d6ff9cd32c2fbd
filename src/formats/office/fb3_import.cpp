/*
 * Imports FB3 books by renaming their elements to those of FictionBook and passing them straight
 * on to the document writer. The description is read first, because title and cover belong in the
 * head, which is written before the body. BodyReader keeps a stack of the names it has written, so
 * each element is closed by the name it was opened with. The writer is ended last, even when only
 * the header is wanted.
 */
#include "formats/office/fb3_import.h"

#include "dom/build/document_writer.h"
#include "dom/document.h"
#include "formats/book_metadata.h"
#include "formats/book_parts.h"
#include "formats/element_reader.h"
#include "formats/fiction_book_builder.h"
#include "formats/opc_package.h"
#include "stream/plain_text/tag_writer.h"

namespace {

using Name = std::u32string_view;

constexpr Char32 kBodyType[] = U"application/fb3-body+xml";
constexpr Char32 kDescriptionType[] = U"application/fb3-description+xml";
constexpr size_t kMaxNesting = 200;

class DescriptionReader : public ElementReader {
public:
    BookMetadata metadata;

private:
    void startElement(Name name) override
    {
        // Counts the open elements. The root comes at 0 and its children at 1, so after this line
        // a child of the root is at depth 2.
        if (_depth++ == 1)
            _topic = String32(name.data(), int(name.size()));
        // Stays until the next subject, as the name follows in a `main` further down.
        if (name == U"subject")
            _isAuthor = attribute(U"link") == U"author";
        // Only the outermost sequence gives the number; likewise endElement keeps only the first
        // name it meets.
        if (name == U"sequence" && _depth == 2)
            metadata.seriesNumber = attribute(U"number");
        if (name == U"main" || _depth == 2)
            gatherText();
    }

    void endElement(Name name) override
    {
        // Lowered before the tests, so a child of the root is at depth 1 here, not 2 as in
        // startElement.
        --_depth;
        if (name == U"main" && _topic == U"title")
            metadata.title = takeText();
        else if (name == U"main" && _topic == U"sequence" && metadata.seriesName.isEmpty())
            metadata.seriesName = takeText();
        else if (name == U"main" && _topic == U"fb3-relations" && _isAuthor)
            metadata.addAuthor(takeText());
        else if (name == U"lang" && _depth == 1)
            metadata.language = takeText();
        else if (name == U"annotation" && _depth == 1)
            metadata.description = takeText();
    }

    int _depth = 0;
    String32 _topic; // the open child of the root
    bool _isAuthor = false;
};

struct Twin {
    Name name;
    Name parent; // empty: anywhere
    const Char32* twin;
};

constexpr Twin kTwins[] = {
    {U"fb3-body", U"", U"body"},   {U"em", U"", U"emphasis"},
    {U"blockquote", U"", U"cite"}, {U"subscription", U"", U"text-author"},
    {U"p", U"stanza", U"v"},       {U"title", U"table", U"caption"},
    {U"img", U"", U"image"},       {U"note", U"", U"a"},
    {U"notes", U"", U"body"},      {U"notebody", U"", U"section"},
};

class BodyReader : public ElementReader {
public:
    BodyReader(PackagePart part, LVXMLParserCallback& writer) : _part(std::move(part)), _writer(writer) {}

    void read() { readXml(_part.openContent(), BookBudget::kBytes); }

private:
    void startElement(Name name) override;
    void endElement(Name name) override;
    void characters(Name text) override { TagWriter(_writer).text(text, _writer.getCallbackFlags()); }

    String32 twinOf(Name name) const;
    void writeAttributes(Name name);
    void closeElement();

    PackagePart _part;
    LVXMLParserCallback& _writer;
    std::vector<String32> _open; // by the names they were given
};

// The first row that fits decides, and a name without one is kept. Parents are compared by their
// new names, as `_open` holds those: a `p` directly in a `stanza` becomes `v`, elsewhere it stays
// `p`.
String32 BodyReader::twinOf(Name name) const
{
    for (const Twin& row : kTwins) {
        if (row.name == name && (row.parent.empty() || (!_open.empty() && _open.back().view() == row.parent)))
            return row.twin;
    }
    return {name.data(), int(name.size())};
}

void BodyReader::startElement(Name name)
{
    // An element nested too deeply is left out with all its content, before anything is written or
    // pushed for it.
    if (name.starts_with('?') || _open.size() == kMaxNesting)
        return skipElement();
    // The notes stand at the end of the body, and become a body beside it.
    while (name == U"notes" && !_open.empty())
        closeElement();
    // twinOf looks at the last open element as the parent, so it has to run before the new one is
    // pushed.
    _open.push_back(twinOf(name));
    _writer.OnTagOpen(U"", _open.back().data());
    writeAttributes(name);
    _writer.OnTagBody();
}

void BodyReader::writeAttributes(Name name)
{
    // Leaves out attributes that are missing or empty.
    const auto write = [this](const Char32* attributeName, const String32& value) {
        if (!value.isEmpty())
            _writer.OnTagAttribute(U"", attributeName, value.data());
    };
    for (const Char32* kept : {U"id", U"colspan", U"rowspan", U"align", U"valign"})
        write(kept, attribute(kept));

    // The name marks this second body as the one that holds the notes.
    if (name == U"notes") {
        write(U"name", U"notes");
    } else if (name == U"note") {
        write(U"type", U"note");
        // The reference gives the bare id of a note: `n1` becomes `#n1`, which leads to the `id`
        // kept on the note's section.
        write(U"href", String32(U"#") + attribute(U"href"));
    } else if (name == U"img" && !attribute(U"src").isEmpty()) {
        // `src` is the id of a relation, not a path, and has to be looked up in the body's own
        // part.
        write(U"href", _part.targetForRelation(U"image", attribute(U"src")));
    } else {
        write(U"href", attribute(U"href"));
    }
}

void BodyReader::endElement(Name)
{
    // `notes` has already closed the body around it, so the body's own end tag finds the stack
    // empty and must do nothing.
    if (!_open.empty())
        closeElement();
}

void BodyReader::closeElement()
{
    TagWriter(_writer).close(_open.back().data());
    _open.pop_back();
}

} // namespace

DocFormat recogniseFb3Book(const LVStreamRef& stream)
{
    return PackageReader(openBookParts(stream)).partNameForContentType(kBodyType).isEmpty() ? DocFormatNone
                                                                                            : DocFormatFb3;
}

ImportResult importFb3Book(const BookImport& book)
{
    PackageReader package(book.document.container());
    const String32 bodyName = package.partNameForContentType(kBodyType);
    if (!package.hasPart(bodyName))
        return ImportResult::Damaged;

    DescriptionReader description;
    description.readXml(package.makePart(package.partNameForContentType(kDescriptionType)).openContent());
    BookMetadata& metadata = description.metadata;
    // The cover is named by a relation of the package, not by the description, so it is added
    // before the metadata is written.
    metadata.coverFile = package.targetForRelation(U"thumbnail");
    metadata.writeTo(book.document);

    ldomDocumentWriter writer(&book.document);
    writeFictionBookHead(writer, metadata.title, metadata.coverFile);
    if (!book.headerOnly)
        BodyReader(package.makePart(bodyName), writer).read();
    writer.OnParseEnd();
    return ImportResult::Done;
}
