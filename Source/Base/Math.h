#pragma once
#include <array>
#include <bit>
#include <cmath>
#include <span>

#include "Base/Assert.h"
#include "Base/Coord.h"

// Numbers, points and colours. Angles are in radians. A line is a point and a direction; its parameter t
// counts directions.

constexpr f32 MATH_PI = 3.14159265f;

// ---- Rounding ----
// Halves are rounded away from zero.
inline f32 MathFloor(f32 val) {
    return std::floor(val);
}
inline f32 MathCeil(f32 val) {
    return std::ceil(val);
}
inline f32 MathRound(f32 val) {
    return std::trunc(val + std::copysign(0.49999997f, val));
}
inline i32 MathFloorToInt(f32 val) {
    return static_cast<i32>(MathFloor(val));
}
inline i32 MathCeilToInt(f32 val) {
    return static_cast<i32>(MathCeil(val));
}
inline i32 MathRoundToInt(f32 val) {
    return static_cast<i32>(val + std::copysign(0.49999997f, val));
}
inline u32 MathFloorToUnsigned(f32 val) {
    ASSERT(val >= 0);
    return static_cast<u32>(val);
}
inline u32 MathCeilToUnsigned(f32 val) {
    ASSERT(val > -1);
    return static_cast<u32>(MathCeil(val));
}
inline u32 MathRoundToUnsigned(f32 val) {
    ASSERT(val >= -0.5f);
    return static_cast<u32>(MathRound(val));
}

// ---- Bits ----
constexpr bool MathIsPow2(u32 v) {
    return std::has_single_bit(v);
}
constexpr u32 MathHighBitPos(u32 v) {
    return 31 - static_cast<u32>(std::countl_zero(v));
}  // not for 0
constexpr u32 MathLowBitPos(u32 v) {
    return static_cast<u32>(std::countr_zero(v));
}  // not for 0
constexpr u32 MathBitMaskCreate(u32 count) {
    ASSERT(count <= 8 * sizeof(unsigned));
    return count ? (2u << (count - 1)) - 1 : 0;
}

// ---- Fast approximations ----
// Within 0.5 percent, from tables. What is drawn and steered with them depends on their exact results.
using MathTable = std::array<u32, 256>;
extern const MathTable MATH_RECIP_TABLE, MATH_SQRT_TABLE, MATH_RECIP_SQRT_TABLE;
inline f32 MathRecip(f32 x) {  // 1 / x
    const u32 b = std::bit_cast<u32>(x);
    return std::bit_cast<f32>(MATH_RECIP_TABLE[b >> 15 & 0xFF] - (b & 0xFF800000) + 0x7E800001);
}
inline f32 MathSqrt(f32 x) {  // x > 0
    const u32 b = std::bit_cast<u32>(x);
    return std::bit_cast<f32>(MATH_SQRT_TABLE[b >> 16 & 0xFF] + (((b >> 24) + 63) << 23));
}
inline f32 MathRecipSqrt(f32 x) {  // 1 / sqrt(x), x > 0
    const u32 b = std::bit_cast<u32>(x);
    return std::bit_cast<f32>(MATH_RECIP_SQRT_TABLE[b >> 16 & 0xFF] - ((b >> 24) << 23) + 0x5E800000);
}

// ---- Vectors ----
constexpr f32 MathCross(const Coord2f& a, const Coord2f& b) {
    return a.x * b.y - a.y * b.x;
}
template <class V>
V MathNormalize(const V& v) {  // a zero vector stays zero
    const f32 lengthSq = MathDot(v, v);
    return lengthSq == 0 ? V{} : v * (1 / std::sqrt(lengthSq));
}
inline Coord3f MathNormalizeFast(const Coord3f& v) {
    return v * MathRecipSqrt(MathDot(v, v));
}  // not for zero
Coord3f MathRotateAxis(const Coord3f& v, const Coord3f& unitAxis, f32 angle);
void MathVec3FixNaN(Coord3f& v, f32 value);  // every component that is no number becomes `value`

