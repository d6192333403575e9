/*
 * Keeps the player's manual, automatic and hover targets as agent ids and shows them by marks on
 * their views. AvSelectUpdate evaluates candidates every second frame, by camera direction and
 * nearness with the mouse, by stick and nearness with the gamepad, and mostly hands the winner to
 * Propose. Once started, the manual and automatic targets change through AvSelectSetTargets, which
 * moves the marks, sends the target on and broadcasts a message. All state sits in one static
 * Select where id 0 means nobody, and while labels are hidden no new target is accepted.
 * AvSelectStartup has to load the ring textures before AvSelectCreateArt is called.
 */
#include "View/AvSelect.h"

#include <algorithm>
#include <utility>

#include "Base/Math.h"
#include "Frame/FrApi.h"
#include "Game/Char/CharCli.h"
#include "Game/Char/CharCliMove.h"
#include "Game/Mission/MsCli.h"
#include "Game/Mission/MsCliConfig.h"
#include "Game/UiMsg.h"
#include "Graphics/GrTexture.h"
#include "Text/ConstFile.h"
#include "View/AvChar.h"
#include "View/AvGhost.h"
#include "View/AvManager.h"
#include "View/AvMap.h"
#include "View/AvUiMsg.h"
#include "View/AvUtil.h"

namespace {

constexpr u32 FILE_RING = 9089, FILE_RING_DASHED = 9091, FILE_CURSOR = 9097;

constexpr f32 HOLD_TIME = 0.2f;       // for which the new automatic target is preferred
constexpr f32 STICK_MIN = 0.2f;       // length
constexpr f32 ALIGNMENT_MIN = 0.25f;  // of a stick that points at somebody
constexpr f32 NEAR_DISTANCE = 200;

// Filters of views: which of them can be targets at all.
constexpr u32 ALIVE_ONLY = 0x1F800, NOT_FOLLOWED = 0x2000000, FOR_PLAYER = 0x1000000;
constexpr u32 ENEMIES = 0x8, THINGS = 0x680, FRIENDS = 0x131;
// For the searches by nearness; the search by direction adds ALIVE_ONLY alone.
constexpr u32 NEAR_RULES = ALIVE_ONLY | FOR_PLAYER | NOT_FOLLOWED;

struct Select {
    u32 autoTarget = 0, manualTarget = 0, hoverAgent = 0;
    u32 hint = 0;                         // whose label is forced
    u32 restoreTarget = 0;                // its view went away and may come back
    u32 savedManual = 0, savedHover = 0;  // while labels are hidden
    // Unit vector of the last push that counted. It stays when the stick is released and is zero
    // only before the first push.
    Coord2f stick;
    bool isStickActive = false;  // since the last evaluation
    f32 autoFresh = 0;           // seconds
    f32 elapsed = 0;             // since the last evaluation
    // Seconds left since the automatic target changed; at 0 it has no advantage over the others.
    f32 hold = 0;
    u32 countdown = 0;  // frames
    bool isDirectional = false, isByProximity = false, searchesNearManual = false;
    EAvAutoTargetMode mode = AV_AUTO_TARGET_MOUSE;
    // Masks the groups that a search asks for; with all bits set each search gets its whole group.
    u32 filterFlags = ~0u;
    CAvGhost* cursor = nullptr;
    HGrTexture texSelect, texSelectDashed;
};
Select s_select;

// Starts as nobody with score 0, so in a scored search only a score above 0 gets in.
struct Candidate {
    u32 agentId = 0;
    f32 score = 0;
    f32 alignment = 0;
};

Coord2f Flat(const Coord3f& v) {
    return {v.x, v.y};
}

// Does nothing for an id without a view, so callers needn't check whether an old target still has
// one.
void Mark(u32 agentId, void (CAvAgent::*mark)(bool), bool on) {
    if (CAvAgent* const view = ManagerFindAgent(agentId)) (view->*mark)(on);
}

// The automatic target beside another manual one; not shown while a mouse has chosen an enemy.
u32 GetHint(u32 manualTarget, u32 autoTarget) {
    // With manual 5 and automatic 7 the hint is 7, unless the enemy rule below applies; without a
    // manual target it is 0.
    if (!manualTarget || manualTarget == autoTarget) return 0;
    const CAvChar* const character = ManagerFindChar(manualTarget);
    const bool isEnemy = character && character->GetAllegiance() == CHAR_ALLEGIANCE_ENEMY;
    return isEnemy && s_select.mode == AV_AUTO_TARGET_MOUSE ? 0 : autoTarget;
}

// What isn't a character passes as soon as it has a view; a character's class must also allow it
// to be a target.
bool CanRestore(u32 agentId) {
    if (!agentId || AvMapGetMode() == MISSION_MAP_OUTPOST || !ManagerFindAgent(agentId)) return false;
    const CAvChar* const character = ManagerFindChar(agentId);
    return !character || !(character->GetClass().flags & CHAR_CLASS_UNTARGETED);
}

// Unlike AvSelectSetHover this also works while labels are hidden.
void DropHover(u32 agentId) {
    if (!agentId || agentId != s_select.hoverAgent) return;
    Mark(agentId, &CAvAgent::SetTargeted, false);
    s_select.hoverAgent = 0;
}

// ---- Proposals ----

// Enemies in a direction; who is very near counts whatever the direction.
void ScoreDirection(Coord2f direction, Candidate* best) {
    constexpr f32 RANGE = 1250, VERY_NEAR = 168, FAR = 12500;
    // 1.1 right after the automatic target has changed, sinking to 1 within HOLD_TIME. It keeps
    // two enemies with nearly equal scores from taking turns.
    const f32 preference = 1 + s_select.hold / HOLD_TIME * 0.1f;
    const Coord2f focus = Flat(ManagerGetFocus());
    TArray<u32> agents;
    ManagerEnumAgents((s_select.filterFlags & ENEMIES) | ALIVE_ONLY, &agents);
    for (const u32 id : agents) {
        const Coord2f way = Flat(ManagerFindAgent(id)->GetPosition()) - focus;
        const f32 distanceSq = MathDot(way, way);
        if (distanceSq > RANGE * RANGE) continue;
        const f32 distance = std::sqrt(distanceSq);
        const f32 nearness = std::max((VERY_NEAR - distance) / VERY_NEAR, 0.0f);
        const f32 farness = (FAR - distance) / FAR;
        // Somebody exactly at the focus has no direction; he counts as straight ahead, and nothing
        // is divided by zero.
        const f32 dot = distance > 0 ? MathDot(way, direction) / distance : 1;
        // 0 from 60 degrees off, and steep towards the middle: a dot of 0.8 gives 0.6 cubed, which
        // is 0.216.
        const f32 half = std::max((dot - 0.5f) * 2, 0.0f), alignment = half * half * half;
        // Goes from nearness to farness as the alignment grows, with a bonus for the very near. 84
        // units away and off to the side it is (0.15 + 0.5) / 1.2 = 0.54; 168 units straight ahead
        // it is 0.987 / 1.2 = 0.82. Beyond 168 and more than 60 degrees off it is 0, so nobody
        // there is taken.
        const f32 score =
            ((1 - (1 - nearness) * (1 - nearness)) * 0.2f + nearness + (farness - nearness) * alignment) / 1.2f;
        f32 toBeat = best->score;
        // The present automatic target is preferred in either order: as a challenger it has less
        // to beat, as the leader it is harder to beat.
        if (id == s_select.autoTarget) toBeat /= preference;
        if (best->agentId && best->agentId == s_select.autoTarget) toBeat *= preference;
        if (toBeat < score) *best = {id, score, alignment};
    }
}

// Whatever lies within reach, the more so when the stick points there.
void ScoreProximity(u32 filterMask, Candidate* best) {
    constexpr f32 VERY_NEAR = 168, CONE = 0.93969f;  // the cosine of 20 degrees
    const Coord3f focus = ManagerGetFocus();
    TArray<u32> agents;
    ManagerEnumAgents(filterMask, &agents);
    for (const u32 id : agents) {
        const Coord3f way = ManagerFindAgent(id)->GetPosition() - focus;
        const f32 distance = MathLength(way);
        if (distance > NEAR_DISTANCE) continue;
        const f32 a = (NEAR_DISTANCE - distance) / NEAR_DISTANCE;
        const f32 b = std::max((VERY_NEAR - distance) / VERY_NEAR, 0.0f);
        // 0 outside the cone around the stick, 1 in its middle. Before the first push the stick is
        // zero and this is 0 too.
        const f32 inside = std::max((MathDot(MathNormalize(Flat(way)), s_select.stick) - CONE) / (1 - CONE), 0.0f);
        const f32 outside = 1 - std::min(inside, 1.0f);
        const f32 alignment = 1 - outside * outside * outside * outside * outside;
        // Goes from a * a off the stick to 1 - (1 - b) * (1 - b) along it. At 100 units a is 0.5
        // and b is 0.405, so the score is 0.25 off the stick and 0.65 along it.
        const f32 score = alignment * (1 - (1 - b) * (1 - b) - a * a) + a * a;
        if (best->score < score) *best = {id, score, alignment};
    }
}

u32 FindNearest() {
    TArray<u32> agents;
    ManagerEnumAgents((s_select.filterFlags & THINGS) | NEAR_RULES, &agents);
    u32 best = 0;
    f32 bestSq = NEAR_DISTANCE * NEAR_DISTANCE;
    for (const u32 id : agents) {
        const Coord3f way = ManagerFindAgent(id)->GetPosition() - ManagerGetFocus();
        const f32 distanceSq = MathDot(way, way);
        // The first one may lie exactly at the limit; later ones must be nearer, so a tie keeps
        // the earlier.
        if (best ? distanceSq >= bestSq : distanceSq > bestSq) continue;
        best = id;
        bestSq = distanceSq;
    }
    return best;
}

// Only a change restarts the hold time. 0 withdraws the proposal, and the manual target stays as
// it is.
void Propose(u32 agentId) {
    if (agentId == s_select.autoTarget) return;
    s_select.hold = HOLD_TIME;
    AvSelectSetTargets(s_select.manualTarget, agentId);
}

void EvaluateMouse() {
    Candidate best;
    if (ManagerLabelsShown()) {
        if (s_select.isDirectional) ScoreDirection(AvGetCameraDir2(), &best);
        // Things are looked for only when no enemy was found.
        if (!best.agentId && s_select.isByProximity) best.agentId = FindNearest();
    }
    Propose(best.agentId);
}

// Measured without height. A manual target without a view counts as far away, so the search goes
// on.
bool IsManualNear() {
    constexpr f32 DISTANCE = 2168;
    const CAvAgent* const view = ManagerFindAgent(s_select.manualTarget);
    if (!view) return false;
    const Coord2f way = Flat(view->GetPosition() - ManagerGetFocus());
    return MathDot(way, way) < DISTANCE * DISTANCE;
}

void EvaluateGamepad(f32 seconds) {
    Candidate best;
    // While the manual target is near and searching beside it is off, the candidate stays empty
    // and the automatic target is withdrawn.
    if (ManagerLabelsShown() && (s_select.searchesNearManual || !IsManualNear())) {
        if (s_select.isDirectional && s_select.stick != Coord2f{}) ScoreDirection(s_select.stick, &best);
        if (s_select.isByProximity) {
            ScoreProximity((s_select.filterFlags & THINGS) | NEAR_RULES, &best);
            ScoreProximity((s_select.filterFlags & FRIENDS) | NEAR_RULES, &best);
        }
    }
    // In ScoreDirection an alignment of 0.25 is reached about 35 degrees off the stick.
    const bool isPointedAt = s_select.isStickActive && best.alignment >= ALIGNMENT_MIN;
    if (isPointedAt && best.agentId && s_select.manualTarget && best.agentId != s_select.manualTarget &&
        FeatureIsEnabled(FEATURE_GAMEPAD_AUTO_TARGET)) {
        // Pointing at somebody else while there is a manual target makes him the manual one, not
        // just a proposal.
        s_select.hold = HOLD_TIME;
        AvSelectSetTargets(best.agentId, 0);
    } else {
        Propose(best.agentId);
    }
    constexpr f32 FRESH_TIME = 0.5f;
    // Comes after the change of targets, because AvSelectSetTargets clears autoFresh with each new
    // hint. A push towards the automatic target keeps it fresh for half a second after the
    // release; a push that points at nobody ends that at once.
    if (!s_select.isStickActive)
        s_select.autoFresh -= seconds;
    else
        s_select.autoFresh = s_select.autoTarget && isPointedAt ? FRESH_TIME : 0;
}

void Evaluate(f32 seconds) {
    if (s_select.mode == AV_AUTO_TARGET_GAMEPAD)
        EvaluateGamepad(seconds);
    else
        EvaluateMouse();
}

}  // namespace

