#include "Windows/Core/GmWalk.h"

#include <algorithm>
#include <optional>
#include <utility>

#include "Base/Math.h"
#include "Base/Time.h"
#include "Frame/FrApi.h"
#include "Game/Char/CharCli.h"
#include "Game/Char/CharCliMove.h"
#include "Game/Char/CharCliSkill.h"
#include "Graphics/GrTransform.h"
#include "Map/MapApi.h"
#include "Text/ConstKey.h"
#include "Ui/Core/UiApi.h"
#include "View/AvApi.h"
#include "Windows/Core/GmCam.h"

namespace {

constexpr f32 STRIDE = 768;  // how far one request leads; the next comes before the character is there
constexpr u32 DOUBLE_TAP_MS = 200;
constexpr u32 TURN_AROUND_MS = 500;

enum EButtons : u32 { BUTTON_LEFT = 0x1, BUTTON_MIDDLE = 0x2, BUTTON_RIGHT = 0x4 };

// When something happened last, if ever.
class CMoment {
public:
    void Mark() { m_ms = TimeGetMs(); }
    bool IsSet() const { return m_ms.has_value(); }
    bool IsWithin(u32 ms) const { return m_ms && TimeGetMs() - *m_ms < ms; }

private:
    std::optional<u32> m_ms;
};

bool GmWalkIsCommandKeyDown(u32 command) {
    for (u32 cursor = 0, key; FrameEnumKeyRemap(command, &cursor, &key);)
        if (FrameIsKeyDown(key)) return true;
    return false;
}

// Two opposed keys. The one that was pressed last wins, and the other one takes over when that is released.
struct KeyAxis {
    u32 positive, negative;
    i32 value = 0;

    bool Press(u32 key) {
        if (key != positive && key != negative) return false;
        value = key == positive ? 1 : -1;
        return true;
    }

