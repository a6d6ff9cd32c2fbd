/*
 * Decides from its attributes whether a head link is CSS, and joins links and style text into one
 * sheet.
 */
#include "dom/build/head_styles.h"

bool isStylesheetRelation(String32 rel)
{
    rel.toLowerCase();
    return rel == U"stylesheet";
}

bool isCssType(String32 type)
{
    type.toLowerCase();
    return type.isEmpty() || type == U"text/css";
}

String32 stylesheetWithImports(const String32List& files, const String32& styleText)
{
    String32 css;
    // CSS ignores an @import after other rules, so these go first.
    for (const String32& file : files)
        css += String32(U"@import url(\"") + file + U"\");\n";
    return css + styleText;
}
