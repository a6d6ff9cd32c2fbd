// The binary objects that importers hand to a document by name: pictures, fonts. They stay in memory until the document
// has a cache file; from then on only their names do.
#pragma once

#include <cstdint>
#include <vector>

#include "dom/cache/save_result.h"
#include "stream/stream.h"

class CacheFile;

class ldomBlobCache {
public:
    bool addBlob(const uint8_t* data, int size, const String32& name); // always true
    LVStreamRef getBlob(const String32& name) const; // the first of that name; null when there is none or it is empty

    // The file must outlive its use here. An empty blob cache learns what is in the file, any other moves into it.
    // False when that failed.
    bool setCacheFile(CacheFile* file);
    SaveResult saveToCache(const DeadlineTimer& timer);

private:
    struct BlobItem {
        String32 name;
        int32_t size = 0;
        std::vector<uint8_t> bytes; // while they aren't in the file
    };

    bool writeBlob(size_t number, const uint8_t* data, int size);
    bool writeIndex();
    bool loadIndex();

    CacheFile* _cacheFile = nullptr;
    std::vector<BlobItem> _items; // the place of a blob is the number of its block
    bool _changed = false;
};
