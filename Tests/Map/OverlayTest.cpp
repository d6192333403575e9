/*
 * Draws overlays on flat ground into a picture of 64 by 64 pixels and looks at single points of
 * it. The fixture opens a default map, sets a camera that looks straight down and makes a texture
 * that is red above and green below. Draw updates the overlays, renders the models they give and
 * keeps the pixels, which At then looks up by map units. So At shows the state of the last Draw,
 * not of changes made since.
 */
#include <gtest/gtest.h>

#include "Base/Prop.h"
#include "Graphics/GrModel.h"
#include "Graphics/GrTexture.h"
#include "Graphics/GrTransform.h"
#include "Graphics/Picture.h"
#include "Image/GrImage.h"
#include "Map/MapApi.h"
#include "Map/MapInternal.h"
#include "Map/Terrain/TrnApi.h"

namespace {

constexpr GrColor RED = 0xFFFF0000, GREEN = 0xFF00FF00, GROUND = 0xFF000000;

// Flat land, seen from above with north at the top; a pixel is 8 units.
class OverlayTest : public testing::Test {
protected:
    OverlayTest() {
        PropContextSet(m_context);
        MapOpenOrCreate(u"(null)");
        const Coord3f eye = {0, 0, -1000};
        GrTransformLoadIdentity(GR_TRANSFORM_PROJECTION);
        // 512 units over 64 pixels give the 8 units of a pixel that At divides by.
        GrTransformOrtho(GR_TRANSFORM_PROJECTION, {-256, -256, 256, 256}, 2000);
        GrTransformLookAt(GR_TRANSFORM_VIEW, eye, {}, {0, 1, 0});
        TrnUpdateView(*MapGet()->terrain, eye, {}, true);

        GrColor pixels[16][16] = {};  // red over green, with a clear edge
        for (u32 y = 1; y < 15; ++y)
            for (u32 x = 1; x < 15; ++x)
                pixels[y][x] = y < 8 ? RED : GREEN;
        u8* level = reinterpret_cast<u8*>(pixels);
        m_texture = GrTextureCreate({&level, GR_FORMAT_ARGB8888, {16, 16}, 1, 0});
    }
    // Handles go first, then the map they were used with, then the context that was set while it
    // was opened. The device is the first member and so is destroyed last.
    ~OverlayTest() override {
        HandleClose(m_overlay);
        HandleClose(m_texture);
        MapDestroy();
        PropContextSet(nullptr);
        PropContextDestroy(m_context);
    }

    u32 Draw(f32 seconds = 0) {
        ModelList models;
        MapOverlayUpdateAll(*MapGet()->overlays, seconds, *MapGet(), &models);
        GrModelsSetFrustum(models.Span());
        GrDeviceClear({}, GR_CLEAR_COLOR | GR_CLEAR_DEPTH, GROUND);
        GrDeviceRender({}, models.Span(), 0);
        GrDeviceFlush({});
        m_pixels = m_device.Read();
        return models.Count();
    }
    GrColor At(i32 east, i32 north) const {  // units
        // Rows count from the top, so north is subtracted: {0, 120} is row 17, column 32. East may
        // go from -256 to 255 and north from -255 to 256. Alpha is forced to full so that pixels
        // compare equal to the constants.
        return m_pixels[static_cast<u32>((32 - north / 8) * 64 + 32 + east / 8)] | 0xFF000000;
    }

    const CPictureDevice m_device{{64, 64}, "Map"};
    PropContext* const m_context = PropContextCreate(PROP_CONTEXT_INTERACTIVE);
    HGrTexture m_texture;
    HMapOverlay m_overlay;
    std::vector<GrColor> m_pixels;
};

}  // namespace

TEST_F(OverlayTest, LiesOnTheGroundInItsDirection) {
    m_overlay = MapOverlayCreateRect({-40, 0, 40, 160}, {&m_texture, 1}, {});
    EXPECT_EQ(Draw(), 1u);
    EXPECT_EQ(At(0, 120), RED);
    EXPECT_EQ(At(0, 40), GREEN);
    EXPECT_EQ(At(0, -40), GROUND);
    EXPECT_EQ(At(80, 80), GROUND);
    MapOverlaySetPosition(m_overlay, {-80, -80, 0}, {0.70710678f, 0.70710678f});  // to the north-east
    Draw();
    // From the new position this is 124 units along the direction, past the middle at 80 and so in
    // the red half.
    EXPECT_EQ(At(8, 8), RED);
    EXPECT_EQ(At(-48, -48), GREEN);
    EXPECT_EQ(At(-128, -32), GROUND);
    EXPECT_EQ(At(-120, -120), GROUND);

    // Scaled by a half, the radius is 100: 64 lies within it, 120 does not.
    MapOverlaySetRadius(m_overlay, 200);
    MapOverlaySetScale(m_overlay, 0.5f);
    MapOverlaySetPosition(m_overlay, {}, {0, 1});
    Draw();
    EXPECT_NE(At(64, 0), GROUND);
    EXPECT_EQ(At(120, 0), GROUND);
}

TEST_F(OverlayTest, IsDrawnWhileItShows) {
    constexpr u32 flags = MAP_OVERLAY_PULSE_ALPHA | MAP_OVERLAY_OTHER_COLOR;
    m_overlay = MapOverlayCreateRadius(100, {&m_texture, 1}, {&flags, 1});
    EXPECT_EQ(Draw(), 1u);
    EXPECT_NEAR(At(0, -40) >> 16 & 255, 128, 3);  // the pulse begins at its lowest
    Draw(1);
    EXPECT_EQ(At(0, -40), RED);
    MapOverlayHide(m_overlay);
    EXPECT_EQ(Draw(), 0u);
    MapOverlayShow(m_overlay);
    MapOverlaySetAlpha(m_overlay, 0);
    MapOverlaySetPosition(m_overlay, {160, 0, 0}, {0, 1});
    EXPECT_EQ(Draw(), 0u);
    // The new colour brings its own full alpha, which undoes the 0 set above. It is multiplied
    // with the texture: green stays, red turns black like the ground.
    MapOverlaySetColor(m_overlay, 0xFF00FFFF);
    EXPECT_EQ(Draw(), 1u);
    EXPECT_EQ(At(160, 40), GREEN);
    EXPECT_EQ(At(160, -40), GROUND);  // no red in it
    MapOverlaySetPosition(m_overlay, {100000, 0, 0}, {0, 1});
    EXPECT_EQ(Draw(), 0u);  // off the map
}
