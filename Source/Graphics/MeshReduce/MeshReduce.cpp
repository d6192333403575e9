#include "Graphics/MeshReduce.h"

#include <algorithm>
#include <bit>
#include <vector>

#include "Base/Math.h"
#include "Graphics/GrFvf.h"

// Edge after edge is taken away: one end moves onto the other. Vertices at the same place, a node, move together. Each
// node knows the planes of all triangles that it has taken in, so that a move costs as much as it leads away from them.
// All costs are squares.

namespace {

constexpr u32 NONE = 0xFFFFFFFF;
constexpr u32 NEXT[] = {1, 2, 0};  // corner of a triangle
constexpr f32 MIN_AREA = 0.001f;
constexpr f32 MIN_WEIGHT = 1e-30f;  // so that triangles without an area cost nothing

using F32x4 [[gnu::vector_size(16)]] = f32;

F32x4 ToVector(const Coord3f& v) {
    return F32x4{v.x, v.y, v.z, 0};
}
F32x4 Next(const F32x4& v) {  // y, z, x
    return __builtin_shufflevector(v, v, 1, 2, 0, 3);
}
F32x4 Cross(const F32x4& a, const F32x4& b) {
    return Next(a * Next(b) - Next(a) * b);
}
F32x4 Last(const F32x4& v) {  // z, x, y
    return __builtin_shufflevector(v, v, 2, 0, 1, 3);
}
f32 Sum(const F32x4& v) {
    return (v[0] + v[2]) + (v[1] + v[3]);
}
f32 Dot(const F32x4& a, const F32x4& b) {
    return Sum(a * b);
}

// The squared distances from planes, each with a weight, summed up as a function of the way from the node.
struct Quadric {
    F32x4 squares = {};   // of xx, yy, zz, 1
    F32x4 products = {};  // of xy, yz, zx
    F32x4 linear = {};    // of x, y, z
    f32 weight = MIN_WEIGHT;

    // Of a plane through the node.
    void AddPlane(const F32x4& normal, f32 scale) {
        const F32x4 scaled = normal * scale;
        squares += normal * scaled;
        products += Next(normal) * scaled * 2;
    }
    f32 Evaluate(const F32x4& way) const {
        return Sum(squares * (way * way + F32x4{0, 0, 0, 1}) + products * way * Next(way) + linear * way);
    }
    void Add(const Quadric& other, const F32x4& way) {  // from the other node to this one
        squares += other.squares;
        squares[3] += other.Evaluate(way) - other.squares[3];
        products += other.products;
        linear +=
            other.linear + other.squares * way * 2 + other.products * Next(way) + Last(other.products) * Last(way);
        weight += other.weight;
    }
};

// The same for texture coordinates.
struct UvQuadric {
    f32 weight = MIN_WEIGHT;
    Coord2f linear;
    f32 constant = 0;

