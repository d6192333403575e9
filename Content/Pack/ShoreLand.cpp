/*
 * Makes the shore's terrain, props, occluders and visibility data from two sources: ShoreHeight,
 * which answers the height of any point, and GetPlacements, which lists what stands there. Both
 * start from fixed seeds and are worked out anew for each use, so the walls that hide things match
 * the walls that are drawn. Ways and level places shape the height; height, slope and ways then
 * decide the ground and where things may grow. Heights count upwards from the water here, but
 * terrain and props are stored with up as -z.
 */
#include "Base/Math.h"
#include "Map/Props/PrApi.h"
#include "Pack/Grounds.h"
#include "Pack/LandShape.h"
#include "Pack/Map/StoredProps.h"
#include "Pack/PackMap.h"
#include "Pack/Props/Prop.h"
#include "Pack/Shore.h"

// Salters' Shore: low hills behind a beach, level where people have settled, with ways from place to place.

namespace {

constexpr f32 LAKE_BED = -240, WATERLINE = 520, BEACH = 220;
constexpr f32 RIM_WIDTH = 720, RIM_HEIGHT = 900;  // the hills that hide the end of the land
constexpr f32 PATH_WIDTH = 220;

// Each point has the height of the way there. It matches the height in s_places, or the way, which
// ShoreHeight blends in after the places, would cut a trench or raise a dam across level ground.
constexpr WayPoint s_toRing[] = {
    {SHORE_STAGE, 14}, {SHORE_QUAY, 60}, {{3700, 2300}, 90}, {SHORE_CAMP, 110}, {SHORE_RING, 120}};
// ChooseGround counts on the mine being the third point, MINE_POINT, so a point put in before it
// moves where the diggings begin.
constexpr WayPoint s_toPit[] = {
    {SHORE_QUAY, 60}, {{2500, 2600}, 110}, {SHORE_MINE, 150}, {{1850, 4300}, 120}, {SHORE_PIT, 60}};
constexpr WayPoint s_alongShore[] = {
    {SHORE_HALL, 70}, {{2000, 1380}, 75}, {SHORE_QUAY, 60}, {{4000, 1420}, 70}, {SHORE_YARD, 70}};
constexpr LevelPlace s_places[] = {{SHORE_QUAY, 460, 60},
                                   {SHORE_HALL, 380, 70},
                                   {SHORE_YARD, 380, 70},
                                   {SHORE_MINE, 220, 150},
                                   {SHORE_PIT, 330, 60},
                                   {SHORE_CAMP, 380, 110},
                                   {SHORE_RING, SHORE_RING_RADIUS * 0.8f, 120}};

NearestOfWay FindPath(Coord2f at) {
    const NearestOfWay ways[] = {FindNearestOfWay(s_toRing, at), FindNearestOfWay(s_toPit, at),
                                 FindNearestOfWay(s_alongShore, at)};
    return *std::ranges::min_element(ways, {}, &NearestOfWay::distance);
}

f32 GetEdgeDistance(Coord2f at) {  // to the land's; the lake goes on
    return std::min({at.x, SHORE_SIZE - at.x, SHORE_SIZE - at.y});
}

f32 GetSlope(Coord2f at) {  // 1: 45 degrees
    constexpr f32 STEP = 48;
    // The height is compared over 96 units along each axis, so a rise of 96 from west to east
    // alone gives 1. Each call works out four heights.
    return Length({ShoreHeight({at.x + STEP, at.y}) - ShoreHeight({at.x - STEP, at.y}),
                   ShoreHeight({at.x, at.y + STEP}) - ShoreHeight({at.x, at.y - STEP})}) /
           (2 * STEP);
}

EGround ChooseGround(Coord2f at) {
    const f32 height = ShoreHeight(at), slope = GetSlope(at);
    const f32 patches = Noise(at.x / 700, at.y / 700, 91), spots = Noise(at.x / 240, at.y / 240, 92);
    const auto distance = [at](Coord2f to) { return Length({at.x - to.x, at.y - to.y}); };
    // The first ground that fits wins, so a steep place stays cliff or rock even on a way. The
    // noise makes borders uneven: with spots at 0.5 a cliff starts at a slope of 1.3.
    if (height < -14) return GROUND_LAKE_BED;
    if (slope > 1.1f + 0.4f * spots) return GROUND_CLIFF;
    if (slope > 0.75f + 0.5f * patches) return GROUND_ROCK;
    if (FindPath(at).distance < 80) return GROUND_PATH;
    if (height < 24 + 14 * spots || distance(SHORE_RING) < SHORE_RING_RADIUS * (0.55f + 0.2f * spots))
        return GROUND_SAND;
    if (distance(SHORE_QUAY) < 230 + 160 * spots) return GROUND_GRAVEL;
    constexpr u32 MINE_POINT = 2;  // of the way; behind it nothing grows on what has been dug out
    if (FindNearestOfWay(std::span(s_toPit).subspan(MINE_POINT), at).distance < 420 + 420 * spots)
        return patches > 0.55f ? GROUND_SAND : GROUND_GRAVEL;
    if (GetEdgeDistance(at) < 700 && patches > 0.35f) return GROUND_FOREST;
    return patches + 0.4f * spots > 0.6f ? GROUND_DRY_GRASS : GROUND_GRASS;
}

// Walkers don't come up to the end of the land.
std::vector<Coord2i> GetBounds(Coord2f origin) {
    constexpr f32 EDGE = 330;
    std::vector<Coord2i> corners;
    // The first corner comes again at the end to close the line. Corners count from the origin:
    // with SHORE_BOARDS, at 3050, 670, the first one is -2720, -340.
    for (const Coord2f turn : {Coord2f{0, 0}, {1, 0}, {1, 1}, {0, 1}, {0, 0}})
        corners.push_back({MathRoundToInt(std::lerp(EDGE, SHORE_SIZE - EDGE, turn.x) - origin.x),
                           MathRoundToInt(std::lerp(EDGE, SHORE_SIZE - EDGE, turn.y) - origin.y)});
    return corners;
}

}  // namespace

