/*
 * Runs queued jobs in order on the worker's thread until it is asked to stop.
 */
#include "Realm/Worker.h"

void CWorker::Start(const std::shared_ptr<CJob>& job) {
    const std::lock_guard lock(m_lock);
    m_jobs.push_back(job);
    m_hasJobs.notify_one();
}

void CWorker::Run(const std::stop_token& stop) {
    std::unique_lock lock(m_lock);
    while (m_hasJobs.wait(lock, stop, [this] { return !m_jobs.empty(); }) && !stop.stop_requested()) {
        // Holds the job while Do runs without the mutex, so that Start needn't wait for it.
        const std::shared_ptr<CJob> job = m_jobs.front().lock();
        m_jobs.pop_front();
        if (!job) continue;
        lock.unlock();
        job->Do();
        job->m_isDone = true;
        lock.lock();
    }
}
