// Plain questions to the device's library: what the device has, and what it calls things.
#pragma once

#include <array>

int deviceKeyboardType();
int deviceDisplayType();
bool deviceHasGyroscope();
bool deviceHasFrontLightApp();
bool deviceSupportsMultitasking();

// The skin files with which a large touch screen gets the reader's own quick menu, as opposed to the device's.
inline constexpr std::array<const char*, 2> largeTouchSkinNames = {"touch.zrqskin", "touch.zrqskin"};
bool usesLargeTouchSkin();

// The device's text for a key that begins with "@", in its language; UTF-8.
const char* qvTranslate(const char* key);
// The same for such a key; any other text is looked up in the reader's own catalogue.
const char* translateAnyText(const char* keyOrMessage);
