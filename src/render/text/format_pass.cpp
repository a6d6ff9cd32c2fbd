#include "render/text/format_pass.h"

#include <algorithm>
#include <climits>
#include <utility>

#include "dom/tree/node.h"
#include "render/block/formatted_line_rules.h"

namespace {

constexpr int kMaxTextHeight = 1 << 30;
constexpr int kMaxSpacerLines = 8192; // in one gap
constexpr size_t kMaxSpareArrays = 4;

// The band includes the row below it: a line keeps a pixel away from a float that comes.
bool narrowsBand(const FormattedFloat& placed, int y, int height)
{
    return placed.height > 0 && placed.y <= y + height && placed.y + placed.height > y;
}

bool isEmbeddedBlock(std::span<const TextSource> paragraph)
{
    return paragraph.size() == 1 && paragraph[0].isInlineBox() && paragraph[0].node->isInlineBoxAroundBlock();
}

// Words that outgrow their memory are there twice while they move. Those of a long text get enough at once.
void reserveWords(TextFormatter& formatter)
{
    const std::vector<Char32>& text = formatter.text;
    if (text.size() <= kMaxSpareChars)
        return;
    size_t count = formatter.sources.size();
    for (size_t i = 1; i < text.size(); ++i) { // a word keeps all the spaces behind it
        const bool endsSpaces = text[i - 1] == ' ' && text[i] != ' ';
        count += endsSpaces || text[i] == '\n' || isEastAsianChar(text[i]);
    }
    formatter.words.reserve(count + count / 8); // lines end within words, too
}

std::span<TextSource> firstParagraphOf(std::span<TextSource> sources)
{
    const auto startsParagraph = [](const TextSource& source) { return source.flags & LSRC_ALIGN_MASK; };
    return {sources.begin(), std::find_if(sources.begin() + 1, sources.end(), startsParagraph)};
}

} // namespace

TextSource& Paragraph::sourceAt(int position) const
{
    return *std::partition_point(sources.begin(), sources.end() - 1,
                                 [&](const TextSource& source) { return endOf(source) <= position; });
}

std::vector<FormatPass::CharArrays> FormatPass::spareArrays;

FormatPass::FormatPass(TextFormatter& formatter, bool linesOnly) : _formatter(formatter), _linesOnly(linesOnly)
{
    if (!spareArrays.empty()) {
        _arrays = std::move(spareArrays.back());
        spareArrays.pop_back();
    }

    formatter.lines.clear();
    formatter.words.clear();
    formatter.height = 0;
    formatter.linesIncomplete = linesOnly;
    if (!linesOnly)
        reserveWords(formatter);
    for (TextSource& source : formatter.sources)
        source.flags &= ~LSRC_FLOAT_PLACED;
    while (_floatEnds.size() < formatter.floats.size())
        countPlacedFloat();

    const int indent = formatter.sources.empty() ? 0 : formatter.sources.front().indent;
    _blockIndent = std::max(indent, 0);
    _laterLinesIndent = std::max(-indent, 0);
}

FormatPass::~FormatPass()
{
    if (_arrays.flags.size() <= kMaxSpareChars && spareArrays.size() < kMaxSpareArrays)
        spareArrays.push_back(std::move(_arrays));
}

void FormatPass::formatAll()
{
    std::span<TextSource> rest = _formatter.sources;
    uint32_t clearAtEnd = 0;
    if (!rest.empty() && (rest.back().flags & LSRC_CLEAR_ONLY)) {
        clearAtEnd = rest.back().flags & LSRC_CLEAR_MASK;
        rest = rest.first(rest.size() - 1);
    }

    while (!rest.empty()) {
        const std::span<TextSource> paragraph = firstParagraphOf(rest);
        rest = rest.subspan(paragraph.size());
        if (const uint32_t clear = paragraph.front().flags & LSRC_CLEAR_MASK)
            moveDownTo(yClearOf(clear));
        if (isEmbeddedBlock(paragraph))
            embedBlock(paragraph.front());
        else
            formatParagraph(paragraph, rest.empty());
    }

    if (!_formatter.surroundings.handFloatsToFlow) {
        int end = _y;
        for (const FormattedFloat& placed : _formatter.floats) {
            if (placed.source)
                end = std::max(end, placed.y + placed.height);
        }
        moveDownTo(end);
    }
    if (clearAtEnd)
        moveDownTo(yClearOf(clearAtEnd));
}

void FormatPass::allocate(std::span<TextSource> sources)
{
    _paragraph = {.sources = sources};
    _paragraph.text = _formatter.text.data() + sources.front().textStart;
    _paragraph.length = _paragraph.endOf(sources.back());

    const size_t size = size_t(_paragraph.length) + 1;
    if (_arrays.flags.size() < size) {
        _arrays.flags.resize(size);
        _arrays.edges.resize(size);
    }
    _paragraph.flags = _arrays.flags.data();
    _paragraph.edges = _arrays.edges.data();
    std::fill_n(_paragraph.flags, size, uint16_t(0));
    _paragraph.edges[0] = 0;
}

