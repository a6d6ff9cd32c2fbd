/*
 * Builds a list of numbered slots for one book and turns a choice into a command. The constructor
 * makes the rows from the book's history record and then sets the mode, which decides the title,
 * the hint and what a plain choice does. Rows count from 0 and slots from 1, so row + 1 is what
 * the commands carry. Going and setting close the menu, while a deletion is done here and leaves
 * it open.
 */
#include "app/menus/bookmark_menu.h"

#include "app/commands.h"
#include "core/log.h"
#include "core/translation/translator.h"
#include "view/doc_view.h"

namespace {

constexpr int kFewestSlots = 32;

int commandOf(bool goToMode)
{
    return goToMode ? DCMD_SHORTCUT_MARK_GO : DCMD_SHORTCUT_MARK_SAVE;
}

const char* touchHintOf(bool goToMode)
{
    return goToMode ? N_("Tap: go to it, or set it in an empty slot\nHold: set or delete it")
                    : N_("Tap: set bookmark, replacing the old one\nHold: go to it or delete it");
}

const char* keyHintOf(bool goToMode, bool hasModeKey)
{
    if (goToMode) {
        return hasModeKey ? N_("Short press $1 - go to bookmark,\n$2 - switch to SET mode")
                          : N_("Short press $1 - go to bookmark,\nlong press - set bookmark");
    }
    return hasModeKey ? N_("$1 - set bookmark,\n$2 - switch to GO mode")
                      : N_("Short press $1 - set bookmark,\nlong press - go to bookmark");
}

} // namespace

ZRBookmarkMenu::ZRBookmarkMenu(ZRGUIWindowManager* wm, LVDocView* view, int pageSize, const Rect& rect, bool goToMode)
    : ZRHistoryMenu(wm, view, translateToString32("Bookmarks"), U"#bookmarks", pageSize, rect)
{
    const ZRHistoryEntry* book = _view.currentHistoryRecord();
    // At least 32 slots, and always a free one behind the last in use. The loop then goes on until
    // the last page is full: with slot 40 in use and 10 rows to a page, 41 are needed and 50 are
    // made. It counts with _pageSize and not with the argument, which the base class may have
    // raised.
    const int neededSlots = std::max(kFewestSlots, book ? book->lastUsedShortcut() + 1 : 0);
    for (int number = 1; number <= neededSlots || itemCount() % _pageSize != 0; ++number)
        addItem(std::make_unique<ZRBookmarkMenuItem>(this, number, _view,
                                                     book ? book->findShortcutBookmark(number) : nullptr));
    setMode(goToMode);
}

void ZRBookmarkMenu::setMode(bool goToMode)
{
    ZRLog::writeTrace("ZRBookmarkMenu::setMode");
    _goToMode = goToMode;
    setLabel(goToMode ? translateToString32("Go to bookmark") : translateToString32("Set bookmark"));
    // An empty name means that the key map binds no key to the change of mode; the hint then
    // explains the long press instead.
    const bool hasModeKey = !getCommandKeyName(ACMD_BOOKMARK_MODE, 0).isEmpty();
    const char* hint =
        _wm->currentScreen()->isTouchSupported() ? touchHintOf(goToMode) : keyHintOf(goToMode, hasModeKey);
    // The order of the commands fixes the numbers in the hint: $1 is the key that selects, $2 the
    // one that changes the mode.
    setStatusText(hintWithKeys(hint, {ACMD_DLG_SELECT, ACMD_BOOKMARK_MODE}));
    markForFullRedraw();
}

template <class Test>
int ZRBookmarkMenu::firstSlot(Test matches) const
{
    // slotAt() casts without a check, which holds because the constructor adds no other kind of
    // row.
    for (int row = 0; row < itemCount(); ++row) {
        if (matches(*slotAt(row)))
            return row;
    }
    return -1;
}

int ZRBookmarkMenu::findItemToHighlight()
{
    const int page = _view.currentPageIndex();
    const auto isHere = [page](const ZRBookmarkMenuItem& slot) { return slot.isOnPage(page); };
    return page > 0 ? firstSlot(isHere) : -1; // a book that was just opened offers its first free slot
}

int ZRBookmarkMenu::defaultHoverIndex()
{
    // When setting, the first free slot is offered, so that a quick confirmation replaces no
    // bookmark. When going, no row is preferred.
    return _goToMode ? -1 : firstSlot([](const ZRBookmarkMenuItem& slot) { return !slot.bookmark(); });
}

bool ZRBookmarkMenu::onCommand(int command, int param)
{
    // May be null, so the cases that use it test it first.
    ZRBookmarkMenuItem* hovered = slotAt(_hoverIndex);
    switch (command) {
    case DCMD_SHORTCUT_MARK_SAVE:
    case DCMD_SHORTCUT_MARK_GO:
        closeMenu(command, _hoverIndex + 1);
        return true;
    case ACMD_BOOKMARK_MODE:
    case ACMD_BOOKMARK_MODE_ALT:
        setMode(!_goToMode);
        return true;
    case QV_CMD_DELETE_ITEM:
        if (hovered && hovered->dropBookmark())
            markForFullRedraw();
        return true;
    case ACMD_DLG_CONTEXT_MENU:
        if (hovered) {
            // The chosen entry comes back to this method as one of the commands above. Deleting is
            // inactive for an empty slot, and the entry that fits the current mode is highlighted.
            openContextMenu({{DCMD_SHORTCUT_MARK_SAVE, N_("Set bookmark")},
                             {DCMD_SHORTCUT_MARK_GO, N_("Go to bookmark")},
                             {QV_CMD_DELETE_ITEM, N_("Delete bookmark"), hovered->bookmark() != nullptr}},
                            commandOf(_goToMode));
        }
        return true;
    default:
        return ZRHistoryMenu::onCommand(command, param);
    }
}

bool ZRBookmarkMenu::onItemSelect(int row, int param)
{
    // A long press swaps the two commands: in the mode for going, a long press on row 6 sends the
    // command to set slot 7. A row that isn't on the visible page does nothing, but the key still
    // counts as handled.
    if (isOnPage(row))
        closeMenu(commandOf(param == KEY_FLAG_LONG_PRESS ? !_goToMode : _goToMode), row + 1);
    return true;
}
