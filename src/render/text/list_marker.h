// The markers of list items: what layout remembers of a list, and the text of an item's number. Markers are built by
// ldomNode::buildListMarkerText; the document keeps the records (findListMarkerWidths, storeListMarkerWidths).
#pragma once

#include "core/text/string_classes.h"
#include "style/style_codes.h"

struct ListMarkerWidths {
    int counter = 0;     // after the list's last item
    int widestWidth = 0; // in pixels
};

// "7.", "vii.", "G."; in digits where the type has no numeral for the number.
String32 listNumberText(ListStyleType type, int number);
