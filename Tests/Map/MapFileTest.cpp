/*
 * Builds small map files in memory, writes them out for a stage and loads them back, to see what a
 * load fills in and what it refuses. The last test works on the open map instead, which
 * MapOpenOrCreate replaces and MapDestroy ends. The models have one lighting mode for whichever
 * map is loaded, so the tests also watch how it changes as maps come and go.
 */
#include <gtest/gtest.h>

#include "Base/Prop.h"
#include "Map/MapApi.h"
#include "Map/MapData.h"
#include "Map/MapInternal.h"
#include "Map/MapLight.h"
#include "Model/MdlApi.h"
#include "Pack/Map/StoredMap.h"

namespace {

constexpr char16_t NAME[] = u"Valley.map";

CMap* Load(const std::vector<u8>& file) {
    CMsProgress progress;
    return MapDataLoad(NAME, file, progress);
}

CStoredMap MakeMap() {
    CStoredMap stored;
    // The guid is bound to the name it is stored under, so this has to be the NAME that Load
    // passes; under another one a different guid would come back.
    stored.Set(MAP_CHUNK_PARAMS, StoreMapParams({{-3072, -3072, 3072, 3072}, 0x03000000, {{1, 2, 3, 4}}}, NAME));
    return stored;
}

}  // namespace

TEST(MapFile, LayersThatAreMissingAreEmpty) {
    CMap* map = Load(MakeMap().Write(MAP_STAGE_BLOAT));
    ASSERT_TRUE(map);
    EXPECT_EQ(map->params.rect, (Rect4f{-3072, -3072, 3072, 3072}));
    EXPECT_EQ(map->params.guid, (MapGuid{{1, 2, 3, 4}}));
    EXPECT_EQ(map->params.flags, 0x03000000 | MAP_PARAMS_FLAG_NEW_LIGHTING);
    EXPECT_EQ(ModelGetLightingMode(), 1);
    EXPECT_EQ(MapMissionGetStartPointCount(map->mission, 1), 1u);
    EXPECT_TRUE(map->light->lights.empty());
    MapDataDestroy(map);
    EXPECT_EQ(ModelGetLightingMode(), 0);
}

TEST(MapFile, RefusesWhatIsDamaged) {
    CStoredMap wrongHeader = MakeMap();
    wrongHeader.Set(MAP_CHUNK_HEADER, CChunkWriter().Write<u32>(0x39871124).Write<u32>(4).Take());
    CStoredMap shortLight = MakeMap();  // promises one light
    // The count says 1, but the chunk ends right after it.
    shortLight.Set(MAP_CHUNK_LIGHT, CChunkWriter().Write<u32>(0x4554494C).Write<u8>(2).Write<u16>(1).Take());
    CStoredMap hugeRect = MakeMap();
    hugeRect.Set(MAP_CHUNK_PARAMS, StoreMapParams({{0, 0, 1e30f, 1e30f}, 0, {}}, NAME));
    CStoredMap wideRect = MakeMap();  // more than the finest grid has cells for
    wideRect.Set(MAP_CHUNK_PARAMS, StoreMapParams({{0, 0, 64 * MAP_CHUNK_DIST, MAP_CHUNK_DIST}, 0, {}}, NAME));
    for (const CStoredMap& stored : {wrongHeader, shortLight, hugeRect, wideRect})
        EXPECT_FALSE(Load(stored.Write(MAP_STAGE_BLOAT)));
    EXPECT_FALSE(Load({1, 2, 3}));
    EXPECT_FALSE(Load(CStoredMap().Write(MAP_STAGE_STRIP)));  // not expanded: it has no header of that stage
}

TEST(MapFile, OpensOneMapAfterTheOther) {
    PropContext* context = PropContextCreate(PROP_CONTEXT_INTERACTIVE);
    PropContextSet(context);
    std::vector<f32> progress;
    const auto take = [](void* user, f32 at) { static_cast<std::vector<f32>*>(user)->push_back(at); };
    EXPECT_FALSE(MapIsCreated());
    ASSERT_TRUE(MapOpenOrCreate(u"(null)", {}, take, &progress));
    EXPECT_TRUE(std::is_sorted(progress.begin(), progress.end()));
    EXPECT_NEAR(progress.back(), 1, 1e-4f);
    EXPECT_EQ(MapGetRect(), (Rect4f{-3072, -3072, 3072, 3072}));
    MapSetId(7);
    ASSERT_TRUE(MapOpenOrCreate(u"/no/such.map", {7350, 4550}));  // flat ground in its place
    EXPECT_TRUE(MapIsDefault());
    // The new map is 6144 units wide and high. Its middle is {6144, 3072}, the multiples of 3072
    // nearest to the 7350 and 4550 asked for, not the point itself.
    EXPECT_EQ(MapGetRect(), (Rect4f{3072, 0, 9216, 6144}));
    EXPECT_EQ(MapGetId(), 0u);
    EXPECT_EQ(ModelGetLightingMode(), 1);  // that of the new map, not of the old one's end
    MapDestroy();
    EXPECT_FALSE(MapIsCreated());
    PropContextSet(nullptr);
    PropContextDestroy(context);
}
