// What both block layouts do about nodes that they cannot lay out. Boxing sees to it that no book reaches the fatal
// ones.
#pragma once

class ldomNode;

constexpr int kPlaceholderWidth = 10;
constexpr int kPlaceholderHeight = 15;

void givePlaceholderSize(ldomNode* element);
// For a table without room: it is drawn as a placeholder from now on, and a warning says where.
void turnIntoPlaceholder(ldomNode* element);
void warnOfDiscardedInline(ldomNode* element);

// Whether the child of a block of blocks is an element. White space is skipped; other text is fatal.
bool isElementAmongBlocks(const ldomNode* child);
void failOnTextNode();
void failOnRenderMethod(const ldomNode* element);
