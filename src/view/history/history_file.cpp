// The history file is XML in UTF-8:
//
//   <reading-history>
//   <book size="N" crc="N"><file/><path/><title/><author/><series/><middle/>
//   <mark kind="0..3" percent="N" shortcut="N" time="N" page="N" corrected="N">
//   <start/><end/><header/><selection/><comment/></mark>
//   </book>
//   </reading-history>
//
// The mark of kind 0 is the last position; its selection is the text there. By that and by the passages in "middle",
// which lie neither at the beginning nor at the end of the book, a corrected edition of it is known. A mark has
// "corrected" when its passage was: see moved_marks.h. Texts stand in elements, since the parser ends an attribute at
// ">"; empty ones are left out, unknown ones passed over. A file without its closing tag was cut off, and is refused.

#include <span>
#include <string>

#include "core/log.h"
#include "core/text/string_convert.h"
#include "stream/parser/text_references.h"
#include "stream/parser/xml_parser.h"
#include "view/history/file_history.h"

namespace {

using Name = std::u32string_view;

// Ties an element name to the member that holds its text. writeTexts and findText share the tables
// below, so a text that is added to a table is both written and read back.
template <class Record>
struct TextElement {
    const char* name;
    String32 Record::*text;
};

// The order is that of the elements in the file. The reader looks them up by name and doesn't
// depend on it.
constexpr TextElement<ZRHistoryEntry> kBookTexts[] = {
    {"file", &ZRHistoryEntry::fileName}, {"path", &ZRHistoryEntry::filePath}, {"title", &ZRHistoryEntry::title},
    {"author", &ZRHistoryEntry::author}, {"series", &ZRHistoryEntry::series}, {"middle", &ZRHistoryEntry::sampleText},
};

constexpr TextElement<ZRHistoryBookmark> kMarkTexts[] = {
    {"start", &ZRHistoryBookmark::startText},     {"end", &ZRHistoryBookmark::endText},
    {"header", &ZRHistoryBookmark::headerText},   {"selection", &ZRHistoryBookmark::selectionText},
    {"comment", &ZRHistoryBookmark::commentText},
};

// -- writing ----------------------------------------------------------------------------------------------------------

template <class Record>
void writeTexts(std::string& xml, const Record& record, std::span<const TextElement<Record>> elements)
{
    for (const auto& [name, text] : elements) {
        if ((record.*text).isEmpty())
            continue;
        xml.append("<").append(name).append(">");
        // A title or a passage may hold "<" or "&", which would be taken for markup when the file
        // is read back.
        xml.append(string32ToUtf8(escapeMarkup(record.*text)).view());
        xml.append("</").append(name).append(">");
    }
}

// The value is 64 bits wide, so a check sum above INT32_MAX, such as 4000000000, is written as a
// positive number and fits when it is cast back to uint32_t.
void writeAttribute(std::string& xml, const char* name, int64_t value)
{
    xml.append(" ").append(name).append("=\"").append(std::to_string(value)).append("\"");
}

void writeMark(std::string& xml, const ZRHistoryBookmark& mark)
{
    xml += "<mark";
    writeAttribute(xml, "kind", int(mark.kind));
    writeAttribute(xml, "percent", mark.percent);
    writeAttribute(xml, "shortcut", mark.shortcut);
    writeAttribute(xml, "time", mark.timestamp);
    writeAttribute(xml, "page", mark.page);
    // Left out when it is 0, which is also the default of a mark that is read without it.
    if (mark.correctedFingerprint != 0)
        writeAttribute(xml, "corrected", mark.correctedFingerprint);
    xml += ">";
    writeTexts<ZRHistoryBookmark>(xml, mark, kMarkTexts);
    xml += "</mark>\n";
}

// The last position is written like the bookmarks. The reader sorts marks by their kind and not by
// their order, so lastPosition must keep the kind LastPosition, or it would come back as a
// bookmark.
void writeBook(std::string& xml, const ZRHistoryEntry& book)
{
    xml += "<book";
    writeAttribute(xml, "size", book.fileSize);
    if (book.checkSum != 0)
        writeAttribute(xml, "crc", book.checkSum);
    xml += ">";
    writeTexts<ZRHistoryEntry>(xml, book, kBookTexts);
    xml += "\n";
    writeMark(xml, book.lastPosition);
    for (const ZRHistoryBookmark* mark : book.bookmarks)
        writeMark(xml, *mark);
    xml += "</book>\n";
}

// -- reading ----------------------------------------------------------------------------------------------------------

template <class Record>
String32* findText(Record& record, std::span<const TextElement<Record>> elements, const String32& name)
{
    for (const TextElement<Record>& element : elements) {
        if (name == element.name)
            return &(record.*element.text);
    }
    // With null, OnTextData drops the text: so unknown elements are passed over.
    return nullptr;
}

// Builds the entries while the parser runs. _book and _mark own the records that are still open,
// and _text points to the member that the current text belongs to. _mark is set only while _book
// is: it is made inside a book, and is gone when the book closes.
class HistoryReader : public LVXMLParserCallback {
public:
    uint32_t getCallbackFlags() const override { return TF_PRE; }
    ldomNode* OnTagOpen(const Char32* prefix, const Char32* name) override;
    void OnTagAttribute(const Char32* prefix, const Char32* name, const Char32* value) override;
    void OnTagClose(const Char32* prefix, const Char32* name, bool selfClosing) override;
    void OnTextData(const Char32* text, int length, uint32_t flags) override;

