#include <gtest/gtest.h>

#include "Frame/FrameScene.h"
#include "Graphics/GrTexture.h"
#include "Graphics/Picture.h"

// Without a device that has a cursor of its own the engine draws one. Then it can be seen in the picture.
TEST(FrameCursor, IsDrawnOnTheScreen) {
    CFrameScene scene;  // before there is a device
    FrameSetScreen({1024, 768}, 1);
    FrameRelayoutAll();
    FrameCursorRebuild();
    const FrameId frame = scene.Add("frame", "", {0, 0, 100, 100});
    CPictureDevice device({1024, 768});
    constexpr GrColor BACK = 0x30506A, BLACK = 0, WHITE = 0xFFFFFF;
    // The pointer aims at the centre of a pixel, which is the cursor's hot spot. Two rows below it.
    const auto look = [&](u32 x, u32 y) {
        scene.Tick();
        FrameCursorSetPointer({(static_cast<f32>(x) + 0.5f) / 1024, (static_cast<f32>(y) + 0.5f) / 768});
        GrDeviceClear({}, GR_CLEAR_COLOR | GR_CLEAR_DEPTH, BACK);
        FrameCursorDraw();
        const std::vector<GrColor> pixels = device.Read();
        const u32 place = (767 - y) * 1024 + x;
        return std::vector<GrColor>{pixels[place] & 0xFFFFFF, pixels[place + 2 * 1024 + 1] & 0xFFFFFF,
                                    pixels[place - 1] & 0xFFFFFF};
    };
    const std::vector<GrColor> arrow{BLACK, WHITE, BACK};
    const auto showsPicture = [&] {  // whose file is read on another thread
        GrTextureWaitForFiles();
        GrDeviceEndFrame({});
        return look(500, 300) != arrow;
    };
    EXPECT_EQ(look(500, 300), arrow);
    EXPECT_EQ(look(1000, 700), arrow);
    const std::u16string panel = TestFilePath("Frame/Art/Panel.tga");
    FrameSetCursor(frame, panel.c_str(), {1, 16});  // on its light edge
    EXPECT_EQ(look(500, 300), arrow) << "the pointer is elsewhere";
    FrameActivateCursor(FrameFromId(frame));
    EXPECT_TRUE(showsPicture());
    EXPECT_EQ(look(500, 300)[2], 0x14100Cu);
    FrameActivateCursor(nullptr);
    EXPECT_EQ(look(500, 300), arrow);
    FrameActivateCursor(FrameFromId(frame));
    EXPECT_TRUE(showsPicture());
    FrameClearCursor(frame);
    EXPECT_EQ(look(500, 300), arrow);
    FrameSetCursorImage(frame, panel.c_str());  // over the arrow, with its hot spot
    EXPECT_TRUE(showsPicture());
    FrameDestroy(frame);
    EXPECT_EQ(look(500, 300), arrow);

    FrameShowCursor(false);
    FrameShowCursor(false);
    FrameShowCursor(true);
    EXPECT_FALSE(FrameIsCursorShown());
    EXPECT_EQ(look(500, 300), (std::vector<GrColor>{BACK, BACK, BACK}));
    FrameShowCursor(true);
    EXPECT_EQ(look(500, 300), arrow);
}

TEST(FrameCursor, TellsOnlyWhenItComesOrGoes) {
    CFrameScene scene;
    std::string told;
    const FrameId id = scene.Add("a", "", {}, 0, [&](const FrameHdr& hdr, const void* msg, void*) {
        if (hdr.msgId == FRAME_MSG_CURSOR_SHOW) told += FrameParam(msg) ? '+' : '-';
    });
    FrameSubscribeMsg(id, FRAME_MSG_CURSOR_SHOW);
    for (const bool show : {false, false, true, true, true, false})
        FrameShowCursor(show);
    EXPECT_EQ(told, "-+");
}
