#include <gtest/gtest.h>

#include "Mixer/Dsp/DSPInternal.h"
#include "Mixer/Profile/ProfileInternal.h"
#include "Platform/PlatNet.h"
#include "Platform/PlatTime.h"

using namespace Smix;

TEST(MixerProfile, TellsAToolTheGraphAndTheLoad) {
    constexpr u16 PORT = 39264;
    DSPGraph graph;
    ASSERT_EQ(graph.init(MixFormat{}, 16), ResultOk);
    DSPI* unit = nullptr;
    ASSERT_EQ(graph.createByType(DSPTypeMixer, &unit), ResultOk);
    ASSERT_EQ(graph.getTargetUnit()->addInputQueued(unit), ResultOk);

    ASSERT_EQ(profileCreate(PORT), ResultOk);
    ASSERT_EQ(profileCreate(PORT), ResultOk);  // a second system
    const int tool = PlatTcpConnect({0x7F000001, PORT}, 1000);
    ASSERT_NE(tool, PLAT_TCP_NONE);
    const auto subscribeToAll = [&] {  // in one piece, so that it comes at once
        constexpr u32 BYTES = 18;
        u8 commands[2 * BYTES] = {};
        commands[0] = commands[BYTES] = BYTES;
        commands[12] = ProfileDsp;
        commands[BYTES + 12] = ProfileCpu;
        EXPECT_EQ(PlatTcpSendAll(tool, commands), PLAT_TCP_DONE);
    };
    const auto update = [&] {
        PlatSleep(20);  // the packets travel, and the server's clock goes on
        EXPECT_EQ(profileUpdate(graph, {1, 2, 3}, 50), ResultOk);
    };
    subscribeToAll();
    update();

    struct Head {
        u32 bytes, time;
        u8 type, subtype;
        u16 reserved;
    } head;
    const auto receive = [&](void* data, u32 bytes) {
        u32 received = 0;
        EXPECT_TRUE(PlatTcpWait(tool, 2000));
        EXPECT_EQ(PlatTcpReceiveAll(tool, {static_cast<u8*>(data), bytes}, &received), PLAT_TCP_DONE);
    };
    receive(&head, sizeof head);
    EXPECT_EQ(head.type, ProfileCpu);
    ProfileUsage usage;
    receive(&usage, sizeof usage);
    EXPECT_EQ(usage.update, 3);

    receive(&head, sizeof head);
    EXPECT_EQ(head.type, ProfileDsp);
    ASSERT_EQ(head.bytes, sizeof head + 3 * 45u);  // root, target, mixer
    u8 units[3][45];
    receive(units, sizeof units);
    EXPECT_STREQ(reinterpret_cast<char*>(units[0] + 4), "SMIX SoundCard Unit");
    EXPECT_EQ(units[2][41], 2);  // two levels below the root

    subscribeToAll();  // again: no longer
    update();
    EXPECT_FALSE(PlatTcpWait(tool, 50));

    profileRelease();
    update();  // one system is left
    profileRelease();
    EXPECT_EQ(profileUpdate(graph, {}, 50), ResultUninitialised);
    PlatTcpClose(tool);
    graph.close();
}
