/*
 * Creates indexed triangle geometry and tests it against rays and moving spheres. Vertices sit in
 * a counted object that several geosets can share, while each geoset owns its index block. All
 * queries go through one walk that first rejects the whole geoset by its group bounds, then places
 * the vertices in the world and hands over triangle by triangle. Sweeps narrow the caller's
 * distance as they go, while probes look at triangles in a frame along the ray.
 */
#include "Graphics/GrGeoset.h"

#include "Base/Math.h"
#include "Graphics/DeviceInternal.h"
#include "Graphics/GeosetInternal.h"
#include "Graphics/GrFvf.h"
#include "Graphics/GrTransform.h"

namespace {

// Blocks that a caller hands over are its own allocations; all others are copied.
template <class T>
T* TakeOrCopy(const T* data, std::size_t bytes, bool take) {
    // A taken index block ends in MemFree, so it must come from the matching allocator, and the
    // caller must not free it.
    return take ? const_cast<T*>(data) : static_cast<T*>(MemDup(data, bytes));
}

// Gives back a block that the geoset will own. Without indices it numbers the vertices in order
// and overwrites the caller's count with a multiple of three: 10 vertices give 9 indices.
u16* MakeIndices(u32 vertexCount, u32* indexCount, const u16* indices, bool take) {
    if (indices) return TakeOrCopy(indices, *indexCount * sizeof(u16), take);
    // A 16-bit index reaches 65535 at most, hence 0x10000 vertices.
    ASSERT(vertexCount <= 0x10000);
    *indexCount = vertexCount - vertexCount % 3;
    u16* made = static_cast<u16*>(MemAlloc(*indexCount * sizeof(u16)));
    for (u32 i = 0; i < *indexCount; ++i)
        made[i] = static_cast<u16>(i);
    return made;
}

HGrGeoset MakeHandle(CGrGeoset* geoset) {
    return HandleCreate<HGrGeoset>(geoset, "HGrGeoset", GR_KEY_GEOMETRY);
}

// Solves for the barycentric coordinates u and v and the distance t along the ray. The sign of the
// determinant does not matter, so both faces are hit. The result is written only for a hit nearer
// than maxDistance, in units of the direction's length.
bool IntersectRay(const Coord3f& origin, const Coord3f& direction, const Coord3f& a, const Coord3f& b, const Coord3f& c,
                  f32 maxDistance, f32* distance) {
    const Coord3f ab = b - a, ac = c - a, p = MathCross(direction, ac);
    const f32 determinant = MathDot(ab, p);
    // Zero when the ray runs parallel to the triangle or the triangle has no area.
    if (!determinant) return false;
    const f32 inverse = 1 / determinant;
    const Coord3f s = origin - a;
    const f32 u = MathDot(s, p) * inverse;
    // The negated form also turns away NaN, as do the two tests below.
    if (!(u >= 0 && u <= 1)) return false;
    const Coord3f q = MathCross(s, ab);
    const f32 v = MathDot(direction, q) * inverse;
    if (!(v >= 0 && u + v <= 1)) return false;
    const f32 t = MathDot(ac, q) * inverse;
    if (!(t >= 0 && t < maxDistance)) return false;
    *distance = t;
    return true;
}

// Whether a ray, or a sphere that moves along it, meets the box within the distance.
bool TouchesBounds(const GrBounds& bounds, const Coord3f& origin, const Coord3f& direction, f32 radius, f32 distance) {
    // The interval of the ray still inside all axes so far; each clip narrows it. From x = -5
    // along +1, a box of 0..2 with radius 1 becomes -1..3 and gives 4..8, which a distance of 3
    // does not reach.
    f32 enter = 0, leave = distance;
    const auto clip = [&](f32 from, f32 along, f32 minimum, f32 maximum) {
        minimum -= radius;
        maximum += radius;
        // Without movement on this axis a division by zero would follow, so the start alone
        // decides.
        if (!along) return from >= minimum && from <= maximum;
        const f32 t1 = (minimum - from) / along, t2 = (maximum - from) / along;
        enter = std::max(enter, std::min(t1, t2));
        leave = std::min(leave, std::max(t1, t2));
        return enter <= leave;
    };
    return clip(origin.x, direction.x, bounds.minimum.x, bounds.maximum.x) &&
           clip(origin.y, direction.y, bounds.minimum.y, bounds.maximum.y) &&
           clip(origin.z, direction.z, bounds.minimum.z, bounds.maximum.z);
}

// Calls visit(first index, a, b, c) for the triangles in world space, unless a ray, or a sphere that moves along it,
// stays clear of all of them.
template <class Visit>
void ForTriangles(const CGrGeoset& geoset, const GrMatrix* groupMatrices, const Coord3f& origin,
                  const Coord3f& direction, f32 radius, f32 distance, Visit visit) {
    const CGrVertices& vertices = *geoset.m_vertices;
    GrBounds bounds = GR_BOUNDS_EMPTY;
    for (u32 group = 0; group < vertices.m_groups.size(); ++group)
        bounds.Add(vertices.m_groups[group].bounds.Transformed(groupMatrices[group]));
    // The distance is a copy taken at the start, so hits that narrow the caller's value do not
    // affect this test.
    if (bounds.IsEmpty() || !TouchesBounds(bounds, origin, direction, radius, distance)) return;

    // Each vertex is transformed once, however many triangles share it. The buffer outlives the
    // call, but its points are rewritten before a triangle reads them.
    static TArray<Coord3f> s_world;
    s_world.SetCount(vertices.m_count);
    for (u32 i = 0; i < vertices.m_count; ++i)
        s_world[i] = GrMatrixTransformPoint(groupMatrices[vertices.GetGroup(i)], vertices.GetPosition(i));
    const u16* indices = geoset.m_indices;
    // One or two indices left over at the end are ignored.
    for (u32 i = 0; i + 2 < geoset.m_indexCount; i += 3)
        visit(i, s_world[indices[i]], s_world[indices[i + 1]], s_world[indices[i + 2]]);
}

// Repeats the current world matrix for every group, so the groups' own transform numbers play no
// part. The result holds only until the next call.
const GrMatrix* CurrentWorldForGroups(const CGrGeoset& geoset) {
    static std::vector<GrMatrix> s_matrices;
    s_matrices.assign(geoset.GetGroups().size(), *GrTransformGetCurrent(GR_TRANSFORM_WORLD));
    return s_matrices.data();
}

// Calls hit(first index, distance) for every triangle with a part within the radius around the ray; the distance is
// that of the part's first point.
template <class Hit>
void Probe(const CGrGeoset& geoset, const Coord3f& origin, const Coord3f& direction, f32 radius, f32 distance,
           Hit hit) {
    // The helper axis must not be nearly parallel to the direction, or the cross product would
    // vanish. The direction has to be a unit vector for the frame to keep lengths; then z of a
    // seen point is its distance along the ray.
    const Coord3f aside = std::fabs(direction.x) < 0.5f ? Coord3f{1, 0, 0} : Coord3f{0, 1, 0};
    const Coord3f right = MathNormalize(MathCross(direction, aside)), up = MathCross(direction, right);
    const auto see = [&](const Coord3f& point) {
        const Coord3f p = point - origin;
        return Coord3f{MathDot(p, right), MathDot(p, up), MathDot(p, direction)};
    };
    ForTriangles(geoset, CurrentWorldForGroups(geoset), origin, direction, radius, distance,
                 [&](u32 first, const Coord3f& a, const Coord3f& b, const Coord3f& c) {
                     f32 t;
                     if (MathTriangleInDisc(radius, see(a), see(b), see(c), &t) && t >= 0) hit(first, t);
                 });
}

HGrGeoset Create(u32 vertexCount, u32 fvf, const void* vertices, u32 indexCount, const u16* indices,
                 std::vector<GrGroup> groups, u32 flags) {
    // The bounds and all queries read positions.
    ASSERT(fvf & GR_FVF_POSITION);
    void* data = TakeOrCopy(vertices, std::size_t{vertexCount} * GrFvfGetStride(fvf), flags & GR_GEOSET_TAKE_VERTICES);
    // Passes the address of the count because MakeIndices may replace it, and the geoset needs the
    // final value.
    u16* ownIndices = MakeIndices(vertexCount, &indexCount, indices, flags & GR_GEOSET_TAKE_INDICES);
    return MakeHandle(
        new CGrGeoset(new CGrVertices(vertexCount, fvf, data, std::move(groups)), indexCount, ownIndices));
}

}  // namespace

