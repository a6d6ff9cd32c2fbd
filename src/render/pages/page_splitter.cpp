#include "render/pages/page_splitter.h"

#include <algorithm>
#include <utility>

namespace {

constexpr size_t kLeastFootLines = 10'000;
constexpr size_t kMaxFootLinesPerLine = 4;

// An avoided break outweighs a forced one.
int breakRuleBetween(const LayoutLine& previous, const LayoutLine& line)
{
    const int after = breakAfterOf(previous.flags);
    const int before = breakBeforeOf(line.flags);
    if (after == LINE_BREAK_AVOID || before == LINE_BREAK_AVOID)
        return LINE_BREAK_AVOID;
    if (after == LINE_BREAK_ALWAYS || before == LINE_BREAK_ALWAYS)
        return LINE_BREAK_ALWAYS;
    return LINE_BREAK_AUTO;
}

bool showsNothing(const LayoutLine& line)
{
    return line.height == 0 || (line.flags & LINE_BLANK);
}

LayoutLine partBelow(const LayoutLine& line, int y, int flags)
{
    return {y, line.end() - y, uint16_t(flags), line.nonLinear};
}

} // namespace

void PageSplitter::DirectionCount::add(const LayoutLine& line)
{
    ++lines;
    if (line.flags & LINE_RTL)
        ++rtlLines;
}

PageSplitter::PageSplitter(const PageSplitContext& context, PageList& pages)
    : _context(context), _pages(pages), _pageHeight(context.pageHeight()),
      _footLinesLeft(kLeastFootLines + kMaxFootLinesPerLine * context.lines().size())
{
}

void PageSplitter::split()
{
    const std::deque<LayoutLine>& lines = _context.lines();
    for (size_t index = 0; index < lines.size(); ++index) {
        const LayoutLine& line = lines[index];
        addLine(line);
        if (!(line.flags & LINE_HAS_LINKS))
            continue;
        const bool mayEndPage =
            index + 1 == lines.size() || breakRuleBetween(line, lines[index + 1]) != LINE_BREAK_AVOID;
        for (const FootnoteLink& link : _context.linksOf(index))
            placeFootnote(*link.footnote, mayEndPage);
    }
    _isBlank = _isBlank && _pages.count() > 0; // an empty book has a page, too
    newPage();
}

// -- the body of a page -----------------------------------------------------------------------------------------------

void PageSplitter::addLine(LayoutLine line)
{
    if (!_pageStart) {
        addLineToNoPage(line);
        return;
    }

    // Negative margins make lines overlap: only what reaches further down counts.
    if (line.y < _lastLine->end())
        _isBlank = _isBlank && showsNothing(line);
    if (line.end() < _lastLine->end())
        return;
    if (line.y < _lastLine->end())
        line = partBelow(line, _lastLine->end(), line.flags & (LINE_KEEP_WITH_PREVIOUS | LINE_BLANK));

    const int rule = breakRuleBetween(*_lastLine, line);
    if (fits(line))
        addFittingLine(line, rule);
    else if (line.height > _pageHeight)
        splitTallLine(line);
    else
        addOverflowingLine(line, rule);
}

// The first line of the book, or the first after a page that a footnote or a dropped space has ended.
void PageSplitter::addLineToNoPage(const LayoutLine& line)
{
    const int used = bodyHeight() + footnoteRoom(line.end());
    if (used > 0 && used + line.height > _pageHeight)
        newPage();
    if (line.flags & LINE_DROP_AT_BREAK)
        return;

    openPage(line);
    splitTallLine(line);
}

void PageSplitter::addFittingLine(const LayoutLine& line, int rule)
{
    if (rule == LINE_BREAK_ALWAYS) {
        newPage();
        openPage(line);
        return;
    }
    if (rule == LINE_BREAK_AUTO)
        _lastBreak = Break{_lastLine->end(), line, _foot.size()};
    appendToPage(line);
}

void PageSplitter::addOverflowingLine(const LayoutLine& line, int rule)
{
    if (rule == LINE_BREAK_AVOID && _lastBreak) {
        endPageAtLastBreak();
        if (fits(line)) {
            appendToPage(line);
            return;
        }
    }

    newPage();
    if (rule == LINE_BREAK_AUTO && (line.flags & LINE_DROP_AT_BREAK))
        _lastLine.reset();
    else
        openPage(line);
}

// The lines behind that break open the next page, and take the footnotes that they cite along.
void PageSplitter::endPageAtLastBreak()
{
    const Break lastBreak = *_lastBreak;
    const LayoutLine lastLine = *_lastLine;
    const auto firstMoved = _foot.begin() + ptrdiff_t(lastBreak.footnoteCount);
    const std::vector<PlacedFootnote> moved(firstMoved, _foot.end());
    _foot.erase(firstMoved, _foot.end());

    newPageEndingAt(lastBreak.pageEnd);
    openPage(lastBreak.nextStart);
    _lastLine = lastLine;
    _isBlank = false;
    for (const PlacedFootnote& placed : moved)
        addToFoot(placed);
}

// Fills whole pages with the line; what is left of it opens the next one. Footnotes wait for that page.
void PageSplitter::splitTallLine(const LayoutLine& line)
{
    while (_pageHeight > 0 && line.end() - _pageStart->y > _pageHeight) {
        _lastPageEnd = _pageStart->y + _pageHeight;
        _pages.add(
            {.start = _pageStart->y, .height = int16_t(_pageHeight), .type = bodyType(), .nonLinear = line.nonLinear});
        openPage(partBelow(line, _lastPageEnd, line.flags));
    }
}

