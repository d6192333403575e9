/*
 * Decodes one stored mesh and appends it in expanded form. MdlDecompMesh reads the streams into
 * arrays, checks them, weaves them into vertices, lets ReduceForDistance derive the simpler index
 * lists and only then writes. The streams lie one behind the other without offsets, so the order
 * of the reads is the format itself. As nothing is appended before the last check has passed, a
 * mesh that is refused leaves the output as it was.
 */
#include <algorithm>
#include <cmath>

#include "Graphics/GrFvf.h"
#include "Graphics/MeshReduce.h"
#include "Model/MdlDecompInternal.h"
#include "Model/MdlFvf.h"

// A stored mesh keeps each component of its vertices in a stream of its own, in as few bytes as it needs. Expanded, the
// vertices lie as the renderer takes them, and simpler index lists for what is far away follow the full one.

namespace {

enum EStoredMesh : u32 {
    STORED_MESH_FULL_LIST_1 = 0x2,  // no simpler index list for detail 1, and for detail 2
    STORED_MESH_FULL_LIST_2 = 0x4,
    STORED_MESH_TANGENTS = 0x8,
    STORED_MESH_BITANGENTS = 0x10,
    STORED_MESH_MARKED = 0x20,
};

// Read as raw bytes, so the order and size of the members are those of the file.
struct StoredMesh {
    u32 flags;
    u32 materialIndex;
    u32 indexCount;
    u32 vertexCount;
    u32 texCoordSetCount;
    u32 groupCount;
    u32 transformCount;
    u32 lockedVertexCount;
};
static_assert(sizeof(StoredMesh) == 32);

constexpr u32 MAX_VERTICES = 0x10000;  // that indices can name

// Unit vectors are stored as x and y; the highest bit is the sign of z.
bool ReadVectors(CByteReader& reader, u32 count, TArray<Coord3f>* out) {
    // x has 16 bits and y has 15, both spread over -1 to 1. For example, a = 49151 gives x of
    // about 0.5, and b = 0xBFFF gives y of about 0 with the sign bit set, so z becomes about
    // -0.866.
    constexpr f32 SCALE_X = 2 / 65535.0f, SCALE_Y = 2 / 32767.0f;
    // The bytes are claimed before the array grows, so a count that the data cannot back does not
    // lead to a large allocation.
    CByteReader packed = reader.Part(std::size_t{count} * 4);
    if (!packed.IsOk()) return false;
    out->SetCount(count);
    for (Coord3f& v : *out) {
        const u16 a = packed.Read<u16>(), b = packed.Read<u16>();
        v.x = static_cast<f32>(a * f64{SCALE_X} - 1);
        v.y = static_cast<f32>((b & 0x7FFF) * f64{SCALE_Y} - 1);
        // x and y can both be 1, which makes the sum 2. Without the limit, the root below would be
        // taken of a negative number and give NaN.
        const f32 s = std::min(static_cast<f32>(f64{v.x} * v.x + f64{v.y} * v.y), 1.0f);
        v.z = std::sqrt(1 - s);
        if (b & 0x8000) v.z = -v.z;
    }
    return true;
}

// The whole part of texture coordinates changes seldom: it is stored for runs of them.
struct Run {
    std::span<const u8> lengths;  // u16 each
    std::span<const u8> values;   // i16 each
    u32 run = 0;
    u32 at = 0;

