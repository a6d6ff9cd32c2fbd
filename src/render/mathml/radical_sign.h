// The hook of a radical sign. The borders of the radicand make its stem and its bar; the hook is the background image
// of the cell to the left of them, a small SVG picture in a data URL.
#pragma once

#include "core/basic_types.h"
#include "core/text/string_classes.h"

class LVDrawBuf;

struct RadicalSignImage {
    String8 url;
    int width = 0; // of the room it needs
    int height = 0;
};

RadicalSignImage mathmlRadicalSignImage(int fontSize, int thickness, Color32 color);

bool isRadicalSignUrl(const String8& url);

// Draws the picture of such a URL into the bottom right corner of the box: no image decoder reads SVG. The colour is
// the caller's, because that of the page's text is not known while styles are computed.
void drawRadicalSign(const String8& url, LVDrawBuf& buffer, const Rect& box, Color32 color);
