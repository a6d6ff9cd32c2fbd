// A tree as plain XML: tags, attributes and text as they are stored, nothing escaped. For looking at a document; the
// form for showing a part of one stands in html_export.h. Nothing in the reader calls either.
#pragma once

#include <cstdint>

#include "core/text/string_classes.h"

class ldomNode;
class LVStream;

bool writeNodeTree(LVStream& stream, const ldomNode* node, bool indent); // false when the stream refused it
String8 nodeTreeText(const ldomNode* node, bool indent = false);         // the same, in memory

// Names as they are written, with their namespace prefix.
String32 prefixedName(const ldomNode* node, uint16_t namespaceId, const String32& name);
String32 prefixedAttributeName(const ldomNode* element, int index);
