/*
 * Appends triangles and ring quads to 16-bit index lists, and makes geosets of vertices laid out
 * as ENV_FVF.
 */
#include "Graphics/GrGeoset.h"
#include "Map/Environment/EnvInternal.h"

// Shapes that sky, clouds and water share.

void EnvAddTriangle(std::vector<u16>* indices, u32 a, u32 b, u32 c) {
    for (const u32 index : {a, b, c})
        indices->push_back(static_cast<u16>(index));
}

// With first 1 and 24 vertices per ring, the triangles are 1, 2, 26 and 1, 26, 25. Both first + 1
// and the next ring must exist.
void EnvAddQuad(std::vector<u16>* indices, u32 first, u32 ringVertices) {
    EnvAddTriangle(indices, first, first + 1, first + ringVertices + 1);
    EnvAddTriangle(indices, first, first + ringVertices + 1, first + ringVertices);
}

HGrGeoset EnvCreateGeoset(std::span<const EnvVertex> vertices, std::span<const u16> indices) {
    return GrGeosetCreate(static_cast<u32>(vertices.size()), ENV_FVF, vertices.data(), static_cast<u32>(indices.size()),
                          indices.data());
}
