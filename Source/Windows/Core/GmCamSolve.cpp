/*
 * Turns the wishes of input and controllers into the camera's final position. The goal methods
 * only change yaw, pitch and distance goals, unless told to act immediately; Update blends towards
 * them, places the eye and its opposite around the look-at point, keeps both clear of ground and
 * obstacles, and lets the points glide there. Height grows towards negative z throughout, so a
 * minimum of two z values picks the higher one. The persistent view keeps its own angle, pitch and
 * distance, so that another controller can take over and later give it back.
 */
#include <algorithm>
#include <utility>

#include "Game/Char/CharCliMove.h"
#include "Map/MapApi.h"
#include "Windows/Core/GmCamInternal.h"

constexpr f32 GLIDE_RATE = 10;
constexpr f32 JUMP_DISTANCE = 500;  // a goal that moves so far at once isn't glided to
constexpr f32 MAX_PITCH = 54 * CAM_DEGREE;
constexpr f32 LOWEST_Z = -20;  // just above the water
constexpr u32 SIGHT_BLOCKS_CAMERA = 0x4;

// ---- Points ----

static bool IsJump(const Coord3f& from, const Coord3f& to) {
    return MathDot(to - from, to - from) >= JUMP_DISTANCE * JUMP_DISTANCE;
}

// A jump is measured between the old and the new goal, not from current, so a point that merely
// lags far behind still glides. The share is capped at 1, so a long frame ends on the goal and not
// beyond it: rate 10 and dt 0.02 cover a fifth of the way.
void CCamPoint::Smooth(f32 dt, f32 maxSpeed, f32 rate, const Coord3f& newGoal, bool snap) {
    if (snap && IsJump(goal, newGoal)) return Set(newGoal);
    goal = newGoal;
    const Coord3f step = (goal - current) * std::clamp(rate * dt, 0.0f, 1.0f);
    const f32 reach = maxSpeed * dt;
    current += MathDot(step, step) > reach * reach ? MathNormalizeFast(step) * reach : step;
}

void CCamPoint::Glide(f32 dt, const Coord3f& newGoal) {
    Smooth(dt, CAM_UNSET, GLIDE_RATE, newGoal, true);
}

// Blends yaw, pitch and radius about the centre separately, so the point swings around it. A
// straight path to the opposite side would lead through the centre.
void CCamPoint::SmoothAround(f32 dt, const Coord3f& newGoal, const Coord3f& centre) {
    if (IsJump(goal, newGoal)) return Set(newGoal);
    goal = newGoal;
    const Coord3f from = current - centre, to = goal - centre;
    const auto radiusOf = [](const Coord3f& v) { return MathLength(v); };
    const auto pitchOf = [](const Coord3f& v) { return std::atan2(v.z, std::hypot(v.x, v.y)); };
    const f32 yaw = MathSmoothAngle(CamYawOf(CamFlat(from)), CamYawOf(CamFlat(to)), GLIDE_RATE, dt);
    const f32 pitch = MathSmoothLinear(pitchOf(from), pitchOf(to), GLIDE_RATE, dt);
    current = centre + CamDirOf(yaw, pitch) * MathSmoothLinear(radiusOf(from), radiusOf(to), GLIDE_RATE, dt);
}

void CCamFov::Smooth(f32 dt, f32 goal) {
    current = MathSmoothLinear(current, goal, GLIDE_RATE, dt);
}

// ---- Goals ----

void CCamera::Reset() {
    isDetached = false;
    // An unset m_yaw makes the next Update start at the goal instead of swinging to it.
    m_yaw = m_persistentAngle = CAM_UNSET;
    m_tension = CAM_DEFAULT_TENSION;
    sinceReset = 0;
    heightOffsetGoal = 0;
    fov.current = defaultFov;
    eye = opposite = target = {};
    // Zero is a real value for this offset, whereas the three places above have none until the
    // next Update.
    aside.Set({});
}

