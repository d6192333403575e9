#pragma once
#include "Graphics/GrTypes.h"

// Cloth that hangs from a model: capes, skirts, flags. Its first vertices are locked and follow the model's bones; the
// others are held by edges of fixed length. A cloth is geometry of the model that it hangs from.
//
//   GrClothSimulate(cloth, seconds, 8, model, submodel, {0, 0, 980 * mass}, mass);  // once a frame, when the bones
//   stand
//
// Edges, the reduced level, keep-outs and soft locks are set once, before that.

enum EGrClothFlag : u32 {
    GR_CLOTH_LOCK_ALL = 4,  // there is a lock word for every vertex, else only for the locked ones
};

// The vertices are positions with `texCoordSets` texture sets. A lock word names the group whose bones the vertex
// follows; each group has the next of the model's world transforms.
HGrCloth GrClothCreate(u32 texCoordSets, u32 vertexCount, const void* vertices, u32 indexCount, const u16* indices,
                       u32 lockCount, const u32* lockWords, u32 groupCount, const u32* groupSizes, u32 transformCount,
                       const u32* transforms, u32 flags);

enum EGrClothEdges : u32 {
    GR_CLOTH_EDGES_FULL = 0,
    GR_CLOTH_EDGES_REDUCED = 1,  // between the vertices that the reduced level has
};
void GrClothSetEdges(HGrCloth cloth, u32 list, u32 edgeCount, const u16* vertexPairs, const f32* restLengths);
// From afar only the vertices before `firstSoftVertex` are simulated. Each of the others lies between three of them,
// by three weights.
void GrClothSetReducedLevel(HGrCloth cloth, u32 firstSoftVertex, u32 indexCount, const u16* indices, const f32* weights,
                            const u16* corners);

enum EGrClothKeepOut : u32 {
    GR_CLOTH_KEEP_OUT_CAPSULE = 0,  // from `point` as far as `shape` x, y, z; its radius is w
    GR_CLOTH_KEEP_OUT_PLANE = 1,    // through `point`, what lies against the normal `shape` x, y, z
};
void GrClothAddConstraint(HGrCloth cloth, u32 kind, u32 transform, const Coord3f& point, const Coord4f& shape);
// For each vertex that isn't locked, from 0 (free) to 1 (where the bones put it).
void GrClothSetSoftLocks(HGrCloth cloth, u32 count, const f32* weights);

// `rigidness`, 1 to 31: how well the edges keep their lengths.
void GrClothSimulate(HGrCloth cloth, f32 seconds, u32 rigidness, HGrModel model, u32 submodel, const Coord3f& force,
                     f32 mass);
void GrClothSetLowDetail(HGrCloth cloth, bool lowDetail);
