#include "Sound/SndCacheInternal.h"

#include "Base/File.h"
#include "Base/Log.h"
#include "Base/OsSystem.h"

constexpr u32 KIND_MASK = SND_FLAG_PAN | SND_FLAG_PITCH | SND_FLAG_3D | SND_FLAG_FILTER;
constexpr u32 MIB = 0x100000;

static THash<CSndCacheImp, SndCacheKey>& Entries() {
    static THash<CSndCacheImp, SndCacheKey> s_entries(&CSndCacheImp::m_hashLink);
    return s_entries;
}
static TList<CSndCacheImp> s_pending(&CSndCacheImp::m_pendingLink);
static TList<CSndCacheImp> s_lru(&CSndCacheImp::m_lruLink);  // without sounds, the oldest first
static u32 s_cacheBytes;
static u32 s_budget;

// ---- Loading ----

CSndCacheImp::CSndCacheImp(const char16_t* name, u32 flags) : SndCacheKey{m_name, flags & KIND_MASK}, m_flags(flags) {
    StrCopy(m_name, name, PATH_CHARS);
    Open();
}

CSndCacheImp::~CSndCacheImp() {
    ASSERT(m_sounds.IsEmpty());
    if (m_buffer) SndGetDevice()->ReleaseSound(m_buffer);
    SetBytes(0);
    HandleCloseSafe(m_code);
    HandleCloseSafe(m_decode);
    Close();
    if (m_filter) m_filter->Release();
}

void CSndCacheImp::Open() {
    m_file = FileOpen(m_name, FILE_OPEN_READ);
    const bool wasMissing = m_state == MISSING;
    m_state = m_file ? READING : MISSING;
    if (!m_file && !wasMissing) LogMsg(LOG_ERROR, "Sound '%S' not found", FileGetDisplayName(m_name).c_str());
    s_pending.Link(this);
}

void CSndCacheImp::Close() {
    if (m_data.data()) FileUnlock(m_file, m_data.data());
    m_data = {};
    HandleCloseSafe(m_file);
    m_file = {};
}

void CSndCacheImp::SetBytes(u32 bytes) {
    ASSERT(s_cacheBytes >= m_cacheBytes);
    s_cacheBytes += bytes - m_cacheBytes;
    m_cacheBytes = bytes;
}

void CSndCacheImp::Retry(u32 flags) {
    if (m_state < LEFT_OUT) return;
    m_flags = flags;
    Open();
}

// Short effects that nobody would hear, or that come when the machine has enough to do, are left out.
bool CSndCacheImp::IsWorthDecoding() const {
    const u32 type = m_flags & SND_TYPE_MASK;
    if (m_flags & SND_FLAG_LOOPING || type >= SND_TYPE_MUSIC) return true;
    return SndGetTypeScale(type) >= 0.01f && SndGetDecodesInFlight() < SndGetDecodeLimit();
}

void CSndCacheImp::Parse() {
    m_data = FileLock(m_file);
    if (RiffGetType(m_data) == RIFF_TYPE_SOUND) {
        const HRiff riff = RiffOpen(RIFF_OPEN_IN_PLACE, m_data);
        m_code = SndScriptLoad(m_name, riff);
        HandleClose(riff);
        SetBytes(static_cast<u32>(m_data.size()));
        m_state = SCRIPT;
        Close();
        return;
    }
    if (!IsWorthDecoding()) {
        m_state = LEFT_OUT;
        Close();
        return;
    }
    if (m_flags & SND_FLAG_FILTER && !m_filter) {
        m_filter = new CSndFilter;
        m_filter->AddRef();
    }
    m_state = SndIsStreamed(m_data, m_flags) ? STREAMED : DECODING;
    if (m_state == DECODING) m_decode = SndDecodeCreate(m_file, m_flags, m_filter);
}

bool CSndCacheImp::Load() {
    if (m_state == READING && FileIsReady(m_file)) Parse();
    if (m_state == DECODING) {
        SndDecodeResult result;
        if (!SndDecodePoll(&m_decode, &result)) return false;
        m_state = result.sound ? DECODED : SILENT;
        m_buffer = result.sound;
        m_format = result.format;
        SetBytes(result.sound ? result.bytes : 0);
        Close();
    }
    return m_state != READING;
}

void CSndCacheImp::Advance() {
    if (!Load()) return;
    std::vector<CSoundImp*> sounds;  // starting one may end others
    for (CSoundImp* sound = m_sounds.Head(); sound; sound = m_sounds.Next(sound))
        sounds.push_back(sound);
    const auto isPlainEffect = [](const CSoundImp* sound) {
        return !(sound->GetInfo().flags & (KIND_MASK | SND_FLAG_LOOPING | SND_FLAG_TIMED));
    };
    bool isWaiting = false, hasPlainEffect = false;
    for (CSoundImp* sound : sounds) {
        if (!sound->IsWaiting()) continue;
        // Those that were asked for one after the other while the file was read would now sound at once.
        if (m_state == DECODED && isPlainEffect(sound) && std::exchange(hasPlainEffect, true))
            sound->Destroy();
        else if (m_state == SCRIPT)
            sound->StartScript(m_code);
        else if (m_state == STREAMED && !sound->StartStreaming())
            isWaiting = true;
        else if (!sound->Start())
            sound->Destroy();
    }
    if (!isWaiting)
        m_pendingLink.Unlink();
    else if (!m_pendingLink.IsLinked())
        s_pending.Link(this);
}

// ---- Its sounds ----

