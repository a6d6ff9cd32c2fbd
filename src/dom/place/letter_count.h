// A place told by how much text lies before it. It holds where paths don't: when the same text becomes another tree.
#pragma once

#include <span>
#include <vector>

#include "dom/place/position.h"

struct CountedText {
    ldomNode* node;
    int lettersBefore; // in the texts in front of it
};

// Of texts in document order: the one at the place, which moves to it from an element in front of it, and the one with
// the letter that so many others precede. Null when there is none.
const CountedText* textAt(std::span<const CountedText> texts, ldomXPointerEx& place);
const CountedText* textWithLetter(std::span<const CountedText> texts, int lettersBefore);

// Blanks don't count, nor do the signs that joining lines takes away: hyphens, and the marks of quoted letters.
class LetterCount {
public:
    explicit LetterCount(const ldomDocument& document); // reads its whole text

    int before(const ldomXPointerBase& position) const;
    ldomXPointerBase positionAfter(int count) const; // at the letter that follows; unset behind the last
    ldomXPointerBase endOf(int count) const;         // behind the last of them

private:
    std::vector<CountedText> _texts;
};
