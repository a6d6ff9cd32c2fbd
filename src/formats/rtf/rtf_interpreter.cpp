/*
 * Turns the groups, control words and bytes of an RTF document into calls on a builder of
 * paragraphs, tables and notes, and on a receiver of properties and pictures. _now is the state of
 * the current group: beginGroup() saves a copy, endGroup() restores it and lets leave() complete
 * what the inner group collected. Bytes wait in _bytes until a control word or the edge of a
 * group, because the font and so the code page may change there. Decoded text goes to the builder
 * or, in other destinations, into the shared _gathered. finish() has to come last, to flush what
 * still waits.
 */
#include "formats/rtf/rtf_interpreter.h"

#include "core/doc_properties.h"
#include "core/text/string_convert.h"
#include "core/text/unicode_units.h"
#include "stream/encoding/code_pages.h"
#include "stream/encoding/language_ids.h"

namespace {

using std::string_view;
using Destination = RtfInterpreter::Destination;

// Groups nested deeper than this are counted but their state is not saved.
constexpr size_t kMaxNesting = 1000;
constexpr int kMaxGatheredLength = 4000;
constexpr size_t kMaxUndecodedBytes = 64 * 1024;
constexpr int kWesternCodePage = 1252;
constexpr int kMacintoshCodePage = 10000;
constexpr size_t kMaxCells = 200; // in a row
constexpr int kMaxEdge = 100'000; // in twips, as is the next
constexpr int kEdgeTolerance = 60;

// Gives a pointer into the table, or null when no row has the key. type_identity_t keeps the key
// out of the deduction, so Key comes from the table alone.
template <class Key, class Value, size_t count>
const Value* lookUp(const std::pair<Key, Value> (&table)[count], const std::type_identity_t<Key>& key)
{
    const auto* row = std::ranges::find(table, key, &std::pair<Key, Value>::first);
    return row == std::end(table) ? nullptr : &row->second;
}

// Each of these words redirects the rest of its group. Nowhere drops it: headers and footers, for
// example, or "nonesttables", which repeats content for readers that lack nested tables.
constexpr std::pair<string_view, Destination> kDestinations[] = {
    {"fonttbl", Destination::Fonts},        {"stylesheet", Destination::Styles}, {"info", Destination::Info},
    {"title", Destination::Title},          {"author", Destination::Author},     {"fldinst", Destination::Instruction},
    {"bkmkstart", Destination::Bookmark},   {"pict", Destination::Picture},      {"colortbl", Destination::Nowhere},
    {"nonshppict", Destination::Nowhere},   {"header", Destination::Nowhere},    {"headerl", Destination::Nowhere},
    {"headerr", Destination::Nowhere},      {"headerf", Destination::Nowhere},   {"footer", Destination::Nowhere},
    {"footerl", Destination::Nowhere},      {"footerr", Destination::Nowhere},   {"footerf", Destination::Nowhere},
    {"shpinst", Destination::Shape},        {"do", Destination::Shape},          {"sn", Destination::ShapeProperty},
    {"nonesttables", Destination::Nowhere}, {"listtext", Destination::Marker},   {"pntext", Destination::Marker},
};

// The plain space has a second meaning: isPartOfSubstitute() takes it as the sign of a word that
// must act even within a substitute. The cells of a nested table run together with spaces, and
// "nestrow" ends the paragraph.
constexpr std::pair<string_view, Char32> kCharacters[] = {
    {"tab", U' '},       {"emdash", U'—'},       {"endash", U'–'},       {"lquote", U'‘'},   {"rquote", U'’'},
    {"ldblquote", U'“'}, {"rdblquote", U'”'},    {"bullet", U'•'},       {"~", U'\u00A0'},   {"-", U'\u00AD'},
    {"_", U'\u2011'},    {"emspace", U'\u2003'}, {"enspace", U'\u2002'}, {"nestcell", U' '},
};

// All kinds of underline share one mark, so switching off any of them ends it.
constexpr std::pair<string_view, TextMark> kMarks[] = {
    {"b", MarkBold},
    {"i", MarkItalic},
    {"ul", MarkUnderline},
    {"uld", MarkUnderline},
    {"uldb", MarkUnderline},
    {"ulw", MarkUnderline},
    {"strike", MarkStrike},
    {"sub", MarkSubscript},
    {"super", MarkSuperscript},
    {"v", MarkHidden},
    {"deleted", MarkHidden},
    {"caps", MarkCapitals},
    {"scaps", MarkSmallCapitals},
};

constexpr std::pair<string_view, TextAlignment> kAlignments[] = {
    {"ql", TextAlignment::Usual},
    {"qj", TextAlignment::Usual},
    {"qc", TextAlignment::Center},
    {"qr", TextAlignment::Right},
};

} // namespace

