#include "Sound/SndSoundInternal.h"

#include <algorithm>

#include "Base/Log.h"
#include "Sound/SndCacheInternal.h"

constexpr u32 MAX_QUEUED = 255;

static TPriQ<CSoundImp, TPriority<i32, std::greater<>>> s_voices(&CSoundImp::m_priority);
static TPriQ<CSoundImp> s_scripts(&CSoundImp::m_nextRun);
static TList<CSoundImp> s_audible(&CSoundImp::m_audibleLink);  // positional ones that loop, near or far
static TList<CSoundImp> s_envelopes(&CSoundImp::m_envelopeLink);
static TList<CSoundImp> s_checkSnd(&CSoundImp::m_checkLink);  // those that end by themselves
static TList<CSoundImp> s_environments(&CSoundImp::m_environmentLink);
static TList<CSoundImp> s_destroyed(&CSoundImp::m_destroyedLink);
static u32 s_streams;

static i32 GetPriority(u32 flags) {
    const u32 type = flags & SND_TYPE_MASK;
    const i32 rank = flags & SND_FLAG_LOOPING    ? 6
                     : type >= SND_TYPE_UI       ? static_cast<i32>(type) + 1
                     : flags & SND_FLAG_PRIORITY ? 2
                                                 : static_cast<i32>(type);
    return -(rank + 1);
}

i32 SndGetEffectiveVolume(const SndPlayInfo& info) {
    if (!SndGetAppActive() && !SndGetGlobalFocus()) return SND_SILENCE;
    i32 volume = SndGetTypeVolume(info.flags & SND_TYPE_MASK) + info.userVolume + info.volume;
    if (info.flags & SND_FLAG_CATEGORY) volume += SndCategoryGet(info.category)->m_volume;
    return std::clamp(volume, SND_SILENCE, 0);
}

// ---- A sound's life ----

CSoundHandle::~CSoundHandle() {
    if (!m_sound) return;
    if (m_sound->GetInfo().flags & SND_FLAG_LOOPING || m_sound->GetContext()) {
        m_sound->Destroy();
        return;
    }
    m_sound->m_isClosed = true;
    m_sound->Detach();
}

CSoundImp::CSoundImp(CSndCacheImp* cache, CSoundHandle* handle, const SndPlayInfo& info)
    : m_info(info), m_handle(handle), m_cache(cache) {
    if (handle) handle->m_sound = this;
    cache->Add(this);
    if (!(m_info.flags & SND_FLAG_CATEGORY)) m_info.category = SND_CATEGORY_DEFAULT;
    m_info.flags |= SND_FLAG_CATEGORY;
    if (!(m_info.flags & SND_FLAG_VOLUME)) m_info.volume = 0;
    if (m_info.flags & SND_FLAG_PITCH_ENV) m_info.pitch = m_info.pitchEnv.Step(0);
    if (m_info.flags & SND_FLAG_PAN_ENV) m_info.pan = m_info.panEnv.Step(0);
    if (m_info.flags & SND_FLAG_VOLUME_ENV) m_info.volume = m_info.volumeEnv.Step(0);
    if (m_info.flags & (SND_FLAGS_ENVELOPE | SND_FLAG_FILTER)) s_envelopes.Link(this);

    m_category = SndCategoryGet(m_info.category);
    if (!(m_info.flags & SND_TYPE_MASK)) m_info.flags |= m_category->m_soundType;
    m_info.effVolume = SndGetEffectiveVolume(m_info);
    m_priority.SetPriority(GetPriority(m_info.flags));
    s_voices.Push(this);
}

void CSoundImp::Detach() {
    if (!m_handle) return;
    m_handle->m_sound = nullptr;
    m_handle = nullptr;
}

void CSoundImp::Destroy() {
    if (m_isDestroyed) return;
    m_isDestroyed = true;
    Detach();
    if (m_buffer) {
        if (m_info.flags & SND_FLAG_STREAMING) {
            m_cache->RemoveStream();
            --s_streams;
        }
        SndGetDevice()->ReleaseSound(m_buffer);
        m_buffer = nullptr;
    }
    if (m_info.flags & SND_FLAG_COUNTED) {
        ASSERT(m_category->GetNumPlaying());
        --m_category->m_playing;
    }
    m_cache->Remove(this);
    if (m_context) {
        SndScriptStop(m_context, 0);
        HandleClose(m_context);
    }
    HandleCloseSafe(m_stream);
    m_context = {};
    m_stream = {};
    for (TLink* link : {&m_audibleLink, &m_envelopeLink, &m_checkLink, &m_environmentLink})
        link->Unlink();
    m_priority.Unlink();
    m_nextRun.Unlink();
    s_destroyed.Link(this);
}

