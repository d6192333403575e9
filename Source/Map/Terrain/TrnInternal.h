#pragma once
#include <cmath>
#include <deque>
#include <memory>
#include <vector>

#include "Base/ByteReader.h"
#include "Base/Time.h"
#include "Map/MapInternal.h"
#include "Map/MapIter.h"
#include "Map/Terrain/TrnApi.h"
#include "Map/Terrain/TrnLod.h"
#include "Map/Terrain/TrnTexFile.h"

// What the terrain is made of. Only its own files see inside.
//
// A chunk of land lives while it lies near the viewer. Whatever changes it becomes tasks, which run within the budget
// of a frame: build the vertices, choose how fine it is drawn (predecimate), make triangles that fit those of its
// neighbours (decimate), light it, texture it. All that belongs to one generation of tasks is shown at once.

constexpr u32 TRN_MAX_SAMPLES = 4096 * 4096;
constexpr u32 TRN_SIDE_VERTICES = MAP_CHUNK_TILES + 1;
constexpr u32 TRN_MAX_TILES = 63;  // kinds of ground textures

// ---- Chunks ----
enum ETrnChunkFlag : u32 {
    CHUNK_FLAG_DETAIL_PENDING = 0x1,          // became detailed, but isn't shown so yet
    CHUNK_FLAG_AWAITING_TRIANGULATION = 0x2,  // these three: is in the list of that name
    CHUNK_FLAG_AWAITING_MODELING = 0x4,
    CHUNK_FLAG_AWAITING_INSTALL = 0x8,
    CHUNK_FLAG_BUILT = 0x10,
    CHUNK_FLAG_TEXTURING = 0x80,
    CHUNK_FLAG_RECOMPUTE_ERRORS = 0x200,
    CHUNK_FLAG_MODEL_DETAILED = 0x400,
    CHUNK_FLAG_FORCE_UPDATE = 0x800,  // never triangulated yet
    CHUNK_FLAG_NEW_GEOMETRY = 0x1000,
    CHUNK_FLAG_DETAILED = 0x2000,  // drawn as tiles of their own, which the graphics card textures
    CHUNK_FLAG_NEAR = 0x4000,
    CHUNK_FLAG_GEOSET_DETAILED = 0x8000,
    CHUNK_FLAG_MATERIAL_DETAILED = 0x10000,
    CHUNK_FLAG_BUILD_QUEUED = 0x20000,
    CHUNK_FLAG_LIGHT_QUEUED = 0x40000,
    CHUNK_FLAG_PREDECIMATE_QUEUED = 0x80000,
    CHUNK_FLAG_TEXTURE_QUEUED = 0x100000,
    CHUNK_FLAG_REBUILD_QUEUED = CHUNK_FLAG_BUILD_QUEUED | CHUNK_FLAG_PREDECIMATE_QUEUED | CHUNK_FLAG_TEXTURE_QUEUED,
};

enum ETrnDirection : u32 { TRN_LEFT, TRN_RIGHT, TRN_UP, TRN_DOWN, TRN_DIRECTIONS };
constexpr u32 TrnOpposite(u32 direction) {
    return direction ^ 1;
}
constexpr u32 TRN_NO_LEVEL = 0xFFFFFFFF;

template <class H>
void TrnReplace(H* handle, H other) {
    HandleCloseSafe(*handle);
    *handle = other;
}

// A near chunk is drawn in parts: the tiles that show one texture, those with two and those with three, so that no
// pixel reads more than it needs. Other chunks have the first part alone.
constexpr u32 TRN_PARTS = 3;
template <class H>
struct TrnParts {
    explicit operator bool() const { return static_cast<bool>(part[0]); }
    void Take(TrnParts* other) {
        for (u32 i = 0; i < TRN_PARTS; ++i)
            TrnReplace(&part[i], std::exchange(other->part[i], {}));
    }
    H part[TRN_PARTS];
};

struct CTrnChunk {
    CTrnChunk(Coord2u coord, Coord2f origin) : coord(coord), origin(origin) {}
    ~CTrnChunk();
    CTrnChunk(const CTrnChunk&) = delete;
    CTrnChunk& operator=(const CTrnChunk&) = delete;
    bool Has(u32 flag) const { return flags & flag; }
    bool IsBuilt() const { return Has(CHUNK_FLAG_BUILT); }

