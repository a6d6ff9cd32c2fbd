/*
 * Reads an OpenDocument text as its XML streams by and passes it on to a FictionBookBuilder.
 * importOdtBook feeds styles.xml and then content.xml to the same TextReader, which leaves what
 * stands outside the body to OdtStyleReader, so that the styles are known when the text begins.
 * Inside the body, a stack of Contexts hands formatting and list position down to inner elements,
 * and the end tag pops its Context and closes the paragraph, cell, note or frame. List numbers
 * live beside the stack, since they outlast the elements that they count.
 */
#include "formats/office/odt_import.h"

#include "dom/build/document_writer.h"
#include "dom/document.h"
#include "formats/book_metadata.h"
#include "formats/book_parts.h"
#include "formats/office/odt_styles.h"

namespace {

using Name = std::u32string_view;

// Bounds the stack and with it the list level, which rises by at most one with an element; so
// _items needs no check of its own.
constexpr size_t kMaxNesting = 64;
constexpr int kMaxRepeats = 64; // of blanks and of cells

// note-citation and number hold numbers in writing that this reader makes itself, so reading them
// would show these twice.
constexpr Name kLeftOut[] = {U"tracked-changes",    U"annotation", U"note-citation",
                             U"covered-table-cell", U"forms",      U"object",
                             U"object-ole",         U"ruby-text",  U"number"};

struct ManifestReader : ElementReader {
    void startElement(Name name) override { isEncrypted |= name == U"encryption-data"; }

    bool isEncrypted = false;
};

class TextReader : public OdtStyleReader {
public:
    explicit TextReader(FictionBookBuilder& builder) : _builder(builder) {}

private:
    // What an element hands down to all that is inside it.
    struct Context {
        Formatting formatting;
        bool isInParagraph = false;
        String32 listStyle;
        int listLevel = -1;
        std::optional<ListItem> headingNumber;
        CellSpan span;
        int cellRepeats = 1;
        bool isDrawing = false;  // this very element
        bool isFloating = false; // the same, and no letter of its line
    };

    using Numbers = std::vector<std::optional<int>>;

    void startElement(Name name) override;
    void endElement(Name name) override;
    void characters(Name text) override;

    bool isLeftOut(Name name) const;
    bool startBlock(Name name, Context& context);
    void startInline(Name name, Context& context);
    void startList(Context& context);
    void startListItem(const Context& context, bool isHeader);
    void countItem(std::span<ListItem> levels);
    void addImage();
    void endParagraph(const Context& context);
    void endCell(const Context& context);

