#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <vector>

#include "Graphics/EffectInternal.h"
#include "Graphics/GrCloud.h"
#include "Graphics/GrGeoset.h"
#include "Graphics/GrLightning.h"
#include "Graphics/GrMaterial.h"
#include "Graphics/GrModel.h"
#include "Graphics/GrStreak.h"
#include "Graphics/GrTexture.h"
#include "Graphics/GrTransform.h"

// Clouds, lightning and streaks are looked at through the triangles that they write for a draw.

namespace {

struct Drawing {
    std::vector<EffectVertex> vertices;
    std::vector<u16> indices;
    bool worldSpace;

    std::vector<Coord3f> Centers(u32 corners) const {  // of shapes with so many vertices
        std::vector<Coord3f> centers;
        for (u32 i = 0; i < vertices.size(); ++i) {
            if (i % corners == 0) centers.emplace_back();
            centers.back() += vertices[i].position * (1.0f / corners);
        }
        return centers;
    }
};

Drawing Draw(HGrGeoset effect, u32 drawFlags = 0, const GrMatrix& world = GR_MATRIX_IDENTITY,
             const GrMatrix& view = GR_MATRIX_IDENTITY) {
    CGrDynBase* ptr = static_cast<CGrDynBase*>(GrGeometryFromHandle(effect));
    Drawing drawing;
    drawing.vertices.resize(ptr->GetVertexCount());
    drawing.indices.resize(ptr->GetIndexCount());
    ptr->Fill(ptr->GetVertexCount(), drawing.vertices.data(), ptr->GetFvf(), ptr->GetIndexCount(),
              drawing.indices.data(), world, view, &drawing.worldSpace, drawFlags);
    return drawing;
}

GrBounds Bounds(HGrGeoset effect) {
    return GrGeometryFromHandle(effect)->GetGroups()[0].bounds;
}

void ExpectNear(const Coord3f& a, const Coord3f& b, f32 tolerance = 1e-4f) {
    EXPECT_NEAR(a.x, b.x, tolerance);
    EXPECT_NEAR(a.y, b.y, tolerance);
    EXPECT_NEAR(a.z, b.z, tolerance);
}

constexpr GrRange NONE = {0, 0}, ONE = {1, 1};

// One emitter at the current world transform, with particles that all leave it alike.
HGrCloud MakeCloud(const Coord3f& velocity, f32 period, const GrRange& lifetime, u32 flags = 0, f32 scale = 1) {
    const HGrCloud cloud = GrCloudCreate(0, scale, {}, {}, 0, lifetime, 0, {}, flags);
    GrCloudAddEmitter(cloud, GR_CLOUD_SHAPE_SPHERE, period, NONE, velocity, NONE, NONE, NONE, ONE);
    GrCloudSetEmitterTransform(cloud, 0);
    return cloud;
}
bool Update(HGrCloud cloud, f32 seconds, bool enabled = true) {
    return GrCloudUpdate(cloud, seconds, nullptr, {&enabled, 1});
}

}  // namespace

// ---- Clouds ----

TEST(Cloud, ParticlesAreBornOnTheWay) {
    GrTransformLoadIdentity(GR_TRANSFORM_WORLD);
    const HGrCloud cloud = MakeCloud({0, 0, 100}, 0.1f, {2, 2}, GR_CLOUD_QUAD_GEOMETRY);
    EXPECT_FALSE(Update(cloud, 0));
    GrTransformTranslate(GR_TRANSFORM_WORLD, {7, 0, 0});
    GrCloudSetEmitterTransform(cloud, 0);
    EXPECT_TRUE(Update(cloud, 0.35f));
    // From rest at 0 to 7, where it arrives at full speed.
    const std::vector<Coord3f> centers = Draw(cloud).Centers(4);
    ASSERT_EQ(centers.size(), 4u);
    for (u32 i = 0; i < 4; ++i) {
        const f32 s = i * 2 / 7.0f;
        ExpectNear(centers[i], {7 * (2 * s * s - s * s * s), 0, 35 - 10.0f * i});
    }
    const GrBounds bounds = Bounds(cloud);
    ExpectNear(bounds.minimum, {-1.5f, -1.5f, 5 - 1.5f});
    ExpectNear(bounds.maximum, {centers[3].x + 1.5f, 1.5f, 36.5f});

    Update(cloud, 10);  // those that would be dead by now aren't born
    EXPECT_NEAR(Draw(cloud).Centers(4).size(), 20, 1);
    EXPECT_NEAR(GrCloudStop(cloud), 2, 0.1f);
    EXPECT_TRUE(Update(cloud, 1));
    EXPECT_NEAR(Draw(cloud).Centers(4).size(), 10, 1);
    EXPECT_FALSE(Update(cloud, 1.1f));
    EXPECT_TRUE(Bounds(cloud).IsEmpty());
    EXPECT_EQ(GrCloudStop(cloud), 0);
    HandleClose(cloud);
}

