/*
 * Passes questions about the device on to its library, the file system or the current skin, and
 * chooses between the device's texts and the reader's own catalogue. Nothing is kept between
 * calls, so each one asks afresh.
 */
#include "app/device_features.h"

#include <unistd.h>

#include "core/device_path.h"
#include "core/log.h"
#include "core/translation/translator.h"
#include "dravik.h"
#include "gui/window_manager.h"

int deviceKeyboardType()
{
    return _device_keyboard();
}

int deviceDisplayType()
{
    return _device_display();
}

bool deviceHasGyroscope()
{
    return _device_gyroscope() != 0;
}

bool deviceHasFrontLightApp()
{
    return access(devicePath("/ebrmain/bin/front-light.app").data(), F_OK) == 0;
}

bool deviceSupportsMultitasking()
{
    return MultitaskingSupported() != 0;
}

bool usesLargeTouchSkin()
{
    // The longer side is compared, so turning the screen changes nothing; a side of exactly 800 is
    // still small.
    constexpr int kLongestSmallScreen = 800;
    return QueryTouchpanel() != 0 && std::max(ScreenWidth(), ScreenHeight()) > kLongestSmallScreen &&
           std::ranges::any_of(largeTouchSkinNames, [](const char* name) { return currentSkinFileName == name; });
}

const char* qvTranslate(const char* key)
{
    const char* text = GetLangText(key);
    ZRLog::writeTrace("Translation for %s is %s", key, text);
    return text;
}

const char* translateAnyText(const char* keyOrMessage)
{
    // The first character is read unchecked, so the text must not be null; an empty one goes to
    // the reader's catalogue.
    return keyOrMessage[0] == '@' ? qvTranslate(keyOrMessage) : translateUiText(keyOrMessage);
}
