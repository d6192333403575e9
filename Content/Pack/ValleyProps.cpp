/*
 * Makes one list of everything that stands in the valley, and uses it twice: to store the props of
 * the map and to find out which ground lies in their shadow. Buildings and chosen trees are placed
 * by hand, then groves are strewn by a random generator with a fixed seed, which keep their
 * distance from all that is there already. The list is made on first use and kept, so the stored
 * props and the shadows agree. For a shadow, a ray towards the sun is followed in steps and tested
 * against a rough solid for each kind of prop.
 */
#include <cmath>

#include "Base/Math.h"
#include "Map/Props/PrApi.h"
#include "Pack/Map/StoredProps.h"
#include "Pack/PackMap.h"
#include "Pack/Props/Prop.h"

// What people have built in the valley, and the trees and rocks that stand in particular places.

namespace {

struct Placement {
    EProp prop;
    Coord2f at;
    f32 height;
    Coord2f front;  // of length 1
    f32 scale;
};

class CPlacements {
public:
    // Stands on the ground and looks towards a place.
    void Add(EProp prop, Coord2f at, Coord2f lookAt, f32 scale = 1) {
        // The two places must differ, or there is no direction to bring to length 1.
        all.push_back({prop, at, ValleyHeight(at), MathNormalize(lookAt - at), scale});
    }
    void AddAtHeight(EProp prop, Coord2f at, Coord2f lookAt, f32 height) {
        // Add takes the height from the ground; the next line replaces it, for what stands on
        // water or spans a gap.
        Add(prop, at, lookAt);
        all.back().height = height;
    }
    void AddGrown(EProp prop, Coord2f at, f32 scale) {
        // Derived from the place alone, so a plant keeps its direction when others are added or
        // removed.
        const f32 turn = at.x * 0.37f + at.y;  // any
        Add(prop, at, at + Coord2f{std::cos(turn), std::sin(turn)}, scale);
    }
    void AddFence(Coord2f from, Coord2f to) {
        constexpr f32 PIECE = 160;
        const Coord2f way = to - from;
        // Rounds to whole pieces and spreads their middles evenly: a way of 337 gets 2 pieces, at
        // a quarter and three quarters of it. A way shorter than half a piece gets none, and the
        // loop with its division is skipped.
        const u32 count = MathRoundToUnsigned(Length(way) / PIECE);
        for (u32 i = 0; i < count; ++i) {
            const Coord2f at = from + way * ((static_cast<f32>(i) + 0.5f) / static_cast<f32>(count));
            // Each piece faces at right angles to the way, to its left.
            Add(PROP_FENCE, at, at + Coord2f{-way.y, way.x});
        }
    }

