// The values that the settings menu offers, each with the label that it is shown under. A table is made when its menu
// is, in the language of that moment.
#pragma once

#include <initializer_list>
#include <vector>

#include "core/text/string_classes.h"

class ZRMenu;

struct ValueChoice {
    String32 label;
    String32 value;
};

using ValueTable = std::vector<ValueChoice>;
using ValueTableMaker = ValueTable (*)();

struct UntranslatedChoice {
    const char* label;
    const char* value;
};

ValueTable translatedTable(std::initializer_list<UntranslatedChoice> choices);
ValueTable numberTable(const std::vector<int>& numbers, const Char32* labelUnit = U"");

// One row for each choice, with ids from 0.
void fillMenuFromValueTable(ZRMenu& menu, const ValueTable& table);

namespace Values {

ValueTable onOff();

ValueTable fontWeight();
ValueTable antialiasing();
ValueTable hinting();
ValueTable fontGamma();
ValueTable tracking();

ValueTable lineSpacing();
ValueTable margins();
ValueTable spaceCondensing();
ValueTable spaceExpanding();
ValueTable scalingMode();
ValueTable maxZoom();

ValueTable statusLine();
ValueTable statusWeight();
ValueTable timeFormat();

ValueTable orientation();
ValueTable landscapePages();
ValueTable inverse();
ValueTable bookmarkHighlight();
ValueTable updateMode();
ValueTable standby();
ValueTable bufferDepth();

ValueTable rotate();
ValueTable turnAngle();
ValueTable tapZoneSize();
ValueTable frontLightSwipes();

} // namespace Values
