// Sections, paragraphs, table rows and character runs from Word 1 to Word 97.
#include "worddoc/formatting/property_readers.h"

#include "worddoc/formatting/modifier_walk.h"
#include "worddoc/formatting/modifiers.h"
#include "worddoc/formatting/property_page.h"

namespace {

// Null both when there is no list and when the budget is used up; callers then keep what the style
// and the run gave. The budget is charged on each call, because many runs may share one list and
// would otherwise apply it without limit.
const WordPieceChange* changeOfPiece(WordDocument& document, uint16_t modifier)
{
    const WordPieceChange* change = wordGetModifierList(document, modifier);
    return change && document.budget.take(change->modifiers.size()) ? change : nullptr;
}

// -- sections ---------------------------------------------------------------------------------------------------------

struct SectionLayout {
    uint32_t tableField;
    uint32_t entrySize;
    uint32_t lengthSize; // before the modifiers that an entry points to
};

constexpr SectionLayout kSections2 = {0x7C, 6, 1};
constexpr SectionLayout kSections6 = {0x88, 12, 2};
constexpr SectionLayout kSections8 = {0xCA, 12, 2};

// No value drops the section, while an entry without an offset still counts as a section with the
// default properties.
std::optional<WordSectionInfo> readSection(const WordSource& source, uint32_t offset, uint32_t lengthSize)
{
    WordSectionInfo section;
    if (offset == kWordNoOffset)
        return section;
    const auto length = source.document.readTable(offset, lengthSize);
    if (!length)
        return std::nullopt;
    // With a lengthSize of 1 the length has no second byte, and u16 has to take it as 0. The sum
    // is made in 64 bits, since an offset near the 32-bit limit would wrap round to a small one.
    const auto modifiers = source.document.readTable(uint64_t(offset) + lengthSize, WordBytes(*length).u16(0));
    if (!modifiers)
        return std::nullopt;
    wordApplySectionModifiers(source.version, *modifiers, section);
    return section;
}

// -- paragraphs -------------------------------------------------------------------------------------------------------

struct ParagraphBlock {
    uint16_t styleIndex = 0;
    WordBytes modifiers;
};

// A block (PAPX) begins with its length in 16-bit words. Word 97 counts that byte in, or puts a 0 before it.
ParagraphBlock parseParagraphBlock(WordVersion version, WordBytes block)
{
    constexpr uint32_t kStyleAndHeightSize2 = 7;
    const int length = 2 * block.u8(0);
    // The style byte counts among the 7 that are skipped: a first byte of 5 means 10 bytes, of
    // which 3 are modifiers.
    if (version < Word6)
        return {wordStyleOfCode2(block.u8(1)), block.part(1, length).from(kStyleAndHeightSize2)};
    // The style index is taken from one byte, though two are skipped before the modifiers.
    if (version < Word97)
        return {block.u8(1), block.part(1, length).from(2)};
    // A first byte of 5 leaves 2 * 5 - 1 = 9 bytes: 2 for the style and 7 of modifiers. After a
    // first byte of 0 the second one counts: 6 there means 12 bytes from offset 2, so 10 of
    // modifiers.
    const WordBytes content = length > 0 ? block.part(1, length - 1) : block.part(2, 2 * block.u8(1));
    return {content.u16(0), content.from(2)};
}

// Modifiers that are too long for a page, such as those of a row with many columns, lie in the stream of pictures; then
// the page has only their place.
std::vector<uint8_t> modifiersStoredElsewhere(WordDocument& document, const WordSource& source, WordBytes modifiers)
{
    // The first such modifier decides. An empty result tells the caller to use the page's own
    // modifiers, whether there was no such modifier, its place could not be read or the budget ran
    // out.
    for (WordModifierWalk walk(source.version, modifiers); walk.next();) {
        if (walk.meaning() != WordModifier::StoredElsewhere)
            continue;
        const uint64_t offset = walk.operand().u32(0);
        const auto length = source.data.readTable(offset, 2);
        // Many paragraphs may point to the same long list, so each reading is charged before it is
        // done.
        if (!length || !document.budget.take(WordBytes(*length).u16(0)))
            break;
        return source.data.readTable(offset + 2, WordBytes(*length).u16(0)).value_or(std::vector<uint8_t>());
    }
    return {};
}

// A row is a series of paragraphs in a table, the last of which is only a mark and carries the columns.
class RowCollector {
public:
    RowCollector(WordFormatRecords& records, WordVersion version) : _records(records), _version(version) {}

