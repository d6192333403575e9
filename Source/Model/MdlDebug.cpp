/*
 * Builds the extra model that a CModel keeps in m_grEffectModel for one chosen display.
 * ModelSetDebugDisplay stores the choice, and ModelDebugModelRebuild replaces the old model by
 * what BuildDisplay makes. Hulls and paths are read from the collision file each time, surfaces
 * come from the meshes of the loaded geometry, and bounds, light and sounds are simple cylinders
 * and boxes. Displays of several parts gather their geosets in a CParts, which makes one model of
 * them.
 */
#include <algorithm>

#include "Base/Math.h"
#include "Graphics/GrFvf.h"
#include "Graphics/GrGeoset.h"
#include "Model/MdlTexInternal.h"

// A second model that shows what can't be seen of the first: where it is solid, where paths lead, how its surface and
// its bones lie.

namespace {

// What ModelSetDebugDisplay accepts. 0 shows nothing, and so does a number that isn't listed,
// because BuildDisplay then adds no parts.
enum EDisplay : u32 {
    DISPLAY_HULLS = 1,
    DISPLAY_COLLISION = 2,
    DISPLAY_COLLISION_AND_HULLS = 3,
    DISPLAY_PATHS = 4,
    DISPLAY_NORMALS = 5,
    DISPLAY_BONES = 6,
    DISPLAY_BOUNDS_0 = 7,
    DISPLAY_BOUNDS_1 = 8,
    DISPLAY_LIGHT = 9,
    DISPLAY_SOUNDS = 10,
};

constexpr u32 SEGMENTS = 30;  // of cylinders

// The parts of the display. Geosets are closed with it, materials belong to somebody else.
class CParts {
public:
    CParts() = default;
    ~CParts() {
        for (const HGrGeoset geoset : m_geosets)
            HandleClose(geoset);
    }
    CParts(const CParts&) = delete;
    CParts& operator=(const CParts&) = delete;
    // Takes over the geoset, so a borrowed one has to be duplicated before. The material is only
    // noted and must stay open until Build is done.
    void Add(HGrGeoset geoset, HGrMaterial material, GrColor color = 0xFFFFFFFF) {
        m_geosets.push_back(geoset);
        m_materials.push_back(material);
        m_colors.push_back(color);
    }
    // The destructor closes the geosets soon after this, so the model has to hold references of
    // its own. Without parts the answer is a null handle, which ModelDebugModelRebuild takes as
    // nothing to show.
    HGrModel Build() const {
        if (m_geosets.empty()) return {};
        return GrModelCreate(static_cast<u32>(m_geosets.size()), m_geosets.data(), m_materials.data(), m_colors.data());
    }

private:
    std::vector<HGrGeoset> m_geosets;
    std::vector<HGrMaterial> m_materials;
    std::vector<GrColor> m_colors;
};

struct Shape {  // of positions alone
    std::vector<Coord3f> vertices;
    std::vector<u16> indices;