// ---- Life ----

void AvSelectStartup() {
    constexpr u32 TEXTURE_FLAGS = 0x20;
    s_select.hold = 0;
    s_select.autoTarget = s_select.manualTarget = s_select.restoreTarget = s_select.hoverAgent = s_select.hint = 0;
    s_select.isDirectional = s_select.isByProximity = false;
    s_select.countdown = 0;
    s_select.texSelect = GrTextureCreateFromFile(ConstFileName(FILE_RING), TEXTURE_FLAGS);
    s_select.texSelectDashed = GrTextureCreateFromFile(ConstFileName(FILE_RING_DASHED), TEXTURE_FLAGS);
}

void AvSelectShutdown() {
    HandleCloseSafe(std::exchange(s_select.texSelect, {}));
    HandleCloseSafe(std::exchange(s_select.texSelectDashed, {}));
    s_select.cursor = nullptr;
}

void AvSelectUpdate(f32 seconds) {
    s_select.hold = std::max(s_select.hold - seconds, 0.0f);
    s_select.elapsed += seconds;
    // From 2 the countdown goes to 1 and returns, then to 0 and evaluates. The hold time above
    // runs down in every frame.
    if (s_select.countdown && --s_select.countdown) return;
    constexpr u32 FRAMES = 2;
    Evaluate(std::exchange(s_select.elapsed, 0.0f));
    s_select.countdown = FRAMES;
    // The stick must be reported again through AvSetTargetStick before the next evaluation, or it
    // counts as released.
    s_select.isStickActive = false;
}

