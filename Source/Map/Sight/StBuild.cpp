/*
 * Gathers models that block sight and stores them as three lists: a tree over the map, placements
 * and models. Add reads a model once per name, bounds the placed copy in x and y and hangs it into
 * the tree by its index. Write then walks the tree from the root, and a placement or model joins
 * its list when the walk first meets it, so its number is known before anything refers to it.
 * Every Add has to come before Write. StBloat drives both after checking the stripped header.
 */
#include <algorithm>
#include <cmath>
#include <string_view>

#include "Base/Math.h"
#include "Map/MsChunk.h"
#include "Map/Props/PrApi.h"
#include "Map/Sight/StInternal.h"
#include "Map/Zones/ZnApi.h"

namespace {

// Marks a model or placement that isn't written yet, and is also the key of placements whose state
// the game can't change.
constexpr u32 NONE = 0xFFFFFFFF;

// A convex shape: a point is inside when x, y, z times the normal, plus w, is at most 0 for all
// planes.
struct Solid {
    u32 flags;
    std::vector<Coord4f> planes;
};
// Stays without solids when the file can't be opened or one shape is open; Add then ignores the
// model.
struct SolidModel {
    std::vector<Solid> solids;
    std::vector<Coord3f> corners;  // of all solids
    u32 offset = NONE;
};

struct Placement {
    // Points into the map of models, whose elements keep their address while it grows.
    SolidModel* model;
    Coord4f basis[3];  // from the model's space into the world
    u32 key;
    Rect4f rect;
    u32 index = NONE;
};

// Children are made in pairs, so `low` and `high` are both 0 or neighbouring indices.
struct Node {
    Rect4f rect;
    bool isSplitByY;
    f32 split;
    u32 depth;
    u32 low = 0, high = 0;  // 0: the root is nobody's child
    u32 offset = 0;
    std::vector<u32> placements = {};
};

// Cramer's rule. The planes (1,0,0,-2), (0,1,0,-3) and (0,0,1,-4) have determinant 1, the sum is
// (-2,-3,-4), and times -1 gives the point (2,3,4).
bool IntersectPlanes(const Coord4f& a, const Coord4f& b, const Coord4f& c, Coord3f* point) {
    constexpr f32 FLAT = 0.01f;
    const Coord3f na{a.x, a.y, a.z}, nb{b.x, b.y, b.z}, nc{c.x, c.y, c.z};
    const Coord3f bc = MathCross(nb, nc);
    const f32 determinant = MathDot(na, bc);
    // Parallel planes, or three along a common direction, don't meet in one point, and the
    // division would give huge numbers.
    if (std::fabs(determinant) <= FLAT) return false;
    *point = (bc * a.w + MathCross(nc, na) * b.w + MathCross(na, nb) * c.w) * (-1 / determinant);
    return true;
}

// Tries each triple of planes and keeps the points that no plane cuts off. A box has 6 planes and
// 20 triples; 12 contain an opposite pair, the other 8 give its corners. Where more than three
// planes meet a corner comes several times, which doesn't matter for a bounding rectangle.
bool AddCorners(const Solid& solid, std::vector<Coord3f>* corners) {
    constexpr f32 NEAR = 0.01f;
    const std::vector<Coord4f>& planes = solid.planes;
    const std::size_t before = corners->size();
    for (std::size_t i = 0; i < planes.size(); ++i)
        for (std::size_t j = i + 1; j < planes.size(); ++j)
            for (std::size_t k = j + 1; k < planes.size(); ++k) {
                Coord3f point;
                if (IntersectPlanes(planes[i], planes[j], planes[k], &point) &&
                    std::ranges::all_of(planes, [&](const Coord4f& plane) {
                        // Rounding may leave a point slightly outside the very planes that it was
                        // made from, so a limit of 0 would lose corners.
                        return MathDot(Coord3f{plane.x, plane.y, plane.z}, point) + plane.w <= NEAR;
                    }))
                    corners->push_back(point);
            }
    return corners->size() > before;
}

SolidModel ReadModel(const char16_t* fileName) {
    SolidModel model;
    const HFile file = ModelOpenCollisionData(fileName);
    if (!file) return model;
    TArray<u32> flags, counts;
    TArray<Coord4f> planes;
    ModelReadPlanes(file, &flags, &counts, &planes);
    HandleClose(file);
    ASSERT(flags.Count() == counts.Count());
    const Coord4f* next = planes.Data();
    // The planes of all solids lie in one run. With counts of 6 and 5, the second solid starts at
    // plane 6; the step uses the count of the solid just read, and only then does `i` move on.
    for (u32 i = 0; i < flags.Count(); next += counts[i++]) {
        Solid solid{flags[i], {next, next + counts[i]}};
        if (!AddCorners(solid, &model.corners)) return {};  // an open shape has no end
        model.solids.push_back(std::move(solid));
    }
    return model;
}

class CSightBuilder {
public:
    explicit CSightBuilder(const Rect4f& rect) {
        m_nodes.push_back({.rect = rect, .isSplitByY = false, .split = (rect.left + rect.right) / 2, .depth = 0});
    }

