#include "Sound/SndMain.h"

#include <algorithm>
#include <atomic>
#include <unordered_map>

#include "Base/ExeTime.h"
#include "Base/Log.h"
#include "Base/OsSystem.h"
#include "Base/Time.h"
#include "Platform/PlatAudio.h"
#include "Platform/PlatDsound.h"
#include "Sound/SndCacheInternal.h"
#include "Sound/SndMusicInternal.h"

constexpr u32 SOUND_KEY = HANDLE_KEY("asnd");
constexpr u32 QUALITIES = 5;
constexpr u32 DEFAULT_QUALITY = 2;
constexpr u32 MIN_HARDWARE_VOICES = 28;
constexpr u32 MAX_ELAPSED_MS = 200;  // so that a stall doesn't skip a fade
constexpr u32 CONNECTION_MS = 2000;  // between two looks whether the device is still there
constexpr f32 DEFAULT_TYPE_VOLUME = 0.8f;
constexpr Coord3f DEFAULT_FRONT{0, 1, 0};
constexpr u32 VALUE_STARTED = 0x30001F5E;

// Flags that only scripts and the engine set.
constexpr u32 NOT_ALLOWED = 0xF0001F80;
constexpr u32 NOT_ALLOWED_AT = 0xF0000380;

namespace {
struct SndQualityPreset {
    u32 decodeLimit;
    u32 fadePeriodMs;
    u32 listenerMs;          // between two looks at the listener
    u32 hardwareListenerMs;  // the same where the device has voices of its own
    u32 decodeStepsPerRun;
    f32 moveThresholdSq;
    f32 turnCosine;
    u32 maxVoices;
};

template <class T>
struct KeyValue : THashKeyVal<u32> {
    KeyValue(u32 key, const T& value) : THashKeyVal(key), value(value) {}
    THashLink m_hashLink;
    T value;
};

struct Callback {
    SndCallback callback;
    void* arg;
};
}  // namespace

static constexpr SndQualityPreset PRESETS[QUALITIES] = {
    {6, 80, 200, 100, 4, 1296, 0.970296f, 28}, {8, 60, 150, 50, 6, 900, 0.97437f, 36},
    {10, 40, 100, 0, 8, 576, 0.978148f, 44},   {12, 30, 50, 0, 10, 324, 0.981627f, 60},
    {14, 20, 25, 0, 12, 144, 0.984808f, 92},
};

static std::atomic<u32> s_quality = DEFAULT_QUALITY;  // the decode thread reads it, too
static ISndDevice* s_device = SndGetSilentDevice();
static u32 s_deviceChoice = SND_DEVICE_DEFAULT;
static bool s_isDeviceMissing;  // the mute one stands in for it
static PlatWindow* s_window;
static u32 s_hardwareMode = SND_HARDWARE_NONE;
static u32 s_voiceLimit = 32;
static f32 s_loadFactor = 1;

static bool s_isStereoForced;
static bool s_hasHardware3d;
static bool s_usesOpenAL;
static bool s_hasEax;
static bool s_hasGlobalFocus;
static bool s_isAppActive = true;

static i32 s_volume[SND_NUM_TYPES] = {-193, -193, -193, -193, -193};
static CSndFade s_fades[SND_NUM_TYPES];

static u32 s_timeMs;
static u32 s_elapsedMs;
static u32 s_lastFadeMs;
static u32 s_lastConnectionMs;

static Coord3f s_listener;
static Coord3f s_front = DEFAULT_FRONT;
static bool s_isListenerRequested;
static bool s_isListenerDirty;
static u32 s_lastListenerMs;
static f32 s_maxFactorSq;
static f32 s_defaultDistanceSq;
static SndLineOfSight s_lineOfSight;

// They may be set while the engine doesn't run, so the table owns them.
static std::unordered_map<u32, i32>& Values() {
    static std::unordered_map<u32, i32> s_values;
    return s_values;
}
static THash<KeyValue<Callback>, THashKeyVal<u32>>& Callbacks() {
    static THash<KeyValue<Callback>, THashKeyVal<u32>> s_callbacks(&KeyValue<Callback>::m_hashLink);
    return s_callbacks;
}