HMapOverlay AvSelectCreateArt(f32 radius, u32 art) {
    const HGrTexture s_texSelect = s_select.texSelect, s_texSelectDashed = s_select.texSelectDashed;
    ASSERT(s_texSelect);
    ASSERT(s_texSelectDashed);
    switch (art) {
        case SELECT_ART_HOVER: {
            constexpr u32 FLAGS = MAP_OVERLAY_ROTATE | MAP_OVERLAY_OTHER_COLOR;
            const HMapOverlay overlay = MapOverlayCreateRadius(radius, {&s_texSelectDashed, 1}, {&FLAGS, 1});
            constexpr MapOverlayParam SPIN = {0, MAP_OVERLAY_SPIN, MATH_PI / 4};
            MapOverlaySetParams(overlay, {&SPIN, 1});
            return overlay;
        }
        case SELECT_ART_TARGET: {
            constexpr u32 LAYER = MAP_OVERLAY_PULSE_SCALE | MAP_OVERLAY_OTHER_COLOR;
            constexpr u32 FLAGS[] = {LAYER, LAYER};
            const HGrTexture textures[] = {s_texSelect, s_texSelect};
            const HMapOverlay overlay = MapOverlayCreateRadius(radius, textures, FLAGS);
            // Both layers show the same ring; the phase of the second keeps them out of step.
            constexpr MapOverlayParam PULSE[] = {
                {0, MAP_OVERLAY_SCALE_DEPTH, 0.25f}, {0, MAP_OVERLAY_SCALE_RATE, 1.0f / 3},
                {1, MAP_OVERLAY_SCALE_DEPTH, 0.25f}, {1, MAP_OVERLAY_SCALE_RATE, 1.0f / 3},
                {1, MAP_OVERLAY_SCALE_PHASE, 1.5f},
            };
            MapOverlaySetParams(overlay, PULSE);
            return overlay;
        }
        case SELECT_ART_STILL: {
            constexpr u32 FLAGS = MAP_OVERLAY_OTHER_COLOR;
            return MapOverlayCreateRadius(radius, {&s_texSelect, 1}, {&FLAGS, 1});
        }
    }
    ASSERT_SWITCH(art);
}

