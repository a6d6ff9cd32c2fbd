// ZRScrollSkin: the parts that windows compose their paging bar of, each of which may be missing, and the gauge.
#pragma once

#include "gui/skin/button_skin.h"

class ZRScrollSkin : public ZRRectSkin {
public:
    enum class Location { Title = 0, Status = 1 }; // the area that the bar shares

    // Fills from the left, or from the top when the rectangle is taller than wide.
    void drawGauge(LVDrawBuf& buffer, const Rect& rect, int percent) const;

    ZRButtonSkinRef _upButton;
    ZRButtonSkinRef _downButton;
    ZRButtonSkinRef _leftButton;
    ZRButtonSkinRef _rightButton;
    ImageSourceRef _hFrameImage;
    ImageSourceRef _hSliderImage;
    ImageSourceRef _vFrameImage;
    ImageSourceRef _vSliderImage;
    ZRRectSkinRef _bottomTabSkin;
    ZRRectSkinRef _bottomActiveTabSkin;
    ZRRectSkinRef _bottomPageBoundSkin;
    bool _autohide = false; // no bar while there is only one page
    bool _showPageNumbers = true;
    Location _location = Location::Status;
};

using ZRScrollSkinRef = LVCountedRef<ZRScrollSkin>;
