// What selectors are filed under, and what they ask of ancestors: a hash of a name, of an id, of a class or of a word
// in the "type" that an EPUB gives its parts.
#pragma once

#include <cstdint>
#include <string_view>
#include <vector>

class ldomNode;
struct StyleSelectorRule;

using SelectorKey = uint32_t;

// An element's name is its own key, and a selector that asks for nothing is filed under no name.
constexpr SelectorKey kAnyElementKey = 0;

// Of a condition on the id, on a class or on a word of the type; kAnyElementKey for others.
SelectorKey selectorKeyOf(const StyleSelectorRule& rule);

// Appends the keys of all selectors that may match the element.
void collectSelectorKeys(const ldomNode& element, std::vector<SelectorKey>& keys);

// Of a table with that attribute, whatever its value. Several ask for one of their cells, and few tables have it.
SelectorKey tableKeyOf(uint16_t attributeId);
