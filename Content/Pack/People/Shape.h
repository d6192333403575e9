#pragma once
#include <algorithm>
#include <cmath>
#include <functional>

#include "Base/Math.h"

// Soft bodies, each told by how far a point lies outside of it; inside the number is below 0. x points to the right
// hand of whoever it is, y forwards, z upwards from the ground.

using Shape = std::function<f32(const Coord3f&)>;

inline f32 Blob(const Coord3f& p, const Coord3f& middle, const Coord3f& radii) {  // an ellipsoid
    const Coord3f d = p - middle, a = {d.x / radii.x, d.y / radii.y, d.z / radii.z};
    const Coord3f b = {a.x / radii.x, a.y / radii.y, a.z / radii.z};
    const f32 length = MathLength(a);
    return length < 1e-3f ? -std::min({radii.x, radii.y, radii.z}) : length * (length - 1) / MathLength(b);
}
inline f32 Limb(const Coord3f& p, const Coord3f& from, const Coord3f& to, f32 fromRadius, f32 toRadius) {
    const Coord3f way = to - from, d = p - from;
    const f32 part = std::clamp(MathDot(d, way) / MathDot(way, way), 0.0f, 1.0f);
    return MathLength(d - way * part) - (fromRadius + (toRadius - fromRadius) * part);
}
inline f32 Join(f32 a, f32 b, f32 softness) {  // both, as if they had grown together
    const f32 h = std::max(softness - std::fabs(a - b), 0.0f) / softness;
    return std::min(a, b) - h * h * softness / 4;
}
inline f32 Carve(f32 a, f32 hole, f32 softness) {
    return -Join(-a, hole, softness);
}
inline f32 Smooth(f32 from, f32 to, f32 value) {  // 0 to 1
    const f32 part = std::clamp((value - from) / (to - from), 0.0f, 1.0f);
    return part * part * (3 - 2 * part);
}
inline f32 Blend(f32 a, f32 b, f32 part) {
    return a + (b - a) * part;
}
inline Coord3f Blend(const Coord3f& a, const Coord3f& b, f32 part) {
    return a + (b - a) * part;
}
