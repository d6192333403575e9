/*
 * Turns each stored cloth into its expanded record: reads and checks it, makes the simpler mesh,
 * lists the edges of both meshes and appends everything to the output. MdlDecompCloth drives these
 * steps on one Cloth object for each record. The order matters, because making the simpler mesh
 * renumbers the vertices, and soft locks, edges and header counts must be taken from the new
 * numbers. A simpler mesh that fails MdlClothValidate is dropped, while the cloth itself is kept.
 */
#include <algorithm>
#include <limits>
#include <unordered_set>

#include "Base/Log.h"
#include "Graphics/GrFvf.h"
#include "Graphics/MeshReduce.h"
#include "Model/MdlDecompInternal.h"
#include "Model/MdlFvf.h"

// Cloths are stored as plain meshes, the vertices that hang from the model first. Here they get what the simulation
// needs: edges with their lengths at rest, and for what is far away a simpler mesh. That one uses the first vertices
// only; each of the others lies in one of its triangles.

namespace {

// Used for adjacency alone: triangles can be neighbours across a seam where they have separate
// vertices at one place.
constexpr f32 TOLERANCE = 0.1f;  // vertices as near as that are at one place

struct ClothWeight {
    u16 vertex;
    u8 weight;
};

struct Edges {
    // Two vertices for each rest length, the lower first: edge i joins pairs[2 * i] and pairs[2 *
    // i + 1].
    TArray<u16> pairs;
    TArray<f32> restLengths;
};

struct Cloth {
    MdlFileCloth header = {};
    // These are views of the stored bytes, passed on unchanged, so those bytes must remain until
    // Write is done.
    std::span<const u8> groupSizes, transforms, constraints;
    // One word for each locked vertex, or for each vertex when MODEL_CLOTH_LOCK_ALL is set.
    TArray<u32> lockWords;
    TArray<u8> vertices;
    TArray<u16> indices;
    TArray<ClothWeight> weights;

    // What the expansion adds.
    TArray<f32> softLocks;  // for each vertex that isn't locked, or none
    Edges edges, reducedEdges;
    TArray<u16> reducedIndices;
    // Entry k belongs to vertex firstSoftVertex + k and goes with three entries of
    // barycentricVertIndex, the corners it weighs.
    TArray<Coord3f> barycentric;
    TArray<u16> barycentricVertIndex;

    bool Read(CByteReader& reader);
    void Reduce(const MeshAdjacency& adjacency);
    void Reorder();
    void PlaceSoftVertices();
    void AddEdges();
    void Write(CByteWriter writer) const;

