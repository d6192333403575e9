#pragma once
#include <span>

#include "Base/Array.h"
#include "Graphics/GrTypes.h"

// Geometry: triangle lists over 16-bit indices, in a vertex format of EGrFvf. Geosets are handed over once and
// kept by the back end; dynasets are memory that the program rewrites and that is read for every draw. The
// triangles of a face seen from the front run clockwise on the screen.

enum EGrGeosetFlag : u32 {
    GR_GEOSET_TAKE_INDICES = 1,  // the block is the geoset's and freed by it
    GR_GEOSET_TAKE_VERTICES = 2,
};

// Without indices every three vertices are a triangle.
HGrGeoset GrGeosetCreate(u32 vertexCount, u32 fvf, const void* vertices, u32 indexCount, const u16* indices,
                         u32 flags = 0);
// The group words of the vertices select groups of one to four of the model's world transforms; a group moves by
// the mean of them. `transformCounts` null: one for each group.
HGrGeoset GrGeosetCreateGrouped(u32 vertexCount, u32 fvf, const void* vertices, u32 indexCount, const u16* indices,
                                u32 groupCount, const u32* transformCounts, u32 transformCount, const u32* transforms,
                                u32 flags = 0);
HGrGeoset GrGeosetCreateWithIndices(HGrGeoset source, u32 indexCount, const u16* indices, bool takeIndices);
void GrGeosetSetIndices(HGrGeoset geoset, u32 indexCount, const u16* indices, u32 vertexCount,
                        u32 flags);  // vertexCount: largest index + 1

// Triangles, placed by the current world matrix, against a ray or, with a radius, a sphere that moves along it.
// A hit within `distance` narrows it.
bool GrGeosetIntersect(HGrGeoset geoset, const Coord3f& origin, const Coord3f& direction, f32 radius, f32* distance);
// For heights, along (0, 0, 1): the distance of the first point within the radius, not of a sphere's centre there.
bool GrGeosetIntersectDown(HGrGeoset geoset, const Coord3f& origin, const Coord3f& direction, f32 radius,
                           f32* distance);
// Appends the three vertices, as they are stored, of every triangle that the endless ray or sphere touches.
void GrGeosetCollect(HGrGeoset geoset, const Coord3f& point, const Coord3f& direction, f32 radius,
                     TArray<Coord3f>* vertices);

// ---- Dynasets ----
HGrDynaset GrDynasetCreate(u32 fvf, u32 kind = 0);
void* GrDynasetLockVertices(HGrDynaset dynaset, u32 count);  // earlier bytes are kept, new ones not initialised
void GrDynasetUnlockVertices(HGrDynaset dynaset, const Coord3f& minimum, const Coord3f& maximum);
u16* GrDynasetLockIndices(HGrDynaset dynaset, u32 count);
void GrDynasetUnlockIndices(HGrDynaset dynaset);

// ---- Built shapes: position, normal and one texture set ----
enum EGrTextureMode : u32 {
    GR_TEXTURE_MODE_CENTERED = 0,  // -1 to 1 on both axes, y upwards
    GR_TEXTURE_MODE_PICTURE = 1,   // 0 to 1, the top of the picture at the top
};
HGrGeoset GrBuildQuadGeoset(const Rect4f& rect, f32 z, u32 textureMode);
HGrModel GrBuildQuadModel(const Rect4f& rect, f32 z, u32 textureMode, HGrMaterial material);
HGrModel GrBuildDisc(const Coord3f& center, f32 radius, u32 segments, u32 textureMode, HGrMaterial material);
HGrGeoset GrBuildBoxGeoset(const Coord3f& minimum, const Coord3f& maximum);
HGrGeoset GrBuildCylinderGeoset(const Coord2f& center, f32 radius, const Coord2f& zRange, u32 segments);
HGrModel GrBuildCylinderModel(const Coord2f& center, f32 radius, const Coord2f& zRange, u32 segments,
                              HGrMaterial material);
