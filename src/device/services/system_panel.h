// The device's own status panel, which covers the lowest rows of the screen while it is shown.
#pragma once

void openPanelFonts(); // those of ShellState, in a size that suits the panel
void closePanelFonts();

bool isSystemPanelShown();
void showSystemPanel(bool updateScreen);
void hideSystemPanel(bool redraw); // both do nothing when it is so already
void toggleSystemPanel(bool redraw);
