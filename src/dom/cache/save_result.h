// How a piece of saving ended that was given a time budget.
#pragma once

enum class SaveResult : int {
    Done = 0,     // or there was nothing to do
    TimedOut = 1, // the next call goes on from here
    Failed = 2,
};
