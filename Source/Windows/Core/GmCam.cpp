/*
 * Runs the game's camera by choosing one controller at a time and feeding it input, skill effects
 * and time. Modes may be set together; the first set one in MODE_PRIORITY decides the kind, and a
 * change of kind, agent, marker or focus rebuilds the controller. GmCamUpdate advances the shake,
 * applies the stick, lets the controller move s_camera and then reads the view back with the shake
 * added. s_cam holds what a reset drops, while s_camera is shared by successive controllers.
 * Without a controller, input is ignored and GmCamUpdate answers false.
 */
#include "Windows/Core/GmCam.h"

#include <algorithm>

#include "Base/Time.h"
#include "Game/Char/CharCliMove.h"
#include "Game/Char/CharCliSkill.h"
#include "Game/Mission/MsCli.h"
#include "Map/MapApi.h"
#include "Settings/Pref.h"
#include "View/AvApi.h"
#include "Windows/Core/GmCamInternal.h"

namespace {

// The first of these modes that is set chooses the controller.
constexpr EGmCamMode MODE_PRIORITY[] = {
    GM_CAM_MODE_FREE,   GM_CAM_MODE_OBSERVE_AUTO, GM_CAM_MODE_OBSERVE, GM_CAM_MODE_CINEMATIC, GM_CAM_MODE_ORBIT,
    GM_CAM_MODE_VERSUS, GM_CAM_MODE_BEHIND,       GM_CAM_MODE_STEER,   GM_CAM_MODE_ALIGN,
};
// Lies one past the last mode, so it matches no case in CreateController and lands in the default,
// the follow controller.
constexpr EGmCamMode KIND_FOLLOW = GM_CAM_MODES;  // none is

// Jitter is a new offset for every look; a shake follows a curve through such offsets, one for each period.
class CCamShake {
public:
    // A period that is already set stays, so during a shake this changes only how long the shake
    // goes on.
    void SetJitter(f32 amplitude, f32 seconds) {
        m_jitterAmplitude = amplitude;
        m_seconds = seconds;
    }

    void Start(f32 amplitude, f32 period, f32 seconds) {
        *this = {};
        m_amplitude = amplitude;
        m_period = period;
        m_seconds = seconds;
        // Fills all three points, or the curve would begin with zeros.
        Push(arrsize(m_points));
    }

    void Update(f32 dt) {
        // Written as a negation so that NaN ends the shake too. Clearing the period as well lets a
        // later SetJitter act as jitter and not as a shake.
        if (!(m_seconds > 0)) {
            *this = {};
            return;
        }
        m_seconds -= dt;
        if (!(m_period > 0)) return;
        f32 periods;
        // Whole periods passed call for new points, the rest is the place on the curve: phase 0.5
        // with 1.7 periods more gives two points and phase 0.2. Beyond three points all are
        // replaced anyway, so the count is capped before the cast.
        m_phase = std::modf(m_phase + dt / m_period, &periods);
        Push(static_cast<u32>(std::min<f32>(periods, arrsize(m_points))));
    }

    Coord3f GetOffset() const {
        if (!(m_seconds > 0)) return {};
        if (m_period > 0) return MathSpline3(m_phase, m_points[0], m_points[1], m_points[2]);
        return GetRandomOffset(m_jitterAmplitude);
    }

private:
    static Coord3f GetRandomOffset(f32 amplitude) {
        return Coord3f{RandFloat() - 0.5f, RandFloat() - 0.5f, RandFloat() - 0.5f} * amplitude;
    }

    void Push(u32 count) {
        for (; count; --count) {
            std::shift_left(std::begin(m_points), std::end(m_points), 1);
            m_points[2] = GetRandomOffset(m_amplitude);
        }
    }

