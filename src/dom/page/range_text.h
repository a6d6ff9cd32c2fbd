// What a range holds, as text and as words: for copied selections, bookmarks, search hits and the word picker.
#pragma once

#include <cstdint>
#include <string>

#include "dom/place/range.h"

// Characters of one text node; `end` lies just behind them.
struct ldomWordRef {
    ldomNode* node = nullptr;
    int start = 0;
    int end = 0;
    bool continuesHit = false; // a search hit has a word for each text node that it runs through

    ldomXRange range() const { return {{node, start}, {node, end}, ldomXRange::kPlainMark}; }
    String32 text() const; // without soft hyphens
    bool operator==(const ldomWordRef&) const = default;
};

// A piece of a text node's text, with the marks that cover it.
struct ldomMarkedText {
    String32 text;
    uint32_t flags = 0;
    int offset = 0; // of its first character in the node
};

// Appends the visible words of a range to a list. A CJK character is a word by itself; a word that the range's end cuts
// is left out. "Don’t" is one word, but the French "l’homme" two.
class ldomWordsCollector : public ldomNodeCallback {
public:
    explicit ldomWordsCollector(ldomWordRefList& words) : _words(words) {}

    void visitText(const ldomXRange& part) override;
    bool visitElement(const ldomXPointerEx& position) override;

private:
    ldomWordRefList& _words;
};

// Gathers the visible text of a range, with one delimiter between blocks and where a line was broken.
class ldomTextCollector : public ldomNodeCallback {
public:
    explicit ldomTextCollector(Char32 delimiter) : _delimiter(delimiter) {}

    void visitText(const ldomXRange& part) override;
    bool visitElement(const ldomXPointerEx& position) override;
    String32 text() const;

private:
    bool _newBlock = true; // a block has begun since the last text
    bool _newLine = false; // or only a line
    Char32 _delimiter;
    std::u32string _text;
};