    void Add(const char16_t* modelName, const Coord3f& position, const Coord3f& forward, const Coord3f& up, f32 scale,
             u32 key) {
        // A model that failed to load stays here without solids, so its file isn't opened again
        // for the next placement.
        const auto [entry, isNew] = m_models.try_emplace(modelName);
        SolidModel& model = entry->second;
        if (isNew) model = ReadModel(modelName);
        if (model.solids.empty()) return;

        Placement placement{.model = &model, .basis = {}, .key = key, .rect = {}};
        Coord4f* const basis = placement.basis;
        ModelMakeBasis(position, forward, up, scale, &basis[0], &basis[1], &basis[2]);
        // One row of the basis gives one world coordinate of a point in the model's space.
        const auto place = [](const Coord4f& row, const Coord3f& p) {
            return row.x * p.x + row.y * p.y + row.z * p.z + row.w;
        };
        // Inside out, so that the first corner sets all four sides. There is at least one, as each
        // accepted solid added some. Height is left out because the tree is flat.
        Rect4f& rect = placement.rect = {INFINITY, INFINITY, -INFINITY, -INFINITY};
        for (const Coord3f& corner : model.corners) {
            const f32 x = place(basis[0], corner), y = place(basis[1], corner);
            rect = {std::min(rect.left, x), std::min(rect.bottom, y), std::max(rect.right, x), std::max(rect.top, y)};
        }
        // Has to be in the list before Insert, which looks it up by its index.
        m_placements.push_back(placement);
        Insert(0, static_cast<u32>(m_placements.size()) - 1);
    }

    void Write(TArray<u8>* out) {
        TArray<u8> tree, placements, models;
        WriteNode(0, &tree, &placements, &models);
        const auto writeChunk = [out](u32 tag, const TArray<u8>& data) {
            MsChunkWrite(MAP_STAGE_BLOAT, tag, data.Count(), nullptr, out);
            out->Append(data.Span());
        };
        // Without placements the root would still leave 16 bytes; the chunk is written empty
        // instead.
        if (m_placements.empty()) tree.Truncate(0);
        writeChunk(SIGHT_CHUNK_TREE, tree);
        writeChunk(SIGHT_CHUNK_PLACEMENTS, placements);
        writeChunk(SIGHT_CHUNK_MODELS, models);
    }

private:
    static constexpr u32 FEW = 5;

