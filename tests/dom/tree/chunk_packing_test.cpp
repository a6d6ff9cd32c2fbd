/*
 * Checks that a chunk comes back from packing byte for byte, and that unpacking fails when the
 * packed bytes or the room for the result do not fit.
 */
#include "dom/tree/chunk_packing.h"

#include <gtest/gtest.h>

#include <cstring>

namespace {

// Words of every form: zeros, repeated, near to a recent one, and new.
std::vector<uint8_t> sampleChunk()
{
    std::vector<uint32_t> words;
    // 256 rounds of four words make 4096 bytes, so the packed chunk must stay below 3072.
    for (uint32_t i = 0; i < 256; ++i)
        words.insert(words.end(), {0, 0x12300 + i % 5, i * 0x01010101u, 7});
    std::vector<uint8_t> chunk(words.size() * sizeof(uint32_t));
    std::memcpy(chunk.data(), words.data(), chunk.size());
    return chunk;
}

TEST(ChunkPacking, GivesTheSameChunkAndTakesLessRoom)
{
    const std::vector<uint8_t> chunk = sampleChunk();
    const std::vector<uint8_t> packed = packChunk(chunk);
    EXPECT_LT(packed.size(), chunk.size() * 3 / 4);
    std::vector<uint8_t> unpacked(chunk.size());
    ASSERT_TRUE(unpackChunk(packed, unpacked));
    EXPECT_EQ(unpacked, chunk);
}

TEST(ChunkPacking, RefusesWhatGivesMoreOrLessThanTheChunk)
{
    const std::vector<uint8_t> chunk = sampleChunk();
    const std::vector<uint8_t> packed = packChunk(chunk);
    std::vector<uint8_t> unpacked(chunk.size() + 16);
    // The size of the output span says how much is expected: 16 bytes too many are refused just
    // like 16 too few.
    EXPECT_FALSE(unpackChunk(packed, unpacked));
    EXPECT_FALSE(unpackChunk(packed, std::span(unpacked).first(chunk.size() - 16)));
    for (size_t size = 0; size < packed.size(); ++size) {
        const std::vector<uint8_t> cut(packed.begin(), packed.begin() + ptrdiff_t(size)); // nothing readable behind it
        EXPECT_FALSE(unpackChunk(cut, std::span(unpacked).first(chunk.size()))) << size;
    }
}

} // namespace
