/*
 * Expands the stored props of a map into the form that PrDataImport reads. BloatProp writes each
 * prop's record and at the same time gathers its outlines in a PrCollision, which can only be
 * written as chunks of its own once the last prop is done. Planes and textures are copied through
 * after that. The chunks are read and written in a fixed order, and any failure ends the
 * conversion with a partly filled output.
 */
#include <cmath>
#include <optional>

#include "Base/File.h"
#include "Base/Log.h"
#include "Base/Math.h"
#include "Map/MapFile.h"
#include "Map/MsChunk.h"
#include "Map/Props/PrInternal.h"

// Stored props are short records with angles. Expanded ones have vectors, the outlines of all models as they lie on the
// map, and how far a model reaches.

namespace {

// A full circle has 256 steps, so a stored 64 is a quarter turn.
constexpr f32 ANGLE_STEP = 2 * MATH_PI / 256;

// Each model file is read once, however many props show it.
class CCollisionCache {
public:
    explicit CCollisionCache(const MapNames& names) : m_names(names), m_models(names.size()) {}

    const PrModelCollision* Get(u32 name) {  // null: there is no such file
        std::optional<PrModelCollision>& model = m_models[name];
        // The index isn't checked here; BloatProp does that first. The vector never changes its
        // size, so a returned pointer stays valid as long as the cache.
        return model || Load(m_names[name].c_str(), &model) ? &*model : nullptr;
    }

private:
    static bool Load(const char16_t* fileName, std::optional<PrModelCollision>* out) {
        const u32 fileId = ExtractArchiveFileId(fileName);
        if (fileId && !FileExistsName({}, fileName)) {
            LogMsg(LOG_ERROR, "Prop FileExists: %08x", fileId);
            return false;
        }
        // Filled before the file is opened: a model without collision data is then remembered as
        // an empty one with radius 0, and doesn't count as a failure.
        PrModelCollision& model = out->emplace();
        const HFile file = ModelOpenCollisionData(fileName);
        if (!file) return true;  // one can walk through it
        TArray<MdlFileExtents> extents;
        ModelReadFileInfo(file, nullptr, nullptr, &model.points, &extents);
        HandleClose(file);
        // Takes the radius of the first entry whose set is 0, or of the last entry if there is
        // none. With sets 2, 0, 1 it is the second. Without entries it stays 0, which PrDataImport
        // replaces by a default.
        for (const MdlFileExtents& set : extents) {
            model.radius = set.radius;
            if (!set.set) break;
        }
        return true;
    }

    const MapNames& m_names;
    std::vector<std::optional<PrModelCollision>> m_models;
};

// Both results have length 1. Angles of 0 give forward (0, 1, 0) and up (0, 0, -1), as z grows
// downwards; a third angle of 64 turns forward to (1, 0, 0) and leaves up as it is.
void GetVectors(const u8 (&angles)[3], Coord3f* forward, Coord3f* up) {
    f32 sine[3], cosine[3];
    for (u32 i = 0; i < 3; ++i) {
        sine[i] = std::sin(static_cast<f32>(angles[i]) * ANGLE_STEP);
        cosine[i] = std::cos(static_cast<f32>(angles[i]) * ANGLE_STEP);
    }
    *forward = {sine[2] * cosine[1] - cosine[2] * sine[0] * sine[1], cosine[2] * cosine[0],
                -sine[2] * sine[1] - cosine[2] * sine[0] * cosine[1]};
    *up = {-cosine[0] * sine[1], -sine[0], -cosine[0] * cosine[1]};
}

bool BloatProp(CByteReader& reader, u32 index, CCollisionCache& cache, u32 nameCount, CByteWriter& writer,
               PrCollision* collision) {
    const auto prop = reader.Read<MapFileProp>();
    if (!reader.IsOk() || prop.model >= nameCount) return false;
    const PrModelCollision* model = cache.Get(prop.model);
    if (!model) return false;

    const Coord3f position = prop.position;
    const f32 scale = PROP_MIN_SCALE + static_cast<f32>(prop.scale) * PROP_SCALE_STEP;
    Coord3f forward, up;
    GetVectors(prop.angles, &forward, &up);
    writer.Write(MapFilePropExpanded{.model = prop.model,
                                     .position = position,
                                     .up = up,
                                     .forward = forward,
                                     .scale = scale,
                                     .radius = scale * model->radius,
                                     .flags = prop.flags,
                                     .outlinePoints = prop.outlinePoints});
    for (u32 i = 0; i < prop.outlinePoints; ++i) {
        // The outline follows its record as offsets from the prop's position. Separate declarators
        // are evaluated in order, so x is read before y; as arguments of one call they would have
        // no fixed order.
        const f32 dx = reader.Read<i16>(), dy = reader.Read<i16>();
        const Coord2f point{position.x + dx, position.y + dy};
        writer.Write(point);
        collision->loosePoints.push_back({.x = point.x, .y = point.y});
    }
    // Ends this outline, so that the next points in the shared list don't continue it.
    if (prop.outlinePoints) collision->loosePoints.back().flags = PROP_POINT_LAST;
    if (!(prop.flags & PROP_WITHOUT_COLLISION)) PrCollisionAddModel(collision, *model, index, position, forward, scale);
    return reader.IsOk();
}

template <class T>
void WriteArrays(u32 tag, std::initializer_list<std::span<const T>> arrays, TArray<u8>* out) {
    const CMsChunk chunk(tag, out);
    CByteWriter writer(*out);
    std::size_t count = 0;
    for (const std::span<const T> array : arrays)
        count += array.size();
    writer.Write(static_cast<u32>(count));
    for (const std::span<const T> array : arrays)
        writer.WriteArray(array);
}

bool CopyPairs(CByteReader& reader, CByteWriter& writer) {
    const u16 count = reader.Read<u16>();
    writer.Write(count);
    // Each pair is two u16, so a count of 3 copies 12 bytes.
    writer.WriteBytes(reader.Bytes(count * 2 * sizeof(u16)));
    return reader.IsOk();
}

}  // namespace