// ---- Objects ----

CGrVertices::CGrVertices(u32 count, u32 fvf, void* data, std::vector<GrGroup> groups)
    : m_count(count), m_fvf(fvf), m_stride(GrFvfGetStride(fvf)), m_data(data), m_groups(std::move(groups)) {
    // Bounds are gathered per group in stored coordinates, so that each can later be moved by its
    // group's matrix.
    for (u32 i = 0; i < count; ++i) {
        const u32 group = GetGroup(i);
        ASSERT(group < m_groups.size());
        m_groups[group].bounds.Add(GetPosition(i));
    }
}

CGrGeoset::CGrGeoset(CGrVertices* vertices, u32 indexCount, u16* indices)
    : CGrGeometry(DDI_ID_GEOSET), m_vertices(vertices) {
    // The group list below is a view into the vertices' own, so this reference must last as long
    // as the geoset.
    vertices->AddRef();
    m_groups = vertices->m_groups;
    u32 vertexCount = 0;
    // Finds the largest index plus one: 0, 2, 7 give 8. The sum is 32 bits wide, so 65535 gives
    // 65536 and does not wrap.
    for (u32 i = 0; i < indexCount; ++i)
        vertexCount = std::max(vertexCount, indices[i] + 1u);
    SetIndices(indexCount, indices, vertexCount);
}

