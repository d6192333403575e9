#include <bit>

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
        const auto search = [&](u32 slot) {
            for (u32 i = m_slots.Data()[slot]; i != NONE; i = m_nodes.Data()[i].next) {
                const Node& node = m_nodes.Data()[i];
                const Coord3f way = node.position - position;
                const u32 offset = node.key - key;
                if (offset > foundOffset || (offset == foundOffset && i > found)) continue;
                if (offset == 3 || !(MathDot(way, way) <= m_tolerance * m_tolerance)) continue;
                found = i;
                foundOffset = offset;
            }
        };
        const Cell cell = ToCell(position, 0), first = ToCell(position, -m_tolerance),
                   last = ToCell(position, m_tolerance);
        const u32 slot = SlotOf(cell[0], cell[1], cell[2]);
        const Cell isWide = first != last;
        if (isWide[0] | isWide[1] | isWide[2]) {  // near the edge of its cell
            for (i32 x = first[0]; x <= last[0]; ++x)
                for (i32 y = first[1]; y <= last[1]; ++y)
                    for (i32 z = first[2]; z <= last[2]; ++z)
                        search(SlotOf(x, y, z));
        } else {
            search(slot);
        }
        if (found != NONE) return found;
        u32& start = m_slots.Data()[slot];
        return start = m_nodes.Add({position, key, start});
    }
    u32 Count() const { return m_nodes.Count(); }

private:
    struct Node {
        Coord3f position;
        u32 key;
        u32 next;  // in the same slot
    };
    using Cell [[gnu::vector_size(16)]] = i32;
    using F32x4 [[gnu::vector_size(16)]] = f32;
    Cell ToCell(const Coord3f& p, f32 offset) const {
        const F32x4 place = (F32x4{p.x, p.y, p.z} + offset) * m_gridScale;
        const Cell towardsZero = __builtin_convertvector(place, Cell);
        return towardsZero + (__builtin_convertvector(towardsZero, F32x4) > place);  // a true comparison is -1
    }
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

// A corner is its triangle's number times 4 and 0, 1 or 2, and the start of a side. -1 is none, and its triangle, too.
constexpr u32 NEXT[] = {1, 2, 0};
i32 TriangleOf(i32 corner) {
    return corner >> 2;
}

// For each corner of the triangles, the one where the same side starts the other way round. Vertices with the same
// `pointOf` count as one. Answers whether no side occurs twice.
bool FindOpposites(std::span<const u16> index, u32 pointCount, const u32* pointOf, TArray<i32>* opposites) {
    static TArray<u32> first;          // for each point the place of its first side, and the end
    static TArray<u32> ends, corners;  // of the sides, point by point
    const u32 indexCount = static_cast<u32>(index.size());
    first.Truncate(0);
    first.SetCountZeroed(pointCount + 1);
    ends.SetCount(indexCount);
    corners.SetCount(indexCount);
    for (const u16 vertex : index)
        ++first.Data()[pointOf[vertex]];
    for (u32 point = 0, sum = 0; point <= pointCount; ++point)
        first.Data()[point] = sum += first.Data()[point];
    const auto add = [&](u32 start, u32 end, u32 corner) {
        const u32 place = --first.Data()[start];
        ends.Data()[place] = end;
        corners.Data()[place] = corner;
    };
    for (u32 i = indexCount, corner = indexCount / 3 * 4; i;) {
        i -= 3, corner -= 4;
        const u32 a = pointOf[index[i]], b = pointOf[index[i + 1]], c = pointOf[index[i + 2]];
        add(c, a, corner + 2);
        add(b, c, corner + 1);
        add(a, b, corner);
    }

    bool isUnique = true;
    static TArray<u32> seenFrom;
    seenFrom.Truncate(0);
    seenFrom.SetCountZeroed(pointCount);
    for (u32 point = 0; point < pointCount; ++point)
        for (u32 i = first.Data()[point]; i < first.Data()[point + 1]; ++i)
            isUnique &= std::exchange(seenFrom.Data()[ends.Data()[i]], point + 1) != point + 1;

    opposites->SetCount(indexCount);
    std::fill(opposites->begin(), opposites->end(), -1);
    const auto connect = [&](u32 side, u32 other) {
        const u32 corner = corners.Data()[side];
        opposites->Data()[corner - corner / 4] = static_cast<i32>(corners.Data()[other]);
    };
    for (u32 start = 0; start < pointCount; ++start)
        for (u32 side = first.Data()[start]; side < first.Data()[start + 1]; ++side) {
            const u32 end = ends.Data()[side];
            if (isUnique && end < start) continue;  // both ways are found from the lower point
            u32 other = first.Data()[end];
            const u32 last = first.Data()[end + 1];
            while (other != last && ends.Data()[other] != start)
                ++other;
            if (other == last) continue;
            connect(side, other);
            if (isUnique) connect(other, side);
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

    const bool isUnique = FindOpposites({index, indexCount}, nodes.Count(), nodeOf.Data(), &result->welded);
    result->raw.SetCount(indexCount);
    static TArray<u8> isShared;  // for each vertex: its place has others
    isShared.Truncate(0);
    isShared.SetCountZeroed(vertexCount);
    for (u32 i = 0; i < result->groups.Count(); i += result->groups[i] + 1)
        for (u32 member = 1; member <= result->groups[i]; ++member)
            isShared[result->groups[i + member]] = true;
    for (u32 i = 0; i < indexCount; i += 3) {
        i32 *const welded = result->welded.Data() + i, *const raw = result->raw.Data() + i;
        const i32 corners[] = {welded[0], welded[1], welded[2]};
        const i32 found[] = {TriangleOf(corners[0]), TriangleOf(corners[1]), TriangleOf(corners[2])};
        std::copy_n(found, 3, welded);
        std::copy_n(found, 3, raw);
        const u16* const own = index + i;
        if (!(isShared.Data()[own[0]] | isShared.Data()[own[1]] | isShared.Data()[own[2]])) continue;
        for (u32 side = 0; side < 3; ++side) {
            if (found[side] < 0) continue;
            const u16* const other = index + found[side] * 3;
            const u32 start = corners[side] % 4;
            if (own[side] != other[NEXT[start]] || own[NEXT[side]] != other[start]) raw[side] = -1;
        }
    }
    if (isUnique) return 0;
    // Among several triangles on one side another one may have the same vertices.
    for (u32 i = 0; i < vertexCount; ++i)
        nodeOf[i] = i;
    FindOpposites({index, indexCount}, vertexCount, nodeOf.Data(), &result->raw);
    for (i32& opposite : result->raw)
        opposite = TriangleOf(opposite);
    return 1;
}
