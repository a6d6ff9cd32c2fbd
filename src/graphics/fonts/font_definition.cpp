/*
 * Compares a face to be added with a registered one, where -1, or Any for the family, on either
 * side agrees with every value.
 */
#include "graphics/fonts/font_definition.h"

namespace {

bool sameOrAny(int a, int b)
{
    return a == b || a == -1 || b == -1;
}

} // namespace

bool fontDefinitionMatches(const FontDefinition& registered, const FontDefinition& added)
{
    // Without a document the added face matches any document's; otherwise both must belong to the
    // same one.
    return (added.documentId == -1 || added.documentId == registered.documentId) &&
           sameOrAny(registered.size, added.size) && sameOrAny(registered.weight, added.weight) &&
           sameOrAny(registered.italic, added.italic) && sameOrAny(registered.features, added.features) &&
           (registered.family == added.family || registered.family == GenericFontFamily::Any ||
            added.family == GenericFontFamily::Any) &&
           registered.typeface == added.typeface;
}
