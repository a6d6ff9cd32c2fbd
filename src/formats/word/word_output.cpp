// The hooks of the Word reader. The book is a FictionBook whose body holds paragraphs and lists with the document's own
// styles; a table stands inside a paragraph.
#include "formats/word/word_book.h"

#include <cassert>
#include <numeric>
#include <utility>

#include "core/text/string_convert.h"
#include "dom/object_stream.h"
#include "formats/fiction_book_builder.h"
#include "worddoc/storage/picture_header.h"
#include "worddoc/word_document.h"

namespace {

using BeforeText = WordBook::BeforeText;

// wordOutListItemBegin tells the kinds apart by the address of these arrays, so openList must
// point to one of them.
constexpr Char32 kBulletList[] = U"ul";
constexpr Char32 kNumberedList[] = U"ol";

constexpr Char32 kFootnoteMark = 2;
constexpr Char32 kCellMark = 7;

constexpr int kTwipsPerPercent = 50;
constexpr int kMaxLeftPercent = 40;
constexpr int kMaxRightPercent = 30;
constexpr int kMaxSpacePixels = 20;
constexpr int kPercentPerHalfPoint = 5; // ten points are the size that the reader chose
constexpr int kUsualSizePercent = 100;
constexpr int kMinSizePercent = 30;
constexpr int kMaxSizePercent = 300;

WordBook& bookOf(WordDiagram& diagram)
{
    return static_cast<WordBook&>(diagram);
}

// Ends with a space so that declarations can be strung together: "margin-left: 14%; ".
String32 declaration(const Char32* property, int value, const Char32* unit)
{
    return String32(property) + U": " + String32::fromInt(value) + unit + U"; ";
}

const Char32* alignmentStyle(WordAlignment alignment)
{
    switch (alignment) {
    case WordAlignment::Centre:
        return U"text-align: center; ";
    case WordAlignment::Right:
        return U"text-align: right; ";
    case WordAlignment::Justified:
        return U"text-align: justify; text-indent: 1.3em; ";
    default:
        return U"text-align: left; ";
    }
}

// An indent of 720 twips gives 720 / 50 = 14%, and 3000 on the left give 60, cut to 40%. A
// negative one becomes 0%, while zero writes nothing.
String32 indentStyle(const Char32* property, int twips, int maxPercent)
{
    return twips == 0 ? String32() : declaration(property, std::clamp(twips / kTwipsPerPercent, 0, maxPercent), U"%");
}

String32 spaceStyle(const Char32* property, int twips)
{
    // 100 twips make 12 pixels and 240 make 28, cut to 20. Less than 9 twips, or a negative space,
    // comes to nothing.
    const int pixels = twips * 3 / 25;
    return pixels <= 0 ? String32() : declaration(property, std::min(pixels, kMaxSpacePixels), U"px");
}

String32 paragraphStyle(const WordParagraphInfo& paragraph)
{
    return String32(alignmentStyle(paragraph.alignment)) +
           indentStyle(U"margin-left", paragraph.leftIndent, kMaxLeftPercent) +
           indentStyle(U"margin-right", paragraph.rightIndent, kMaxRightPercent) +
           spaceStyle(U"margin-top", paragraph.spaceBefore) + spaceStyle(U"margin-bottom", paragraph.spaceAfter);
}

// Without footnote marks, and with one space for each run of white space.
std::u32string plainText(std::string_view text, bool afterSpace)
{
    const String32 decoded = cesu8ToString32N(text.data(), int(text.size()));
    std::u32string plain;
    for (const Char32 c : decoded.view()) {
        const bool isSpace = c == ' ' || c == '\t' || c == '\r' || c == '\n' || c == kCellMark;
        // A skipped mark leaves afterSpace as it was, so the spaces on both sides of a footnote
        // mark still become one.
        if (c == kFootnoteMark || (isSpace && afterSpace))
            continue;
        plain += isSpace ? U' ' : c;
        afterSpace = isSpace;
    }
    return plain;
}

// Positions in books that were read before count the space that begins each block.
void beginBlockContent(WordBook& book, BeforeText before)
{
    // Only the first content of a block finds Nothing here. No run is pending then, so the space
    // goes out ahead of the text.
    if (std::exchange(book.before, before) == BeforeText::Nothing)
        book.tags.text(U" ");
}

void openParagraph(WordBook& book)
{
    book.tags.openWith(U"p", U"style", paragraphStyle(book.style));
    book.paragraphOpen = true;
}

void writeRun(WordBook& book)
{
    // The run is emptied as it is taken, so a second call writes nothing.
    const WordBook::Run run = std::exchange(book.run, {});
    if (run.text.empty())
        return;
    // The size goes outermost, then bold, then italic, and they are closed in reverse: a bold run
    // of 120% is a b inside a span.
    const bool hasOwnSize = run.sizePercent != kUsualSizePercent;
    if (hasOwnSize)
        book.tags.openWith(U"span", U"style", declaration(U"font-size", run.sizePercent, U"%"));
    if (run.isBold)
        book.tags.open(U"b");
    if (run.isItalic)
        book.tags.open(U"i");
    book.tags.text(run.text);
    if (run.isItalic)
        book.tags.close(U"i");
    if (run.isBold)
        book.tags.close(U"b");
    if (hasOwnSize)
        book.tags.close(U"span");
}

void closeParagraph(WordBook& book)
{
    // The order follows the nesting: the pending text and the table stand inside the paragraph, so
    // both must be finished before its end tag. In a list item without a paragraph, only the last
    // step falls away.
    writeRun(book);
    wordOutCloseTable(book);
    book.before = BeforeText::Nothing;
    if (std::exchange(book.paragraphOpen, false))
        book.tags.close(U"p");
}

void closeItem(WordBook& book)
{
    // The item of a labelled list holds a paragraph, which has to end before the item does.
    closeParagraph(book);
    if (std::exchange(book.itemOpen, false))
        book.tags.close(U"li");
}

// Text and pictures stand in a paragraph or in the item of a list, never between the rows of a table.
void prepareForContent(WordBook& book)
{
    // Content after a row ends the table but stays in the same paragraph. In an item it goes
    // straight into the item.
    wordOutCloseTable(book);
    if (!book.paragraphOpen && !book.itemOpen)
        openParagraph(book);
}

void openTable(WordBook& book, std::span<const int16_t> widths)
{
    // Text that came before the table is still held back and would otherwise land inside it.
    writeRun(book);
    book.tags.open(U"table");
    book.tableColumns = widths.size();
    // Widths of 100 and 300 give columns of 25% and 75%. Without a positive total there is nothing
    // to divide by, and the columns are left out.
    const int total = std::accumulate(widths.begin(), widths.end(), 0);
    if (total > 0)
        for (const int16_t width : widths)
            book.tags.emptyWith(U"col", U"width", String32::fromInt(width * 100 / total) + U"%");
}

// Its paragraphs and lines follow each other, also empty ones: beside them stand others that they belong to.
void writeCell(TagWriter& tags, std::string_view cell)
{
    tags.open(U"td");
    // Cuts spaces and line ends off the end. If the cell has nothing else, npos + 1 wraps to 0 and
    // leaves it empty.
    cell = cell.substr(0, cell.find_last_not_of(" \n") + 1);
    while (true) {
        const size_t end = std::min(cell.find('\n'), cell.size());
        // Each line starts as if after a space, so its leading white space goes. "a\n\nb" becomes
        // a, a break, an empty line, a break and b.
        tags.text(plainText(cell.substr(0, end), true));
        if (end == cell.size())
            break;
        tags.empty(U"br");
        cell.remove_prefix(end + 1);
    }
    tags.close(U"td");
}

// Empty when it is not all there. The buffer grows with what is read: the length is only what the file claims.
std::vector<uint8_t> readImage(WordDocument& document, uint32_t dataOffset, const WordPictureInfo& picture)
{
    // The header must be shorter than the whole, or the subtraction below would wrap round to a
    // huge length.
    if (picture.headerLength >= picture.length || !wordReadBlockAt(document.data, dataOffset) ||
        wordSkipData(document.data, picture.headerLength) != picture.headerLength)
        return {};
    std::vector<uint8_t> image;
    while (image.size() < picture.length - picture.headerLength) {
        const int byte = wordNextTextByte(document);
        if (byte < 0)
            return {};
        image.push_back(uint8_t(byte));
    }
    return image;
}

bool storePicture(WordBook& book, WordDocument& document, uint32_t dataOffset, const WordPictureInfo& picture)
{
    const std::vector<uint8_t> image = readImage(document, dataOffset, picture);
    // Numbered by the pictures stored so far: image0.jpg, then image1.png. One that fails is not
    // counted, so its number goes to the next.
    const String32 name = String32(kBlobNamePrefix) + U"image" + String32::fromInt(int(book.pictures.size())) +
                          (picture.kind == WordPictureKind::Jpeg ? U".jpg" : U".png");
    if (image.empty() || !book.receiver.OnBinaryObject(name, image.data(), int(image.size())))
        return false;
    // Entered only once the receiver has taken the image, so a picture that failed is tried again
    // when its offset comes up again.
    book.pictures[dataOffset] = name;
    return true;
}

} // namespace

