// What the description of a FictionBook tells about the book, as plain texts for the document's properties.
// What a book doesn't tell is the empty text. Of authors, translators and genres the first 16 count.
#pragma once

#include "core/text/string_classes.h"

class ldomDocument;

String32 readFb2Title(ldomDocument* document);
String32 readFb2Language(ldomDocument* document);
String32 readFb2Genres(ldomDocument* document); // one a line

// An empty delimiter becomes ", ".
String32 readFb2Authors(ldomDocument* document, String32& delimiter, bool shortenMiddleNames);

// The name of the series; without one `number` stays as it is.
String32 readFb2Series(ldomDocument* document, int& number);

// The annotation, the translators, the printed edition and the making of the file, as paragraphs.
String32 readFb2DescriptionText(ldomDocument* document);
