// What a Windows language id (LCID) says of a text: its language and the code page it is most likely written in.
// Asked by the importers of formats that name their language this way (CHM, RTF).
#pragma once

#include "core/basic_types.h"

int langIdToCodePage(int lcid);              // 1251 for an unknown id
const Char8* langIdToLanguageCode(int lcid); // "en", "de" ...; null for an unknown id