// ---- Curves ----
// Critically damped approach to a target that may move meanwhile. Times are in seconds.
template <class V>
struct TSmoothDamp {
    f32 smoothTime = 0;
    V value{}, target{}, velocity{};
};
template <class V>
void MathSmoothDampStep(TSmoothDamp<V>& state, f32 dt) {
    const f32 omega = 2 / state.smoothTime;
    const f32 x = omega * dt;
    const f32 e = 1 / (1 + x + x * x / 2 + x * x * x / 6);
    const V distance = state.value - state.target;
    const V t = (state.velocity + distance * omega) * dt;
    state.value = state.target + (distance + t) * e;
    state.velocity = (state.velocity - t * omega) * e;
}
inline void MathSmoothDamp(TSmoothDamp<f32>& state, f32 dt) {
    MathSmoothDampStep(state, dt);
}
inline void MathSmoothDamp2(TSmoothDamp<Coord2f>& state, f32 dt) {
    MathSmoothDampStep(state, dt);
}
inline void MathSmoothDamp3(TSmoothDamp<Coord3f>& state, f32 dt) {
    MathSmoothDampStep(state, dt);
}

f32 MathSmoothLinear(f32 current, f32 goal, f32 tension, f32 dt);
f32 MathSmoothAngle(f32 current, f32 goal, f32 tension, f32 dt, f32* delta = nullptr);  // the short way round
f32 MathWrapAngle(f32 angle);                                                           // into -pi..pi
Coord3f MathSpline3(f32 t, const Coord3f& p0, const Coord3f& p1, const Coord3f& p2);    // from p1 at 0 to p2 at 1

// ---- Geometry ----
struct Circle2f {
    f32 x = 0, y = 0, radius = 0;
};
constexpr bool MathRectIsValid(const Rect4f& rect) {
    return rect.right >= rect.left && rect.top >= rect.bottom;
}
constexpr bool MathRectIsEmpty(const Rect4f& rect) {
    return rect.right <= rect.left || rect.top <= rect.bottom;
}

Coord3f MathClosestPointOnSegment(const Coord3f& p, const Coord3f& a, const Coord3f& b);
f32 MathDistSqPointSegment2d(Coord2f p, Coord2f a, Coord2f b, f32* t = nullptr);
// Where p1 + t1 d1 = p2 + t2 d2; false, and nothing is set, for parallel lines.
bool MathIntersectLines2d(Coord2f p1, Coord2f d1, Coord2f p2, Coord2f d2, f32* t1, f32* t2);
bool MathSegmentsIntersect2d(Coord2f p1, Coord2f d1, Coord2f p2, Coord2f d2);  // parallel ones never do
// The line's parameters at the circle, t1 <= t2. A segment meets it also when it lies inside.
bool MathIntersectLineCircle2d(const Circle2f& circle, Coord2f p, Coord2f d, f32* t1, f32* t2);
bool MathIntersectSegmentCircle2d(const Circle2f& circle, Coord2f p, Coord2f d, f32* t1, f32* t2);
// Polygons in any order of turning, without a repeated first point. Points within a unit of an edge's cross product count
// as on its line.
bool MathPointInPolygon2d(Coord2f point, std::span<const Coord2f> polygon);
Coord2f MathPolygonCenter2d(std::span<const Coord2f> polygon, f32* radiusSq);  // the mean of the points
Coord4f MathPlaneFromPoints(const Coord3f& p0, const Coord3f& p1, const Coord3f& p2);  // unit normal, distance
// The weights of b and c in the point of the triangle's plane nearest to p.
void MathBarycentric(const Coord3f& a, const Coord3f& b, const Coord3f& c, const Coord3f& p, f32* u, f32* v);
Coord3f MathTriangleNearestEdgePoint(const Coord3f& p, const Coord3f& a, const Coord3f& b, const Coord3f& c);
// How far a sphere can move along a unit direction until it touches the triangle's front; false when it
// doesn't within maxDistance.
bool MathSweepSphereTriangle(const Coord3f& centre, f32 radius, const Coord3f& direction, f32 maxDistance,
                             const Coord3f& a, const Coord3f& b, const Coord3f& c, f32* distance);
// The smallest z of the triangle's points within the radius around the z axis; false when it has none there.
bool MathTriangleInDisc(f32 radius, const Coord3f& a, const Coord3f& b, const Coord3f& c, f32* z);

// ---- Colours ----
// All components from 0 to 1.
void ColorHslToRgb(f32 h, f32 s, f32 l, f32* r, f32* g, f32* b);
void ColorRgbToHsl(f32 r, f32 g, f32 b, f32* h, f32* s, f32* l);
void ColorAverage(u32 count, const u8 (*colors)[3], u8 (&out)[3]);  // the mean of 3-byte colours, rounded up
