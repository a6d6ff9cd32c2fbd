// A small box in the middle of the screen for a number typed with the digit keys. Confirming posts a command with the
// number, when that is in the range.
#pragma once

#include "app/dialogs/dialog_window.h"

class ZRNumberEditDialog : public ZRDialogWindow {
public:
    ZRNumberEditDialog(ZRGUIWindowManager* wm, const String32& title, const String32& initialText, int command,
                       int minimum, int maximum);

    bool onCommand(int command, int param) override;
    void draw() override;

protected:
    void place() override;
    bool hasDigits() const { return !_digits.isEmpty(); }

    ZRMenuSkinRef _menuSkin; // null when the manager has no skin

private:
    void setDigits(const String32& digits);
    void appendDigit(int digit);
    void confirm();

    String32 _digits;
    const int _command;
    const int _minimum;
    const int _maximum;
};
