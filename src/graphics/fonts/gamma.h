// Gamma correction of the grays at the edges of glyphs: above 1.0 they get darker, below lighter.
// The level is one of 42 and holds for the whole process.
#pragma once

#include <cstdint>
#include <span>

constexpr int kNeutralGammaIndex = 15; // the level 1.0

std::span<const double> gammaLevels();

int currentGammaIndex();
void setCurrentGammaIndex(int index); // 0 to 41

// Corrects coverage bytes by the level of that index.
void applyGammaTable(uint8_t* bytes, int count, int index);
