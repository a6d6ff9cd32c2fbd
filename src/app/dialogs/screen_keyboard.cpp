/*
 * Types text by touch or with pairs of digit keys, the first choosing a row and the second a
 * column. Both ways look up the key with keyAt and append to a working copy; the caller's string
 * changes only on confirming. The layout decides the number of rows and columns, and the cell size
 * follows from these, so drawing and touch share the same geometry functions and have to stay in
 * step.
 */
#include "app/dialogs/screen_keyboard.h"

#include "app/commands.h"

namespace {

// A column is chosen with a single digit, so there can be no more than ten.
constexpr int kMaxColumns = 10;
constexpr int kInputLineHeight = 40;

constexpr const Char32* kBuiltInRows[] = {U"1234567890", U"abcdefghij", U"klmnopqrst", U"uvwxyz.,!?", U"+-'\":;   "};

constexpr std::pair<int, const Char32*> kButtons[] = {{ACMD_DLG_OK, U"OK"}, {ACMD_DLG_CLOSE, U"←"}};

} // namespace

// Keeps a reference to the caller's string, which must therefore outlive the window.
ZRScreenKeyboard::ZRScreenKeyboard(ZRGUIWindowManager* wm, int resultCommand, const String32& title, String32& text)
    : ZRDialogWindow(wm), _result(text), _typed(text), _resultCommand(resultCommand)
{
    setTitle(title);
    setFullscreen(false);
    setAccelerators(wm->getAccTables().find("vkeyboard"));
    setLayout(wm->getKeyboardLayouts().getCurrentLayout());
    place();
}

// A twelfth of the screen away from its edges. On a small turned screen half of it would be too low for the rows.
void ZRScreenKeyboard::place()
{
    const Rect screen = screenRect();
    const int inset = screen.width() / 12;
    const int bottom = screen.bottom - screen.height() / 12;
    constexpr int kLeastHeight = 440;
    // On a screen 800 high the bottom is 734 and the half would start at 367, so the top moves up
    // to 294 to leave 440. At 1200 the half, from 550 to 1100, is high enough. The next line stops
    // the top at the screen's edge when even 440 does not fit.
    const int top = std::min(screen.top + (bottom - screen.top) / 2, bottom - kLeastHeight);
    setRect({screen.left + inset, std::max(top, screen.top), screen.right - inset, bottom});
}

// The first entry of a layout's list is no row of keys.
void ZRScreenKeyboard::setLayout(const LVRef<KeyboardLayoutBundle>& layout)
{
    _keyRows.clear();
    for (int i = 1; layout && layout->_keyRows && i < layout->_keyRows->count(); ++i) {
        if (const String32& row = (*layout->_keyRows)[i]; !row.isEmpty())
            _keyRows.add(row);
    }
    // Also guarantees at least one row, without which there would be no longest row to take below.
    if (_keyRows.isEmpty()) {
        for (const Char32* row : kBuiltInRows)
            _keyRows.add(row);
    }
    _columnCount = std::min(std::ranges::max(_keyRows, {}, &String32::length).length(), kMaxColumns);
    setDirty();
}

Char32 ZRScreenKeyboard::keyAt(int row, int column) const
{
    // A row digit of 0 arrives here as row -1. Zero means that there is no key, while a place past
    // the end of a short row is a space.
    if (row < 0 || row >= _keyRows.count() || column >= _columnCount)
        return 0;
    return column < _keyRows[row].length() ? _keyRows[row][column] : U' ';
}

// -- commands ---------------------------------------------------------------------------------------------------------

bool ZRScreenKeyboard::onCommand(int command, int /*param*/)
{
    // Marked before the command is carried out, because closing deletes the window.
    setDirty();
    switch (command) {
    case ACMD_DLG_CLOSE:
        stepBack();
        break;
    case ACMD_DLG_CLEAR:
        _rowDigit = kNoDigit;
        _typed.clear();
        break;
    case ACMD_DLG_OK:
        confirm();
        break;
    case ACMD_NEXT_KEYBOARD_LAYOUT:
    case ACMD_DLG_SCROLL_FORWARD:
        setLayout(_wm->getKeyboardLayouts().nextLayout());
        break;
    case ACMD_PREV_KEYBOARD_LAYOUT:
    case ACMD_DLG_SCROLL_BACK:
        setLayout(_wm->getKeyboardLayouts().prevLayout());
        break;
    default:
        if (const int digit = digitOfCommand(command); digit >= 0)
            digitEntered(digit);
    }
    return true;
}

// Rows and columns are numbered from 1, and 0 is the tenth column.
void ZRScreenKeyboard::digitEntered(int digit)
{
    if (_rowDigit == kNoDigit) {
        _rowDigit = digit;
        return;
    }
    // With the built-in rows, 2 then 3 types "c", and 2 then 0 types "j". The row digit is
    // forgotten even when the pair hits no key, so the next digit starts a new pair.
    if (const Char32 key = keyAt(std::exchange(_rowDigit, kNoDigit) - 1, (digit == 0 ? kMaxColumns : digit) - 1))
        _typed += key;
}

