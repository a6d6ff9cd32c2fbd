// The menus with which a reader overrides the look of thirteen kinds of text. Each value is one CSS declaration, stored
// under the prefix of the kind and the name of the property, like "styles.title.font-size"; an empty one overrides
// nothing.
#pragma once

#include "core/properties/properties.h"

class ZRMenu;

// Every menu that is made takes the next id, from the first on.
void addStyleMenus(ZRMenu& parent, const PropsHandle& settings, int firstId);
