#pragma once
#include "Base/Coord.h"
#include "Base/Handle.h"
#include "Base/Types.h"

struct PlatWindow;

// How the rest of the program makes sound. Everything runs on the thread of the game loop.
//
//   HSound wind = SndPlayAt(u"Wind.amp", SND_FLAG_LOOPING | SND_FLAG_MOVING, position, 600);
//   SndSetPosition(wind, next);
//   SndStop(wind, 500);
//   HandleClose(wind);
//
// A sound without SND_FLAG_NO_HANDLE gives a handle that the caller closes: a looping sound ends with
// its last handle, any other plays on. File names may be paths or encoded names of archive files (Base/File.h).
// Volumes are linear, 0 to 1. All calls are harmless while sound is off.

using HSound = THandle<struct HSoundTag>;

// The lowest four bits of the flags are the sound's type, one for each of the user's volumes.
constexpr u32 SND_NUM_TYPES = 5;
constexpr u32 SND_TYPE_MASK = 0xF;
constexpr u32 SND_TYPE_BACKGROUND = 0;  // in the flags: the type that the sound's category names
constexpr u32 SND_TYPE_EFFECT = 1;
constexpr u32 SND_TYPE_UI = 2;
constexpr u32 SND_TYPE_MUSIC = 3;
constexpr u32 SND_TYPE_DIALOG = 4;

enum ESndFlag : u32 {
    SND_FLAG_LOOPING = 0x10,
    SND_FLAG_UNIQUE = 0x20,  // nothing happens while the same file plays
    SND_FLAG_NO_HANDLE = 0x40,
    SND_FLAG_3D = 0x400,
    SND_FLAG_MOVING = 0x800,  // SndSetPosition moves it
    SND_FLAG_RANGED = 0x1000,
    SND_FLAG_PRIORITY = 0x2000,
    SND_FLAG_FILTER = 0x10000,  // SndGetAmplitude tells how loud it is
};

// ---- Start-up ----
// The shell chooses a device, loads the two tables and starts sound; after each frame it calls SndUpdate.
enum ESndDevice : u32 {
    SND_DEVICE_DEFAULT = 0,
    SND_DEVICE_SMIX = 1,
    SND_DEVICE_DSOUND = 2,
    SND_DEVICE_MUTE = 3,  // keeps time, but is silent
    SND_DEVICE_NONE = 4,
    SND_DEVICE_OPENAL = 5,
};
void SndSetDeviceChoice(u32 choice);  // for the next start
u32 SndGetDeviceChoice();
void SndSetWindow(PlatWindow* window);  // that the device belongs to; for the next start
PlatWindow* SndGetWindow();
void SndLoadCategories(const char16_t* path);
bool SndLoadEnvironments(const char16_t* path);
void SndInit(u32 seed);  // of the sound scripts; 0: a random one. Failures are logged and leave sound off
void SndShutdown();
u32 SndUpdate();  // answers the time of the update, in ms
bool SndIsOff();

// ---- Sounds ----
HSound SndPlay(const char16_t* fileName, u32 flags);
HSound SndPlayAt(const char16_t* fileName, u32 flags, const Coord3f& position, f32 range);  // range 0: the default
void SndStop(HSound sound, u32 fadeMs);
void SndStopAll(u32 fadeMs);
void SndDetach(HSound sound);  // it plays on, out of the handle's reach
bool SndIsPlaying(HSound sound);
void SndSetVolume(HSound sound, f32 volume);
bool SndSetPosition(HSound sound, const Coord3f& position);  // false when the sound has ended
f32 SndGetAmplitude(HSound sound);
void SndSetSoundValue(HSound sound, u32 key, i32 value);  // for the sound's script, if it is one

// ---- The user's volumes and options ----
void SndSetTypeVolume(u32 type, f32 volume);
f32 SndGetTypeScale(u32 type);   // the volume that was set
i32 SndGetTypeVolume(u32 type);  // with fades and the master scale, in millibels
void SndFadeTypeScale(u32 type, f32 scale, u32 ms);
void SndSetMasterScale(f32 scale);
void SndSetQuality(u32 quality);  // 0 to 4
u32 SndGetQuality();
void SndSetForceStereo(bool on);  // this one and the next two restart the device
bool SndGetForceStereo();
void SndSetHardware3d(bool on);
bool SndGetHardware3d();
void SndSetUseOpenAL(bool on);
bool SndGetUseOpenAL();
void SndSetEax(bool on);
bool SndGetEax();
void SndSetGlobalFocus(bool on);  // sound goes on while the program is in the background
bool SndGetGlobalFocus();
void SndSetAppActive(bool active);
bool SndGetAppActive();
void SndResetOptions();

enum ESndSpeakerMode : u32 {
    SND_SPEAKER_STEREO = 0,  // or anything else
    SND_SPEAKER_QUAD = 1,
    SND_SPEAKER_SURROUND = 2,
    SND_SPEAKER_5_1 = 3,
    SND_SPEAKER_7_1 = 4,
};
u32 SndGetDeviceSpeakerMode();
u32 SndGetMusicPluginState();

// ---- The listener and the world ----
void SndSetListener(const Coord3f& position, const Coord3f& front);
// A sound gets quieter between minFactor and maxFactor times its range. The roll-off is 0 to 10.
void SndSet3dSettings(f32 rolloff, f32 minFactor, f32 maxFactor, f32 defaultRange);

// Whether something stands between two points, and at which fraction of the way. The map sets it while one
// is loaded, and null afterwards; without it nothing muffles a sound.
using SndLineOfSight = bool (*)(const Coord3f& from, const Coord3f& to, f32* fraction);
void SndSetLineOfSight(SndLineOfSight lineOfSight);

// ---- Values and calls that sound scripts share with the game ----
constexpr u32 SND_VALUE_ASIO = 0x30027BEA;  // these three choose how the mixing device plays
constexpr u32 SND_VALUE_WINMM = 0x30311CD0;
constexpr u32 SND_VALUE_FAST_BUFFERS = 0x636FFF0F;
i32 SndSetValue(u32 key, i32 value);
i32 SndGetValue(u32 key);
void SndSetMusicState(i32 state, i32 track);
i32 SndGetMusicState();
void SndSetMusicContext(i32 value);
using SndCallback = void (*)(void* arg);
void SndRegisterCallback(SndCallback callback, u32 key, void* arg);
void SndUnregisterCallback(u32 key);

enum ESndStat : u32 {
    SND_STAT_VOICES = 0,
    SND_STAT_STREAMS = 1,
    SND_STAT_SCRIPTS = 2,
    SND_STAT_CACHE_BYTES = 3,
    SND_STAT_DECODES = 4,
};
u32 SndGetStat(u32 which);
