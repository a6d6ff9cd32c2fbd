/*
 * Turns two kinds of text stream into books. The robust variant only settles an encoding and
 * accepts the stream; parsing stays with the base class. The bookmark variant accepts a stream by
 * its exact opening text, collects the header fields up to the first empty line, and then sends
 * the remaining lines one by one to the receiver as paragraphs. Detection and parsing share one
 * read position, so each of these methods rewinds before it reads or hands over.
 */
#include "stream/plain_text/text_parser_variants.h"

#include <string_view>

#include "stream/plain_text/tag_writer.h"

namespace {

constexpr std::u32string_view kBookmarksStart = U"\uFEFF# Lorivanter 3 - exported bookmarks\r\n# file name: ";
constexpr Char32 kNoTitle[] = U"No Title";
constexpr int kMarkerLength = 3; // "## ", "<< " and ">> "

// The length test comes first, so that the indexes are in range, and it demands some text behind
// the marker: "## 5" passes, "## " alone does not. "aa b" fails because letters lie above '@'.
bool hasMarker(const String32& line)
{
    return line.length() > kMarkerLength && line[0] == line[1] && line[0] <= '@' && line[2] == ' ';
}

} // namespace

bool LVTextRobustParser::detectFormat()
{
    if (!autodetectEncoding(false))
        selectEncoding(U"utf-8");
    rewind();
    return true;
}

bool LVTextBookmarkParser::detectFormat()
{
    selectEncoding(U"utf-8");
    rewind();
    Char32 start[kBookmarksStart.size()];
    // In UTF-8 the byte order mark takes three bytes and the other characters one each, hence two
    // bytes more than characters.
    int length = ReadTextBytes(0, uint32_t(kBookmarksStart.size()) + 2, start, int(kBookmarksStart.size()));
    rewind();
    return std::u32string_view(start, size_t(length)) == kBookmarksStart;
}

bool LVTextBookmarkParser::parseDocument()
{
    rewind();
    String32 fileName = U"Unknown";
    String32 filePath;
    String32 bookTitle = kNoTitle;
    String32 author;
    const std::pair<const Char32*, String32*> fields[] = {
        {U"# file name: ", &fileName},
        {U"# file path: ", &filePath},
        {U"# book title: ", &bookTitle},
        {U"# author: ", &author},
    };
    // The empty line that ends the header is consumed here, so writeBookmarks begins with the
    // first bookmark. A field that occurs twice keeps its last value.
    for (String32 line = readLine(kMaxParaLength); !line.isEmpty(); line = readLine(kMaxParaLength)) {
        for (const auto& [prefix, value] : fields) {
            if (line.startsWithChars(prefix))
                *value = line.substr(String32(prefix).length());
        }
    }

    String32 title = U"Bookmarks: ";
    if (!author.isEmpty())
        title += author + U"  ";
    title += (bookTitle.isEmpty() || bookTitle == kNoTitle ? fileName : bookTitle) + U"  ";

    TagWriter tags(*_callback);
    writeBookStart();
    tags.element(U"book-title", title.view());
    // Closes what writeBookStart left open, after the title has been put in.
    tags.close(U"title-info");
    tags.close(U"description");
    tags.open(U"body");
    tags.open(U"title");
    writeBookmarkParagraph(String32(), U"Lorivanter Bookmarks file");
    tags.close(U"title");
    writeBookmarkParagraph(U"file: ", fileName);
    writeBookmarkParagraph(U"path: ", filePath);
    writeBookmarkParagraph(U"title: ", bookTitle);
    writeBookmarkParagraph(U"author: ", author);
    tags.empty(U"empty-line");
    tags.open(U"section");
    writeBookmarks();
    tags.close(U"section");
    tags.close(U"body");
    writeBookEnd();
    return true;
}

// A "## 12" line becomes a strong "12" with a blank as its text, since a paragraph without text
// would be dropped. "<< word" becomes a strong "<< " followed by "word". An empty read at the end
// of the file is no empty line and writes nothing.
void LVTextBookmarkParser::writeBookmarks()
{
    while (!atEnd() && !_stopRequested) {
        String32 line = readLine(kMaxParaLength);
        if (line.isEmpty() && !atEnd())
            TagWriter(*_callback).empty(U"empty-line");
        else if (!hasMarker(line))
            writeBookmarkParagraph(String32(), line);
        else if (line.startsWithChars(U"## "))
            writeBookmarkParagraph(line.substr(kMarkerLength), U" ");
        else
            writeBookmarkParagraph(line.substr(0, kMarkerLength), line.substr(kMarkerLength));
    }
}

void LVTextBookmarkParser::writeBookmarkParagraph(const String32& label, const String32& text)
{
    // The label goes too: without an author there is no "author: " line.
    if (text.isEmpty())
        return;
    TagWriter tags(*_callback);
    tags.openWith(U"p", U"style", U"text-indent: 0em");
    if (!label.isEmpty())
        tags.element(U"strong", label.view());
    tags.text(text.view());
    tags.close(U"p");
}