    bool Release(u32 key) {
        if (key != positive && key != negative) return false;
        value = key == positive ? -GmWalkIsCommandKeyDown(negative) : GmWalkIsCommandKeyDown(positive);
        return true;
    }
};

struct Steering {  // each -1, 0 or 1
    i32 forward = 0, right = 0, turnLeft = 0;
    bool Walks() const { return forward || right; }
    bool IsIdle() const { return !Walks() && !turnLeft; }
};

struct Keys {
    KeyAxis forward{CONST_KEY_FORWARD, CONST_KEY_BACKWARD};
    KeyAxis right{CONST_KEY_STEP_RIGHT, CONST_KEY_STEP_LEFT};
    KeyAxis turnLeft{CONST_KEY_TURN_LEFT, CONST_KEY_TURN_RIGHT};
    CMoment forwardTap, backwardTap;
    Steering last;
    f32 turnSeconds = 0;  // for which the turn has been held
    CMoment sent, corrected;
};

struct Mouse {
    u32 buttons = 0;  // the left one only while it is held for walking
    Coord2f point{};
    CMoment start{};  // of the walk, or of its last step
};

struct Target {
    MarkerPoint point;
    bool isDirection = false;
    bool operator==(const Target&) const = default;
};

struct Walk {
    u32 player = 0;  // 0: off
    bool isSuspended = false;
    bool isAutorun = false;
    Keys keys;
    Mouse mouse;
    Coord2f stick;
    CMoment stickSent;
    bool wantsTurnAround = false;
    CMoment turnAround;
    Target target;      // of the last request
    CMoment asked;      // for that
    CMoment clicked;    // on the ground
    Coord2f steeredTo;  // a direction, or the mouse's point
    f32 turnRate = 0;
};

Walk s_walk;
bool s_hasDoubleTap;

// ---- Requests ----

void GmWalkMoveDirection(Coord2f position, Coord2f direction, f32 distance, const Steering& axes, bool remember) {
    direction = MathNormalize(direction);
    const Coord2f end = position + direction * distance;
    const Target target{{end.x, end.y}, true};
    if (direction == Coord2f{} || target == s_walk.target || CharCliIsBusy()) return;
    if (remember) s_walk.target = target;
    s_walk.asked.Mark();
    CharCliMoveDirection(direction, distance, axes.forward, axes.right, remember);
}

void MoveForward(Coord2f position, Coord2f direction, f32 distance) {
    GmWalkMoveDirection(position, direction, distance, {.forward = 1}, true);
}

void GmWalkMoveTo(const MarkerPoint& point) {  // also to the last one: much may have led him away since
    s_walk.target = {point};
    CharCliMoveToPoint(point);
}

void GmWalkSetTurn(f32 rate) {
    if (std::exchange(s_walk.turnRate, rate) != rate) CharCliSetTurnRate(rate);
}

void GmWalkStop() {
    s_walk.target = {};
    CharCliStopMoving();
}

// ---- The camera ----

Coord2f GetLookDirection() {
    const Coord3f look = GmCamGetLookVector(false);
    return MathNormalize(Coord2f{look.x, look.y});
}

Coord2f GetRightOf(Coord2f direction) {
    return {direction.y, -direction.x};
}

Coord2f GmWalkCameraRelative(Coord2f stick) {
    const Coord2f look = GetLookDirection();
    return MathNormalize(look * stick.y + GetRightOf(look) * stick.x);
}

// Ends a walk with the mouse or the stick, whose cameras have drifted.
void EndSteering(EGmCamMode mode) {
    if (!GmCamGetMode(mode)) return;
    CharCliSetCameraDir(GetLookDirection());
    GmCamSetMode(mode, false);
    GmWalkStop();
}

// ---- Keys ----

void GmWalkTurnAround() {
    s_walk.keys.backwardTap = {};
    if (s_walk.mouse.buttons) return;
    s_walk.wantsTurnAround = true;
    s_walk.turnAround.Mark();
}

bool IsDoubleTap(CMoment* tap) {
    if (!s_hasDoubleTap) return false;
    if (std::exchange(*tap, {}).IsWithin(DOUBLE_TAP_MS)) return true;
    tap->Mark();
    return false;
}

bool IsStanding(u32 agentId) {
    const Coord3f velocity = AvGetVelocity(agentId);
    return velocity.x == 0 && velocity.y == 0;
}

bool IsSentToPlace() {
    return s_walk.target.point.IsPlaced() && !s_walk.target.isDirection;
}

// Or has asked for it.
bool UsesSkill(u32 agentId) {
    for (u32 hotKey = 0; hotKey < CHAR_SKILL_HOTKEYS; ++hotKey)
        if (CharCliSkillBarIsActive(agentId, hotKey) || CharCliSkillBarGetInfo(agentId, hotKey)) return true;
    return false;
}

// Whom a blow, a cast or his death has stopped on the way asks for it anew, until he can go on.
void ForgetLostWay(u32 agentId) {
    constexpr u32 PATIENCE_MS = 500;
    if (s_walk.target.isDirection && IsStanding(agentId) && !UsesSkill(agentId) && !s_walk.asked.IsWithin(PATIENCE_MS))
        s_walk.target = {};
}

// Whatever is only held on doesn't break off a skill.
bool LeavesSkillAlone(u32 agentId, Coord2f steeredTo) {
    constexpr f32 TREMOR = 0.02f;  // squared
    const Coord2f change = steeredTo - s_walk.steeredTo;
    if (MathDot(change, change) < TREMOR && UsesSkill(agentId)) return true;
    s_walk.steeredTo = steeredTo;
    return false;
}

Steering ReadKeys(u32 agentId) {
    const Keys& keys = s_walk.keys;
    const u32 buttons = s_walk.mouse.buttons;
    const bool runs = s_walk.isAutorun || (buttons & BUTTON_LEFT && buttons & BUTTON_RIGHT);
    Steering steering{(runs || keys.forward.value > 0) - (keys.forward.value < 0), keys.right.value};
    if (buttons & BUTTON_RIGHT && !GmCamIsDetached())
        steering.right = std::clamp(steering.right - keys.turnLeft.value, -1, 1);  // the mouse does the turning
    else if (steering.Walks() || (IsStanding(agentId) && !CharCliIsBusy()))
        steering.turnLeft = keys.turnLeft.value;
    return steering;
}

// A turn on the way begins gently, so that a tap corrects the course.
f32 AdvanceTurn(const Steering& steering, f32 seconds) {
    constexpr struct { f32 until, rate; } RAMP[] = {{0.5f, 0.425f}, {0.75f, 0.565f}, {1, 0.752f}};
    f32& held = s_walk.keys.turnSeconds;
    if (!steering.turnLeft) return held = 0;
    if (!steering.Walks()) held = std::numeric_limits<f32>::infinity();
    const auto* const step = std::ranges::find_if(RAMP, [&](auto& entry) { return held < entry.until; });
    held += seconds;
    return static_cast<f32>(steering.turnLeft) * (step == std::end(RAMP) ? 1 : step->rate);
}

Coord2f GetKeyDirection(const Steering& steering) {
    const Coord2f ahead = CharCliGetCameraDir();
    const i32 forward = steering.forward > 0 ? 2 : steering.forward;  // one runs faster than one sidesteps
    return MathNormalize(ahead * static_cast<f32>(forward) + GetRightOf(ahead) * static_cast<f32>(steering.right));
}

// With the same keys held: goes on before the last target is reached, and follows a changing direction.
void KeepWalking(u32 agentId, Coord2f position, const Steering& steering) {
    constexpr f32 NEAR_TARGET = 256;
    constexpr f32 SHARP_BEND = 0.268f, SLIGHT_BEND = 0.0003f;  // squared, between unit vectors: 30 degrees, and one
    constexpr u32 SHARP_MS = 250, SLIGHT_MS = 500, CORRECTION_MS = 50;
    Keys& keys = s_walk.keys;
    const MarkerPoint& target = s_walk.target.point;
    const Coord2f way = s_walk.target.isDirection ? Coord2f{target.x, target.y} - position : Coord2f{};
    const Coord2f direction = GetKeyDirection(steering), change = MathNormalize(way) - direction;
    const f32 bend = MathDot(change, change);
    if (LeavesSkillAlone(agentId, direction)) return;
    if (MathDot(way, way) < NEAR_TARGET * NEAR_TARGET || (bend > SHARP_BEND && !keys.sent.IsWithin(SHARP_MS)) ||
        (bend > SLIGHT_BEND && !keys.sent.IsWithin(SLIGHT_MS))) {
        GmWalkMoveDirection(position, direction, STRIDE, steering, true);
        keys.sent.Mark();
    } else if (bend >= SLIGHT_BEND && !keys.sent.IsWithin(CORRECTION_MS) && !keys.corrected.IsWithin(CORRECTION_MS)) {
        GmWalkMoveDirection(position, direction, STRIDE, steering, false);
        keys.corrected.Mark();
    }
}

// True while they steer.
bool UpdateKeys(u32 agentId, Coord2f position, f32 seconds) {
    constexpr f32 TURN_SPEED = 2 * MATH_PI / 3;
    // A key that was held when he clicked on the ground steers again only when it is held on.
    constexpr u32 HAND_OVER_MS = 400;
    const Steering steering = s_walk.clicked.IsWithin(HAND_OVER_MS) ? Steering{} : ReadKeys(agentId);
    const Steering last = std::exchange(s_walk.keys.last, steering);
    if (steering.IsIdle() && last.IsIdle()) return false;
    if (steering.turnLeft && !last.turnLeft) GmCamNoteWalk();
    const bool walks = steering.Walks() && !s_walk.isSuspended;
    if (walks && !GmCamGetMode(GM_CAM_MODE_ALIGN) && !GmCamIsDetached()) CharCliSetCameraDir(GetLookDirection());

    const f32 wanted = AdvanceTurn(steering, seconds), rate = s_walk.isSuspended ? 0 : wanted;
    if (rate != 0) {
        const Coord2f ahead = CharCliGetCameraDir();
        const f32 yaw = std::atan2(ahead.y, ahead.x) + rate * seconds * TURN_SPEED;
        CharCliSetCameraDir({std::cos(yaw), std::sin(yaw)});
    }
    const bool keysChanged =
        steering.forward != last.forward || steering.right != last.right || (last.turnLeft && !steering.turnLeft);
    const bool turnChanged = rate != s_walk.turnRate;
    GmWalkSetTurn(rate);
    if (keysChanged || turnChanged) {
        if (walks) GmWalkMoveDirection(position, GetKeyDirection(steering), STRIDE, steering, true);
        // Whoever was sent to a place meanwhile goes on when the key is let go.
        if (keysChanged && !steering.Walks() && !IsSentToPlace()) GmWalkStop();
        s_walk.keys.sent.Mark();
    } else if (walks) {
        KeepWalking(agentId, position, steering);
    }
    return !steering.IsIdle();
}

// ---- Mouse and stick ----

// A short click leads to its point. Only a button that stays down walks on.
void UpdateMouse(u32 agentId, Coord2f position) {
    constexpr u32 CLICK_MS = 750, STEP_MS = 100;
    Mouse& mouse = s_walk.mouse;
    if (mouse.start.IsWithin(GmCamGetMode(GM_CAM_MODE_BEHIND) ? STEP_MS : CLICK_MS)) return;
    const bool waits = s_walk.isSuspended || LeavesSkillAlone(agentId, mouse.point);
    if (const auto ground = waits ? std::nullopt : GmWalkPickGround(mouse.point))
        MoveForward(position, Coord2f{ground->x, ground->y} - position, STRIDE);
    GmCamSetMode(GM_CAM_MODE_BEHIND, true);
    mouse.start.Mark();
}

void UpdateStick(u32 agentId, Coord2f position) {
    constexpr u32 STEP_MS = 100;
    if (s_walk.stick == Coord2f{}) {
        EndSteering(GM_CAM_MODE_STEER);
        s_walk.steeredTo = {};
        s_walk.stickSent = {};
        return;
    }
    if (!s_walk.isSuspended && !s_walk.stickSent.IsWithin(STEP_MS) &&
        !LeavesSkillAlone(agentId, MathNormalize(s_walk.stick))) {
        MoveForward(position, GmWalkCameraRelative(s_walk.stick), STRIDE);
        s_walk.stickSent.Mark();
    }
    GmCamSetMode(GM_CAM_MODE_STEER, true);
    GmCamSetDirection(s_walk.stick);
    AvSetTargetStick(GmWalkCameraRelative(s_walk.stick));  // a stick that is held still tells nothing
}

void UpdateTurnAround(Coord2f position) {
    constexpr f32 STEP = 2;
    const Coord2f back = -GetLookDirection();
    GmWalkSetTurn(0);
    MoveForward(position, back, STEP);
    CharCliSetCameraDir(back);
}

void HoldLeftButton() {
    s_walk.isSuspended = s_walk.isAutorun = s_walk.wantsTurnAround = false;
    s_walk.turnAround = {};
    s_walk.mouse = {s_walk.mouse.buttons | BUTTON_LEFT};
}

}  // namespace