    std::vector<Placement> all;
};

void PlaceBuilt(CPlacements& props) {
    // At the water
    const Coord2f lake = VALLEY_LAKE, stage = VALLEY_LANDING + Coord2f{90, -66};
    props.AddAtHeight(PROP_LANDING, stage, lake, 0);
    props.AddAtHeight(PROP_BOAT, stage + Coord2f{340, -100}, lake, 0);
    props.AddAtHeight(PROP_BOAT, stage + Coord2f{130, -290}, stage + Coord2f{400, -400}, 0);
    props.Add(PROP_SIGNPOST, {6700, 4800}, lake);

    // The houses
    const Coord2f square = VALLEY_HOUSES + Coord2f{30, 30};
    props.Add(PROP_HOUSE, VALLEY_HOUSES + Coord2f{-330, -40}, square);
    props.Add(PROP_HOUSE, VALLEY_HOUSES + Coord2f{60, -370}, square);
    props.Add(PROP_HOUSE, VALLEY_HOUSES + Coord2f{320, 260}, square);
    props.Add(PROP_MILL, VALLEY_HOUSES + Coord2f{-60, 470}, square);
    props.Add(PROP_WELL, VALLEY_HOUSES + Coord2f{-130, 170}, square);
    props.Add(PROP_STALL, VALLEY_HOUSES + Coord2f{250, -90}, square);
    props.Add(PROP_SIGNPOST, VALLEY_HOUSES + Coord2f{110, 130}, VALLEY_LANDING);
    props.Add(PROP_FIRE, VALLEY_FIRE, square);
    props.AddFence(VALLEY_HOUSES + Coord2f{-480, -293}, VALLEY_HOUSES + Coord2f{-160, -400});
    props.AddFence(VALLEY_HOUSES + Coord2f{-560, 190}, VALLEY_HOUSES + Coord2f{-530, -140});
    props.AddFence(VALLEY_HOUSES + Coord2f{575, 120}, VALLEY_HOUSES + Coord2f{555, 450});
    for (const Coord2f lamp : VALLEY_LAMPS)
        props.Add(PROP_LAMP, lamp, lamp + Coord2f{0, 20});

    // Up the path
    props.AddAtHeight(PROP_BRIDGE, VALLEY_BRIDGE, VALLEY_BRIDGE + VALLEY_BRIDGE_WAY, VALLEY_BRIDGE_HEIGHT);
    // Sunk by 6, so that no gap shows under it where the ground is a little lower.
    props.AddAtHeight(PROP_TOWER, VALLEY_RUIN, {4700, 8200}, ValleyHeight(VALLEY_RUIN) - 6);
}

// The camera follows some 400 units behind whoever walks the path: no crown hangs into its way.
void PlaceGrown(CPlacements& props) {
    struct Place {
        EProp prop;
        Coord2f at;
        f32 scale;
    };
    static constexpr Place s_places[] = {
        {PROP_OAK, {5860, 5020}, 1.1f},     {PROP_OAK, {7030, 5480}, 0.95f},    {PROP_BIRCH, {7040, 5330}, 0.9f},
        {PROP_BIRCH, {6200, 4900}, 1},      {PROP_OAK, {6180, 6280}, 1.1f},     {PROP_PINE, {4330, 7180}, 1},
        {PROP_PINE, {4130, 7300}, 0.8f},    {PROP_PINE, {5130, 8560}, 1.1f},    {PROP_OAK, {4640, 9050}, 1.1f},
        {PROP_BOULDER, {7560, 4750}, 0.8f}, {PROP_BOULDER, {6650, 4600}, 0.7f}, {PROP_BOULDER, {5560, 7260}, 0.9f},
        {PROP_BOULDER, {4150, 8000}, 0.9f}, {PROP_BOULDER, {7050, 4250}, 0.6f}, {PROP_BUSH, {6130, 5230}, 1.1f},
        {PROP_BUSH, {6560, 5880}, 1.2f},    {PROP_BUSH, {6940, 5450}, 1},       {PROP_BUSH, {6540, 4830}, 1.1f},
    };
    for (const Place& place : s_places)
        props.AddGrown(place.prop, place.at, place.scale);

    // Groves in the meadows.
    constexpr u32 TRIES = 1100;
    constexpr f32 FROM_PATH = 750, FROM_OTHERS = 260, DRY = 25, STEEP = 0.5f;
    CRandom random(31);
    for (u32 i = 0; i < TRIES; ++i) {
        // All four numbers are drawn before a try can be dropped. The sequence is thus the same
        // whatever the tests below decide, and a changed limit doesn't move the later tries.
        const Coord2f at{random.Float() * VALLEY_SIZE, random.Float() * VALLEY_SIZE};
        const f32 kind = random.Float(), scale = 0.8f + 0.45f * random.Float();
        const auto isNear = [at](const Placement& other) { return Length(other.at - at) < FROM_OTHERS; };
        // props.all grows as the loop runs, so the trees of the groves keep away from each other
        // as well.
        if (Noise(at.x / 900, at.y / 900, 83) < 0.5f || ValleyHeight(at) < DRY || ValleySlope(at) > STEEP ||
            ValleyIsWooded(at) || ValleyPathDistance(at) < FROM_PATH || std::ranges::any_of(props.all, isNear))
            continue;
        // Half of the trees are oaks, 35 in 100 birches and the rest pines.
        props.AddGrown(kind < 0.5f ? PROP_OAK : kind < 0.85f ? PROP_BIRCH : PROP_PINE, at, scale);
    }
}

const std::vector<Placement>& GetPlacements() {
    static const std::vector<Placement> s_all = [] {
        CPlacements props;
        PlaceBuilt(props);
        PlaceGrown(props);
        return props.all;
    }();
    // The list isn't changed after this, so references into it stay valid and the first entry
    // remains the landing stage.
    return s_all;
}

// Whether a point in the frame of a prop lies inside of it, as roughly as its shadow shows.
bool IsInside(EProp prop, const Coord3f& p) {
    const f32 out = Length({p.x, p.y});
    const auto isInCrown = [&](f32 middle, f32 radius, f32 half) {
        // Varies the outline of the crown between 0.7 and 1.2 of its size, which frays the edge of
        // the shadow.
        const f32 ragged = 0.7f + 0.5f * Noise(p.x / 30 + 50, p.y / 30 + 50, 84);
        return Length({out / radius, (p.z - middle) / half}) < ragged;
    };
    const auto isInHouse = [&](f32 x, f32 y, f32 wall, f32 roof) {
        // A gable roof with its ridge along x: the limit falls from roof at the middle to wall at
        // the sides. For a house that is 235 at y = 0, 175 at y = 50 and 115 at the wall.
        return std::fabs(p.x) < x && std::fabs(p.y) < y && p.z < std::lerp(roof, wall, std::fabs(p.y) / y);
    };
    switch (prop) {
        case PROP_OAK:
            return (out < 22 && p.z < 200) || isInCrown(250, 170, 115);
        case PROP_BIRCH:
            return (out < 11 && p.z < 200) || isInCrown(250, 85, 150);
        case PROP_PINE:
            // A trunk, and a cone with its tip at 440 that is about 103 wide to each side at its
            // lower end.
            return (out < 15 && p.z < 200) || (p.z > 60 && out < (440 - p.z) * 0.27f);
        case PROP_BUSH:
            return isInCrown(20, 45, 38);
        case PROP_BOULDER:
            return isInCrown(25, 85, 65);
        case PROP_HOUSE:
            return isInHouse(135, 100, 115, 235);
        case PROP_MILL:
            return isInHouse(115, 110, 140, 280);
        case PROP_TOWER:
            // A hollow ring whose top slants like a ruin's: 352 high at (80, 80), but 128 at (-80,
            // -80).
            return out > 100 && out < 135 && p.z < 240 + 0.7f * (p.x + p.y);
        case PROP_STALL:
            return std::fabs(p.x) < 75 && std::fabs(p.y) < 50 && (p.z < 40 || std::fabs(p.z - 108) < 10);
        case PROP_WELL:
            return out < 46 && (p.z < 38 || std::fabs(p.z - 115) < 15);
        default:
            return false;
    }
}

// Walkers get half way up the hills, from where they can't see the end of the map.
std::vector<Coord2i> GetBounds(Coord2f origin) {
    constexpr u32 CORNERS = 24;
    constexpr f32 RADIUS = 4700;
    std::vector<Coord2i> corners;
    // One step more than there are corners: the last repeats the first exactly and closes the
    // outline. The points are relative to the prop that carries them.
    for (u32 i = 0; i <= CORNERS; ++i) {
        const f32 turn = static_cast<f32>(i % CORNERS) / CORNERS * 2 * MATH_PI;
        corners.push_back({MathRoundToInt(VALLEY_SIZE / 2 + RADIUS * std::cos(turn) - origin.x),
                           MathRoundToInt(VALLEY_SIZE / 2 + RADIUS * std::sin(turn) - origin.y)});
    }
    return corners;
}

}  // namespace

