#pragma once
#include "Graphics/GrTypes.h"

// Vertices in memory, laid out by their format (EGrFvf).

// Bytes of one vertex; of the bits below a component: its offset.
u32 GrFvfGetStride(u32 fvf);

// Converts vertices. With transforms, each is moved by the matrix of its group, or by the first one when the
// source has no groups; normals and tangents turn with it. What the source lacks becomes white, coordinate 0,
// normal (0, 0, -1), tangent (1, 0, 0) and bitangent (0, -1, 0).
void GrFvfConvert(void* dest, u32 destFvf, const void* source, u32 sourceFvf, u32 count, const GrMatrix* transforms);

// Per vertex: position . plane + w, with the plane of the vertex's group.
void GrFvfComputeDepths(f32* depths, const void* vertices, u32 fvf, u32 count, const Coord4f* planes);
