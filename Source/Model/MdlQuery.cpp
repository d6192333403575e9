#include "Base/ByteReader.h"
#include "Base/Riff.h"
#include "Graphics/GrTransform.h"
#include "Model/MdlDecompInternal.h"
#include "Model/MdlInst.h"
#include "Model/MdlView.h"

namespace {

constexpr f32 PROBE_HEIGHT = 12000;  // above the point; the world's z points down
constexpr Coord3f DOWN = {0, 0, 1};

Coord3f Above(const Coord3f& point) {
    return {point.x, point.y, point.z - PROBE_HEIGHT};
}

// While it lives, geosets are tested where the model stands.
class CPlacement {
public:
    explicit CPlacement(const CModel* model) {
        GrTransformPush(GR_TRANSFORM_WORLD);
        GrTransformLoad(GR_TRANSFORM_WORLD, ModelGetPlacement(model));
    }
    ~CPlacement() { GrTransformPop(GR_TRANSFORM_WORLD); }
    CPlacement(const CPlacement&) = delete;
    CPlacement& operator=(const CPlacement&) = delete;
};

u32 Checksum(std::span<const Coord3f> vertices) {
    u32 sum = static_cast<u32>(vertices.size());
    for (const Coord3f& vertex : vertices)
        sum = std::bit_cast<u32>(vertex.x) ^ std::bit_cast<u32>(vertex.y) ^ sum << 4 ^ std::bit_cast<u32>(vertex.z);
    return sum;
}

// Calls read(riff) for a file that is a model's.
template <class Read>
void ReadModelFile(HFile file, Read read) {
    const std::span<const u8> data = FileLock(file);
    if (RiffGetType(data) == RIFF_TYPE_MODEL) {
        const HRiff riff = RiffOpen(RIFF_OPEN_IN_PLACE, data);
        read(riff);
        HandleClose(riff);
    }
    FileUnlock(file, data.data());
}

template <class T>
void AppendRecords(HRiff riff, u32 chunkId, u32 version, TArray<T>* out) {
    const CRiffChunk chunk(riff, chunkId);
    CByteReader reader(chunk.data);
    if (!out || reader.Read<u32>() != version) return;
    const u32 count = reader.Read<u32>();
    if (count > reader.Left() / sizeof(T)) return;
    reader.ReadTo(out->Append(count), count * sizeof(T));
}

}  // namespace

// ---- The instance ----

bool ModelIsLoaded(HModel model) {
    return ModelFromHandle(model)->m_flags & MODEL_FLAG_LOADED;
}
bool ModelHasCome(HModel model) {
    const CModel* ptr = ModelFromHandle(model);
    const auto isThere = [](const CModelData* data) {
        return data->m_missingFile && FileExistsId({}, data->m_missingFile, MODEL_STREAM_STORED);
    };
    return isThere(ptr->m_geom) || isThere(ptr->m_skel);
}
bool ModelIsPosed(HModel model) {
    return ModelFromHandle(model)->m_flags & MODEL_FLAG_POSED;
}
const std::u16string& ModelGetFileName(HModel model) {
    return ModelFromHandle(model)->m_skel->m_name;
}
u32 ModelGetClassFlags(HModel model) {
    return ModelFromHandle(model)->m_geom->m_classFlags;
}
u32 ModelGetSkeletonFlags(HModel model) {
    return ModelFromHandle(model)->m_skel->m_classFlags;
}
f32 ModelGetDefaultScale(HModel model) {
    const f32 scale = ModelFromHandle(model)->m_skel->m_defaultScale;
    return scale ? scale : 1;
}

void ModelGetExtents(HModel model, u32 set, f32* radius, f32* top, f32* bottom) {
    ASSERT(set < MODEL_EXTENTS_SETS);
    const MdlExtents& extents = ModelFromHandle(model)->m_skel->m_extents[set];
    *radius = extents.radius;
    *top = extents.top;
    *bottom = extents.bottom;
}

void ModelSetRenderGroup(HModel model, u32 mode) {
    const CModel* ptr = ModelFromHandle(model);
    GrModelSetMode(ptr->m_grModel, mode);
    if (ptr->m_grEffectModel) GrModelSetMode(ptr->m_grEffectModel, mode);
}

void ModelSetImpostorDistance(HModel model, f32 distance) {
    CModel* ptr = ModelFromHandle(model);
    if (!(ptr->m_flags & MODEL_FLAG_LOADED) || !(ptr->m_skel->m_skeletonFlags & MODEL_SKELETON_FLAG_IMPOSTOR)) return;
    if (!distance) distance = ptr->m_skel->m_impostorSize;
    ptr->m_impostorDistanceSq = distance * std::fabs(distance);
    if (distance == INFINITY)
        ptr->m_flags = (ptr->m_flags & ~MODEL_FLAG_IMPOSTOR) | MODEL_FLAG_DIRTY;
    else if (ptr->m_impostor)
        ptr->m_flags |= MODEL_FLAG_IMPOSTOR;
}

// ---- Textures ----

void ModelGetTexture(HModel model, u32 blitTexId, HGrTexture* blit, HGrTexture* base) {
    ASSERT(blitTexId < MODEL_NUM_TEX_BLITIDS);
    const CModel* ptr = ModelFromHandle(model);
    const auto share = [](HGrTexture texture) { return texture ? HandleDuplicate(texture) : HGrTexture(); };
    if (blit) *blit = share(ptr->m_blitTexs[blitTexId]);
    if (base) *base = share(ptr->m_geom->m_blitBaseTexs[blitTexId]);
}