void GmWalkEnable(u32 player) {
    for (const EGmCamMode mode : {GM_CAM_MODE_ALIGN, GM_CAM_MODE_BEHIND, GM_CAM_MODE_STEER})
        GmCamSetMode(mode, false);
    s_walk = {};
    s_walk.player = player;
}

void GmWalkShutdown() {
    GmWalkEnable(0);
    s_hasDoubleTap = false;
}

void GmWalkUpdate(f32 seconds) {
    const u32 agentId = s_walk.player ? CharCliPlayerGetAgent(s_walk.player) : 0;
    if (!agentId || !AvValidate(agentId)) return;
    const Coord3f feet = AvGetPosition(agentId);
    const Coord2f position{feet.x, feet.y};
    bool keysSteer = false;
    ForgetLostWay(agentId);
    if (s_walk.mouse.buttons == BUTTON_LEFT && s_walk.mouse.start.IsSet())
        UpdateMouse(agentId, position);
    else if (std::exchange(s_walk.wantsTurnAround, false))
        UpdateTurnAround(position);
    else if (s_walk.stick == Coord2f{} && !GmCamGetMode(GM_CAM_MODE_STEER))
        keysSteer = UpdateKeys(agentId, position, seconds);
    else
        UpdateStick(agentId, position);
    GmCamSetMode(GM_CAM_MODE_ALIGN, keysSteer || s_walk.turnAround.IsWithin(TURN_AROUND_MS));
}

