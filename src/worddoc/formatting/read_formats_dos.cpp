// Word for DOS keeps its formatting in pages of 128 bytes behind the text: characters, paragraphs, then the tables of
// footnotes and sections. A page holds the position of its first run, for each run the position of its end and the
// offset of its block, and in its last byte the number of runs. A block is a length and the first so many bytes of a
// structure; the others have their default values.
#include "worddoc/formatting/property_readers.h"

#include "worddoc/formatting/run_list.h"

namespace {

constexpr uint32_t kPageSize = 128;
// A byte offset in 32 bits, whereas the fields below hold page numbers in 16 bits.
constexpr uint32_t kTextEndField = 14;
constexpr uint32_t kParagraphPageField = 18;
constexpr uint32_t kFootnotePageField = 20;
constexpr uint32_t kSectionPageField = 24;
constexpr uint32_t kPageAfterSectionsField = 26;

// An entry gives only the end of its run; the start is the end before it. The blocks are views of
// the page, so its bytes must last as long as the runs are used.
void addRuns(WordBytes page, WordRunList& runs)
{
    constexpr uint32_t kEntrySize = 6;
    constexpr uint32_t kMaxBlockOffset = 121;
    // Bytes 4 to 126, without the count in byte 127. Block offsets are measured from byte 4 as
    // well: an offset of 100 has its length in byte 104 and its data from byte 105.
    const WordBytes content = page.part(4, kPageSize - 5);
    uint32_t start = page.u32(0);
    // However high the count, no more than 20 entries of 6 bytes fit into the 123 bytes.
    for (uint32_t i = 0; i < page.u8(kPageSize - 1) && content.holds(i * kEntrySize, kEntrySize); ++i) {
        const uint32_t end = content.u32(i * kEntrySize);
        const uint32_t offset = content.u16(i * kEntrySize + 4);
        // Other offsets, such as 0, mean the default properties. At 121 the length byte still has
        // one byte of content behind it, at 122.
        const bool hasBlock = offset >= 1 && offset <= kMaxBlockOffset;
        runs.add({start, end, hasBlock ? content.part(offset + 1, content.u8(offset)) : WordBytes()});
        start = end;
    }
}

WordRunList readPages(const WordSource& source, uint64_t first, uint64_t end)
{
    WordRunList runs;
    for (uint64_t number = first; number < end; ++number) {
        auto page = source.document.readTable(number * kPageSize, kPageSize);
        // The pages read so far still count.
        if (!page)
            break;
        // The list takes the page over first, so that the blocks point to bytes it owns and not to
        // a local that ends with this round.
        addRuns(runs.keepPage(std::move(*page)), runs);
    }
    return runs;
}

// Codes 88 to 94 become styles 1 to 7, so 90 gives 3. Another code changes nothing, which lets
// parseParagraph try two places in turn.
void applyHeadingCode(uint8_t code, WordParagraphInfo& paragraph)
{
    constexpr uint8_t kFirstHeading = 88;
    constexpr uint8_t kLastHeading = 94;
    if (code < kFirstHeading || code > kLastHeading)
        return;
    paragraph.styleIndex = code - kFirstHeading + 1;
    paragraph.numberingLevel = 1;
}

WordParagraphInfo parseParagraph(WordBytes block)
{
    // A field that the block does not wholly hold counts as 0.
    const auto twips = [&](uint32_t offset) { return block.holds(offset, 2) ? block.s16(offset) : int16_t(0); };
    WordParagraphInfo paragraph{.styleIndex = 0,
                                .nextStyleIndex = 0,
                                .spaceBefore = twips(12),
                                .spaceAfter = twips(14),
                                .leftIndent = twips(6),
                                .firstLineIndent = twips(8),
                                .rightIndent = twips(4),
                                .alignment = WordAlignment(block.u8(1) & 3)};
    // Bit 0 tells whether the seven bits above it count as a code: 0xB5 has it set and gives 90,
    // so style 3.
    if (const bool hasStyle = block.u8(0) & 1; hasStyle)
        applyHeadingCode(block.u8(0) >> 1, paragraph);
    // Comes second, so a heading code here wins over the one from byte 0, while another code
    // leaves that one standing.
    applyHeadingCode(block.u8(2) & 0x7F, paragraph);
    return paragraph;
}

WordCharacterInfo parseCharacter(WordBytes block)
{
    constexpr uint8_t kColours[] = {1, 6, 4, 2, 3, 5, 7, 8};
    // The two lowest bits are flags and the six above them the font number: 0x0D is bold, not
    // italic, in font 3.
    const uint8_t font = block.u8(1);
    const uint8_t effects = block.u8(3);
    // Read as signed, so that 0xFA is -6 and makes a subscript.
    const int8_t raise = int8_t(block.u8(5));

    WordCharacterInfo character;
    character.set(WordBold, font & 0x01);
    character.set(WordItalic, font & 0x02);
    character.fontNumber = font >> 2;
    character.set(WordUnderline, effects & 0x05);
    character.set(WordStrike, effects & 0x02);
    character.set(WordCapitals, effects & 0x10);
    character.set(WordSmallCapitals, effects & 0x20);
    character.set(WordHidden, effects & 0x80);
    character.set(WordSuperscript, raise > 0);
    character.set(WordSubscript, raise < 0);
    // The test keeps the default size when the block ends before this byte.
    if (block.holds(2, 1))
        character.fontSize = block.u8(2);
    // The mask keeps the index within the eight entries of kColours.
    if (block.holds(6, 1))
        character.colour = kColours[block.u8(6) & 7];
    return character;
}

WordSectionInfo readSection(const WordSource& source, uint32_t offset, uint32_t tableOffset)
{
    constexpr uint8_t kBreakKind = 0x06;
    WordSectionInfo section;
    // A block has to lie between the start of the text and the section table; another offset means
    // the default properties.
    if (offset < source.textStart() || offset >= tableOffset)
        return section;
    // The length in byte 0 must be at least 2 for byte 2 to belong to the block.
    if (const auto block = source.document.readTable(offset, 3); block && (*block)[0] > 1)
        section.newPage = (*block)[2] & kBreakKind;
    return section;
}

} // namespace

