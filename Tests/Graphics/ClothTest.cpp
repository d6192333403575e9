/*
 * Simulates a small sheet of cloth and checks where its vertices end up: hanging, moved, kept out
 * of shapes, held by weights and with less detail. The fixture builds the sheet and a model that
 * carries its transform; a test places the model, runs steps of 1/60 s and reads the vertices back
 * through the same Fill that yields the drawn geometry. Gravity points along positive z, so down
 * is a larger z.
 */
#include <gtest/gtest.h>

#include <cmath>
#include <vector>

#include "Graphics/GrCloth.h"
#include "Graphics/GrFvf.h"
#include "Graphics/GrInternal.h"
#include "Graphics/GrMaterial.h"
#include "Graphics/GrModel.h"
#include "Graphics/GrTexture.h"
#include "Graphics/GrTransform.h"

namespace {

constexpr u32 SIDE = 6;  // vertices; a square is 10 wide

// A sheet that lies flat at first. The row at y = 0 is locked to transform 1 of the model.
class Cloth : public testing::Test {
protected:
    Cloth() {
        std::vector<Coord3f> vertices;
        std::vector<u16> indices, pairs;
        std::vector<f32> lengths;
        // Edge n has its two vertices at 2n and 2n + 1 of pairs and its rest length at n of
        // lengths.
        const auto join = [&](u32 a, u32 b, f32 length) {
            pairs.insert(pairs.end(), {static_cast<u16>(a), static_cast<u16>(b)});
            lengths.push_back(length);
        };
        // Vertex 0 gives the edges 0-1, 0-6 and the diagonal 0-7, which is 10 times the root of 2
        // long, and the triangles 0, 1, 6 and 1, 7, 6. The last column and the last row only get
        // the edges that run along them.
        for (u32 i = 0; i < SIDE * SIDE; ++i) {
            vertices.push_back({10.0f * (i % SIDE), 10.0f * (i / SIDE), 0});
            const bool isLast = i % SIDE == SIDE - 1, isBottom = i / SIDE == SIDE - 1;
            if (!isLast) join(i, i + 1, 10);
            if (!isBottom) join(i, i + SIDE, 10);
            if (isLast || isBottom) continue;
            join(i, i + SIDE + 1, 14.142f);
            for (u32 corner : {i, i + 1, i + SIDE, i + 1, i + SIDE + 1, i + SIDE})
                indices.push_back(static_cast<u16>(corner));
        }
        const u32 lockWords[SIDE] = {}, groupSize = 1, transform = 1;
        m_cloth = GrClothCreate(0, SIDE * SIDE, vertices.data(), static_cast<u32>(indices.size()), indices.data(), SIDE,
                                lockWords, 1, &groupSize, 1, &transform, 0);
        for (u32 list : {GR_CLOTH_EDGES_FULL, GR_CLOTH_EDGES_REDUCED})
            GrClothSetEdges(m_cloth, list, static_cast<u32>(lengths.size()), pairs.data(), lengths.data());
        const HGrTexture texture = GrBuildColorTexture(0xFFFFFFFF);
        const u32 op = 0;
        const HGrMaterial material = GrMaterialCreate(1, &texture, &op, nullptr, nullptr, nullptr, 0, 0);
        m_model = GrModelCreate(1, &m_cloth, &material);
        HandleClose(material);
        HandleClose(texture);
        // The locked row takes its place from this transform, so it is set before the first step.
        Place(0);
    }
    ~Cloth() override {
        HandleClose(m_model);
        HandleClose(m_cloth);
    }
    void Place(f32 x) {
        GrTransformLoadIdentity(GR_TRANSFORM_WORLD);
        GrTransformTranslate(GR_TRANSFORM_WORLD, {x, 0, 0});
        GrModelSetTransform(m_model, 1);
    }
    void Simulate(u32 steps) {
        for (u32 i = 0; i < steps; ++i)
            GrClothSimulate(m_cloth, 1 / 60.0f, 16, m_model, 0, {0, 0, 980 * 2}, 2);
    }
    // The vertices as they are drawn, in the space of the transform.
    std::vector<Coord3f> Positions() const {
        CGrDynBase* ptr = static_cast<CGrDynBase*>(GrGeometryFromHandle(m_cloth));
        std::vector<u8> bytes(ptr->GetVertexCount() * GrFvfGetStride(ptr->GetFvf()));
        std::vector<u16> indices(ptr->GetIndexCount());
        bool worldSpace;
        ptr->Fill(ptr->GetVertexCount(), bytes.data(), ptr->GetFvf(), ptr->GetIndexCount(), indices.data(),
                  GR_MATRIX_IDENTITY, GR_MATRIX_IDENTITY, &worldSpace, 0);
        // As these aren't in world space, Place doesn't show in them; a test that wants to see the
        // sheet move asks for the bounds of the model.
        EXPECT_FALSE(worldSpace);
        std::vector<Coord3f> positions(ptr->GetVertexCount());
        GrFvfConvert(positions.data(), GR_FVF_POSITION, bytes.data(), ptr->GetFvf(), ptr->GetVertexCount(), nullptr);
        return positions;
    }

