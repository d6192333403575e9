#pragma once
#include <fcntl.h>
#include <gtest/gtest.h>
#include <signal.h>
#include <sys/wait.h>
#include <unistd.h>

#include <string>
#include <utility>

#include "Platform/PlatTime.h"

// A disabled test of this program, which runs in a process of its own, reports its progress and gets killed:
//
//   TEST(Suite, DISABLED_Victim) {
//       while (VictimReport(++steps)) { ... }
//   }
//   steps = VictimKill("Suite.DISABLED_Victim", {"NAME=value"}, ms, steps);

constexpr int VICTIM_REPORTS = 100;  // file descriptor

inline bool VictimReport(u32 number) {  // false: nobody listens any more
    return write(VICTIM_REPORTS, &number, sizeof number) == sizeof number;
}

// So long after its first report. Answers the last one, or else what was known before.
inline u32 VictimKill(const char* test, std::initializer_list<std::string> environment, u32 ms, u32 last = 0) {
    int ends[2];
    EXPECT_FALSE(pipe2(ends, O_CLOEXEC));
    const std::string filter = std::string("--gtest_filter=") + test;
    const pid_t child = fork();
    if (!child) {
        dup2(open("/dev/null", O_WRONLY | O_CLOEXEC), STDOUT_FILENO);
        dup2(ends[1], VICTIM_REPORTS);
        for (const std::string& variable : environment)
            putenv(const_cast<char*>(variable.c_str()));
        execl("/proc/self/exe", "Victim", filter.c_str(), "--gtest_also_run_disabled_tests", "--gtest_brief=1", nullptr);
        _exit(1);
    }
    close(ends[1]);
    bool isKilled = false;
    for (u32 report; read(ends[0], &report, sizeof report) == sizeof report; last = report) {
        if (std::exchange(isKilled, true)) continue;
        PlatSleep(ms);
        kill(child, SIGKILL);
    }
    waitpid(child, nullptr, 0);
    close(ends[0]);
    return last;
}
