#pragma once
#include <pthread.h>

#include "Base/Types.h"

// Threads, and what they wait for. Times are in milliseconds. Every object may be a static one: none
// needs a constructor to have run. The engine starts its threads through Base/Thread.h, which names and
// lists them.

constexpr u32 PLAT_FOREVER = 0xFFFFFFFF;

// An automatic event lets one waiter go and is then clear again; it stays set while nobody waits.
class CPlatEvent {
public:
    constexpr explicit CPlatEvent(bool manualReset = false) : m_manualReset(manualReset) {}
    ~CPlatEvent();
    CPlatEvent(const CPlatEvent&) = delete;
    CPlatEvent& operator=(const CPlatEvent&) = delete;

    void Set();
    void Reset();
    bool Wait(u32 ms = PLAT_FOREVER);  // false when the time ran out

private:
    pthread_mutex_t m_mutex = PTHREAD_MUTEX_INITIALIZER;
    pthread_cond_t m_cond = PTHREAD_COND_INITIALIZER;
    bool m_manualReset;
    bool m_isSet = false;
};

class CPlatSemaphore {
public:
    constexpr CPlatSemaphore(u32 count, u32 maximum) : m_count(count), m_maximum(maximum) {}
    ~CPlatSemaphore();
    CPlatSemaphore(const CPlatSemaphore&) = delete;
    CPlatSemaphore& operator=(const CPlatSemaphore&) = delete;

    bool Wait(u32 ms = PLAT_FOREVER);  // false when the time ran out
    bool Release(u32 count = 1);       // false, and nothing changes, beyond the maximum

private:
    pthread_mutex_t m_mutex = PTHREAD_MUTEX_INITIALIZER;
    pthread_cond_t m_cond = PTHREAD_COND_INITIALIZER;
    u32 m_count;
    u32 m_maximum;
};

// ---- Threads ----
struct PlatThread;
using PlatThreadProc = u32 (*)(void* argument);  // answers the exit code

// Null when the system refuses. The thread waits for PlatThreadResume before it runs the procedure. Of
// the name 15 characters are kept.
PlatThread* PlatThreadCreate(PlatThreadProc proc, void* argument, const char* name);
void PlatThreadResume(PlatThread* thread);
bool PlatThreadWait(PlatThread* thread, u32 ms = PLAT_FOREVER);  // false when the time ran out
u32 PlatThreadGetExitCode(PlatThread* thread);                   // once it has ended
i32 PlatThreadGetId(PlatThread* thread);                         // the kernel's number; 0 before it runs
bool PlatThreadIsCurrent(PlatThread* thread);                    // the calling thread's own
void PlatThreadClose(PlatThread* thread);                        // a thread that still runs goes on

// For the calling thread. A wish: players' systems often refuse it, and nothing depends on it.
enum EPlatPriority : u32 { PLAT_PRIORITY_NORMAL, PLAT_PRIORITY_HIGH, PLAT_PRIORITY_REALTIME };
void PlatThreadSetPriority(EPlatPriority priority);

// ---- Named mutexes ----
// Shared by all programs of this user, and freed when their holder ends.
struct PlatNamedMutex;
enum EPlatMutexWait : u32 {
    PLAT_MUTEX_ACQUIRED,
    PLAT_MUTEX_ABANDONED,  // acquired, and the last holder ended without releasing it
    PLAT_MUTEX_TIMED_OUT,
};
// Holds the mutex from the start unless another holds it (`exists`). Null when it can't be made.
PlatNamedMutex* PlatMutexCreate(const char* name, bool* exists);
EPlatMutexWait PlatMutexWait(PlatNamedMutex* mutex, u32 ms);
bool PlatMutexRelease(PlatNamedMutex* mutex);  // false when this program doesn't hold it
void PlatMutexClose(PlatNamedMutex* mutex);    // releases it first
