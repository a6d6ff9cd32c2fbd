// Base64 (RFC 4648) from text of any width that arrives in pieces: data URLs, the binaries of FictionBook files.
// Everything outside the alphabet is skipped; the first "=" ends the data, whatever follows. A last group that no "="
// closes gives no bytes.
#pragma once

#include <array>
#include <cstdint>
#include <string_view>
#include <type_traits>

class Base64Decoder {
public:
    // Decodes until the text ends or there's no room for a group of three bytes. Moves `text` behind what it has read
    // and gives the number of bytes written.
    template <class Unit>
    uint32_t decode(const Unit*& text, const Unit* end, uint8_t* bytes, uint32_t room)
    {
        uint32_t written = 0;
        while (text != end && !_isFinished && room - written >= 3) {
            const auto unit = std::make_unsigned_t<Unit>(*text++);
            if (unit == '=') {
                written += finish(bytes + written);
            } else if (unit < kValues.size() && kValues[unit] >= 0) {
                _bits = _bits << 6 | uint32_t(kValues[unit]);
                if (++_sextets == 4)
                    written += takeBytes(3, 0, bytes + written);
            }
        }
        return written;
    }

private:
    static constexpr std::array<int8_t, 128> kValues = [] {
        constexpr std::string_view kAlphabet = "ABCDEFGHIJKLMNOPQRSTUVWXYZabcdefghijklmnopqrstuvwxyz0123456789+/";
        std::array<int8_t, 128> values;
        values.fill(-1);
        for (size_t i = 0; i < kAlphabet.size(); ++i)
            values[size_t(kAlphabet[i])] = int8_t(i);
        return values;
    }();

    uint32_t finish(uint8_t* bytes)
    {
        _isFinished = true;
        if (_sextets == 2)
            return takeBytes(1, 4, bytes);
        if (_sextets == 3)
            return takeBytes(2, 2, bytes);
        return 0;
    }

    uint32_t takeBytes(uint32_t count, int spareBits, uint8_t* bytes)
    {
        for (uint32_t i = 0; i < count; ++i)
            bytes[i] = uint8_t(_bits >> (8 * (count - 1 - i) + uint32_t(spareBits)));
        _sextets = 0;
        return count;
    }

    uint32_t _bits = 0; // of the group that is being gathered
    int _sextets = 0;
    bool _isFinished = false;
};
