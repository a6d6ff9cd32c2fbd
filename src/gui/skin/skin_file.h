// Opens skins. A skin is a folder or a ZIP archive with "zrqskin.xml" and the pictures that it names.
// Failures give null and a line in the log.
#pragma once

#include "gui/skin/skin_container.h"

// The skin may name the width of the panel that its sizes and pictures are for, <ZRQSkin panel-width="1072">: on a
// narrower one they shrink alike. The width is that of the panel upright; 0 leaves everything as the skin has it.
ZRSkinRef openSkin(const String32& path, int panelWidth = 0);

// A skin without files, from the text of its XML: builtInSkinXml, as a rule.
ZRSkinRef openDefaultSkin(const String8& xml);
