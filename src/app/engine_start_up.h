// The engine's process-wide objects: made before the first window, released after the last.
#pragma once

#include "core/text/string_list.h"

// Makes the font manager and registers the fonts of the folders, to which it adds "fonts" beside the program.
// False when there is no font at all.
[[nodiscard]] bool InitZREngine(const char* programPath, String32List& fontDirs, const String32& metadataCachePath);
void shutdownZREngine(); // nothing is logged afterwards

// Appends the files of the folders, not of their sub-folders, that end in one of the lower-case extensions, whatever
// their case. True when there is one.
bool findFontFiles(const String32List& dirs, const String32List& extensions, String32List& found, bool withPath);
