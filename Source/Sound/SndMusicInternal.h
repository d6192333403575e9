#pragma once
#include "Sound/SndInternal.h"

// Music: one piece at a time. A new piece makes the current one fade out and waits for its end; of several
// that wait, only the last is played.

using HMusic = THandle<struct HMusicTag>;  // closing it ends the piece

HMusic SndMusicPlay(const char16_t* fileName, const SndPlayInfo& info);
bool SndMusicIsPlaying(HMusic music);
void SndMusicSetVolume(HMusic music, f32 volume);
void SndMusicUpdateVolume(u32 type);  // when the volume of that type has changed
void SndMusicFadeOut(u32 ms);
void SndMusicStopAll();
void SndMusicFreeAll();
void SndMusicUpdate();

// What the music plug-in is asked for. It reads the record as it stands.
struct SndMusicRequest {
    i32 version = 1;
    i32 state = 0;
    i32 context = 0;
    i32 parameters[3] = {};
};
extern SndMusicRequest g_sndMusicRequest;
