/*
 * Remaps glyph coverage bytes through a power curve chosen by an index into a fixed list of
 * levels. The process-wide index is only stored and returned here; applyGammaTable() goes by the
 * index its caller passes. The table of the last index applied is kept, so a change of index costs
 * one rebuild.
 */
#include "graphics/fonts/gamma.h"

#include <array>
#include <cmath>

namespace {

constexpr double kLevels[] = {0.3,  0.35, 0.4,  0.45, 0.5, 0.55, 0.6, 0.65, 0.7, 0.75, 0.8, 0.85, 0.9, 0.95,
                              0.98, 1.0,  1.02, 1.05, 1.1, 1.15, 1.2, 1.25, 1.3, 1.35, 1.4, 1.45, 1.5, 1.6,
                              1.7,  1.8,  1.9,  2.0,  2.1, 2.2,  2.3, 2.4,  2.5, 2.6,  2.7, 2.8,  2.9, 3.0};
static_assert(kLevels[kNeutralGammaIndex] == 1.0);

int currentIndex = kNeutralGammaIndex;

using GammaTable = std::array<uint8_t, 256>;

// The curve bends the uncovered share, so 0 and 255 stay put at every level. Coverage 128 becomes
// 192 at level 2.0 and 75 at 0.5.
GammaTable makeTable(double level)
{
    GammaTable table;
    for (int coverage = 0; coverage < 256; ++coverage)
        table[size_t(coverage)] = uint8_t(std::lround(255 * (1 - std::pow(1 - coverage / 255.0, level))));
    return table;
}

// Only the level in use keeps a table.
const GammaTable& tableOf(int index)
{
    // Matches no index, so the first call builds the table.
    static int tableIndex = -1;
    static GammaTable table;
    if (index != tableIndex) {
        table = makeTable(kLevels[index]);
        tableIndex = index;
    }
    return table;
}

} // namespace

std::span<const double> gammaLevels()
{
    return kLevels;
}

int currentGammaIndex()
{
    return currentIndex;
}

void setCurrentGammaIndex(int index)
{
    currentIndex = index;
}

void applyGammaTable(uint8_t* bytes, int count, int index)
{
    if (count < 1)
        return;
    const GammaTable& table = tableOf(index);
    for (int i = 0; i < count; ++i)
        bytes[i] = table[bytes[i]];
}
