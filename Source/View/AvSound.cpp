/*
 * Turns what happens to agents into sounds: it picks a file, from the model's own or from constant
 * tables, and starts it at a place. Plain sounds go through AvSoundPlayFile, which asks for no
 * handle; sounds whose scripts read values go through PlayWithValues, which sets the values on the
 * handle before letting go of it. The shared state is a scratch array for picking files and a
 * count of recent hits that decides when the noise of a crowd is added. AvSoundStartup must reset
 * that count whenever the trigger clock starts again.
 */
#include "View/AvSound.h"

#include <algorithm>
#include <bit>
#include <utility>

#include "Base/Math.h"
#include "Base/Time.h"
#include "Sound/SndMain.h"
#include "Text/ConstFile.h"
#include "View/AvTrigger.h"

namespace {

constexpr u32 FILE_BUILD_UP = 276806;

// By kind; 0: none.
constexpr u32 s_defaultHits[SOUND_CLASSES] = {0,      0,      0,      0,      0,      0,      0,     0,
                                              111858, 107746, 111859, 107738, 111861, 107742, 111860};
// By kind too; a kind with 0 here adds no crowd sound, however many hits fall.
constexpr u32 s_crowdHits[SOUND_CLASSES] = {0, 0, 78952, 78953, 175227, 205545, 0, 35027};

// Scratch for AvSoundPickModelSound, which clears it on each call but keeps its memory; nothing
// may hold on to its content between calls.
std::vector<const char16_t*> s_reusableFileArray;
CAvHitRate s_hitRate;

u32 GetFlags(bool isPlayer) {
    return SND_TYPE_EFFECT | (isPlayer ? u32{SND_FLAG_PRIORITY} : 0);
}

struct ScriptValue {
    ESoundValue key;
    i32 value;
};
void PlayWithValues(const char16_t* file, const Coord3f& position, f32 range, bool isPlayer,
                    std::initializer_list<ScriptValue> values) {
    const HSound sound = SndPlayAt(file, GetFlags(isPlayer), position, range);
    if (!sound) return;
    // Zeros are skipped, so a hit that is neither critical nor a kill sets no value at all.
    for (const ScriptValue& value : values)
        if (value.value) SndSetSoundValue(sound, value.key, value.value);
    SndDetach(sound);  // scripts end with their handles
    HandleClose(sound);
}

// Picks one of the set bits at random by clearing the lowest set bit a random number of times and
// then isolating the lowest that is left. With 0b10110 and one bit to skip, 0b10100 remains and
// the answer is 0b100. `bits` must not be 0, as the shift would then be by 32.
u32 PickBit(u32 bits) {
    const u32 count = static_cast<u32>(std::popcount(bits));
    for (u32 skipped = count > 1 ? RandU32() % count : 0; skipped; --skipped)
        bits &= bits - 1;
    return 1u << std::countr_zero(bits);
}

// Goes from the particular to the general: the two keys of this material in turn, then the key for
// any hit. The first key for which the model has a file wins; null means that it has none of them.
const char16_t* PickBodyHit(HModel model, u32 material) {
    const u32 index = MathHighBitPos(material);
    for (const u32 key : {ConstSoundGetHitKey(index, 0), ConstSoundGetHitKey(index, 1), SOUND_KEY_ANY_HIT})
        if (const char16_t* const file = AvSoundPickModelSound(model, key)) return file;
    return nullptr;
}

}  // namespace

void AvSoundStartup() {
    // The trigger clock goes back to 0 when it is started; an old `m_start` would then lie ahead
    // of the time that CAvHitRate::Add is given, and the difference would be negative.
    s_hitRate = {};
}

void AvSoundShutdown() {
    s_reusableFileArray = {};
}

const char16_t* AvSoundPickModelSound(HModel model, u32 soundId) {
    std::vector<const char16_t*>& files = s_reusableFileArray;
    files.clear();
    ModelGetSoundFiles(model, soundId, &files);
    if (files.empty()) return nullptr;
    return files[files.size() == 1 ? 0 : RandU32() % files.size()];
}

void AvSoundPlayFile(const char16_t* file, const Coord3f& position, bool isPlayer) {
    if (file) SndPlayAt(file, GetFlags(isPlayer) | SND_FLAG_NO_HANDLE, position, 0);
}

void AvSoundModelEvent(HModel model, ESoundEvent event, const Coord3f& position, bool isPlayer) {
    if (model) AvSoundPlayFile(AvSoundPickModelSound(model, ConstSoundGetEventKey(event)), position, isPlayer);
}

void AvSoundEffect(u32 effect, const Coord3f& position, bool isPlayer) {
    constexpr u32 FILES[SOUND_EFFECTS] = {230194};
    ASSERT(effect < SOUND_EFFECTS);
    AvSoundPlayFile(ConstFileName(FILES[effect]), position, isPlayer);
}

// ---- Bodies ----

void AvSoundFootstep(HModel model, u32 foot, u32 step, u32 tileType, const Coord3f& position, bool isPlayer) {
    ASSERT(tileType);
    const u32 key = ConstSoundGetFootstepKey(tileType, step ? step : SOUND_STEP_DEFAULT, foot);
    // A key past the range of footsteps is dropped here, so that it can't pick a sound that the
    // model has for something else.
    if (key <= SOUND_FOOTSTEP_KEYS) AvSoundPlayFile(AvSoundPickModelSound(model, key), position, isPlayer);
}

