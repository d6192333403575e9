/*
 * Draws frame trees into an off-screen picture and checks the result, either whole against a named
 * reference or pixel by pixel. A test adds frames together with functions that draw them, ticks
 * the picture so that these run, and then looks at the picture's device. A draw function gets a
 * mask of layers and adds only the content whose layer is set there. Rectangles are left, bottom,
 * right, top, with y counted upwards.
 */
#include <gtest/gtest.h>

#include "Base/Str.h"
#include "Frame/Controls/Ctl3dModel.h"
#include "Frame/FrPointer.h"
#include "Frame/FramePicture.h"
#include "Graphics/GrGeoset.h"
#include "Graphics/GrMaterial.h"
#include "Graphics/GrModel.h"
#include "Graphics/GrTexture.h"
#include "Graphics/GrTransform.h"
#include "Image/ImgFormat.h"

namespace {

// Holds the paths as strings, because the draw calls take bare pointers from c_str() and something
// has to own the characters meanwhile.
struct Art {
    std::u16string panel = TestFilePath("Frame/Art/Panel.tga");
    std::u16string icons = TestFilePath("Frame/Art/Icons.tga");
};

// A window with a border, a caption, icons, a text that wraps, and stock parts.
void DrawWindow(FrameId id, const FrameMsgDraw& msg, const char16_t* caption) {
    // Static, so that the paths are built at the first call and not with every drawing.
    static const Art art;
    const auto [width, height] = msg.size;
    // Layer n is bit n of the mask. The shift binds tighter than the &, so this reads (msg.layers
    // >> layer) & 1.
    const auto has = [&](u32 layer) { return msg.layers >> layer & 1; };
    if (has(FRAME_BORDER_LAYER))
        FrameAddArtBorderThirds(id, msg.frameRect, art.panel.c_str(), {32, 32}, GR_TEXOP_BLEND, 0, FRAME_BORDER_LAYER);
    if (has(FRAME_IMAGE_LAYER)) {
        // Eight icons of 16 by 16, placed 20 apart and cut from a texture with four columns and
        // two rows. Icon 5 lands at x 114 to 130 and comes from {16, 16}, the second column of the
        // second row.
        for (u32 icon = 0; icon < 8; ++icon) {
            const f32 x = 14 + static_cast<f32>(icon) * 20;
            FrameAddArt(id, {x, 14, x + 16, 30}, art.icons.c_str(), {64, 32}, {icon % 4 * 16, icon / 4 * 16}, {16, 16},
                        GR_TEXOP_BLEND, 0, FRAME_IMAGE_LAYER);
        }
    }
    if (has(FRAME_BOX_LAYER)) FrameDrawPart(id, 1, 0, {12, 34, width - 12, 40}, FRAME_BOX_LAYER);
    // Both texts and the outline share this layer, so one early return covers all that follows.
    if (!has(FRAME_TEXT_LAYER)) return;
    // With y counted upwards, height - 28 to height - 8 is a strip close to the top edge of the
    // window.
    FrameAddText(id, caption, STR_ALL, {12, height - 28, width - 12, height - 8}, FRAME_TEXT_ALIGN_CENTER,
                 FRAME_TEXT_STYLE_DEFAULT, GR_TEXT_SHADOW_DOWN_RIGHT, 0xFFFFD890, nullptr, nullptr, FRAME_TEXT_LAYER);
    FrameAddText(id, u"The ferry leaves at dawn. Whoever misses it walks, and whoever walks meets the marsh.", STR_ALL,
                 {12, 44, width - 12, height - 32}, 0, FRAME_TEXT_STYLE_DEFAULT, 0, 0, nullptr, nullptr,
                 FRAME_TEXT_LAYER);
    // Runs two units outside the rectangle of the wrapped text on all four sides.
    FrameAddOutline(id, {10, 42, width - 10, height - 30}, 0xFFFFFFFF, 0x0F0F0F0F, FRAME_TEXT_LAYER);
}

// The closure keeps the pointer and not the characters, so a caption has to live as long as the
// frame. String literals do.
CFramePicture::DrawFunction Window(const char16_t* caption) {
    return [caption](FrameId id, const FrameMsgDraw& msg) { DrawWindow(id, msg, caption); };
}

}  // namespace

