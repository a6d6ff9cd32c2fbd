/*
 * Matches property runs, which are ordered by stream offset, with the blocks of the text, and
 * reports them in the order of the text with file offsets. Pages and runs are added first; each
 * walk then sorts the runs and cuts them at the borders of the blocks. For paragraphs the parts of
 * a run are joined again, while character runs are cut once more where a paragraph begins.
 */
#include "worddoc/formatting/run_list.h"

#include <utility>

#include "worddoc/word_document.h"

WordBytes WordRunList::keepPage(std::vector<uint8_t> page)
{
    // The view stays valid when _pages grows, as moving a vector leaves its bytes in place.
    return _pages.emplace_back(std::move(page));
}

// Of runs that begin at the same place the last one counts, and each reaches up to the next: no run of a damaged file
// is met more often than the text has bytes.
void WordRunList::bringIntoOrder()
{
    // Stable, so that runs with the same start stay in the order they were added. Runs 10-30,
    // 10-50 and 40-60 become 10-10, which is dropped, 10-40 and 40-60.
    std::ranges::stable_sort(_runs, {}, &WordPropertyRun::start);
    for (size_t i = 1; i < _runs.size(); ++i)
        _runs[i - 1].end = _runs[i].start;
    std::erase_if(_runs, [](const WordPropertyRun& run) { return run.start >= run.end; });
}

template <class Visitor>
void WordRunList::forEachPart(const WordDocument& document, Visitor visit)
{
    bringIntoOrder();
    for (const WordTextKind kind : kWordShownTextKinds) {
        const std::span<const WordTextBlock> blocks = wordTextBlocks(document, kind);
        for (const WordTextBlock& block : blocks) {
            const uint32_t blockEnd = block.streamOffset + block.length;
            const auto toFile = [&](uint32_t streamOffset) {
                const uint32_t inside = streamOffset - block.streamOffset;
                // Rounds down to a whole character: with two bytes each, 5 bytes inside becomes 4.
                return block.fileOffset + inside - inside % block.characterSize();
            };
            // The search needs rising ends, which bringIntoOrder provides.
            auto run = std::ranges::upper_bound(_runs, block.streamOffset, {}, &WordPropertyRun::end);
            for (; run != _runs.end() && run->start < blockEnd; ++run) {
                const uint32_t start = std::max(run->start, block.streamOffset);
                const uint32_t end = std::min(run->end, blockEnd);
                // Closes the last paragraph of a kind of text even if its run reaches further;
                // otherwise its start would carry over into the next kind.
                const bool endsText = end == blockEnd && &block == &blocks.back();
                if (start < end)
                    visit({toFile(start), toFile(end), block.modifier, end == run->end || endsText, run->block});
            }
        }
    }
}

void WordRunList::forEachParagraph(const WordDocument& document,
                                   const std::function<void(uint32_t position, const WordRunPart& end)>& visit)
{
    // Kept from part to part: a paragraph spread over two pieces is reported once, with the start
    // of its first part and the properties of its last.
    uint32_t position = kWordNoOffset;
    forEachPart(document, [&](const WordRunPart& part) {
        if (position == kWordNoOffset)
            position = part.position;
        if (part.endsRun)
            visit(std::exchange(position, kWordNoOffset), part);
    });
}

void WordRunList::forEachCharacterRun(
    const WordDocument& document,
    const std::function<void(uint32_t position, uint16_t styleIndex, const WordRunPart& part)>& visit)
{
    const std::vector<WordParagraphInfo>& paragraphs = document.records.paragraphs;
    auto next = paragraphs.begin();
    uint16_t styleIndex = 0;
    forEachPart(document, [&](const WordRunPart& part) {
        const auto beginsInPart = [&] {
            return next != paragraphs.end() && next->position >= part.position && next->position < part.end;
        };
        // A part 100-200 with a paragraph at 150 is visited at 100 in the style so far and at 150
        // in the new one. With a paragraph at 100 the first visit is left out, or that place would
        // be reported twice.
        if (!beginsInPart() || next->position > part.position)
            visit(part.position, styleIndex, part);
        for (; beginsInPart(); ++next) {
            styleIndex = next->styleIndex;
            visit(next->position, styleIndex, part);
        }
    });
}
