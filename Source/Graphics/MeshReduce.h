#pragma once
#include "Base/Array.h"

// Makes triangle meshes simpler for what is drawn from afar. Vertices stay where they are: the result is a shorter
// index list for the same ones.
//
//   MeshAdjacency adjacency;
//   MeshReduceAdjBuild(GrFvfGetStride(fvf), vertexCount, vertices, indexCount, indices, 0.1f, &adjacency);
//   TArray<u16> simpler;
//   MeshReduceByError(fvf, vertexCount, vertices, indexCount, indices, 0, nullptr, adjacency, 2, 100, 100, &simpler);
//
// Each vertex begins with its position. One thread at a time.

struct MeshAdjacency {
    // For each corner of each triangle, the triangle on the other side of the edge to the next corner; -1: none.
    TArray<i32> raw;     // with the same vertices
    TArray<i32> welded;  // with vertices at the same places
    TArray<u16> groups;  // for each place with several vertices: their number, then the vertices
};

// Vertices no farther apart than `tolerance` count as one place. Answers 1 when an edge has several triangles on one
// side, of which only the first one is found; else 0.
i32 MeshReduceAdjBuild(u32 vertexSize, u32 vertexCount, const void* vertex, u32 indexCount, const u16* index,
                       f32 tolerance, MeshAdjacency* result);

// Takes away edge after edge, the least missed first, and appends what is left to `output`. Vertices in `locks` stay.
// The weights hold open edges, and edges where texture or light change, in their place.
//
// Until the next one would cost `maximumError`, about the distance that the surface moves:
void MeshReduceByError(u32 fvf, u32 vertexCount, const void* vertices, u32 indexCount, const u16* indices,
                       u32 lockCount, const u16* locks, const MeshAdjacency& adjacency, f32 maximumError,
                       f32 boundaryWeight, f32 seamWeight, TArray<u16>* output);
// Until about `targetFaceCount` triangles are left, each edge counting as two:
void MeshReduceByFaceCount(u32 fvf, u32 vertexCount, const void* vertices, u32 indexCount, const u16* indices,
                           u32 lockCount, const u16* locks, const MeshAdjacency& adjacency, u32 targetFaceCount,
                           f32 boundaryWeight, f32 seamWeight, TArray<u16>* output);
