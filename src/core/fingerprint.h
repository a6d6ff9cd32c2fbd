// 64 bits that stand for a row of numbers, where keeping and comparing the row itself would cost too much. Two rows
// that differ practically never have the same. No defence against rows that were made to.
#pragma once

#include <cstdint>

struct Fingerprint {
    uint64_t bits = 0xCBF29CE484222325u; // no likely first number: that would cancel it, and zeros then leave no trace

    constexpr void add(uint64_t number)
    {
        bits = (bits ^ number) * 0x9E3779B97F4A7C15u;
        bits ^= bits >> 32;
    }
    constexpr void add(uint32_t first, uint32_t second) { add(uint64_t(first) << 32 | second); }

    constexpr Fingerprint with(uint64_t number) const
    {
        Fingerprint longer = *this;
        longer.add(number);
        return longer;
    }

    bool operator==(const Fingerprint&) const = default;
};