    u32 VertexSize() const { return GrFvfGetStride(Fvf()); }
    u32 Fvf() const { return GR_FVF_POSITION | GR_FVF_TEXCOORDS(header.texCoordSets); }
    Coord3f GetPosition(u32 vertex) const {
        Coord3f position;
        // The position stands first in a vertex. It is copied out because a byte array promises no
        // alignment for floats.
        std::memcpy(&position, vertices.Data() + vertex * VertexSize(), sizeof position);
        return position;
    }
    MeshAdjacency GetAdjacency(const TArray<u16>& of) const {
        MeshAdjacency adjacency;
        MeshReduceAdjBuild(VertexSize(), header.vertexCount, vertices.Data(), of.Count(), of.Data(), TOLERANCE,
                           &adjacency);
        return adjacency;
    }
    // Sets the flag and empties the arrays together, so that the counts taken later are zero and
    // Write adds nothing for this level. The edges of the full mesh stay.
    void DropReducedLevel() {
        header.clothFlags |= MODEL_CLOTH_NO_REDUCED_LEVEL;
        reducedIndices.Clear();
        barycentric.Clear();
        barycentricVertIndex.Clear();
        reducedEdges = {};
    }
};

bool Cloth::Read(CByteReader& reader) {
    // The stored fields are packed and in an order of their own, so they are read one by one and
    // not as a whole MdlFileCloth.
    header.groupCount = reader.Read<u32>();
    header.transformCount = reader.Read<u32>();
    header.materialIndex = reader.Read<u32>();
    header.clothFlags = reader.Read<u8>();
    header.mass = reader.Read<f32>();
    header.rigidness = reader.Read<u8>();
    header.bending = reader.Read<u8>();
    header.texCoordSets = reader.Read<u8>();
    header.vertexCount = reader.Read<u16>();
    header.indexCount = reader.Read<u32>();
    header.lockCount = reader.Read<u16>();
    header.constraintCount = reader.Read<u8>();
    const u32 weightCount = reader.Read<u16>();
    // This comes before the arrays because their sizes follow from these numbers; the vertex size,
    // for one, depends on texCoordSets. A nonzero indexCount also keeps the search for the largest
    // index below from running on an empty array.
    if (!header.vertexCount || header.lockCount > header.vertexCount || !header.indexCount || header.indexCount % 3 ||
        header.texCoordSets > MODEL_TEXCOORD_SETS)
        return reader.Fail();

    groupSizes = reader.Bytes(std::size_t{header.groupCount} * sizeof(u32));
    transforms = reader.Bytes(std::size_t{header.transformCount} * sizeof(u32));
    reader.ReadArray(&lockWords, header.clothFlags & MODEL_CLOTH_LOCK_ALL ? header.vertexCount : header.lockCount);
    reader.ReadArray(&vertices, header.vertexCount * VertexSize());
    reader.ReadArray(&indices, header.indexCount);
    constraints = reader.Bytes(header.constraintCount * sizeof(MdlFileClothConstraint));
    for (u32 i = 0; i < weightCount; ++i) {
        const u16 vertex = reader.Read<u16>();
        weights.Add({vertex, reader.Read<u8>()});
    }
    // The arrays can be looked into only when all reads went well.
    if (!reader.IsOk()) return false;
    if (*std::max_element(indices.begin(), indices.end()) >= header.vertexCount) return reader.Fail();
    // Weights are for unlocked vertices only. MdlDecompCloth subtracts lockCount from the vertex
    // to get an index, which would wrap for a locked one.
    for (const ClothWeight& entry : weights)
        if (entry.vertex < header.lockCount || entry.vertex >= header.vertexCount) return reader.Fail();
    for (u32 i = 0; i < header.vertexCount; ++i)
        if (!MdlDecompIsPlace(GetPosition(i))) return reader.Fail();
    return true;
}

// Makes the simpler mesh, with the locked vertices given to the reduction as such. `adjacency`
// must belong to the indices as they are before Reorder.
void Cloth::Reduce(const MeshAdjacency& adjacency) {
    constexpr f32 WEIGHT = 100;
    TArray<u16> locked;
    for (u32 i = 0; i < header.lockCount; ++i)
        locked.Add(static_cast<u16>(i));
    // Six indices are two triangles, so the wanted count is half of what there is: 600 indices
    // make 200 triangles, and 600 / 6 = 100.
    MeshReduceByFaceCount(Fvf(), header.vertexCount, vertices.Data(), indices.Count(), indices.Data(), header.lockCount,
                          locked.Data(), adjacency, indices.Count() / 6, WEIGHT, WEIGHT, &reducedIndices);
    Reorder();
    // After Reorder the vertices of the simpler mesh have the lowest numbers behind the locked
    // ones, so its largest index marks the border. With 4 locked vertices and two others in use,
    // those are 4 and 5, and the first soft vertex is 6.
    if (!reducedIndices.IsEmpty())
        header.firstSoftVertex = static_cast<u16>(*std::max_element(reducedIndices.begin(), reducedIndices.end()) + 1);
    PlaceSoftVertices();
}

// The locked vertices stay the first ones, those of the simpler mesh follow.
void Cloth::Reorder() {
    constexpr u32 NONE = 0xFFFFFFFF;
    TArray<u32> newPlace;
    newPlace.SetCount(header.vertexCount);
    std::fill(newPlace.begin(), newPlace.end(), NONE);
    u32 placed = 0;
    // A vertex keeps the first place it gets, so the order of the loops below decides the layout
    // and repeated indices do no harm.
    const auto place = [&](u32 vertex) {
        if (newPlace[vertex] == NONE) newPlace[vertex] = placed++;
    };
    for (u32 i = 0; i < header.lockCount; ++i)
        place(i);
    for (u16 vertex : reducedIndices)
        place(vertex);
    for (u16 vertex : indices)
        place(vertex);
    for (u32 i = 0; i < header.vertexCount; ++i)  // what no triangle uses
        place(i);

    const u32 size = VertexSize();
    // A copy is needed, since writing to the new places would overwrite vertices that haven't been
    // moved yet.
    TArray<u8> oldVertices;
    oldVertices.Assign(vertices.Span());
    for (u32 i = 0; i < header.vertexCount; ++i)
        std::memcpy(vertices.Data() + newPlace[i] * size, oldVertices.Data() + i * size, size);
    TArray<u32> oldLockWords;
    oldLockWords.Assign(lockWords.Span());
    // With words for the locked vertices only, nothing moves, as those keep their numbers. With a
    // word for each vertex, the words follow their vertices.
    for (u32 i = 0; i < oldLockWords.Count(); ++i)
        lockWords[newPlace[i]] = oldLockWords[i];
    for (TArray<u16>* list : {&indices, &reducedIndices})
        for (u16& vertex : *list)
            vertex = static_cast<u16>(newPlace[vertex]);
    // The locked vertices have taken the places below lockCount, so an entry can't land there and
    // the range checked in Read still holds.
    for (ClothWeight& entry : weights)
        entry.vertex = static_cast<u16>(newPlace[entry.vertex]);
}

// Finds for each vertex that the simpler mesh lacks the triangle in which it lies best.
void Cloth::PlaceSoftVertices() {
    for (u32 vertex = header.firstSoftVertex; vertex < header.vertexCount; ++vertex) {
        const Coord3f p = GetPosition(vertex);
        Coord3f best = {};
        const u16 none[3] = {};
        const u16* bestCorners = none;
        f32 bestError = std::numeric_limits<f32>::infinity();
        for (u32 i = 0; i < reducedIndices.Count(); i += 3) {
            const u16* corners = reducedIndices.Data() + i;
            const Coord3f a = GetPosition(corners[0]), b = GetPosition(corners[1]), c = GetPosition(corners[2]);
            // Each corner is weighed by the area of the triangle opposite to it. For a = (0, 0), b
            // = (1, 0), c = (0, 1) and p = (0.25, 0.25) the areas are 0.25, 0.125 and 0.125, the
            // weights 0.5, 0.25 and 0.25, and these give p again with error 0. For p = (1, 1) all
            // weights are 1/3, which gives (1/3, 1/3) and an error of 8/9.
            const f32 areaA = ModelTriangleArea(p, b, c), areaB = ModelTriangleArea(p, c, a);
            const f32 areaC = ModelTriangleArea(p, a, b), total = areaC + (areaA + areaB);
            const Coord3f weight = {areaA / total, areaB / total, areaC / total};
            const Coord3f way = b * weight.y + a * weight.x + c * weight.z - p;
            const f32 error = MathDot(way, way);
            // Written this way round, the test also passes over NaN, which comes from 0 / 0 when a
            // triangle has no area and p lies on it. Among equals the first triangle stays.
            if (!(error < bestError)) continue;
            bestError = error;
            best = weight;
            bestCorners = corners;
        }
        // One entry is added even when no triangle was fit, as the entries are found by counting
        // from firstSoftVertex.
        barycentric.Add(best);
        barycentricVertIndex.Append(bestCorners, 3);
    }
}

// Runs after Reduce, as the pairs hold final vertex numbers. The adjacency is built anew for each
// mesh, because its entries follow the triangles of that mesh.
void Cloth::AddEdges() {
    const auto add = [this](const TArray<u16>& of, Edges* to) {
        MdlDecompClothEdges(VertexSize(), vertices.Data(), of.Span(), header.lockCount, GetAdjacency(of),
                            header.bending, &to->pairs, &to->restLengths);
    };
    add(indices, &edges);
    if (header.clothFlags & MODEL_CLOTH_NO_REDUCED_LEVEL) return;
    if (reducedIndices.IsEmpty()) return DropReducedLevel();
    add(reducedIndices, &reducedEdges);
    // The simpler mesh uses no vertex from firstSoftVertex on, so this is its vertex count, and
    // its indices fit the arrays in MdlClothValidate.
    if (!MdlClothValidate(header.firstSoftVertex, reducedIndices.Span(), header.lockCount)) DropReducedLevel();
}

// The order of the writes is the layout of the record. The header goes first, so its counts must
// be set before the call.
void Cloth::Write(CByteWriter writer) const {
    writer.Write(header);
    writer.WriteBytes(groupSizes);
    writer.WriteBytes(transforms);
    writer.WriteArray(lockWords.Span());
    writer.WriteBytes(vertices.Span());
    writer.WriteArray(indices.Span());
    writer.WriteBytes(constraints);
    writer.WriteArray(softLocks.Span());
    for (const Edges* list : {&edges, &reducedEdges}) {
        writer.WriteArray(list->pairs.Span());
        writer.WriteArray(list->restLengths.Span());
    }
    writer.WriteArray(reducedIndices.Span());
    writer.WriteArray(barycentric.Span());
    writer.WriteArray(barycentricVertIndex.Span());
}

}  // namespace

