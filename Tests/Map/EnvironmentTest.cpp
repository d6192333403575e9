#include <gtest/gtest.h>

#include "Graphics/Picture.h"
#include "Map/Environment/MapWaterInternal.h"
#include "Pack/Map/StoredEnvironment.h"

namespace {

struct EnvironmentFree {
    void operator()(CEnvironment* environment) const { EnvDestroy(environment); }
};
using Environment = std::unique_ptr<CEnvironment, EnvironmentFree>;
Environment Load(const StoredEnvironment& stored) {
    const StoredChunk chunk = stored.Write();
    return Environment(EnvLoad(chunk.data, chunk.names, {0, 0, 12288, 12288}, nullptr, nullptr));
}

StoredRegion MakeRegion(u32 groups, Coord2f center, f32 inner, f32 outer) {
    StoredRegion region;
    region.groups = groups;
    region.center = center;
    region.inner = inner;
    region.outer = outer;
    return region;
}

StoredEnvironment MakeStored() {
    StoredEnvironment stored;
    stored.base.clouds.texture = u"Clouds";
    stored.base.skyLayers[0] = u"Sky";
    stored.base.blend.wind = {MATH_PI, -MATH_PI / 4, 0.5f, 500};
    stored.base.blend.sky.hazeOffset = 0.25f;
    stored.base.blend.sky.scroll1 = -0.5f;
    stored.base.sunElevation = MATH_PI / 2;
    stored.regions = {MakeRegion(ENV_GROUP_HAZE | ENV_GROUP_CLOUDS, {1000, 2000}, 300, 400),
                      MakeRegion(0, {5, 6}, 7, 8), MakeRegion(ENV_GROUP_HAZE, {}, 50, 0)};
    stored.regions[0].settings.blend.haze = {{1, 2, 3}, 100, 200, -300, 400};
    stored.regions[0].settings.clouds.texture = u"Dark";
    stored.regions[2].settings.blend.haze.end = 999;
    stored.regions[2].polygon = {{0, 0}, {200, 0}, {200, 200}, {0, 200}};
    stored.tags = {{7, 0}, {8, -1}, {9, 2, true}};
    return stored;
}

}  // namespace

TEST(Environment, ReadsWhatWasStored) {
    const StoredChunk chunk = MakeStored().Write();
    const auto read = EnvImport(chunk.data, chunk.names);
    ASSERT_TRUE(read);
    const EnvSettings& base = read->base.settings;
    EXPECT_EQ(std::u16string_view(base.clouds.texture), u"Clouds");
    EXPECT_NEAR(base.clouds.tiling, 4, 0.03f);
    EXPECT_FLOAT_EQ(base.blend.wind.elevation, -MATH_PI / 4);
    EXPECT_FLOAT_EQ(base.blend.wind.strength, 500);
    EXPECT_FLOAT_EQ(base.blend.sky.scroll1, -0.5f);
    EXPECT_FLOAT_EQ(base.blend.sky.hazeOffset, 0.25f);
    EXPECT_FLOAT_EQ(base.sunElevation, MATH_PI / 2);
    EXPECT_EQ(base.blend.water.absorption, (EnvColor{0xB0, 0xD0, 0x80, 0xC0}));

    ASSERT_EQ(read->regions.size(), 3u);
    const EnvRegion& first = *read->regions[0];
    EXPECT_EQ(first.groups, u32{ENV_GROUP_HAZE | ENV_GROUP_CLOUDS});
    EXPECT_EQ(first.settings.blend.haze.rangeA, -300);
    EXPECT_EQ(first.settings.blend.haze.color, (EnvColor{1, 2, 3}));
    EXPECT_EQ(first.settings.clouds.texture, read->names[1]);
    EXPECT_EQ(first.outerSq, 160000);
    EXPECT_EQ(read->regions[1]->groups, 0u);
    EXPECT_EQ(read->regions[2]->center, (Coord2f{100, 100}));
    EXPECT_EQ(read->regions[2]->outerSq, 20000);
    EXPECT_TRUE(read->regions[2]->isOff);

    const StoredChunk old = MakeStored().Write(false);
    const auto without = EnvImport(old.data, old.names);
    ASSERT_TRUE(without);
    EXPECT_EQ(without->base.settings.blend.sky.hazeOffset, 0);
}

