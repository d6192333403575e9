/*
 * Tests the layers of a map one by one, without a whole map around them. A test makes the bytes of
 * a layer, with the layer's own writing function or by hand with a chunk writer, loads them and
 * compares the result with what went in. Many then give the same bytes to ExpectNoPartLoads, which
 * tries them again with the end cut off. The mission is not among these, as a cut within its start
 * points is accepted. Loaders that return an object leave it to the caller, who ends it with the
 * layer's own destroy function.
 */
#include <gtest/gtest.h>

#include <cmath>

#include "Map/CollApi.h"
#include "Map/CubeMap.h"
#include "Map/Locations.h"
#include "Map/MapLight.h"
#include "Map/MapMission.h"
#include "Map/MapParams.h"
#include "Map/MapPath.h"
#include "Map/MapSound.h"
#include "Map/Occluders.h"
#include "Model/MdlApi.h"
#include "Pack/Map/StoredMap.h"

// Every proper beginning of a file is damaged.
template <class Load>
void ExpectNoPartLoads(const std::vector<u8>& data, Load load) {
    // Starts with no bytes at all and stops one short of the whole. The loader may return a bool
    // or a pointer; a pointer has to be null here, so there is nothing to destroy.
    for (std::size_t size = 0; size < data.size(); ++size)
        EXPECT_FALSE(load(std::span(data.data(), size))) << size << " bytes";
}

TEST(MapPath, KeepsNames) {
    // 259 characters are the most a name may have; the same name with 260 is refused further down.
    const MapNames names = {u"a", std::u16string(259, u'n'), u"\x105\x102"};
    TArray<u8> file;
    MapPathWrite(names, &file);
    // Reading adds to the list and does not clear it, so the name that is already there stays in
    // front.
    MapNames read = {u"first"};
    EXPECT_TRUE(MapPathRead(file.Span(), &read));
    EXPECT_EQ(read, (MapNames{u"first", names[0], names[1], names[2]}));
    read.clear();
    EXPECT_TRUE(MapPathRead(file.Span().first(5), &read));  // none
    EXPECT_TRUE(read.empty());

    // A valid name, b, stands before the one that is too long. As the list is still empty at the
    // end of the test, a refused file leaves none of its names behind, not even those read before
    // the damage.
    TArray<u8> long260;
    long260.Append(file.Span().first(5));
    CByteWriter writer(long260);
    writer.Write(u'b'), writer.Write(u'\0');
    for (u32 i = 0; i < 260; ++i)
        writer.Write(u'n');
    writer.Write(u'\0');
    EXPECT_FALSE(MapPathRead(long260.Span(), &read));
    file[0] ^= 1;
    EXPECT_FALSE(MapPathRead(file.Span(), &read));
    EXPECT_FALSE(MapPathRead(file.Span().first(4), &read));
    EXPECT_TRUE(read.empty());
}

TEST(MapParams, AreBoundToTheName) {
    const MapParams params = {{0, 0, 3072, 6144}, 0x02000001, {{1, 2, 3, 4}}};
    const std::vector<u8> data = StoreMapParams(params, u"Valley").data;
    MapParams read;
    // The case of the name makes no difference to the guid. Another name, as below, is no failure
    // either: the parameters load, but with a guid that is not the stored one.
    EXPECT_TRUE(MapParamsLoad(read, u"vALLEY", data));
    EXPECT_EQ(read.guid, params.guid);
    EXPECT_EQ(read.flags, params.flags);  // version 2 has the old lighting
    EXPECT_TRUE(MapParamsLoad(read, u"Hill", data));
    EXPECT_NE(read.guid, params.guid);
    ExpectNoPartLoads(data, [](std::span<const u8> part) {
        MapParams read;
        return MapParamsLoad(read, u"Valley", part);
    });
    MapParamsDefault(read, {6144, 3072});
    // Centred on zero, a height of 3072 would run from -1536 to 1536. The rect goes from 0 to 3072
    // instead, while the width of 6144 can be centred.
    EXPECT_EQ(read.rect, (Rect4f{-3072, 0, 3072, 3072}));
}

// Maps are read for the archive, too, while another one is shown.
TEST(MapParams, LeaveTheLightingAlone) {
    const std::vector<u8> data = StoreMapParams({{0, 0, 3072, 6144}, 0, {}}, u"Old").data;
    ModelSetLightingMode(1);
    MapParams read;
    EXPECT_TRUE(MapParamsLoad(read, u"Old", data));
    EXPECT_EQ(ModelGetLightingMode(), 1);
    // Loading left the mode at 1 although the flags that were read ask for the old lighting; this
    // separate step is what hands it to the models.
    MapParamsApplyLighting(read);
    EXPECT_EQ(ModelGetLightingMode(), 0);
}