    HGrCloth m_cloth;
    HGrModel m_model;
};

}  // namespace

TEST_F(Cloth, HangsFromWhereItIsLocked) {
    Simulate(600);
    const std::vector<Coord3f> hanging = Positions();
    for (u32 i = 0; i < SIDE; ++i) {
        EXPECT_EQ(hanging[i], (Coord3f{10.0f * i, 0, 0}));
        const Coord3f& bottom = hanging[SIDE * (SIDE - 1) + i];
        // Five edges of 10 lie between the locked row and the bottom one, which gives 50.
        EXPECT_NEAR(bottom.z, 50, 5);
        EXPECT_NEAR(bottom.y, 0, 10);
    }
    Coord3f minimum, maximum;
    Place(100);  // follows
    Simulate(300);
    GrModelsGetBounds({&m_model, 1}, &minimum, &maximum);
    EXPECT_NEAR(minimum.x, 100, 3);
    EXPECT_NEAR(maximum.x, 150, 3);
    Place(100000);  // is somewhere else
    Simulate(1);
    // After such a jump the sheet starts again from its flat shape instead of being dragged along:
    // the last vertex is back near y = 50, while it was near 0 when hanging.
    EXPECT_NEAR(Positions()[SIDE * SIDE - 1].y, 50, 1);
}

TEST_F(Cloth, StaysOutOfWhatItMeets) {
    GrClothAddConstraint(m_cloth, GR_CLOTH_KEEP_OUT_PLANE, 1, {0, 0, 20}, {0, 0, -1, 0});
    // The capsule runs along x from -50 to 150, past both sides of the sheet, so the distance from
    // its axis can be measured in y and z alone. Of its radius of 8, half a unit is left as
    // tolerance.
    GrClothAddConstraint(m_cloth, GR_CLOTH_KEEP_OUT_CAPSULE, 1, {-50, 20, 10}, {200, 0, 0, 8});
    Simulate(600);
    for (const Coord3f& vertex : Positions()) {
        EXPECT_LE(vertex.z, 20.01f);
        EXPECT_GE(std::hypot(vertex.y - 20, vertex.z - 10), 7.5f);
    }
}

TEST_F(Cloth, SoftLocksHoldIt) {
    // One weight for each of the 30 vertices below the locked row.
    const std::vector<f32> weights(SIDE * (SIDE - 1), 1);
    GrClothSetSoftLocks(m_cloth, static_cast<u32>(weights.size()), weights.data());
    Simulate(60);
    EXPECT_NEAR(Positions()[SIDE * SIDE - 1].z, 0, 1e-3f);
}

TEST_F(Cloth, IsSimplerFromAfar) {
    GrClothSetLowDetail(m_cloth, true);  // changes nothing yet
    Simulate(10);
    // The last row goes on like the two above it.
    std::vector<f32> weights;
    std::vector<u16> corners;
    for (u32 i = SIDE * (SIDE - 1); i < SIDE * SIDE; ++i) {
        // A vertex that isn't simulated is a weighted sum of three others. Vertex 30 is twice
        // vertex 24 less vertex 18: with a z of 40 and 30 there, it gets 50. The third weight is
        // 0, so its corner adds nothing.
        weights.insert(weights.end(), {2, -1, 0});
        corners.insert(corners.end(), {static_cast<u16>(i - SIDE), static_cast<u16>(i - 2 * SIDE), 0});
    }
    GrClothSetReducedLevel(m_cloth, SIDE * (SIDE - 1), 0, nullptr, weights.data(), corners.data());
    Simulate(60);
    const std::vector<Coord3f> positions = Positions();
    for (u32 i = SIDE * (SIDE - 1); i < SIDE * SIDE; ++i)
        EXPECT_NEAR(positions[i].z, 2 * positions[i - SIDE].z - positions[i - 2 * SIDE].z, 1e-2f);
}