TEST(Cloud, ParticlesInheritTheSameVelocityAtAnyFrameRate) {
    constexpr f32 SPEED = 10;
    for (const f32 seconds : {0.25f, 0.1f, 0.01f}) {
        GrTransformLoadIdentity(GR_TRANSFORM_WORLD);
        const HGrCloud cloud = GrCloudCreate(0, 1, {}, {}, 0, {0.5f, 0.5f}, 0, {}, 0);
        GrCloudAddEmitter(cloud, GR_CLOUD_SHAPE_SPHERE, 0.1f, NONE, {}, ONE, NONE, NONE, ONE);
        for (f32 time = 0; time < 2; time += seconds) {
            Update(cloud, seconds, time < 0.3f || time > 1);  // with a rest, during which it moves on
            GrTransformTranslate(GR_TRANSFORM_WORLD, {SPEED * seconds, 0, 0});
            GrCloudSetEmitterTransform(cloud, 0);
        }
        Update(cloud, seconds);
        const std::vector<Coord3f> centers = Draw(cloud).Centers(3);
        EXPECT_GE(centers.size(), 4u);
        for (const Coord3f& center : centers)  // they fly beside the emitter
            EXPECT_NEAR(center.x, GrTransformGetCurrent(GR_TRANSFORM_WORLD)->m[0][3], 0.01f) << seconds;
        HandleClose(cloud);
    }
}

TEST(Cloud, ParticlesMeetObstacles) {
    GrTransformLoadIdentity(GR_TRANSFORM_WORLD);
    GrTransformTranslate(GR_TRANSFORM_WORLD, {0, 0, 1});
    const Coord4f ground = {0, 0, 1, 0};
    const f32 coefficient = 0.5f;
    struct {
        u32 type;
        f32 z;  // a second after the particle has started downwards with 10
    } const cases[] = {{GR_CLOUD_OBSTACLE_REFLECT, 4.5f}, {GR_CLOUD_OBSTACLE_DAMP, -4.5f}, {GR_CLOUD_OBSTACLE_STOP, 0}};
    for (const auto& c : cases) {
        const HGrCloud cloud = MakeCloud({0, 0, -10}, 1, {10, 10});
        GrCloudSetObstacles(cloud, 1, &ground, &c.type, &coefficient);
        Update(cloud, 0.01f);
        Update(cloud, 0.99f);
        EXPECT_NEAR(Draw(cloud).Centers(3).at(0).z, c.z, 1e-3f) << c.type;
        HandleClose(cloud);
    }
    const u32 kill = GR_CLOUD_OBSTACLE_KILL;
    const HGrCloud cloud = MakeCloud({0, 0, -10}, 100, {10, 10});
    Update(cloud, 1);  // behind the plane
    GrCloudSetObstacles(cloud, 1, &ground, &kill, &coefficient);
    EXPECT_TRUE(Update(cloud, 1));
    HandleClose(cloud);
    const HGrCloud other = MakeCloud({0, 0, -10}, 100, {10, 10});
    GrCloudSetObstacles(other, 1, &ground, &kill, &coefficient);
    EXPECT_FALSE(Update(other, 1));
    HandleClose(other);
}

