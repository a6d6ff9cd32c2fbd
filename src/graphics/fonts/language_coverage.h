// How well a typeface covers the writing of each language.
// The font manager computes it on the first question about a typeface and keeps it.
#pragma once

#include <cstdint>
#include <vector>

#include "graphics/fonts/language_tag.h"

struct FT_FaceRec_;

// The answers of LVFontManager::checkFontLangCompat.
enum LanguageSupport : uint8_t {
    LANGUAGE_TAG_INVALID,
    LANGUAGE_SUPPORT_UNKNOWN, // no character of the language, or a language without an orthography
    LANGUAGE_SUPPORT_PARTIAL,
    LANGUAGE_SUPPORT_FULL,
};

class FontLanguageSupport {
public:
    // The support of the orthography nearest to the tag; the better one where two are equally near.
    LanguageSupport supportOf(const LanguageTag& tag) const;

private:
    friend FontLanguageSupport getSupportedLangs(FT_FaceRec_* face);

    std::vector<LanguageSupport> _levels; // one for each orthography
};

// Asks the face's current character map for some ten thousand characters.
FontLanguageSupport getSupportedLangs(FT_FaceRec_* face);
