#include <cstdlib>

#include "Frame/FrameScene.h"

// The sanitizers bring an allocator of their own.
#if !defined(__SANITIZE_ADDRESS__) && !defined(__SANITIZE_THREAD__)

namespace {
u32 s_allocations;
}

extern "C" void* __libc_malloc(std::size_t bytes);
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
    for (u32 i = 0; i < 100; ++i)
        scene.Move(static_cast<f32>(i) * 10 + 5, 50);
    EXPECT_GT(messages, 100u);
    EXPECT_EQ(s_allocations, 0u);
}

#endif
