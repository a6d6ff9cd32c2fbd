/*
 * Defines the global lock pointers and fills them from the backend, which has to be set before the
 * setup runs.
 */
#include "core/concurrency.h"

#include "core/log.h"

constinit ThreadingBackend* threadingBackend = nullptr;

constinit EngineMutex* engineRefMutex = nullptr;
constinit EngineMutex* fontInstanceMutex = nullptr;
constinit EngineMutex* fontManagerMutex = nullptr;
constinit EngineMutex* glyphCacheMutex = nullptr;
constinit EngineMutex* glyphRenderMutex = nullptr;
constinit EngineMutex* spareEngineMutex = nullptr;

void ZRSetupEngineConcurrency()
{
    if (!threadingBackend) {
        ZRLog::writeError("ZRSetupEngineConcurrency() : No concurrency provider is set");
        return;
    }
    for (EngineMutex** mutex : {&engineRefMutex, &fontInstanceMutex, &fontManagerMutex, &glyphCacheMutex,
                                &glyphRenderMutex, &spareEngineMutex}) {
        // A repeated call keeps what exists: replacing a mutex would lose the old one and could
        // split its users between two locks.
        if (!*mutex)
            *mutex = threadingBackend->createMutex();
    }
}
