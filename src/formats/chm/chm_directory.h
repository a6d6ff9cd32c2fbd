// The directory of a CHM file. We read it ourselves because the library that unpacks the files trusts it, and the two
// files that describe the compression, blindly: a book gets there only when these are sound.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "stream/stream.h"

struct ChmEntry {
    std::string path; // UTF-8; that of an ordinary file begins with "/"
    bool isCompressed = false;
    uint64_t start = 0; // in its section
    uint64_t length = 0;
};

constexpr uint32_t kChmBlockSize = 0x8000; // of unpacked data

// Of the packed files.
struct ChmCompression {
    uint32_t blocksPerReset = 1;    // how many follow each other before one needs none before it
    std::vector<bool> isSoundBlock; // by number: whether the library may be asked for it
};

struct ChmDirectory {
    std::vector<ChmEntry> entries;
    ChmCompression compression;
};

ChmDirectory readChmDirectory(const LVStreamRef& file); // without entries when it is damaged

// A number of up to eight bytes; 0 unless it is all there.
uint64_t littleEndianAt(std::string_view bytes, size_t offset, size_t size);
