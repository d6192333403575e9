/*
 * Leads the camera while it looks at the player's character. A controller sets goals on the shared
 * CCamera, and CCamera::Update then moves the view towards them. Those derived from CCamPlayer
 * take up the persistent view when built and run a frame in one order: Turn picks the yaw goal and
 * the tension, then the limits are set, then the camera moves. Orbit and versus have an Update of
 * their own, and leave the pitch to the player after the first rotation or zoom. First person is
 * kept in a static outside the controllers, so it survives a switch between them.
 */
#include <algorithm>

#include "Game/Char/CharCliMove.h"
#include "Game/Char/CharConstWire.h"
#include "Game/Mission/MsCliConfig.h"
#include "View/AvApi.h"
#include "Windows/Core/GmCam.h"
#include "Windows/Core/GmCamInternal.h"

// The controllers that follow the player's character.

constexpr f32 TURN_PER_UNIT = 0.08f * CAM_DEGREE;  // of a pointer's way
constexpr f32 ZOOM_PER_STEP = 93.75f;

// The minus makes a move along positive x lower the yaw, and one upwards lower the pitch, which
// looks up. At a sensitivity of 1, 100 units turn the view by 8 degrees.
void CCamController::Rotate(Coord2f delta, bool immediate) {
    const Coord2f angles = -delta * (TURN_PER_UNIT * m_camera.sensitivity);
    if (angles.x != 0) m_camera.RotateYaw(angles.x, immediate);
    if (angles.y != 0) m_camera.RotatePitch(angles.y, immediate);
}

void CCamController::OnInput(u32 flags, Coord2f delta) {
    constexpr f32 ZOOM_PER_UNIT = 750 * TURN_PER_UNIT, SLOWEST = 0.2f;
    if (flags & GM_CAM_INPUT_ROTATE) return Rotate(delta, true);
    if (!(flags & GM_CAM_INPUT_ZOOM) || delta.y == 0) return;
    // Zooming in slows down near the character: at a goal of 212.5 the factor is 187.5 / 375 =
    // 0.5, and from 100 inwards it stays at 0.2. Zooming out runs at full speed.
    const f32 nearness = (m_camera.distanceGoal - CAM_MIN_DISTANCE) / (CAM_DEFAULT_DISTANCE - CAM_MIN_DISTANCE);
    m_camera.ZoomBy(-delta.y * ZOOM_PER_UNIT * (delta.y < 0 ? 1 : std::clamp(nearness, SLOWEST, 1.0f)), true);
    m_camera.sinceZoom = 0;
}

void CCamController::Zoom(f32 steps) {
    if (steps == 0) return;
    m_camera.ZoomBy(-steps * ZOOM_PER_STEP, true);
    m_camera.sinceZoom = 0;
}

// An unset yaw is infinite and its cosine would be no number, so nothing is reported before there
// is a yaw goal.
void CCamController::ReportFacing() const {
    if (m_camera.yawGoal != CAM_UNSET) CharCliSetCameraDir(CamDirOf(m_camera.yawGoal));
}

namespace {

constexpr f32 QUICK_TENSION = 8, FOCUS_TENSION = 3;

// It takes a few quick steps to get out of it, so that one notch of the wheel doesn't. It outlives the map.
struct CamFirstPerson {
    bool isOn = false;
    f32 zoomOut = 0;  // steps
} s_firstPerson;

bool HasView(u32 agentId) {
    return agentId && AvValidate(agentId);
}

// What the controllers share between which walking switches: the view stays as it is from one to the next.
class CCamPlayer : public CCamController {
public:
    explicit CCamPlayer(CCamera& camera) : CCamController(camera) { camera.ResumePersistent(); }

