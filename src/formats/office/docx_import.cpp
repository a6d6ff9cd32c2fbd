/*
 * Recognises Word packages and writes their text into the document as a FictionBook tree. The
 * import looks up the main part, stores the metadata, and then reads the styles and the numbering,
 * because each paragraph is resolved against both. A TextReader of its own then goes through the
 * text, the footnotes and the endnotes, all three feeding one builder and one numbering. Within a
 * reader, property elements fill the formatting of the current paragraph or run, text goes to the
 * builder with that formatting, and the end of a paragraph hands over its layout and list number.
 */
#include "formats/office/docx_import.h"

#include "core/text/string_convert.h"
#include "dom/build/document_writer.h"
#include "dom/document.h"
#include "formats/book_metadata.h"
#include "formats/book_parts.h"
#include "formats/office/docx_styles.h"
#include "formats/opc_package.h"

namespace {

using Name = std::u32string_view;

// Bounds both the open fields and the interrupted contexts.
constexpr size_t kMaxNesting = 32;
constexpr int kMaxInstructionLength = 4000;

// Deleted text, what mc:Fallback repeats, the formatting before a revision, and properties that mean nothing here.
constexpr Name kLeftOut[] = {U"del",   U"moveFrom",   U"Choice", U"rPrChange", U"pPrChange", U"tcPrChange",
                             U"tblPr", U"trPrChange", U"tabs",   U"sectPr",    U"sdtPr",     U"rt"};

// The character goes through addText like any other text, so within a field's instruction it joins
// the instruction.
constexpr std::pair<Name, Name> kCharacterElements[] = {
    {U"tab", U" "},
    {U"ptab", U" "},
    {U"noBreakHyphen", U"\u2011"},
    {U"softHyphen", U"\u00AD"},
};

constexpr const Char32* kMainType = U"application/vnd.openxmlformats-officedocument.wordprocessingml.document.main+xml";

// Spreadsheets and slides are related to their packages in the same way, so the type counts as well.
String32 mainPartName(PackageReader& package)
{
    // The relation is tried first. When it leads to a part of another type, the package is
    // searched by type instead, and an empty name means that it holds no Word text.
    const String32 related = package.targetForRelation(U"officeDocument");
    return package.contentTypeOf(related) == kMainType ? related : package.partNameForContentType(kMainType);
}

// The main part, or that of the footnotes or of the endnotes.
class TextReader : public DocxPropertyReader {
public:
    // What a paragraph without a style looks like is resolved once for the whole part. Styles,
    // numbering and builder are held by reference and must outlive the reader.
    TextReader(PackagePart part, const NamedStyles& styles, DocxNumbering& numbering, FictionBookBuilder& builder)
        : _part(std::move(part)), _styles(styles), _plainParagraph(styles.resolve({})), _numbering(numbering),
          _builder(builder)
    {
    }

    void read() { readXml(_part.openContent(), BookBudget::kBytes); }

private:
    // A field is an instruction and the result that Word has shown for it; it may run over many runs.
    struct Field {
        // Gathered piece by piece, since one instruction may be split over several runs.
        String32 instruction;
        bool isInResult = false;
    };

    // A text box or a cell interrupts it.
    struct Context {
        // While its pPr is open this holds only what the paragraph states itself; at the end of
        // pPr the named style is laid beneath.
        Formatting paragraph;
        Formatting run;
        CellSpan span;
        bool isDropCap = false;   // the paragraph is the first letter of the next one
        bool isFloating = false;  // the drawing that is being read
        bool endsSection = false; // the paragraph
    };

    void startElement(Name name) override;
    void endElement(Name name) override;
    void characters(Name text) override;

    bool startProperties(Name name);
    void beginProperties(Formatting& properties, const Formatting& unnamedStyle);
    bool startBlock(Name name);
    void startInline(Name name);
    void readPropertyElement(Name name);
    void readFieldChar();
    void addImage(const String32& name);
    void addText(Name text, SymbolFont font = SymbolFont::None);
    void endParagraph();
    void enter();
    Context leave();

