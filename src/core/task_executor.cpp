/*
 * Runs queued tasks one at a time, in the order they came, on a single worker thread. Callers
 * append under the lock of _condition and wake the worker, which sleeps in nextTask().
 */
#include "core/task_executor.h"

#include "core/log.h"

ZRThreadExecutor::ZRThreadExecutor()
    : _condition(threadingBackend->createCondition()), _thread(threadingBackend->createThread(this))
{
    // Not started earlier: run() may touch _tasks at once, and that member is constructed last.
    _thread->start();
}

ZRThreadExecutor::~ZRThreadExecutor()
{
    if (!_stopped)
        stop();
}

void ZRThreadExecutor::execute(std::unique_ptr<ZRRunnable> task)
{
    const EngineMutexLock lock(_condition.get());
    if (_stopped) {
        ZRLog::writeError("Ignoring new task since executor is stopped");
        return;
    }
    _tasks.push_back(std::move(task));
    _condition->notify();
}

void ZRThreadExecutor::stop()
{
    {
        const EngineMutexLock lock(_condition.get());
        _stopped = true;
        _tasks.clear();
        _condition->notify();
    }
    // Outside the lock, because the worker needs it in nextTask() to see _stopped; held here, it
    // would leave both waiting.
    _thread->join();
}

void ZRThreadExecutor::run()
{
    ZRLog::writeTrace("Starting thread executor");
    while (std::unique_ptr<ZRRunnable> task = nextTask())
        task->run();
    ZRLog::writeTrace("Exiting thread executor");
}

// Waits for a task; null when the executor has stopped.
std::unique_ptr<ZRRunnable> ZRThreadExecutor::nextTask()
{
    const EngineMutexLock lock(_condition.get());
    while (_tasks.empty() && !_stopped)
        _condition->wait();
    if (_stopped)
        return nullptr;
    std::unique_ptr<ZRRunnable> task = std::move(_tasks.front());
    _tasks.pop_front();
    return task;
}
