// Letter sizes that a book gives in pt, px or the like. They were chosen for the paper or the browser of its maker: the
// size of its running text becomes the reader's, and the others keep their proportion to it.
#pragma once

#include <cstdint>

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
