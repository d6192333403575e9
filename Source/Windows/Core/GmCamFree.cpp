/*
 * Moves the camera without following anybody, either by held keys or by a running script. The key
 * functions only write to s_keys; CCamFree reads it once a frame, moves a point of its own and
 * hands that to CCamera::Update as the place to look at. CCamCinematic goes past CCamera::Update:
 * it fetches a shot and writes eye, target and field of view into the camera directly. It also
 * ends its own mode when the script is over.
 */
#include <algorithm>

#include "Base/Str.h"
#include "Frame/FrApi.h"
#include "Game/Chat/CommCli.h"
#include "Game/Cinematic/CinematicCli.h"
#include "Map/MapApi.h"
#include "Text/TextApi.h"
#include "View/AvApi.h"
#include "Windows/Core/GmCam.h"
#include "Windows/Core/GmCamInternal.h"

// The controllers that follow nobody: one is flown with keys, the other by a script.

namespace {

// The order is shared with AXIS_KEYS and with the names that Fly binds to the axes, so all three
// have to change together.
enum EFreeAxis : u32 { AXIS_FORWARD, AXIS_SIDE, AXIS_UP, AXIS_YAW, AXIS_PITCH, AXES };

constexpr struct {
    u32 positive, negative;
} AXIS_KEYS[AXES] = {{'W', 'S'}, {'A', 'D'}, {KEY_PAGE_UP, KEY_PAGE_DOWN}, {'Q', 'E'}, {'2', 'Z'}};
constexpr u32 KEY_PRINT_VIEW = KEY_ALT, KEY_SLOWER = KEY_MINUS, KEY_FASTER = KEY_EQUALS;

struct FreeKeys {
    f32 axes[AXES] = {};  // -1, 0 or 1: the key that was pressed last wins
    bool isPrintHeld = false;
    f32 speedScale = 1;
} s_keys;

f32 GetKeySign(u32 axis, u32 key) {
    return key == AXIS_KEYS[axis].positive ? 1.0f : key == AXIS_KEYS[axis].negative ? -1.0f : 0.0f;
}

class CCamFree final : public CCamController {
public:
    explicit CCamFree(CCamera& camera) : CCamController(camera), m_position(camera.eye.current) {
        camera.ResumePersistent();
        camera.heightOffsetGoal = 0;
        camera.terrain = ECamTerrain::IGNORE;
        SetTerrainBudget(1);
    }

    bool Update(f32 dt, u32 agentId) override {
        if (!agentId || !AvValidate(agentId)) return false;
        // The eye was still unset when the controller was made, so the flight starts at the agent.
        if (m_position.x == CAM_UNSET) m_position = AvGetPosition(agentId);
        // Needs the eye and target of the last frame; from infinite ones the direction would be no
        // number and spoil m_position.
        if (m_camera.eye.IsSet()) Fly(dt);
        m_camera.limits = {};
        // Prints once per press: m_hasPrinted remembers that the key was already down a frame ago.
        if (s_keys.isPrintHeld && !m_hasPrinted) PrintView();
        m_hasPrinted = s_keys.isPrintHeld;
        m_camera.Update(dt, CAM_DEFAULT_TENSION, m_position, {1, 0}, CAM_DEFAULT_FOV);
        return true;
    }

    void ResetLimits() override {
        SetTerrainBudget(0);
        m_camera.terrain = ECamTerrain::LIMIT_PITCH;
    }

    void OnInput(u32 flags, Coord2f delta) override {
        CCamController::OnInput(flags, delta);
        if (!m_camera.isDetached) ReportFacing();
    }

    void Zoom(f32 steps) override {
        CCamController::Zoom(steps);
        ReportFacing();
    }

private:
    static constexpr f32 MIN_SPEED = 50;

    static void SetTerrainBudget(u32 budget) {
        if (MapIsCreated()) MapSetTerrainBudget(budget);
    }

    // Both bounds and both rates carry the same scale, so the times don't depend on it: from 50 to
    // 5000 takes about 2.8 seconds, and the way back half of that.
    static f32 Accelerate(f32 speed, bool isHeld, f32 dt) {
        constexpr f32 MAX_SPEED = 5000, ACCELERATION = 1750, BRAKING = 3500;
        const f32 scale = s_keys.speedScale;
        return isHeld ? std::min(speed + dt * ACCELERATION * scale, MAX_SPEED * scale)
                      : std::max(speed - dt * BRAKING * scale, MIN_SPEED * scale);
    }

    void Fly(f32 dt) {
        constexpr f32 TURN_PER_UNIT = 0.05f * CAM_DEGREE, CLIMB = 0.2f;
        const auto& [forward, side, up, yaw, pitch] = s_keys.axes;
        const f32 turn = TURN_PER_UNIT * m_turnSpeed * dt;
        if (yaw != 0) m_camera.RotateYaw(yaw * turn, true);
        if (pitch != 0) m_camera.RotatePitch(pitch * turn, true);
        const Coord3f look = MathNormalize(m_camera.target.current - m_camera.eye.current);
        // A look along (1, 0) makes A move along (0, 1). Climbing is subtracted because heights
        // grow downwards, and has a fifth of the flying speed.
        m_position += (look * forward + Coord3f{-look.y * side, look.x * side, -CLIMB * up}) * (m_speed * dt);
        // The speed brakes to a minimum above 0, but without a held key the axes are 0 and nothing
        // moves. A key pressed again soon goes on from the speed that is left.
        m_speed = Accelerate(m_speed, forward != 0 || side != 0 || up != 0, dt);
        m_turnSpeed = Accelerate(m_turnSpeed, yaw != 0 || pitch != 0, dt);
    }

