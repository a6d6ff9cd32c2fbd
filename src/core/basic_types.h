// The units of text, and the points, rectangles and colours that every folder speaks of.
#pragma once

#include <algorithm>
#include <cstdint>

// One byte of UTF-8 or single-byte text. Plain char is unsigned on the device and signed on a desktop: whatever orders,
// hashes or widens these units goes through signedByte(), so that names sort and hash the same everywhere.
using Char8 = char;
using Char16 = char16_t;
using Char32 = char32_t; // a code point

constexpr int32_t signedByte(Char8 unit)
{
    return static_cast<signed char>(unit);
}

// 0xAARRGGBB: the top byte is transparency, 0 opaque and 255 invisible.
using Color32 = uint32_t;
constexpr Color32 kBlackColor = 0x000000;
constexpr Color32 kWhiteColor = 0xFFFFFF;
constexpr Color32 kRgbBits = 0xFFFFFF;

struct Point {
    int x = 0;
    int y = 0;

    bool operator==(const Point&) const = default;
};

// In pixels; right and bottom lie just outside.
struct Rect {
    int left = 0;
    int top = 0;
    int right = 0;
    int bottom = 0;

    int width() const { return right - left; }
    int height() const { return bottom - top; }
    bool isEmpty() const { return right <= left || bottom <= top; }
    bool isPointInside(Point p) const { return left <= p.x && p.x < right && top <= p.y && p.y < bottom; }

    bool operator==(const Rect&) const = default;
};

// What two rectangles share: empty when they don't meet.
constexpr Rect intersection(const Rect& a, const Rect& b)
{
    return {std::max(a.left, b.left), std::max(a.top, b.top), std::min(a.right, b.right), std::min(a.bottom, b.bottom)};
}
