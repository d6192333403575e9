#pragma once
#include "Platform/PlatAudio.h"
#include "Sound/SndDeviceInternal.h"

// Reverb by OpenAL's effects: one slot for the listener's environment, and for each source how much of it
// gets through directly and into the slot.

class COpenALReverb {
public:
    bool Bind(ALCdevice* device);  // false, with a log line, when the library has no effects
    void Release();                // before the context goes
    bool IsBound() const { return m_slot; }
    void SetEnvironment(const SndEnvironment& environment);
    void SetSource(ALuint source, const SndSourceEnvironment& environment);

private:
    ALuint m_effect = 0;
    ALuint m_slot = 0;
    ALuint m_filter = 0;  // its values are copied where it is used
};