CGrGeoset::~CGrGeoset() {
    m_vertices->Release();
    MemFree(m_indices);
}

// Takes over the new block and frees the old one, so pointers to the earlier indices end here.
void CGrGeoset::SetIndices(u32 indexCount, u16* indices, u32 vertexCount) {
    ASSERT(vertexCount <= m_vertices->m_count);
    MemFree(m_indices);
    m_indices = indices;
    m_indexCount = indexCount;
    m_vertexCount = vertexCount;
}

CGrGeometry* GrGeometryFromHandle(HGrGeoset geometry) {
    CGrIdObject* ptr = HandleGet<CGrIdObject>(geometry, GR_KEY_GEOMETRY);
    ASSERT(ptr);
    // There is no type check here; the cast relies on the key being used for geometry alone.
    return static_cast<CGrGeometry*>(ptr);
}

CGrGeoset* GrGeosetFromHandle(HGrGeoset geoset) {
    return GrIdFromHandle<CGrGeoset>(geoset, GR_KEY_GEOMETRY, DDI_ID_GEOSET);
}

void GrGeosetGetVertices(const CGrGeoset* geoset, u32* vertexCount, const void** vertices, u32* fvf) {
    *vertexCount = geoset->m_vertices->m_count;
    *vertices = geoset->m_vertices->m_data;
    *fvf = geoset->m_vertices->m_fvf;
}

bool GrGeosetSweep(const CGrGeoset& geoset, const GrMatrix* groupMatrices, const Coord3f& origin,
                   const Coord3f& direction, f32 radius, f32* distance) {
    bool found = false;
    // Each hit lowers *distance, the limit for the next triangle, so the nearest one remains:
    // after a hit at 40, a ray's hit at 60 no longer counts.
    ForTriangles(geoset, groupMatrices, origin, direction, radius, *distance,
                 [&](u32, const Coord3f& a, const Coord3f& b, const Coord3f& c) {  // from either side
                     found |= radius
                                  ? MathSweepSphereTriangle(origin, radius, direction, *distance, a, b, c, distance) ||
                                        MathSweepSphereTriangle(origin, radius, direction, *distance, c, b, a, distance)
                                  : IntersectRay(origin, direction, a, b, c, *distance, distance);
                 });
    return found;
}

