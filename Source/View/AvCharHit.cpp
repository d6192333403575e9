/*
 * Turns blows, steps and water into sounds, ghosts and overlays. HitReaction runs on the one who
 * strikes and drives the target: its material for the sound, its hit ghost, its flinch.
 * UpdateWater keeps the two water states that Footstep reads to choose a surface. Much of it
 * depends on IsFollowed, which gives priority to the sounds of the character in view and reserves
 * step ghosts and water rings for it.
 */
#include <algorithm>
#include <utility>

#include "Base/Math.h"
#include "Base/Time.h"
#include "Game/Mission/MsCli.h"
#include "Map/MapApi.h"
#include "View/AvChar.h"
#include "View/AvFootprint.h"
#include "View/AvManager.h"
#include "View/AvUtil.h"

// What one sees and hears when a body is hit, and when it touches the ground or the water.

namespace {

constexpr u32 MODEL_EFFECT_FLASH = 8;
constexpr u32 SLOT_CHEST = 2, SLOT_LEGS = 3;

// Multiples of 4, because Footstep divides by 4 for the sound: deep water, 36, becomes 9.
enum ESurface : u32 {  // of the map
    SURFACE_GROUND = 4,
    SURFACE_PROP = 12,
    SURFACE_SHALLOW_WATER = 32,
    SURFACE_DEEP_WATER = 36,
};

u32 GetStepGhost(u32 surface) {
    constexpr std::pair<u32, u32> FILES[] = {{SURFACE_GROUND, 9167}, {44, 51367}, {24, 74041}, {48, 153614}};
    // Surfaces without an entry, such as props and both kinds of water, yield file 0.
    const auto found = std::ranges::find(FILES, surface, &std::pair<u32, u32>::first);
    return found == std::end(FILES) ? 0 : found->second;
}

}  // namespace

// ---- Effects on the body ----

bool CAvChar::IsFollowed(const CAvChar* other) const {
    // With another character given, it is enough that either of the two is followed.
    return TestState(AV_CHAR_FOLLOWED) || (other && other->TestState(AV_CHAR_FOLLOWED));
}

u32 CAvChar::GetGhostFlags(const CAvChar* other) const {
    return IsFollowed(other) ? u32{GHOST_FLAG_PRIORITY_SOUNDS} : 0;
}

void CAvChar::SpawnGhost(u32 fileId, u32 target) {
    AvSpawnGhost(
        {.fileId = fileId, .owner = GetId(), .type = SPAWN_LINKED, .flags = GetGhostFlags(), .target = target});
}

void CAvChar::Flash() {
    constexpr f32 SECONDS = 0.15f;
    // The state keeps a second hit from adding the effect twice; the trigger set below ends the
    // flash.
    if (!ManagerLabelsShown() || TestState(AV_CHAR_FLASHES)) return;
    SetState(AV_CHAR_FLASHES, true);
    ModelAddEffect(GetModel(), MODEL_EFFECT_FLASH);
    AddTrigger(TRIGGER_TYPE_FLASH_END, SECONDS);
}

void CAvChar::EndFlash() {
    // Harmless when no flash is running, so it can be called at any time.
    if (!TestState(AV_CHAR_FLASHES)) return;
    SetState(AV_CHAR_FLASHES, false);
    ModelRemoveEffect(GetModel(), MODEL_EFFECT_FLASH);
}

// ---- Blows ----

u32 CAvChar::GetBodyMaterial(u32 slot) const {
    static constexpr std::pair<u32, ESoundMaterial> MATERIALS[] = {
        // by class flags of models
        {0x1, SOUND_MATERIAL_BONE},    {0x10, SOUND_MATERIAL_MAIL},    {0x8, SOUND_MATERIAL_CLOTH},
        {0x80, SOUND_MATERIAL_SPIRIT}, {0x400, SOUND_MATERIAL_SHELL},  {0x800, SOUND_MATERIAL_LEATHER},
        {0x100, SOUND_MATERIAL_WOOD},  {0x2000, SOUND_MATERIAL_STONE}, {0x4000, SOUND_MATERIAL_PLATE}};
    // The player's material depends on the armour in the slot. For others the whole model answers,
    // and the slot is ignored.
    const u32 classFlags = m_player ? CpsGetItemClassFlags(m_composite, slot) : ModelGetClassFlags(GetModel());
    u32 materials = 0;
    // Materials add up: class flags 0x11 give bone and mail together. Flesh is used only when
    // nothing matches.
    for (const auto& [classFlag, material] : MATERIALS)
        if (classFlags & classFlag) materials |= material;
    return materials ? materials : u32{SOUND_MATERIAL_FLESH};
}

