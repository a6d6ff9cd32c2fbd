// Unpacks the pixels of a GIF picture from its codes, which come in blocks.
#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <span>

class GifLzwDecoder {
public:
    static constexpr int kMaxMinimumCodeSize = 8;

    // The pixels must outlive the decoder.
    GifLzwDecoder(int minimumCodeSize, std::span<uint8_t> pixels);

    // False when the codes make no sense. What follows their end is ignored.
    bool decode(std::span<const uint8_t> block);
    size_t pixelCount() const { return _pixelCount; } // written so far, from the first on

private:
    static constexpr int kMaxCodeSize = 12;
    static constexpr uint32_t kMaxCodes = 1 << kMaxCodeSize;
    enum class State { Running, Done, Damaged };

    // A string of the code table is never stored: it has been written before, as a piece of the picture.
    struct PixelRun {
        uint32_t start;
        uint32_t length;
    };

    void clearTable();
    State decodeCode(uint32_t code);
    State write(uint32_t code);
    void addCode(PixelRun run);

    const int _minimumCodeSize;
    const uint32_t _clearCode;
    const std::span<uint8_t> _pixels;
    size_t _pixelCount = 0;

    State _state = State::Running;
    uint32_t _bits = 0; // read and not yet used, the next one lowest
    int _bitCount = 0;
    int _codeSize;

    std::array<PixelRun, kMaxCodes> _runs; // by code; those of single pixels are not used
    uint32_t _codeCount;
    PixelRun _previous; // empty at the start and after a clear code
    bool _wasCleared = false;
};
