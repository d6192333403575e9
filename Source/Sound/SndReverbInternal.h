#pragma once
#include "Sound/SndDeviceInternal.h"

// The echo around the listener, chosen by scripts, and what muffles the way from a sound to him.

void SndEnvironmentSetDefault(bool eaxOn);
void SndEnvironmentBlend(bool eaxOn);  // of the presets that playing scripts have chosen
void SndEnvironmentFreePresets();
void SndFadeDirectLevel(f32 scale, u32 ms);  // muffles all positional sounds

// What a positional sound remembers of the last look at the listener.
struct SndOcclusion {
    u32 nextTestMs = 0;
    f32 level = 1;   // that gets through
    f32 target = 1;  // of the level
    bool isTested = false;
};

const SndSourceEnvironment& SndGetDefaultSource();
void SndReverbBeginPass();  // once a frame, before the sounds
void SndReverbUpdateSource(SndOcclusion* occlusion, SndSourceEnvironment* source, i32 effects, const Coord3f& position);
