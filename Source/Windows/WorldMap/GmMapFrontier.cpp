/*
 * Draws the border between two factions' lands as textured strips, one on each side.
 * CMapFrontier::UpdateControlPoints hands the places to the field and rebuilds both models when
 * one has changed. For each faction the field samples the balance of influence on a raster,
 * CContour finds where its sign changes and ties these crossings into chains, and AddStrip turns
 * the chains into quads. One sign convention runs through it all: positive on the own side, with
 * the gradient pointing away from it.
 */
#include "Windows/WorldMap/GmMapFrontier.h"

#include "Graphics/GrDevice.h"
#include "Graphics/GrMaterial.h"
#include "Text/ConstMission.h"

namespace {

using Sample = CMapFrontierField::Sample;
using Chain = CMapFrontierField::Chain;

// An influence falls like 1 / (1 + distance / width) up to the start, and from there in a straight line to 0.
constexpr f32 FALLOFF_WIDTH = 20, FALLOFF_START = 500, FALLOFF_END = 1000;
// Lets the two branches meet at the start, where both give 1 / 26, about 0.038; the rest of the
// way takes that down to 0.
constexpr f32 FALLOFF_SLOPE = 1 / (FALLOFF_START / FALLOFF_WIDTH + 1) / (FALLOFF_END - FALLOFF_START);
constexpr f32 RASTER_STEP = 25;
constexpr f32 WEIGHT_UNSEEN = 0.17f, WEIGHT_OPAQUE = 0.18f;
constexpr f32 STRIP_WIDTH = 32, TEXTURE_SCALE = 0.5f;

struct Influence {
    void Add(Coord2f offset) {  // from the place
        const f32 distance = UiLength(offset);
        if (distance >= FALLOFF_END) return;
        const bool isNear = distance < FALLOFF_START;
        const f32 weight = isNear ? 1 / (distance / FALLOFF_WIDTH + 1) : (FALLOFF_END - distance) * FALLOFF_SLOPE;
        sum += weight;
        // The factor is the steepness of the weight at this distance. As the offset leads away
        // from the place, the sum points to where the influence falls.
        gradient = gradient + MathNormalize(offset) * (isNear ? weight * weight / FALLOFF_WIDTH : FALLOFF_SLOPE);
    }
    f32 GetStrength() const { return sum / (sum + 1); }
    Coord2f GetGradient() const { return gradient * (1 / (sum + 1)); }

    f32 sum = 0;
    Coord2f gradient;
};

// The points where the line crosses the raster, each tied to its neighbours along the line.
class CContour {
public:
    static constexpr u32 NONE = ~0u;

    u32 AddCrossing(const Sample& a, const Sample& b) {
        // A value of exactly 0 counts as the other side, so the two can't be equal below and the
        // division is never by 0. Values of 0.3 and -0.1 put the crossing at 0.3 / 0.4, three
        // quarters of the way to b.
        if ((a.value > 0) == (b.value > 0)) return NONE;
        const f32 part = a.value / (a.value - b.value);
        m_nodes.push_back({{a.position + (b.position - a.position) * part, 0,
                            a.gradient + (b.gradient - a.gradient) * part, std::lerp(a.weight, b.weight, part)}});
        return static_cast<u32>(m_nodes.size() - 1);
    }

    void LinkCell(u32 lower, u32 left, u32 right, u32 top) {  // its sides
        // A cell has none, two or four crossings. Four are tied as these two pairs. Two that are
        // neither pair lie one on the lower or left side and one on the top or right, and std::min
        // finds them because NONE is the largest u32.
        const bool isOldPair = Link(lower, left), isNewPair = Link(top, right);
        if (!isOldPair && !isNewPair) Link(std::min(lower, left), std::min(top, right));
    }

    std::vector<Chain> TakeChains() {
        std::vector<Chain> chains;
        // Open lines go first, each from an end, which has no second link; started in the middle,
        // such a line would be cut in pieces. What is left after that are loops.
        for (const bool takesLoops : {false, true})
            for (u32 i = 0; i < m_nodes.size(); ++i)
                if (!m_nodes[i].isTaken && (takesLoops || m_nodes[i].links[1] == NONE)) chains.push_back(Walk(i));
        return chains;
    }

private:
    struct Node {
        Sample sample;
        u32 links[2] = {NONE, NONE};
        bool isTaken = false;
    };

