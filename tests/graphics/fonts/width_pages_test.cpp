/*
 * Tests two lookup stores for glyph measures: pages of widths by character code, and a kerning
 * table of limited room that may forget a pair but must not confuse it with another.
 */
#include "graphics/fonts/width_pages.h"

#include <gtest/gtest.h>

TEST(WidthPages, KeepValuesUpToTheLastPage)
{
    WidthPages pages;
    // The codes 0x1FF and 0x200 are neighbours, and 0x2CFFF is the last one kept. Its stored value
    // is cut to 16 bits: 0x2D000 becomes 0xD000.
    for (Char32 code : {0x0u, 0x1FFu, 0x200u, 0x2CFFFu}) {
        EXPECT_EQ(pages.find(code), WidthPages::kUnknown) << unsigned(code);
        pages.store(code, uint16_t(code + 1));
        EXPECT_EQ(pages.find(code), uint16_t(code + 1)) << unsigned(code);
    }
    for (Char32 code : {0x1u, 0x2D000u, 0xE0100u, 0x10FFFFu, 0xFFFFFFFFu}) {
        // Code 1 is only looked up: storing its neighbour 0 must not have given it a value.
        if (code > 1)
            pages.store(code, 5);
        EXPECT_EQ(pages.find(code), WidthPages::kUnknown) << unsigned(code);
    }
    pages.clear();
    EXPECT_EQ(pages.find(0), WidthPages::kUnknown);

    for (int bearing : {-32768, -5, 0, 32766})
        EXPECT_EQ(WidthPages::toBearing(WidthPages::fromBearing(bearing)), bearing);
}

TEST(KerningTable, NeverTakesOnePairForAnother)
{
    KerningTable table;
    int pixels = 0;
    // An empty table must not take its unused entries for the pair 0, 0.
    EXPECT_FALSE(table.find(0, 0, pixels));
    for (uint32_t left = 1; left < 100; ++left) { // more pairs than it has room for
        for (uint32_t right = 1; right < 100; ++right) {
            ASSERT_FALSE(table.find(left, right, pixels));
            table.store(left, right, int(left) - int(right));
            ASSERT_TRUE(table.find(left, right, pixels));
            ASSERT_EQ(pixels, int(left) - int(right));
        }
    }
}
