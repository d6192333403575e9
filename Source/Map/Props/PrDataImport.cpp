/*
 * Builds the CProps of a map from the expanded data that PrDataBloat writes. The prop records come
 * first, because planes and textures refer to props by index; each reader goes on where the one
 * before it stopped. Values that would upset later use, such as indices out of range or numbers
 * that aren't finite, make the whole import fail. The collision arrays are stepped over unless the
 * caller wants to keep them.
 */
#include <cmath>
#include <memory>

#include "Map/MapFile.h"
#include "Map/MsChunk.h"
#include "Map/Props/PrInternal.h"

namespace {

constexpr f32 UNKNOWN_RADIUS = 200;  // until a prop's model is there
constexpr f32 SCALE_TERM = 10'000;   // no model takes more

bool IsFinite(const Coord3f& v) {
    return std::isfinite(v.x) && std::isfinite(v.y) && std::isfinite(v.z);
}

bool ReadProp(CByteReader& reader, CProps& props, u32 index) {
    // Pointers to this element go into alwaysVisible or the partition, so the vector must not be
    // resized afterwards.
    Prop& prop = props.props[index];
    prop.index = index;
    const auto stored = reader.Read<MapFilePropExpanded>();
    prop.modelName = stored.model;
    prop.position = Coord3f(stored.position);  // copies: in the record they aren't aligned
    prop.up = Coord3f(stored.up);
    prop.forward = Coord3f(stored.forward);
    prop.scale = stored.scale;
    prop.flags = stored.flags;
    f32 radius = stored.radius;
    // The outline points are passed over here, as the collision chunk has them too.
    if (!reader.Skip(stored.outlinePoints * sizeof(Coord2f)) || prop.modelName >= props.names.size()) return false;
    if (!IsFinite(prop.position) || !IsFinite(prop.up) || !IsFinite(prop.forward)) return false;
    // Written as a negated range so that a NaN scale fails as well.
    if (!(prop.scale > 0 && prop.scale < SCALE_TERM) || !std::isfinite(radius)) return false;

    // These are kept out of the partition, so their radius plays no part.
    if (prop.flags & PROP_ALWAYS_VISIBLE) {
        props.alwaysVisible.push_back(&prop);
        return true;
    }
    if (radius == 0) radius = UNKNOWN_RADIUS;
    PartitionUpdateCircle(props.partition, &prop, {prop.position.x, prop.position.y}, radius);
    return true;
}

template <class T>
bool ReadArray(CByteReader& reader, u32 tag, bool keep, std::vector<T>* out) {
    if (!MsChunkRead(MAP_STAGE_BLOAT, reader, tag)) return false;
    // 64 bits, so that the size in bytes can't wrap around for a large count.
    const u64 count = reader.Read<u32>();
    const std::span<const u8> bytes = reader.Bytes(count * sizeof(T));
    // Checked before the resize, so a damaged count doesn't lead to a huge allocation.
    if (!reader.IsOk()) return false;
    if (!keep || bytes.empty()) return true;
    out->resize(count);
    std::memcpy(out->data(), bytes.data(), bytes.size());
    return true;
}

bool ReadPlanes(CByteReader& reader, CProps& props) {
    if (!MsChunkRead(MAP_STAGE_BLOAT, reader, PROPS_CHUNK_PLANES)) return false;
    for (u32 left = reader.Read<u16>(); left--;) {
        const u32 key = reader.Read<u16>(), index = reader.Read<u16>();
        if (!reader.IsOk() || index >= props.props.size()) return false;
        Prop& prop = props.props[index];
        prop.planeKey = key;
        if (!(prop.flags & PROP_PLANE_IS_ORDINARY)) prop.flags |= PROP_HAS_PLANE;
        // If a key occurs twice, the map keeps the first prop, though both props have the key.
        props.planes.emplace(key, index);
    }
    return reader.IsOk();
}

bool ReadTextures(CByteReader& reader, CProps& props) {
    CByteReader chunk = reader;
    if (!MsChunkRead(MAP_STAGE_BLOAT, chunk, PROPS_CHUNK_TEXTURES)) return true;  // none
    if (chunk.Read<u8>()) return false;
    for (u32 left = chunk.Read<u16>(); left--;) {
        const u32 index = chunk.Read<u16>(), name = chunk.Read<u16>();
        if (!chunk.IsOk() || index >= props.props.size()) return false;
        // Unlike an unknown model name, an unknown texture name is no failure: the prop just gets
        // no texture of its own.
        props.props[index].textureName = name < props.names.size() ? name : PROP_NONE;
    }
    reader = chunk;
    return reader.IsOk();
}

}  // namespace

CProps* PrDataImport(const Rect4f& mapRect, std::span<const u8> bloatData, const MapNames& names, bool keepCollision) {
    CByteReader reader(bloatData);
    const u32 magic = reader.Read<u32>();
    const u8 version = reader.Read<u8>();
    if (magic != PROPS_MAGIC || version < PROPS_VERSION || version > PROPS_VERSION_NEWEST) return nullptr;

    if (!MsChunkRead(MAP_STAGE_BLOAT, reader, PROPS_CHUNK_PROPS)) return nullptr;
    const u32 count = reader.Read<u16>();
    // Owned here until every chunk has been read, so each early return frees it. On success the
    // caller takes it over.
    auto props = std::make_unique<CProps>(mapRect, names, count);
    for (u32 i = 0; i < count; ++i)
        if (!ReadProp(reader, *props, i)) return nullptr;

    const bool isOk = ReadArray(reader, PROPS_CHUNK_COLLISION, keepCollision, &props->collisionPoints) &&
                      ReadArray(reader, PROPS_CHUNK_OWNERS, keepCollision, &props->polygonOwners) &&
                      ReadArray(reader, PROPS_CHUNK_PORTALS, keepCollision, &props->portalPoints) &&
                      ReadPlanes(reader, *props) && ReadTextures(reader, *props) &&
                      MsChunkRead(MAP_STAGE_BLOAT, reader, MS_CHUNK_END);
    return isOk ? props.release() : nullptr;
}
