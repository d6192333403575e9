#include "Sound/SndMusicInternal.h"

#include <algorithm>
#include <string>

#include "Base/Log.h"
#include "Sound/Artistry/ArtistryInternal.h"
#include "Sound/SndSoundInternal.h"

constexpr u32 MUSIC_KEY = HANDLE_KEY("amus");
constexpr u32 FADE_OUT_MS = 1000;
constexpr u32 MAX_FADE_OUT_MS = 3500;  // what a stopped stream still has in its ring
constexpr u32 ENVELOPE_MS = 50;

SndMusicRequest g_sndMusicRequest;

namespace {

class CMusic;
struct CMusicHandle final : CRefObject {
    ~CMusicHandle() override;
    CMusic* m_music = nullptr;
};

class CMusic {
public:
    CMusic(const char16_t* name, const SndPlayInfo& info, CMusicHandle* handle);
    ~CMusic();
    bool Update();  // false when it is finished
    void Stop();
    void UpdateVolume();

    TLink m_link;
    CMusicHandle* m_handle;
    SndPlayInfo m_info;
    u32 m_fadeOutMs = FADE_OUT_MS;

private:
    enum EState : u32 { OPEN, LOADING, PLAYING, STOPPING, DONE };
    bool Open();
    bool Load();
    void Play();

    std::u16string m_name;
    u32 m_state = OPEN;
    HFile m_file;
    HDecodeTask m_decodeTask;
    SndDeviceSound* m_sound = nullptr;
    u32 m_envelopeMs = 0;
};

}  // namespace

static TList<CMusic> s_queue(&CMusic::m_link);  // the head is the current piece

CMusicHandle::~CMusicHandle() {
    if (!m_music) return;
    m_music->m_handle = nullptr;
    m_music->Stop();
}

CMusic::CMusic(const char16_t* name, const SndPlayInfo& info, CMusicHandle* handle)
    : m_handle(handle), m_info(info), m_name(name) {
    handle->m_music = this;
    m_info.category = SND_CATEGORY_MUSIC;
    m_info.flags |= SND_FLAG_STREAMING | SND_FLAG_CATEGORY;
    if (!(m_info.flags & SND_FLAG_VOLUME)) m_info.volume = 0;
    if (m_info.flags & SND_FLAG_VOLUME_ENV) m_info.volume = m_info.volumeEnv.Step(0);
    if (CMusic* current = s_queue.Head(); current && !(current->m_info.flags & SND_FLAG_NO_INTERRUPT)) current->Stop();
    s_queue.Link(this);
}

CMusic::~CMusic() {
    if (m_handle) m_handle->m_music = nullptr;
    if (m_decodeTask) {
        SndDecodeSetCompletion(m_decodeTask, nullptr, nullptr);
        HandleClose(m_decodeTask);
    }
    HandleCloseSafe(m_file);
    if (m_sound) SndGetDevice()->ReleaseSound(m_sound);
}

void CMusic::UpdateVolume() {
    m_info.effVolume = SndGetEffectiveVolume(m_info);
    if (m_sound) SndGetDevice()->SetVolume(m_sound, m_info.effVolume);
}

bool CMusic::Open() {
    if (!(m_info.flags & SND_FLAG_MUSIC_FILE))
        if (const u32 stream = MusicPluginStart(g_sndMusicRequest)) {
            m_info.volume = MusicPluginGetVolume(stream);
            m_decodeTask = SndDecodeCreatePlugin(stream);
            return true;
        }
    u32 error;
    m_file = FileOpen(m_name.c_str(), FILE_OPEN_READ, &error);
    if (!m_file) LogMsg(LOG_ERROR, "Music '%S' failed to open (%d)", FileGetDisplayName(m_name.c_str()).c_str(), error);
    return static_cast<bool>(m_file);
}