static const SndQualityPreset& Preset() {
    return PRESETS[s_quality];
}

// ---- The device ----

static ISndDevice* ChooseDevice(bool isRestart) {
    const bool isMixed = s_hardwareMode == SND_HARDWARE_NONE;
    ISndDevice* const usual = isMixed ? SndGetSmixDevice() : SndGetDsDevice();
    ISndDevice* device = usual;
    switch (s_deviceChoice) {
        case SND_DEVICE_SMIX:
            device = isRestart ? usual : SndGetSmixDevice();
            break;
        case SND_DEVICE_DSOUND:
            device = SndGetDsDevice();
            break;
        case SND_DEVICE_MUTE:
            device = SndGetMuteDevice();
            break;
        case SND_DEVICE_OPENAL:
            device = isRestart && !isMixed ? SndGetDsDevice() : SndGetOpenALDevice();
            break;
        default:
            break;
    }
    return device == SndGetDsDevice() && !PlatDsoundGet() ? SndGetSmixDevice() : device;  // not on this system
}

static void UpdateHardwareMode() {
    if (!s_hasHardware3d) {
        s_hardwareMode = SND_HARDWARE_NONE;
        SndSetEax(s_deviceChoice == SND_DEVICE_OPENAL);
        return;
    }
    const u32 voices = std::min(s_device->Get2dChannelCount(), s_device->Get3dChannelCount());
    s_hardwareMode = voices < MIN_HARDWARE_VOICES ? SND_HARDWARE_FEW_VOICES : SND_HARDWARE_VOICES;
}

static void UpdateVoiceLimit() {
    switch (s_hardwareMode) {
        case SND_HARDWARE_VOICES:
            s_voiceLimit = std::min(s_device->Get3dChannelCount(), Preset().maxVoices);
            break;
        case SND_HARDWARE_FEW_VOICES:
            s_voiceLimit = PRESETS[0].maxVoices;
            break;
        default:
            s_voiceLimit = Preset().maxVoices;
            break;
    }
}

static bool StartDevice(bool isRestart, const char* deviceError, const char* threadError) {
    s_device = ChooseDevice(isRestart);
    s_device->SetForceStereo(s_isStereoForced);
    s_isDeviceMissing = !s_device->Init();
    if (s_isDeviceMissing) {  // it may be busy, or come later: everything goes on without being heard
        LogMsg(LOG_ERROR, deviceError);
        s_device->Shutdown();
        s_device = SndGetMuteDevice();
        s_device->Init();
    }
    if (!SndThreadStart()) {
        LogMsg(LOG_ERROR, threadError);
        SndShutdown();
        return false;
    }
    if (!isRestart) UpdateHardwareMode();
    UpdateVoiceLimit();
    SndEnvironmentSetDefault(s_hasEax);
    SndSet3dSettings(1.5f, 0.3f, 40, 480);
    s_listener = {};
    s_front = DEFAULT_FRONT;
    s_isListenerRequested = s_isListenerDirty = true;
    return true;
}

void SndInit(u32 seed) {
    s_timeMs = s_lastFadeMs = s_lastListenerMs = ExeTimeGetMs();
    SndSetValue(VALUE_STARTED, 0);
    SndScriptSeed(seed ? seed : RandU32());
    SndCacheSetBudget();
    for (CSndFade& fade : s_fades)
        fade.SetLevel(1);
    if (s_deviceChoice == SND_DEVICE_NONE) return;
    if (!StartDevice(false, "Sound failed to init", "Sound decode thread failed to init")) return;
    OsSetSoundInfo(s_device->GetDeviceName(), s_device->GetVendorName(), s_device->Get2dChannelCount(),
                   s_device->Get3dChannelCount(), s_device->GetEaxLevel());
    SndSetMusicState(0, 0);
    SndSetMusicContext(0);
}

