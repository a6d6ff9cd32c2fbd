// Overrides (LFO): a 32-bit count, then 16 bytes each, beginning with the id of a list. Then for each of them
// 4 bytes and the levels that it changes (LFOLVL): a start, flags, and perhaps a whole level.
// Definitions (LSTF): a 16-bit count, then 28 bytes each, beginning with the id. Behind that table follow the levels of
// all lists (LVL): a descriptor of 28 bytes, paragraph modifiers, character modifiers, and the text around the number.
#include "worddoc/formatting/list_tables.h"

#include <map>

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
constexpr uint8_t kNoRestart = 0x08;

struct Lists {
    std::vector<uint32_t> overrides;                                     // ids of lists
    std::map<std::pair<uint32_t, uint8_t>, WordListLevel> levels;        // by id and level
    std::map<std::pair<uint16_t, uint8_t>, WordListLevel> changedLevels; // by override and level
    std::map<std::pair<uint16_t, uint8_t>, uint16_t> counters;           // by override and level
    int lastOrdinal = 0;                                                 // these two before Word 97
    uint16_t lastNumber = 0;
};

Lists lists;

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

WordListLevel parseLevel(WordBytes descriptor, WordBytes paragraphModifiers, WordBytes text)
{
    const bool isUnset = descriptor.copy() == std::vector<uint8_t>(kDescriptorSize);
    const uint32_t startAt = descriptor.u32(0);
    return {.startAt = uint16_t(isUnset || startAt > UINT16_MAX ? 1 : startAt),
            .character = levelCharacter(descriptor, text),
            .leftIndent = firstLeftIndent(paragraphModifiers),
            .numberFormat = descriptor.u8(kLevelFormat),
            .noRestart = (descriptor.u8(kLevelFlags) & kNoRestart) != 0};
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

void readDefinitions(const WordStream& tables, WordBytes table, uint64_t levelsOffset)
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
bool readLevelChange(const WordStream& tables, uint16_t overrideIndex, uint64_t& offset)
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
    } else if (const WordListLevel* listed = wordFindListLevel(overrideIndex, number); listed && (flags & HasStart)) {
        WordListLevel level = *listed;
        level.startAt = change.u16(0);
        lists.changedLevels[{overrideIndex, number}] = level;
    }
    return true;
}

void wordReadListOverrides(const WordStream& tables, WordBytes table, uint64_t tableOffset)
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
            if (!readLevelChange(tables, uint16_t(i + 1), offset))
                return;
    }
}

bool namesListLevel(uint16_t overrideIndex, uint8_t levelNumber)
{
    return overrideIndex >= 1 && overrideIndex <= lists.overrides.size() && levelNumber < kWordListLevels;
}

uint16_t nextNumberBefore97(int listOrdinal, const WordParagraphInfo& paragraph)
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

uint16_t nextNumber97(const WordParagraphInfo& paragraph)
{
    if (!namesListLevel(paragraph.listOverride, paragraph.listLevel))
        return 0;
    auto& counters = lists.counters;
    const auto [counter, isNew] =
        counters.try_emplace({paragraph.listOverride, paragraph.listLevel}, paragraph.listStart);
    if (!isNew)
        ++counter->second;
    if (!paragraph.noRestart)
        counters.erase(std::next(counter), counters.lower_bound({paragraph.listOverride, kWordListLevels}));
    return counter->second;
}

} // namespace

void wordReadLists8(const WordSource& source)
{
    const std::vector<uint8_t> definitions = source.tableAt(kDefinitionsField);
    readDefinitions(source.tables, definitions, uint64_t(source.header.u32(kDefinitionsField)) + definitions.size());
    const std::vector<uint8_t> overrides = source.tableAt(kOverridesField);
    wordReadListOverrides(source.tables, overrides, source.header.u32(kOverridesField));
}

void wordFreeLists()
{
    lists = {};
}

const WordListLevel* wordFindListLevel(uint16_t overrideIndex, uint8_t levelNumber)
{
    if (!namesListLevel(overrideIndex, levelNumber))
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

uint16_t wordNextListNumber(int listOrdinal, WordVersion version, const WordParagraphInfo& paragraph)
{
    if (listOrdinal <= 0)
        return 0;
    return version == Word97 ? nextNumber97(paragraph) : nextNumberBefore97(listOrdinal, paragraph);
}