// -- the document -----------------------------------------------------------------------------------------------------

void wordOutDocumentBegin(WordDiagram& diagram)
{
    WordBook& book = bookOf(diagram);
    writeFictionBookHead(book.receiver, {}, {});
    book.tags.open(U"body");
}

void wordOutDocumentEnd(WordDiagram& diagram)
{
    WordBook& book = bookOf(diagram);
    // Closes an open item, paragraph or table too, even when there is no list.
    wordOutListEnd(book);
    book.tags.close(U"body");
    book.tags.close(U"FictionBook");
    book.receiver.OnParseEnd();
}

// The book is the same for every version, and its pages are the reader's own.
void wordOutNoteVersion(WordDiagram&, int) {}
void wordOutIgnoredBreak(WordDiagram&, int32_t, bool) {}

// -- paragraphs and their text ----------------------------------------------------------------------------------------

void wordOutParagraphStyle(WordDiagram& diagram, const WordParagraphInfo& paragraph)
{
    bookOf(diagram).style = paragraph;
}

void wordOutOpenParagraph(WordDiagram& diagram)
{
    WordBook& book = bookOf(diagram);
    // Inside a list no paragraph is opened here: wordOutListItemBegin decides whether an item has
    // one.
    if (!book.paragraphOpen && !book.openList)
        openParagraph(book);
}

