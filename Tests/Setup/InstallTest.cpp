#include <gtest/gtest.h>
#include <signal.h>
#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cstdlib>
#include <filesystem>
#include <fstream>

#include "Base/Crypt.h"
#include "Base/Prop.h"
#include "Base/Str.h"
#include "Platform/PlatBase.h"
#include "Platform/PlatFile.h"
#include "Platform/PlatStore.h"
#include "Platform/PlatSystem.h"
#include "Setup/InFolder.h"
#include "Setup/InInstall.h"
#include "Setup/OsPatch.h"

namespace {

namespace fs = std::filesystem;

constexpr const char* TEXTS[IN_STRS] = {
    "Ostrevale", "Location",          "Folders",           "Select", "Invalid", "Error",     "OK", "Cancel", "Web",
    "Support",   "https://a.example", "https://b.example", "%u %u",  "Done",    "Uninstall",
};

class Install : public testing::Test {
protected:
    static void SetUpTestSuite() { InInstallInit(TEXTS); }
    void SetUp() override {
        char folder[] = "/tmp/InstallXXXXXX";
        m_home = mkdtemp(folder);
        setenv("HOME", m_home.c_str(), 1);
        setenv("XDG_RUNTIME_DIR", m_home.c_str(), 1);  // for locks of its own
        PlatRegSetFolder(PlatPathFromNative(m_home.native()).c_str());
        for (const char* name : {"DISPLAY", "XDG_CONFIG_HOME", "XDG_DATA_HOME"})
            unsetenv(name);
    }
    void TearDown() override {
        PlatRegSetFolder(nullptr);
        fs::remove_all(m_home);
    }