    // The order names corners of this quad, three for each triangle. Indices have 16 bits, so
    // 16384 quads fill a shape, the last with vertices 65532 to 65535, and further ones are
    // dropped.
    void AddQuad(const Coord3f (&corners)[4], std::initializer_list<u32> order) {
        const u32 first = static_cast<u32>(vertices.size());
        if (first + 4 > 0x10000) return;
        vertices.insert(vertices.end(), std::begin(corners), std::end(corners));
        for (const u32 corner : order)
            indices.push_back(static_cast<u16>(first + corner));
    }
    void AddTo(CParts* parts, EModelMaterial material) const {
        if (indices.empty()) return;
        parts->Add(GrGeosetCreate(static_cast<u32>(vertices.size()), GR_FVF_POSITION, vertices.data(),
                                  static_cast<u32>(indices.size()), indices.data()),
                   ModelGetMaterial(material));
    }
};

class CCollisionFile {
public:
    explicit CCollisionFile(const CModelGeometry& geometry) : m_file(ModelOpenCollisionData(geometry.m_name.c_str())) {}
    ~CCollisionFile() { HandleCloseSafe(m_file); }
    CCollisionFile(const CCollisionFile&) = delete;
    CCollisionFile& operator=(const CCollisionFile&) = delete;
    HFile Get() const { return m_file; }

private:
    const HFile m_file;
};

// ---- Hulls ----

std::vector<Coord3f> Clip(const std::vector<Coord3f>& polygon, const Coord4f& plane) {
    std::vector<Coord3f> clipped;
    // Corners at 0 or less stay, and an edge that changes sides adds the point where it crosses:
    // distances of -1 and 3 put it at -1 / -4, a quarter of the way from a to b. A corner right on
    // the plane is kept and makes no crossing, so it isn't doubled.
    const auto distance = [&](const Coord3f& p) { return p.x * plane.x + p.y * plane.y + p.z * plane.z + plane.w; };
    for (std::size_t i = 0; i < polygon.size(); ++i) {
        const Coord3f &a = polygon[i], &b = polygon[(i + 1) % polygon.size()];
        const f32 distanceA = distance(a), distanceB = distance(b);
        if (distanceA <= 0) clipped.push_back(a);
        if ((distanceA < 0 && distanceB > 0) || (distanceA > 0 && distanceB < 0))
            clipped.push_back(a + (b - a) * (distanceA / (distanceA - distanceB)));
    }
    return clipped;
}

// The solid behind all of the planes: each is a face of it, as far as the others let it.
HGrGeoset BuildHull(std::span<const Coord4f> planes) {
    struct Vertex {
        Coord3f position, normal;
        Coord2f uv;
    };
    std::vector<Vertex> vertices;
    std::vector<u16> indices;
    for (const Coord4f& plane : planes) {
        constexpr f32 FAR = 100000;
        // For a normal of length 1 this is the point of the plane nearest to the origin: normal
        // (0, 0, 1) and w -5 give (0, 0, 5). The face begins there as a huge square that the other
        // planes cut down.
        const Coord3f normal = {plane.x, plane.y, plane.z}, middle = normal * -plane.w;
        // The cross product with an axis almost parallel to the normal would come out near zero
        // and give no usable direction, hence another axis when z dominates.
        const Coord3f axis = std::abs(normal.z) > 0.95f ? Coord3f{1, 0, 0} : Coord3f{0, 0, -1};
        const Coord3f u = MathNormalize(MathCross(normal, axis)), v = MathCross(normal, u);
        std::vector<Coord3f> face = {middle + (u + v) * FAR, middle + (u - v) * FAR, middle - (u + v) * FAR,
                                     middle + (v - u) * FAR};
        for (const Coord4f& other : planes)
            if (&other != &plane) face = Clip(face, other);
        const u32 first = static_cast<u32>(vertices.size());
        // A plane that the others cut off entirely has no face. A face that would go beyond the
        // 16-bit indices is skipped, too.
        if (face.size() < 3 || first + face.size() > 0x10000) continue;
        for (const Coord3f& position : face)
            vertices.push_back({position, normal, {}});
        // A fan from corner 0: four corners give 0, 2, 1 and 0, 3, 2. The face goes round the
        // other way, so this order makes the cross product of a triangle's edges point along the
        // normal.
        for (u32 i = 2; i < face.size(); ++i)
            for (const u32 corner : {0u, i, i - 1})
                indices.push_back(static_cast<u16>(first + corner));
    }
    if (indices.empty()) return {};
    return GrGeosetCreate(static_cast<u32>(vertices.size()), GR_FVF_POSITION | GR_FVF_NORMAL | GR_FVF_TEXCOORDS(1),
                          vertices.data(), static_cast<u32>(indices.size()), indices.data());
}

// The order of the tests decides: flags 5 get the colour of bit 0x1, and 12 has to be asked for
// before 0x4, which it contains. Only hulls without flags are opaque.
GrColor GetHullColor(u32 flags) {
    const u32 alpha = flags ? 96 : 255;
    if (flags & 0x1) return GrColorMake(0, 255, 0, alpha);
    if (flags & 0x2) return GrColorMake(0, 0, 255, alpha);
    if (flags == 12) return GrColorMake(207, 96, 96, alpha);
    if (flags & 0x4) return GrColorMake(255, 255, 0, alpha);
    return flags & 0x8 ? GrColorMake(0, 255, 255, alpha) : GrColorMake(0, 0, 0, alpha);
}

void AddHulls(const CModelGeometry& geometry, CParts* parts) {
    const CCollisionFile file(geometry);
    if (!file.Get()) return;
    TArray<u32> flags, planeCounts;
    TArray<Coord4f> planes;
    ModelReadPlanes(file.Get(), &flags, &planeCounts, &planes);
    // The planes of all hulls lie in one array: counts of 6 and 5 give hull 0 the planes 0 to 5
    // and hull 1 the planes 6 to 10. The start moves on even if a hull comes out empty.
    u32 first = 0;
    for (u32 i = 0; i < planeCounts.Count(); first += planeCounts[i++])
        if (const HGrGeoset hull = BuildHull(planes.Span().subspan(first, planeCounts[i])))
            parts->Add(hull, ModelGetMaterial(MODEL_MATERIAL_FLAT), GetHullColor(flags[i]));
}

// ---- Paths ----

template <class S, class P>
void ForEachSegment(const CModelGeometry& geometry, const S& visitSegment, const P& visitPoint) {
    const CCollisionFile file(geometry);
    if (!file.Get()) return;
    TArray<MdlFilePathPoint> points;  // each is joined to the next one, until a strip ends
    ModelReadFileInfo(file.Get(), nullptr, nullptr, &points, nullptr);
    // Points A, B, C with the end flag and D with the single flag give the segments AB and BC and
    // the point D. The last point of the file starts no segment, whatever its flags. The portal of
    // a segment's first point makes it a raised one.
    for (u32 i = 0; i < points.Count(); ++i) {
        const MdlFilePathPoint& point = points[i];
        if (point.flags & MODEL_FLAG_COLLISION_SINGLE)
            visitPoint(point.position);
        else if (!(point.flags & MODEL_FLAG_COLLISION_END) && i + 1 < points.Count())
            visitSegment(point.position, points[i + 1].position, point.portal != 0);
    }
}

void AddWalls(const CModelGeometry& geometry, CParts* parts) {
    // Duplicated because CParts closes what it gets, while the geometry keeps its own.
    for (const HGrGeoset layer : geometry.m_collisions)
        parts->Add(HandleDuplicate(layer), ModelGetMaterial(MODEL_MATERIAL_TRANSLUCENT_BLUE));
    Shape walls[2];  // of paths on the ground, and of raised ones
    ForEachSegment(
        geometry,
        [&](const Coord3f& start, const Coord3f& end, bool isRaised) {
            const Coord3f low = {0, 0, isRaised ? -25.0f : -100.0f}, high = {0, 0, isRaised ? 0.0f : 100.0f};
            walls[isRaised].AddQuad({start + low, start + high, end + high, end + low}, {0, 1, 2, 0, 2, 3});
        },
        [](const Coord3f&) {});
    walls[0].AddTo(parts, MODEL_MATERIAL_TRANSLUCENT_RED);
    walls[1].AddTo(parts, MODEL_MATERIAL_TRANSLUCENT_GREEN);
}

void AddPaths(const CModelGeometry& geometry, CParts* parts) {
    Shape strips[2], points;
    ForEachSegment(
        geometry,
        [&](const Coord3f& start, const Coord3f& end, bool isRaised) {
            // The length, 10 or 5, is half the width of the strip. A way of (10, 0) gives the side
            // (0, 10, 0). The corners zigzag from side to side, hence another order of indices
            // than for the walls.
            const Coord2f way = MathNormalize(Coord2f{end.x - start.x, end.y - start.y}) * (isRaised ? 5.0f : 10.0f);
            const Coord3f side = {-way.y, way.x, 0};
            strips[isRaised].AddQuad({start - side, start + side, end - side, end + side}, {0, 1, 2, 1, 2, 3});
        },
        [&](const Coord3f& p) {
            constexpr f32 HALF = 20;
            points.AddQuad({p + Coord3f{-HALF, -HALF, 0}, p + Coord3f{-HALF, HALF, 0}, p + Coord3f{HALF, HALF, 0},
                            p + Coord3f{HALF, -HALF, 0}},
                           {0, 1, 2, 0, 2, 3});
        });
    strips[0].AddTo(parts, MODEL_MATERIAL_RED);
    strips[1].AddTo(parts, MODEL_MATERIAL_GREEN);
    points.AddTo(parts, MODEL_MATERIAL_WHITE);
}

// ---- Surfaces; they move like the model's own ----

HGrGeoset CreateGrouped(const MdlMesh& mesh, u32 vertexCount, u32 fvf, const void* vertices,
                        const std::vector<u16>& indices) {
    // The geoset gets the mesh's groups and transforms unchanged, so the vertices handed in must
    // carry group numbers of this mesh.
    return GrGeosetCreateGrouped(vertexCount, fvf, vertices, static_cast<u32>(indices.size()), indices.data(),
                                 static_cast<u32>(mesh.groupSizes.size()), mesh.groupSizes.data(),
                                 static_cast<u32>(mesh.transforms.size()), mesh.transforms.data());
}

// A line along each normal, tangent and bitangent: a triangle with two corners at one place.
HGrGeoset BuildNormals(const MdlMesh& mesh) {
    constexpr f32 LENGTH = 4;
    const u32 stride = GrFvfGetStride(mesh.fvf);
    std::vector<u8> vertices;
    std::vector<u16> indices;
    for (const u32 component : {GR_FVF_NORMAL, GR_FVF_TANGENT, GR_FVF_BITANGENT}) {
        // A mesh without normals still gets lines, along the default direction (0, 0, -1); missing
        // tangents and bitangents are left out.
        if (component != GR_FVF_NORMAL && !(mesh.fvf & component)) continue;
        for (u32 i = 0; i < mesh.vertexCount; ++i) {
            const u8* const vertex = &mesh.vertices[std::size_t{i} * stride];
            const std::size_t first = vertices.size() / stride;
            if (first + 2 > 0x10000) break;
            vertices.insert(vertices.end(), vertex, vertex + stride);
            vertices.insert(vertices.end(), vertex, vertex + stride);
            Coord3f position, direction = {0, 0, -1};
            std::memcpy(&position, vertex, sizeof position);
            // The components lie in the order of their bits, so the stride of all lower bits is
            // the offset of this one: for a bit 0x8 the mask would be 0x7.
            if (mesh.fvf & component)
                std::memcpy(&direction, vertex + GrFvfGetStride(mesh.fvf & (component - 1)), sizeof direction);
            position += direction * LENGTH;
            // Only the position of the second copy moves. It keeps the group of the first, so both
            // ends follow the same bones.
            std::memcpy(&vertices[(first + 1) * stride], &position, sizeof position);
            for (const std::size_t corner : {first, first + 1, first + 1})
                indices.push_back(static_cast<u16>(corner));
        }
    }
    return CreateGrouped(mesh, static_cast<u32>(vertices.size() / stride), mesh.fvf, vertices.data(), indices);
}

// White, red, green and blue for one to four bones.
HGrGeoset BuildBoneInfluences(const MdlMesh& mesh) {
    struct Vertex {
        Coord3f position;
        u32 group = 0;
        GrColor color;
    };
    constexpr GrColor COLORS[] = {0xFFFFFFFF, 0xFFFF0000, 0xFF00FF00, 0xFF0000FF};
    const u32 stride = GrFvfGetStride(mesh.fvf);
    std::vector<Vertex> vertices(mesh.vertexCount);
    for (u32 i = 0; i < mesh.vertexCount; ++i) {
        const u8* const source = &mesh.vertices[std::size_t{i} * stride];
        std::memcpy(&vertices[i].position, source, sizeof(Coord3f));
        if (mesh.fvf & GR_FVF_GROUP) std::memcpy(&vertices[i].group, source + sizeof(Coord3f), sizeof(u32));
        // The number of bones in the group picks the colour: 1 gives entry 0, 4 gives entry 3, and
        // 5 begins again at 0. Without a group component the vertex belongs to group 0.
        vertices[i].color = COLORS[(mesh.groupSizes[vertices[i].group] - 1) % arrsize(COLORS)];
    }
    return CreateGrouped(mesh, mesh.vertexCount, GR_FVF_POSITION | GR_FVF_GROUP | GR_FVF_DIFFUSE, vertices.data(),
                         mesh.indices[0]);
}

void AddSurfaces(const CModel& model, HGrGeoset (*build)(const MdlMesh& mesh), EModelMaterial material, CParts* parts) {
    for (const MdlMesh& mesh : model.m_geom->m_meshes)
        parts->Add(build(mesh), ModelGetMaterial(material));
    // m_submodelMtls lists meshes, clouds, cloths, lightnings and streaks in this order, so the
    // loops below must keep it. With 3 meshes and 2 clouds, the clouds take entries 3 and 4 and
    // the first cloth takes 5.
    u32 submodel = static_cast<u32>(model.m_geom->m_meshes.size());
    const auto addEffect = [&](HGrGeoset geoset) {
        parts->Add(HandleDuplicate(geoset), model.m_iOpaqueMtls->mtls[model.m_geom->m_submodelMtls[submodel++]]);
    };
    for (const MdlCloudRef& cloud : model.m_clouds)
        addEffect(cloud.cloud);
    for (const HGrCloth cloth : model.m_iCloths)
        addEffect(cloth);
    for (const HGrLightning lightning : model.m_iLightnings)
        addEffect(lightning);
    for (const HGrStreak streak : model.m_streaks)
        addEffect(streak);
}

// ---- Markers ----

HGrModel BuildBounds(const MdlExtents& bounds) {
    // Heights count upwards but z downwards, so the signs change. The cylinder reaches to the
    // origin unless the bounds lie wholly above it: top 72 and bottom 10 give -72 to -10, top 72
    // and bottom 0 give -72 to 0, and top -10 gives 0 to 10.
    const Coord2f zRange = bounds.top < 0      ? Coord2f{0, -bounds.top}
                           : bounds.bottom > 0 ? Coord2f{-bounds.top, -bounds.bottom}
                                               : Coord2f{-bounds.top, 0};
    const HGrMaterial material = GrBuildSolidMaterial(0x80808080);
    const HGrModel model = GrBuildCylinderModel({}, bounds.radius, zRange, SEGMENTS, material);
    HandleClose(material);
    return model;
}

// One column at the origin, wherever the lights are; BuildDisplay only asks that there is one.
HGrModel BuildLight() {
    const HGrMaterial material = GrBuildColorMaterial(0xA8FFFF00, GR_MATERIAL_NO_HAZE, 0);
    const HGrModel model = GrBuildCylinderModel({}, 100, {-5000, 5000}, SEGMENTS, material);
    HandleClose(material);
    return model;
}

HGrModel BuildSounds(const CModelSkeleton& skeleton) {
    constexpr f32 HALF = 5, DEFAULT_RANGE = 1080, DEPTH = 50;
    const HGrMaterial place = GrBuildColorMaterial(0xA80000FF, GR_MATERIAL_NO_HAZE | GR_MATERIAL_DISABLE_CULLING, 0);
    const HGrMaterial reach = GrBuildColorMaterial(0x7F00FF00, GR_MATERIAL_NO_HAZE | GR_MATERIAL_NO_DEPTH_WRITE, 0);
    CParts parts;
    for (const MdlFileSound& sound : skeleton.m_data->sounds) {
        // A box 10 wide marks the place. The cylinder has the sound's range as its radius, or 1080
        // if the range isn't above 0, and spans 50 units from the sound towards smaller z.
        const Coord3f at = {f32(sound.x), f32(sound.y), f32(sound.z)}, half = {HALF, HALF, HALF};
        parts.Add(GrBuildBoxGeoset(at - half, at + half), place);
        parts.Add(GrBuildCylinderGeoset({at.x, at.y}, sound.range > 0 ? f32{sound.range} : DEFAULT_RANGE,
                                        {at.z, at.z - DEPTH}, SEGMENTS),
                  reach);
    }
    const HGrModel model = parts.Build();
    // CParts doesn't close materials, so they are closed here, after Build has used them.
    HandleClose(place);
    HandleClose(reach);
    return model;
}

HGrModel BuildDisplay(const CModel& model, u32 type) {
    const CModelGeometry& geometry = *model.m_geom;
    CParts parts;
    switch (type) {
        case DISPLAY_HULLS:
            AddHulls(geometry, &parts);
            break;
        case DISPLAY_COLLISION:
            AddWalls(geometry, &parts);
            break;
        case DISPLAY_COLLISION_AND_HULLS:
            AddWalls(geometry, &parts);
            AddHulls(geometry, &parts);
            break;
        case DISPLAY_PATHS:
            AddPaths(geometry, &parts);
            break;
        case DISPLAY_NORMALS:
            AddSurfaces(model, BuildNormals, MODEL_MATERIAL_WHITE_LINES, &parts);
            break;
        case DISPLAY_BONES:
            AddSurfaces(model, BuildBoneInfluences, MODEL_MATERIAL_ERROR, &parts);
            break;
        case DISPLAY_BOUNDS_0:
        case DISPLAY_BOUNDS_1:
            return BuildBounds(model.m_skel->m_extents[type - DISPLAY_BOUNDS_0]);
        case DISPLAY_LIGHT:
            return geometry.m_lights.empty() ? HGrModel() : BuildLight();
        case DISPLAY_SOUNDS:
            return BuildSounds(*model.m_skel);
        default:
            break;
    }
    return parts.Build();
}

}  // namespace