    void Insert(u32 index, u32 placement) {
        const Rect4f &rect = m_placements[placement].rect, &whole = m_nodes[index].rect;
        // Larger ones stay at this node, since they would land in both halves again and again. A
        // node of 400 x 400 passes on 200 x 200, but keeps 300 x 200. This is worked out before
        // Split, which may move the nodes and leave `whole` dangling.
        const bool isSmall = rect.Width() * rect.Height() <= whole.Width() * whole.Height() / 4;
        const bool isLeaf = !m_nodes[index].low;
        if ((isLeaf && m_nodes[index].placements.size() < FEW) || !isSmall || m_nodes[index].depth == SIGHT_MAX_DEPTH) {
            m_nodes[index].placements.push_back(placement);
            return;
        }
        if (isLeaf) {
            Split(index);
            // The list is taken out first: the pushes can split the new children, and m_nodes
            // moves when it grows.
            for (const u32 other : std::exchange(m_nodes[index].placements, {}))
                PushDown(index, other);
        }
        PushDown(index, placement);
    }
    void PushDown(u32 index, u32 placement) {
        const Node& node = m_nodes[index];
        const Rect4f& rect = m_placements[placement].rect;
        const u32 low = node.low, high = node.high;  // `node` moves
        // With a split at 100, 40 to 90 goes low, 90 to 120 goes to both, and one lying flat on
        // 100 goes only high.
        const bool isHigh = node.split <= (node.isSplitByY ? rect.bottom : rect.left);
        const bool isLow = node.split >= (node.isSplitByY ? rect.top : rect.right);
        if (!isHigh) Insert(low, placement);
        if (isHigh || !isLow) Insert(high, placement);
    }
    void Split(u32 index) {
        // A copy, because the push_back below may move the nodes.
        const Node parent = m_nodes[index];
        Rect4f low = parent.rect, high = parent.rect;
        (parent.isSplitByY ? low.top : low.right) = parent.split;
        (parent.isSplitByY ? high.bottom : high.left) = parent.split;
        // Both halves share the parent's whole extent along the other axis, so they split at the
        // same place.
        const f32 split =
            parent.isSplitByY ? (parent.rect.left + parent.rect.right) / 2 : (parent.rect.bottom + parent.rect.top) / 2;
        m_nodes[index].low = static_cast<u32>(m_nodes.size());
        m_nodes[index].high = m_nodes[index].low + 1;
        for (const Rect4f& rect : {low, high})
            m_nodes.push_back(
                {.rect = rect, .isSplitByY = !parent.isSplitByY, .split = split, .depth = parent.depth + 1});
    }

    void WriteNode(u32 index, TArray<u8>* tree, TArray<u8>* placements, TArray<u8>* models) {
        const Node& node = m_nodes[index];
        CByteWriter writer(*tree);
        const u32 offset = writer.Position();
        // Room for the children's offsets; a leaf keeps the zeros.
        writer.Write(u32{0});
        writer.Write(u32{0});
        writer.Write(node.split);
        writer.Write(static_cast<u32>(node.placements.size()));
        for (const u32 placement : node.placements)
            writer.Write(WritePlacement(m_placements[placement], placements, models));
        if (!node.low) return;
        for (const u32 child : {node.low, node.high}) {
            // The child starts where the list ends now. The comparison picks the second word for
            // the high child, whose offset is known only after the whole low subtree is written.
            writer.Overwrite(offset + (child == node.high) * sizeof(u32), writer.Position());
            WriteNode(child, tree, placements, models);
        }
    }

    static u32 WritePlacement(Placement& placement, TArray<u8>* out, TArray<u8>* models) {
        // A placement across a split is in several nodes, but is stored once.
        if (placement.index != NONE) return placement.index;
        placement.index = out->Count() / sizeof(StPlacement);
        if (placement.model->offset == NONE) WriteModel(*placement.model, models);
        StPlacement stored = {.model = placement.model->offset, .rows = {}, .key = placement.key};
        Invert(placement.basis, stored.rows);
        CByteWriter(*out).Write(stored);
        return placement.index;
    }