void CSoundImp::FreeDestroyed() {
    while (CSoundImp* sound = s_destroyed.Head())
        delete sound;
}

// ---- Starting ----

bool CSoundImp::StartStreaming() {
    if (!m_stream) {
        ASSERT(!(m_info.flags & SND_FLAG_STREAMING));
        m_stream = m_cache->CreateStream(m_info.flags);
        m_info.flags |= SND_FLAG_STREAMING;
        return false;
    }
    if (!m_cache->PollStream(&m_stream, &m_buffer)) return false;
    if (m_buffer) ++s_streams;
    return true;
}

bool CSoundImp::Start() {
    ASSERT(m_category);
    m_startMs = m_envelopeMs = m_filterMs = SndGetTimeMs();
    if (m_info.flags & (SND_FLAG_3D | SND_FLAG_MOVING) && m_cache->GetFormat().channels > 1) {
        LogMsg(LOG_DEBUG, "CSoundImp: 3d sound not mono (%S)", m_cache->GetName());
        m_info.flags &= ~(SND_FLAG_3D | SND_FLAG_MOVING);
    }
    if (m_info.flags & SND_FLAG_3D && m_info.flags & SND_FLAG_LOOPING) {
        s_audible.Link(this);
        MakeVirtual();  // until voices are shared out
        SndSetListenerDirty();
        return true;
    }
    if (!(m_info.flags & SND_FLAG_STREAMING) && !IsAudible()) return false;
    if (s_voices.Count() > MAX_QUEUED) {
        CSoundImp* least = s_voices.Root();
        if (least->m_priority.GetPriority() <= m_priority.GetPriority()) return false;
        least->Destroy();
    }
    if (static_cast<i32>(m_category->GetNumPlaying()) >= m_category->m_limit) return false;
    if (!m_buffer) m_buffer = m_cache->CreateVoice();
    if (!m_buffer) return false;
    m_info.flags |= SND_FLAG_COUNTED;
    ++m_category->m_playing;
    if (!(m_info.flags & SND_FLAG_LOOPING)) s_checkSnd.Link(this);
    Play();
    return true;
}

void CSoundImp::Play() {
    m_info.effVolume = SndGetEffectiveVolume(m_info);
    if (m_info.flags & SND_FLAG_3D) {
        UpdateSource();
        SndSetListenerDirty();
    }
    SndGetDevice()->PlaySound(m_info, m_cache->GetFormat(), m_buffer);
}

// ---- While it plays ----

void CSoundImp::UpdateVolume() {
    const i32 volume = SndGetEffectiveVolume(m_info);
    if (volume == m_info.effVolume) return;
    m_info.effVolume = volume;
    if (m_buffer) SndGetDevice()->SetVolume(m_buffer, volume);
}

void CSoundImp::SetVolume(f32 volume) {
    m_info.userVolume = SndVolumeToMillibels(volume);
    UpdateVolume();
    if (m_context) SndScriptSetVolume(m_context, volume);
}

static f32 GetDistanceSq(const Coord3f& a, const Coord3f& b) {
    const Coord3f way = a - b;
    return way.x * way.x + way.y * way.y + way.z * way.z;
}

void CSoundImp::SetPosition(const Coord3f& position) {
    if (!(m_info.flags & SND_FLAG_MOVING)) return;
    if (GetDistanceSq(position, m_info.position) < SndGetListenerMoveThresholdSq()) return;
    m_info.position = position;
    SndSetListenerDirty();
    if (m_buffer) SndGetDevice()->Set3dPosition(m_buffer, position);
    if (m_context) SndScriptSetPosition(m_context, position);
}

void CSoundImp::SetValue(u32 key, i32 value) {
    if (m_context)
        SndScriptSetValue(m_context, key, value);
    else if (IsWaiting())
        m_values.emplace_back(key, value);
}