    bool Update(f32 dt, u32 agentId) final {
        if (!HasView(agentId)) return false;
        // Comes first because it may end first person, which the limits below have to see in the
        // same frame.
        const f32 tension = Turn(dt, agentId);
        m_camera.limits = s_firstPerson.isOn ? CamLimits{1, 2} : GetLimits();
        m_camera.Update(dt, tension, GetLookAt(agentId), AvGetFacing(agentId), m_camera.defaultFov);
        return true;
    }

    void ResetLimits() override { m_camera.limits = GetLimits(); }

    void OnAction(u32 skillId, bool begins) final {
        if (skillId == CAM_SKILL_LOOK_AHEAD) m_looksAhead = begins;
        if (skillId == CAM_SKILL_LOOK_HIGH) m_looksHigh = begins;
    }

    void OnInput(u32 flags, Coord2f delta) override {
        CCamController::OnInput(flags, delta);
        if (!m_camera.isDetached) ReportFacing();
    }

    void Zoom(f32 steps) override {
        if (s_firstPerson.isOn)
            s_firstPerson.zoomOut += std::max(-steps, 0.0f);
        else
            CCamController::Zoom(steps);
    }

protected:
    virtual f32 Turn(f32 dt, u32 agentId) = 0;  // sets this frame's goals, and answers the tension
    virtual f32 GetEyeLevel(u32 /*agentId*/) const { return CAM_EYE_LEVEL; }

    // The count of outward steps has to exceed 2 and loses half a step a second: three quick
    // notches lead out, while two are forgotten after 4 seconds.
    void UpdateFirstPerson(f32 dt) {
        constexpr f32 STEPS_TO_LEAVE = 2, DRAIN = 0.5f;
        if (s_firstPerson.isOn && s_firstPerson.zoomOut > STEPS_TO_LEAVE) {
            // Cleared before the call, or Zoom would count this step instead of moving the camera.
            s_firstPerson = {};
            Zoom(-1);
        }
        s_firstPerson.zoomOut = std::max(s_firstPerson.zoomOut - dt * DRAIN, 0.0f);
    }

    // For those who only walk, and have never zoomed, the camera slowly comes closer.
    void CreepIn(f32 dt) {
        constexpr f32 IDLE_SECONDS = 60, NEAREST = 275, SPEED = 5;
        if (std::min(m_camera.sinceClickSelect, m_camera.sinceClickInteract) < IDLE_SECONDS) return;
        if (m_camera.sinceZoom != CAM_UNSET || m_camera.distanceGoal <= NEAREST) return;
        // Calls ZoomBy and not Zoom, which would reset sinceZoom and so end the creeping after one
        // frame. Both arguments are negative, so the larger one stops exactly at 275; the way from
        // 400 takes 25 seconds.
        m_camera.ZoomBy(std::max(-SPEED * dt, NEAREST - m_camera.distanceGoal), false);
    }

    bool TurnToFocus(u32 agentId, u32 focusAgent) {
        if (!HasView(focusAgent)) return false;
        m_camera.SetYawFromDir(CamFlat(AvGetPosition(focusAgent) - AvGetPosition(agentId)));
        return true;
    }

private:
    CamLimits GetLimits() const { return m_looksAhead ? CamLimits{400, 550} : CamLimits{}; }

    Coord3f GetLookAt(u32 agentId) const {
        constexpr f32 AHEAD = 150, AHEAD_HEIGHT = 180, HIGH = 80;
        const Coord3f position = AvGetPosition(agentId);
        // Looking ahead wins over looking high. Its point lies 150 in front of the character and
        // 180 above its position, hence the minus.
        if (m_looksAhead) {
            const Coord2f ahead = AvGetFacing(agentId) * AHEAD;
            return position + Coord3f{ahead.x, ahead.y, -AHEAD_HEIGHT};
        }
        return CamRaise(position, m_looksHigh ? HIGH : GetEyeLevel(agentId) * AvGetHeight(agentId));
    }

