#pragma once
#include <signal.h>
#include <spawn.h>
#include <sys/wait.h>
#include <unistd.h>

#include <cstdlib>
#include <string>

// An X server without a screen, for tests that need real windows.
class CXServer {
public:
    CXServer() {
        int ends[2];
        if (pipe(ends)) return;
        const std::string output = std::to_string(ends[1]);
        const char* const arguments[] = {"Xvfb",        "-displayfd", output.c_str(), "-screen",  "0",
                                         "1280x900x24", "-nolisten",  "tcp",          "-noreset", nullptr};
        if (posix_spawnp(&m_process, "Xvfb", nullptr, nullptr, const_cast<char**>(arguments), environ)) m_process = 0;
        close(ends[1]);
        std::string display = ":";
        for (char c; read(ends[0], &c, 1) == 1 && c != '\n';)
            display += c;
        close(ends[0]);
        if (display.size() > 1) setenv("DISPLAY", display.c_str(), 1);
    }
    ~CXServer() {
        if (!m_process) return;
        kill(m_process, SIGTERM);
        waitpid(m_process, nullptr, 0);
    }
    CXServer(const CXServer&) = delete;
    CXServer& operator=(const CXServer&) = delete;

private:
    pid_t m_process = 0;
};
