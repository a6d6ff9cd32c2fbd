// The ways in which all fonts are measured and drawn. The settings store these numbers.
#pragma once

enum AntialiasMode : int {
    AntialiasNone = 0,
    AntialiasLargeOnly = 1, // none below 20 pixels
    AntialiasAll = 2,
    AntialiasGray = 3,
    // For the colour stripes of a screen, in their four layouts.
    AntialiasLcdRgb = 4,
    AntialiasLcdBgr = 5,
    AntialiasLcdPentile = 6,
    AntialiasLcdPentileMirrored = 7,
    // The same for a screen on its side.
    AntialiasLcdVerticalRgb = 8,
    AntialiasLcdVerticalBgr = 9,
    AntialiasLcdVerticalPentile = 10,
    AntialiasLcdVerticalPentileMirrored = 11,
};

enum HintingMode : int { HintingNone = 0, HintingByInstructions = 1, HintingAutomatic = 2 };

enum KerningMode : int { KerningOff = 0, KerningOn = 1 };

// Text is always set glyph by glyph; the other modes only tell fonts apart.
enum ShapingMode : int { ShapingSimple = 0, ShapingLight = 1, ShapingFull = 2 };

// Of a font's features, which are the flags of font-variant, those that are drawn: lower-case letters as small
// capitals, and for the second kind the capitals as well.
constexpr int kFeatureSmallCaps = 0x0100 | 0x0400;
constexpr int kFeatureAllSmallCaps = 0x0200 | 0x0800;
