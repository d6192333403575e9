/*
 * Decides which plants stand in a cell and sets them up. ZnPopulateCell collects the entries of
 * the cell's level from the zones that touch it, and PlaceLayers tries each of them in the slots
 * that are still free, testing growth, polygon, larger plants and ground before it calls Place.
 * Coarser levels have to be populated before finer ones, since IsCoveredByCoarser looks at the
 * plants that already stand there. ZnGetPlacements takes the same path over the whole map with
 * zones.placements set, which makes Place list models instead of creating them, and then restores
 * the windows.
 */
#include <algorithm>
#include <array>
#include <cmath>

#include "Base/Time.h"
#include "Graphics/GrModel.h"
#include "Map/Terrain/TrnApi.h"
#include "Map/Zones/ZnInternal.h"

// Fills a cell. All chance comes from the cell's place and the zone's seed, and is asked for in a fixed order: whoever
// changes that order moves every plant.

namespace {

// The values are those of the pattern byte in the map data, so their order is fixed. ReadDef
// refuses anything above the last one.
enum EPattern : u32 { PATTERN_EVEN, PATTERN_PATCHES, PATTERN_CLUMPS, PATTERN_THIN_CLUMPS, PATTERN_GRID };

// One entry that may grow in the cell, with the zone it comes from. coverage is that zone's for
// the whole cell and isn't ZN_OUTSIDE here.
struct Layer {
    const Zone* zone;
    ZnEntry* entry;
    u32 coverage;
};

constexpr f32 SLOT_SIDE = 0.4f;  // of a cell, as the next
// Lower left corners of the slots. Slot 0 reaches from 0.8 to 1.2 and so into the cell above, slot
// 1 likewise into the cell to the right; the other three stay inside. The squares don't overlap,
// even with those of neighbouring cells. IsCoveredByCoarser depends on slots 0 and 1 being the
// ones that stick out.
constexpr Coord2f SLOTS[SLOTS_PER_CHUNK] = {{0.6f, 0.8f}, {0.8f, 0.2f}, {0.4f, 0.4f}, {0, 0.6f}, {0.2f, 0}};

constexpr u32 NOISE_SIDE = 16;
using NoiseTable = std::array<f32, NOISE_SIDE * NOISE_SIDE>;
const NoiseTable& GetNoiseTable() {
    static const NoiseTable s_table = [] {
        NoiseTable table = {0.0607f, 0.5044f, 0.0287f, 0.6449f, 0.9366f, 0.6452f, 0.6232f, 0.2550f};
        CRandom random(NOISE_SIDE);
        // The seed is a constant, so the table is the same in every run. Another seed or another
        // number of draws would change where the patches and clumps lie.
        for (u32 i = 8; i < table.size(); ++i)
            table[i] = std::floor(random.Float() * 9890) / 10000;
        return table;
    }();
    return s_table;
}

// Blends the four table values around the point. Masking with 15 repeats the table in both
// directions, also for negative cells, where -1 becomes 15. At a scale of 0.5, cell 5 lies halfway
// between columns 2 and 3, and the noise repeats after 32 cells.
f32 GetNoise(i32 x, i32 y, f32 scale) {
    const f32 u = static_cast<f32>(x) * scale, v = static_cast<f32>(y) * scale;
    const i32 column = MathFloorToInt(u), row = MathFloorToInt(v);
    const auto at = [&](i32 dx, i32 dy) {
        return GetNoiseTable()[static_cast<u32>((row + dy) & 15) * NOISE_SIDE + static_cast<u32>((column + dx) & 15)];
    };
    const f32 right = u - static_cast<f32>(column);
    return std::lerp(std::lerp(at(0, 0), at(1, 0), right), std::lerp(at(0, 1), at(1, 1), right),
                     v - static_cast<f32>(row));
}

// Only the even pattern draws a random number. The noise patterns give all slots of a cell the
// same growth, and their factors set how much stays bare: clumps end where the noise passes 0.5,
// thin clumps where it passes 0.4. The grid returns 1, which leaves the choice to the density
// alone.
f32 GetGrowth(u32 pattern, i32 x, i32 y, CRandom& random) {  // above 1: nothing grows
    switch (pattern) {
        case PATTERN_EVEN:
            return random.Float();
        case PATTERN_PATCHES:
            return GetNoise(x, y, 0.5f) + GetNoise(x, y, 0.125f);
        case PATTERN_CLUMPS:
            return 2 * GetNoise(x, y, 0.5f);
        case PATTERN_THIN_CLUMPS:
            return 2.5f * GetNoise(x, y, 0.5f);
        default:
            return 1;
    }
}

bool IsNear(const ZnProp& prop, Coord2f at, f32 size) {
    const Coord2f way{prop.position.x - at.x, prop.position.y - at.y};
    const f32 distance = prop.entry->spacing + size;
    return MathDot(way, way) < distance * distance;
}

// Larger plants keep smaller ones away, also a little across the borders of their cells.
bool IsCoveredByCoarser(CZones& zones, Coord2f at, f32 size, u32 level, i32 x, i32 y) {
    for (++level; level < ZONE_LEVEL_COUNT; ++level) {
        // Which quarter of the coarser cell this one is: 0 lower left, 1 lower right, 2 and 3 the
        // upper ones. It has to be taken before x and y are halved.
        const u32 quarter = static_cast<u32>((y & 1) << 1 | (x & 1));
        // Towards 0, so that left of it and below the wrong cell is asked; but that is where plants stand by now.
        x /= 2;
        y /= 2;
        const std::span<const ZnProp> props = ZnGetCellProps(zones, level, x, y);
        if (std::ranges::any_of(props, [=](const ZnProp& prop) { return IsNear(prop, at, size); })) return true;
        // Slots that stick out of a neighbour reach into the lower quarters only: slot 1 of the
        // left neighbour into quarter 0, slot 0 of the one below into quarter 1.
        if (quarter > 1) continue;
        const i32 besideX = quarter ? x : x - 1, besideY = quarter ? y - 1 : y;
        const std::span<const ZnProp> beside = ZnGetCellProps(zones, level, besideX, besideY);
        // Outside of the window At would wrap around to the place of some other cell, so the slots
        // below may be asked for only when there are plants.
        if (beside.empty()) continue;
        const u32 slots = zones.levels[level].At(besideX, besideY).slots, slot = quarter ? 0 : 1;
        // Plants are stored without gaps in slot order. Slot 1 is therefore at index 1 if slot 0
        // is taken too, and at index 0 if not.
        if (slots >> slot & 1 && IsNear(beside[slot && slots & 1], at, size)) return true;
    }
    return false;
}

enum EPlaceTest : u32 { PLACE_SHADOWED = 1, PLACE_REFUSED = 2 };

u32 TestPlace(const CZones& zones, Coord2f at, f32 size, f32 altitude, u32 flags, Coord3f* normal) {
    constexpr f32 ABOVE = 16, DEPTH = 120, MAX_SHADOWED = 76.8f;
    const Rect4f& map = zones.rect;
    // Half open like the cells, and written so that a NaN is refused.
    if (!(at.x >= map.left && at.x < map.right && at.y >= map.bottom && at.y < map.top)) return PLACE_REFUSED;
    // The area of the plant, with one more tile on the right and at the bottom, cut off at the
    // map's edge. Rows of tiles count from the top of the map down, hence the swap of top and
    // bottom in the next step.
    const f32 left = std::max(at.x - size, map.left), right = std::min(at.x + size + XY_DIST, map.right);
    const f32 bottom = std::max(at.y - size - XY_DIST, map.bottom), top = std::min(at.y + size, map.top);
    const MapCellRect tiles = {
        MathFloorToUnsigned((left - map.left) / XY_DIST), MathFloorToUnsigned((map.top - top) / XY_DIST),
        MathCeilToUnsigned((right - map.left) / XY_DIST), MathCeilToUnsigned((map.top - bottom) / XY_DIST)};
    if (tiles.IsEmpty()) return 0;
    CTerrain& terrain = *zones.terrain;
    const std::span<const u32> ids = TrnMapGetTileTable(terrain);
    for (TMapIter<u8> iter = TrnMapTileIter(terrain, tiles); !iter.IsAtEnd(); iter.NextRun())
        for (const u8 tile : iter.Run()) {
            const u32 id = ids[tile];
            if (id & ZN_TILE_BARE && !(flags & ZN_PLACE_ON_BARE)) return PLACE_REFUSED;
            if (flags & ZN_PLACE_ON_RICH && !(id & ZN_TILE_RICH)) return PLACE_REFUSED;
        }
    if (!(flags & ZN_PLACE_ANY_HEIGHT)) {
        for (TMapIter<f32> iter = TrnMapHeightIter(terrain, tiles); !iter.IsAtEnd(); iter.NextRun())
            for (const f32 z : iter.Run()) {
                // z grows downwards. With the zone at 0, a plain plant needs z of at most -16 on
                // the whole area, one that floats or grows below needs at least 0, a deep one at
                // least 120. A single height that fails refuses the place.
                const bool isRefused = flags & ZN_PLACE_DEEP                        ? z < altitude + DEPTH
                                       : flags & (ZN_PLACE_FLOATS | ZN_PLACE_BELOW) ? z < altitude
                                                                                    : z > altitude - ABOVE;
                if (isRefused) return PLACE_REFUSED;
            }
    }
    // normal is filled in only here; otherwise Orient asks for it when it needs it.
    if (flags & (ZN_PLACE_ON_FLAT | ZN_PLACE_ON_CLIFF)) {
        TrnQueryNormalAtPoint(terrain, at, normal);
        // Compares squares to do without a root: 2.9929 is 1.73 squared and 0.332929 is 0.577
        // squared, close to the tangents of 60 and 30 degrees.
        const f32 flat = normal->x * normal->x + normal->y * normal->y, up = normal->z * normal->z;
        if (flags & ZN_PLACE_ON_FLAT ? up < flat * 2.9929f : flat * 0.332929f < up) return PLACE_REFUSED;
    }
    return size <= MAX_SHADOWED && TrnQueryFullShadow(terrain, at) ? u32{PLACE_SHADOWED} : 0;
}

Coord3f Normalize(const Coord3f& v) {
    return MathDot(v, v) > 0 ? MathNormalizeFast(v) : Coord3f{};
}

void Orient(const CZones& zones, Coord3f normal, u32 flags, f32 angle, ZnProp* prop) {
    prop->up = {0, 0, -1};
    prop->forward = {std::cos(angle), std::sin(angle), 0};
    if (!(flags & (ZN_PLACE_ON_CLIFF | ZN_PLACE_TILTED | ZN_PLACE_LEANING))) return;
    if (normal == Coord3f{}) TrnQueryNormalAtPoint(*zones.terrain, {prop->position.x, prop->position.y}, &normal);
    if (flags & ZN_PLACE_ON_CLIFF) {
        const Coord3f away = Normalize({normal.x, normal.y, 0});
        // Level ground has no direction to look away from, so there the random one stays.
        if (away != Coord3f{}) prop->forward = away;
        return;
    }
    // Leaning plants follow the slope by 35 parts and stand upright by 65. Up is negative z, hence
    // the minus.
    if (!(flags & ZN_PLACE_TILTED)) normal = Normalize(normal * 0.35f - Coord3f{0, 0, 0.65f});
    // The two cross products take from forward what points along the normal, so that it lies in
    // the slope and keeps its heading. If the two are parallel there is no side, and the plant
    // stays upright.
    const Coord3f side = Normalize(MathCross(normal, prop->forward));
    if (side == Coord3f{}) return;
    prop->forward = Normalize(MathCross(side, normal));
    prop->up = normal;
}

void Place(CZones& zones, Coord2f at, const Coord3f& normal, f32 altitude, bool isShadowed, bool isListed,
           CRandom& random, ZnProp* prop) {
    constexpr f32 TURN = 6.2831855f;
    ZnEntry& entry = *prop->entry;
    ZnReference& reference = entry.references[prop->reference];
    prop->position = {at.x, at.y, altitude};
    if (!(reference.flags & ZN_PLACE_FLOATS))
        TrnQueryAltitude(*zones.terrain, {at.x, at.y, 0}, &prop->position.z, nullptr);
    // Drawn for every plant, even where Orient replaces the direction, so that the numbers after
    // it don't shift.
    const f32 angle = random.Float() * TURN;
    Orient(zones, normal, reference.flags, angle, prop);
    if (!prop->level) {
        prop->sprite = reference.sprite;
        return;
    }
    f32 scale = 1;
    // An entry without variation draws no number here.
    if (entry.scaleVariation != 0) {
        const f32 part = random.Float() * (reference.flags & ZN_PLACE_NOT_LARGER ? 1 : 2);
        // Rounds to steps of 0.004. With a variation of 0.2 and a draw of 0.75, part is 1.5 and
        // the scale 1.1; plants that may not be larger range from 0.8 to 1 instead.
        scale = std::round(((part - 1) * entry.scaleVariation + 1) * 250) * 0.004f;
    }
    const ZnModelInfo& info = ZnGetModelInfo(zones, reference.name);
    if (reference.distance == 0) reference.distance = std::min(info.fadeDistance, entry.distance);
    const char16_t* const name = zones.names[reference.name].c_str();
    if (zones.placements) {
        const f32 radius = info.collisionRadius * scale;
        // By now all random numbers of this plant are drawn, so what is left out of the list
        // doesn't move the plants that follow.
        if (isListed || reference.flags & ZN_PLACE_NOT_SOLID || (zones.placementFlags && radius == 0)) return;
        zones.placements->push_back({.position = prop->position,
                                     .forward = prop->forward,
                                     .up = prop->up,
                                     .scale = scale,
                                     .collisionRadius = radius,
                                     .modelName = name});
        return;
    }
    prop->model = ModelCreate(name, prop->position, isShadowed ? u32{MODEL_CREATE_MTL_1000} : 0);
    ModelSetRenderGroup(prop->model, GR_MODEL_GROUND_COVER);
    ModelSetPosition(prop->model, prop->position, prop->forward, prop->up);
    ModelSetScale(prop->model, scale);
    ModelSetImpostorDistance(prop->model, reference.distance);
    ZnResetOpacity(zones, prop);
}

void PlaceLayers(CZones& zones, std::span<const Layer> layers, u32 level, i32 x, i32 y) {
    const f32 side = ZnCellSide(level);
    const Coord2f corner = Coord2f{static_cast<f32>(x), static_cast<f32>(y)} * side;
    // Level in the top 4 bits, x in the next 32, y in the low 28, so that negative coordinates
    // don't spill into their neighbours.
    const u64 key = u64{level} << 60 | u64{static_cast<u32>(x)} << 28 | (static_cast<u32>(y) & 0xFFFFFFF);
    const bool isListed = zones.placements && zones.listedCells.contains(key);
    u32 taken = 0;
    std::array<ZnProp, SLOTS_PER_CHUNK> props;  // by slot
    for (const Layer& layer : layers) {
        ZnEntry& entry = *layer.entry;
        const u32 seed = layer.zone->seed;
        // Depends on cell, level and zone but not on the time or the viewer, which is why a cell
        // gets the same plants when it is populated again.
        CRandom random((((static_cast<u32>(x) << 4 ^ static_cast<u32>(y)) << 8 ^ level) << 12) ^ seed);
        // Keeps the whole radius within the slot. With a side of 200 and a size of 15 the slot is
        // 80 wide, range is 50, and the centre lies 15 to 65 from the slot's corner.
        const f32 size = entry.size, range = SLOT_SIDE * side - 2 * size;
        for (u32 slot = 0; slot < SLOTS_PER_CHUNK; ++slot) {
            // Earlier layers have precedence. A taken slot draws no numbers.
            if (taken >> slot & 1) continue;
            const f32 growth = GetGrowth(entry.pattern, x ^ static_cast<i32>(seed), y ^ static_cast<i32>(seed), random);
            // A density of 0.8 and a growth of 0.5 let a plant stand if the draw is at most 0.4.
            // Above 1 the draw is skipped.
            if (growth > 1 || entry.density * growth < random.Float()) continue;
            Coord2f offset{range + size, range + size};
            if (entry.pattern != PATTERN_GRID) {
                offset.x = random.Float() * range + size;
                offset.y = random.Float() * range + size;
            }
            const Coord2f at = corner + SLOTS[slot] * side + offset;
            if (layer.coverage != ZN_INSIDE && !ZnIsCircleInside(*layer.zone, at, size)) continue;
            if (IsCoveredByCoarser(zones, at, size, level, x, y)) continue;

            const f32 choice = random.Float();
            if (entry.references.empty()) continue;
            // Probabilities are running sums: with 0.3, 0.8 and 1 a choice of 0.5 takes the
            // second. Stopping one before the end makes the last reference take whatever is left,
            // and needs the list not to be empty.
            const auto chosen = std::find_if(entry.references.begin(), entry.references.end() - 1,
                                             [=](const ZnReference& other) { return choice <= other.probability; });
            Coord3f normal;
            const u32 place = TestPlace(zones, at, size, layer.zone->altitude, chosen->flags, &normal);
            if (place & PLACE_REFUSED) continue;
            ZnProp& prop = props[slot];
            prop.level = level;
            prop.entry = &entry;
            prop.reference = static_cast<u32>(chosen - entry.references.begin());
            Place(zones, at, normal, layer.zone->altitude, place & PLACE_SHADOWED, isListed, random, &prop);
            // Set only once the plant stands, so a slot that was refused stays open to the next
            // layer.
            taken |= 1 << slot;
        }
    }
    // Entered after all layers are done, or the later ones would count as listed already.
    if (zones.placements) zones.listedCells.insert(key);
    if (!taken) return;
    // Closes the gaps in slot order; taken still tells which slots they came from.
    u32 count = 0;
    for (u32 slot = 0; slot < SLOTS_PER_CHUNK; ++slot)
        if (taken >> slot & 1) props[count++] = props[slot];
    ZnSetCellProps(zones, level, x, y, std::span(props).first(count), taken);
}

}  // namespace

