#include "View/AvGhost.h"

#include <limits>
#include <vector>

#include "Base/Math.h"
#include "Graphics/GrModel.h"
#include "Map/MapApi.h"
#include "Text/ConstColor.h"
#include "View/AvTrigger.h"
#include "View/CpsTexture.h"

class CAvGhost {
public:
    void Update(f32 seconds, ModelList* models);
    void TrackAgent();
    void Release();

    u32 m_followed = 0, m_target = 0;  // agents, 0 none
    u32 m_linkPoint = 0;               // of the followed agent's model
    u32 m_flags = 0;
    void (*m_onEnd)(CAvGhost*) = nullptr;
    Coord2f m_facing = {1, 0};
    Coord3f m_position;
    HModel m_model;
    TList<CTrigger> m_triggers{&CTrigger::ownerLink};
    TLink m_link;
};

namespace {

enum EGhostState : u32 {  // behind EGhostFlag
    GHOST_ENDING = 0x10,  // only particles are left
    GHOST_TWO_POINTS = 0x20,
    GHOST_MOVED = 0x40,
    GHOST_FLAG_FOLLOW_AGENT = 0x80,
    GHOST_FACES_TARGET = 0x100,
};

struct Ghosts {
    GhostFindAnchor findAnchor = nullptr;
    TList<CAvGhost> active{&CAvGhost::m_link};
    TList<CAvGhost> dying{&CAvGhost::m_link};  // released; somebody may still point to them in this frame
    struct WaterEffect {
        u32 agentId;
        CAvGhost* ghost;
    };
    std::vector<WaterEffect> waterEffects;
};
Ghosts& State() {
    static Ghosts& ghosts = *new Ghosts;
    return ghosts;
}

bool FindAnchor(u32 agentId, GhostAnchor* anchor) {
    return agentId && State().findAnchor(agentId, anchor);
}

// A place on the agent's model, or the middle of its body. False when there is no such place.
bool GetLinkPosition(const GhostAnchor& anchor, u32 linkPoint, Coord3f* position) {
    *position = anchor.position - Coord3f{0, 0, anchor.height / 2};
    if (!anchor.model) return false;
    TArray<Coord3f> positions, directions;
    ModelGetActionPoints(anchor.model, linkPoint, &positions, &directions);
    if (positions.IsEmpty()) return false;
    *position = positions[0];
    return true;
}

void RemoveWaterEffect(const CAvGhost* ghost) {
    if (ghost->m_flags & GHOST_FLAG_WATER_EFFECT)
        std::erase_if(State().waterEffects, [ghost](const auto& effect) { return effect.ghost == ghost; });
}

void AddEnd(CAvGhost* ghost, ETriggerType type, f32 delay) {
    AvGhostAddTrigger(ghost, TriggerAddCallback(type, delay, ghost, AvGhostOnTrigger));
}

// Keeps the handle of the model.
CAvGhost* Create(HModel model, u32 sequenceId, f32 duration, const Coord3f& position, u32 flags) {
    ASSERT(!(flags & GHOST_FLAG_CENTER_ON_BODY) || !(flags & GHOST_FLAG_WATER_EFFECT));
    Ghosts& state = State();
    CAvGhost* const ghost = new CAvGhost;
    ghost->m_flags = flags;
    ghost->m_position = position;
    ghost->m_model = model;

    u32 count = 0, index = 0;
    ModelFindSequence(model, sequenceId, &count, &index);
    if (!count) index = 0;
    u32 playFlags = MODEL_PLAY_NO_BLEND;
    if (duration == 0) {
        ModelSeqInfo info;
        ModelGetSequenceInfo(model, index, &info);
        duration = info.duration;
        playFlags |= MODEL_PLAY_ONCE;
    }
    ModelPlaySequenceIndex(model, index, playFlags);
    if (duration != std::numeric_limits<f32>::infinity()) AddEnd(ghost, TRIGGER_TYPE_GHOST_DESTROY_START, duration);
    state.active.Link(ghost);
    return ghost;
}

}  // namespace

// ---- Life ----

void AvGhostStartup(GhostFindAnchor findAnchor) {
    State().findAnchor = findAnchor;
}

void AvGhostShutdown() {
    Ghosts& state = State();
    for (TList<CAvGhost>* const list : {&state.dying, &state.active})
        while (CAvGhost* const ghost = list->Head()) {
            ghost->Release();
            delete ghost;
        }
    state.waterEffects.clear();
}

