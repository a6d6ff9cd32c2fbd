// The set-up of a formula's operators: each `mo` is looked up in the form that its position asks for, and the room
// around it, how it stretches and what it does to the elements around it are noted in attributes (math_names.h).
#pragma once

class ldomNode;

// For every `mo` in the subtree, which has its styles and is persistent afterwards. Operators in a script get no room
// from the dictionary.
void mathmlSetupOperators(ldomNode* element, bool inScript);
