/*
 * Computes smoothing steps, plane and space geometry and colour conversions, and fills lookup
 * tables while compiling. The functions share no changing state and hand further results out
 * through pointers. The larger tests build on the small ones: the sphere sweep uses barycentric
 * coordinates and the nearest edge point, and the disc test sends each edge through the line and
 * circle solver. Where a line is given as a point and a direction, its parameter is 0 at the point
 * and 1 at the direction's end.
 */
#include "Base/Math.h"

#include <algorithm>

namespace {

// Newton's iteration from 1. Eight rounds are plenty because the arguments lie between 0.5 and 2;
// for 2 it goes 1.5, 1.41667, 1.414216.
constexpr f64 Root(f64 v) {  // std::sqrt can't run while compiling
    f64 x = 1;
    for (u32 i = 0; i < 8; ++i)
        x = (x + v / x) / 2;
    return x;
}
// Stores a float's bit pattern relative to that of 0.5, which is 0x3F000000; 1.0 becomes
// 0x00800000. No value in the tables is below 0.5, so the difference can't wrap.
constexpr u32 Bits(f64 y) {
    return std::bit_cast<u32>(static_cast<f32>(y)) - 0x3F000000;
}
// Indices below 128 cover 0.5 to 1, the others go on from 1 towards 2, each at the upper end of
// its step: 0 gives 0.50390625, 127 gives 1, 128 gives 1.0078125.
constexpr f64 Mantissa(u32 i) {
    return i < 128 ? 0.5 * (1 + (i + 1) / 128.0) : 1 + (i - 127) / 128.0;
}

template <class Entry>
constexpr MathTable MakeTable(const Entry& entry) {
    MathTable table{};
    for (u32 i = 0; i < table.size(); ++i)
        table[i] = entry(i);
    return table;
}

constexpr f32 ONE_THIRD = 0.333333f;
constexpr f32 TWO_THIRDS = 0.666666f;

f32 HueToRgb(f32 p, f32 q, f32 t) {
    if (t < 0) t += 1;
    if (t > 1) t -= 1;
    f32 value = p;
    if (6 * t < 1)
        value = p + (q - p) * 6 * t;
    else if (2 * t < 1)
        value = q;
    else if (3 * t < 2)
        value = p + (q - p) * (TWO_THIRDS - t) * 6;
    // TWO_THIRDS is a little less than 2/3, so at the very end of the falling part the value can
    // dip below p, and below 0 when p is 0.
    return std::clamp(value, 0.f, 1.f);
}

}  // namespace

constinit const MathTable MATH_RECIP_TABLE = MakeTable([](u32 i) { return Bits(1 / (1 + (i + 0.5) / 256)); });
constinit const MathTable MATH_SQRT_TABLE = MakeTable([](u32 i) { return Bits(Root(Mantissa(i))); });
constinit const MathTable MATH_RECIP_SQRT_TABLE = MakeTable([](u32 i) { return Bits(1 / Root(Mantissa(i))); });

Coord3f MathRotateAxis(const Coord3f& v, const Coord3f& unitAxis, f32 angle) {
    const f32 cosine = std::cos(angle);
    return v * cosine + MathCross(unitAxis, v) * std::sin(angle) + unitAxis * (MathDot(unitAxis, v) * (1 - cosine));
}

void MathVec3FixNaN(Coord3f& v, f32 value) {
    for (f32* component : {&v.x, &v.y, &v.z})
        if (std::isnan(*component)) *component = value;
}

f32 MathSmoothLinear(f32 current, f32 goal, f32 tension, f32 dt) {
    return current + (goal - current) * std::clamp(tension * dt, 0.f, 1.f);
}

f32 MathSmoothAngle(f32 current, f32 goal, f32 tension, f32 dt, f32* delta) {
    current = MathWrapAngle(current);
    goal = MathWrapAngle(goal);
    // Shifts one of the two by a full turn so that the short way is taken. From 3 to -3 the goal
    // becomes 3.283, a way of 0.283. The result isn't wrapped again and may lie beyond MATH_PI.
    if (goal - current > MATH_PI)
        current += 2 * MATH_PI;
    else if (current - goal > MATH_PI)
        goal += 2 * MATH_PI;
    const f32 angle = MathSmoothLinear(current, goal, tension, dt);
    if (delta) *delta = angle - current;
    return angle;
}