// Scripts begin again, and start anew what belongs to them; so does whatever else goes on by itself.
static void SndReinit() {
    if (SndIsOff()) return;
    CSoundImp::ResetScripts();
    const std::vector<SndLasting> lasting = SndCacheListLasting();
    SndCacheDestroySounds(false);
    SndMusicFreeAll();
    s_device->ClearDeviceLost();
    SndThreadStop();
    SndCacheDestroy(false);
    s_device->Shutdown();
    if (!StartDevice(true, "Sound failed to re-initialize", "Sound decode thread failed to re-initialize")) return;
    for (const SndLasting& sound : lasting)
        SndCacheRequest(sound.name.c_str(), sound.handle, sound.info);
}

void SndShutdown() {
    while (KeyValue<Callback>* callback = Callbacks().Head())
        delete callback;
    Values() = std::unordered_map<u32, i32>();
    SndCacheDestroySounds(true);
    CSoundImp::FreeDestroyed();
    SndMusicFreeAll();
    s_device->ClearDeviceLost();
    SndThreadStop();
    SndCacheDestroy(true);
    ASSERT(!SndCacheGetBytes());
    s_device->Shutdown();
    SndEnvironmentFreePresets();
    SndCategoryDestroyAll();
    s_device = SndGetSilentDevice();
}

// ---- The update ----

static void UpdateListener() {
    const u32 sinceLast = s_timeMs - s_lastListenerMs;
    const bool isMixed = s_hardwareMode == SND_HARDWARE_NONE;
    if (sinceLast >= (isMixed ? Preset().listenerMs : Preset().hardwareListenerMs))
        s_isListenerDirty = true;
    else if (isMixed && s_quality < 2)
        s_isListenerDirty = false;
    if (s_device != SndGetSmixDevice() && !(s_isListenerDirty && s_isListenerRequested)) return;
    s_device->SetListener(s_listener, s_front);
    SndEnvironmentBlend(s_hasEax);
    CSoundImp::ShareVoices();
    s_isListenerDirty = s_isListenerRequested = false;
    s_lastListenerMs = s_timeMs;
}

static void UpdateTypeVolume(u32 type) {
    SndCacheUpdateVolumes(type);
    SndMusicUpdateVolume(type);
}

static void StepFades() {
    if (s_timeMs - s_lastFadeMs < Preset().fadePeriodMs) return;
    s_lastFadeMs = s_timeMs;
    for (u32 type = 0; type < SND_NUM_TYPES; ++type) {
        if (!s_fades[type].IsActive()) continue;
        s_fades[type].Step();
        UpdateTypeVolume(type);
    }
}

// Falls quickly when voices run out, and comes back slowly.
static void UpdateLoadFactor() {
    const f32 used = static_cast<f32>(CSoundImp::GetVoiceCount()) / static_cast<f32>(std::max(s_voiceLimit, 1u));
    const f32 target = 1 - std::clamp(used, 0.0f, 1.0f);
    if (target > s_loadFactor + 0.1f)
        s_loadFactor += std::min(target - s_loadFactor, 0.03f) * SndGetElapsedSeconds();
    else if (target < s_loadFactor - 0.1f)
        s_loadFactor -= std::min(s_loadFactor - target, 0.5f) * SndGetElapsedSeconds();
    s_loadFactor = std::clamp(s_loadFactor, 0.0f, 1.0f);
    SndCategoryUpdateLimits();
}

static void KeepConnected() {
    if (s_timeMs - s_lastConnectionMs < CONNECTION_MS) return;
    s_lastConnectionMs = s_timeMs;
    if (s_isDeviceMissing ? PlatAudioIsThere() : PlatAudioIsGone() && PlatAudioIsThere()) SndReinit();
}

