#pragma once
#include <unordered_map>
#include <unordered_set>
#include <vector>

#include "Base/Partition.h"
#include "Map/MapFade.h"
#include "Map/Zones/ZnApi.h"

// A zone is a polygon, and its definition says what grows there. Each entry of a definition belongs to one of five
// levels by its size. A level divides the world into square cells, twice as wide as those of the level below, and a
// cell has room for five plants. Around the viewer there is a window of cells for each level; a cell that enters one is
// populated anew, always with the same plants.

constexpr u32 ZONE_MAX_VERTICES = 100;
constexpr u32 SLOTS_PER_CHUNK = 5;

// ---- What grows ----
enum EZnPlace : u32 {  // how a reference may stand
    ZN_PLACE_ANY_HEIGHT = 0x1,
    ZN_PLACE_NOT_SOLID = 0x2,  // paths and views lead through it
    ZN_PLACE_TILTED = 0x4,     // stands straight on the slope
    ZN_PLACE_ON_CLIFF = 0x8,   // only where it is steeper than 60 degrees; looks away from it
    ZN_PLACE_ON_FLAT = 0x10,   // not where it is steeper than 30 degrees
    ZN_PLACE_LEANING = 0x20,
    ZN_PLACE_FLOATS = 0x40,  // at the zone's height
    ZN_PLACE_BELOW = 0x80,   // only below the zone's height
    ZN_PLACE_DEEP = 0x100,   // well below it
    ZN_PLACE_ON_BARE = 0x200,
    ZN_PLACE_ON_RICH = 0x400,  // only on ground that is marked for it
    ZN_PLACE_NOT_LARGER = 0x800,
};
enum EZnTile : u32 { ZN_TILE_BARE = 0x2, ZN_TILE_RICH = 0x40 };  // ids of terrain tiles

struct ZnModelInfo {  // of a model file
    bool isKnown = false;
    bool isSolid = false;  // never fades
    f32 collisionRadius = 0, height = 0;
    f32 fadeDistance = 3000;
};

struct ZnReference {  // a model, or at level 0 a texture's sprite
    u32 name;
    f32 probability;  // with those before it
    u32 flags;
    u32 sprite = 0;    // from 1
    f32 distance = 0;  // at which the impostor takes over; 0: not asked yet
};
struct ZnEntry {
    u32 level;
    f32 distance;  // from which it fades out
    f32 size;      // radius
    f32 spacing;   // smaller plants keep away so far
    f32 density, scaleVariation;
    u32 pattern;
    std::vector<ZnReference> references;
};
struct ZnDef {
    std::vector<ZnEntry> entries;
};

// ---- Where ----
struct ZnBspNode {  // an edge of a polygon; -1: no child, which is inside in front of it and outside behind it
    Coord2f origin, direction;
    i32 front = -1, back = -1;
};
struct ZnCellRect {
    i32 x0 = 0, y0 = 0, x1 = 0, y1 = 0;
    bool Has(i32 x, i32 y) const { return x >= x0 && x < x1 && y >= y0 && y < y1; }
    bool IsEmpty() const { return x0 >= x1 || y0 >= y1; }
    bool operator==(const ZnCellRect&) const = default;
};
enum EZnCoverage : u32 { ZN_OUTSIDE = 0, ZN_BORDER = 1, ZN_INSIDE = 3 };

struct Zone : PartitionItem {
    ZnDef* def = nullptr;
    u32 seed = 0;
    f32 altitude = 0;
    std::vector<ZnBspNode> bsp;  // the first one is the root
    // Two bits for each square of 192 units, the first one highest.
    u32 coverageOffset = 0;
    ZnCellRect coverageRect;
};
constexpr f32 ZN_COVERAGE_DIST = 192;

std::vector<ZnBspNode> ZnBuildBsp(std::span<const Coord2f> vertices);
bool ZnIsCircleInside(const Zone& zone, Coord2f at, f32 radius);
// Appends the bitmap.
void ZnBuildCoverage(const Rect4f& mapRect, std::span<const Coord2f> vertices, Zone* zone, std::vector<u8>* coverage);
u32 ZnGetCoverage(const Zone& zone, std::span<const u8> coverage, u32 level, i32 x, i32 y);  // of a level's cell

