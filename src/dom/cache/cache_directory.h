// The folder of the cache files of recently read books: one for the process, opened at start-up. It keeps within its
// size by deleting the files that were used longest ago. A file whose name the user has extended by ".keep" serves its
// book in place of the usual one and is never counted or deleted for room.
#pragma once

#include <cstdint>

#include "stream/stream.h"

class ldomDocCache {
public:
    // A smaller book is parsed sooner than its cache file is read. What such a book has swapped out is of no use later.
    static constexpr uint32_t kMinBookFileSize = 30000;

    ldomDocCache() = delete;

    static bool openDirectory(const String32& path, uint32_t maxSize); // on failure documents go without cache files
    static bool isOpen();
    static String32 directory(); // with its delimiter; empty when it isn't open
    static bool close();         // false when it wasn't open
    static bool clear();         // deletes all listed files

    // A book is known by its file's name and CRC-32 and by the flags that change how it is parsed. The streams read and
    // write; `path` gets the file's. Null on failure.
    static LVStreamRef createNew(const String32& bookFileName, uint32_t crc, uint32_t flags, uint32_t bookFileSize,
                                 String32& path);
    static LVStreamRef openExisting(const String32& bookFileName, uint32_t crc, uint32_t flags, String32& path);
    static void discard(const String32& path); // a file that can't serve any more, unless the user keeps it
    static void keepWithinSize();              // once a file has grown

    // The name of a book's cache file, which any file system takes: "Voina_i_mir.fb2.0012abcd.0.zrq".
    static String32 makeFileName(const String32& bookFileName, uint32_t crc, uint32_t flags);
};