f32 CSoundImp::GetAmplitude() const {
    return m_context ? SndScriptGetAmplitude(m_context) : m_cache->GetFilterLevel();
}

void CSoundImp::FadeOut(u32 ms) {
    if (m_buffer) SndFadeOut(m_buffer, ms, m_info.effVolume);
}

void CSoundImp::FadeOutAll(u32 ms) {
    for (u32 i = 0; i < s_voices.Count(); ++i)
        s_voices.ElementAt(i)->FadeOut(ms);
}

void CSoundImp::CheckEnded() {
    while (CSoundImp* sound = s_checkSnd.Head()) {
        const bool isEnded = sound->m_info.flags & SND_FLAG_TIMED
                                 ? SndGetTimeMs() - sound->m_startMs >= sound->m_info.duration
                                 : !sound->m_isVirtual && !sound->m_context &&
                                       (!sound->m_buffer || !SndGetDevice()->IsPlaying(sound->m_buffer));
        if (!isEnded) {
            s_checkSnd.Link(sound);  // to the tail: one that plays is looked at in each update
            return;
        }
        sound->Destroy();
    }
}

void CSoundImp::StepEnvelope() {
    ISndDevice* device = SndGetDevice();
    const u32 now = SndGetTimeMs();
    const u32 elapsed = now - m_envelopeMs;
    if (m_info.flags & SND_FLAGS_ENVELOPE && elapsed >= SndGetFadePeriodMs() && m_buffer) {
        m_envelopeMs = now;
        if (m_info.flags & SND_FLAG_VOLUME_ENV) {
            m_info.volume = m_info.volumeEnv.Step(elapsed);
            UpdateVolume();
            if (m_info.volumeEnv.IsAtEnd()) m_info.flags &= ~SND_FLAG_VOLUME_ENV;
        }
        if (m_info.flags & SND_FLAG_PITCH_ENV) {
            m_info.pitch = m_info.pitchEnv.Step(elapsed);
            const f32 frequency = m_info.pitch * static_cast<f32>(m_cache->GetFormat().samplesPerSecond);
            device->SetFrequency(m_buffer, static_cast<u32>(frequency));
            if (m_info.pitchEnv.IsAtEnd()) m_info.flags &= ~SND_FLAG_PITCH_ENV;
        }
        if (m_info.flags & SND_FLAG_PAN_ENV) {
            m_info.pan = m_info.panEnv.Step(elapsed);
            device->SetPan(m_buffer, m_info.pan);
            if (m_info.panEnv.IsAtEnd()) m_info.flags &= ~SND_FLAG_PAN_ENV;
        }
    }
    if (!(m_info.flags & (SND_FLAGS_ENVELOPE | SND_FLAG_FILTER))) {
        m_envelopeLink.Unlink();
    } else if (m_info.flags & SND_FLAG_FILTER && m_buffer && device->IsPlaying(m_buffer)) {
        m_cache->UpdateFilter(std::max(now - m_filterMs, 1u));
        m_filterMs = now;
    }
}

void CSoundImp::StepEnvelopes() {
    CSoundImp* next;
    for (CSoundImp* sound = s_envelopes.Head(); sound; sound = next) {
        next = s_envelopes.Next(sound);
        sound->StepEnvelope();
    }
}

void CSoundImp::UpdateSource() {
    SndReverbUpdateSource(&m_occlusion, &m_source, m_category->m_effects, m_info.position);
    SndGetDevice()->SetSoundEnvironment(m_buffer, m_source);
}

void CSoundImp::UpdateReverb() {
    SndReverbBeginPass();
    for (u32 i = 0; i < s_voices.Count(); ++i) {
        CSoundImp* sound = s_voices.ElementAt(i);
        if (sound->m_buffer && sound->m_info.flags & SND_FLAG_3D) sound->UpdateSource();
    }
}

// ---- Scripts ----

void CSoundImp::StartScript(HSndScriptCode code) {
    if (m_isClosed) {
        Destroy();
        return;
    }
    m_context = SndScriptCreate(code, m_info.position, m_info.range, m_info.flags);
    SndScriptSetVolume(m_context, SndMillibelsToVolume(m_info.userVolume));
    for (const auto& [key, value] : m_values)
        SndScriptSetValue(m_context, key, value);
    m_priority.Unlink();  // only what it plays has a voice
    m_nextRun.SetPriority(static_cast<i32>(SndGetTimeMs()));
    s_scripts.Push(this);
}