void wordReadSectionsDos(WordDocument& document, const WordSource& source)
{
    constexpr uint32_t kEntrySize = 10;
    // When both fields name the same page, there is no room for a section table and no section is
    // added.
    if (source.header.u16(kSectionPageField) == source.header.u16(kPageAfterSectionsField))
        return;
    const uint32_t tableOffset = source.header.u16(kSectionPageField) * kPageSize;
    const auto count = source.document.readTable(tableOffset, 2);
    if (!count)
        return;
    const auto table = source.document.readTable(tableOffset + 4, WordBytes(*count).u16(0) * kEntrySize);
    if (!table)
        return;
    // The table is a whole number of entries long, so 3 sections give 30 bytes and the loop ends
    // after three rounds.
    for (WordBytes entry = *table; entry.size() > 0; entry = entry.from(kEntrySize))
        wordAddSection(document.records, readSection(source, entry.u32(6), tableOffset),
                       source.textStart() + entry.u32(0));
}

void wordReadParagraphsDos(WordDocument& document, const WordSource& source)
{
    const uint32_t first = source.header.u16(kParagraphPageField);
    WordRunList runs = readPages(source, first, source.header.u16(kFootnotePageField));
    runs.forEachParagraph(document, [&](uint32_t position, const WordRunPart& end) {
        WordParagraphInfo paragraph = parseParagraph(end.block);
        paragraph.position = position;
        wordAddParagraph(document.records, paragraph);
    });
}

void wordReadCharactersDos(WordDocument& document, const WordSource& source)
{
    // Rounds up to the first page behind the text: an end at 300 gives page 3, which starts at
    // 384, and an end at 256 gives page 2. In 64 bits the sum cannot wrap.
    const uint64_t first = (uint64_t(source.header.u32(kTextEndField)) + kPageSize - 1) / kPageSize;
    WordRunList runs = readPages(source, first, source.header.u16(kParagraphPageField));
    // The style index is not needed, but the runs still begin again at each recorded paragraph, so
    // wordReadParagraphsDos has to come first.
    runs.forEachCharacterRun(document, [&](uint32_t position, uint16_t, const WordRunPart& part) {
        WordCharacterInfo character = parseCharacter(part.block);
        character.position = position;
        wordAddCharacter(document.records, character);
    });
}
