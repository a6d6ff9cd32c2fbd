// ZRSkinPlacement: the offset, size and alignment that parts of a skin and their icons have inside a parent rectangle.
#pragma once

#include "gui/skin/skin_align.h"
#include "gui/skin/skin_size.h"

class ZRSkinPlacement {
public:
    // Unresolved: see resolveSkinPoint.
    Point getPos() const { return _pos; }
    void setPos(Point pos) { _pos = pos; }
    Point getSize() const { return _size; }
    void setSize(Point size) { _size = size; }

    uint32_t getAlign() const { return _align; }
    uint32_t getVAlign() const { return _align & kSkinVAlignMask; }
    uint32_t getHAlign() const { return _align & kSkinHAlignMask; }
    void setAlign(uint32_t align) { _align = align; }
    void setVAlign(uint32_t align) { _align = replaceAlignBits(_align, kSkinVAlignMask, align); }
    void setHAlign(uint32_t align) { _align = replaceAlignBits(_align, kSkinHAlignMask, align); }

private:
    Point _pos;
    Point _size{kSkinFullSize, kSkinFullSize};
    uint32_t _align = kSkinVAlignTop | kSkinHAlignLeft;
};

constexpr Rect rectAt(int left, int top, Point size)
{
    return {left, top, left + size.x, top + size.y};
}
