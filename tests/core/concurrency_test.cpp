/*
 * Runs the engine's locks and its task executor on real threads of the standard library. The
 * fixture puts a backend into the global threadingBackend, through which the engine code creates
 * its mutexes, conditions and threads. It takes the backend out again after each test, so nothing
 * may create such objects through it later.
 */
#include <gtest/gtest.h>

#include <condition_variable>
#include <mutex>
#include <thread>

#include "core/task_executor.h"
#include "support/recording_log.h"

namespace {

class StdMutex : public EngineMutex {
public:
    void lock() override { _mutex.lock(); }
    void unlock() override { _mutex.unlock(); }

private:
    std::mutex _mutex;
};

// Wakes its waiters now and then without a reason, as real conditions may.
class RestlessCondition : public EngineCondition {
public:
    void lock() override { _mutex.lock(); }
    void unlock() override { _mutex.unlock(); }
    // The caller must hold the lock: wait_for releases it while sleeping and takes it back before
    // returning. After 50 microseconds it returns even without a notify, so a caller has to check
    // its condition again in a loop.
    void wait() override { _condition.wait_for(_mutex, std::chrono::microseconds(50)); }
    void notify() override { _condition.notify_all(); }

private:
    std::mutex _mutex;
    // The _any variant can wait on the bare mutex, where std::condition_variable would demand a
    // std::unique_lock.
    std::condition_variable_any _condition;
};

class StdThread : public EngineThread {
public:
    explicit StdThread(ZRRunnable* body) : _body(body) {}
    void start() override
    {
        // The thread uses this object, which therefore has to stay alive until join() returns.
        // Destroying a std::thread that is still joinable would end the program.
        _thread = std::thread([this] { _body->run(); });
    }
    void join() override { _thread.join(); }

private:
    // Not owned, as nothing here deletes it.
    ZRRunnable* _body;
    std::thread _thread;
};

class StdBackend : public ThreadingBackend {
public:
    EngineMutex* createMutex() override
    {
        ++mutexes;
        return new StdMutex;
    }
    EngineCondition* createCondition() override { return new RestlessCondition; }
    EngineThread* createThread(ZRRunnable* body) override { return new StdThread(body); }
    int mutexes = 0;
};

class Concurrency : public testing::Test {
protected:
    Concurrency() { threadingBackend = &backend; }
    ~Concurrency() override { threadingBackend = nullptr; }
    StdBackend backend;
};

struct Task : ZRRunnable {
    explicit Task(std::function<void()> work) : work(std::move(work)) {}
    void run() override { work(); }
    std::function<void()> work;
};

} // namespace

TEST_F(Concurrency, MakesEachLockOnce)
{
    {
        RecordingLog log;
        // Undoes what the fixture has set, to see the setup without a provider.
        threadingBackend = nullptr;
        ZRSetupEngineConcurrency();
        EXPECT_TRUE(log.has("ERROR ZRSetupEngineConcurrency() : No concurrency provider is set"));
        EXPECT_EQ(nullptr, engineRefMutex);
        // The mutex is still null here, and the lock has to put up with that.
        const EngineMutexLock unlocked(engineRefMutex);
    }
    threadingBackend = &backend;
    ZRSetupEngineConcurrency();
    // A second setup must keep the existing locks, so the count stays at six.
    ZRSetupEngineConcurrency();
    EXPECT_EQ(6, backend.mutexes);
    for (EngineMutex** mutex : {&engineRefMutex, &fontInstanceMutex, &fontManagerMutex, &glyphCacheMutex,
                                &glyphRenderMutex, &spareEngineMutex}) {
        EXPECT_NE(nullptr, *mutex);
        // The locks are globals. Leaving null behind lets a later setup start afresh.
        delete std::exchange(*mutex, nullptr);
    }
}

TEST_F(Concurrency, TasksRunInTheirOrder)
{
    std::vector<int> done;
    std::mutex finished;
    finished.lock();
    ZRThreadExecutor executor;
    for (int i = 0; i < 100; ++i)
        executor.execute(std::make_unique<Task>([&done, i] { done.push_back(i); }));
    executor.execute(std::make_unique<Task>([&finished] { finished.unlock(); }));
    finished.lock();
    ASSERT_EQ(100u, done.size());
    EXPECT_TRUE(std::is_sorted(done.begin(), done.end()));
}

TEST_F(Concurrency, AStoppedExecutorRunsNothingMore)
{
    for (int i = 0; i < 200; ++i) { // stopping meets the worker in every state
        ZRThreadExecutor executor;
        executor.execute(std::make_unique<Task>([] {}));
        executor.stop();
        // If this task ran, FAIL would record a failure. Whether the first task still ran before
        // the stop is left open.
        executor.execute(std::make_unique<Task>([] { FAIL(); }));
    }
}
