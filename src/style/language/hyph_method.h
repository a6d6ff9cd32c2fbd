// HyphMethod: decides after which characters of a word a line may end with a hyphen.
#pragma once

#include <cstdint>

#include "core/basic_types.h"
#include "graphics/fonts/char_flags.h"

class HyphMethod {
public:
    virtual ~HyphMethod() = default;

    // Adds CHARFLAG_HYPHENATION to the characters after which the word may be broken, as far as the part before the
    // break and its hyphen are no wider than maxWidth. widths[i] is the right edge of character i.
    virtual bool markHyphenationPoints(const Char32* text, int length, const uint16_t* widths, CharFlagsRef flags,
                                       uint16_t hyphenWidth, uint16_t maxWidth) = 0;
};

class NoHyph : public HyphMethod {
public:
    bool markHyphenationPoints(const Char32*, int, const uint16_t*, CharFlagsRef, uint16_t, uint16_t) override
    {
        return false;
    }
};
