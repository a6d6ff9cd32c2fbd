/*
 * Tests the log, the fatal error and the handlers for fatal signals. The log tests install a
 * logger, write at several levels and compare the lines that came out. Whatever ends the process
 * runs inside EXPECT_EXIT, which uses a child process; the parent then checks its exit code or
 * signal and its error output. Deletions made by the child are visible to the parent, which looks
 * for the file afterwards.
 */
#include "core/log.h"

#include <gtest/gtest.h>

#include <csignal>
#include <fstream>

#include <unistd.h>

#include "core/fatal_error.h"
#include "core/fatal_signals.h"
#include "support/recording_log.h"
#include "support/temporary_directory.h"
#include "support/texts.h"

namespace {

// The log with the date and time of every line as zeros.
std::string withZeroTimes(std::string text)
{
    // sizeof counts the closing zero too, so one is taken off, which gives 24.
    constexpr size_t kTimeLength = sizeof "2024/03/01 09:05:07.1234" - 1;
    size_t start = 3; // behind the byte-order mark
    while (start + kTimeLength < text.size()) {
        // Just the digits change, so a wrong separator would still be noticed.
        for (size_t i = start; i < start + kTimeLength; ++i)
            text[i] = isdigit(static_cast<unsigned char>(text[i])) ? '0' : text[i];
        // Behind the last newline, start equals the size of the text, which ends the loop.
        start = text.find('\n', start) + 1;
    }
    return text;
}

} // namespace

TEST(Log, DropsEverythingWithoutALogger)
{
    EXPECT_EQ(ZRLog::INFO, ZRLog::currentLevel());
    // The level is INFO by default, yet without a logger not even FATAL is on.
    EXPECT_FALSE(ZRLog::isLevelOn(ZRLog::FATAL));
    ZRLog::writeError("nobody %s", "listens");
}

TEST(Log, WritesUpToItsLevel)
{
    RecordingLog log(ZRLog::INFO);
    ZRLog::writeDebug("dropped");
    ZRLog::writeInfo("kept %d", 1);
    // The change is itself logged, as a warning. Smaller numbers are more severe: going from 3 to
    // 2 drops INFO from here on.
    ZRLog::changeLevel(ZRLog::WARN);
    ZRLog::writeInfo("dropped");
    ZRLog::writeFatal("kept");
    // This temporary ends with its statement and would write at once, but traces are INFO and no
    // longer pass.
    zrtrace("dropped: %s");
    EXPECT_EQ((std::vector<std::string>{"INFO kept 1", "WARN Changing log level from 3 to 2", "FATAL kept"}),
              log.lines());
}

TEST(Log, ATraceIsOneLineAtTheEndOfItsScope)
{
    RecordingLog log;
    {
        // The %s must come out as it is, since the text of a trace is no format.
        zrtrace trace("pages %s:");
        trace.append(" ").append(12);
        EXPECT_TRUE(log.lines().empty());
    }
    EXPECT_TRUE(log.has("INFO pages %s: 12"));
}

TEST(Log, AFileHoldsMarkedUpLines)
{
    const TemporaryDirectory directory;
    const std::string path = directory.file("log.txt");
    ZRLog::logToFile(path.c_str(), true);
    ZRLog::writeWarn("%d%%", 50);
    // Taking the logger away writes the closing line.
    ZRLog::installLogger(nullptr);
    // The literal is split behind the byte-order mark because the zeros that follow would
    // otherwise be read as part of the last hex escape.
    EXPECT_EQ("\xEF\xBB\xBF"
              "0000/00/00 00:00:00.0000 WARN 50%\n"
              "0000/00/00 00:00:00.0000 INFO Stopped logging\n",
              withZeroTimes(readFile(path)));
}

TEST(FatalError, DeletesTheCleanupFileAndEndsWithTheCode)
{
    const TemporaryDirectory directory;
    const std::string path = directory.file("half-written");
    std::ofstream(path) << "half";
    // An exit status has eight bits, so -2 arrives as 256 - 2 = 254.
    EXPECT_EXIT(
        {
            setFatalCleanupFile(path.c_str());
            raiseFatalError(-2, "realloc failed");
        },
        testing::ExitedWithCode(254), "FATAL ERROR #-2: realloc failed");
    EXPECT_FALSE(std::ifstream(path).good());
}

// A path cut to what fits would name another file.
TEST(FatalError, RefusesAPathTooLongToKeep)
{
    EXPECT_TRUE(setFatalCleanupFile(std::string(2047, 'x').c_str()));
    EXPECT_FALSE(setFatalCleanupFile(std::string(2048, 'x').c_str()));
    // Forgets the path, so that a later fatal error doesn't try to delete it.
    setFatalCleanupFile(nullptr);
}

TEST(FatalSignals, DeleteTheFileAndLetTheSignalEndTheProcess)
{
    const TemporaryDirectory directory;
    const std::string path = directory.file("half-written");
    std::ofstream(path) << "half";
    // The process must die of the signal itself and not of an exit in the handler, so that its
    // parent sees the true cause.
    EXPECT_EXIT(
        {
            signal(SIGSEGV, SIG_DFL); // a sanitizer has a handler of its own
            setFatalCleanupFile(path.c_str());
            ZRLog::logToStderr();
            installFatalSignalHandlers();
            raise(SIGSEGV);
        },
        testing::KilledBySignal(SIGSEGV), "ERROR zr_sigaction\\(11\\)");
    EXPECT_FALSE(std::ifstream(path).good());
}

TEST(FatalSignals, ReachTheActionThatWasThereBefore)
{
    // The earlier SIGFPE action exits with 7 if its siginfo names the same signal, which shows
    // that the details are passed on. SIGPIPE was ignored before and must stay so; raising it
    // twice shows that the first one didn't change that.
    EXPECT_EXIT(
        {
            struct sigaction before = {};
            before.sa_flags = SA_SIGINFO;
            before.sa_sigaction = [](int signal, siginfo_t* info, void*) { _exit(info->si_signo == signal ? 7 : 1); };
            sigaction(SIGFPE, &before, nullptr);
            signal(SIGPIPE, SIG_IGN);
            installFatalSignalHandlers();
            raise(SIGPIPE);
            raise(SIGPIPE); // still ignored
            raise(SIGFPE);
        },
        testing::ExitedWithCode(7), "");
}
