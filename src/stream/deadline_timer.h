// A time budget for work that is done in slices.
#pragma once

#include <chrono>
#include <cstdint>

class DeadlineTimer {
public:
    static constexpr int64_t kNoLimit = -1;

    explicit DeadlineTimer(int64_t limitMilliseconds = kNoLimit) : _start(Clock::now()), _limit(limitMilliseconds) {}

    bool hasLimit() const { return _limit != kNoLimit; }
    int64_t limitMilliseconds() const { return _limit; }
    int64_t elapsedMilliseconds() const
    {
        return std::chrono::duration_cast<std::chrono::milliseconds>(Clock::now() - _start).count();
    }
    bool isExpired() const { return hasLimit() && elapsedMilliseconds() >= _limit; }

private:
    using Clock = std::chrono::steady_clock; // setting the device's clock must not stretch a budget

    Clock::time_point _start;
    int64_t _limit;
};
