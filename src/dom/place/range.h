// Stretches of a document between two positions: selections, search hits, bookmarks, links, the text of a page.
// What a range holds is read by walking it with an ldomNodeCallback. The members that gather text or need the layout
// are defined in dom/page/.
#pragma once

#include <cstdint>

#include "core/arrays.h"
#include "dom/place/position.h"

class ldomHighlightSpanList;
class ldomXRange;
struct ldomMarkedText;
struct ldomWordRef;

using ldomMarkedTextList = LVOwnedPtrList<ldomMarkedText>;
using ldomWordRefList = LVValueArray<ldomWordRef>;

// What to search for, and how many hits are enough.
struct TextSearch {
    String32 pattern{};
    bool caseInsensitive = false;
    bool reverse = false;
    int maxCount = 0;
    int maxHeight = 0;             // over which the hits may spread; 0: any
    int maxHeightCheckStartY = -1; // measured from the first hit that reaches it
};

class ldomNodeCallback {
public:
    virtual ~ldomNodeCallback() = default;

    // The part of one text node that lies inside the walked range.
    virtual void visitText(const ldomXRange& /*part*/) {}
    // True to have the walk go into the element.
    virtual bool visitElement(const ldomXPointerEx& /*position*/) { return true; }
};

class ldomXRange {
public:
    // Marking flags; dom/page/highlight.h tells how they are drawn.
    static constexpr uint32_t kPlainMark = 1;

    ldomXRange() = default; // unset
    ldomXRange(const ldomXPointerEx& start, const ldomXPointerEx& end, uint32_t flags = 0)
        : _start(start), _end(end), _flags(flags)
    {
    }
    // All of a node, as a plain mark. The end stands behind an element's children, or else in its last descendant.
    explicit ldomXRange(ldomNode* node, bool fitEndToLastDescendant = false);
    // What two ranges share, without flags; reversed when they don't meet.
    ldomXRange(const ldomXRange& a, const ldomXRange& b);

    // Sets the ends of `range` around the text between two plain spaces. False outside text nodes.
    static bool selectWordAt(ldomXRange& range, const ldomXPointerBase& position);

    const ldomXPointerEx& start() const { return _start; }
    const ldomXPointerEx& end() const { return _end; }
    ldomXPointerEx& start() { return _start; }
    ldomXPointerEx& end() { return _end; }
    uint32_t flags() const { return _flags; }
    void setFlags(uint32_t flags) { _flags = flags; }
    bool operator==(const ldomXRange&) const = default;

    bool isSet() const { return _start.isSet() && _end.isSet(); }
    bool isSorted() const { return isSet() && _start.comparePosition(_end) <= 0; } // set, and not reversed
    void sort();
    bool intersects(const ldomXRange& other) const; // touching is enough
    ldomNode* findCommonAncestor() const;           // the innermost node that holds both ends

    String32 getLinkHref() const; // of the link at the start
    String32 getLinkHrefAndElement(ldomXPointerBase& link) const;

    // -- content ------------------------------------------------------------------------------------------------------

    ldomXRange withWholeWords() const; // its ends moved outwards where they cut a word

    // In document order. The ancestors of the start are not visited.
    void visitNodes(ldomNodeCallback& callback) const;
    void collectWords(ldomWordRefList& words) const;     // appends
    String32 collectText(Char32 delimiter = '\n') const; // the delimiter stands between blocks and lines

    // Moves the start (in reverse: the end) along as it goes: search in a copy.
    bool scanForPattern(const TextSearch& search, ldomWordRefList& words, bool checkMaxFromStart = false);

    // -- on the laid-out page, in document coordinates ----------------------------------------------------------------

    void collectLineRects(LVValueArray<Rect>& rects) const; // appends one for each line
    bool computeSpanRect(Rect& rect, bool& isSingleLine) const;

private:
    ldomXPointerEx _start;
    ldomXPointerEx _end;
    uint32_t _flags = 0;
};

class ldomXRangeList : public LVOwnedPtrList<ldomXRange> {
public:
    ldomXRangeList() = default;
    // Copies. Flattened, they are sorted, don't overlap, and carry the flags of all ranges that cover them.
    ldomXRangeList(const ldomXRangeList& other, bool flatten);
    // Copies of the ranges that meet `filter`.
    ldomXRangeList(const ldomXRangeList& other, const ldomXRange& filter);

    // Cuts the entries where `mark` begins and ends, and adds its flags to the parts that it covers.
    void split(const ldomXRange& mark);

    void splitTextByMarks(ldomMarkedTextList& pieces, ldomNode* textNode) const;
    void buildHighlightSpans(ldomHighlightSpanList& spans) const;
};
