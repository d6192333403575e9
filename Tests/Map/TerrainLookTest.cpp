#include <gtest/gtest.h>

#include "Graphics/GrModel.h"
#include "Graphics/GrTexture.h"
#include "Graphics/Picture.h"
#include "Map/MapApi.h"
#include "Map/MapVis.h"
#include "Map/TerrainLand.h"
#include "Model/ModelFiles.h"

namespace {

// One colour, in the shapes that a ground texture has: the lower half, the upper right corner, the left half and the
// lower right corner.
std::u16string WriteGround(u32 fileId, u16 color) {
    const TrnImage image(GrImageAlloc(GR_FORMAT_DXT3, TRN_HTILE_TEXELS));
    TrnTileBlock* block = reinterpret_cast<TrnTileBlock*>(image.get()[0]);
    for (u32 y = 0; y < 64; ++y)
        for (u32 x = 0; x < 64; ++x) {
            const bool isRight = x % 32 >= 16, isLow = y % 32 >= 16;
            const bool covers[] = {isLow, isRight && !isLow, !isRight, isRight && isLow};
            *block++ = {covers[x / 32 + y / 32 * 2] ? ~u64{0} : 0, {{color, 0}, 0}};
        }
    GrImageBuildMips(image.get(), nullptr, GR_FORMAT_DXT3, 256, 256, 1, 0, 0);
    TArray<u8> file;
    EXPECT_TRUE(GrImageWrite(file, u"attx", image.get(), nullptr, GR_FORMAT_DXT3, TRN_HTILE_TEXELS, 9));
    return CModelFiles::Write(fileId, file.Span());
}

class TerrainLook : public testing::Test {
protected:
    static constexpr Coord2u DIMS = {320, 180};

    TerrainLook() {
        MapOpenOrCreate(u"(null)");  // whose surroundings shining ground shows
        StoredTerrain stored = MakeHills({64, 64});
        stored.types = {1, 2, 3};
        stored.ids = {4, 8, 12};
        stored.textures = {WriteGround(50, 0x6B4D), WriteGround(51, 0x2D45), WriteGround(52, 0xC5A8)};
        for (u32 i = 0; i < stored.tiles.size(); ++i) {
            const u32 x = i % 64, y = i / 64;
            stored.tiles[i] = (x + y) % 9 < 2 ? 2 : x / 5 % 2;
        }
        stored.isShadowed = [](i32 x, i32 y) { return x > 200 && x < 260 && y > 150 && y < 300; };
        m_land = LoadLand(stored);
        TrnTexSetLightColors(0xFFFFFF, 0.8f, 0x8090A0, 0.6f, {0.7f, 0, 0.7f});
    }
    ~TerrainLook() override {
        m_land.reset();
        MapDestroy();
    }

    void Look(u32 quality, u32 mode) {
        TrnPrefsSetTexQuality(quality);
        TrnPrefsApply(*m_land);
        TrnTexSetDisplayMode(*m_land, mode);
        const Coord3f eye = {-1100, -1700, -1500}, target = {-300, -100, -450};
        PictureLookFrom(eye, target, 0.8f);
        TrnSetBudget(*m_land, 2);
        for (u32 frame = 0; frame < 4; ++frame)
            TrnUpdateView(*m_land, eye, target, true);
        MapVisFillAll();
        ModelList models;
        TrnGetModels(*m_land, 0, &models);
        GrModelsSetFrustum(models.Span());
        GrDeviceClear({}, GR_CLEAR_COLOR | GR_CLEAR_DEPTH, 0xFF7FB0D8);
        GrDeviceRender({}, models.Span(), 0);
        ASSERT_TRUE(GrDeviceFlush({}));
        TrnPrefsSetTexQuality(2);
    }

    CModelFiles m_files;
    const CPictureDevice m_device{DIMS, "Map"};
    Land m_land;
};

}  // namespace

TEST_F(TerrainLook, NearAndDistantLandLookAlike) {
    Look(2, TRN_DISPLAY_LIT);
    EXPECT_TRUE(m_device.LooksLike("LandNear"));
    const std::vector<GrColor> near = m_device.Read();
    Look(0, TRN_DISPLAY_LIT);
    EXPECT_TRUE(m_device.LooksLike("LandDistant"));
    const std::vector<GrColor> distant = m_device.Read();
    u64 difference = 0;
    for (u32 i = 0; i < near.size(); ++i)
        for (u32 shift = 0; shift < 24; shift += 8)
            difference += static_cast<u64>(std::abs(i32(near[i] >> shift & 255) - i32(distant[i] >> shift & 255)));
    EXPECT_LT(static_cast<f64>(difference) / static_cast<f64>(near.size()) / 3, 8);
}

TEST_F(TerrainLook, DoesWithoutPrograms) {
    Look(2, TRN_DISPLAY_LIT);
    GrDeviceSetModeMetric({}, GR_MODE_WINDOWED, GR_METRIC_SHADER_QUALITY, 0);  // the player switches them off
    ASSERT_TRUE(GrDeviceValidate({}));
    Look(2, TRN_DISPLAY_LIT);
    EXPECT_TRUE(m_device.LooksLike("LandWithoutPrograms"));
}

TEST_F(TerrainLook, ShowsWhatItIsToldTo) {
    const HGrTexture overlay = GrBuildColorTexture(0xFF400000);
    TrnTexSetOverlayTexture(*m_land, overlay);
    HandleClose(overlay);
    Look(0, TRN_DISPLAY_OVERLAY);
    EXPECT_TRUE(m_device.LooksLike("LandOverlay"));
    TrnTexSetShiny(*m_land, nullptr, 0.8f, 500, 0.2f, 420);
    TrnToggleDebugView(*m_land);
    Look(3, TRN_DISPLAY_LIT);
    EXPECT_TRUE(m_device.LooksLike("LandShiny"));
}

TEST_F(TerrainLook, ShadowsAreKnown) {
    Look(2, TRN_DISPLAY_LIT);
    const auto placeOf = [](f32 x, f32 y) { return Coord2f{x * 12 - 3072, 3072 - y * 12}; };
    EXPECT_TRUE(TrnQueryFullShadow(*m_land, placeOf(220, 200)));
    EXPECT_TRUE(TrnQueryFullShadow(*m_land, placeOf(250, 270)));
    EXPECT_FALSE(TrnQueryFullShadow(*m_land, placeOf(280, 200)));
    EXPECT_FALSE(TrnQueryFullShadow(*m_land, placeOf(220, 100)));
    EXPECT_FALSE(TrnQueryFullShadow(*m_land, placeOf(-10, 100)));
}
