/*
 * Collects the lines, links and footnotes that layout produces until splitIntoPages hands them to
 * the PageSplitter and empties the context. A context without a page list opens no footnotes and
 * splits nothing. Depending on _attachLinks, links belong to the last line added or are gathered
 * as mere ids, so a line has to be added before its links. Contexts without a callback pass their
 * progress on to the one that registered last.
 */
#include "render/pages/page_split_context.h"

#include <algorithm>

#include "core/docview_callback.h"
#include "core/log.h"
#include "render/pages/page_list.h"
#include "render/pages/page_splitter.h"

namespace {

constexpr int kLeastReportedGain = 3; // percent

// Where measuring contexts send their progress: they are made deep inside layout, far from the document's context.
PageSplitContext* activeProgressContext = nullptr;

} // namespace

PageSplitContext::PageSplitContext(PageList* pageList, int pageHeight, int footnoteGap, bool attachLinks)
    : _pageList(pageList), _pageHeight(pageHeight), _footnoteGap(footnoteGap), _attachLinks(attachLinks)
{
}

PageSplitContext::~PageSplitContext()
{
    // Other contexts would otherwise send their progress through a dangling pointer.
    stopReceivingProgress();
}

LayoutLine& PageSplitContext::addLine(int startY, int endY, int flags)
{
    if (_openFootnote) {
        flags |= LINE_IN_FOOTNOTE;
        // Taken before the line is added, the count is the index that the line will have.
        _openFootnote->body.push_back(uint32_t(_lines.size()));
    }
    _lines.push_back({startY, endY - startY, uint16_t(flags), _nonLinear});
    return _lines.back();
}

void PageSplitContext::raiseIntoSpace(int top)
{
    if (_lines.empty() || _lines.back().y - top >= _pageHeight)
        return;
    // Searches backwards for the last line that starts at or above `top`. If it is blank, the line
    // behind it takes over its lower part: with a blank from 100 to 140, a line from 140 to 160
    // and `top` 120, the blank keeps 20 and the line gets 40.
    const auto space =
        std::find_if(_lines.rbegin(), _lines.rend(), [=](const LayoutLine& line) { return line.y <= top; });
    if (space == _lines.rbegin() || space == _lines.rend() || !(space->flags & LINE_BLANK))
        return;
    LayoutLine& first = *std::prev(space);
    // The height comes first, while end() still rests on the old y.
    first.height = first.end() - top;
    first.y = top;
    space->height = top - space->y;
}

void PageSplitContext::addLink(const String32& id, int position)
{
    if (!_attachLinks) {
        _linkIds.insertAt(position, id);
        return;
    }
    if (_lines.empty())
        return;

    // The last line's links stand at the end of _links, so a position is counted from there: with
    // three links, position 1 leaves two behind the new one. A negative position or one past the
    // end appends.
    const int linksBehind = position < 0 ? 0 : std::max(linkCount() - position, 0);
    _links.insert(_links.end() - linksBehind, {uint32_t(_lines.size() - 1), &footnoteFor(id)});
    _lines.back().flags |= LINE_HAS_LINKS;
}

void PageSplitContext::addLinks(const String32List& ids)
{
    for (const String32& id : ids)
        addLink(id);
}

int PageSplitContext::linkCount() const
{
    if (!_attachLinks)
        return _linkIds.count();
    return _lines.empty() ? 0 : int(linksOf(_lines.size() - 1).size());
}

std::span<const FootnoteLink> PageSplitContext::linksOf(size_t lineIndex) const
{
    // Links are added to the last line only, which keeps _links sorted by line for these searches.
    return {std::ranges::lower_bound(_links, lineIndex, {}, &FootnoteLink::line),
            std::ranges::upper_bound(_links, lineIndex, {}, &FootnoteLink::line)};
}

LayoutFootnote& PageSplitContext::footnoteFor(const String32& id)
{
    // Made at the first mention, be it a link or the body, so both find the same footnote in
    // either order. Links and _openFootnote keep its address.
    LayoutFootnote& footnote = _footnotes[id];
    footnote.id = id;
    return footnote;
}

void PageSplitContext::enterFootNote(const String32& id)
{
    if (!_pageList)
        return;
    // The outer footnote stays open, and the next leaveFootNote() closes it.
    if (_openFootnote)
        ZRLog::writeError("Nested entering note");
    else
        _openFootnote = &footnoteFor(id);
}

void PageSplitContext::leaveFootNote()
{
    if (_pageList && !_openFootnote)
        ZRLog::writeError("leaveFootNote() w/o current note set");
    _openFootnote = nullptr;
}

void PageSplitContext::setNonLinear(bool on)
{
    // The count goes on while the mode is off, so a later fragment gets a new number.
    _nonLinear = on ? ++_nonLinearCount : 0;
    if (on && _pageList)
        _pageList->markNonLinear();
}

void PageSplitContext::reportProgressTo(LVDocViewCallback* callback, int total, int intervalMilliseconds)
{
    _progress = {.callback = callback, .total = total, .pause = DeadlineTimer(intervalMilliseconds)};
    if (callback)
        activeProgressContext = this;
}

bool PageSplitContext::updateRenderProgress(int amount)
{
    if (!_progress.callback) {
        // The comparison keeps a context from calling itself without end.
        if (activeProgressContext && activeProgressContext != this)
            activeProgressContext->updateRenderProgress(amount);
        return false;
    }

    _progress.done += amount;
    // Widened before multiplying, because an int could overflow; a total of 0 counts as no
    // progress.
    const int64_t share = _progress.total > 0 ? int64_t(_progress.done) * 100 / _progress.total : 0;
    const int percent = int(std::clamp<int64_t>(share, 0, 100));
    // Both conditions must hold: after a report of 10, the next comes at 13 or more, and not
    // before the pause is over.
    if (percent < _progress.lastPercent + kLeastReportedGain || !_progress.pause.isExpired())
        return false;

    _progress.callback->OnFormatProgress(percent);
    _progress.lastPercent = percent;
    _progress.pause = DeadlineTimer(kProgressInterval);
    return true;
}

void PageSplitContext::stopReceivingProgress()
{
    if (activeProgressContext == this)
        activeProgressContext = nullptr;
}

void PageSplitContext::splitIntoPages()
{
    if (_pageList)
        PageSplitter(*this, *_pageList).split();

    // Points into _footnotes, as the links do, so none of them may outlive the clearing below.
    _openFootnote = nullptr;
    _lines = decltype(_lines)();
    _links = decltype(_links)();
    _footnotes.clear();
    stopReceivingProgress();
}
