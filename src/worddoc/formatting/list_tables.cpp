// Overrides (LFO): a 32-bit count, then 16 bytes each, beginning with the id of a list. Then for each of them
// 4 bytes and the levels that it changes (LFOLVL): a start, flags, and perhaps a whole level.
// Definitions (LSTF): a 16-bit count, then 28 bytes each, beginning with the id. Behind that table follow the levels of
// all lists (LVL): a descriptor of 28 bytes, paragraph modifiers, character modifiers, and the text around the number.
#include "worddoc/formatting/list_tables.h"

#include "worddoc/formatting/list_text.h"
#include "worddoc/formatting/modifier_walk.h"
#include "worddoc/storage/word_source.h"

namespace {

constexpr uint32_t kOverridesField = 0x2EA;
constexpr uint32_t kOverrideSize = 16;
constexpr uint32_t kMaxOverrides = 32766;
constexpr uint32_t kChangedLevelCount = 12;
constexpr uint32_t kLevelChangeSize = 8;

constexpr uint32_t kDefinitionsField = 0x2E2;
constexpr uint32_t kDefinitionSize = 28;
constexpr uint32_t kDefinitionFlags = 26;
constexpr uint8_t kSimpleList = 0x01;

constexpr uint32_t kDescriptorSize = 28;
constexpr uint32_t kLevelFormat = 4;
constexpr uint32_t kLevelFlags = 5;
constexpr uint32_t kLevelPlaceholders = 6;
constexpr uint32_t kLevelCharacterModifiersSize = 24;
constexpr uint32_t kLevelParagraphModifiersSize = 25;
constexpr uint8_t kInDigits = 0x04;
constexpr uint8_t kNoRestart = 0x08;
constexpr uint32_t kMaxLabelLength = 50; // it is repeated with every item

int16_t firstLeftIndent(WordBytes modifiers)
{
    for (WordModifierWalk walk(Word97, modifiers); walk.next();)
        if (walk.meaning() == WordModifier::LeftIndent && walk.operand().s16(0) >= 0)
            return walk.operand().s16(0);
    return 0;
}

uint16_t levelCharacter(WordBytes descriptor, WordBytes text)
{
    uint32_t index = 0;
    if (!isBulletFormat(descriptor.u8(kLevelFormat))) {
        // The placeholders are counted from 1, so the last one's place is the index of what follows it.
        for (uint32_t i = 0; i < kWordListLevels && descriptor.u8(kLevelPlaceholders + i) != 0; ++i)
            index = descriptor.u8(kLevelPlaceholders + i);
        if (index == 0)
            return '.';
    }
    return text.holds(2 * index, 2) ? text.u16(2 * index) : '.';
}

std::u16string levelText(WordBytes text)
{
    std::u16string label;
    for (uint32_t offset = 0; offset < text.size() && label.size() < kMaxLabelLength; offset += 2)
        label += char16_t(text.u16(offset));
    return label;
}

WordListLevel parseLevel(WordBytes descriptor, WordBytes paragraphModifiers, WordBytes text)
{
    const bool isUnset = descriptor.copy() == std::vector<uint8_t>(kDescriptorSize);
    const uint32_t startAt = descriptor.u32(0);
    return {.startAt = uint16_t(isUnset || startAt > UINT16_MAX ? 1 : startAt),
            .character = levelCharacter(descriptor, text),
            .leftIndent = firstLeftIndent(paragraphModifiers),
            .numberFormat = descriptor.u8(kLevelFormat),
            .noRestart = (descriptor.u8(kLevelFlags) & kNoRestart) != 0,
            .isLegal = (descriptor.u8(kLevelFlags) & kInDigits) != 0,
            .text = levelText(text)};
}

// Moves the offset behind the level.
std::optional<WordListLevel> readLevel(const WordStream& tables, uint64_t& offset)
{
    const auto take = [&](uint32_t length) {
        offset += length;
        return tables.readTable(offset - length, length);
    };
    const auto descriptor = take(kDescriptorSize);
    if (!descriptor)
        return std::nullopt;
    const auto paragraphModifiers = take((*descriptor)[kLevelParagraphModifiersSize]);
    offset += (*descriptor)[kLevelCharacterModifiersSize];
    const auto textLength = take(2);
    if (!paragraphModifiers || !textLength)
        return std::nullopt;
    const auto text = take(2 * WordBytes(*textLength).u16(0));
    if (!text)
        return std::nullopt;
    return parseLevel(*descriptor, *paragraphModifiers, *text);
}

void readDefinitions(WordLists& lists, const WordStream& tables, WordBytes table, uint64_t levelsOffset)
{
    const uint32_t count = table.u16(0);
    if (table.size() != 2 + count * kDefinitionSize)
        return;
    for (uint32_t i = 0; i < count; ++i) {
        const WordBytes definition = table.part(2 + i * kDefinitionSize, kDefinitionSize);
        const uint8_t levelCount = definition.u8(kDefinitionFlags) & kSimpleList ? 1 : kWordListLevels;
        for (uint8_t number = 0; number < levelCount; ++number) {
            const std::optional<WordListLevel> level = readLevel(tables, levelsOffset);
            if (!level)
                return;
            lists.levels.try_emplace({definition.u32(0), number}, *level);
        }
    }
}

// Moves the offset behind the change.
bool readLevelChange(WordLists& lists, const WordStream& tables, uint16_t overrideIndex, uint64_t& offset)
{
    enum Flags : uint8_t { LevelNumber = 0x0F, HasStart = 0x10, HasLevel = 0x20 };
    const auto bytes = tables.readTable(offset, kLevelChangeSize);
    if (!bytes)
        return false;
    offset += kLevelChangeSize;
    const WordBytes change = *bytes;
    const uint8_t flags = change.u8(4);
    const uint8_t number = flags & LevelNumber;

    if (flags & HasLevel) {
        const std::optional<WordListLevel> level = readLevel(tables, offset);
        if (!level)
            return false;
        lists.changedLevels[{overrideIndex, number}] = *level;
    } else if (const WordListLevel* listed = wordFindListLevel(lists, overrideIndex, number);
               listed && (flags & HasStart)) {
        WordListLevel level = *listed;
        level.startAt = change.u16(0);
        lists.changedLevels[{overrideIndex, number}] = level;
    }
    return true;
}

void wordReadListOverrides(WordLists& lists, const WordStream& tables, WordBytes table, uint64_t tableOffset)
{
    const uint32_t count = table.u32(0);
    if (count > kMaxOverrides || !table.holds(4, count * kOverrideSize))
        return;
    for (uint32_t i = 0; i < count; ++i)
        lists.overrides.push_back(table.u32(4 + i * kOverrideSize));

    uint64_t offset = tableOffset + 4 + count * kOverrideSize;
    for (uint32_t i = 0; i < count; ++i) {
        offset += 4;
        for (int changes = table.u8(4 + i * kOverrideSize + kChangedLevelCount); changes > 0; --changes)
            if (!readLevelChange(lists, tables, uint16_t(i + 1), offset))
                return;
    }
}

bool namesListLevel(const WordLists& lists, uint16_t overrideIndex, uint8_t levelNumber)
{
    return overrideIndex >= 1 && overrideIndex <= lists.overrides.size() && levelNumber < kWordListLevels;
}

uint16_t nextNumberBefore97(WordLists& lists, int listOrdinal, const WordParagraphInfo& paragraph)
{
    const bool resumes = listOrdinal == lists.lastOrdinal + 1 &&
                         wordNumberFormatKind(paragraph.numberingLevel) == WordNumberingKind::Sequence;
    if (listOrdinal != lists.lastOrdinal && !resumes)
        lists.lastNumber = paragraph.listStart;
    else if (!paragraph.isBullet)
        ++lists.lastNumber;
    lists.lastOrdinal = listOrdinal;
    return lists.lastNumber;
}

WordListCounter counterOf(const WordLists& lists, uint16_t overrideIndex, uint8_t level)
{
    const auto change = lists.changedLevels.lower_bound({overrideIndex, 0});
    const bool isChanged = change != lists.changedLevels.end() && change->first.first == overrideIndex;
    return {lists.overrides[overrideIndex - 1], isChanged ? overrideIndex : uint16_t(0), level};
}

uint16_t firstNumberOf(const WordLists& lists, uint16_t overrideIndex, uint8_t levelNumber)
{
    const WordListLevel* level = wordFindListLevel(lists, overrideIndex, levelNumber);
    return level ? level->startAt : 1;
}

// The levels above begin with it when they have no number yet, and the deeper ones begin anew.
uint16_t nextNumber97(WordLists& lists, const WordParagraphInfo& paragraph)
{
    auto& counters = lists.counters;
    for (uint8_t above = 0; above < paragraph.listLevel; ++above)
        counters.try_emplace(counterOf(lists, paragraph.listOverride, above),
                             firstNumberOf(lists, paragraph.listOverride, above));
    const auto [counter, isNew] =
        counters.try_emplace(counterOf(lists, paragraph.listOverride, paragraph.listLevel), paragraph.listStart);
    if (!isNew)
        ++counter->second;
    if (!paragraph.noRestart)
        counters.erase(std::next(counter),
                       counters.lower_bound(counterOf(lists, paragraph.listOverride, kWordListLevels)));
    return counter->second;
}

// Of one level of the paragraph's list, as the labels of deeper levels repeat it.
std::u16string numberOfLevel(const WordLists& lists, const WordParagraphInfo& paragraph, uint8_t number, bool isLegal)
{
    const WordListLevel* level = wordFindListLevel(lists, paragraph.listOverride, number);
    const auto counter = lists.counters.find(counterOf(lists, paragraph.listOverride, number));
    const uint16_t value =
        counter != lists.counters.end() ? counter->second : firstNumberOf(lists, paragraph.listOverride, number);
    const uint8_t format = level ? level->numberFormat : uint8_t(WordDigits);
    return wordNumberText(isLegal ? inDigits(format) : format, value);
}

WordListMark nextMark97(WordLists& lists, const WordParagraphInfo& paragraph)
{
    const WordListLevel* level = wordFindListLevel(lists, paragraph.listOverride, paragraph.listLevel);
    if (!level)
        return {WordListKind::Numbers, 0};
    WordListMark mark{WordListKind::Labels, nextNumber97(lists, paragraph)};
    for (const char16_t c : level->text) {
        if (mark.text.size() >= kMaxLabelLength)
            break;
        if (c < kWordListLevels)
            mark.text += numberOfLevel(lists, paragraph, uint8_t(c), level->isLegal);
        else
            mark.text += c >= 0xE000 ? wordListText(c) : c; // there a font of symbols has its characters
    }
    return mark;
}

WordListMark nextMarkBefore97(WordLists& lists, int listOrdinal, const WordParagraphInfo& paragraph)
{
    WordListMark mark{WordListKind::Labels, nextNumberBefore97(lists, listOrdinal, paragraph)};
    if (paragraph.listOpening > ' ')
        mark.text += paragraph.listOpening;
    mark.text += wordNumberText(paragraph.numberFormat, mark.number);
    mark.text += paragraph.listCharacter > ' ' ? char16_t(paragraph.listCharacter) : u'.';
    return mark;
}

bool isPlainNumber(const WordListMark& mark)
{
    return mark.text == wordNumberText(WordDigits, mark.number) + u'.';
}

} // namespace

