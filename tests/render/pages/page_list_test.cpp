/*
 * Checks the list of pages in two respects: finding a page by its position in the document, and
 * storing the list as a record of bytes. `recordOf` writes a list into a growing buffer and `read`
 * restores one from a copy of the bytes, so tests can cut or damage a record freely. The record is
 * framed by a marker at both ends and closed by a checksum.
 */
#include "render/pages/page_list.h"

#include <gtest/gtest.h>

#include <string>

#include "core/checksum.h"
#include "core/pack_buffer.h"

namespace {

using Bytes = std::vector<uint8_t>;

// Covers the different kinds of page: a cover, one with flags and two footnotes, and a non-linear
// one.
PageList samplePages()
{
    PageList pages;
    pages.addCover(800);
    pages.add({.start = 800, .height = 700, .type = PAGE_NORMAL | PAGE_MOSTLY_RTL, .footnotes = {{5000, 40}, {9, 20}}});
    pages.add({.start = 1500, .height = 300, .nonLinear = 3});
    return pages;
}

Bytes recordOf(const PageList& pages)
{
    PackBuffer buffer(16, true);
    EXPECT_TRUE(pages.serialize(buffer));
    return {buffer.data(), buffer.data() + buffer.position()};
}

bool read(Bytes record, PageList& pages)
{
    PackBuffer buffer(record.data(), int(record.size()));
    return pages.deserialize(buffer);
}

} // namespace

TEST(PageList, FindsThePageAtAPosition)
{
    PageList pages;
    EXPECT_EQ(pages.pageIndexAtY(5, 1), 0);
    pages.add({.start = 10, .height = 90});
    pages.add({.start = 100, .height = 100});
    pages.add({.start = 200, .height = 0}); // only footnotes
    pages.add({.start = 220, .height = 80});

    // A position before the first page or past the last gives the nearest one. The page without
    // height holds no position, so 200 belongs to page 3, yet it counts as a neighbour: the page
    // before 3 is 2. Steps stop at the ends of the list.
    const struct {
        int y, before, at, after;
    } cases[] = {{0, 0, 0, 0},   {10, 0, 0, 1},  {99, 0, 0, 1}, {100, 0, 1, 2},
                 {200, 2, 3, 3}, {220, 2, 3, 3}, {300, 3, 3, 3}};
    for (const auto& c : cases) {
        EXPECT_EQ(pages.pageIndexAtY(c.y, -1), c.before) << c.y;
        EXPECT_EQ(pages.pageIndexAtY(c.y), c.at) << c.y;
        EXPECT_EQ(pages.pageIndexAtY(c.y, 1), c.after) << c.y;
    }
}

TEST(PageList, WritesItsRecordByteForByte)
{
    PageList pages;
    pages.add({.start = 0x01020304, .height = 0x0506, .type = 0x31, .nonLinear = 7, .footnotes = {{8, 9}}});

    // Numbers are stored with the lowest byte first: the count of pages in 4 bytes, then start,
    // height, type and the non-linear number, then the count of footnotes with 4 bytes each for
    // start and height.
    Bytes expected = {'P', 'a', 'g', 'e', 'L', 'i', 's', 't', 1, 0, 0, 0,   4,   3,   2,   1,   6,   5,   0x31, 7,
                      0,   1,   0,   8,   0,   0,   0,   9,   0, 0, 0, 'P', 'a', 'g', 'e', 'L', 'i', 's', 't'};
    // The checksum leaves out the opening marker but takes in the closing one.
    const uint32_t crc = updateCrc32(0, expected.data() + 8, expected.size() - 8);
    for (int shift = 0; shift < 32; shift += 8)
        expected.push_back(uint8_t(crc >> shift));
    EXPECT_EQ(recordOf(pages), expected);
}

TEST(PageList, ReadsBackWhatItWrote)
{
    const PageList written = samplePages();
    PageList pages;
    // Reading has to replace what the list held before, also when the record is of an empty list.
    pages.addCover(1);
    ASSERT_TRUE(read(recordOf(written), pages));
    EXPECT_TRUE(std::ranges::equal(pages, written));
    EXPECT_TRUE(pages.hasNonLinear());

    ASSERT_TRUE(read(recordOf(PageList()), pages));
    EXPECT_TRUE(pages.isEmpty());
}

TEST(PageList, RefusesEveryCutAndEveryDamagedByte)
{
    const Bytes record = recordOf(samplePages());
    for (size_t i = 0; i < record.size(); ++i) {
        PageList pages;
        EXPECT_FALSE(read(Bytes(record.begin(), record.begin() + int(i)), pages)) << "cut at " << i;
        Bytes damaged = record;
        // Flipping seven bits changes any byte, whatever its value.
        damaged[i] ^= 0x7F;
        EXPECT_FALSE(read(damaged, pages)) << "damaged at " << i;
        // A damaged count must not fill the list with made-up pages, even though the read is
        // refused in the end.
        EXPECT_LT(pages.count(), 10);
    }
}
