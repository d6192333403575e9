/*
 * Runs the whole event loop with a real device, each run in a program of its own. The event
 * context calls Start, which creates the device and a red root frame. RootProc checks a pixel
 * after each rendering and quits after the fifth, whereupon the quit handler shuts the frames
 * down. The second test records such a run, plays it back and examines a picture captured on the
 * way.
 */
#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <string>
#include <vector>

#include "Base/Io.h"
#include "Event/Event.h"
#include "Event/ProgramRun.h"
#include "Frame/FrModel.h"
#include "Graphics/GrDevice.h"
#include "Image/GrImage.h"
#include "Platform/PlatBase.h"

// The interface as the event system drives it. Tests of this name run first, before a device has started threads
// that a new process wouldn't have.

namespace {

constexpr u32 FRAMES = 5;
// These begin at zero in each run, because a run is a program of its own.
u32 s_frames;
f32 s_smoothed, s_raw;

// Covers the screen with red, and ends the program after some frames.
u32 RootProc(const FrameHdr* hdr, const void* msg, void* out) {
    switch (hdr->msgId) {
        case FRAME_MSG_CREATE:
            FrameSubscribeMsg(hdr->frameId, FRAME_MSG_UPDATE);
            // The count of frames and the call to EventQuit hang on this message, so without it
            // the run wouldn't come to its end.
            FrameSubscribeMsg(hdr->frameId, FRAME_MSG_RENDER_END);
            return 0;
        case FRAME_MSG_DRAW:
            FrameAddMaterialQuad(hdr->frameId, static_cast<const FrameMsgDraw*>(msg)->clientRect,
                                 FrameModelColorMaterial(0xFFFF0000), {1, 1}, {}, FRAME_BACKGROUND_LAYER);
            return 0;
        case FRAME_MSG_UPDATE:
            s_smoothed += static_cast<const FrameMsgUpdate*>(msg)->elapsed;
            s_raw += static_cast<const FrameMsgUpdate*>(msg)->rawElapsed;
            return 0;
        case FRAME_MSG_RENDER_END: {
            GrColor pixel = 0;
            EXPECT_TRUE(GrDeviceReadPixels({}, GR_FORMAT_XRGB8888, {1, 1}, &pixel));
            // The top byte of XRGB carries no color and is masked away before the comparison.
            EXPECT_EQ(pixel & 0xFFFFFF, 0xFF0000u);
            // Compares for equality, so that EventQuit is called once and not again by a late
            // frame.
            if (++s_frames == FRAMES) EventQuit();
            return 0;
        }
        default:
            return FrameDefProc(hdr, msg, out);
    }
}

void Start(const EventInfo&, const void*) {
    // Without DISPLAY there is no X server to connect to, so the run doesn't depend on a desktop.
    unsetenv("DISPLAY");
    const HGrDevice device = GrDeviceCreate(GR_INTERFACE_GLES3);
    GrDeviceSetModeMetric(device, GR_MODE_WINDOWED, GR_METRIC_WIDTH, 800);
    GrDeviceSetModeMetric(device, GR_MODE_WINDOWED, GR_METRIC_HEIGHT, 600);
    FrameInitialize(device);
    HandleClose(device);
    FrameCreate(FRAME_ROOT, FRAME_STYLE_FILL, 0, RootProc);
    EventRegisterHandler(
        EVENT_QUIT, [](const EventInfo&, const void*) { FrameShutdown(); }, 0);
}

}  // namespace

TEST(FrameStartDeathTest, DrawsWithEveryTick) {
    // The extra parentheses keep the lambda a single macro argument, whatever commas it contains.
    EXPECT_RUN(([] {
        EventContextCreate(Start, {}, nullptr);
        // The sums are complete only when the loop has ended, so the checks wait for it.
        IoWaitForExit();
        EXPECT_EQ(s_frames, FRAMES);
        EXPECT_GT(s_smoothed, 0);
        EXPECT_NEAR(s_smoothed, s_raw, 0.2f);  // even steps, which don't lose time
    }()));
}

TEST(FrameStartDeathTest, CapturesRunsThatArePlayedBack) {
    const std::filesystem::path before = std::filesystem::current_path();
    // The process id keeps test programs that run at the same time out of each other's folder.
    const std::filesystem::path folder = testing::TempDir() + "FrameStart" + std::to_string(getpid());
    std::filesystem::create_directories(folder);
    // Captures go to a relative path, so the working folder has to be one that can be thrown away.
    std::filesystem::current_path(folder);
    const std::u16string recording = PlatPathFromNative((folder / "Run").c_str());
    EXPECT_RUN(([&] {
        EventContextCreate(Start, {}, recording.c_str());
        IoWaitForExit();
    }()));
    // Made between the two runs, so the recording finds no such folder and the picture read below
    // stems from the playback.
    std::filesystem::create_directory("Capture");
    EXPECT_RUN(([&] {
        EventContextCreatePlayback(Start, recording.c_str());
        IoWaitForExit();
    }()));
    std::ifstream stream("Capture/00000001.bmp", std::ios::binary);
    const std::vector<char> file{std::istreambuf_iterator<char>(stream), {}};
    // Leaves the folder before deleting it, and does both before the ASSERT below, which would end
    // the test and leave the files behind.
    std::filesystem::current_path(before);
    std::filesystem::remove_all(folder);
    u8** bits = nullptr;
    Coord2u dims;
    u32 format;
    ASSERT_TRUE(GrImageRead({reinterpret_cast<const u8*>(file.data()), file.size()}, &bits, nullptr, &format, &dims));
    // Start asks for 800 by 600, but a playback has its own size.
    EXPECT_EQ(dims, (Coord2u{640, 480}));
    // The bytes are added as int and can't wrap, so the sum is 0 only if both are.
    EXPECT_EQ(bits[0][0] + bits[0][1], 0);  // blue and green
    EXPECT_EQ(bits[0][2], 0xFF);
    GrImageFree(bits);
}
