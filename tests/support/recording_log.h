// Keeps what is logged while it lives, each message as "LEVEL text".
#pragma once

#include <algorithm>
#include <cstdarg>
#include <cstdio>
#include <string>
#include <vector>

#include "core/log.h"

// Installs a logger that appends each message to a list in this object, and uninstalls it at the
// end. The logger holds a reference to that list, so the object can't be copied. The destructor
// leaves no logger installed, even if there was one before.
class RecordingLog {
public:
    explicit RecordingLog(ZRLog::Level level = ZRLog::TRACE) { ZRLog::installLogger(new Logger(_lines, level)); }
    ~RecordingLog() { ZRLog::installLogger(nullptr); }
    RecordingLog(const RecordingLog&) = delete;
    RecordingLog& operator=(const RecordingLog&) = delete;

    const std::vector<std::string>& lines() const { return _lines; }
    // Compares whole lines, level included.
    bool has(const std::string& line) const { return std::find(_lines.begin(), _lines.end(), line) != _lines.end(); }

private:
    class Logger : public ZRLog {
    public:
        Logger(std::vector<std::string>& lines, Level level) : _lines(lines) { _level = level; }
        void writeEntry(const char* levelName, const char* format, va_list arguments) override
        {
            char text[2048];
            // Cuts a message after 2047 characters.
            vsnprintf(text, sizeof text, format, arguments);
            _lines.push_back(std::string(levelName) + " " + text);
        }

    private:
        std::vector<std::string>& _lines;
    };

    std::vector<std::string> _lines;
};