    FictionBookBuilder& _builder;
    std::vector<Context> _open;                   // from office:body inwards
    std::array<ListItem, kMaxNesting + 1> _items; // the present one of each level, with its pattern
    Numbers _numbers;                             // the last of each level, in the open outermost list
    std::map<String32, Numbers> _lastNumbers;     // of the outermost lists before, by their style
    String32 _frameImage;
    int _noteCount = 0;
};

void TextReader::startElement(Name name)
{
    if (_open.empty() && name != U"body")
        return OdtStyleReader::startElement(name);
    // Skipped elements are not pushed, so skipElement has to swallow their end tags too, or
    // endElement would pop the context of the element around them.
    if (isLeftOut(name) || _open.size() == kMaxNesting)
        return skipElement();
    if (name == U"image")
        return addImage();

    Context context = _open.empty() ? Context() : _open.back();
    // Otherwise a paragraph in a frame would take itself for the frame and close the text box at
    // its end.
    context.isDrawing = context.isFloating = false;
    // Both run before the push, so when startInline calls characters, that still finds the context
    // of the element around.
    if (!startBlock(name, context))
        startInline(name, context);
    _open.push_back(context);
}

bool TextReader::isLeftOut(Name name) const
{
    return prefix() == U"svg" || name.ends_with(U"-source") || std::ranges::count(kLeftOut, name) > 0;
}

bool TextReader::startBlock(Name name, Context& context)
{
    if (name == U"p" || name == U"h") {
        context.formatting = paragraphStyle(attribute(U"style-name"));
        context.isInParagraph = true;
        // The clamp keeps a heading from becoming body text: level 3 is passed as 2 and stored as
        // 3.
        if (name == U"h")
            context.formatting.setOutlineLevel(
                std::clamp(attribute(U"outline-level").toInt(), 1, Formatting::kMaxHeadingLevel) - 1);
        // Inside a list, the list counts the heading. The call moves the outline counter on, so it
        // may come just once for a heading.
        context.headingNumber =
            name == U"h" && context.listLevel < 0 ? nextHeadingNumber(context.formatting) : std::nullopt;
    } else if (name == U"list") {
        startList(context);
    } else if (name == U"list-item" || name == U"list-header") {
        startListItem(context, name == U"list-header");
    } else if (name == U"table") {
        _builder.beginTable();
    } else if (name == U"table-cell") {
        // A cell starts afresh, so a list or a paragraph style around the table does not reach its
        // text.
        context = {};
        context.span = {attribute(U"number-columns-spanned").toInt(), attribute(U"number-rows-spanned").toInt()};
        context.cellRepeats = attribute(U"number-columns-repeated").toInt();
        _builder.beginCell();
    } else if (name == U"note-body") {
        context = {};
        // The key joins the reference in the running text with its note.
        const String32 key = String32::fromInt(++_noteCount);
        _builder.addNoteReference(key);
        _builder.beginNote(key);
    } else if (prefix() == U"draw") { // frames and shapes may hold paragraphs
        context = {};
        context.isDrawing = true;
        context.isFloating = hasAttribute(U"anchor-type") && !(attribute(U"anchor-type") == U"as-char");
        _builder.beginTextBox();
    } else {
        return false;
    }
    return true;
}

void TextReader::startInline(Name name, Context& context)
{
    if (name == U"span") {
        // Only the look of the letters is taken over; what concerns the paragraph stays. setMarks
        // can stay behind as well, since overlaidBy computes marks with the setMarks of the nearer
        // side alone.
        const Formatting run = context.formatting.overlaidBy(textStyle(attribute(U"style-name")));
        context.formatting.marks = run.marks;
        context.formatting.symbolFont = run.symbolFont;
    } else if (name == U"a") {
        _builder.setLink(attribute(U"href"));
    } else if (name == U"s" || name == U"tab") {
        String32 blanks;
        // A count of 3 gives two no-break blanks, which do not collapse, and an ordinary one,
        // where the line may break.
        blanks.appendRepeated(U'\u00A0', std::clamp(attribute(U"c").toInt(), 1, kMaxRepeats) - 1);
        characters((blanks + U" ").view());
    } else if (name == U"line-break") {
        _builder.addLineBreak();
    } else if (name == U"bookmark" || name == U"bookmark-start") {
        _builder.addAnchor(attribute(U"name"));
    }
}

void TextReader::startList(Context& context)
{
    // A nested list without a style name keeps the style of the list around it, but takes the
    // entry for its own level.
    if (const String32 style = attribute(U"style-name"); !style.isEmpty())
        context.listStyle = style;
    ++context.listLevel;
    _items[size_t(context.listLevel)] = firstItemOf(context.listStyle, context.listLevel);
    const bool goesOn = attribute(U"continue-numbering") == U"true" || !attribute(U"continue-list").isEmpty();
    // Nested lists share _numbers with the outermost one, so they must not reset it; countItem
    // cuts off what is deeper.
    if (context.listLevel == 0)
        _numbers = goesOn ? _lastNumbers[context.listStyle] : Numbers();
}

void TextReader::startListItem(const Context& context, bool isHeader)
{
    if (context.listLevel < 0)
        return;
    const size_t level = size_t(context.listLevel);
    // The paragraph of a header passes for a further one, so it is not counted.
    _items[level].continuesItem = isHeader;
    if (hasAttribute(U"start-value")) {
        _numbers.resize(std::max(_numbers.size(), level + 1));
        // One less, because countItem adds one: a start value of 5 is stored as 4.
        _numbers[level] = listNumber(U"start-value", 1) - 1;
    }
}

// An item counts once it has a paragraph: those that only hold a deeper list are how such a list goes on after a
// break. It counts the items that it stands in, when they have no number yet, and the deeper levels begin anew.
void TextReader::countItem(std::span<ListItem> levels)
{
    // Shrinking drops the deeper numbers, growing adds empty ones. After 2 and 1, an item on the
    // first level leaves 3, and a new list below it, starting with 1, gives 3 and 1.
    _numbers.resize(levels.size());
    if (std::optional<int>& number = _numbers.back())
        ++*number;
    for (size_t i = 0; i < levels.size(); ++i)
        levels[i].number = *(_numbers[i] = _numbers[i].value_or(levels[i].number));
}

// A frame may offer its picture in several formats, of which the last is the plainest.
void TextReader::addImage()
{
    // Each picture replaces the one before, so the last is left when the frame ends.
    _frameImage = attribute(U"href");
    skipElement();
}

void TextReader::characters(Name text)
{
    if (_open.empty() || !_open.back().isInParagraph)
        return;
    const Formatting& formatting = _open.back().formatting;
    _builder.addText(text, formatting.marks, formatting.symbolFont.value_or(SymbolFont::None));
}

void TextReader::endElement(Name name)
{
    if (_open.empty())
        return;
    const Context context = _open.back();
    _open.pop_back();
    if (context.isDrawing) {
        _builder.endTextBox();
        // Taking the picture also empties _frameImage, so that a later frame without one does not
        // repeat it.
        const String32 image = std::exchange(_frameImage, {});
        context.isFloating ? _builder.addFloatingImage(image) : _builder.addImage(image);
    } else if (name == U"p" || name == U"h") {
        endParagraph(context);
    } else if (name == U"list" && context.listLevel == 0) {
        // Kept for a later list of the same style that asks to continue.
        _lastNumbers[context.listStyle] = std::exchange(_numbers, {});
    } else if (name == U"a") {
        _builder.setLink({});
    } else if (name == U"table-cell") {
        endCell(context);
    } else if (name == U"table-row") {
        _builder.endRow();
    } else if (name == U"table") {
        _builder.endTable();
    } else if (name == U"note-body") {
        _builder.endNote();
    }
}

void TextReader::endParagraph(const Context& context)
{
    if (context.listLevel < 0)
        return _builder.endParagraph(context.formatting, context.headingNumber ? &*context.headingNumber : nullptr);
    const std::span levels = std::span(_items).first(size_t(context.listLevel) + 1);
    if (!levels.back().continuesItem)
        countItem(levels);
    else if (_numbers.size() > levels.size())
        _numbers.resize(levels.size()); // a list behind this paragraph is another one
    const ListItem item = labelledItem(levels);
    _builder.endParagraph(context.formatting, &item);
    // Set after labelledItem has copied the item, whose copy must still tell whether this
    // paragraph was the first.
    levels.back().continuesItem = true;
}

// Only empty cells are ever repeated.
void TextReader::endCell(const Context& context)
{
    _builder.endCell(context.span);
    // The cell itself is the first, so 5 repeats add 4 more.
    _builder.addEmptyCells(std::clamp(context.cellRepeats, 1, kMaxRepeats) - 1, context.span);
}

} // namespace