void ZnPopulateCell(CZones& zones, u32 level, i32 x, i32 y) {
    if (!zones.terrain) return;
    const f32 side = ZnCellSide(level);
    const Coord2f corner = Coord2f{static_cast<f32>(x), static_cast<f32>(y)} * side;
    // Kept between calls to reuse its memory, so this function must not run twice at the same
    // time.
    static std::vector<Layer> s_layers;
    s_layers.clear();
    CPartition& partition = zones.partition;
    const u32 stamp = ++partition.queryStamp;
    const Rect4f rect = {corner.x, corner.y, corner.x + side, corner.y + side};
    for (PartitionCell* cell : PartitionQueryCells(partition, PartitionGetCellRect(partition, rect)))
        for (PartitionTag* tag = cell->tags.Head(); tag; tag = cell->tags.Next(tag)) {
            const Zone* zone = static_cast<const Zone*>(tag->item);
            // A zone can be in several cells of the partition; the stamp lets it through once per
            // query.
            if (std::exchange(tag->item->stampA, stamp) == stamp || !zone->def) continue;
            const u32 coverage = ZnGetCoverage(*zone, zones.coverage, level, x, y);
            if (coverage == ZN_OUTSIDE) continue;
            for (ZnEntry& entry : zone->def->entries)
                if (entry.level == level) s_layers.push_back({zone, &entry, coverage});
        }
    if (!s_layers.empty()) PlaceLayers(zones, s_layers, level, x, y);
}

