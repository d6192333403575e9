#pragma once
#include "Pack/People/Shape.h"

// The people of the sample world: where their joints are, and the shape of their bodies. They stand with their arms
// held away from them. Sex 0 is male, 1 female; both are 72 units high.

enum EBone : u8 {  // depth first; the left side has the same bones behind those of the right one
    BONE_ROOT,     // stays on the ground
    BONE_HIPS,
    BONE_SPINE,
    BONE_CHEST,
    BONE_NECK,
    BONE_HEAD,
    BONE_COLLAR,
    BONE_ARM,
    BONE_FOREARM,
    BONE_HAND,
    BONE_FINGERS,
    BONE_LEFT_COLLAR,
    BONE_THIGH = BONE_LEFT_COLLAR + 5,
    BONE_SHIN,
    BONE_FOOT,
    BONE_TOES,
    BONE_LEFT_THIGH,
    BONES = BONE_LEFT_THIGH + 4,
};
constexpr u8 BoneMirror(u8 bone) {
    if (bone >= BONE_LEFT_THIGH) return bone - 4;
    if (bone >= BONE_THIGH) return bone + 4;
    if (bone >= BONE_LEFT_COLLAR) return bone - 5;
    return bone >= BONE_COLLAR ? bone + 5 : bone;
}

struct FaceShape {
    f32 jaw = 0, chin = 0, nose = 0, cheeks = 0;  // more or less, in units
};

class CFigure {
public:
    explicit CFigure(u32 sex);

    f32 Body(const Coord3f& p) const;  // without the head
    f32 Head(const Coord3f& p, const FaceShape& face) const;

    const bool isMale;
    Coord3f joints[BONES];  // of both sides
    Coord3f fingertips;

private:
    f32 Pick(f32 male, f32 female) const { return isMale ? male : female; }
    f32 Arm(const Coord3f& p) const;
    f32 Leg(const Coord3f& p) const;
};