// Shifts m_yaw by a whole turn so that blending takes the short way: from 170 degrees to a goal of
// -170 it becomes -190, with 20 degrees left to turn.
void CCamera::UnwrapYaw() {
    if (m_yaw == CAM_UNSET) return;
    if (m_yaw - yawGoal > MATH_PI)
        m_yaw -= 2 * MATH_PI;
    else if (yawGoal - m_yaw > MATH_PI)
        m_yaw += 2 * MATH_PI;
}

void CCamera::SetYawGoal(f32 yaw) {
    yawGoal = yaw;
    // The stored angle follows only while the persistent view is active, so other controllers
    // don't disturb it.
    if (isPersistent) m_persistentAngle = yaw;
    UnwrapYaw();
}

void CCamera::SetYawFromDir(Coord2f direction) {
    SetYawGoal(CamYawOf(direction));
}

void CCamera::RotateYaw(f32 delta, bool immediate) {
    if (yawGoal == CAM_UNSET) return;
    SetYawGoal(MathWrapAngle(yawGoal + delta));
    if (immediate) m_yaw = yawGoal;
}

void CCamera::RotatePitch(f32 delta, bool immediate) {
    // From here on the pitch no longer follows the distance, until LeavePersistent ties them
    // together again.
    isPitchFree = true;
    pitchGoal = std::clamp(pitchGoal + delta, -MAX_PITCH, MAX_PITCH);
    if (immediate) m_pitch = pitchGoal;
}

void CCamera::ZoomBy(f32 delta, bool immediate) {
    distanceGoal = std::clamp(distanceGoal + delta, limits.min, limits.max);
    if (isPersistent) m_persistentDistance = distanceGoal;
    if (immediate) m_distance = distanceGoal;
}

// Stops a turn halfway by making what is seen now both the goal and the current yaw.
void CCamera::HoldYaw() {
    if (!eye.IsSet()) return;
    SetYawGoal(GetViewYaw());
    m_yaw = yawGoal;
}

void CCamera::ResumePersistent() {
    // The stored pitch is restored only on the way in; a repeated call keeps the pitch that the
    // player has chosen since.
    if (!std::exchange(isPersistent, true)) {
        isPitchFree = true;
        pitchGoal = m_persistentPitch;
    }
    distanceGoal = m_persistentDistance;
    SetYawGoal(m_persistentAngle);
}

void CCamera::LeavePersistent(const CamPitchCurve& curve, f32 distance) {
    // Only the pitch needs saving, as ZoomBy and SetYawGoal have kept the stored distance and
    // angle up to date. The flag must be cleared before SetYawGoal below, which would otherwise
    // overwrite the stored angle.
    if (std::exchange(isPersistent, false)) m_persistentPitch = pitchGoal;
    isPitchFree = false;
    m_curve = curve;
    heightOffsetGoal = 0;
    distanceGoal = distance;
    SetYawGoal(GetViewYaw());
}

f32 CCamera::GetViewYaw() const {
    // The eye may have been moved aside to clear the window; adding aside takes that shift out
    // again, so it doesn't count as a turn.
    Coord3f look = target.current - eye.current + aside.current;
    MathVec3FixNaN(look, -CAM_UNSET);
    return CamYawOf(CamFlat(look));
}

bool CCamera::IsAlignedWithCharacter() const {
    return std::fabs(MathWrapAngle(yawGoal - CamYawOf(CharCliGetCameraDir()))) <= CAM_DEGREE;
}

f32 CCamera::PitchFromDistance(f32 distance) const {
    constexpr f32 EXPONENT = 0.35f;
    const CamLimits& range = m_curve.distance;
    // Gives 0 at the nearest distance and, after the division, 1 at the farthest, so max must
    // exceed min. The exponent makes the pitch change fastest close up: in a range of 150 to 1400,
    // distance 700 is already 73 percent of the way to pitchFar, not 44.
    const auto curve = [&](f32 d) { return std::pow(d + 1 - range.min, EXPONENT) - 1; };
    return std::lerp(m_curve.pitchNear, m_curve.pitchFar,
                     curve(std::clamp(distance, range.min, range.max)) / curve(range.max));
}

// ---- The ground ----

