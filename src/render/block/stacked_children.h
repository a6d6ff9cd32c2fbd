// Long runs of blocks that simply stand below each other, such as the chapters of a book or the paragraphs of a plain
// text. Those on a page are found by halving, so that drawing it leaves the rest of the book in its cache file.
#pragma once

class ldomNode;

// For a block whose children are laid out: sets kBoxChildrenStacked if that holds and pays.
void markStackedChildren(const ldomNode& container);

struct ChildRange {
    int first = 0;
    int end = 0;
};

// No child outside these reaches between `top` and `bottom`, which count from where the children's boxes do.
ChildRange childrenReaching(const ldomNode& parent, int top, int bottom);
