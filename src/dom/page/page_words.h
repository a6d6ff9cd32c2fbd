// The words of the displayed page, for picking one with keys: by moving left, right, up and down, or by typing its
// first letters on keys that stand for several letters each.
#pragma once

#include <deque>
#include <vector>

#include "dom/page/highlight.h"
#include "dom/page/range_text.h"

class ldomPageWord {
public:
    ldomPageWord(const ldomWordRef& word, const ldomXRange& page);

    const ldomWordRef& word() const { return _word; }
    // Of its part on the page, since a hyphen may lead to the next one. A corner is (-1, -1) when it is not laid out.
    const ldomHighlightSpan& span() const { return _span; }
    const ldomXPointerBase& shownStart() const { return _shownStart; }
    ldomXRange range() const { return _word.range(); } // all of it
    const String32& text() const { return _text; }

private:
    ldomWordRef _word;
    ldomXPointerBase _shownStart;
    ldomHighlightSpan _span;
    String32 _text;
};

// Every operation that selects gives the selected word, or null. Words live as long as their list.
class ldomPageWordList {
public:
    int fillFromRange(const ldomXRange& page); // appends, also the words that it cuts; the number of words added
    int count() const { return int(_words.size()); }
    const ldomPageWord* wordAt(int index) const { return &_words[size_t(index)]; }
    const ldomPageWord* getSelectedWord() const { return _selected; }

    // Moving up or down keeps the column of the word selected before.
    const ldomPageWord* setSelection(const ldomPageWord* word, WordMoveDirection direction = WordMoveDirection::Any);
    const ldomPageWord* selectCentralWord();
    const ldomPageWord* moveSelection(WordMoveDirection direction, int count);
    // At the page's edge the search goes round to its first or last word.
    const ldomPageWord* findNearest(int x, int y, WordMoveDirection direction) const;
    void computeBounds();

    // A key set holds the letters that one key stands for. One that no word matches is dropped, and null is given.
    // Nothing in the reader calls these three.
    const ldomPageWord* narrowByPrefix(const String32& keySet);
    const ldomPageWord* widenPrefix();
    const ldomPageWord* firstMatchingWord() const; // from the selected word on, else the nearest before it

private:
    static constexpr int kUnset = -1;

    const ldomPageWord* findAlongLine(int x, int y, WordMoveDirection direction) const;
    bool matchesKeySets(const ldomPageWord& word) const;

    std::deque<ldomPageWord> _words; // in reading order
    Rect _bounds;                    // of the words' centres
    Point _current{kUnset, kUnset};
    const ldomPageWord* _selected = nullptr;
    std::vector<String32> _keySets; // in lower case
};