    bool Link(u32 a, u32 b) {
        if (a == NONE || b == NONE) return false;
        m_nodes[a].links[m_nodes[a].links[0] != NONE] = b;
        m_nodes[b].links[m_nodes[b].links[0] != NONE] = a;
        return true;
    }

    Chain Walk(u32 at) {
        Chain chain;
        for (u32 from = NONE; at != NONE;) {
            Node& node = m_nodes[at];
            chain.push_back(node.sample);
            // The sample is added before this test, so a loop gets its first one a second time and
            // closes.
            if (std::exchange(node.isTaken, true)) break;
            // Takes the link that doesn't lead back; at the far end that is NONE.
            from = std::exchange(at, node.links[node.links[0] == from]);
        }
        return chain;
    }

    std::vector<Node> m_nodes;
};

f32 GetOpacity(const Sample& node) {
    // One place of the others 100 units away weighs 1 / 6, about 0.167, and leaves the line
    // unseen; at 80 units it weighs 0.2, which is opaque. Where the others have no influence at
    // all, nothing is drawn.
    return std::clamp((node.weight - WEIGHT_UNSEEN) / (WEIGHT_OPAQUE - WEIGHT_UNSEEN), 0.0f, 1.0f);
}

Coord2f GetAcross(const Sample& node) {  // from the line to the strip's other edge
    return MathNormalize(node.gradient) * -STRIP_WIDTH;
}

void AddRung(CMapFrontierField::Strips* strips, const Sample& node, f32 u) {
    const Coord2f outer = node.position + GetAcross(node);
    strips->vertices.push_back({{outer.x, outer.y}, MapWhite(GetOpacity(node)), {u, 1}});
    strips->vertices.push_back({{node.position.x, node.position.y}, MapWhite(GetOpacity(node)), {u, 0}});
}

void AddStrip(CMapFrontierField::Strips* strips, const Chain& chain) {
    constexpr f32 U_LIMIT = 1000;  // beyond it a texture's coordinates get coarse
    f32 u = 0;
    bool isJoined = false;
    for (std::size_t i = 1; i < chain.size(); ++i) {
        const Sample &from = chain[i - 1], &to = chain[i];
        // Taking off whole repeats keeps the picture in step: 1003.5 becomes 3.5. The last rung
        // still has the old coordinate, so the next quad can't share it.
        if (u > U_LIMIT) {
            u -= U_LIMIT;
            isJoined = false;
        }
        const f32 length = UiLength(to.position - from.position + (GetAcross(to) - GetAcross(from)) * 0.5f);
        // Parallel rungs give 64 / 4 = 16, so 25 straight units advance u by about 0.78. Opposite
        // rungs would cancel out to 0, hence the lower limit for the division.
        const f32 width = std::max(UiLength(GetAcross(to) + GetAcross(from)) / 4, 1.0f);
        const f32 fromU = std::exchange(u, u + length / width * TEXTURE_SCALE);
        const bool isSeen = GetOpacity(from) > 0 || GetOpacity(to) > 0;
        if (isSeen) {
            if (!isJoined) AddRung(strips, from, fromU);
            AddRung(strips, to, u);
            MapAddQuadIndices(&strips->indices, strips->vertices.size());
        }
        isJoined = isSeen;
    }
}

// Faded by the vertices and by the model; a device that can't do both leaves the model out.
MapMaterial CreateMaterial(u32 kind) {
    constexpr u32 FILES[] = {265588, 265590};
    constexpr u32 STAGES = 2, BUFFER_OP = GR_TEXOP_BLEND;
    constexpr u32 ARGS[STAGES] = {GR_STAGE_TEXTURE | GR_STAGE_ALPHA_DIFFUSE, GR_STAGE_ALPHA_FACTOR};
    constexpr u32 COLOR_OPS[STAGES] = {GR_TEXOP_LOAD, GR_TEXOP_FIRST_EFFECT};
    constexpr u32 ALPHA_OPS[STAGES] = {GR_TEXOP_MODULATE, GR_TEXOP_MODULATE};
    constexpr u32 FLAGS[STAGES] = {GR_TEXFLAG_CLAMP_V, 0};
    constexpr i32 ARRAYS[STAGES] = {0, -1}, TRANSFORMS[STAGES] = {-1, -1};
    const MapTexture texture = UiLoadTexture(FILES[kind], 0);
    const HGrTexture textures[STAGES] = {texture, {}};
    MapMaterial material = GrMaterialCreateStages(1, &BUFFER_OP, &STAGES, STAGES, ARGS, textures, COLOR_OPS, ALPHA_OPS,
                                                  FLAGS, ARRAYS, TRANSFORMS, GR_MATERIAL_FLAT, GR_SORT_PLAIN);
    if (GrDeviceValidateMaterial({}, material)) return material;
    return UiCreateMaterial(texture,
                            {GR_TEXOP_BLEND, GR_TEXFLAG_MODULATE_ARG | GR_TEXFLAG_LIT_ALPHA | GR_TEXFLAG_CLAMP_V});
}

}  // namespace

