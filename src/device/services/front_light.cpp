#include "device/services/front_light.h"

#include <algorithm>

#include <dlfcn.h>
#include <dravik.h>

#include "view/doc_view.h"

namespace {

constexpr int kMaxLevel = 100;
constexpr int kLightOff = -1;
constexpr int kNoColor = -1;

decltype(&GetFrontlightColor) getColor = nullptr;
decltype(&SetFrontlightColor) setColor = nullptr;

// A finger that goes on beyond an end of the scale asks for that end again and again: it is set once.
void setLevel(void (*set)(int), int value, int current, int lowest)
{
    const int level = std::clamp(value, 0, kMaxLevel);
    if (level != current || (level > 0 && level < kMaxLevel))
        set(level > 0 ? level : lowest);
}

} // namespace

void loadOptionalSdkFunctions()
{
    void* library = dlopen("libdravik.so", RTLD_LAZY);
    if (!library)
        return;
    getColor = reinterpret_cast<decltype(getColor)>(dlsym(library, "GetFrontlightColor"));
    setColor = reinterpret_cast<decltype(setColor)>(dlsym(library, "SetFrontlightColor"));
    dlclose(library); // it stays loaded: the program is linked against it
}

bool colorFrontLightSupported()
{
    return getColor && setColor;
}

int getFrontLightBrightness()
{
    return std::clamp(GetFrontlightState(), 0, kMaxLevel);
}

void setFrontLightBrightness(int value)
{
    setLevel(SetFrontlightState, value, getFrontLightBrightness(), kLightOff);
}

int getFrontLightColor()
{
    return std::clamp(getColor(), 0, kMaxLevel);
}

void setFrontLightColor(int value)
{
    setLevel(setColor, value, getFrontLightColor(), 0);
}

bool updateFrontLightStatus(LVDocView& view)
{
    return view.header().setFrontLightState(GetFrontlightEnabled(), GetFrontlightState(),
                                            colorFrontLightSupported() ? getColor() : kNoColor);
}
