// Tasks run one after another on a worker thread of the host's making. The reader has no threads, and calls none
// of this.
#pragma once

#include <deque>
#include <memory>

#include "core/concurrency.h"

class ZRRunnable {
public:
    virtual ~ZRRunnable() = default;
    virtual void run() = 0;
};

class ZRExecutor {
public:
    virtual ~ZRExecutor() = default;
    virtual void execute(std::unique_ptr<ZRRunnable> task) = 0;
};

class ZRThreadExecutor : public ZRRunnable, public ZRExecutor {
public:
    ZRThreadExecutor(); // needs a threading backend
    ~ZRThreadExecutor() override;

    // A stopped executor refuses the task, with a line in the log.
    void execute(std::unique_ptr<ZRRunnable> task) override;
    // Drops the tasks that still wait and returns when the running one has ended.
    void stop();

private:
    void run() override; // the body of the worker thread
    std::unique_ptr<ZRRunnable> nextTask();

    bool _stopped = false;
    std::unique_ptr<EngineCondition> _condition;
    std::unique_ptr<EngineThread> _thread;
    std::deque<std::unique_ptr<ZRRunnable>> _tasks;
};
