#include "Game/Char/CharCliMove.h"

#include <algorithm>

#include "Base/Math.h"
#include "Game/Char/CharAskWire.h"
#include "Game/Char/CharInternal.h"
#include "Game/Char/CharWire.h"
#include "Game/Mission/MsCli.h"
#include "Net/Msg/MsgChannel.h"
#include "Net/NetGame.h"

constexpr u32 GOAL_IS_RECENT_MS = 2500;
constexpr u32 FACING_INTERVAL_MS = 100;  // between two reports of where the character looks
constexpr u32 TEAM_ORDER_INTERVAL_MS = 1000;

// ---- Walking ----

static EAgentMove GetMoveKind(i32 forward, i32 strafe) {
    constexpr EAgentMove KINDS[3][3] = {
        {AGENT_MOVE_BACKWARD_LEFT, AGENT_MOVE_BACKWARD, AGENT_MOVE_BACKWARD_RIGHT},
        {AGENT_MOVE_LEFT, AGENT_MOVE_NONE, AGENT_MOVE_RIGHT},
        {AGENT_MOVE_FORWARD_LEFT, AGENT_MOVE_FORWARD, AGENT_MOVE_FORWARD_RIGHT},
    };
    return KINDS[std::clamp(forward, -1, 1) + 1][std::clamp(strafe, -1, 1) + 1];
}

// How many corners of the way a sidestep takes: it ends at a wall that it meets head on, instead of going along it.
static u32 CountSidesteps(const AgentPoint& start, Coord2f direction, std::span<const AgentPoint> corners) {
    constexpr f32 LEAST_ALONG = 0.3f, LEAST_LENGTH = 1;
    Coord2f last{start.x, start.y};
    for (u32 i = 0; i < corners.size(); ++i) {
        const Coord2f corner{corners[i].x, corners[i].y}, leg = corner - last;
        const bool isLong = MathDot(leg, leg) > LEAST_LENGTH;
        if (isLong && MathDot(MathNormalize(leg), direction) < LEAST_ALONG) return i;
        last = corner;
    }
    return static_cast<u32>(corners.size());
}

constexpr f32 NEXT_CORNER = 50;  // from where on he turns to it, and the server hears of it in time

// He names the farthest corner to which the way along the walls is as good as straight. From there on the server, and
// his own character too, might know a shorter one, round the other side of a house.
static void RunOn(CharControlled& controlled) {
    constexpr f32 DETOUR = 1.003f;
    const AgentPoint point = AgentGetPoint(controlled.agentId);
    const Coord2f start{point.x, point.y};
    Coord2f last = start;
    f32 length = 0;
    u32 next = controlled.corner;
    for (u32 i = next; i < controlled.cornerCount; ++i) {
        const Coord2f corner{controlled.corners[i].x, controlled.corners[i].y};
        length += MathLength(corner - std::exchange(last, corner));
        if (length <= std::max(DETOUR * MathLength(corner - start), 2 * NEXT_CORNER)) next = i;
    }
    controlled.corner = next + 1;
    const AgentPoint& goal = controlled.corners[next];
    const EAgentMove kind = controlled.kind;
    AgentSetOwnMove(controlled.agentId, &goal, kind, kind == AGENT_MOVE_FORWARD ? Coord2f{} : controlled.cameraDir,
                    true);
    if (kind == AGENT_MOVE_FORWARD) return GcSendMessage(CharAskMoveTo{.point = {goal.x, goal.y}, .plane = goal.plane});
    const Coord2f way = Coord2f{goal.x, goal.y} - start, direction = MathNormalize(way);
    GcSendMessage(CharAskMove{.direction = {direction.x, direction.y}, .distance = MathLength(way), .kind = kind});
}

void CharCliMoveDirection(Coord2f direction, f32 distance, i32 forward, i32 strafe, bool) {
    CharControlled* const controlled = CharGetLiving();
    const EAgentMove kind = GetMoveKind(forward, strafe);
    if (!controlled || !kind) return;
    AgentPoint corners[AGENT_MAX_CORNERS];
    const AgentPoint start = AgentGetPoint(controlled->agentId);
    const u32 count = AgentFindWayAlong(start, direction * distance, corners);
    const u32 taken = forward ? count : CountSidesteps(start, direction, {corners, count});
    const AgentPoint goal = taken ? corners[taken - 1] : start;
    const f32 length = MathLength(Coord2f{goal.x - start.x, goal.y - start.y});
    if (taken < count) distance = length;
    // Whom a wall turns aside, or a corner holds, says from then on where he gets, and where he stops: on its coarser
    // ground the server would find another way along it, or past it, and go on beside him.
    const Coord2f end{start.x + direction.x * distance, start.y + direction.y * distance};
    controlled->hasSlid |= MathLength(Coord2f{goal.x, goal.y} - end) > 1;
    controlled->lastSent = {end.x, end.y, goal.plane};
    controlled->isSteered = true;
    controlled->corner = controlled->cornerCount = 0;
    controlled->kind = kind;
    if (controlled->hasSlid && (kind == AGENT_MOVE_FORWARD || length > 1)) {
        std::copy_n(corners, taken, controlled->corners.begin());
        controlled->cornerCount = taken;
        return RunOn(*controlled);
    }
    AgentSetOwnMove(controlled->agentId, &goal, kind, kind == AGENT_MOVE_FORWARD ? Coord2f{} : controlled->cameraDir,
                    true);
    GcSendMessage(CharAskMove{.direction = {direction.x, direction.y}, .distance = length, .kind = kind});
}