TEST(MapMission, ReadsStartPointsAsFarAsTheyGo) {
    MapMission mission;
    mission.cameraPosition = {1, 2, 3};
    mission.starts[0] = {{10, -20, 3.1415927f, 7}, {30, 40, -3.1415927f, 8}};
    mission.starts[1] = {{50, 60, 0, 9}};
    mission.starts[2] = {{0.5f, 1.5f, 0, 0}};
    const std::vector<u8> data = StoreMapMission(mission).data;
    MapMission read;
    ASSERT_TRUE(MapMissionLoad(read, data));
    EXPECT_EQ(MapMissionGetStartPointCount(read, 0), 2u);
    const MapStartPoint& start = *MapMissionGetStartPoint(read, 0, 1);
    EXPECT_EQ((Coord2f{start.x, start.y}), (Coord2f{30, 40}));
    EXPECT_FLOAT_EQ(start.angle, -3.1415927f);
    EXPECT_EQ(start.value, 8u);
    EXPECT_EQ(MapMissionGetStartPoint(read, 2, 0)->y, 1.5f);
    EXPECT_FALSE(MapMissionGetStartPoint(read, 2, 1));

    MapMission cut;
    // The 20 bytes after the count hold the first point, which takes 16, and 4 of the second. The
    // load succeeds all the same, but the list comes out empty: the point that was whole is
    // dropped with the one that was cut.
    EXPECT_TRUE(MapMissionLoad(cut, std::span(data).first(29 + 2 + 20)));  // in the second start point
    EXPECT_EQ(MapMissionGetStartPointCount(cut, 0), 0u);
    EXPECT_FALSE(MapMissionLoad(cut, std::span(data).first(28)));
}

TEST(MapLight, BecomesALightOfTheRenderer) {
    // The negative intensity has to come back as it is. 29.765625 is 29 and 49/64, which a float
    // holds exactly, so it can be compared without a tolerance.
    const MapLight lights[] = {{{10, -20, -30}, {1, 2, 3}, -30, 40, 50}, {{}, {}, 29.765625f, 0, 0}};
    const std::vector<u8> data = StoreMapLights(lights).data;
    CMapLight* set = MapLightCreate();
    ASSERT_TRUE(MapLightLoad(*set, data));
    ASSERT_EQ(set->lights.size(), 2u);
    const MapLight& light = set->lights[0];
    EXPECT_EQ(light.position, lights[0].position);
    EXPECT_EQ(light.color.red, 1);
    EXPECT_EQ(light.color.blue, 3);
    EXPECT_EQ(light.intensity, -30);
    EXPECT_EQ(light.farRange, 50);
    EXPECT_EQ(set->lights[1].intensity, 29.765625f);
    EXPECT_TRUE(set->handles[1]);
    // These loads go into the set that is already filled. That it still has two lights afterwards
    // shows that a failed load does not touch the old ones.
    ExpectNoPartLoads(data, [&](std::span<const u8> part) { return MapLightLoad(*set, part); });
    EXPECT_EQ(set->lights.size(), 2u);
    MapLightDestroy(set);
}

TEST(Locations, AreExpanded) {
    CChunkWriter writer;
    writer.Write<u32>(0x090923F8).Write<u32>(0);
    // Each group is a list number, a count and that many points, and 255 ends the groups. List 0
    // comes twice, and its second group is added to the first. Angles are stored in 256 parts of a
    // full turn, so 128 becomes pi, and the stored value 65535 comes out as 65534.
    writer.Write<u8>(0).Write<u16>(1).Write(1.0f).Write(2.0f).Write<u8>(128).Write<u16>(65535);
    writer.Write<u8>(1).Write<u16>(0);
    writer.Write<u8>(0).Write<u16>(1).Write(3.0f).Write(4.0f).Write<u8>(0).Write<u16>(1);
    writer.Write<u8>(255);
    const std::vector<u8> stored = writer.Take().data;
    TArray<u8> bloated;
    ASSERT_TRUE(LocBloat(stored, &bloated));
    CLocations* locations = LocLoad(bloated.Span());
    ASSERT_TRUE(locations);
    ASSERT_EQ(locations->lists[0].size(), 2u);
    EXPECT_TRUE(locations->lists[1].empty());
    EXPECT_FLOAT_EQ(locations->lists[0][0].angle, 3.1415927f);
    EXPECT_FLOAT_EQ(locations->lists[0][0].value, 65534);
    EXPECT_EQ(locations->lists[0][1].x, 3);
    LocDestroy(locations);

    ExpectNoPartLoads(stored, [](std::span<const u8> part) {
        TArray<u8> out;
        return LocBloat(part, &out);
    });
    ExpectNoPartLoads({bloated.begin(), bloated.end()}, [](std::span<const u8> part) { return LocLoad(part); });
}