    f32 m_seconds = 0;
    f32 m_jitterAmplitude = 0;
    f32 m_amplitude = 0, m_period = 0, m_phase = 0;
    Coord3f m_points[3];
};

struct CamAction {
    u32 effectId;
    u32 skillId;
};

// All that a reset forgets.
struct CGmCam {
    u32 mode[GM_CAM_MODES] = {};
    EGmCamMode kind = KIND_FOLLOW;
    CamControllerPtr controller;
    u32 agent = 0, marker = 0, focusAgent = 0;
    std::vector<CamAction> actions;
    Coord2f stick;
    bool isReversed = false;
    // The starting values already differ on the ground, so a direction exists before the first
    // proper view.
    Coord3f lastEye{1, 1, 1}, lastTarget;  // of the last view that had a direction on the ground
    CCamShake shake;
};

// Outlives the controllers, so eye, target and settings carry over when one replaces another.
CCamera s_camera;
CGmCam s_cam;

CamControllerPtr CreateController() {
    switch (s_cam.kind) {
        case GM_CAM_MODE_FREE:
            return CamCreateFree(s_camera);
        case GM_CAM_MODE_OBSERVE:
        case GM_CAM_MODE_OBSERVE_AUTO:
            return CamCreateObserve(s_camera, s_cam.agent, s_cam.marker, s_cam.kind == GM_CAM_MODE_OBSERVE_AUTO);
        default:
            break;
    }
    // These kinds need a valid agent and fall back to following without one. s_cam.kind is left
    // alone, so the next Rebuild with a valid agent brings the chosen mode back.
    switch (s_cam.agent && AvValidate(s_cam.agent) ? s_cam.kind : KIND_FOLLOW) {
        case GM_CAM_MODE_CINEMATIC:
            return CamCreateCinematic(s_camera);
        case GM_CAM_MODE_ORBIT:
            return CamCreateOrbit(s_camera, s_cam.agent);
        case GM_CAM_MODE_STEER:
            return CamCreateSteer(s_camera, s_cam.focusAgent);
        case GM_CAM_MODE_ALIGN:
            return CamCreateAlign(s_camera);
        case GM_CAM_MODE_BEHIND:
            return CamCreateBehind(s_camera);
        case GM_CAM_MODE_VERSUS:
            return CamCreateVersus(s_camera);
        default:
            return CamCreateFollow(s_camera, s_cam.focusAgent);
    }
}

void DeleteController() {
    if (s_cam.controller) s_cam.controller->ResetLimits();
    s_cam.controller.reset();
}

// The old controller goes first, because assigning over it would skip its ResetLimits. The new one
// knows nothing of effects already running, so they are told to it again.
void Rebuild() {
    DeleteController();
    s_cam.controller = CreateController();
    if (!s_cam.controller) return;
    for (const CamAction& action : s_cam.actions)
        s_cam.controller->OnAction(action.skillId, true);
}

void GetView(bool live, Coord3f* eye, Coord3f* target) {
    // Taken once for both ends: with jitter each call gives another offset, and two of them would
    // turn the view instead of moving it.
    const Coord3f offset = s_cam.shake.GetOffset();
    const Coord3f from = (live && s_cam.isReversed ? s_camera.opposite : s_camera.eye).current + offset;
    const Coord3f to = s_camera.target.current + offset;
    // Straight above or below the target there is no heading on the ground, so the last pair that
    // had one is given instead, eye and target together.
    if (CamFlat(from) != CamFlat(to)) {
        s_cam.lastEye = from;
        s_cam.lastTarget = to;
    }
    *eye = s_cam.lastEye;
    *target = s_cam.lastTarget;
}

// The own character vanishes before the camera gets into its head, and then turns with it.
void SetCloseness(f32 closeness) {
    AvSetCameraCloseness(closeness);
    CharCliSetCameraClose(closeness == 1);
}

// From 0 at a distance of 65 to 1 at 55, with 0.5 at 60. The clamp yields exactly 1 from 55
// inward, which SetCloseness compares against.
f32 GetCloseness(f32 distance) {
    constexpr f32 GONE = 55, OPAQUE = 65;
    const bool isHigher = std::ranges::count(s_cam.actions, CAM_SKILL_LOOK_AHEAD, &CamAction::skillId);
    return isHigher || !AvGetViewAgent() ? 0 : std::clamp((OPAQUE - distance) / (OPAQUE - GONE), 0.0f, 1.0f);
}

// On a few maps these skills mean a fight of one against one.
bool IsVersusSkill(u32 skillId) {
    constexpr u32 FIRST_MAP = 686, LAST_MAP = 688;
    constexpr struct { u32 first, last; } SKILLS[] = {{2310, 2327}, {2401, 2408}, {2410, 2410}};
    const u32 mapId = MissionCliGetMapId();
    return mapId >= FIRST_MAP && mapId <= LAST_MAP &&
           std::ranges::any_of(SKILLS, [&](auto range) { return skillId >= range.first && skillId <= range.last; });
}

Coord2f ApplyInversion(Coord2f input) {
    return {input.x, s_camera.isInverted ? -input.y : input.y};
}

}  // namespace