// The slope at which the line through two points of the profile leaves the sphere of the camera's distance, if the
// view runs into that line inside the sphere.
static f32 LimitSlopeAtRim(const Coord3f& prev, const Coord3f& curr, f32 slope, f32 distance) {
    // The view passes at or above this point, so the ground doesn't limit it.
    if (curr.x * slope <= curr.z) return slope;
    const f32 a = (curr.z - prev.z) / (curr.x - prev.x), b = curr.z - curr.x * a;
    // Where the ground line z = a * x + b crosses the view line z = slope * x. Parallel lines have
    // no crossing, so the point itself is taken.
    const f32 meetX = a == slope ? curr.x : b / (slope - a);
    if (meetX * meetX * (1 + slope * slope) >= distance * distance) return slope;
    // The outer solution of x * x + z * z = distance * distance on the ground line. Level ground
    // 50 above the target and a distance of 130 give x = 120 and a slope of -50 / 120.
    const f32 x = (std::sqrt(std::max((a * a + 1) * distance * distance - b * b, 0.0f)) - a * b) / (a * a + 1);
    return x > 0 ? (a * x + b) / x : slope;
}

// Slopes are z for each unit away from the target: the steeper up, the more negative.
f32 CCamera::LimitSlope(Coord2f direction, f32 slope, const Coord3f& lookAt) {
    constexpr f32 CLEARANCE = 40;  // at the eye
    constexpr f32 IGNORED_RADIUS = 25;
    const Coord2f from = CamFlat(lookAt);
    m_lineList.SetCount(0);
    MapQueryTerrainLine(from, from - direction * m_distance, &m_lineList);
    ASSERT(m_lineList.Count() >= 2);
    for (Coord3f& point : m_lineList) {
        const f32 x = std::hypot(point.x - from.x, point.y - from.y);
        // Turns the point into distance from the target and height relative to it. The clearance
        // grows evenly along the way, 20 halfway and 40 at the eye, so the slopes found below
        // include it.
        point = {x, 0, point.z - x * CLEARANCE / m_distance - lookAt.z};
    }
    for (const Coord3f* curr = m_lineList.begin() + 1; curr != m_lineList.end(); ++curr) {
        const f32 z = std::min(curr->x * slope, curr->z);
        // The first point outside the sphere ends the search, since ground beyond the eye can't be
        // in the way.
        if (z * z + curr->x * curr->x >= m_distance * m_distance) {
            const Coord3f& prev = curr[-1];
            // LimitSlopeAtRim divides by the difference in x, so points that don't lead further
            // out are skipped.
            while (curr != m_lineList.end() && curr->x <= prev.x)
                ++curr;
            return curr == m_lineList.end() ? slope : LimitSlopeAtRim(prev, *curr, slope, m_distance);
        }
        // Close to the target a small bump makes a huge slope: 20 up at a distance of 10 would
        // force the view to 63 degrees. The slope can only get steeper here, so the eye is only
        // ever lifted.
        if (curr->x >= IGNORED_RADIUS) slope = std::min(slope, curr->z / curr->x);
    }
    return slope;
}

f32 CCamera::LimitPitch(Coord2f direction, const Coord3f& lookAt) {
    const f32 slope = -std::tan(m_pitch);
    const f32 limited = LimitSlope(direction, slope, lookAt);
    // An unlimited pitch is returned as it is, not sent through tan and atan. m_pitch itself stays
    // unchanged, so the view sinks back once the hill is passed.
    return limited == slope ? m_pitch : -std::atan(limited);
}