    // Must be called in the order of the text, as _row carries over from call to call. With table
    // paragraphs at 100 and 120 and the mark at 140, the row starts at 100 and is added when the
    // mark comes.
    void addParagraph(uint32_t position, WordBytes modifiers)
    {
        switch (wordApplyRowModifiers(_version, modifiers, _row)) {
        case WordRowKind::InTable:
            // Later paragraphs of the same row must not move its start.
            if (_row.start == kWordNoOffset)
                _row.start = position;
            break;
        case WordRowKind::NotRowEnd:
            break;
        case WordRowKind::RowEnd:
            // Before Word 6 a paragraph end stands before the mark.
            _row.end = _version < Word6 ? position + 1 : position;
            wordAddRow(_records, _row);
            _row = {};
            break;
        case WordRowKind::NotInTable:
        case WordRowKind::Unknown: // also the end of a row whose modifiers are too long for a page
            // Without this, a row that breaks off would lend its start to the next one.
            _row = {};
            break;
        }
    }

private:
    WordFormatRecords& _records;
    WordVersion _version;
    WordRowInfo _row;
};

// -- characters -------------------------------------------------------------------------------------------------------

void addCharacterRun(WordDocument& document, WordVersion version, uint32_t position, uint16_t styleIndex,
                     const WordRunPart& part)
{
    const WordBytes modifiers = part.block.part(1, part.block.u8(0));
    // Later steps override earlier ones: first the style, then the run's own modifiers, then the
    // change of its piece, which is read by the rules of its own version and not the document's.
    WordCharacterInfo character = wordGetStyleCharacter(document.styles, styleIndex);
    wordApplyCharacterModifiers(document, version, styleIndex, modifiers, character);
    if (const WordPieceChange* change = changeOfPiece(document, part.pieceModifier))
        wordApplyCharacterModifiers(document, change->version, styleIndex, change->modifiers, character);
    character.position = position;
    wordAddCharacter(document.records, character);

    // Only the run's own modifiers are searched for a picture, not those of the piece.
    if (const uint32_t location = wordPictureLocation(version, modifiers); location != kWordNoOffset)
        wordAddPictureRef(document.records, {position, wordDataOffsetToFile(document.data, location)});
}

} // namespace

void wordReadSections(WordDocument& document, const WordSource& source)
{
    const SectionLayout layout = source.pick(kSections2, kSections6, kSections8);
    const std::vector<uint8_t> bytes = source.tableAt(layout.tableField);
    const WordPositionTable table(bytes, layout.entrySize);
    for (uint32_t i = 0; i < table.count(); ++i)
        if (const auto section = readSection(source, table.entry(i).u32(2), layout.lengthSize))
            wordAddSection(document.records, *section, source.textStart() + table.position(i));
}

// The stylesheet must be read before, or the paragraphs start from the defaults instead of their
// styles.
void wordReadParagraphs(WordDocument& document, const WordSource& source)
{
    RowCollector rows(document.records, source.version);
    wordReadParagraphRuns(source).forEachParagraph(document, [&](uint32_t position, const WordRunPart& end) {
        ParagraphBlock block = parseParagraphBlock(source.version, end.block);
        // Has to live as long as block.modifiers, which becomes a view of it and is used down to
        // the last line of the lambda.
        const std::vector<uint8_t> elsewhere = modifiersStoredElsewhere(document, source, block.modifiers);
        if (!elsewhere.empty())
            block.modifiers = elsewhere;
        // The style index still comes from the page, even when the modifiers lay elsewhere.
        WordParagraphInfo paragraph = wordGetStyleParagraph(document.styles, block.styleIndex);
        wordApplyParagraphModifiers(document, source.version, block.modifiers, paragraph);
        if (const WordPieceChange* change = changeOfPiece(document, end.pieceModifier))
            wordApplyParagraphModifiers(document, change->version, change->modifiers, paragraph);
        paragraph.position = position;
        wordAddParagraph(document.records, paragraph);
        // Rows are told from the paragraph's own modifiers; the change of the piece is not passed
        // on.
        rows.addParagraph(position, block.modifiers);
    });
}

// Has to follow wordReadParagraphs: the places and styles of the paragraphs come from
// document.records, and without them each run would get style 0.
void wordReadCharacters(WordDocument& document, const WordSource& source)
{
    wordReadCharacterRuns(source).forEachCharacterRun(
        document, [&](uint32_t position, uint16_t styleIndex, const WordRunPart& part) {
            addCharacterRun(document, source.version, position, styleIndex, part);
        });
}
