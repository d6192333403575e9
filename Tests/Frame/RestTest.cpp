/*
 * Shows that a scene at rest costs nothing, by counting allocations, messages, draws and the bytes
 * sent to a device. A malloc defined here replaces the library's in the whole test program and
 * counts each call. Both tests first tick until the scene has settled, then set the counters to
 * zero and tick on.
 */
#include <cstdlib>

#include "Frame/FrameScene.h"
#include "Graphics/GrDevice.h"
#include "Graphics/GrPerf.h"

// The sanitizers bring an allocator of their own.
#if !defined(__SANITIZE_ADDRESS__) && !defined(__SANITIZE_THREAD__)

namespace {
u32 s_allocations;
}

extern "C" void* __libc_malloc(std::size_t bytes);
// The program's own definition goes before that of the C library. It hands on to __libc_malloc,
// since a call to malloc would end up here again.
extern "C" void* malloc(std::size_t bytes) {
    ++s_allocations;
    return __libc_malloc(bytes);
}

TEST(FrameTick, AllocatesNothingWhileNothingChanges) {
    CFrameScene scene;
    scene.Mute();
    u32 messages = 0;
    for (u32 i = 0; i < 100; ++i) {
        const f32 x = static_cast<f32>(i) * 10;
        scene.Add("f", "", {x, 0, x + 10, 100}, 0, [&](const FrameHdr& hdr, const void*, void*) {
            // The comparison adds 0 or 1. Hit tests are questions that a pointer raises and aren't
            // counted.
            messages += hdr.msgId != FRAME_MSG_HIT_TEST_FRAME && hdr.msgId != FRAME_MSG_HIT_TEST;
        });
    }
    scene.Move(55, 50);
    scene.Tick();
    scene.Tick();
    messages = 0;
    s_allocations = 0;
    for (u32 i = 0; i < 100; ++i)
        scene.Tick();
    EXPECT_EQ(messages, 0u);
    // Visits the middle of each frame in turn, for i = 7 x 75 in the frame from 70 to 80. Messages
    // must flow now, yet the count of allocations still runs from before the idle ticks.
    for (u32 i = 0; i < 100; ++i)
        scene.Move(static_cast<f32>(i) * 10 + 5, 50);
    EXPECT_GT(messages, 100u);
    EXPECT_EQ(s_allocations, 0u);
}

TEST(FrameTick, DrawsTheSameAgainWithoutAsking) {
    static u64 s_bytes;
    // Takes the place of the null interface's entry to count the bytes of its commands. The
    // earlier entry is put back at the end. The total is static because a function pointer can't
    // carry captures.
    const DdiExecute before = DdiSetEntry(GR_INTERFACE_NULL, [](u32, u32 bytes, const GrCommand*) {
        s_bytes += bytes;
        return u32{DDI_RESULT_OK};
    });
    const HGrDevice device = GrDeviceCreate(GR_INTERFACE_NULL);
    {
        CFrameScene scene;
        u32 draws = 0;
        for (u32 i = 0; i < 100; ++i) {
            const f32 x = static_cast<f32>(i) * 10;
            scene.Add("f", "", {x, 0, x + 10, 100}, 0, [&](const FrameHdr& hdr, const void* msg, void*) {
                if (hdr.msgId != FRAME_MSG_DRAW) return;
                ++draws;
                FrameAddText(hdr.frameId, u"a", 1, static_cast<const FrameMsgDraw*>(msg)->clientRect, 0, 0, 0, 0,
                             nullptr, nullptr, FRAME_TEXT_LAYER);
            });
        }
        const auto tick = [&] {
            scene.Tick();
            FrameContentTick(0.016f);
            FrameCacheRender(0.016f);
            // Cleared right before the frame ends, so the result holds only what ending it sends.
            s_bytes = 0;
            GrDeviceEndFrame({});
            return s_bytes;
        };
        for (u32 i = 0; i < 50; ++i)  // also for the pictures that earlier tests have left to be copied
            tick();
        const u64 bytes = tick();
        EXPECT_GE(bytes, sizeof(DdiCmdDrawGeoset));
        // One letter is a rectangle of two triangles, and each of the 100 frames shows one.
        EXPECT_EQ(GrPerfGetCounter(GR_COUNTER_TRIANGLES, GR_PERIOD_LAST_FRAME), 2 * 100u);
        draws = s_allocations = 0;
        for (u32 i = 0; i < 100; ++i)
            EXPECT_EQ(tick(), bytes);
        EXPECT_EQ(draws, 0u);
        EXPECT_EQ(s_allocations, 0u);

        // What is gone is drawn no more, even if somebody looks for frames before the next tick.
        for (i32 code = 1; code <= 50; ++code)
            FrameDestroy(FrameGetChild(FRAME_ROOT, code));
        u32 element;
        // Asks at the place of the first frame, which has just been destroyed, before a tick has
        // followed.
        FrameHitTest({5, 50}, 0, &element);
        tick();
        EXPECT_EQ(GrPerfGetCounter(GR_COUNTER_TRIANGLES, GR_PERIOD_LAST_FRAME), 2 * 50u);
    }
    HandleClose(device);
    DdiSetEntry(GR_INTERFACE_NULL, before);
}

#endif
