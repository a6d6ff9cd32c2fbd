/*
 * Reads the clock at construction and prints the microseconds since then from the destructor,
 * through report().
 */
#include "core/perf_timer.h"

#include <cstdio>
#include <cstdlib>

#include <time.h>

namespace {

uint64_t monotonicMicros()
{
    timespec now;
    clock_gettime(CLOCK_MONOTONIC, &now);
    return uint64_t(now.tv_sec) * 1000000 + uint64_t(now.tv_nsec) / 1000;
}

bool isTimingWanted()
{
    // Being static, this reads the environment once, for the first timer; later changes to the
    // variable have no effect.
    static const bool isWanted = getenv("ZRQ_PERF") != nullptr;
    return isWanted;
}

} // namespace

PerfTimer::PerfTimer(const char* tag) : _tag(tag), _enabled(isTimingWanted())
{
    if (_enabled)
        _startMicros = monotonicMicros();
}

void PerfTimer::report() const
{
    if (_enabled)
        fprintf(stderr, "[zrq-perf] %s %llu us\n", _tag,
                static_cast<unsigned long long>(monotonicMicros() - _startMicros));
}
