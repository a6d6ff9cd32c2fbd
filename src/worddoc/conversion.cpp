// The conversion: the text is read character by character, the records that begin at a character are applied, and what
// the character stands for goes into the current line or to a hook. Of the kinds of text, the main text is written,
// then the endnotes and the text boxes.
#include <new>
#include <utility>

#include "core/text/unicode_units.h"
#include "worddoc/document_setup.h"
#include "worddoc/formatting/list_text.h"
#include "worddoc/storage/picture_header.h"
#include "worddoc/text/character_map.h"
#include "worddoc/text/equation_field.h"
#include "worddoc/text/output_line.h"
#include "worddoc/word_document.h"
#include "worddoc/word_output.h"

namespace {

constexpr size_t kMaxFieldCode = 1000;
enum FieldMark : uint16_t { FieldBegin = 19, FieldSeparator = 20, FieldEnd = 21 };

constexpr size_t kSeparatorHyphens = 23;
constexpr int32_t kSpaceAfterTable = 600; // millipoints for each half-point of the font's size

WordWidth lineWidthOf(int32_t columns)
{
    constexpr WordWidth kMinLineWidth = 45 * kWordColumnWidth;
    return columns == 0 ? INT32_MAX : std::clamp(columns * kWordColumnWidth, kMinLineWidth, kWordMaxLineWidth);
}

bool isBreak(char32_t code)
{
    return code >= WordLineBreak && code <= WordColumnBreak;
}

// Follows a list of records through the text. A record may begin at a character that shows nothing; it stays due until
// one comes that does.
template <class Record>
class RecordCursor {
public:
    explicit RecordCursor(const std::vector<Record>& records) : _records(records) {}

    void pass(uint32_t fileOffset)
    {
        if (_coming && _coming->position == fileOffset)
            _due = std::exchange(_coming, wordNextRecord(_records, _coming));
    }

    // Where no record is due, the next paragraph begins with this.
    void fallBackOn(const Record& record) { _fallback = record; }

    // A record holds for this character alone.
    bool holdsOnly(const WordTextChar& character) const
    {
        return _due && _due->position == character.fileOffset && _coming && _coming->position == character.fileEnd;
    }

    // What holds for the next character that shows something.
    const Record& coming(const Record& current) const { return _due ? *_due : _fallback ? *_fallback : current; }

    std::optional<Record> take(char32_t code)
    {
        if (!_due && code == WordParagraphEnd)
            return std::nullopt;
        const std::optional<Record> record = _due ? *_due : _fallback;
        _due = nullptr;
        _fallback.reset();
        return record;
    }

private:
    const std::vector<Record>& _records;
    const Record* _coming = wordNextRecord<Record>(_records, nullptr);
    const Record* _due = nullptr;
    std::optional<Record> _fallback;
};

class Conversion {
public:
    Conversion(WordDocument& document, WordDiagram& diagram) : _document(document), _diagram(diagram) {}

    void run();

private:
    void convertText(WordTextKind kind);
    void endText();
    void writeSeparator();

    void passRecords(const WordTextChar& character);
    void followField(uint16_t code);
    char32_t translate(const WordTextChar& character, WordTextKind kind);
    void convert(char32_t code, const WordTextChar& character);

    void fallBackOnNextStyle();
    void enterRow();
    void leaveTable(char32_t code);
    void breakPageOrColumn(char32_t code, uint32_t streamOffset);
    void applyCharacter(const WordCharacterInfo& character);
    void applyParagraph(const WordParagraphInfo& paragraph, bool isNumbered);
    void applyList(const WordParagraphInfo& paragraph);
    void endList();
    void beginParagraphOrItem();

    bool isDropped(char32_t code) const;
    void dispatch(char32_t code, uint32_t fileOffset);
    char16_t shownCharacter(char16_t character) const;
    void putBreak(char32_t code);
    void endLostCell();
    void putPicture(uint32_t dataOffset);

    void cutFullLine();
    void endRowIfDue();
    void flushLine();
    void endParagraph();
    int32_t spaceAfter() const { return _paragraph.spaceAfter * kWordMillipointsPerTwip; }

    WordDocument& _document;
    const WordVersion _version = _document.origin.version;
    WordDiagram& _diagram;
    const WordReaderOptions& _options = _document.options;
    const WordWidth _lineWidth = lineWidthOf(_options.lineWidth);

    RecordCursor<WordParagraphInfo> _paragraphs{_document.records.paragraphs};
    RecordCursor<WordCharacterInfo> _characters{_document.records.characters};
    WordParagraphInfo _paragraph{.nextStyleIndex = 0};
    WordCharacterInfo _character;
    const WordSectionInfo* _section = wordFindSection(_document.records, nullptr, 0);

