// The style of the elements of a formula: the built-in MathML stylesheet, then what their attributes ask for.
#pragma once

#include <cstdint>
#include <vector>

class ElementSurroundings;
class ldomNode;
struct Fingerprint;
struct MatchedRule;
struct StyleRecord;

// Called while the style of `node` is computed, behind the book's own rules and before inheritance.
void mathmlApplyStyle(ldomNode* node, StyleRecord& style);

// Adds all that mathmlApplyStyle reads of the node besides its name and its parent's font. False when that isn't
// all, since it would look around in the tree. `rules` is room to work in.
bool mathmlCollectStyleInputs(ElementSurroundings& element, std::vector<MatchedRule>& rules, Fingerprint& inputs);

// Puts the baseline where the height or depth of an `mspace` says, if the node is one or a wrapper around one.
void applyMspaceBaseline(ldomNode* node, int& baseline);
