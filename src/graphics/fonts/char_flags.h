// What is known of each character of a measured text: written by the fonts and the hyphenation methods, read when lines
// are broken.
#pragma once

#include <cstdint>

enum CharFlags : uint8_t {
    CHARFLAG_SPACE = 0x01,
    CHARFLAG_WRAP_AFTER = 0x02,
    CHARFLAG_DASH_WRAP_AFTER = 0x04,
    CHARFLAG_HYPHENATION = 0x08, // a line may end here with a hyphen
    CHARFLAG_ZERO_WIDTH = 0x20,
};

// The flags of a text wherever they are kept: fonts write bytes, the text formatter 16-bit units.
class CharFlagsRef {
public:
    CharFlagsRef(uint8_t* flags) : _bytes(flags) {}
    CharFlagsRef(uint16_t* flags) : _units(flags) {}

    void add(int index, CharFlags flag)
    {
        if (_bytes)
            _bytes[index] |= flag;
        else
            _units[index] |= flag;
    }

private:
    uint8_t* _bytes = nullptr;
    uint16_t* _units = nullptr;
};
