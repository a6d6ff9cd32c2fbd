/*
 * Packs byte chunks, unpacks them again and compares, then hands the unpacker input that it must
 * turn down. unpackTexts fills a span that the caller has already sized, and it succeeds only when
 * the packed bytes give exactly that many. Whoever keeps packed text therefore has to keep its
 * unpacked size as well.
 */
#include "dom/tree/text_packing.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <random>

namespace {

std::vector<uint8_t> bytesOf(std::string_view text)
{
    return {text.begin(), text.end()};
}

std::vector<uint8_t> sampleText()
{
    std::string text;
    for (int i = 0; i < 400; ++i)
        text += "The king said to " + std::to_string(i * i) + " men: go and see. ";
    return bytesOf(text);
}

TEST(TextPacking, GivesTheSameBytes)
{
    std::vector<uint8_t> noise(70000);
    // A minstd_rand without a seed starts from the same state in each run, so a failure on this
    // chunk can be repeated.
    std::ranges::generate(noise, [random = std::minstd_rand()]() mutable { return uint8_t(random() >> 8); });
    const std::vector<uint8_t> chunks[] = {
        {}, bytesOf("a"), bytesOf("abababababab"), bytesOf(std::string(70000, 'x')), noise, sampleText()};
    for (const std::vector<uint8_t>& chunk : chunks) {
        const std::vector<uint8_t> packed = packTexts(chunk);
        EXPECT_TRUE(canUnpackTextsTo(chunk.size(), packed.size()));
        std::vector<uint8_t> unpacked(chunk.size());
        ASSERT_TRUE(unpackTexts(packed, unpacked)) << chunk.size();
        EXPECT_TRUE(unpacked == chunk) << chunk.size();
    }
    EXPECT_LT(packTexts(sampleText()).size(), sampleText().size() / 2);
}

TEST(TextPacking, RefusesWhatGivesMoreOrLessThanTheChunk)
{
    const std::vector<uint8_t> chunk = sampleText();
    const std::vector<uint8_t> packed = packTexts(chunk);
    std::vector<uint8_t> unpacked(chunk.size() + 1);
    EXPECT_FALSE(unpackTexts(packed, unpacked));
    EXPECT_FALSE(unpackTexts(packed, std::span(unpacked).first(chunk.size() - 1)));
    for (size_t size = 0; size < packed.size(); ++size) {
        const std::vector<uint8_t> cut(packed.begin(), packed.begin() + ptrdiff_t(size)); // nothing readable behind it
        EXPECT_FALSE(unpackTexts(cut, std::span(unpacked).first(chunk.size()))) << size;
    }
}

TEST(TextPacking, RefusesARepetitionOfWhatIsNotThere)
{
    // One literal 'a' and one repetition fill these five bytes. Distance 1 copies the 'a' four
    // times over, while 0 and 2 point at no byte that has been written yet.
    std::vector<uint8_t> chunk(5);
    const auto unpacks = [&chunk](uint8_t distance) {
        return unpackTexts(std::vector<uint8_t>{0x10, 'a', distance, 0, 0x00}, chunk);
    };
    EXPECT_TRUE(unpacks(1));
    EXPECT_FALSE(unpacks(0));
    EXPECT_FALSE(unpacks(2));
}

} // namespace
