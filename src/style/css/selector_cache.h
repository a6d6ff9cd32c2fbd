// Where elements stand among their siblings, so that their neighbours need not count again.
// It is kept in the element's render box, which holds nothing of its own before layout: the first store empties the
// box, and whoever empties it (the end of building, the start of layout) discards the cache.
#pragma once

#include <cstdint>
#include <optional>

#include "style/css/style_selector.h"

// The element's position, for one of the four nth pseudo-classes.
std::optional<int> getCachedPseudoClass(const ldomNode& element, PseudoClass code);
void setCachedPseudoClass(const ldomNode& element, PseudoClass code, int position);
