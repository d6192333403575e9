#pragma once
#include "Base/File.h"
#include "Sound/SndDeviceInternal.h"

class CSndFilter;

// Decoding, filling the rings of streams and fading out stopped voices happen on a thread of their own. The
// game loop makes tasks, polls them, and does everything else with them.

using HDecodeTask = THandle<struct HDecodeTaskTag>;

bool SndThreadStart();
void SndThreadStop();          // and drops all tasks
void SndThreadHousekeeping();  // drops the finished ones
u32 SndGetDecodesInFlight();   // whole sounds, not streams

// Whether a sound file is decoded while it plays, and not all at once before.
bool SndIsStreamed(std::span<const u8> data, u32 flags);
// With SND_FLAG_STREAMING a stream, else the whole sound. The task keeps the file's data for as long as it
// needs it. The filter may be null.
HDecodeTask SndDecodeCreate(HFile file, u32 flags, CSndFilter* filter);
HDecodeTask SndDecodeCreatePlugin(u32 pluginStream);
void SndFadeOut(SndDeviceSound* sound, u32 ms, i32 volume);  // from that volume, in millibels

struct SndDecodeResult {
    SndDeviceSound* sound = nullptr;  // null when nothing could be decoded. The caller releases it
    u32 bytes = 0;                    // of the sound, or of the stream's ring
    SndWaveFormat format;
};
// True when finished. The handle is then closed, but for a stream's, which goes on as long as its handle.
bool SndDecodePoll(HDecodeTask* task, SndDecodeResult* result);
// Ends the task; the call comes when it is gone, at once if it is already.
void SndDecodeSetCompletion(HDecodeTask task, void (*callback)(void* arg), void* arg);