// -- groups -----------------------------------------------------------------------------------------------------------

void RtfInterpreter::beginGroup()
{
    decodeBytes();
    // A substitute never reaches across the edge of a group.
    _bytesToSkip = 0;
    _isAtGroupStart = true;
    // Beyond the limit only a count is kept, so that the ends still pair up. What such groups set
    // stays in _now until the innermost saved group ends.
    if (_outer.size() == kMaxNesting)
        ++_refusedGroups;
    else
        _outer.push_back(_now);
}

bool RtfInterpreter::endGroup()
{
    decodeBytes();
    _bytesToSkip = 0;
    // The old count is above zero, so this gives true.
    if (_refusedGroups > 0)
        return _refusedGroups--;
    // The end of the outermost group ends the document. Its state is not restored, so finish()
    // still works with it.
    if (_outer.size() <= 1)
        return false;
    // _now is the outer state again by the time leave() runs, which compares it with the inner
    // one.
    leave(std::exchange(_now, _outer.back()));
    _outer.pop_back();
    return true;
}

// Completes what began in the group that has ended.
void RtfInterpreter::leave(const Group& inner)
{
    // Each style is a group within the stylesheet. Its number and level are known only at its end,
    // and endParagraph() looks them up.
    if (inner.destination == Destination::Styles && inner.formatting.headingLevel)
        _styleHeadingLevels[inner.style] = *inner.formatting.headingLevel;
    // The exchange empties _gathered whether or not the name matches, so the next style's name
    // starts afresh. The semicolon is the one that ends a name in the stylesheet.
    if (inner.destination == Destination::Styles && std::exchange(_gathered, {}) == U"Title;")
        _titleStyle = inner.style;

    // Only the group that opened a destination completes it. In {\title A {\b B}} the inner group
    // has the same destination as the outer one and does nothing; the end of the outer one then
    // finds "A B" gathered.
    switch (inner.destination == _now.destination ? Destination::Nowhere : inner.destination) {
    case Destination::Title:
        _builder.setTitle(_gathered);
        _receiver.OnDocumentProperty(DocProperty::kTitle, string32ToUtf8(_gathered).data());
        break;
    case Destination::Author:
        _receiver.OnDocumentProperty(DocProperty::kAuthors, string32ToUtf8(_gathered).data());
        break;
    case Destination::Instruction:
        // The link stays set for the text that follows in the field, until the check below the
        // switch sees the field's group end.
        if (const String32 target = hyperlinkTargetOf(_gathered); !target.isEmpty() && _now.isInField) {
            enterParagraph();
            _builder.setLink(target);
        } else if (const Char32 symbol = symbolOf(_gathered)) {
            addText({&symbol, 1});
        }
        break;
    case Destination::Bookmark:
        _builder.addAnchor(_gathered);
        break;
    case Destination::Marker:
        _marker = _gathered;
        _marker.trim();
        // A single character in a font of symbols is a bullet whatever its code, while "1." has
        // two and stays a number. The exchange comes first, so the flag is reset in either case.
        if (std::exchange(_hasSymbolFont, false) && _marker.length() == 1)
            _marker = U"•";
        // Remembers how deep in notes and text boxes the marker stood, so that a paragraph at
        // another depth does not take it.
        _markerAsides = _now.asides;
        break;
    case Destination::ShapeProperty:
        // Kept for the value that follows it: isInPlace() asks for this name when a picture comes.
        _shapeProperty = _gathered;
        break;
    case Destination::Picture:
        addPicture();
        break;
    default:
        break;
    }
    if (inner.isInField && !_now.isInField)
        _builder.setLink({});
    // The counts differ only for the group in which beginAside() succeeded, so each aside ends
    // once.
    if (inner.asides > _now.asides)
        inner.isNote ? _builder.endNote() : _builder.endTextBox();
}

void RtfInterpreter::finish()
{
    decodeBytes();
    // A marker still waiting belongs to a last paragraph without "par", and only endParagraph()
    // would give it its label.
    if (!_marker.isEmpty())
        endParagraph();
    _builder.finish();
}

