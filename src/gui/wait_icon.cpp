// What the window manager draws itself: the wait icon with its gauge, and the battery.
#include "core/log.h"
#include "core/text/string_convert.h"
#include "graphics/battery_state.h"
#include "graphics/images/image_factory.h"
#include "gui/window_manager.h"

namespace {

constexpr int kGaugeHeight = 16;
constexpr int kComplete = 100;           // percent
constexpr std::time_t kQuietSeconds = 4; // a panel update takes time from the work that is waited for

ImageSourceRef enlarged(const ImageSourceRef& image, int scale)
{
    // A missing image is passed through, and at scale 1 no stretching source is needed.
    if (!image || scale == 1)
        return image;
    return makeStretchImageSource(image, image->imageWidth() * scale, image->imageHeight() * scale, ImageStretch::Scale,
                                  ImageStretch::Scale);
}

} // namespace

void ZRGUIWindowManager::showWaitIcon(const String32& imageName, int percent)
{
    const String8 name = string32ToUtf8(imageName);
    const ImageSourceRef image = _skin ? _skin->getImage(imageName) : ImageSourceRef();
    if (!image) {
        ZRLog::writeError("ZRGUIWindowManager::showWaitIcon(%s): image not found in current skin", name.data());
        return;
    }

    const int width = image->imageWidth();
    const int height = image->imageHeight();
    // Centred: an icon 100 wide on a screen of 600 starts at 250.
    const int x = (_screen->getWidth() - width) / 2;
    const int y = (_screen->getHeight() - height) / 2;
    ZRLog::writeDebug("Drawing wait image %s [%d,%d %dx%d]  progress=%d%%", name.data(), x, y, width, height, percent);
    LVDrawBuf& canvas = *_screen->getCanvas();
    canvas.drawImageDefault(image, x, y, width, height);
    _screen->invalidateRect({x, y, x + width, y + height});

    // A percentage outside 0 to 100 shows the icon without a gauge. _skin can't be null here,
    // since the image came from it.
    if (percent >= 0 && percent <= kComplete && _skin->hasItem(U"#progress")) {
        ZRLog::writeTrace("Drawing gauge %d%%", percent);
        // Directly below the icon and as wide as it is, so it is invalidated separately from the
        // icon's rectangle.
        const Rect gauge{x, y + height, x + width, y + height + kGaugeHeight};
        _skin->getScrollSkin(U"#progress")->drawGauge(canvas, gauge, percent);
        _screen->invalidateRect(gauge);
    }
    // flush is told whether the previous call showed 100 percent, and this call's answer is stored
    // for the next. After 100, a call with 10 passes true and the one after that false.
    _screen->flush(std::exchange(_lastWaitWasComplete, percent == kComplete));
}

void ZRGUIWindowManager::showProgress(const String32& imageName, int percent)
{
    const std::time_t now = std::time(nullptr);
    // The pause must be exceeded: after a drawing at second 100, a call at 104 is ignored and one
    // at 105 may draw. An unchanged percentage isn't drawn again at all.
    if (now <= _lastProgressTime + kQuietSeconds || percent == _lastProgressPercent)
        return;
    showWaitIcon(imageName, percent);
    _lastProgressTime = now;
    _lastProgressPercent = percent;
}

bool ZRGUIWindowManager::getBatteryStatus(int& percent, bool& charging)
{
    // Both outputs are set even though the answer is false, with which drawBattery returns before
    // drawing.
    percent = 0;
    charging = false;
    return false;
}

void ZRGUIWindowManager::drawBattery(LVDrawBuf& buffer, const Rect& rect, int scale)
{
    int percent = 0;
    bool charging = false;
    if (!getBatteryStatus(percent, charging))
        return;

    // Works on a copy, so that removing and enlarging icons leaves _batteryIcons as it was for the
    // next call, which may have another scale.
    ImageSourceRefArray icons = _batteryIcons;
    // The last icon of several is left out; a single one is kept, so the list isn't emptied.
    if (icons.size() > 1)
        icons.pop_back();
    for (ImageSourceRef& icon : icons)
        icon = enlarged(icon, scale);

    // Has to precede the two colour changes, so that the state it saves is the caller's.
    const DrawBufStateSaver state(buffer);
    buffer.setForeground(kWhiteColor);
    buffer.setBackground(kBlackColor);
    drawBatteryState(buffer, rect, percent, charging, icons, nullptr);
}
