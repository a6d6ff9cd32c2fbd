// How the screen is turned: by the reader's choice or after the G-sensor, which can also turn pages.
// The window manager counts an "angle" in quarter turns; the device has codes of its own, its "orientations".
#pragma once

constexpr bool isOrientation(int value) // or an angle
{
    return value >= 0 && value <= 3;
}

// The two differ in that 2 and 3 change places.
constexpr int angleOf(int orientation)
{
    return orientation == 2 ? 3 : orientation == 3 ? 2 : orientation;
}

constexpr int orientationOf(int angle)
{
    return angleOf(angle);
}

constexpr bool isLandscape(int angle)
{
    return angle % 2 != 0;
}

// At start-up: turns the device's screen as the reader has left it, if it keeps its own orientation. Gives the angle.
int restoreOrientation();

// The reader's choice; ROTATE_BY_SENSOR is one too, any other value is ignored. Always true.
bool setDocumentOrientation(int orientation, bool save);

// The device is held another way now.
void onAutoRotation(int orientation);

// While the page is on top: turns pages by tilting, if the settings ask for that.
void startTiltWatch();
void stopTiltWatch();

// Keeps the screen from following the sensor while the book is laid out.
void lockOrientationForLayout();
// Lets the device follow the sensor again, if it was the reader that stopped it.
void releaseGlobalOrientation();
