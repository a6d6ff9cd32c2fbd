/*
 * Lists the chapters in pages of rows, opening at the current chapter, and leaves the typing of a
 * page number to the number dialog. place() collects the entries and works out the row height, the
 * rows per page and the list page; turning and drawing rely on these. Commands are first tried as
 * turns of the list, and most others go on to the number dialog.
 */
#include "app/dialogs/toc_dialog.h"

#include "core/translation/translator.h"
#include "dom/toc.h"
#include "gui/ellipsized_text.h"
#include "view/doc_view.h"

namespace {

constexpr int kIndentPerLevel = 32;
constexpr int kLongTurn = 10;

// The dots of all rows stand in the same columns.
void drawLeader(LVDrawBuf& buffer, int left, int right, int y, Color32 color)
{
    constexpr int kPitch = 4;
    // The left end is rounded up to a multiple of 4 and the right one down, itself left out: from
    // 10 to 31 the dots stand at 12, 16, 20 and 24.
    for (int x = (left + kPitch - 1) / kPitch * kPitch; x < right / kPitch * kPitch; x += kPitch)
        buffer.fillRectangle({x, y, x + 1, y + 1}, color);
}

ZRRectSkinRef orClient(const ZRRectSkinRef& part, const ZRMenuSkin& skin)
{
    // The client part may be missing too, so the callers still test for null.
    return part ? part : skin.getClientSkin();
}

} // namespace

ZRTOCDialog::ZRTOCDialog(ZRGUIWindowManager* wm, const String32& title, int command, int maximum, LVDocView* view)
    : ZRNumberEditDialog(wm, title, {}, command, 1, maximum), _view(*view)
{
    setFullscreen(true);
    // A virtual call in the base constructor would not reach this class's place(), so it is called
    // here, once _view is set.
    place();
}

// A rotation also gives the chapters new pages.
void ZRTOCDialog::place()
{
    ZRNumberEditDialog::place();
    setRect(screenRect());
    _entries.clear();
    _view.collectTocItems(_entries);
    // Only pointers are dropped; the entries stay with the document. The pages of a nameless
    // chapter then count as those of the listed one before it.
    std::erase_if(_entries, [](const TocEntry* entry) { return entry->name().isEmpty(); });

    // Without a part to measure, the row height stays as it was. It is at least 1, since it is
    // divided by below.
    if (const ZRRectSkinRef item = _menuSkin ? orClient(_menuSkin->getItemSkin(), *_menuSkin) : nullptr)
        _rowHeight = std::max(item->withBorders({0, item->measureText(U"0").y}).y, 1);
    _rowsPerPage = std::max(listArea().height() / _rowHeight, 1);
    // Rounds up: 25 entries at 12 a page give (25 + 11) / 12 = 3 pages, and an empty list gives 0.
    _pages = (int(_entries.size()) + _rowsPerPage - 1) / _rowsPerPage;
    // Entry 13 at 12 a page opens list page 13 / 12 + 1 = 2. Before the first chapter the index is
    // -1, which is raised to 0 and opens page 1.
    _page = std::max(findCurrentEntry(), 0) / _rowsPerPage + 1;

    String32 status = translateToString32("Current page: $1 of $2\n");
    status.substituteIntParam(1, _view.currentPageIndex() + 1);
    status.substituteIntParam(2, _view.totalPages());
    setStatusText(status + translateToString32("Enter page number:"));
}

Rect ZRTOCDialog::listArea()
{
    Rect client;
    getClientRect(client);
    return _menuSkin && _menuSkin->getClientSkin() ? _menuSkin->getClientSkin()->insideBorders(client) : client;
}

bool ZRTOCDialog::holdsCurrentPage(int index) const
{
    const int current = _view.currentPageIndex();
    const int first = _entries[size_t(index)]->page();
    const bool isLast = size_t(index) + 1 == _entries.size();
    // With chapters from pages 3, 7 and 7, page 5 belongs to the first. On page 7 both of the
    // others hold it, so both are highlighted, and findCurrentEntry takes the earlier one.
    return first == current || (first < current && (isLast || current < _entries[size_t(index) + 1]->page()));
}

