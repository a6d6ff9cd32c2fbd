// The engine's locks. A host that wants threads supplies a ThreadingBackend; without one every lock is null, taking it
// costs a test, and everything runs on the one thread of the application.
// The reader supplies none.
#pragma once

class ZRRunnable;

class EngineMutex {
public:
    virtual ~EngineMutex() = default;
    virtual void lock() = 0;
    virtual void unlock() = 0;
};

// A mutex whose holder can wait until another thread notifies it; waiting releases the lock meanwhile.
class EngineCondition : public EngineMutex {
public:
    virtual void wait() = 0;
    virtual void notify() = 0;
};

class EngineThread {
public:
    virtual ~EngineThread() = default;
    virtual void start() = 0;
    virtual void join() = 0;
};

class ThreadingBackend {
public:
    virtual ~ThreadingBackend() = default;
    virtual EngineMutex* createMutex() = 0;
    virtual EngineCondition* createCondition() = 0;
    virtual EngineThread* createThread(ZRRunnable* body) = 0;
};

// Null until a host sets it, before any work of the engine.
extern constinit ThreadingBackend* threadingBackend;

// Holds a mutex, which may be null, for a scope.
class EngineMutexLock {
public:
    explicit EngineMutexLock(EngineMutex* mutex) : _mutex(mutex)
    {
        if (_mutex)
            _mutex->lock();
    }
    ~EngineMutexLock()
    {
        if (_mutex)
            _mutex->unlock();
    }
    EngineMutexLock(const EngineMutexLock&) = delete;
    EngineMutexLock& operator=(const EngineMutexLock&) = delete;

private:
    EngineMutex* _mutex;
};

extern constinit EngineMutex* engineRefMutex;    // counts of font handles, the document's style and font tables
extern constinit EngineMutex* fontInstanceMutex; // measuring and drawing with one font
extern constinit EngineMutex* fontManagerMutex;  // the font manager's operations
extern constinit EngineMutex* glyphCacheMutex;   // the glyph cache, widths and bearings
extern constinit EngineMutex* glyphRenderMutex;  // rendering glyphs into the caches
extern constinit EngineMutex* spareEngineMutex;

// Makes the mutexes that are still null through the backend.
void ZRSetupEngineConcurrency();
