/*
 * Gathers the stretches of text into one list, divides it by character counts into a list for each
 * kind, and reads the characters back in order. Blocks are added first and all join the main text;
 * the split then gives each kind its share. Reading goes through one cursor kept in the document,
 * so a kind has to be read to its end before another is begun. The lookup from character position
 * to file offset keeps a table of first characters, which adding and splitting throw away.
 */
#include "worddoc/storage/text_blocks.h"

#include <string_view>
#include <utility>

#include "worddoc/word_document.h"

namespace {

constexpr uint16_t kEndOfText = 0xFFFF;

// The kinds count from 1, the lists from 0.
WordTextBlockList& listOf(WordText& text, WordTextKind kind)
{
    return text.lists[size_t(kind) - 1];
}

// Both offsets must run on, since the place of a character is reckoned from the start of its
// block. Width and modifier are held once for a block, so they must agree as well.
bool continues(const WordTextBlock& last, const WordTextBlock& next)
{
    return next.fileOffset == last.fileOffset + last.length && next.streamOffset == last.streamOffset + last.length &&
           next.twoByte == last.twoByte && next.modifier == last.modifier;
}

// Gives what stood behind that many characters.
WordTextBlockList cutAfter(WordTextBlockList& list, uint32_t characters)
{
    auto cut = list.begin();
    for (; cut != list.end() && characters >= cut->characters(); ++cut)
        characters -= cut->characters();

    // With 16-bit blocks of 10 and 20 characters and a cut after 15, the first block stays whole
    // and 5 characters are left over. The second is then cut 10 bytes in: 10 bytes stay, 30 go to
    // the rest.
    WordTextBlockList rest(cut, list.end());
    if (cut != list.end() && characters > 0) {
        const uint32_t kept = characters * cut->characterSize();
        rest.front().fileOffset += kept;
        rest.front().streamOffset += kept;
        rest.front().length -= kept;
        // Stepping on keeps the shortened block out of the erasure below.
        cut++->length = kept;
    }
    list.erase(cut, list.end());
    return rest;
}

// A byte that can't be read counts as text, so a failed read doesn't make a list look blank.
bool isBlank(WordFile& file, const WordTextBlock& block)
{
    // The length is given because the first of them is a zero byte. A 16-bit space passes as 0x20
    // and 0x00.
    constexpr std::string_view kBlanks("\0\t\n\v\f\r ", 7);
    WordFileWindow window;
    for (uint32_t offset = 0; offset < block.length; ++offset) {
        const int byte = window.byteAt(file, block.fileOffset + offset, block.length - offset);
        if (byte < 0 || kBlanks.find(char(byte)) == kBlanks.npos)
            return false;
    }
    return true;
}

void dropIfBlank(WordFile& file, WordTextBlockList& list)
{
    if (std::ranges::all_of(list, [&](const WordTextBlock& block) { return isBlank(file, block); }))
        list.clear();
}

// 0xFFFF after a failed read.
uint16_t readCode(WordDocument& document, const WordTextBlock& block)
{
    WordText::Cursor& cursor = document.text.cursor;
    // The cursor moves on before the read, so wordNextChar finds the end of the character in it.
    const uint32_t start = std::exchange(cursor.offset, cursor.offset + block.characterSize());
    uint16_t code = 0;
    for (uint32_t offset = start; offset < cursor.offset; ++offset) {
        const int byte = cursor.window.byteAt(document.file, block.fileOffset + offset, block.length - offset);
        if (byte < 0)
            return kEndOfText;
        // The low byte comes first: 0x41, 0x04 gives 0x0441.
        code |= uint16_t(byte << 8 * (offset - start));
    }
    return code;
}

} // namespace

bool wordAddTextBlock(WordDocument& document, const WordTextBlock& block)
{
    // An odd length would leave half a character at the end of a 16-bit block.
    if (block.fileOffset == kWordNoOffset || block.streamOffset == kWordNoOffset || block.length == 0 ||
        (block.twoByte && block.length % 2 != 0)) {
        wordErrorMessage("Software (textblock) error");
        return false;
    }
    document.text.firstCharacters.clear();
    WordTextBlockList& list = listOf(document.text, WordTextKind::Main);
    if (!list.empty() && continues(list.back(), block))
        list.back().length += block.length;
    else
        list.push_back(block);
    return true;
}

void wordSplitTextKinds(WordDocument& document, const WordTextLengths& lengths)
{
    WordText& text = document.text;
    text.firstCharacters.clear();
    // Main is also the first list that the loop fills, so its blocks are moved out beforehand.
    WordTextBlockList rest = std::move(listOf(text, WordTextKind::Main));
    for (size_t i = 0; i < kWordTextKindCount; ++i) {
        // Each kind takes all that is left and gives back what exceeds its length. What remains
        // after the last kind is dropped.
        text.lists[i] = std::move(rest);
        rest = cutAfter(text.lists[i], lengths[i]);
    }
    dropIfBlank(document.file, listOf(text, WordTextKind::TextBoxes));
    dropIfBlank(document.file, listOf(text, WordTextKind::HeaderTextBoxes));
}

std::optional<WordTextChar> wordNextChar(WordDocument& document, WordTextKind kind)
{
    WordText::Cursor& cursor = document.text.cursor;
    const WordTextBlockList& list = listOf(document.text, kind);
    // The step to the next block waits for the next call. One step is enough, because neither
    // adding nor cutting leaves an empty block.
    if (cursor.block < list.size() && cursor.offset >= list[cursor.block].length) {
        ++cursor.block;
        cursor.offset = 0;
    }
    if (cursor.block < list.size()) {
        const WordTextBlock& block = list[cursor.block];
        const uint32_t offset = cursor.offset;
        if (const uint16_t code = readCode(document, block); code != kEndOfText)
            return WordTextChar{code, block.modifier, block.fileOffset + offset, block.fileOffset + cursor.offset,
                                block.streamOffset + offset};
    }
    cursor = {};
    return std::nullopt;
}

bool wordHasTextBoxText(const WordDocument& document)
{
    return !wordTextBlocks(document, WordTextKind::TextBoxes).empty();
}

bool wordHasHeaderTextBoxText(const WordDocument& document)
{
    return !wordTextBlocks(document, WordTextKind::HeaderTextBoxes).empty();
}

std::span<const WordTextBlock> wordTextBlocks(const WordDocument& document, WordTextKind kind)
{
    return document.text.lists[size_t(kind) - 1];
}

uint32_t wordMainCharacterToFile(WordDocument& document, uint32_t characterPosition)
{
    const std::span<const WordTextBlock> list = wordTextBlocks(document, WordTextKind::Main);
    std::vector<uint32_t>& firstCharacters = document.text.firstCharacters;
    if (firstCharacters.empty()) {
        uint32_t characters = 0;
        for (const WordTextBlock& block : list)
            firstCharacters.push_back(std::exchange(characters, characters + block.characters()));
    }
    // With blocks of 10 and 5 characters the table holds 0 and 10. Position 12 falls in the second
    // block, 2 characters in; position 15 would be 5 in, which is past its end, and gives no
    // offset.
    const auto behind = std::ranges::upper_bound(firstCharacters, characterPosition);
    if (behind == firstCharacters.begin())
        return kWordNoOffset;
    const WordTextBlock& block = list[size_t(behind - firstCharacters.begin()) - 1];
    const uint32_t inside = characterPosition - behind[-1];
    return inside < block.characters() ? block.fileOffset + inside * block.characterSize() : kWordNoOffset;
}
