// A stream of a compound file, or the whole of a plain file: bytes numbered from 0 that lie in stretches of the file.
// Every table is read through it, which is where the lengths that a file claims meet what is there.
#pragma once

#include <cstdint>
#include <optional>
#include <vector>

struct WordFile;

struct WordExtent {
    uint32_t fileOffset;
    uint32_t streamOffset;
    uint32_t length;
};

class WordStream {
public:
    WordStream() = default;
    WordStream(WordFile& file, uint32_t size) : _file(&file), _size(size) {}
    static WordStream wholeFile(WordFile& file, uint32_t size);

    // While it's being opened: the next bytes lie there; the rest is lost, and whoever asks for it gets this message.
    void append(uint32_t fileOffset, uint32_t length);
    void breakOff(const char* message) { _damage = message; }

    uint32_t size() const { return _size; }

    // Both give nothing unless all the bytes lie inside the stream.
    std::optional<std::vector<WordExtent>> locate(uint64_t offset, uint64_t length) const;
    std::optional<std::vector<uint8_t>> readTable(uint64_t offset, uint64_t length) const;

private:
    uint32_t locatedSize() const;

    WordFile* _file = nullptr;
    uint32_t _size = 0;
    std::vector<WordExtent> _extents;
    const char* _damage = nullptr;
};
