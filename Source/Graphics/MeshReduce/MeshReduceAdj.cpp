#include <bit>
#include <cmath>

#include "Base/Coord.h"
#include "Graphics/MeshReduce.h"

namespace {

constexpr u32 NONE = 0xFFFFFFFF;

// ---- Places ----

// The places of the vertices, in a grid whose cells are a few tolerances wide: few have to be compared.
class CWeldNodes {
public:
    void Start(f32 tolerance, u32 capacity) {
        m_tolerance = tolerance;
        m_gridScale = tolerance > 0 ? 1 / (16 * tolerance) : 1;
        m_keyScale = tolerance > 0 ? 1 / (10 * tolerance) : 1;
        m_nodes.Reserve(capacity, 0);
        m_slots.SetCount(std::bit_ceil(capacity * 2));
        std::fill(m_slots.begin(), m_slots.end(), NONE);
    }

    // Vertices join the place of an earlier one whose coordinates have a sum in the same range or in one of the next
    // two.
    u32 FindOrAdd(const Coord3f& position) {
        const u32 key = static_cast<u32>(static_cast<i32>((position.y + position.x + position.z) * m_keyScale)) - 1;
        u32 found = NONE, foundOffset = 3;
        const i32 minX = ToGrid(position.x - m_tolerance), maxX = ToGrid(position.x + m_tolerance);
        const i32 minY = ToGrid(position.y - m_tolerance), maxY = ToGrid(position.y + m_tolerance);
        const i32 minZ = ToGrid(position.z - m_tolerance), maxZ = ToGrid(position.z + m_tolerance);
        for (i32 x = minX; x <= maxX; ++x)
            for (i32 y = minY; y <= maxY; ++y)
                for (i32 z = minZ; z <= maxZ; ++z)
                    for (u32 i = m_slots.Data()[SlotOf(x, y, z)]; i != NONE; i = m_nodes.Data()[i].next) {
                        const Node& node = m_nodes.Data()[i];
                        const Coord3f way = node.position - position;
                        const u32 offset = node.key - key;
                        if (offset > foundOffset || (offset == foundOffset && i > found)) continue;
                        if (offset == 3 || !(MathDot(way, way) <= m_tolerance * m_tolerance)) continue;
                        found = i;
                        foundOffset = offset;
                    }
        if (found != NONE) return found;
        u32& slot = m_slots[SlotOf(ToGrid(position.x), ToGrid(position.y), ToGrid(position.z))];
        return slot = m_nodes.Add({position, key, slot});
    }
    u32 Count() const { return m_nodes.Count(); }

private:
    struct Node {
        Coord3f position;
        u32 key;
        u32 next;  // in the same slot
    };
    i32 ToGrid(f32 p) const { return static_cast<i32>(std::floor(p * m_gridScale)); }
    u32 SlotOf(i32 x, i32 y, i32 z) const {
        const u32 hash =
            static_cast<u32>(x) * 0x9E3779B1 + static_cast<u32>(y) * 0x85EBCA77 + static_cast<u32>(z) * 0xC2B2AE3D;
        return (hash ^ hash >> 16) & (m_slots.Count() - 1);
    }