void wordReadLists8(WordLists& lists, const WordSource& source)
{
    const std::vector<uint8_t> definitions = source.tableAt(kDefinitionsField);
    readDefinitions(lists, source.tables, definitions,
                    uint64_t(source.header.u32(kDefinitionsField)) + definitions.size());
    const std::vector<uint8_t> overrides = source.tableAt(kOverridesField);
    wordReadListOverrides(lists, source.tables, overrides, source.header.u32(kOverridesField));
}

const WordListLevel* wordFindListLevel(const WordLists& lists, uint16_t overrideIndex, uint8_t levelNumber)
{
    if (!namesListLevel(lists, overrideIndex, levelNumber))
        return nullptr;
    if (const auto changed = lists.changedLevels.find({overrideIndex, levelNumber});
        changed != lists.changedLevels.end())
        return &changed->second;
    for (const uint8_t level : {levelNumber, uint8_t(0)})
        if (const auto found = lists.levels.find({lists.overrides[overrideIndex - 1], level});
            found != lists.levels.end())
            return &found->second;
    return nullptr;
}

WordListMark wordNextListNumber(WordLists& lists, int listOrdinal, WordVersion version,
                                const WordParagraphInfo& paragraph)
{
    WordListMark mark =
        version == Word97 ? nextMark97(lists, paragraph) : nextMarkBefore97(lists, listOrdinal, paragraph);
    const bool hasNoMark = version == Word97 && paragraph.numberFormat == WordNoNumber;
    if (isBulletFormat(paragraph.numberFormat) && !hasNoMark)
        return {WordListKind::Bullets, mark.number, std::u16string(1, wordListText(paragraph.listCharacter))};
    if (isPlainNumber(mark))
        mark.kind = WordListKind::Numbers;
    return mark;
}
