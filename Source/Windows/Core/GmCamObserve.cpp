/*
 * Steers a spectator's camera, either by hand or automatically. CamCreateObserve settles the
 * starting place and builds a controller, whose constructor at once changes the shared CCamera.
 * Each Update then lets the virtual Aim move m_point and hands the smoothed point to the camera as
 * its look-at point. The automatic controller overrides Aim to follow a group of agents, and also
 * shifts the camera's yaw, pitch and distance goals, which the camera blends towards in the same
 * frame.
 */
#include <algorithm>

#include "Game/Char/CharCliMap.h"
#include "Map/MapApi.h"
#include "View/AvApi.h"
#include "Windows/Core/GmCamInternal.h"

// The controllers of those who watch a match: they hover around an agent, or around a marker when that is 0.

namespace {

constexpr f32 AIM_HEIGHT = 100;

class CCamObserve : public CCamController {
public:
    CCamObserve(CCamera& camera, const Coord3f& place)
        : CCamObserve(camera, place, {{150, 1400}, MATH_PI / 12, MATH_PI / 5}, 700) {}

    // Returns false for an agent that no longer validates, before anything moves. Aim has to run
    // before the camera's Update, which uses the point and the goals that it sets.
    bool Update(f32 dt, u32 agentId) final {
        if (agentId && !AvValidate(agentId)) return false;
        Aim(dt, agentId);
        m_camera.Update(dt, CAM_DEFAULT_TENSION, m_point.current, {0, 1}, m_camera.defaultFov);
        return true;
    }

    void ResetLimits() final {
        m_camera.terrain = ECamTerrain::LIMIT_PITCH;
        m_camera.limits = {};
    }

protected:
    CCamObserve(CCamera& camera, const Coord3f& place, const CamPitchCurve& curve, f32 distance)
        : CCamController(camera) {
        camera.limits = curve.distance;
        camera.terrain = ECamTerrain::HOVER;
        if (camera.isPersistent) camera.LeavePersistent(curve, distance);  // else it goes on from another observer
        m_point.Set(CamRaise(place, AIM_HEIGHT));
        // Only current is taken from the old view. The goal stays at the new place, so Smooth
        // travels there instead of cutting.
        if (camera.target.IsSet()) m_point.current = camera.target.current;
    }

    virtual void Aim(f32 dt, u32 agentId) {
        constexpr f32 RATE = 2.5f;
        // Without an agent the old goal is passed back in. It was raised by the constructor
        // already and must not be raised again.
        m_point.Smooth(dt, CAM_UNSET, RATE, agentId ? CamRaise(AvGetPosition(agentId), AIM_HEIGHT) : m_point.goal,
                       false);
    }

    CCamPoint m_point;
};

// Keeps to the group around the observed one, and looks from there towards the other side.
class CCamObserveAuto final : public CCamObserve {
public:
    CCamObserveAuto(CCamera& camera, const Coord3f& place) : CCamObserve(camera, place, CURVE, CURVE.distance.min) {}

private:
    static constexpr CamPitchCurve CURVE{{500, 2250}, MATH_PI / 8, MATH_PI / 4};
    static constexpr CamLimits GROUP{0, 168}, OTHER_SIDE{1000, 2000};

    // Rises while there is something to do and falls while there isn't, so that movements start and end softly.
    static void Ramp(f32* ramp, bool rises, f32 dt) { *ramp = std::clamp(*ramp + (rises ? dt : -dt), 0.0f, 2.0f); }

    // Averages the agents within the ring around centre; an excludeTeam of 0 excludes nobody. The
    // query covers a square, so the distance check cuts off its corners. With no one left it
    // returns centre itself, which both callers rely on.
    Coord3f GetGroupCentre(const Coord3f& centre, const CamLimits& ring, u32 excludeTeam) {
        m_reusableAgentArray.SetCount(0);
        AvEnumAgentsInArea({centre.x - ring.max, centre.y - ring.max, centre.x + ring.max, centre.y + ring.max},
                           AV_FILTER_TALKERS | AV_FILTER_ENEMIES, &m_reusableAgentArray);
        Coord3f sum;
        f32 count = 0;
        for (const u32 agentId : m_reusableAgentArray) {
            const Coord3f position = AvGetPosition(agentId);
            const f32 distance = std::hypot(position.x - centre.x, position.y - centre.y);
            if (excludeTeam && AgentGetTeamToken(agentId) == excludeTeam) continue;
            if (distance < ring.min || distance > ring.max) continue;
            sum += position;
            ++count;
        }
        return count ? sum * (1 / count) : centre;
    }

