#include "Graphics/Recorder.h"
#include "Model/ModelFiles.h"

namespace {

class Queries : public testing::Test {
protected:
    CRecorder m_device;  // that draws nothing
    CModelFiles m_files;
};

// The ground below a model: two triangles, 20 high over a square of 100.
StoredCollision MakePlateau() {
    return {{0, 1, 2, 2, 1, 3}, {{-50, -50, -20}, {50, -50, -20}, {-50, 50, -20}, {50, 50, -20}}};
}

}  // namespace

TEST_F(Queries, CollisionLayersStandWhereTheModelStands) {
    StoredModel model = MakePost();
    StoredCollision high = MakePlateau();
    for (Coord3f& position : high.positions)
        position.z = -80;
    model.collisions = {MakePlateau(), high};
    const ModelHolder rock(ModelCreateBasic(m_files.Write(7, model).c_str(), {}));
    ModelSetPositionOnly(rock, {1000, 0, 100});
    ModelSetScale(rock, 2);

    f32 height = 5;
    EXPECT_TRUE(ModelGetHeight(rock, {1090, 0, 0}, 1, 0, &height));
    EXPECT_NEAR(height, 60, 0.1f);
    EXPECT_TRUE(ModelGetHeight(rock, {1000, 0, 0}, 2, 0, &height));
    EXPECT_NEAR(height, -60, 0.1f);
    height = 5;
    EXPECT_FALSE(ModelGetHeight(rock, {1110, 0, 0}, 1, 0, &height));
    EXPECT_FALSE(ModelGetHeight(rock, {1000, 0, 0}, 3, 0, &height));  // there is no such layer
    EXPECT_EQ(height, 5);

    f32 distance = 1000;
    u32 layer = 7;
    EXPECT_TRUE(ModelIntersectRay(rock, {1000, 0, -200}, {0, 0, 1}, 0, &distance, &layer));
    EXPECT_EQ(layer, 1);  // the first that is hit
    EXPECT_NEAR(distance, 260, 0.1f);
    distance = 100;
    EXPECT_FALSE(ModelIntersectRay(rock, {1000, 0, -200}, {0, 0, 1}, 0, &distance, &layer));
    EXPECT_EQ(layer, 0);

    HGrGeoset geoset;
    u32 checksum = 0;
    bool hasChanged = false;
    const auto poll = [&](f32 x) {
        ModelGetCollisionGeoset(rock, {x, 0, 0}, 1, 10, &geoset, &checksum, &hasChanged);
        return hasChanged;
    };
    EXPECT_TRUE(poll(1000));
    EXPECT_TRUE(geoset);
    EXPECT_FALSE(poll(1000));
    EXPECT_TRUE(poll(5000));
    EXPECT_FALSE(geoset);
    EXPECT_EQ(checksum, 0);
    EXPECT_TRUE(poll(5000));  // nothing is always new
}

TEST_F(Queries, TheCollisionStreamIsReadWithoutAnInstance) {
    StoredModel model = MakePost();
    model.geometryClassFlags = 0x40;
    model.skeletonClassFlags = 0x10;
    const HFile file = ModelOpenCollisionData(m_files.Write(7, model).c_str());  // which expands it
    ASSERT_TRUE(file);
    u32 linkFlags = 1, classFlags = 1;
    TArray<MdlFilePathPoint> points;
    TArray<MdlFileExtents> extents;
    ModelReadFileInfo(file, &linkFlags, &classFlags, &points, &extents);
    EXPECT_EQ(linkFlags, 0x10);
    EXPECT_EQ(classFlags, 0x40);
    ASSERT_EQ(extents.Count(), 1);
    EXPECT_EQ(f32{extents[0].top}, 100);
    TArray<u32> flags, counts;
    TArray<Coord4f> planes;
    ModelReadPlanes(file, &flags, &counts, &planes);
    EXPECT_TRUE(planes.IsEmpty());
    HandleClose(file);
    EXPECT_FALSE(ModelOpenCollisionData(m_files.Name(8).c_str()));
}

TEST_F(Queries, GroundCoverTakesOnlySimpleModels) {
    StoredModel grass = MakePost(), stone = MakePost(), house = MakePost();
    for (StoredModel* model : {&grass, &stone, &house}) {
        model->materials = {{.flags = 1, .layers = {{.texture = 0, .texFlags = 0x20, .texOp = 4}}}};
        model->texturePaths = {m_files.Name(5)};
    }
    grass.meshes.resize(1);
    stone.meshes.resize(1);
    const std::u16string names[] = {m_files.Write(10, grass), m_files.Write(11, house), m_files.Name(12),
                                    m_files.Write(13, stone)};
    const char16_t* const pointers[] = {names[0].c_str(), names[1].c_str(), names[2].c_str(), names[3].c_str()};
    HGrGeoset geosets[4];
    HGrTexture textures[4];
    u32 textureCount = 0, indices[4] = {}, flags[4] = {};
    ModelGetClusterInfo(pointers, geosets, &textureCount, indices, textures, flags);
    EXPECT_EQ(textureCount, 1);
    for (u32 i = 0; i < 4; ++i) {
        EXPECT_EQ(static_cast<bool>(geosets[i]), i == 0 || i == 3);
        EXPECT_EQ(static_cast<bool>(textures[i]), i == 0);
        EXPECT_EQ(indices[i], 0);
        EXPECT_EQ(flags[i], geosets[i] ? MODEL_CLUSTER_TEXCOORDS : 0u);
        HandleCloseSafe(geosets[i]);
        HandleCloseSafe(textures[i]);
    }
    EXPECT_FALSE(ModelDataIsCached(MODEL_DATA_GEOMETRY, pointers[0]));
}
