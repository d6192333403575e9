/*
 * Runs a chain of floating-point work over eight blocks of numbers and compares its state with a
 * table of known results. Step handles one block at a time: one round of steps fills the blocks,
 * and the later rounds run Work on them and check its answer. OsHardwareTest does as many steps as
 * fit the budget and keeps its place in s_test, so the next call goes on from there. Nothing here
 * calls OsHardwareFailure; acting on a false answer is left to the caller.
 */
#include "Base/OsHardwareTest.h"

#include <algorithm>
#include <bit>

#include "Base/ExeTime.h"
#include "Base/OsHardwareStates.h"
#include "Base/Str.h"
#include "Platform/PlatFault.h"
#include "Platform/PlatMessage.h"

namespace {

constexpr u32 BLOCKS = 8;
// In numbers, not bytes. Work masks its indices with 0xFFFF, so a smaller block would be overrun.
constexpr u32 BLOCK_SIZE = 0x10000;
// One known state for each pass. It holds for every block, since they are all filled alike and
// start from state 0.
constexpr u32 PASSES = arrsize(OS_HARDWARE_STATES);
constexpr u32 ROUNDS = 1024;
constexpr u32 MIN_STEPS = 10;

struct Test {
    f64* data = nullptr;
    u32 block = 0;
    u32 pass = PASSES;  // the next steps fill the blocks
    u32 states[BLOCKS] = {};
    bool hasFailed = false;
    u64 steps = 0;
    u64 ms = 0;
};
Test s_test;
char s_caption[256] = "The application";

u32 HighWord(f64 value) {
    return static_cast<u32>(std::bit_cast<u64>(value) >> 32);
}

// Numbers that depend on all before them, in places that depend on the numbers.
u32 Work(f64* block, u32 m) {
    for (u32 round = 0; round < ROUNDS; ++round) {
        m += 0x10293841;
        const u32 i1 = m & 0xFFFF;
        const f64 a1 = block[i1];
        m *= HighWord(a1);
        const u32 i2 = m & 0xFFFF;
        const f64 a2 = block[i2];
        m ^= HighWord(a2);
        const u32 i3 = m & 0xFFFF;
        const f64 a3 = block[i3];
        m -= HighWord(a3);

        // The indices may coincide, and the second and third lines read the block again to see
        // what was just stored. The known states depend on this order and on the exact arithmetic,
        // so regrouping a sum would make a sound machine fail.
        block[i1] = a2 + a1;
        block[i2] = a3 + block[i2];
        block[i3] = block[i3] + block[i3];

        const u32 i4 = m & 0xFFFF;
        const f64 y = block[i4] + block[i1];
        block[i4] = y;
        const f64 p = block[i1], q = block[i2], r = block[i3];
        f64 z = p * q / (y + (p + q + r));
        for (u32 i = 0; i < 64 && z > 4294967295.0; ++i)  // a broken machine could have made it infinite
            z *= 0x1p-16;
        block[i4] = z;
    }
    return m;
}

void Step() {
    Test& t = s_test;
    f64* const block = t.data + t.block * BLOCK_SIZE;
    if (t.pass == PASSES) {
        for (u32 i = 0; i < BLOCK_SIZE; ++i)
            block[i] = i + 1.0;
        t.states[t.block] = 0;
    } else {
        // The state goes into the block's next pass, so each pass builds on the results of the
        // ones before.
        t.states[t.block] = Work(block, t.states[t.block]);
        if (t.states[t.block] != OS_HARDWARE_STATES[t.pass]) t.hasFailed = true;
    }
    if (++t.block < BLOCKS) return;
    t.block = 0;
    // After the last pass this reaches PASSES again, which refills the blocks and starts the whole
    // test over.
    t.pass = t.pass == PASSES ? 0 : t.pass + 1;
}

}  // namespace

bool OsHardwareTest(u32 budgetMs) {
    Test& t = s_test;
    if (!t.data) t.data = static_cast<f64*>(PlatPagesAlloc(BLOCKS * BLOCK_SIZE * sizeof(f64)));
    if (!t.data) return true;  // no memory is no fault of the processor
    CExeClock clock;
    const u32 start = clock.GetMs();
    // Scales the budget by the speed so far: if 200 steps took 50 ms, a budget of 10 ms gives 40
    // steps. The first call has no measurement and does MIN_STEPS, which is also the least a later
    // call plans, however small its budget.
    const u64 steps = std::max<u64>(MIN_STEPS, t.ms ? budgetMs * t.steps / t.ms : 0);
    for (u64 i = 0; i < steps && !t.hasFailed; ++i)
        Step();
    t.steps += steps;
    t.ms += clock.GetMs() - start;
    return !t.hasFailed;
}

void OsSetAppCaption(const char* text) {
    StrCopy(s_caption, text, sizeof s_caption);
}

void OsHardwareFailure() {
    char text[512];
    StrPrintf(text,
              "%s detected a possible hardware malfunction. This may be due to a faulty or overheating processor or "
              "memory chip. The application will now terminate.",
              s_caption);
    char16_t wideCaption[sizeof s_caption], wideText[sizeof text];
    OsStrToWide(wideCaption, s_caption, arrsize(wideCaption));
    OsStrToWide(wideText, text, arrsize(wideText));
    PlatMessageShow(wideCaption, wideText);
    PlatProcessEnd(1);
}
