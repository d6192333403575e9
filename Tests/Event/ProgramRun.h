#pragma once
#include <gtest/gtest.h>

#include <cstdio>
#include <cstdlib>

// A run of the event system ends for good, so a test gives each run a process of its own. What fails there is told to
// the test. Suites named ...DeathTest come first in a program, as long as there are no threads that the process would
// lack.

[[noreturn]] inline void EndProgramRun() {
    const testing::TestResult* result = testing::UnitTest::GetInstance()->current_test_info()->result();
    for (int i = 0; i < result->total_part_count(); ++i) {
        const testing::TestPartResult& part = result->GetTestPartResult(i);
        std::fprintf(stderr, "%s:%d: %s\n", part.file_name(), part.line_number(), part.summary());
    }
    std::_Exit(result->Failed());
}

#define EXPECT_RUN(statement) EXPECT_EXIT((statement, EndProgramRun()), ::testing::ExitedWithCode(0), "")
