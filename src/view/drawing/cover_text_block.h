// A text of a made-up cover, on one or two lines, as large as its area allows; shortened when it can't fit otherwise.
#pragma once

#include <vector>

#include "graphics/fonts/font.h"

class CoverTextBlock {
public:
    struct Look {
        String8 faces;
        Color32 color = 0;
        bool bold = false;
        bool italic = false;
    };
    enum Alignment { Left, Center, Right };

    CoverTextBlock(const String32& text, Look look, const Rect& area);

    int height() const { return int(_lines.size()) * _lineHeight; }
    void draw(LVDrawBuf& buffer, Alignment alignment, bool centerVertically) const;

private:
    bool fit();
    bool layoutAtSize(int size);
    bool splitNearMiddle(Char32 delimiter);
    bool measure(); // whether the lines fit

    const Look _look;
    const Rect _area;
    String32 _text;
    std::vector<String32> _lines;
    FontRef _font;
    int _lineHeight = 0;
};
