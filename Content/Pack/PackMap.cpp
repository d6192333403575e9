/*
 * Builds the map files of the lands and later expands them in the archive. A table pairs a kind of
 * chunk with the lands that hold it and the function that makes it. PackMap turns the rows into
 * jobs that share one set of maps and a counter, and the job that finishes last writes the maps
 * out. PackExpandMaps reads what was stored, so it has to run after those jobs are done.
 */
#include "Pack/PackMap.h"

#include <atomic>
#include <cmath>
#include <memory>

#include "Map/MapData.h"
#include "Pack/Grounds.h"
#include "Pack/Pack.h"
#include "Pack/Shore.h"
#include "Text/ConstLand.h"

namespace {

std::u16string GetFileName(u32 fileId) {
    char16_t name[FILE_ID_MAX_PATH];
    FileIdToPath(fileId, name);
    return name;
}

template <ELand land>
StoredChunk PackParams() {
    constexpr u32 FLAGS = 0x03000000;
    constexpr Rect4f rect = land == LAND_VALLEY ? VALLEY_RECT : SHORE_RECT;
    // The last number is 1 + land, so two lands don't store the same four.
    return StoreMapParams({rect, FLAGS, {{0x5461726E, 0x486F6C6C, 0x6F77, 1 + land}}},
                          GetFileName(ConstLandGetMapFile(land)).c_str());
}

// The angle is in radians, from the x axis towards y: from (0, 0) to (0, 5) it is atan2(5, 0),
// about 1.57.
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
    // Up is negative z. The camera stands off to one side of the landing stage, and its direction,
    // of length 1, points back across it and slightly down.
    mission.cameraPosition = {VALLEY_LANDING.x + 900, VALLEY_LANDING.y - 900, -420};
    mission.cameraDirection = {-0.66f, 0.74f, 0.12f};
    return StoreMapMission(mission);
}

// `ground` is a height counted upwards while z grows downwards, hence the minus: a ground of 100
// puts the flame at z = -195.
MapLight LightLamp(Coord2f at, f32 ground) {
    return {{at.x, at.y, -ground - 95}, {255, 205, 130}, 0.4f, 52, 420};
}
MapLight LightFire(Coord2f at, f32 ground) {
    return {{at.x, at.y, -ground - 30}, {255, 160, 80}, 0.4f, 65, 520};
}
StoredChunk PackValleyLights() {
    std::vector<MapLight> lights = {LightFire(VALLEY_FIRE, ValleyHeight(VALLEY_FIRE))};
    for (const Coord2f lamp : VALLEY_LAMPS)
        lights.push_back(LightLamp(lamp, ValleyHeight(lamp)));
    return StoreMapLights(lights);
}
StoredChunk PackShoreLights() {
    std::vector<MapLight> lights;
    // The fire has the same offset in each of the three places. The height is taken at the fire
    // itself and not at the place, or the light would float or sink on a slope.
    for (const Coord2f place : {SHORE_HALL, SHORE_YARD, SHORE_CAMP})
        lights.push_back(LightFire(place + SHORE_FIRE, ShoreHeight(place + SHORE_FIRE)));
    // These lamps are offsets from the quay, unlike VALLEY_LAMPS, which are places on the map.
    for (const Coord2f lamp : SHORE_LAMPS)
        lights.push_back(LightLamp(SHORE_QUAY + lamp, ShoreHeight(SHORE_QUAY + lamp)));
    return StoreMapLights(lights);
}

StoredChunk PackLocations() {
    CLocations locations;
    for (const Coord2f at : {VALLEY_LANDING, VALLEY_HOUSES, VALLEY_BRIDGE, VALLEY_RUIN})
        locations.lists[0].push_back({at.x, at.y, 0, 0});
    return StoreLocations(locations);
}

StoredChunk PackValleyPath() {
    return PackPath({VALLEY_LANDING, VALLEY_BRIDGE + VALLEY_BRIDGE_WAY * 2});  // on both sides of the brook
}
StoredChunk PackShorePath() {
    return PackPath({SHORE_QUAY});
}

