// The CSS property "content": what ::before and ::after show. A style keeps it packed into one string, a row of items
// that each begin with a ContentItem. ldomNode::getContentPropertyText gives the text of an element's value.
#pragma once

#include "core/text/string_classes.h"

class ldomNode;
struct StyleRecord;

enum ContentItem : Char32 {
    kContentHasQuotes = '$', // first in a value whose quotes are not resolved yet
    kContentOpenQuote = 'Q',
    kContentCloseQuote = 'q',
    kContentNoOpenQuote = 'N',
    kContentNoCloseQuote = 'n',
    kContentAttribute = 'a', // then the name's length + 1 as one character, then the name
    kContentString = 's',    // the same with a text
    kContentImage = 'u',
    kContentUnsupported = 'z',
    kContentNone = 'X', // the whole value
};

// False for a value that is not set, "none" or "normal": no pseudo-element comes of it.
inline bool generatesContent(const String32& content)
{
    return !content.isEmpty() && content[0] != kContentNone;
}

// False for white space alone, with which books end floats.
bool generatesVisibleContent(const String32& content);

// Reads up to the "}", ";" or "!" that ends the value; fails when the text ends before.
bool parseContentProperty(const Char8*& cursor, String32& content);

// Puts the marks of the element's language in place of the quote items. Elements must come in document order: each
// displayed one moves the nesting level of quotes.
void resolveContentProperty(StyleRecord& style, ldomNode* element);
