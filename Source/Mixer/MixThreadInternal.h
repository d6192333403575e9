#pragma once
#include <atomic>

#include "Mixer/SmixInternal.h"

// The library's threads do one step again and again: each time that they are woken, or with a pause between the steps.

struct PlatThread;
struct ThreadRec;

namespace Smix {

class MixThread {
public:
    MixThread() = default;
    ~MixThread() { stop(); }
    MixThread(const MixThread&) = delete;
    MixThread& operator=(const MixThread&) = delete;

    using Step = void (*)(void* context);
    // Woken: it steps once for each wake(). Else it sleeps that long after every step.
    i32 start(const char16_t* name, Step step, void* context, EPlatPriority priority, bool isWoken, u32 sleepMs);
    void stop();  // returns when the last step has ended; not for the thread itself
    void wake();
    bool isRunning() const { return m_thread; }

private:
    static u32 run(ThreadRec* thread);
    PlatThread* m_thread = nullptr;
    std::atomic<bool> m_isEnding{false};
    CPlatSemaphore m_wake{0, 65535};
    Step m_step = nullptr;
    void* m_context = nullptr;
    EPlatPriority m_priority = PLAT_PRIORITY_NORMAL;
    bool m_isWoken = false;
    u32 m_sleepMs = 0;
};

}  // namespace Smix
