// The styled alphabets of mathematics. A bold or script letter means something else than the plain one, so Unicode
// gives it a code point of its own, and the attribute mathvariant changes the text instead of the font.
#pragma once

#include <cstdint>
#include <optional>
#include <span>
#include <string_view>

#include "core/basic_types.h"

enum class MathVariant : uint8_t {
    Normal,
    Bold,
    Italic,
    BoldItalic,
    SansSerif,
    BoldSansSerif,
    SansSerifItalic,
    SansSerifBoldItalic,
    Script,
    BoldScript,
    Fraktur,
    BoldFraktur,
    Monospace,
    DoubleStruck,
    Initial, // these four are Arabic
    Tailed,
    Looped,
    Stretched,
};

std::optional<MathVariant> mathVariantNamed(std::u32string_view lowerCaseName);

// The character itself where the variant has no form of it.
Char32 styledMathChar(Char32 plain, MathVariant variant);

// Plain characters whose styled forms follow each other too.
struct MathVariantRun {
    MathVariant variant;
    Char16 first;
    Char16 last;
    Char32 styledFirst;
};

extern const std::span<const MathVariantRun> kMathVariantRuns; // sorted by variant, then by character
