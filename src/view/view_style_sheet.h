// How the reader's style settings get into a stylesheet: "$def.align;" stands for the setting "styles.def.align", and
// "$def.all;" for all settings of that group.
#pragma once

#include "core/properties/properties.h"

// For a view that was given no other.
extern const Char8 kDefaultStyleSheet[];

// The name of the installed file that sets books of this format.
const Char32* styleSheetFileFor(int format);

// `styles` holds the settings without their "styles.". The character that ends a variable's name goes with it.
String8 expandStyleSheetVariables(const String8& css, ZRPropAccessor& styles);

// The values in the order of their names, each closed by "; ". Those for day or night alone are left out.
String8 joinStyleDeclarations(const ZRPropAccessor& group);
