/*
 * Keeps plants around the viewer: they are made when their cell enters a window that follows the
 * viewer, and dropped when it leaves. ZnUpdate comes first in a frame; it moves the window of each
 * level and gathers pointers to what the visibility grids let through. ZnGetRenderModels then
 * animates those for one pass and, in the main pass, fades them by distance or where they hide the
 * target. A cell holds just a block number and a slot mask; the plants lie in pools, sorted by how
 * many share a cell. Level 0 is drawn as clusters of 4 x 4 cells.
 */
#include "Map/Zones/ZnApi.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <limits>

#include "Map/MapApi.h"
#include "Map/MapInternal.h"
#include "Map/MapVis.h"
#include "Map/Zones/ZnInternal.h"

namespace {

constexpr f32 LEVEL_DISTANCES[ZONE_LEVEL_COUNT] = {1920, 4416, 7296, 12288, 15360};
constexpr f32 FAR_SPRITES = 3840;  // the lowest level with full detail
// Room for the viewer to move before the window follows: level 0 moves by 4 cells at a time, the
// others by one.
constexpr i32 MARGINS[ZONE_LEVEL_COUNT] = {4, 1, 1, 1, 1};
constexpr i32 GROUP = 4;  // cells of level 0 move and are drawn in squares of so many
constexpr i32 JUMP = 8;  // cells of level 0: nobody walks so far in one frame

constexpr f32 MIN_HIDING_HEIGHT = 36;
constexpr f32 TIME_FACTORS[] = {1.0f, 1.01f, 0.99f, 1.005f};  // neighbours don't sway in step

u32 s_detail = 1;

// At detail 2, level 0 reaches 2 * 3840 = 7680 and level 1 reaches 2 * 4416 = 8832.
f32 GetViewDistance(u32 detail, u32 level) {
    return static_cast<f32>(detail) * (detail > 1 && !level ? FAR_SPRITES : LEVEL_DISTANCES[level]);
}

// The viewer can be anywhere in the middle cell, so the far edge may be just over radius - 1 cells
// away.
f32 GetWindowEnd(const CZones& zones, u32 level) {  // one cell inside of the window's edge
    return ZnCellSide(level) * static_cast<f32>(zones.levels[level].radius - 1);
}

// The cell must still be inside the level's window, or ZnGetCellProps returns nothing and neither
// models nor block are released. The plants stay in the pool until their block is used again.
void DropCell(CZones& zones, u32 level, i32 x, i32 y) {
    ZnCell& cell = zones.levels[level].At(x, y);
    const std::span<ZnProp> props = ZnGetCellProps(zones, level, x, y);
    for (const ZnProp& prop : props)
        HandleCloseSafe(prop.model);
    if (!props.empty()) zones.pools[props.size()].freeBlocks.push_back(cell.block);
    cell = {};
}

// Rebuilds the groups whose first cell isn't in `except`. One cell can speak for its group because
// the window of level 0 moves by whole groups.
void BuildClusters(CZones& zones, const ZnCellRect& except) {
    const ZnCellRect& window = zones.levels[0].window;
    for (i32 y = window.y0; y < window.y1; y += GROUP)
        for (i32 x = window.x0; x < window.x1; x += GROUP)
            if (!except.Has(x, y)) ZnBuildCluster(zones, x, y);
}

void SetViewer(CZones& zones, const Coord3f& viewer) {
    const auto toCell = [](f32 at) { return MathFloorToInt(at / XY_DIST); };
    const i32 x = toCell(viewer.x), y = toCell(viewer.y), oldX = toCell(zones.viewer.x), oldY = toCell(zones.viewer.y);
    zones.viewer = viewer;  // new plants are as opaque as their distance from there wants
    for (u32 level = ZONE_LEVEL_COUNT; level--;) {  // the larger plants first: they keep others away
        const u32 shift = level ? level : std::countr_zero(static_cast<u32>(GROUP));
        // Cells of level n are 2^n tiles wide. A step from tile 7 to 8 moves level 0 (7 >> 2 is 1,
        // 8 >> 2 is 2) and level 3 (0 to 1), but not level 4, where both give 0. The shift also
        // rounds down left of zero.
        const i32 cellX = x >> shift, cellY = y >> shift;
        if (cellX == oldX >> shift && cellY == oldY >> shift) continue;
        const i32 middleX = level ? cellX : cellX * GROUP, middleY = level ? cellY : cellY * GROUP;
        const ZnLevel& grid = zones.levels[level];
        const ZnCellRect window = {
            std::max(middleX - grid.radius, grid.bounds.x0), std::max(middleY - grid.radius, grid.bounds.y0),
            std::min(middleX + grid.radius, grid.bounds.x1), std::min(middleY + grid.radius, grid.bounds.y1)};
        ZnSetWindow(zones, level, window.IsEmpty() ? ZnCellRect{} : window);
    }
    // After a shorter move the plants that stay go on fading from where they were.
    if (std::abs(x - oldX) < JUMP && std::abs(y - oldY) < JUMP) return;
    for (u32 level = 1; level < ZONE_LEVEL_COUNT; ++level) {  // and so are those that stay
        const ZnCellRect window = zones.levels[level].window;
        for (i32 cellY = window.y0; cellY < window.y1; ++cellY)
            for (i32 cellX = window.x0; cellX < window.x1; ++cellX)
                for (ZnProp& prop : ZnGetCellProps(zones, level, cellX, cellY))
                    ZnResetOpacity(zones, &prop);
    }
}

// Looks up cells in the two visibility grids.
class CVisibility {
public:
    // A cell of mip 0 is 2 * XY_DIST wide, like one of level 1, and each further mip doubles that.
    // Rows are padded to whole words.
    CVisibility(const CZones& zones, u32 mip) : m_mip(mip), m_rowWords(((MAP_VIS_SIDE >> mip) + 31) / 32) {
        const Coord2i origin = MapVisFindOrigin(zones.rect, zones.viewer);
        m_corner = {zones.rect.left + MAP_CHUNK_DIST * static_cast<f32>(origin.x),
                    zones.rect.top - MAP_CHUNK_DIST * static_cast<f32>(origin.y)};
        for (u32 type = 0; type < MAP_VIS_TYPES; ++type)
            m_grids[type] = MapVisGetLevel(type, mip);
    }
    // Of the cell with this middle: a bit for each grid.
    u32 Get(Coord2f at) const {
        const f32 side = 2 * XY_DIST * static_cast<f32>(1 << m_mip);
        const i32 column = MathFloorToInt((at.x - m_corner.x) / side), row = MathFloorToInt((m_corner.y - at.y) / side);
        const i32 count = static_cast<i32>(MAP_VIS_SIDE >> m_mip);
        if (column < 0 || row < 0 || column >= count || row >= count) return 0;
        // Column 37 is bit 5 of the second word of its row. Bit 0 of the result is for the main
        // pass and bit 1 for the reflection, as GatherVisible tests them.
        const u32 word = static_cast<u32>(row) * m_rowWords + static_cast<u32>(column) / 32,
                  bit = static_cast<u32>(column) % 32;
        return (m_grids[0][word] >> bit & 1) | (m_grids[1][word] >> bit & 1) << 1;
    }

private:
    u32 m_mip, m_rowWords;
    Coord2f m_corner;
    std::span<const u32> m_grids[MAP_VIS_TYPES];
};

// Leaves raw pointers into pools and clusters. A pool that grows may move its plants, so this has
// to run after the windows have been set.
void GatherVisible(CZones& zones) {
    for (u32 pass = 0; pass < 2; ++pass) {
        zones.visible[pass].clear();
        zones.visibleClusters[pass].clear();
    }
    for (u32 level = 1; level < ZONE_LEVEL_COUNT; ++level) {
        const CVisibility visibility(zones, level - 1);
        const ZnCellRect& window = zones.levels[level].window;
        const f32 side = ZnCellSide(level);
        for (i32 y = window.y1; y-- > window.y0;)
            for (i32 x = window.x0; x < window.x1; ++x) {
                const std::span<ZnProp> props = ZnGetCellProps(zones, level, x, y);
                if (props.empty()) continue;
                const u32 seen =
                    visibility.Get({(static_cast<f32>(x) + 0.5f) * side, (static_cast<f32>(y) + 0.5f) * side});
                for (u32 pass = 0; pass < 2; ++pass)
                    if (seen >> pass & 1)
                        for (ZnProp& prop : props)
                            zones.visible[pass].push_back(&prop);
            }
    }
    // Cells of mip 1 are 4 * XY_DIST wide, just like a cluster.
    const CVisibility visibility(zones, 1);
    const ZnCellRect& window = zones.levels[0].window;
    for (i32 y = window.y0; y < window.y1; y += GROUP)
        for (i32 x = window.x0; x < window.x1; x += GROUP) {
            ZnCluster& cluster = ZnGetCluster(zones, x, y);
            if (!cluster.model) continue;
            const u32 seen = visibility.Get(cluster.centre);
            for (u32 pass = 0; pass < 2; ++pass)
                if (seen >> pass & 1) zones.visibleClusters[pass].push_back(&cluster);
        }
}

bool HidesTarget(CZones& zones, const ZnProp& prop, std::span<const HGrModel> models) {
    const ZnModelInfo& info = ZnGetModelInfo(zones, prop.entry->references[prop.reference].name);
    return zones.canFade && !info.isSolid && info.height > MIN_HIDING_HEIGHT &&
           MapHidesTarget({prop.position.x, prop.position.y, prop.entry->size}, models, zones.viewer, zones.target);
}

void UpdateOpacity(CZones& zones, f32 seconds, ZnProp& prop, std::span<const HGrModel> models) {
    const f32 before = prop.fade.GetOpacity();
    bool isBeyondStart;
    const f32 distanceOpacity = ZnGetDistanceOpacity(zones, prop, &isBeyondStart);
    // Past the start of the fade, distance alone decides. Nearer than that, level 1 is opaque
    // whatever it hides, and the larger plants fade over time while they hide the target.
    if (isBeyondStart)
        prop.fade.SetOpacity(distanceOpacity);
    else if (prop.level < 2)
        prop.fade.SetOpacity(1);
    else
        prop.fade.Update(seconds, HidesTarget(zones, prop, models));
    const f32 opacity = prop.fade.GetOpacity();
    if (opacity != before) ModelSetOpacity(prop.model, MathRoundToUnsigned(opacity * 255));
}

}  // namespace

