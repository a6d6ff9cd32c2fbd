// The event loop as the window and the script feed it.
#pragma once

#include <chrono>
#include <string>

namespace dravik {

using Milliseconds = std::chrono::milliseconds;

// A character typed on the desktop's keyboard, in p1. Only boxes get it.
constexpr int kEventCharacter = 1000;

struct Position {
    int x = 0;
    int y = 0;
};

// Keys and touches go to the open box, all else to the program. A key or a touch ends where it began.
void postEvent(int type, int p1 = 0, int p2 = 0);
void postKey(int key, int repeats = 0);
void postTap(Position at, bool isLong = false);
void postDrag(Position from, Position to);
// Two fingers on either side of the middle go from one distance to another.
void postPinch(Position middle, int fromDistance, int toDistance);

// For the window's messages: waits that long, or until a key or a touch, which then goes nowhere.
void waitForAnyPress(Milliseconds time);

Milliseconds timeToNextTimer(); // the longest there is when none is armed

// For scripts, whose clock stands still but here: sleeps until the next timer and fires it, or sleeps all the time
// that is left and says false.
bool runNextTimer(Milliseconds& timeLeft);
void skipToNextTimer();                  // the same without sleeping
bool fireTimer(const std::string& name); // false when it is not armed
std::string armedTimerNames();

} // namespace dravik
