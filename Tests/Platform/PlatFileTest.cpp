/*
 * Replaces, reads and inspects files inside a temporary folder made anew for each test. A
 * replacement must put the new content in place as a whole or fail without leaving anything
 * behind. The second test starts from the running test program itself and spoils it in several
 * ways to see that it is no longer taken for a runnable one.
 */
#include "Platform/PlatFile.h"

#include <gtest/gtest.h>
#include <sys/stat.h>

#include <cstdlib>
#include <filesystem>

namespace {

class PlatFileTest : public testing::Test {
protected:
    void SetUp() override {
        // mkdtemp writes the final name over the X's, so this must be an array and not a pointer
        // to a literal.
        char folder[] = "/tmp/PlatFileXXXXXX";
        m_folder = mkdtemp(folder);
    }
    void TearDown() override { std::filesystem::remove_all(m_folder); }
    std::u16string Path(const char* name) { return PlatPathFromNative((m_folder / name).native()); }

    std::filesystem::path m_folder;
};

const std::vector<u8> OLD = {1, 2, 3}, NEW = {4, 5};

TEST_F(PlatFileTest, ReplacesWholeFiles) {
    const std::u16string path = Path("file");
    EXPECT_TRUE(PlatFileReplace(path.c_str(), OLD, false));
    // The new content is shorter than the old, so a byte left over would show in the comparison.
    EXPECT_TRUE(PlatFileReplace(path.c_str(), NEW, true));
    EXPECT_EQ(PlatFileRead(path.c_str()), NEW);
    struct stat info;
    stat((m_folder / "file").c_str(), &info);
    EXPECT_TRUE(info.st_mode & S_IXUSR);

    EXPECT_FALSE(PlatFileReplace(Path("none\\file").c_str(), NEW, false));
    std::filesystem::create_directory(m_folder / "folder");
    EXPECT_FALSE(PlatFileReplace(Path("folder").c_str(), NEW, false));
    // The two are "file" and "folder", so no temporary file has stayed.
    EXPECT_EQ(std::distance(std::filesystem::directory_iterator(m_folder), {}), 2) << "what failed left nothing";
}

TEST_F(PlatFileTest, KnowsWhatThisMachineCanRun) {
    std::vector<u8> program = PlatFileRead(PlatFileGetProgram().c_str());
    EXPECT_TRUE(PlatFileIsProgram(program));
    // The start of the file is intact here, so looking at the header alone wouldn't be enough to
    // refuse it.
    EXPECT_FALSE(PlatFileIsProgram(std::span(program).first(program.size() / 2)));
    EXPECT_FALSE(PlatFileIsProgram(std::span(program).first(40)));
    EXPECT_FALSE(PlatFileIsProgram({}));
    // Byte 18 is the low byte of the machine field in an ELF header.
    program[18] = 183;  // for another processor
    EXPECT_FALSE(PlatFileIsProgram(program));
    const std::string_view script = "#!/bin/sh\nrm -r ~\n#                                              ";
    EXPECT_FALSE(PlatFileIsProgram({reinterpret_cast<const u8*>(script.data()), script.size()}));
}

}  // namespace