// ---- Life ----

CZones::CZones(const Rect4f& mapRect, u32 mapFlags, MapNames mapNames)
    : rect(mapRect), flags(mapFlags), detail(s_detail), names(std::move(mapNames)), modelInfos(names.size()) {
    PartitionCreate(partition, rect, 16);
    for (u32 level = 0; level < ZONE_LEVEL_COUNT; ++level) {
        ZnLevel& grid = levels[level];
        const f32 side = ZnCellSide(level);
        grid.radius = static_cast<i32>(GetViewDistance(detail, level) / side) + MARGINS[level];
        // The window is 2 * radius cells wide: a radius of 24 takes 48 * 48 = 2304 cells, whatever
        // the size of the map.
        grid.cells.resize(static_cast<u32>(4 * grid.radius * grid.radius));
        grid.bounds = {MathRoundToInt(rect.left / side), MathRoundToInt(rect.bottom / side),
                       MathRoundToInt(rect.right / side), MathRoundToInt(rect.top / side)};
    }
    const u32 groups = static_cast<u32>(2 * levels[0].radius / GROUP);
    clusters.resize(groups * groups);
    viewer = {rect.left - rect.Width(), rect.top + rect.Height(), 0};  // nowhere near
}

CZones::~CZones() {
    // Setting an empty window drops every cell and cluster with its models, before the sprites
    // they were built from are closed.
    for (u32 level = 0; level < ZONE_LEVEL_COUNT; ++level)
        ZnSetWindow(*this, level, {});
    ZnCoverFree(*this);
    PartitionClear(partition);
}

