/*
 * Checks the transform stacks, one for each EGrTransform, by sending points with known results
 * through them. The stacks are shared state: the fixture loads the identity into the current
 * matrices before each test, and a test that pushes also pops. View and projection together carry
 * a point to the screen and back, and the view volume is derived from them. Coordinates in view
 * space run right, up and forward, with depth counted in parts of the far distance once projected.
 */
#include <gtest/gtest.h>

#include "Graphics/GrTransform.h"

namespace {

constexpr f32 TOLERANCE = 1e-3f;

void ExpectNear(const Coord3f& a, const Coord3f& b, f32 tolerance = TOLERANCE) {
    EXPECT_NEAR(a.x, b.x, tolerance);
    EXPECT_NEAR(a.y, b.y, tolerance);
    EXPECT_NEAR(a.z, b.z, tolerance);
}

// The point is a copy, so it can be transformed in place as a span of one and returned.
Coord3f Apply(EGrTransform transform, Coord3f point) {
    GrTransformPoints(transform, false, {&point, 1});
    return point;
}

class Transform : public testing::Test {
protected:
    // The test framework builds a new fixture for each test, so this runs before each one. It
    // resets the matrix on top of a stack, not the depth of the stack.
    Transform() {
        for (u32 i = 0; i < GR_TRANSFORMS; ++i)
            GrTransformLoadIdentity(static_cast<EGrTransform>(i));
        GrTransformSetOccluders({});
    }
    // A camera at the origin that looks along x, with the far plane at 1000.
    void LookAlongX() {
        GrTransformPerspective(GR_TRANSFORM_PROJECTION, 75 * MATH_PI / 180, 1000, 16.0f / 9, GR_PERSPECTIVE_WIDTH);
        GrTransformLookAt(GR_TRANSFORM_VIEW, {}, {1, 0, 0}, {0, 0, -1});
    }
};

}  // namespace

TEST_F(Transform, TheLastOperationActsFirst) {
    GrTransformTranslate(GR_TRANSFORM_TEXTURE, {0.5f, 0.5f, 0});
    GrTransformScale3(GR_TRANSFORM_TEXTURE, {0.5f, -0.5f, 1});
    // The scale acts first and gives (0.5, -0.5, 0), then the translation gives (1, 0, 0).
    ExpectNear(Apply(GR_TRANSFORM_TEXTURE, {1, 1, 0}), {1, 0, 0});
    GrTransformRotate(GR_TRANSFORM_WORLD, MATH_PI / 2, {0, 0, 1});
    GrTransformTranslate(GR_TRANSFORM_WORLD, {1, 0, 0});
    // The point moves to (1, 0, 5) and is then turned a quarter about z. The other way round it
    // would end at (1, 0, 5).
    ExpectNear(Apply(GR_TRANSFORM_WORLD, {0, 0, 5}), {0, 1, 5});
}

TEST_F(Transform, WalksATreeOfBones) {
    // A has the children B and D; C hangs on B. Each bone stands one further along x than its parent.
    const u32 pops[] = {0, 0, 0, 2};
    const f32 expected[] = {1, 2, 3, 2};
    for (u32 bone = 0; bone < 4; ++bone) {
        // Pops the given number of matrices and then pushes a copy of the one on top. For D the
        // two pops drop C and B, so it starts from A at 1 and ends at 2.
        GrTransformPushPop(GR_TRANSFORM_WORLD, pops[bone]);
        GrTransformTranslate(GR_TRANSFORM_WORLD, {1, 0, 0});
        EXPECT_EQ(GrTransformGetCurrent(GR_TRANSFORM_WORLD)->m[0][3], expected[bone]);
    }
    // A and D are still on the stack; without this the next tests would start two levels deep.
    GrTransformPop(GR_TRANSFORM_WORLD, 2);
    EXPECT_EQ(GrTransformGetCurrent(GR_TRANSFORM_WORLD)->m[0][3], 0);

    GrTransformTranslate(GR_TRANSFORM_WORLD, {7, 0, 0});
    GrTransformPush(GR_TRANSFORM_WORLD);
    GrTransformLoadIdentity(GR_TRANSFORM_WORLD);
    GrTransformTranslate(GR_TRANSFORM_WORLD, {5, 0, 0});
    // Leaves what the matrix below is relative to the popped one: 7 - 5 = 2.
    GrTransformPopRelative(GR_TRANSFORM_WORLD);
    EXPECT_EQ(GrTransformGetCurrent(GR_TRANSFORM_WORLD)->m[0][3], 2);
}