    f32 m_tolerance, m_gridScale, m_keyScale;
    TArray<Node> m_nodes;
    TArray<u32> m_slots;
};

// ---- Sides ----

u32 NextCorner(u32 corner) {
    return corner % 3 == 2 ? corner - 2 : corner + 1;
}

// For each corner, as the start of a side, the corner where the same side starts the other way round. Answers whether
// no side occurs twice.
bool FindOpposites(u32 pointCount, const TArray<u32>& corners, TArray<u32>* opposites) {
    struct Side {
        u32 end, corner;
    };
    static TArray<u32> first;  // for each point the place of its first side, and the end
    static TArray<Side> sides;
    first.Truncate(0);
    first.SetCountZeroed(pointCount + 1);
    sides.SetCount(corners.Count());
    for (u32 point : corners)
        ++first.Data()[point];
    for (u32 point = 0, sum = 0; point <= pointCount; ++point)
        first.Data()[point] = sum += first.Data()[point];
    for (u32 triangle = corners.Count(); triangle;) {
        triangle -= 3;
        const u32* const c = corners.Data() + triangle;
        for (u32 i : {2, 1, 0})
            sides.Data()[--first.Data()[c[i]]] = {c[i == 2 ? 0 : i + 1], triangle + i};
    }

    bool isUnique = true;
    static TArray<u32> seenFrom;
    seenFrom.Truncate(0);
    seenFrom.SetCountZeroed(pointCount);
    for (u32 point = 0; point < pointCount; ++point)
        for (u32 i = first.Data()[point]; i < first.Data()[point + 1]; ++i)
            if (std::exchange(seenFrom.Data()[sides.Data()[i].end], point + 1) == point + 1) isUnique = false;

    opposites->SetCount(corners.Count());
    std::fill(opposites->begin(), opposites->end(), NONE);
    for (u32 start = 0; start < pointCount; ++start)
        for (u32 i = first.Data()[start]; i < first.Data()[start + 1]; ++i) {
            const auto [end, corner] = sides.Data()[i];
            if (isUnique && end < start) continue;  // both ways are found from the lower point
            const Side* side = sides.Data() + first.Data()[end];
            const Side* const last = sides.Data() + first.Data()[end + 1];
            while (side != last && side->end != start)
                ++side;
            if (side == last) continue;
            opposites->Data()[corner] = side->corner;
            if (isUnique) opposites->Data()[side->corner] = corner;
        }
    return isUnique;
}

}  // namespace

i32 MeshReduceAdjBuild(u32 vertexSize, u32 vertexCount, const void* vertex, u32 indexCount, const u16* index,
                       f32 tolerance, MeshAdjacency* result) {
    ASSERT(vertexSize >= sizeof(Coord3f));
    ASSERT(indexCount % 3 == 0);
    ASSERT(vertexCount && vertex);
    ASSERT(indexCount && index);
    ASSERT(result);

    static CWeldNodes nodes;
    nodes.Start(tolerance, vertexCount);
    static TArray<u32> nodeOf, newest, next;  // the vertices of each place, newest first
    for (TArray<u32>* array : {&nodeOf, &newest, &next})
        array->Reserve(vertexCount, 0);
    for (u32 i = 0; i < vertexCount; ++i) {
        Coord3f position;
        std::memcpy(&position, static_cast<const u8*>(vertex) + std::size_t{i} * vertexSize, sizeof position);
        const u32 node = nodes.FindOrAdd(position);
        nodeOf.Add(node);
        if (node == newest.Count()) newest.Add(NONE);
        next.Add(std::exchange(newest[node], i));
    }
    result->groups.Truncate(0);
    for (u32 i : newest) {
        if (next[i] == NONE) continue;
        const u32 countPlace = result->groups.Add(0);
        for (; i != NONE; i = next[i])
            result->groups.Add(static_cast<u16>(i));
        result->groups[countPlace] = static_cast<u16>(result->groups.Count() - countPlace - 1);
    }

    static TArray<u32> corners, opposites;
    corners.SetCount(indexCount);
    for (u32 i = 0; i < indexCount; ++i)
        corners[i] = nodeOf[index[i]];
    const bool isUnique = FindOpposites(nodes.Count(), corners, &opposites);
    result->raw.SetCount(indexCount);
    result->welded.SetCount(indexCount);
    for (u32 i = 0; i < indexCount; ++i) {
        const u32 opposite = opposites.Data()[i];
        i32 &raw = result->raw.Data()[i] = -1, &welded = result->welded.Data()[i] = -1;
        if (opposite == NONE) continue;
        welded = static_cast<i32>(opposite / 3);
        if (index[i] == index[NextCorner(opposite)] && index[NextCorner(i)] == index[opposite]) raw = welded;
    }
    if (isUnique) return 0;
    // Among several triangles on one side another one may have the same vertices.
    for (u32 i = 0; i < indexCount; ++i)
        corners[i] = index[i];
    FindOpposites(vertexCount, corners, &opposites);
    for (u32 i = 0; i < indexCount; ++i)
        result->raw[i] = opposites[i] == NONE ? -1 : static_cast<i32>(opposites[i] / 3);
    return 1;
}
