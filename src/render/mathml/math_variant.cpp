/*
 * Finds the variant that an attribute value names, and the styled form of a character in a
 * variant. Names are compared exactly, so they must arrive in lower case; the search for
 * characters relies on the order of kMathVariantRuns.
 */
#include "render/mathml/math_variant.h"

#include <algorithm>
#include <utility>

std::optional<MathVariant> mathVariantNamed(std::u32string_view lowerCaseName)
{
    using enum MathVariant;
    static constexpr std::pair<std::u32string_view, MathVariant> kNames[] = {
        {U"normal", Normal},
        {U"bold", Bold},
        {U"italic", Italic},
        {U"bold-italic", BoldItalic},
        {U"sans-serif", SansSerif},
        {U"bold-sans-serif", BoldSansSerif},
        {U"sans-serif-italic", SansSerifItalic},
        {U"sans-serif-bold-italic", SansSerifBoldItalic},
        {U"script", Script},
        {U"bold-script", BoldScript},
        {U"fraktur", Fraktur},
        {U"bold-fraktur", BoldFraktur},
        {U"monospace", Monospace},
        {U"double-struck", DoubleStruck},
        {U"initial", Initial},
        {U"tailed", Tailed},
        {U"looped", Looped},
        {U"stretched", Stretched},
    };
    for (const auto& [name, variant] : kNames) {
        if (name == lowerCaseName)
            return variant;
    }
    return std::nullopt;
}

Char32 styledMathChar(Char32 plain, MathVariant variant)
{
    const auto endOf = [](const MathVariantRun& run) { return std::pair(run.variant, Char32(run.last)); };
    // Finds the first run that ends at or behind the character. That run may still begin behind it
    // or belong to the next variant, hence the checks.
    const auto run = std::ranges::lower_bound(kMathVariantRuns, std::pair(variant, plain), {}, endOf);
    if (run == kMathVariantRuns.end() || run->variant != variant || plain < run->first)
        return plain;
    // In a run from 0x61, the character 0x63 gets styledFirst + 2.
    return run->styledFirst + (plain - run->first);
}
