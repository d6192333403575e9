#pragma once
#include <mutex>
#include <shared_mutex>

// CCritSect may be entered again by the thread that holds it. CLock lets in many readers or one writer
// and is not re-entrant. CAutoLock holds a CCritSect for the length of a block.

class CCritSect {
public:
    void Enter() { m_mutex.lock(); }
    bool TryEnter() { return m_mutex.try_lock(); }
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
    void EnterRead() { m_mutex.lock_shared(); }
    void LeaveRead() { m_mutex.unlock_shared(); }
    void EnterWrite() { m_mutex.lock(); }
    void LeaveWrite() { m_mutex.unlock(); }

private:
    std::shared_mutex m_mutex;
};
