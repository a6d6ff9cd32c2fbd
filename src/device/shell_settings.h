// The settings that the device's commands and windows read or switch. Without a document window each has its default.
#pragma once

#include "core/setting_keys.h"

bool settingValue(const SwitchSetting& setting);
int settingValue(const NumberSetting& setting);
void changeSetting(const char* key, int value); // puts it in force and saves it

// Both save the change and redraw the screen.
void toggleInvertDisplay();
void toggleStatusBar();

bool isOtaAutoCheckEnabled(); // false without a document window
bool isChapterPagesLeftShown();
bool areChapterMarksShown();
bool getFontAntialiasingMode();