f32 MathWrapAngle(f32 angle) {
    // Up to three times MATH_PI a single turn is enough; beyond that fmod comes first. So 10
    // becomes 3.717 and then -2.566.
    if (std::fabs(angle) > 3 * MATH_PI) angle = std::fmod(angle, 2 * MATH_PI);
    if (angle > MATH_PI) return angle - 2 * MATH_PI;
    if (angle < -MATH_PI) return angle + 2 * MATH_PI;
    return angle;
}

// Runs from p1 at t = 0 to p2 at t = 1, while p0 only bends the way between them. The weights add
// up to 1; at t = 0.5 they are -0.09375, 0.6875 and 0.40625.
Coord3f MathSpline3(f32 t, const Coord3f& p0, const Coord3f& p1, const Coord3f& p2) {
    const f32 w = 0.75f * t * t - 0.25f * t * t * t;
    return p0 * (w - t / 2) + p1 * (1 - 2 * w) + p2 * (w + t / 2);
}

Coord3f MathClosestPointOnSegment(const Coord3f& p, const Coord3f& a, const Coord3f& b) {
    const Coord3f d = b - a;
    const f32 t = MathDot(p - a, d);
    // A segment without length has t = 0 and leaves here, before the division by its length.
    if (t <= 0) return a;
    const f32 lengthSq = MathDot(d, d);
    return t >= lengthSq ? b : a + d * (t / lengthSq);
}

f32 MathDistSqPointSegment2d(Coord2f p, Coord2f a, Coord2f b, f32* t) {
    const Coord2f d = b - a;
    const f32 lengthSq = MathDot(d, d);
    const f32 along = lengthSq == 0 ? 0 : std::clamp(MathDot(p - a, d) / lengthSq, 0.f, 1.f);
    if (t) *t = along;
    const Coord2f away = p - a - d * along;
    return MathDot(away, away);
}

bool MathIntersectLines2d(Coord2f p1, Coord2f d1, Coord2f p2, Coord2f d2, f32* t1, f32* t2) {
    const f32 cross = MathCross(d1, d2);
    if (cross == 0) return false;
    *t1 = MathCross(p2 - p1, d2) / cross;
    *t2 = MathCross(p2 - p1, d1) / cross;
    return true;
}

bool MathSegmentsIntersect2d(Coord2f p1, Coord2f d1, Coord2f p2, Coord2f d2) {
    const f32 cross = MathCross(d1, d2);
    if (cross == 0) return false;
    const f32 sign = cross < 0 ? -1.f : 1.f;
    const f32 s = sign * MathCross(p2 - p1, d2);
    const f32 t = sign * MathCross(p2 - p1, d1);
    return s >= 0 && s <= sign * cross && t >= 0 && t <= sign * cross;
}

bool MathPointInPolygon2d(Coord2f point, std::span<const Coord2f> polygon) {
    if (polygon.empty()) return false;
    i32 winding = 0;
    Coord2f a = polygon.back();
    for (const Coord2f b : polygon) {
        // Truncation turns a cross product smaller than 1 into 0, so an edge that nearly passes
        // through the point adds nothing. The tests below include an edge's lower end but not its
        // upper one, so that a corner shared by two edges isn't counted twice.
        const f32 cross = std::trunc(MathCross(b - a, point - a));
        if (a.y <= point.y && point.y < b.y && cross > 0) ++winding;
        if (b.y <= point.y && point.y < a.y && cross < 0) --winding;
        a = b;
    }
    return winding != 0;
}

Coord2f MathPolygonCenter2d(std::span<const Coord2f> polygon, f32* radiusSq) {
    *radiusSq = 0;
    if (polygon.empty()) return {};
    Coord2f center;
    for (const Coord2f point : polygon)
        center = center + point;
    center = center * (1 / static_cast<f32>(polygon.size()));
    for (const Coord2f point : polygon)
        *radiusSq = std::max(*radiusSq, MathDot(point - center, point - center));
    return center;
}

