// The text-indent that a paragraph's first line is given, for its layout and for measuring it.
#pragma once

#include "style/style_record.h"

class ldomNode;

// That of its style; but none for text that goes on behind a block or stands in the middle of a line, for a drop cap
// and the text beside it, nor for a picture.
StyleLength firstLineIndentOf(const ldomNode* paragraph);