void wordOutParagraphEnd(WordDiagram& diagram, [[maybe_unused]] int size, [[maybe_unused]] int32_t spaceAfter)
{
    assert(size >= kWordMinFontSize && size <= kWordMaxFontSize && spaceAfter >= 0);
    WordBook& book = bookOf(diagram);
    // A paragraph or item without content gets its space here; for others this only resets the
    // state. The item itself stays open, so more text can follow in it.
    if (book.paragraphOpen || book.itemOpen)
        beginBlockContent(book, BeforeText::Nothing);
    closeParagraph(book);
}

void wordOutLineBreak(WordDiagram& diagram)
{
    WordBook& book = bookOf(diagram);
    prepareForContent(book);
    // Counts as a space, so white space at the start of the next line is dropped.
    beginBlockContent(book, BeforeText::Space);
    writeRun(book);
    book.tags.empty(U"br");
}

void wordOutTextRun(WordDiagram& diagram, std::string_view text, int32_t width, uint16_t styleFlags, int size)
{
    WordBook& book = bookOf(diagram);
    // The width counts even when the text below comes to nothing, and the sum stops at INT32_MAX
    // instead of overflowing.
    book.left = int32_t(std::min<int64_t>(int64_t(book.left) + width, INT32_MAX));
    // At the start of a block the text counts as following a space, so it never begins with one of
    // its own.
    const std::u32string plain = plainText(text, book.before != BeforeText::Text);
    // Must come before prepareForContent: a lone footnote mark should neither open a paragraph nor
    // end a table.
    if (plain.empty())
        return;
    prepareForContent(book);
    beginBlockContent(book, plain.back() == ' ' ? BeforeText::Space : BeforeText::Text);
    // A size of 24 half-points gives 120%; one of 4 gives 20, raised to 30%.
    const int percent = std::clamp(size * kPercentPerHalfPoint, kMinSizePercent, kMaxSizePercent);
    const bool isBold = styleFlags & WordBold;
    const bool isItalic = styleFlags & WordItalic;
    // Pieces of the same look are gathered into one run, and a change of look writes out the old
    // one first. After writeRun the text is empty, so the new run starts afresh.
    if (percent != book.run.sizePercent || isBold != book.run.isBold || isItalic != book.run.isItalic)
        writeRun(book);
    book.run = {std::move(book.run.text) + plain, percent, isBold, isItalic};
}