// Lowers a sphere from the sky onto the point, until it touches the ground.
Coord3f CCamera::PushAboveTerrain(const Coord3f& point, f32 radius) {
    constexpr f32 SKY = 10000;
    const Rect4f rect = MapGetRect();
    // Outside the map there are no heights to test. Written as a negation, it also turns away NaN
    // coordinates.
    if (!(point.x >= rect.left && point.x < rect.right && point.y >= rect.bottom && point.y < rect.top)) return point;
    const MapCellRect vertices = MapGetTerrainVertexRect();
    const TMapGrid<f32>& heights = MapGetTerrainHeights(vertices).Grid();
    const auto first = [&](f32 at) { return MathFloorToUnsigned(std::max(at - radius, 0.0f) / XY_DIST); };
    const auto term = [&](f32 at, u32 tiles) { return std::min(MathCeilToUnsigned((at + radius) / XY_DIST), tiles); };
    const auto corner = [&](u32 x, u32 y) {
        return Coord3f{rect.left + XY_DIST * static_cast<f32>(x), rect.top - XY_DIST * static_cast<f32>(y),
                       heights.At(x, y)};
    };
    // Grid rows count from the top edge, so y is turned around.
    const Coord2f at{point.x - rect.left, rect.top - point.y};
    const Coord3f start = CamRaise(point, SKY), down{0, 0, 1};
    // Each hit shortens the fall, and later triangles count only if they stop the sphere sooner.
    // Without a hit the point comes back where it was; it never ends up lower.
    f32 fall = SKY;
    for (u32 y = first(at.y); y < term(at.y, heights.Dims().y); ++y) {
        for (u32 x = first(at.x); x < term(at.x, heights.Dims().x); ++x) {
            const Coord3f b = corner(x + 1, y), c = corner(x, y + 1);
            MathSweepSphereTriangle(start, radius, down, fall, corner(x, y), b, c, &fall);
            MathSweepSphereTriangle(start, radius, down, fall, c, b, corner(x + 1, y + 1), &fall);
        }
    }
    return CamRaise(point, SKY - fall);
}

// Beyond the map the ground goes on as at its edge.
static void KeepAboveGround(Coord3f* point, f32 height, f32 radius) {
    const Rect4f rect = MapGetRect();
    const MapPoint below{std::clamp(point->x, rect.left, rect.right), std::clamp(point->y, rect.bottom, rect.top)};
    point->z = std::min(point->z, MapGetAltitude(below, radius) - height);
}

// ---- Each frame ----

void CCamera::BlendToGoals(f32 dt, f32 tension) {
    constexpr f32 MAX_DEPTH = 60;  // of the eye below the target
    // The usual tension comes back slowly, so that the end of a slow swing doesn't jerk.
    m_tension = tension == CAM_DEFAULT_TENSION ? MathSmoothLinear(m_tension, tension, 1, dt) : tension;
    // A controller may have changed the limits since the goal was set.
    distanceGoal = std::clamp(distanceGoal, limits.min, limits.max);
    if (!isPitchFree) pitchGoal = PitchFromDistance(distanceGoal);
    m_yaw = MathSmoothAngle(m_yaw, yawGoal, m_tension, dt);
    m_pitch = MathSmoothAngle(m_pitch, pitchGoal, m_tension, dt);
    m_distance = MathSmoothLinear(m_distance, distanceGoal, m_tension, dt);
    m_heightOffset = MathSmoothLinear(m_heightOffset, heightOffsetGoal, m_tension, dt);
    // Looking up from below shortens the distance so that the eye stays within 60 below the
    // target: at -30 degrees it is at most 120, unless limits.min is more. The goal is kept, so
    // the distance returns when the view rises.
    if (isPitchFree && m_pitch < 0) {
        const f32 sine = std::max(-std::sin(m_pitch), 0.001f);
        m_distance = std::max(std::min(MAX_DEPTH / sine, m_distance), limits.min);
    }
}

Coord3f CCamera::PlaceEye(const Coord3f& lookAt, f32 yaw) {
    constexpr f32 HOVER_HEIGHT = 100;
    // LIMIT_PITCH swings the eye up around the target at the same distance, while HOVER only lifts
    // it, which also changes the distance.
    const f32 pitch = terrain == ECamTerrain::LIMIT_PITCH ? LimitPitch(CamDirOf(yaw), lookAt) : m_pitch;
    Coord3f point = lookAt - CamDirOf(yaw, pitch) * m_distance;
    if (terrain == ECamTerrain::HOVER) KeepAboveGround(&point, HOVER_HEIGHT, 0);
    return point;
}

