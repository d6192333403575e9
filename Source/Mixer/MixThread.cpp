/*
 * Runs one step function on a thread of its own until stop() sets the ending flag and releases the
 * semaphore, which serves both as the wake signal and as a sleep that can be cut short.
 */
#include "Base/Thread.h"
#include "Mixer/MixThreadInternal.h"

namespace Smix {

i32 MixThread::start(const char16_t* name, Step step, void* context, EPlatPriority priority, bool isWoken,
                     u32 sleepMs) {
    ASSERT(!m_thread);
    m_step = step;
    m_context = context;
    m_priority = priority;
    m_isWoken = isWoken;
    m_sleepMs = sleepMs;
    m_isEnding = false;
    // Releases left over from an earlier run are drained, or the new thread would take extra steps
    // or skip a sleep for them.
    while (m_wake.Wait(0)) {
    }
    m_thread = ThreadCreate(run, this, name);
    return ResultOk;
}

void MixThread::stop() {
    if (!m_thread) return;
    m_isEnding = true;
    m_wake.Release();
    ThreadWaitAndClose(m_thread);
    m_thread = nullptr;
}

void MixThread::wake() {
    if (m_isWoken) m_wake.Release();
}

u32 MixThread::run(ThreadRec* thread) {
    auto* self = static_cast<MixThread*>(thread->m_param);
    PlatThreadSetPriority(self->m_priority);
    while (!self->m_isEnding) {
        if (self->m_isWoken) self->m_wake.Wait();
        if (self->m_isEnding) break;
        self->m_step(self->m_context);
        if (self->m_sleepMs) self->m_wake.Wait(self->m_sleepMs);  // stop() ends the sleep
    }
    return 0;
}

}  // namespace Smix
