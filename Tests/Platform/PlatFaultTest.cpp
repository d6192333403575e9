/*
 * Provokes real faults, hangs and frozen threads and checks what the guards, the stack walk and
 * the memory reader make of them. A test hands a faulting function to PlatGuardRun, whose filter
 * copies the fault into s_fault and decides whether execution goes on, and the test then reads the
 * copy. The fixture installs the handlers before each test and gives the signals back to the
 * system afterwards.
 */
#include "Platform/PlatFault.h"

#include <gtest/gtest.h>
#include <signal.h>
#include <unistd.h>

#include <atomic>
#include <cstring>
#include <thread>

namespace {

PlatFault s_fault;
// Only a breakpoint is continued, because execution can go on behind it. An access that failed
// would fail again, so the guard is left instead.
EPlatFilter KeepFault(const PlatFault& fault) {
    s_fault = fault;
    return fault.code == PLAT_FAULT_BREAKPOINT ? PLAT_FILTER_CONTINUE : PLAT_FILTER_LEAVE;
}

// Each call keeps a volatile array of 256 words, which is 1 KiB, on the stack. The addition after
// the inner call keeps it from becoming a jump that reuses the frame. The depth would have to wrap
// to zero to end this, and the stack runs out long before.
[[gnu::noinline]] u32 Recurse(volatile u32* depth) {
    volatile u32 room[256];
    room[0] = *depth + 1;
    *depth = room[0];
    return *depth ? Recurse(depth) + room[0] : 0;
}

void ReadNowhere(void* address) {
    [[maybe_unused]] volatile u32 value = *static_cast<volatile u32*>(address);
}
void WriteNowhere(void* address) {
    *static_cast<volatile u32*>(address) = 1;
}
void OverflowStack(void*) {
    volatile u32 depth = 0;
    Recurse(&depth);
}
// The flag is set behind the breakpoint, so it turns true only if the filter's answer really
// resumes the function.
void Break(void* ran) {
    asm volatile("int3");
    *static_cast<bool*>(ran) = true;
}
void Hang(void*) {
    for (;;)
        pause();
}

class PlatFaultTest : public testing::Test {
protected:
    void SetUp() override {
#ifdef __SANITIZE_THREAD__
        GTEST_SKIP() << "the thread sanitizer loses its way when a handler is left by a jump";
#endif
        PlatFaultStart(nullptr);
    }
    void TearDown() override {
        // With the default actions back, a crash in a later test ends the process as usual instead
        // of reaching these handlers.
        for (const int signal : {SIGSEGV, SIGBUS, SIGILL, SIGFPE, SIGTRAP, SIGABRT})
            ::signal(signal, SIG_DFL);
    }
};

TEST_F(PlatFaultTest, AGuardOutlivesFaultsAndNamesThem) {
    EXPECT_FALSE(PlatGuardRun(ReadNowhere, reinterpret_cast<void*>(0x1230), KeepFault));
    EXPECT_EQ(s_fault.code, PLAT_FAULT_ACCESS);
    EXPECT_EQ(s_fault.address, 0x1230u);
    EXPECT_FALSE(s_fault.isWrite);

    EXPECT_FALSE(PlatGuardRun(WriteNowhere, reinterpret_cast<void*>(0x1230), KeepFault));
    EXPECT_TRUE(s_fault.isWrite);

    for (u32 i = 0; i < 3; ++i) {  // the stack's end must work again and again, on every thread
        EXPECT_FALSE(PlatGuardRun(OverflowStack, nullptr, KeepFault));
        EXPECT_EQ(s_fault.code, PLAT_FAULT_STACK);
        std::thread([] {
            // A thread's alternate signal stack is its own, and a handler can't run on a stack
            // that is used up, so the new thread must call this itself before it overflows.
            PlatFaultThreadStart();
            EXPECT_FALSE(PlatGuardRun(OverflowStack, nullptr, KeepFault));
        }).join();
        // The other thread wrote s_fault, and the join before this makes it readable here without
        // a lock.
        EXPECT_EQ(s_fault.code, PLAT_FAULT_STACK);
    }

    bool ran = false;
    EXPECT_TRUE(PlatGuardRun(Break, &ran, KeepFault));
    EXPECT_TRUE(ran);
    // The instruction int3 is the single byte 0xCC. Finding it here means that the reported
    // address is that of the breakpoint itself and not of what follows it.
    EXPECT_EQ(*reinterpret_cast<const u8*>(s_fault.instruction), 0xCC);
}

TEST_F(PlatFaultTest, AFaultOfTheFilterReachesTheOuterGuard) {
    const auto inner = [](void*) {
        // The guarded function reads but its filter writes, so isWrite tells below which of the
        // two faults the outer guard received.
        PlatGuardRun(ReadNowhere, reinterpret_cast<void*>(0x1230), [](const PlatFault&) {
            WriteNowhere(reinterpret_cast<void*>(0x1230));
            return PLAT_FILTER_LEAVE;
        });
        ADD_FAILURE() << "the inner guard must not go on";
    };
    EXPECT_FALSE(PlatGuardRun(inner, nullptr, KeepFault));
    EXPECT_TRUE(s_fault.isWrite);
}

TEST_F(PlatFaultTest, ALimitEndsWhatHangs) {
    // Hang never returns by itself and no filter is given, so false can only come from the limit
    // of 50.
    EXPECT_FALSE(PlatGuardRun(Hang, nullptr, nullptr, 50));
}

[[gnu::noinline]] void Outer(PlatThreadState* state);
[[gnu::noinline]] void Inner(PlatThreadState* state) {
    // The registers are those of Outer, which called this function. That is why the walk has Outer
    // and not Inner as frame 0.
    PlatRegistersOfCaller(&state->registers);
    PlatStackWalk(state);
}
[[gnu::noinline]] void Outer(PlatThreadState* state) {
    Inner(state);
    // Something must follow the call, or it could become a jump and Outer would have no frame to
    // be found.
    asm volatile("");
}

TEST_F(PlatFaultTest, AStackWalkBeginsAtTheCallerAndNamesFunctions) {
    static PlatThreadState state;
    Outer(&state);
    ASSERT_GT(state.frames, 2u);
    EXPECT_EQ(std::string(state.frame[0].name).substr(0, 7), "Outer+0");
    EXPECT_NE(std::strstr(state.frame[1].name, "::TestBody+0x"), nullptr) << state.frame[1].name;
}

struct Sleeper {
    std::atomic<i32> id{0};
    std::atomic<bool> isDone{false};
};
[[gnu::noinline]] void SleepUntilDone(Sleeper* sleeper) {
    while (!sleeper->isDone)
        usleep(1000);
}

TEST_F(PlatFaultTest, AFrozenThreadShowsItsStackAndGoesOn) {
    Sleeper sleeper;
    std::thread thread([&] {
        sleeper.id = gettid();
        SleepUntilDone(&sleeper);
    });
    // Only the thread itself can ask for its id, and it must be known before anything can be
    // frozen.
    while (!sleeper.id)
        usleep(100);
    static PlatThreadState state;
    ASSERT_TRUE(PlatThreadFreeze(sleeper.id, &state));
    bool isFound = false;
    // The thread is most likely caught inside usleep, so the function may stand at any depth and
    // all frames are searched.
    for (u32 i = 0; i < state.frames; ++i)
        isFound |= std::strstr(state.frame[i].name, "SleepUntilDone+0x") != nullptr;
    EXPECT_TRUE(isFound);
    // The thaw must come before the join, since a frozen thread would never see isDone and the
    // join would wait forever.
    PlatThreadsThaw();
    sleeper.isDone = true;
    thread.join();
    EXPECT_FALSE(PlatThreadFreeze(sleeper.id, &state)) << "a thread that has ended";
    PlatThreadsThaw();
}

TEST_F(PlatFaultTest, MemoryIsReadWithoutFaults) {
    const u32 value = 7;
    u32 copy = 0;
    EXPECT_TRUE(PlatMemoryRead(reinterpret_cast<u64>(&value), &copy, sizeof copy));
    EXPECT_EQ(copy, 7u);
    // Address 16 lies in the first page, which isn't mapped. The answer must be false, not a
    // signal.
    EXPECT_FALSE(PlatMemoryRead(16, &copy, sizeof copy));
}

}  // namespace