void ZRScreenKeyboard::stepBack()
{
    // Undoes the latest thing first: a pending row digit, then the last character, and with
    // nothing left it closes.
    if (_rowDigit != kNoDigit)
        _rowDigit = kNoDigit;
    else if (!_typed.isEmpty())
        _typed.truncate(_typed.length() - 1);
    else
        close();
}

void ZRScreenKeyboard::confirm()
{
    // The result is stored before the command is posted, so the receiver finds it there. An empty
    // text leaves the caller's string as it was and posts nothing.
    if (!_typed.isEmpty()) {
        _result = _typed;
        _wm->postCommand(_resultCommand, 1);
    }
    close();
}

// -- place of the parts -----------------------------------------------------------------------------------------------

Rect ZRScreenKeyboard::buttonRect(ZRMenuSkin& skin, int index) const
{
    const Rect title = skin.getTitleRect(_rect);
    const int width = title.width() / 7;
    // Counted from the right: in a title from 0 to 700, button 0 takes 600 to 700 and button 1
    // takes 500 to 600.
    return {title.right - (index + 1) * width, title.top, title.right - index * width, title.bottom};
}

Rect ZRScreenKeyboard::gridRect(ZRMenuSkin& skin) const
{
    const Rect client = skin.getClientRect(_rect);
    Rect grid = skin.getClientSkin() ? skin.getClientSkin()->insideBorders(client) : client;
    // Leaves the strip above the grid for the typed text, which draw puts there.
    grid.top += kInputLineHeight;
    return grid;
}

Point ZRScreenKeyboard::cellSize(const Rect& grid) const
{
    // One more column and row than there are keys, for the digits along the edges.
    return {grid.width() / (_columnCount + 1), grid.height() / (_keyRows.count() + 1)};
}

// -- touch ------------------------------------------------------------------------------------------------------------

bool ZRScreenKeyboard::onTouchEvent(int x, int y, int action)
{
    const ZRMenuSkinRef skin = findMenuSkin(U"#vkeyboard");
    // Everything but a release inside the window is left to the base class, which also deals with
    // taps outside.
    if (action != ZRTOUCH_UP || !skin || !_rect.isPointInside({x, y}))
        return ZRDialogWindow::onTouchEvent(x, y, action);
    onTap(*skin, {x, y});
    return true;
}

void ZRScreenKeyboard::onTap(ZRMenuSkin& skin, Point point)
{
    for (int index = 0; index < int(std::size(kButtons)); ++index) {
        if (buttonRect(skin, index).isPointInside(point)) {
            // Either button may close and so delete the window, hence the immediate return.
            onCommand(kButtons[index].first, 0);
            return;
        }
    }
    const Rect grid = gridRect(skin);
    const Point size = cellSize(grid);
    // Leaves out the row and the column of digits, which are labels and not keys.
    const Rect keys{grid.left + size.x, grid.top + size.y, grid.right, grid.bottom};
    if (!keys.isPointInside(point))
        return;
    // Division leaves a narrow rest at the right and bottom. With ten columns in a grid 505 wide,
    // cells are 45 wide, and an offset of 455 gives column 10, for which keyAt returns 0 and
    // nothing is typed.
    if (const Char32 key = keyAt((point.y - keys.top) / size.y, (point.x - keys.left) / size.x)) {
        // A tap cancels a row digit that was waiting for its column.
        _rowDigit = kNoDigit;
        _typed += key;
        setDirty();
    }
}

// -- drawing ----------------------------------------------------------------------------------------------------------

void ZRScreenKeyboard::draw()
{
    const ZRMenuSkinRef skin = findMenuSkin(U"#vkeyboard");
    if (!skin)
        return;
    skin->draw(canvas(), _rect);
    drawPart(skin->getTitleSkin(), skin->getTitleRect(_rect), getTitle());
    for (int index = 0; index < int(std::size(kButtons)); ++index) {
        if (const ZRRectSkinRef part = skin->getItemSkin())
            part->drawText(canvas(), buttonRect(*skin, index), kButtons[index].second);
    }

    drawGrid(*skin);
    const Rect grid = gridRect(*skin);
    drawPart(skin->getClientSkin(), {grid.left, grid.top - kInputLineHeight, grid.right, grid.top},
             String32(U" ") + _typed + U"_");
}

// Row 0 and column 0 hold the digits.
void ZRScreenKeyboard::drawGrid(ZRMenuSkin& skin)
{
    const Rect area = gridRect(skin);
    const Point size = cellSize(area);
    for (int row = 0; row <= _keyRows.count(); ++row) {
        for (int column = 0; column <= _columnCount; ++column) {
            const Point corner{area.left + column * size.x, area.top + row * size.y};
            const Rect cell{corner.x, corner.y, corner.x + size.x, corner.y + size.y};
            if (row > 0 && column > 0) {
                const Char32 key = keyAt(row - 1, column - 1);
                drawPart(skin.getItemSkin(), cell, String32(&key, 1));
            } else {
                // The tenth column is labelled 0, matching the digit that chooses it; the corner
                // cell stays blank.
                const String32 digit = String32::fromInt(row > 0 ? row : column % kMaxColumns);
                drawPart(skin.getItemShortcutSkin(), cell, row + column > 0 ? digit : String32());
            }
        }
    }
}
