// The text of a title or a heading as lists and the page header show it: on one line, with single blanks and without
// soft hyphens.
#pragma once

#include "core/text/string_classes.h"

class ldomNode;

String32 titleText(const ldomNode& title);