// -- lists ------------------------------------------------------------------------------------------------------------

void wordOutListBegin(WordDiagram& diagram, WordListKind kind)
{
    WordBook& book = bookOf(diagram);
    closeItem(book);
    // Lists do not nest: a list that begins inside another carries on the open one, with its kind
    // and labels unchanged.
    if (book.openList)
        return;
    book.openList = kind == WordListKind::Bullets ? kBulletList : kNumberedList;
    book.hasLabels = kind == WordListKind::Labels;
    if (book.hasLabels)
        book.tags.openWith(book.openList, U"type", U"labelled");
    else
        book.tags.open(book.openList);
}

void wordOutListItemBegin(WordDiagram& diagram, uint16_t number)
{
    WordBook& book = bookOf(diagram);
    closeItem(book);
    // Number 3 writes a value of 3. Zero sets none and leaves the counting to the list, as bullets
    // and labels do.
    if (book.openList == kNumberedList && !book.hasLabels && number != 0)
        book.tags.openWith(U"li", U"value", String32::fromInt(number));
    else
        book.tags.open(U"li");
    book.itemOpen = true;
    if (!book.hasLabels)
        return;
    book.tags.open(U"p"); // its lines hang behind the label
    book.paragraphOpen = true;
}

void wordOutListEnd(WordDiagram& diagram)
{
    WordBook& book = bookOf(diagram);
    closeItem(book);
    // Without an open list this step does nothing, so the call may be repeated.
    if (const Char32* list = std::exchange(book.openList, nullptr))
        book.tags.close(list);
}

// -- tables and pictures ----------------------------------------------------------------------------------------------

void wordOutTableRow(WordDiagram& diagram, std::span<const std::string_view> cells, std::span<const int16_t> widths)
{
    WordBook& book = bookOf(diagram);
    // A row with another number of cells starts a new table, as each table has one set of columns.
    // With no table open the count is 0, so the first row with cells opens one.
    if (cells.size() != book.tableColumns) {
        wordOutCloseTable(book);
        openTable(book, widths);
    }
    book.tags.open(U"tr");
    for (const std::string_view cell : cells)
        writeCell(book.tags, cell);
    book.tags.close(U"tr");
    // Text after the table then keeps its leading space, and the block gets no opening space any
    // more.
    book.before = BeforeText::Text;
}

void wordOutCloseTable(WordDiagram& diagram)
{
    WordBook& book = bookOf(diagram);
    if (std::exchange(book.tableColumns, 0) > 0)
        book.tags.close(U"table");
}

bool wordOutPicture(WordDiagram& diagram, WordDocument& document, bool unsupported, uint32_t dataOffset,
                    const WordPictureInfo& picture)
{
    WordBook& book = bookOf(diagram);
    if (unsupported || (picture.kind != WordPictureKind::Jpeg && picture.kind != WordPictureKind::Png))
        return false;
    // A picture that the document shows twice is stored once and found again by its offset.
    if (!book.pictures.contains(dataOffset) && !storePicture(book, document, dataOffset, picture))
        return false;
    prepareForContent(book);
    // Held back text belongs before the picture, so it has to be written first.
    writeRun(book);
    book.tags.emptyWith(U"img", U"src", book.pictures[dataOffset]);
    // Set directly and not through beginBlockContent, so a block that begins with a picture gets
    // no opening space.
    book.before = BeforeText::Text;
    return true;
}