TEST(FramePicture, Windows) {
    // The smaller screen shows everything scaled down, the larger one pixel for pixel.
    for (const auto& [name, dims] : {std::pair{"Windows640", Coord2u{640, 480}}, {"Windows1024", {1024, 768}}}) {
        CFramePicture picture(dims);
        const FrameId back = picture.Add(FRAME_ROOT, {20, 260, 320, 440}, Window(u"Behind"));
        // Overlaps the window before it in x 160 to 320 and y 260 to 330, so the picture shows
        // which of the two lies on top.
        const FrameId front = picture.Add(FRAME_ROOT, {160, 180, 420, 330}, Window(u"In front"));
        FrameSetLayer(front, 1);
        // Measured from the corner of its parent, which is 300 by 180, and not from that of the
        // screen.
        picture.Add(back, {220, 100, 290, 170}, Window(u"Child"));
        const FrameId faded = picture.Add(FRAME_ROOT, {440, 240, 620, 440}, Window(u"Half there"));
        FrameSetOpacity(faded, 0.5f);
        picture.Add(FRAME_ROOT, {300, 20, 560, 150}, Window(u"A question"), FRAME_STYLE_POPUP | FRAME_STYLE_MODAL);
        picture.Tick();
        picture.Tick(1);
        EXPECT_TRUE(picture.m_device.LooksLike(name));
    }
}