CZones* ZnCreate(const Rect4f& mapRect, u32 flags) {
    return new CZones(mapRect, flags, {});
}

void ZnDestroy(CZones* zones) {
    ASSERT(zones);
    delete zones;
}

// Needed before the first cluster with plants is built, as ZnBuildCluster dereferences the
// pointer.
void ZnSetTerrain(CZones& zones, CTerrain* terrain) {
    zones.terrain = terrain;
}

void ZnSetSuspended(CZones& zones, bool active) {
    zones.canFade = active;
}

// Counts for zones created afterwards: the constructor copies it and sizes the windows by it, so
// existing zones keep theirs.
void ZnSetViewLevel(u32 level) {
    s_detail = std::max(level, 1u);
}

// ---- What grows ----

f32 ZnGetEntryDistance(u32 detail, u32 level, u32 distanceClass) {
    const u32 distance = static_cast<u32>(GetViewDistance(detail, level));
    // Class 1 and any above 2 take 1000. At detail 1, level 1 reaches 4416, so class 0 gives 3916
    // and class 2 gives 2416. For level 0 and class 2 the offset is cut to 1920 so that the
    // subtraction can't wrap, and half the distance, 960, wins.
    const u32 offset = distanceClass == 0 ? 500 : distanceClass == 2 ? 2000 : 1000;
    return static_cast<f32>(std::max(distance - std::min(offset, distance), distance / 2));
}

