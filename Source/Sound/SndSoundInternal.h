#pragma once
#include "Base/List.h"
#include "Base/PriQ.h"
#include "Sound/SndReverbInternal.h"
#include "Sound/SndScriptInternal.h"
#include "Sound/SndThreadInternal.h"
#include "Sound/SndUtilityInternal.h"

class CSndCacheImp;
class CSoundImp;

// What an HSound names. The sound may end long before its handle.
struct CSoundHandle final : CRefObject {
    ~CSoundHandle() override;  // takes looping sounds and scripts with it
    CSoundImp* m_sound = nullptr;
};

// One requested sound. It waits for its data, and then plays, or is virtual: it goes on without a voice,
// because it is far away or its category has too many sounds. Destroyed sounds leave everything at once, but
// their memory goes with the next update, so that nobody who is walking over sounds loses his way.
class CSoundImp {
public:
    CSoundImp(CSndCacheImp* cache, CSoundHandle* handle, const SndPlayInfo& info);
    void Destroy();
    void Detach();

    // ---- For the cache, once there is data ----
    bool IsWaiting() const { return !m_buffer && !m_context && !m_isVirtual && !m_isDestroyed; }
    bool StartStreaming();  // false while the stream isn't ready
    bool Start();           // false: it gets no voice
    void StartScript(HSndScriptCode code);

    // ---- For everybody ----
    void SetVolume(f32 volume);
    void SetPosition(const Coord3f& position);
    void SetValue(u32 key, i32 value);  // of its script, which may still be on its way
    f32 GetAmplitude() const;
    void UpdateVolume();
    void FadeOut(u32 ms);  // what is heard of it, even when the sound itself goes
    const SndPlayInfo& GetInfo() const { return m_info; }
    HSndScriptContext GetContext() const { return m_context; }
    CSoundHandle* GetHandle() const { return m_handle; }

    // ---- Passes of the update ----
    static void FreeDestroyed();
    static void CheckEnded();
    static void RunScripts();
    static void ShareVoices();
    static void StepEnvelopes();
    static void UpdateReverb();

    static void FadeOutAll(u32 ms);
    static void ResetScripts();
    static const TList<CSoundImp>& GetEnvironmentList();  // whose scripts chose a reverb preset, oldest first
    static u32 GetVoiceCount();                           // without the streams
    static u32 GetStreamCount();
    static u32 GetScriptCount();

    TLink m_cacheLink;
    TLink m_audibleLink;
    TLink m_envelopeLink;
    TLink m_checkLink;
    TLink m_environmentLink;
    TLink m_destroyedLink;
    TPriority<i32, std::greater<>> m_priority;  // the least important sound comes first
    TPriority<> m_nextRun;                      // of its script
    bool m_isClosed = false;                    // by its handle, before anybody knew whether it is a script

private:
    bool IsAudible();
    void Play();
    void MakeReal();
    void MakeVirtual();
    void StepEnvelope();
    void UpdateSource();

    SndPlayInfo m_info;
    f32 m_distanceSq = 0;
    CSoundHandle* m_handle;
    CSndCacheImp* m_cache;
    CSndCategory* m_category;
    SndDeviceSound* m_buffer = nullptr;
    HSndScriptContext m_context;
    std::vector<std::pair<u32, i32>> m_values;  // for the script
    HDecodeTask m_stream;
    SndSourceEnvironment m_source = SndGetDefaultSource();
    SndOcclusion m_occlusion;
    u32 m_startMs = 0;
    u32 m_envelopeMs = 0;  // of the last step
    u32 m_filterMs = 0;
    bool m_isVirtual = false;
    bool m_isDestroyed = false;
};

i32 SndGetEffectiveVolume(const SndPlayInfo& info);
