// Tall brackets. A glyph that is pulled to many times its height turns a brace into a parenthesis and the feet of a
// square bracket into blots, so fonts have the ends and the middle of a bracket as characters of their own, and one
// that goes between them as often as it takes.
#pragma once

#include "core/basic_types.h"

class LVDrawBuf;
class LVFont;
struct Rect;
struct TextDrawing;

// Fills the box with the bracket. False when that is no bracket, or not tall enough for pieces, or the font has none.
bool drawBracketFromPieces(LVDrawBuf& buffer, LVFont& font, Char32 bracket, const Rect& box,
                           const TextDrawing& options);