// -- control words ----------------------------------------------------------------------------------------------------

void RtfInterpreter::control(string_view word, std::optional<int> parameter)
{
    // The bytes so far belong to the state before this word, which may change font, code page or
    // destination.
    decodeBytes();
    // Both flags last for one step and must be updated before any return. In {\*\foo the "*" at
    // the start sets _isOptional, and "foo" takes it and clears it again.
    const bool isAtGroupStart = std::exchange(_isAtGroupStart, false);
    const bool isOptional = std::exchange(_isOptional, word == "*" && isAtGroupStart);
    if (isPartOfSubstitute(word))
        return;
    if (_now.destination == Destination::Nowhere || controlDestination(word, isOptional))
        return;
    // An absent parameter matters for characters, where "b" means on and "b0" off. The other words
    // take it as 0.
    if (!controlCharacters(word, parameter) && !controlParagraph(word, parameter.value_or(0)))
        controlTables(word, parameter.value_or(0));
}

// A control word counts as one character of a substitute. The ones that stand for no letter or sign take effect.
bool RtfInterpreter::isPartOfSubstitute(string_view word)
{
    if (_bytesToSkip == 0)
        return false;
    --_bytesToSkip;
    const Char32* character = lookUp(kCharacters, word);
    return character && *character != ' ';
}

bool RtfInterpreter::isInPlace(Destination destination) const
{
    switch (destination) {
    case Destination::Title:
    case Destination::Author:
        return _now.destination == Destination::Info;
    case Destination::Shape:
        // The result of a shape is a second form of it, so shapes in there are dropped.
        return _now.destination == Destination::Text && !_now.isShapeResult;
    case Destination::ShapeProperty:
        return _now.destination == Destination::Shape;
    case Destination::Picture:
        if (_now.destination == Destination::Shape)
            return _shapeProperty == U"pib"; // others fill its background
        // The result's picture is taken only when the shape itself has given none.
        return _now.destination == Destination::Text && !(_now.isShapeResult && _hasShapePicture);
    default:
        return _now.destination == Destination::Text;
    }
}

bool RtfInterpreter::controlDestination(string_view word, bool isOptional)
{
    if (const Destination* destination = lookUp(kDestinations, word)) {
        // A destination in the wrong place, such as "title" outside "info", loses its whole group
        // instead of leaking into the text.
        if (!isInPlace(*destination)) {
            _now.destination = Destination::Nowhere;
        } else {
            _now.destination = *destination;
            // All destinations share this buffer, so it must not keep what an earlier one left.
            _gathered.clear();
        }
    } else if (word == "footnote") {
        beginNote();
    } else if (word == "shptxt" || word == "dptxbxtext") {
        beginTextBox();
    } else if (word == "shp") {
        // Each shape starts without a picture, so that its result can supply one if the shape does
        // not.
        _hasShapePicture = false;
    } else if (word == "shprslt") {
        _now.isShapeResult = true;
    } else if (word == "field") {
        _now.isInField = true;
    } else if (word == "ud" && _now.destination == Destination::Info) {
        return true; // title and author once more, with the letters that the code page lacks
    } else if (isOptional && word != "shppict" && !(word == "cs" && _now.destination == Destination::Text)) {
        // An optional word that is not handled here drops its group. "cs" is spared in the text
        // only: in the stylesheet its group is dropped, so a character style cannot pass its name
        // or level on to the paragraph style of that number.
        _now.destination = Destination::Nowhere;
    } else {
        return false;
    }
    return true;
}

bool RtfInterpreter::controlCharacters(string_view word, std::optional<int> parameter)
{
    Formatting& formatting = _now.formatting;
    if (word == "u") {
        addUnicode(parameter.value_or(0));
    } else if (word == "f") {
        _now.font = parameter.value_or(0);
    } else if (const Char32* character = lookUp(kCharacters, word)) {
        addText({character, 1});
    } else if (const TextMark* mark = lookUp(kMarks, word)) {
        // An absent parameter differs from 0 too, so "b" and "b1" switch on and only "b0" switches
        // off.
        formatting.setMark(*mark, parameter != 0);
    } else if (word == "ulnone") {
        formatting.setMark(MarkUnderline, false);
    } else if (word == "nosupersub") {
        formatting.setMark(MarkSubscript, false);
        formatting.setMark(MarkSuperscript, false);
    } else if (word == "plain") {
        formatting.marks = 0;
        // The font returns to the one that "deff" gave.
        _now.font = _defaultFont;
    } else if (word == "uc") {
        // "uc" alone means 1, and a negative count is taken as 0.
        _now.substituteLength = std::max(parameter.value_or(1), 0);
    } else if (word == "lang" || word == "deflang") {
        _now.language = parameter.value_or(0);
    } else {
        return false;
    }
    return true;
}

