/*
 * Keeps two gray pictures and carries out the program's drawing, orientation and update calls on
 * them. Drawing changes only the buffer, so nothing new shows until one of the update calls copies
 * pixels to the panel. Each of these goes through update(), which changes the panel, logs a line
 * and then repaints the window. All state sits in theScreen, made from the device's facts on first
 * use and made anew by OpenScreen.
 */
#include "screen.h"

#include <algorithm>
#include <cmath>

#include "box.h"
#include "environment.h"
#include "text.h"
#include "window.h"

namespace dravik {

namespace {

constexpr int kLargestSide = 4096;
constexpr int kHalfOpaque = 128;
// Counts turns to the left. The codes don't follow the order of the turns: code 2 takes three of
// them and code 3 takes two.
constexpr int kQuarterTurns[] = {0, 1, 3, 2}; // by orientation

struct Screen {
    Picture buffer;
    Picture panel;
    int orientation = ROTATE0;
    int globalOrientation = ROTATE_BY_SENSOR;
    int panelType = PANEL_DISABLED;
} theScreen;

bool isOrientation(int code)
{
    return code >= ROTATE0 && code <= ROTATE180;
}

// The panel keeps its picture as it lies on the glass, so that a page which was not sent again is seen on its side.
void turnTo(Screen& screen, int orientation)
{
    // The codes index kQuarterTurns, and the one from the device's facts may be any number.
    if (!isOrientation(orientation))
        return;
    // Counts upwards and wraps at four, as there are only left turns. From code 2 to code 1 it
    // goes 3, 4, 5 and stops, since 5 % 4 is 1: two turns.
    for (int turns = kQuarterTurns[screen.orientation]; turns % 4 != kQuarterTurns[orientation]; ++turns)
        screen.panel = screen.panel.turnedLeft();
    // After a quarter turn the sides differ, so the buffer starts white in the new shape. A half
    // turn keeps what was drawn.
    if (screen.buffer.width() != screen.panel.width())
        screen.buffer = Picture(screen.panel.width(), screen.panel.height());
    screen.orientation = orientation;
}

Screen screenOfTheDevice()
{
    // The facts give the size at ROTATE0, which is also where a new Screen starts, so turnTo can
    // turn it from there. The lower limit of 1 keeps the buffer from being empty.
    Screen screen;
    screen.buffer = screen.panel = Picture(std::clamp(ReadInt(deviceFacts(), "width", 1072), 1, kLargestSide),
                                           std::clamp(ReadInt(deviceFacts(), "height", 1448), 1, kLargestSide));
    screen.globalOrientation = ReadInt(deviceFacts(), "global_orientation", ROTATE_BY_SENSOR);
    turnTo(screen, ReadInt(deviceFacts(), "orientation", ROTATE0));
    return screen;
}

Screen& screen()
{
    // An empty buffer means that no screen has been made yet.
    if (theScreen.buffer.isEmpty())
        theScreen = screenOfTheDevice();
    return theScreen;
}

std::string describe(const Area& area)
{
    return std::to_string(area.x) + " " + std::to_string(area.y) + " " + std::to_string(area.width) + " " +
           std::to_string(area.height);
}

void update(const std::string& description, const Area& area, const Picture& pixels)
{
    // Only the corner of the area counts here, as the size is that of the pixels. That is why full
    // updates can pass an empty area.
    screen().panel.draw(area.x, area.y, pixels);
    logLine(description);
    repaintWindow();
}

Picture inBlackAndWhite(Picture picture)
{
    // Grays up to 127 turn black, those from 128 on white.
    for (int y = 0; y < picture.height(); ++y)
        std::transform(picture.row(y), picture.row(y) + picture.width(), picture.row(y),
                       [](uint8_t gray) { return gray > kWhite / 2 ? kWhite : kBlack; });
    return picture;
}

} // namespace

Picture& screenBuffer()
{
    return screen().buffer;
}

Picture visiblePicture()
{
    Picture picture = screen().panel;
    drawBoxes(picture);
    return picture;
}

} // namespace dravik

using namespace dravik;

void OpenScreen()
{
    // Must come first, since screenOfTheDevice reads these facts.
    reloadDeviceFacts();
    theScreen = screenOfTheDevice();
    if (environmentText("DRAVIK_SCRIPT").empty())
        openWindow();
}

int ScreenWidth()
{
    return screenBuffer().width();
}

int ScreenHeight()
{
    return screenBuffer().height();
}

int GetHardwareDepth()
{
    return ReadInt(deviceFacts(), "depth", 4);
}

int GetOrientation()
{
    return screen().orientation;
}

void SetOrientation(int orientation)
{
    // Returning early for the same orientation also spares the log a line.
    if (!isOrientation(orientation) || orientation == GetOrientation())
        return;
    turnTo(screen(), orientation);
    logLine("orientation " + std::to_string(orientation));
}

int GetGlobalOrientation()
{
    return screen().globalOrientation;
}

