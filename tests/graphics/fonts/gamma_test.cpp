/*
 * Checks that a gamma table rewrites exactly the given count of coverage bytes in place, holding 0
 * and 255 fixed while the middle value moves with the index.
 */
#include "graphics/fonts/gamma.h"

#include <gtest/gtest.h>

#include <numeric>

TEST(Gamma, DarkensAboveTheNeutralLevelAndLightensBelow)
{
    ASSERT_EQ(gammaLevels().size(), 42u);
    EXPECT_EQ(gammaLevels()[kNeutralGammaIndex], 1.0);

    struct Case {
        int index;
        uint8_t ofHalf; // of the coverage 128
    };
    // Index 0 returns last, so its result must not depend on the tables used in between.
    const Case cases[] = {{0, 48}, {kNeutralGammaIndex, 128}, {31, 192}, {41, 223}, {0, 48}};
    for (const Case& c : cases) {
        uint8_t bytes[] = {0, 128, 255, 128};
        applyGammaTable(bytes, 3, c.index);
        EXPECT_EQ(bytes[0], 0);
        EXPECT_EQ(bytes[1], c.ofHalf) << gammaLevels()[size_t(c.index)];
        EXPECT_EQ(bytes[2], 255);
        EXPECT_EQ(bytes[3], 128); // behind the count
    }
}
