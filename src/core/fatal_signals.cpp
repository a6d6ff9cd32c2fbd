#include "core/fatal_signals.h"

#include <csignal>

#include "core/fatal_error.h"
#include "core/log.h"

namespace {

constexpr int kFatalSignals[] = {SIGILL, SIGABRT, SIGBUS, SIGFPE, SIGSEGV, SIGPIPE};

struct sigaction previousActions[NSIG];

} // namespace

void installFatalSignalHandlers()
{
    static bool isInstalled = false;
    if (isInstalled)
        return;
    isInstalled = true;

    struct sigaction action = {};
    action.sa_handler = zr_sigaction;
    action.sa_flags = int(SA_RESETHAND);
    sigemptyset(&action.sa_mask);
    for (int signal : kFatalSignals)
        sigaction(signal, &action, &previousActions[signal]);
}

void zr_sigaction(int signal)
{
    removeFatalCleanupFile();
    ZRLog::writeError("zr_sigaction(%d)", signal);

    // Whatever stood there before, a handler of either kind, the default or nothing, takes the signal now.
    sigaction(signal, &previousActions[signal], nullptr);
    raise(signal);
}
