#pragma once
#include "Base/Coord.h"
#include "Base/Str.h"

// The mixing library: it plays many sounds at once and hands one mixed stream to an output. This is its door; nothing
// outside includes another header of the room. One thread at a time calls it; its own threads mix and read ahead.
//
//   SystemI* system = nullptr;
//   if (Smix::CreateSystem(&system) || Smix::InitSystem(system, 32, 0, nullptr)) return false;
//   Smix::CreateSoundExInfo info{.length = bytes, .channels = 1, .frequency = 44100, .format = Smix::FormatPcm16};
//   SoundI* sound = nullptr;
//   Smix::OpenSound(system, pcm, Smix::ModeOpenMemory | Smix::ModeOpenRaw | Smix::ModeSoftware, &info, &sound);
//   u32 channel = 0;
//   Smix::StartSound(system, Smix::CHANNEL_FREE, sound, false, &channel);
//   while (...) Smix::UpdateSystem(system);  // once a frame

namespace Smix {

class SystemI;
class SoundI;

// What every operation answers.
enum EResult : i32 {
    ResultOk = 0,
    ResultBadCommand = 2,
    ResultNoFreeChannel = 10,
    ResultChannelStolen = 11,  // the channel plays something else by now
    ResultComCreate = 12,
    ResultDspConnection = 14,
    ResultDspFormat = 15,
    ResultDspNotFound = 16,
    ResultTooManyInputs = 18,
    ResultFileBad = 19,
    ResultFileSeek = 20,
    ResultFileEof = 22,  // often no failure
    ResultFileNotFound = 23,
    ResultBadFormat = 25,
    ResultHttp = 26,  // the server refused, or sent us in circles
    ResultHttpAccess = 27,
    ResultHttpProxy = 28,
    ResultHttpServer = 29,
    ResultHttpTimeout = 30,
    ResultInitFailed = 31,
    ResultAlreadyInitialised = 32,
    ResultInternal = 33,
    ResultBadHandle = 36,
    ResultBadParam = 37,
    ResultBadSpeaker = 38,  // the speaker mode has no such speaker
    ResultBadLevel = 39,
    ResultNoMemory = 42,
    ResultMemoryCantPoint = 43,
    ResultNeeds3D = 47,
    ResultNeedsSoftware = 49,
    ResultNetConnect = 50,
    ResultNetSocket = 51,
    ResultNetUrl = 52,
    ResultNetWouldBlock = 53,
    ResultNotReady = 54,
    ResultOutputAllocated = 55,
    ResultOutputCreateBuffer = 56,
    ResultOutputDriverCall = 57,
    ResultOutputFormat = 59,
    ResultOutputInit = 60,
    ResultNoOutputHardware = 61,
    ResultPluginMissing = 66,
    ResultOutputNoDrivers = 67,
    ResultRecordStart = 68,
    ResultReverbInstance = 69,
    ResultSubsoundAllocated = 70,
    ResultSubsoundCantMove = 71,
    ResultSubsoundMode = 72,
    ResultUnsupported = 73,
    ResultTagNotFound = 74,
    ResultTooManyChannels = 75,
    ResultUninitialised = 77,
    ResultUnimplemented = 78,
};

enum EOutputType : i32 {
    OutputTypeAuto = 0,
    OutputTypeNoSound = 2,
    OutputTypeNoSoundNrt = 4,  // as fast as it can be mixed
    OutputTypeWavWriterNrt = 5,
    OutputTypeDirectSound = 6,
    OutputTypeWinMM = 7,
    OutputTypeOpenAL = 8,
    OutputTypeWasapi = 9,
    OutputTypeAsio = 10,
};

enum ESpeakerMode : i32 {
    SpeakerRaw = 0,
    SpeakerMono = 1,
    SpeakerStereo = 2,
    SpeakerQuad = 3,
    SpeakerSurround = 4,
    Speaker5Point1 = 5,
    Speaker7Point1 = 6,
    SpeakerMatrix = 7,  // surround, folded into two channels
};

enum EInitFlag : u32 {
    InitStreamFromUpdate = 0x1,
    InitRightHanded3D = 0x2,
    InitSoftwareDisable = 0x4,
    InitSoftwareOcclusion = 0x8,  // a low-pass on every software voice
    InitSoftwareHrtf = 0x10,      // the same, and it follows the angle to the listener
    InitReverbAfterEffects = 0x40,
    InitProfile = 0x20,
    InitVolumeVirtual = 0x80,
    InitExclusive = 0x100,  // WASAPI: the device plays for nobody else
    InitMixFromUpdate = 0x400000,
};

enum EMode : u32 {
    ModeLoopOff = 0x1,
    ModeLoopNormal = 0x2,
    ModeLoopBidi = 0x4,
    Mode2D = 0x8,
    Mode3D = 0x10,
    ModeHardware = 0x20,
    ModeSoftware = 0x40,
    ModeStream = 0x80,  // decoded while it plays
    ModeSample = 0x100,
    ModeCompressedSample = 0x200,
    ModeOpenUser = 0x400,    // no file: a callback makes the data
    ModeOpenMemory = 0x800,  // the name is a block of memory, which is copied
    ModeOpenRaw = 0x1000,    // PCM without a header
    ModeOpenOnly = 0x2000,
    ModeNonBlocking = 0x10000,
    ModeSingleInstance = 0x20000,
    ModeHeadRelative = 0x40000,
    ModeWorldRelative = 0x80000,
    ModeInverseRolloff = 0x100000,
    ModeLinearRolloff = 0x200000,
    ModeUnicodeName = 0x1000000,
    ModeIgnoreTags = 0x2000000,
    ModeCustomRolloff = 0x4000000,
    ModeNoName = 0x8000000,
    ModeMemoryPoint = 0x10000000,  // as ModeOpenMemory, but the block is used where it lies
    ModeIgnoreGeometry = 0x40000000,
    ModeVirtualFromStart = 0x80000000,  // it doesn't move on while nobody hears it
};

enum EFormat : i32 {
    FormatNone,
    FormatPcm8,
    FormatPcm16,
    FormatPcm24,
    FormatPcm32,
    FormatFloat,
    FormatBlock14,  // 8 bytes for 14 samples
    FormatBlock64,  // 36 for 64
    FormatBlock28,  // 16 for 28
    FormatStream9,
    FormatStream10,
};

enum ETimeUnit : u32 {
    UnitMs = 0x1,
    UnitPcm = 0x2,       // frames
    UnitPcmBytes = 0x4,  // of decoded data
    UnitRawBytes = 0x8,  // of the file
    // Of a sound that plays its sub-sounds in an order: within the current entry, and which one it is.
    UnitSentenceMs = 0x10000,
    UnitSentencePcm = 0x20000,
    UnitSentencePcmBytes = 0x40000,
    UnitSentence = 0x80000,
    UnitSentenceSubSound = 0x100000,
};

class SoundGroupI;

// What a file's name and contents don't tell. Null callbacks are not called; each answers an EResult.
struct CreateSoundExInfo {
    static constexpr u32 SIZE = 108;
    u32 size = SIZE;
    u32 length = 0;      // bytes; 0: all there are. Memory has no end of its own, so there it has to be given
    u32 fileOffset = 0;  // bytes
    i32 channels = 0;
    i32 frequency = 0;  // frames a second
    i32 format = FormatNone;
    u32 decodeBufferFrames = 0;  // of a stream; 0: by the system's setting
    i32 subSoundCount = 0;
    const i32* inclusion = nullptr;  // the sub-sounds to load; null: all
    i32 inclusionCount = 0;
    i32 (*pcmRead)(SoundI* sound, void* data, u32 bytes) = nullptr;
    i32 (*pcmSetPosition)(SoundI* sound, i32 subSound, u32 position, u32 unit) = nullptr;
    void (*nonBlocking)(SoundI* sound, i32 result) = nullptr;
    const char* key = nullptr;  // the data is scrambled with it
    i32 suggestedCodec = 0;     // an ECodecType that is tried alone
    void* userData = nullptr;
    i32 (*userOpen)(const char* name, bool isWide, u32* size, void** handle, void** userData) = nullptr;
    i32 (*userClose)(void* handle, void* userData) = nullptr;
    i32 (*userRead)(void* handle, void* data, u32 bytes, u32* done, void* userData) = nullptr;
    i32 (*userSeek)(void* handle, u32 position, void* userData) = nullptr;
    i32 speakerMap = 0;  // 1: every channel is a mono one; 2: left and right take turns
    SoundGroupI* initialSoundGroup = nullptr;
};

// ---- The system. The settings hold for the next InitSystem ----
i32 CreateSystem(SystemI** system);  // at most 15 at a time
i32 ReleaseSystem(SystemI* system);
i32 SelectOutput(SystemI* system, i32 outputType);
i32 CountDrivers(SystemI* system, i32* count);
i32 DescribeDriver(SystemI* system, i32 id, char* name, i32 nameLength, Guid* guid);
i32 QueryDriverCaps(SystemI* system, i32 id, u32* caps, i32* minRate, i32* maxRate, i32* speakerMode);
i32 GetSelectedDriver(SystemI* system, i32* driver);
i32 SetSoftwareChannelLimit(SystemI* system, i32 count);
i32 SetMixBufferSize(SystemI* system, u32 blockLength, i32 blockCount);  // frames
i32 SetSpeakerLayout(SystemI* system, i32 speakerMode);
i32 InitSystem(SystemI* system, i32 maxChannels, u32 initFlags, void* extraDriverData);
i32 UpdateSystem(SystemI* system);  // once a frame
i32 Set3DSettings(SystemI* system, f32 dopplerScale, f32 distanceFactor, f32 rolloffScale);
// Each vector may be null and then stays as it is.
i32 PlaceListener(SystemI* system, i32 listener, const Coord3f* position, const Coord3f* velocity,
                  const Coord3f* forward, const Coord3f* up);
i32 CountHardwareChannels(SystemI* system, i32* num2D, i32* num3D, i32* total);

// ---- Sounds ----
i32 OpenSound(SystemI* system, const void* nameOrData, u32 mode, const CreateSoundExInfo* info, SoundI** sound);
i32 FreeSound(SoundI* sound);  // stops the channels that play it
i32 LockSoundData(SoundI* sound, u32 offset, u32 length, void** p1, void** p2, u32* len1, u32* len2);
i32 UnlockSoundData(SoundI* sound, void* p1, void* p2, u32 len1, u32 len2);

// ---- Channels. A handle dies when its channel plays something else ----
constexpr i32 CHANNEL_FREE = -1;   // any
constexpr i32 CHANNEL_REUSE = -2;  // the one that *channel names
i32 StartSound(SystemI* system, i32 channelId, SoundI* sound, bool paused, u32* channel);
i32 GetChannel(SystemI* system, i32 index, u32* channel);  // whatever plays there
i32 StopChannel(u32 channel);
i32 PauseChannel(u32 channel, bool paused);
i32 SetChannelVolume(u32 channel, f32 volume);        // 0 to 1
i32 SetChannelFrequency(u32 channel, f32 frequency);  // frames a second
i32 SetChannelPan(u32 channel, f32 pan);              // -1 left, 1 right
i32 GetChannelPosition(u32 channel, u32* position, u32 unit);
i32 SetChannel3DAttributes(u32 channel, const Coord3f* position, const Coord3f* velocity);
i32 SetChannel3DMinMaxDistance(u32 channel, f32 min, f32 max);
i32 IsChannelPlaying(u32 channel, bool* playing);
i32 SetChannelLoopCount(u32 channel, i32 loopCount);  // -1: for ever

}  // namespace Smix
