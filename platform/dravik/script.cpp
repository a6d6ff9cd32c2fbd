/*
 * Drives the program from a text file, turning its lines into posted events, answers to boxes,
 * fired timers and waits. Each step() runs one line or, during a wait, at most one timer, and then
 * returns to its caller. The wait in progress is kept in _wait and _timeLeft, and log lines gather
 * in _logged for "await" to search. A line that cannot be carried out ends the process through
 * fail().
 */
#include "script.h"

#include <cstdio>
#include <cstdlib>
#include <sstream>
#include <vector>

#include "box.h"
#include "environment.h"
#include "screen.h"
#include "window.h"

namespace dravik {

namespace {

constexpr int kFailedScriptStatus = 70;
constexpr Milliseconds kLongestAwait{60'000};
constexpr Milliseconds kRest{500};

// None when the text holds anything else.
std::vector<int> numbersOf(const std::string& text)
{
    std::istringstream stream(text);
    std::vector<int> numbers;
    for (int number; stream >> number;)
        numbers.push_back(number);
    // The loop ends at a failed read, and only the end of the text counts as a good reason: "300
    // 700" gives two numbers, "300 x" none.
    return stream.eof() ? numbers : std::vector<int>();
}

} // namespace

Script::Script()
{
    const std::string path = environmentText("DRAVIK_SCRIPT");
    if (hasWindow())
        return;
    if (path.empty())
        fail("there is neither a window nor a script");
    _file.open(path);
    if (!_file)
        fail("cannot read the script " + path);
    // The listener holds this object's address, so the destructor has to take it away.
    setLogListener([this](const std::string& line) { _logged.push_back(line); });
}

Script::~Script()
{
    setLogListener(nullptr);
}

void Script::step()
{
    if (_wait != Wait::None) {
        goOnWaiting();
    } else if (!std::getline(_file >> std::ws, _line)) {
        CloseApp();
    } else if (!_line.starts_with('#')) {
        // Only the first blank divides, so "await dialog 1|" has the argument "dialog 1|".
        const size_t blank = _line.find(' ');
        if (!run(_line.substr(0, blank), blank == std::string::npos ? "" : _line.substr(blank + 1)))
            fail("cannot " + _line);
    }
}

// False makes step() end the process, so "answer" and "cancel" without an open box are failures
// too.
bool Script::run(const std::string& command, const std::string& argument)
{
    if (command == "answer")
        return topBox() && topBox()->answer(argument);
    if (command == "cancel")
        return topBox() && topBox()->cancel();
    if (command == "timer")
        return fireTimer(argument);
    if (command == "shot")
        return visiblePicture().savePng(argument);

    if (command == "quit") {
        CloseApp();
    } else if (command == "note") {
        logLine(_line);
    } else if (command == "next-timer") {
        skipToNextTimer();
    } else if (command == "timers") {
        logLine("timers " + armedTimerNames());
    } else if (command == "await") {
        startWaiting(Wait::ForLine, kLongestAwait);
        // Lines logged before this command, but not yet looked at, can end the wait as well.
        _awaited = argument;
    } else if (command == "settle") {
        startWaiting(Wait::ForRest, kLongestAwait);
    } else {
        return runWithNumbers(command, argument);
    }
    return true;
}

bool Script::runWithNumbers(const std::string& command, const std::string& argument)
{
    const std::vector<int> n = numbersOf(argument);
    // The count must match exactly: "tap 300" is refused.
    const auto is = [&](const char* name, size_t count) { return command == name && n.size() == count; };
    if (is("key", 1)) {
        postKey(n[0]);
    } else if (is("hold", 2)) {
        postKey(n[0], n[1]);
    } else if (is("tap", 2) || is("long", 2)) {
        postTap({n[0], n[1]}, command == "long");
    } else if (is("drag", 4)) {
        postDrag({n[0], n[1]}, {n[2], n[3]});
    } else if (is("pinch", 4)) {
        postPinch({n[0], n[1]}, n[2], n[3]);
    } else if (is("event", 3)) {
        postEvent(n[0], n[1], n[2]);
    } else if (is("wait", 1) && n[0] >= 0) {
        startWaiting(Wait::ForTime, Milliseconds(n[0]));
    } else {
        return false;
    }
    return true;
}

void Script::startWaiting(Wait wait, Milliseconds longest)
{
    // For "wait" the time is the wait itself, for the others a limit.
    _wait = wait;
    _timeLeft = longest;
}

void Script::goOnWaiting()
{
    const bool isFulfilled =
        (_wait == Wait::ForLine && hasAwaitedLineCome()) || (_wait == Wait::ForRest && timeToNextTimer() > kRest);
    // The wait goes on while runNextTimer returns true. Once it returns false, "wait" is over as
    // planned, but the other two have missed what they waited for.
    if (!isFulfilled && runNextTimer(_timeLeft))
        return;
    if (!isFulfilled && _wait != Wait::ForTime)
        fail("no end of " + _line);
    _wait = Wait::None;
}

bool Script::hasAwaitedLineCome()
{
    bool hasCome = false;
    // The line that matches is removed as well, so the next "await" needs a later one. Those
    // before it are dropped.
    for (; !hasCome && !_logged.empty(); _logged.pop_front())
        hasCome = _logged.front().starts_with(_awaited);
    return hasCome;
}

void Script::fail(const std::string& reason) const
{
    logLine("error " + reason);
    // _Exit flushes no streams, so it is done here, or the last log lines could be lost.
    fflush(nullptr);
    std::_Exit(kFailedScriptStatus);
}

} // namespace dravik