void ModelDebugModelRebuild(CModel* model) {
    // The old model goes first, so that none of the returns below leaves it behind. If the model
    // isn't loaded yet, m_debugDisplay remains, and a call after loading builds the display.
    HandleCloseSafe(std::exchange(model->m_grEffectModel, {}));
    model->m_flags &= ~MODEL_FLAG_POSE_EFFECT_MODEL;
    if (!model->m_debugDisplay || !(model->m_flags & MODEL_FLAG_LOADED)) return;
    model->m_grEffectModel = BuildDisplay(*model, model->m_debugDisplay);
    if (!model->m_grEffectModel) return;
    GrModelSetTag(model->m_grEffectModel, ExtractArchiveFileId(model->m_skel->m_name.c_str()) | 0xD0000000);
    // These two are made of vertices with bone groups and have to be posed with the skeleton; for
    // the other displays the flag stays off.
    if (model->m_debugDisplay == DISPLAY_NORMALS || model->m_debugDisplay == DISPLAY_BONES)
        model->m_flags |= MODEL_FLAG_POSE_EFFECT_MODEL;
    model->m_flags |= MODEL_FLAG_DIRTY;
}

void ModelSetDebugDisplay(HModel handle, u32 type) {
    CModel* model = ModelFromHandle(handle);
    model->m_debugDisplay = type;
    ModelDebugModelRebuild(model);
}