bool RtfInterpreter::controlParagraph(string_view word, int parameter)
{
    Formatting& formatting = _now.formatting;
    // Formatting counts outside the text as well: in the stylesheet "outlinelevel" gives a style
    // its heading level. Words that act on the builder must wait for text.
    const bool isText = _now.destination == Destination::Text;
    if (word == "pard") {
        // Resets what belongs to the paragraph. Marks and font stay until "plain" or the end of
        // the group.
        formatting.alignment = {};
        formatting.headingLevel = {};
        formatting.breaksPageBefore = {};
        formatting.listLevel = {};
        formatting.leftIndent = {};
        formatting.rightIndent = {};
        formatting.firstLineIndent = {};
        _now.isDropCap = false;
        _now.style = 0;
        _now.isInTable = false;
    } else if (const TextAlignment* alignment = lookUp(kAlignments, word)) {
        formatting.alignment = *alignment;
    } else if (word == "s") {
        _now.style = parameter;
    } else if (word == "outlinelevel") {
        formatting.setOutlineLevel(parameter);
    } else if (word == "ilvl") {
        formatting.listLevel = parameter;
    } else if (word == "pagebb") {
        formatting.breaksPageBefore = true;
    } else if (word == "intbl") {
        _now.isInTable = true;
    } else if (word == "dropcapt") {
        // A drop cap stands in a paragraph of its own. Its "par" is ignored below until "pard"
        // clears the flag, so "O" and "nce" join to "Once". That test must stay ahead of the
        // general one for "par".
        _now.isDropCap = parameter > 0;
    } else if (isText && word == "par" && _now.isDropCap) {
        return true; // the rest of the word is the next paragraph
    } else if (isText && (word == "par" || word == "sect" || word == "nestrow")) {
        if (word == "sect" && _builder.isParagraphEmpty())
            _marker.clear(); // nothing is numbered but the break
        endParagraph();
    } else if (isText && word == "line") {
        _builder.addLineBreak();
    } else if (isText && word == "page") {
        _builder.breakPage();
    } else {
        return controlIndents(word, parameter) || (isText && controlRow(word, parameter));
    }
    return true;
}

bool RtfInterpreter::controlIndents(string_view word, int parameter)
{
    constexpr std::pair<string_view, std::optional<int> Formatting::*> kIndents[] = {
        {"li", &Formatting::leftIndent},   {"lin", &Formatting::leftIndent},     {"ri", &Formatting::rightIndent},
        {"rin", &Formatting::rightIndent}, {"fi", &Formatting::firstLineIndent},
    };
    // The row holds a pointer to a member, and lookUp() gives a pointer to that, hence the two
    // stars below. "li" and "lin" share a member, so the later one wins.
    const auto* indent = lookUp(kIndents, word);
    if (indent)
        _now.formatting.** indent = parameter;
    return indent != nullptr;
}

bool RtfInterpreter::controlRow(string_view word, int parameter)
{
    if (word == "cell") {
        endCell();
    } else if (word == "row") {
        endRow();
    } else if (word == "trowd") {
        // Starts the definitions of a row. A row without "trowd" keeps those of the row before it.
        _row.clear();
        _nextDefinition = {};
    } else if (word == "clvmrg") {
        // This flag and the next are set ahead of the "cellx" that completes their cell, so they
        // wait in _nextDefinition.
        _nextDefinition.continuesCellAbove = true;
    } else if (word == "clmrg") {
        _nextDefinition.continuesCellBefore = true;
    } else if (word == "cellx") {
        defineCell(parameter);
    } else {
        return false;
    }
    return true;
}

