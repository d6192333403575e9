#include "Graphics/GrGeoset.h"

#include <gtest/gtest.h>

#include <cmath>

#include "Base/Math.h"
#include "Graphics/GeosetInternal.h"
#include "Graphics/GrFvf.h"
#include "Graphics/GrTransform.h"

namespace {

std::vector<Coord3f> Corners(HGrGeoset geoset) {  // of all triangles
    const CGrGeoset* ptr = GrGeosetFromHandle(geoset);
    std::vector<Coord3f> corners;
    for (u32 i = 0; i < ptr->m_indexCount; ++i)
        corners.push_back(ptr->m_vertices->GetPosition(ptr->m_indices[i]));
    HandleClose(geoset);
    return corners;
}

}  // namespace

TEST(Geoset, ShapesShowTheirOutside) {
    const HGrGeoset shapes[] = {GrBuildBoxGeoset({-1, -2, -3}, {1, 2, 3}), GrBuildCylinderGeoset({}, 2, {4, -4}, 8)};
    const u32 triangles[] = {12, 8 + 8 + 16};
    for (u32 i = 0; i < 2; ++i) {
        const std::vector<Coord3f> corners = Corners(shapes[i]);
        EXPECT_EQ(corners.size(), triangles[i] * 3);
        for (u32 t = 0; t < corners.size(); t += 3) {
            const Coord3f &a = corners[t], &b = corners[t + 1], &c = corners[t + 2];
            EXPECT_GT(MathDot(MathCross(b - a, c - a), a + b + c), 0);
        }
    }
}

TEST(Geoset, RaysAndSpheresHit) {
    const HGrGeoset box = GrBuildBoxGeoset({-1, -1, -1}, {1, 1, 1});
    GrTransformLoadIdentity(GR_TRANSFORM_WORLD);
    GrTransformTranslate(GR_TRANSFORM_WORLD, {100, 0, 0});
    GrTransformScale(GR_TRANSFORM_WORLD, 2);
    f32 distance = 1000;
    EXPECT_TRUE(GrGeosetIntersect(box, {0, 0.5f, 0.25f}, {1, 0, 0}, 0, &distance));
    EXPECT_NEAR(distance, 98, 1e-3f);
    EXPECT_FALSE(GrGeosetIntersect(box, {0, 0.5f, 0.25f}, {1, 0, 0}, 0, &distance));  // nothing nearer
    distance = INFINITY;
    EXPECT_FALSE(GrGeosetIntersectDown(box, {100, 2.5f, -12000}, {0, 0, 1}, 0, &distance));
    EXPECT_TRUE(GrGeosetIntersectDown(box, {100, 2.5f, -12000}, {0, 0, 1}, 1, &distance));
    EXPECT_NEAR(distance, 12000 - 2, 1e-2f);  // how high it is there, not where the sphere stops
    HandleClose(box);
}

TEST(Geoset, WithoutIndicesThreeVerticesMakeATriangle) {
    const Coord3f corners[] = {{0, 0, 5}, {0, 1, 5}, {1, 0, 5}, {0, 0, 9}};
    const std::vector<Coord3f> drawn = Corners(GrGeosetCreate(4, GR_FVF_POSITION, corners, 0, nullptr));
    EXPECT_EQ(drawn, std::vector<Coord3f>(corners, corners + 3));
}

TEST(Fvf, ConvertsBetweenFormats) {
    EXPECT_EQ(GrFvfGetStride(0x109), 24u);
    EXPECT_EQ(GrFvfGetStride(0xF05), 56u);
    EXPECT_EQ(GrFvfGetStride(0x135 & (GR_FVF_TANGENT - 1)), 24u);

    struct Source {
        Coord3f position;
        u32 group;
        Coord3f normal;
        Coord2f uv;
    };
    const Source source[] = {{{1, 2, 3}, 1, {1, 0, 0}, {0.25f, 0.5f}}};
    GrMatrix matrices[2] = {GR_MATRIX_IDENTITY, {{{0, -2, 0, 10}, {2, 0, 0, 0}, {0, 0, 2, 0}}, GR_MATRIX_SCALED}};
    struct Dest {
        Coord3f position, normal;
        GrColor color;
        Coord2f uv[2];
    } dest;
    static_assert(sizeof(Dest) == 44);
    const u32 sourceFvf = GR_FVF_POSITION | GR_FVF_GROUP | GR_FVF_NORMAL | GR_FVF_TEXCOORDS(1);
    GrFvfConvert(&dest, GR_FVF_POSITION | GR_FVF_NORMAL | GR_FVF_DIFFUSE | GR_FVF_TEXCOORDS(2), source, sourceFvf, 1,
                 matrices);
    EXPECT_EQ(dest.position, (Coord3f{6, 2, 6}));
    EXPECT_EQ(dest.normal, (Coord3f{0, 1, 0}));
    EXPECT_EQ(dest.color, 0xFFFFFFFFu);
    EXPECT_EQ(dest.uv[0], source[0].uv);
    EXPECT_EQ(dest.uv[1], Coord2f{});

    u32 frame[6];
    GrFvfConvert(frame, GR_FVF_POSITION | GR_FVF_TANGENT_FRAME, source, sourceFvf, 1, nullptr);
    EXPECT_EQ(frame[3], 0xFF7F7Fu);  // the normal, x in byte 2
    EXPECT_EQ(frame[5], 0x7F007Fu);  // no bitangent: (0, -1, 0)

    const Coord4f planes[2] = {{}, {0, 0, 1, 5}};
    f32 depth;
    GrFvfComputeDepths(&depth, source, sourceFvf, 1, planes);
    EXPECT_EQ(depth, 8);
}
