// Turns a bare process into a reader that shows one book.
#pragma once

// Finds fonts, settings, key maps and skin, makes the windows and opens the book. On failure nothing of it is left.
[[nodiscard]] bool InitDoc(const char* programPath, const char* bookPath);

// Closes every window, which saves the place, and releases all that InitDoc has made.
void releaseReader();