void GmWalkSuspend() {
    s_walk.isSuspended = true;
    s_walk.isAutorun = false;
    GmWalkUpdate(0);
}

void GmWalkClearAutorun() {
    s_walk.isAutorun = false;
}

void GmWalkSetDoubleTap(bool on) {
    s_hasDoubleTap = on;
    if (!on) s_walk.keys.forwardTap = s_walk.keys.backwardTap = {};
}

void GmWalkWalkToPoint(const MarkerPoint& point) {
    if (!s_walk.player) return;
    GmWalkSuspend();
    GmWalkMoveTo(point);
}

void GmWalkRegisterKeys(FrameId frameId) {
    for (const u32 key : {CONST_KEY_STEP_LEFT, CONST_KEY_STEP_RIGHT, CONST_KEY_TURN_LEFT, CONST_KEY_TURN_RIGHT,
                          CONST_KEY_BACKWARD, CONST_KEY_TURN_AROUND, CONST_KEY_FORWARD, CONST_KEY_RUN})
        FrameRegisterKey(frameId, key, FRAME_KEY_ANY_MODIFIERS);
}

bool GmWalkKeyDown(u32 key) {
    Keys& keys = s_walk.keys;
    if (key == CONST_KEY_TURN_AROUND || (key == CONST_KEY_BACKWARD && IsDoubleTap(&keys.backwardTap))) {
        GmWalkTurnAround();
    } else if (key == CONST_KEY_RUN || (key == CONST_KEY_FORWARD && IsDoubleTap(&keys.forwardTap))) {
        s_walk.isAutorun = key == CONST_KEY_FORWARD || !s_walk.isAutorun;
        keys.forward.value = 0;
    } else if (keys.forward.Press(key)) {
        s_walk.isAutorun = false;
    } else if (!keys.right.Press(key) && !keys.turnLeft.Press(key)) {
        return false;
    }
    s_walk.isSuspended = false;
    s_walk.clicked = {};
    return true;
}