// Before he gets to the corner that he has named.
static void PassCorner(CharControlled& controlled) {
    if (!controlled.isSteered || !controlled.corner || controlled.corner == controlled.cornerCount) return;
    const AgentPoint point = AgentGetPoint(controlled.agentId), next = controlled.corners[controlled.corner - 1];
    const bool isNear = MathLength(Coord2f{next.x - point.x, next.y - point.y}) < NEXT_CORNER;
    if (isNear && AgentGetVelocity(controlled.agentId) != Coord2f{}) RunOn(controlled);
}

void CharCliMoveToPoint(const MarkerPoint& point) {
    CharControlled* const controlled = CharGetLiving();
    if (!controlled || !AgentIsInMap({point.x, point.y})) return;
    // On its coarser ground the server may know a way where there is none: it is asked for what can be reached.
    AgentPoint corners[AGENT_MAX_CORNERS];
    const u32 count = AgentFindWay(AgentGetPoint(controlled->agentId), {point.x, point.y, point.plane}, corners);
    const AgentPoint goal = corners[count - 1];
    controlled->lastSent = goal;
    controlled->isSteered = false;
    AgentSetOwnMove(controlled->agentId, &goal, AGENT_MOVE_FORWARD, {});
    GcSendMessage(CharAskMoveTo{.point = {goal.x, goal.y}, .plane = goal.plane});
}

void CharCliStopMoving() {
    CharControlled* const controlled = CharGetControlled();
    if (!controlled || AgentIsFollowing(controlled->agentId)) return;  // only his own walks end with a key
    const AgentPoint point = AgentGetPoint(controlled->agentId);
    const Coord2f left{point.x - controlled->lastSent.x, point.y - controlled->lastSent.y};
    controlled->hasSlid = false;
    if (MathDot(left, left) < 1 && point.plane == controlled->lastSent.plane) return;
    controlled->lastSent = point;
    AgentSetOwnMove(controlled->agentId, nullptr, AGENT_MOVE_NONE, {});
    if (!controlled->isSteered) AgentYieldOwnMove(controlled->agentId);  // he has asked for something since
    GcSendMessage(CharAskStop{.point = {point.x, point.y}, .plane = point.plane});
}

bool CharCliMoveGoalIsRecent() {
    const CharControlled* const controlled = CharGetControlled();
    return controlled && controlled->hasGoal && AgentGetTime() - controlled->goalMs < GOAL_IS_RECENT_MS;
}

// ---- Looking ----

// A standing character turns with the camera while that is at its eyes, or while it is being turned. The others hear
// of it in steps, and of where it looks in the end.
static void RefreshFacing(CharControlled& controlled) {
    const u32 agentId = controlled.agentId;
    if (AgentGetVelocity(agentId) != Coord2f{} || CharIsDead(agentId)) return;  // they see how it walks
    const bool isTurning = controlled.flags & CHAR_CAMERA_CLOSE || controlled.turnRate != 0;
    const Coord2f before = AgentGetDirection(agentId);
    if (isTurning && !(controlled.flags & CHAR_BUSY)) AgentTurn(agentId, controlled.cameraDir);
    const Coord2f direction = AgentGetDirection(agentId);
    controlled.hasTurned |= direction != before;
    if (!controlled.hasTurned || controlled.facingMs < FACING_INTERVAL_MS) return;
    controlled.hasTurned = false;
    controlled.facingMs = 0;
    GcSendMessage(CharAskFace{.direction = {direction.x, direction.y}});
}

void CharCliSetTurnRate(f32 rotation) {
    ASSERT((rotation >= -1.0f) && (rotation <= 1.0f));
    CharControlled* const controlled = CharGetControlled();
    if (!controlled || controlled->turnRate == rotation) return;
    controlled->turnRate = rotation;
    GcSendMessage(CharAskTurnRate{.rate = rotation});
}

Coord2f CharCliGetCameraDir() {
    return CharGetState().own.controlled.cameraDir;
}

void CharCliSetCameraDir(Coord2f direction) {
    CharControlled* const controlled = CharGetControlled();
    if (!controlled) return;
    controlled->cameraDir = direction;
    RefreshFacing(*controlled);
}

