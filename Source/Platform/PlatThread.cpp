#include "Platform/PlatThread.h"

#include <fcntl.h>
#include <sys/file.h>
#include <sys/resource.h>
#include <sys/stat.h>
#include <unistd.h>

#include <atomic>
#include <cstring>
#include <string>

#include "Platform/PlatBase.h"
#include "Platform/PlatFault.h"
#include "Platform/PlatFileInternal.h"
#include "Platform/PlatTime.h"
#include "Platform/PlatWaitInternal.h"

// ---- Events and semaphores ----

// Signals are sent with the mutex held: a waiter may destroy the object as soon as it holds the mutex.
CPlatEvent::~CPlatEvent() {
    pthread_cond_destroy(&m_cond);
    pthread_mutex_destroy(&m_mutex);
}

void CPlatEvent::Set() {
    CPlatMutexHold hold(m_mutex);
    m_isSet = true;
    if (m_manualReset)
        pthread_cond_broadcast(&m_cond);
    else
        pthread_cond_signal(&m_cond);
}

void CPlatEvent::Reset() {
    CPlatMutexHold hold(m_mutex);
    m_isSet = false;
}

bool CPlatEvent::Wait(u32 ms) {
    const CPlatDeadline deadline(ms);
    CPlatMutexHold hold(m_mutex);
    while (!m_isSet && deadline.Wait(m_cond, m_mutex)) {
    }
    const bool wasSet = m_isSet;
    if (!m_manualReset) m_isSet = false;
    return wasSet;
}

CPlatSemaphore::~CPlatSemaphore() {
    pthread_cond_destroy(&m_cond);
    pthread_mutex_destroy(&m_mutex);
}

bool CPlatSemaphore::Wait(u32 ms) {
    const CPlatDeadline deadline(ms);
    CPlatMutexHold hold(m_mutex);
    while (!m_count && deadline.Wait(m_cond, m_mutex)) {
    }
    if (!m_count) return false;
    --m_count;
    return true;
}

bool CPlatSemaphore::Release(u32 count) {
    CPlatMutexHold hold(m_mutex);
    if (count > m_maximum - m_count) return false;
    m_count += count;
    if (count == 1)
        pthread_cond_signal(&m_cond);
    else
        pthread_cond_broadcast(&m_cond);
    return true;
}

// ---- Threads ----

struct PlatThread {
    PlatThread(PlatThreadProc proc, void* argument) : proc(proc), argument(argument) {}

    PlatThreadProc proc;
    void* argument;
    char name[16] = {};
    pthread_t thread{};
    CPlatEvent gate;
    CPlatEvent ended{true};
    u32 exitCode = 0;
    bool isJoined = false;
    std::atomic<i32> id{0};
    std::atomic<u32> users{2};  // the thread itself and whoever holds the handle
};

static void ThreadRelease(PlatThread* thread) {
    if (thread->users.fetch_sub(1, std::memory_order_acq_rel) == 1) delete thread;
}

static void* ThreadEntry(void* argument) {
    PlatThread* thread = static_cast<PlatThread*>(argument);
    pthread_setname_np(pthread_self(), thread->name);
    PlatFaultThreadStart();
    thread->id = gettid();
    thread->gate.Wait();
    thread->exitCode = thread->proc(thread->argument);
    thread->ended.Set();
    ThreadRelease(thread);
    return nullptr;
}

PlatThread* PlatThreadCreate(PlatThreadProc proc, void* argument, const char* name) {
    PlatThread* thread = new PlatThread(proc, argument);
    std::strncpy(thread->name, name, sizeof thread->name - 1);
    if (pthread_create(&thread->thread, nullptr, ThreadEntry, thread)) {
        PlatSetLastError(PLAT_ERROR_NO_RESOURCES);
        delete thread;
        return nullptr;
    }
    return thread;
}

void PlatThreadResume(PlatThread* thread) {
    thread->gate.Set();
}

