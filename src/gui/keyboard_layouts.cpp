/*
 * Steps through the distinct layouts in the order the name map yields them, or backwards over the
 * same list reversed, and remembers the result in _current.
 */
#include "gui/keyboard_layouts.h"

#include <algorithm>

namespace {

using LayoutRef = LVRef<KeyboardLayoutBundle>;

// The first one when the current one is the last, or none of them.
template <class Iterator>
LayoutRef layoutAfter(const LayoutRef& current, Iterator begin, Iterator end)
{
    if (begin == end)
        return {};
    Iterator place = std::find(begin, end, current);
    // After the third of three layouts comes the first. The test for the end must precede the
    // increment, since the end can't be advanced.
    return place == end || ++place == end ? *begin : *place;
}

} // namespace

// A layout may be known by several names.
std::vector<LayoutRef> KeyboardLayoutList::distinctLayouts() const
{
    std::vector<LayoutRef> layouts;
    _layouts.forEach([&](const String32&, const LayoutRef& layout) {
        // Listed twice, a layout would be found at its first place again, and stepping could
        // circle without reaching those behind its second.
        if (std::find(layouts.begin(), layouts.end(), layout) == layouts.end())
            layouts.push_back(layout);
    });
    return layouts;
}

LayoutRef KeyboardLayoutList::getCurrentLayout()
{
    if (!_current)
        _current = _layouts.get(U"english");
    return _current ? _current : nextLayout();
}

LayoutRef KeyboardLayoutList::nextLayout()
{
    const std::vector<LayoutRef> layouts = distinctLayouts();
    _current = layoutAfter(_current, layouts.begin(), layouts.end());
    return _current;
}

LayoutRef KeyboardLayoutList::prevLayout()
{
    const std::vector<LayoutRef> layouts = distinctLayouts();
    _current = layoutAfter(_current, layouts.rbegin(), layouts.rend());
    return _current;
}
