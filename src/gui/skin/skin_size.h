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

// Fits a skin's pixels to a panel: one narrower than the skin was drawn for is as large, but coarser. Shares of a
// parent stay as they are, and a line of one pixel doesn't vanish.
class SkinScale {
public:
    SkinScale() = default; // changes nothing
    SkinScale(int designWidth, int panelWidth);

    bool changesSizes() const { return _panelWidth != _designWidth; }
    int operator()(int size) const;
    Point operator()(Point size) const { return {(*this)(size.x), (*this)(size.y)}; }
    Rect operator()(const Rect& widths) const;

private:
    int _designWidth = 1;
    int _panelWidth = 1;
};

// In pixels.
int resolveSkinSize(int size, int extent);
Point resolveSkinPoint(Point point, const Rect& parent);
