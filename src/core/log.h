// The process-wide log. Nothing is written until a logger is installed; a logger writes the messages up to its level.
#pragma once

#include <cstdarg>
#include <cstdio>

#include "core/text/string_classes.h"

class ZRLog {
public:
    enum Level : int { FATAL, ERROR, WARN, INFO, DEBUG, TRACE };

    virtual ~ZRLog() = default;
    virtual void writeEntry(const char* levelName, const char* format, va_list arguments) = 0;

    static Level currentLevel(); // INFO without a logger
    static bool isLevelOn(Level level);
    static void changeLevel(Level level);

    static void writeFatal(const char* format, ...) __attribute__((format(printf, 1, 2)));
    static void writeError(const char* format, ...) __attribute__((format(printf, 1, 2)));
    static void writeWarn(const char* format, ...) __attribute__((format(printf, 1, 2)));
    static void writeInfo(const char* format, ...) __attribute__((format(printf, 1, 2)));
    static void writeDebug(const char* format, ...) __attribute__((format(printf, 1, 2)));
    static void writeTrace(const char* format, ...) __attribute__((format(printf, 1, 2)));

    // Takes the logger over and destroys the one before; null leaves none.
    static void installLogger(ZRLog* logger);
    static void logToFile(const char* path, bool autoFlush);
    static void logToStdout();
    static void logToStderr();

protected:
    Level _level = INFO;
};

// Lines of time, level and message in a file or on a standard stream.
class ZRFileLogger : public ZRLog {
public:
    ZRFileLogger(const char* path, bool autoFlush); // writes nothing when the file cannot be opened
    ZRFileLogger(FILE* standardStream);
    ~ZRFileLogger() override;

    void writeEntry(const char* levelName, const char* format, va_list arguments) override;

private:
    FILE* _file;
    bool _ownsFile;
    bool _autoFlush;
};

// Collects a text while it lives and logs it as one line at the end of its scope. Nothing in the reader does so.
class zrtrace {
public:
    explicit zrtrace(const char* text) : _text(text) {}
    ~zrtrace();
    zrtrace(const zrtrace&) = delete;
    zrtrace& operator=(const zrtrace&) = delete;

    zrtrace& append(const char* text);
    zrtrace& append(int number);

private:
    String8 _text;
};