const ZnModelInfo& ZnGetModelInfo(CZones& zones, u32 name) {
    constexpr u32 CLASS_SOLID = 0x40;
    constexpr f32 PIXELS = 5.2083335f / 0.767327f, NEAREST = 3000, FARTHEST = 16000;
    ZnModelInfo& info = zones.modelInfos[name];
    // Marked as known before the file is opened, so a model without one keeps its defaults and
    // isn't tried again.
    if (std::exchange(info.isKnown, true)) return info;
    const HFile file = ModelOpenCollisionData(zones.names[name].c_str());
    if (!file) return info;
    u32 classFlags;
    TArray<MdlFileExtents> extents;
    ModelReadFileInfo(file, nullptr, &classFlags, nullptr, &extents);
    HandleClose(file);
    for (const MdlFileExtents& set : extents) {
        if (set.set == 0) {
            // The height of set 1 wins in either order: set 0 fills it in only while it is 0. A
            // plant 600 high fades at about 600 * 6.79 = 4073, and one of 300 is raised to 3000.
            if (info.height == 0) info.height = set.top;
            info.fadeDistance = std::clamp(std::max(set.top, 2 * set.radius) * PIXELS, NEAREST, FARTHEST);
        } else if (set.set == 1) {
            info.collisionRadius = set.radius;
            info.height = set.top;
        }
    }
    info.isSolid = classFlags & CLASS_SOLID;
    return info;
}

// ---- Cells ----

std::span<ZnProp> ZnGetCellProps(CZones& zones, u32 level, i32 x, i32 y) {
    ZnLevel& grid = zones.levels[level];
    // The grid has room for one window, so other positions must not reach At. The number of bits
    // in slots is both the number of plants and the pool: block 3 of pool 2 is plants 6 and 7. The
    // span is void once that pool grows.
    if (!grid.window.Has(x, y)) return {};
    const ZnCell& cell = grid.At(x, y);
    const u32 count = static_cast<u32>(std::popcount(u32{cell.slots}));
    if (!count) return {};
    return std::span(zones.pools[count].props).subspan(std::size_t{cell.block} * count, count);
}

// As ZnGetCellProps counts bits, slots needs as many among its low five as there are plants. A
// block the cell had before isn't released here, so an occupied cell has to go through DropCell
// first.
void ZnSetCellProps(CZones& zones, u32 level, i32 x, i32 y, std::span<const ZnProp> props, u32 slots) {
    const u32 propCount = static_cast<u32>(props.size());
    ASSERT(propCount && propCount <= SLOTS_PER_CHUNK);
    CZones::Pool& pool = zones.pools[propCount];
    u32 block;
    if (pool.freeBlocks.empty()) {
        block = static_cast<u32>(pool.props.size()) / propCount;
        pool.props.insert(pool.props.end(), props.begin(), props.end());
    } else {
        block = pool.freeBlocks.back();
        pool.freeBlocks.pop_back();
        std::copy(props.begin(), props.end(), pool.props.begin() + block * propCount);
    }
    ZnCell& cell = zones.levels[level].At(x, y);
    cell.slots = slots & 0x1F;
    cell.block = block & 0x7FFFFFF;
}