TEST(Cloud, ParticlesAreBornWithinTheShape) {
    const Coord3f triangle[] = {{100, 0, 0}, {0, 0, -1}, {200, 0, 0}, {0, 0, -1}, {300, 0, 0}, {0, 0, -1}};
    const HGrGeoset geoset = GrGeosetCreate(3, GR_FVF_POSITION | GR_FVF_NORMAL, triangle, 0, nullptr);
    const HGrTexture texture = GrBuildColorTexture(0xFFFFFFFF);
    const u32 op = 0;
    const HGrMaterial material = GrMaterialCreate(1, &texture, &op, nullptr, nullptr, nullptr, 0, 0);
    const HGrModel model = GrModelCreate(1, &geoset, &material);
    GrTransformLoadIdentity(GR_TRANSFORM_WORLD);
    GrTransformTranslate(GR_TRANSFORM_WORLD, {0, 50, 0});
    GrModelSetTransform(model, 0);

    struct {
        u32 shape;
        GrRange size;
        bool (*isInside)(const Coord3f& p);
    } const cases[] = {
        {GR_CLOUD_SHAPE_RING,
         {2, 3},
         [](const Coord3f& p) {
             const f32 radius = std::hypot(p.x, p.y);
             return radius > 1.99f && radius < 3.01f && p.z == 0;
         }},
        {GR_CLOUD_SHAPE_LINE, {2, 3}, [](const Coord3f& p) { return p.x >= 2 && p.x <= 3 && !p.y && !p.z; }},
        {GR_CLOUD_SHAPE_RECT, {2, 3}, [](const Coord3f& p) { return std::fabs(p.x) <= 3 && std::fabs(p.y) <= 2; }},
        {GR_CLOUD_SHAPE_SPHERE, {0, 3}, [](const Coord3f& p) { return MathDot(p, p) <= 9.01f; }},
        {GR_CLOUD_SHAPE_MODEL,
         {0, 3},
         [](const Coord3f& p) {
             const f32 x = p.x - 100 * std::round(p.x / 100);
             return p.x > 90 && p.z <= 0 && std::hypot(x, p.y - 50, p.z) <= 3.01f;
         }},
    };
    GrTransformLoadIdentity(GR_TRANSFORM_WORLD);
    for (const auto& c : cases) {
        const HGrCloud cloud = GrCloudCreate(0, 1, {}, {}, 0, {10, 10}, 0, {}, GR_CLOUD_QUAD_GEOMETRY);
        GrCloudAddEmitter(cloud, c.shape, 0.01f, c.size, {}, NONE, NONE, NONE, ONE);
        const u32 submodel = 0;
        GrCloudSetEmitterModel(cloud, 0, model, 1, &submodel);
        Update(cloud, 1);
        const std::vector<Coord3f> centers = Draw(cloud).Centers(4);
        EXPECT_GE(centers.size(), 100u);
        for (const Coord3f& center : centers)
            EXPECT_TRUE(c.isInside(center)) << c.shape << ": " << center.x << ' ' << center.y << ' ' << center.z;
        HandleClose(cloud);
    }
    HandleClose(model);
    HandleClose(material);
    HandleClose(texture);
    HandleClose(geoset);
}

TEST(Cloud, LooksFollowTheAge) {
    GrTransformLoadIdentity(GR_TRANSFORM_WORLD);
    const HGrCloud cloud = MakeCloud({}, 100, {1, 1}, GR_CLOUD_FLAT_QUADS, 2);
    Update(cloud, 0.25f);
    EXPECT_EQ(Draw(cloud).indices, (std::vector<u16>{0, 1, 3, 3, 1, 2}));
    const f32 times[] = {0, 1}, scales[] = {0, 4};
    const GrColor colors[] = {0xFF000000, 0x00FFFFFF};
    GrCloudSetScaleRamp(cloud, 2, times, scales);
    GrCloudSetColorRamp(cloud, 2, times, colors);
    GrCloudSetFlipbook(cloud, 4, 4, 5, 3, 10);  // frames 5 to 7
    Update(cloud, 0.25f);
    const Drawing drawing = Draw(cloud);
    EXPECT_EQ(drawing.vertices[0].color, 0x7F7F7F7Fu);
    EXPECT_EQ(Draw(cloud, GR_MATERIAL_HALF_DYNAMIC_COLOR).vertices[0].color, 0x3F3F3F3Fu);
    const Coord3f diagonal = drawing.vertices[2].position - drawing.vertices[0].position;
    EXPECT_NEAR(MathLength(diagonal), 2, 0.02f);
    EXPECT_EQ(drawing.vertices[0].uv, (Coord2f{0.5f, 0.25f}));  // cell 6: (round(10 x 0.5) + 5) mod 3 = 1
    EXPECT_EQ(drawing.vertices[2].uv, (Coord2f{0.75f, 0.5f}));
    HandleClose(cloud);
}