    const Coord2u coord;
    const Coord2f origin;                        // its upper left corner
    CTrnChunk* neighbours[TRN_DIRECTIONS] = {};  // built ones
    f32 cornerHeights[4] = {};                   // top left, top right, bottom left, bottom right
    f32 lowest = 0;                              // ground, so the largest z
    u8 boxErrors[TRN_SPLIT_BOXES] = {};          // how far the ground leaves the box's two triangles
    u16 boxPeaks[TRN_SPLIT_BOXES] = {};          // the highest grid point of each, row x 33 + column
    TrnBoxSet wantedBoxes;                       // as chosen last
    TrnChunkMesh mesh;                           // as triangulated last
    u64 ownBorders[TRN_DIRECTIONS] = {};         // the points on its borders that its boxes need
    TArray<u16> indices;                         // made, but not shown yet
    u32 flags = CHUNK_FLAG_FORCE_UPDATE | CHUNK_FLAG_RECOMPUTE_ERRORS;
    u32 level = TRN_NO_LEVEL;     // by distance, 0 to 3
    u32 texLevel = TRN_NO_LEVEL;  // that it was textured for
    TrnParts<HGrGeoset> geoset, newGeoset;
    TrnParts<HGrMaterial> material, newMaterial;
    HGrModel model, outline;
    HGrTexture lightMap;
};

// ---- Tasks ----
enum ETrnTask : u32 {  // of one generation they run in this order
    TASK_BUILD = 0,
    TASK_PREDECIMATE = 1,
    TASK_DECIMATE = 2,  // one for all chunks that are listed
    TASK_LIGHT = 3,
    TASK_TEXTURE = 4,
    TASKS = 5,
    TASK_NONE = 5,
};

struct TrnTask {
    u32 priority;  // its generation; the lowest runs first
    Coord2u chunk;
    u32 phase = 0, step = 0;
};

class CTrnTaskMgr {
public:
    void Add(ETrnTask type, u32 priority, Coord2u chunk = {}) { m_queues[type].push_back({priority, chunk}); }
    void Pop(ETrnTask type);
    void RemoveChunk(ETrnTask type, Coord2u chunk);
    bool IsEmpty() const;
    u32 GetPriority();  // of what runs next; 0 when there is nothing
    ETrnTask Active() const { return m_activeTask; }
    TrnTask& Head(ETrnTask type) {
        ASSERT(!m_queues[type].empty());
        return m_queues[type].front();
    }

private:
    void Advance();

    std::deque<TrnTask> m_queues[TASKS];
    u32 m_priority = 0;
    ETrnTask m_activeTask = TASK_NONE;
};

// ---- The update ----
struct TrnVertex {
    Coord3f position, normal;
    Coord2f uv;
};
struct TrnDetailedVertex {
    Coord3f position, normal;
    Coord2f uv[TRN_PARTS + 1];  // one to three layers of the atlas, then the chunk's light
};
static_assert(sizeof(TrnVertex) == 32 && sizeof(TrnDetailedVertex) == 56);

struct TrnUpdate {
    static constexpr u32 RAN_DRY = 0xFFFFFFFF;

    u32 installedGeneration = 0;
    u32 generation = 0;
    MapCellRect active;  // the chunks that live
    u32 boost = 3;       // least budget of the next run
    u32 baseBudget = 3;
    Coord3f viewer{-50000, 50000, 0};
    Coord2i viewerCell{INT32_MIN, INT32_MIN}, viewerHalfCell{INT32_MIN, INT32_MIN};
    bool isDetailPending = false;  // a chunk beside the viewer waits for it
    bool isPaused = false, isRescanWanted = false, isBoostPending = false;
    u32 range = 8;  // of the view, in chunks
    // Work lists. The places in them are kept from one run to the next.
    std::vector<Coord2u> install, triangulation, modeling, exchange;
    std::size_t triangulationAt = 0, modelingAt = 0, exchangeAt = 0;
    // What phase 0 of a build hands to phase 1.
    Coord2u verticesChunk{0xFFFFFFFF, 0xFFFFFFFF};
    TrnVertex vertices[TRN_VERTICES];  // of that chunk, by their numbers
    std::vector<TrnDetailedVertex> detailedVertices[TRN_PARTS];
};

// ---- Texturing ----
enum ETrnDisplay : u32 {
    TRN_DISPLAY_LIT = 0,
    TRN_DISPLAY_OVERLAY = 1,
    TRN_DISPLAY_SHOW_SHINY = 2,
    TRN_DISPLAY_UNLIT = 3,
    TRN_DISPLAY_BUILTIN = 4,
    TRN_DISPLAYS = 5,
};

// One texture for all chunks that are drawn tile by tile, with room for each ground texture behind an empty one.
struct TrnTexAtlas {
    HGrTexture texture;
    Coord2u tileDims, nextTile;
    Coord2f texel, slotSize;
    std::vector<TrnTexRecord*> records;                 // by tile index
    std::vector<std::unique_ptr<TrnTexRecord>> loaded;  // each file once
};

