/*
 * Drives the device layer through its public calls with a CRecorder as the back end, and checks
 * which commands arrive, what their fields hold and in how many runs they come. The recorder
 * brings a default device, which an empty handle {} stands for, and its m_answer is the reply to
 * commands. Calls such as GrDeviceClear stay queued until a flush, the end of a frame or the
 * return to the back buffer hands them over.
 */
#include "Graphics/GrDevice.h"

#include <gtest/gtest.h>

#include "Event/Event.h"
#include "Graphics/EvtGr.h"
#include "Graphics/Recorder.h"
#include "Graphics/TextureInternal.h"

using Ids = std::vector<u32>;

TEST(Device, IsMadeOnlyWhenTheBackEndAgrees) {
    EXPECT_FALSE(GrDeviceCreate(GR_INTERFACE_NULL));  // the null device refuses everything
    EXPECT_FALSE(GrDeviceExists());
    // They start at 1, so the check below proves that a refused query writes zeros.
    u32 flags = 1, videoMemory = 1;
    EXPECT_FALSE(GrDeviceGetAdapterInfo(GR_INTERFACE_NULL, 0, {}, &flags, &videoMemory));
    EXPECT_EQ(flags | videoMemory, 0u);
    {
        CRecorder recorder;
        EXPECT_TRUE(GrDeviceExists());
        EXPECT_TRUE(GrDeviceGetAdapterInfo(GR_INTERFACE_NULL, 0, {}, &flags, &videoMemory));
        // A second device stays behind when the default one goes.
        const HGrDevice second = GrDeviceCreate(GR_INTERFACE_NULL);
        HandleClose(recorder.m_device);
        // The recorder closes what m_device holds when it goes, so the surviving handle must be
        // stored here or it would stay open.
        recorder.m_device = second;
        EXPECT_TRUE(GrDeviceExists());
        EXPECT_EQ(recorder.Ids(), (Ids{DDI_CMD_ADAPTER_INFO, DDI_CMD_CREATE, DDI_CMD_DESTROY}));
    }
    EXPECT_FALSE(GrDeviceExists());
}

TEST(Device, HandsOverChangedSettings) {
    CRecorder recorder;
    // Gives the pending mask of the validation it triggers, or 0 if no such command reached the
    // back end.
    const auto validate = [&] {
        recorder.Clear();
        GrDeviceValidate({});
        const auto records = recorder.All<DdiCmdValidate>();
        return records.empty() ? 0 : records[0].pending;
    };
    EXPECT_EQ(validate(), u32{GR_PENDING_ALL});
    EXPECT_EQ(validate(), 0u);
    GrDeviceSetModeMetric({}, GR_MODE_WINDOWED, GR_METRIC_WIDTH, 800);
    GrDeviceSetModeMetric({}, GR_MODE_WINDOWED, GR_METRIC_VSYNC, 1);
    GrDeviceSetModeMetric({}, GR_MODE_FULL_SCREEN, GR_METRIC_GAMMA, 1);  // not now
    EXPECT_EQ(validate(), u32{GR_PENDING_SIZE | GR_PENDING_REFRESH});
    GrDeviceSetModeMetric({}, GR_MODE_WINDOWED, GR_METRIC_WIDTH, 800);
    EXPECT_EQ(validate(), 0u);
    // What the back end marks is pending even with the old value, and stays so until it succeeds.
    recorder.m_callbacks->DdiSetDeviceMetric(recorder.m_deviceId, GR_MODE_WINDOWED, GR_METRIC_WIDTH, 800, true);
    recorder.m_answer = DDI_RESULT_FAILED;
    EXPECT_FALSE(GrDeviceValidate({}));
    recorder.m_answer = DDI_RESULT_OK;
    EXPECT_EQ(validate(), u32{GR_PENDING_SIZE});
    GrDeviceSetMode({}, GR_MODE_FULL_SCREEN);
    // Settings are kept for each mode: the switch makes all of them pending, the full-screen width
    // was never set, and the windowed 800 survives.
    EXPECT_EQ(validate(), u32{GR_PENDING_ALL});
    EXPECT_EQ(GrDeviceGetMetric({}, GR_METRIC_WIDTH), 0u);
    EXPECT_EQ(GrDeviceGetModeMetric({}, GR_MODE_WINDOWED, GR_METRIC_WIDTH), 800u);
}

TEST(Device, DoesNotShowTheFrameAfterAReset) {
    CRecorder recorder;
    recorder.m_callbacks->DdiDeviceReset(recorder.m_deviceId);
    EXPECT_EQ(GrDeviceGetResetCount({}), 1u);
    GrDeviceClear({}, GR_CLEAR_COLOR, 0xFF123456);
    GrDeviceEndFrame({});
    GrDeviceEndFrame({});
    EXPECT_EQ(recorder.Ids(), (Ids{DDI_CMD_CLEAR, DDI_CMD_PRESENT, DDI_CMD_PRESENT}));
    EXPECT_EQ(recorder.m_runs, 3u);
    // The frame under way at the reset is presented with skip set; that uses up the mark, so the
    // next one shows again.
    EXPECT_EQ(recorder.All<DdiCmdPresent>()[0].skip, 1u);
    EXPECT_EQ(recorder.All<DdiCmdPresent>()[1].skip, 0u);
}

