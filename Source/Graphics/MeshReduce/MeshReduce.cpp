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

// Four points or ways at once.
struct Four {
    F32x4 x, y, z;

    Four(const F32x4& a, const F32x4& b, const F32x4& c, const F32x4& d) {
        const F32x4 ab = __builtin_shufflevector(a, b, 0, 4, 1, 5), cd = __builtin_shufflevector(c, d, 0, 4, 1, 5);
        x = __builtin_shufflevector(ab, cd, 0, 1, 4, 5);
        y = __builtin_shufflevector(ab, cd, 2, 3, 6, 7);
        const F32x4 abZ = __builtin_shufflevector(a, b, 2, 6, 2, 6), cdZ = __builtin_shufflevector(c, d, 2, 6, 2, 6);
        z = __builtin_shufflevector(abZ, cdZ, 0, 1, 4, 5);
    }
    Four(const F32x4& newX, const F32x4& newY, const F32x4& newZ) : x(newX), y(newY), z(newZ) {}
    Four operator-(const F32x4& p) const { return {x - p[0], y - p[1], z - p[2]}; }
};
Four Cross(const Four& a, const Four& b) {
    return {a.y * b.z - a.z * b.y, a.z * b.x - a.x * b.z, a.x * b.y - a.y * b.x};
}
F32x4 Dot(const Four& a, const Four& b) {
    return a.x * b.x + a.y * b.y + a.z * b.z;
}

// The squared distances from planes, each with a weight, summed up as a function of the way from the node. The fourth
// component of a way is 0, so that two other values can travel there.
struct Quadric {
    F32x4 squares = {};                        // of xx, yy, zz, 1
    F32x4 products = {0, 0, 0, MIN_WEIGHT};    // of xy, yz, zx; and the weight
    F32x4 linear = {0, 0, 0, 1 / MIN_WEIGHT};  // of x, y, z; and 1 / (2 x weight), for costs

    f32 GetWeight() const { return products[3]; }
    f32 GetScale() const { return linear[3]; }
    void UpdateScale() { linear[3] = 0.5f / products[3]; }

