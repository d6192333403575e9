#pragma once
#include "Model/MdlApi.h"
#include "Text/ConstSound.h"

// The sounds of agents. Each comes from a place; `isPlayer` gives it the priority of what happens to the character whom
// the game view follows. A model without a sound for something is silent.

void AvSoundStartup();
void AvSoundShutdown();

const char16_t* AvSoundPickModelSound(HModel model, u32 soundId);  // one of its files for that key, or null
void AvSoundPlayFile(const char16_t* file, const Coord3f& position, bool isPlayer);
void AvSoundModelEvent(HModel model, ESoundEvent event, const Coord3f& position,
                       bool isPlayer);  // the model may be null

enum EAvSoundEffect : u32 { SOUND_EFFECT_SKILL_END = 0, SOUND_EFFECTS = 1 };
void AvSoundEffect(u32 effect, const Coord3f& position, bool isPlayer);

// ---- Bodies; materials are bits of ESoundMaterial ----
void AvSoundFootstep(HModel model, u32 foot, u32 step, u32 tileType, const Coord3f& position, bool isPlayer);
enum EAvBodySound : u32 { BODY_SOUND_STEP = 0, BODY_SOUND_FALL = 1 };
void AvSoundBodyFall(u32 kind, u32 materials, const Coord3f& position, bool isPlayer);

// ---- Fights; kinds are those of ESoundClass ----
u32 AvSoundTileType(u32 code);  // the kind of an item's or a projectile's sound code
void AvSoundSwing(f32 seconds, const Coord3f& from, const Coord3f& to, bool isPlayer);  // of what flies for so long
void AvSoundHit(HModel model, u32 kind, u32 targets, const Coord3f& position, f32 range, bool isCritical, bool isKill,
                bool isPlayer);
void AvSoundBuildUp(u32 kind, u32 materials, u32 outcome, const Coord3f& position, bool isPlayer);  // of a vain blow

// How many blows have fallen in the last few seconds.
class CAvHitRate {
public:
    u32 Add(f32 now);  // answers the count with this one

private:
    static constexpr u32 BUCKETS = 4;
    u32 m_counts[BUCKETS] = {};
    u32 m_oldest = 0;
    f32 m_start = 0;  // of the oldest bucket
    u32 m_total = 0;
};
