/*
 * Feeds damaged copies of a file to the code under test and reports the seeds with which it
 * crashes or doesn't end. DamageTry forks a child for up to 1000 runs. The child sends its seed
 * through a pipe before each run, so when it dies the parent knows which one it was, adds a
 * failure and forks again from the next seed. A run gets a CDamage made from its seed alone, so
 * setting QZ_TEST_SEED to a reported number starts with that run.
 */
#include "Damage.h"

#include <gtest/gtest.h>
#include <sys/time.h>
#include <sys/wait.h>
#include <unistd.h>

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <cstring>

#include "Base/Riff.h"
#include "Platform/PlatTime.h"

namespace {

constexpr u32 RUN_SECONDS = 60;  // of the processor's time; well below one is usual
constexpr u32 RUNS_OF_A_PROCESS = 1000;
constexpr u32 MAX_FINDINGS = 10;

constexpr std::size_t RIFF_HEADER_BYTES = 5, CHUNK_HEADER_BYTES = 8;

// Cuts the value off at the end of the data: four bytes put at the last place but one write two.
// The place itself must lie within the data.
template <class T>
void Put(std::span<u8> data, std::size_t at, T value) {
    std::memcpy(&data[at], &value, std::min(sizeof value, data.size() - at));
}

// Picks among the chunks that have content, whatever their size, so that a small one isn't passed
// over for a big one; their headers stay whole. It goes by the sizes in the file and must see it
// before any damage. If the first chunk has 100 bytes, they start at 5 + 8 = 13 and the next
// header is at 113.
std::span<u8> ChooseChunk(CDamage& damage, std::span<u8> file) {
    if (RiffGetType(file) == RIFF_TYPE_INVALID) return file;
    std::vector<std::span<u8>> chunks;
    for (std::size_t at = RIFF_HEADER_BYTES; at + CHUNK_HEADER_BYTES < file.size();) {
        u32 bytes;
        std::memcpy(&bytes, &file[at + sizeof(u32)], sizeof bytes);
        at += CHUNK_HEADER_BYTES;
        if (bytes) chunks.push_back(file.subspan(at, bytes));
        at += bytes;
    }
    return chunks.empty() ? file : chunks[damage.Below(static_cast<u32>(chunks.size()))];
}

struct Report {  // before each run, and at the end
    u32 seed;
    u32 used;  // files that weren't refused
};

struct Plan {
    u32 endSeed = ~0u;
    u32 endMs = 0;  // 0: as long as it takes
    // The signed difference still holds when the clock wraps: with endMs at 0x10 and the clock at
    // 0xFFFFFFF0 it is -32, so the time isn't up.
    bool IsDone(u32 seed) const { return seed >= endSeed || (endMs && static_cast<i32>(PlatTimeMs() - endMs) >= 0); }
};

// The whole life of a child. It leaves by _exit, so that it neither writes out text that was
// buffered before the fork nor runs the exit handlers of the test.
[[noreturn]] void RunAll(Report report, const Plan& plan, int reports, const std::function<DamageRun()>& start) {
    constexpr itimerval PATIENCE{{}, {RUN_SECONDS, 0}};
    const auto tell = [&] {
        if (write(reports, &report, sizeof report) != sizeof report) _exit(2);
    };
    const DamageRun run = start();
    for (u32 left = RUNS_OF_A_PROCESS; left && !plan.IsDone(report.seed); --left, ++report.seed) {
        tell();
        // Set anew for each run. It counts processor time, and the SIGPROF that it sends kills a
        // process by default.
        setitimer(ITIMER_PROF, &PATIENCE, nullptr);
        CDamage damage(report.seed);
        report.used += run(damage);
    }
    // Carries the seed after the last run, which is where the next child begins.
    tell();
    _exit(0);
}

}  // namespace

std::vector<u8> CDamage::Change(std::span<const u8> file) {
    std::vector<u8> changed(file.begin(), file.end());
    if (changed.empty()) return changed;
    const std::span<u8> chunk = ChooseChunk(*this, changed);
    // One change in half of the cases, otherwise one to four.
    for (u32 left = Below(2) ? 1 : 1 + Below(4); left; --left) {
        // Some of the changes hit the beginning, where counts and sizes stand.
        const std::size_t reach = Below(4) ? chunk.size() : std::min<std::size_t>(chunk.size(), 64);
        const std::size_t at = Below(static_cast<u32>(reach));
        static constexpr u32 WORDS[] = {0,          1,          0xFFFF,     0x7FFFFFFF, 0x80000000, 0xFFFFFFFF,
                                        0x7FC00000,  // not a number
                                        0x7F800000,  // infinity
                                        0xFF800000, 0x7F7FFFFF, 0x00000001, 0x3F800000, 0xBF800000, 0x49742400};
        switch (Below(5)) {
            case 0:
                chunk[at] ^= static_cast<u8>(1 << Below(8));
                break;
            case 1:
                chunk[at] = static_cast<u8>(Below(256));
                break;
            case 2:
                Put(chunk, at, static_cast<u16>(Below(1 << 16)));
                break;
            case 3:
                Put(chunk, at, WORDS[Below(std::size(WORDS))]);
                break;
            default: {  // bytes of another place
                const std::size_t from = Below(static_cast<u32>(chunk.size()));
                const std::size_t bytes =
                    std::min({std::size_t{1} + Below(16), chunk.size() - at, chunk.size() - from});
                // The two places may overlap, which memcpy doesn't allow.
                std::memmove(&chunk[at], &chunk[from], bytes);
            }
        }
    }
    return changed;
}

void DamageTry(u32 runs, const std::function<DamageRun()>& start) {
    const char* const first = std::getenv("QZ_TEST_SEED");
    const char* const seconds = std::getenv("QZ_TEST_SECONDS");
    Report report{first ? static_cast<u32>(std::atoi(first)) : 0, 0};
    const u32 begin = report.seed;
    Plan plan{.endSeed = begin + runs};
    // A time limit replaces the number of runs, as endSeed goes back to its default.
    if (seconds) plan = {.endMs = PlatTimeMs() + 1000 * static_cast<u32>(std::atoi(seconds))};
    for (u32 findings = 0; findings < MAX_FINDINGS && !plan.IsDone(report.seed);) {
        int ends[2];
        ASSERT_EQ(pipe(ends), 0);
        const pid_t child = fork();
        if (!child) {
            close(ends[0]);
            RunAll(report, plan, ends[1], start);
        }
        // While the parent held this end open, the read below would never see the end of the pipe.
        close(ends[1]);
        for (Report told; read(ends[0], &told, sizeof told) == sizeof told;)
            report = told;
        close(ends[0]);
        int status;
        ASSERT_EQ(waitpid(child, &status, 0), child);
        // The child has done its share of runs, and the next one goes on from the last seed told.
        if (WIFEXITED(status) && !WEXITSTATUS(status)) continue;
        ++findings;
        ADD_FAILURE() << (WIFSIGNALED(status) && WTERMSIG(status) == SIGPROF ? "no end" : "a sudden end")
                      << " with QZ_TEST_SEED=" << report.seed++;
    }
    // If every file was refused, the runs say nothing about the code that works on accepted ones.
    EXPECT_TRUE(report.used);
    std::printf("%u files with changed bytes, %u of them used\n", report.seed - begin, report.used);
}
