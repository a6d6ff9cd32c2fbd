// The marker in front of a list item, as layout and drawing need it: all items of a list give it the same room, so that
// their texts start below each other.
#pragma once

#include <cstdint>

#include "core/text/string_classes.h"

class FormattedText;
class ldomNode;
struct StyleRecord;

constexpr int kLineHeightOfStyle = -1;

// Gives the marker's text, ended by a tab, and the width of the list's widest marker; empty and 0 for an item without
// one. With a formatter the marker is added to it as a source with these LSRC_ flags and that line height, or with the
// item's own for kLineHeightOfStyle.
String32 buildListItemMarker(String32& text, ldomNode* item, int& width, FormattedText* formatter = nullptr,
                             int lineHeight = 0, uint32_t flags = 0);

// Only the width of buildListItemMarker.
int listItemMarkerWidth(ldomNode* item);

// The widest marker of the list that the item stands in. Measured once a list, and kept in the document.
int widestListMarker(ldomNode* item);

// Whether the marker hangs beside the item's content, or else stands in its first line: an outside marker goes inside
// when the text is aligned away from it.
bool isListMarkerOutside(const StyleRecord& style, bool rightToLeft);
