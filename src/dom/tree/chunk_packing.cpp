// Four words at a time: a byte with two bits for the form of each, then what their forms need. Zeros end it, as many as
// one group can need, so that unpacking looks only once a group whether there is enough.
#include "dom/tree/chunk_packing.h"

#include <array>
#include <cassert>
#include <cstring>
#include <memory>

namespace {

constexpr size_t kWordsPerGroup = 4;
constexpr size_t kFormBits = 2;
constexpr uint32_t kLowByte = 0xFF;

using Group = std::array<uint32_t, kWordsPerGroup>;
constexpr size_t kEndingZeros = sizeof(Group);

enum Form : uint8_t {
    kZero,
    kRecent,     // its place among the recent words
    kNearRecent, // that place, and its own lowest byte
    kWhole,
};

// Packing and unpacking keep the same list: a word that was not in it takes its place there.
using RecentWords = std::array<uint32_t, 256>;

// Near words share a place, but the many small ones would take it from each other all the time.
uint8_t placeOf(uint32_t word)
{
    return uint8_t(word <= kLowByte ? word : (word >> 8) * 0x9E3779B1u >> 24);
}

Form packWord(uint32_t word, RecentWords& recent, uint8_t*& out)
{
    if (word == 0)
        return kZero;
    const uint8_t place = placeOf(word);
    const uint32_t difference = word ^ recent[place];
    recent[place] = word;
    if (difference > kLowByte) {
        std::memcpy(out, &word, sizeof word);
        out += sizeof word;
        return kWhole;
    }
    *out++ = place;
    if (difference == 0)
        return kRecent;
    *out++ = uint8_t(word);
    return kNearRecent;
}

uint32_t unpackWord(unsigned form, RecentWords& recent, const uint8_t*& in)
{
    if (form == kZero)
        return 0;
    if (form == kWhole) {
        uint32_t word = 0;
        std::memcpy(&word, in, sizeof word);
        in += sizeof word;
        return recent[placeOf(word)] = word;
    }
    uint32_t& word = recent[*in++];
    if (form == kNearRecent)
        word = (word & ~kLowByte) | *in++;
    return word;
}

} // namespace

std::vector<uint8_t> packChunk(std::span<const uint8_t> chunk)
{
    assert(chunk.size() % sizeof(Group) == 0);
    const auto room =
        std::make_unique_for_overwrite<uint8_t[]>(chunk.size() + chunk.size() / sizeof(Group) + kEndingZeros);
    uint8_t* out = room.get();
    RecentWords recent{};
    for (size_t start = 0; start < chunk.size(); start += sizeof(Group)) {
        Group words;
        std::memcpy(words.data(), &chunk[start], sizeof words);
        uint8_t* const formsPlace = out++;
        unsigned forms = 0;
#pragma GCC unroll 4
        for (size_t i = 0; i < kWordsPerGroup; ++i)
            forms |= unsigned(packWord(words[i], recent, out)) << i * kFormBits;
        *formsPlace = uint8_t(forms);
    }
    std::memset(out, 0, kEndingZeros);
    return {room.get(), out + kEndingZeros};
}

bool canUnpackTo(size_t chunkSize, size_t packedSize)
{
    return chunkSize % sizeof(Group) == 0 && packedSize >= chunkSize / sizeof(Group) + kEndingZeros;
}

bool unpackChunk(std::span<const uint8_t> packed, std::span<uint8_t> chunk)
{
    if (!canUnpackTo(chunk.size(), packed.size()))
        return false;
    const uint8_t* in = packed.data();
    const uint8_t* const end = in + packed.size() - kEndingZeros;
    RecentWords recent{};
    for (size_t start = 0; start < chunk.size(); start += sizeof(Group)) {
        if (in >= end)
            return false;
        const unsigned forms = *in++;
#pragma GCC unroll 4
        for (size_t i = 0; i < kWordsPerGroup; ++i) {
            const uint32_t word = unpackWord(forms >> i * kFormBits & kWhole, recent, in);
            std::memcpy(&chunk[start + i * sizeof word], &word, sizeof word);
        }
    }
    return in == end;
}
