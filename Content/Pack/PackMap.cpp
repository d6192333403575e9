#include "Pack/PackMap.h"

#include <atomic>
#include <cmath>
#include <memory>

#include "Map/MapData.h"
#include "Pack/Pack.h"
#include "Platform/PlatBase.h"
#include "Text/ConstFile.h"

namespace {

std::u16string GetFileName(u32 fileId) {
    char16_t name[FILE_ID_MAX_PATH];
    FileIdToPath(fileId, name);
    return name;
}

StoredChunk PackParams() {
    return StoreMapParams({VALLEY_RECT, VALLEY_FLAGS, {{0x5461726E, 0x486F6C6C, 0x6F77, 1}}},
                          GetFileName(FILE_MAP).c_str());
}

MapStartPoint StartAt(Coord2f at, Coord2f lookAt, u32 value = 0) {
    return {at.x, at.y, std::atan2(lookAt.y - at.y, lookAt.x - at.x), value};
}

// People arrive at the landing stage and look up the path; foes live around the ruin.
StoredChunk PackMission() {
    MapMission mission;
    mission.starts[0] = {StartAt(VALLEY_LANDING, VALLEY_HOUSES)};
    mission.starts[1] = {StartAt(VALLEY_LANDING, VALLEY_HOUSES),
                         StartAt(VALLEY_BRIDGE + VALLEY_BRIDGE_WAY * 1.5f, VALLEY_RUIN)};
    mission.starts[2] = {StartAt(VALLEY_LANDING, VALLEY_HOUSES)};
    mission.cameraPosition = {VALLEY_LANDING.x + 900, VALLEY_LANDING.y - 900, -420};
    mission.cameraDirection = {-0.66f, 0.74f, 0.12f};
    return StoreMapMission(mission);
}

StoredChunk PackLights() {
    std::vector<MapLight> lights;
    const auto add = [&lights](Coord2f at, f32 height, GrRgb color, f32 farRange) {
        lights.push_back({{at.x, at.y, -ValleyHeight(at) - height}, color, 0.4f, farRange / 8, farRange});
    };
    for (const Coord2f lamp : VALLEY_LAMPS)
        add(lamp, 95, {255, 205, 130}, 420);
    add(VALLEY_FIRE, 30, {255, 160, 80}, 520);
    return StoreMapLights(lights);
}

StoredChunk PackLocations() {
    CLocations locations;
    for (const Coord2f at : {VALLEY_LANDING, VALLEY_HOUSES, VALLEY_BRIDGE, VALLEY_RUIN})
        locations.lists[0].push_back({at.x, at.y, 0, 0});
    return StoreLocations(locations);
}

struct ChunkJob {
    EMapChunk kind;
    StoredChunk (*make)();
};
constexpr ChunkJob s_chunks[] = {
    {MAP_CHUNK_TERRAIN, PackValleyTerrain}, {MAP_CHUNK_PROPS, PackValleyProps},
    {MAP_CHUNK_ZONES, PackValleyZones},     {MAP_CHUNK_ENVIRONMENT, PackValleyEnvironment},
    {MAP_CHUNK_WATER, PackValleyWater},     {MAP_CHUNK_SHORE, PackValleyShore},
    {MAP_CHUNK_PATH, PackValleyPath},       {MAP_CHUNK_SIGHT, PackValleySight},
    {MAP_CHUNK_PARAMS, PackParams},         {MAP_CHUNK_MISSION, PackMission},
    {MAP_CHUNK_LIGHT, PackLights},          {MAP_CHUNK_LOCATIONS, PackLocations},
    {MAP_CHUNK_SOUND, PackValleySounds},
};

}  // namespace

void PackMap() {
    struct Parts {
        CStoredMap map;
        std::atomic<std::size_t> left = std::size(s_chunks);
    };
    const auto parts = std::make_shared<Parts>();
    for (const ChunkJob& chunk : s_chunks)
        PackAddJob([parts, chunk] {
            parts->map.Set(chunk.kind, chunk.make());
            if (!--parts->left) PackStore(FILE_MAP, parts->map.Write());
        });
}

bool PackExpandMap() {
    const HFile file = FileOpenArchiveId({}, FILE_MAP, 0, FILE_OPEN_READ);
    if (!file) return true;  // left out
    const std::span<const u8> data = FileLock(file);
    CMsProgress progress;
    const bool isOk = MapBloatToArchive(FILE_MAP, data, progress);
    FileUnlock(file, data.data());
    HandleClose(file);
    return isOk;
}
