#pragma once
#include <gtest/gtest.h>

#include <cstdlib>
#include <filesystem>
#include <string>

// The data archive stands beside the program. So a test that opens it runs in a copy of the test program, in a folder
// and a process of its own:
//
//   TEST(Download, Fetches) {
//       if (RunsInOwnFolder()) return;
//       ...
//   }

inline bool RunsInOwnFolder(bool withWorld = false) {  // the sample world that the build has packed
    namespace fs = std::filesystem;
    if (std::getenv("OWN_FOLDER")) return false;
    std::string path = testing::TempDir() + "OwnXXXXXX";
    mkdtemp(path.data());
    fs::copy_file("/proc/self/exe", path + "/Qz");
    if (withWorld)
        fs::create_symlink(fs::read_symlink("/proc/self/exe").replace_filename("Qz.snapshot"), path + "/Qz.snapshot");
    const testing::TestInfo* const test = testing::UnitTest::GetInstance()->current_test_info();
    const std::string home = "'" + path + "'";  // paths may have blanks
    const std::string command = "OWN_FOLDER='" + fs::read_symlink("/proc/self/exe").string() + "' HOME=" + home +
                                " XDG_CONFIG_HOME=" + home + " XDG_RUNTIME_DIR=" + home + " " + home +
                                "/Qz --gtest_filter=" + test->test_suite_name() + "." + test->name();
    EXPECT_EQ(std::system(command.c_str()), 0);
    fs::remove_all(path);
    return true;
}
