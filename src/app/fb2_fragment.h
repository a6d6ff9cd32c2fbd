// Texts that the reader writes itself, such as help pages and dictionary articles, are shown as small FB2 books.
#pragma once

#include "core/text/string_classes.h"

// The whole document around the content of its body; UTF-8.
String8 wrapTextAsFb2(const String8& fragment);

// Plain text as the content of an element; UTF-8.
String8 fb2Text(const String8& text);
String8 fb2Text(const String32& text);
String8 fb2Title(const String8& text); // a whole title element