f32 ShoreHeight(Coord2f at) {
    f32 height = 150, size = 1500, amplitude = 260;
    for (u32 octave = 0; octave < 4; ++octave, size /= 2.1f, amplitude /= 2)
        height += (Noise(at.x / size, at.y / size, 93 + octave) - 0.5f) * amplitude;
    height += Ease(RIM_WIDTH, 0, GetEdgeDistance(at)) * RIM_HEIGHT * (0.5f + Noise(at.x / 800, at.y / 800, 97));
    // The order matters. Places are levelled after hills and rim, which would otherwise make them
    // uneven again; the ways cut through both; the lake comes last, so that it draws down whatever
    // reaches it.
    height = LevelPlaces(s_places, at, height);
    const NearestOfWay path = FindPath(at);
    height = std::lerp(path.height, height, Ease(PATH_WIDTH / 2, PATH_WIDTH * 2, path.distance));
    // The waterline wavers with x alone. Where the noise is 0.5, the land rises out of the lake
    // bed between y = 300 and y = 872.
    const f32 fromWater = at.y - WATERLINE - 140 * (Noise(at.x / 600, 0, 98) - 0.5f);
    return AddShallows(std::lerp(LAKE_BED, height, Ease(-BEACH, BEACH * 1.6f, fromWater)));
}