TEST(Collision, ExportsOutlinesWithTheirSpecialEdges) {
    CChunkWriter writer;
    // After the first number and a zero byte come the number of outlines, 2, and that of all
    // points together, 6. Each outline then has its own count and, for each point, x, y and a byte
    // that marks the edge starting there: 1 for special A, 2 for special B. The first outline
    // marks its point 0, the second its point 2.
    writer.Write<u32>(0xFA9A8550).Write<u8>(0).Write<u16>(2).Write<u16>(6);
    for (i32 shape = 0; shape < 2; ++shape) {
        writer.Write<u8>(3);
        for (i32 i = 0; i < 3; ++i)
            writer.Write(10 * shape + i).Write(i * i).Write<u8>(shape ? 2 * (i == 2) : i == 0);
    }
    const std::vector<u8> data = writer.Take().data;
    CCollision* collision = CollLoad(data);
    ASSERT_TRUE(collision);
    std::vector<CollVertex> vertices;
    std::vector<Coord2f> edgePoints;
    CollExport(nullptr, &vertices, &edgePoints);
    EXPECT_TRUE(vertices.empty());
    CollExport(collision, &vertices, &edgePoints);
    CollDestroy(collision);
    ASSERT_EQ(vertices.size(), 6u);
    EXPECT_EQ(vertices[0].flags, COLL_VERTEX_SPECIAL_A);
    EXPECT_EQ(vertices[0].id, 0x8000);
    EXPECT_EQ(vertices[2].flags, COLL_VERTEX_LAST);
    EXPECT_EQ(vertices[5].flags, COLL_VERTEX_LAST | COLL_VERTEX_SPECIAL_B);
    // The low bits of the id number the outline, so the second one has 0x8001.
    EXPECT_EQ(vertices[5].id, 0x8001);
    EXPECT_EQ(edgePoints, (std::vector<Coord2f>{{0, 0}, {1, 1}, {12, 4}, {10, 0}}));  // the last one closes its outline

    ExpectNoPartLoads(data, [](std::span<const u8> part) { return CollLoad(part); });
    std::vector<u8> tooMany = data;
    // The 4 + 1 + 2 + 2 bytes before it make this the count of the first outline. 7 is more than
    // the 6 points promised for both together.
    tooMany[9] = 7;  // points of the first outline
    EXPECT_FALSE(CollLoad(tooMany));
}

TEST(Occluders, AreFoundNearby) {
    CChunkWriter writer;
    writer.Write<u32>(0x46554342).Write<u32>(1).Write<u8>(0).Write<u16>(3);
    for (u8 points : {4, 3, 4}) {
        writer.Write(points).Write<u32>(points);
        for (u8 i = 0; i < points; ++i)
            writer.Write(Coord3f{f32(i), 20001, 0});
    }
    writer.Write<u8>(255);
    const std::vector<u8> data = writer.Take().data;
    COccluders* occluders = OccludersDataImport(data);
    ASSERT_TRUE(occluders);
    TArray<Coord3f> points;
    // All points lie at y 20001. From y 0 nothing is found, from y 1, which is 20000 away, both
    // shapes with four points are, and they give the 8 points that are counted below.
    EXPECT_EQ(OccludersQuery(*occluders, {1.5f, 0, 0}, &points), 0u);
    EXPECT_EQ(OccludersQuery(*occluders, {1.5f, 1, 0}, &points), 2u);  // a triangle is none
    EXPECT_EQ(points.Count(), 8u);
    OccludersDestroy(occluders);
    ExpectNoPartLoads(data, [](std::span<const u8> part) { return OccludersDataImport(part); });
}