// ---- Geosets ----

HGrGeoset GrGeosetCreate(u32 vertexCount, u32 fvf, const void* vertices, u32 indexCount, const u16* indices,
                         u32 flags) {
    // A single default group, moved by transform 0.
    return Create(vertexCount, fvf, vertices, indexCount, indices, {GrGroup()}, flags);
}

HGrGeoset GrGeosetCreateGrouped(u32 vertexCount, u32 fvf, const void* vertices, u32 indexCount, const u16* indices,
                                u32 groupCount, const u32* transformCounts, u32 transformCount, const u32* transforms,
                                u32 flags) {
    ASSERT(groupCount);
    std::vector<GrGroup> groups(groupCount);
    // The transform numbers of all groups stand one after the other: counts of 1, 3 and 2 take
    // entries 0, 1 to 3, and 4 to 5.
    const u32* transform = transforms;
    for (u32 i = 0; i < groupCount; ++i) {
        GrGroup& group = groups[i];
        group.transformCount = transformCounts ? transformCounts[i] : 1;
        ASSERT(group.transformCount && group.transformCount <= arrsize(group.transforms));
        ASSERT(transform + group.transformCount <= transforms + transformCount);
        std::copy_n(transform, group.transformCount, group.transforms);
        transform += group.transformCount;
    }
    return Create(vertexCount, fvf, vertices, indexCount, indices, std::move(groups), flags);
}

HGrGeoset GrGeosetCreateWithIndices(HGrGeoset source, u32 indexCount, const u16* indices, bool takeIndices) {
    // The new geoset shares these vertices and adds its own reference, so the source may be
    // released first.
    CGrVertices* vertices = GrGeosetFromHandle(source)->m_vertices;
    u16* ownIndices = MakeIndices(vertices->m_count, &indexCount, indices, takeIndices);
    return MakeHandle(new CGrGeoset(vertices, indexCount, ownIndices));
}

void GrGeosetSetIndices(HGrGeoset geoset, u32 indexCount, const u16* indices, u32 vertexCount, u32 flags) {
    CGrGeoset* ptr = GrGeosetFromHandle(geoset);
    ptr->SetIndices(indexCount, TakeOrCopy(indices, indexCount * sizeof(u16), flags & GR_GEOSET_TAKE_INDICES),
                    vertexCount);
    // Back ends may still hold the old indices under this id, so they are dropped once the new
    // ones are in place.
    GrDevicesDropResource(DDI_ID_GEOSET, ptr->GetId());
}

bool GrGeosetIntersect(HGrGeoset geoset, const Coord3f& origin, const Coord3f& direction, f32 radius, f32* distance) {
    const CGrGeoset& ptr = *GrGeosetFromHandle(geoset);
    return GrGeosetSweep(ptr, CurrentWorldForGroups(ptr), origin, direction, radius, distance);
}

bool GrGeosetIntersectDown(HGrGeoset geoset, const Coord3f& origin, const Coord3f& direction, f32 radius,
                           f32* distance) {
    // Kept apart because *distance shrinks during the probe; a point exactly at the limit is no
    // hit.
    const f32 limit = *distance;
    Probe(*GrGeosetFromHandle(geoset), origin, direction, radius, limit,
          [&](u32, f32 t) { *distance = std::min(*distance, t); });
    return *distance < limit;
}

void GrGeosetCollect(HGrGeoset geoset, const Coord3f& point, const Coord3f& direction, f32 radius,
                     TArray<Coord3f>* vertices) {
    const CGrGeoset& ptr = *GrGeosetFromHandle(geoset);
    // With no far limit, everything ahead of the point counts. Vertices come from storage, not
    // from the world copy, and one shared by two triangles is added twice.
    Probe(ptr, point, direction, radius, INFINITY, [&](u32 first, f32) {
        for (u32 i = 0; i < 3; ++i)
            vertices->Add(ptr.m_vertices->GetPosition(ptr.m_indices[first + i]));
    });
}