    // Returns the value of the current run and moves one coordinate on; behind the last run it
    // returns 0. Lengths 3, 2 with values 0, 1 give 0, 0, 0, 1, 1 and from then on 0. The words
    // are copied out because the bytes need not be aligned.
    f64 Next() {
        i16 value = 0;
        if (run * 2 >= lengths.size()) return value;
        u16 length;
        std::memcpy(&length, &lengths[run * 2], sizeof length);
        std::memcpy(&value, &values[run * 2], sizeof value);
        if (++at == length) {
            ++run;
            at = 0;
        }
        return value;
    }
};

// Both lists of lengths come before both lists of values, then a pair of fractions for each
// coordinate. `count` covers all sets together, so a run may reach from one set into the next.
bool ReadTexCoords(CByteReader& reader, u32 count, TArray<Coord2f>* out) {
    constexpr f32 SCALE = 1 / 65535.0f;
    const u32 uRunBytes = reader.Read<u16>() * 2u, vRunBytes = reader.Read<u16>() * 2u;
    Run u, v;
    u.lengths = reader.Bytes(uRunBytes);
    v.lengths = reader.Bytes(vRunBytes);
    u.values = reader.Bytes(uRunBytes);
    v.values = reader.Bytes(vRunBytes);
    CByteReader fractions = reader.Part(std::size_t{count} * 4);
    if (!fractions.IsOk()) return false;
    out->SetCount(count);
    for (Coord2f& uv : *out) {
        // The fraction is added upwards from the whole part, also below zero: -1 with 49151 gives
        // about -0.25.
        uv.x = static_cast<f32>(u.Next() + fractions.Read<u16>() * f64{SCALE});
        uv.y = static_cast<f32>(v.Next() + fractions.Read<u16>() * f64{SCALE});
    }
    return true;
}

// The lists of triangles for two distances, each at most as far from the shape as its error says. One that saves too
// little is the list before it.
void ReduceForDistance(u32 fvf, const TArray<u8>& vertices, const TArray<u16>& indices, const TArray<u16>& locked,
                       const f32 (&errors)[2], MdlFileMesh* mesh, TArray<u16> (&reduced)[2]) {
    constexpr u32 MDLEXP_GEOSET_MAX_TRIS = 65535;
    constexpr f32 TOLERANCE = 0.1f, WEIGHT = 100;
    // Depends only on the full mesh, so both reductions share it.
    MeshAdjacency adjacency;
    MeshReduceAdjBuild(GrFvfGetStride(fvf), mesh->vertexCount, vertices.Data(), indices.Count(), indices.Data(),
                       TOLERANCE, &adjacency);
    for (u32 i = 0; i < 2; ++i) {
        // Starts with the count of the list before, which remains if nothing better is found.
        u32 count = mesh->indexCounts[i];
        if (errors[i] > 0) {
            MeshReduceByError(fvf, mesh->vertexCount, vertices.Data(), indices.Count(), indices.Data(), locked.Count(),
                              locked.Data(), adjacency, errors[i], WEIGHT, WEIGHT, &reduced[i]);
            const u32 left = reduced[i].Count();
            // The saving is measured against the full list, also for the second distance. Of 3000
            // indices, 2400 are accepted; 2850 are not, and the count before stays. The upper
            // limit is compared with indices, not triangles, and an empty result is refused.
            if (left && left < MDLEXP_GEOSET_MAX_TRIS && left < 0.9f * indices.Count()) count = left;
        }
        mesh->indexCounts[i + 1] = count;
    }
}

// Appends each byte as a word.
void AppendWidened(std::span<const u8> bytes, TArray<u8>* out) {
    u8* dest = out->Append(static_cast<u32>(bytes.size() * sizeof(u32)));
    // The loop variable widens the byte, so four bytes can be copied from it to a place that need
    // not be aligned.
    for (const u32 byte : bytes) {
        std::memcpy(dest, &byte, sizeof byte);
        dest += sizeof byte;
    }
}

}  // namespace

