// A strip that shows which letters the digit keys stand for, while the reader picks a word of the page to look up.
#pragma once

#include "app/dialogs/strip_window.h"
#include "app/dialogs/t9_words.h"

class ZRT9Keyboard : public BackgroundFitWindow {
public:
    // Confirming a word stores it in the result, which must outlive the keyboard, and posts the command with 1.
    ZRT9Keyboard(ZRGUIWindowManager* wm, ZRViewDialog* pageWindow, int resultCommand, String32& result);

    bool onCommand(int command, int param) override;
    void draw() override;

private:
    void place() override;
    void setLayout(const LVRef<KeyboardLayoutBundle>& layout);
    void confirm();

    const int _resultCommand;
    String32& _result;
    TEncoding _encoding;
    selector _selector;
};

void openT9Keyboard(ZRGUIWindowManager* wm, ZRViewDialog* pageWindow, int resultCommand, String32& result);