bool MdlDecompCloth(CByteReader& reader, u32 count, TArray<u8>* out) {
    for (u32 i = 0; i < count; ++i) {
        Cloth cloth;
        MdlFileCloth& header = cloth.header;
        if (!cloth.Read(reader)) return false;
        // When every vertex is locked, nothing is left to simplify.
        if (header.lockCount == header.vertexCount) header.clothFlags |= MODEL_CLOTH_NO_REDUCED_LEVEL;
        if (!(header.clothFlags & MODEL_CLOTH_NO_REDUCED_LEVEL)) cloth.Reduce(cloth.GetAdjacency(cloth.indices));
        // This waits for Reduce, which renumbers the weights. With 10 locked vertices, a weight of
        // 51 on vertex 12 gives softLocks[2] = 0.2; unlocked vertices without an entry get 0.
        if (!cloth.weights.IsEmpty()) cloth.softLocks.SetCountZeroed(header.vertexCount - header.lockCount);
        for (const ClothWeight& entry : cloth.weights)
            cloth.softLocks[entry.vertex - header.lockCount] = static_cast<f32>(entry.weight / 255.0);
        cloth.AddEdges();
        const u32 edgeCounts[] = {cloth.edges.restLengths.Count(), cloth.reducedEdges.restLengths.Count()};
        // The header has 16 bits for each count, so a cloth with more edges fails instead of being
        // cut. Cloths written before it are still in `out`.
        if (edgeCounts[0] > 0xFFFF || edgeCounts[1] > 0xFFFF) return reader.Fail();
        header.softLockCount = static_cast<u16>(cloth.softLocks.Count());
        header.edgeCounts[0] = static_cast<u16>(edgeCounts[0]);
        header.edgeCounts[1] = static_cast<u16>(edgeCounts[1]);
        header.reducedIndexCount = cloth.reducedIndices.Count();
        cloth.Write(CByteWriter(*out));
    }
    return true;
}

