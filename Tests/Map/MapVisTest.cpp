#include <gtest/gtest.h>

#include "Graphics/GrTransform.h"
#include "Map/MapApi.h"
#include "Map/MapVis.h"

namespace {

constexpr f32 SIZE = 4 * MAP_CHUNK_DIST;
constexpr u32 MAP_BLOCKS = 64;  // on each side
constexpr Coord3f EYE = {SIZE / 2 + 100, SIZE / 2 - 100, -100};

// The whole map lies in view; the camera that is asked about is another.
class MapVis : public testing::Test {
protected:
    MapVis() {
        m_heights.Create({4 * MAP_CHUNK_TILES, 4 * MAP_CHUNK_TILES});
        GrTransformLoadIdentity(GR_TRANSFORM_PROJECTION);
        GrTransformPerspective(GR_TRANSFORM_PROJECTION, 2, 200000, 1, GR_PERSPECTIVE_HEIGHT);
        GrTransformLoadIdentity(GR_TRANSFORM_VIEW);
        GrTransformLookAt(GR_TRANSFORM_VIEW, {SIZE / 2, SIZE / 2, -60000}, {SIZE / 2, SIZE / 2, 0}, {0, 1, 0});
        MapVisReset();
    }
    bool Update(const Coord3f& eye = EYE, f32 waterHeight = 1e6f, const CMapVisData* data = nullptr) {
        return MapVisUpdate({{0, 0, SIZE, SIZE}, &m_heights, data}, eye, waterHeight, &m_isWaterVisible);
    }
    static bool IsVisible(u32 x, u32 y, u32 type = MAP_VIS_BLOCKS, u32 level = 0) {  // blocks of the map
        // The camera's chunk is the twelfth of the grid and the second of the map, from both sides.
        x = (x + 10 * 16) >> level;
        y = (y + 10 * 16) >> level;
        const u32 rowWords = ((400 >> level) + 31) / 32;
        return MapVisGetLevel(type, level)[y * rowWords + x / 32] >> x % 32 & 1;
    }
    static u32 CountVisible() {
        u32 count = 0;
        for (u32 y = 0; y < MAP_BLOCKS; ++y)
            for (u32 x = 0; x < MAP_BLOCKS; ++x)
                count += IsVisible(x, y);
        return count;
    }

    TMapGrid<f32> m_heights;
    bool m_isWaterVisible = false;
};

}  // namespace

TEST_F(MapVis, SeesAllOfAPlain) {
    EXPECT_TRUE(Update());
    EXPECT_EQ(CountVisible(), MAP_BLOCKS * MAP_BLOCKS);
    EXPECT_FALSE(IsVisible(20, 20, MAP_VIS_WATER));
    EXPECT_FALSE(Update());                           // nothing has moved
    EXPECT_FALSE(Update({EYE.x + 10, EYE.y, -120}));  // in the same block, hardly higher
    EXPECT_TRUE(Update({EYE.x, EYE.y, -300}));
    EXPECT_TRUE(Update({EYE.x + 200, EYE.y, -300}));
    for (u32 level = 0; level < MAP_VIS_MIP_LEVELS; ++level)
        EXPECT_TRUE(IsVisible(5, 60, MAP_VIS_BLOCKS, level)) << level;
}

TEST_F(MapVis, DoesNotSeeBehindAHill) {
    // A high ridge east of the camera, from north to south.
    for (u32 y = 0; y <= 128; ++y)
        for (u32 x = 80; x < 90; ++x)
            m_heights.At(x, y) = -4000;
    Update();
    EXPECT_TRUE(IsVisible(10, 32));
    EXPECT_TRUE(IsVisible(39, 32));
    EXPECT_TRUE(IsVisible(40, 32));  // its near slope
    for (u32 x = 48; x < MAP_BLOCKS; ++x)
        EXPECT_FALSE(IsVisible(x, 32)) << x;
    Update({EYE.x, EYE.y, -20000});
    EXPECT_TRUE(IsVisible(60, 32));
    MapVisFillAll();
    EXPECT_TRUE(IsVisible(63, 63, MAP_VIS_WATER, 0));
}

TEST_F(MapVis, LiesWhereItIsLookedUpAlsoWhileTheCameraIsBesideTheMap) {
    for (const f32 x : {-5000.0f, 100.0f, SIZE - 1, SIZE, SIZE + 5000}) {
        const Coord3f eye = {x, EYE.y, EYE.z};
        Update(eye);
        const Coord2i origin = MapVisFindOrigin({0, 0, SIZE, SIZE}, eye);
        EXPECT_EQ(MapVisGetBlock(0, 0).corner.x, static_cast<f32>(origin.x) * MAP_CHUNK_DIST) << x;
        EXPECT_TRUE(origin.x == -12 || origin.x == 3 - 12) << x;  // the middle is the nearest chunk of the map
    }
}

TEST_F(MapVis, KnowsWhereWaterShows) {
    for (u32 y = 0; y <= 128; ++y)
        for (u32 x = 0; x < 100; ++x)
            m_heights.At(x, y) = -500;
    Update({EYE.x, EYE.y, -1000}, -100);  // only the eastern border lies under water
    EXPECT_TRUE(m_isWaterVisible);
    EXPECT_TRUE(IsVisible(60, 33, MAP_VIS_WATER));
    EXPECT_FALSE(IsVisible(10, 33, MAP_VIS_WATER));
    EXPECT_TRUE(IsVisible(10, 33));
}

TEST_F(MapVis, SeesTowersBehindAHill) {
    for (u32 y = 0; y <= 128; ++y)
        for (u32 x = 80; x < 90; ++x)
            m_heights.At(x, y) = -400;
    // In the chunks at the eastern border stand towers, 5000 high, in the first column; the rest is given as runs.
    std::vector<u8> file;
    const auto write = [&file](auto value) {
        const u8* bytes = reinterpret_cast<const u8*>(&value);
        file.insert(file.end(), bytes, bytes + sizeof value);
    };
    const auto finish = [&file] {
        const u32 bytes = static_cast<u32>(file.size()) - 16;
        std::memcpy(file.data() + 12, &bytes, sizeof bytes);
    };
    write(0x44534956), write(0), write(10.0f), write(0);
    for (u32 chunk = 0; chunk < 16; ++chunk)
        write(chunk % 4 == 3 ? 64u : 0xFFFFFFFFu);
    write(0.0f), write(-1000.0f);
    for (u32 row = 0; row < 16; ++row)
        write(u8(5)), write(u8(0)), write(u8(0)), write(u8(13));
    finish();
    CMapVisData* data = MapVisDataLoad({0, 0, SIZE, SIZE}, file);
    ASSERT_TRUE(data);
    Update(EYE, 1e6f, data);
    EXPECT_TRUE(IsVisible(48, 33));
    EXPECT_FALSE(IsVisible(47, 33));
    EXPECT_FALSE(IsVisible(50, 33));
    MapVisDataDestroy(data);

    // A run that never ends, and a table that is cut off.
    MapVisReset();
    file.resize(file.size() - 20);
    finish();
    data = MapVisDataLoad({0, 0, SIZE, SIZE}, file);
    EXPECT_TRUE(Update(EYE, 1e6f, data));
    MapVisDataDestroy(data);
    file.resize(30);
    EXPECT_FALSE(MapVisDataLoad({0, 0, SIZE, SIZE}, file));
}
