#pragma once
#include "Base/Riff.h"
#include "Sound/SndInternal.h"

// Sound files may be small programs that pick and play other sound files, wait, and share values with the
// game. They run on the game loop, a little at a time.

using HSndScriptCode = THandle<struct HSndScriptCodeTag>;
using HSndScriptContext = THandle<struct HSndScriptContextTag>;

void SndScriptSeed(u32 seed);
HSndScriptCode SndScriptLoad(const char16_t* fileName, HRiff file);

// One run of a program. Closing it ends all that it plays.
HSndScriptContext SndScriptCreate(HSndScriptCode code, const Coord3f& position, f32 range, u32 flags);
u32 SndScriptRun(HSndScriptContext context);  // answers the ms until the next run, 0 when it has ended
void SndScriptStop(HSndScriptContext context, u32 fadeMs);
void SndScriptReset(HSndScriptContext context);  // it runs from its beginning again
void SndScriptSetPosition(HSndScriptContext context, const Coord3f& position);
void SndScriptSetVolume(HSndScriptContext context, f32 volume);
f32 SndScriptGetAmplitude(HSndScriptContext context);
void SndScriptSetValue(HSndScriptContext context, u32 key, i32 value);
u32 SndScriptGetEnvironment(HSndScriptContext context);           // the number of a reverb preset
bool SndScriptTakeEnvironmentChanged(HSndScriptContext context);  // and clears it
