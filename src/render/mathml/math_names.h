// The families of MathML elements, and the attributes in which the engine notes what it has found out about a formula.
// The ids stand in dom/tree/builtin_names.h. The notes are saved with the document like any attribute:
//
//   MT            on `math`: its operators are set up
//   MD            display style
//   MS            superscripts stand at their normal height; without it the element is cramped
//   MN            script levels gone down: "0+1", "0+2", "1+1", "1+2", and from deeper levels "+1", "+2";
//                 "+0" for primes, which the font has raised already: they stand behind their base as in text
//   ML, MR        the room before and behind an operator: eighteenths of an em as one digit, or a length
//   Memb          from an operator up to the outermost element that only embellishes it, where it is "top"
//   Mform         the form taken from the dictionary; with "-f" when it stands in for another
//   Mlargeop      a large operator in display style; "integral" for those
//   Mtransform    "hstretch" or "vstretch"
//   Msymmetric    stretches equally far above and below the axis
//   has-hstretch  on the outermost under/over element around an operator that stretches horizontally
//   Msubsup       an under/over element whose limits stand as scripts
//   Maccent       the overscript is an accent; Maccentunder likewise
#pragma once

#include <cstdint>

#include "dom/tree/builtin_names.h"

constexpr bool isMathElementId(uint16_t id)
{
    return id >= ElementId::math && id <= ElementId::annotationXml;
}

// The only ones that hold text.
constexpr bool isMathTokenId(uint16_t id)
{
    return id >= ElementId::mglyph && id <= ElementId::ms;
}

constexpr bool isMathGroupId(uint16_t id)
{
    return id >= ElementId::mrow && id <= ElementId::mpadded;
}

// Those whose children stand side by side as in an `mrow`.
constexpr bool setsChildrenInRow(uint16_t id)
{
    return isMathGroupId(id) || id == ElementId::math || id == ElementId::msqrt || id == ElementId::menclose ||
           id == ElementId::mfenced || id == ElementId::mtd || id == ElementId::mscarry;
}

constexpr bool isMathRadicalId(uint16_t id)
{
    return id == ElementId::msqrt || id == ElementId::mroot;
}

constexpr bool isMathUnderOverId(uint16_t id)
{
    return id >= ElementId::munder && id <= ElementId::munderover;
}

// A base with scripts below, above or beside it.
constexpr bool isMathScriptId(uint16_t id)
{
    return id >= ElementId::munder && id <= ElementId::mmultiscripts;
}

// Each of their children gets a mathBox of its own, which becomes a cell or a row of their table.
constexpr bool boxesEachChild(uint16_t id)
{
    return id == ElementId::mfrac || id == ElementId::mroot || isMathScriptId(id);
}

// Whether the child at that index of such a parent stands below the base, or above it.
constexpr bool isUnderscriptPlace(uint16_t parentId, int index)
{
    return (parentId == ElementId::munder || parentId == ElementId::munderover) && index == 1;
}

constexpr bool isOverscriptPlace(uint16_t parentId, int index)
{
    return (parentId == ElementId::mover && index == 1) || (parentId == ElementId::munderover && index == 2);
}

constexpr bool isSuperscriptPlace(uint16_t parentId, int index)
{
    return (parentId == ElementId::msup && index == 1) || (parentId == ElementId::msubsup && index == 2);
}

constexpr bool isPrimeSign(char32_t c)
{
    return (c >= 0x2032 && c <= 0x2037) || c == 0x2057;
}

constexpr char32_t kStandsAsInText[] = U"+0";
constexpr char32_t kStretchHorizontally[] = U"hstretch";
constexpr char32_t kStretchVertically[] = U"vstretch";
constexpr char32_t kEmbellishedTop[] = U"top";
