#include "Graphics/Ddi/DdiBufferInternal.h"

#include <algorithm>

#include "Graphics/Ddi/DdiContextInternal.h"
#include "Graphics/GrFvf.h"

namespace {

constexpr u32 SHARED_BYTES = 262144;
constexpr u32 OWN_BYTES = 174762;  // from here on a range has a buffer of its own: two thirds of a shared one
constexpr u32 MAX_IDLE_FRAMES = 600;
constexpr u32 MAX_INDEX = 0xFFFF;

constexpr u32 GEOSET_FEATURES = DDI_SHADER_LIT | DDI_SHADER_NEEDS_NORMALS | DDI_SHADER_NEEDS_TANGENT_FRAME;

// The vertices that shaders with these features need, made of the ones that there are.
u32 GetDeviceFvf(u32 fvf, u32 features) {
    constexpr u32 FRAME = GR_FVF_NORMAL | GR_FVF_TANGENT | GR_FVF_BITANGENT;
    const bool needsNormals =
        features & DDI_SHADER_NEEDS_NORMALS || (features & DDI_SHADER_LIT && !(fvf & GR_FVF_DIFFUSE));
    if (features & DDI_SHADER_NEEDS_TANGENT_FRAME) return (fvf & ~FRAME) | GR_FVF_TANGENT_FRAME;
    return needsNormals && !(fvf & GR_FVF_TANGENT_FRAME) ? fvf | GR_FVF_NORMAL : fvf;
}

}  // namespace

// ---- Buffers ----

// No range when the buffer is full.
DdiRange CDdiBuffers::Take(u32 place, u32 stride, u32 count) {
    CDdiBuffer& buffer = *m_places[place].buffer;
    const u32 first = (buffer.m_filled + stride - 1) / stride;
    const u32 end = (first + count) * stride;
    // Indices count from the front of the buffer.
    const bool canBeIndexed = !first || buffer.m_kind == DDI_BUFFER_INDICES || first + count <= MAX_INDEX + 1;
    if (end > buffer.m_bytes || !canBeIndexed) return {};
    const u32 bytes = end - buffer.m_filled;
    buffer.m_filled = end;
    buffer.m_live += bytes;
    return {place, m_places[place].serial, first, count, bytes};
}

DdiRange CDdiBuffers::Allocate(EDdiBuffer kind, u32 stride, u32 count, bool isPerFrame) {
    const u32 bytes = stride * count, placeCount = static_cast<u32>(m_places.size());
    const bool isShared = isPerFrame || bytes < OWN_BYTES;
    const auto suits = [&](u32 place) {
        const CDdiBuffer* buffer = place < placeCount ? m_places[place].buffer.get() : nullptr;
        return buffer && buffer->m_kind == kind && buffer->m_isPerFrame == isPerFrame;
    };
    u32& last = m_lastPlace[kind][isPerFrame];
    if (isShared && suits(last))
        if (const DdiRange range = Take(last, stride, count); range.serial) return range;
    u32 free = placeCount;
    for (u32 place = 0; place < placeCount; ++place) {
        if (!m_places[place].buffer) free = place;
        if (!isShared || !suits(place)) continue;
        const DdiRange range = Take(place, stride, count);
        if (!range.serial) continue;
        last = place;
        return range;
    }
    // Of what is new in every frame the next one may need a little more.
    const u32 size = isShared ? std::max(SHARED_BYTES, std::bit_ceil(bytes)) : bytes;
    std::unique_ptr<CDdiBuffer> buffer = m_context.MakeBuffer(kind, size, isPerFrame);
    if (!buffer) return {};
    if (free == placeCount) m_places.emplace_back();
    m_places[free] = {std::move(buffer), ++m_serial};
    if (isShared) last = free;
    return Take(free, stride, count);
}

void CDdiBuffers::Free(DdiRange* range) {
    if (IsThere(*range)) GetBuffer(*range).m_live -= range->bytes;
    *range = {};
}

void CDdiBuffers::Empty(Place* place) {
    place->serial = ++m_serial;
    place->buffer->m_filled = place->buffer->m_live = 0;
}

void* CDdiBuffers::Lock(const DdiRange& range, u32 stride) {
    Touch(range);
    // The first range of a buffer comes when nobody needs the older ones.
    return GetBuffer(range).Lock(range.first * stride, range.count * stride, !range.first);
}