bool MathIntersectLineCircle2d(const Circle2f& circle, Coord2f p, Coord2f d, f32* t1, f32* t2) {
    const f32 a = MathDot(d, d);
    if (a == 0) return false;
    const Coord2f fromCentre = p - Coord2f{circle.x, circle.y};
    // The sign is the opposite of the usual one, so the roots below need no minus. With radius 1
    // at the origin, p = (-2, 0) and d = (1, 0), b is 4, the discriminant 4, t1 = 1 and t2 = 3.
    const f32 b = -2 * MathDot(d, fromCentre);
    const f32 discriminant = b * b - 4 * a * (MathDot(fromCentre, fromCentre) - circle.radius * circle.radius);
    if (discriminant < 0) return false;
    const f32 half = std::sqrt(discriminant) / (2 * a);
    *t1 = b / (2 * a) - half;
    *t2 = b / (2 * a) + half;
    return true;
}

bool MathIntersectSegmentCircle2d(const Circle2f& circle, Coord2f p, Coord2f d, f32* t1, f32* t2) {
    if (!MathIntersectLineCircle2d(circle, p, d, t1, t2)) return false;
    return *t1 <= 1 && *t2 >= 0;  // an end lies inside, or both crossings, or the segment does
}

Coord4f MathPlaneFromPoints(const Coord3f& p0, const Coord3f& p1, const Coord3f& p2) {
    const Coord3f n = MathNormalize(MathCross(p2 - p1, p0 - p1));
    return {n.x, n.y, n.z, -MathDot(n, p0)};
}

// Solves p = a + u * (b - a) + v * (c - a) by least squares, so a point off the plane counts as
// its projection. It's within the triangle when u and v aren't negative and u + v is at most 1.
// The triangle must have an area, or den is 0.
void MathBarycentric(const Coord3f& a, const Coord3f& b, const Coord3f& c, const Coord3f& p, f32* u, f32* v) {
    const Coord3f e1 = b - a;
    const Coord3f e2 = c - a;
    const Coord3f w = p - a;
    const f32 e11 = MathDot(e1, e1), e12 = MathDot(e1, e2), e22 = MathDot(e2, e2);
    const f32 e1w = MathDot(e1, w), e2w = MathDot(e2, w);
    const f32 den = e11 * e22 - e12 * e12;
    *u = (e22 * e1w - e12 * e2w) / den;
    *v = (e11 * e2w - e12 * e1w) / den;
}

Coord3f MathTriangleNearestEdgePoint(const Coord3f& p, const Coord3f& a, const Coord3f& b, const Coord3f& c) {
    const Coord3f points[] = {MathClosestPointOnSegment(p, a, b), MathClosestPointOnSegment(p, b, c),
                              MathClosestPointOnSegment(p, c, a)};
    const auto distanceSq = [&](const Coord3f& point) { return MathDot(point - p, point - p); };
    return *std::min_element(std::begin(points), std::end(points),
                             [&](const Coord3f& one, const Coord3f& two) { return distanceSq(one) < distanceSq(two); });
}

bool MathSweepSphereTriangle(const Coord3f& centre, f32 radius, const Coord3f& direction, f32 maxDistance,
                             const Coord3f& a, const Coord3f& b, const Coord3f& c, f32* distance) {
    const Coord3f n = MathNormalizeFast(MathCross(c - b, a - b));
    const f32 above = MathDot(n, centre - a);
    if (above < radius) return false;  // it starts behind the plane or within it
    const f32 approach = -MathDot(n, direction);
    if (approach <= 0 || above - radius > approach * maxDistance) return false;
    f32 t = (above - radius) / approach;

    const Coord3f touch = centre - n * radius + direction * t;
    f32 u, v;
    MathBarycentric(a, b, c, touch, &u, &v);
    if (u < 0 || v < 0 || u + v > 1) {  // beside the triangle: where does its edge meet the sphere?
        const Coord3f w = MathTriangleNearestEdgePoint(touch, a, b, c) - centre;
        // The sphere's surface reaches the edge point where t * t + 2 * q * t + g = 0, which holds
        // only for a direction of length 1. A positive g means that the point is outside the
        // sphere at the start, a positive q that the sphere moves away from it.
        const f32 q = -MathDot(w, direction);
        const f32 g = MathDot(w, w) - radius * radius;
        if ((g > 0 && q > 0) || q * q < g) return false;
        t = -q - std::sqrt(q * q - g);
    }
    if (t >= maxDistance) return false;
    *distance = t;
    return true;
}

