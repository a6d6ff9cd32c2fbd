// The one way out of conditions the engine cannot continue from: memory that cannot grow, an index outside its array,
// a broken internal state. Deletes the registered clean-up file (a half-written cache), then ends the process.
#pragma once

#include <cstddef>

using FatalHandler = void (*)(int code, const char* message);

// The handler normally ends the process, but a test's may return: callers leave their function at once.
void raiseFatalError(int code, const char* message);

// Prints the error and ends the process with the code, without running destructors: they could write the very file that
// was just deleted.
void defaultFatalHandler(int code, const char* message);

void setFatalHandler(FatalHandler handler);

// Registers the file to delete on a fatal error or signal; null or empty clears the registration. False when the path
// is too long to be kept whole: nothing is registered then, since a cut path would name another file.
bool setFatalCleanupFile(const char* utf8Path);

// Deletes the registered file, if any. Safe in a signal handler.
void removeFatalCleanupFile();

// realloc that never gives null: when memory runs out the old block is freed and the process ends.
void* reallocateOrFail(void* block, size_t bytes);