void CDdiBuffers::EndFrame() {
    for (Place& place : m_places) {
        const CDdiBuffer* buffer = place.buffer.get();
        if (!buffer) continue;
        const bool isOwn = !buffer->m_isPerFrame && buffer->m_bytes != SHARED_BYTES;
        if (m_frame - buffer->m_lastUsed > MAX_IDLE_FRAMES || (isOwn && !buffer->m_live)) {
            place = {nullptr, 0};
        } else if (buffer->m_isPerFrame ||
                   (buffer->m_filled > buffer->m_bytes / 4 * 3 && buffer->m_live < buffer->m_bytes / 4)) {
            Empty(&place);
        }
    }
    if (!++m_frame) m_frame = 1;
}

void CDdiBuffers::DestroyAll() {
    m_geosets.clear();
    m_places.clear();
}

// ---- Geosets ----

bool CDdiBuffers::PrepareGeoset(const DdiCmdDrawGeoset& draw, u32 shaderFlags, DdiGeometry* geometry) {
    if (m_geosets.size() <= draw.geometry) m_geosets.resize(draw.geometry + 1);
    Geoset& geoset = m_geosets[draw.geometry];
    const u32 missing = shaderFlags & GEOSET_FEATURES & ~geoset.features;
    if (missing || !IsThere(geoset.geometry.vertices)) {
        geoset.features |= missing;
        Free(&geoset.geometry.vertices);
        Free(&geoset.geometry.indices);
        geoset.geometry = WriteVertices(draw, geoset.features);
        if (!geoset.geometry.vertices.serial) return false;
    }
    *geometry = geoset.geometry;
    Touch(geometry->vertices);
    const u32 firstVertex = geometry->vertices.first;
    if (geometry->isWorldSpace || draw.flags & GR_MATERIAL_SORT_MASK) {  // they hold for this draw alone
        geometry->indices = WriteIndices(draw, firstVertex, true);
        if (geometry->isWorldSpace) geoset.geometry = {};
    } else if (!IsThere(geometry->indices)) {
        geometry->indices = geoset.geometry.indices = WriteIndices(draw, firstVertex, false);
    } else {
        Touch(geometry->indices);
    }
    return geometry->indices.serial;
}

// No vertices when the device has no room.
DdiGeometry CDdiBuffers::WriteVertices(const DdiCmdDrawGeoset& draw, u32 features) {
    const GrDdiCallbacks& renderer = m_context.m_renderer;
    u32 count, sourceFvf;
    const void* source;
    renderer.DdiGeosetGetVertices(draw.geometry, &count, &source, &sourceFvf);
    u32 fvf = GetDeviceFvf(sourceFvf, features);
    const GrMatrix* transforms = nullptr;
    if (fvf & GR_FVF_GROUP) {
        const std::span<const GrMatrix> groups = renderer.DdiModelGetSubmodelTransforms(draw.model, draw.submodel);
        if (groups.size() > m_context.m_maxBones) {  // the shader has no room for them
            fvf &= ~GR_FVF_GROUP;
            transforms = groups.data();
        }
    }
    const u32 stride = GrFvfGetStride(fvf);
    const DdiRange range = Allocate(DDI_BUFFER_VERTICES, stride, count, transforms);
    void* dest = range.serial ? Lock(range, stride) : nullptr;
    if (!dest) return {};
    renderer.DdiFvfConvert(dest, fvf, source, sourceFvf, count, transforms);
    Unlock(range);
    renderer.DdiIdSetPresent(m_context.m_deviceId, DDI_ID_GEOSET, draw.geometry);
    return {fvf, transforms != nullptr, range, {}};
}

DdiRange CDdiBuffers::WriteIndices(const DdiCmdDrawGeoset& draw, u32 firstVertex, bool isPerFrame) {
    u32 count, vertexCount;
    const u16* source;
    m_context.m_renderer.DdiGeosetGetIndices(draw.geometry, &count, &source, &vertexCount);
    std::span<const u16> indices(source, count);
    if (draw.flags & GR_MATERIAL_SORT_MASK) indices = SortTriangles(draw, indices);
    const DdiRange range = Allocate(DDI_BUFFER_INDICES, sizeof(u16), count, isPerFrame);
    u16* dest = static_cast<u16*>(range.serial ? Lock(range, sizeof(u16)) : nullptr);
    if (!dest) return {};
    for (u32 i = 0; i < count; ++i)
        dest[i] = static_cast<u16>(indices[i] + firstVertex);
    Unlock(range);
    return range;
}

