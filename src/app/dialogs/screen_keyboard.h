// A keyboard for the digit keys, in the lower half of the screen: a grid of characters, each typed by the digit of its
// row and then that of its column.
#pragma once

#include "app/dialogs/dialog_window.h"

class ZRScreenKeyboard : public ZRDialogWindow {
public:
    // Starts with the text, which must outlive it. Confirming stores what was typed there and posts the command with 1,
    // unless nothing was.
    ZRScreenKeyboard(ZRGUIWindowManager* wm, int resultCommand, const String32& title, String32& text);

    bool onCommand(int command, int param) override;
    void draw() override;

private:
    static constexpr int kNoDigit = -1;

    void place() override;
    void setLayout(const LVRef<KeyboardLayoutBundle>& layout);
    Char32 keyAt(int row, int column) const; // both from 0; 0 outside the grid
    void digitEntered(int digit);
    void stepBack();
    void confirm();
    void drawGrid(ZRMenuSkin& skin, const Rect& area);

    String32& _result;
    String32 _typed;
    const int _resultCommand;
    int _rowDigit = kNoDigit;
    String32List _keyRows;
    int _columnCount = 0;
};
