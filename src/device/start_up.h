// Turns a bare process into a reader that shows one book.
#pragma once

#include "core/properties/properties.h"

// Finds fonts, settings, key maps and skin, makes the windows and opens the book. On failure nothing of it is left.
[[nodiscard]] bool InitDoc(const char* programPath, const char* bookPath);

// The file whose settings hold for the book. `defaults` becomes what holds where that says nothing.
String32 findSettingsFile(const String32& book, const PropsHandle& defaults);

// Closes every window, which saves the place, and releases all that InitDoc has made.
void releaseReader();
