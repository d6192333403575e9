#pragma once
#include <cstdlib>

#include "Base/Io.h"
#include "Download/DnApi.h"
#include "Net/FileRealm.h"

// The data archive stands beside the program. So a test that opens it runs in a copy of the test program, in a folder
// of its own:
//
//   TEST(Download, Fetches) {
//       if (RunsInOwnFolder()) return;
//       ...
//   }

inline bool RunsInOwnFolder() {
    if (std::getenv("OWN_FOLDER")) return false;
    const CTestFolder folder;
    const std::string path = PlatPathToNative(folder.In("").c_str()), program = path + "Qz";
    std::filesystem::copy_file("/proc/self/exe", program);
    const testing::TestInfo* const test = testing::UnitTest::GetInstance()->current_test_info();
    const std::string command = "OWN_FOLDER=1 HOME=" + path + " XDG_CONFIG_HOME=" + path + " XDG_RUNTIME_DIR=" + path +
                                " " + program + " --gtest_filter=" + test->test_suite_name() + "." + test->name();
    EXPECT_EQ(std::system(command.c_str()), 0);
    return true;
}