bool MdlDecompMesh(CByteReader& reader, TArray<u8>* out, bool hasGroups, const f32 (&thresholds)[2]) {
    const auto stored = reader.Read<StoredMesh>();
    const u32 vertexCount = stored.vertexCount;
    // Only whole triangles are accepted. The limit on sets keeps the later writes to
    // `streams.texCoords` within its array and the product with the vertex count small.
    if (!stored.indexCount || stored.indexCount % 3 || !vertexCount || vertexCount > MAX_VERTICES ||
        stored.texCoordSetCount > MODEL_TEXCOORD_SETS)
        return reader.Fail();

    TArray<u16> indices;
    TArray<Coord3f> positions, normals, tangents, bitangents;
    TArray<Coord2f> texCoords;
    TArray<u16> groupVertexCounts;
    reader.ReadArray(&indices, stored.indexCount);
    reader.ReadArray(&positions, vertexCount);
    if (!ReadVectors(reader, vertexCount, &normals)) return false;
    // Tangents and bitangents are in the data only when their flags are set; reading them without
    // the flag would shift all that follows.
    if (stored.flags & STORED_MESH_TANGENTS && !ReadVectors(reader, vertexCount, &tangents)) return false;
    if (stored.flags & STORED_MESH_BITANGENTS && !ReadVectors(reader, vertexCount, &bitangents)) return false;
    if (!ReadTexCoords(reader, vertexCount * stored.texCoordSetCount, &texCoords)) return false;
    reader.ReadArray(&groupVertexCounts, stored.groupCount);
    const std::span<const u8> groups = reader.Bytes(stored.groupCount);
    const std::span<const u8> transforms = reader.Bytes(stored.transformCount);
    TArray<MdlFileLockedVertex> lockedVertices;
    reader.ReadArray(&lockedVertices, stored.lockedVertexCount);
    // Must come before the checks below: the largest index can be looked up only in a list that
    // was really read and is not empty.
    if (!reader.IsOk()) return false;
    // The steps below use the indices to address vertices, so a larger one would reach outside the
    // arrays.
    if (*std::max_element(indices.begin(), indices.end()) >= vertexCount) return reader.Fail();
    if (!std::all_of(positions.begin(), positions.end(), MdlDecompIsPlace)) return reader.Fail();
    TArray<u16> locked;
    // The reduction takes plain vertex numbers, so they are drawn out of the records, while the
    // records themselves are written at the end.
    for (const MdlFileLockedVertex& lockedVertex : lockedVertices)
        if (locked.Add(static_cast<u16>(lockedVertex.vertex)); *locked.Top() >= vertexCount) return reader.Fail();

    const u32 layout =
        ModelVertexLayout(true, stored.flags & STORED_MESH_TANGENTS, stored.flags & STORED_MESH_BITANGENTS, hasGroups,
                          stored.texCoordSetCount, stored.groupCount);
    // Two descriptions of the same vertex: `layout` is what goes into the file, while `fvf` serves
    // here to fill and reduce.
    const u32 fvf = ModelFvfFromLayout(layout), stride = GrFvfGetStride(fvf);
    TArray<u8> vertices;
    vertices.SetCountZeroed(vertexCount * stride);
    ModelVertexStreams streams = {.positions = positions.Data(),
                                  .normals = normals.Data(),
                                  .tangents = tangents.Data(),
                                  .bitangents = bitangents.Data(),
                                  .groupVertexCounts = groupVertexCounts.Span()};
    // Coordinates are stored set after set: with 500 vertices, set 1 begins at element 500.
    for (u32 set = 0; set < stored.texCoordSetCount; ++set)
        streams.texCoords[set] = texCoords.Data() + set * vertexCount;
    ModelFvfFill(vertices.Data(), fvf, stride, vertexCount, streams);

    // All three counts start as the full list, which is what remains if nothing is reduced.
    MdlFileMesh mesh = {.materialIndex = static_cast<u16>(stored.materialIndex),
                        .isHiddenFar = static_cast<bool>(stored.flags & STORED_MESH_MARKED),
                        .indexCounts = {stored.indexCount, stored.indexCount, stored.indexCount},
                        .vertexCount = vertexCount,
                        .fvf = layout,
                        .groupCount = stored.groupCount,
                        .transformCount = stored.transformCount,
                        .lockedVertexCount = stored.lockedVertexCount};
    // An error of 0 turns off the reduction for that distance.
    const f32 errors[] = {stored.flags & STORED_MESH_FULL_LIST_1 ? 0 : thresholds[0],
                          stored.flags & STORED_MESH_FULL_LIST_2 ? 0 : thresholds[1]};
    // A mesh with all 65536 vertices is valid, but keeps its full list at both distances.
    TArray<u16> reduced[2];
    // The reduction counts the vertices of a place with 16 bits.
    if ((errors[0] > 0 || errors[1] > 0) && vertexCount < MAX_VERTICES)
        ReduceForDistance(fvf, vertices, indices, locked, errors, &mesh, reduced);

    CByteWriter writer(*out);
    writer.Write(mesh);
    writer.WriteArray<u16>(indices.Span());
    // Equal counts mean that the list before is used again, so it is not written twice. Counts of
    // 3000, 2400 and 2400 leave two lists in the output: the full one and the first reduced one.
    for (u32 i = 0; i < 2; ++i)
        if (mesh.indexCounts[i + 1] != mesh.indexCounts[i]) writer.WriteArray<u16>(reduced[i].Span());
    writer.WriteBytes(vertices.Span());
    // These go straight to `out`, between two calls of the writer that fills the same array, so
    // the order of these lines is the order of the data.
    AppendWidened(groups, out);
    AppendWidened(transforms, out);
    writer.WriteArray<MdlFileLockedVertex>(lockedVertices.Span());
    return true;
}
