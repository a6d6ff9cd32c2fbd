/*
 * Links a row of a list to a bookmark that the history owns. The constructor resolves the stored
 * start text to a place in the document, and a bookmark without one is treated as an empty slot.
 * So _bookmark is set only together with a valid _start, on which the page methods rely.
 */
#include "app/menus/bookmark_row.h"

#include "core/translation/translator.h"
#include "dom/document.h"
#include "view/doc_view.h"

namespace {

// "5.07" for 507.
String32 percentText(int hundredths)
{
    // Two decimals need a zero in front of a single digit: 1203 gives "12.03", and 1250 gives
    // "12.50".
    hundredths = std::clamp(hundredths, 0, kWholeBook);
    return String32::fromInt(hundredths / 100) + (hundredths % 100 < 10 ? U".0" : U".") +
           String32::fromInt(hundredths % 100);
}

} // namespace

ZRBookmarkMenuItem::ZRBookmarkMenuItem(ZRMenu* menu, int id, LVDocView& view, ZRHistoryBookmark* bookmark)
    : ZRTwoLineMenuItem(menu, id, {}), _view(view),
      _start(bookmark ? view.document()->positionFromString(bookmark->startText) : ldomXPointerBase())
{
    if (_start.isSet())
        _bookmark = bookmark;
    else
        makeEmpty();
}

int ZRBookmarkMenuItem::page() const
{
    return _bookmark ? _view.pageOfPointer(_start) : -1;
}

bool ZRBookmarkMenuItem::isOnPage(int page) const
{
    return _bookmark && _view.isPointerOnPage(_start, page);
}

// The page is looked for once the row is shown: there may be hundreds of rows.
void ZRBookmarkMenuItem::drawItem(LVDrawBuf& buffer, const Rect& rect, ZRRectSkin& skin, ZRRectSkin* valueSkin,
                                  bool hovered)
{
    // The lines are made once. _bookmark is tested first, so a row without one keeps the text that
    // it was given.
    if (_bookmark && !std::exchange(_hasLines, true)) {
        String32 place = translateToString32("Page $1 ($2%)");
        place.substituteIntParam(1, page() + 1);
        place.substituteParam(2, percentText(_bookmark->percent));
        setLines(place + U"  " + _bookmark->headerText, _bookmark->selectionText);
    }
    ZRTwoLineMenuItem::drawItem(buffer, rect, skin, valueSkin, hovered);
}

bool ZRBookmarkMenuItem::dropBookmark()
{
    // The row lets go of the bookmark only after the view has dropped it; a refusal leaves the row
    // as it was.
    if (!_bookmark || !_view.dropBookmark(_bookmark))
        return false;
    makeEmpty();
    return true;
}

void ZRBookmarkMenuItem::makeEmpty()
{
    _bookmark = nullptr;
    setLines(translateToString32("Empty slot"), {});
}