void MdlDecompClothEdges(u32 vertexSize, const u8* vertices, std::span<const u16> indices, u32 lockCount,
                         const MeshAdjacency& adjacency, bool bends, TArray<u16>* pairs, TArray<f32>* restLengths) {
    constexpr f32 MIN_REST_LENGTH = 0.001f;
    std::unordered_set<u32> found;
    const auto getPosition = [&](u32 vertex) {
        Coord3f position;
        std::memcpy(&position, vertices + std::size_t{vertex} * vertexSize, sizeof position);
        return position;
    };
    const auto add = [&](u16 a, u16 b) {
        const u16 low = std::min(a, b), high = std::max(a, b);
        // An edge between two locked vertices is left out. The set takes each pair once, however
        // many triangles share it: 7 and 3 in either order give the key 0x00070003.
        if (high < lockCount || !found.insert(u32{high} << 16 | low).second) return;
        const Coord3f way = getPosition(high) - getPosition(low);
        const f32 restLength = MathLength(way);
        // Drops edges of almost no length and, by the negated test, those whose length is NaN.
        if (!(restLength > MIN_REST_LENGTH)) return;
        pairs->Add(low);
        pairs->Add(high);
        restLengths->Add(restLength);
    };
    for (u32 first = 0; first < indices.size(); first += 3) {
        const u16* const corner = &indices[first];
        for (u32 side = 0; side < 3; ++side)
            add(corner[side], corner[(side + 1) % 3]);
        if (!bends) continue;
        // To resist bending, the corners that face each other across a shared side are joined as
        // well. For triangles (0, 1, 2) and (2, 1, 3) the shared side is 1 to 2, and the added
        // pair is 0 and 3.
        for (u32 side = 0; side < 3; ++side) {
            const i32 neighbor = adjacency.raw[first + side];
            if (neighbor < 0) continue;
            const u16 start = corner[side], end = corner[(side + 1) % 3], own = corner[(side + 2) % 3];
            const std::span<const u16> others = indices.subspan(static_cast<u32>(neighbor) * 3, 3);
            const auto other =
                std::find_if(others.begin(), others.end(), [&](u16 v) { return v != start && v != end; });
            if (other != others.end() && *other != own) add(own, *other);
        }
    }
}

