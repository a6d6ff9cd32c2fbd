#include "worddoc/storage/text_blocks.h"

#include <string_view>
#include <utility>

#include "worddoc/storage/compound_file.h"
#include "worddoc/storage/file_window.h"
#include "worddoc/word_reader.h"

namespace {

constexpr uint16_t kEndOfText = 0xFFFF;

struct StoredBlock : WordTextBlock {
    uint32_t padding = 0; // bytes behind the text that the cursor passes as zeros

    uint32_t characterSize() const { return twoByte ? 2 : 1; }
    uint32_t characters() const { return length / characterSize(); }
    uint32_t paddedLength() const { return length + padding; }
};

using BlockList = std::vector<StoredBlock>;

struct WordTextCursor {
    size_t block = 0;
    uint32_t offset = 0;
    WordFileWindow window;
};

struct IndexEntry {
    uint32_t start; // what the block is looked up by
    WordTextKind kind;
    uint32_t block; // of that kind
    uint32_t bytesBefore;
};

using BlockIndex = std::vector<IndexEntry>; // sorted by start

// Every run of formatting looks for its block, and a scattered document has thousands of them.
struct BlockIndexes {
    BlockIndex byStreamOffset; // of all kinds; the others are of main text
    BlockIndex byFileOffset;
    BlockIndex byCharacter;
};

std::array<BlockList, kWordTextKindCount> lists;
std::optional<BlockIndexes> indexes; // made when they are first asked for, once the lists are complete
WordTextCursor cursor;

BlockList& listOf(WordTextKind kind)
{
    return lists[size_t(kind) - 1];
}

bool continues(const WordTextBlock& last, const WordTextBlock& next)
{
    return next.fileOffset == last.fileOffset + last.length && next.streamOffset == last.streamOffset + last.length &&
           next.twoByte == last.twoByte && next.modifier == last.modifier;
}

// Gives what stood behind that many characters.
BlockList cutAfter(BlockList& list, uint32_t characters)
{
    auto cut = list.begin();
    for (; cut != list.end() && characters >= cut->characters(); ++cut)
        characters -= cut->characters();

    BlockList rest(cut, list.end());
    if (cut != list.end() && characters > 0) {
        const uint32_t kept = characters * cut->characterSize();
        rest.front().fileOffset += kept;
        rest.front().streamOffset += kept;
        rest.front().length -= kept;
        cut++->length = kept;
    }
    list.erase(cut, list.end());
    return rest;
}

bool isBlank(WordFile& file, const StoredBlock& block)
{
    constexpr std::string_view kBlanks("\0\t\n\v\f\r ", 7);
    WordFileWindow window;
    for (uint32_t offset = 0; offset < block.length; ++offset) {
        const int byte = window.byteAt(file, block.fileOffset + offset, block.length - offset);
        if (byte < 0 || kBlanks.find(char(byte)) == kBlanks.npos)
            return false;
    }
    return true;
}

void dropIfBlank(WordFile& file, BlockList& list)
{
    if (std::ranges::all_of(list, [&](const StoredBlock& block) { return isBlank(file, block); }))
        list.clear();
}

// Word fills the file block in which a piece ends with zeros, and may let a run of formatting begin among them.
void addPadding(BlockList& list, const std::vector<uint32_t>& sortedStarts)
{
    for (size_t i = 0; i + 1 < list.size(); ++i) {
        StoredBlock& block = list[i];
        const uint32_t end = block.fileOffset + block.length;
        uint32_t padding = (kWordBigBlockSize - end % kWordBigBlockSize) % kWordBigBlockSize;
        if (const auto next = std::ranges::lower_bound(sortedStarts, end); next != sortedStarts.end())
            padding = std::min(padding, *next - end);
        block.padding = padding - padding % block.characterSize();
    }
}

void padAllLists()
{
    std::vector<uint32_t> starts;
    for (const BlockList& list : lists)
        for (const StoredBlock& block : list)
            starts.push_back(block.fileOffset);
    std::ranges::sort(starts);
    for (BlockList& list : lists)
        addPadding(list, starts);
}

BlockIndexes makeIndexes()
{
    BlockIndexes made;
    for (size_t i = 0; i < kWordTextKindCount; ++i) {
        const WordTextKind kind = WordTextKind(i + 1);
        uint32_t bytes = 0;
        uint32_t characters = 0;
        for (uint32_t number = 0; number < lists[i].size(); ++number) {
            const StoredBlock& block = lists[i][number];
            made.byStreamOffset.push_back({block.streamOffset, kind, number, bytes});
            if (kind == WordTextKind::Main) {
                made.byFileOffset.push_back({block.fileOffset, kind, number, bytes});
                made.byCharacter.push_back({characters, kind, number, bytes});
            }
            bytes += block.paddedLength();
            characters += block.characters();
        }
    }
    std::ranges::sort(made.byStreamOffset, {}, &IndexEntry::start);
    std::ranges::sort(made.byFileOffset, {}, &IndexEntry::start);
    return made;
}

// The last block that begins there or before it, if any.
const IndexEntry* findBlock(BlockIndex BlockIndexes::*index, uint32_t position)
{
    if (!indexes)
        indexes = makeIndexes();
    const BlockIndex& entries = *indexes.*index;
    const auto behind = std::ranges::upper_bound(entries, position, {}, &IndexEntry::start);
    return behind == entries.begin() ? nullptr : &behind[-1];
}

// 0xFFFF after a failed read.
uint16_t readCode(WordFile& file, const StoredBlock& block)
{
    const uint32_t start = std::exchange(cursor.offset, cursor.offset + block.characterSize());
    uint16_t code = 0;
    for (uint32_t offset = start; offset < std::min(cursor.offset, block.length); ++offset) {
        const int byte = cursor.window.byteAt(file, block.fileOffset + offset, block.length - offset);
        if (byte < 0)
            return kEndOfText;
        code |= uint16_t(byte << 8 * (offset - start));
    }
    return code;
}

} // namespace

