// What all parts of MathML ask of an element: its attributes, the measures of its font, the operator at its core.
#pragma once

#include <cstdint>

#include "core/text/string_classes.h"
#include "graphics/fonts/math_metrics.h"

class ldomNode;

// Empty when the attribute is absent.
String32 mathmlLowerAttribute(const ldomNode* element, uint16_t attributeId);
String32 mathAttributeOr(const ldomNode* element, uint16_t attributeId, const Char32* whenAbsent);
bool isMathAttributeTrue(const ldomNode* element, uint16_t attributeId);
void setMathAttribute(ldomNode* element, uint16_t attributeId, const Char32* value = U"");

// A length of the element's font, in pixels. Where the font has none, gaps get a usual size and the rest is 0.
int mathMetricOf(const ldomNode* element, MathMetric metric);

// The `mo` that an embellished operator is built around; null when there is none.
ldomNode* mathmlCoreOperator(ldomNode* element);
