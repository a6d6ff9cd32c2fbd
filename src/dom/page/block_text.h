// BlockText: the lines of a laid-out final block with their place in the document, and the characters of its words.
// What the geometry of positions and hit testing share.
#pragma once

#include <vector>

#include "core/ref.h"
#include "render/text/formatted_text.h"

class BlockText {
public:
    explicit BlockText(ldomNode* block); // from the document's cache, or formatted now

    const FormattedText& text() const { return *_text; }
    Point origin() const { return _origin; } // of the text, inside the block's border and padding

    // Where each character of a text word begins, counted from the word's x, and where the last one ends.
    std::vector<int> charEdges(const FormattedWord& word) const;

    // From the text's origin; as wide as the character's advance, or `adjusted` to the ink that reaches out of it.
    Rect charRect(const FormattedLine& line, const FormattedWord& word, int index, bool adjusted) const;

private:
    LVRef<FormattedText> _text;
    Point _origin;
};

constexpr Rect shiftedRect(const Rect& rect, Point by)
{
    return {rect.left + by.x, rect.top + by.y, rect.right + by.x, rect.bottom + by.y};
}
