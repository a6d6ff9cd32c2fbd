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

std::array<BlockList, kWordTextKindCount> lists;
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
    BlockList& list = listOf(WordTextKind::Main);
    if (!list.empty() && continues(list.back(), block))
        list.back().length += block.length;
    else
        list.push_back({block});
    return true;
}

void wordSplitTextKinds(WordFile& file, const WordTextLengths& lengths, bool roundUp)
{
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
    WordTextPlace following;
    for (size_t i = 0; i < kWordTextKindCount; ++i) {
        const BlockList& list = lists[i];
        const WordTextKind kind = WordTextKind(i + 1);
        for (auto block = list.begin(); block != list.end(); ++block) {
            const uint32_t inside = streamOffset - block->streamOffset;
            if (inside < block->paddedLength())
                return {block->fileOffset + inside, kind};
            if (inside == block->paddedLength() && block + 1 != list.end())
                following = {block[1].fileOffset, kind};
        }
    }
    return following;
}

uint32_t wordMainTextIndex(uint32_t fileOffset)
{
    uint32_t before = 0;
    for (const StoredBlock& block : listOf(WordTextKind::Main)) {
        if (const uint32_t inside = fileOffset - block.fileOffset; inside < block.paddedLength())
            return before + inside;
        before += block.paddedLength();
    }
    return kWordNoOffset;
}

uint32_t wordMainCharacterToFile(uint32_t characterPosition)
{
    for (const StoredBlock& block : listOf(WordTextKind::Main)) {
        if (characterPosition < block.characters())
            return block.fileOffset + characterPosition * block.characterSize();
        characterPosition -= block.characters();
    }
    return kWordNoOffset;
}

uint32_t wordFirstStreamOffset()
{
    const BlockList& list = listOf(WordTextKind::Main);
    return list.empty() ? kWordNoOffset : list.front().streamOffset;
}
