#include "app/menus/cites_menu.h"

#include "app/commands.h"
#include "core/translation/translator.h"
#include "view/doc_view.h"

ZRCitesMenu::ZRCitesMenu(ZRGUIWindowManager* wm, LVDocView* view, int pageSize, const Rect& rect)
    : ZRHistoryMenu(wm, view, translateToString32("Citations"), U"#cites-list", pageSize, rect)
{
    const ZRHistoryEntry* book = _view.currentHistoryRecord();
    for (int index = 0; book && index < book->bookmarks.count(); ++index) {
        ZRHistoryBookmark* bookmark = book->bookmarks[index];
        if (!bookmark->isNote())
            continue;
        // The row itself finds out whether the place exists, and has no bookmark if not. Such a
        // row must stay out: findItemToHighlight() stops at the first one without a bookmark and
        // would miss the citations behind it.
        if (auto row = std::make_unique<ZRBookmarkMenuItem>(this, index, _view, bookmark); row->bookmark())
            addItem(std::move(row));
    }
    if (itemCount() == 0)
        addCiteDialogItem();
}

void ZRCitesMenu::addCiteDialogItem()
{
    // Without a bookmark the row calls itself an empty slot, so its text is replaced afterwards.
    // Drawing leaves that text alone.
    addItem(std::make_unique<ZRBookmarkMenuItem>(this, 0, _view, nullptr))
        ->setLines(translateToString32("Cite selection dialog"), {});
    _hoverIndex = 0;
}

ZRBookmarkMenuItem* ZRCitesMenu::citationAt(int row) const
{
    auto* item = static_cast<ZRBookmarkMenuItem*>(itemAt(row));
    return item && item->bookmark() ? item : nullptr;
}

int ZRCitesMenu::findItemToHighlight()
{
    for (int row = 0; citationAt(row); ++row) {
        if (citationAt(row)->isOnPage(_view.currentPageIndex()))
            return row;
    }
    return -1;
}

bool ZRCitesMenu::onCommand(int command, int param)
{
    switch (command) {
    case DCMD_SHORTCUT_MARK_GO:
        return onItemSelect(_hoverIndex, 0);
    case QV_CMD_DELETE_ITEM:
        deleteCitation(_hoverIndex);
        return true;
    case ACMD_DLG_CONTEXT_MENU:
        if (citationAt(_hoverIndex)) {
            openContextMenu(
                {{DCMD_SHORTCUT_MARK_GO, N_("Go to citation")}, {QV_CMD_DELETE_ITEM, N_("Delete citation")}},
                DCMD_SHORTCUT_MARK_GO);
        }
        return true;
    default:
        return ZRHistoryMenu::onCommand(command, param);
    }
}

bool ZRCitesMenu::onItemSelect(int row, int /*param*/)
{
    if (!isOnPage(row))
        return true;
    if (const ZRBookmarkMenuItem* citation = citationAt(row))
        closeMenu(DCMD_TO_PAGE_INDEX, citation->page());
    else
        closeMenu(ACMD_CITE_DIALOG);
    return true;
}

void ZRCitesMenu::deleteCitation(int row)
{
    ZRBookmarkMenuItem* citation = citationAt(row);
    // The row goes only when the bookmark is really gone, which keeps the list and the history in
    // step.
    if (!citation || !citation->dropBookmark())
        return;
    removeItem(row);
    if (itemCount() == 0)
        addCiteDialogItem();
}