// Moves the eye aside until nothing sticks into the window before it, through which the world is drawn.
static Coord3f KeepWindowClear(const Coord3f& eye, const Coord3f& target) {
    constexpr f32 HALF_WIDTH = 48, HALF_HEIGHT = 28;
    const Coord3f look = MathNormalize(target - eye), middle = eye + look * MAP_NEAR_DISTANCE;
    const Coord3f right = MathNormalize(MathCross(look, {0, 0, 1})), up = MathCross(look, right);
    Coord3f clear = eye;
    for (const Coord3f& side : {right * HALF_WIDTH, right * -HALF_WIDTH, up * HALF_HEIGHT, up * -HALF_HEIGHT}) {
        f32 fraction = 1;
        // Pushes away from the blocked side by the part that didn't fit: a hit at a quarter of the
        // half width moves the eye 36 the other way. Each side is tested from the same middle, so
        // equal hits on opposite sides cancel out.
        if (MapQueryLineOfSight(middle, middle + side, SIGHT_BLOCKS_CAMERA, &fraction)) clear += side * (fraction - 1);
    }
    return clear;
}

void CCamera::Update(f32 dt, f32 tension, const Coord3f& lookAt, Coord2f direction, f32 fovGoal) {
    constexpr f32 CLOSE_DISTANCE = 55, EYE_RADIUS = 50, GLIDE_CLEARANCE = 40, GLIDE_RADIUS = 20;
    constexpr f32 NEAREST = 65;  // from where on the character is seen itself
    // On the first frame the given direction decides; later it is ignored, as the goal is set.
    if (yawGoal == CAM_UNSET) yawGoal = CamYawOf(direction);
    if (m_yaw == CAM_UNSET) m_yaw = yawGoal;
    if (m_persistentAngle == CAM_UNSET) m_persistentAngle = yawGoal;
    BlendToGoals(dt, tension);

    Coord3f targetGoal{lookAt.x, lookAt.y, std::min(lookAt.z + m_heightOffset, LOWEST_Z)};
    Coord3f eyeGoal = PlaceEye(targetGoal, m_yaw);
    Coord3f oppositeGoal = PlaceEye(targetGoal, m_yaw + MATH_PI);
    // All three points rise by the same amount, so the view keeps its angle: an eye at z = 10
    // lifts everything by 30.
    const f32 lift = std::max({eyeGoal.z - LOWEST_Z, oppositeGoal.z - LOWEST_Z, 0.0f});
    for (Coord3f* point : {&targetGoal, &eyeGoal, &oppositeGoal})
        point->z -= lift;
    Coord3f asideGoal{};
    if (terrain == ECamTerrain::LIMIT_PITCH && m_distance > CLOSE_DISTANCE) {
        for (Coord3f* point : {&eyeGoal, &oppositeGoal}) {
            // The free part of the way out from the target. At a distance of 650 it counts as at
            // least 0.1, which keeps the eye 65 away.
            f32 fraction = 1;
            // Not into the character's head, when it leans on what blocks: most of that lies before the window then.
            if (MapQueryLineOfSight(targetGoal, *point, SIGHT_BLOCKS_CAMERA, &fraction))
                *point = targetGoal + (*point - targetGoal) * std::max(fraction, std::min(NEAREST / m_distance, 1.0f));
            const Coord3f clear = KeepWindowClear(*point, targetGoal);
            // Taken before the push out of the ground, which changes only z and so has no effect
            // on the yaw that GetViewYaw works out.
            if (point == &eyeGoal) asideGoal = clear - *point;
            *point = PushAboveTerrain(clear, EYE_RADIUS);
        }
    }

    eye.Glide(dt, eyeGoal);
    aside.Glide(dt, asideGoal);
    opposite.Glide(dt, oppositeGoal);
    target.Glide(dt, targetGoal);
    if (terrain != ECamTerrain::IGNORE && m_distance > CLOSE_DISTANCE)  // the way to a goal may lead through a hill
        for (CCamPoint* point : {&eye, &opposite})
            KeepAboveGround(&point->current, GLIDE_CLEARANCE, GLIDE_RADIUS);
    fov.Smooth(dt, fovGoal);
    for (f32* since : {&sinceWalk, &sinceInput, &sinceClickInteract, &sinceClickSelect, &sinceReset, &sinceZoom})
        *since += dt;
}
