// Layout knows blocks of blocks and blocks of lines, and nothing in between. Where a book mixes the two, autoboxing
// puts each run of inline content into an autoBoxing element, and each block inside an inline element into an
// inlineBox.
#pragma once

#include <cstddef>

class ldomNode;

// In letters: line breaks and pictures fill a paragraph without any text.
inline constexpr size_t kLengthOfInlineElement = 4;

// Both want the children to have their methods.
void chooseMethodOfBlock(ldomNode* element);
void chooseMethodOfInline(ldomNode* element);

// Makes the element and all below it inline content, but for the boxes that are laid out on their own.
void makeSubtreeInline(ldomNode* element);
// Boxes all inline content of the element. False when a run-in heading and its paragraph are all of it, and stay.
bool boxInlineRuns(ldomNode* element);
// Boxes it in pieces, so that each is laid out for itself: for an element with more text between two blocks than a
// paragraph should have. Where it can, a piece ends with a line.
void boxInPieces(ldomNode* element);
