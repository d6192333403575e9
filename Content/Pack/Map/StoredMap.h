#pragma once
#include <array>
#include <span>
#include <vector>

#include "Map/Locations.h"
#include "Map/MapFile.h"
#include "Map/MapInternal.h"
#include "Map/MapLight.h"

// Writes map files in the form in which they travel. The files of this folder write single chunks; tests use them, too,
// so they know nothing of the sample world.

struct StoredChunk {
    std::vector<u8> data;  // none: the client makes an empty layer
    MapNames names;        // files that the data refers to by their places here
};

class CStoredMap {
public:
    void Set(EMapChunk kind, StoredChunk chunk) { m_chunks[kind] = std::move(chunk); }
    std::vector<u8> Write(EMapStage stage = MAP_STAGE_STRIP) const;

private:
    StoredChunk m_chunks[MAP_CHUNKS];
};

// `fileName`: by which the client will open it.
StoredChunk StoreMapParams(const MapParams& params, const char16_t* fileName);
StoredChunk StoreMapMission(const MapMission& mission);
StoredChunk StoreMapLights(std::span<const MapLight> lights);  // intensities of -30 to 29.7
StoredChunk StoreLocations(const CLocations& locations);

// The names of the emitters' sounds become those of the chunk; the radii aren't squared yet here.
struct StoredEmitter {
    const char16_t* soundA;  // or null
    const char16_t* soundB;
    Coord2f at;
    u32 inner, middle, outer;
};
StoredChunk StoreMapSounds(const char16_t* defaultA, const char16_t* defaultB, std::span<const StoredEmitter> emitters);

// What is seen from a place all around, for the whole map: a cube picture in DDS form.
StoredChunk StoreCubeMap(const Coord3f& place, std::span<const u8> picture);

// Walls behind which nothing is drawn: the corners of each, one after the other.
using StoredOccluder = std::array<Coord3f, 4>;
StoredChunk StoreOccluders(std::span<const StoredOccluder> occluders);

// What stands on a map and is seen over the hills: how high above the water each block of 2 x 2 tiles reaches, row by
// row from the north-west. Without a height (0) that is `margin` above the ground.
StoredChunk StoreVisData(f32 margin, Coord2u chunks, std::span<const f32> heights);

// Makes a record of single values, which the client reads one after the other.
class CChunkWriter {
public:
    template <class T>
    CChunkWriter& Write(const T& value) {
        static_assert(std::is_trivially_copyable_v<T> && !std::is_pointer_v<T>);
        const u8* bytes = reinterpret_cast<const u8*>(&value);
        m_chunk.data.insert(m_chunk.data.end(), bytes, bytes + sizeof value);
        return *this;
    }
    CChunkWriter& WriteBytes(std::span<const u8> bytes) {
        m_chunk.data.insert(m_chunk.data.end(), bytes.begin(), bytes.end());
        return *this;
    }
    u32 Size() const { return static_cast<u32>(m_chunk.data.size()); }
    u16 AddName(std::u16string name);  // answers its place; a name that is there already keeps it
    StoredChunk Take() { return std::move(m_chunk); }

private:
    StoredChunk m_chunk;
};
