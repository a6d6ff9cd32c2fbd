// The battery indicator of page headers and status bars.
#pragma once

#include "core/basic_types.h"
#include "graphics/images/image_source.h"

class LVDrawBuf;
class LVFont;

// Centres an icon in the area: icon 0 while charging, else the one of icons 1 and up that suits the charge. With a font
// the charge is written on it; with fewer than two icons there is only that text.
void drawBatteryState(LVDrawBuf& buffer, const Rect& area, int percent, bool charging, const ImageSourceRefArray& icons,
                      LVFont* font);