TEST_F(Transform, InvertsWhatItDid) {
    GrTransformTranslate(GR_TRANSFORM_WORLD, {1, 2, 3});
    GrTransformRotate(GR_TRANSFORM_WORLD, 1, {0, 1, 0});
    GrTransformScale(GR_TRANSFORM_WORLD, 4);
    const GrMatrix& matrix = *GrTransformGetCurrent(GR_TRANSFORM_WORLD);
    const Coord3f point = {3, -4, 5};
    ExpectNear(GrMatrixInvTransformPoint(matrix, GrMatrixTransformPoint(matrix, point)), point);
    ExpectNear(GrMatrixTransformPoint(GrMatrixInverse(matrix), GrMatrixTransformPoint(matrix, point)), point);
    GrTransformStrip(GR_TRANSFORM_WORLD, GR_STRIP_ROTATION);
    // Scale and translation survive the strip: 4 * 1 + 1 = 5 for x, while y and z show the bare
    // translation.
    ExpectNear(Apply(GR_TRANSFORM_WORLD, {1, 0, 0}), {5, 2, 3});
    GrTransformStrip(GR_TRANSFORM_WORLD, GR_STRIP_SCALE | GR_STRIP_TRANSLATION);
    ExpectNear(Apply(GR_TRANSFORM_WORLD, point), point);
}

TEST_F(Transform, ProjectsAndComesBack) {
    // Measured over the height, a wide window shows more at the sides.
    const f32 angle = GrTransformConvertFieldOfView(75 * MATH_PI / 180, 4.0f / 3, GR_PERSPECTIVE_HEIGHT);
    GrTransformPerspective(GR_TRANSFORM_PROJECTION, angle, 1000, 16.0f / 9, GR_PERSPECTIVE_HEIGHT);
    // The scale is the tangent of half the angle. For 75 degrees that is 0.7673 across, times 3/4
    // gives 0.5755 for the height, and times 16/9 gives 1.0231 for the width.
    EXPECT_NEAR(GrTransformGetProjectionScale().x, 1.0231f, TOLERANCE);
    EXPECT_NEAR(GrTransformGetProjectionScale().y, 0.5755f, TOLERANCE);

    GrTransformLookAt(GR_TRANSFORM_VIEW, {10, 0, 0}, {20, 0, 0}, {0, 0, -1});
    ExpectNear(Apply(GR_TRANSFORM_VIEW, {15, -1, -2}), {1, 2, 5});  // right, up, forward
    for (const bool farPlane : {false, true}) {
        Coord3f point = GrTransformUnproject(0.25f, -0.5f, farPlane);
        // The camera stands at x = 10, so the far plane lies at 1010 and the near one at
        // GR_NEAR_DEPTH of the 1000 beyond the camera.
        EXPECT_NEAR(point.x, farPlane ? 1010 : 10 + 1000 * GR_NEAR_DEPTH, 0.01f);
        point = Apply(GR_TRANSFORM_PROJECTION, Apply(GR_TRANSFORM_VIEW, point));
        // After the division by z the point is back at the screen position it came from. Its z is
        // a linear depth, with 1 at the far plane.
        ExpectNear({point.x / point.z, point.y / point.z, point.z}, {0.25f, -0.5f, farPlane ? 1 : GR_NEAR_DEPTH});
    }
    ExpectNear(GrTransformGetPickDirection(0, 0), {1, 0, 0});

    // Unlike the matrix applied above, this gives the depth for the device, which after the
    // division by w runs from 0 at the near plane to 1 at the far one.
    Coord4f planes[] = {{0, 0, 1000 * GR_NEAR_DEPTH, 1}, {0, 0, 1000, 1}};
    GrTransformProject(planes);
    EXPECT_NEAR(planes[0].z / planes[0].w, 0, TOLERANCE);
    EXPECT_NEAR(planes[1].z / planes[1].w, 1, TOLERANCE);
}

