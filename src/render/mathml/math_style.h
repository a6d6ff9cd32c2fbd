// The style of the elements of a formula: the built-in MathML stylesheet, then what their attributes ask for.
#pragma once

class ldomNode;
struct StyleRecord;

// Called while the style of `node` is computed, behind the book's own rules and before inheritance.
void mathmlApplyStyle(ldomNode* node, StyleRecord& style);

// Puts the baseline where the height or depth of an `mspace` says, if the node is one or a wrapper around one.
void applyMspaceBaseline(ldomNode* node, int& baseline);
