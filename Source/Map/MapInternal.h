#pragma once
#include <memory>
#include <span>

#include "Base/Math.h"
#include "Graphics/GrTypes.h"
#include "Map/Environment/MapOverlay.h"
#include "Map/MapMission.h"
#include "Map/MapTypes.h"
#include "Map/MsChunk.h"
#include "Map/MsProgress.h"

// The loaded map, and the table of chunk kinds by which its layers are created, loaded, converted and destroyed. Only
// this room sees inside.

struct CMap {
    MapParams params;
    MapMission mission;

    CTerrain* terrain = nullptr;
    CZones* zones = nullptr;
    CProps* props = nullptr;
    CMapWater* water = nullptr;
    CEnvironment* environment = nullptr;
    CPath* path = nullptr;
    CPathEngine* pathEngine = nullptr;
    CSight* sight = nullptr;
    CLocations* locations = nullptr;
    CCollision* collision = nullptr;
    CMapLight* light = nullptr;
    CShore* shore = nullptr;
    CMapSound* sound = nullptr;
    CCubeMaps* cubeMaps = nullptr;
    CMapVisData* visData = nullptr;  // may stay null
    COccluders* occluders = nullptr;
    CMapOverlays* overlays = nullptr;

    bool isDefault = false;  // flat ground in place of one that could not be loaded
    u32 id = 0;
    u32 frame = 0;  // counts the updates; layers tell frames apart by it
    struct Camera {
        Coord3f eye, target, up;
        bool operator==(const Camera&) const = default;
    } camera;  // of the last update
    bool isCinematic = false;
    bool isUpdated = false;     // since the last snapshot
    bool isDeviceTold = false;  // that this map is shown
    bool isPathOverlayShown = false;
    bool areOverlaysShown = true;
    bool isWaterVisible = true;
    TArray<HGrModel> renderModels;  // filled and emptied by each pass
};

CMap* MapGet();  // of this property context, or null

// Whether materials with programs of shader model 2 are drawn. The player can switch them off at any time, and then
// GrDeviceValidateMaterial takes them still, but shows nothing but their textures.
bool MapCanUsePrograms();

// Whether models that stand within the circle hide the middle of what the camera looks at, or half of a figure there.
bool MapHidesTarget(const Circle2f& circle, std::span<const HGrModel> models, const Coord3f& eye,
                    const Coord3f& target);

// ---- Chunk kinds ----
enum EMapChunk : u32 {
    MAP_CHUNK_HEADER = 0,
    MAP_CHUNK_EDITOR_OLD = 1,
    MAP_CHUNK_TERRAIN = 2,
    MAP_CHUNK_ZONES = 3,
    MAP_CHUNK_PROPS = 4,
    MAP_CHUNK_WATER = 6,
    MAP_CHUNK_MISSION = 7,
    MAP_CHUNK_PATH = 8,
    MAP_CHUNK_ENVIRONMENT = 9,
    MAP_CHUNK_LOCATIONS = 10,
    MAP_CHUNK_PARAMS = 12,
    MAP_CHUNK_EDITOR = 13,
    MAP_CHUNK_COLLISION = 14,
    MAP_CHUNK_LIGHT = 15,
    MAP_CHUNK_SHORE = 16,
    MAP_CHUNK_SIGHT = 17,
    MAP_CHUNK_SOUND = 18,
    MAP_CHUNK_CUBE_MAP = 19,
    MAP_CHUNK_VIS_DATA = 20,
    MAP_CHUNK_OCCLUDERS = 21,
    MAP_CHUNK_PATH_ENGINE = 22,
    MAP_CHUNKS = 23,
};

struct MapChunkSource {
    const char16_t* fileName;  // that the map was opened by
    std::span<const u8> data;  // empty when the file has only names
    const MapNames& names;     // empty when the file has none
    CMsProgress& progress;
};

// Each layer defines its own. Handlers that are null are left out: a kind without `create` must be in the file, one
// without `convert` is copied. A map is loaded from its bloated stage, and converted into it from the stripped one.
struct MapChunkKind {
    const char* name;
    void (*create)(CMap& map, Size2f dims) = nullptr;  // of a map, or a chunk, that isn't there
    void (*destroy)(CMap& map) = nullptr;
    bool (*load)(CMap& map, const MapChunkSource& source) = nullptr;  // false: damaged
    // Appends the bloated chunk to `out`; appending nothing copies the source as it is. Terrain, zones, props and
    // collision then load what they wrote into the scratch map, for the kinds that come later; it is freed as any map.
    bool (*convert)(CMap& scratch, const MapChunkSource& source, TArray<u8>* out) = nullptr;
};
extern const MapChunkKind g_mapTerrainChunk;      // Terrain/TrnMapChunk.cpp
extern const MapChunkKind g_mapZonesChunk;        // Zones/ZnMapChunk.cpp
extern const MapChunkKind g_mapPropsChunk;        // Props/PrMapChunk.cpp
extern const MapChunkKind g_mapSightChunk;        // Sight/StMapChunk.cpp
extern const MapChunkKind g_mapPathChunk;         // Path/PathMapChunk.cpp
extern const MapChunkKind g_mapPathEngineChunk;   // Path/PathMapChunk.cpp
extern const MapChunkKind g_mapWaterChunk;        // Environment/EnvMapChunk.cpp
extern const MapChunkKind g_mapEnvironmentChunk;  // Environment/EnvMapChunk.cpp
extern const MapChunkKind g_mapShoreChunk;        // Environment/EnvMapChunk.cpp
extern const MapChunkKind g_mapMissionChunk;
extern const MapChunkKind g_mapParamsChunk;
extern const MapChunkKind g_mapLocationsChunk;
extern const MapChunkKind g_mapCollisionChunk;
extern const MapChunkKind g_mapLightChunk;
extern const MapChunkKind g_mapSoundChunk;
extern const MapChunkKind g_mapCubeMapChunk;
extern const MapChunkKind g_mapVisDataChunk;
extern const MapChunkKind g_mapOccludersChunk;
