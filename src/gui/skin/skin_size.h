// Sizes as a skin writes them: pixels ("24", "24px"), pixels counted back from the far edge ("-10") or a share of the
// parent ("50%"). One int holds any of them until the parent's extent is known.
#pragma once

#include <optional>

#include "core/basic_types.h"
#include "core/text/string_classes.h"

constexpr int kSkinPercentFlag = 0x10000000; // the rest of such a size counts hundredths of a percent
constexpr int kSkinFullSize = kSkinPercentFlag | 10000;

// Nothing for a text that is no size, or one far beyond any screen. Points are "x,y".
std::optional<int> parseSkinSize(const String32& text);
std::optional<Point> parseSkinPoint(const String32& text);

// The same where there is no parent to take a share of. Rectangles are "left,top,right,bottom".
std::optional<int> parseSkinPixels(const String32& text);
std::optional<Point> parseSkinPixelPoint(const String32& text);
std::optional<Rect> parseSkinPixelRect(const String32& text);

// In pixels.
int resolveSkinSize(int size, int extent);
Point resolveSkinPoint(Point point, const Rect& parent);
