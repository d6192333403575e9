/*
 * Gives a test a folder as the program's home, with a copy of the program in it, and a file server
 * with made-up content, then starts and ends real processes there. Settings travel through the
 * environment of the test, which Start hands on, so a test must change them before it. Start and
 * End deal with a child of the test, while Find looks through /proc and also reaches processes
 * that aren't its children, which is how the destructor kills what is left.
 */
#pragma once
#include <gtest/gtest.h>
#include <signal.h>
#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

#include <fstream>
#include <sstream>

#include "Net/FileRealm.h"
#include "Text/ConstFile.h"

// Runs the program itself, in a folder and with settings of its own.

namespace fs = std::filesystem;

// A file that is missing reads as empty text.
inline std::string ReadText(const fs::path& path) {
    std::ostringstream text;
    text << std::ifstream(path, std::ios::binary).rdbuf();
    return text.str();
}

// Sleeps for at most 9000 times 10 ms, or 90 seconds, besides the time that the condition takes.
// After a success the condition is asked once more, so it must stay true and bear being repeated.
template <class Condition>
bool WaitUntil(Condition condition) {
    for (u32 i = 0; i < 9000 && !condition(); ++i)  // sanitizers are slow
        usleep(10'000);
    return condition();
}

class Program : public testing::Test {
protected:
    static inline const std::vector<u8> NO_RACES = {0};  // the smallest composite data, without which no game starts

    Program() : m_home(PlatPathToNative(m_folder.In("").c_str())) {
        fs::copy_file(fs::read_symlink("/proc/self/exe").replace_filename("Qz"), m_home / "Qz");
        for (const char* name : {"HOME", "XDG_CONFIG_HOME", "XDG_DATA_HOME", "XDG_RUNTIME_DIR"})
            setenv(name, m_home.c_str(), 1);
        EXPECT_TRUE(ServerKeyGetSecret(&m_realm.key, true));  // there, where the program looks for it
        unsetenv("DISPLAY");
        setenv("ALSOFT_DRIVERS", "null", 1);  // sound without hardware
        {
            // The block closes this archive before the realm opens the same file.
            const CTestArchive server(m_folder.In("server.snapshot"));
            for (const u32 fileId : ConstManifestGet(0))
                server.Write(fileId, 0, fileId == FILE_COMPOSITE_DATA ? NO_RACES : MakeNoise(fileId, 100'000));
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
    // Returns the raw status of waitpid: 0 means an exit with code 0, while a process that SIGTERM
    // killed gives 15. With signal 0 it just waits.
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
            // "self" has such a link too, but it leads to the test, which lies outside m_home, so
            // stoi gets nothing but numbers.
            if (!error && program.native().starts_with(m_home.native()))
                found.push_back(std::stoi(entry.path().filename()));
        }
        return found;
    }

    CTestFolder m_folder;
    const fs::path m_home;
    CFileRealm m_realm;
};
