// ZRIconSkin: one layer of a background, a picture or a fill. ZRIconList: the layers, drawn one over the other.
#pragma once

#include <vector>

#include "graphics/images/image_factory.h"
#include "gui/skin/skin_placement.h"

class LVDrawBuf;

class ZRIconSkin : public ZRSkinPlacement {
public:
    static constexpr Color32 kNoFill = 0xFF000000;

    void draw(LVDrawBuf& buffer, const Rect& rect) const;

    ImageSourceRef _image;
    Color32 _color = kNoFill; // counts without a picture only
    // With ImageStretch::Keep the picture keeps its own length on that axis and is aligned.
    ImageStretch _hTransform = ImageStretch::Split;
    ImageStretch _vTransform = ImageStretch::Split;
    Point _split{-1, -1}; // in pixels of the picture; outside it: its middle

private:
    Rect areaIn(const Rect& parent) const;
};

class ZRIconList {
public:
    void add(const LVRef<ZRIconSkin>& icon) { _list.push_back(icon); }
    int length() const { return int(_list.size()); }
    LVRef<ZRIconSkin> first() const { return _list.empty() ? LVRef<ZRIconSkin>() : _list.front(); }

    void draw(LVDrawBuf& buffer, const Rect& rect) const;

private:
    std::vector<LVRef<ZRIconSkin>> _list;
};

// Fills the rectangle with a picture whose edges keep their size: its middle row and column take up the rest. Nothing
// is drawn without a picture.
void drawSplitImage(LVDrawBuf& buffer, const ImageSourceRef& image, const Rect& rect);
