// Where marked ranges (the selection, search hits, bookmarks) lie on the laid-out document: what drawing needs of them.
// Made by ldomXRangeList::buildHighlightSpans.
#pragma once

#include <cstdint>

#include "core/arrays.h"
#include "core/basic_types.h"

enum class WordMoveDirection : int32_t { Any = 0, Left = 1, Right = 2, Up = 3, Down = 4 };

// Ranges with marking flags from this on are shown as one rectangle a line.
constexpr uint32_t kFirstRectangleMark = 16;

// A flow of text from the top left corner of its first character to that of the character behind it, over any number
// of lines; or a rectangle by its corners.
struct ldomHighlightSpan {
    Point start;
    Point end;
    uint32_t flags = 0;

    bool isRectangle() const { return flags >= kFirstRectangleMark; }
    bool isEmpty() const { return start.y > end.y || (start.y == end.y && start.x >= end.x); }
    ldomHighlightSpan shifted(int dx, int dy) const
    {
        return {{start.x + dx, start.y + dy}, {end.x + dx, end.y + dy}, flags};
    }

    // What the span covers of a line's rectangle; false when nothing.
    bool clipToRect(const Rect& line, Rect& covered) const;

    // On its top edge; the start of a span over several lines.
    Point centerPoint() const;
    // Going up or down, another line is a hundred times as far.
    int distanceTo(int x, int y, WordMoveDirection direction) const;

    bool operator==(const ldomHighlightSpan&) const = default;
};

class ldomHighlightSpanList : public LVValueArray<ldomHighlightSpan> {
public:
    ldomHighlightSpanList() = default;
    // The spans that reach into the rows of `crop`, or else of `page`, counted from the top left corner of `page`.
    ldomHighlightSpanList(const ldomHighlightSpanList& source, const Rect& page, const Rect* crop = nullptr);
};
