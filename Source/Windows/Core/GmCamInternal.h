#pragma once
#include <limits>
#include <memory>

#include "Base/Array.h"
#include "Base/Math.h"

// The camera's state, and the controllers that lead it: they set its goals, and CCamera::Update moves it there.

constexpr f32 CAM_UNSET = std::numeric_limits<f32>::infinity();  // as a time: it never happened
constexpr f32 CAM_DEGREE = MATH_PI / 180;
constexpr f32 CAM_DEFAULT_FOV = 75 * CAM_DEGREE;
constexpr f32 CAM_DEFAULT_DISTANCE = 400, CAM_MIN_DISTANCE = 25, CAM_MAX_DISTANCE = 900;
constexpr f32 CAM_DEFAULT_PITCH = 0.224f;
constexpr f32 CAM_DEFAULT_TENSION = 6;
constexpr f32 CAM_EYE_LEVEL = 0.92f;       // of an agent's height
constexpr f32 CAM_SETTLE_SECONDS = 0.25f;  // after input, before the camera turns by itself

constexpr u32 CAM_SKILL_LOOK_AHEAD = 2504;  // the camera steps back and looks over the character
constexpr u32 CAM_SKILL_LOOK_HIGH = 3401;

inline Coord2f CamFlat(const Coord3f& v) {
    return {v.x, v.y};
}
inline Coord2f CamDirOf(f32 yaw) {
    return {std::cos(yaw), std::sin(yaw)};
}
inline f32 CamYawOf(Coord2f direction) {
    return std::atan2(direction.y, direction.x);
}
inline Coord3f CamDirOf(f32 yaw, f32 pitch) {
    return {std::cos(yaw) * std::cos(pitch), std::sin(yaw) * std::cos(pitch), std::sin(pitch)};
}
inline Coord3f CamRaise(const Coord3f& point, f32 height) {
    return {point.x, point.y, point.z - height};
}

struct CCamPoint {
    Coord3f current{CAM_UNSET, CAM_UNSET, CAM_UNSET};
    Coord3f goal = current;

    bool IsSet() const { return current.x != CAM_UNSET; }
    void Set(const Coord3f& point) { current = goal = point; }
    void Smooth(f32 dt, f32 maxSpeed, f32 rate, const Coord3f& newGoal, bool snap);  // snap: follows a jump at once
    void Glide(f32 dt, const Coord3f& newGoal);                                      // as the camera's own points do
    void SmoothAround(f32 dt, const Coord3f& newGoal, const Coord3f& centre);
};

struct CCamFov {
    f32 current = CAM_DEFAULT_FOV;
    void Smooth(f32 dt, f32 goal);
};

struct CamLimits {
    f32 min = CAM_MIN_DISTANCE, max = CAM_MAX_DISTANCE;
};

struct CamPitchCurve {  // the farther away, the steeper it looks down
    CamLimits distance;
    f32 pitchNear = -MATH_PI / 8, pitchFar = MATH_PI / 6;
};

enum class ECamTerrain {
    LIMIT_PITCH,  // hills raise the eye, and props pull it in
    HOVER,        // it stays high above the ground
    IGNORE,
};

class CCamera {
public:
    void Reset();
    // `direction` gives the first yaw after a reset.
    void Update(f32 dt, f32 tension, const Coord3f& lookAt, Coord2f direction, f32 fovGoal);

    void RotateYaw(f32 delta, bool immediate);
    void RotatePitch(f32 delta, bool immediate);
    void ZoomBy(f32 delta, bool immediate);
    void SetYawFromDir(Coord2f direction);
    void HoldYaw();           // stops turning where it looks now
    void ResumePersistent();  // takes up the yaw, pitch and distance that the player's controllers share
    void LeavePersistent(const CamPitchCurve& curve, f32 distance);  // looks on as it does, from farther away

    f32 GetViewYaw() const;
    bool IsAlignedWithCharacter() const;
    bool IsLeftAlone(f32 seconds) const { return sinceInput >= seconds && sinceReset >= seconds; }
    bool IsWalkLatest() const { return sinceWalk < sinceInput && sinceWalk < sinceClickInteract; }
    f32 PitchFromDistance(f32 distance) const;

