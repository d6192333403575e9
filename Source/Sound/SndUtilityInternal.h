#pragma once
#include "Base/Hash.h"
#include "Sound/SndScriptOp.h"

// Volumes, and the categories that limit how many sounds of a kind play at once.

i32 SndVolumeToMillibels(f32 volume);  // below 0.01: silence
f32 SndMillibelsToVolume(i32 millibels);

// A volume on its way from one level to another.
class CSndFade {
public:
    void SetLevel(f32 level);                     // at once
    void Start(f32 target, u32 ms);               // from the current volume
    void SetScale(f32 scale);                     // multiplies the level, from the next step on
    void Step();                                  // to the time of the update
    i32 GetCurrent() const { return m_current; }  // in millibels
    bool IsActive() const { return m_isActive; }

private:
    f32 m_scale = 1;
    f32 m_start = 1;
    f32 m_target = 1;
    u32 m_startMs = 0;
    u32 m_endMs = 0;
    i32 m_current = 0;
    bool m_isActive = false;
};

constexpr u32 SND_CATEGORY_DEFAULT = 0xD2FA8D3F;
constexpr u32 SND_CATEGORY_MUSIC = 0x300A2B5B;

struct CSndCategory : THashKeyVal<u32> {
    explicit CSndCategory(u32 key) : THashKeyVal(key) {}
    u32 GetNumPlaying() const { return m_playing; }
    void UpdateLimit();

    THashLink m_hashLink;
    i32 m_volume = 0;   // in millibels, for all its sounds
    i32 m_effects = 0;  // how much of them the reverb gets
    u32 m_playing = 0;
    i32 m_maxSounds = 0;
    i32 m_limit = 0;
    i32 m_minSounds = 0;
    u32 m_soundType = 0;  // of sounds that have none
    u32 m_3dMode = 0;     // of scripts that don't choose one
    bool m_isSolo = false;
    bool m_isMute = false;
};

CSndCategory* SndCategoryGet(u32 key);  // or the default one
void SndCategoryUpdateLimits();
void SndCategoryDestroyAll();
