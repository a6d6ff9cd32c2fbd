// Opens skins. A skin is a folder or a ZIP archive with "zrqskin.xml" and the pictures that it names.
// Failures give null and a line in the log.
#pragma once

#include "gui/skin/skin_container.h"

ZRSkinRef openSkin(const String32& path);

// A skin without files, from the text of its XML: builtInSkinXml, as a rule.
ZRSkinRef openDefaultSkin(const String8& xml);
