// Input without a window: the lines of the file that DRAVIK_SCRIPT names run one by one, whenever no event waits.
//
//   key 25                 press and release
//   hold 25 3              press, 3 repeats, release
//   tap 300 700            down, up
//   long 300 700           down, long, up
//   drag 500 400 100 400   down, some moves, up
//   pinch 500 700 100 300  two fingers around (500, 700) go from 100 to 300 pixels apart
//   event 32 1 0           any event
//   wait 1600              lets the timers run, in real time
//   await dialog 1|        lets them run until a log line, later than the one awaited last, begins like this
//   settle                 lets them run until none is due for half a second: work done in slices has ended
//   timer LockDevice       fires an armed timer now
//   next-timer             fires the timer that is due next, if any, without waiting for it
//   timers                 logs the names of the armed timers
//   answer 1               the button, command, cell, page, orientation or text for the open box
//   cancel                 leaves the open box
//   shot page.png          saves what a person would see
//   note anything          logs itself, to mark a place
//   quit                   EVT_EXIT, as at the end of the file
//
// Timers run only in "wait", "await" and "settle", so a script does the same on a fast and on a slow machine. Lines
// that begin with "#" are skipped. One that cannot be carried out is logged as "error ..." and ends the process with
// status 70.
#pragma once

#include <deque>
#include <fstream>
#include <string>

#include "loop.h"

namespace dravik {

class Script {
public:
    Script();
    ~Script();
    Script(const Script&) = delete;
    Script& operator=(const Script&) = delete;

    // Runs the next line or, while waiting, the next timer.
    void step();

private:
    enum class Wait { None, ForTime, ForLine, ForRest };

    bool run(const std::string& command, const std::string& argument);
    bool runWithNumbers(const std::string& command, const std::string& argument);
    void startWaiting(Wait wait, Milliseconds longest);
    void goOnWaiting();
    bool hasAwaitedLineCome();
    [[noreturn]] void fail(const std::string& reason) const;

    std::ifstream _file;
    std::string _line;
    Wait _wait = Wait::None;
    Milliseconds _timeLeft{};
    std::string _awaited;
    std::deque<std::string> _logged;
};

} // namespace dravik