// The document's own tables: of fonts and code pages, and the kind of a picture.
void RtfInterpreter::controlTables(string_view word, int parameter)
{
    if (word == "fcharset") {
        // _now.font is the entry of the font table being read. A character set without a code page
        // leaves no entry, and codePage() then falls back to the document.
        if (const int page = codePageOfCharacterSet(parameter))
            _fontCodePages[_now.font] = page;
    } else if (word == "ansicpg") {
        _documentCodePage = parameter;
    } else if (word == "mac") {
        _documentCodePage = kMacintoshCodePage;
    } else if (word == "deff") {
        _now.font = _defaultFont = parameter;
    } else if (word == "pngblip" || word == "jpegblip") {
        // Digits are collected only after one of these words; pictures of other kinds are passed
        // over.
        _isPictureReadable = true;
    }
}

// -- text -------------------------------------------------------------------------------------------------------------

void RtfInterpreter::addBytes(string_view bytes)
{
    const size_t skipped = std::min(size_t(_bytesToSkip), bytes.size());
    _bytesToSkip -= int(skipped);
    _isAtGroupStart = false;
    if (_now.destination == Destination::Picture)
        addPictureDigits(bytes);
    else if (_now.destination != Destination::Nowhere)
        _bytes += bytes.substr(skipped);
    // Long runs without a control word are decoded in pieces, which keeps the buffer small.
    if (_bytes.size() > kMaxUndecodedBytes)
        decodeBytes(/*moreFollows=*/true);
}

int RtfInterpreter::codePage() const
{
    // From the strongest source to the weakest: the document's page for title and author, a font
    // of symbols, the font's character set, the document's page, the language, and at last 1252.
    const bool isInfo = _now.destination == Destination::Title || _now.destination == Destination::Author;
    if (isInfo && _documentCodePage) // it is set in no font
        return _documentCodePage;
    if (symbolFont() != SymbolFont::None)
        return kSymbolCodePage;
    if (const auto font = _fontCodePages.find(_now.font); font != _fontCodePages.end())
        return font->second;
    return _documentCodePage ? _documentCodePage : _now.language ? langIdToCodePage(_now.language) : kWesternCodePage;
}

// When more bytes follow, a character that is cut off waits for them.
void RtfInterpreter::decodeBytes(bool moreFollows)
{
    if (_bytes.empty())
        return;
    const int page = codePage();
    // The decoder is selected anew only when the page changes. If the page is unknown, cp1252
    // serves, and the page is remembered all the same so that it is not tried at each call.
    if (std::exchange(_decoderCodePage, page) != page &&
        !_decoder.select((String32(U"cp") + String32::fromInt(page)).data()))
        _decoder.select(U"cp1252");
    std::u32string text(_bytes.size() + 1, 0);
    const auto* bytes = reinterpret_cast<const uint8_t*>(_bytes.data());
    const auto decoded = _decoder.decode(bytes, int(_bytes.size()), text.data(), int(text.size()), moreFollows);
    text.resize(size_t(decoded.charsWritten));
    // With more to come, the bytes not yet read stay for the next call; otherwise an unfinished
    // character is dropped.
    _bytes.erase(0, moreFollows ? size_t(decoded.bytesRead) : _bytes.npos);
    addText(text, symbolFont());
}

void RtfInterpreter::addUnicode(int code)
{
    // The cast undoes the sign: -4051 becomes 61485, which is U+F02D.
    Char32 character = uint16_t(code); // written as a signed number
    // Set before the returns below, since a character that is not shown has a substitute as well.
    _bytesToSkip = _now.substituteLength;
    // A high surrogate waits for the next code; any other code clears it. So -10179 (D83D) and
    // -8704 (DE00) join to U+1F600, while a low one without its partner is dropped.
    const Char32 high = std::exchange(_highSurrogate, isHighSurrogate(character) ? character : 0);
    if (isHighSurrogate(character) || character < ' ' || (isLowSurrogate(character) && !high))
        return;
    if (isLowSurrogate(character))
        character = joinSurrogates(high, character);
    addText({&character, 1}, symbolFont());
}

SymbolFont RtfInterpreter::symbolFont() const
{
    const auto font = _symbolFonts.find(_now.font);
    return font == _symbolFonts.end() ? SymbolFont::None : font->second;
}

void RtfInterpreter::addText(std::u32string_view text, SymbolFont font)
{
    if (_now.destination == Destination::Text) {
        enterParagraph();
        _builder.addText(text, _now.formatting.marks, font);
    } else if (_now.destination == Destination::Marker) {
        gatherMarker(text);
    } else if (_gathered.length() < kMaxGatheredLength) {
        // The length is tested before appending, so the buffer ends below twice the limit: at most
        // 3999 + 4000 characters.
        _gathered.append(text.substr(0, kMaxGatheredLength));
        if (_now.destination == Destination::Fonts && _gathered.lastChar() == ';')
            noteFontName();
    }
}