CAvGhost* AvGhostCreate(HModel model, u32 sequenceId, f32 duration, const Coord3f& position, u32 flags) {
    return Create(HandleDuplicate(model), sequenceId, duration, position, flags);
}

CAvGhost* AvGhostCreateAtAgent(HModel model, u32 sequenceId, f32 duration, u32 agentId, u32 flags) {
    GhostAnchor anchor;
    Coord3f position;
    if (FindAnchor(agentId, &anchor)) {
        position = anchor.position;
        if (flags & GHOST_FLAG_CENTER_ON_BODY) position.z -= anchor.height / 2;
    }
    ModelSetPositionOnly(model, position);
    return AvGhostCreate(model, sequenceId, duration, position, flags);
}

CAvGhost* AvGhostCreateFromFile(const char16_t* fileName, u32 sequenceId, f32 duration, const Coord3f& position,
                                u32 flags) {
    if (!(flags & GHOST_FLAG_AT_ONCE) && !ModelPreload(fileName)) return nullptr;
    const u32 sounds = flags & GHOST_FLAG_PRIORITY_SOUNDS ? u32{MODEL_CREATE_PRIORITY_SOUNDS} : 0;
    const HModel model = ModelCreate(fileName, position, MODEL_CREATE_NO_IMPOSTOR | sounds);
    ModelSetRenderGroup(model, GR_MODEL_DECAL);
    return Create(model, sequenceId, duration, position, flags);
}

// ---- What it does ----

void AvGhostFollowAgent(CAvGhost* ghost, u32 agentId) {
    ghost->m_followed = agentId;
    ghost->m_linkPoint = ModelGetLinkPoint(ghost->m_model);
    ghost->m_flags |= GHOST_FLAG_FOLLOW_AGENT | GHOST_MOVED;
    if (ghost->m_flags & GHOST_FLAG_WATER_EFFECT) State().waterEffects.push_back({agentId, ghost});
}

void AvGhostSetTarget(CAvGhost* ghost, u32 agentId) {
    ghost->m_target = agentId;
    ghost->m_flags |= GHOST_TWO_POINTS | GHOST_MOVED;
}

void AvGhostFaceAgent(CAvGhost* ghost, u32 agentId) {
    ghost->m_target = agentId;
    ghost->m_flags |= GHOST_FACES_TARGET | GHOST_MOVED;
}

void AvGhostSetFacing(CAvGhost* ghost, Coord2f facing) {
    ghost->m_facing = facing;
    ghost->m_flags &= ~GHOST_FACES_TARGET;
    ghost->m_flags |= GHOST_MOVED;
}

void AvGhostSetScale(CAvGhost* ghost, f32 scale) {
    if (scale != 0) ModelSetScale(ghost->m_model, scale);
}

void AvGhostSetTeamColor(CAvGhost* ghost, u32 teamColorId) {
    HGrTexture texture;
    ModelGetTexture(ghost->m_model, MODEL_TEX_BLITID_SKIN, &texture, nullptr);
    if (!texture) return;
    CpsTexAdjustColor(texture, ConstColorGetTeamInfo(teamColorId));
    HandleClose(texture);
}

void AvGhostPlaySequence(CAvGhost* ghost, u32 sequenceId) {
    ModelPlaySequence(ghost->m_model, sequenceId, 0);
}

void AvGhostSetEndCallback(CAvGhost* ghost, void (*callback)(CAvGhost* ghost)) {
    ghost->m_onEnd = callback;
}

CAvGhost* AvGhostFindWaterEffect(u32 agentId) {
    for (const Ghosts::WaterEffect& effect : State().waterEffects)
        if (effect.agentId == agentId) return effect.ghost;
    return nullptr;
}

Coord3f AvGhostGetPosition(const CAvGhost* ghost) {
    return ghost->m_position;
}

// ---- Each frame ----

bool AvGhostUpdateAll(f32 seconds, ModelList* models) {
    Ghosts& state = State();
    const u32 count = models->Count();
    while (CAvGhost* const ghost = state.dying.Head())
        delete ghost;
    for (CAvGhost* ghost = state.active.Head(); ghost; ghost = state.active.Next(ghost))
        ghost->Update(seconds, models);
    return models->Count() != count;
}