    PackagePart _part;
    const NamedStyles& _styles;
    const Formatting _plainParagraph;
    DocxNumbering& _numbering;
    FictionBookBuilder& _builder;

    Context _now;
    // The interrupted contexts, innermost last.
    std::vector<Context> _outer;
    Formatting* _properties = nullptr; // that the elements being read belong to
    Formatting _namedStyle;            // that these properties refine
    // Set within `t` and within an instruction, so white space between other elements never
    // reaches the book.
    bool _isInText = false;
    // The open fields, innermost last. They are no part of Context, so a field runs on through
    // cells and text boxes.
    std::vector<Field> _fields;
};

void TextReader::startElement(Name name)
{
    // Has to be noted before the test below, which skips sectPr with all that is in it.
    _now.endsSection |= name == U"sectPr";
    if (std::ranges::count(kLeftOut, name) > 0)
        skipElement();
    else if (!startProperties(name) && !startBlock(name))
        startInline(name);
}

// While properties are open this takes every element, so that a `tab` or another name with a
// second meaning can't be read as text.
bool TextReader::startProperties(Name name)
{
    // Its end would otherwise close the paragraph's properties too early, as endElement treats pPr
    // and rPr alike.
    if (_properties && name == U"rPr")
        skipElement(); // of the paragraph's mark
    else if (_properties)
        readPropertyElement(name);
    else if (name == U"pPr")
        beginProperties(_now.paragraph, _plainParagraph);
    else if (name == U"rPr")
        beginProperties(_now.run, {});
    else
        return false;
    return true;
}

// The style and the element's own properties are kept apart until the end tag, so it doesn't
// matter whether the style is named before or after them.
void TextReader::beginProperties(Formatting& properties, const Formatting& unnamedStyle)
{
    _properties = &properties;
    _namedStyle = unnamedStyle;
    properties = {};
}

void TextReader::readPropertyElement(Name name)
{
    // The style that is named replaces the one from beginProperties; the two are not combined.
    if (name == U"pStyle" || name == U"rStyle")
        _namedStyle = _styles.resolve(value());
    else if (name == U"framePr")
        _now.isDropCap = attribute(U"dropCap") == U"drop" || attribute(U"dropCap") == U"margin";
    else
        readProperty(name, *_properties);
}

bool TextReader::startBlock(Name name)
{
    if (name == U"p") {
        // A paragraph without pPr never gets to beginProperties, so its formatting has to be set
        // here.
        _now.paragraph = _plainParagraph;
        _now.isDropCap = _now.endsSection = false;
    } else if (name == U"tbl") {
        _builder.beginTable();
    } else if (name == U"tc") {
        enter();
        _builder.beginCell();
    } else if (name == U"gridBefore") {
        _builder.skipColumns(value().toInt());
    } else if (name == U"gridSpan") {
        // The cell's properties stand inside `tc`, so the span lands in the context just entered,
        // and endElement passes it to endCell.
        _now.span.columns = value().toInt();
    } else if (name == U"vMerge") {
        // Without a value the cell continues the one above; only `restart` begins a new one.
        _now.span.continuesCellAbove = !(value() == U"restart");
    } else if (name == U"txbxContent") {
        enter();
        _builder.beginTextBox();
    } else if (name == U"footnote" || name == U"endnote") {
        // The first letter keeps the two kinds apart: footnote 2 becomes `f2` and endnote 2 `e2`.
        // startInline builds the ids of the references in the same way, and the two must agree.
        _builder.beginNote(String32(name.data(), 1) + attribute(U"id"));
    } else {
        return false;
    }
    return true;
}

void TextReader::startInline(Name name)
{
    for (const auto& [element, text] : kCharacterElements) {
        if (name == element)
            return addText(text);
    }
    if (name == U"r") {
        // A run without rPr must not inherit the formatting of the run before it.
        _now.run = {};
    } else if (name == U"t") {
        _isInText = true;
    } else if (name == U"br" && attribute(U"type") == U"page") {
        _builder.breakPage();
    } else if (name == U"br" || name == U"cr") {
        // A column break ends up here too, as only a page break is told apart.
        _builder.addLineBreak();
    } else if (name == U"bookmarkStart") {
        _builder.addAnchor(attribute(U"name"));
    } else if (name == U"footnoteReference" || name == U"endnoteReference") {
        _builder.addNoteReference(String32(name.data(), 1) + attribute(U"id"));
    } else if (name == U"sym") {
        // The code is hexadecimal: `F0B7` is read as 0xF0B7. The symbol is already looked up here,
        // so addText is called without a symbol font.
        const String32 code = attribute(U"char");
        const Char32 symbol = symbolCharacter(symbolFontNamed(string32ToUtf8(attribute(U"font")).view()),
                                              Char32(parseHexChars32(code.data(), code.length())));
        addText({&symbol, 1});
    } else if (name == U"anchor") {
        _now.isFloating = true;
    } else if (name == U"blip" || name == U"imagedata") {
        // DrawingML names the image's relation in `embed`, the older VML in `id`.
        if (const String32 id = attribute(name == U"blip" ? U"embed" : U"id"); !id.isEmpty())
            addImage(_part.targetForRelation(U"image", id));
    } else if (name == U"hyperlink") {
        const String32 id = attribute(U"id");
        const String32 anchor = attribute(U"anchor");
        // Either half may be missing: an anchor `ch2` alone gives `#ch2`, a place in this book,
        // and with a target it is appended to that.
        _builder.setLink((id.isEmpty() ? id : _part.targetForRelation(U"hyperlink", id)) +
                         (anchor.isEmpty() ? anchor : String32(U"#") + anchor));
    } else if (name == U"fldSimple") {
        _builder.setLink(hyperlinkTargetOf(attribute(U"instr")));
    } else if (name == U"fldChar") {
        readFieldChar();
    } else if (name == U"instrText") {
        _isInText = !_fields.empty() && !_fields.back().isInResult;
    }
}

void TextReader::addImage(const String32& name)
{
    _now.isFloating ? _builder.addFloatingImage(name) : _builder.addImage(name);
}

// `begin` opens a field, `separate` turns to its result and sets the link, and `end` clears the
// link. A field whose instruction gives no target leaves the current link alone, so it may stand
// inside a linked text.
void TextReader::readFieldChar()
{
    const String32 type = attribute(U"fldCharType");
    if (type == U"begin" && _fields.size() < kMaxNesting)
        _fields.emplace_back();
    if (type == U"begin" || _fields.empty() || (type == U"separate" && _fields.back().isInResult))
        return;
    // Worked out before pop_back destroys the instruction.
    const String32 target = hyperlinkTargetOf(_fields.back().instruction);
    _fields.back().isInResult = true;
    if (type == U"end")
        _fields.pop_back();
    if (!target.isEmpty())
        _builder.setLink(type == U"end" ? String32() : target);
}

void TextReader::endElement(Name name)
{
    _isInText = false;
    if (name == U"pPr" || name == U"rPr") {
        if (Formatting* properties = std::exchange(_properties, nullptr))
            *properties = _namedStyle.overlaidBy(*properties);
    } else if (name == U"anchor") {
        _now.isFloating = false;
    } else if (name == U"p") {
        endParagraph();
        // Fields already in their result stay open, since a table of contents, for one, runs over
        // many paragraphs.
        if (!std::ranges::all_of(_fields, &Field::isInResult)) // an instruction without an end would swallow the book
            _fields.clear();
    } else if (name == U"hyperlink" || name == U"fldSimple") {
        _builder.setLink({});
    } else if (name == U"tc") {
        _builder.endCell(leave().span);
    } else if (name == U"tr") {
        _builder.endRow();
    } else if (name == U"tbl") {
        _builder.endTable();
    } else if (name == U"txbxContent") {
        leave();
        _builder.endTextBox();
    } else if (name == U"footnote" || name == U"endnote") {
        _builder.endNote();
    }
}

void TextReader::endParagraph()
{
    // The builder's paragraph stays open, so the letter and the next paragraph become one: `T` and
    // `he` give `The`.
    if (_now.isDropCap)
        return;
    // An empty paragraph that only carries the end of a section must not use up a list number, or
    // the item after it would be one too high.
    const bool isOnlyBreak = _now.endsSection && _builder.isParagraphEmpty();
    const std::optional<ListItem> item = isOnlyBreak ? std::nullopt : _numbering.nextItem(_now.paragraph);
    _builder.endParagraph(_now.paragraph, item ? &*item : nullptr);
}

void TextReader::characters(Name text)
{
    // A run that holds SymbolFont::None hides the paragraph's symbol font; only an unset one falls
    // back on it.
    if (_isInText)
        addText(text, _now.run.symbolFont.value_or(_now.paragraph.symbolFont.value_or(SymbolFont::None)));
}

void TextReader::addText(Name text, SymbolFont font)
{
    // The result of a field within an instruction belongs to that instruction.
    const auto open =
        std::find_if(_fields.rbegin(), _fields.rend(), [](const Field& field) { return !field.isInResult; });
    // With 3990 characters held, only 10 more are taken. This is the one place where the
    // instruction grows, so the difference can't fall below zero.
    if (open != _fields.rend())
        open->instruction.append(text.substr(0, size_t(kMaxInstructionLength - open->instruction.length())));
    else
        _builder.addText(text, _now.paragraph.overlaidBy(_now.run).marks, font);
}

// The whole context is swapped for an empty one, so a paragraph interrupted by a text box goes on
// afterwards with its own formatting.
void TextReader::enter()
{
    if (_outer.size() < kMaxNesting)
        _outer.push_back(std::exchange(_now, {}));
}

// Gives the context that ends.
TextReader::Context TextReader::leave()
{
    if (_outer.empty())
        return {};
    const Context inner = std::exchange(_now, _outer.back());
    _outer.pop_back();
    return inner;
}

} // namespace