bool PlatThreadWait(PlatThread* thread, u32 ms) {
    if (!thread->ended.Wait(ms)) return false;
    if (!thread->isJoined) {
        pthread_join(thread->thread, nullptr);
        thread->isJoined = true;
    }
    return true;
}

u32 PlatThreadGetExitCode(PlatThread* thread) {
    return thread->exitCode;
}

i32 PlatThreadGetId(PlatThread* thread) {
    return thread->id;
}

bool PlatThreadIsCurrent(PlatThread* thread) {
    return pthread_equal(thread->thread, pthread_self());
}

void PlatThreadClose(PlatThread* thread) {
    if (!thread->isJoined) pthread_detach(thread->thread);
    ThreadRelease(thread);
}

void PlatThreadSetPriority(EPlatPriority priority) {
    sched_param param{};
    if (priority == PLAT_PRIORITY_REALTIME) {
        param.sched_priority = sched_get_priority_min(SCHED_RR);
        if (!pthread_setschedparam(pthread_self(), SCHED_RR, &param)) return;
    } else {
        pthread_setschedparam(pthread_self(), SCHED_OTHER, &param);
    }
    setpriority(PRIO_PROCESS, static_cast<id_t>(gettid()), priority == PLAT_PRIORITY_NORMAL ? 0 : -10);
}

// ---- Named mutexes ----

// The lock of an open file ends with its process. The file's first byte is 1 while the mutex is held, which
// tells the next holder how the last one ended. The files stay behind: removing one would part two programs
// that are just opening it.
struct PlatNamedMutex {
    int file;
    bool isHeld;
};

static std::string MutexPath(const char* name) {
    std::string path = PlatSharedFolder() + '/';
    for (const char* c = name; *c; ++c)
        path += *c == '/' ? '_' : *c;
    return path + ".lock";
}

static EPlatMutexWait MutexTry(PlatNamedMutex* mutex) {
    if (flock(mutex->file, LOCK_EX | LOCK_NB)) return PLAT_MUTEX_TIMED_OUT;
    char state = 0;
    const bool abandoned = pread(mutex->file, &state, 1, 0) == 1 && state == 1;
    mutex->isHeld = true;
    state = 1;
    pwrite(mutex->file, &state, 1, 0);
    return abandoned ? PLAT_MUTEX_ABANDONED : PLAT_MUTEX_ACQUIRED;
}

PlatNamedMutex* PlatMutexCreate(const char* name, bool* exists) {
    const int file = open(MutexPath(name).c_str(), O_RDWR | O_CREAT | O_CLOEXEC | O_NOFOLLOW, 0600);
    if (file < 0) return nullptr;
    struct stat status;
    if (fstat(file, &status) || status.st_uid != getuid() || !S_ISREG(status.st_mode)) {  // another user's trap
        close(file);
        return nullptr;
    }
    PlatNamedMutex* mutex = new PlatNamedMutex{file, false};
    *exists = MutexTry(mutex) == PLAT_MUTEX_TIMED_OUT;
    return mutex;
}

EPlatMutexWait PlatMutexWait(PlatNamedMutex* mutex, u32 ms) {
    constexpr u32 STEP_MS = 10;
    for (u32 waited = 0;; waited += STEP_MS) {
        const EPlatMutexWait result = MutexTry(mutex);
        if (result != PLAT_MUTEX_TIMED_OUT || (ms != PLAT_FOREVER && waited >= ms)) return result;
        PlatSleep(STEP_MS);
    }
}

bool PlatMutexRelease(PlatNamedMutex* mutex) {
    if (!mutex->isHeld) return false;
    mutex->isHeld = false;
    const char state = 0;
    pwrite(mutex->file, &state, 1, 0);
    return flock(mutex->file, LOCK_UN) == 0;
}

void PlatMutexClose(PlatNamedMutex* mutex) {
    PlatMutexRelease(mutex);
    close(mutex->file);
    delete mutex;
}