// A list that scrolls, a picture in a picture, and what lies above everything.
TEST(FramePicture, LayersAndClipping) {
    CFramePicture picture({1024, 768});
    const Art art;
    const HGrTexture icons = GrTextureCreateFromFile(art.icons.c_str(), GR_TEXTURE_ENABLE_MODIFICATION);
    const HFrameImageList list = FrameImageListCreate(GR_FORMAT_ARGB8888, GR_TEXOP_BLEND, 0, {16, 16});
    // Fills the list in the order of the icons in the texture. The rows below pick their image
    // with row % 8 and so count on the indices 0 to 7.
    for (u32 icon = 0; icon < 8; ++icon)
        FrameImageListSetImage(list, FrameImageListAllocIndex(list), icons, {icon % 4 * 16, icon / 4 * 16}, 0, 0);
    // Puts an 8 by 8 piece into the middle of image 6, as 4 + 8 + 4 makes up its 16.
    FrameImageListBlitImage(list, 6, {4, 4}, icons, {0, 0, 8, 8}, 0, FRAME_IMAGE_BLEND);
    // Given back before anything is drawn, so the list has to do without the test's handle.
    HandleClose(icons);

    // Rows of images, of which the window shows a part.
    const FrameId window = picture.Add(FRAME_ROOT, {40, 400, 240, 560}, [](FrameId id, const FrameMsgDraw& msg) {
        if (msg.layers & 1) FrameDrawPart(id, 1, 0, msg.frameRect, FRAME_BORDER_LAYER);
    });
    // Twelve rows, 30 apart, reach up to 358 and to x 300, while the window is only 200 by 160.
    // They have to be cut off at its right as well as above and below.
    for (u32 row = 0; row < 12; ++row) {
        const f32 y = static_cast<f32>(row) * 30;
        // Captures by value, since the function runs in Tick, when the loop's row and y are gone.
        picture.Add(window, {4, y, 300, y + 28}, [=](FrameId id, const FrameMsgDraw& msg) {
            if (msg.layers >> FRAME_BOX_LAYER & 1) FrameDrawPart(id, 1, 0, msg.clientRect, FRAME_BOX_LAYER);
            if (!(msg.layers >> FRAME_IMAGE_LAYER & 1)) return;
            // The same image twice, first at its own 16 by 16 and then stretched to 24 by 24.
            FrameAddImage(id, {4, 6, 20, 22}, list, row % 8, FRAME_IMAGE_LAYER);
            FrameAddImage(id, {24, 2, 48, 26}, list, row % 8, FRAME_IMAGE_LAYER);
            char16_t text[32];
            StrPrintf(text, u"Row %u of a long list", row);
            // Goes on the image layer instead of the text layer, in line with the early return
            // above, which has tested for just that layer.
            FrameAddText(id, text, STR_ALL, {54, 0, 290, 28}, FRAME_TEXT_VALIGN_CENTER | FRAME_TEXT_SINGLE_LINE,
                         FRAME_TEXT_STYLE_DEFAULT, 0, 0xFF000000, nullptr, nullptr, FRAME_IMAGE_LAYER);
        });
    }
    // One and a half times the distance between rows, so that an edge of the window cuts through a
    // row instead of falling between two.
    FrameSetScroll(window, {0, -45});

    // A scene between the background and the texts of its frame.
    const FrameId view = picture.Add(
        FRAME_ROOT, {300, 400, 500, 560},
        [](FrameId id, const FrameMsgDraw& msg) {
            if (msg.layers & 1) FrameDrawPart(id, 1, 0, msg.frameRect, FRAME_BACKGROUND_LAYER);
            if (msg.layers >> FRAME_TEXT_LAYER & 1)
                FrameAddText(id, u"Before the box", STR_ALL, msg.clientRect,
                             FRAME_TEXT_ALIGN_CENTER | FRAME_TEXT_VALIGN_CENTER, 0, GR_TEXT_OUTLINE, 0, nullptr,
                             nullptr, FRAME_TEXT_LAYER);
        },
        FRAME_STYLE_NORMALIZED_INPUT);
    FrameSubclass(view, [](const FrameHdr* hdr, const void* msg, void* out) -> u32 {
        // Takes over the 3D rendering alone and leaves all other messages to FrameDefProc.
        if (hdr->msgId != FRAME_MSG_RENDER_3D) return FrameDefProc(hdr, msg, out);
        FrameSetProjection(hdr->frameId, 1, 100, GR_PERSPECTIVE_HEIGHT);
        GrTransformLoadIdentity(GR_TRANSFORM_VIEW);
        // Up is negative z here, so an eye at z -3 looks down on the box around the origin.
        GrTransformLookAt(GR_TRANSFORM_VIEW, {4, 3, -3}, {}, {0, 0, -1});
        const HGrMaterial material = GrBuildSolidMaterial(0xFFC08030);
        const HGrGeoset box = GrBuildBoxGeoset({-1, -1, -1}, {1, 1, 1});
        const HGrModel model = GrModelCreate(1, &box, &material);
        GrModelSetFrustum(model);
        GrDeviceRender({}, {&model, 1}, 0);
        // The model, geoset and material are built anew at each rendering, so each rendering has
        // to give them back too.
        HandleClose(model);
        HandleClose(box);
        HandleClose(material);
        return 0;
    });

    const auto plain = [](u32 layer) {
        // Copies the layer into the inner closure, which is called long after plain has returned.
        return [layer](FrameId id, const FrameMsgDraw& msg) {
            if (msg.layers >> layer & 1) FrameDrawPart(id, 1, 0, msg.clientRect, layer);
        };
    };
    // Crosses the right edge of the list's window at x 240 and the left edge of the scene's at x
    // 300, so it shows how an overlay lies over both.
    picture.Add(FRAME_ROOT, {220, 440, 320, 470}, plain(FRAME_TITLE_LAYER), FRAME_STYLE_OVERLAY);
    // Reaches to x 270 in a parent 200 wide, which shows what becomes of a popup outside its
    // parent.
    const FrameId popup = picture.Add(window, {150, 20, 270, 60}, plain(FRAME_BORDER_LAYER), FRAME_STYLE_POPUP);
    // Less wide than the two sides of its border.
    picture.Add(popup, {4, 4, 16, 36}, [&](FrameId id, const FrameMsgDraw& msg) {
        if (msg.layers & 1)
            FrameAddArtBorderThirds(id, msg.frameRect, art.panel.c_str(), {32, 32}, GR_TEXOP_BLEND, 0, 0);
    });
    // The gamepad's pointer, with the cursor of what it points at.
    const GamepadPointerCreate create{art.panel.c_str(), 24};
    FrameSetRect(FrameCreate(FRAME_ROOT, 0, 0, GamepadPointerProc, &create), {520, 420}, {64, 64});
    const HGrTexture cursor = GrTextureCreateFromFile(art.icons.c_str(), 0);
    GamepadSetOverlayImage(cursor);
    HandleClose(cursor);

    picture.Tick();
    EXPECT_TRUE(picture.m_device.LooksLike("Layers"));
    HandleClose(list);
}