void ZnGetPlacements(CZones& zones, u32 minLevel, u32 flags, std::vector<ZnPlacement>* placements) {
    ASSERT(minLevel < ZONE_LEVEL_COUNT);
    ASSERT(placements);
    ZnCellRect saved[ZONE_LEVEL_COUNT];
    // Empties the windows first, so that cells filled while listing don't mix with plants that
    // have models.
    for (u32 level = ZONE_LEVEL_COUNT; level-- > minLevel;) {
        saved[level] = zones.levels[level].window;
        ZnSetWindow(zones, level, {});
    }
    zones.placements = placements;
    zones.placementFlags = flags;
    const ZnCellRect& all = zones.levels[minLevel].bounds;
    // As many cells as a window can hold, so the map is covered block by block.
    const i32 side = 2 * zones.levels[minLevel].radius;
    for (i32 y = all.y0; y < all.y1; y += side)
        for (i32 x = all.x0; x < all.x1; x += side) {
            ZnCellRect windows[ZONE_LEVEL_COUNT];
            windows[minLevel] = {x, y, std::min(x + side, all.x1), std::min(y + side, all.y1)};
            for (u32 level = minLevel + 1; level < ZONE_LEVEL_COUNT; ++level) {  // with what stands around it
                const ZnCellRect &finer = windows[level - 1], &bounds = zones.levels[level].bounds;
                // One more cell on the left and below, because slots of coarser cells stick out to
                // the right and upwards. Finer cells 8 to 16 give 3 to 8. Neighbouring blocks thus
                // share coarse cells, which listedCells keeps from being listed twice.
                windows[level] = {std::max((finer.x0 >> 1) - 1, bounds.x0), std::max((finer.y0 >> 1) - 1, bounds.y0),
                                  std::min((finer.x1 + 1) >> 1, bounds.x1), std::min((finer.y1 + 1) >> 1, bounds.y1)};
            }
            // From the coarsest level down, so that larger plants are there when smaller ones are
            // tested against them.
            for (u32 level = ZONE_LEVEL_COUNT; level-- > minLevel;)
                ZnSetWindow(zones, level, windows[level]);
            for (u32 level = ZONE_LEVEL_COUNT; level-- > minLevel;)
                ZnSetWindow(zones, level, {});
        }
    // Has to be cleared before the windows are restored, or their plants would be listed instead
    // of getting models.
    zones.placements = nullptr;
    zones.listedCells.clear();
    for (u32 level = ZONE_LEVEL_COUNT; level-- > minLevel;)
        ZnSetWindow(zones, level, saved[level]);
    // The lists of visible plants point to props that have been replaced.
    zones.isStale = true;
}
