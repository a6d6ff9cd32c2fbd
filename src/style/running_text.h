// How a book wants its running text to look: the size that it gives most of its letters, and whether those have serifs.
// Both are the reader's choice; all that looks otherwise in the book keeps its relation to them.
#pragma once

#include <cstddef>
#include <cstdint>
#include <map>

#include "graphics/fonts/font_family.h"

class ldomDocument;
class ldomNode;

// What a book says of an element's letters.
struct LetterLook {
    int size = 0;                                      // see absoluteSizeOf; 0 where the reader chooses it
    GenericFontFamily family = GenericFontFamily::Any; // where no face is named
};

LetterLook letterLookOf(const ldomNode* element);

// Finds the running text of a book while its writer adds one text after the other.
class LetterCensus {
public:
    void add(const LetterLook& look, size_t letterCount);
    // Notes how the running text looks. True when the styles were made for another look.
    [[nodiscard]] bool settle(ldomDocument& document) const;

private:
    bool settleSize(ldomDocument& document) const;
    bool settleFamily(ldomDocument& document) const;

    std::map<int, uint64_t> _sizes; // the letters of each
    std::map<GenericFontFamily, uint64_t> _families;
};

// As in LetterLook, but never 0.
int runningTextSize(const ldomDocument& document);

// Whether letters for which the book names no face but only this family have the reader's.
bool hasFaceOfRunningText(const ldomDocument& document, GenericFontFamily family);
