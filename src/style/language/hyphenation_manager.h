// HyphenationManager: the hyphenation methods of the process. So far there is only the one that never breaks a word.
#pragma once

#include "style/language/hyph_method.h"

class HyphenationManager {
public:
    // HyphMethod::markHyphenationPoints of the method for the main language.
    static bool hyphenateMainLanguage(const Char32* text, int length, const uint16_t* widths, CharFlagsRef flags,
                                      uint16_t hyphenWidth, uint16_t maxWidth)
    {
        return NoHyph().markHyphenationPoints(text, length, widths, flags, hyphenWidth, maxWidth);
    }
};