void CSoundImp::RunScripts() {
    const u32 now = SndGetTimeMs();
    const auto getDelay = [now](const CSoundImp* sound) {
        return static_cast<i32>(static_cast<u32>(sound->m_nextRun.GetPriority()) - now);
    };
    std::vector<CSoundImp*> due;  // what they start waits for the next update: one may start itself
    for (u32 i = 0; i < s_scripts.Count(); ++i)
        if (getDelay(s_scripts.ElementAt(i)) <= 0) due.push_back(s_scripts.ElementAt(i));
    std::ranges::stable_sort(due, {}, getDelay);
    for (CSoundImp* sound : due) {
        if (sound->m_isDestroyed) continue;
        const u32 wait = SndScriptRun(sound->m_context);
        if (sound->m_isDestroyed) continue;  // by what it called
        if (SndScriptTakeEnvironmentChanged(sound->m_context)) s_environments.Link(sound);
        if (wait)
            sound->m_nextRun.SetPriority(static_cast<i32>(now + wait));
        else
            sound->Destroy();
    }
}

void CSoundImp::ResetScripts() {
    std::vector<CSoundImp*> scripts;  // one may end others that belong to it
    for (u32 i = 0; i < s_scripts.Count(); ++i)
        scripts.push_back(s_scripts.ElementAt(i));
    for (CSoundImp* sound : scripts) {
        if (sound->m_isDestroyed) continue;
        SndScriptReset(sound->m_context);
        sound->m_nextRun.SetPriority(static_cast<i32>(SndGetTimeMs()));  // however long it was going to wait
    }
}

// ---- Who is heard ----

bool CSoundImp::IsAudible() {
    if (!(m_info.flags & SND_FLAG_3D)) return true;
    m_distanceSq = GetDistanceSq(m_info.position, SndGetListenerPosition());
    return m_distanceSq < SndGetAudibleDistanceSq(m_info);
}

void CSoundImp::MakeVirtual() {
    m_isVirtual = true;
    m_priority.Unlink();
    if (!m_buffer || m_info.flags & SND_FLAG_STREAMING) return;
    SndGetDevice()->ReleaseSound(m_buffer);
    m_buffer = nullptr;
}

void CSoundImp::MakeReal() {
    if (!m_buffer) m_buffer = m_cache->CreateVoice();
    if (!m_buffer) {
        m_cache->Retry(m_info.flags);
        return;
    }
    m_isVirtual = false;
    s_voices.Push(this);
    if (!SndGetDevice()->IsPlaying(m_buffer)) Play();  // a stream went on
}

void CSoundImp::ShareVoices() {
    static std::vector<CSoundImp*> s_near;
    s_near.clear();
    for (CSoundImp* sound = s_audible.Head(); sound; sound = s_audible.Next(sound)) {
        if (sound->IsAudible())
            s_near.push_back(sound);
        else if (!sound->m_isVirtual)
            sound->MakeVirtual();
    }
    std::ranges::sort(s_near, [](const CSoundImp* a, const CSoundImp* b) {
        return std::pair(a->m_category->m_value, a->m_distanceSq) < std::pair(b->m_category->m_value, b->m_distanceSq);
    });
    const CSndCategory* category = nullptr;
    i32 count = 0;
    for (CSoundImp* sound : s_near) {
        if (sound->m_category != category) count = 0;
        category = sound->m_category;
        const bool isHeard = count < category->m_limit;
        count += isHeard;
        if (isHeard && sound->m_isVirtual) sound->MakeReal();
        if (!isHeard && !sound->m_isVirtual) sound->MakeVirtual();
    }
}

// ---- Counts ----

const TList<CSoundImp>& CSoundImp::GetEnvironmentList() {
    return s_environments;
}
u32 CSoundImp::GetVoiceCount() {
    return s_voices.Count() - std::min(s_streams, s_voices.Count());
}
u32 CSoundImp::GetStreamCount() {
    return s_streams;
}
u32 CSoundImp::GetScriptCount() {
    return s_scripts.Count();
}