constexpr u32 TRN_SHADOW_SIDE = (MAP_CHUNK_TILES + 2) * 8;  // samples; a tile more on each side
constexpr u32 TRN_SHADOW_STRIDE = TRN_SHADOW_SIDE / 8;
constexpr u32 TRN_SHADOW_BYTES = TRN_SHADOW_SIDE * TRN_SHADOW_STRIDE;
constexpr u32 TRN_LIGHT_SIDE = 256;

struct TrnTex {
    u32 displayMode = TRN_DISPLAY_LIT;
    bool isAltMaterial = false;
    HGrTexture overlay, black, shinyTexture;
    u32 quality = 2;
    f32 ambient = 0.55f, diffuse = 0.7f;
    u32 shadowColor = 0;                              // RGB 5-6-5 in both halves
    Coord3f lightDirection{0.766044f, 0, 0.642788f};  // from a sun that stands 40 degrees high
    TArray<u16> tileColors;
    TrnTexAtlas atlas;
    f32 shinyNormalScale = 1, shinyHeight = 0, shinyScale = 0, shinyStrength = 0;
    bool usesPrograms = MapCanUsePrograms();

    // Of the chunk that is being textured.
    CRandom random;  // chooses among the variations of a texture, the same for each chunk every time
    Coord2u cornerCodesChunk{0xFFFFFFFF, 0xFFFFFFFF};
    u8 cornerCodes[MAP_CHUNK_TILES * MAP_CHUNK_TILES];
    u8 shadow[TRN_SHADOW_BYTES];
    u8 light[TRN_LIGHT_SIDE * TRN_LIGHT_SIDE];
    u8** lightMap = nullptr;  // images
    u8** colorMap = nullptr;
};

// ---- The map ----
struct TrnHeightRange {
    f32 min = INFINITY, max = -INFINITY;
    void Add(f32 z) {
        min = z < min ? z : min;
        max = z > max ? z : max;
    }
};
struct TrnChunkRanges {  // by which lines pass over what they can't touch
    static constexpr u32 PARTS = 4;
    TrnHeightRange all;
    TrnHeightRange parts[PARTS][PARTS];  // of 8 x 8 tiles, row by row
};

struct TrnShadowStore {
    static constexpr u32 MASK_BYTES = MAP_CHUNK_TILES * MAP_CHUNK_TILES / 8;
    struct Chunk {
        u32 start, bytes;         // of its runs
        u8 fullMask[MASK_BYTES];  // tiles without any light
    };
    std::vector<Chunk> chunks;
    TArray<u8> runs;
};

struct TrnMap {
    TMapGrid<f32> heights;
    std::vector<TrnChunkRanges> chunkRanges;
    TMapGrid<u8> tiles;  // by vertex: indices of the two tables
    TArray<u32> tileIds;
    TArray<u8> tileTypes;  // which texture lies over which
    TMapGrid<u8> intensity;
    TrnShadowStore shadows;
    TArray<u8> variations;  // two bits for each tile, row by row

    u32 Variation(u32 x, u32 y) const { return variations[y * (heights.Dims().x / 4) + x / 4] >> x % 4 * 2 & 3; }
};

struct CTerrain {
    CTerrain(Coord2u dims, u32 flags, const Rect4f& rect);
    ~CTerrain();
    CTerrain(const CTerrain&) = delete;
    CTerrain& operator=(const CTerrain&) = delete;

    bool HasFloor() const { return flags & MAP_PARAMS_FLAG_FLOOR; }
    u32 ChunkIndex(Coord2u coord) const { return coord.y * gridDims.x + coord.x; }
    CTrnChunk* Chunk(Coord2u coord) const { return chunks[ChunkIndex(coord)].get(); }  // null: not near the viewer

    const Coord2u dims, gridDims;  // tiles, chunks
    const u32 flags;
    const Rect4f rect;
    TrnMap map;
    bool isDebugView = false;
    std::vector<std::unique_ptr<CTrnChunk>> chunks;
    CTrnTaskMgr tasks;
    TrnTex tex;
    TrnUpdate update;
};

struct TrnPrefs {
    u32 texQuality = 2;
    u32 reflections = 1;
    u32 rangeMultiplier = 1;
    f32 lodScale = 1;
};
extern TrnPrefs g_trnPrefs;

// The heights of a chunk and of the points around it. Beyond the edge of the land the last ones go on.
struct TrnHeightPatch {
    static constexpr u32 SIDE = TRN_SIDE_VERTICES + 2;
    f32 rows[SIDE][SIDE];
    f32 At(u32 x, u32 y) const { return rows[y + 1][x + 1]; }  // from the chunk's corner; -1 is u32{-1}
};

// ---- TrnMap.cpp ----
TrnHeightPatch TrnMapGetPatch(const CTerrain& terrain, Coord2u chunk);
void TrnMapComputeAllRanges(CTerrain& terrain);
void TrnMapResetShadows(CTerrain& terrain);
bool TrnMapReadShadows(Coord2u gridDims, CByteReader& reader, TrnShadowStore* shadows);
void TrnMapWriteShadows(const TrnShadowStore& shadows, TArray<u8>* out);

