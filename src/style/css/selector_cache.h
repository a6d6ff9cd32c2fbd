// What selectors have found out about an element's siblings, so that its neighbours need not walk the same way again.
// It is kept in the element's render box, which holds nothing of its own before layout: the first store empties the
// box, and whoever empties it (the end of building, the start of layout) discards the cache.
#pragma once

#include <cstdint>
#include <optional>

#include "style/css/style_selector.h"

// The element's position, for one of the four nth pseudo-classes.
std::optional<int> getCachedPseudoClass(const ldomNode& element, PseudoClass code);
void setCachedPseudoClass(const ldomNode& element, PseudoClass code, int position);

// Whether some sibling before the element matches what stands left of a "~". An element remembers a few of these
// searches, each known by a number of 31 bits.
std::optional<bool> getCachedSiblingSearch(const ldomNode& element, uint32_t search);
void setCachedSiblingSearch(const ldomNode& element, uint32_t search, bool found);
