#pragma once
#include <atomic>
#include <condition_variable>
#include <deque>
#include <memory>
#include <mutex>
#include <thread>

// Work that would hold up the world is done on a thread of its own, one job after the other. Whoever has started a job
// keeps it and looks whether it is done; one that nobody keeps any more when its turn comes is left out.

class CJob {
public:
    virtual ~CJob() = default;
    bool IsDone() const { return m_isDone; }

private:
    friend class CWorker;
    virtual void Do() = 0;  // on the worker's thread

    std::atomic<bool> m_isDone{false};
};

class CWorker {
public:
    void Start(const std::shared_ptr<CJob>& job);

private:
    void Run(const std::stop_token& stop);

    std::mutex m_lock;
    std::condition_variable_any m_hasJobs;
    std::deque<std::weak_ptr<CJob>> m_jobs;
    std::jthread m_thread{[this](const std::stop_token& stop) { Run(stop); }};
};
