// The pictures of the battery in the page header and in title bars.
#pragma once

#include "graphics/images/image_source.h"

// Ten of 36 x 19 pixels: charging, empty, then half a bar more in each up to the four of a full battery.
ImageSourceRefArray makeBatteryIcons();

constexpr size_t kEmptyBatteryIcon = 1;