bool CMusic::Load() {
    if (m_decodeTask) {
        SndDecodeResult result;
        if (!SndDecodePoll(&m_decodeTask, &result)) return true;
        m_sound = result.sound;
        if (!m_sound) return false;
        m_info.effVolume = SndGetEffectiveVolume(m_info);
        SndGetDevice()->PlaySound(m_info, result.format, m_sound);
        m_envelopeMs = SndGetTimeMs();
        m_state = PLAYING;
        return true;
    }
    if (!FileIsReady(m_file)) return true;
    const std::span<const u8> data = FileLock(m_file);
    const bool isMusic = !data.empty() && RiffGetType(data) != RIFF_TYPE_SOUND;
    if (isMusic) m_decodeTask = SndDecodeCreate(m_file, m_info.flags, nullptr);
    FileUnlock(m_file, data.data());
    return isMusic;
}

void CMusic::Play() {
    const u32 elapsed = SndGetTimeMs() - m_envelopeMs;
    if (elapsed >= ENVELOPE_MS && m_info.flags & SND_FLAG_VOLUME_ENV) {
        m_envelopeMs = SndGetTimeMs();
        m_info.volume = m_info.volumeEnv.Step(elapsed);
        UpdateVolume();
        if (m_info.volumeEnv.IsAtEnd()) m_info.flags &= ~SND_FLAG_VOLUME_ENV;
    }
    if (!SndGetDevice()->IsPlaying(m_sound)) Stop();
}

bool CMusic::Update() {
    switch (m_state) {
        case OPEN:
            m_state = LOADING;
            return Open();
        case LOADING:
            return Load();
        case PLAYING:
            Play();
            return true;
        case STOPPING:
            return true;
        case DONE:
            return false;
        default:
            ASSERT_SWITCH(m_state);
    }
}

// The next piece begins when the stream of this one is gone.
void CMusic::Stop() {
    if (m_state >= STOPPING) return;
    if (m_sound) {
        if (SndGetDevice()->IsPlaying(m_sound)) SndFadeOut(m_sound, m_fadeOutMs, m_info.effVolume);
        SndGetDevice()->ReleaseSound(m_sound);
        m_sound = nullptr;
    }
    m_state = DONE;
    if (!m_decodeTask) return;
    m_state = STOPPING;
    SndDecodeSetCompletion(
        m_decodeTask, [](void* arg) { static_cast<CMusic*>(arg)->m_state = DONE; }, this);
}

// ---- For everybody ----

HMusic SndMusicPlay(const char16_t* fileName, const SndPlayInfo& info) {
    ASSERT(!(info.flags & SND_FLAG_NO_HANDLE));
    CMusicHandle* handle = new CMusicHandle;
    const HMusic music = HandleCreate<HMusic>(handle, "HMusic", MUSIC_KEY);
    if (!SndIsOff()) new CMusic(fileName, info, handle);
    return music;
}

static CMusicHandle* Get(HMusic music) {
    CMusicHandle* handle = HandleGet<CMusicHandle>(music, MUSIC_KEY);
    ASSERT(handle);
    return handle;
}

bool SndMusicIsPlaying(HMusic music) {
    return Get(music)->m_music;
}

void SndMusicSetVolume(HMusic music, f32 volume) {
    CMusic* piece = Get(music)->m_music;
    if (!piece) return;
    piece->m_info.userVolume = SndVolumeToMillibels(volume);
    piece->UpdateVolume();
}

void SndMusicUpdateVolume(u32 type) {
    if (type == SND_TYPE_MUSIC && s_queue.Head()) s_queue.Head()->UpdateVolume();
}

static void FreeWaiting(const CMusic* kept) {
    CMusic* next;
    for (CMusic* music = s_queue.Head(); music; music = next) {
        next = s_queue.Next(music);
        if (music != s_queue.Head() && music != kept) delete music;
    }
}

void SndMusicStopAll() {
    FreeWaiting(nullptr);
    if (CMusic* current = s_queue.Head()) current->Stop();
}

void SndMusicFadeOut(u32 ms) {
    if (CMusic* current = s_queue.Head()) current->m_fadeOutMs = std::min(ms, MAX_FADE_OUT_MS);
    SndMusicStopAll();
}

void SndMusicFreeAll() {
    while (CMusic* music = s_queue.Head())
        delete music;
}

void SndMusicUpdate() {
    CMusic* current = s_queue.Head();
    if (!current || current->Update()) return;
    FreeWaiting(s_queue.Tail());
    delete current;
}