    // Of a plane through the node.
    void AddPlane(const F32x4& normal, f32 scale, f32 weight) {
        const F32x4 scaled = normal * scale;
        squares += normal * scaled;
        products += Next(normal) * scaled * 2 + F32x4{0, 0, 0, weight};
    }
    f32 Evaluate(const F32x4& way) const {
        return Sum((squares * way + products * Next(way) + linear) * way) + squares[3];
    }
    F32x4 Evaluate(const Four& way) const {
        return way.x * (way.x * squares[0] + way.y * products[0] + linear[0]) +
               way.y * (way.y * squares[1] + way.z * products[1] + linear[1]) +
               way.z * (way.z * squares[2] + way.x * products[2] + linear[2]) + squares[3];
    }
    void Add(const Quadric& other, const F32x4& way) {  // from the other node to this one
        squares += other.squares;
        squares[3] += other.Evaluate(way) - other.squares[3];
        products += other.products;
        linear +=
            other.linear + other.squares * way * 2 + other.products * Next(way) + Last(other.products) * Last(way);
        UpdateScale();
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

struct alignas(64) Node {  // a cache line each
    Quadric quadric;
    f32 cost = INFINITY;
    u16 to = 0;
    EChoice choice = CHOICE_OPEN;
    bool isLocked : 1 = false;
    bool isEdge : 1 = false;   // of the surface or of its texture
    bool isGroup : 1 = false;  // of several vertices
    u32 firstAround = 0;       // in m_around
    u32 aroundCount = 0;
};
static_assert(sizeof(Node) == 64);

// Corners count as the triangle's number times 8 and 0, 1 or 2.
struct Triangle {
    u16 node[5];  // the first two come again, so that two others follow each corner
    u16 vertex[3];
    bool IsGone() const { return node[0] == node[1]; }
    void SetNode(u32 corner, u32 to) { node[corner] = node[corner == 2 ? 2 : corner + 3] = static_cast<u16>(to); }
};
constexpr u32 CORNERS = sizeof(Triangle) / sizeof(u16);
static_assert(CORNERS == 8);
u32 NextCorner(u32 corner, u32 steps) {
    const u32 own = corner % CORNERS;
    return corner - own + (own + steps) % 3;
}

// Nodes by their cost, the cheapest first; those whose costs differ by less than a few percent as they come.
class CCostQueue {
public:
    void Reset(u32 nodeCount) {
        m_links.SetCount(nodeCount);
        std::fill(m_links.begin(), m_links.end(), Link{0, 0, NO_SLOT});
        std::fill(std::begin(m_used), std::end(m_used), 0);
        m_usedWords = 0;
    }
    // Nodes of an infinite cost, or one that is no number, aren't queued.
    void Set(u32 node, f32 cost) {
        const u16 slot = cost < INFINITY ? static_cast<u16>(std::bit_cast<u32>(cost) >> SHIFT) : NO_SLOT;
        Link& link = m_links.Data()[node];
        if (slot == link.slot) return;
        if (link.slot != NO_SLOT) Unlink(node);
        link.slot = slot;
        if (slot == NO_SLOT) return;
        const u16 self = static_cast<u16>(node);
        u64& used = m_used[slot / 64];
        const u64 bit = u64{1} << slot % 64;
        if (used & bit) {  // a ring, whose last one comes before the first
            const u16 first = m_first[slot];
            link.next = first;
            link.previous = std::exchange(m_links.Data()[first].previous, self);
            m_links.Data()[link.previous].next = self;
        } else {
            used |= bit;
            m_usedWords |= u64{1} << slot / 64;
            m_first[slot] = link.next = link.previous = self;
        }
    }
    u32 GetFirst() const {  // NONE: the queue is empty
        if (!m_usedWords) return NONE;
        const u32 word = static_cast<u32>(std::countr_zero(m_usedWords));
        return m_first[word * 64 + static_cast<u32>(std::countr_zero(m_used[word]))];
    }

private:
    static constexpr u32 SHIFT = 19, SLOTS = 1 << (31 - SHIFT);
    static constexpr u16 NO_SLOT = 0xFFFF;
    struct Link {
        u16 previous, next, slot;
    };

    void Unlink(u32 node) {
        const Link link = m_links.Data()[node];
        if (link.next == node) {
            u64& used = m_used[link.slot / 64];
            used &= ~(u64{1} << link.slot % 64);
            if (!used) m_usedWords &= ~(u64{1} << link.slot / 64);
            return;
        }
        m_links.Data()[link.previous].next = link.next;
        m_links.Data()[link.next].previous = link.previous;
        if (m_first[link.slot] == node) m_first[link.slot] = link.next;
    }

    TArray<Link> m_links;    // of each node
    u64 m_used[SLOTS / 64];  // a bit for each slot
    u64 m_usedWords;         // and one for each word of them
    u16 m_first[SLOTS];
};

// A node to which another one may move, in one number so that the cheapest is the smallest one. No cost is negative.
class CNeighbor {
public:
    CNeighbor() = default;
    CNeighbor(f32 cost, u32 node) : m_key(u64{std::bit_cast<u32>(cost)} << 32 | node) {}
    f32 GetCost() const { return std::bit_cast<f32>(static_cast<u32>(m_key >> 32)); }
    u16 GetNode() const { return static_cast<u16>(m_key); }
    // That no triangles turn over, or that the cost counts it.
    bool IsCertain() const { return m_key & CERTAIN; }
    void SetCertain(f32 cost) { *this = {cost, GetNode() | CERTAIN}; }
    bool operator<(const CNeighbor& other) const { return m_key < other.m_key; }

private:
    static constexpr u32 CERTAIN = 0x10000;
    u64 m_key;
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
    struct VertexMove {
        u16 from, to;
    };

    u32* Around(const Node& node) { return m_around.Data() + node.firstAround; }
    Triangle& TriangleOf(u32 corner) { return m_triangles.Data()[corner / CORNERS]; }
    u16& VertexOf(u32 corner) { return TriangleOf(corner).vertex[corner % CORNERS]; }
    const u16* NodesFrom(u32 corner) const {  // of it and the next two
        return reinterpret_cast<const u16*>(m_triangles.Data()) + corner;
    }
    void TakeVertices(u32 fvf, u32 count, const void* vertices);
    void JoinGroups();
    void TakeTriangles(std::span<const u16> indices, const MeshAdjacency& adjacency, f32 boundaryWeight,
                       f32 seamWeight);
    void ListTrianglesAround();

    f32 AddUvCost(u32 from, f32 squaredCost, u32 toVertex) const;
    f32 GetCost(u32 from, u32 to, u32 toVertex) const;
    void FindNeighbors(u32 node);
    void FindBest(u32 node);
    void Choose(u32 node);
    void FindVertexMoves(u32 from, u32 to);
    u16 GetDestination(u16 vertex, u32 to);
    bool KeepsShape(u32 from, u32 to);
    bool KeepsTexture(u32 from, u32 to);
    void ReplaceNeighbor(u32 node, u32 old, u32 now, u32 vertex);
    void Move(u32 from, u32 to);

    std::span<const u16> m_groups;  // of the adjacency
    TArray<Coord2f> m_uvs;          // of each vertex; empty: none
    TArray<f32> m_areas;            // around each vertex that has them
    TArray<u16> m_nodeOf;           // each vertex
    TArray<u32> m_groupOf;          // each node that is one: its place in m_groups
    TArray<F32x4> m_positions;      // of each node
    std::vector<Node> m_nodes;
    TArray<Triangle> m_triangles;
    TArray<u32> m_room;                   // of each node in m_around
    TArray<u32> m_around;                 // the corners of triangles that each node has
    std::vector<UvQuadric> m_uvQuadrics;  // of each node, if there are texture coordinates
    CCostQueue m_queue;
    TArray<CNeighbor> m_neighbors;     // of the node at hand
    TArray<u32> m_neighborPlace;       // of each node in there, if it is there
    TArray<VertexMove> m_vertexMoves;  // of the move at hand
};

void CMeshReduce::Build(u32 fvf, u32 vertexCount, const void* vertices, u32 indexCount, const u16* indices,
                        const MeshAdjacency& adjacency, f32 boundaryWeight, f32 seamWeight) {
    ASSERT(vertexCount <= 0x10000);
    ASSERT(adjacency.raw.Count() == indexCount && adjacency.welded.Count() == indexCount);
    m_groups = adjacency.groups.Span();
    TakeVertices(fvf, vertexCount, vertices);
    JoinGroups();
    TakeTriangles({indices, indexCount}, adjacency, boundaryWeight, seamWeight);
    ListTrianglesAround();
}

void CMeshReduce::TakeVertices(u32 fvf, u32 vertexCount, const void* vertices) {
    m_nodes.assign(vertexCount, {});
    m_queue.Reset(vertexCount);
    const u32 stride = GrFvfGetStride(fvf), uvOffset = GrFvfGetStride(fvf & ~GR_FVF_TEXCOORD_MASK);
    m_uvs.SetCount(fvf & GR_FVF_TEXCOORDS(1) ? vertexCount : 0);
    m_positions.SetCount(vertexCount);
    m_nodeOf.SetCount(vertexCount);
    m_groupOf.SetCount(vertexCount);
    m_neighborPlace.SetCountZeroed(vertexCount);
    for (u32 i = 0; i < vertexCount; ++i) {
        const u8* vertex = static_cast<const u8*>(vertices) + std::size_t{i} * stride;
        Coord3f position;
        std::memcpy(&position, vertex, sizeof position);
        m_positions.Data()[i] = ToVector(position);
        if (m_uvs.Count()) std::memcpy(&m_uvs[i], vertex + uvOffset, sizeof(Coord2f));
        m_nodeOf.Data()[i] = static_cast<u16>(i);
    }
}

// The vertices of a group share a node.
void CMeshReduce::JoinGroups() {
    for (u32 i = 0; i < m_groups.size(); i += m_groups[i] + 1) {
        const u16 node = m_groups[i + 1];
        for (u32 j = 1; j <= m_groups[i]; ++j) {
            u16& nodeOf = m_nodeOf[m_groups[i + j]];
            ASSERT(nodeOf == m_groups[i + j]);  // in no other group
            nodeOf = node;
        }
        m_nodes[node].isGroup = true;
        m_groupOf[node] = i;
    }
}

// And the planes that hold the nodes in their place.
void CMeshReduce::TakeTriangles(std::span<const u16> indices, const MeshAdjacency& adjacency, f32 boundaryWeight,
                                f32 seamWeight) {
    const std::size_t vertexCount = m_nodes.size();
    m_areas.Truncate(0);
    m_areas.SetCountZeroed(m_uvs.Count());
    m_triangles.SetCount(static_cast<u32>(indices.size() / 3));
    const u16* const nodeOf = m_nodeOf.Data();
    const F32x4* const positions = m_positions.Data();
    for (u32 i = 0; i < m_triangles.Count(); ++i) {
        const u16* const vertex = indices.data() + i * 3;
        ASSERT(vertex[0] < vertexCount && vertex[1] < vertexCount && vertex[2] < vertexCount);
        const u16 a = nodeOf[vertex[0]], b = nodeOf[vertex[1]], c = nodeOf[vertex[2]];
        const bool isNothing = a == b || a == c || b == c;
        m_triangles.Data()[i] = {{isNothing ? b : a, b, c, a, b}, {vertex[0], vertex[1], vertex[2]}};
        if (isNothing) continue;
        const F32x4 cross = Cross(positions[b] - positions[a], positions[c] - positions[a]);
        const f32 length = std::sqrt(Dot(cross, cross)), area = length / 2;
        Quadric plane;
        plane.AddPlane(cross, 0.5f / std::max(length, MIN_WEIGHT), area);
        for (Node* node : {&m_nodes[a], &m_nodes[b], &m_nodes[c]}) {
            node->quadric.squares += plane.squares;
            node->quadric.products += plane.products;
            ++node->aroundCount;
        }
        if (m_uvs.Count())
            for (u32 corner = 0; corner < 3; ++corner)
                m_areas[vertex[corner]] += area;

        const i32* const raw = adjacency.raw.Data() + i * 3;
        const i32* const welded = adjacency.welded.Data() + i * 3;
        const bool isInside = (welded[0] | welded[1] | welded[2]) >= 0 &&
                              !((raw[0] ^ welded[0]) | (raw[1] ^ welded[1]) | (raw[2] ^ welded[2]));
        for (u32 corner = 0; !isInside && corner < 3; ++corner) {
            // A plane through the edge, upright on the triangle, holds the edge in its place.
            const f32 weight =
                (welded[corner] == -1 ? boundaryWeight : 0) + (raw[corner] != welded[corner] ? seamWeight : 0);
            if (welded[corner] != -1 && raw[corner] == welded[corner]) continue;
            const u16 ends[] = {m_triangles.Data()[i].node[corner], m_triangles.Data()[i].node[corner + 1]};
            const F32x4 upright = Cross(cross, positions[ends[1]] - positions[ends[0]]);
            const F32x4 across = upright * (1 / std::sqrt(std::max(Dot(upright, upright), MIN_WEIGHT)));
            for (u16 end : ends) {
                m_nodes[end].isEdge = true;
                m_nodes[end].quadric.AddPlane(across, area * weight, area);
            }
        }
    }
    m_uvQuadrics.assign(m_uvs.Count(), {});
    for (u32 i = 0; i < m_uvs.Count(); ++i)
        m_uvQuadrics[m_nodeOf[i]].Add({m_areas[i], m_uvs[i] * m_areas[i], MathDot(m_uvs[i], m_uvs[i]) * m_areas[i]});
}

void CMeshReduce::ListTrianglesAround() {
    u32 room = 0;
    m_room.SetCount(static_cast<u32>(m_nodes.size()));
    for (u32 i = 0; i < m_nodes.size(); ++i) {
        Node& node = m_nodes[i];
        node.quadric.UpdateScale();
        node.firstAround = room;
        room += m_room.Data()[i] = std::exchange(node.aroundCount, 0);
    }
    m_around.SetCount(room);
    Node* const nodes = m_nodes.data();
    u32* const around = m_around.Data();
    for (u32 i = 0; i < m_triangles.Count(); ++i) {
        const Triangle& triangle = m_triangles.Data()[i];
        if (triangle.IsGone()) continue;
        for (u32 corner = 0; corner < 3; ++corner) {
            Node& node = nodes[triangle.node[corner]];
            around[node.firstAround + node.aroundCount++] = i * CORNERS + corner;
        }
    }
}

// ---- Costs ----

// About how far the surface goes, and its texture on it. Only the planes that the moving node knows count; the other
// one is taken to weigh as much. That finds better moves than the sum of both does, costs as much on average, and holds
// as long as the node itself doesn't change.
f32 CMeshReduce::GetCost(u32 from, u32 to, u32 toVertex) const {
    const Quadric& quadric = m_nodes[from].quadric;
    const F32x4 way = m_positions.Data()[to] - m_positions.Data()[from];
    const f32 squaredCost = std::fabs(quadric.Evaluate(way)) * quadric.GetScale() + MIN_WEIGHT;
    return m_uvs.IsEmpty() ? squaredCost : AddUvCost(from, squaredCost, toVertex);
}

f32 CMeshReduce::AddUvCost(u32 from, f32 squaredCost, u32 toVertex) const {
    const f32 cost = MathSqrt(squaredCost);
    constexpr f32 UV_SCALE = 1.4142135f / 6.2831855f;
    const UvQuadric& uvQuadric = m_uvQuadrics[from];
    const f32 weight = m_nodes[from].quadric.GetWeight(), uvWeight = uvQuadric.weight;
    const f32 uvError = std::max(0.0f, uvQuadric.Evaluate(m_uvs.Data()[toVertex]));
    const f32 uvCost = MathSqrt(2 * uvWeight * MathSqrt(uvError / (2 * uvWeight)) * UV_SCALE);
    const f32 sum = (cost * weight + uvCost * uvWeight) / (weight + uvWeight);
    return sum * sum;
}

void CMeshReduce::FindNeighbors(u32 n) {
    const Node& node = m_nodes[n];
    m_neighbors.Truncate(0);
    if (node.isLocked || !node.aroundCount) return;
    const u32* const around = Around(node);
    const u32 last = node.aroundCount - 1;
    m_neighbors.SetCount(node.aroundCount * 2 + 3);
    CNeighbor* const neighbors = m_neighbors.Data();
    const F32x4* const positions = m_positions.Data();
    const F32x4 position = positions[n];
    const Quadric quadric = node.quadric;
    // Inside a surface each edge also starts in the triangle next door.
    const u32 lastStep = node.isEdge ? 2 : 1;
    CNeighbor* four = neighbors;
    for (u32 step = 1; step <= lastStep; ++step, four = neighbors + node.aroundCount)
        for (u32 i = 0; i <= last; i += 4, four += 4) {
            const auto get = [&](u32 j) { return NodesFrom(around[std::min(i + j, last)])[step]; };
            const u32 a = get(0), b = get(1), c = get(2), d = get(3);
            const Four ways = Four(positions[a], positions[b], positions[c], positions[d]) - position;
            const F32x4 costs = quadric.Evaluate(ways) * quadric.GetScale();
            const auto set = [&](u32 j, u32 to) { four[j] = {std::fabs(costs[j]) + MIN_WEIGHT, to}; };
            set(0, a), set(1, b), set(2, c), set(3, d);
        }
    u32 count = node.aroundCount * lastStep;
    for (u32 i = 0; m_uvs.Count() && i < count; ++i) {
        const bool isNext = i < node.aroundCount;
        const u32 corner = around[isNext ? i : i - node.aroundCount];
        const u16 vertex = VertexOf(NextCorner(corner, isNext ? 1 : 2));
        neighbors[i] = {AddUvCost(n, neighbors[i].GetCost(), vertex), neighbors[i].GetNode()};
    }
    if (node.isEdge) {
        // Each one once. Where edges run side by side, the texture that suffers most counts.
        u32 kept = 0;
        for (u32 i = 0; i < count; ++i) {
            u32& place = m_neighborPlace.Data()[neighbors[i].GetNode()];
            if (place < kept && neighbors[place].GetNode() == neighbors[i].GetNode()) {
                neighbors[place] = std::max(neighbors[place], neighbors[i]);
            } else {
                place = kept;
                neighbors[kept++] = neighbors[i];
            }
        }
        count = kept;
    }
    m_neighbors.Truncate(count);
}

void CMeshReduce::FindBest(u32 n) {
    FindNeighbors(n);
    CNeighbor best(INFINITY, 0);
    for (const CNeighbor neighbor : m_neighbors)
        best = neighbor < best ? neighbor : best;
    Node& node = m_nodes[n];
    node.cost = best.GetCost();
    node.to = best.GetNode();
    node.choice = CHOICE_UNCHECKED;
    m_queue.Set(n, node.cost);
}

// Makes sure of the node's cheapest move. Where triangles would turn over it costs more.
void CMeshReduce::Choose(u32 n) {
    FindNeighbors(n);
    Node& node = m_nodes[n];
    node.cost = INFINITY;
    node.choice = CHOICE_MADE;
    while (m_neighbors.Count()) {
        CNeighbor& best = *std::min_element(m_neighbors.begin(), m_neighbors.end());
        if (!best.IsCertain()) {
            FindVertexMoves(n, best.GetNode());
            const bool keepsShape = KeepsShape(n, best.GetNode());
            best.SetCertain(best.GetCost() * (keepsShape ? 1 : 16));  // four times the distance
            if (!keepsShape) continue;
        }
        node.cost = best.GetCost();
        node.to = best.GetNode();
        break;
    }
    m_queue.Set(n, node.cost);
}

// ---- One move ----

// A vertex goes to the one at the other end of its edge.
void CMeshReduce::FindVertexMoves(u32 from, u32 to) {
    m_vertexMoves.Truncate(0);
    const Node& node = m_nodes[from];
    if (!node.isGroup && !m_nodes[to].isGroup) {
        m_vertexMoves.Add({static_cast<u16>(from), static_cast<u16>(to)});
        return;
    }
    for (u32 i = 0; i < node.aroundCount; ++i) {
        const u32 own = Around(node)[i];
        const u16* const nodes = NodesFrom(own);
        if (nodes[1] != to && nodes[2] != to) continue;
        const u16 vertex = VertexOf(own);
        const bool isKnown = std::any_of(m_vertexMoves.begin(), m_vertexMoves.end(),
                                         [&](const VertexMove& move) { return move.from == vertex; });
        if (!isKnown) m_vertexMoves.Add({vertex, VertexOf(NextCorner(own, nodes[1] == to ? 1 : 2))});
    }
}

// Without an edge of its own it goes to the vertex with the most similar texture coordinates.
u16 CMeshReduce::GetDestination(u16 vertex, u32 to) {
    for (const VertexMove& move : m_vertexMoves)
        if (move.from == vertex) return move.to;
    u16 best = static_cast<u16>(to);
    if (m_nodes[to].isGroup && m_uvs.Count()) {
        const auto distance = [&](u16 other) {
            const Coord2f way = m_uvs[other] - m_uvs[vertex];
            return MathDot(way, way);
        };
        const u16* const members = &m_groups[m_groupOf[to]];
        for (u32 i = 1; i <= members[0]; ++i)
            if (distance(members[i]) < distance(best)) best = members[i];
    }
    m_vertexMoves.Add({vertex, best});
    return best;
}

// False when triangles would turn over, vanish, or lose too much of their texture.
bool CMeshReduce::KeepsShape(u32 from, u32 to) {
    const Node& node = m_nodes[from];
    const u32* const around = Around(node);
    const F32x4* const positions = m_positions.Data();
    const F32x4 position = positions[from], way = positions[to] - position;
    using Mask = decltype(way < way);
    Mask hadArea = {}, vanishes = {}, turns = {};
    for (u32 i = 0; i < node.aroundCount; i += 4) {
        const u16* nodes[4];
        const auto get = [&](u32 j) { nodes[j] = NodesFrom(around[std::min(i + j, node.aroundCount - 1)]); };
        get(0), get(1), get(2), get(3);
        const auto corner = [&](u32 k) {
            return Four(positions[nodes[0][k]], positions[nodes[1][k]], positions[nodes[2][k]],
                        positions[nodes[3][k]]) -
                   position;
        };
        const Four b = corner(1), c = corner(2);
        const Four oldNormal = Cross(b, c), newNormal = Cross(b - way, c - way);
        const auto isTo = [&](u32 j) { return -i32{nodes[j][1] == to || nodes[j][2] == to}; };
        const Mask stays = ~Mask{isTo(0), isTo(1), isTo(2), isTo(3)};
        hadArea |= Dot(oldNormal, oldNormal) >= MIN_AREA * MIN_AREA;
        vanishes |= stays & (Dot(newNormal, newNormal) < MIN_AREA * MIN_AREA);
        turns |= stays & (Dot(oldNormal, newNormal) < MIN_AREA);
    }
    const auto any = [](const Mask& mask) { return mask[0] | mask[1] | mask[2] | mask[3]; };
    if (any(turns) || (any(vanishes) && any(hadArea))) return false;
    return m_uvs.IsEmpty() || KeepsTexture(from, to);
}

bool CMeshReduce::KeepsTexture(u32 from, u32 to) {
    f32 oldAreas = 0, newAreas = 0;
    const Node& node = m_nodes[from];
    for (u32 i = 0; i < node.aroundCount; ++i) {
        const u32 own = Around(node)[i];
        const u16* const nodes = NodesFrom(own);
        const u16 vertex = VertexOf(own);
        const Coord2f& uv = m_uvs[VertexOf(NextCorner(own, 1))];
        const Coord2f side = m_uvs[VertexOf(NextCorner(own, 2))] - uv;
        oldAreas += std::fabs(MathCross(side, m_uvs[vertex] - uv));
        if (nodes[1] != to && nodes[2] != to)
            newAreas += std::fabs(MathCross(side, m_uvs[GetDestination(vertex, to)] - uv));
    }
    return !(0.6f * oldAreas > newAreas);
}

void CMeshReduce::ReplaceNeighbor(u32 n, u32 old, u32 now, u32 vertex) {
    Node& node = m_nodes[n];
    if (node.isLocked) return;
    const f32 cost = GetCost(n, now, vertex);
    constexpr f32 ABOUT = 2;  // that a third one costs less is seldom, and doesn't save much
    if (cost < node.cost || (node.to == old && cost < ABOUT * node.cost)) {
        node.cost = cost;
        node.to = static_cast<u16>(now);
        node.choice = node.isEdge && m_uvs.Count() ? CHOICE_OPEN : CHOICE_UNCHECKED;
        m_queue.Set(n, cost);
    } else if (node.to == old) {
        node.choice = CHOICE_OPEN;
    }
}

void CMeshReduce::Move(u32 from, u32 to) {
    Node &source = m_nodes[from], &target = m_nodes[to];
    u32 kept = 0;
    for (u32 i = 0; i < source.aroundCount; ++i) {
        const u32 own = Around(source)[i];
        Triangle& triangle = TriangleOf(own);
        const u16* const nodes = NodesFrom(own);
        if (nodes[1] != to && nodes[2] != to) {
            triangle.SetNode(own % CORNERS, to);
            const u16 vertex = VertexOf(own) = GetDestination(VertexOf(own), to);
            Around(source)[kept++] = own;
            ReplaceNeighbor(nodes[1], from, to, vertex);
            if (source.isEdge) ReplaceNeighbor(nodes[2], from, to, vertex);
            continue;
        }
        Node& third = m_nodes[nodes[1] ^ nodes[2] ^ to];
        u32* corner = Around(third);
        const u32 last = corner[--third.aroundCount];
        while (*corner / CORNERS != own / CORNERS)
            ++corner;
        *corner = last;
        if (third.to == from || (third.isEdge && m_uvs.Count()))
            third.choice = CHOICE_OPEN;
        else if (third.choice == CHOICE_MADE)
            third.choice = CHOICE_UNCHECKED;
        triangle.node[0] = triangle.node[1];
    }
    u32 targetCount = 0;
    for (u32 i = 0; i < target.aroundCount; ++i) {
        const u32 own = Around(target)[targetCount] = Around(target)[i];
        targetCount += !TriangleOf(own).IsGone();
    }
    target.aroundCount = targetCount;
    // The triangles that are left join the target's, in whichever list there is room.
    const u32 count = kept + target.aroundCount;
    u32 &sourceRoom = m_room.Data()[from], &targetRoom = m_room.Data()[to];
    if (count > targetRoom) {
        const u32 first = target.firstAround;
        if (count <= sourceRoom) {
            std::swap(source.firstAround, target.firstAround);
            std::swap(sourceRoom, targetRoom);
            std::swap(kept, target.aroundCount);
        } else {
            targetRoom = count + count / 2;
            target.firstAround = m_around.Count();
            m_around.SetCount(m_around.Count() + targetRoom);
            std::copy_n(m_around.Data() + first, target.aroundCount, Around(target));
        }
    }
    std::copy_n(Around(source), kept, Around(target) + target.aroundCount);
    target.aroundCount = count;

    target.quadric.Add(source.quadric, m_positions[to] - m_positions[from]);
    if (m_uvs.Count()) m_uvQuadrics[to].Add(m_uvQuadrics[from]);
    target.isEdge |= source.isEdge;
    source.aroundCount = 0;
    m_queue.Set(from, INFINITY);
}

void CMeshReduce::Reduce(f32 maximumCost, u32 maximumMoves) {
    for (u32 i = 0; i < m_nodes.size(); ++i)
        FindBest(i);
    while (maximumMoves) {
        const u32 from = m_queue.GetFirst();
        if (from == NONE) return;
        const Node& node = m_nodes[from];
        if (!(node.cost < maximumCost)) {  // others of about the same cost may be cheaper
            m_queue.Set(from, INFINITY);
            continue;
        }
        const u32 to = node.to;
        if (node.choice != CHOICE_OPEN) FindVertexMoves(from, to);
        if (node.choice == CHOICE_OPEN || (node.choice == CHOICE_UNCHECKED && !KeepsShape(from, to))) {
            Choose(from);
            continue;
        }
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
