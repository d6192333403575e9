/*
 * Opens sounds in the background: add queues a request and wakes the worker thread, whose step
 * takes the oldest one, opens it and reports the outcome through the request, the sound and the
 * callback.
 */
#include "Mixer/System/LoaderInternal.h"

#include "Mixer/System/SystemInternal.h"

namespace Smix {

i32 AsyncLoader::add(std::shared_ptr<LoaderRequest> request) {
    if (!m_thread.isRunning()) {
        SMIX_TRY(m_thread.start(u"SMIX thread for SMIX_NONBLOCKING", step, this, PLAT_PRIORITY_HIGH, true, 0));
    }
    m_lock.Enter();
    m_requests.push_back(std::move(request));
    m_lock.Leave();
    m_thread.wake();
    return ResultOk;
}

void AsyncLoader::shutdown() {
    // The thread stops before the queue is emptied, as the loop below takes no lock.
    m_thread.stop();
    for (const auto& request : m_requests) {
        request->result = ResultUninitialised;
        request->sound->m_openState = OpenFailed;
    }
    m_requests.clear();
}

void AsyncLoader::step(void* loader) {
    AsyncLoader& self = *static_cast<AsyncLoader*>(loader);
    std::shared_ptr<LoaderRequest> request;
    // The lock covers only the queue, so add needn't wait while a sound is being opened. A wake
    // with nothing queued just returns.
    self.m_lock.Enter();
    if (!self.m_requests.empty()) {
        request = self.m_requests.front();
        self.m_requests.pop_front();
    }
    self.m_lock.Leave();
    if (!request) return;

    SoundI* sound = request->sound;
    const CreateSoundExInfo* info = request->hasInfo ? &request->info : nullptr;
    const i32 result = self.m_system.createSoundInternal(request->data ? request->data : request->name.c_str(),
                                                         request->mode, info, sound, &sound);
    request->memory.release();
    // Result and user data are in place before the open state changes and the callback runs, so
    // both can be read from there.
    request->result = result;
    if (info) sound->m_userData = info->userData;
    sound->m_isBusy = true;  // so that it outlives the callback
    sound->m_openState = result ? OpenFailed : OpenReady;
    if (info && info->nonBlocking) info->nonBlocking(sound, result);
    sound->m_isBusy = false;
}

}  // namespace Smix