// ---- Plants ----
struct ZnProp {
    HModel model;    // null at level 0, and while placements are listed
    u32 sprite = 0;  // at level 0
    u32 level = 0;
    ZnEntry* entry = nullptr;
    u32 reference = 0;
    Coord3f position, forward, up;
    CMapFade fade;
    u32 frame = 0xFFFFFFFF;  // that it was last animated in
};

struct ZnCell {
u32 slots : 5 = 0;  // a bit for each that holds a plant
    u32 block : 27 = 0;
};
struct ZnLevel {
    i32 radius = 0;  // of the window, in cells
    ZnCellRect bounds, window;
    std::vector<ZnCell> cells;  // a cell keeps its place while the window moves

    ZnCell& At(i32 x, i32 y) {
        const i32 side = 2 * radius;
        const auto wrap = [side](i32 value) { return (value % side + side) % side; };
        return cells[static_cast<u32>(wrap(y) * side + wrap(x))];
    }
};
struct ZnCluster {  // the sprites of 4 x 4 cells of level 0
    HGrModel model;
    Coord2f centre;
    u32 alpha = 255;
};
struct ZnSprite {
    HGrGeoset geometry;
    Coord3f textureX, textureY;  // rows: where its picture lies in the atlas
    bool sways = false;
};

struct CZones {
    CZones(const Rect4f& mapRect, u32 mapFlags, MapNames mapNames);
    ~CZones();

    Rect4f rect;
    u32 flags;  // of the map's parameters
    CTerrain* terrain = nullptr;
    bool canFade = true;
    u32 detail;

    MapNames names;
    std::vector<ZnModelInfo> modelInfos;  // for each name
    std::unordered_map<u32, ZnDef> defs;
    std::vector<u32> spriteNames;  // one for each sprite
    std::vector<Coord2u> spriteDims;
    std::vector<u8> coverage;
    std::vector<Zone> zones;
    CPartition partition;

    ZnLevel levels[ZONE_LEVEL_COUNT];
    struct Pool {
        std::vector<ZnProp> props;
        std::vector<u32> freeBlocks;
    } pools[SLOTS_PER_CHUNK + 1];  // by the plants of a block

    Coord3f viewer, target;
    bool isStale = true;  // the lists of what is visible
    std::vector<ZnProp*> visible[2];
    std::vector<ZnCluster*> visibleClusters[2];  // for each pass

    bool areSpritesMade = false;
    std::vector<ZnSprite> sprites;
    HGrTexture atlas;
    std::vector<ZnCluster> clusters;
    bool usesPrograms = false;  // to draw them
    f32 swayPhase = 0;

    // While placements are listed.
    std::vector<ZnPlacement>* placements = nullptr;
    u32 placementFlags = 0;
    std::unordered_set<u64> listedCells;
};

constexpr f32 ZnCellSide(u32 level) {
    return XY_DIST * static_cast<f32>(1 << level);
}
f32 ZnGetEntryDistance(u32 detail, u32 level, u32 distanceClass);
const ZnModelInfo& ZnGetModelInfo(CZones& zones, u32 name);

void ZnPopulateCell(CZones& zones, u32 level, i32 x, i32 y);
std::span<ZnProp> ZnGetCellProps(CZones& zones, u32 level, i32 x, i32 y);  // none outside of the window
void ZnSetCellProps(CZones& zones, u32 level, i32 x, i32 y, std::span<const ZnProp> props, u32 slots);
void ZnSetWindow(CZones& zones, u32 level, const ZnCellRect& window);  // populates what is new
f32 ZnGetDistanceOpacity(const CZones& zones, const ZnProp& prop, bool* isBeyondStart = nullptr);
void ZnResetOpacity(const CZones& zones, ZnProp* prop);  // to that, without a transition

void ZnCoverFree(CZones& zones);
ZnCluster& ZnGetCluster(CZones& zones, i32 x, i32 y);  // of a cell of level 0
void ZnBuildCluster(CZones& zones, i32 x, i32 y);      // of the 4 x 4 cells from here on
void ZnFreeCluster(ZnCluster& cluster);
void ZnGetClusterModels(CZones& zones, u32 pass, ModelList* models);
