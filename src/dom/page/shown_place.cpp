/*
 * Leads a hidden or empty position to something the reader can see. The y of a hidden position is
 * borrowed from visible text after it, or else before it, while anchors are led by a walk in
 * document order to the first visible content. AnchorTargets keeps its last walk, so that anchors
 * passed in order can share it instead of repeating it.
 */
#include "dom/page/shown_place.h"

#include <algorithm>

#include "core/text/char_classes.h"
#include "dom/document.h"
#include "dom/place/position.h"
#include "dom/tree/node.h"

namespace {

// To the first character of a text that is no blank. False for other nodes, unless they are pictures.
bool stepToContent(ldomXPointerEx& place)
{
    if (place.atElement())
        return place.node()->nameId() == ElementId::img || place.node()->nameId() == ElementId::image;
    const String32 text = place.nodeText();
    const auto* content =
        std::find_if_not(text.begin() + std::clamp(place.offset(), 0, text.length()), text.end(), isBlankChar);
    place.setOffset(int(content - text.begin()));
    return content != text.end();
}

} // namespace

int shownTopOf(const ldomXPointerBase& position)
{
    const int top = position.screenPoint().y;
    if (top >= 0 || !position.isSet() || ldomXPointerEx(position).isVisible())
        return top;
    if (ldomXPointerEx next = position; next.stepToNextVisibleText())
        return next.screenPoint().y;
    if (ldomXPointerEx previous = position; previous.stepToPrevVisibleText())
        return previous.screenPoint().y;
    return -1;
}

ldomXPointerBase firstContentFrom(const ldomXPointerBase& position, int bottom)
{
    ldomXPointerEx place(position);
    while (place.isSet() && !(stepToContent(place) && place.isVisible())) {
        if (!place.stepToFirstChild() && !place.stepPastSubtree())
            return {};
        // Tested only after a step, so content at the starting place counts even below `bottom`.
        if (Rect block; computeBlockRect(place, block) && block.top >= bottom)
            return {};
    }
    return place;
}

ldomXPointerBase targetOfAnchor(const ldomXPointerBase& anchor)
{
    return AnchorTargets().of(anchor);
}

// In what was searched.
bool AnchorTargets::liesBeforeContent(const ldomXPointerEx& anchor) const
{
    return _searchedFrom.isSet() && anchor.comparePosition(_searchedFrom) >= 0 &&
           (!_content.isSet() || anchor.comparePosition(_content) <= 0);
}

ldomXPointerBase AnchorTargets::of(const ldomXPointerBase& anchor)
{
    constexpr int kMostBlankPages = 4;
    constexpr int kPagesAhead = 100; // for the anchors that follow
    Rect block;
    if (!computeBlockRect(anchor, block))
        return anchor;
    const int pageHeight = anchor.document()->pageHeight();
    const int bottom = block.bottom + kMostBlankPages * pageHeight;
    // With a page height of 800 and a block ending at 1000, `bottom` is 4200 and the walk may go
    // on to 84200. If it found nothing, later anchors whose own `bottom` stays within 84200 need
    // no new one.
    const bool mayBeKnown = _content.isSet() ? block.top <= _contentTop : bottom <= _searchedTo;
    if (!mayBeKnown || !liesBeforeContent(anchor)) {
        _searchedFrom = anchor;
        _searchedTo = bottom + kPagesAhead * pageHeight;
        _content = firstContentFrom(anchor, _searchedTo);
        Rect contentBlock;
        computeBlockRect(_content, contentBlock);
        _contentTop = contentBlock.top;
    }
    // Content beyond this anchor's four pages is kept but not returned, as a later anchor may be
    // near enough.
    return _content.isSet() && _contentTop < bottom ? _content : anchor;
}