StoredChunk PackShoreTerrain() {
    constexpr u32 TILES = static_cast<u32>(SHORE_SIZE / XY_DIST);
    StoredTerrain land({TILES, TILES});
    const auto pointOf = [](u32 x, u32 y) {
        return Coord2f{static_cast<f32>(x) * XY_DIST, SHORE_SIZE - static_cast<f32>(y) * XY_DIST};
    };
    land.SetHeights([&](u32 x, u32 y) { return -ShoreHeight(pointOf(x, y)); });
    // Row 0 lies at the northern end, so each tile gets the ground found at its north-western
    // corner.
    for (u32 i = 0; i < TILES * TILES; ++i)
        land.tiles[i] = ChooseGround(pointOf(i % TILES, i / TILES));
    GroundsAddTo(land);
    GroundsSettle(land);
    land.shine = 0.3f;
    land.shineHeight = 11;
    return land.Write();
}

namespace {

constexpr Coord2f SHORE_BOARDS = SHORE_STAGE + Coord2f{0, -130};

// `foot` is a height that counts upwards and is negated only when stored. `lookAt` must differ
// from `at`, as GetRight divides by the distance between them.
struct Placement {
    EProp prop;
    Coord2f at, lookAt;
    f32 scale, foot;
};
Coord2f GetRight(const Placement& placement) {
    const Coord2f front = placement.lookAt - placement.at;
    // The front turned a quarter clockwise, with length 1: who looks north, 0, 1, has 1, 0 at the
    // right. Callers get the front back as {-right.y, right.x}.
    return Coord2f{front.y, -front.x} * (1 / Length(front));
}

std::vector<Placement> GetPlacements() {
    std::vector<Placement> placements;
    const auto add = [&placements](EProp prop, Coord2f at, Coord2f lookAt, f32 scale = 1) {
        const bool isAfloat = prop == PROP_LANDING || prop == PROP_BOAT;
        placements.push_back({prop, at, lookAt, scale, isAfloat ? 0 : ShoreHeight(at)});
    };
    // The landing must stay first: PackShoreProps hangs the bounds on props[0] and counts them
    // from SHORE_BOARDS.
    add(PROP_LANDING, SHORE_BOARDS, SHORE_BOARDS + Coord2f{0, -100});
    add(PROP_BOAT, SHORE_BOARDS + Coord2f{220, -170}, SHORE_BOARDS + Coord2f{400, -400});

    // The market
    struct Place {
        EProp prop;
        Coord2f from;  // the middle, to which it looks
    };
    constexpr Place MARKET[] = {{PROP_HOUSE, {-460, 140}},  {PROP_HOUSE, {505, 230}},    {PROP_HOUSE, {-170, 440}},
                                {PROP_STALL, {-250, -150}}, {PROP_STALL, {260, -110}},   {PROP_STALL, {190, 330}},
                                {PROP_WELL, {-130, 130}},   {PROP_LAMP, SHORE_LAMPS[0]}, {PROP_LAMP, SHORE_LAMPS[1]}};
    for (const Place& place : MARKET)
        add(place.prop, SHORE_QUAY + place.from, SHORE_QUAY);
    for (const Coord2f place : {SHORE_HALL, SHORE_YARD, SHORE_CAMP}) {
        const f32 aside = place == SHORE_YARD ? 330 : 230;  // there it would hide who fights with the straw men
        add(PROP_HOUSE, place + Coord2f{-260, aside}, place);
        add(PROP_FIRE, place + SHORE_FIRE, place);
    }
    add(PROP_MILL, SHORE_HALL + Coord2f{330, 300}, SHORE_HALL);
    add(PROP_TOWER, SHORE_RING + Coord2f{-420, 480}, SHORE_RING);  // beside the red team, so that it sees the field
    for (const Coord2f place : {SHORE_QUAY, SHORE_HALL, SHORE_YARD, SHORE_MINE, SHORE_PIT, SHORE_CAMP, SHORE_RING})
        add(PROP_SIGNPOST, place + Coord2f{-150, -60}, SHORE_STAGE);

    // The walls of the mine, along the way into it, with what has grown at their feet
    constexpr struct {
        Coord2f at, way;
    } CRAGS[] = {{{1460, 3950}, {1880, 3980}}, {{2295, 3950}, {1880, 3920}}, {{2039, 4780}, {1690, 4550}},
                 {{1739, 5241}, {1390, 5010}}, {{1307, 4364}, {1660, 4590}}, {{1035, 4783}, {1390, 5010}},
                 {{775, 5270}, SHORE_PIT}};
    for (const auto& crag : CRAGS) {
        add(PROP_CRAG, crag.at, crag.way);
        // Adding the crystals below can move the elements of the vector, so `wall` must not be
        // used after that; `right` and `front` are copies.
        Placement& wall = placements.back();
        const Coord2f right = GetRight(wall), front{-right.y, right.x};
        // The wall goes down to the lowest ground at its middle and its ends, so that no gap shows
        // on a slope: with 120, 90 and 140 its foot is 90.
        for (const f32 end : {-PROP_CRAG_SIZE.x / 2, PROP_CRAG_SIZE.x / 2})  // nobody looks below it
            wall.foot = std::min(wall.foot, ShoreHeight(crag.at + right * end));
        for (const auto& [offset, scale] : PROP_CRAG_CRYSTALS) {
            const Coord2f at = crag.at + right * offset.x + front * offset.y;
            add(PROP_CRYSTALS, at, at + front, scale);
        }
    }

    // What has grown, and the rocks around the mine, off the ways. Between two things one gets through.
    const auto getDistance = [](const Placement& other, Coord2f at) {
        // The distance to a box turned like the thing, by the larger of the two axes, and negative
        // inside. A point 300 to the right of a boulder's middle is max(300 - 125, 0 - 95) = 175
        // away, which is too near for another boulder.
        const Coord2f off = at - other.at, right = GetRight(other), front{-right.y, right.x};
        const Coord2f half = other.prop == PROP_CRAG      ? Coord2f{PROP_CRAG_SIZE.x / 2, PROP_CRAG_SIZE.y}
                             : other.prop == PROP_BOULDER ? Coord2f{125, 95}
                                                          : Coord2f{35, 35};
        return std::max(std::fabs(MathDot(off, right)) - half.x, std::fabs(MathDot(off, front)) - half.y);
    };
    CRandom random(37);
    for (u32 i = 0; i < 420; ++i) {
        // All four numbers are drawn before anything is turned down, so a change to the conditions
        // below doesn't move the later candidates.
        const Coord2f at{random.Float() * SHORE_SIZE, random.Float() * SHORE_SIZE};
        const f32 kind = random.Float(), scale = 0.75f + 0.4f * random.Float();
        const bool isRocky = std::min(Length(at - SHORE_MINE), Length(at - SHORE_PIT)) < 900;
        const bool isBuilt = std::ranges::any_of(
            s_places, [at](const LevelPlace& place) { return Length(at - place.at) < place.radius + 150; });
        const bool isOnTheEdge = GetEdgeDistance(at) < XY_DIST;  // where the land breaks off
        // Both teams see the flags of the Ring from here.
        const Coord2f fromRing = at - SHORE_RING;
        // Keeps two strips free, from 300 to 800 on either side of the middle of the Ring.
        const bool isBeforeFlag = std::fabs(std::fabs(fromRing.x) - 550) < 250 && std::fabs(fromRing.y) < 900;
        const f32 room = isRocky ? 200 : 100;
        const auto isNear = [&](const Placement& other) { return getDistance(other, at) < room; };
        // Boulders and trees share the limits on ways, height and slope, but only trees ask the
        // noise, which gathers them in groves. Each thing added counts as an obstacle for those
        // after it.
        if (isBuilt || isBeforeFlag || std::ranges::any_of(placements, isNear) || isOnTheEdge ||
            FindPath(at).distance < 420 || ShoreHeight(at) < 30 || GetSlope(at) > 0.6f ||
            (!isRocky && Noise(at.x / 800, at.y / 800, 99) < 0.5f))
            continue;
        // Of the trees about 40% are pines, 40% birches and 20% oaks. The direction comes from the
        // position, which costs no random number, and has length 1, so GetRight can use it.
        add(isRocky       ? PROP_BOULDER
            : kind < 0.4f ? PROP_PINE
            : kind < 0.8f ? PROP_BIRCH
                          : PROP_OAK,
            at, at + Coord2f{std::cos(at.x), std::sin(at.x)}, scale);
    }
    return placements;
}

}  // namespace

