#include <cmath>

#include "Base/Math.h"
#include "Map/Props/PrApi.h"
#include "Pack/Map/StoredProps.h"
#include "Pack/PackMap.h"
#include "Pack/Props/Prop.h"

// What people have built in the valley, and the trees and rocks that stand in particular places.

namespace {

class CPlacements {
public:
    // Stands on the ground and looks towards a place. `above`: the ground.
    void Add(EProp prop, Coord2f at, Coord2f lookAt, f32 above = 0, f32 scale = 1, u8 flags = 0) {
        const f32 turns = std::atan2(lookAt.x - at.x, lookAt.y - at.y) / (2 * MATH_PI);
        m_props.push_back({.model = PackFileName(FILE_PROPS + prop),
                           .position = {at.x, at.y, -ValleyHeight(at) - above},
                           .angles = {0, 0, static_cast<u8>(MathRoundToInt(turns * 256) & 255)},
                           .scale = scale,
                           .flags = flags});
    }
    void AddOnWater(EProp prop, Coord2f at, Coord2f lookAt) {
        Add(prop, at, lookAt);
        m_props.back().position.z = 0;
    }
    void AddFence(Coord2f from, Coord2f to) {
        constexpr f32 PIECE = 160;
        const Coord2f way = to - from;
        const u32 count = MathRoundToUnsigned(Length(way) / PIECE);
        for (u32 i = 0; i < count; ++i) {
            const Coord2f at = from + way * ((static_cast<f32>(i) + 0.5f) / static_cast<f32>(count));
            Add(PROP_FENCE, at, at + Coord2f{-way.y, way.x});
        }
    }
    StoredChunk Store() const { return StoreMapProps(m_props); }

private:
    std::vector<StoredProp> m_props;
};

}  // namespace

StoredChunk PackValleyProps() {
    PackPropTextures();
    PackPlants();
    PackBuildings();
    PackPropThings();

    CPlacements props;
    // At the water
    const Coord2f lake{8500, 3700}, stage = VALLEY_LANDING + Coord2f{150, -110};
    props.AddOnWater(PROP_LANDING, stage, lake);
    props.AddOnWater(PROP_BOAT, stage + Coord2f{330, -90}, lake);
    props.AddOnWater(PROP_BOAT, stage + Coord2f{90, -250}, stage + Coord2f{400, -250});
    props.Add(PROP_CHEST, VALLEY_LANDING + Coord2f{-40, -70}, VALLEY_HOUSES);
    props.Add(PROP_SIGNPOST, VALLEY_LANDING + Coord2f{-95, 60}, lake);

    // The houses
    const Coord2f square = VALLEY_HOUSES + Coord2f{30, 30};
    props.Add(PROP_HOUSE, VALLEY_HOUSES + Coord2f{-330, -40}, square);
    props.Add(PROP_HOUSE, VALLEY_HOUSES + Coord2f{60, -370}, square);
    props.Add(PROP_HOUSE, VALLEY_HOUSES + Coord2f{320, 260}, square);
    props.Add(PROP_MILL, VALLEY_HOUSES + Coord2f{-60, 470}, square);
    props.Add(PROP_WELL, VALLEY_HOUSES + Coord2f{-130, 170}, square);
    props.Add(PROP_STALL, VALLEY_HOUSES + Coord2f{250, -90}, square);
    props.Add(PROP_SIGNPOST, VALLEY_HOUSES + Coord2f{110, 130}, VALLEY_LANDING);
    props.Add(PROP_FIRE, VALLEY_FIRE, square, 0, 1, PROP_WITHOUT_COLLISION);
    props.AddFence(VALLEY_HOUSES + Coord2f{-520, -280}, VALLEY_HOUSES + Coord2f{-160, -400});
    props.AddFence(VALLEY_HOUSES + Coord2f{-560, 190}, VALLEY_HOUSES + Coord2f{-520, -260});
    props.AddFence(VALLEY_HOUSES + Coord2f{480, 120}, VALLEY_HOUSES + Coord2f{460, 520});
    for (const Coord2f lamp : VALLEY_LAMPS)
        props.Add(PROP_LAMP, lamp, lamp + Coord2f{0, 20});

    // Up the path
    props.Add(PROP_BRIDGE, VALLEY_BRIDGE, {4950, 7500}, 4);
    props.Add(PROP_TOWER, VALLEY_RUIN, {4700, 8200}, -6);
    props.Add(PROP_CHEST, VALLEY_RUIN + Coord2f{20, -30}, {4700, 8200});

    struct Place {
        EProp prop;
        Coord2f at;
        f32 scale;
    };
    static constexpr Place s_places[] = {
        {PROP_OAK, {6020, 5210}, 1.1f},     {PROP_OAK, {6900, 5420}, 0.95f},    {PROP_OAK, {7020, 4420}, 1.15f},
        {PROP_BIRCH, {7130, 4900}, 1},      {PROP_BIRCH, {7210, 4980}, 0.85f},  {PROP_BIRCH, {6680, 4760}, 1.05f},
        {PROP_OAK, {5560, 5890}, 1.2f},     {PROP_PINE, {5010, 6900}, 1},       {PROP_PINE, {5130, 7080}, 0.8f},
        {PROP_PINE, {4960, 7900}, 1.1f},    {PROP_OAK, {4640, 8900}, 1.1f},     {PROP_BOULDER, {7560, 4750}, 0.8f},
        {PROP_BOULDER, {6720, 4560}, 1},    {PROP_BOULDER, {5520, 7000}, 1.2f}, {PROP_BOULDER, {4420, 8350}, 1.1f},
        {PROP_BOULDER, {7050, 4250}, 0.6f}, {PROP_BUSH, {6130, 5290}, 1.1f},    {PROP_BUSH, {6560, 5830}, 1.2f},
        {PROP_BUSH, {7180, 4720}, 1},
    };
    for (const Place& place : s_places) {
        const f32 turn = place.at.x * 0.37f + place.at.y;  // any
        props.Add(place.prop, place.at, place.at + Coord2f{std::cos(turn), std::sin(turn)}, 0, place.scale);
    }
    return props.Store();
}