TEST(Cloud, FacesTheViewerFromFarToNear) {
    GrTransformLoadIdentity(GR_TRANSFORM_WORLD);
    const HGrCloud cloud = MakeCloud({0, 0, 4}, 1, {10, 10}, 0, 2);
    Update(cloud, 1);  // at depths 4 and 0
    const GrMatrix world = {{{0, 0, 3, 0}, {3, 0, 0, 0}, {0, 3, 0, 0}}, GR_MATRIX_SCALED};
    const GrMatrix view = {{{0, 1, 0, 0}, {0, 0, 1, 0}, {1, 0, 0, 5}}, 0};
    const Drawing inOrder = Draw(cloud, 0, world, view), sorted = Draw(cloud, GR_MATERIAL_SORT_SUM, world, view);
    EXPECT_TRUE(sorted.worldSpace);
    const auto depth = [&](const Drawing& drawing, u32 i) { return drawing.vertices[i * 3].position.x; };
    EXPECT_LT(depth(inOrder, 1), depth(inOrder, 0));
    EXPECT_GT(depth(sorted, 0), depth(sorted, 1));
    const Coord2f corners[] = {{0, 9}, {6, -3}, {-6, -3}};
    for (u32 i = 0; i < 3; ++i) {
        const Coord3f center = sorted.Centers(3)[0];
        const Coord3f offset = GrMatrixRotateVector(view, sorted.vertices[i].position - center);
        ExpectNear(offset, {corners[i].x, corners[i].y - 1, 0}, 0.05f);
    }
    HandleClose(cloud);
}

// ---- Lightning ----

TEST(Lightning, StrikesWhatItMay) {
    const HGrLightning lightning = GrLightningCreate(0, {10, 10}, 0, 4, 0, 10, 1, 0.5f, 0);
    GrLightningAddSource(lightning, GR_LIGHTNING_SHAPE_SPHERE, 0.25f, NONE, {}, 0x80000001);
    for (u32 i = 0; i < 32; ++i)
        GrLightningAddTarget(lightning, GR_LIGHTNING_SHAPE_RING, NONE, {100, static_cast<f32>(i), 0});
    EXPECT_DEATH(GrLightningAddTarget(lightning, 0, NONE, {}), "m_targets.Count\\(\\) < 32");
    EXPECT_FALSE(GrLightningUpdate(lightning, 1, 1, 0x7FFFFFFE));  // none that the source may reach
    EXPECT_FALSE(GrLightningUpdate(lightning, 1, 2, 0xFFFFFFFF));
    EXPECT_TRUE(GrLightningUpdate(lightning, 3, 1, 0x80000000));  // counts as a second
    const Drawing before = Draw(lightning);
    ASSERT_EQ(before.vertices.size(), 40u);
    const std::vector<u16> first(before.indices.begin(), before.indices.begin() + 24);
    EXPECT_EQ(first, (std::vector<u16>{0, 2, 1, 1, 2, 3, 2, 4, 3, 3, 4, 5, 4, 6, 5, 5, 6, 7, 6, 8, 7, 7, 8, 9}));
    ExpectNear(before.vertices[9].position, {100, 31, 0});

    GrLightningSetTarget(lightning, 31, GR_LIGHTNING_SHAPE_RING, NONE, {101, 31, 0});
    const Drawing after = Draw(lightning);
    ExpectNear(after.vertices[0].position, {});
    ExpectNear(after.vertices[39].position, {101, 31, 0});
    EXPECT_TRUE(GrLightningUpdate(lightning, 1, 0, 0));
    ExpectNear(Bounds(lightning).maximum, {101, 31, 0});
    for (u32 i = 0; i < 9; ++i)
        GrLightningUpdate(lightning, 1, 0, 0);
    EXPECT_FALSE(GrLightningUpdate(lightning, 1, 0, 0));
    HandleClose(lightning);
}

TEST(Lightning, IsJaggedAndFacesTheViewer) {
    const HGrLightning lightning = GrLightningCreate(0, {1, 1}, 0, 15, 0, 10, 3, 0.5f, 0);
    GrLightningAddSource(lightning, GR_LIGHTNING_SHAPE_SPHERE, 1, NONE, {}, 1);
    GrLightningAddTarget(lightning, GR_LIGHTNING_SHAPE_SPHERE, NONE, {100, 0, 0});
    GrLightningUpdate(lightning, 1, 1, 1);
    const Drawing drawing = Draw(lightning, 0, GR_MATRIX_IDENTITY, {{{1, 0, 0, 0}, {0, 1, 0, 0}, {0, 0, 1, 1e6f}}, 0});
    EXPECT_FALSE(drawing.worldSpace);
    f32 farthest = 0;
    for (u32 i = 1; i + 1 < drawing.vertices.size(); i += 2) {
        const Coord3f a = drawing.vertices[i].position, b = drawing.vertices[i + 1].position;
        ExpectNear(a - b, {0, (a - b).y, 0}, 0.01f);
        EXPECT_NEAR(std::fabs(a.y - b.y), 6, 0.05f);
        EXPECT_NEAR(drawing.vertices[i].uv.x, (i + 1) / 2 * 100 / 16.0f / 10, 1e-4f);
        farthest = std::max(farthest, std::hypot((a.y + b.y) / 2, a.z));
    }
    EXPECT_GT(farthest, 1);
    EXPECT_LT(farthest, 150);
    HandleClose(lightning);
}

