// A place told by how much text lies before it. It holds where paths don't: when the same text becomes another tree.
#pragma once

#include <optional>
#include <vector>

#include "dom/place/position.h"

// Without blanks, and without the signs that joining lines takes away: hyphens, and the marks of quoted letters.
String32 countedLetters(const String32& text);
String32 lettersFrom(const ldomXPointerBase& position, int count);

class LetterCount {
public:
    explicit LetterCount(const ldomDocument& document); // reads its whole text

    int total() const { return _total; }
    int before(const ldomXPointerBase& position) const;
    ldomXPointerBase positionAfter(int count) const; // at the letter that follows; unset behind the last
    ldomXPointerBase endOf(int count) const;         // behind the last of them
    // How many lie before these, where they stand nearest to `near` and within `reach` of it.
    std::optional<int> find(const String32& letters, int near, int reach) const;

private:
    struct Text {
        ldomNode* node;
        int lettersBefore;
    };
    std::vector<Text> _texts; // in document order
    int _total = 0;
};