    void PrintView() const {
        constexpr u32 TEXT_PLAIN = 8;
        const Coord3f &eye = m_camera.eye.current, &target = m_camera.target.current, look = target - eye;
        const f32 distance = MathLength(look);
        // Printed half a turn away from the view's yaw: -90 degrees becomes 90, and 180 becomes 0.
        const f32 yaw = std::fmod(m_camera.GetViewYaw() / CAM_DEGREE + 180, 360.0f);
        char16_t text[256];
        StrPrintf(text,
                  u"TargetPos: (%.0f, %.0f, %.0f)    CameraPos: (%.0f, %.0f, %.0f)    Angle: (%.0f, %.0f)    "
                  u"ViewDistance: (%.0f)    Fov: (%.0f)",
                  target.x, target.y, target.z, eye.x, eye.y, eye.z, yaw, std::asin(look.z / distance) / CAM_DEGREE,
                  distance, m_camera.fov.current / CAM_DEGREE);
        CommCliPostCodedText(COMM_SYSTEM, TextEncodeIdArgs(TEXT_PLAIN, {{TEXT_STR1, text}}));
    }

    Coord3f m_position;
    f32 m_speed = MIN_SPEED, m_turnSpeed = MIN_SPEED;
    bool m_hasPrinted = false;
};

class CCamCinematic final : public CCamController {
public:
    using CCamController::CCamController;

    bool Update(f32 dt, u32) override {
        const bool isRunning = CinematicCliIsRunning();
        // When the script ends, Advance has already placed its last shot. After the call the
        // members are gone, so only the local isRunning may still be used.
        if (!isRunning || Advance(dt) & CINEMATIC_ENDED) GmCamSetMode(GM_CAM_MODE_CINEMATIC, false);  // deletes this
        return isRunning;
    }

    void OnInput(u32, Coord2f) override {}

private:
    u32 Advance(f32 dt) {
        CinematicCamera shot;
        const u32 flags = CinCliAdvance(dt, &shot);
        m_camera.aside.Set({});
        // Mirrors the eye through the target but keeps its height: an eye at (0, 0, -50) and a
        // target at (100, 0, 0) give (200, 0, -50).
        const Coord3f opposite{2 * shot.target.x - shot.eye.x, 2 * shot.target.y - shot.eye.y, shot.eye.z};
        if (flags & CINEMATIC_BLEND) {
            m_camera.eye.SmoothAround(dt, shot.eye, shot.target);
            m_camera.opposite.SmoothAround(dt, opposite, shot.target);
            m_camera.target.Glide(dt, shot.target);
            m_camera.fov.Smooth(dt, shot.fieldOfView);
        } else {
            m_camera.eye.Set(shot.eye);
            m_camera.opposite.Set(opposite);
            m_camera.target.Set(shot.target);
            m_camera.fov.current = shot.fieldOfView;
        }
        return flags;
    }
};

}  // namespace

CamControllerPtr CamCreateFree(CCamera& camera) {
    return std::make_unique<CCamFree>(camera);
}

CamControllerPtr CamCreateCinematic(CCamera& camera) {
    return std::make_unique<CCamCinematic>(camera);
}

void GmCamRegisterFreeKeys(FrameId frameId) {
    for (const auto& keys : AXIS_KEYS)
        for (const u32 key : {keys.positive, keys.negative})
            FrameRegisterKey(frameId, key, FRAME_KEY_ANY_MODIFIERS);
    for (const u32 key : {KEY_PRINT_VIEW, KEY_SLOWER, KEY_FASTER})
        FrameRegisterKey(frameId, key, FRAME_KEY_ANY_MODIFIERS);
}

bool GmCamFreeKeyDown(u32 key) {
    constexpr f32 SLOWER = 0.75f;
    // Noted but not taken: the key belongs to no axis, so the function goes on and answers false.
    if (key == KEY_PRINT_VIEW) s_keys.isPrintHeld = true;
    if (key == KEY_SLOWER || key == KEY_FASTER) {
        s_keys.speedScale *= key == KEY_SLOWER ? SLOWER : 1 / SLOWER;
        return true;
    }
    for (u32 axis = 0; axis < AXES; ++axis) {
        if (const f32 sign = GetKeySign(axis, key)) {
            s_keys.axes[axis] = sign;
            return true;
        }
    }
    return false;
}

bool GmCamFreeKeyUp(u32 key) {
    if (key == KEY_PRINT_VIEW) s_keys.isPrintHeld = false;
    for (u32 axis = 0; axis < AXES; ++axis) {
        if (const f32 sign = GetKeySign(axis, key)) {
            // Only the key that still leads its axis clears it: after W and then S, letting W go
            // leaves the axis at -1.
            if (s_keys.axes[axis] == sign) s_keys.axes[axis] = 0;
            return true;
        }
    }
    return false;
}