    void Add(const UvQuadric& other) {
        weight += other.weight;
        linear = linear + other.linear;
        constant += other.constant;
    }
    f32 Evaluate(const Coord2f& uv) const { return weight * MathDot(uv, uv) - 2 * MathDot(uv, linear) + constant; }
};

// What is known about the cheapest move of a node.
enum EChoice : u8 {
    CHOICE_OPEN,       // there is none cheaper, and maybe none as cheap
    CHOICE_UNCHECKED,  // it costs more should triangles turn over
    CHOICE_MADE,
};

struct Node {
    Quadric quadric;
    f32 scale = 0;  // 1 / (2 x the quadric's weight)
    UvQuadric uvQuadric;
    bool isLocked = false, isGone = false;
    bool isEdge = false;  // of the surface or of its texture
    EChoice choice = CHOICE_OPEN;
    u16 to = 0;
    f32 cost = INFINITY;
    u32 firstTriangle = 0, triangleCount = 0, triangleRoom = 0;  // in m_around
    u32 group = 0;                                               // in the adjacency's groups; 0: one vertex alone
};

struct Triangle {
    u16 node[3];
    u16 vertex[3];
    bool IsGone() const { return node[0] == node[1]; }
    u32 CornerOf(u32 n) const { return node[0] == n ? 0 : node[1] == n ? 1 : node[2] == n ? 2 : NONE; }
};

// Nodes by their cost, the cheapest first; those whose costs differ by less than a few percent as they come.
class CCostQueue {
public:
    struct Entry {
        f32 cost;
        u32 node;
        u32 next;
    };
    void Clear() {
        m_entries.Truncate(0);
        std::fill(std::begin(m_first), std::end(m_first), NONE);
        m_slot = SLOTS;
    }
    void Push(f32 cost, u32 node) {
        const u32 slot = std::bit_cast<u32>(cost) >> SHIFT;
        const u32 entry = m_entries.Add({cost, node, NONE});
        (m_first[slot] == NONE ? m_first[slot] : m_entries.Data()[m_last[slot]].next) = entry;
        m_last[slot] = entry;
        m_slot = std::min(m_slot, slot);
    }
    const Entry* Pop() {
        while (m_slot < SLOTS && m_first[m_slot] == NONE)
            ++m_slot;
        if (m_slot == SLOTS) return nullptr;
        const Entry* entry = &m_entries.Data()[m_first[m_slot]];
        m_first[m_slot] = entry->next;
        return entry;
    }

private:
    static constexpr u32 SHIFT = 19, SLOTS = 1 << (31 - SHIFT);
    TArray<Entry> m_entries;
    u32 m_first[SLOTS], m_last[SLOTS];
    u32 m_slot;
};

class CMeshReduce {
public:
    void Build(u32 fvf, u32 vertexCount, const void* vertices, u32 indexCount, const u16* indices,
               const MeshAdjacency& adjacency, f32 boundaryWeight, f32 seamWeight);
    void Lock(std::span<const u16> vertices) {
        for (u16 vertex : vertices)
            m_nodes[m_nodeOf[vertex]].isLocked = true;
    }
    void Reduce(f32 maximumCost, u32 maximumMoves);
    void Write(TArray<u16>* output) const;

private:
    struct Neighbor {
        u16 node;
        bool isCertain;
        f32 cost;
    };
    struct VertexMove {
        u16 from, to;
    };

    u32* Around(const Node& node) { return m_around.Data() + node.firstTriangle; }
    f32 GetCost(const Node& from, const F32x4& position, u32 to, u32 toVertex) const;
    void FindNeighbors(u32 node);
    void FindBest(u32 node);
    void Queue(u32 node);
    void Choose(u32 node);
    void FindVertexMoves(u32 from, u32 to);
    u16 GetDestination(u16 vertex, u32 to);
    bool KeepsShape(u32 from, u32 to);
    void ReplaceNeighbor(u32 node, u32 old, u32 now, u32 vertex);
    void Move(u32 from, u32 to);