StoredChunk PackShoreProps() {
    PackMine();
    std::vector<StoredProp> props;
    for (const Placement& each : GetPlacements()) {
        // Turns count clockwise from north, in 256 steps: east is 0.25 and gives 64, west is -0.25
        // and gives -64, which the mask makes 192.
        const f32 turns = std::atan2(each.lookAt.x - each.at.x, each.lookAt.y - each.at.y) / (2 * MATH_PI);
        // The model files must follow FILE_PROPS in the order of EProp.
        props.push_back({.model = PackFileName(FILE_PROPS + each.prop),
                         .position = {each.at.x, each.at.y, -each.foot},
                         .angles = {0, 0, static_cast<u8>(MathRoundToInt(turns * 256) & 255)},
                         .scale = each.scale,
                         .flags = each.prop == PROP_FIRE ? u8{PROP_WITHOUT_COLLISION} : u8{0}});
    }
    props[0].outline = GetBounds(SHORE_BOARDS);  // any prop can carry them
    return StoreMapProps(props);
}

// The walls of the mine hide what lies behind them.
StoredChunk PackShoreOccluders() {
    // An occluder that stuck out of the rock would hide things that can still be seen beside or
    // above the wall, so it is shorter and lower than the crag.
    constexpr f32 LENGTH = PROP_CRAG_SIZE.x * 0.8f, HEIGHT = PROP_CRAG_SIZE.z * 0.65f;  // inside of the rock
    std::vector<StoredOccluder> occluders;
    for (const Placement& each : GetPlacements()) {
        if (each.prop != PROP_CRAG) continue;
        const Coord2f half = GetRight(each) * (LENGTH / 2), from = each.at - half, to = each.at + half;
        occluders.push_back({Coord3f{from.x, from.y, -each.foot},
                             {to.x, to.y, -each.foot},
                             {to.x, to.y, -each.foot - HEIGHT},
                             {from.x, from.y, -each.foot - HEIGHT}});
    }
    return StoreOccluders(occluders);
}

