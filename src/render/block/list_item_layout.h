// What a list item whose content is blocks must do for its marker, in both block layouts.
#pragma once

#include <cstdint>

class ldomNode;
enum class LineDirection : uint8_t;

// The item is at least that high, also when it is empty.
int listItemMarkerHeight(ldomNode* item, int itemWidth, LineDirection direction);

// The final block that the item begins with, or null.
ldomNode* firstParagraphOf(const ldomNode* item);

// A marker that doesn't hang outside begins the item's first paragraph: tells that paragraph so.
void handMarkerToFirstParagraph(ldomNode* item);
