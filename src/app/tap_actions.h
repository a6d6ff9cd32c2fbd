// What a tap on the page does. The page is a grid of nine zones, numbered from 1 row by row; the settings name an
// action for a tap and one for a long tap in each.
#pragma once

#include <span>

#include "core/properties/properties.h"

struct TapAction {
    const Char8* name; // as the settings store it
    int command;
    int parameter;
};

// Row 0 is "NONE", with command 0.
extern const std::span<const TapAction> actionNameTable;

// Followed by the number of the zone, these are the keys of the settings.
constexpr Char8 kTapActionPrefix[] = "app.tapzone.action.tap.";
constexpr Char8 kLongTapActionPrefix[] = "app.tapzone.action.tap.long.";

int findTapZoneActionIndex(const String32& name); // the row; 0 for a name that is in none
String32 tapActionLabel(int index);               // what the settings menu calls that row

void getTapZoneAction(int zone, const PropsHandle& settings, bool isLong, int& command, int& parameter);
void setDefaultTapZoneActions(const PropsHandle& settings); // where the settings name none
