// StyleLength, the value of every CSS property that is no plain keyword, and the parsers of lengths, colours and URLs.
// The parsers read UTF-8 text that ends with a 0. When they fail, the cursor and the result are as they were.
#pragma once

#include <cstdint>

#include "core/text/string_classes.h"

// The numbers are stored in cache files.
enum class StyleLengthUnit : int32_t {
    inherit,
    unspecified, // a number without unit, or a keyword
    px,
    in,
    cm,
    mm,
    pt,
    pc,
    em,
    ex,
    ch,
    rem,
    vw,
    vh,
    vmin,
    vmax,
    percent,
    screenPixels, // resolved already: whole pixels, not fixed point. A side that is not set has 0 of them.
    color,        // 0xRRGGBB
};

// The values of a StyleLength whose unit is `unspecified`.
enum class LengthKeyword : int32_t {
    automatic = -1,
    normal = -2,
    transparent = -3,
    currentColor = -4,
    contain = -5,
    cover = -6,
    none = -7,
    unreadable = -8, // a background of some colour
};

struct StyleLength {
    static constexpr int32_t kOne = 256; // numbers are fixed point with 8 fraction bits

    StyleLengthUnit unit = StyleLengthUnit::inherit;
    int32_t value = 0;

    static constexpr StyleLength keyword(LengthKeyword word) { return {StyleLengthUnit::unspecified, int32_t(word)}; }
    static constexpr StyleLength pixels(int32_t count) { return {StyleLengthUnit::screenPixels, count}; }
    static constexpr StyleLength rgb(Color32 color) { return {StyleLengthUnit::color, int32_t(color)}; }

    constexpr bool is(LengthKeyword word) const { return *this == keyword(word); }
    constexpr bool isInherit() const { return unit == StyleLengthUnit::inherit; }
    constexpr bool isUnspecified() const { return unit == StyleLengthUnit::unspecified; }
    constexpr bool isPercent() const { return unit == StyleLengthUnit::percent; }
    constexpr bool isColor() const { return unit == StyleLengthUnit::color; }

    bool operator==(const StyleLength&) const = default;
};

// What a length may be besides "inherit" and a number that is not negative: {.allowPercent = true}.
struct LengthOptions {
    bool allowPercent = false;
    bool allowNegative = false;
    bool allowAuto = false;
    bool allowNone = false;
    bool allowNormal = false;
    bool allowContainCover = false;
    bool allowFontSizeKeywords = false;
};

// A number without unit stays `unspecified`, except 0, which is in px.
bool parseStyleLength(const Char8*& cursor, StyleLength& length, LengthOptions options = {});

// "#rgb", "#rrggbb", a colour's name, "transparent", "currentcolor", "inherit" or "none".
bool parseStyleColor(const Char8*& cursor, StyleLength& color);

// Turns url("a.png") into the path of a.png below the code base. Images given as data stay as they are.
void normalizeCssUrl(String8& url, const String32& codeBase);
