/*
 * Measures the idle cost and the frame pacing of the event loop against plain loops around
 * SDL_Delay. Four functions each return their numbers as a vector; the static CApart objects
 * register them by name, and Measure has each run in its own process. The first number becomes the
 * benchmark's time, and a second one, if there is any, goes into the label.
 */
#include <SDL.h>
#include <benchmark/benchmark.h>
#include <sys/resource.h>

#include <algorithm>
#include <cmath>
#include <vector>

#include "Apart.h"
#include "Base/Io.h"
#include "Event/Event.h"
#include "Platform/PlatTime.h"

// What the main loop itself costs and how even its frames are. The times shown are not those of the benchmark:
// IdleSecond is the processor time of all threads in one second without a window, FrameJitter the median deviation
// from 60 frames a second; nine of ten frames are closer than the label says. The peer is SDL_Delay in a loop.

namespace {

constexpr f64 FRAME_SECONDS = 1.0 / 60;

f64 Now() {
    return static_cast<f64>(PlatTimeCounter()) / PLAT_COUNTER_FREQUENCY;
}

f64 ProcessorSeconds() {
    rusage usage;
    getrusage(RUSAGE_SELF, &usage);
    const auto seconds = [](const timeval& time) { return static_cast<f64>(time.tv_sec) + 1e-6 * time.tv_usec; };
    return seconds(usage.ru_utime) + seconds(usage.ru_stime);
}

std::vector<f64> IdleSecond() {
    // The handlers are plain functions without captures, so they share their state through
    // statics. Each process runs this once, so nothing is left over from an earlier run.
    static f64 s_start, s_used;
    EventContextCreate(
        [](const EventInfo&, const void*) {
            s_start = Now();
            s_used = ProcessorSeconds();
            EventTimerCreate(
                2,
                [](const EventTimer&) {
                    // Until here s_used holds the reading at the start; now it becomes a share.
                    // 0.01 seconds of processor time over 2 seconds give 0.005.
                    s_used = (ProcessorSeconds() - s_used) / (Now() - s_start);
                    EventQuit();
                },
                nullptr);
        },
        {}, nullptr);
    IoWaitForExit();
    return {s_used};
}

std::vector<f64> IdleSecondOfDelays() {
    const f64 start = Now(), used = ProcessorSeconds();
    while (Now() - start < 2)
        SDL_Delay(16);
    return {(ProcessorSeconds() - used) / (Now() - start)};
}

std::vector<f64> Jitter(const std::vector<f64>& times) {
    std::vector<f64> deviations;
    // 180 times make 179 distances, of which entry 89 is the median and entry 161 the ninth tenth.
    // Fewer than two times would leave nothing to index.
    for (std::size_t i = 1; i < times.size(); ++i)
        deviations.push_back(std::abs(times[i] - times[i - 1] - FRAME_SECONDS));
    std::ranges::sort(deviations);
    return {deviations[deviations.size() / 2], deviations[deviations.size() * 9 / 10]};
}

std::vector<f64> FrameJitter() {
    static std::vector<f64> s_times;
    EventContextCreate(
        [](const EventInfo&, const void*) {
            EventSetFrameRateLimit(60);
            EventRegisterHandler(
                EVENT_FRAME,
                [](const EventInfo&, const void*) {
                    s_times.push_back(Now());
                    if (s_times.size() == 180) EventQuit();
                },
                0);
        },
        {}, nullptr);
    IoWaitForExit();
    return Jitter(s_times);
}

std::vector<f64> FrameJitterOfDelays() {
    std::vector<f64> times;
    while (times.size() < 180) {
        const f64 now = Now();
        // The next frame counts from when the last one really came, so lateness is not made up
        // for. SDL_Delay takes whole milliseconds and the rest is rounded up: 16.2 become 17, as
        // 16 would wake too early.
        if (times.empty() || now - times.back() >= FRAME_SECONDS)
            times.push_back(now);
        else
            SDL_Delay(static_cast<u32>(std::ceil((times.back() + FRAME_SECONDS - now) * 1000)));
    }
    return Jitter(times);
}

void Measure(benchmark::State& state, const CApart& program) {
    std::vector<f64> result;
    for (auto _ : state) {
        result = program.Measure();
        if (result.empty()) return state.SkipWithError("it fails");
        state.SetIterationTime(result[0]);
    }
    // Only the jitter functions return a second number: 0.00025 seconds read "most 250 us".
    if (result.size() > 1) state.SetLabel("most " + std::to_string(static_cast<u32>(result[1] * 1e6)) + " us");
}

const CApart s_idle("Idle", IdleSecond), s_delays("Delays", IdleSecondOfDelays);
const CApart s_frames("Frames", FrameJitter), s_delayedFrames("DelayedFrames", FrameJitterOfDelays);

}  // namespace

// One iteration is enough, as each starts a process and runs for seconds.
BENCHMARK_CAPTURE(Measure, , s_idle)->Name("IdleSecond/ours")->UseManualTime()->Iterations(1);
BENCHMARK_CAPTURE(Measure, , s_delays)->Name("IdleSecond/sdl")->UseManualTime()->Iterations(1);
BENCHMARK_CAPTURE(Measure, , s_frames)->Name("FrameJitter/ours")->UseManualTime()->Iterations(1);
BENCHMARK_CAPTURE(Measure, , s_delayedFrames)->Name("FrameJitter/sdl")->UseManualTime()->Iterations(1);
