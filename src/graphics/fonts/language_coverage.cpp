/*
 * Rates a face against each orthography and answers language questions from those ratings.
 * getSupportedLangs() does the costly walk over the characters and stores one level per
 * orthography; supportOf() then needs no face and only compares tags. A level finds its tag by
 * index, so both must see kOrthographies in the same order.
 */
#include "graphics/fonts/language_coverage.h"

#include <ft2build.h>
#include FT_FREETYPE_H

#include <bit>
#include <span>
#include <utility>

#include "graphics/fonts/orthographies.h"

namespace {

LanguageSupport supportOfOrthography(FT_Face face, const Orthography& orthography)
{
    bool anyPresent = false;
    bool anyMissing = false;
    for (const OrthographyPage& page : std::span(kOrthographyPages + orthography.firstPage, orthography.pageCount)) {
        FT_ULong firstChar = FT_ULong(page.number) * 256;
        for (uint32_t word : kOrthographyBitmaps[page.bitmap].words) {
            // Clears the lowest set bit each round, so only the orthography's own characters are
            // asked for. On page 4, bit 3 of the second word is 1024 + 32 + 3 = 1059.
            for (; word != 0; word &= word - 1) {
                bool present = FT_Get_Char_Index(face, firstChar + FT_ULong(std::countr_zero(word))) != 0;
                (present ? anyPresent : anyMissing) = true;
                if (anyPresent && anyMissing)
                    return LANGUAGE_SUPPORT_PARTIAL;
            }
            firstChar += 32;
        }
    }
    return anyPresent ? LANGUAGE_SUPPORT_FULL : LANGUAGE_SUPPORT_UNKNOWN;
}

} // namespace

FontLanguageSupport getSupportedLangs(FT_FaceRec_* face)
{
    FontLanguageSupport support;
    support._levels.reserve(kOrthographyCount);
    for (const Orthography& orthography : std::span(kOrthographies, kOrthographyCount))
        support._levels.push_back(supportOfOrthography(face, orthography));
    return support;
}

LanguageSupport FontLanguageSupport::supportOf(const LanguageTag& tag) const
{
    if (!tag.valid)
        return LANGUAGE_TAG_INVALID;

    // Pairs compare by score, then by level, so the enum has to run from worst to best.
    std::pair best(0, LANGUAGE_SUPPORT_UNKNOWN);
    for (size_t i = 0; i < _levels.size(); ++i) {
        // Skipped, so that a near orthography without a single character present doesn't hide a
        // farther one that has some.
        if (_levels[i] == LANGUAGE_SUPPORT_UNKNOWN)
            continue;
        int score = tag.matchScore(LanguageTag(kOrthographies[i].tag));
        if (score > 0)
            best = std::max(best, std::pair(score, _levels[i]));
    }
    return best.second;
}
