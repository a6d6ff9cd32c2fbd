#include "worddoc/formatting/format_records.h"

#include <map>

#include "worddoc/formatting/list_text.h"

namespace {

constexpr int16_t kMinHeadingSpace = 120;
constexpr int16_t kMaxSpace = 2160;
constexpr uint8_t kWhite = 8;
constexpr uint8_t kLightGray = 16;

struct Records {
    std::vector<WordParagraphInfo> paragraphs;
    std::vector<WordCharacterInfo> characters;
    WordSectionInfo firstSection;
    std::map<uint32_t, WordSectionInfo> sections; // by stream offset
    std::vector<WordRowInfo> rows;
    std::map<uint32_t, uint32_t> pictures;
};

Records records;

bool isHeading(const WordParagraphInfo& paragraph)
{
    return paragraph.styleIndex >= 1 && paragraph.styleIndex <= kWordListLevels;
}

template <class Record>
void addOrReplaceLast(std::vector<Record>& list, const Record& record)
{
    if (!list.empty() && list.back().position == record.position)
        list.back() = record;
    else
        list.push_back(record);
}

template <class Record>
const Record* after(const std::vector<Record>& list, const Record* record)
{
    const size_t index = record ? size_t(record - list.data()) + 1 : 0;
    return index < list.size() ? &list[index] : nullptr;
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

void wordNormaliseParagraph(WordParagraphInfo& paragraph)
{
    const int16_t minSpace = isHeading(paragraph) ? kMinHeadingSpace : 0;
    paragraph.spaceBefore = std::clamp(paragraph.spaceBefore, minSpace, kMaxSpace);
    paragraph.spaceAfter = std::clamp(paragraph.spaceAfter, minSpace, kMaxSpace);
    paragraph.leftIndent = std::max<int16_t>(paragraph.leftIndent, 0);
    paragraph.rightIndent = std::min<int16_t>(paragraph.rightIndent, 0);
    paragraph.listText = wordListText(paragraph.listCharacter, paragraph.numberFormat);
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

void wordAddParagraph(WordParagraphInfo paragraph)
{
    wordNormaliseParagraph(paragraph);
    addOrReplaceLast(records.paragraphs, paragraph);
}

void wordAddCharacter(WordCharacterInfo character)
{
    wordAdjustCharacter(character);
    addOrReplaceLast(records.characters, character);
}

void wordAddSection(const WordSectionInfo& section, uint32_t streamOffset)
{
    if (records.sections.empty())
        records.firstSection = section;
    records.sections.try_emplace(streamOffset, section);
}

void wordAddRow(WordRowInfo row)
{
    if (row.start == kWordNoOffset || row.start == row.end)
        return;
    for (int16_t& width : std::span(row.columnWidth).first(row.columnCount))
        width = std::max<int16_t>(width, 0);
    records.rows.push_back(row);
}

void wordAddPictureRef(const WordPictureRef& picture)
{
    if (picture.dataOffset != kWordNoOffset)
        records.pictures.try_emplace(picture.position, picture.dataOffset);
}

const WordParagraphInfo* wordNextParagraph(const WordParagraphInfo* paragraph)
{
    return after(records.paragraphs, paragraph);
}

const WordCharacterInfo* wordNextCharacter(const WordCharacterInfo* character)
{
    return after(records.characters, character);
}

const WordRowInfo* wordNextRow(const WordRowInfo* row)
{
    return after(records.rows, row);
}

const WordSectionInfo* wordFindSection(const WordSectionInfo* previous, uint32_t streamOffset)
{
    if (!previous || streamOffset == 0)
        return &records.firstSection;
    const auto found = records.sections.lower_bound(streamOffset);
    return found != records.sections.end() && found->first - streamOffset <= 1 ? &found->second : previous;
}

uint32_t wordFindPictureRef(uint32_t fileOffset)
{
    const auto found = records.pictures.find(fileOffset);
    return found == records.pictures.end() ? kWordNoOffset : found->second;
}

void wordFreeFormatRecords()
{
    records = {};
}
