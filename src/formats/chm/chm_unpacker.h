// The data of a CHM book as chmlib unpacks them, kept from what the library makes of damage: it hands out a block that
// it couldn't unpack as soon as it is asked a second time, and goes on behind it with a broken state.
#pragma once

#include <map>
#include <memory>

#include "formats/chm/chm_directory.h"

struct chmFile;

class ChmUnpacker {
public:
    ChmUnpacker(const LVStreamRef& file, ChmCompression compression);
    ~ChmUnpacker();
    ChmUnpacker(const ChmUnpacker&) = delete;
    ChmUnpacker& operator=(const ChmUnpacker&) = delete;

    bool isOpen() const { return bool(_library); }

    // Up to `count` bytes from a position of the packed or of the plain files on; 0 when they are lost.
    uint32_t read(bool isCompressed, uint32_t position, uint8_t* bytes, uint32_t count);

private:
    void openLibrary();
    uint32_t retrieve(bool isCompressed, uint32_t position, uint8_t* bytes, uint32_t count);
    bool isLost(uint32_t block) const;
    void noteLostBlock(uint32_t block);

    int _copy = -1; // of a book that is no file of its own
    String8 _path;
    std::unique_ptr<chmFile, void (*)(chmFile*)> _library;
    const ChmCompression _compression;
    std::map<uint32_t, uint32_t> _lostBlocks; // by the reset before it, the first that can't be unpacked
};
