#pragma once
#include <span>

#include "Model/MdlInst.h"

// Values between the keys of a track, and the pose of a skeleton. Before its first and behind its last key a track
// stays as it is there.

struct MdlKeyPlace {
    u32 index;     // the key before
    f32 fraction;  // of the way to the next one; 0 when there is none
};
MdlKeyPlace MdlFindKey(std::span<const i32> times, i32 time);
u32 MdlCountSteps(std::span<const i32> times, i32 time);  // keys at or before the time

// The value between the keys; a track without any has none to give and answers zeros.
f32 MdlEvaluate(std::span<const i32> times, std::span<const f32> values, i32 time);
f32 MdlEvaluate(std::span<const i32> times, std::span<const u8> values, i32 time);
GrRgb MdlEvaluate(std::span<const i32> times, std::span<const GrRgb> values, i32 time);
Coord4f MdlEvaluate(std::span<const i32> times, std::span<const Coord4f> values, i32 time);
GrColor MdlEvaluateColor(const TMdlTrack<GrColor>& track, i32 time, f32 opacity);  // the alpha is scaled by `opacity`

// Quaternions x, y, z, w. They turn against the right hand.
Coord4f MdlBlendRotations(const Coord4f& a, const Coord4f& b, f32 weight);
GrMatrix MdlRotationMatrix(const Coord4f& rotation, const Coord3f& position);

// Poses the bones and what hangs from them. `weight`: of the blend slot; `world`: where the model stands.
void ModelPose(CModel* model, f32 weight, const GrMatrix& world);
u32 ModelCountTransforms(const CModelSkeleton* skeleton);  // that are drawn with
const CModelSkeleton* ModelGetAnimationSet(const CModelSkeleton* skeleton, const MdlSequence* sequence);