// ---- Changes ----

void AvSelectSetTargets(u32 manualAgentId, u32 autoAgentId) {
    ASSERT(!(manualAgentId && !ManagerFindAgent(manualAgentId)));
    ASSERT(!(autoAgentId && !ManagerFindAgent(autoAgentId)));
    // Done even while labels are hidden: a new choice outdates the one that might come back.
    if (manualAgentId) s_select.restoreTarget = 0;
    if (!ManagerLabelsShown()) return;
    const u32 autoChanged = autoAgentId != s_select.autoTarget, manualChanged = manualAgentId != s_select.manualTarget;
    if (!autoChanged && !manualChanged) return;

    // The old target must be read before the fields below are overwritten.
    const u32 oldTarget = AvGetTarget(), newTarget = manualAgentId ? manualAgentId : autoAgentId;
    const u32 newHint = GetHint(manualAgentId, autoAgentId), oldHint = std::exchange(s_select.hint, newHint);
    // Stored before marks and messages go out, so whoever asks for the target in response gets the
    // new one.
    s_select.autoTarget = autoAgentId;
    s_select.manualTarget = manualAgentId;
    const u32 targetChanged = oldTarget != newTarget;
    // When automatic 7 becomes manual, from (0, 7) to (7, 0), target and hint stay the same: no
    // mark moves and nothing is sent, but the broadcast still reports both changes.
    if (targetChanged) {
        Mark(oldTarget, &CAvAgent::SetSecondMark, false);
        Mark(newTarget, &CAvAgent::SetSecondMark, true);
    }
    if (oldHint != newHint) {
        s_select.autoFresh = 0;
        Mark(oldHint, &CAvAgent::SetLabelForced, false);
        Mark(newHint, &CAvAgent::SetLabelForced, true);
    }
    if (targetChanged || oldHint != newHint) CharCliSendTarget(newTarget, newHint);
    const UiMsgTargetChanged msg{newTarget, targetChanged, autoAgentId, autoChanged, manualAgentId, manualChanged};
    FrameBroadcastMsg(UI_MSG_TARGET_CHANGED, &msg);
}

