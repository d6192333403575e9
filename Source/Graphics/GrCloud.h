#pragma once
#include <span>

#include "Graphics/GrTypes.h"

// Clouds of particles: smoke, sparks, leaves. Emitters give birth to particles, which move by themselves, bounce off
// planes and die of age. A cloud is geometry: a model draws it, by one of its world transforms.
//
//   HGrCloud smoke = GrCloudCreate(0, 20, {}, {0, 0, -40}, 0.5f, {1, 2}, 0, {}, 0);
//   GrCloudAddEmitter(smoke, GR_CLOUD_SHAPE_SPHERE, 0.02f, {0, 5}, {}, {}, {}, {0, 10}, {1, 1});
//   const bool enabled[] = {true};
//   GrCloudUpdate(smoke, seconds, nullptr, enabled);  // once a frame
//
// Times are in seconds; places, velocities and sizes in units of the cloud's own space.

enum EGrCloudFlag : u32 {
    GR_CLOUD_QUAD_GEOMETRY = 1,  // a quad for each particle, else a triangle, which is drawn faster
    GR_CLOUD_FLAT_QUADS = 2,     // on the ground, each turned its own way; else they face the viewer
};

enum EGrCloudShape : u32 {  // where around the emitter particles are born; the size counts from there
    GR_CLOUD_SHAPE_RING = 0,
    GR_CLOUD_SHAPE_LINE = 1,   // along the emitter's x axis
    GR_CLOUD_SHAPE_MODEL = 2,  // at the vertices of a model
    GR_CLOUD_SHAPE_RECT = 3,   // the size's maximum is half the width, its minimum half the height
    GR_CLOUD_SHAPE_SPHERE = 4,
};

enum EGrCloudObstacle : u32 {
    GR_CLOUD_OBSTACLE_REFLECT = 0,
    GR_CLOUD_OBSTACLE_DAMP = 1,
    GR_CLOUD_OBSTACLE_STOP = 2,
    GR_CLOUD_OBSTACLE_KILL = 3,
};

// `force` moves light particles faster than heavy ones, `acceleration` all alike; `drag` is the part of its velocity
// that a particle loses in a second. The rebirth cloud is only kept.
HGrCloud GrCloudCreate(u32 transformIndex, f32 scale, const Coord3f& force, const Coord3f& acceleration, f32 drag,
                       const GrRange& particleLifetime, f32 rebirthProbability, HGrCloud rebirthCloud, u32 flags);

// ---- Emitters ----
// One particle each `period` seconds. Its velocity is the sum of: `velocity`; the emitter's own one times a value of
// `inheritVelocity`; its way from the emitter times one of `radialSpeed`; and any direction with a length of
// `randomSpeed`.
u32 GrCloudAddEmitter(HGrCloud cloud, u32 shape, f32 period, const GrRange& shapeSize, const Coord3f& velocity,
                      const GrRange& inheritVelocity, const GrRange& radialSpeed, const GrRange& randomSpeed,
                      const GrRange& particleMass);
void GrCloudSetEmitterTransform(HGrCloud cloud, u32 emitter);  // the current world matrix
// Some submodels of it give birth. `model` may be null.
void GrCloudSetEmitterModel(HGrCloud cloud, u32 emitter, HGrModel model, u32 submodelCount, const u32* submodel);

// ---- What particles meet ----
// In place of the earlier ones. A particle is held up when it comes from where `plane` is positive, and loses the part
// `coefficient` of its velocity.
void GrCloudSetObstacles(HGrCloud cloud, u32 count, const Coord4f* planes, const u32* types, const f32* coefficients);

// ---- Looks, over the age of a particle ----
void GrCloudSetColorRamp(HGrCloud cloud, u32 rampKeyCount, const f32* rampTime, const GrColor* rampColor);
void GrCloudSetScaleRamp(HGrCloud cloud, u32 rampKeyCount, const f32* rampTime, const f32* rampScale);
// The texture is a sheet of pictures, row by row, that follow each other.
void GrCloudSetFlipbook(HGrCloud cloud, u32 cellsAcross, u32 cellsDown, u32 firstCell, u32 frameCount,
                        f32 framesPerSecond);

// ---- Each frame ----
// Whether particles live. Emitters without a true in `enabled` rest. Nothing is read from `wind`.
bool GrCloudUpdate(HGrCloud cloud, f32 seconds, const Coord3f* wind, std::span<const bool> enabled);
// No more births. Answers the seconds until the last particle dies.
f32 GrCloudStop(HGrCloud cloud);
f32 GrCloudGetLife(HGrCloud cloud);  // the same, without stopping it
