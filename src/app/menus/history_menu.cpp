/*
 * Gives the history lists their keys, skin, two-line rows and the device's context menu.
 * openContextMenu() leaves its entries and the asking menu in variables of this file, because the
 * device's callback brings back only a command. handleContextMenu() posts that command through the
 * window manager of the waiting menu. A menu that is destroyed withdraws itself, so a late answer
 * finds no owner and is dropped.
 */
#include "app/menus/history_menu.h"

#include "core/log.h"
#include "core/translation/translator.h"
#include "dravik.h"
#include "gui/ellipsized_text.h"

namespace {

// The device calls back without saying whom for, and reads the entries for as long as it shows them.
ZRHistoryMenu* contextMenuOwner = nullptr;
std::vector<DravikMenuItem> contextMenuItems;

void handleContextMenu(int command)
{
    ZRLog::writeTrace("handleContextMenu(%d)", command);
    if (!contextMenuOwner)
        return;
    // The owner is cleared and its window manager fetched before the command runs, since the
    // command may close the menu. Nothing here touches the menu after that.
    ZRGUIWindowManager& wm = *std::exchange(contextMenuOwner, nullptr)->getWindowManager();
    wm.postCommand(command);
    wm.processAndUpdate();
}

// A citation may be pages long.
String32 asOneLine(const String32& text)
{
    constexpr int kMoreThanAnyLineHolds = 300;
    // Cut before the spaces are compacted, so that a very long citation costs no more than a short
    // one.
    String32 line = text.substr(0, kMoreThanAnyLineHolds);
    line.compactSpaces(false, false, false);
    return line;
}

void drawLine(LVDrawBuf& buffer, ZRRectSkin& skin, const Rect& rect, const String32& text)
{
    if (const FontRef font = skin.getFont(); font && !text.isEmpty())
        skin.drawText(buffer, rect, ellipsizedText(text, *font, skin.insideBorders(rect).width()));
}

} // namespace

ZRHistoryMenu::ZRHistoryMenu(ZRGUIWindowManager* wm, LVDocView* view, const String32& label, const String32& skinName,
                             int pageSize, const Rect& rect)
    : ZRFullScreenMenu(wm, 0, label, pageSize, rect), _view(*view)
{
    const LVRef<KeyAcceleratorTable> keys = wm->getAccTables().find("bookmarks");
    // The keys are set in this constructor, so those of the derived lists can already name them in
    // their hints.
    setAccelerators(keys ? keys : wm->getAccTables().find("menu"));
    setSkinNameOrDefault(skinName, U"#bookmarks");
    if (const ZRMenuSkinRef skin = getSkin())
        setPageSize(std::max(pageSize, skin->_minItemCount));
}

ZRHistoryMenu::~ZRHistoryMenu()
{
    if (contextMenuOwner == this)
        contextMenuOwner = nullptr;
}

void ZRHistoryMenu::openContextMenu(std::initializer_list<ContextEntry> entries, int highlightedCommand)
{
    contextMenuItems.clear();
    for (const ContextEntry& entry : entries)
        contextMenuItems.push_back(
            {entry.isEnabled ? ITEM_ACTIVE : ITEM_INACTIVE, entry.command, translateUiText(entry.label)});
    contextMenuItems.push_back({ITEM_END, 0, nullptr});
    // Set before the menu opens, so that the callback finds its owner however soon it comes.
    contextMenuOwner = this;

    // The menu opens a quarter of the screen from the left and a quarter of a row below the row's
    // top: a top of 200, a height of 76 and a separator of 4 give 220.
    const Rect row = getRowRect(_hoverIndex);
    OpenMenu(contextMenuItems.data(), highlightedCommand, _wm->currentScreen()->getWidth() / 4,
             row.top + (row.height() + getSeparatorHeight()) / 4, handleContextMenu);
}

// -- a row ------------------------------------------------------------------------------------------------------------

void ZRTwoLineMenuItem::setLines(const String32& first, const String32& second)
{
    setLabel(asOneLine(first));
    _secondLine = asOneLine(second);
    setDirty();
}

void ZRTwoLineMenuItem::drawItem(LVDrawBuf& buffer, const Rect& rect, ZRRectSkin& skin, ZRRectSkin* valueSkin,
                                 bool /*hovered*/)
{
    Rect first = drawRowGround(buffer, rect, skin);
    Rect second = first;
    // Only two texts split the row. The halves overlap by the borders, so that each text has its
    // full height inside them: with borders of 4 and a font height of 30, a row from 100 has its
    // first line down to 138 and its second from 134.
    if (const FontRef font = skin.getFont(); font && !_label.isEmpty() && !_secondLine.isEmpty()) {
        second.top += skin.getBorderWidths().top + font->fontHeight();
        first.bottom = second.top + skin.getBorderWidths().bottom;
    }
    drawLine(buffer, skin, first, _label);
    drawLine(buffer, valueSkin ? *valueSkin : skin, second, _secondLine);
}