    // The cross products of the rows, divided by the determinant, are the columns of the inverse;
    // the offset is turned back and negated. At scale 2, a first row of {2, 0, 0, 10} becomes
    // {0.5, 0, 0, -5}, so world x 14 returns to 2.
    static void Invert(const Coord4f (&m)[3], Coord4f (&out)[3]) {
        constexpr f32 FLAT = 1e-8f;
        const Coord3f x{m[0].x, m[0].y, m[0].z}, y{m[1].x, m[1].y, m[1].z}, z{m[2].x, m[2].y, m[2].z};
        const Coord3f yz = MathCross(y, z), zx = MathCross(z, x), xy = MathCross(x, y);
        const f32 determinant = MathDot(x, yz);
        std::copy_n(m, 3, out);
        // A flattened basis has no inverse; `out` then keeps the copied rows.
        if (std::fabs(determinant) <= FLAT) return;
        const f32 columns[3][3] = {{yz.x, zx.x, xy.x}, {yz.y, zx.y, xy.y}, {yz.z, zx.z, xy.z}};
        for (u32 i = 0; i < 3; ++i) {
            const Coord3f row = Coord3f{columns[i][0], columns[i][1], columns[i][2]} * (1 / determinant);
            out[i] = {row.x, row.y, row.z, -(row.x * m[0].w + row.y * m[1].w + row.z * m[2].w)};
        }
    }

    static void WriteModel(SolidModel& model, TArray<u8>* out) {
        CByteWriter writer(*out);
        model.offset = writer.Position();
        writer.Write(static_cast<u32>(model.solids.size()));
        // Solids differ in length, so a table of offsets comes first and is filled in as each
        // begins. With three solids at the start of the list, the table is at 4 and the first
        // solid at 16; if that has six planes, the second is at 120.
        const u32 offsets = writer.Position();
        for (std::size_t i = 0; i < model.solids.size(); ++i)
            writer.Write(u32{0});
        for (u32 i = 0; i < model.solids.size(); ++i) {
            const Solid& solid = model.solids[i];
            writer.Overwrite(offsets + i * sizeof(u32), writer.Position());
            writer.Write(solid.flags & (SOLID_IN_STATE_1 | SOLID_IN_STATE_2 | SOLID_KINDS));
            writer.Write(static_cast<u32>(solid.planes.size()));
            writer.WriteArray<Coord4f>(solid.planes);
        }
    }

    std::unordered_map<std::u16string_view, SolidModel> m_models;  // the props and the zones keep the names
    std::vector<Placement> m_placements;
    std::vector<Node> m_nodes;
};

}  // namespace

bool StBloat(const MapParams& params, std::span<const u8> stripData, CProps* props, CZones* zones, TArray<u8>* out) {
    ASSERT(out);
    CByteReader reader(stripData);
    // Nothing has been appended to `out` when this fails.
    if (reader.Read<u32>() != SIGHT_MAGIC || reader.Read<u32>() != SIGHT_VERSION ||
        !MsChunkRead(MAP_STAGE_STRIP, reader, MS_CHUNK_END))
        return false;

    CSightBuilder builder(params.rect);
    std::vector<PrExportRecord> records;
    if (props) PrExport(*props, &records);
    for (const PrExportRecord& prop : records)
        if (!(prop.flags & PROP_WITHOUT_SIGHT))
            builder.Add(prop.modelName, prop.position, prop.forward, prop.up, prop.scale, prop.planeKey);
    std::vector<ZnPlacement> plants;
    if (zones) ZnGetPlacements(*zones, 1, 1, &plants);
    // Plants have no facing of their own here, so all get the same forward direction.
    for (const ZnPlacement& plant : plants)
        builder.Add(plant.modelName, plant.position, {0, 1, 0}, plant.up, plant.scale, NONE);

    CByteWriter writer(*out);
    writer.Write(SIGHT_MAGIC);
    writer.Write(SIGHT_VERSION);
    builder.Write(out);
    MsChunkWrite(MAP_STAGE_BLOAT, MS_CHUNK_END, 0, nullptr, out);
    return true;
}
