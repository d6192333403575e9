#pragma once
#include <AL/al.h>
#include <AL/alc.h>
#include <AL/efx.h>

#include <span>

#include "Base/Types.h"
#include "Platform/PlatEax.h"

// OpenAL. The sound devices call the library itself; only where the sound goes is decided here.

// The user's device, or the one of that name, with a context that is current for all threads. Null, with a reason, when
// there is none.
ALCcontext* PlatAudioOpen(std::span<const ALCint> attributes, const char** error, const char* device = nullptr);
void PlatAudioClose(ALCcontext* context);  // null does nothing

// True when the current context's device is gone, pulled out for example. The context stays silent until it is opened
// anew, and whatever it is to play counts as played at once.
bool PlatAudioIsGone();
bool PlatAudioIsThere();  // one could be opened

// What the card behind the current context has of EAX: the level, 0 for none, and the calls that reach a property of a
// source, or of all with source 0. Errors come from alGetError.
struct PlatAudioEax {
    using Call = ALenum (*)(const PlatGuid* set, ALuint property, ALuint source, void* value, ALuint bytes);
    u32 level = 0;
    Call set = nullptr, get = nullptr;
};
PlatAudioEax PlatAudioGetEax();

// For tests: what is opened from now on plays only when it is asked for its samples. 0 is the real device again.
void PlatAudioSetLoopback(u32 samplesPerSecond);
void PlatAudioRender(std::span<f32> stereo);    // silence while nothing is open
void PlatAudioPullOut();                        // the device that is open
void PlatAudioSetEax(const PlatAudioEax& eax);  // that the card seems to have
