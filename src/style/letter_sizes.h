// Letter sizes that a book gives in pt, px or the like. They were chosen for the paper or the browser of its maker: the
// size of its running text becomes the reader's, and the others keep their proportion to it.
#pragma once

#include <cstddef>
#include <cstdint>
#include <map>

#include "style/css/style_value.h"

class ldomDocument;
class ldomNode;

// In thousandths of a CSS pixel. 0 for a length in any other than the absolute units.
int absoluteSizeOf(StyleLength length);

// Of an element's letters; 0 where the reader chooses their size.
int absoluteLetterSizeOf(const ldomNode* element);

// In a FictionBook they stay as they are written.
bool keepsAbsoluteSizes(const ldomDocument& document);

// An absolute size in pixels, where the running text has the size that the reader chose.
int64_t scaleToReader(int64_t absoluteSize, const ldomDocument& document);

// A computed font size in pixels.
int fontSizeToPixels(ldomNode* node, StyleLength fontSize);

// Finds the running text of a book while its writer adds one text after the other.
class LetterCensus {
public:
    void add(int absoluteSize, size_t letterCount) { _letterCounts[absoluteSize] += letterCount; }
    // Notes the size of the running text. True when the styles were made for another.
    [[nodiscard]] bool settle(ldomDocument& document) const;

private:
    std::map<int, uint64_t> _letterCounts; // under 0: letters whose size the reader chooses
};