void CSndCacheImp::Add(CSoundImp* sound) {
    m_sounds.Link(sound);
    m_lruLink.Unlink();
}

void CSndCacheImp::Remove(CSoundImp* sound) {
    m_sounds.Unlink(sound);
    if (m_sounds.IsEmpty()) s_lru.Link(this);
}

SndDeviceSound* CSndCacheImp::CreateVoice() {
    if (m_state != DECODED) return nullptr;
    SndDeviceSound* voice = SndGetDevice()->DuplicateSound(m_buffer);
    if (!voice) {  // decoded again when it is next asked for
        SndGetDevice()->ReleaseSound(m_buffer);
        m_buffer = nullptr;
        SetBytes(0);
        m_state = LEFT_OUT;
    }
    if (m_filter) m_filter->Reset();
    return voice;
}

HDecodeTask CSndCacheImp::CreateStream(u32 flags) {
    return SndDecodeCreate(m_file, flags | SND_FLAG_STREAMING, m_filter);
}

bool CSndCacheImp::PollStream(HDecodeTask* stream, SndDeviceSound** sound) {
    SndDecodeResult result;
    if (!SndDecodePoll(stream, &result)) return false;
    if (!result.sound) {
        m_state = SILENT;
        return true;
    }
    *sound = result.sound;
    m_format = result.format;
    m_bufferSize = result.bytes;
    SetBytes(m_cacheBytes + m_bufferSize);
    if (m_filter) m_filter->Reset();
    return true;
}

void CSndCacheImp::RemoveStream() {
    ASSERT(m_cacheBytes >= m_bufferSize);
    SetBytes(m_cacheBytes - m_bufferSize);
}

void CSndCacheImp::UpdateFilter(u32 elapsedMs) {
    if (!m_filter) return;
    m_filter->SetStep(elapsedMs * m_format.channels);
    m_filterLevel = m_filter->GetLevel();
}

// ---- The cache ----

void SndCacheSetBudget() {
    OsMemoryStatus memory;
    OsGetMemoryStatus(&memory);
    if (memory.totalPhysical < 272 || SndGetDeviceChoice() == SND_DEVICE_OPENAL)
        s_budget = 16 * MIB;
    else
        s_budget = memory.totalPhysical < 400 ? 32 * MIB : 64 * MIB;
}

void SndCacheRequest(const char16_t* name, CSoundHandle* handle, const SndPlayInfo& info) {
    CSndCacheImp* entry = Entries().Find({name, info.flags & KIND_MASK});
    if (!entry) {
        entry = new CSndCacheImp(name, info.flags);
        Entries().Add(entry);
    } else if (info.flags & SND_FLAG_UNIQUE && entry->HasSounds()) {
        return;
    }
    entry->Retry(info.flags);
    new CSoundImp(entry, handle, info);
    entry->Advance();
}

void SndCacheUpdate() {
    CSndCacheImp* next;
    for (CSndCacheImp* entry = s_pending.Head(); entry; entry = next) {
        next = s_pending.Next(entry);
        entry->Advance();
    }
}

void SndCacheTrim() {
    while (s_cacheBytes >= s_budget && s_lru.Head())
        delete s_lru.Head();
}

void SndCacheUpdateVolumes(u32 type) {
    for (CSndCacheImp* entry = Entries().Head(); entry; entry = Entries().Next(entry)) {
        const TList<CSoundImp>& sounds = entry->GetSounds();
        for (CSoundImp* sound = sounds.Head(); sound; sound = sounds.Next(sound))
            if (type == SND_ALL_TYPES || (sound->GetInfo().flags & SND_TYPE_MASK) == type) sound->UpdateVolume();
    }
}

void SndCacheDestroySounds(bool withScripts) {
    for (CSndCacheImp* entry = Entries().Head(); entry; entry = Entries().Next(entry)) {
        const TList<CSoundImp>& sounds = entry->GetSounds();
        if (!withScripts && entry->IsScript()) continue;
        while (CSoundImp* sound = sounds.Head())
            sound->Destroy();
    }
}

static bool IsLasting(const CSoundImp* sound) {
    const u32 flags = sound->GetInfo().flags;
    const bool isLong = flags & SND_FLAG_STREAMING || sound->IsWaiting();
    return flags & SND_FLAG_LOOPING || (isLong && !sound->GetHandle() && !sound->m_isClosed);
}

std::vector<SndLasting> SndCacheListLasting() {
    std::vector<SndLasting> lasting;
    for (CSndCacheImp* entry = Entries().Head(); entry; entry = Entries().Next(entry)) {
        const TList<CSoundImp>& sounds = entry->GetSounds();
        for (CSoundImp* sound = sounds.Head(); sound && !entry->IsScript(); sound = sounds.Next(sound)) {
            if (!IsLasting(sound)) continue;
            lasting.push_back({entry->GetName(), sound->GetHandle(), sound->GetInfo()});
            lasting.back().info.flags &= ~(SND_FLAG_STREAMING | SND_FLAG_COUNTED);
        }
    }
    return lasting;
}

void SndCacheDestroy(bool withScripts) {
    CSndCacheImp* next;
    for (CSndCacheImp* entry = Entries().Head(); entry; entry = next) {
        next = Entries().Next(entry);
        if (withScripts || !entry->IsScript()) delete entry;
    }
    ASSERT(!withScripts || (!s_pending.Head() && !s_lru.Head()));
}

u32 SndCacheGetBytes() {
    return s_cacheBytes;
}
