
#include <cmath>

#include "Base/Math.h"
#include "Model/ModelScene.h"

namespace {

constexpr u32 SKELETON = 10, LEG = 11, ARM = 12, STRANGER = 13;
constexpr u32 SIGNATURE = 77;
constexpr u32 RINGS = 4, SIDES = 12;

// A tube of its own texture, from `bottom` to `top`. Vertices at both ends can be joined to those of other parts.
StoredModel MakeTube(f32 bottom, f32 top, u8 transform) {
    constexpr f32 radius = 20;
    StoredModel tube;
    tube.modelSignature = SIGNATURE;
    tube.isPart = true;
    tube.texturePaths = {CModelFiles::Name(1)};
    tube.materials.push_back({.layers = {{.texFlags = 0x2 | 0x8}}});
    StoredMesh& mesh = tube.meshes.emplace_back();
    mesh.texCoords.resize(1);
    mesh.isReduced = false;
    for (u32 ring = 0; ring <= RINGS; ++ring)
        for (u32 side = 0; side <= SIDES; ++side) {
            const f32 turn = 2 * MATH_PI * static_cast<f32>(side) / SIDES;
            const f32 part = static_cast<f32>(ring) / RINGS;
            const u32 vertex = static_cast<u32>(mesh.positions.size());
            const f32 height = bottom + (top - bottom) * part;
            mesh.positions.push_back({radius * std::cos(turn), radius * std::sin(turn), -height});
            mesh.normals.push_back({std::cos(turn), std::sin(turn), 0});
            mesh.texCoords[0].push_back({static_cast<f32>(side) / SIDES, height / 50});
            if (!ring || ring == RINGS)
                mesh.lockedVertices.push_back({vertex, {static_cast<u32>(height), side % SIDES}});
            if (ring == RINGS || side == SIDES) continue;
            for (const u32 corner :
                 {vertex, vertex + SIDES + 1, vertex + 1, vertex + 1, vertex + SIDES + 1, vertex + SIDES + 2})
                mesh.indices.push_back(static_cast<u16>(corner));
        }
    mesh.groups = {{static_cast<u32>(mesh.positions.size()), {transform}}};
    return tube;
}

// A root without anything, the lower bone, one that nothing moves by, and the upper one, which bends.
StoredModel MakeSkeleton() {
    StoredModel skeleton = MakePost();
    skeleton.modelSignature = SIGNATURE;
    skeleton.isComposited = true;
    StoredBone upper = skeleton.bones[1];
    upper.parent = 1;
    skeleton.bones = {{}, {.parent = 0}, {.parent = 1}, upper};
    skeleton.actionPoints[0].transform = 3;
    return skeleton;
}

class ModelCombining : public testing::Test {
protected:
    ModelCombining() {
        m_scene.WriteTexture(1, [](u32 x, u32 y) { return (x / 8 + y / 8) % 2 ? 0xFFE0D0B0 : 0xFF607090; });
        CModelFiles::Write(SKELETON, MakeSkeleton());
        CModelFiles::Write(LEG, MakeTube(0, 50, 1));
        CModelFiles::Write(ARM, MakeTube(50, 100, 3));
        StoredModel stranger = MakeTube(0, 50, 1);
        stranger.modelSignature = SIGNATURE + 1;
        CModelFiles::Write(STRANGER, stranger);
    }
    HModel Add(const Coord3f& position) {
        return m_scene.m_models.emplace_back(ModelCreateFromSkeleton(CModelFiles::Name(SKELETON).c_str(), position, 0));
    }

    CModelScene m_scene;
};

}  // namespace

TEST_F(ModelCombining, DrawsPartsAsOneMesh) {
    const HModel straight = Add({0, 60, 0}), bent = Add({0, -40, 0});
    const u32 parts[] = {LEG, STRANGER, ARM};
    for (const HModel model : {straight, bent}) {
        u32 results[] = {7, 7, 7};
        ModelSetGeometryFileIds(model, parts, results);
        EXPECT_EQ(results[1], 0u);
        ASSERT_TRUE(ModelIsLoaded(model));
    }
    const CModel& model = *ModelFromHandle(bent);
    ASSERT_EQ(model.m_geom->m_meshes.size(), 1u);
    const MdlMesh& mesh = model.m_geom->m_meshes[0];
    EXPECT_EQ(mesh.indexCounts[0], 2 * RINGS * SIDES * 6);
    EXPECT_EQ(mesh.vertexCount, (2 * RINGS + 1) * (SIDES + 1));  // those in the middle are joined
    EXPECT_EQ(mesh.groupSizes, (std::vector<u32>{1, 1, 2}));
    EXPECT_EQ(model.m_geom->m_texPaths.size(), 1u);
    EXPECT_EQ(model.m_skel->m_geoAnims.size(), 3u);  // without the bone that nothing moves by
    ASSERT_EQ(model.m_skel->m_actionPoints.size(), 1u);
    EXPECT_EQ(u32{model.m_skel->m_actionPoints[0].transform}, 2u);

    ModelPlaySequence(bent, POST_BEND, MODEL_PLAY_NO_BLEND | MODEL_PLAY_ONCE);
    m_scene.LookFrom({500, 100, -160}, {0, 0, -50}, 0.35f);
    m_scene.Draw(0.25f);
    EXPECT_TRUE(m_scene.m_device.LooksLike("Combined"));
}

TEST_F(ModelCombining, AgainGivesTheSame) {
    const HModel model = Add({});
    const u32 parts[] = {LEG, ARM};
    ModelSetGeometryFileIds(model, parts);
    const std::vector<u8> vertices = ModelFromHandle(model)->m_geom->m_meshes[0].vertices;
    ModelSetGeometryFileIds(model, {parts, 1});
    EXPECT_LT(ModelFromHandle(model)->m_geom->m_meshes[0].vertices.size(), vertices.size());
    ModelSetGeometryFileIds(model, parts);
    EXPECT_EQ(ModelFromHandle(model)->m_geom->m_meshes[0].vertices, vertices);
}