// Trees can stand anywhere; higher than they are only the walls of the mine.
StoredChunk PackShoreVisData() {
    constexpr f32 TREES = 450, BLOCK = 2 * XY_DIST;
    constexpr u32 SIDE = static_cast<u32>(SHORE_SIZE / BLOCK), CHUNKS = SIDE * 2 / MAP_CHUNK_TILES;
    std::vector<f32> heights(SIDE * SIDE);
    for (const Placement& each : GetPlacements()) {
        if (each.prop != PROP_CRAG) continue;
        // A wall can reach over several blocks, so its ends, quarters and middle each mark the
        // block they are in.
        for (const f32 part : {-0.5f, -0.25f, 0.0f, 0.25f, 0.5f}) {
            const Coord2f at = each.at + GetRight(each) * (PROP_CRAG_SIZE.x * part);
            // Rows count from the north, as in the terrain, but the height stays positive upwards.
            // Every point must lie inside the land: at y = 0 the row would already be SIDE, past
            // the end. Where walls share a block, the later one counts.
            heights[static_cast<u32>((SHORE_SIZE - at.y) / BLOCK) * SIDE + static_cast<u32>(at.x / BLOCK)] =
                each.foot + PROP_CRAG_SIZE.z * 1.5f;
        }
    }
    return StoreVisData(TREES, {CHUNKS, CHUNKS}, heights);
}