DocFormat recogniseDocxBook(const LVStreamRef& stream)
{
    PackageReader package(openBookParts(stream));
    return mainPartName(package).isEmpty() ? DocFormatNone : DocFormatDocx;
}

ImportResult importDocxBook(const BookImport& book)
{
    PackageReader package(book.document.container());
    const String32 mainPart = mainPartName(package);
    // Tested before anything is written to the document.
    if (!package.hasPart(mainPart))
        return ImportResult::Damaged;
    BookMetadata metadata;
    package.importCoreProperties(metadata);
    metadata.writeTo(book.document);

    ldomDocumentWriter writer(&book.document);
    FictionBookBuilder builder(writer, writer.budget());
    builder.setTitle(metadata.title);
    if (!book.headerOnly) {
        PackagePart text = package.makePart(mainPart);
        // Needed before the numbering, whose definitions may refer to styles.
        const NamedStyles styles = readDocxStyles(text.partForRelation(U"styles").openContent());
        DocxNumbering numbering(text.partForRelation(U"numbering").openContent(), styles);
        // Relation ids hold only within their own part, so images and links in the notes have to
        // be looked up from the part of the notes.
        for (const PackagePart& part : {text, text.partForRelation(U"footnotes"), text.partForRelation(U"endnotes")})
            TextReader(part, styles, numbering, builder).read();
    }
    builder.finish();
    // With only the header asked for, an empty text is no sign of damage.
    return builder.isEmpty() && !book.headerOnly ? ImportResult::Damaged : ImportResult::Done;
}
