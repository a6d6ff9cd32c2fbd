// What the program falls back on when no skin opens: two plain menus, and the pictures of their rows.
#pragma once

#include "core/text/string_classes.h"
#include "graphics/images/image_source.h"

extern const char* const builtInSkinXml; // for openDefaultSkin

// Every skin may name these pictures. Empty for any other name.
ImageSourceRef makeBuiltInSkinImage(const String32& name);
