/*
 * Passes printf-style messages from the static writers to the one installed logger, which turns
 * them into lines stamped with the time. The writers go through write(), which asks isLevelOn()
 * first, so a message that is too detailed costs no formatting. installLogger() replaces and
 * destroys the logger, and one that owns its file ends it with a line sent through the same
 * writers. A new ZRFileLogger starts at INFO and changeLevel() acts on the installed logger alone,
 * so the level has to be set after the logger is installed.
 */
#include "core/log.h"

#include <memory>

#include <sys/time.h>
#include <time.h>

#include "core/text/char_classes.h"

namespace {

// Indexed by Level, so the order must stay that of the enum.
constexpr const char* kLevelNames[] = {"FATAL", "ERROR", "WARN", "INFO", "DEBUG", "TRACE"};

// Not owned by a static object: destructors that run at exit may still log.
ZRLog* installedLogger = nullptr;

void write(ZRLog::Level level, const char* format, va_list arguments)
{
    // False without a logger, so the pointer is not null below.
    if (ZRLog::isLevelOn(level))
        installedLogger->writeEntry(kLevelNames[level], format, arguments);
}

} // namespace

// va_start needs the last named parameter of the variadic function itself, so each writer expands
// this in its own body.
#define WRITE_AT(level)                                                                                                \
    va_list arguments;                                                                                                 \
    va_start(arguments, format);                                                                                       \
    write(level, format, arguments);                                                                                   \
    va_end(arguments)

void ZRLog::writeFatal(const char* format, ...)
{
    WRITE_AT(FATAL);
}

void ZRLog::writeError(const char* format, ...)
{
    WRITE_AT(ERROR);
}

void ZRLog::writeWarn(const char* format, ...)
{
    WRITE_AT(WARN);
}

void ZRLog::writeInfo(const char* format, ...)
{
    WRITE_AT(INFO);
}

void ZRLog::writeDebug(const char* format, ...)
{
    WRITE_AT(DEBUG);
}

void ZRLog::writeTrace(const char* format, ...)
{
    WRITE_AT(TRACE);
}

ZRLog::Level ZRLog::currentLevel()
{
    return installedLogger ? installedLogger->_level : INFO;
}

bool ZRLog::isLevelOn(Level level)
{
    // Levels grow with detail: at INFO (3) a WARN (2) passes and a DEBUG (4) doesn't.
    return installedLogger && installedLogger->_level >= level;
}

void ZRLog::changeLevel(Level level)
{
    if (!installedLogger)
        return;
    // Written before the change, so the old level decides whether it appears.
    writeWarn("Changing log level from %d to %d", int(installedLogger->_level), int(level));
    installedLogger->_level = level;
}

// The old logger stays installed while it is destroyed, so that it can end its own file.
void ZRLog::installLogger(ZRLog* logger)
{
    delete installedLogger;
    installedLogger = logger;
}

void ZRLog::logToFile(const char* path, bool autoFlush)
{
    auto logger = std::make_unique<ZRFileLogger>(path, autoFlush);
    writeInfo("Started logging. Level=%s", kLevelNames[currentLevel()]);
    installLogger(logger.release());
}

void ZRLog::logToStdout()
{
    writeInfo("Started logging");
    installLogger(new ZRFileLogger(stdout));
}

void ZRLog::logToStderr()
{
    writeInfo("Started logging");
    installLogger(new ZRFileLogger(stderr));
}

// -- ZRFileLogger -----------------------------------------------------------------------------------------------------

ZRFileLogger::ZRFileLogger(const char* path, bool autoFlush)
    : _file(fopen(path, "wte")), _ownsFile(true), _autoFlush(autoFlush)
{
    if (_file)
        fwrite(kUtf8ByteOrderMark.data(), 1, kUtf8ByteOrderMark.size(), _file);
}

ZRFileLogger::ZRFileLogger(FILE* standardStream) : _file(standardStream), _ownsFile(false), _autoFlush(true) {}

ZRFileLogger::~ZRFileLogger()
{
    if (!_ownsFile || !_file)
        return;
    // Reaches this file because installLogger() still has this logger installed; fclose must come
    // after it.
    writeInfo("Stopped logging");
    fclose(_file);
}

void ZRFileLogger::writeEntry(const char* levelName, const char* format, va_list arguments)
{
    if (!_file)
        return;
    timeval now;
    gettimeofday(&now, nullptr);
    tm local;
    localtime_r(&now.tv_sec, &local);
    // The fraction has four digits: 123456 microseconds give .1234. tm counts years from 1900 and
    // months from 0.
    fprintf(_file, "%04d/%02d/%02d %02d:%02d:%02d.%04d %s ", local.tm_year + 1900, local.tm_mon + 1, local.tm_mday,
            local.tm_hour, local.tm_min, local.tm_sec, int(now.tv_usec / 100), levelName);
    vfprintf(_file, format, arguments);
    fputc('\n', _file);
    if (_autoFlush)
        fflush(_file);
}

// -- zrtrace ----------------------------------------------------------------------------------------------------------

zrtrace::~zrtrace()
{
    // The text is an argument, not the format, so a "%" in it is logged as it stands.
    ZRLog::writeInfo("%s", _text.data());
}

zrtrace& zrtrace::append(const char* text)
{
    _text.appendChars(text);
    return *this;
}

zrtrace& zrtrace::append(int number)
{
    _text.appendNumber(number);
    return *this;
}