bool GmWalkKeyUp(u32 key) {
    Keys& keys = s_walk.keys;
    return keys.forward.Release(key) || keys.right.Release(key) || keys.turnLeft.Release(key);
}

void GmWalkSetStick(Coord2f stick) {
    s_walk.isSuspended = false;
    s_walk.stick = stick;
    if (UiGetGamepadTuning().autorunCancel < -stick.y) s_walk.isAutorun = false;
    AvSetTargetStick(GmWalkCameraRelative(stick));
}

struct Ray {
    Coord3f start, direction;
};
static Ray GetRay(Coord2f point) {
    const Coord3f start = GrTransformUnproject(point.x, point.y, false);
    return {start, MathNormalize(GrTransformUnproject(point.x, point.y, true) - start)};
}

// What stands in the view of the ground that the player points at. The way leads to the wall, or below the leaves or
// the awning: the ground that lies past them may be beyond the lake. What covers the character itself is no goal.
static std::optional<MarkerPoint> PickProp(Coord2f point) {
    constexpr f32 REACH = 25000, STEP = 20, NEAR_BEHIND = 400;
    constexpr u32 MOST_LAYERS = 12;
    constexpr Coord3f DOWN{0, 0, 1}, ABOVE{0, 0, -STEP};  // what one points at may be a floor itself
    const auto [start, direction] = GetRay(point);
    const Coord3f feet = AvGetPosition(CharCliAgentGetControlled());
    const Coord2f own{feet.x, feet.y};
    const auto isFree = [](const MapPoint& goal) { return MapPathIsPointLocatable(goal) && MapPathIsPointFree(goal); };
    f32 ground = REACH;
    MapQueryTerrainIntersect(start, direction, &ground);

    std::optional<MarkerPoint> below;
    f32 from = 0, belowAt = 0;
    for (u32 layer = 0, prop; layer < MOST_LAYERS && from < ground; ++layer, from += STEP) {
        f32 distance = ground - from;
        if (!MapPropFindAt(start + direction * from, direction, &distance, &prop)) break;
        from += distance;
        Coord3f foot;
        MapPoint goal;
        const Coord3f hit = start + direction * from;
        if (!MapQueryIntersect(hit + ABOVE, DOWN, &foot, &goal.plane)) continue;
        goal.x = foot.x;
        goal.y = foot.y;
        if (!isFree(goal)) {
            const Coord2f way = own - Coord2f{goal.x, goal.y}, step = MathNormalize(way) * STEP;
            for (f32 left = MathLength(way); left > STEP && !isFree(goal); left -= STEP) {
                goal.x += step.x;
                goal.y += step.y;
            }
            return MarkerPoint{goal.x, goal.y, goal.plane};
        }
        if (goal.plane && std::fabs(foot.z - hit.z) < STEP) {
            ground = from;
        } else if (!below && from > MathLength(feet - start)) {
            below = {goal.x, goal.y, goal.plane};
            belowAt = from;
        }
    }
    return ground - belowAt > NEAR_BEHIND ? below : std::nullopt;
}

