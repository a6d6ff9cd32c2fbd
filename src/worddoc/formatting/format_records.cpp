#include "worddoc/formatting/format_records.h"

namespace {

constexpr int16_t kMinHeadingSpace = 120;
constexpr int16_t kMaxSpace = 2160;
constexpr uint8_t kWhite = 8;
constexpr uint8_t kLightGray = 16;

bool isHeading(const WordParagraphInfo& paragraph)
{
    return paragraph.styleIndex >= 1 && paragraph.styleIndex <= kWordListLevels;
}

void takeLook(WordParagraphInfo& dropCap, const WordParagraphInfo& next)
{
    const uint32_t position = dropCap.position;
    dropCap = next;
    dropCap.position = position;
    dropCap.isDropCap = true;
}

template <class Record>
void addOrReplaceLast(std::vector<Record>& list, const Record& record)
{
    if (!list.empty() && list.back().position == record.position)
        list.back() = record;
    else
        list.push_back(record);
}

} // namespace

WordNumberingKind wordNumberFormatKind(uint8_t numberingLevel)
{
    switch (numberingLevel) {
    case 0:
        return WordNumberingKind::None;
    case 10:
        return WordNumberingKind::Numbered;
    case 11:
        return WordNumberingKind::Sequence;
    case 12:
        return WordNumberingKind::Bullet;
    default:
        return numberingLevel <= kWordListLevels ? WordNumberingKind::Outline : WordNumberingKind::None;
    }
}

bool wordIsListParagraph(const WordParagraphInfo& paragraph, WordVersion version)
{
    return !isHeading(paragraph) && (version == Word97 ? paragraph.listOverride : paragraph.numberingLevel) != 0;
}

// Before Word 97 the numbers of headings are defined by the section.
bool wordIsNumberedHeading(const WordParagraphInfo& paragraph, WordVersion version)
{
    return isHeading(paragraph) && version == Word97 && paragraph.listOverride != 0;
}

void wordNormaliseParagraph(WordParagraphInfo& paragraph)
{
    const int16_t minSpace = isHeading(paragraph) ? kMinHeadingSpace : 0;
    paragraph.spaceBefore = std::clamp(paragraph.spaceBefore, minSpace, kMaxSpace);
    paragraph.spaceAfter = std::clamp(paragraph.spaceAfter, minSpace, kMaxSpace);
    paragraph.leftIndent = std::max<int16_t>(paragraph.leftIndent, 0);
    paragraph.rightIndent = std::min<int16_t>(paragraph.rightIndent, 0);
}

void wordAdjustCharacter(WordCharacterInfo& character)
{
    int size = character.fontSize;
    if (character.has(WordSmallCapitals)) {
        character.set(WordSmallCapitals, false);
        character.set(WordCapitals, true);
        size = (4 * size + 2) / 5;
    }
    if (character.has(WordSuperscript) || character.has(WordSubscript))
        size = (2 * size + 1) / 3;
    character.fontSize = uint16_t(std::clamp(size, kWordMinFontSize, kWordMaxFontSize));
    if (character.colour == kWhite)
        character.colour = kLightGray;
}

void wordAddParagraph(WordFormatRecords& records, WordParagraphInfo paragraph)
{
    wordNormaliseParagraph(paragraph);
    if (!records.paragraphs.empty() && records.paragraphs.back().isDropCap)
        takeLook(records.paragraphs.back(), paragraph);
    addOrReplaceLast(records.paragraphs, paragraph);
}

void wordAddCharacter(WordFormatRecords& records, WordCharacterInfo character)
{
    wordAdjustCharacter(character);
    addOrReplaceLast(records.characters, character);
}

void wordAddSection(WordFormatRecords& records, const WordSectionInfo& section, uint32_t streamOffset)
{
    if (records.sections.empty())
        records.firstSection = section;
    records.sections.try_emplace(streamOffset, section);
}

void wordAddRow(WordFormatRecords& records, WordRowInfo row)
{
    if (row.start == kWordNoOffset || row.start == row.end)
        return;
    for (int16_t& width : std::span(row.columnWidth).first(row.columnCount))
        width = std::max<int16_t>(width, 0);
    records.rows.push_back(row);
}

void wordAddPictureRef(WordFormatRecords& records, const WordPictureRef& picture)
{
    if (picture.dataOffset != kWordNoOffset)
        records.pictures.try_emplace(picture.position, picture.dataOffset);
}

const WordSectionInfo* wordFindSection(const WordFormatRecords& records, const WordSectionInfo* previous,
                                       uint32_t streamOffset)
{
    if (!previous || streamOffset == 0)
        return &records.firstSection;
    const auto found = records.sections.lower_bound(streamOffset);
    return found != records.sections.end() && found->first - streamOffset <= 1 ? &found->second : previous;
}

uint32_t wordFindPictureRef(const WordFormatRecords& records, uint32_t fileOffset)
{
    const auto found = records.pictures.find(fileOffset);
    return found == records.pictures.end() ? kWordNoOffset : found->second;
}