    static std::vector<u8> Read(const fs::path& path) {
        return PlatFileRead(PlatPathFromNative(path.native()).c_str());
    }
    template <class Condition>
    static bool WaitUntil(Condition condition) {
        for (u32 i = 0; i < 1000 && !condition(); ++i)
            usleep(10'000);
        return condition();
    }

    fs::path m_home;
};

}  // namespace

// No test by itself: the program that the next test patches, under the name "Qz.tmp" or "Qz".
TEST(PatchedProgram, DISABLED_Runs) {
    if (OsPatchFinish())
        std::ofstream(fs::path(std::getenv("PATCHED_PROGRAM")) / "ran") << PlatToUtf8(PlatFileGetProgram());
}

TEST_F(Install, AnInterruptedPatchLeavesAWholeProgram) {
    const fs::path program = m_home / "Qz", fresh = m_home / "Qz.tmp";
    const std::vector<u8> oldVersion = Read("/bin/true"), newVersion = Read("/proc/self/exe");
    setenv("PATCHED_PROGRAM", m_home.c_str(), 1);
    const auto start = [&] {
        fs::copy_file("/proc/self/exe", fresh, fs::copy_options::overwrite_existing);
        const char* const arguments[] = {"Qz.tmp", "--gtest_filter=PatchedProgram.*", "--gtest_also_run_disabled_tests",
                                         nullptr};
        pid_t process = 0;
        posix_spawn(&process, fresh.c_str(), nullptr, nullptr, const_cast<char**>(arguments), environ);
        return process;
    };
    for (u32 ms = 5; ms <= 60; ms += 11) {
        fs::copy_file("/bin/true", program, fs::copy_options::overwrite_existing);
        const pid_t process = start();
        usleep(ms * 1000);
        kill(process, SIGKILL);
        waitpid(process, nullptr, 0);
        const std::vector<u8> now = Read(program);
        EXPECT_TRUE(now == oldVersion || now == newVersion) << "killed after " << ms << " ms";
        if (now == newVersion) break;
    }
    const pid_t process = start();
    int status;
    waitpid(process, &status, 0);
    EXPECT_EQ(status, 0);
    EXPECT_TRUE(WaitUntil([&] { return fs::exists(m_home / "ran") && !fs::exists(fresh); })) << "the program runs";
    EXPECT_EQ(Read(program), newVersion);
}

TEST_F(Install, OnlyTheAnnouncedProgramIsTaken) {
    const std::vector<u8> program = Read("/bin/true");
    u8 digest[32];
    CptHash(CPT_SHA256, digest, program);
    const u32 bytes = static_cast<u32>(program.size());
    EXPECT_TRUE(OsPatchCheck(program, bytes, digest));
    EXPECT_FALSE(OsPatchCheck(program, bytes + 1, digest));
    EXPECT_FALSE(OsPatchCheck(std::span(program).first(bytes - 1), bytes - 1, digest));
    ++digest[31];
    EXPECT_FALSE(OsPatchCheck(program, bytes, digest));

    const u8 script[] = "#!/bin/sh";
    EXPECT_FALSE(OsPatchAndRelaunch(script, nullptr, false));
    EXPECT_FALSE(fs::exists(fs::read_symlink("/proc/self/exe").native() + ".tmp"));
}

TEST_F(Install, AFolderIsTestedWithoutATrace) {
    fs::create_directory(m_home / "empty");
    char16_t folder[260];
    for (const char* name : {"empty/a/b", "empty"}) {
        StrCopy(folder, PlatPathFromNative((m_home / name).native()).c_str(), 260);
        const bool isRoomy = PlatDiskFree(u"\\tmp") / 1'000'000 >= 3600;
        EXPECT_EQ(InFolderValidate(260, folder), isRoomy);
        EXPECT_TRUE(fs::is_empty(m_home / "empty"));
    }
    *folder = 0;
    EXPECT_FALSE(InFolderValidate(260, folder));
    StrCopy(folder, u"\\proc\\none", 260);
    EXPECT_FALSE(InFolderValidate(260, folder));
}

TEST_F(Install, UninstallingLeavesNoTrace) {
    char16_t path[260];
    EXPECT_FALSE(InInstallGetInstallPath(260, path));
    EXPECT_EQ(InInstallGetTerritory(), 0xFFFFFFFFu);

    fs::create_directory(m_home / "Desktop");
    const fs::path folder = m_home / "games/Ostrevale", menu = m_home / ".local/share/applications";
    const std::u16string program = PlatPathFromNative((folder / "Qz").native());
    const u8 broken[] = "no program";
    EXPECT_FALSE(InInstallProgram(broken, program.c_str()));
    EXPECT_FALSE(fs::exists(m_home / "games"));

    ASSERT_TRUE(InInstallProgram(Read("/bin/true"), program.c_str()));
    EXPECT_TRUE(InInstallGetInstallPath(260, path));
    EXPECT_EQ(path, program);
    EXPECT_EQ(Read(folder / "Qz"), Read("/bin/true"));
    EXPECT_TRUE(fs::exists(menu / "Ostrevale.desktop"));
    EXPECT_TRUE(fs::exists(m_home / "Desktop/Ostrevale.desktop"));
    InInstallSetTerritory(2);
    EXPECT_EQ(InInstallGetTerritory(), 2u);

    for (const char* file : {"Qz.dat", "Qz.dat.damaged", "Qz.log"})
        std::ofstream(folder / file) << "content";
    InInstallUninstall();
    EXPECT_FALSE(InInstallGetInstallPath(260, path));
    EXPECT_TRUE(fs::is_empty(m_home / "games"));
    EXPECT_TRUE(fs::is_empty(menu));
    EXPECT_TRUE(fs::is_empty(m_home / "Desktop"));
}

TEST_F(Install, WhatFailsTakesNothingWithIt) {
    const fs::path folder = m_home / "games", program = folder / "Qz";
    fs::create_directory(folder);
    std::ofstream(folder / "Qz.dat") << "of an earlier installation";
    const std::u16string path = PlatPathFromNative(program.native());
    PlatRegSetFolder(u"\\proc\\none");  // which can't be written
    EXPECT_FALSE(InInstallProgram(Read("/bin/true"), path.c_str()));
    EXPECT_FALSE(fs::exists(program));
    EXPECT_TRUE(fs::exists(folder / "Qz.dat"));

    // A program that this user can't delete stays installed.
    PlatRegSetFolder(PlatPathFromNative(m_home.native()).c_str());
    ASSERT_TRUE(InInstallProgram(Read("/bin/true"), path.c_str()));
    const std::u16string keyName = std::u16string(u"Software\\Halcyra\\") + ProductGetName();
    PlatRegKey* const key = PlatRegOpen(PlatRegRoot(PLAT_REG_USER), keyName.c_str());
    ASSERT_TRUE(key);
    EXPECT_TRUE(PlatRegWriteText(key, u"Path", u"\\proc\\self\\exe"));
    PlatRegClose(key);
    InInstallUninstall();
    char16_t installed[260];
    EXPECT_TRUE(InInstallGetInstallPath(260, installed));
}
