// The style of one element: its built-in defaults, the stylesheet's rules and its style attribute, completed from its
// parent. The style pass calls it for every element, parents first; boxing for each wrapper that it inserts.
#pragma once

#include "core/ref.h"

class ldomNode;
class LVFont;
struct StyleRecord;

// Stores the style and its font on the element, and adds the pseudo-elements that the stylesheet asks for.
void computeNodeStyle(ldomNode* node, LVCountedRef<StyleRecord> parentStyle, LVGuardedRef<LVFont> parentFont);

// ldomNode::assignStyle and lookupStyleAndFont in one; whether the element has a style now.
bool assignStyleAndFont(ldomNode& element, LVCountedRef<StyleRecord> record);

// The values of all properties, without their importance. `to` is a working copy that nobody shares yet.
void copyNodeStyle(const StyleRecord& from, StyleRecord& to);
// A new record with the values of a shared one: to change, and then to give to ldomNode::assignStyle.
LVCountedRef<StyleRecord> workingCopyOf(const StyleRecord& style);
