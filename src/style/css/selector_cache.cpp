#include "style/css/selector_cache.h"

#include <cassert>

#include "dom/tree/node.h"
#include "dom/tree/render_box.h"

namespace {

// The fields of 32 bits: an element may have more siblings than 16 can count.
int32_t& positionSlot(ldomRenderBox& box, PseudoClass code)
{
    switch (code) {
    case PseudoClass::nthChild:
        return box.y;
    case PseudoClass::nthOfType:
        return box.height;
    case PseudoClass::nthLastChild:
        return box.overflowTop;
    default:
        assert(code == PseudoClass::nthLastOfType);
        return box.overflowBottom;
    }
}

// Empty unless the box holds cached values.
ldomRenderBox readCache(const ldomNode& element)
{
    ldomRenderBox box;
    element.readRenderBox(box);
    return box.flags & kBoxSelectorCache ? box : ldomRenderBox{.flags = kBoxSelectorCache};
}

void writeCache(const ldomNode& element, const ldomRenderBox& box)
{
    const_cast<ldomNode&>(element).writeRenderBox(box); // a cache is no part of what the element is
}

} // namespace

std::optional<int> getCachedPseudoClass(const ldomNode& element, PseudoClass code)
{
    ldomRenderBox box = readCache(element);
    const int position = positionSlot(box, code);
    return position > 0 ? std::optional(position) : std::nullopt;
}

void setCachedPseudoClass(const ldomNode& element, PseudoClass code, int position)
{
    ldomRenderBox box = readCache(element);
    positionSlot(box, code) = position;
    writeCache(element, box);
}
