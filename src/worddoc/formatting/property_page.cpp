// A page has its number of runs n in its last byte. It begins with n + 1 stream offsets and n entries, whose first byte
// is half the offset of the run's block in the page.
#include "worddoc/formatting/property_page.h"

namespace {

constexpr uint32_t kPageSize = 512;
constexpr uint32_t kRunCountByte = kPageSize - 1;

struct PageLayout {
    uint32_t binTableField;
    uint32_t firstPageField; // these two before Word 97
    uint32_t pageCountField;
    uint32_t entrySize;
};

constexpr PageLayout kParagraphPages2 = {0xA6, 0x140, 0x144, 1};
constexpr PageLayout kParagraphPages6 = {0xC0, 0x18C, 0x190, 7};
constexpr PageLayout kParagraphPages8 = {0x102, 0, 0, 13};
constexpr PageLayout kCharacterPages2 = {0xA0, 0x13E, 0x142, 1};
constexpr PageLayout kCharacterPages6 = {0xB8, 0x18A, 0x18E, 1};
constexpr PageLayout kCharacterPages8 = {0xFA, 0, 0, 1};

// Before Word 97 the bin table may name only the first pages; the others follow them without a gap.
void addUnlistedPages(WordBytes header, const PageLayout& layout, std::vector<uint32_t>& pages)
{
    const uint32_t first = header.u16(layout.firstPageField);
    const uint32_t count = header.u16(layout.pageCountField);
    if (pages.size() >= count)
        return;
    for (uint32_t i = std::max<uint32_t>(uint32_t(pages.size()), 1); i < count; ++i)
        pages.push_back(first + i);
}

std::vector<uint32_t> listPages(const WordSource& source, const PageLayout& layout)
{
    const std::vector<uint8_t> bytes = source.tableAt(layout.binTableField);
    const WordPositionTable table(bytes, source.version == Word97 ? 4 : 2);
    std::vector<uint32_t> pages;
    for (uint32_t i = 0; i < table.count(); ++i)
        pages.push_back(table.entry(i).u32(0));
    if (source.version < Word97 && bytes.size() >= 4)
        addUnlistedPages(source.header, layout, pages);

    pages.resize(std::min<size_t>(pages.size(), source.document.size() / kPageSize));
    return pages;
}

void addRuns(WordBytes page, uint32_t entrySize, WordRunList& runs)
{
    const uint32_t count = page.u8(kRunCountByte);
    const WordBytes content = page.part(0, kRunCountByte);
    const WordBytes entries = content.from(4 * (count + 1));
    for (uint32_t i = 0; i < count && entries.holds(i * entrySize, entrySize); ++i) {
        const uint32_t blockOffset = 2 * entries.u8(i * entrySize);
        runs.add({content.u32(4 * i), content.u32(4 * (i + 1)), blockOffset ? content.from(blockOffset) : WordBytes()});
    }
}

WordRunList readPages(const WordSource& source, const PageLayout& layout)
{
    WordRunList runs;
    for (const uint32_t number : listPages(source, layout)) {
        auto page = source.document.readTable(uint64_t(number) * kPageSize, kPageSize);
        if (!page)
            break;
        addRuns(runs.keepPage(std::move(*page)), layout.entrySize, runs);
    }
    return runs;
}

} // namespace

WordRunList wordReadParagraphRuns(const WordSource& source)
{
    return readPages(source, source.pick(kParagraphPages2, kParagraphPages6, kParagraphPages8));
}

WordRunList wordReadCharacterRuns(const WordSource& source)
{
    return readPages(source, source.pick(kCharacterPages2, kCharacterPages6, kCharacterPages8));
}
