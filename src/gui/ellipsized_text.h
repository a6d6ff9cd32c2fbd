// One-line labels of buttons and bars.
#pragma once

#include "core/basic_types.h"
#include "core/text/string_classes.h"
#include "graphics/fonts/font.h"

class LVDrawBuf;

// The text, or as much of it as fits the width with "…" behind it; empty when not even one character does.
String32 ellipsizedText(const String32& text, LVFont& font, int width);

// In the middle of the rectangle's height, and at its left or centred. A text that is too wide is drawn smaller, and
// cut only when that doesn't suffice. Without a font nothing is drawn.
void drawEllipsizedText(LVDrawBuf& buffer, const Rect& rect, const String32& text, const FontRef& font, Color32 color,
                        bool centered);