// One bit for each land, so that a row of the table can name several. PackMap tests them by the
// land's number.
enum ELandBit : u32 { VALLEY = 1 << LAND_VALLEY, SHORE = 1 << LAND_SHORE };
struct ChunkJob {
    u32 lands;
    EMapChunk kind;
    StoredChunk (*make)();
};
// A row with both bits is made once and put into both maps. PackMap takes its count of jobs from
// the size of this table, so a new chunk needs no other change than its row.
constexpr ChunkJob s_chunks[] = {
    {VALLEY, MAP_CHUNK_TERRAIN, PackValleyTerrain},
    {VALLEY, MAP_CHUNK_PROPS, PackValleyProps},
    {VALLEY, MAP_CHUNK_ZONES, PackValleyZones},
    {VALLEY, MAP_CHUNK_SHORE, PackValleyShore},
    {VALLEY, MAP_CHUNK_PATH, PackValleyPath},
    {VALLEY, MAP_CHUNK_PARAMS, PackParams<LAND_VALLEY>},
    {VALLEY, MAP_CHUNK_MISSION, PackMission},
    {VALLEY, MAP_CHUNK_LIGHT, PackValleyLights},
    {VALLEY, MAP_CHUNK_ENVIRONMENT, PackValleyEnvironment},
    {VALLEY, MAP_CHUNK_LOCATIONS, PackLocations},
    {VALLEY, MAP_CHUNK_SOUND, PackValleySounds},
    {SHORE, MAP_CHUNK_TERRAIN, PackShoreTerrain},
    {SHORE, MAP_CHUNK_PROPS, PackShoreProps},
    {SHORE, MAP_CHUNK_ZONES, PackShoreZones},
    {SHORE, MAP_CHUNK_PATH, PackShorePath},
    {SHORE, MAP_CHUNK_SOUND, PackShoreSounds},
    {SHORE, MAP_CHUNK_PARAMS, PackParams<LAND_SHORE>},
    {SHORE, MAP_CHUNK_LIGHT, PackShoreLights},
    {SHORE, MAP_CHUNK_ENVIRONMENT, PackShoreEnvironment},
    {SHORE, MAP_CHUNK_OCCLUDERS, PackShoreOccluders},
    {SHORE, MAP_CHUNK_VIS_DATA, PackShoreVisData},
    {SHORE, MAP_CHUNK_CUBE_MAP, PackShoreMirror},
    {VALLEY | SHORE, MAP_CHUNK_WATER, PackValleyWater},
    {VALLEY | SHORE, MAP_CHUNK_SIGHT, PackSight},
};

}  // namespace

StoredChunk PackPath(std::initializer_list<Coord2f> starts) {
    CChunkWriter chunk;
    chunk.Write(PATH_MAGIC).Write(PATH_VERSION).Write<u32>(1);
    // The count has 16 bits, and the points follow it directly.
    chunk.Write<u8>(PATH_CHUNK_START_POINTS).Write(static_cast<u16>(starts.size()));
    for (const Coord2f start : starts)
        chunk.Write(start);
    chunk.Write<u8>(PATH_CHUNK_CHECKSUM).Write<u32>(0).Write<u8>(0);
    return chunk.Write<u8>(MS_CHUNK_END).Take();
}

StoredChunk PackSight() {
    return CChunkWriter().Write<u32>(0x53474854).Write<u32>(2).Write<u8>(MS_CHUNK_END).Take();
}

void PackMap() {
    GroundsPack();
    PackPlaceSounds();
    struct Parts {
        CStoredMap maps[LANDS];
        // Starts at the number of rows and falls by one in each job, so it reaches 0 once.
        std::atomic<std::size_t> left = std::size(s_chunks);
    };
    // The jobs own this together, as PackMap may have returned by the time they run.
    const auto parts = std::make_shared<Parts>();
    for (const ChunkJob& chunk : s_chunks)
        PackAddJob([parts, chunk] {
            const StoredChunk made = chunk.make();
            for (u32 land = 0; land < LANDS; ++land)
                if (chunk.lands >> land & 1) parts->maps[land].Set(chunk.kind, made);
            // Counted down after the chunk is in place: the job that sees 0 knows that the others
            // have delivered theirs. With the count taken earlier, a map could be written with a
            // chunk still to come.
            if (--parts->left) return;
            for (u32 land = 0; land < LANDS; ++land)
                PackStore(ConstLandGetMapFile(land), parts->maps[land].Write());
        });
}

// A land whose file isn't in the archive counts as a success; false means that the expansion
// itself failed.
static bool ExpandMap(u32 fileId) {
    const HFile file = FileOpenArchiveId({}, fileId, 0, FILE_OPEN_READ);
    if (!file) return true;  // left out
    const std::span<const u8> data = FileLock(file);
    CMsProgress progress;
    const bool isOk = MapBloatToArchive(fileId, data, progress);
    // `data` points into the locked file, so the lock is held until the expansion is done, and
    // given back before the handle is closed, whether or not it worked.
    FileUnlock(file, data.data());
    HandleClose(file);
    return isOk;
}

bool PackExpandMaps() {
    bool isOk = true;
    // `&=` and not `&&`: after a failure the remaining lands are still expanded.
    for (u32 land = 0; land < LANDS; ++land)
        isOk &= ExpandMap(ConstLandGetMapFile(land));
    return isOk;
}