// ---- The view ----

bool GmCamUpdate(f32 seconds, Coord3f* eye, Coord3f* target, f32* fov) {
    constexpr f32 STICK_SPEED = 1600;  // as a pointer's units a second
    s_cam.shake.Update(seconds);
    if (!s_cam.controller) return false;
    // Scaled by time, so the turn doesn't depend on the frame rate: a stick at 1 for 0.05 seconds
    // counts as 80 units of the pointer. It goes through GmCamInput and so gets the inversion and
    // restarts sinceInput too.
    if (s_cam.stick != Coord2f{}) GmCamInput(GM_CAM_INPUT_ROTATE, s_cam.stick * (seconds * STICK_SPEED));
    if (!s_cam.controller->Update(seconds, s_cam.agent)) return false;
    GmCamGetView(eye, target, fov);
    SetCloseness(GetCloseness(MathLength(*target - *eye)));
    return true;
}

void GmCamGetView(Coord3f* position, Coord3f* target, f32* fov) {
    ASSERT(position);
    ASSERT(target);
    ASSERT(fov);
    GetView(true, position, target);
    *fov = s_camera.fov.current;
    ASSERT(*fov != 0.0f);
}

// With live false the reversed eye is ignored and the sideways shift is added to the direction.
Coord3f GmCamGetLookVector(bool live) {
    Coord3f eye, target;
    GetView(live, &eye, &target);
    return target - eye + (live ? Coord3f{} : s_camera.aside.current);
}

// Uses neither s_cam nor s_camera, so it works without a controller and leaves the running view
// alone.
void GmCamGetPreviewView(const Coord2f& point, f32 yaw, Coord3f* eye, Coord3f* target) {
    constexpr f32 HEIGHT = 80;
    *target = {point.x, point.y, MapQueryTerrainAltitude(point, 0) - HEIGHT};
    *eye = *target - CamDirOf(yaw, CAM_DEFAULT_PITCH) * CAM_DEFAULT_DISTANCE;
}

// ---- Modes ----

void GmCamSetMode(u32 mode, u32 value) {
    ASSERT(mode < arrsize(s_cam.mode));
    s_cam.mode[mode] = value;
    // Clearing a mode falls back to the next one still set: with STEER and VERSUS both on, VERSUS
    // rules, and STEER returns when it ends. A new value that leaves the kind as it was doesn't
    // rebuild.
    const EGmCamMode* const first = std::ranges::find_if(MODE_PRIORITY, GmCamGetMode);
    const EGmCamMode kind = first == std::end(MODE_PRIORITY) ? KIND_FOLLOW : *first;
    if (kind == s_cam.kind) return;
    s_cam.kind = kind;
    Rebuild();
}

u32 GmCamGetMode(u32 mode) {
    ASSERT(mode < arrsize(s_cam.mode));
    return s_cam.mode[mode];
}

// The controller has to go before s_cam is overwritten, so that its ResetLimits still runs. Agent,
// running effects, stick and shake are forgotten along with the modes.
void GmCamResetModes() {
    DeleteController();
    s_cam = {};
    s_camera.Reset();
}

// ---- What it follows ----

void GmCamSetAgent(u32 agentId) {
    s_cam.agent = agentId;
    s_cam.marker = 0;
    Rebuild();
}

void GmCamForgetAgent(u32 agentId) {
    if (agentId != s_cam.agent) return;
    s_cam.agent = 0;
    // A cinematic keeps its controller when its agent goes; the other kinds are built anew without
    // one.
    if (s_cam.kind != GM_CAM_MODE_CINEMATIC) Rebuild();
}

void GmCamSetMarker(u32 markerId) {
    s_cam.agent = 0;
    s_cam.marker = markerId;
    Rebuild();
}

