#include <SDL.h>
#include <benchmark/benchmark.h>
#include <sys/resource.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <cmath>
#include <vector>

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

struct Result {
    f64 seconds, most;
};

// In a process of its own: a run of the event system ends for good.
Result Run(Result (*program)()) {
    int ends[2];
    Result result{};
    if (pipe(ends)) return result;
    const pid_t process = fork();
    if (!process) {
        result = program();
        _exit(write(ends[1], &result, sizeof result) != sizeof result);
    }
    if (read(ends[0], &result, sizeof result) != sizeof result) result = {};
    waitpid(process, nullptr, 0);
    close(ends[0]);
    close(ends[1]);
    return result;
}

Result IdleSecond() {
    static f64 s_start, s_used;
    EventContextCreate(
        [](const EventInfo&, const void*) {
            s_start = Now();
            s_used = ProcessorSeconds();
            EventTimerCreate(
                2,
                [](const EventTimer&) {
                    s_used = (ProcessorSeconds() - s_used) / (Now() - s_start);
                    EventQuit();
                },
                nullptr);
        },
        {}, nullptr);
    IoWaitForExit();
    return {s_used, 0};
}

Result IdleSecondOfDelays() {
    const f64 start = Now(), used = ProcessorSeconds();
    while (Now() - start < 2)
        SDL_Delay(16);
    return {(ProcessorSeconds() - used) / (Now() - start), 0};
}

Result Jitter(const std::vector<f64>& times) {
    std::vector<f64> deviations;
    for (std::size_t i = 1; i < times.size(); ++i)
        deviations.push_back(std::abs(times[i] - times[i - 1] - FRAME_SECONDS));
    std::ranges::sort(deviations);
    return {deviations[deviations.size() / 2], deviations[deviations.size() * 9 / 10]};
}

Result FrameJitter() {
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

Result FrameJitterOfDelays() {
    std::vector<f64> times;
    while (times.size() < 180) {
        const f64 now = Now();
        if (times.empty() || now - times.back() >= FRAME_SECONDS)
            times.push_back(now);
        else
            SDL_Delay(static_cast<u32>(std::ceil((times.back() + FRAME_SECONDS - now) * 1000)));
    }
    return Jitter(times);
}

void Measure(benchmark::State& state, Result (*program)()) {
    Result result{};
    for (auto _ : state) {
        result = Run(program);
        state.SetIterationTime(result.seconds);
    }
    if (result.most > 0) state.SetLabel("most " + std::to_string(static_cast<u32>(result.most * 1e6)) + " us");
}

}  // namespace

BENCHMARK_CAPTURE(Measure, idle, IdleSecond)->Name("IdleSecond/ours")->UseManualTime()->Iterations(1);
BENCHMARK_CAPTURE(Measure, delays, IdleSecondOfDelays)->Name("IdleSecond/sdl")->UseManualTime()->Iterations(1);
BENCHMARK_CAPTURE(Measure, frames, FrameJitter)->Name("FrameJitter/ours")->UseManualTime()->Iterations(1);
BENCHMARK_CAPTURE(Measure, delays, FrameJitterOfDelays)->Name("FrameJitter/sdl")->UseManualTime()->Iterations(1);