void PageSplitter::openPage(const LayoutLine& firstLine)
{
    _pageStart = firstLine;
    _lastBreak.reset();
    _bodyLines = {};
    _isBlank = true;
    appendToPage(firstLine);
}

void PageSplitter::appendToPage(const LayoutLine& line)
{
    _lastLine = line;
    _bodyLines.add(line);
    _isBlank = _isBlank && showsNothing(line);
}

bool PageSplitter::fits(const LayoutLine& line) const
{
    return line.end() - _pageStart->y + footnoteRoom(line.end()) <= _pageHeight;
}

// -- footnotes --------------------------------------------------------------------------------------------------------

// It begins on the page that cites it: where there is no room left, the last lines of the page move to the next one
// with it. So they do when the page can't end behind them, as a footnote that goes on would make it.
void PageSplitter::placeFootnote(const LayoutFootnote& footnote, bool mayEndPage)
{
    if (footnote.body.empty() || footnote.body.size() > _footLinesLeft ||
        std::ranges::count(_foot, &footnote, &PlacedFootnote::footnote))
        return;
    _footLinesLeft -= footnote.body.size();

    const std::deque<LayoutLine>& lines = _context.lines();
    const auto fitsUpTo = [&](const LayoutLine& line, int start) {
        return bodyHeight() + _context.footnoteGap() + footHeight() + line.end() - start <= _pageHeight;
    };
    const int top = lines[footnote.body.front()].y;
    const auto makeRoomUpTo = [&](const LayoutLine& line) {
        if (!_pageStart || !_lastBreak || fitsUpTo(line, top))
            return;
        const int movedHeight = _lastLine->end() - _lastBreak->nextStart.y;
        if (movedHeight + _context.footnoteGap() + line.end() - top <= _pageHeight)
            endPageAtLastBreak();
    };
    if (!mayEndPage)
        makeRoomUpTo(lines[footnote.body.back()]);
    const auto firstText = std::ranges::find_if(
        footnote.body, [&](uint32_t index) { return breakAfterOf(lines[index].flags) != LINE_BREAK_AVOID; });
    makeRoomUpTo(lines[firstText == footnote.body.end() ? footnote.body.back() : *firstText]);

    PlacedFootnote placed{&footnote, {top, 0}};
    for (const uint32_t index : footnote.body) {
        const LayoutLine& line = lines[index];
        if (!fitsUpTo(line, placed.fragment.start)) {
            addToFoot(placed);
            newPage();
            placed = {&footnote, {line.y, 0}};
        }
        placed.fragment.height = line.end() - placed.fragment.start;
        placed.lines.add(line);
    }
    addToFoot(placed);
}

void PageSplitter::addToFoot(const PlacedFootnote& placed)
{
    if (placed.fragment.height <= 0 || placed.fragment.height >= _pageHeight)
        return;
    _foot.push_back(placed);
}

// Whether the page shows it in its body anyway, when it reaches down to there.
bool PageSplitter::isInBody(const PlacedFootnote& placed, int pageEnd) const
{
    return _pageStart && placed.fragment.start >= _pageStart->y && placed.fragment.start < pageEnd;
}

int PageSplitter::footHeight(int pageEnd) const
{
    int height = 0;
    for (const PlacedFootnote& placed : _foot)
        height += isInBody(placed, pageEnd) ? 0 : placed.fragment.height;
    return height;
}

// While no page is open, room is kept for a line like the last one.
int PageSplitter::bodyHeight() const
{
    if (!_lastLine)
        return 0;
    return _pageStart ? _lastLine->end() - _pageStart->y : _lastLine->height;
}

int PageSplitter::footnoteRoom(int pageEnd) const
{
    const int height = footHeight(pageEnd);
    return height ? height + _context.footnoteGap() : 0;
}

// -- pages ------------------------------------------------------------------------------------------------------------

// Ends the open page behind its last line. Without one, waiting footnotes get a page of their own.
void PageSplitter::newPage()
{
    if (_pageStart)
        newPageEndingAt(_lastLine->end());
    else if (!_foot.empty())
        newPageEndingAt(_lastPageEnd);
}

void PageSplitter::newPageEndingAt(int end)
{
    const int start = _pageStart ? _pageStart->y : end;
    if (_pageStart)
        _lastNonLinear = _pageStart->nonLinear;
    PageEntry page{.start = start, .height = int16_t(end - start), .type = bodyType(), .nonLinear = _lastNonLinear};
    DirectionCount footLines;
    for (const PlacedFootnote& placed : _foot) {
        if (isInBody(placed, end))
            continue;
        page.footnotes.push_back(placed.fragment);
        footLines.lines += placed.lines.lines;
        footLines.rtlLines += placed.lines.rtlLines;
    }
    if (footLines.isMostlyRtl())
        page.type |= PAGE_FOOTNOTES_MOSTLY_RTL;
    if (!_isBlank || !_foot.empty())
        _pages.add(std::move(page));

    _lastPageEnd = end;
    _pageStart.reset();
    _bodyLines = {};
    _isBlank = false;
    _foot.clear();
}

uint8_t PageSplitter::bodyType() const
{
    return PAGE_NORMAL | (_bodyLines.isMostlyRtl() ? PAGE_MOSTLY_RTL : 0);
}
