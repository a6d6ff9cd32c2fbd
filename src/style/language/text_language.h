// TextLanguageConfig: what typography must know of a language. So far no language hyphenates its words.
#pragma once

#include "style/language/hyph_method.h"

class TextLanguageConfig {
public:
    // The language's method, unless the reader's settings put another in its place.
    HyphMethod& hyphMethodInEffect() const
    {
        static NoHyph noHyph;
        return noHyph;
    }
};