u32 SndUpdate() {
    const u32 now = ExeTimeGetMs();
    s_elapsedMs = std::min(now - s_timeMs, MAX_ELAPSED_MS);
    s_timeMs = now;
    if (SndIsOff()) return s_timeMs;
    CSoundImp::FreeDestroyed();
    SndThreadHousekeeping();
    CSoundImp::CheckEnded();
    SndCacheUpdate();
    CSoundImp::RunScripts();
    UpdateListener();
    CSoundImp::StepEnvelopes();
    CSoundImp::UpdateReverb();
    SndMusicUpdate();
    StepFades();
    SndCacheTrim();
    UpdateLoadFactor();
    s_device->Update();
    if (s_device->IsDeviceLost()) {
        LogMsg(LOG_ERROR, "A serious sound error occurred, turning off sound.");
        SndShutdown();
    }
    KeepConnected();
    return s_timeMs;
}

// ---- Sounds ----

HSound SndStart(const char16_t* filename, const SndPlayInfo& info) {
    ASSERT(filename);
    SndPlayInfo start = info;
    HSound sound;
    CSoundHandle* handle = nullptr;
    if (info.flags & SND_FLAG_NO_HANDLE) {
        ASSERT((info.flags & SND_FLAG_LOOPING) == 0);
        start.flags |= SND_FLAG_HANDLELESS;
    } else {
        handle = new CSoundHandle;
        sound = HandleCreate<HSound>(handle, "HSound", SOUND_KEY);
    }
    if (SndIsOff()) return sound;
    if (!start.range) start.flags &= ~SND_FLAG_RANGED;
    if (start.flags & SND_FLAG_PAN) start.flags &= ~SND_FLAG_3D;
    SndCacheRequest(filename, handle, start);
    return sound;
}

HSound SndPlay(const char16_t* fileName, u32 flags) {
    ASSERT(!(flags & NOT_ALLOWED));
    SndPlayInfo info;
    info.flags = flags;
    return SndStart(fileName, info);
}

HSound SndPlayAt(const char16_t* fileName, u32 flags, const Coord3f& position, f32 range) {
    ASSERT(!(flags & NOT_ALLOWED_AT));
    SndPlayInfo info;
    info.flags = flags | SND_FLAG_3D | SND_FLAG_RANGED;
    info.position = position;
    info.range = range;
    return SndStart(fileName, info);
}

static CSoundImp* Get(HSound sound) {
    CSoundHandle* handle = HandleGet<CSoundHandle>(sound, SOUND_KEY);
    ASSERT(handle);
    return handle->m_sound;
}

void SndStop(HSound sound, u32 fadeMs) {
    CSoundImp* imp = Get(sound);
    if (!imp) return;
    if (imp->GetContext()) SndScriptStop(imp->GetContext(), fadeMs);
    if (fadeMs) imp->FadeOut(fadeMs);
    imp->Destroy();
}

void SndStopAll(u32 fadeMs) {
    if (fadeMs) CSoundImp::FadeOutAll(fadeMs);
    SndMusicStopAll();
    SndCacheDestroySounds(true);
    SndMusicFreeAll();
}

void SndDetach(HSound sound) {
    if (CSoundImp* imp = Get(sound)) imp->Detach();
}

bool SndIsPlaying(HSound sound) {
    return Get(sound);
}

void SndSetVolume(HSound sound, f32 volume) {
    ASSERT(volume >= SND_MIN_VOLUME);
    ASSERT(volume <= SND_MAX_VOLUME);
    if (CSoundImp* imp = Get(sound)) imp->SetVolume(volume);
}

bool SndSetPosition(HSound sound, const Coord3f& position) {
    CSoundImp* imp = Get(sound);
    if (imp) imp->SetPosition(position);
    return imp;
}

f32 SndGetAmplitude(HSound sound) {
    const CSoundImp* imp = Get(sound);
    return imp ? imp->GetAmplitude() : 0;
}

void SndSetSoundValue(HSound sound, u32 key, i32 value) {
    if (CSoundImp* imp = Get(sound)) imp->SetValue(key, value);
}

// ---- Volumes ----

void SndSetTypeVolume(u32 type, f32 volume) {
    ASSERT(type < arrsize(s_volume));
    const i32 millibels = SndVolumeToMillibels(std::clamp(volume, 0.0f, 1.0f));
    if (millibels == s_volume[type]) return;
    s_volume[type] = millibels;
    UpdateTypeVolume(type);
}