// ---- Streaks ----

TEST(Streak, FollowsAnEdge) {
    const HGrStreak streak = GrStreakCreate(0);
    const u32 emitter = GrStreakAddEmitter(streak, 1, 0.1f, 1, 0);
    GrStreakSetEmitterColor(streak, emitter, 0x80FF0000);
    EXPECT_DEATH(GrStreakSetEmitterColor(streak, 1, 0), "emitter < m_emitters.Count\\(\\)");
    const auto update = [&](f32 seconds, f32 x) {
        GrStreakUpdateEmitter(streak, emitter, seconds, {x, 0, 0}, {}, {x, 5, 0}, {});
        GrStreakUpdateBounds(streak);
        return Draw(streak);
    };
    EXPECT_TRUE(update(0.05f, 0).indices.empty());  // one edge makes no ribbon
    update(0.05f, 0);                               // a drop
    const Drawing drawing = update(0.35f, 7);
    // The first edge, the drop, three more, and the edge itself.
    ASSERT_EQ(drawing.vertices.size(), 12u);
    EXPECT_EQ(drawing.indices.size(), 30u);
    for (u32 i = 0; i < 3; ++i) {
        const f32 u = (i + 1) * 0.1f / 0.35f, h = -u * u * u / 4 + 3 * u * u / 4;
        const EffectVertex& vertex = drawing.vertices[4 + i * 2];
        ExpectNear(vertex.position, {7 * (h + u / 2), 0, 0}, 0.01f);
        EXPECT_NEAR(vertex.color >> 24, 0x80 * (0.75f + i * 0.1f), 1);
        EXPECT_NEAR(vertex.uv.x, 0.75f + i * 0.1f, 1e-4f);
    }
    EXPECT_EQ(drawing.vertices[11].color, 0x80FF0000u);
    ExpectNear(drawing.vertices[11].position, {7, 5, 0});
    ExpectNear(Bounds(streak).maximum, {7, 5, 0});

    const Drawing faded = update(5, 7);  // a long pause doesn't break it
    EXPECT_LE(faded.vertices.size(), 2 * 13u);
    EXPECT_EQ(faded.vertices[0].color >> 24, 0u);
    HandleClose(streak);
}

TEST(Streak, RestsWithItsEdgeWhenItGoesByDistance) {
    const HGrStreak streak = GrStreakCreate(0);
    const u32 emitter = GrStreakAddEmitter(streak, 10, 1, 1, GR_STREAK_BY_DISTANCE);
    const auto update = [&](f32 x) { GrStreakUpdateEmitter(streak, emitter, 1, {x, 0, 0}, {}, {x, 1, 0}, {}); };
    update(0);
    update(4);
    const Drawing moved = Draw(streak);
    for (u32 i = 0; i < 20; ++i)
        update(4);
    const Drawing rested = Draw(streak);
    ASSERT_EQ(rested.vertices.size(), moved.vertices.size());
    for (u32 i = 0; i < moved.vertices.size(); ++i)
        EXPECT_EQ(rested.vertices[i].color, moved.vertices[i].color);
    HandleClose(streak);
}

// A step may be longer than the ribbon lasts: then what was dropped first is just about to vanish.
TEST(Streak, OutlastsAnyPause) {
    constexpr f32 LIFE = 0.22f, PERIOD = 0.02f;  // of an arrow
    for (u32 milliseconds = 250; milliseconds <= 1000; ++milliseconds) {
        const HGrStreak streak = GrStreakCreate(0);
        GrStreakAddEmitter(streak, LIFE, PERIOD, 1, 0);
        GrStreakUpdateEmitter(streak, 0, static_cast<f32>(milliseconds) / 1000, {}, {}, {0, 5, 0}, {});
        EXPECT_LE(Draw(streak).vertices[0].color >> 24, 24u) << milliseconds;
        HandleClose(streak);
    }
}
