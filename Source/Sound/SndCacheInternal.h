#pragma once
#include "Base/Hash.h"
#include "Base/Path.h"
#include "Base/Str.h"
#include "Sound/SndFilterInternal.h"
#include "Sound/SndSoundInternal.h"

// Pan, pitch and position need different voices, so each such kind has its own copy of a file's sound.
struct SndCacheKey {
    const char16_t* name;
    u32 kind;
    u32 GetHash() const { return StrHashI(name); }
    bool operator==(const SndCacheKey& other) const { return kind == other.kind && !StrCmpI(name, other.name); }
};

// A sound file: decoded once for all its sounds, or streamed for each of them, or a script. It stays after its
// last sound, until the memory is needed.
class CSndCacheImp : public SndCacheKey {
public:
    CSndCacheImp(const char16_t* name, u32 flags);
    ~CSndCacheImp();
    void Advance();         // loads a step further, or starts the sounds that wait
    void Retry(u32 flags);  // loads what was left out, or what wasn't there

    void Add(CSoundImp* sound);
    void Remove(CSoundImp* sound);
    bool HasSounds() const { return !m_sounds.IsEmpty(); }
    const TList<CSoundImp>& GetSounds() const { return m_sounds; }
    bool IsScript() const { return m_state == SCRIPT; }

    // ---- For its sounds ----
    const char16_t* GetName() const { return m_name; }
    const SndWaveFormat& GetFormat() const { return m_format; }
    SndDeviceSound* CreateVoice();  // null when there is none
    HDecodeTask CreateStream(u32 flags);
    bool PollStream(HDecodeTask* stream, SndDeviceSound** sound);
    void RemoveStream();  // that had a sound
    void UpdateFilter(u32 elapsedMs);
    f32 GetFilterLevel() const { return m_filterLevel; }

    THashLink m_hashLink;
    TLink m_pendingLink;
    TLink m_lruLink;

private:
    // What was left out or missing is looked for again when it is next wanted.
    enum EState : u8 { READING, DECODING, DECODED, STREAMED, SCRIPT, SILENT, LEFT_OUT, MISSING };
    void Open();
    void Close();
    bool Load();
    void Parse();
    bool IsWorthDecoding() const;
    void SetBytes(u32 bytes);

    EState m_state = SILENT;
    u32 m_flags;  // of the request that loaded it
    char16_t m_name[PATH_CHARS];
    TList<CSoundImp> m_sounds{&CSoundImp::m_cacheLink};
    HFile m_file;
    std::span<const u8> m_data;
    HDecodeTask m_decode;
    SndDeviceSound* m_buffer = nullptr;
    HSndScriptCode m_code;
    CSndFilter* m_filter = nullptr;
    f32 m_filterLevel = 0;
    SndWaveFormat m_format;
    u32 m_cacheBytes = 0;
    u32 m_bufferSize = 0;  // of a stream's ring
};

void SndCacheSetBudget();  // by the machine's memory
void SndCacheRequest(const char16_t* name, CSoundHandle* handle, const SndPlayInfo& info);
void SndCacheUpdate();
void SndCacheTrim();
constexpr u32 SND_ALL_TYPES = SND_NUM_TYPES;
void SndCacheUpdateVolumes(u32 type);
void SndCacheDestroySounds(bool withScripts);
// What goes on by itself, so that nobody looks whether it has ended: loops, and long sounds without a handle.
struct SndLasting {
    std::u16string name;
    CSoundHandle* handle;
    SndPlayInfo info;
};
std::vector<SndLasting> SndCacheListLasting();
void SndCacheDestroy(bool withScripts);  // once the sounds are gone
u32 SndCacheGetBytes();