TEST_F(Transform, OrthographicProjectionDoesNotDivide) {
    GrTransformOrtho(GR_TRANSFORM_PROJECTION, {0, 0, 800, 600}, 25000);
    Coord4f point = {800, 300, 12500, 1};
    GrTransformProject({&point, 1});
    // The results are read without dividing, since w stays 1: the right edge 800 becomes 1, the
    // middle 300 of 600 becomes 0, and 12500 of 25000 becomes 0.5.
    EXPECT_NEAR(point.x, 1, TOLERANCE);
    EXPECT_NEAR(point.y, 0, TOLERANCE);
    EXPECT_NEAR(point.z, 0.5f, TOLERANCE);
    EXPECT_EQ(point.w, 1);
}

TEST_F(Transform, MapsRectangles) {
    GrTransformMapRect(GR_TRANSFORM_TEXTURE, {-2, -1, 2, 1}, {0, 0, 1, 1}, {}, {1, 1}, true);
    // The offset has to grow with z so that it survives the division: x becomes 6 / 4 + 0.5 * 3 =
    // 3, and 3 / 3 = 1.
    const Coord3f mapped = Apply(GR_TRANSFORM_TEXTURE, {2 * 3, -1 * 3, 3});  // three times as far away
    ExpectNear({mapped.x / mapped.z, mapped.y / mapped.z, mapped.z}, {1, 0, 3});
}

TEST_F(Transform, ViewVolumeIsOrderedAndPointsOutwards) {
    LookAlongX();
    Coord4f planes[5];
    Coord3f points[5];
    GrFrustumGetVolume(GrFrustumGetCurrent(), planes, points);
    const auto distance = [](const Coord4f& p, const Coord3f& q) { return p.x * q.x + p.y * q.y + p.z * q.z + p.w; };
    // The normals point outwards, so a point inside has a negative distance from each plane.
    for (const Coord4f& plane : planes)
        EXPECT_LT(distance(plane, {500, 0, 0}), 0);
    // Planes 0 to 3 are the sides in order and plane 4 is the far one; there is no near plane.
    // Point 0 is the eye. Corner i + 1 lies where side i meets the next, and the last corner
    // closes the ring with side 0.
    for (u32 i = 0; i < 4; ++i) {
        EXPECT_NEAR(distance(planes[i], points[i + 1]), 0, 0.1f);
        EXPECT_NEAR(distance(planes[(i + 1) % 4], points[i + 1]), 0, 0.1f);
        EXPECT_NEAR(distance(planes[4], points[i + 1]), 0, 0.1f);
        EXPECT_NEAR(points[i + 1].x, 1000, 0.1f);
    }
    ExpectNear(points[0], {});
}

TEST_F(Transform, SnapshotChangesOnlyWithTheView) {
    LookAlongX();
    const GrFrustum* frustum = GrFrustumGetCurrent();
    GrTransformTranslate(GR_TRANSFORM_WORLD, {1, 2, 3});
    GrTransformPush(GR_TRANSFORM_VIEW);
    GrTransformTranslate(GR_TRANSFORM_VIEW, {1, 0, 0});
    GrTransformPop(GR_TRANSFORM_VIEW);
    // The same pointer means the same snapshot. A change of the world does not count, nor does a
    // change of the view that was popped again.
    EXPECT_EQ(GrFrustumGetCurrent(), frustum);
    GrTransformTranslate(GR_TRANSFORM_VIEW, {1, 0, 0});
    EXPECT_NE(GrFrustumGetCurrent(), frustum);
}