TEST(Environment, RefusesDamage) {
    const StoredChunk chunk = MakeStored().Write();
    for (std::size_t size = 0; size < chunk.data.size(); ++size)
        EXPECT_FALSE(EnvImport(std::span(chunk.data).first(size), chunk.names)) << size << " bytes";
    EXPECT_FALSE(EnvImport(chunk.data, {}));  // names that aren't there

    StoredEnvironment stored = MakeStored();
    stored.base.water.kind = 4;
    EXPECT_FALSE(EnvImport(stored.Write().data, chunk.names));
    stored = MakeStored();
    stored.tags[0].region = 3;
    EXPECT_FALSE(EnvImport(stored.Write().data, chunk.names));
    stored = MakeStored();
    stored.base.blend.water.amplitude = std::numeric_limits<f32>::infinity();
    EXPECT_FALSE(EnvImport(stored.Write().data, chunk.names));
}

TEST(Environment, RegionsFadeInFromTheirEdge) {
    const auto set = [](EnvRegion* region, f32 innerSq, std::vector<Coord2f> polygon) {
        region->center = {100, 0};
        region->innerSq = innerSq;
        region->outerSq = 400;
        region->polygon = std::move(polygon);
    };
    const std::vector<Coord2f> corners = {{0, 0}, {1000, 0}, {1000, 1000}, {0, 1000}};
    EnvRegion circle, sharp, square, sharpSquare;
    set(&circle, 100, {});
    set(&sharp, 400, {});
    set(&square, 10000, corners);
    set(&sharpSquare, 0, corners);
    const struct {
        const EnvRegion& region;
        Coord2f at;
        f32 weight;  // below 0: outside
    } cases[] = {{circle, {105, 0}, 1},         {circle, {100, 15}, 175.0f / 300},
                 {circle, {121, 0}, -1},        {sharp, {119, 0}, 1},
                 {sharp, {120, 0}, 1},          {sharp, {121, 0}, -1},
                 {square, {500, 500}, 1},       {square, {50, 500}, 0.25f},
                 {square, {-10, 500}, -1},      {sharpSquare, {5, 5}, 1},
                 {sharpSquare, {1005, 500}, -1}};
    for (const auto& row : cases) {
        f32 weight = -1;
        EXPECT_EQ(EnvRegionGetWeight(row.at, row.region, &weight), row.weight >= 0);
        EXPECT_FLOAT_EQ(weight, row.weight) << row.at.x << " " << row.at.y;
    }
}