void SetGlobalOrientation(int orientation)
{
    // Any code that is no orientation is kept as ROTATE_BY_SENSOR. SetOrientation then ignores it,
    // so the screen stays as it lies.
    screen().globalOrientation = isOrientation(orientation) ? orientation : ROTATE_BY_SENSOR;
    SetOrientation(orientation);
}

void Stretch(const unsigned char* src, int depth, int sw, int sh, int rowBytes, int x, int y, int w, int h, int)
{
    // Packed pixels go straight into the buffer when the size stays. Otherwise they have to be
    // unpacked before they can be scaled.
    if (w == sw && h == sh)
        screenBuffer().drawPacked({x, y, w, h}, src, depth, rowBytes);
    else
        screenBuffer().draw(x, y, Picture::unpack(src, depth, sw, sh, rowBytes).scaled(w, h));
}

void ClearScreen()
{
    screenBuffer().fill(screenBuffer().bounds(), kWhite);
}

void FillArea(int x, int y, int w, int h, int color)
{
    screenBuffer().fill({x, y, w, h}, grayOf(color));
}

void DimArea(int x, int y, int w, int h, int color)
{
    Picture& buffer = screenBuffer();
    const Area area = Area{x, y, w, h}.within(buffer.bounds());
    const uint8_t gray = grayOf(color);
    for (int row = area.y; row < area.bottom(); ++row)
        for (int column = area.x; column < area.right(); ++column)
            buffer.blend(column, row, gray, kHalfOpaque);
}

void DrawCircle(int x, int y, int r, int color)
{
    // Tests the whole square and sets the pixels whose distance rounds to r, which gives a thin
    // ring. With r = 5, (3, 4) lies on it, while (4, 4) at 5.66 rounds to 6 and does not.
    for (int dy = -r; dy <= r; ++dy)
        for (int dx = -r; dx <= r; ++dx)
            if (std::lround(std::hypot(dx, dy)) == r)
                screenBuffer().fill({x + dx, y + dy, 1, 1}, grayOf(color));
}

void ShowPureHourglassForce()
{
    const int side = PanelHeight();
    const Area sign{(ScreenWidth() - side) / 2, (ScreenHeight() - side) / 2, side, side};
    screenBuffer().fill(sign, kWhite);
    screenBuffer().frame(sign, 2, kBlack);
    const Area glass = sign.inset(side / 4);
    // Two triangles that meet in the middle. For a side of 103 the glass is 53 high: row 0 is 2 *
    // 20 pixels wide, row 26 only 2.
    for (int row = 0; row < glass.height; ++row) {
        const int half = std::abs(row - glass.height / 2) * 3 / 4 + 1;
        screenBuffer().fill({glass.x + glass.width / 2 - half, glass.y + row, 2 * half, 1}, kBlack);
    }
    // Only the sign is sent, so other drawing in the buffer stays unseen.
    update("hourglass", sign, screenBuffer().part(sign));
}

void PageSnapshot()
{
    // Saves the buffer, not the panel: drawing not yet sent is in it, open boxes are not.
    const std::string path = pathInRoot("snapshot.png");
    logCall("PageSnapshot");
    if (!screenBuffer().savePng(path))
        logLine("error cannot save " + path);
}

void FullUpdate()
{
    update("full", {}, screenBuffer());
}

void SoftUpdate()
{
    update("soft", {}, screenBuffer());
}

void PartialUpdate(int x, int y, int w, int h)
{
    const Area area = Area{x, y, w, h}.within(screenBuffer().bounds());
    // The log tells the area as the program asked for it, before it was cut to the screen.
    update("partial " + describe({x, y, w, h}), area, screenBuffer().part(area));
}

void PartialUpdateBW(int x, int y, int w, int h)
{
    const Area area = Area{x, y, w, h}.within(screenBuffer().bounds());
    // Works on a copy, so the buffer keeps its grays.
    update("partial-bw " + describe({x, y, w, h}), area, inBlackAndWhite(screenBuffer().part(area)));
}

void SetPanelType(int type)
{
    screen().panelType = type;
}

int GetPanelType()
{
    return screen().panelType;
}

int PanelHeight()
{
    // Taken from the longer side, so it is the same in every orientation: 1448 / 14 gives 103.
    return std::max(ScreenWidth(), ScreenHeight()) / 14;
}

void DrawPanel(const ibitmap*, const char* text, const char*, int)
{
    if (GetPanelType() == PANEL_DISABLED)
        return;
    Picture& buffer = screenBuffer();
    const Area panel{0, buffer.height() - PanelHeight(), buffer.width(), PanelHeight()};
    buffer.fill(panel, kWhite);
    buffer.fill({0, panel.y, panel.width, 2}, kBlack);

    // For a panel 103 high the text is 30 pixels in size with a line of 36, which starts 33 below
    // the panel's top.
    const Pen pen{.size = panel.height * 3 / 10};
    const int margin = panel.height / 2;
    const int top = panel.y + (panel.height - pen.lineHeight()) / 2;
    const std::string battery = std::to_string(GetBatteryPower()) + " %";
    pen.draw(buffer, margin, top, text && *text ? text : GetDeviceModel());
    pen.draw(buffer, panel.width - margin - pen.width(battery), top, battery);
}
