#pragma once
#include <pthread.h>
#include <time.h>

#include "Platform/PlatThread.h"

// Waiting for a condition until a moment in time, by the clock that nobody sets.

class CPlatMutexHold {
public:
    explicit CPlatMutexHold(pthread_mutex_t& mutex) : m_mutex(mutex) { pthread_mutex_lock(&m_mutex); }
    ~CPlatMutexHold() { pthread_mutex_unlock(&m_mutex); }
    CPlatMutexHold(const CPlatMutexHold&) = delete;
    CPlatMutexHold& operator=(const CPlatMutexHold&) = delete;

private:
    pthread_mutex_t& m_mutex;
};

class CPlatDeadline {
public:
    explicit CPlatDeadline(u32 ms) : m_ms(ms) {
        if (!ms || ms == PLAT_FOREVER) return;
        clock_gettime(CLOCK_MONOTONIC, &m_time);
        m_time.tv_sec += ms / 1000;
        m_time.tv_nsec += ms % 1000 * 1'000'000;
        if (m_time.tv_nsec >= 1'000'000'000) {
            m_time.tv_nsec -= 1'000'000'000;
            ++m_time.tv_sec;
        }
    }
    // Waits for the next signal, which may come for nothing. False when the time has run out.
    bool Wait(pthread_cond_t& cond, pthread_mutex_t& mutex) const {
        if (!m_ms) return false;
        if (m_ms == PLAT_FOREVER) return pthread_cond_wait(&cond, &mutex) == 0;
        return pthread_cond_clockwait(&cond, &mutex, CLOCK_MONOTONIC, &m_time) == 0;
    }

private:
    u32 m_ms;
    timespec m_time{};
};