// Three regions in a row: two that lie over each other, then one alone.
TEST(Environment, BlendsWhereRegionsMeet) {
    const CPictureDevice device({64, 64}, "Map");
    StoredEnvironment stored;
    stored.base.blend.haze = {{100, 100, 100}, 0, 1000, 0, 0};
    stored.base.blend.light.sunIntensity = 0.5f;
    stored.regions = {MakeRegion(ENV_GROUP_HAZE, {3000, 3000}, 0, 200),
                      MakeRegion(ENV_GROUP_HAZE, {3000, 3000}, 0, 200),
                      MakeRegion(ENV_GROUP_HAZE | ENV_GROUP_WATER, {9000, 3000}, 0, 200)};
    stored.regions[0].settings.blend.haze = {{200, 0, 0}, 0, 2000, 0, 0};
    stored.regions[1].settings.blend.haze = {{0, 200, 0}, 0, 4000, 0, 0};
    stored.regions[2].settings.blend.haze = {{200, 200, 0}, 0, 3000, 0, 0};
    stored.regions[2].settings.water.kind = 3;
    stored.tags = {{1, -1}, {2, 2}, {3, 1, true}};
    Environment environment = Load(stored);
    ASSERT_TRUE(environment);
    const auto look = [&](f32 x, f32 y) { EnvUpdate(*environment, nullptr, 0.1f, {x, y, -100}, {1, 0, 0}); };

    look(6000, 6000);
    EXPECT_EQ(EnvGetHazeColor(*environment), GrColorMake(100, 100, 100));
    EXPECT_EQ(EnvGetViewDistance(*environment), 1000);
    EXPECT_EQ(EnvGetWaterKind(*environment), 1u);
    look(9000, 3100);  // a weight of 3/4
    EXPECT_EQ(EnvGetHazeColor(*environment), GrColorMake(175, 175, 25));
    EXPECT_EQ(EnvGetViewDistance(*environment), 2500);
    EXPECT_EQ(EnvGetWaterKind(*environment), 3u);
    EXPECT_EQ(EnvGetLight(*environment).sunIntensity, 0.5f);
    look(3000, 3100);  // the second one is switched off
    EXPECT_EQ(EnvGetHazeColor(*environment), GrColorMake(175, 25, 25));
    environment->regions[1]->isOff = false;
    look(3000, 3100);  // both weigh 3/4, and leave nothing to the default
    EXPECT_EQ(EnvGetHazeColor(*environment), GrColorMake(100, 100, 0));
    EXPECT_EQ(EnvGetViewDistance(*environment), 3000);

    EnvSetHazeScale(0);
    look(6000, 6000);
    EXPECT_FLOAT_EQ(EnvGetViewDistance(*environment), 100);
    EnvSetHazeScale(2);
    look(6000, 6000);
    EXPECT_FLOAT_EQ(EnvGetViewDistance(*environment), 2500);
    EnvSetHazeScale(1);

    EnvFade(*environment, 1, 77, 1);  // no such look
    look(6000, 6000);
    EXPECT_EQ(EnvGetHazeColor(*environment), GrColorMake(100, 100, 100));
    EnvFade(*environment, 55, 2, 1);  // what isn't known is the default
    look(6000, 6000);
    EXPECT_EQ(EnvGetHazeColor(*environment), GrColorMake(200, 200, 0));
    EXPECT_EQ(EnvGetWaterKind(*environment), 3u);
}

TEST(Environment, ShowsTheTwoHeaviestSkies) {
    CEnvSelection selection;
    selection.Add(-1, 0.1f);
    EXPECT_TRUE(selection.Choose());
    EXPECT_FALSE(selection.Choose());
    selection.Add(4, 0.2f);
    selection.Add(2, 0.3f);
    selection.Add(4, 0.3f);
    EXPECT_TRUE(selection.Choose());
    ASSERT_EQ(selection.Get().size(), 2u);
    EXPECT_EQ(selection.Get()[0].region, 4);
    EXPECT_FLOAT_EQ(selection.Get()[0].weight, 0.625f);
    EXPECT_EQ(selection.Get()[1].region, 2);
    EXPECT_FALSE(selection.Choose());
    selection.Invalidate();
    EXPECT_TRUE(selection.Choose());
}

// Fireworks turn the default into night for a while. A look that is changed meanwhile shows afterwards.
TEST(Environment, FireworksEnd) {
    const CPictureDevice device({64, 64}, "Map");
    StoredEnvironment stored;
    stored.regions = {MakeRegion(ENV_GROUP_LIGHT, {}, 0, 10)};
    stored.regions[0].settings.blend.light.sunIntensity = 0.25f;
    stored.tags = {{1, -1}, {2, 0}};
    Environment environment = Load(stored);
    ASSERT_TRUE(environment);
    const f32 day = EnvGetDefaultLight(*environment).sunIntensity;
    const char16_t* const textures[4] = {u"A", u"B", u"C", u"D"};
    EnvFireworksBegin(*environment, textures, u"Night", nullptr, 0);
    EnvFireworksBegin(*environment, textures, u"Other", nullptr, 0);
    EXPECT_FLOAT_EQ(EnvGetDefaultLight(*environment).sunIntensity, 0.896094f);
    ModelList models;
    for (u32 frame = 0; frame < 200; ++frame) {
        EnvUpdate(*environment, nullptr, 0.05f, {6000, 6000, -100}, {1, 0, 0});
        models.Truncate(0);
        EnvRender(*environment, {6000, 6000, -100}, &models);
    }
    EXPECT_GE(models.Count(), 2u);
    EnvFireworksEnd(*environment);
    EXPECT_EQ(EnvGetDefaultLight(*environment).sunIntensity, day);
    EnvFireworksEnd(*environment);

    EnvFireworksBegin(*environment, textures, nullptr, nullptr, 1);
    EnvFade(*environment, 1, 2, 0);
    EXPECT_FLOAT_EQ(EnvGetDefaultLight(*environment).sunIntensity, 0.896094f);
    EnvFireworksEnd(*environment);
    EXPECT_EQ(EnvGetDefaultLight(*environment).sunIntensity, 0.25f);
}