    // Without others in the outer ring, way is zero and the aim is the group itself. Otherwise the
    // direction is rounded to steps of 45 degrees, so that small movements don't swing the view:
    // 50 degrees becomes 45.
    Coord2f GetAim(const Coord3f& group, u32 agentId) {
        constexpr f32 BEYOND = 600, STEP = MATH_PI / 4;
        const Coord2f way = CamFlat(GetGroupCentre(group, OTHER_SIDE, AgentGetTeamToken(agentId)) - group);
        if (MathDot(way, way) <= OTHER_SIDE.min * OTHER_SIDE.min) return CamFlat(group);
        return CamFlat(group) + CamDirOf(MathRound(CamYawOf(way) / STEP) * STEP) * BEYOND;
    }

    void TurnTowards(Coord2f aim, f32 distance, f32 dt) {
        constexpr f32 NEAR_ENOUGH = MATH_PI / 16, PAUSE_SECONDS = 2, RETURN_SECONDS = 5;
        const f32 turn = MathWrapAngle(CamYawOf(aim - CamFlat(m_camera.eye.current)) - m_camera.yawGoal);
        Ramp(&m_turnRamp, std::fabs(turn) > NEAR_ENOUGH, dt);
        // Leaves the view alone for 2 seconds after input, then takes over during the next 5: at
        // 4.5 seconds the step is half of dt.
        const f32 step = std::clamp((m_camera.sinceInput - PAUSE_SECONDS) / RETURN_SECONDS, 0.0f, 1.0f) * dt;
        const f32 share = std::min(step, 1.0f);
        m_camera.RotateYaw(std::min(m_turnRamp * step, 1.0f) * turn, false);
        // RotatePitch frees the pitch from the distance, so the pitch that belongs to the distance
        // has to be steered towards here.
        m_camera.RotatePitch(share * (m_camera.PitchFromDistance(distance) - m_camera.pitchGoal), false);
        m_camera.ZoomBy(share * (distance - m_camera.distanceGoal), false);
    }

    void Aim(f32 dt, u32 agentId) override {
        constexpr f32 FAR_BEHIND = 2000, SPEED = 300, MAX_SPEED_FACTOR = 6, RATE = 0.8f;
        Coord3f group = GetGroupCentre(agentId ? AvGetPosition(agentId) : m_point.goal, GROUP, 0);
        // An unchanged goal is the fallback for a marker with nobody around and is raised already;
        // an average of agent positions is not.
        if (group != m_point.goal) group = CamRaise(group, AIM_HEIGHT);
        const f32 behind = MathLength(group - m_point.current);
        if (m_camera.eye.IsSet())
            TurnTowards(GetAim(group, agentId), behind >= FAR_BEHIND ? CURVE.distance.max : CURVE.distance.min, dt);
        Ramp(&m_followRamp, behind > GROUP.max, dt);
        const f32 zoom = m_camera.distanceGoal / CURVE.distance.min;
        // The speed limit grows with the square of the zoom: 300 at distance 500, 1200 at 1000,
        // and at most 1800.
        m_point.Smooth(dt, std::min(zoom * zoom, MAX_SPEED_FACTOR) * SPEED, m_followRamp * RATE, group, false);
    }

    f32 m_turnRamp = 1, m_followRamp = 1;
    TArray<u32> m_reusableAgentArray;
};

// An agent takes precedence: if it is invalid there is no place, even when a marker is given.
std::optional<Coord3f> FindPlace(u32 agentId, u32 markerId) {
    if (agentId) return AvValidate(agentId) ? std::optional(AvGetPosition(agentId)) : std::nullopt;
    MapMarker marker;
    if (!markerId || !CharCliMarkerGet(markerId, &marker) || !AgentIsInMap({marker.x, marker.y})) return std::nullopt;
    return Coord3f{marker.x, marker.y, MapGetAltitude({marker.x, marker.y, marker.plane}, 0)};
}

}  // namespace

CamControllerPtr CamCreateObserve(CCamera& camera, u32 agentId, u32 markerId, bool isAutomatic) {
    const std::optional<Coord3f> place = FindPlace(agentId, markerId);
    if (!place) return nullptr;
    if (isAutomatic) return std::make_unique<CCamObserveAuto>(camera, *place);
    return std::make_unique<CCamObserve>(camera, *place);
}
