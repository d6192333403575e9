#include <gtest/gtest.h>
#include <signal.h>
#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

#include <fstream>
#include <optional>
#include <sstream>

#include "Net/FileRealm.h"
#include "Platform/PlatFile.h"
#include "Platform/PlatWindowFind.h"
#include "Platform/XServer.h"
#include "Text/ConstFile.h"

// Runs the program itself, in a folder and with settings of its own.

namespace {

namespace fs = std::filesystem;

std::string ReadText(const fs::path& path) {
    std::ostringstream text;
    text << std::ifstream(path, std::ios::binary).rdbuf();
    return text.str();
}

template <class Condition>
bool WaitUntil(Condition condition) {
    for (u32 i = 0; i < 3000 && !condition(); ++i)
        usleep(10'000);
    return condition();
}

class Program : public testing::Test {
protected:
    Program() : m_home(PlatPathToNative(m_folder.In("").c_str())) {
        fs::copy_file(fs::read_symlink("/proc/self/exe").replace_filename("Qz"), m_home / "Qz");
        for (const char* name : {"HOME", "XDG_CONFIG_HOME", "XDG_DATA_HOME", "XDG_RUNTIME_DIR"})
            setenv(name, m_home.c_str(), 1);
        unsetenv("DISPLAY");
        {
            const CTestArchive server(m_folder.In("server.snapshot"));
            for (const u32 fileId : ConstManifestGet(0))
                server.Write(fileId, 0, MakeNoise(fileId, 100'000));
        }
        m_realm.files.AddArchive(m_folder.In("server.snapshot").c_str());
    }
    ~Program() override {
        for (const pid_t process : Find())
            kill(process, SIGKILL);
    }

    pid_t Start(std::vector<std::string> options) const {
        options.insert(options.begin(), m_home / "Qz");
        options.insert(options.end(),
                       {"-nopatchui", "-log", "-authsrv=127.0.0.1:" + std::to_string(m_realm.GetPort())});
        std::vector<char*> arguments;
        for (std::string& option : options)
            arguments.push_back(option.data());
        arguments.push_back(nullptr);
        pid_t process = 0;
        posix_spawn(&process, arguments[0], nullptr, nullptr, arguments.data(), environ);
        return process;
    }
    static int End(pid_t process, int signal = SIGTERM) {
        if (signal) kill(process, signal);
        int status = -1;
        waitpid(process, &status, 0);
        return status;
    }
    bool HasLogged(const char* text) const { return ReadText(m_home / "Qz.log").find(text) != std::string::npos; }
    // Also the programs that it has started in its place.
    std::vector<pid_t> Find() const {
        std::vector<pid_t> found;
        for (const fs::directory_entry& entry : fs::directory_iterator("/proc")) {
            std::error_code error;
            const fs::path program = fs::read_symlink(entry.path() / "exe", error);
            if (!error && program.native().starts_with(m_home.native()))
                found.push_back(std::stoi(entry.path().filename()));
        }
        return found;
    }

    CTestFolder m_folder;
    const fs::path m_home;
    CFileRealm m_realm;
};

}  // namespace

TEST_F(Program, StartsFromNothingAndRecordsNoPassword) {
    m_realm.isCutting = true;
    m_realm.Start();
    const std::string recording = "-record=" + (m_home / "run.rec").native();
    const pid_t process = Start({recording, "-email=me@example.org", "-password=Open-Sesame-7"});
    EXPECT_TRUE(WaitUntil([this] { return HasLogged("progress: complete"); })) << ReadText(m_home / "Qz.log");
    usleep(100'000);  // some ticks of the game
    EXPECT_EQ(End(process), 0);
    EXPECT_GT(m_realm.cuts, 0u);
    for (const u32 fileId : ConstManifestGet(0))
        EXPECT_TRUE(CTestArchive(m_folder.In("Qz.dat")).Has(fileId));

    const auto widen = [](std::string_view text) {
        std::string wide;
        for (const char c : text)
            wide += {c, '\0'};
        return wide;
    };
    const std::string recorded = ReadText(m_home / "run.rec");
    EXPECT_NE(recorded.find(widen("me@example.org")), recorded.npos);
    for (const char* file : {"run.rec", "Qz.log", "Qz.dat"}) {
        const std::string content = ReadText(m_home / file);
        EXPECT_EQ(content.find(widen("Sesame")), content.npos) << file;
        EXPECT_EQ(content.find("Sesame"), content.npos) << file;
    }

    // The same run again, without a server. It ends by itself.
    m_realm.Stop();
    EXPECT_EQ(End(Start({"-playback=" + (m_home / "run.rec").native()}), 0), 0) << ReadText(m_home / "Qz.log");
}

TEST_F(Program, EndsWithTheScreen) {
    std::optional<CXServer> screen(std::in_place);
    const pid_t process = Start({"-nodownload", "-windowed"});
    EXPECT_TRUE(WaitUntil([] { return PlatWindowActivate(u"Halcyra", u"Ostrevale Vessary"); }));
    screen.reset();
    EXPECT_EQ(End(process, 0), 0);
    for (const fs::directory_entry& file : fs::recursive_directory_iterator(m_home))
        EXPECT_NE(file.path().filename(), "Halcyra.log") << ReadText(file.path());
}

TEST_F(Program, BecomesTheVersionThatTheServerWants) {
    // Another version is this one with another number, which stands somewhere in its code.
    constexpr u32 NEXT_PROGRAM = FILE_PROGRAM + 1;
    const auto bytesOf = [](const u32& number) { return std::string_view(reinterpret_cast<const char*>(&number), 4); };
    const fs::path next = m_home / "next";
    ASSERT_EQ(std::system(("strip -o " + next.native() + " " + (m_home / "Qz").native()).c_str()), 0);
    std::string image = ReadText(next);
    for (std::size_t at = 0; (at = image.find(bytesOf(FILE_PROGRAM), at)) != image.npos;)
        image.replace(at, 4, bytesOf(NEXT_PROGRAM));
    const std::span<const u8> bytes(reinterpret_cast<const u8*>(image.data()), image.size());
    m_realm.files.SetProgram(NEXT_PROGRAM, bytes, {});
    m_realm.Start();

    EXPECT_EQ(End(Start({}), 0), 0);  // it ends to make way
    EXPECT_TRUE(WaitUntil([&] { return ReadText(m_home / "Qz") == image && HasLogged("progress: complete"); }));
    EXPECT_TRUE(WaitUntil([this] { return !fs::exists(m_home / "Qz.tmp"); }));
    for (const pid_t process : Find())
        kill(process, SIGTERM);
    EXPECT_TRUE(WaitUntil([this] { return Find().empty(); }));
}