    bool m_looksAhead = false, m_looksHigh = false;
};

// While the player doesn't steer.
class CCamFollow final : public CCamPlayer {
public:
    CCamFollow(CCamera& camera, u32 focusAgent) : CCamPlayer(camera), m_focusAgent(focusAgent) {
        if (camera.IsLeftAlone(CAM_SETTLE_SECONDS)) camera.SetYawFromDir(CharCliGetCameraDir());
    }

    void Zoom(f32 steps) override {
        CCamPlayer::Zoom(steps);
        if (s_firstPerson.isOn) return;
        ReportFacing();
        // The only place that enters first person; CCamAlign can leave it but not enter it.
        s_firstPerson.isOn = m_camera.distanceGoal == CAM_MIN_DISTANCE;
    }

private:
    f32 Turn(f32 dt, u32 agentId) override {
        UpdateFirstPerson(dt);
        const Coord2f facing = AvGetFacing(agentId);
        const bool hasFocus = TurnToFocus(agentId, m_focusAgent);
        if (!hasFocus) Align(facing);
        // Set last, so with this feature the facing overrules the focus as well, though the
        // tension stays that of the focus.
        if (FeatureIsEnabled(FEATURE_CAMERA_FOLLOWS_PLAYER)) m_camera.SetYawFromDir(facing);
        return hasFocus ? FOCUS_TENSION : CAM_DEFAULT_TENSION;
    }

    // Swings behind a character that the server sends somewhere, unless the player has looked elsewhere since.
    void Align(Coord2f facing) {
        const bool hasWalked = m_camera.IsWalkLatest();
        // A latch: once the view is aligned, this stays on while walking is the latest thing the
        // player did. Rotating or interacting drops it, unless the view is still aligned at that
        // moment.
        m_isAligning = (hasWalked && m_isAligning) || m_camera.IsAlignedWithCharacter();
        if (!hasWalked || !m_isAligning) return;
        CharCliSetCameraDir(facing);
        if (CharCliMoveGoalIsRecent()) m_camera.SetYawFromDir(facing);
    }

    f32 GetEyeLevel(u32 agentId) const override {
        constexpr f32 SEATED = 0.33f;
        return AvGetCharFlags(agentId) & AV_CHAR_STATUS_POSE_1 ? SEATED : CAM_EYE_LEVEL;
    }

    u32 m_focusAgent;
    bool m_isAligning = true;
};

// While the keys steer: stays on the direction in which they lead.
class CCamAlign final : public CCamPlayer {
public:
    using CCamPlayer::CCamPlayer;

private:
    f32 Turn(f32 dt, u32) override {
        UpdateFirstPerson(dt);
        if (m_camera.IsLeftAlone(CAM_SETTLE_SECONDS) && !m_camera.isDetached)
            m_camera.SetYawFromDir(CharCliGetCameraDir());
        CreepIn(dt);
        return QUICK_TENSION;
    }
};

// While the mouse steers: drifts behind the character.
class CCamBehind : public CCamPlayer {
public:
    using CCamPlayer::CCamPlayer;

    // Neither reaches the base class, so here the yaw goal comes from the facing alone, and the
    // distance goal changes only by CreepIn.
    void OnInput(u32, Coord2f) override {}
    void Zoom(f32) override {}
    void ResetLimits() override {
        // With the low tension the yaw goal may still be far from the view. Holding it keeps the
        // next controller from finishing the swing at a quicker tension.
        m_camera.HoldYaw();
        CCamPlayer::ResetLimits();
    }

private:
    f32 Turn(f32 dt, u32 agentId) override {
        constexpr f32 TENSION = 0.8f;
        if (m_camera.IsLeftAlone(CAM_SETTLE_SECONDS)) m_camera.SetYawFromDir(AvGetFacing(agentId));
        CreepIn(dt);
        return TENSION;
    }
};

// While a stick steers: drifts behind the character, unless that runs straight away from it or towards it.
class CCamSteer final : public CCamBehind {
public:
    CCamSteer(CCamera& camera, u32 focusAgent)
        : CCamBehind(camera), m_focusAgent(focusAgent), m_isHolding(!IsSteady()) {}

