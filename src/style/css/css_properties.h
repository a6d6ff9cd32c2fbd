// The CSS properties that the engine knows: for each name the grammar of its value and the field of a style it sets.
// Read by the parser of declarations.
#pragma once

#include "style/css/css_scan.h"
#include "style/css/style_value.h"
#include "style/style_codes.h"

enum class ValueGrammar : uint8_t {
    keyword, // one of `keywords`, whose position is the field's code
    length,  // as `options` allow
    color,
    borderWidth,
    // One to four values for the sides of a box.
    boxLengths,
    borderStyles,
    borderWidths,
    borderColors,
    // Width, style and colour in any order: of the side whose width is `field`, or of all sides.
    borderSide,
    border,
    // Keywords whose positions in `keywords` are bits; only those of `allowedFlags` count.
    fontVariant,
    hints,
    // Each of these is one property's own.
    display,
    textAlign,
    hyphens,
    verticalAlign,
    textIndent,
    fontFamily,
    listStyle,
    background,
    backgroundImage,
    backgroundPosition,
    backgroundSize,
    borderSpacing,
    content,
    // Directions to the parser, which set no field.
    onlyIf,
    ignoreFromDomVersion,
};

struct StyleProperty {
    std::string_view name;
    ValueGrammar grammar;
    ImportanceBit field = {}; // the first one, where it sets several
    KeywordList keywords = {};
    LengthOptions options = {};
    uint32_t allowedFlags = ~0u;
};

// Passes a property's name, whatever its case; null for an unknown one.
const StyleProperty* matchPropertyName(const Char8*& cursor);

// The keywords that shorthands share with their longhands, in the order of their codes.
extern const KeywordList kBorderStyleKeywords;
extern const KeywordList kListStyleTypeKeywords;
extern const KeywordList kListStylePositionKeywords;
extern const KeywordList kBackgroundRepeatKeywords;

// Where several spellings mean one value.
std::optional<Hyphens> matchHyphensKeyword(const Char8*& cursor);
std::optional<BackgroundPosition> matchBackgroundPositionKeyword(const Char8*& cursor);
std::optional<StyleLength> matchBorderWidthKeyword(const Char8*& cursor);

constexpr StyleLength kMediumBorderWidth = {StyleLengthUnit::px, 3 * StyleLength::kOne};