TEST(FramePicture, AFrameThatBeginsToCutOffItsContentLeavesTheNextOneWhole) {
    CFramePicture picture({100, 100});
    const auto fill = [](FrameId id, const FrameMsgDraw& msg) {
        if (msg.layers >> FRAME_BOX_LAYER & 1) FrameDrawPart(id, 1, 0, msg.clientRect, FRAME_BOX_LAYER);
    };
    // Taken from the screen and not written as 100, because frames are placed in units, which need
    // not be pixels.
    const auto [width, height] = FrameGetScreen().size;
    const FrameId first = picture.Add(FRAME_ROOT, {0, 0, width / 4, height}, fill);
    FrameSetLayer(picture.Add(FRAME_ROOT, {width / 2, 0, width, height}, fill), 1);
    // Rows follow each other in steps of 100, so this is row 50, column 75, within the right half
    // that the second frame covers.
    const auto getColor = [&] { return picture.m_device.Read()[50 * 100 + 75]; };  // in the middle of the next one
    picture.Tick();
    const GrColor color = getColor();
    // Column 35 lies between the frames, the first ending at 25 and the next beginning at 50. If
    // the two colors were equal, the box wouldn't have been drawn and the last comparison would
    // prove nothing.
    EXPECT_NE(color, picture.m_device.Read()[50 * 100 + 35]);
    // A scroll of zero moves nothing, but with it the first frame begins to clip. The next frame,
    // on a layer above, has to keep its color.
    FrameSetScroll(first, {});
    picture.Tick();
    EXPECT_EQ(getColor(), color);
}

TEST(FramePicture, AModelIsSeenFromWhereTheControlSays) {
    CFramePicture picture({100, 100});
    const FrameId view = FrameCreate(FRAME_ROOT, FRAME_STYLE_NORMALIZED_INPUT, 0, Ctl3dModelProc, nullptr);
    FrameSetRect(view, {0, 0}, FrameGetScreen().size);
    // White light at full strength, as isWhite accepts no shade below 0xFFFFFF.
    Ctl3dModelSetLight(view, {1, 0, 0}, {255, 255, 255}, 1, {255, 255, 255}, 1);
    Ctl3dModelSetModel(view, u"None.mdl");  // a white column, 72 high
    // Masks the alpha away, so that only red, green and blue count.
    const auto isWhite = [&](u32 x, u32 y) { return (picture.m_device.Read()[y * 100 + x] & 0xFFFFFF) == 0xFFFFFF; };
    // Up is negative z, so -36 is half the height of the column. Eye and target share it, which
    // makes the view level and puts the column in the middle, with background left at row 5.
    Ctl3dModelSetEye(view, {-400, 0, -36});
    Ctl3dModelSetTarget(view, {0, 0, -36});
    picture.Tick();
    EXPECT_TRUE(isWhite(50, 50));
    EXPECT_FALSE(isWhite(50, 5));
    // The eye stays at 36 while the target rises to 110, so the view tilts up and the column sinks
    // in the picture. Rows count from the top, hence it leaves row 50 and still covers row 80.
    Ctl3dModelSetTarget(view, {0, 0, -110});  // above it
    picture.Tick();
    EXPECT_FALSE(isWhite(50, 50));
    EXPECT_TRUE(isWhite(50, 80));
}
