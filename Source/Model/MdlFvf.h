#pragma once
#include <span>

#include "Graphics/GrTypes.h"

// The vertices of model files: a layout word of its own names their components, which lie in the renderer's order.

enum EModelLayout : u32 {
    MODEL_LAYOUT_POSITION = 0x1,
    MODEL_LAYOUT_GROUP = 0x2,
    MODEL_LAYOUT_NORMAL = 0x4,
    MODEL_LAYOUT_TEXCOORDS = 0x10,  // the first of eight bits, one for each set
    MODEL_LAYOUT_TANGENT = 0x1000,
    MODEL_LAYOUT_BITANGENT = 0x2000,
};
constexpr u32 MODEL_TEXCOORD_SETS = 8;

u16 ModelFvfFromLayout(u32 layout);  // the renderer's format (EGrFvf)
u32 ModelVertexLayout(bool hasNormals, bool hasTangents, bool hasBitangents, bool hasGroups, u32 texCoordSetCount,
                      u32 groupCount);  // several groups need their word in any case

// Streams of the components, each with an element for every vertex; those that the format lacks may be null.
struct ModelVertexStreams {
    const Coord3f* positions = nullptr;
    const Coord3f* normals = nullptr;
    const Coord3f* tangents = nullptr;
    const Coord3f* bitangents = nullptr;
    const Coord2f* texCoords[MODEL_TEXCOORD_SETS] = {};
    std::span<const u16> groupVertexCounts = {};  // the groups follow each other in the vertices
};
// Vertices that no group counts keep the group word that they had.
void ModelFvfFill(void* vertices, u32 fvf, u32 stride, u32 vertexCount, const ModelVertexStreams& streams);

// Texture coordinates count as equal when they are at most 1/256 apart. `endOffset` is where they end in a vertex.
bool ModelFvfTexCoordsEqual(u32 fvf, u32 endOffset, const void* a, const void* b);

f32 ModelTriangleArea(const Coord3f& a, const Coord3f& b, const Coord3f& c);
