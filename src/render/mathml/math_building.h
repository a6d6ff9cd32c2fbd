// What the writers of a document call while they are inside a formula: the text of its tokens is filtered, its tree is
// given the shape that the layout needs, and each element learns its display style and script level.
#pragma once

#include <cstdint>

#include "core/text/string_classes.h"

class ldomDocumentWriter;
class ldomElementBuilder;
class ldomNode;

enum MathWriterEvent : int {
    MATHML_BODY_START = 1,  // the attributes of a start tag are complete, the element has no style yet
    MATHML_BODY_END = 2,    // it has its style
    MATHML_CHILD_OPEN = 3,  // a child is about to be opened; tag id 0: text is about to be added
    MATHML_TAG_CLOSE = 4,   // an end tag is about to close its element
    MATHML_AFTER_CLOSE = 5, // it has closed it
};

// The text to keep of a run of characters in that element; empty when the run is to be dropped.
String32 mathmlTextFor(const ldomElementBuilder& element, const Char32* text, int length);

// True when elements were written through the writer, so that its innermost open element may be another now.
// `skipNext` is the writer's mathmlSkipNext, 0 at first.
bool mathmlFixupOnWriterEvent(uint8_t* skipNext, ldomDocumentWriter* writer, MathWriterEvent event, uint16_t tagId);

// Sets up the operators of a complete `math` element, unless that was done before.
void mathmlMarkElementOnce(ldomNode* math);
