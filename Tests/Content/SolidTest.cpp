#include <set>

#include "LandMap.h"
#include "Map/MapInternal.h"
#include "Map/Path/PathApi.h"
#include "Map/Props/PrInternal.h"
#include "Text/ConstPropWire.h"

namespace {

class Solid : public LandMap, public ::testing::WithParamInterface<ELand> {
protected:
    Solid() : LandMap(GetParam()) {}

    // Whether the prop comes into the body of who stands there.
    static bool IsInBody(u32 prop, const MapPoint& point) {
        constexpr f32 HALF_BODY = 7, HEIGHTS[] = {30, 50};
        constexpr Coord2f WAYS[] = {{1, 0}, {0, 1}, {-1, 0}, {0, -1}};
        const f32 ground = MapGetAltitude(point, 0);
        for (const f32 height : HEIGHTS)
            for (const Coord2f way : WAYS) {
                f32 distance = HALF_BODY;
                if (PrIntersectModels(*MapGet()->props, prop, {point.x, point.y, ground - height}, {way.x, way.y, 0},
                                      &distance))
                    return true;
            }
        return false;
    }
};

}  // namespace

TEST_P(Solid, NobodyWalksIntoWhatStandsThere) {
    constexpr EProp KINDS[] = {PROP_BOULDER, PROP_HOUSE, PROP_MILL,  PROP_TOWER,    PROP_BOAT, PROP_FENCE,
                               PROP_LAMP,    PROP_WELL,  PROP_STALL, PROP_CRYSTALS, PROP_CRAG};
    std::set<std::u16string> left;
    for (const EProp kind : KINDS)
        left.emplace(ConstFileName(FILE_PROPS + kind));
    CProps& props = *MapGet()->props;
    for (const Prop& prop : props.props) {
        if (!left.erase(props.names[prop.modelName])) continue;  // one of each is enough
        const Coord3f& at = prop.position;
        for (u32 frame = 0; frame < 3; ++frame)
            DrawFrame(at + Coord3f{5, 5, -900}, at, 0.05f);
        ASSERT_TRUE(prop.grCount);
        constexpr f32 STEP = 12;
        const f32 reach = prop.scale * props.modelData[prop.modelName].radius;
        u32 inside = 0;
        Coord2f last;
        for (f32 x = -reach; x <= reach; x += STEP)
            for (f32 y = -reach; y <= reach; y += STEP) {
                const MapPoint point{at.x + x, at.y + y, 0};
                if (!PathIsPointFree(*MapGet()->path, MapGetRect(), point) || !IsInBody(prop.index, point)) continue;
                ++inside;
                last = {x, y};
            }
        EXPECT_EQ(inside, 0u) << "places in " << ExtractArchiveFileId(props.names[prop.modelName].c_str()) - FILE_PROPS
                              << " at " << at.x << ", " << at.y << ", such as " << last.x << ", " << last.y;
    }
}
INSTANTIATE_TEST_SUITE_P(Lands, Solid, ::testing::Values(LAND_VALLEY, LAND_SHORE));
