// ZRQuorvelGlobals: the device's own settings, read once at start-up, and what the device has been told of the book.
#pragma once

#include "core/text/string_classes.h"

class LVDocView;

inline constexpr char kDeviceConfigPath[] = "/mnt/ext1/system/config/global.cfg"; // for devicePath

class ZRQuorvelGlobals {
public:
    explicit ZRQuorvelGlobals(const char* utf8BookPath); // also sets interfaceLanguage
    ~ZRQuorvelGlobals();
    ZRQuorvelGlobals(const ZRQuorvelGlobals&) = delete;
    ZRQuorvelGlobals& operator=(const ZRQuorvelGlobals&) = delete;

    const String32& bookPath() const { return _bookPath; }
    void setBookPath(const String32& path);
    const String8& language() const { return _language; }
    const String8& dictionary() const { return _dictionary; }
    // False: the reader turns with the rest of the device.
    bool keepsOwnOrientation() const;

    void reportBookReady(); // tells the device, the first time only
    // Leaves the files by which the device's library knows opened and finished books. The page counts from 0.
    void markReadingProgress(int page, int pageCount);
    void markReadingProgress(LVDocView& view); // at its page; nothing without a book

    bool translatePending = false; // see translate_timer.h

private:
    static constexpr int kNoPage = -1;

    String32 _bookPath;
    String8 _language;
    String8 _dictionary;
    int _keepOrientation = 0;
    bool _bookReadyReported = false;
    int _lastMarkedPage = kNoPage;
};

// Creates it empty, with its folders, when it is missing.
bool ensureFileExists(const char* utf8Path);