void CharCliSetCameraClose(bool on) {
    CharControlled* const controlled = CharGetControlled();
    if (!controlled) return;
    controlled->flags = on ? controlled->flags | CHAR_CAMERA_CLOSE : controlled->flags & ~CHAR_CAMERA_CLOSE;
    if (on && !g_charHooks.isCinematic()) RefreshFacing(*controlled);
}

// ---- Watching ----

void CharCliSendCameraFlag(bool isAutomatic) {
    GcSendMessage(CharAskCameraFlag{.isAutomatic = isAutomatic});
}

void CharCliSendTarget(u32 targetAgent, u32 hintAgent) {
    GcSendMessage(CharAskTarget{.targetAgent = targetAgent, .hintAgent = hintAgent});
}

void CharCliWatchAgent(u32 agentId) {
    GcSendMessage(CharAskWatchAgent{.agentId = agentId});
}

void CharCliWatchPlayer(u32 player) {
    GcSendMessage(CharAskWatchPlayer{.player = player});
}

void CharCliRequestObserveMarker(u32 marker) {
    GcSendMessage(CharAskWatchMarker{.marker = marker});
}

void CharCliRequestTeleport(const MarkerPoint& point) {
    if (!CharGetControlled() || !AgentIsInMap({point.x, point.y})) return;
    GcSendMessage(CharAskTeleport{.point = {point.x, point.y}, .plane = point.plane, .word = point.word});
}

static void OnWatch(const CharMsgWatch& msg) {
    CharWatch& watch = CharGetState().watch;
    MapMarker marker;
    if (AgentIsValid(msg.agentId)) {
        watch.agentId = msg.agentId;
        g_charHooks.setViewAgent(msg.agentId);
    } else if (CharCliMarkerGet(msg.marker, &marker)) {
        watch.agentId = 0;
        watch.point = {marker.x, marker.y};
        g_charHooks.setViewMarker(msg.marker);
    } else {
        CharRefuse("marker", msg.marker);
    }
}

// ---- The teams of a match, in the order in which something happens around them ----

struct TeamScore {
    u32 token;
    f32 score;
};

static f32 GetActivity(const CharWatch& watch, u32 agentId) {
    if (agentId == watch.agentId || agentId == g_charHooks.getManualTarget()) return 100;
    const Coord2f way = AgentGetPointXY(agentId) - watch.point;
    const f32 distance = MathLength(way);
    return distance <= 1250 ? 1.0f : distance <= 2000 ? 0.5f : 0.25f;
}

static void OrderTeams(CharWatch& watch) {
    if (AgentIsValid(watch.agentId)) watch.point = AgentGetPointXY(watch.agentId);
    TArray<TeamScore> teams;
    for (const auto& character : CharGetState().chars) {
        if (!character || !character->player || !AgentIsValid(character->agentId)) continue;
        const u32 token = AgentGetTeamToken(character->agentId);
        TeamScore* const known =
            std::find_if(teams.begin(), teams.end(), [&](auto& team) { return team.token == token; });
        TeamScore& team = known != teams.end() ? *known : *teams.Push({token, 0});
        team.score += GetActivity(watch, character->agentId);
    }
    std::stable_sort(teams.begin(), teams.end(), [](auto& a, auto& b) { return a.score > b.score; });
    TArray<u32> tokens;
    for (const TeamScore& team : teams)
        tokens.Add(team.token);
    if (std::equal(tokens.begin(), tokens.end(), watch.teams.begin(), watch.teams.end())) return;
    watch.teams.Swap(tokens);
    const UiMsgObserverTeams msg{watch.teams.Count(), watch.teams.Data()};
    FrameBroadcastMsg(UI_MSG_OBSERVER_TEAMS, &msg);
}

void CharAdvance(u32 elapsedMs) {
    if (CharControlled* const controlled = CharGetControlled()) {
        controlled->facingMs = std::min(controlled->facingMs + elapsedMs, FACING_INTERVAL_MS);
        RefreshFacing(*controlled);
        PassCorner(*controlled);
    }
    if (!MissionCliIsObserver()) return;
    CharWatch& watch = CharGetState().watch;
    watch.sinceOrderMs += elapsedMs;
    if (watch.sinceOrderMs < TEAM_ORDER_INTERVAL_MS) return;
    watch.sinceOrderMs = 0;
    OrderTeams(watch);
}

static const CMsgModule s_messages(MSG_CHANNEL_GAME,
                                   {MsgSend<CharAskMove>(), MsgSend<CharAskMoveTo>(), MsgSend<CharAskStop>(),
                                    MsgSend<CharAskTurnRate>(), MsgSend<CharAskFace>(), MsgSend<CharAskCameraFlag>(),
                                    MsgSend<CharAskTarget>(), MsgSend<CharAskWatchAgent>(),
                                    MsgSend<CharAskWatchPlayer>(), MsgSend<CharAskWatchMarker>(),
                                    MsgSend<CharAskTeleport>()},
                                   {MsgReceive<OnWatch>()});