    WordOutputLine _line;
    int _fieldsInCode = 0; // the one whose code is being read, and those that the code holds
    std::u16string _fieldCode;
    bool _atParagraphStart = true;
    bool _afterPageBreak = false;
    int _endnoteCount = 0;

    int _listCount = 0;
    bool _inList = false;
    WordListKind _listKind = WordListKind::Bullets;
    std::optional<uint16_t> _pendingItem; // its number
    std::u16string _pendingLabel;         // the paragraph begins with it

    // The current one, or the next.
    const WordRowInfo* _row = wordNextRecord<WordRowInfo>(_document.records.rows, nullptr);
    bool _rowStartsHere = false;
    bool _rowEndsHere = false;
    bool _rowEndByPiece = false;
    bool _insideRow = false;
    bool _tableOpen = false;
    bool _atBlockStart = true; // of a paragraph or cell, also within a row
    uint16_t _pieceModifier = 0;
    bool _pieceEndsRow = false;
};

// -- the kinds of text ------------------------------------------------------------------------------------------------

void Conversion::run()
{
    wordOutNoteVersion(_diagram, _version);
    convertText(WordTextKind::Main);

    if (std::exchange(_endnoteCount, 0) > 0) // the notes count themselves again
        writeSeparator();
    convertText(WordTextKind::Endnotes);

    if (wordHasTextBoxText(_document))
        writeSeparator();
    convertText(WordTextKind::TextBoxes);

    if (wordHasHeaderTextBoxText(_document))
        writeSeparator();
    convertText(WordTextKind::HeaderTextBoxes);
}

void Conversion::convertText(WordTextKind kind)
{
    while (const std::optional<WordTextChar> character = wordNextChar(_document, kind)) {
        passRecords(*character);
        if (const char32_t code = translate(*character, kind); code != WordNothing)
            convert(code, *character);
    }
    endText();
}

// Nothing that one kind of text leaves open reaches into the next.
void Conversion::endText()
{
    flushLine();
    endList();
    wordOutCloseTable(_diagram);
    endParagraph();
    _fieldsInCode = 0;
    _insideRow = _tableOpen = false;
}

void Conversion::writeSeparator()
{
    _line.append(std::string(kSeparatorHyphens, '-'));
    flushLine();
    endParagraph();
}

// -- one character ----------------------------------------------------------------------------------------------------

void Conversion::passRecords(const WordTextChar& character)
{
    if (std::exchange(_pieceModifier, character.modifier) != character.modifier) {
        const WordPieceChange* change = wordGetModifierList(_document, character.modifier);
        _pieceEndsRow = change && change->endsRow;
    }
    // In a damaged file a row may begin within a paragraph: that one stays whole, and the row is text.
    _rowStartsHere |= _atBlockStart && _row && _row->start == character.fileOffset;
    const bool isRowEnd = _row && _row->end == character.fileOffset;
    if (_insideRow || _rowStartsHere) {
        _rowEndsHere |= isRowEnd;
        _rowEndByPiece |= _pieceEndsRow;
    } else if (isRowEnd) {
        _row = wordNextRecord(_document.records.rows, _row); // a piece has ended it before
    }
    _paragraphs.pass(character.fileOffset);
    _characters.pass(character.fileOffset);
}

// Of a field only its result is shown, which stands behind the separator.
void Conversion::followField(uint16_t code)
{
    if (code == FieldBegin)
        ++_fieldsInCode;
    else if (_fieldsInCode > 0 && (code == FieldEnd || (code == FieldSeparator && _fieldsInCode == 1)))
        --_fieldsInCode;
}

char32_t Conversion::translate(const WordTextChar& character, WordTextKind kind)
{
    const int fieldsBefore = _fieldsInCode;
    followField(character.code);
    const uint16_t font = _characters.coming(_character).fontNumber;
    const char32_t code = wordTranslateChar(_document, character.code, character.fileOffset, font);
    if (_fieldsInCode > 0) {
        if (fieldsBefore == 0)
            _fieldCode.clear();
        else if (code >= ' ' && code < WordFootnoteReference && _fieldCode.size() < kMaxFieldCode)
            _fieldCode += char16_t(code);
        return WordNothing;
    }
    if (fieldsBefore > 0 && character.code == FieldEnd && !wordEquationText(_fieldCode).empty())
        return WordEquation;
    const bool isOwnMarkOfEndnote = code == WordOtherNoteReference && kind == WordTextKind::Endnotes;
    return isOwnMarkOfEndnote ? char32_t(WordEndnoteReference) : code;
}

void Conversion::convert(char32_t code, const WordTextChar& character)
{
    if (std::exchange(_rowStartsHere, false))
        enterRow();
    if (_tableOpen && !_insideRow)
        leaveTable(code);
    if (code == WordPageBreak || code == WordColumnBreak)
        breakPageOrColumn(code, character.streamOffset);

    if (const auto record = _characters.take(code))
        applyCharacter(*record);
    const bool isOnlyBreak = code == WordPageBreak && _paragraphs.holdsOnly(character);
    if (const auto record = _paragraphs.take(code))
        applyParagraph(*record, !isOnlyBreak);
    if (code == WordParagraphEnd)
        fallBackOnNextStyle();
    beginParagraphOrItem();

    _afterPageBreak = code == WordPageBreak;
    _atBlockStart = code == WordCellEnd || (isBreak(code) && code != WordLineBreak);
    if (isDropped(code))
        return;
    dispatch(code, character.fileOffset);

    _tableOpen = _insideRow;
    if (_insideRow)
        endRowIfDue();
    else if (!isHighSurrogate(code)) // its other half has to follow in the same run
        cutFullLine();
}

// -- what begins and ends before it -----------------------------------------------------------------------------------

void Conversion::fallBackOnNextStyle()
{
    WordParagraphInfo paragraph = wordGetStyleParagraph(_document.styles, _paragraph.nextStyleIndex);
    wordNormaliseParagraph(paragraph);
    _paragraphs.fallBackOn(paragraph);

    WordCharacterInfo character = wordGetStyleCharacter(_document.styles, _paragraph.nextStyleIndex);
    wordAdjustCharacter(character);
    _characters.fallBackOn(character);
}

void Conversion::enterRow()
{
    flushLine();
    _insideRow = true;
}

void Conversion::leaveTable(char32_t code)
{
    wordOutCloseTable(_diagram);
    _tableOpen = false;
    if (!isBreak(code))
        wordOutParagraphEnd(_diagram, _line.fontSize(), _line.fontSize() * kSpaceAfterTable);
}

void Conversion::breakPageOrColumn(char32_t code, uint32_t streamOffset)
{
    const WordSectionInfo* before = _section;
    if (code == WordPageBreak)
        _section = wordFindSection(_document.records, _section, streamOffset);
    if (_insideRow)
        return;
    flushLine();
    if (code == WordPageBreak) {
        wordOutIgnoredBreak(_diagram, spaceAfter(), *_section != *before);
        _line.beginWithSpace(); // the paragraph may go on
    } else {
        wordOutParagraphEnd(_diagram, _line.fontSize(), spaceAfter());
    }
}

void Conversion::applyCharacter(const WordCharacterInfo& character)
{
    _character = character;
    _line.setFormat(character);
}

void Conversion::applyParagraph(const WordParagraphInfo& paragraph, bool isNumbered)
{
    if (!_insideRow) {
        if (_afterPageBreak) // the end of a section is the end of its last paragraph, too
            endParagraph();
        wordOutParagraphStyle(_diagram, paragraph);
    }
    _paragraph = paragraph;
    if (paragraph.isDropCap) { // a line of text has no room for its size
        _character.fontSize = wordGetStyleCharacter(_document.styles, paragraph.styleIndex).fontSize;
        _line.setFormat(_character);
    }
    if (isNumbered && wordIsListParagraph(paragraph, _version))
        applyList(paragraph);
    else
        endList();
    if (isNumbered && wordIsNumberedHeading(paragraph, _version))
        _pendingLabel = wordNextListNumber(_document.lists, _listCount, _version, paragraph).text;
}

// A cell is plain text, and so are the marks of the lists in it.
void Conversion::applyList(const WordParagraphInfo& paragraph)
{
    if (!_inList)
        ++_listCount;
    const WordListMark mark = wordNextListNumber(_document.lists, _listCount, _version, paragraph);
    const bool isItem = !_insideRow && (mark.kind != WordListKind::Labels || !mark.text.empty());
    if (!isItem || mark.kind != _listKind)
        endList();
    if (!isItem || mark.kind == WordListKind::Labels)
        _pendingLabel = mark.text;
    if (!isItem)
        return;

    if (!_inList)
        wordOutListBegin(_diagram, mark.kind);
    _inList = true;
    _listKind = mark.kind;
    _pendingItem = mark.number;
}

void Conversion::endList()
{
    if (std::exchange(_inList, false))
        wordOutListEnd(_diagram);
    _pendingItem.reset();
}

void Conversion::beginParagraphOrItem()
{
    if (_pendingItem && _line.width() == 0)
        wordOutListItemBegin(_diagram, *std::exchange(_pendingItem, std::nullopt));
    if (std::exchange(_atParagraphStart, false))
        wordOutOpenParagraph(_diagram);
    if (!_pendingLabel.empty())
        _line.append(std::exchange(_pendingLabel, {}) + u' ');
}

// -- what it stands for -----------------------------------------------------------------------------------------------

// Marks and breaks take effect also in text that is not shown.
bool Conversion::isDropped(char32_t code) const
{
    return code >= ' ' && code < WordFootnoteReference &&
           ((_options.hideHiddenText && _character.has(WordHidden)) ||
            (_options.dropDeletedText && _character.has(WordDeleted)));
}

void Conversion::dispatch(char32_t code, uint32_t fileOffset)
{
    switch (code) {
    case WordPicture:
        return putPicture(wordFindPictureRef(_document.records, fileOffset));
    case WordCellEnd:
        return _insideRow ? _line.append(char16_t(WordCellEnd)) : endLostCell();
    case WordTab:
        return _line.append(u' ');
    case WordLineBreak:
    case WordParagraphEnd:
        return _insideRow ? _line.append(u'\n') : putBreak(code);
    case WordPageBreak:
    case WordColumnBreak:
        return;
    case WordFootnoteReference:
        return _line.append(char16_t(WordNoteMark));
    case WordEquation:
        return _line.append(wordEquationText(_fieldCode));
    case WordEndnoteReference:
        return _line.append("[" + wordRomanNumeral(++_endnoteCount) + "]");
    case WordOtherNoteReference:
        return _line.append("[?]");
    default:
        return _line.append(shownCharacter(char16_t(code)));
    }
}

char16_t Conversion::shownCharacter(char16_t character) const
{
    constexpr char16_t kSymbolsPlace = '(';
    if (_character.symbol != 0 && character == kSymbolsPlace)
        return _character.symbol;
    return _character.has(WordCapitals) ? wordToUpper(character) : character;
}

void Conversion::putBreak(char32_t code)
{
    const bool beginsNextParagraph = code == WordParagraphEnd && _paragraph.isDropCap;
    if (beginsNextParagraph)
        return;
    flushLine();
    if (code == WordParagraphEnd)
        endParagraph();
    else
        wordOutLineBreak(_diagram);
}

// The cells of a row whose columns are unknown follow each other as paragraphs.
void Conversion::endLostCell()
{
    if (!_line.hasText())
        return;
    flushLine();
    endParagraph();
}

void Conversion::putPicture(uint32_t dataOffset)
{
    WordPictureInfo picture;
    const WordPictureResult result = wordReadPictureInfo(_document, dataOffset, picture);
    if (result == WordPictureResult::Bitmap && picture.kind != WordPictureKind::Dib && !_insideRow) {
        wordWriteLine(_diagram, _line); // the picture is written at once, so the text before it has to go first
        _line.clear();
    }
    if (result == WordPictureResult::Unreadable ||
        !wordOutPicture(_diagram, _document, result == WordPictureResult::Unsupported, dataOffset, picture))
        _line.append("[pic]");
}

// -- what ends after it -----------------------------------------------------------------------------------------------

void Conversion::cutFullLine()
{
    const WordWidth rightIndent = _paragraph.rightIndent * kWordMillipointsPerTwip;
    const WordWidth width = _line.width();
    if (width == 0 || width + wordLeftPosition(_diagram) < _lineWidth + rightIndent)
        return;

    WordOutputLine rest = _line.split();
    if (_line.endsWithSpace())
        rest.beginWithSpace();
    wordJustifyLine(_diagram, _line, _lineWidth, rightIndent, _paragraph.alignment);
    _line = std::move(rest);
    if (_line.width() > 0)
        wordSetLeftIndent(_diagram, _paragraph.leftIndent * kWordMillipointsPerTwip);
}

void Conversion::endRowIfDue()
{
    if (_rowEndsHere) {
        wordWriteTableRow(_diagram, _line, *_row);
        _row = wordNextRecord(_document.records.rows, _row);
    } else if (_rowEndByPiece) {
        flushLine(); // no record has its columns, so it is shown as plain text
    }
    if (_rowEndsHere || _rowEndByPiece) {
        _line.clear();
        _insideRow = _rowEndsHere = _rowEndByPiece = false;
    }
}

void Conversion::flushLine()
{
    if (_line.hasText())
        wordAlignLine(_diagram, _line, _lineWidth, _paragraph.alignment);
    _line.clear();
}

void Conversion::endParagraph()
{
    wordOutParagraphEnd(_diagram, _line.fontSize(), spaceAfter());
    _atParagraphStart = true;
}

} // namespace

WordResult wordConvertDocument(WordFile& file, uint32_t size, WordDiagram& diagram, const WordReaderOptions& options)
{
    try {
        WordDocument document{file, options};
        const WordResult result = wordInitDocument(document, size);
        if (result == WordResult::Converted)
            Conversion(document, diagram).run();
        return result;
    } catch (const std::bad_alloc&) {
        wordErrorMessage("Memory allocation failed, unable to continue");
        return WordResult::Damaged;
    }
}
