#pragma once
#include <vector>

#include "Pack/People/Figure.h"
#include "Pack/StoredModel.h"
#include "Text/ConstEffectWire.h"

// How people and animals get moving: turns, limbs that reach for a place, and the sequences of a model. Directions are
// those of Shape.h.

// ---- Turns ----
using Turn = Coord4f;  // a quaternion
constexpr Turn NO_TURN = {0, 0, 0, 1};

inline Turn MakeTurn(const Coord3f& axis, f32 degrees) {
    const f32 half = degrees * MATH_PI / 360;
    const Coord3f a = MathNormalize(axis) * std::sin(half);
    return {a.x, a.y, a.z, std::cos(half)};
}
inline Turn operator*(const Turn& a, const Turn& b) {  // b first
    return {a.w * b.x + a.x * b.w + a.y * b.z - a.z * b.y, a.w * b.y - a.x * b.z + a.y * b.w + a.z * b.x,
            a.w * b.z + a.x * b.y - a.y * b.x + a.z * b.w, a.w * b.w - a.x * b.x - a.y * b.y - a.z * b.z};
}
inline Turn Back(const Turn& turn) {
    return {-turn.x, -turn.y, -turn.z, turn.w};
}
inline Coord3f Apply(const Turn& turn, const Coord3f& v) {
    const Coord3f axis = {turn.x, turn.y, turn.z}, t = MathCross(axis, v) * 2;
    return v + t * turn.w + MathCross(axis, t);
}
inline Turn TurnTo(const Coord3f& from, const Coord3f& to) {
    const Coord3f a = MathNormalize(from), b = MathNormalize(to), axis = MathCross(a, b);
    const f32 w = 1 + MathDot(a, b), length = std::sqrt(MathDot(axis, axis) + w * w);
    return {axis.x / length, axis.y / length, axis.z / length, w / length};
}
inline Turn Mirror(const Turn& turn) {
    return {turn.x, -turn.y, -turn.z, turn.w};
}
constexpr Coord3f X = {1, 0, 0}, Y = {0, 1, 0}, Z = {0, 0, 1};  // axes; angles are degrees

// ---- Limbs ----
struct Reach {
    Turn upper, lower;  // of both bones, from how they are at rest
};
// A limb of two bones, whose joints are at rest where `joints` says, reaches from one place to another. `front`: where
// its middle joint goes.
Reach ReachFor(const Coord3f* joints, const Coord3f& from, const Coord3f& to, const Coord3f& front);

// ---- Sequences ----
struct Pose {
    Coord3f hips = {};  // away from where they are at rest
    Turn turns[BONES];  // each on its parent
    Pose() { std::ranges::fill(turns, NO_TURN); }
};

enum ESequenceKey : u32 {
    SEQUENCE_IDLE = 0x33E46F23,
    SEQUENCE_WALK = 0x365BE353,
    SEQUENCE_RUN = 0x365BEA51,
    SEQUENCE_BACKWARDS = 0x372C6088,
    SEQUENCE_LEFT = 0x337428C9,
    SEQUENCE_RIGHT = 0x3712C1C2,
    SEQUENCE_READY = 0x3712868A,
    SEQUENCE_ATTACK = 0x337C96C1,
    SEQUENCE_CAST = 0x30321B82,
    SEQUENCE_STRUCK = 0x338019B5,
    SEQUENCE_FALL = 0x3001EFF5,
    SEQUENCE_RISE = 0x33D7112B,
    SEQUENCE_DIE = 0x30213BC4,
    SEQUENCE_PICK_UP = 0x35B1C59C,
    SEQUENCE_TURN_LEFT = 0x36FF1A97,
    SEQUENCE_TURN_RIGHT = 0x304FEF10,
    SEQUENCE_IDLE_VARIANT = 0x33E46E31,
    SEQUENCE_CRITICAL = 0x3001DCFE,
    SEQUENCE_SPELL = 0x305009BE,
    SEQUENCE_LIE = 0x33E47BF0,
    SEQUENCE_SIT_DOWN = 0x300025FB,
    SEQUENCE_SIT = 0x33E48D3C,
    SEQUENCE_STAND_UP = 0x370D243F,
};
enum EHeld : u32 {  // letters of the classes of models
    HELD_BOW = 1,
    HELD_STAFF = 2,
    HELD_PAIR = 3,
    HELD_HAMMER = 7,
    HELD_WAND = 16,
    HELD_SWORD_AND_SHIELD = 17,
    HELD_ANY = 19,
    HELD_SWORD = 20,
    HELD_SCYTHE = 22,
};
enum EFigurePose : u32 { FIGURE_WITH_STAFF = 0x8985FC27, FIGURE_WITH_SCYTHE = 0x8985FC3D };  // in windows
struct SequenceId {
    constexpr SequenceId(ESequenceKey key, EHeld held = HELD_ANY) : value(key * 23 + held - 0x20000000) {}
    constexpr SequenceId(EConstEmote emote) : value(emote) {}
    constexpr SequenceId(EFigurePose pose) : value(pose) {}
    u32 value;
};
struct Motion {
    SequenceId id;
    f32 seconds;
    std::function<Pose(f32)> pose;  // from 0 to 1
    std::vector<std::pair<f32, u8>> events = {};
    bool isKept = false;  // the last moment stays
};
enum EMotionEvent : u8 {
    MOTION_HIT = 1,
    MOTION_RIGHT_STEP = 2,
    MOTION_LEFT_STEP = 6,
    MOTION_NOCK = 19,
    MOTION_SECOND_HIT = 21,
};

struct ActionPoint {
    u32 id;
    u8 bone;
    Coord3f offset;
};
// Bones, points and sequences of a model. The first motion also plays where one is missing.
void AddSkeleton(const Coord3f (&joints)[BONES], std::vector<ActionPoint> points, const std::vector<Motion>& motions,
                 StoredModel* model);

inline f32 Wave(f32 t, f32 phase = 0) {
    return std::sin((t + phase) * 2 * MATH_PI);
}
// Rises at `from`, stays, and is gone at `to`; `edge` is how long that takes.
inline f32 Hold(f32 t, f32 from, f32 to, f32 edge) {
    return Smooth(from, from + edge, t) * Smooth(to, to - edge, t);
}