// Tells whether each locked vertex is used and each triangle hangs, over shared vertices, from a
// locked one. Every index must be below vertexCount, which isn't checked here. Without locked
// vertices the answer is false.
bool MdlClothValidate(u32 vertexCount, std::span<const u16> indices, u32 lockCount) {
    if (indices.empty() || indices.size() % 3 || !lockCount || lockCount > vertexCount) return false;

    // Vertices that hang together have one root in the end, which tells whether one of them is locked.
    TArray<u32> parent;
    TArray<bool> isUsed, isHeld;
    isUsed.SetCountZeroed(vertexCount);
    isHeld.SetCountZeroed(vertexCount);
    for (u32 i = 0; i < vertexCount; ++i)
        parent.Add(i);
    const auto findRoot = [&parent](u32 vertex) {
        // Each step also links the vertex to its grandparent, which keeps later searches short.
        while (parent[vertex] != vertex)
            vertex = parent[vertex] = parent[parent[vertex]];
        return vertex;
    };
    for (u32 i = 0; i < indices.size(); ++i) {
        isUsed[indices[i]] = true;
        // Joins each corner with the first one of its triangle: index 7 goes with index 6, as 7 -
        // 7 % 3 = 6.
        parent[findRoot(indices[i])] = findRoot(indices[i - i % 3]);
    }
    // Roots are marked only after all triangles are joined, since a root can still change until
    // then.
    for (u32 i = 0; i < lockCount; ++i) {
        if (!isUsed[i]) return false;
        isHeld[findRoot(i)] = true;
    }
    for (u32 i = 0; i < indices.size(); i += 3) {
        // One corner is enough, because all three have the same root.
        if (isHeld[findRoot(indices[i])]) continue;
        LogMsg(LOG_ERROR, "Cloth edge (%u, %u) is not connected to a locked vertex.",
               std::min(indices[i], indices[i + 1]), std::max(indices[i], indices[i + 1]));
        return false;
    }
    return true;
}