    void SetDirection(Coord2f direction) override { m_direction = MathNormalize(direction); }
    void OnInput(u32, Coord2f delta) override {
        // Not immediate: the yaw goal moves, and the tension that Turn answers carries the view
        // there. With a focus the pointer has no say.
        if (!m_focusAgent) Rotate(delta, false);
    }

private:
    bool IsSteady() const {
        constexpr f32 WAIT_SECONDS = 1;
        constexpr f32 MAX_FORWARD = 0.9659258f, MIN_FORWARD = -0.8660254f;  // 15 degrees off, and 30
        // The direction is normalised, so y is the cosine of the angle to straight ahead: a
        // forward diagonal gives 0.707 and lets the view drift, while 1 or -1 doesn't.
        return m_camera.IsLeftAlone(WAIT_SECONDS) && m_direction.y >= MIN_FORWARD && m_direction.y <= MAX_FORWARD;
    }

    f32 Turn(f32, u32 agentId) override {
        constexpr f32 TENSION = 0.7f;
        if (TurnToFocus(agentId, m_focusAgent)) return FOCUS_TENSION;
        const bool isSteady = IsSteady();
        // The yaw is held once, on the change from steady to not. Holding it each frame would wipe
        // out the goal that OnInput has set.
        if (isSteady)
            m_camera.SetYawFromDir(AvGetFacing(agentId));
        else if (!m_isHolding)
            m_camera.HoldYaw();
        m_isHolding = !isSteady;
        return isSteady ? TENSION : QUICK_TENSION;
    }

    // Has to stay declared before m_isHolding, whose initializer reads it through IsSteady.
    Coord2f m_direction;
    u32 m_focusAgent;
    bool m_isHolding;
};

// A controller that sets the pitch by the distance, until the player takes over.
class CCamYielding : public CCamController {
public:
    using CCamController::CCamController;

    void OnInput(u32 flags, Coord2f delta) final {
        Yield();
        CCamController::OnInput(flags, delta);
    }
    void Zoom(f32 steps) final {
        Yield();
        CCamController::Zoom(steps);
    }

protected:
    virtual void Yield() { m_camera.isPitchFree = true; }
};

// Slowly circles the character, and sinks to it when it is dead.
class CCamOrbit final : public CCamYielding {
public:
    CCamOrbit(CCamera& camera, u32 agentId) : CCamYielding(camera) {
        constexpr f32 SPEED = 0.04f;
        constexpr CamPitchCurve CURVE{{150, 700}, MATH_PI / 12, MATH_PI / 4};
        // Spins the shorter way towards the character's facing: a facing of 90 degrees and a view
        // at 30 make the yaw grow. A full circle takes about 157 seconds.
        m_spin = MathWrapAngle(CamYawOf(AvGetFacing(agentId)) - camera.GetViewYaw()) > 0 ? SPEED : -SPEED;
        camera.limits.min = CURVE.distance.min;
        camera.LeavePersistent(CURVE, CURVE.distance.max);
    }

    bool Update(f32 dt, u32 agentId) override {
        constexpr f32 TENSION = 0.2f, SINK_SPEED = 100;
        if (!HasView(agentId)) return false;
        m_camera.RotateYaw(dt * m_spin, false);
        const bool isDead = AvGetCharStatus(agentId).status & CHAR_STATUS_DEAD;
        // Negative offsets lie higher, so the aim is the eye level of a living agent and the bare
        // position of a dead one. The goal moves by at most 100 a second: for an agent 100 high,
        // the whole way takes 0.92 seconds.
        const f32 aim = isDead ? 0 : -CAM_EYE_LEVEL * AvGetHeight(agentId);
        m_camera.heightOffsetGoal += std::clamp(aim - m_camera.heightOffsetGoal, -SINK_SPEED * dt, SINK_SPEED * dt);
        m_camera.Update(dt, TENSION, AvGetPosition(agentId), AvGetFacing(agentId), m_camera.defaultFov);
        return true;
    }