bool CMapFrontierField::SetControlPoint(u32 mission, u32 kind, Coord2f position) {
    if (kind == MAP_FACTION_NONE) return m_points.erase(mission);
    const ControlPoint point{kind, position};
    const auto [entry, isNew] = m_points.emplace(mission, point);
    return isNew || std::exchange(entry->second, point) != point;
}

Sample CMapFrontierField::Evaluate(u32 kind, Coord2f position) const {
    Influence own, others;
    for (const auto& [mission, point] : m_points)
        (point.kind == kind ? own : others).Add(position - point.position);
    return {position, own.GetStrength() - others.GetStrength(), own.GetGradient() - others.GetGradient(), others.sum};
}

MapArea CMapFrontierField::CalculateRasterBounds() const {
    // Starts inside out, so that the first place sets both corners. Without a place, the area of
    // size 0 gives no raster.
    MapArea bounds{MAP_NOWHERE, -MAP_NOWHERE};
    for (const auto& [mission, point] : m_points)
        bounds = bounds.United({point.position, point.position});
    return m_points.empty() ? MapArea{} : bounds.Grown({FALLOFF_END, FALLOFF_END});
}

std::vector<Chain> CMapFrontierField::BuildChains(u32 kind) const {
    struct Column {
        Sample sample;
        u32 top = CContour::NONE;  // between it and the one to its left
    };
    const MapArea bounds = CalculateRasterBounds();
    const Coord2f cells = bounds.Size() * (1 / RASTER_STEP);
    std::vector<Column> columns(static_cast<u32>(std::ceil(cells.x)));  // before x of this row, from x on of the last
    CContour contour;
    for (u32 y = 0; static_cast<f32>(y) < cells.y; ++y) {
        u32 left = CContour::NONE;
        for (u32 x = 0; x < columns.size(); ++x) {
            const Sample sample = Evaluate(kind, bounds.min + MapToFloat({x + 1, y + 1}) * RASTER_STEP);
            // At this point columns[x] is still of the row before, while columns[x - 1] is already
            // of this one. The first row and the first column have no such neighbour, so their
            // cells are open on those sides and link nothing.
            const u32 right = y ? contour.AddCrossing(columns[x].sample, sample) : CContour::NONE;
            const u32 top = x ? contour.AddCrossing(columns[x - 1].sample, sample) : CContour::NONE;
            contour.LinkCell(columns[x].top, left, right, top);
            columns[x] = {sample, top};
            left = right;
        }
    }
    return contour.TakeChains();
}

CMapFrontierField::Strips CMapFrontierField::BuildStrips(u32 kind) const {
    Strips strips;
    for (const Chain& chain : BuildChains(kind))
        AddStrip(&strips, chain);
    return strips;
}

CMapFrontier::CMapFrontier(u32 world) : m_world(world) {
    UpdateControlPoints();
}

void CMapFrontier::UpdateControlPoints() {
    bool isChanged = false;
    for (u32 mission = 0; mission < MISSIONS; ++mission)
        if (const MissionRow& row = ConstMissionGetData(mission); row.world == m_world && row.marker.x && row.marker.y)
            isChanged |=
                m_field.SetControlPoint(mission, MapGetLocationFaction(mission), MapFlip(MapToFloat(row.marker)));
    if (!isChanged) return;
    // Both are rebuilt, since a place counts as an own one for one kind and among the others for
    // the other.
    for (u32 kind = 0; kind < KINDS; ++kind) {
        constexpr u32 FVF = GR_FVF_POSITION | GR_FVF_DIFFUSE | GR_FVF_TEXCOORDS(1);
        const auto [vertices, indices] = m_field.BuildStrips(kind);
        m_models[kind] =
            indices.empty() ? MapModel{} : UiCreateModel(MapCreateGeoset(FVF, vertices, indices), CreateMaterial(kind));
    }
}

void CMapFrontier::Render(f32 opacity) const {
    for (const MapModel& model : m_models) {
        if (model) GrModelSetColor(model, MapWhite(opacity));
        MapRender(model);
    }
}