f32 SndGetTypeScale(u32 type) {
    ASSERT(type < arrsize(s_volume));
    return std::clamp(SndMillibelsToVolume(s_volume[type]), 0.0f, 1.0f);
}

i32 SndGetTypeVolume(u32 type) {
    ASSERT(type < SND_NUM_TYPES);
    return s_fades[type].GetCurrent() + s_volume[type];
}

void SndFadeTypeScale(u32 type, f32 scale, u32 ms) {
    ASSERT(type < SND_NUM_TYPES);
    ASSERT(scale >= 0.0f && scale <= 1.0f);
    s_fades[type].Start(scale, ms);
}

void SndSetMasterScale(f32 scale) {
    for (CSndFade& fade : s_fades)
        fade.SetScale(std::clamp(scale, 0.0f, 1.0f));
}

// ---- Options ----

void SndSetDeviceChoice(u32 choice) {
    s_deviceChoice = choice;
}
u32 SndGetDeviceChoice() {
    return s_deviceChoice;
}
void SndSetWindow(PlatWindow* window) {
    s_window = window;
}
PlatWindow* SndGetWindow() {
    return s_window;
}

void SndSetQuality(u32 quality) {
    s_quality = std::min(quality, QUALITIES - 1);
    UpdateVoiceLimit();
}
u32 SndGetQuality() {
    return s_quality;
}

void SndSetForceStereo(bool on) {
    if (on == s_isStereoForced) return;
    s_isStereoForced = on;
    SndReinit();
}
bool SndGetForceStereo() {
    return s_isStereoForced;
}

void SndSetHardware3d(bool on) {
    const bool isNew = on != s_hasHardware3d;
    s_hasHardware3d = on;
    UpdateHardwareMode();
    if (isNew) SndReinit();
}
bool SndGetHardware3d() {
    return s_hasHardware3d;
}

void SndSetUseOpenAL(bool on) {
    const bool isNew = on != s_usesOpenAL;
    s_usesOpenAL = on;
    s_deviceChoice = on ? SND_DEVICE_OPENAL : SND_DEVICE_DEFAULT;
    SndSetEax(on);
    if (isNew) SndReinit();
}
bool SndGetUseOpenAL() {
    return s_usesOpenAL;
}

void SndSetEax(bool on) {
    s_hasEax = on || s_deviceChoice == SND_DEVICE_OPENAL;
    SndEnvironmentSetDefault(s_hasEax);
}
bool SndGetEax() {
    return s_hasEax;
}

void SndSetGlobalFocus(bool on) {
    s_hasGlobalFocus = on;
}
bool SndGetGlobalFocus() {
    return s_hasGlobalFocus;
}

void SndSetAppActive(bool active) {
    s_isAppActive = active;
    SndCacheUpdateVolumes(SND_ALL_TYPES);
    SndMusicUpdateVolume(SND_TYPE_MUSIC);
}
bool SndGetAppActive() {
    return s_isAppActive;
}

void SndResetOptions() {
    SndSetGlobalFocus(false);
    SndSetHardware3d(false);
    SndSetEax(false);
    SndSetQuality(DEFAULT_QUALITY);
    SndSetForceStereo(false);
    for (u32 type = 0; type < SND_NUM_TYPES; ++type)
        SndSetTypeVolume(type, DEFAULT_TYPE_VOLUME);
}

u32 SndGetDeviceSpeakerMode() {
    return s_device->GetSpeakerMode();
}

// ---- The listener ----

void SndSetListener(const Coord3f& position, const Coord3f& front) {
    s_isListenerRequested = true;
    const Coord3f way = position - s_listener;
    const f32 movedSq = way.x * way.x + way.y * way.y + way.z * way.z;
    const f32 turn = s_front.x * front.x + s_front.y * front.y + s_front.z * front.z;
    if (movedSq <= Preset().moveThresholdSq && turn >= Preset().turnCosine) return;
    s_listener = position;
    s_front = front;
}

