// Sections, paragraphs, table rows and character runs from Word 1 to Word 97.
#include "worddoc/formatting/property_readers.h"

#include "worddoc/formatting/property_page.h"
#include "worddoc/formatting/style_sheet.h"
#include "worddoc/storage/data_blocks.h"
#include "worddoc/storage/piece_table.h"

namespace {

// A fast save may change the look of a whole piece: by a group of modifiers, or by one in the code of Word 6.
WordVersion codeOfPiece(WordVersion version, uint16_t pieceModifier)
{
    return pieceModifier & 1 ? version : Word6;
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

std::optional<WordSectionInfo> readSection(const WordSource& source, uint32_t offset, uint32_t lengthSize)
{
    WordSectionInfo section;
    if (offset == kWordNoOffset)
        return section;
    const auto length = source.document.readTable(offset, lengthSize);
    if (!length)
        return std::nullopt;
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
    if (version < Word6)
        return {wordStyleOfCode2(block.u8(1)), block.part(1, length).from(kStyleAndHeightSize2)};
    if (version < Word97)
        return {block.u8(1), block.part(1, length).from(2)};
    const WordBytes content = length > 0 ? block.part(1, length - 1) : block.part(2, 2 * block.u8(1));
    return {content.u16(0), content.from(2)};
}

// A row is a series of paragraphs in a table, the last of which is only a mark and carries the columns.
class RowCollector {
public:
    explicit RowCollector(WordVersion version) : _version(version) {}

    void addParagraph(uint32_t position, WordBytes modifiers)
    {
        switch (wordApplyRowModifiers(_version, modifiers, _row)) {
        case WordRowKind::InTable:
            if (_row.start == kWordNoOffset)
                _row.start = position;
            break;
        case WordRowKind::NotRowEnd:
            break;
        case WordRowKind::RowEnd:
            // Before Word 6 a paragraph end stands before the mark.
            _row.end = _version < Word6 ? position + 1 : position;
            wordAddRow(_row);
            _row = {};
            break;
        case WordRowKind::NotInTable:
        case WordRowKind::Unknown: // also the end of a row whose modifiers are too long for a page
            _row = {};
            break;
        }
    }

private:
    WordVersion _version;
    WordRowInfo _row;
};

// -- characters -------------------------------------------------------------------------------------------------------

void addCharacterRun(WordVersion version, uint32_t position, uint16_t styleIndex, const WordRunPart& part)
{
    const WordBytes modifiers = part.block.part(1, part.block.u8(0));
    WordCharacterInfo character = wordGetStyleCharacter(styleIndex);
    wordApplyCharacterModifiers(version, styleIndex, modifiers, character);
    wordApplyCharacterModifiers(codeOfPiece(version, part.pieceModifier), styleIndex,
                                wordGetModifierList(part.pieceModifier), character);
    character.position = position;
    wordAddCharacter(character);

    if (const uint32_t location = wordPictureLocation(version, modifiers); location != kWordNoOffset)
        wordAddPictureRef({position, wordDataOffsetToFile(location)});
}

} // namespace

void wordReadSections(const WordSource& source)
{
    const SectionLayout layout = source.pick(kSections2, kSections6, kSections8);
    const std::vector<uint8_t> bytes = source.tableAt(layout.tableField);
    const WordPositionTable table(bytes, layout.entrySize);
    for (uint32_t i = 0; i < table.count(); ++i)
        if (const auto section = readSection(source, table.entry(i).u32(2), layout.lengthSize))
            wordAddSection(*section, source.textStart() + table.position(i));
}

void wordReadParagraphs(const WordSource& source)
{
    RowCollector rows(source.version);
    wordReadParagraphRuns(source).forEachParagraph([&](uint32_t position, const WordRunPart& end) {
        const ParagraphBlock block = parseParagraphBlock(source.version, end.block);
        WordParagraphInfo paragraph = wordGetStyleParagraph(block.styleIndex);
        wordApplyParagraphModifiers(source.version, block.modifiers, paragraph);
        wordApplyParagraphModifiers(codeOfPiece(source.version, end.pieceModifier),
                                    wordGetModifierList(end.pieceModifier), paragraph);
        paragraph.position = position;
        wordAddParagraph(paragraph);
        rows.addParagraph(position, block.modifiers);
    });
}

void wordReadCharacters(const WordSource& source)
{
    wordReadCharacterRuns(source).forEachCharacterRun(
        [&](uint32_t position, uint16_t styleIndex, const WordRunPart& part) {
            addCharacterRun(source.version, position, styleIndex, part);
        });
}