void ZnSetWindow(CZones& zones, u32 level, const ZnCellRect& window) {
    ZnLevel& grid = zones.levels[level];
    // Old cells are dropped while the old window is still in place, since DropCell finds their
    // plants through it. New cells are filled once the new window is set, and clusters come last
    // because they read the plants of 16 cells.
    const ZnCellRect old = grid.window;
    for (i32 y = old.y0; y < old.y1; ++y)
        for (i32 x = old.x0; x < old.x1; ++x) {
            if (window.Has(x, y)) continue;
            DropCell(zones, level, x, y);
            if (!level) ZnFreeCluster(ZnGetCluster(zones, x, y));
        }
    grid.window = window;
    for (i32 y = window.y0; y < window.y1; ++y)
        for (i32 x = window.x0; x < window.x1; ++x)
            if (!old.Has(x, y)) ZnPopulateCell(zones, level, x, y);
    if (!level) BuildClusters(zones, old);
}

f32 ZnGetDistanceOpacity(const CZones& zones, const ZnProp& prop, bool* isBeyondStart) {
    ASSERT(prop.level > 0);
    const f32 impostor = prop.entry->references[prop.reference].distance;
    // A reference whose distance isn't finite leaves the start to the entry alone.
    const f32 start = std::isfinite(impostor) ? std::max(prop.entry->distance, impostor) : prop.entry->distance;
    const f32 end = GetWindowEnd(zones, prop.level);
    const Coord2f way{prop.position.x - zones.viewer.x, prop.position.y - zones.viewer.y};
    const f32 distanceSq = MathDot(way, way);
    if (isBeyondStart) *isBeyondStart = distanceSq > start * start || distanceSq >= end * end;
    if (distanceSq >= end * end) return 0;
    // With start 3000 and end 4000, a distance of 3750 gives 0.25. The division is reached only
    // when the distance lies between the two, so end is greater than start there.
    return distanceSq > start * start ? std::clamp((end - std::sqrt(distanceSq)) / (end - start), 0.0f, 1.0f) : 1;
}

void ZnResetOpacity(const CZones& zones, ZnProp* prop) {
    prop->fade.SetOpacity(ZnGetDistanceOpacity(zones, *prop));
    ModelSetOpacity(prop->model, MathRoundToUnsigned(prop->fade.GetOpacity() * 255));
}

// ---- Each frame ----

void ZnUpdate(CZones& zones, const Coord3f& viewer, const Coord3f& target) {
    const bool usesPrograms = MapCanUsePrograms();  // the player can switch them off
    // The material of a cluster is chosen when it is built, so a switch rebuilds them all.
    if (std::exchange(zones.usesPrograms, usesPrograms) != usesPrograms) BuildClusters(zones, {});
    // SetViewer compares with the old position, so that is overwritten afterwards; the assignment
    // below still matters when only the height changed.
    if (viewer.x != zones.viewer.x || viewer.y != zones.viewer.y) SetViewer(zones, viewer);
    zones.viewer = viewer;
    zones.target = target;
    GatherVisible(zones);
    zones.isStale = false;
}

void ZnGetRenderModels(CZones& zones, u32 pass, f32 seconds, f32 swaySpeed, u32 frame, ModelList* models) {
    ASSERT(models);
    ASSERT(!zones.isStale);
    // The start moves on with the frame, so a plant that keeps its place in the list runs through
    // all four factors in turn and doesn't drift away from the rest.
    u32 animated = frame & 0xFF;
    for (ZnProp* prop : zones.visible[pass]) {
        if (!pass) {
            const Coord2f way{prop->position.x - zones.viewer.x, prop->position.y - zones.viewer.y};
            const f32 end = GetWindowEnd(zones, prop->level);
            if (MathDot(way, way) > end * end) continue;
        }
        // Time passes once per frame for a plant, in whichever pass draws it first.
        const bool isMoved = std::exchange(prop->frame, frame) == frame;  // in another pass
        const f32 step = isMoved ? 0 : seconds * TIME_FACTORS[++animated & 3];
        const u32 first = models->Count();
        ModelAnimate(prop->model, step, models, pass ? u32{MODEL_ANIMATE_KEEP_DETAIL} : 0);
        // From `first` on, the list holds just what ModelAnimate added for this plant.
        if (!pass) UpdateOpacity(zones, seconds, *prop, models->Span().subspan(first));
    }
    constexpr f32 TURN = 6.2831855f;
    // Kept within one turn so that the phase doesn't lose precision as time goes on.
    if (!pass) zones.swayPhase = std::fmod(zones.swayPhase + seconds * swaySpeed, TURN);
    ZnGetClusterModels(zones, pass, models);
}
