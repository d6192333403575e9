/*
 * Turns requests for effects into ghosts or into models linked to their owner, as soon as the
 * model file is there. AvSpawnGhost spawns at once if it can and otherwise stores a copy of the
 * request, which AvSpawnUpdate spawns once the file has come or drops when it has waited too long.
 * The owner is looked up at the moment of spawning, so a request whose owner has gone by then
 * comes to nothing, unless it has a position of its own. Waiting times are measured on the trigger
 * clock.
 */
#include "View/AvSpawn.h"

#include <vector>

#include "Game/Mission/MsCli.h"
#include "Graphics/GrModel.h"
#include "Text/ConstEffect.h"
#include "Text/ConstFile.h"
#include "View/AvLink.h"
#include "View/AvManager.h"
#include "View/AvUtil.h"

namespace {

constexpr u32 MODEL_CLASS_BEAM = 0x200;
constexpr u32 SKELETON_FOLLOWS = 0x10, SKELETON_FACES_TARGET = 0x20;

bool IsBeam(HModel model) {
    return ModelGetClassFlags(model) & MODEL_CLASS_BEAM;
}

struct Waiting {
    PendingGhost pending;
    f64 since;
};
std::vector<Waiting> s_waiting;

HModel Build(const PendingGhost& pending) {
    const u32 sounds = pending.flags & GHOST_FLAG_PRIORITY_SOUNDS ? u32{MODEL_CREATE_PRIORITY_SOUNDS} : 0;
    const HModel model =
        ModelCreate(ConstFileName(pending.fileId), pending.position, MODEL_CREATE_NO_IMPOSTOR | sounds);
    ModelSetRenderGroup(model, GR_MODEL_DECAL);
    return model;
}

void Link(const PendingGhost& pending, HModel model, HModel owner) {
    constexpr u32 FLAGS = MODEL_LINK_TRANSIENT | MODEL_LINK_OWN_OPACITY;
    const u32 point = ModelGetLinkPoint(model);
    // A file made for both hands needs two models, one for each hand; any other link point takes
    // the one that the caller has built.
    if (point != AV_POINT_BOTH_HANDS) return ModelLink(owner, point, model, FLAGS);
    const HModel second = Build(pending);
    ModelLink(owner, AV_POINT_LEFT_HAND, model, FLAGS);
    ModelLink(owner, AV_POINT_RIGHT_HAND, second, FLAGS);
    // Spawn closes the first model only, so the second has to be closed here.
    HandleClose(second);
}

CAvGhost* CreateAtOwner(const PendingGhost& pending, HModel model) {
    CAvGhost* const ghost = AvGhostCreateAtAgent(model, pending.sequenceId, pending.duration, pending.owner,
                                                 pending.flags | GHOST_FLAG_AT_ONCE);
    const u32 skeletonFlags = ModelGetSkeletonFlags(model);
    // Any one of these is enough to keep the ghost with its owner: the request, the water flag,
    // the skeleton's own flag, or being a beam.
    if (pending.type & SPAWN_FOLLOWS || pending.flags & GHOST_FLAG_WATER_EFFECT || skeletonFlags & SKELETON_FOLLOWS ||
        IsBeam(model))
        AvGhostFollowAgent(ghost, pending.owner);
    if (!AgentIsValid(pending.target)) return ghost;
    if (IsBeam(model))
        AvGhostSetTarget(ghost, pending.target);
    else if (skeletonFlags & SKELETON_FACES_TARGET)
        AvGhostFaceAgent(ghost, pending.target);
    return ghost;
}

void Spawn(const PendingGhost& pending) {
    const CAvAgent* const owner = ManagerFindAgent(pending.owner);
    // From here on `owner` can be null only with SPAWN_AT_POSITION.
    if (!owner && !(pending.type & SPAWN_AT_POSITION)) return;
    const HModel model = Build(pending);
    // A request to link becomes a ghost after all if the file names no link point or is a beam.
    // Team color and scale reach ghosts only, not linked models.
    if (pending.type & SPAWN_LINKED && ModelGetLinkPoint(model) && !IsBeam(model)) {
        Link(pending, model, owner->GetModel());
    } else {
        CAvGhost* const ghost = pending.type & SPAWN_AT_POSITION
                                    ? AvGhostCreate(model, pending.sequenceId, pending.duration, pending.position,
                                                    pending.flags | GHOST_FLAG_AT_ONCE)
                                    : CreateAtOwner(pending, model);
        if (pending.teamColor) AvGhostSetTeamColor(ghost, pending.teamColor);
        // An owner with twice the normal radius gets its effect at twice the size.
        if (pending.type & SPAWN_SCALED) AvGhostSetScale(ghost, owner->GetRadius() / AV_NORMAL_RADIUS);
    }
    HandleClose(model);
}

}  // namespace

void AvSpawnGhost(const PendingGhost& pending) {
    if (!pending.fileId) return;
    if (AvUtilHasModel(pending.fileId))
        Spawn(pending);
    else
        s_waiting.push_back({pending, TriggerGetClock()});
}

u32 AvSpawnGetEffectFile(u32 effect) {
    if (effect >= EFFECTS) return 0;
    const EffectRow& row = ConstEffectGetData(effect);
    return row.altModelFileId && MissionCliUsesAltAssets() ? row.altModelFileId : row.modelFileId;
}

void AvSpawnUpdate() {
    constexpr f64 PATIENCE = 10;  // seconds; a file may never come, and every blow asks for it again
    std::erase_if(s_waiting, [](const Waiting& waiting) {
        // The file is looked for before the time, so one that comes after more than ten seconds is
        // still spawned if its request is in the list.
        if (!FileExistsId({}, waiting.pending.fileId, 0)) return TriggerGetClock() - waiting.since > PATIENCE;
        // This runs while erase_if walks the list, so nothing that Spawn calls may add to
        // `s_waiting` or cancel in it.
        Spawn(waiting.pending);
        return true;
    });
}

void AvSpawnCancel(u32 owner, u32 ghostFlags) {
    std::erase_if(s_waiting, [&](const Waiting& waiting) {
        // All the given flags must be set: 0x5 spares a request that has only 0x1. With 0
        // everything of this owner goes.
        return waiting.pending.owner == owner && (waiting.pending.flags & ghostFlags) == ghostFlags;
    });
}

void AvSpawnShutdown() {
    s_waiting = {};
}