void RtfInterpreter::noteFontName()
{
    // The semicolon only ends the name. The exchange then empties the buffer for the next font in
    // the table.
    _gathered.erase(_gathered.length() - 1, 1);
    const String8 name = string32ToUtf8(std::exchange(_gathered, {}));
    if (const SymbolFont font = symbolFontNamed(name.view()); font != SymbolFont::None)
        _symbolFonts[_now.font] = font;
}

// Bullets come from fonts of symbols, as their bytes or as private characters from U+F000 on. Such a font may also be
// named for a number, which is shown in another one.
void RtfInterpreter::gatherMarker(std::u32string_view text)
{
    for (const Char32 c : text) {
        // U+F0B7 shifted by 8 gives F0, so it becomes a bullet at once. A byte in a font of
        // symbols only sets the flag, and leave() decides when the whole marker is known.
        const bool isPrivate = c >> 8 == 0xF0;
        _hasSymbolFont |= c > ' ' && c < 0x100 && codePage() == kSymbolCodePage;
        if (_gathered.length() < kMaxGatheredLength)
            _gathered += isPrivate ? U'•' : c;
    }
}

// -- pictures ---------------------------------------------------------------------------------------------------------

void RtfInterpreter::addPictureDigits(string_view digits)
{
    for (const char digit : _isPictureReadable ? digits : string_view()) {
        // Line breaks and other signs give no value and are skipped. _highDigit outlives the call,
        // so a pair may be split between two: "8" and then "9" give the byte 0x89.
        const int value = hexDigitValue(uint8_t(digit));
        if (value >= 0 && _highDigit >= 0)
            _picture.push_back(uint8_t(std::exchange(_highDigit, -1) << 4 | value));
        else if (value >= 0)
            _highDigit = value;
    }
}

void RtfInterpreter::addBinary(std::span<const uint8_t> bytes)
{
    if (_now.destination == Destination::Picture && _isPictureReadable)
        _picture.insert(_picture.end(), bytes.begin(), bytes.end());
}

void RtfInterpreter::addPicture()
{
    const std::vector<uint8_t> bytes = std::exchange(_picture, {});
    // Counted even when the picture is not used, so no name occurs twice.
    const String32 name = String32(U"@blob#image") + String32::fromInt(++_pictureCount);
    // Reset before the check, so an odd digit or the kind of this picture does not pass to the
    // next.
    _highDigit = -1;
    _isPictureReadable = false;
    if (!bytes.empty() && _receiver.OnBinaryObject(name, bytes.data(), int(bytes.size()))) {
        enterParagraph();
        // _now is already the surrounding group here, so it tells whether the picture stands in a
        // shape.
        _hasShapePicture = _now.destination == Destination::Shape;
        _hasShapePicture ? _builder.addFloatingImage(name) : _builder.addImage(name);
    }
}

// -- paragraphs, cells and notes --------------------------------------------------------------------------------------

void RtfInterpreter::beginNote()
{
    if (!beginAside(Destination::Text))
        return;
    const String32 key = String32::fromInt(++_noteCount);
    // The reference has to come before beginNote(), while the builder is still in the paragraph
    // that refers to the note.
    _builder.addNoteReference(key);
    _builder.beginNote(key);
    _now.isNote = true;
}

void RtfInterpreter::beginTextBox()
{
    if (!beginAside(Destination::Shape))
        return;
    _builder.beginTextBox();
    _now.isNote = false;
}

// A group holds one at most, and ends it.
bool RtfInterpreter::beginAside(Destination place)
{
    // A refused group has no saved state, so its end could not close an aside. A count above that
    // of the saved state means that this group has already begun one.
    const bool isInPlace = _now.destination == place && _refusedGroups == 0 && _now.asides == _outer.back().asides;
    _now.destination = isInPlace ? Destination::Text : Destination::Nowhere;
    if (!isInPlace)
        return false;
    // Must come before the count goes up, because enterTable() does nothing within an aside.
    enterParagraph();
    ++_now.asides;
    // The aside starts plain; the end of the group brings the outer formatting back.
    _now.formatting = {};
    return true;
}

