#include <gtest/gtest.h>

#include "Graphics/GrDevice.h"
#include "Graphics/GrGeoset.h"
#include "Graphics/GrMaterial.h"
#include "Graphics/GrModel.h"
#include "Graphics/GrTexture.h"
#include "Graphics/GrTransform.h"
#include "Image/ImgFormat.h"

// Pictures of the OpenGL ES 3 back end, drawn in memory and read back.

namespace {

constexpr u32 SIDE = 16;

class Gles : public testing::Test {
protected:
    Gles() {
        unsetenv("DISPLAY");
        m_device = GrDeviceCreate(GR_INTERFACE_GLES3);
        GrDeviceSetModeMetric({}, GR_MODE_WINDOWED, GR_METRIC_WIDTH, SIDE);
        GrDeviceSetModeMetric({}, GR_MODE_WINDOWED, GR_METRIC_HEIGHT, SIDE);
        EXPECT_TRUE(GrDeviceValidate({}));
        for (u32 i = 0; i < GR_TRANSFORMS; ++i)
            GrTransformLoadIdentity(static_cast<EGrTransform>(i));
        GrTransformOrtho(GR_TRANSFORM_PROJECTION, {-1, -1, 1, 1}, 100);
    }
    ~Gles() override { HandleClose(m_device); }

    std::vector<GrColor> Read() {
        std::vector<GrColor> pixels(SIDE * SIDE);
        EXPECT_TRUE(GrDeviceReadPixels({}, GR_FORMAT_ARGB8888, {SIDE, SIDE}, pixels.data()));
        return pixels;
    }

    HGrDevice m_device;
};

}  // namespace

TEST_F(Gles, DrawsAndReadsBackFromTheTop) {
    const HGrMaterial red = GrBuildSolidMaterial(0xFFFF0000);
    const HGrModel model = GrBuildQuadModel({-1, 0, 0, 1}, 10, GR_TEXTURE_MODE_PICTURE, red);
    GrModelSetFrustum(model);
    GrDeviceClear({}, GR_CLEAR_COLOR | GR_CLEAR_DEPTH, 0xFF0000FF);
    GrDeviceRender({}, {&model, 1}, 0);
    const std::vector<GrColor> pixels = Read();
    EXPECT_EQ(pixels[0], 0xFFFF0000);  // the upper left quarter
    EXPECT_EQ(pixels[SIDE - 1], 0xFF0000FF);
    EXPECT_EQ(pixels[SIDE * (SIDE - 1)], 0xFF0000FF);
    HandleClose(model);
    HandleClose(red);
}