    // The others look at the head by themselves.
    void ResetLimits() override {
        m_camera.limits.min = CAM_MIN_DISTANCE;
        m_camera.heightOffsetGoal = 0;
    }

private:
    void Yield() override {
        m_spin = 0;
        CCamYielding::Yield();
    }

    f32 m_spin;  // radians a second
};

// Shows the character and its opponent, a little from the side.
class CCamVersus final : public CCamYielding {
public:
    explicit CCamVersus(CCamera& camera) : CCamYielding(camera) {
        camera.ResumePersistent();
        camera.limits = {};
    }

    bool Update(f32 dt, u32 agentId) override {
        constexpr CamLimits LIMITS{600, 800};
        constexpr f32 SIDE_ANGLE = -11.5f * CAM_DEGREE;
        if (!HasView(agentId)) return false;
        Coord3f position = AvGetPosition(agentId);
        Coord2f direction = AvGetFacing(agentId);
        const bool hasWalked = m_camera.IsWalkLatest();
        m_isAligned = (hasWalked && m_isAligned) || m_camera.IsAlignedWithCharacter();
        if (const u32 opponent = FindOpponent()) {
            const Coord3f way = AvGetPosition(opponent) - position;
            position += way * 0.5f;
            // An opponent that stands along a yaw of 90 degrees is viewed along 78.5, so the two
            // don't line up behind each other.
            direction = CamDirOf(CamYawOf(CamFlat(way)) + SIDE_ANGLE);
            if (hasWalked && m_camera.IsLeftAlone(CAM_SETTLE_SECONDS)) m_camera.SetYawFromDir(direction);
            m_camera.limits = LIMITS;
        } else {
            if (hasWalked && m_isAligned) CharCliSetCameraDir(direction);
            m_camera.limits = {};
        }
        m_camera.Update(dt, CAM_DEFAULT_TENSION, CamRaise(position, CAM_EYE_LEVEL * AvGetHeight(agentId)), direction,
                        m_camera.defaultFov);
        return true;
    }

private:
    // Before the match the opponent is still somebody to talk to.
    static u32 FindOpponent() {
        // A matching talker wins over the enemies, of whom the first listed one is taken. 0 means
        // nobody, and Update then frames the character alone.
        TArray<u32> talkers, enemies;
        AvEnumAgents(AV_FILTER_TALKERS, &talkers);
        for (const u32 agentId : talkers)
            if (AgentGetTeamToken(agentId) == TEAM_TOKEN_TALKER) return agentId;
        AvEnumAgents(AV_FILTER_ENEMIES, &enemies);
        return enemies.IsEmpty() ? 0 : enemies[0];
    }

    bool m_isAligned = false;
};

}  // namespace

CamControllerPtr CamCreateFollow(CCamera& camera, u32 focusAgent) {
    return std::make_unique<CCamFollow>(camera, focusAgent);
}

CamControllerPtr CamCreateSteer(CCamera& camera, u32 focusAgent) {
    return std::make_unique<CCamSteer>(camera, focusAgent);
}

CamControllerPtr CamCreateBehind(CCamera& camera) {
    return std::make_unique<CCamBehind>(camera);
}

CamControllerPtr CamCreateAlign(CCamera& camera) {
    return std::make_unique<CCamAlign>(camera);
}

// The constructor reads the agent's facing at once to choose the spin, before Update has checked
// HasView, so pass an agent that the view knows.
CamControllerPtr CamCreateOrbit(CCamera& camera, u32 agentId) {
    return std::make_unique<CCamOrbit>(camera, agentId);
}

CamControllerPtr CamCreateVersus(CCamera& camera) {
    return std::make_unique<CCamVersus>(camera);
}