// From far to near by the smallest, summed or largest depth of the corners.
std::span<const u16> CDdiBuffers::SortTriangles(const DdiCmdDrawGeoset& draw, std::span<const u16> indices) {
    struct Triangle {
        f32 depth;
        u16 corner[3];
    };
    static TArray<f32> s_depths;
    static TArray<Triangle> s_triangles;
    static TArray<u16> s_sorted;
    const GrDdiCallbacks& renderer = m_context.m_renderer;
    u32 vertexCount, fvf;
    const void* vertices;
    renderer.DdiGeosetGetVertices(draw.geometry, &vertexCount, &vertices, &fvf);
    s_depths.SetCount(vertexCount);
    renderer.DdiFvfComputeDepths(s_depths.Data(), vertices, fvf, vertexCount,
                                 renderer.DdiModelGetDepthPlanes(draw.frustum, draw.model, draw.submodel).data());
    const u32 mode = draw.flags & GR_MATERIAL_SORT_MASK;
    s_triangles.SetCount(static_cast<u32>(indices.size() / 3));
    for (u32 i = 0; i < s_triangles.Count(); ++i) {
        const u16* corner = &indices[i * 3];
        const f32 a = s_depths[corner[0]], b = s_depths[corner[1]], c = s_depths[corner[2]];
        const f32 depth = mode == GR_MATERIAL_SORT_MIN   ? std::min({a, b, c})
                          : mode == GR_MATERIAL_SORT_SUM ? a + b + c
                                                         : std::max({a, b, c});
        s_triangles[i] = {depth, {corner[0], corner[1], corner[2]}};
    }
    std::sort(s_triangles.begin(), s_triangles.end(), [](const Triangle& a, const Triangle& b) {
        return a.depth != b.depth ? a.depth > b.depth
                                  : std::lexicographical_compare(a.corner, a.corner + 3, b.corner, b.corner + 3);
    });
    s_sorted.SetCount(static_cast<u32>(indices.size()));
    for (u32 i = 0; i < s_triangles.Count(); ++i)
        std::copy_n(s_triangles[i].corner, 3, &s_sorted[i * 3]);
    return s_sorted.Span();
}

void CDdiBuffers::DestroyGeoset(u32 id) {
    if (id >= m_geosets.size()) return;
    Free(&m_geosets[id].geometry.vertices);
    Free(&m_geosets[id].geometry.indices);
    m_geosets[id] = {};
}

// ---- Dynasets ----

bool CDdiBuffers::PrepareDynaset(const DdiCmdDrawDynaset& draw, DdiGeometry* geometry) {
    const GrDdiCallbacks& renderer = m_context.m_renderer;
    const u32 fvf = renderer.DdiDynasetGetFvf(draw.geometry);
    const u32 vertexCount = renderer.DdiDynasetGetVertexCount(draw.geometry);
    const u32 indexCount = renderer.DdiDynasetGetIndexCount(draw.geometry);
    const u32 stride = GrFvfGetStride(fvf);
    const DdiRange vertices = Allocate(DDI_BUFFER_VERTICES, stride, vertexCount, true);
    const DdiRange indices = indexCount ? Allocate(DDI_BUFFER_INDICES, sizeof(u16), indexCount, true) : DdiRange{};
    if (!vertices.serial || (indexCount && !indices.serial)) return false;
    void* const vertexBits = Lock(vertices, stride);
    if (!vertexBits) return false;
    u16* const indexBits = static_cast<u16*>(indexCount ? Lock(indices, sizeof(u16)) : nullptr);
    *geometry = {fvf, false, vertices, indices};
    if (!indexCount || indexBits) {
        renderer.DdiDynasetFill(vertexCount, vertexBits, fvf, indexCount, indexBits, draw.geometry, draw.frustum,
                                renderer.DdiModelGetSubmodelTransforms(draw.model, draw.submodel).data(),
                                &geometry->isWorldSpace, draw.flags);
        for (u32 i = 0; i < indexCount; ++i)
            indexBits[i] = static_cast<u16>(indexBits[i] + vertices.first);
    }
    Unlock(vertices);
    if (indexBits) Unlock(indices);
    return !indexCount || indexBits;
}
