/*
 * Lets digit keys narrow down the words on the page, and shows the letter groups and the digits
 * typed. Commands go to the selector, which keeps the digits and marks the chosen word in the
 * view; drawing reads the digits back from it. The codes of the words depend on the encoding, so
 * the index is built again whenever a layout is set.
 */
#include "app/dialogs/t9_keyboard.h"

#include "app/commands.h"
#include "core/text/string_convert.h"

void openT9Keyboard(ZRGUIWindowManager* wm, ZRViewDialog* pageWindow, int resultCommand, String32& result)
{
    wm->activateWindow(new ZRT9Keyboard(wm, pageWindow, resultCommand, result));
}

ZRT9Keyboard::ZRT9Keyboard(ZRGUIWindowManager* wm, ZRViewDialog* pageWindow, int resultCommand, String32& result)
    : BackgroundFitWindow(wm, pageWindow), _resultCommand(resultCommand), _result(result), _selector(view())
{
    setAccelerators(wm->getAccTables().find("txkeyboard"));
    // Needed before the first key: without an index no word matches, and every digit would be
    // refused.
    _selector.buildIndex(_encoding);
    place();
}

void ZRT9Keyboard::place()
{
    constexpr int kHeight = 40;
    placeStrip(kHeight);
}

bool ZRT9Keyboard::onCommand(int command, int /*param*/)
{
    setDirty();
    switch (command) {
    case ACMD_DLG_CLOSE:
        // Takes back one digit. Only when there is none left does the key close the dialog, with
        // no result stored and no command posted.
        if (_selector.pop())
            close();
        break;
    case ACMD_DLG_CLEAR:
        _selector.clear();
        break;
    case ACMD_DLG_OK:
        confirm();
        break;
    case ACMD_DLG_SCROLL_FORWARD:
    case ACMD_DLG_SCROLL_BACK:
        _selector.step(command == ACMD_DLG_SCROLL_FORWARD ? 1 : -1);
        break;
    case ACMD_NEXT_KEYBOARD_LAYOUT:
        setLayout(_wm->getKeyboardLayouts().nextLayout());
        break;
    case ACMD_PREV_KEYBOARD_LAYOUT:
        setLayout(_wm->getKeyboardLayouts().prevLayout());
        break;
    default:
        if (const int digit = digitOfCommand(command); digit >= 0)
            _selector.push(digit);
    }
    return true;
}

void ZRT9Keyboard::setLayout(const LVRef<KeyboardLayoutBundle>& layout)
{
    // A layout without these rows leaves the encoding as it was, while empty rows bring back the
    // default groups. The index is built again in either case, which also drops the digits typed.
    if (layout && layout->_txRows)
        _encoding = layout->_txRows->isEmpty() ? TEncoding() : TEncoding(*layout->_txRows);
    _selector.buildIndex(_encoding);
}

void ZRT9Keyboard::confirm()
{
    // Without digits there is no candidate and the word is empty: the dialog then closes with the
    // result untouched. Otherwise the result is stored before the command that announces it is
    // posted.
    if (const String32 word = _selector.selectedWord(); !word.isEmpty()) {
        _result = word;
        _wm->postCommand(_resultCommand, 1);
    }
    close();
}

void ZRT9Keyboard::draw()
{
    BackgroundFitWindow::draw();
    const ZRMenuSkinRef skin = findMenuSkin(U"#t9input");
    if (!skin)
        return;
    skin->draw(canvas(), _rect);

    Rect rest = skin->insideBorders(_rect);
    const auto drawCell = [&](const ZRRectSkinRef& part, const String32& text) {
        // Cells are laid from left to right: the exchange hands out the old left edge and moves it
        // to the right edge of this cell. What remains in the end is for the digits typed. A
        // missing part takes no width.
        const int right = rest.left + (part ? part->measureTextItem(text).x : 0);
        drawPart(part, {std::exchange(rest.left, right), rest.top, right, rest.bottom}, text);
    };
    for (int digit = 0; digit < _encoding.groups().count(); ++digit) {
        // The place of a group in the list is its digit. Empty groups are left out, so the default
        // encoding shows no cell for 0.
        if (const String32& letters = _encoding.groups()[digit]; !letters.isEmpty()) {
            drawCell(skin->getItemShortcutSkin(), String32::fromInt(digit));
            drawCell(skin->getItemSkin(), letters);
        }
    }
    if (!rest.isEmpty())
        drawPart(skin->getClientSkin(), rest, utf8String8ToString32(_selector.digits() + "_"));
}
