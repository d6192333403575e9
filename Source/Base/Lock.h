#pragma once
#include <atomic>
#include <mutex>

#include "Platform/PlatThread.h"

// CCritSect may be entered again by the thread that holds it. CLock lets in many readers or one writer
// and is not re-entrant; readers and writers take turns, so neither can keep the other out. CAutoLock
// holds a CCritSect for the length of a block. Static locks work before any constructor has run.

class CCritSect {
public:
    constexpr CCritSect() = default;
    void Enter() { m_mutex.lock(); }
    void Leave() { m_mutex.unlock(); }

private:
    std::recursive_mutex m_mutex;
};

class CAutoLock {
public:
    explicit CAutoLock(CCritSect& lock) : m_lock(lock) { m_lock.Enter(); }
    ~CAutoLock() { m_lock.Leave(); }
    CAutoLock(const CAutoLock&) = delete;
    CAutoLock& operator=(const CAutoLock&) = delete;

private:
    CCritSect& m_lock;
};

class CLock {
public:
    constexpr CLock() = default;
    ~CLock();
    CLock(const CLock&) = delete;
    CLock& operator=(const CLock&) = delete;

    void EnterRead();
    void LeaveRead();
    void EnterWrite();
    void LeaveWrite();

private:
    std::atomic<u32> m_status{0};  // bits 0-9 readers inside, 10-19 readers and 20-29 writers waiting, 31 writer inside
    CPlatSemaphore m_readers{0, 1024};
    CPlatEvent m_writer;
};