    // The player's settings.
    f32 defaultFov = CAM_DEFAULT_FOV;
    f32 sensitivity = 1;
    bool isInverted = false;
    bool isDetached = false;

    bool isPersistent = false;
    bool isPitchFree = true;  // else it follows the curve
    ECamTerrain terrain = ECamTerrain::LIMIT_PITCH;
    CamLimits limits;
    f32 yawGoal = CAM_UNSET;
    f32 pitchGoal = CAM_DEFAULT_PITCH;
    f32 distanceGoal = CAM_DEFAULT_DISTANCE;
    f32 heightOffsetGoal = 0;

    f32 sinceWalk = CAM_UNSET;
    f32 sinceInput = CAM_UNSET;
    f32 sinceClickInteract = CAM_UNSET;
    f32 sinceClickSelect = CAM_UNSET;
    f32 sinceZoom = CAM_UNSET;
    f32 sinceReset = 0;

    CCamPoint eye;
    CCamPoint aside{{}, {}};  // how far a wall has pushed it, which turns the view but nobody's way
    CCamPoint opposite;       // the eye on the far side of the target
    CCamPoint target;
    CCamFov fov;

private:
    void SetYawGoal(f32 yaw);
    void UnwrapYaw();
    void BlendToGoals(f32 dt, f32 tension);
    Coord3f PlaceEye(const Coord3f& lookAt, f32 yaw);
    f32 LimitPitch(Coord2f direction, const Coord3f& lookAt);
    f32 LimitSlope(Coord2f direction, f32 slope, const Coord3f& lookAt);
    static Coord3f PushAboveTerrain(const Coord3f& point, f32 radius);

    f32 m_yaw = CAM_UNSET;
    f32 m_pitch = 0;
    f32 m_distance = CAM_DEFAULT_DISTANCE;
    f32 m_heightOffset = 0;
    f32 m_tension = CAM_DEFAULT_TENSION;
    f32 m_persistentAngle = CAM_UNSET;
    f32 m_persistentDistance = CAM_DEFAULT_DISTANCE;
    f32 m_persistentPitch = CAM_DEFAULT_PITCH;
    CamPitchCurve m_curve;
    TArray<Coord3f> m_lineList;  // the ground's profile; kept for its storage
};

// A controller is deleted whenever the modes, or what is followed, ask for another one. That may happen inside Update.
class CCamController {
public:
    explicit CCamController(CCamera& camera) : m_camera(camera) {}
    CCamController(const CCamController&) = delete;
    CCamController& operator=(const CCamController&) = delete;
    virtual ~CCamController() = default;

    virtual bool Update(f32 dt, u32 agentId) = 0;  // false: it has nothing to look at
    virtual void ResetLimits() {}                  // before it is deleted
    virtual void OnAction(u32 /*skillId*/, bool /*begins*/) {}
    virtual void SetDirection(Coord2f) {}
    virtual void OnInput(u32 flags, Coord2f delta);
    virtual void Zoom(f32 steps);

protected:
    void Rotate(Coord2f delta, bool immediate);
    void ReportFacing() const;  // the character walks where the camera looks

    CCamera& m_camera;
};

using CamControllerPtr = std::unique_ptr<CCamController>;
CamControllerPtr CamCreateFollow(CCamera& camera, u32 focusAgent);
CamControllerPtr CamCreateSteer(CCamera& camera, u32 focusAgent);
CamControllerPtr CamCreateBehind(CCamera& camera);
CamControllerPtr CamCreateAlign(CCamera& camera);
CamControllerPtr CamCreateOrbit(CCamera& camera, u32 agentId);
CamControllerPtr CamCreateVersus(CCamera& camera);
CamControllerPtr CamCreateCinematic(CCamera& camera);
CamControllerPtr CamCreateFree(CCamera& camera);
// Null when neither the agent nor the marker is known.
CamControllerPtr CamCreateObserve(CCamera& camera, u32 agentId, u32 markerId, bool isAutomatic);