void CAvGhost::Update(f32 seconds, ModelList* models) {
    if (m_flags & GHOST_FLAG_FOLLOW_AGENT) TrackAgent();
    GhostAnchor anchor;
    if (m_flags & GHOST_FACES_TARGET) {
        if (FindAnchor(m_target, &anchor)) {
            m_facing = MathNormalize(Coord2f{anchor.position.x - m_position.x, anchor.position.y - m_position.y});
            m_flags |= GHOST_MOVED;
        }
    } else if (m_flags & GHOST_FLAG_FOLLOW_AGENT && FindAnchor(m_followed, &anchor)) {
        m_facing = anchor.facing;
        m_flags |= GHOST_MOVED;
    }
    if (m_facing == Coord2f{}) m_facing = {1, 0};
    if (m_flags & GHOST_MOVED) ModelSetPositionForward(m_model, m_position, {m_facing.x, m_facing.y, 0});
    ModelAnimate(m_model, seconds, models, m_flags & GHOST_ENDING ? u32{MODEL_ANIMATE_HIDE_MESHES} : 0);
    m_flags &= ~GHOST_MOVED;
}

void CAvGhost::TrackAgent() {
    ASSERT(m_flags & GHOST_FLAG_FOLLOW_AGENT);
    GhostAnchor anchor, target;
    if (!FindAnchor(m_followed, &anchor)) return;
    m_flags |= GHOST_MOVED;
    Coord3f from, to;
    const bool hasPoint = m_linkPoint && GetLinkPosition(anchor, m_linkPoint, &from);
    if (m_linkPoint && anchor.model && m_flags & GHOST_TWO_POINTS && FindAnchor(m_target, &target) && target.model) {
        constexpr u32 PARAM_FROM = 1, PARAM_TO = 2;
        GetLinkPosition(target, m_linkPoint, &to);
        ModelSetParam(m_model, PARAM_FROM, {from.x, from.y, from.z, 0});
        ModelSetParam(m_model, PARAM_TO, {to.x, to.y, to.z, 0});
        m_position = anchor.position;
    } else if (hasPoint) {
        m_position = from;
    } else {
        m_position = anchor.position;
        if (m_flags & GHOST_FLAG_CENTER_ON_BODY) m_position.z -= anchor.height / 2;
    }
    if (m_flags & GHOST_FLAG_WATER_EFFECT) m_position.z = MapGetWaterHeight() - 0.5f;
}

// ---- The end ----

void AvGhostEnd(CAvGhost* ghost, f32 delay) {
    RemoveWaterEffect(ghost);
    AddEnd(ghost, TRIGGER_TYPE_GHOST_DESTROY_START, delay);
}

void AvGhostAddTrigger(CAvGhost* ghost, CTrigger* trigger) {
    ghost->m_triggers.Link(trigger);
}

void AvGhostOnTrigger(CTrigger* trigger) {
    CAvGhost* const ghost = static_cast<CAvGhost*>(trigger->owner);
    trigger->ownerLink.Unlink();
    switch (trigger->GetType()) {
        case TRIGGER_TYPE_GHOST_DESTROY_START: {
            if (ghost->m_flags & GHOST_ENDING) return;  // it was ended, and then its time ran out
            if (ghost->m_onEnd) ghost->m_onEnd(ghost);
            if (!ghost->m_model) return;  // and killed
            const f32 seconds = ModelGetParticleLife(ghost->m_model, true);
            if (seconds == 0) return AvGhostKill(ghost);
            ghost->m_flags |= GHOST_ENDING;
            return AddEnd(ghost, TRIGGER_TYPE_GHOST_DESTROY_FINAL, seconds);
        }
        case TRIGGER_TYPE_GHOST_DESTROY_FINAL:
            return AvGhostKill(ghost);
        case TRIGGER_TYPE_SEQUENCE_CHANGE:
            while (ActionChar* const ptr = trigger->waitingActions.Head()) {
                ASSERT(ptr->code == ACTION_GHOST_CHANGE_SEQUENCE);
                AvGhostPlaySequence(ghost, ptr->words[0]);
                ActionFree(ptr);
            }
            return;
        default:
            ASSERT(trigger->GetType() == TRIGGER_TYPE_GHOST_DESTROY_START ||
                   trigger->GetType() == TRIGGER_TYPE_GHOST_DESTROY_FINAL ||
                   trigger->GetType() == TRIGGER_TYPE_SEQUENCE_CHANGE);
    }
}

void AvGhostKill(CAvGhost* ghost) {
    ghost->Release();
    State().dying.Link(ghost);
}

void CAvGhost::Release() {
    RemoveWaterEffect(this);
    HandleCloseSafe(std::exchange(m_model, {}));
    while (CTrigger* const trigger = m_triggers.Head()) {
        while (ActionChar* const action = trigger->waitingActions.Head())
            ActionFree(action);
        TriggerCancel(trigger);
    }
}