TEST(Device, TheBackBufferKeepsItsViewport) {
    CRecorder recorder;
    const HGrTexture target = GrTextureCreateRenderTarget({64, 64}, false);
    GrDeviceSetViewport({}, {0, 0, 0.5f, 1});
    GrDeviceSetRenderTarget({}, target, true);
    GrDeviceSetViewport({}, {0.25f, 0.25f, 0.75f, 0.75f});
    EXPECT_EQ(recorder.m_runs, 0u);
    GrDeviceSetRenderTarget({}, {}, true);
    EXPECT_EQ(recorder.m_runs, 1u);
    const auto viewports = recorder.All<DdiCmdViewport>();
    // Each switch of target sends a viewport too: the left half, the whole target on entry, the
    // target's middle, then the left half again on return.
    ASSERT_EQ(viewports.size(), 4u);
    EXPECT_EQ(viewports[1].rect, (Rect4f{0, 0, 1, 1}));
    EXPECT_EQ(viewports[3].rect, (Rect4f{0, 0, 0.5f, 1}));
    EXPECT_EQ(recorder.All<DdiCmdSetRenderTarget>()[1].texture, DDI_INVALID_ID);
    HandleClose(target);
}

TEST(Device, RunsWhatCallbacksQueueInTheSameFlush) {
    CRecorder recorder;
    // Queues a command while the flush runs. It reacts to the clear alone, since reacting to its
    // own clip planes would never let the queue run dry.
    recorder.m_onRecord = [](const GrCommand& record) {
        if (record.id == DDI_CMD_CLEAR) GrDeviceSetClipPlanes({}, {});
    };
    GrDeviceClear({}, GR_CLEAR_COLOR, 0);
    EXPECT_TRUE(GrDeviceFlush({}));
    EXPECT_EQ(recorder.Ids(), (Ids{DDI_CMD_CLEAR, DDI_CMD_CLIP_PLANES}));
    EXPECT_EQ(recorder.m_runs, 2u);
    recorder.m_answer = DDI_RESULT_UNSUPPORTED;
    GrDeviceClear({}, GR_CLEAR_COLOR, 0);
    EXPECT_FALSE(GrDeviceFlush({}));
    recorder.m_answer = DDI_RESULT_OK;
    recorder.m_onRecord = nullptr;
}

TEST(Device, DropsWhatTheBackEndHolds) {
    CRecorder recorder;
    const HGrTexture textures[] = {GrBuildColorTexture(1), GrBuildColorTexture(2)};
    GrDevicePrepareTextures({}, textures);
    GrDeviceFlush({});
    ASSERT_EQ(recorder.Ids(), (Ids{DDI_CMD_TEXTURE_UPDATE}));
    const DdiCmdTextureUpdate& update = recorder.m_records[0].As<DdiCmdTextureUpdate>();
    u32 named = 0;
    for (u32 i = 0; i < update.wordCount; ++i)
        named += std::popcount(update.Words()[i]);
    EXPECT_EQ(named, 2u);
    const u32 id = GrTextureFromHandle(textures[0])->GetId();
    // One bit for each id in words of 32: id 37 would be bit 5 of word 1.
    EXPECT_TRUE(update.Words()[id / 32] >> id % 32 & 1);
    // Speaks for the back end, which now holds something for the first texture only, so closing
    // both leads to one destroy command.
    recorder.m_callbacks->DdiIdSetPresent(recorder.m_deviceId, DDI_ID_TEXTURE, id);
    recorder.Clear();
    HandleClose(textures[0]);
    HandleClose(textures[1]);
    GrDeviceFlush({});
    const auto destroyed = recorder.All<DdiCmdDestroyResource>();
    ASSERT_EQ(destroyed.size(), 1u);
    EXPECT_EQ(destroyed[0].type, u32{DDI_ID_TEXTURE});
    EXPECT_EQ(destroyed[0].resource, id);
}

TEST(Device, TheEventLayerKeepsIt) {
    CRecorder recorder;
    const HGrDevice device = recorder.m_device;
    // The recorder gets a reference of its own. Once both handles are closed below, only the event
    // layer's hold keeps the device alive.
    recorder.m_device = HandleDuplicate(device);
    EvtGrSetDevice(device);
    EXPECT_EQ(recorder.All<DdiCmdValidate>().size(), 1u);
    HandleClose(device);
    HandleClose(recorder.m_device);
    EXPECT_TRUE(GrDeviceExists());
    EvtGrReleaseDevice();  // as the context does when it is destroyed
    EventSetInteractiveDestroyHook(nullptr);
    EXPECT_FALSE(GrDeviceExists());
    recorder.m_device = GrDeviceCreate(GR_INTERFACE_NULL);
}