    std::span<const u16> m_groups;  // of the adjacency
    TArray<Coord2f> m_uvs;          // of each vertex; empty: none
    TArray<f32> m_areas;            // around each vertex that has them
    TArray<u16> m_nodeOf;           // each vertex
    TArray<F32x4> m_positions;      // of each node
    std::vector<Node> m_nodes;
    TArray<Triangle> m_triangles;
    TArray<u32> m_around;              // the triangles around each node
    CCostQueue m_queue;                // old costs stay until they come up
    TArray<Neighbor> m_neighbors;      // of the node at hand
    TArray<u32> m_neighborPlace;       // of each node in there, if it is there
    TArray<VertexMove> m_vertexMoves;  // of the move at hand
};

void CMeshReduce::Build(u32 fvf, u32 vertexCount, const void* vertices, u32 indexCount, const u16* indices,
                        const MeshAdjacency& adjacency, f32 boundaryWeight, f32 seamWeight) {
    ASSERT(vertexCount <= 0x10000);
    ASSERT(adjacency.raw.Count() == indexCount && adjacency.welded.Count() == indexCount);
    m_groups = adjacency.groups.Span();
    m_nodes.assign(vertexCount, {});
    m_queue.Clear();
    const u32 stride = GrFvfGetStride(fvf), uvOffset = GrFvfGetStride(fvf & ~GR_FVF_TEXCOORD_MASK);
    m_uvs.SetCount(fvf & GR_FVF_TEXCOORDS(1) ? vertexCount : 0);
    m_positions.SetCount(vertexCount);
    m_nodeOf.SetCount(vertexCount);
    m_neighborPlace.SetCountZeroed(vertexCount);
    for (u32 i = 0; i < vertexCount; ++i) {
        const u8* vertex = static_cast<const u8*>(vertices) + std::size_t{i} * stride;
        Coord3f position;
        std::memcpy(&position, vertex, sizeof position);
        m_positions[i] = ToVector(position);
        if (m_uvs.Count()) std::memcpy(&m_uvs[i], vertex + uvOffset, sizeof(Coord2f));
        m_nodeOf[i] = static_cast<u16>(i);
    }
    for (u32 i = 0; i < adjacency.groups.Count(); i += adjacency.groups[i] + 1) {
        const u16 node = adjacency.groups[i + 1];
        for (u32 j = 1; j <= adjacency.groups[i]; ++j) {
            u16& nodeOf = m_nodeOf[adjacency.groups[i + j]];
            ASSERT(nodeOf == adjacency.groups[i + j]);  // in no other group
            nodeOf = node;
        }
        m_nodes[node].group = i + 1;
    }

    // Triangles, their planes, and who has them around.
    m_areas.Truncate(0);
    m_areas.SetCountZeroed(m_uvs.Count());
    m_triangles.SetCount(indexCount / 3);
    for (u32 i = 0; i < m_triangles.Count(); ++i) {
        Triangle& triangle = m_triangles[i];
        for (u32 corner = 0; corner < 3; ++corner) {
            triangle.vertex[corner] = indices[i * 3 + corner];
            triangle.node[corner] = m_nodeOf[triangle.vertex[corner]];
        }
        if (triangle.node[0] == triangle.node[2] || triangle.node[1] == triangle.node[2])
            triangle.node[0] = triangle.node[1];
        if (triangle.IsGone()) continue;
        const F32x4* corners[3];
        for (u32 corner = 0; corner < 3; ++corner)
            corners[corner] = &m_positions.Data()[triangle.node[corner]];
        const F32x4 cross = Cross(*corners[1] - *corners[0], *corners[2] - *corners[0]);
        const f32 length = std::sqrt(Dot(cross, cross)), area = length / 2;
        const F32x4 normal = length ? cross * (1 / length) : F32x4{};
        Quadric plane;
        plane.AddPlane(normal, area);
        for (u16 n : triangle.node) {
            Node& node = m_nodes[n];
            node.quadric.squares += plane.squares;
            node.quadric.products += plane.products;
            node.quadric.weight += area;
            ++node.triangleRoom;
        }
        for (u32 corner = 0; corner < 3; ++corner) {
            if (m_uvs.Count()) m_areas[triangle.vertex[corner]] += area;
            const i32 raw = adjacency.raw[i * 3 + corner], welded = adjacency.welded[i * 3 + corner];
            if (welded != -1 && raw == welded) continue;
            // A plane through the edge, upright on the triangle, holds the edge in its place.
            const f32 weight = (welded == -1 ? boundaryWeight : 0) + (raw != welded ? seamWeight : 0);
            const F32x4 upright = Cross(normal, *corners[NEXT[corner]] - *corners[corner]);
            const F32x4 across = upright * (1 / std::sqrt(std::max(Dot(upright, upright), MIN_WEIGHT)));
            for (u32 end : {corner, NEXT[corner]}) {
                Node* node = &m_nodes[triangle.node[end]];
                node->isEdge = true;
                node->quadric.AddPlane(across, area * weight);
                node->quadric.weight += area;
            }
        }
    }
    for (u32 i = 0; i < m_uvs.Count(); ++i)
        m_nodes[m_nodeOf[i]].uvQuadric.Add(
            {m_areas[i], m_uvs[i] * m_areas[i], MathDot(m_uvs[i], m_uvs[i]) * m_areas[i]});

    u32 room = 0;
    for (Node& node : m_nodes) {
        node.scale = 0.5f / node.quadric.weight;
        node.firstTriangle = room;
        room += node.triangleRoom;
    }
    m_around.SetCount(room);
    for (u32 i = 0; i < m_triangles.Count(); ++i) {
        if (m_triangles[i].IsGone()) continue;
        for (u16 n : m_triangles[i].node) {
            Node& node = m_nodes[n];
            Around(node)[node.triangleCount++] = i;
        }
    }
}

// ---- Costs ----

// About how far the surface goes, and its texture on it. Only the planes that the moving node knows count; the other
// one is taken to weigh as much. That finds better moves than the sum of both does, costs as much on average, and holds
// as long as the node itself doesn't change.
f32 CMeshReduce::GetCost(const Node& from, const F32x4& position, u32 to, u32 toVertex) const {
    const f32 squaredCost =
        std::fabs(from.quadric.Evaluate(m_positions.Data()[to] - position)) * from.scale + MIN_WEIGHT;
    if (m_uvs.IsEmpty()) return squaredCost;
    const f32 cost = MathSqrt(squaredCost);
    constexpr f32 UV_SCALE = 1.4142135f / 6.2831855f;
    const f32 weight = from.quadric.weight, uvWeight = from.uvQuadric.weight;
    const f32 uvError = std::max(0.0f, from.uvQuadric.Evaluate(m_uvs.Data()[toVertex]));
    const f32 uvCost = MathSqrt(2 * uvWeight * MathSqrt(uvError / (2 * uvWeight)) * UV_SCALE);
    const f32 sum = (cost * weight + uvCost * uvWeight) / (weight + uvWeight);
    return sum * sum;
}

void CMeshReduce::FindNeighbors(u32 n) {
    const Node& node = m_nodes[n];
    m_neighbors.Truncate(0);
    if (node.isLocked) return;
    const u32* const around = Around(node);
    m_neighbors.SetCount(node.triangleCount * 2);
    const F32x4 position = m_positions[n];
    Neighbor* end = m_neighbors.Data();
    for (u32 i = 0; i < node.triangleCount; ++i) {
        const Triangle& triangle = m_triangles.Data()[around[i]];
        const u32 own = triangle.CornerOf(n), next = NEXT[own];
        const auto add = [&](u32 corner) {
            *end++ = {triangle.node[corner], false,
                      GetCost(node, position, triangle.node[corner], triangle.vertex[corner])};
        };
        // Inside a surface each edge also starts in the triangle next door.
        add(next);
        if (node.isEdge) add(NEXT[next]);
    }
    m_neighbors.Truncate(static_cast<u32>(end - m_neighbors.Data()));
    if (!node.isEdge) return;
    // Each one once. Where edges run side by side, the texture that suffers most counts.
    u32 count = 0;
    for (const Neighbor& neighbor : m_neighbors) {
        u32& place = m_neighborPlace.Data()[neighbor.node];
        if (place < count && m_neighbors.Data()[place].node == neighbor.node) {
            f32& cost = m_neighbors.Data()[place].cost;
            cost = std::max(cost, neighbor.cost);
        } else {
            place = count;
            m_neighbors.Data()[count++] = neighbor;
        }
    }
    m_neighbors.Truncate(count);
}

void CMeshReduce::FindBest(u32 n) {
    FindNeighbors(n);
    Node& node = m_nodes[n];
    node.cost = INFINITY;
    node.choice = CHOICE_UNCHECKED;
    for (const Neighbor& neighbor : m_neighbors) {
        if (!(neighbor.cost < node.cost)) continue;
        node.cost = neighbor.cost;
        node.to = neighbor.node;
    }
    Queue(n);
}

void CMeshReduce::Queue(u32 node) {
    const f32 cost = m_nodes[node].cost;
    if (cost < INFINITY) m_queue.Push(cost, node);  // neither for locked nodes nor for what is no number
}

// Makes sure of the node's cheapest move. Where triangles would turn over it costs more.
void CMeshReduce::Choose(u32 n) {
    FindNeighbors(n);
    Node& node = m_nodes[n];
    node.cost = INFINITY;
    node.choice = CHOICE_MADE;
    while (m_neighbors.Count()) {
        Neighbor* best = std::min_element(m_neighbors.begin(), m_neighbors.end(),
                                          [](const Neighbor& a, const Neighbor& b) { return a.cost < b.cost; });
        if (!best->isCertain) {
            best->isCertain = true;
            FindVertexMoves(n, best->node);
            if (!KeepsShape(n, best->node)) {
                best->cost *= 16;  // four times the distance
                continue;
            }
        }
        node.cost = best->cost;
        node.to = best->node;
        return;
    }
}

// ---- One move ----

// A vertex goes to the one at the other end of its edge.
void CMeshReduce::FindVertexMoves(u32 from, u32 to) {
    m_vertexMoves.Truncate(0);
    const Node& node = m_nodes[from];
    if (!node.group && !m_nodes[to].group) {
        m_vertexMoves.Add({static_cast<u16>(from), static_cast<u16>(to)});
        return;
    }
    for (u32 i = 0; i < node.triangleCount; ++i) {
        const Triangle& triangle = m_triangles.Data()[Around(node)[i]];
        const u32 toCorner = triangle.CornerOf(to);
        if (toCorner == NONE) continue;
        const u16 vertex = triangle.vertex[triangle.CornerOf(from)];
        const bool isKnown = std::any_of(m_vertexMoves.begin(), m_vertexMoves.end(),
                                         [&](const VertexMove& move) { return move.from == vertex; });
        if (!isKnown) m_vertexMoves.Add({vertex, triangle.vertex[toCorner]});
    }
}

// Without an edge of its own it goes to the vertex with the most similar texture coordinates.
u16 CMeshReduce::GetDestination(u16 vertex, u32 to) {
    for (const VertexMove& move : m_vertexMoves)
        if (move.from == vertex) return move.to;
    u16 best = static_cast<u16>(to);
    const u32 group = m_nodes[to].group;
    if (group && m_uvs.Count()) {
        const auto distance = [&](u16 other) {
            const Coord2f way = m_uvs[other] - m_uvs[vertex];
            return MathDot(way, way);
        };
        const u16* const members = &m_groups[group];
        for (u32 i = 0; i < members[-1]; ++i)
            if (distance(members[i]) < distance(best)) best = members[i];
    }
    m_vertexMoves.Add({vertex, best});
    return best;
}

// False when triangles would turn over, vanish, or lose too much of their texture.
bool CMeshReduce::KeepsShape(u32 from, u32 to) {
    const F32x4 target = m_positions[to], position = m_positions[from];
    bool hadArea = false;
    f32 oldUvAreas = 0, newUvAreas = 0;
    const Node& node = m_nodes[from];
    for (u32 i = 0; i < node.triangleCount; ++i) {
        const Triangle& triangle = m_triangles.Data()[Around(node)[i]];
        // Beginning with the corner that moves.
        const u32 first = triangle.CornerOf(from), second = NEXT[first], third = NEXT[second];
        const F32x4 b = m_positions.Data()[triangle.node[second]];
        const F32x4 side = m_positions.Data()[triangle.node[third]] - b;
        const F32x4 oldNormal = Cross(side, position - b);
        hadArea = hadArea || Dot(oldNormal, oldNormal) >= MIN_AREA * MIN_AREA;
        const bool vanishes = triangle.node[second] == to || triangle.node[third] == to;
        if (m_uvs.Count()) {
            const Coord2f& uv = m_uvs[triangle.vertex[second]];
            const Coord2f uvSide = m_uvs[triangle.vertex[third]] - uv;
            const u16 vertex = triangle.vertex[first];
            oldUvAreas += std::fabs(MathCross(uvSide, m_uvs[vertex] - uv));
            if (!vanishes) newUvAreas += std::fabs(MathCross(uvSide, m_uvs[GetDestination(vertex, to)] - uv));
        }
        if (vanishes) continue;
        const F32x4 newNormal = Cross(side, target - b);
        if (hadArea && Dot(newNormal, newNormal) < MIN_AREA * MIN_AREA) return false;
        if (Dot(oldNormal, newNormal) < MIN_AREA) return false;
    }
    return !(0.6f * oldUvAreas > newUvAreas);
}

void CMeshReduce::ReplaceNeighbor(u32 n, u32 old, u32 now, u32 vertex) {
    Node& node = m_nodes[n];
    if (node.isLocked) return;
    const f32 cost = GetCost(node, m_positions[n], now, vertex);
    if (cost < node.cost) {
        node.cost = cost;
        node.to = static_cast<u16>(now);
        node.choice = node.isEdge ? CHOICE_OPEN : CHOICE_UNCHECKED;
        Queue(n);
    } else if (node.to == old) {
        node.choice = CHOICE_OPEN;
    }
}

void CMeshReduce::Move(u32 from, u32 to) {
    Node &source = m_nodes[from], &target = m_nodes[to];
    u32 kept = 0;
    for (u32 i = 0; i < source.triangleCount; ++i) {
        const u32 index = Around(source)[i];
        Triangle& triangle = m_triangles.Data()[index];
        if (triangle.CornerOf(to) == NONE) {
            const u32 corner = triangle.CornerOf(from);
            triangle.node[corner] = static_cast<u16>(to);
            triangle.vertex[corner] = GetDestination(triangle.vertex[corner], to);
            Around(source)[kept++] = index;
            ReplaceNeighbor(triangle.node[NEXT[corner]], from, to, triangle.vertex[corner]);
            if (source.isEdge) ReplaceNeighbor(triangle.node[NEXT[NEXT[corner]]], from, to, triangle.vertex[corner]);
            continue;
        }
        for (u16 n : triangle.node) {
            if (n == from) continue;
            Node& node = m_nodes[n];
            u32* const last = Around(node) + --node.triangleCount;
            *std::find(Around(node), last, index) = *last;
            node.choice = CHOICE_OPEN;
        }
        triangle.node[0] = triangle.node[1];
    }
    // The triangles that are left join the target's, in whichever list there is room.
    const u32 count = kept + target.triangleCount;
    if (count > target.triangleRoom) {
        const u32 first = target.firstTriangle;
        if (count <= source.triangleRoom) {
            std::swap(source.firstTriangle, target.firstTriangle);
            std::swap(source.triangleRoom, target.triangleRoom);
            std::swap(kept, target.triangleCount);
        } else {
            target.triangleRoom = count + count / 2;
            target.firstTriangle = m_around.Count();
            m_around.SetCount(m_around.Count() + target.triangleRoom);
            std::copy_n(m_around.Data() + first, target.triangleCount, Around(target));
        }
    }
    std::copy_n(Around(source), kept, Around(target) + target.triangleCount);
    target.triangleCount = count;

    target.quadric.Add(source.quadric, m_positions[to] - m_positions[from]);
    target.scale = 0.5f / target.quadric.weight;
    target.uvQuadric.Add(source.uvQuadric);
    target.isEdge |= source.isEdge;
    source.isGone = true;
    source.triangleCount = 0;
}

void CMeshReduce::Reduce(f32 maximumCost, u32 maximumMoves) {
    for (u32 i = 0; i < m_nodes.size(); ++i)
        FindBest(i);
    while (maximumMoves) {
        const CCostQueue::Entry* const entry = m_queue.Pop();
        if (!entry) return;
        const f32 cost = entry->cost;
        const u32 from = entry->node;
        const Node& node = m_nodes[from];
        if (node.isGone || node.cost != cost || !(cost < maximumCost)) continue;
        FindVertexMoves(from, node.to);
        if (node.choice == CHOICE_OPEN || (node.choice == CHOICE_UNCHECKED && !KeepsShape(from, node.to))) {
            Choose(from);
            Queue(from);
            continue;
        }
        const u32 to = node.to;
        Move(from, to);
        FindBest(to);
        --maximumMoves;
    }
}

void CMeshReduce::Write(TArray<u16>* output) const {
    for (const Triangle& triangle : m_triangles)
        if (!triangle.IsGone()) output->Append(triangle.vertex, 3);
}

CMeshReduce s_mesh;  // its arrays serve mesh after mesh

}  // namespace