    LVOwnedPtrList<ZRHistoryEntry> books;
    // Set by the closing tag of the root alone, which tells a whole file from one that was cut off
    // between two books.
    bool isComplete = false;

private:
    void readMarkAttribute(Name name, int64_t value);
    void keepMark();

    String32 _element; // the one opened last
    std::unique_ptr<ZRHistoryEntry> _book;
    std::unique_ptr<ZRHistoryBookmark> _mark;
    // Points into *_book or *_mark, or is null. Each opening and closing tag clears it first, so
    // it doesn't outlive the record that it points into.
    String32* _text = nullptr;
};

// An open mark is asked before the book, so the texts inside a mark can't end up in the book's
// members. A "book" tag begins afresh, and what was left unfinished before it is dropped.
ldomNode* HistoryReader::OnTagOpen(const Char32*, const Char32* name)
{
    _element = name;
    _text = nullptr;
    if (_element == "book") {
        _book = std::make_unique<ZRHistoryEntry>();
        _mark.reset();
    } else if (_book && _element == "mark") {
        _mark = std::make_unique<ZRHistoryBookmark>();
    } else if (_mark) {
        _text = findText<ZRHistoryBookmark>(*_mark, kMarkTexts, _element);
    } else if (_book) {
        _text = findText<ZRHistoryEntry>(*_book, kBookTexts, _element);
    }
    return nullptr;
}

void HistoryReader::OnTagAttribute(const Char32*, const Char32* name, const Char32* value)
{
    int64_t number = 0;
    // A value that is no number is passed over, and the member keeps its default.
    if (!String32(value).parseInt64(number))
        return;
    // _mark stays set while the elements inside it are open. Without the look at _element, an
    // attribute of one of those could change the mark.
    if (_mark && _element == "mark")
        readMarkAttribute(name, number);
    else if (_book && _element == "book" && Name(name) == U"size")
        _book->fileSize = uint32_t(number);
    else if (_book && _element == "book" && Name(name) == U"crc")
        _book->checkSum = uint32_t(number);
}

void HistoryReader::readMarkAttribute(Name name, int64_t value)
{
    // Brings a number into its range: a percent of 12000 becomes 10000, one of -5 becomes 0, and a
    // kind of 7 becomes 3, so that the cast yields one of the named kinds. The time is taken as it
    // is.
    const auto within = [=](int most) { return int32_t(std::clamp<int64_t>(value, 0, most)); };
    if (name == U"kind")
        _mark->kind = BookmarkKind(within(int(BookmarkKind::Correction)));
    else if (name == U"percent")
        _mark->percent = within(kWholeBook);
    else if (name == U"shortcut")
        _mark->shortcut = within(INT32_MAX);
    else if (name == U"time")
        _mark->timestamp = value;
    else if (name == U"page")
        _mark->page = within(INT32_MAX);
    else if (name == U"corrected")
        _mark->correctedFingerprint = uint32_t(value);
}

void HistoryReader::OnTagClose(const Char32*, const Char32* name, bool)
{
    _text = nullptr;
    if (_mark && Name(name) == U"mark") {
        keepMark();
    } else if (_book && Name(name) == U"book") {
        if (_book->title == "Word document") // what all of them were once called
            _book->title.clear();
        // The list takes ownership and _book is null until the next "book" tag, so whatever stands
        // between two books is ignored.
        books.add(_book.release());
        _mark.reset();
    } else if (Name(name) == U"reading-history") {
        isComplete = true;
    }
}

// Either way _mark is empty afterwards. Were it still set, OnTagOpen would look for the book's own
// texts among those of the mark. The last position is copied, and the exchanged pointer frees the
// mark at the end of the statement; if there are several, the last one counts.
void HistoryReader::keepMark()
{
    if (_mark->kind == BookmarkKind::LastPosition)
        _book->lastPosition = *std::exchange(_mark, nullptr);
    else
        _book->bookmarks.add(_mark.release());
}

void HistoryReader::OnTextData(const Char32* text, int length, uint32_t)
{
    // Appended rather than assigned, so a text that comes in several pieces is put together.
    if (_text)
        _text->append(Name(text, size_t(length)));
}

} // namespace

bool ZRFileHist::readFromStream(const LVStreamRef& stream)
{
    if (!stream)
        return false;
    // The entries are gathered in the reader and moved over only after both checks below, so a
    // failure leaves the present ones untouched.
    HistoryReader reader;
    LVXMLParser parser(stream, &reader, false, false);
    parser.selectEncoding(U"utf-8");
    parser.rewind();
    if (!parser.parseDocument() || !reader.isComplete) {
        ZRLog::writeError("The reading history %s is cut off or damaged", stream->nameForLog().data());
        return false;
    }
    _entries = std::move(reader.books);
    return true;
}

bool ZRFileHist::writeToStream(LVStream* stream) const
{
    std::string xml = "<?xml version=\"1.0\" encoding=\"utf-8\"?>\n<reading-history>\n";
    for (const ZRHistoryEntry* book : _entries)
        writeBook(xml, *book);
    xml += "</reading-history>\n";
    // The whole text goes out in one call. A missing stream or a short write gives false, and the
    // caller must not take the file for complete then.
    return stream && stream->WriteFully(xml.data(), uint32_t(xml.size())) == xml.size();
}