void AvSelectSetHover(u32 agentId) {
    ASSERT(!(agentId && !ManagerFindAgent(agentId)));
    if (!ManagerLabelsShown() || agentId == s_select.hoverAgent) return;
    Mark(s_select.hoverAgent, &CAvAgent::SetTargeted, false);
    Mark(agentId, &CAvAgent::SetTargeted, true);
    s_select.hoverAgent = agentId;
}

// ---- What happens to the views ----

void AvSelectOnViewGone(u32 agentId, bool remember) {
    const bool isManual = agentId == s_select.manualTarget, isAuto = agentId == s_select.autoTarget;
    // An agent that is both targets is dropped from both in one change; otherwise the other target
    // stays.
    if (isManual || isAuto) AvSelectSetTargets(isManual ? 0 : s_select.manualTarget, isAuto ? 0 : s_select.autoTarget);
    if (isManual && remember) s_select.restoreTarget = agentId;
    DropHover(agentId);
}

void AvSelectRestoreTarget(u32 agentId) {
    ASSERT(agentId);
    // A manual choice made in the meantime has cleared restoreTarget, so a returning view doesn't
    // push it aside.
    if (agentId == s_select.restoreTarget && CanRestore(agentId)) AvSelectSetTargets(agentId, s_select.autoTarget);
}

void AvSelectRefresh(u32 agentId) {
    // Copied because the first call of each pair overwrites them. The pairs are needed since
    // setting unchanged ids returns early and would leave a changed view without its marks.
    const u32 autoTarget = s_select.autoTarget, manualTarget = s_select.manualTarget;
    if (!agentId) return;
    if (agentId == autoTarget) {
        AvSelectSetTargets(manualTarget, 0);
        AvSelectSetTargets(manualTarget, autoTarget);
    }
    if (agentId == manualTarget) {
        AvSelectSetTargets(0, autoTarget);
        AvSelectSetTargets(manualTarget, autoTarget);
    }
    // Asked before the drop: with hidden labels AvSelectSetHover would refuse, and the hover would
    // be lost.
    if (agentId == s_select.hoverAgent && ManagerLabelsShown()) {
        DropHover(agentId);
        AvSelectSetHover(agentId);
    }
}