void MeshReduceByError(u32 fvf, u32 vertexCount, const void* vertices, u32 indexCount, const u16* indices,
                       u32 lockCount, const u16* locks, const MeshAdjacency& adjacency, f32 maximumError,
                       f32 boundaryWeight, f32 seamWeight, TArray<u16>* output) {
    CMeshReduce& mesh = s_mesh;
    mesh.Build(fvf, vertexCount, vertices, indexCount, indices, adjacency, boundaryWeight, seamWeight);
    mesh.Lock({locks, lockCount});
    mesh.Reduce(maximumError * maximumError, 0xFFFFFFFF);
    mesh.Write(output);
}

void MeshReduceByFaceCount(u32 fvf, u32 vertexCount, const void* vertices, u32 indexCount, const u16* indices,
                           u32 lockCount, const u16* locks, const MeshAdjacency& adjacency, u32 targetFaceCount,
                           f32 boundaryWeight, f32 seamWeight, TArray<u16>* output) {
    CMeshReduce& mesh = s_mesh;
    mesh.Build(fvf, vertexCount, vertices, indexCount, indices, adjacency, boundaryWeight, seamWeight);
    mesh.Lock({locks, lockCount});
    mesh.Reduce(INFINITY, (indexCount / 3 - targetFaceCount) >> 1);
    mesh.Write(output);
}
