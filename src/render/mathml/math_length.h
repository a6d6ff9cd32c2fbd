// The lengths in MathML's attributes: those of CSS, and spaces with names such as "thinmathspace".
#pragma once

#include <cstdint>
#include <optional>

#include "core/text/string_classes.h"
#include "style/css/style_value.h"

class ldomNode;

struct MathLengthOptions {
    bool allowPercent = false;
    bool allowNegative = false;
    bool allowNamedSpaces = true;
    bool allowDigit = false; // "1" to "5" are eighteenths of an em, as the operator dictionary counts
};

// A number without a unit is no length, unless it is 0. `length` is untouched on failure.
bool parseMathLength(const String32& value, StyleLength& length, MathLengthOptions options = {});

// Nothing when the attribute is absent or no length.
std::optional<StyleLength> mathLengthOf(const ldomNode* element, uint16_t attributeId, MathLengthOptions options = {});
