// Collects what layout reports for cutting pages: every band of vertical content with its break rules, the footnotes
// that the bands cite, and the bodies of those footnotes. The document's context has a page list and is split once,
// after layout; a measuring context has none, and only gathers the lines or links of a float, a cell or an inline box.
#pragma once

#include <cstdint>
#include <deque>
#include <span>
#include <unordered_map>
#include <vector>

#include "core/text/string_list.h"
#include "stream/deadline_timer.h"

class LVDocViewCallback;
class PageList;

// Break rules. The flags of a line hold one for the place before it and, three bits higher, one for the place after.
constexpr int LINE_BREAK_AUTO = 0;
constexpr int LINE_BREAK_AVOID = 1;
constexpr int LINE_BREAK_ALWAYS = 2;

constexpr int lineBreakFlags(int before, int after)
{
    return before | after << 3;
}
constexpr int breakBeforeOf(int flags)
{
    return flags & 7;
}
constexpr int breakAfterOf(int flags)
{
    return flags >> 3 & 7;
}

constexpr int LINE_KEEP_WITH_PREVIOUS = lineBreakFlags(LINE_BREAK_AVOID, LINE_BREAK_AUTO);
constexpr int LINE_KEEP_WITH_NEXT = lineBreakFlags(LINE_BREAK_AUTO, LINE_BREAK_AVOID);
constexpr int LINE_KEEP_WITH_BOTH = LINE_KEEP_WITH_PREVIOUS | LINE_KEEP_WITH_NEXT;
constexpr int LINE_IN_FOOTNOTE = 0x0100;
constexpr int LINE_HAS_LINKS = 0x0200;
constexpr int LINE_DROP_AT_BREAK = 0x0400; // empty space that never begins a page
constexpr int LINE_BLANK = 0x0800;         // shows nothing: a page of such lines is left out
constexpr int LINE_RTL = 0x1000;

// A line of text, a padding, a margin, a table row: pages are cut only between these.
struct LayoutLine {
    int32_t y = 0;
    int32_t height = 0;
    uint16_t flags = 0;
    uint16_t nonLinear = 0; // the number of its non-linear fragment, else 0

    int end() const { return y + height; }
};

struct LayoutFootnote {
    String32 id;                // the target of its links, without the "#"
    std::vector<uint32_t> body; // indexes of its lines
};

struct FootnoteLink {
    uint32_t line;
    const LayoutFootnote* footnote;
};

class PageSplitContext {
public:
    static constexpr int kProgressInterval = 300; // milliseconds

    // With attachLinks a link belongs to the last line; without, only its id is collected.
    PageSplitContext(PageList* pageList, int pageHeight, int footnoteGap = 0, bool attachLinks = true);
    ~PageSplitContext();
    PageSplitContext(const PageSplitContext&) = delete;
    PageSplitContext& operator=(const PageSplitContext&) = delete;

    PageList* pageList() const { return _pageList; }
    int pageHeight() const { return _pageHeight; }
    int footnoteGap() const { return _footnoteGap; }
    bool attachLinks() const { return _attachLinks; }

    // -- reporting ----------------------------------------------------------------------------------------------------

    LayoutLine& addLine(int startY, int endY, int flags);
    // When the last line, or those before it, show something that rises into the blank space above: a page that begins
    // with them begins there.
    void raiseIntoSpace(int top);
    void addLink(const String32& id, int position = -1); // among the links of the last line; -1 appends
    void addLinks(const String32List& ids);
    int linkCount() const;

    // The lines between these two are the body of that footnote. Measuring contexts ignore both.
    void enterFootNote(const String32& id);
    void leaveFootNote();

    void setNonLinear(bool on); // on: the following lines are a new fragment outside the reading order

    // -- progress -----------------------------------------------------------------------------------------------------

    void reportProgressTo(LVDocViewCallback* callback, int total, int intervalMilliseconds = kProgressInterval);
    // True when the callback was told. A context without one passes the amount on to the one that reports.
    bool updateRenderProgress(int amount);

    // -- results ------------------------------------------------------------------------------------------------------

    const std::deque<LayoutLine>& lines() const { return _lines; }
    std::span<const FootnoteLink> linksOf(size_t lineIndex) const;
    const String32List& linkIds() const { return _linkIds; } // of a context that doesn't attach them

    void splitIntoPages(); // appends to the page list, and frees the lines and footnotes

private:
    struct IdHash {
        size_t operator()(const String32& id) const { return id.hashCode(); }
    };
    struct Progress {
        LVDocViewCallback* callback = nullptr;
        int total = 0;
        int done = 0;
        int lastPercent = -1;
        DeadlineTimer pause;
    };

    LayoutFootnote& footnoteFor(const String32& id);
    void stopReceivingProgress();

    PageList* _pageList;
    int _pageHeight;
    int _footnoteGap;
    bool _attachLinks;

    std::deque<LayoutLine> _lines;
    std::vector<FootnoteLink> _links; // in the order of their lines
    String32List _linkIds;
    std::unordered_map<String32, LayoutFootnote, IdHash> _footnotes;
    LayoutFootnote* _openFootnote = nullptr;
    uint16_t _nonLinear = 0;
    uint16_t _nonLinearCount = 0;
    Progress _progress;
};