void ModelRestoreTexture(HModel model, u32 blitTexId) {
    ASSERT(blitTexId < MODEL_NUM_TEX_BLITIDS);
    const CModel* ptr = ModelFromHandle(model);
    const HGrTexture blit = ptr->m_blitTexs[blitTexId], source = ptr->m_geom->m_blitSrcTexs[blitTexId];
    if (blit && source) GrTextureCopy(blit, {}, source, 0);
}

// ---- Collision ----

void ModelGetCollisionGeoset(HModel model, const Coord3f& point, u32 layer, f32 radius, HGrGeoset* geoset,
                             u32* checksum, bool* geosetChanged) {
    ASSERT(layer);
    ASSERT(geoset && checksum && geosetChanged);
    const CModel* ptr = ModelFromHandle(model);
    const std::vector<HGrGeoset>& m_collisions = ptr->m_geom->m_collisions;
    ASSERT(layer - 1 < m_collisions.size());

    static TArray<Coord3f> s_vertices;
    s_vertices.Truncate(0);
    const CPlacement placement(ptr);
    GrGeosetCollect(m_collisions[layer - 1], Above(point), DOWN, radius, &s_vertices);
    GrTransformPoints(GR_TRANSFORM_WORLD, false, s_vertices.Span());
    const u32 sum = s_vertices.IsEmpty() ? 0 : Checksum(s_vertices.Span());
    *geosetChanged = s_vertices.IsEmpty() || sum != *checksum;
    if (!*geosetChanged) return;
    HandleCloseSafe(*geoset);
    *geoset = {};
    *checksum = sum;
    constexpr u32 maxVertices = 0x10000 / 3 * 3;  // as far as indices reach
    if (s_vertices.Count())
        *geoset =
            GrGeosetCreate(std::min(s_vertices.Count(), maxVertices), GR_FVF_POSITION, s_vertices.Data(), 0, nullptr);
}

bool ModelIntersectRay(HModel model, const Coord3f& origin, const Coord3f& direction, f32 radius, f32* dist,
                       u32* layer) {
    ASSERT(dist);
    ASSERT(layer);
    const CModel* ptr = ModelFromHandle(model);
    const CPlacement placement(ptr);
    *layer = 0;
    for (HGrGeoset geoset : ptr->m_geom->m_collisions) {
        ++*layer;
        if (GrGeosetIntersect(geoset, origin, direction, radius, dist)) return true;
    }
    *layer = 0;
    return false;
}

bool ModelGetHeight(HModel model, const Coord3f& point, u32 layer, f32 radius, f32* height) {
    ASSERT(height);
    ASSERT(layer);
    const CModel* ptr = ModelFromHandle(model);
    if (layer - 1 >= ptr->m_geom->m_collisions.size()) return false;
    const CPlacement placement(ptr);
    const Coord3f above = Above(point);
    f32 distance = INFINITY;
    if (!GrGeosetIntersectDown(ptr->m_geom->m_collisions[layer - 1], above, DOWN, radius, &distance)) return false;
    *height = above.z + distance;
    return true;
}

// ---- The collision stream ----

void ModelReadFileInfo(HFile file, u32* linkFlags, u32* classFlags, TArray<MdlFilePathPoint>* pathPoints,
                       TArray<MdlFileExtents>* extents) {
    ReadModelFile(file, [&](HRiff riff) {
        const CRiffChunk chunk(riff, MODEL_CHUNK_INFO);
        MdlFileInfo info = CByteReader(chunk.data).Read<MdlFileInfo>();
        if (info.version != 1) info = {};
        if (linkFlags) *linkFlags = info.linkFlags;
        if (classFlags) *classFlags = info.classFlags;
        AppendRecords(riff, MODEL_CHUNK_PATH_POINTS, MODEL_PATH_POINTS_VERSION, pathPoints);
        AppendRecords(riff, MODEL_CHUNK_PATH_EXTENTS, MODEL_PATH_EXTENTS_VERSION, extents);
    });
}

void ModelReadPlanes(HFile file, TArray<u32>* flags, TArray<u32>* planeCounts, TArray<Coord4f>* planes) {
    ASSERT(flags);
    ASSERT(planeCounts);
    ASSERT(planes);
    static constexpr u32 s_flags[] = {12, 13, 14, 4, 8};  // by kind
    ReadModelFile(file, [&](HRiff riff) {
        const CRiffChunk chunk(riff, MODEL_CHUNK_PLANES);
        CByteReader reader(chunk.data);
        if (reader.Read<u32>() != MODEL_PLANES_VERSION) return;
        for (u32 solids = reader.Read<u32>(); solids; --solids) {
            const u32 kind = reader.Read<u32>(), count = reader.Read<u32>();
            if (!reader.IsOk() || kind >= arrsize(s_flags) || count > reader.Left() / sizeof(Coord4f)) return;
            flags->Add(s_flags[kind]);
            planeCounts->Add(count);
            reader.ReadTo(planes->Append(count), count * sizeof(Coord4f));
        }
    });
}