// ---- TrnUpdate.cpp ----
void TrnSetRange(CTerrain& terrain, f32 viewDistance);
void TrnWaitChunk(CTerrain& terrain, CTrnChunk& chunk, u32 budget);  // until it has triangles
void TrnRequestRect(CTerrain& terrain, const MapCellRect& rect);     // makes these chunks, or makes them anew
constexpr u32 TRN_REFRESH_TEXTURE = 1, TRN_REFRESH_LIGHT = 2;
void TrnRefreshRect(CTerrain& terrain, const MapCellRect& rect, u32 flags);
// Each chunk is on each of these lists once.
void TrnListForInstall(CTerrain& terrain, CTrnChunk& chunk);
void TrnListForTriangulation(CTerrain& terrain, CTrnChunk& chunk);
void TrnListForModeling(CTerrain& terrain, CTrnChunk& chunk);

// ---- TrnUpdateGeo.cpp ----
void TrnBuildVertices(CTerrain& terrain, Coord2u chunk);
void TrnBuildDetailedVertices(CTerrain& terrain, Coord2u chunk);
void TrnComputeBoxErrors(CTerrain& terrain, CTrnChunk& chunk);
void TrnComputePeaks(CTerrain& terrain, CTrnChunk& chunk);
void TrnUpdateOutline(CTerrain& terrain, CTrnChunk& chunk);

// ---- TrnChunkLod.cpp ----
enum ETrnLevelChange { TRN_LEVEL_SAME, TRN_LEVEL_REBUILD, TRN_LEVEL_CHANGED };
ETrnLevelChange TrnChunkLevel(CTerrain& terrain, CTrnChunk& chunk);
void TrnPredecimate(CTerrain& terrain, CTrnChunk& chunk);
void TrnTriangulate(CTerrain& terrain, CTrnChunk& chunk);
void TrnApplySplits(CTerrain& terrain, CTrnChunk& chunk);  // makes its borders and those beside them alike

// ---- TrnTex.cpp ----
void TrnTexInit(CTerrain& terrain);
void TrnTexFree(CTerrain& terrain);
void TrnTexSetQuality(TrnTex& tex, u32 quality);
void TrnTexSetAmbient(CTerrain& terrain, f32 ambient);
void TrnTexSetDiffuse(CTerrain& terrain, f32 diffuse);
void TrnTexSetSunElevation(CTerrain& terrain, f32 angle);
void TrnTexSetShadowColor(CTerrain& terrain, u16 rgb565);
void TrnTexSetAltMaterial(CTerrain& terrain, bool on);
void TrnTexSetShiny(CTerrain& terrain, const char16_t* texture, f32 strength, f32 scale, f32 normalScale, f32 height);
void TrnTexUpdateShiny(const TrnTex& tex);
bool TrnTextureStep(CTerrain& terrain, i64* budget);  // false: the budget is too small for the next step
void TrnTexReleaseImages(TrnTex& tex);
void TrnTexComputeCornerCodes(CTerrain& terrain, Coord2u chunk);
void TrnTexSeed(TrnTex& tex, Coord2u chunk);

// ---- TrnTexMaterial.cpp ----
TrnParts<HGrMaterial> TrnTexCreateMaterials(CTerrain& terrain, const CTrnChunk& chunk, HGrTexture color,
                                            HGrTexture light);
void TrnTexCheckPrograms(CTerrain& terrain);  // the player can switch them off

// ---- TrnTexLight.cpp ----
// How much light the ground's slope gets from along (x, 0, z). Both grids lie chunk after chunk.
void TrnTexComputeIntensity(Coord2u dims, const Coord3f& lightDirection, std::span<const f32> heights, u8* out);
void TrnTexRelight(CTerrain& terrain, const MapCellRect& vertices);
bool TrnTexShadowStep(CTerrain& terrain, TrnTask& task, i64* budget);
bool TrnTexLightStep(CTerrain& terrain, TrnTask& task, i64* budget);

// ---- TrnTexBlend.cpp ----
void TrnTexSetTiles(CTerrain& terrain, std::span<const std::u16string> names);
bool TrnTexBlendStep(CTerrain& terrain, TrnTask& task, i64* budget);
bool TrnTexMipStep(CTerrain& terrain, TrnTask& task, i64* budget);
struct TrnTileCorners {
    u8 tiles[4];  // tile indices: top left, top right, bottom left, bottom right
    u8 code;      // the corners, two bits each, from the lowest texture to the highest
};
u32 TrnTexDetailedTile(CTerrain& terrain, const TrnTileCorners& corners, u32 variation,
                       TrnDetailedVertex* vertices);  // answers the number of layers
