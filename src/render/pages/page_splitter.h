// Cuts the lines of a PageSplitContext into pages, in one pass. A page takes lines until one doesn't fit, and then ends
// at the last place where a break is allowed. Footnotes go to the foot of the page that cites them, and on to the next
// pages when they are too long.
#pragma once

#include <optional>
#include <vector>

#include "render/pages/page_list.h"
#include "render/pages/page_split_context.h"

class PageSplitter {
public:
    PageSplitter(const PageSplitContext& context, PageList& pages);

    void split();

private:
    struct DirectionCount {
        int lines = 0;
        int rtlLines = 0;

        void add(const LayoutLine& line);
        bool isMostlyRtl() const { return rtlLines > lines / 2; }
    };
    // What one page shows of a footnote.
    struct PlacedFootnote {
        const LayoutFootnote* footnote;
        FootnoteFragment fragment;
        DirectionCount lines{};
    };
    // A place between two lines where the open page may end.
    struct Break {
        int pageEnd;
        LayoutLine nextStart;
        size_t footnoteCount; // of those that the page has by then
    };

    void addLine(LayoutLine line);
    void addLineToNoPage(const LayoutLine& line);
    void addFittingLine(const LayoutLine& line, int rule);
    void addOverflowingLine(const LayoutLine& line, int rule);
    void endPageAtLastBreak();
    void splitTallLine(const LayoutLine& line);
    void openPage(const LayoutLine& firstLine);
    void appendToPage(const LayoutLine& line);
    bool fits(const LayoutLine& line) const;

    void placeFootnote(const LayoutFootnote& footnote, bool mayEndPage);
    void addToFoot(const PlacedFootnote& placed);
    bool isInBody(const PlacedFootnote& placed, int pageEnd) const;
    int footHeight(int pageEnd) const;
    int footHeight() const { return footHeight(_lastLine ? _lastLine->end() : 0); }
    int bodyHeight() const;
    int footnoteRoom(int pageEnd) const;

    void newPage();
    void newPageEndingAt(int end);
    uint8_t bodyType() const;

    const PageSplitContext& _context;
    PageList& _pages;
    const int _pageHeight;

    std::optional<LayoutLine> _pageStart; // none: no page is open
    std::optional<LayoutLine> _lastLine;
    std::optional<Break> _lastBreak;
    DirectionCount _bodyLines;
    bool _isBlank = false; // nothing shows on the open page
    int _lastPageEnd = 0;
    uint16_t _lastNonLinear = 0;

    std::vector<PlacedFootnote> _foot; // of the page that ends next
    size_t _footLinesLeft;             // a long footnote that is cited again and again would make pages without end
};
