// The settings that the device's commands and windows read or switch. Without a document window each has its default.
#pragma once

namespace Setting {

constexpr char kOrientation[] = "zrq.quorvel.orientation"; // in quarter turns
constexpr char kRotateMode[] = "zrq.quorvel.rotate_mode";
constexpr char kRotateAngle[] = "zrq.quorvel.rotate_angle";
constexpr char kBufferDepth[] = "zrq.quorvel.buffer.bpp";
constexpr char kCustomTheme[] = "quorvel.system.custom_theme";
constexpr char kStandbyMinutes[] = "zrengine.display.standby";
constexpr char kOtaAutoCheck[] = "zrq.ota.auto.check";
constexpr char kKeyMapFile[] = "app.keymap.file";
constexpr char kSkinFile[] = "app.skin.file";

} // namespace Setting

int intSetting(const char* key, int defaultValue);
bool boolSetting(const char* key, bool defaultValue);
void changeSetting(const char* key, int value); // puts it in force and saves it

// Both save the change and redraw the screen.
void toggleInvertDisplay();
void toggleStatusBar();

bool isOtaAutoCheckEnabled(); // false without a document window
bool isChapterPagesLeftShown();
bool areChapterMarksShown();
bool getFontAntialiasingMode();