// Hide while labels still count as shown and restore once they do again, since AvSelectSetTargets
// does nothing in between. The automatic target isn't saved; the next evaluation proposes one.
void AvSelectSetLabelsHidden(bool hide) {
    if (hide) {
        s_select.savedManual = s_select.manualTarget;
        s_select.savedHover = s_select.hoverAgent;
        AvSelectSetTargets(0, 0);
        DropHover(s_select.hoverAgent);
        return;
    }
    const u32 manual = std::exchange(s_select.savedManual, 0), hover = std::exchange(s_select.savedHover, 0);
    if (CanRestore(manual)) AvSelectSetTargets(manual, 0);
    if (CanRestore(hover)) AvSelectSetHover(hover);
}

// ---- For the other rooms ----

u32 AvGetTarget() {
    return s_select.manualTarget ? s_select.manualTarget : s_select.autoTarget;
}
u32 AvGetAutoTarget() {
    return s_select.autoTarget;
}
u32 AvGetManualTarget() {
    return s_select.manualTarget;
}
u32 AvGetHoverTarget() {
    return s_select.hoverAgent;
}
bool AvIsAutoTargetFresh() {
    return s_select.autoFresh > 0;
}

void AvSetManualTarget(u32 agentId) {
    AvSelectSetTargets(agentId, s_select.autoTarget);
}
void AvSetHoverTarget(u32 agentId) {
    AvSelectSetHover(agentId);
}
void AvSetTargetFilterFlags(u32 setFlags, u32 clearFlags) {
    // A flag given in both arguments ends up set.
    s_select.filterFlags = (s_select.filterFlags & ~clearFlags) | setFlags;
}
void AvSetTargetSearchNearManual(bool on) {
    s_select.searchesNearManual = on;
}
void AvSetDirectionalTargeting(bool on) {
    // Evaluates at once, but with 0 seconds, so that autoFresh doesn't run down; the countdown
    // goes on as before.
    if (std::exchange(s_select.isDirectional, on) != on) Evaluate(0);
}
void AvSetProximityTargeting(bool on) {
    if (std::exchange(s_select.isByProximity, on) != on) Evaluate(0);
}
void AvSetTargetStick(Coord2f stick) {
    // (0.1, 0.1) is 0.14 long and counts as released. A longer push is kept as a direction only,
    // however far the stick goes.
    s_select.isStickActive = MathDot(stick, stick) >= STICK_MIN * STICK_MIN;
    if (s_select.isStickActive) s_select.stick = MathNormalize(stick);
}
void AvSetAutoTargetMode(EAvAutoTargetMode mode) {
    ASSERT(mode >= (EAvAutoTargetMode)0 && mode < AV_AUTO_TARGET_MODES);
    s_select.mode = mode;
}

void AvShowTargetCursor(const MapPoint& point) {
    if (CAvGhost* const old = std::exchange(s_select.cursor, nullptr)) {
        // The callback has to go before the kill: it asserts that its ghost is the current cursor,
        // which is null by now.
        AvGhostSetEndCallback(old, nullptr);
        AvGhostKill(old);
    }
    if (!ManagerLabelsShown() || !AvUtilHasModel(FILE_CURSOR)) return;
    s_select.cursor = AvGhostCreateFromFile(ConstFileName(FILE_CURSOR), 0, 0,
                                            AvMapGroundPoint({point.x, point.y}, point.plane), GHOST_FLAG_AT_ONCE);
    if (!s_select.cursor) return;
    // A ghost that ends by itself clears the pointer, so the next call doesn't kill it again.
    AvGhostSetEndCallback(s_select.cursor, [](CAvGhost* ghost) {
        ASSERT(ghost == s_select.cursor);
        s_select.cursor = nullptr;
    });
}