bool PrDataBloat(std::span<const u8> stripData, const MapNames& names, CMsProgress& progress, TArray<u8>* out) {
    ASSERT(out);
    CByteReader reader(stripData);
    CByteWriter writer(*out);
    const u32 magic = reader.Read<u32>();
    const u8 version = reader.Read<u8>();
    // Any version in the range is accepted, but the output is marked with PROPS_VERSION.
    if (magic != PROPS_MAGIC || version < PROPS_VERSION || version > PROPS_VERSION_NEWEST) return false;
    writer.Write(PROPS_MAGIC);
    writer.Write(PROPS_VERSION);

    PrCollision collision;
    if (!MsChunkRead(MAP_STAGE_STRIP, reader, PROPS_CHUNK_PROPS)) return false;
    {
        const CMsChunk chunk(PROPS_CHUNK_PROPS, out);
        const u16 count = reader.Read<u16>();
        writer.Write(count);
        CCollisionCache cache(names);
        for (u32 i = 0; i < count; ++i) {
            progress.Push(1.0f / count);
            const bool isOk = BloatProp(reader, i, cache, static_cast<u32>(names.size()), writer, &collision);
            // Comes before the check, so that Push and Pop stay paired when a prop fails.
            progress.Pop();
            if (!isOk) return false;
        }
    }
    WriteArrays<PrCollisionPoint>(PROPS_CHUNK_COLLISION, {collision.loosePoints, collision.polygonPoints}, out);
    WriteArrays<u16>(PROPS_CHUNK_OWNERS, {collision.polygonOwners}, out);
    // The temporary vector lives until the call is over, so the span to it stays valid.
    WriteArrays<Coord2f>(PROPS_CHUNK_PORTALS, {PrCollisionGetPortals(collision)}, out);

    if (!MsChunkRead(MAP_STAGE_STRIP, reader, PROPS_CHUNK_PLANES)) return false;
    {
        const CMsChunk chunk(PROPS_CHUNK_PLANES, out);
        if (!CopyPairs(reader, writer)) return false;
    }
    // The textures may be absent. Trying on a copy leaves the reader where it was, ready for the
    // end chunk.
    if (CByteReader ahead = reader; MsChunkRead(MAP_STAGE_STRIP, ahead, PROPS_CHUNK_TEXTURES)) {
        reader = ahead;
        const CMsChunk chunk(PROPS_CHUNK_TEXTURES, out);
        if (reader.Read<u8>()) return false;
        writer.Write(u8{0});
        if (!CopyPairs(reader, writer)) return false;
    }
    if (!MsChunkRead(MAP_STAGE_STRIP, reader, MS_CHUNK_END)) return false;
    const CMsChunk end(MS_CHUNK_END, out);
    return true;
}