bool wordAddTextBlock(const WordTextBlock& block)
{
    if (block.fileOffset == kWordNoOffset || block.streamOffset == kWordNoOffset || block.length == 0 ||
        (block.twoByte && block.length % 2 != 0)) {
        wordErrorMessage("Software (textblock) error");
        return false;
    }
    indexes.reset();
    BlockList& list = listOf(WordTextKind::Main);
    if (!list.empty() && continues(list.back(), block))
        list.back().length += block.length;
    else
        list.push_back({block});
    return true;
}

void wordSplitTextKinds(WordFile& file, const WordTextLengths& lengths, bool roundUp)
{
    indexes.reset();
    BlockList rest = std::move(listOf(WordTextKind::Main));
    for (size_t i = 0; i < kWordTextKindCount; ++i) {
        lists[i] = std::move(rest);
        rest = cutAfter(lists[i], lengths[i]);
    }
    if (roundUp)
        padAllLists();
    dropIfBlank(file, listOf(WordTextKind::TextBoxes));
    dropIfBlank(file, listOf(WordTextKind::HeaderTextBoxes));
}

void wordFreeTextBlocks()
{
    lists = {};
    indexes.reset();
    cursor = {};
}

std::optional<WordTextChar> wordNextChar(WordFile& file, WordTextKind kind)
{
    const BlockList& list = listOf(kind);
    if (cursor.block < list.size() && cursor.offset >= list[cursor.block].paddedLength()) {
        ++cursor.block;
        cursor.offset = 0;
    }
    if (cursor.block < list.size()) {
        const StoredBlock& block = list[cursor.block];
        const uint32_t offset = cursor.offset;
        if (const uint16_t code = readCode(file, block); code != kEndOfText)
            return WordTextChar{code, block.modifier, block.fileOffset + offset, block.streamOffset + offset};
    }
    cursor = {};
    return std::nullopt;
}

bool wordHasTextBoxText()
{
    return !listOf(WordTextKind::TextBoxes).empty();
}

bool wordHasHeaderTextBoxText()
{
    return !listOf(WordTextKind::HeaderTextBoxes).empty();
}

// The offset just behind a block, unless another block holds it, means the character that follows in the text.
WordTextPlace wordStreamToFileAndKind(uint32_t streamOffset)
{
    const IndexEntry* entry = findBlock(&BlockIndexes::byStreamOffset, streamOffset);
    if (!entry)
        return {};
    const BlockList& list = listOf(entry->kind);
    const StoredBlock& block = list[entry->block];
    const uint32_t inside = streamOffset - entry->start;
    if (inside < block.paddedLength())
        return {block.fileOffset + inside, entry->kind};
    if (inside == block.paddedLength() && entry->block + 1 < list.size())
        return {list[entry->block + 1].fileOffset, entry->kind};
    return {};
}

uint32_t wordMainTextIndex(uint32_t fileOffset)
{
    const IndexEntry* entry = findBlock(&BlockIndexes::byFileOffset, fileOffset);
    const uint32_t inside = entry ? fileOffset - entry->start : 0;
    const bool holds = entry && inside < listOf(WordTextKind::Main)[entry->block].paddedLength();
    return holds ? entry->bytesBefore + inside : kWordNoOffset;
}

uint32_t wordMainCharacterToFile(uint32_t characterPosition)
{
    const IndexEntry* entry = findBlock(&BlockIndexes::byCharacter, characterPosition);
    if (!entry)
        return kWordNoOffset;
    const StoredBlock& block = listOf(WordTextKind::Main)[entry->block];
    const uint32_t inside = characterPosition - entry->start;
    return inside < block.characters() ? block.fileOffset + inside * block.characterSize() : kWordNoOffset;
}

uint32_t wordFirstStreamOffset()
{
    const BlockList& list = listOf(WordTextKind::Main);
    return list.empty() ? kWordNoOffset : list.front().streamOffset;
}