// Of the place where a blow lands; most hit the trunk.
u32 CAvChar::PickBodyMaterial() const {
    // Repeats are weights: of eight entries the chest has three, the legs two, and slots 4, 5 and
    // 6 one each.
    constexpr u32 SLOTS[] = {SLOT_CHEST, SLOT_CHEST, SLOT_CHEST, SLOT_LEGS, SLOT_LEGS, 4, 5, 6};
    return GetBodyMaterial(SLOTS[RandU32() % std::size(SLOTS)]);
}

void CAvChar::HitReaction(u32 targetId, u32 flags, u32 soundWord) {
    constexpr f32 FAR_RANGE = 2000;  // the player hears his own shots land
    CAvChar* const target = ManagerFindChar(targetId);
    if (!target) return;
    const bool isCritical = flags & AV_HIT_CRITICAL;
    if (!(flags & AV_HIT_NO_SOUND)) {
        const bool shoots = m_modelClass == AV_MODEL_CLASS_BOW || m_modelClass == AV_MODEL_CLASS_WAND ||
                            m_modelClass == AV_MODEL_CLASS_STAFF;
        // Health shown as zero makes this the killing blow, so the health must be up to date
        // before the reaction.
        const bool isKill = target->m_data.stats[AV_CHAR_STAT_HEALTH].GetShown() == 0;
        // The sound class is the one RefreshHands stored, unless the hit brings its own. The far
        // range applies only if the striker is followed and holds a bow, wand or staff.
        AvSoundHit(GetModel(), flags & AV_HIT_OWN_SOUND ? AvSoundTileType(soundWord) : m_soundClass,
                   target->PickBodyMaterial(), target->GetPosition(), shoots && IsFollowed() ? FAR_RANGE : 0,
                   isCritical, isKill, IsFollowed(target));
    }
    target->SpawnHitGhost(*this, isCritical ? HIT_GHOST_CRITICAL : HIT_GHOST_NORMAL);
    if (!(flags & AV_HIT_NO_FLINCH)) target->Flinch(isCritical);
}

void CAvChar::Flinch(bool isCritical) {
    // A body that is down or dead must not twitch.
    if (m_animationFlags & AV_ANIM_DOWN || TestState(AV_CHAR_DEAD)) return;
    const u32 animation = m_dataVisible.status & AV_CHAR_STATUS_POSE_2 ? CHAR_ANIMATION_HIT_POSE_2 : CHAR_ANIMATION_HIT;
    AvSequence sequence;
    // Looked up by the stance of the weapon held; without a sequence for it there is no flinch.
    if (!m_animations->Lookup(animation, m_modelClass, &sequence)) return;
    // An overlay lies on top of the running animation, so a hit does not interrupt a swing or a
    // walk.
    if (isCritical)
        ModelPlaySequenceOverlay(GetModel(), sequence.index, 0, 0.4f, 0.1f, 0.3f, 0.8f);
    else
        ModelPlaySequenceOverlay(GetModel(), sequence.index, 0, 0.25f, 0.05f, 0.2f, 0.5f);
}

// On the side that faces the other one.
void CAvChar::SpawnHitGhost(const CAvChar& other, EHitGhost choice) {
    constexpr u32 FILES[] = {9172, 284021, 80843};
    // Height is subtracted, as z grows downwards. With a radius of 40 and a height of 100 the
    // ghost sits 20 out and 45 up.
    constexpr f32 OUT = 0.5f, UP = 0.45f;  // of its radius and its height
    const Coord3f way = other.GetPosition() - GetPosition();
    // Two bodies on the same spot have no direction between them, and a zero vector cannot be
    // normalized, so the x axis is used.
    const Coord2f side =
        (way.x == 0 && way.y == 0 ? Coord2f{1, 0} : MathNormalize(Coord2f{way.x, way.y})) * (OUT * GetRadius());
    AvSpawnGhost({.fileId = FILES[choice],
                  .owner = GetId(),
                  .type = SPAWN_AT_POSITION,
                  .flags = GetGhostFlags(&other),
                  .position = GetPosition() + Coord3f{side.x, side.y, -UP * GetHeight()}});
}

// The more it loses, the likelier and the louder.
void CAvChar::CryOut(f32 amount) {
    // A loss is a negative amount. At -0.25 the random number must be below 0.5, and the sound is
    // already the middle one; from -0.5 down it is the loudest.
    if (RandFloat() >= -2 * amount) return;
    const ESoundEvent pain = amount > -0.25f  ? SOUND_EVENT_SMALL_PAIN
                             : amount > -0.5f ? SOUND_EVENT_PAIN
                                              : SOUND_EVENT_GREAT_PAIN;
    AvSoundModelEvent(GetModel(), pain, GetPosition(), IsFollowed());
}

// ---- Steps ----