void SndSet3dSettings(f32 rolloff, f32 minFactor, f32 maxFactor, f32 defaultRange) {
    ASSERT(rolloff >= 0);
    ASSERT(rolloff <= 10);
    s_maxFactorSq = maxFactor * maxFactor;
    s_defaultDistanceSq = s_maxFactorSq * defaultRange * defaultRange;
    s_isListenerDirty = true;
    s_device->Set3dSettings(rolloff, minFactor, maxFactor, defaultRange);
}

void SndSetLineOfSight(SndLineOfSight lineOfSight) {
    s_lineOfSight = lineOfSight;
}

// ---- Values and callbacks of scripts ----

i32 SndSetValue(u32 key, i32 value) {
    Values()[key] = value;
    if (key == SND_VALUE_MUSIC_STATE) g_sndMusicRequest.state = value;
    if (key == SND_VALUE_MUSIC_CONTEXT) g_sndMusicRequest.context = value;
    return value;
}

i32 SndGetValue(u32 key) {
    const auto found = Values().find(key);
    return found != Values().end() ? found->second : 0;
}

void SndSetMusicState(i32 state, i32 track) {
    SndSetValue(SND_VALUE_MUSIC_STATE, state);
    SndSetValue(SND_VALUE_MUSIC_TRACK, track);
}
i32 SndGetMusicState() {
    return SndGetValue(SND_VALUE_MUSIC_STATE);
}
void SndSetMusicContext(i32 value) {
    SndSetValue(SND_VALUE_MUSIC_CONTEXT, value);
}

void SndRegisterCallback(SndCallback fn, u32 key, void* arg) {
    ASSERT(fn);
    Callbacks().Add(new KeyValue<Callback>(key, {fn, arg}));
}

void SndUnregisterCallback(u32 key) {
    delete Callbacks().Find(key);
}

void SndInvokeCallback(u32 key) {
    if (const KeyValue<Callback>* found = Callbacks().Find(key)) found->value.callback(found->value.arg);
}

// ---- For the engine ----

u32 SndGetStat(u32 which) {
    switch (which) {
        case SND_STAT_VOICES:
            return CSoundImp::GetVoiceCount();
        case SND_STAT_STREAMS:
            return CSoundImp::GetStreamCount();
        case SND_STAT_SCRIPTS:
            return CSoundImp::GetScriptCount();
        case SND_STAT_CACHE_BYTES:
            return SndCacheGetBytes();
        case SND_STAT_DECODES:
            return SndGetDecodesInFlight();
        default:
            return 0;
    }
}

bool SndIsOff() {
    return s_device == SndGetSilentDevice();
}
ISndDevice* SndGetDevice() {
    return s_device;
}
u32 SndGetTimeMs() {
    return s_timeMs;
}
u32 SndGetElapsedMs() {
    return s_elapsedMs;
}
f32 SndGetElapsedSeconds() {
    return static_cast<f32>(s_elapsedMs) / 1000;
}
u32 SndGetFadePeriodMs() {
    return Preset().fadePeriodMs;
}
u32 SndGetDecodeLimit() {
    return Preset().decodeLimit;
}
u32 SndGetDecodeStepsPerRun() {
    return Preset().decodeStepsPerRun;
}
f32 SndGetListenerMoveThresholdSq() {
    return Preset().moveThresholdSq;
}
f32 SndGetLoadFactor() {
    return s_loadFactor;
}
u32 SndGetHardwareMode() {
    return s_hardwareMode;
}
const Coord3f& SndGetListenerPosition() {
    return s_listener;
}
f32 SndGetAudibleDistanceSq(const SndPlayInfo& info) {
    if (info.flags & SND_FLAG_RANGED && info.range) return s_maxFactorSq * info.range * info.range;
    return s_defaultDistanceSq;
}
void SndSetListenerDirty() {
    s_isListenerDirty = true;
}
SndLineOfSight SndGetLineOfSight() {
    return s_lineOfSight;
}