void RtfInterpreter::enterParagraph()
{
    enterTable(_now.isInTable);
}

void RtfInterpreter::endParagraph()
{
    enterParagraph();
    // A copy, so that the heading level of the style and the title do not stick to the paragraphs
    // that follow.
    Formatting formatting = _now.formatting;
    // The paragraph's own level wins over that of its style.
    if (const auto style = _styleHeadingLevels.find(_now.style);
        style != _styleHeadingLevels.end() && !formatting.headingLevel)
        formatting.headingLevel = style->second;
    formatting.isTitle = _now.style == _titleStyle;
    // A note within a list item ends its paragraphs first. They stand at another depth, so the
    // marker waits for the item itself.
    if (_marker.isEmpty() || _now.asides != _markerAsides)
        return _builder.endParagraph(formatting);
    const ListItem item = itemWithLabel(std::exchange(_marker, {}), levelOfItem(formatting));
    _builder.endParagraph(formatting, &item);
}

// A list within a list may be one of its own, whose levels begin anew, but it stands further in.
int RtfInterpreter::levelOfItem(const Formatting& paragraph)
{
    // Compared by indent first, then by level, and kept in rising order. Items at indents 720,
    // 1440 and 720 get the levels 0, 1 and 0: the third removes the second place and finds its own
    // again.
    const std::pair place(paragraph.leftIndent.value_or(0), paragraph.listLevel.value_or(0));
    while (!_listPlaces.empty() && _listPlaces.back() > place)
        _listPlaces.pop_back();
    if (_listPlaces.empty() || _listPlaces.back() < place)
        _listPlaces.push_back(place);
    return int(_listPlaces.size()) - 1;
}

void RtfInterpreter::endCell()
{
    // Also opens a table for a cell whose paragraph lacks "intbl". With the cell open, the
    // enterTable() within endParagraph() then changes nothing.
    enterTable(true);
    endParagraph();
    // In a note or text box a cell is no more than a paragraph.
    if (_now.asides > 0 || !_isCellOpen)
        return;
    const size_t index = _cellIndex++;
    // A cell merged with the next stays open. If cell 1 continues cell 0, the first "cell" only
    // moves the index on, and the second closes both with the right edge of cell 1.
    if (_cellIndex < _row.size() && _row[_cellIndex].continuesCellBefore)
        return;
    _isCellOpen = false;
    // A row may have more cells than were defined; those get the defaults.
    const CellDefinition cell = index < _row.size() ? _row[index] : CellDefinition();
    _builder.endCell({.continuesCellAbove = cell.continuesCellAbove, .rightEdge = cell.rightEdge});
}

void RtfInterpreter::endRow()
{
    if (_now.asides > 0)
        return;
    _cellIndex = 0;
    _builder.endRow();
}

// The edges of cells above each other may differ by a hair.
void RtfInterpreter::defineCell(int rightEdge)
{
    // Within this range the difference of two edges cannot overflow.
    rightEdge = std::clamp(rightEdge, 0, kMaxEdge);
    const auto known =
        std::ranges::find_if(_cellEdges, [=](int edge) { return std::abs(edge - rightEdge) <= kEdgeTolerance; });
    // An edge near a known one takes its value: after 2880, 2910 becomes 2880 too, as they differ
    // by 30. Once the list is full, a new edge is used as it is.
    if (known != _cellEdges.end())
        rightEdge = *known;
    else if (_cellEdges.size() < kMaxCells)
        _cellEdges.push_back(rightEdge);
    _nextDefinition.rightEdge = rightEdge;
    if (_row.size() < kMaxCells)
        _row.push_back(_nextDefinition);
    _nextDefinition = {};
}

// No word begins or ends a table: each paragraph says whether it is in one.
void RtfInterpreter::enterTable(bool isInTable)
{
    // An open cell keeps the table open, whatever its next paragraph says, and an aside leaves the
    // table around it alone.
    if (_now.asides > 0 || _isCellOpen)
        return;
    // Edges are compared within one table only.
    if (!isInTable)
        _cellEdges.clear();
    // The exchange gives the old state, so the builder hears of a table only when that changes.
    if (std::exchange(_isTableOpen, isInTable) != isInTable)
        isInTable ? _builder.beginTable() : _builder.endTable();
    // After endCell() the next paragraph in the table opens the next cell here.
    _isCellOpen = isInTable;
    if (isInTable)
        _builder.beginCell();
}
