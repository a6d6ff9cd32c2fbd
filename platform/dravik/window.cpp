/*
 * Shows the visible picture in an SDL window and turns the desktop's keys and mouse into the
 * device's events. readWindowInput waits for input and hands each SDL event to translate(), whose
 * helpers post events to the program. repaintWindow scales the picture to the window and notes in
 * window.panel where it lies, which onPanel then needs to turn mouse positions into pixels of the
 * screen. The window struct also holds the pressed keys and the current touch. While there is no
 * window, painting and reading return at once.
 */
#include "window.h"

#include <SDL.h>

#include <algorithm>
#include <cstdio>
#include <map>
#include <optional>
#include <utility>

#include "box.h"
#include "dravik.h"
#include "screen.h"
#include "text.h"

namespace dravik {

namespace {

constexpr Milliseconds kLongPressTime{600};
constexpr Milliseconds kRepeatInterval{300}; // the device's pace; a desktop's keys repeat ten times as fast
constexpr int kDragDistance = 20;            // in pixels of the panel
constexpr int kPinchStart = 300;
constexpr int kPinchStep = 80;
constexpr int kPercentOfDesktop = 90;
constexpr uint8_t kSurroundGray = 0x60;

constexpr std::pair<SDL_Keycode, int> kKeys[] = {
    {SDLK_UP, DK_KEY_UP},       {SDLK_DOWN, DK_KEY_DOWN},      {SDLK_LEFT, DK_KEY_LEFT},
    {SDLK_RIGHT, DK_KEY_RIGHT}, {SDLK_PAGEUP, DK_KEY_PREV},    {SDLK_PAGEDOWN, DK_KEY_NEXT},
    {SDLK_SPACE, DK_KEY_NEXT},  {SDLK_RETURN, DK_KEY_OK},      {SDLK_KP_ENTER, DK_KEY_OK},
    {SDLK_ESCAPE, DK_KEY_BACK}, {SDLK_DELETE, DK_KEY_DELETE},  {SDLK_BACKSPACE, DK_KEY_DELETE},
    {SDLK_MINUS, DK_KEY_MINUS}, {SDLK_KP_MINUS, DK_KEY_MINUS}, {SDLK_PLUS, DK_KEY_PLUS},
    {SDLK_EQUALS, DK_KEY_PLUS}, {SDLK_KP_PLUS, DK_KEY_PLUS},   {SDLK_APPLICATION, DK_KEY_MENU},
};

struct HeldKey {
    int code = 0; // on the device, which may have turned since
    int repeats = 0;
    Milliseconds lastRepeat{};
};

// Lasts from the left button's press to its release. becomesLongAt is empty once the touch has
// become long or a drag, so that neither can turn long again.
struct Touch {
    Position start;
    std::optional<Milliseconds> becomesLongAt;
    bool isDrag = false;
};

struct Window {
    SDL_Window* handle = nullptr;
    bool isLandscape = false;
    Area panel; // where it is shown
    // By the key as it is on an upright device, so two desktop keys with the same meaning share an
    // entry.
    std::map<int, HeldKey> keys;
    bool isControlHeld = false; // at the event in hand: SDL tells of the moment after all that wait
    std::optional<Touch> touch;
} window;

Milliseconds ticks()
{
    return Milliseconds(SDL_GetTicks64());
}

// The largest area of the screen's shape in the middle of the room.
Area fitScreenInto(int width, int height)
{
    // For a screen of 1072 by 1448 in a room of 900 by 900, the height allows a width of 666, and
    // the area starts at x = 117. Sides of at least 1 keep onPanel from dividing by zero.
    const int fittedWidth = std::max(std::min(width, height * ScreenWidth() / ScreenHeight()), 1);
    const int fittedHeight = std::max(std::min(height, width * ScreenHeight() / ScreenWidth()), 1);
    return {(width - fittedWidth) / 2, (height - fittedHeight) / 2, fittedWidth, fittedHeight};
}

Area sizeOnDesktop()
{
    // The screen's own size serves if SDL cannot tell the desktop's.
    SDL_Rect desktop{0, 0, ScreenWidth(), ScreenHeight()};
    SDL_GetDisplayUsableBounds(0, &desktop);
    // Fits the window into a square, so that it still has room after a quarter turn. On a desktop
    // of 1920 by 1080 the side is 972, but it never exceeds the screen's longer side.
    const int side =
        std::min({std::min(desktop.w, desktop.h) * kPercentOfDesktop / 100, std::max(ScreenWidth(), ScreenHeight())});
    return fitScreenInto(side, side);
}

void turnWithScreen()
{
    const bool isLandscape = ScreenWidth() > ScreenHeight();
    // Stores the new state while comparing the old one, so the window is turned once for each
    // change of shape.
    if (std::exchange(window.isLandscape, isLandscape) == isLandscape)
        return;
    int x, y, width, height;
    SDL_GetWindowPosition(window.handle, &x, &y);
    SDL_GetWindowSize(window.handle, &width, &height);
    SDL_SetWindowSize(window.handle, height, width);
    // A window of 700 by 900 becomes 900 by 700 and moves 100 to the left and 100 down.
    SDL_SetWindowPosition(window.handle, x + (width - height) / 2, y + (height - width) / 2); // about its middle
}

void copyToSurface(Picture picture, SDL_Surface* surface)
{
    // SDL uses these pixels without copying them, so the picture must outlive the surface.
    SDL_Surface* source = SDL_CreateRGBSurfaceWithFormatFrom(picture.row(0), picture.width(), picture.height(), 8,
                                                             picture.width(), SDL_PIXELFORMAT_INDEX8);
    if (!source)
        return;
    // With entry n being gray n, the picture's bytes serve as palette indexes unchanged.
    SDL_Color grays[256];
    for (int gray = 0; gray < 256; ++gray)
        grays[gray] = {Uint8(gray), Uint8(gray), Uint8(gray), SDL_ALPHA_OPAQUE};
    SDL_SetPaletteColors(source->format->palette, grays, 0, 256);
    // Blitting uses only the position; the picture has been scaled to the panel's size before.
    SDL_Rect target{window.panel.x, window.panel.y, 0, 0};
    SDL_FillRect(surface, nullptr, SDL_MapRGB(surface->format, kSurroundGray, kSurroundGray, kSurroundGray));
    SDL_BlitSurface(source, nullptr, surface, &target);
    SDL_FreeSurface(source);
}

Position onPanel(int x, int y)
{
    // With a panel 666 wide at x = 117, 450 in the window is 333 * 1072 / 666 = 536 on the screen.
    // Points in the margin count as the nearest edge.
    return {std::clamp((x - window.panel.x) * ScreenWidth() / window.panel.width, 0, ScreenWidth() - 1),
            std::clamp((y - window.panel.y) * ScreenHeight() / window.panel.height, 0, ScreenHeight() - 1)};
}

// The desktop's keyboard stays upright when the device turns: gives the key that now points where this one does
// upright.
int keyOnTurnedDevice(int key)
{
    constexpr int kClockwise[] = {DK_KEY_UP, DK_KEY_RIGHT, DK_KEY_DOWN, DK_KEY_LEFT};
    const int orientation = GetOrientation();
    // The codes for 180 and 270 degrees are not their numbers of quarter turns; the other two are.
    const int quarterTurns = orientation == ROTATE180 ? 2 : orientation == ROTATE270 ? 3 : orientation;
    // After one quarter turn Up, at index 0, becomes (0 + 4 - 1) % 4 = 3, Left. The 4 keeps the
    // index from going negative.
    if (const auto* arrow = std::ranges::find(kClockwise, key); arrow != std::end(kClockwise))
        return kClockwise[(arrow - kClockwise + 4 - quarterTurns) % 4];
    // Upside down, the two page keys have changed places as well.
    if (orientation == ROTATE180 && (key == DK_KEY_PREV || key == DK_KEY_NEXT))
        return key == DK_KEY_PREV ? DK_KEY_NEXT : DK_KEY_PREV;
    return key;
}

// 0 for a key that the device lacks.
int deviceKeyOf(SDL_Keycode key)
{
    if (key >= SDLK_0 && key <= SDLK_9)
        return key;
    const auto found = std::ranges::find(kKeys, key, &std::pair<SDL_Keycode, int>::first);
    return found == std::end(kKeys) ? 0 : found->second;
}

void onKey(const SDL_KeyboardEvent& event)
{
    window.isControlHeld = event.keysym.mod & KMOD_CTRL;
    const int key = deviceKeyOf(event.keysym.sym);
    const auto held = window.keys.find(key);
    if (held == window.keys.end()) {
        // Drops keys that the device lacks and whatever follows a press that was not kept here,
        // such as the repeats and release after a press with Shift.
        if (key == 0 || event.type == SDL_KEYUP || event.repeat)
            return;
        // Shift stands for holding the key: press, one repeat and release are posted together.
        // Plus is left out because many keyboards need Shift to type it.
        if (event.keysym.mod & KMOD_SHIFT && key != DK_KEY_PLUS && !topBox()) {
            postKey(keyOnTurnedDevice(key), 1);
            return;
        }
        // Kept for the repeats and the release, so that they name the same key as the press even
        // if the device turns or a box opens in between.
        const int code = topBox() ? key : keyOnTurnedDevice(key); // boxes don't turn their keys
        window.keys[key] = {.code = code};
        postEvent(EVT_KEYPRESS, code);
    } else if (event.type == SDL_KEYUP) {
        postEvent(EVT_KEYRELEASE, held->second.code, held->second.repeats);
        window.keys.erase(held);
    } else if (topBox() || ticks() - held->second.lastRepeat >= kRepeatInterval) {
        held->second.lastRepeat = ticks();
        postEvent(EVT_KEYREPEAT, held->second.code, ++held->second.repeats);
    }
}

// The key that opens a keyboard has been pressed before there is one, and so is not typed into it.
void onText(std::string_view text)
{
    // Text counts only while a box is open.
    while (topBox() && !text.empty())
        postEvent(kEventCharacter, int(takeCharacter(text)));
}

void onMouseButton(const SDL_MouseButtonEvent& event)
{
    const Position at = onPanel(event.x, event.y);
    const bool isDown = event.type == SDL_MOUSEBUTTONDOWN;
    // The right button makes a whole long tap at once, unless the left one is already down.
    if (event.button == SDL_BUTTON_RIGHT && isDown && !window.touch) {
        postTap(at, true);
    } else if (event.button == SDL_BUTTON_LEFT && isDown) {
        window.touch = Touch{at, ticks() + kLongPressTime};
        postEvent(EVT_POINTERDOWN, at.x, at.y);
    } else if (event.button == SDL_BUTTON_LEFT && window.touch) {
        window.touch.reset();
        postEvent(EVT_POINTERUP, at.x, at.y);
    }
}

void onMouseMotion(const SDL_MouseMotionEvent& event)
{
    // Of several moves in a row only the last counts: the program may draw for each.
    SDL_Event next;
    // Peeks without taking the event out of the queue. Skipping this move loses nothing, as the
    // next one carries its own position.
    const bool isOutdated =
        SDL_PeepEvents(&next, 1, SDL_PEEKEVENT, SDL_FIRSTEVENT, SDL_LASTEVENT) == 1 && next.type == SDL_MOUSEMOTION;
    if (!window.touch || isOutdated)
        return;
    const Position at = onPanel(event.x, event.y);
    Touch& touch = *window.touch;
    // From a start at x = 300, 320 is not yet a drag and 321 is. Once a drag, the touch stays one
    // even when it comes back to its start.
    touch.isDrag |= std::max(std::abs(at.x - touch.start.x), std::abs(at.y - touch.start.y)) > kDragDistance;
    if (touch.isDrag) {
        touch.becomesLongAt.reset();
        postEvent(EVT_POINTERDRAG, at.x, at.y);
    }
}

void onWheel(const SDL_MouseWheelEvent& event)
{
    if (event.y == 0 || window.touch || topBox())
        return;
    const bool isAway = event.y > 0;
    // With Control the wheel pinches around the middle of the screen, from 300 to 380 pixels apart
    // when turned away and from 300 to 220 when turned back. Otherwise it turns pages.
    if (window.isControlHeld)
        postPinch({ScreenWidth() / 2, ScreenHeight() / 2}, kPinchStart, kPinchStart + (isAway ? 1 : -1) * kPinchStep);
    else
        postKey(keyOnTurnedDevice(isAway ? DK_KEY_PREV : DK_KEY_NEXT));
}

void translate(const SDL_Event& event)
{
    switch (event.type) {
    case SDL_QUIT:
        return postEvent(EVT_EXIT);
    case SDL_KEYDOWN:
    case SDL_KEYUP:
        return onKey(event.key);
    case SDL_TEXTINPUT:
        return onText(event.text.text);
    case SDL_MOUSEBUTTONDOWN:
    case SDL_MOUSEBUTTONUP:
        return onMouseButton(event.button);
    case SDL_MOUSEMOTION:
        return onMouseMotion(event.motion);
    case SDL_MOUSEWHEEL:
        return onWheel(event.wheel);
    case SDL_WINDOWEVENT:
        // A new size also moves the panel within the window, which repainting works out.
        if (event.window.event == SDL_WINDOWEVENT_EXPOSED || event.window.event == SDL_WINDOWEVENT_SIZE_CHANGED)
            repaintWindow();
    }
}

std::optional<Milliseconds> timeToLongPress()
{
    if (!window.touch || !window.touch->becomesLongAt)
        return std::nullopt;
    // A time that has passed gives exactly 0, which readWindowInput tests for.
    return std::max(*window.touch->becomesLongAt - ticks(), Milliseconds(0));
}

bool startVideo()
{
    // Hints for the video driver have to be set before SDL_Init starts it.
    SDL_SetHint(SDL_HINT_VIDEO_ALLOW_SCREENSAVER, "1");
    SDL_SetHint(SDL_HINT_VIDEO_X11_NET_WM_BYPASS_COMPOSITOR, "0");
    if (SDL_Init(SDL_INIT_VIDEO) != 0)
        return false;
    const std::string_view driver = SDL_GetCurrentVideoDriver();
    if (driver == "x11")
        SDL_SetHint(SDL_HINT_FRAMEBUFFER_ACCELERATION, "0"); // spares loading OpenGL
    // These drivers start even without a display, but nobody would see the window. The error is
    // set here for openWindow to print.
    if (driver != "offscreen" && driver != "dummy")
        return true;
    SDL_SetError("there is no display");
    return false;
}

} // namespace

void openWindow()
{
    // With a window already open, only the repainting is left to do.
    if (!window.handle && startVideo()) {
        const Area size = sizeOnDesktop();
        window.isLandscape = ScreenWidth() > ScreenHeight();
        window.panel = {0, 0, size.width, size.height};
        window.handle = SDL_CreateWindow("Lorivanter", SDL_WINDOWPOS_CENTERED, SDL_WINDOWPOS_CENTERED, size.width,
                                         size.height, SDL_WINDOW_RESIZABLE);
    }
    // Failure is reported but does not end the program; hasWindow() stays false.
    if (!window.handle) {
        fprintf(stderr, "dravik: cannot open a window: %s\n", SDL_GetError());
        SDL_Quit();
    }
    repaintWindow();
}

void closeWindow()
{
    if (!window.handle)
        return;
    SDL_DestroyWindow(window.handle);
    SDL_Quit();
    // Forgets the pressed keys and the touch too, so a window opened later starts afresh.
    window = Window();
}

bool hasWindow()
{
    return window.handle != nullptr;
}

void repaintWindow()
{
    if (!window.handle)
        return;
    // Comes before the surface is fetched, because a change of size makes an earlier surface
    // invalid.
    turnWithScreen();
    SDL_Surface* surface = SDL_GetWindowSurface(window.handle);
    if (!surface)
        return;
    // Set before copying, which places the picture by it.
    window.panel = fitScreenInto(surface->w, surface->h);
    copyToSurface(visiblePicture().scaled(window.panel.width, window.panel.height), surface);
    SDL_UpdateWindowSurface(window.handle);
}

void readWindowInput(Milliseconds timeout)
{
    if (!window.handle)
        return;
    SDL_Event event;
    // Wakes in time for a long press: with 200 ms left to it, a timeout of 1000 becomes 200, while
    // one of 100 stays. A negative timeout counts as 0.
    timeout = std::clamp(timeToLongPress().value_or(timeout), Milliseconds(0), std::max(timeout, Milliseconds(0)));
    if (SDL_WaitEventTimeout(&event, int(timeout.count()))) {
        // Handles all that waits before looking at the clock, so a release or drag already in the
        // queue keeps the touch from becoming long.
        do
            translate(event);
        while (SDL_PollEvent(&event));
    }
    if (timeToLongPress() == Milliseconds(0)) {
        // Cleared so that a touch is reported as long only once. The touch itself goes on until
        // the button is released.
        window.touch->becomesLongAt.reset();
        postEvent(EVT_POINTERLONG, window.touch->start.x, window.touch->start.y);
    }
}

} // namespace dravik
