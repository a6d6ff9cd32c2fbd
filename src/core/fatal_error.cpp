/*
 * Ends the process on a fatal error, after deleting one registered file. The path and the handler
 * are static state without a lock.
 */
#include "core/fatal_error.h"

#include <cstdio>
#include <cstdlib>
#include <cstring>

#include <unistd.h>

namespace {

constexpr size_t kCleanupPathSize = 2048;

// A plain buffer: it is read in signal handlers, where nothing may be allocated.
char cleanupPath[kCleanupPathSize];
FatalHandler fatalHandler = defaultFatalHandler;

} // namespace

void raiseFatalError(int code, const char* message)
{
    removeFatalCleanupFile();
    fatalHandler(code, message);
}

void defaultFatalHandler(int code, const char* message)
{
    fprintf(stderr, "FATAL ERROR #%d: %s\n", code, message);
    _exit(code);
}

void setFatalHandler(FatalHandler handler)
{
    // Null restores the default, so the pointer can be called without a test.
    fatalHandler = handler ? handler : defaultFatalHandler;
}

bool setFatalCleanupFile(const char* utf8Path)
{
    cleanupPath[0] = 0;
    const size_t length = utf8Path ? strlen(utf8Path) : 0;
    if (length >= kCleanupPathSize)
        return false;
    if (length)
        memcpy(cleanupPath, utf8Path, length + 1);
    return true;
}

void removeFatalCleanupFile()
{
    if (cleanupPath[0])
        unlink(cleanupPath);
}

void* reallocateOrFail(void* block, size_t bytes)
{
    void* grown = realloc(block, bytes);
    // Null for zero bytes is no failure. On a real one realloc leaves the old block allocated, so
    // it is freed here.
    if (!grown && bytes) {
        free(block);
        raiseFatalError(-2, "realloc failed");
    }
    return grown;
}