DocFormat recogniseOdtBook(const LVStreamRef& stream)
{
    const LVContainerRef parts = openBookParts(stream);
    // The types of text templates and master documents begin in the same way, so these are
    // accepted too.
    return parts && readMimeType(*parts).starts_with("application/vnd.oasis.opendocument.text") ? DocFormatOdt
                                                                                                : DocFormatNone;
}

ImportResult importOdtBook(const BookImport& book)
{
    LVContainer& parts = *book.document.container();
    ManifestReader manifest;
    manifest.readXml(parts.OpenItemStream(U"META-INF/manifest.xml", OpenRead));
    // Checked before the text is read, since an encrypted part is no XML.
    if (manifest.isEncrypted)
        return ImportResult::Protected;
    const LVStreamRef content = parts.OpenItemStream(U"content.xml", OpenRead);
    if (!content)
        return ImportResult::Damaged;

    BookMetadata metadata;
    metadata.readDublinCore(parts.OpenItemStream(U"meta.xml", OpenRead));
    metadata.writeTo(book.document);

    ldomDocumentWriter writer(&book.document);
    FictionBookBuilder builder(writer, writer.budget());
    builder.setTitle(metadata.title);
    if (!book.headerOnly) {
        TextReader reader(builder);
        // NamedStyles keeps what it has resolved, so the parents in styles.xml have to be there
        // before the first paragraph of content.xml asks. A style defined in both is taken from
        // content.xml.
        reader.readXml(parts.OpenItemStream(U"styles.xml", OpenRead));
        reader.readXml(content, BookBudget::kBytes);
    }
    builder.finish();
    return builder.isEmpty() && !book.headerOnly ? ImportResult::Damaged : ImportResult::Done;
}
