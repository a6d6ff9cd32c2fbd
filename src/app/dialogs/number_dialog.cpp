/*
 * Edits a number as a string of digits and posts it with the given command on confirming. Changes
 * to the digits go through setDigits, which keeps the shown text, with its cursor, in step with
 * them. The maximum is enforced while typing, the minimum only at the end.
 */
#include "app/dialogs/number_dialog.h"

ZRNumberEditDialog::ZRNumberEditDialog(ZRGUIWindowManager* wm, const String32& title, const String32& initialText,
                                       int command, int minimum, int maximum)
    : ZRDialogWindow(wm), _command(command), _minimum(minimum), _maximum(maximum)
{
    setTitle(title);
    setSkinName(U"#toc");
    setFullscreen(false);
    setDigits(initialText);
    ZRNumberEditDialog::place();
}

void ZRNumberEditDialog::place()
{
    constexpr int kClientWidth = 350;
    constexpr int kRoomAroundText = 24;
    _menuSkin = _wm->getSkin() ? _wm->getSkin()->getMenuSkin(_skinName) : nullptr;
    const FontRef font = _menuSkin ? _menuSkin->getFont() : FontRef();
    const Point client{kClientWidth, (font ? font->fontHeight() : 0) + kRoomAroundText};
    const Point size = _menuSkin ? _menuSkin->getWindowSize(client) : client;
    // Centres the box: without a skin it is 350 wide, so a screen 600 wide puts it from 125 to
    // 475.
    const Point corner{(screenRect().width() - size.x) / 2, (screenRect().height() - size.y) / 2};
    setRect({corner.x, corner.y, corner.x + size.x, corner.y + size.y});
}

void ZRNumberEditDialog::draw()
{
    if (!_menuSkin)
        return;
    _menuSkin->draw(canvas(), _rect);
    drawPart(_menuSkin->getTitleSkin(), _menuSkin->getTitleRect(_rect), getTitle());
    const ZRRectSkinRef client = _menuSkin->getClientSkin();
    const Rect field = _menuSkin->getClientRect(_rect);
    drawPart(client, field);
    _menuSkin->drawText(canvas(), client ? client->insideBorders(field) : field, _inputText);
}

bool ZRNumberEditDialog::onCommand(int command, int /*param*/)
{
    if (const int digit = digitOfCommand(command); digit >= 0) {
        appendDigit(digit);
        return true;
    }
    switch (command) {
    case ACMD_DLG_CLOSE:
        // The close key first deletes digits one by one, and closes only an empty field.
        if (hasDigits())
            setDigits(_digits.substr(0, _digits.length() - 1));
        else
            close();
        return true;
    case ACMD_DLG_CLEAR:
        setDigits({});
        return true;
    case ACMD_DLG_OK:
        confirm();
        return true;
    default:
        // Page keys are swallowed; other commands are reported as not handled.
        return command == ACMD_DLG_SCROLL_FORWARD || command == ACMD_DLG_SCROLL_BACK;
    }
}

void ZRNumberEditDialog::setDigits(const String32& digits)
{
    _digits = digits;
    _inputText = digits + U"_";
    setDirty();
}

void ZRNumberEditDialog::appendDigit(int digit)
{
    // Computed in 64 bits, since ten times the number might not fit an int. With a maximum of 250,
    // "25" accepts a 0 but ignores a 1. A number below the minimum is let through, as more digits
    // may follow.
    if (int64_t(_digits.toInt()) * 10 + digit <= _maximum)
        setDigits(_digits + String32::fromInt(digit));
}

void ZRNumberEditDialog::confirm()
{
    // An empty field is not taken for a number. Without a number in the range the box closes and
    // posts nothing.
    if (const int number = _digits.toInt(); hasDigits() && number >= _minimum && number <= _maximum)
        _wm->postCommand(_command, number);
    close();
}
