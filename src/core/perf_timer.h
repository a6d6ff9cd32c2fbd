// Tells on standard error how long a scope took, when the environment variable ZRQ_PERF is set; otherwise it doesn't
// even look at the clock.
#pragma once

#include <cstdint>

class PerfTimer {
public:
    explicit PerfTimer(const char* tag); // a literal
    ~PerfTimer() { report(); }
    PerfTimer(const PerfTimer&) = delete;
    PerfTimer& operator=(const PerfTimer&) = delete;

private:
    void report() const;

    const char* _tag;
    bool _enabled;
    uint64_t _startMicros = 0;
};