// The sun stands in the west, so the ray runs west from the point and climbs by VALLEY_SUN_RISE
// per unit. Props more than RADIUS to the east of the point drop out by themselves, as the loop
// has no steps for them.
bool ValleyIsShadedByProps(Coord2f at, f32 height) {
    constexpr f32 RADIUS = 260, LONGEST = 1300, STEP = 10;  // no prop is wider, and no shadow longer
    return std::ranges::any_of(GetPlacements(), [&](const Placement& prop) {
        const f32 east = at.x - prop.at.x, north = at.y - prop.at.y;
        if (std::fabs(north) > RADIUS || east > LONGEST) return false;
        // Follows just the stretch of the ray that passes within RADIUS of the prop, from east -
        // 260 to east + 260, and nothing behind the starting point.
        for (f32 way = std::max(east - RADIUS, 0.0f); way < east + RADIUS; way += STEP) {
            // Turned into the prop's own frame, with y along its front, and divided by its scale
            // below, because IsInside knows the shapes at scale 1.
            const Coord2f from{east - way, north};
            const Coord3f own{MathCross(from, prop.front), MathDot(from, prop.front),
                              height + VALLEY_SUN_RISE * way - prop.height};
            if (own.z > 0 && IsInside(prop.prop, own * (1 / prop.scale))) return true;
        }
        return false;
    });
}

StoredChunk PackValleyProps() {
    PackPropTextures();
    PackPlants();
    PackBuildings();
    PackPropThings();

    std::vector<StoredProp> props;
    for (const Placement& each : GetPlacements()) {
        // Measured clockwise from north, in turns: east is 0.25 and is stored as 64. West gives
        // -64, which the mask below wraps to 192.
        const f32 turns = std::atan2(each.front.x, each.front.y) / (2 * MATH_PI);
        // Heights are negated, since the stored z points down.
        props.push_back({.model = PackFileName(FILE_PROPS + each.prop),
                         .position = {each.at.x, each.at.y, -each.height},
                         .angles = {0, 0, static_cast<u8>(MathRoundToInt(turns * 256) & 255)},
                         .scale = each.scale,
                         .flags = each.prop == PROP_FIRE ? u8{PROP_WITHOUT_COLLISION} : u8{0}});
    }
    // Both lists are in the same order, so the outline is relative to the very prop that carries
    // it.
    props[0].outline = GetBounds(GetPlacements()[0].at);  // any prop can carry them
    return StoreMapProps(props);
}