int ZRTOCDialog::findCurrentEntry() const
{
    for (int index = 0; index < int(_entries.size()); ++index) {
        if (holdsCurrentPage(index))
            return index;
    }
    return -1;
}

// -- commands ---------------------------------------------------------------------------------------------------------

bool ZRTOCDialog::onCommand(int command, int param)
{
    const bool isButton = command == ACMD_TOOLBAR_BUTTON || command == ACMD_TOOLBAR_BUTTON_LONG;
    if (isButton && param == NAV_BACK)
        close();
    else if (const int count = pagesToTurn(command, param))
        turnPages(count);
    else if (command != ACMD_DLG_CLEAR)
        ZRNumberEditDialog::onCommand(command, param);
    return true;
}

// No page number begins with 0, so until one is begun that key turns the pages of the list.
int ZRTOCDialog::pagesToTurn(int command, int param) const
{
    switch (command) {
    case ACMD_DLG_SCROLL_FORWARD:
        return 1;
    case ACMD_DLG_SCROLL_BACK:
        return -1;
    case ACMD_DLG_FORWARD_10:
        return kLongTurn;
    case ACMD_DLG_BACK_10:
        return -kLongTurn;
    case ACMD_DLG_DIGIT_0:
        return hasDigits() ? 0 : 1;
    case ACMD_DLG_LONG_DIGIT_0:
        return hasDigits() ? 0 : kLongTurn;
    case ACMD_TOOLBAR_BUTTON:
    case ACMD_TOOLBAR_BUTTON_LONG:
        return param == NAV_NEXT_PAGE ? 1 : param == NAV_PREV_PAGE ? -1 : 0;
    default:
        return 0;
    }
}

void ZRTOCDialog::turnPages(int count)
{
    // The lower bound comes last, so that an empty list, with 0 pages, still gives page 1 and
    // topIndex() stays at 0. std::clamp may not be used with an upper bound below the lower one.
    _page = std::max(std::min(_page + count, _pages), 1);
    setDirty();
}

// -- drawing ----------------------------------------------------------------------------------------------------------

void ZRTOCDialog::draw()
{
    ZRGUIWindowBase::draw();
    if (!_menuSkin)
        return;
    Rect row = listArea();
    // The last page may have fewer entries than rows.
    const int end = std::min(topIndex() + _rowsPerPage, int(_entries.size()));
    for (int index = topIndex(); index < end; ++index, row.top = row.bottom) {
        row.bottom = row.top + _rowHeight;
        drawRow(index, row);
    }
}

void ZRTOCDialog::drawRow(int index, const Rect& row)
{
    const ZRMenuSkin& skin = *_menuSkin;
    const ZRRectSkinRef item = orClient(holdsCurrentPage(index) ? skin.getSelItemSkin() : skin.getItemSkin(), skin);
    const ZRRectSkinRef value = orClient(skin.getValueSkin(), skin);
    const FontRef font = item && value ? item->getFont() : FontRef();
    // The font is needed to shorten the name and to find where its dots begin, so without it the
    // row stays blank.
    if (!font)
        return;

    const TocEntry& entry = *_entries[size_t(index)];
    const String32 pageText = String32::fromInt(entry.page() + 1);
    // Level 1 begins at the left edge, level 3 is moved in by 2 * 32 = 64.
    const int nameLeft = row.left + (entry.level() - 1) * kIndentPerLevel;
    const int pageLeft = row.right - value->measureText(pageText).x - value->sideBorders();

    item->draw(canvas(), row);
    value->drawText(canvas(), {pageLeft, row.top, row.right, row.bottom}, pageText);
    // A deep level in a narrow row may leave no room for the name; the page number, drawn before,
    // still shows.
    if (nameLeft >= pageLeft)
        return;
    const String32 name = ellipsizedText(entry.name(), *font, pageLeft - nameLeft - item->sideBorders());
    item->drawText(canvas(), {nameLeft, row.top, pageLeft, row.bottom}, name);
    // The dots begin where the shortened name ends and stop before the page number. With a font
    // size of 20 they stand 4 above the bottom of the row.
    drawLeader(canvas(), nameLeft + item->getBorderWidths().left + font->textWidth(name), pageLeft,
               row.bottom - font->fontSize() / 5, item->getTextColor());
}
