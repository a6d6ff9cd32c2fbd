// The device's boxes tell their result to a plain function. These turn it into a command for the windows.
#pragma once

// The text of the device's keyboards: they start with it and leave the entry in it.
constexpr int kKeyboardBufferSize = 256;
extern char keyboardBuffer[kKeyboardBufferSize];

// Offers the command to the windows from the top, then handles what they have posted.
void sendCommandAndProcess(int command, int param);

void quickMenuCallback(int index);
void rotateDialogCallback(int orientation);
void pageSelectorCallback(int page);
void searchDialogCallback(char* text); // for these two a null or empty text means cancelled
void pageNumberCallback(char* text);

// For the menu over a link, whose items are ACMD_GO_LINK and a tap zone's command with this parameter.
void setGestureCommandParam(int param);
void runGestureCommand(int command);