void CAvChar::Footstep(u32 foot) {
    constexpr u32 FEET[] = {0x0932A411, 0x5F19F6F2};  // action points
    constexpr u32 MAP_WITHOUT_SPLASHES = 677;
    constexpr f32 LEAD_SECONDS = 0.06f;
    const MapPoint point = GetMapPoint();
    u32 surface = MapGetSurface(point);
    // Water hides the ground beneath it, except on the one map without splashes.
    if (TestState(AV_CHAR_IN_WATER) && MissionCliGetMapId() != MAP_WITHOUT_SPLASHES)
        surface = TestState(AV_CHAR_DEEP_IN_WATER) ? SURFACE_DEEP_WATER : SURFACE_SHALLOW_WATER;
    if (IsFollowed()) {
        // Places the ghost where the body will be a moment later: at a speed of 300 it lies 18
        // ahead.
        const Coord3f lead = GetVelocity() * LEAD_SECONDS;
        AvSpawnGhost({.fileId = GetStepGhost(surface),
                      .owner = GetId(),
                      .type = SPAWN_AT_POSITION,
                      .position = GetPosition() + Coord3f{lead.x, lead.y, 0}});
    }
    // Set only after the ghost, so an unknown surface leaves no ghost but still sounds: as 4 / 4 =
    // 1 on plane 0, as 12 / 4 = 3 on others.
    if (!surface) surface = point.plane ? SURFACE_PROP : SURFACE_GROUND;
    u32 primary, secondary;
    AvGetProfessions(GetId(), &primary, &secondary);
    // The cap keeps professions beyond the step sounds from going past SOUND_STEPS.
    AvSoundFootstep(GetModel(), foot, std::min(primary, SOUND_STEPS), surface / 4, GetPosition(), IsFollowed());
    AvSoundBodyFall(BODY_SOUND_STEP, GetBodyMaterial(SLOT_LEGS) | GetBodyMaterial(SLOT_CHEST), GetPosition(),
                    IsFollowed());

    Coord3f position = GetPosition(), found;
    // A model without this action point leaves its print at the character's own position.
    if (AvUtilGetActionPoint(GetModel(), FEET[foot], &found)) position = found;
    // Women use prints 0 and 1, men 2 and 3.
    AvFootprintAdd(point, position, GetFacing(), ModelGetScale(GetModel()), foot + (IsFemale() ? 0 : 2));
}

// ---- Water ----

// The character whom the game view follows makes a splash, and rings while it wades.
void CAvChar::UpdateWater() {
    constexpr f32 DEEP = 24;
    constexpr u32 SEQUENCE_WADE = 0x58EF8DB8, SEQUENCE_STAND = 0xC45A93E0;
    constexpr u32 SPLASHES[] = {0, 43043, 74047, 0}, RINGS[] = {0, 42631, 74046, 143790};  // by the kind of water
    const u32 kind = MapEnvGetWaterKind();
    // A water kind of 0 or beyond the tables counts as depth 0. Both tables are read only when the
    // depth is above 0, so this check also guards their index.
    const f32 depth = kind && kind < std::size(RINGS) ? GetPosition().z - MapGetWaterHeight() : 0;
    // Read before the state is overwritten, or the moment of entry would be lost.
    const bool wasIn = TestState(AV_CHAR_IN_WATER);
    SetState(AV_CHAR_IN_WATER, depth > 0);
    SetState(AV_CHAR_DEEP_IN_WATER, depth > DEEP);

    const bool isWading = m_animationFlags & AV_ANIM_MOVES;
    const u32 sequenceId = isWading ? SEQUENCE_WADE : SEQUENCE_STAND;
    const bool hasRings = depth > 0 && IsFollowed() && !m_dataVisible.IsDead();
    // The splash needs a real entry. A character who comes to be followed while already in the
    // water gets rings alone.
    if (hasRings && !wasIn) AvSpawnGhost({.fileId = SPLASHES[kind], .owner = GetId(), .flags = GetGhostFlags()});
    // Rings are spawned or ended only when the answer changes, not on each update.
    if (std::exchange(m_hasRings, hasRings) != hasRings) {
        if (!hasRings) return EndRings();
        AvSpawnGhost({.fileId = RINGS[kind],
                      .owner = GetId(),
                      .flags = GHOST_FLAG_WATER_EFFECT | GetGhostFlags(),
                      .sequenceId = sequenceId,
                      .duration = NATURAL});
    }
    // Running rings switch sequence when the character starts or stops moving.
    if (std::exchange(m_isWading, isWading) == isWading) return;
    if (CAvGhost* const rings = AvGhostFindWaterEffect(GetId())) AvGhostPlaySequence(rings, sequenceId);
}

void CAvChar::EndRings() {
    // Cancels the spawn as well as ending the ghost, so that rings asked for but not yet there do
    // not turn up later.
    AvSpawnCancel(GetId(), GHOST_FLAG_WATER_EFFECT);
    if (CAvGhost* const rings = AvGhostFindWaterEffect(GetId())) AvGhostEnd(rings, 0);
}
