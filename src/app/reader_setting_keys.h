// The names of the settings that the application and the device read; those of the view stand in view/setting_keys.h.
#pragma once

namespace Setting {

// -- start-up ---------------------------------------------------------------------------------------------------------

constexpr char kKeyMapFile[] = "app.keymap.file";
constexpr char kSkinFile[] = "app.skin.file";
constexpr char kBufferDepth[] = "zrq.quorvel.buffer.bpp";
constexpr char kCustomTheme[] = "quorvel.system.custom_theme";

// -- the screen and the sensor ----------------------------------------------------------------------------------------

constexpr char kOrientation[] = "zrq.quorvel.orientation"; // in quarter turns
constexpr char kRotateMode[] = "zrq.quorvel.rotate_mode";
constexpr char kRotateAngle[] = "zrq.quorvel.rotate_angle";
constexpr char kStandbyMinutes[] = "zrengine.display.standby";

// -- gestures ---------------------------------------------------------------------------------------------------------

constexpr char kSwipeTurnsPage[] = "window.swipes.pageturn";
constexpr char kSwipeChangesLight[] = "window.swipes.frontlight";
constexpr char kPinchZooms[] = "window.pinch.zoom";

// -- the device's dictionaries ----------------------------------------------------------------------------------------

constexpr char kDictionary[] = "zrq.quorvel.dictionary";
constexpr char kDictionaryPages[] = "zrq.quorvel.dict.pages";
constexpr char kAutoTranslate[] = "zrq.quorvel.dict.auto";

// -- updates ----------------------------------------------------------------------------------------------------------

constexpr char kOtaAutoCheck[] = "zrq.ota.auto.check";

} // namespace Setting
