#include "app/menus/bookmark_row.h"

#include "core/translation/translator.h"
#include "dom/document.h"
#include "view/doc_view.h"

namespace {

// "5.07" for 507.
String32 percentText(int hundredths)
{
    hundredths = std::clamp(hundredths, 0, kWholeBook);
    return String32::fromInt(hundredths / 100) + (hundredths % 100 < 10 ? U".0" : U".") +
           String32::fromInt(hundredths % 100);
}

} // namespace

ZRBookmarkMenuItem::ZRBookmarkMenuItem(ZRMenu* menu, int id, LVDocView& view, ZRHistoryBookmark* bookmark)
    : ZRTwoLineMenuItem(menu, id, {})
{
    const ldomXPointerBase start =
        bookmark ? view.document()->positionFromString(bookmark->startText) : ldomXPointerBase();
    if (!start.isSet()) {
        makeEmpty();
        return;
    }
    _bookmark = bookmark;
    _page = view.pageOfPointer(start);

    String32 place = translateToString32("Page $1 ($2%)");
    place.substituteIntParam(1, _page + 1);
    place.substituteParam(2, percentText(bookmark->percent));
    setLines(place + U"  " + bookmark->headerText, bookmark->selectionText);
}

bool ZRBookmarkMenuItem::dropBookmark(LVDocView& view)
{
    if (!_bookmark || !view.dropBookmark(_bookmark))
        return false;
    makeEmpty();
    return true;
}

void ZRBookmarkMenuItem::makeEmpty()
{
    _bookmark = nullptr;
    _page = -1;
    setLines(translateToString32("Empty slot"), {});
}