void GmCamSetFocusAgent(u32 agentId) {
    // Works as a toggle: 7 sets the focus, 7 again clears it. The followed agent itself can't be
    // the focus, and naming it clears the focus as well.
    const u32 focus = agentId == s_cam.agent || agentId == s_cam.focusAgent ? 0 : agentId;
    if (focus == s_cam.focusAgent) return;
    s_cam.focusAgent = focus;
    Rebuild();
}

void GmCamActionBegin(const CharEffect& effect) {
    // The mode comes before the push. A rebuild tells the new controller of every listed action,
    // so this one would otherwise be announced twice.
    if (IsVersusSkill(effect.skill)) GmCamSetMode(GM_CAM_MODE_VERSUS, true);
    s_cam.actions.push_back({effect.effectId, effect.skill});
    if (s_cam.controller) s_cam.controller->OnAction(effect.skill, true);
}

void GmCamActionEnd(u32 effectId) {
    const auto action = std::ranges::find(s_cam.actions, effectId, &CamAction::effectId);
    if (action == s_cam.actions.end()) return;
    // Copied because the erase invalidates the iterator. The mode changes last, so that a rebuild
    // no longer repeats the action that has ended.
    const u32 skillId = action->skillId;
    s_cam.actions.erase(action);
    if (s_cam.controller) s_cam.controller->OnAction(skillId, false);
    if (IsVersusSkill(skillId)) GmCamSetMode(GM_CAM_MODE_VERSUS, false);
}

void GmCamSetJitter(f32 amplitude, f32 seconds) {
    // An infinite or NaN amplitude would spread through the offset into both eye and target.
    if (std::isfinite(amplitude)) s_cam.shake.SetJitter(amplitude, seconds);
}

void GmCamShake(f32 amplitude, f32 period, f32 seconds) {
    if (std::isfinite(amplitude)) s_cam.shake.Start(amplitude, period, seconds);
}

// ---- Settings ----

void GmCamSetFov(f32 degrees) {
    s_camera.defaultFov = degrees * CAM_DEGREE;
}

void GmCamSetSensitivity(f32 factor) {
    // The lower bound keeps a setting of 0 or less from stopping or reversing the rotation.
    s_camera.sensitivity = std::max(factor, 0.001f);
}

void GmCamApplyPrefs() {
    GmCamSetFov(static_cast<f32>(PrefGetValue(PREF_VALUE_CAMERA_FOV)));
    // The preference is a percentage: 100 gives a factor of 1.
    GmCamSetSensitivity(static_cast<f32>(PrefGetValue(PREF_VALUE_CAMERA_ROTATION_SPEED)) / 100);
}

void GmCamSetInvertY(bool on) {
    s_camera.isInverted = on;
}

// ---- Input ----

void GmCamInput(u32 flags, Coord2f delta) {
    if (!s_cam.controller) return;
    s_cam.controller->OnInput(flags, ApplyInversion(delta));
    s_camera.sinceInput = 0;
}

// Holds until the next call; GmCamUpdate applies it again on each update, so letting go must be
// reported as zero.
void GmCamSetStick(Coord2f stick) {
    s_cam.stick = stick;
}

void GmCamZoom(f32 steps) {
    if (!s_cam.controller) return;
    s_cam.controller->Zoom(steps);
    s_camera.sinceInput = 0;
}

void GmCamSetDirection(Coord2f direction) {
    if (s_cam.controller) s_cam.controller->SetDirection(direction);
}

void GmCamSetReverse(bool on) {
    // Reversing can't be switched on while the free mode is set, but it can be switched off at any
    // time.
    if (!on || !GmCamGetMode(GM_CAM_MODE_FREE)) s_cam.isReversed = on;
}

void GmCamSetDetached(bool on) {
    s_camera.isDetached = on;
}

bool GmCamIsDetached() {
    return s_camera.isDetached;
}

// Like the two notes below, this works without a controller, as it touches only s_camera.
void GmCamNoteWalk() {
    s_camera.sinceWalk = 0;
}

void GmCamNoteClickInteract() {
    s_camera.sinceClickInteract = 0;
}

void GmCamNoteClickSelect() {
    s_camera.sinceClickSelect = 0;
}