TEST(Water, ReflectsInATextureThatFitsTheScreen) {
    EXPECT_EQ(WaterGetReflectionDims({1920, 1080}, true), (Coord2u{1024, 512}));
    EXPECT_EQ(WaterGetReflectionDims({1920, 1080}, false), (Coord2u{512, 256}));
    EXPECT_EQ(WaterGetReflectionDims({2000, 100}, true), (Coord2u{512, 64}));
    EXPECT_EQ(WaterGetReflectionDims({300, 900}, true), (Coord2u{256, 256}));
    EXPECT_EQ(WaterGetReflectionDims({0, 0}, false), (Coord2u{1, 1}));
}

TEST(Shore, IsBuiltFromTheSegmentsOfEachChunk) {
    ShrChain chain;
    chain.height = -10;
    chain.alpha = 0.5f;
    chain.frequency = 0.5f;
    chain.texture = u"Surf";
    chain.points = {{100, 100}, {1000, 100}, {4000, 100}, {5000, 100}};
    const StoredChunk chunk = StoreShore({&chain, 1});
    std::vector<ShrChain> read;
    ASSERT_TRUE(ShrReadChains(chunk.data, chunk.names, &read));
    ASSERT_EQ(read.size(), 1u);
    EXPECT_EQ(read[0].points, chain.points);
    EXPECT_EQ(read[0].texture, u"Surf");
    EXPECT_EQ(read[0].bounds, (Rect4f{100, 100, 5000, 100}));
    for (std::size_t size = 0; size < chunk.data.size(); ++size)
        EXPECT_FALSE(ShrReadChains(std::span(chunk.data).first(size), chunk.names, &read)) << size << " bytes";
    chain.alpha = 1.5f;
    EXPECT_FALSE(ShrReadChains(StoreShore({&chain, 1}).data, chunk.names, &read));
    EXPECT_FALSE(ShrReadChains(chunk.data, {}, &read));

    read[0].textureDims = {112, 112};
    std::vector<EnvVertex> vertices;
    std::vector<u16> indices;
    ASSERT_TRUE(ShrBuildStrip(read[0], {0, 0, 3072, 3072}, &vertices, &indices));
    ASSERT_EQ(vertices.size(), 6u);  // the third point ends what began in this chunk
    ASSERT_EQ(indices.size(), 12u);
    EXPECT_EQ(vertices[0].position, (Coord3f{100, 196, -5.5f}));  // the water lies to the left
    EXPECT_EQ(vertices[1].position, (Coord3f{100, 100, -11}));
    EXPECT_EQ(vertices[1].color, 0x00FFFFFFu);  // an open end
    EXPECT_EQ(vertices[3].color, 0x7FFFFFFFu);
    EXPECT_EQ(vertices[5].position.x, 4000);
    EXPECT_FLOAT_EQ(vertices[3].texture.x, 900.0f / 96);
    vertices.clear();
    EXPECT_FALSE(ShrBuildStrip(read[0], {0, 3072, 3072, 6144}, &vertices, &indices));

    read[0].points.clear();  // more than a strip has numbers for
    for (u32 i = 0; i < 40000; ++i)
        read[0].points.push_back({100 + 0.05f * static_cast<f32>(i), 100});
    indices.clear();
    ASSERT_TRUE(ShrBuildStrip(read[0], {0, 0, 3072, 3072}, &vertices, &indices));
    EXPECT_LT(*std::ranges::max_element(indices), vertices.size());
    EXPECT_LT(vertices.size(), 0xFFFFu);
}