std::optional<MarkerPoint> GmWalkPickGround(Coord2f point) {
    const auto [start, direction] = GetRay(point);
    Coord3f hit;
    u32 plane;
    if (!MapQueryIntersect(start, direction, &hit, &plane)) return std::nullopt;
    return MarkerPoint{hit.x, hit.y, plane};
}

void GmWalkClickToMove(Coord2f point) {
    if (!s_walk.player || !AvValidate(CharCliAgentGetControlled())) return;
    GmWalkSuspend();
    HoldLeftButton();
    s_walk.mouse.point = point;
    s_walk.mouse.start.Mark();
    const auto prop = PickProp(point);
    if (const auto goal = prop ? prop : GmWalkPickGround(point)) {
        AvShowTargetCursor({goal->x, goal->y, goal->plane});
        GmWalkMoveTo(*goal);
    }
}

void GmWalkMouseBegin() {
    if (s_walk.player) HoldLeftButton();
}

void GmWalkMouseMove(Coord2f point) {
    constexpr f32 TREMOR = 0.001f;  // squared
    Mouse& mouse = s_walk.mouse;
    if (MathDot(point - mouse.point, point - mouse.point) < TREMOR) return;
    mouse.point = point;
    if (!(mouse.buttons & BUTTON_LEFT) || mouse.start.IsSet()) return;
    mouse.start.Mark();
    s_walk.isSuspended = s_walk.isAutorun = false;
}

void GmWalkMouseUp() {
    s_walk.mouse = {s_walk.mouse.buttons & ~BUTTON_LEFT};
    if (s_walk.isSuspended)
        GmCamSetMode(GM_CAM_MODE_BEHIND, false);  // whatever has taken over leads the character on
    else
        EndSteering(GM_CAM_MODE_BEHIND);
    if (IsSentToPlace()) s_walk.clicked.Mark();
}

void GmWalkSetButtons(u32 buttonState, bool unsuspend) {
    const u32 looking = buttonState & (BUTTON_MIDDLE | BUTTON_RIGHT);
    s_walk.mouse.buttons = (s_walk.mouse.buttons & BUTTON_LEFT) | looking;
    if (unsuspend) s_walk.isSuspended = false;
    if (looking && !s_walk.isSuspended) EndSteering(GM_CAM_MODE_BEHIND);
}

void GmWalkTeleportToCursor(Coord2f point) {
    if (const auto ground = s_walk.player ? GmWalkPickGround(point) : std::nullopt) CharCliRequestTeleport(*ground);
}

void GmWalkTeleportToLocation(u32 index) {
    if (const MapStartPoint* const location = s_walk.player ? MapGetStartPoint(GM_WALK_LOCATIONS, index) : nullptr)
        CharCliRequestTeleport({location->x, location->y});
}