void AvSoundBodyFall(u32 kind, u32 materials, const Coord3f& position, bool isPlayer) {
    static constexpr struct {
        u32 material;
        u32 files[2];  // by kind
    } SOUNDS[] = {{SOUND_MATERIAL_MAIL, {230139, 230128}},
                  {SOUND_MATERIAL_LEATHER, {230040, 230029}},
                  {SOUND_MATERIAL_PLATE, {230106, 230095}},
                  {SOUND_MATERIAL_CLOTH, {230073, 230062}}};
    // The player's falls need quality 1, those of others 2. The check of `kind` also keeps the
    // index into `files` within its two entries.
    if (SndGetQuality() < (isPlayer ? 1u : 2u) || kind > BODY_SOUND_FALL) return;
    // Only one sound is played: with several materials the order of the table decides, so mail and
    // cloth together sound like mail.
    for (const auto& sound : SOUNDS)
        if (materials & sound.material) return AvSoundPlayFile(ConstFileName(sound.files[kind]), position, isPlayer);
}

// ---- Fights ----

u32 AvSoundTileType(u32 code) {
    static constexpr u8 KINDS[] = {3, 3, 3, 9, 12, 13, 8, 10, 14, 3, 3, 11, 3, 10};
    return code < std::size(KINDS) ? KINDS[code] : u32{SOUND_CLASS_HAMMER};
}

void AvSoundSwing(f32 seconds, const Coord3f& from, const Coord3f& to, bool isPlayer) {
    constexpr f32 NEAR_THE_END = 0.9f, OWN_SECONDS = 0.22f, SHORTEST_MS = 100;
    // A flight of 1 second gives about 780 ms; one of 0.3 seconds would give 80 and is raised to
    // 100.
    const i32 ms = static_cast<i32>(std::max((seconds - OWN_SECONDS) * 1000, SHORTEST_MS));
    PlayWithValues(ConstFileName(FILE_SOUND_FLIGHT), from + (to - from) * NEAR_THE_END, 0, isPlayer,
                   {{SOUND_VALUE_FLIGHT_MS, ms}});
}

// Counts over a sliding window of four buckets of 1.5 seconds, kept as a ring that begins at
// `m_oldest`. With `m_start` 0 and `now` 7 the bucket would be 4, so the oldest is emptied and
// taken off the total, the start moves to 1.5, and the hit goes into bucket 3. `now` must not lie
// before `m_start`.
u32 CAvHitRate::Add(f32 now) {
    constexpr f32 BUCKET_SECONDS = 1.5f;
    // After 12 seconds or more every bucket is out of date, so starting afresh gives the same
    // count and keeps the loop below short.
    if (now - m_start >= 2 * BUCKETS * BUCKET_SECONDS) {
        *this = {};
        m_start = now;
    }
    u32 bucket = static_cast<u32>((now - m_start) / BUCKET_SECONDS);
    for (; bucket >= BUCKETS; --bucket) {
        m_start += BUCKET_SECONDS;
        m_total -= std::exchange(m_counts[m_oldest], 0);
        m_oldest = (m_oldest + 1) % BUCKETS;
    }
    ++m_counts[(m_oldest + bucket) % BUCKETS];
    return ++m_total;
}

void AvSoundHit(HModel model, u32 kind, u32 targets, const Coord3f& position, f32 range, bool isCritical, bool isKill,
                bool isPlayer) {
    constexpr u32 CROWD = 15, CROWD_ODDS = 6;
    ASSERT(kind < SOUND_CLASSES);
    // Add stands first in the condition so that every hit is counted, whatever its kind. Above 15
    // hits in the window, one in six brings the crowd sound, in addition to its own.
    if (s_hitRate.Add(static_cast<f32>(TriggerGetClock())) > CROWD && s_crowdHits[kind] && !(RandU32() % CROWD_ODDS))
        SndPlayAt(ConstFileName(s_crowdHits[kind]), SND_TYPE_EFFECT | SND_FLAG_NO_HANDLE, position, range);

    ASSERT(targets);
    const u32 material = PickBit(targets);
    const auto play = [&](const char16_t* file) {
        PlayWithValues(file, position, range, isPlayer,
                       {{SOUND_VALUE_CRITICAL, isCritical}, {SOUND_VALUE_KILL, isKill}});
    };
    // A blow with the body uses the sounds of the model; if it has none, it counts as a hammer
    // from here on, for the tables below.
    if (kind == SOUND_CLASS_BODY) {
        if (const char16_t* const file = PickBodyHit(model, material)) return play(file);
        kind = SOUND_CLASS_HAMMER;
    }
    // The file for this pair of kind and material comes first, then the default of the kind; if
    // both are 0 the hit is silent.
    const u32 own = ConstSoundGetHitFile(kind, material);
    if (const u32 fileId = own ? own : s_defaultHits[kind]) play(ConstFileName(fileId));
}

void AvSoundBuildUp(u32 kind, u32 materials, u32 outcome, const Coord3f& position, bool isPlayer) {
    // Unlike a hit, which picks one material at random, this passes on the highest bit of all
    // materials.
    PlayWithValues(ConstFileName(FILE_BUILD_UP), position, 0, isPlayer,
                   {{SOUND_VALUE_WEAPON, static_cast<i32>(kind)},
                    {SOUND_VALUE_OUTCOME, static_cast<i32>(outcome)},
                    {SOUND_VALUE_MATERIAL, static_cast<i32>(MathHighBitPos(materials))}});
}
