// A keyboard in the lower half of the screen: a grid of characters, each typed by a tap, or by the digit of its row and
// then that of its column. Its title holds two buttons for the finger: take a character back, and done.
#pragma once

#include "app/dialogs/dialog_window.h"

class ZRScreenKeyboard : public ZRDialogWindow {
public:
    // Starts with the text, which must outlive it. Confirming stores what was typed there and posts the command with 1,
    // unless nothing was.
    ZRScreenKeyboard(ZRGUIWindowManager* wm, int resultCommand, const String32& title, String32& text);

    bool onCommand(int command, int param) override;
    bool onTouchEvent(int x, int y, int action) override;
    void draw() override;

private:
    static constexpr int kNoDigit = -1;

    void place() override;
    void setLayout(const LVRef<KeyboardLayoutBundle>& layout);
    Char32 keyAt(int row, int column) const; // both from 0; 0 outside the grid
    void digitEntered(int digit);
    void stepBack();
    void confirm();

    Rect buttonRect(ZRMenuSkin& skin, int index) const; // from the right
    Rect gridRect(ZRMenuSkin& skin) const;              // with a row and a column for the digits
    Point cellSize(const Rect& grid) const;
    void onTap(ZRMenuSkin& skin, Point point);
    void drawGrid(ZRMenuSkin& skin);

    String32& _result;
    String32 _typed;
    const int _resultCommand;
    int _rowDigit = kNoDigit;
    String32List _keyRows;
    int _columnCount = 0;
};
