// A place told by how much text lies before it. It holds where paths don't: when the same text becomes another tree.
#pragma once

#include <vector>

#include "dom/place/position.h"

// Without blanks, and without the signs that joining lines takes away: hyphens, and the marks of quoted letters.
class LetterCount {
public:
    explicit LetterCount(const ldomDocument& document); // reads its whole text

    int before(const ldomXPointerBase& position) const;
    ldomXPointerBase positionAfter(int count) const; // at the letter that follows; unset behind the last

private:
    struct Text {
        ldomNode* node;
        int lettersBefore;
    };
    std::vector<Text> _texts; // in document order
};
