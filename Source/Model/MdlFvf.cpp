/*
 * Turns the layout word of model files into the renderer's vertex format and builds interleaved
 * vertices from separate streams. ModelVertexLayout composes a layout, ModelFvfFromLayout converts
 * it to format bits, and ModelFvfFill places each component by the offset that follows from such
 * bits. Two helpers compare texture coordinates and measure triangles.
 */
#include "Model/MdlFvf.h"

#include <algorithm>
#include <cmath>
#include <cstring>

#include "Graphics/GrFvf.h"

namespace {

template <class T>
void Scatter(u8* dest, u32 destOffset, u32 destStride, const T* source, u32 count) {
    ASSERT(destOffset + sizeof(T) <= destStride);
    for (u32 i = 0; i < count; ++i)
        std::memcpy(dest + std::size_t{i} * destStride + destOffset, source + i, sizeof(T));
}

}  // namespace

u16 ModelFvfFromLayout(u32 layout) {
    // The low four bits stay, the texture sets move up by four and the tangent bits down by eight:
    // 0x1015 becomes 0x115.
    return static_cast<u16>((layout & 0xF) | (layout & 0xFF0) << 4 | (layout >> 8 & 0x30));
}

u32 ModelVertexLayout(bool hasNormals, bool hasTangents, bool hasBitangents, bool hasGroups, u32 texCoordSetCount,
                      u32 groupCount) {
    ASSERT(texCoordSetCount <= MODEL_TEXCOORD_SETS);
    // Two sets give (4 - 1) * 0x10 = 0x30, the lowest two set bits.
    u32 layout = MODEL_LAYOUT_POSITION | ((1u << texCoordSetCount) - 1) * MODEL_LAYOUT_TEXCOORDS;
    if (hasNormals) layout |= MODEL_LAYOUT_NORMAL;
    if (hasTangents) layout |= MODEL_LAYOUT_TANGENT;
    if (hasBitangents) layout |= MODEL_LAYOUT_BITANGENT;
    if (hasGroups || groupCount > 1) layout |= MODEL_LAYOUT_GROUP;
    return layout;
}

void ModelFvfFill(void* vertices, u32 fvf, u32 stride, u32 vertexCount, const ModelVertexStreams& streams) {
    u8* const dest = static_cast<u8*>(vertices);
    const auto fill = [&](u32 component, const Coord3f* source) {
        // `component` must be a single bit: components lie in bit order, so the stride of the bits
        // below it is its offset.
        if (fvf & component) Scatter(dest, GrFvfGetStride(fvf & (component - 1)), stride, source, vertexCount);
    };
    fill(GR_FVF_POSITION, streams.positions);
    fill(GR_FVF_NORMAL, streams.normals);
    fill(GR_FVF_TANGENT, streams.tangents);
    fill(GR_FVF_BITANGENT, streams.bitangents);
    const u32 texCoordOffset = GrFvfGetStride(fvf & ~GR_FVF_TEXCOORD_MASK);
    // Stops at the first missing set, so sets beyond a gap aren't written.
    for (u32 set = 0; set < MODEL_TEXCOORD_SETS && fvf & 0x100u << set; ++set)
        Scatter(dest, texCoordOffset + set * sizeof(Coord2f), stride, streams.texCoords[set], vertexCount);

    if (!(fvf & GR_FVF_GROUP)) return;
    const u32 groupOffset = GrFvfGetStride(fvf & (GR_FVF_GROUP - 1));
    ASSERT(groupOffset + sizeof(u32) <= stride);
    u32 vertex = 0;
    // The minimum cuts counts that exceed the vertices: counts 3 and 2 over 4 vertices give the
    // groups 0, 0, 0, 1.
    for (u32 group = 0; group < streams.groupVertexCounts.size(); ++group)
        for (u32 left = std::min<u32>(streams.groupVertexCounts[group], vertexCount - vertex); left; --left, ++vertex)
            std::memcpy(dest + std::size_t{vertex} * stride + groupOffset, &group, sizeof group);
}

bool ModelFvfTexCoordsEqual(u32 fvf, u32 endOffset, const void* a, const void* b) {
    constexpr f32 TOLERANCE = 1 / 256.0f;
    ASSERT(fvf & GR_FVF_TEXCOORD_MASK);
    for (u32 offset = GrFvfGetStride(fvf & ~GR_FVF_TEXCOORD_MASK); offset < endOffset; offset += sizeof(Coord2f)) {
        Coord2f uvA, uvB;
        std::memcpy(&uvA, static_cast<const u8*>(a) + offset, sizeof uvA);
        std::memcpy(&uvB, static_cast<const u8*>(b) + offset, sizeof uvB);
        // Negated `<=` rather than `>`, so that a NaN makes the vertices differ.
        if (!(std::abs(uvA.x - uvB.x) <= TOLERANCE && std::abs(uvA.y - uvB.y) <= TOLERANCE)) return false;
    }
    return true;
}

f32 ModelTriangleArea(const Coord3f& a, const Coord3f& b, const Coord3f& c) {
    const Coord3f cross = MathCross(b - a, c - a);
    return MathLength(cross) * 0.5f;
}