TEST(CubeMap, AnswersTheNearestSample) {
    CChunkWriter writer;
    writer.Write<u32>(0x45425543).Write<u32>(2).Write<u8>(0).Write<u16>(2);
    // The sample at x 0 gets the number 1 and the one at x 100 the number 0. The 3 in front is the
    // length of the picture that follows last.
    for (u32 i = 0; i < 2; ++i)
        writer.Write<u32>(3).Write(Coord3f{f32(100 * i), 0, 0}).Write(1 - i).WriteBytes({{1, 2, 3}});
    writer.Write<u8>(255);
    const std::vector<u8> data = writer.Take().data;
    CCubeMaps* cubeMaps = CubeMapDataImport(data);  // with white ones in place of the damaged pictures
    ASSERT_TRUE(cubeMaps);
    EXPECT_EQ(CubeMapGetTexture(*cubeMaps, {40, 0, 0}), cubeMaps->samples[0].texture);
    // Both samples are equally far from here; the earlier one wins.
    EXPECT_EQ(CubeMapGetTexture(*cubeMaps, {50, 9, 0}), cubeMaps->samples[0].texture);
    EXPECT_EQ(CubeMapGetTexture(*cubeMaps, {60, 0, 0}), cubeMaps->samples[1].texture);
    // The number 0 finds nothing, although the second sample was stored with it.
    EXPECT_FALSE(CubeMapGetGlobal(cubeMaps, 0));
    const HGrTextureCube global = CubeMapGetGlobal(cubeMaps, 1);
    EXPECT_TRUE(global);
    // The handle belongs to the caller and is closed apart from the cube maps.
    HandleClose(global);
    CubeMapDestroy(cubeMaps);

    cubeMaps = CubeMapCreate();
    // Even without samples there is a texture to draw with, but no global one.
    EXPECT_TRUE(CubeMapGetTexture(*cubeMaps, {}));
    EXPECT_FALSE(CubeMapGetGlobal(cubeMaps, 1));
    CubeMapDestroy(cubeMaps);
    ExpectNoPartLoads(data, [](std::span<const u8> part) { return CubeMapDataImport(part); });
}

// Holds a sound layer with two emitters that count, at x 0 and x 50, and two that must be ignored.
// The second has no sound for layer B, so only the first is heard there. The stored chunk is kept
// beside the loaded sound because its names are needed again to import parts of it.
class MapSound : public testing::Test {
protected:
    MapSound() {
        const StoredEmitter emitters[] = {
            {u"Mill", u"Mill", {0, 0}, 100, 200, 300},
            {u"Mill", nullptr, {50, 0}, 100, 200, 300},
            {u"Mill", u"Mill", {0, 0}, 100, 90, 300},     // no such circles
            {u"Mill", u"Mill", {NAN, 0}, 100, 200, 300},  // nowhere
        };
        m_chunk = StoreMapSounds(u"Birds", u"Wind", emitters);
        m_sound = MapSoundDataImport(m_chunk.data, m_chunk.names);
    }
    ~MapSound() { MapSoundDestroy(m_sound); }

    // The share of a sound in a layer.
    static f32 Weight(const CMapSoundMixer& layer, const char16_t* name) {
        // Several entries may have the same name, so their weights are added. A name that is not
        // there gives 0, just like a silent one.
        f32 weight = 0;
        for (const CMapSoundMixer::Entry& entry : layer.Entries())
            if (std::u16string_view(entry.name) == name) weight += entry.weight;
        return weight;
    }

    StoredChunk m_chunk;
    CMapSound* m_sound;
};

TEST_F(MapSound, BlendsWhatIsNear) {
    struct Case {
        f32 x;
        f32 millA, birdsA;
        f32 millB, windB;
    } cases[] = {
        {0, 2, 0, 1, 0},
        {-200, 0.96875f, 0.03125f, 0, 0},
        {-250, 0.34375f, 0.65625f, 0, 0.45f},
        {1000, 0, 1, 0, 1},
    };
    for (const Case& c : cases) {
        MapSoundUpdate(*m_sound, {c.x, 0, 0});
        EXPECT_NEAR(Weight(m_sound->layerA, u"Mill"), c.millA, 1e-3f) << c.x;
        EXPECT_NEAR(Weight(m_sound->layerA, u"Birds"), c.birdsA, 1e-3f) << c.x;
        EXPECT_NEAR(Weight(m_sound->layerB, u"Mill"), c.millB, 1e-3f) << c.x;
        EXPECT_NEAR(Weight(m_sound->layerB, u"Wind"), c.windB, 1e-3f) << c.x;
    }
    MapSoundEnable(*m_sound, false, true);
    MapSoundUpdate(*m_sound, {});
    EXPECT_TRUE(m_sound->layerB.Entries().empty());
    EXPECT_EQ(m_sound->layerA.Entries().size(), 2u);
}

TEST_F(MapSound, RefusesDamagedData) {
    ExpectNoPartLoads(m_chunk.data, [&](std::span<const u8> part) { return MapSoundDataImport(part, m_chunk.names); });
    // The chunk is whole, but its emitters use Mill, which this list lacks.
    EXPECT_FALSE(MapSoundDataImport(m_chunk.data, {u"Birds", u"Wind"}));  // a name that isn't there
}
