#include "Base/Instance.h"

#include "Base/Log.h"
#include "Platform/PlatBase.h"
#include "Platform/PlatThread.h"
#include "Platform/PlatWindowFind.h"

static PlatNamedMutex* volatile s_mutex;  // held until the program ends, and never read

u32 OsAcquireInstanceMutex(const char16_t* title, bool* timedOut) {
    constexpr u32 WAIT_MS = 60000;
    constexpr u32 STEP_MS = 250;
    constexpr u32 DYING_MS = 2000;  // for so long a copy that was killed may still have its window
    *timedOut = false;
    const std::string name = "HQ-Mutex-Window-" + PlatToUtf8(title);
    bool exists;
    PlatNamedMutex* mutex = PlatMutexCreate(name.c_str(), &exists);
    if (!mutex) {
        LogMsg(LOG_ERROR, "CreateMutexA() failed for '%s'", title);
        *timedOut = true;
        return INSTANCE_OTHER;
    }
    if (!exists) {
        s_mutex = mutex;
        return INSTANCE_FIRST;
    }
    for (u32 waited = 0; waited < WAIT_MS; waited += STEP_MS) {
        const bool hasWindow = PlatWindowActivate(u"Halcyra", title);
        if (PlatMutexWait(mutex, hasWindow ? DYING_MS : STEP_MS) != PLAT_MUTEX_TIMED_OUT) {
            s_mutex = mutex;  // the other copy has ended
            return INSTANCE_FIRST;
        }
        if (!hasWindow) continue;
        PlatMutexClose(mutex);
        return INSTANCE_OTHER;
    }
    PlatMutexClose(mutex);
    *timedOut = true;
    return INSTANCE_OTHER;
}
