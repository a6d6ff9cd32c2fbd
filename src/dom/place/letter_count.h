// A place told by how much text lies before it. It holds where paths don't: when the same text becomes another tree.
#pragma once

#include <vector>

#include "dom/place/position.h"

// Blanks don't count, nor do the signs that joining lines takes away: hyphens, and the marks of quoted letters.
class LetterCount {
public:
    explicit LetterCount(const ldomDocument& document); // reads its whole text

    int before(const ldomXPointerBase& position) const;
    ldomXPointerBase positionAfter(int count) const; // at the letter that follows; unset behind the last
    ldomXPointerBase endOf(int count) const;         // behind the last of them

private:
    struct Text {
        ldomNode* node;
        int lettersBefore;
    };
    std::vector<Text> _texts; // in document order
};
