// Packed texts are a row of steps, each of new bytes and then a repetition of earlier ones:
//
//   a byte with the count of new bytes in its high half, and the length of the repetition less 4 in its low half
//   where the high half is 15, bytes to add to the count, up to the first that is not 255
//   the new bytes; the last step ends here
//   a 16-bit distance back to the bytes that are repeated
//   where the low half is 15, bytes to add to the length, as above
#include "dom/tree/text_packing.h"

#include <algorithm>
#include <array>
#include <cstring>
#include <memory>
#include <utility>

namespace {

constexpr size_t kMinRepetition = 4;
constexpr size_t kMaxDistance = 0xFFFF;
constexpr size_t kHalfByte = 15;
constexpr size_t kFullByte = 255;

uint32_t wordAt(const uint8_t* bytes)
{
    uint32_t word = 0;
    std::memcpy(&word, bytes, sizeof word);
    return word;
}

// Where each word stood last. Words that share a place take it from each other.
class RecentPlaces {
public:
    uint32_t exchange(uint32_t word, size_t place)
    {
        return std::exchange(_places[word * 0x9E3779B1u >> 20], uint32_t(place));
    }

private:
    std::array<uint32_t, 4096> _places{};
};

size_t sameBytes(const uint8_t* earlier, const uint8_t* later, const uint8_t* end)
{
    return size_t(std::mismatch(later, end, earlier).first - later);
}

void putRest(uint8_t*& out, size_t length)
{
    if (length < kHalfByte)
        return;
    for (length -= kHalfByte; length >= kFullByte; length -= kFullByte)
        *out++ = kFullByte;
    *out++ = uint8_t(length);
}

void putNewBytes(uint8_t*& out, std::span<const uint8_t> bytes, size_t repetition)
{
    *out++ = uint8_t(std::min(bytes.size(), kHalfByte) << 4 | std::min(repetition, kHalfByte));
    putRest(out, bytes.size());
    out = std::copy(bytes.begin(), bytes.end(), out);
}

// Adds what follows to a length that didn't fit into its half byte. False when that is more than `most`.
bool getRest(std::span<const uint8_t>& in, size_t& length, size_t most)
{
    for (bool goesOn = length == kHalfByte; goesOn;) {
        if (in.empty() || length > most)
            return false;
        goesOn = in[0] == kFullByte;
        length += in[0];
        in = in.subspan(1);
    }
    return length <= most;
}

// The two may overlap: "ab" at a distance of 2 gives "abab...".
void repeat(uint8_t* out, size_t distance, size_t length)
{
    const uint8_t* earlier = out - distance;
    if (distance >= length) {
        std::memcpy(out, earlier, length);
        return;
    }
    for (size_t i = 0; i < length; ++i)
        out[i] = earlier[i];
}

} // namespace

std::vector<uint8_t> packTexts(std::span<const uint8_t> chunk)
{
    const auto room = std::make_unique_for_overwrite<uint8_t[]>(chunk.size() + chunk.size() / kFullByte + kHalfByte);
    uint8_t* out = room.get();
    RecentPlaces recent;
    size_t newBytes = 0; // where they start
    for (size_t at = 0; at + kMinRepetition <= chunk.size();) {
        const uint32_t word = wordAt(&chunk[at]);
        const size_t earlier = recent.exchange(word, at);
        if (earlier >= at || at - earlier > kMaxDistance || wordAt(&chunk[earlier]) != word) {
            at += 1 + (at - newBytes) / 64; // faster over what has no repetitions
            continue;
        }
        const size_t length = sameBytes(&chunk[earlier], &chunk[at], chunk.data() + chunk.size());
        putNewBytes(out, chunk.subspan(newBytes, at - newBytes), length - kMinRepetition);
        *out++ = uint8_t(at - earlier);
        *out++ = uint8_t((at - earlier) >> 8);
        putRest(out, length - kMinRepetition);
        newBytes = at += length;
    }
    putNewBytes(out, chunk.subspan(newBytes), 0);
    return {room.get(), out};
}

bool canUnpackTextsTo(size_t chunkSize, size_t packedSize)
{
    return chunkSize / (kFullByte + 1) <= packedSize;
}

bool unpackTexts(std::span<const uint8_t> packed, std::span<uint8_t> chunk)
{
    for (size_t at = 0; !packed.empty();) {
        size_t newBytes = packed[0] >> 4;
        size_t repetition = packed[0] & kHalfByte;
        packed = packed.subspan(1);
        if (!getRest(packed, newBytes, chunk.size() - at) || newBytes > packed.size())
            return false;
        std::copy_n(packed.begin(), newBytes, chunk.begin() + ptrdiff_t(at));
        packed = packed.subspan(newBytes);
        at += newBytes;
        if (at == chunk.size())
            return packed.empty();

        if (packed.size() < 2)
            return false;
        const size_t distance = size_t(packed[0] | packed[1] << 8);
        packed = packed.subspan(2);
        if (distance == 0 || distance > at || !getRest(packed, repetition, chunk.size() - at))
            return false;
        repetition += kMinRepetition;
        if (repetition > chunk.size() - at)
            return false;
        repeat(&chunk[at], distance, repetition);
        at += repetition;
    }
    return false;
}
