// What a list item whose content is blocks must do for its marker, in both block layouts.
#pragma once

#include <cstdint>

class ldomNode;
enum class LineDirection : uint8_t;

// The item is at least that high, also when it is empty.
int listItemMarkerHeight(ldomNode* item, int itemWidth, LineDirection direction);

// The final block that the item begins with, or null.
ldomNode* firstParagraphOf(const ldomNode* item);

// The item around this one that begins with it, so that both their markers, not hanging outside, stand in one line;
// null when there is none.
ldomNode* itemBegunBy(const ldomNode* item, bool rightToLeft);

// A marker that doesn't hang outside begins the item's first paragraph: tells that paragraph so.
void handMarkerToFirstParagraph(ldomNode* item);
