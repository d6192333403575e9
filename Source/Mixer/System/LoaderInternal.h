#pragma once
#include <atomic>
#include <deque>
#include <memory>
#include <string>

#include "Mixer/MixThreadInternal.h"
#include "Mixer/SmixInternal.h"

// Opens sounds on a thread of its own, one after the other, for callers that can't wait.

namespace Smix {

class SystemI;

struct LoaderRequest {
    SoundI* sound = nullptr;
    std::string name;            // or two bytes for each character
    const void* data = nullptr;  // in place of a name
    TBuffer<u8> memory;
    u32 mode = 0;
    CreateSoundExInfo info;
    bool hasInfo = false;
    std::atomic<i32> result{ResultOk};
};

class AsyncLoader {
public:
    explicit AsyncLoader(SystemI& system) : m_system(system) {}
    i32 add(std::shared_ptr<LoaderRequest> request);  // the first one starts the thread
    void shutdown();                                  // what waits has failed then

private:
    static void step(void* loader);
    SystemI& m_system;
    MixThread m_thread;
    CCritSect m_lock;
    std::deque<std::shared_ptr<LoaderRequest>> m_requests;
};

}  // namespace Smix
