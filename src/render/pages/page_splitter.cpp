#include "render/pages/page_splitter.h"

#include <algorithm>
#include <utility>

namespace {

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
    : _context(context), _pages(pages), _pageHeight(context.pageHeight())
{
}

void PageSplitter::split()
{
    size_t index = 0;
    for (const LayoutLine& line : _context.lines()) {
        addLine(line);
        if (line.flags & LINE_HAS_LINKS) {
            for (const FootnoteLink& link : _context.linksOf(index))
                placeFootnote(*link.footnote);
        }
        ++index;
    }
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
    if (line.end() < _lastLine->end())
        return;
    if (line.y < _lastLine->end())
        line = partBelow(line, _lastLine->end(), line.flags & LINE_KEEP_WITH_PREVIOUS);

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
    const int used = bodyHeight() + footnoteRoom();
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
        _lastBreak = Break{_lastLine->end(), line};
    appendToPage(line);
}

void PageSplitter::addOverflowingLine(const LayoutLine& line, int rule)
{
    if (rule == LINE_BREAK_AVOID && _lastBreak) {
        const Break lastBreak = *_lastBreak;
        const LayoutLine lastLine = *_lastLine;
        newPageEndingAt(lastBreak.pageEnd);
        openPage(lastBreak.nextStart);
        _lastLine = lastLine;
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

// Fills whole pages with the line; what is left of it opens the next one. Footnotes wait for that page.
void PageSplitter::splitTallLine(const LayoutLine& line)
{
    while (_pageHeight > 0 && line.end() - _pageStart->y > _pageHeight) {
        _lastPageEnd = _pageStart->y + _pageHeight;
        _pages.add(
            {.start = _pageStart->y, .height = int16_t(_pageHeight), .type = pageType(), .nonLinear = line.nonLinear});
        openPage(partBelow(line, _lastPageEnd, line.flags));
    }
}

void PageSplitter::openPage(const LayoutLine& firstLine)
{
    _pageStart = firstLine;
    _lastBreak.reset();
    _bodyLines = {};
    appendToPage(firstLine);
}

void PageSplitter::appendToPage(const LayoutLine& line)
{
    _lastLine = line;
    _bodyLines.add(line);
}

bool PageSplitter::fits(const LayoutLine& line) const
{
    return line.end() - _pageStart->y + footnoteRoom() <= _pageHeight;
}

// -- footnotes --------------------------------------------------------------------------------------------------------

void PageSplitter::placeFootnote(const LayoutFootnote& footnote)
{
    if (footnote.body.empty() || std::ranges::count(_placedFootnotes, &footnote))
        return;
    _placedFootnotes.push_back(&footnote);

    FootnoteFragment fragment{_context.lines()[footnote.body.front()].y, 0};
    for (const uint32_t index : footnote.body) {
        const LayoutLine& line = _context.lines()[index];
        const int needed = bodyHeight() + _context.footnoteGap() + _footHeight + line.end() - fragment.start;
        if (needed > _pageHeight) {
            closeFootnoteFragment(fragment);
            newPage();
            _placedFootnotes.push_back(&footnote);
            fragment.start = line.y;
        }
        fragment.height = line.end() - fragment.start;
        _footnoteLines.add(line);
    }
    closeFootnoteFragment(fragment);
}

void PageSplitter::closeFootnoteFragment(const FootnoteFragment& fragment)
{
    if (fragment.height <= 0 || fragment.height >= _pageHeight)
        return;
    _footHeight += fragment.height;
    _fragments.push_back(fragment);
}

// While no page is open, room is kept for a line like the last one.
int PageSplitter::bodyHeight() const
{
    if (!_lastLine)
        return 0;
    return _pageStart ? _lastLine->end() - _pageStart->y : _lastLine->height;
}

int PageSplitter::footnoteRoom() const
{
    return _footHeight ? _footHeight + _context.footnoteGap() : 0;
}

// -- pages ------------------------------------------------------------------------------------------------------------

// Ends the open page behind its last line. Without one, waiting footnotes get a page of their own.
void PageSplitter::newPage()
{
    if (_pageStart)
        newPageEndingAt(_lastLine->end());
    else if (!_fragments.empty())
        newPageEndingAt(_lastPageEnd);
}

void PageSplitter::newPageEndingAt(int end)
{
    const int start = _pageStart ? _pageStart->y : end;
    if (_pageStart)
        _lastNonLinear = _pageStart->nonLinear;
    _pages.add({.start = start,
                .height = int16_t(end - start),
                .type = pageType(),
                .nonLinear = _lastNonLinear,
                .footnotes = std::exchange(_fragments, {})});

    _lastPageEnd = end;
    _pageStart.reset();
    _bodyLines = _footnoteLines = {};
    _footHeight = 0;
    _placedFootnotes.clear();
}

uint8_t PageSplitter::pageType() const
{
    return PAGE_NORMAL | (_bodyLines.isMostlyRtl() ? PAGE_MOSTLY_RTL : 0) |
           (_footnoteLines.isMostlyRtl() ? PAGE_FOOTNOTES_MOSTLY_RTL : 0);
}