// -- the room between floats ------------------------------------------------------------------------------------------

// The next one in the formatter's list.
void FormatPass::countPlacedFloat()
{
    const FormattedFloat& placed = _formatter.floats[_floatEnds.size()];
    const int end = placed.y + placed.height;
    _floatEnds.push_back(_floatEnds.empty() ? end : std::max(end, _floatEnds.back()));
    int& endOfSide = placed.right ? _rightFloatEnd : _leftFloatEnd;
    endOfSide = std::max(endOfSide, end);
}

// Those that may reach into these rows. No float stands above an earlier one, so thousands needn't be asked.
std::span<const FormattedFloat> FormatPass::floatsAround(int y, int height) const
{
    if (_floatEnds.empty()) // as in nearly all texts, and each line asks several times
        return {};
    const std::span placed = std::span(std::as_const(_formatter.floats)).first(_floatEnds.size());
    const auto isAbove = [&](const FormattedFloat& each) { return each.y <= y + height; };
    const size_t end = size_t(std::ranges::partition_point(placed, isAbove) - placed.begin());
    size_t first = end;
    while (first > 0 && _floatEnds[first - 1] > y)
        --first;
    return placed.subspan(first, end - first);
}

FreeBand FormatPass::bandAt(int y, int height) const
{
    FreeBand band{0, _formatter.width, _formatter.surroundings.usableLeftOverflow,
                  _formatter.surroundings.usableRightOverflow};
    int leftContentEnd = INT_MIN;
    int rightContentStart = INT_MAX;
    for (const FormattedFloat& placed : floatsAround(y, height)) {
        if (!narrowsBand(placed, y, height))
            continue;
        if (placed.right) {
            band.right = std::min(band.right, placed.x);
            rightContentStart = std::min(rightContentStart, placed.x + placed.inwardMargin);
            band.rightOverflow = std::max(rightContentStart - band.right, 0);
        } else {
            band.left = std::max(band.left, placed.x + placed.width);
            leftContentEnd = std::max(leftContentEnd, placed.x + placed.width - placed.inwardMargin);
            band.leftOverflow = std::max(band.left - leftContentEnd, 0);
        }
    }
    return band;
}

// Room only grows where a float ends. Below the last one there is all there will ever be.
int FormatPass::firstYWithRoom(int y, int height, int width) const
{
    while (bandAt(y, height).width() < width) {
        int nearestEnd = INT_MAX;
        for (const FormattedFloat& placed : floatsAround(y, height)) {
            if (narrowsBand(placed, y, height))
                nearestEnd = std::min(nearestEnd, placed.y + placed.height);
        }
        if (nearestEnd == INT_MAX)
            break;
        y = nearestEnd;
    }
    return y;
}

// Below the floats of the cleared sides, and not above the top of any.
int FormatPass::yClearOf(uint32_t clear) const
{
    int y = _y;
    if (!_floatEnds.empty())
        y = std::max(y, _formatter.floats[_floatEnds.size() - 1].y);
    if (clear & LSRC_CLEAR_LEFT)
        y = std::max(y, _leftFloatEnd);
    if (clear & LSRC_CLEAR_RIGHT)
        y = std::max(y, _rightFloatEnd);
    return std::min(y, kMaxTextHeight);
}

void FormatPass::advance(int height)
{
    _y = int(std::min<int64_t>(int64_t(_y) + height, kMaxTextHeight));
    _formatter.height = _y;
    _besideFloat = std::ranges::any_of(floatsAround(_y, 0), [this](const FormattedFloat& placed) {
        return placed.source && placed.keepsTogetherAt(_y); // for those of the flow it says so itself
    });
}

// Skipped room is filled with lines of one pixel, so that a page can end anywhere in it. Only an absurd gap gets
// thicker ones, which still end where a page may end beside a float.
void FormatPass::moveDownTo(int y)
{
    y = std::min(y, kMaxTextHeight);
    if (y <= _y)
        return;
    int thickness = (y - _y - 1) / kMaxSpacerLines + 1;
    advance(0);
    while (_y < y) {
        const int height = heightToFloatBreak(std::min(thickness, y - _y));
        _formatter.lines.push_back({.y = _y,
                                    .height = height,
                                    .baseline = height,
                                    .flags = _besideFloat ? LINE_AVOID_BREAK_BEFORE : uint8_t(0)});
        advance(height);
        if (!_formatter.skipAlignment) // only layout seeks the rows at which a page can end
            thickness = y - _y;
    }
}

// From the current position, or so much when there is none before.
int FormatPass::heightToFloatBreak(int height) const
{
    for (const FormattedFloat& placed : floatsAround(_y, height)) {
        const int passed = _y - placed.y;
        if (passed < 0)
            height = std::min(height, -passed);
        else if (passed < placed.height)
            height = std::min(height, std::min(nextBreakBelow(passed, placed.breaks), placed.height) - passed);
    }
    return height;
}