// Finds the smallest z of the triangle's part over the disc around the origin. As z is linear
// there, it's enough to try the corners inside, the points where edges cross the rim, and the rim
// point where the plane's z is smallest. Without any overlap *z stays infinite.
bool MathTriangleInDisc(f32 radius, const Coord3f& a, const Coord3f& b, const Coord3f& c, f32* z) {
    *z = INFINITY;
    for (const auto& [from, to] : {std::pair(&a, &b), std::pair(&b, &c), std::pair(&c, &a)}) {
        const Coord2f start = {from->x, from->y};
        if (MathDot(start, start) < radius * radius) *z = std::min(*z, from->z);
        f32 t1, t2;
        if (MathIntersectLineCircle2d({0, 0, radius}, start, Coord2f{to->x, to->y} - start, &t1, &t2))
            for (const f32 t : {t1, t2})
                if (t >= 0 && t <= 1) *z = std::min(*z, from->z + t * (to->z - from->z));
    }

    // Inside the triangle nothing lies higher than where its plane meets the rim.
    const Coord3f normal = MathCross(b - a, c - a);
    const Coord2f uphill = MathNormalize(Coord2f{normal.x, normal.y}) * std::copysign(radius, normal.z);
    // The centre serves a level triangle that covers the whole disc: its plane has no steepest
    // direction, and any point gives its z.
    for (const Coord2f& point : {uphill, Coord2f{}}) {
        const Coord2f toA = Coord2f{a.x, a.y} - point, toB = Coord2f{b.x, b.y} - point, toC = Coord2f{c.x, c.y} - point;
        const f32 ofA = MathCross(toB, toC), ofB = MathCross(toC, toA), ofC = MathCross(toA, toB);
        const f32 sum = ofA + ofB + ofC;
        // Multiplying by the sum makes the test fit both windings. A vertical triangle has a sum
        // of 0 and is left to its edges.
        if (sum && ofA * sum >= 0 && ofB * sum >= 0 && ofC * sum >= 0)
            *z = std::min(*z, (ofA * a.z + ofB * b.z + ofC * c.z) / sum);
    }
    return *z < INFINITY;
}

void ColorHslToRgb(f32 h, f32 s, f32 l, f32* r, f32* g, f32* b) {
    if (s == 0) {
        *r = *g = *b = l;
        return;
    }
    const f32 q = l < 0.5f ? l * (1 + s) : l + s - l * s;
    const f32 p = 2 * l - q;
    *r = HueToRgb(p, q, h + ONE_THIRD);
    *g = HueToRgb(p, q, h);
    *b = HueToRgb(p, q, h - ONE_THIRD);
}

void ColorRgbToHsl(f32 r, f32 g, f32 b, f32* h, f32* s, f32* l) {
    const f32 high = std::max({r, g, b});
    const f32 low = std::min({r, g, b});
    const f32 d = high - low;
    *l = (high + low) / 2;
    if (d == 0) {
        *h = *s = 0;
        return;
    }
    *s = d / (*l < 0.5f ? high + low : 2 - high - low);
    // The halves cancel in the differences below. For (1, 0.5, 0), part(b) is 0.6667 and part(g)
    // 0.5833, so the hue is 0.0833, a twelfth of the circle.
    const auto part = [&](f32 channel) { return (d / 2 + (high - channel) / 6) / d; };
    if (r == high)
        *h = part(b) - part(g);
    else if (g == high)
        *h = ONE_THIRD + part(r) - part(b);
    else
        *h = TWO_THIRDS + part(g) - part(r);
    if (*h < 0) *h += 1;
    if (*h > 1) *h -= 1;
}

void ColorAverage(u32 count, const u8 (*colors)[3], u8 (&out)[3]) {
    ASSERT(count);
    for (u32 k = 0; k < 3; ++k) {
        u64 sum = 0;
        for (u32 i = 0; i < count; ++i)
            sum += colors[i][k];
        // Rounds up: 1 and 2 give (3 + 1) / 2 = 2, while a row of 255s stays at 255 and fits the
        // byte.
        out[k] = static_cast<u8>((sum + count - 1) / count);
    }
}
