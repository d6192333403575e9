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
        // Two servers that start at once may want the same number; one of them gives up.
        for (int tries = 0; tries < 20 && !Start(); ++tries)
            Stop();
    }
    ~CXServer() { Stop(); }
    CXServer(const CXServer&) = delete;
    CXServer& operator=(const CXServer&) = delete;

private:
    bool Start() {
        int ends[2];
        if (pipe(ends)) return false;
        const std::string output = std::to_string(ends[1]);
        const char* const arguments[] = {"Xvfb", "-displayfd", output.c_str(), "-nolisten", "tcp", nullptr};
        if (posix_spawnp(&m_process, "Xvfb", nullptr, nullptr, const_cast<char**>(arguments), environ)) m_process = 0;
        close(ends[1]);
        std::string display = ":";
        for (char c; read(ends[0], &c, 1) == 1 && c != '\n';)
            display += c;
        close(ends[0]);
        return display.size() > 1 && !setenv("DISPLAY", display.c_str(), 1);
    }
    void Stop() {
        if (!m_process) return;
        kill(m_process, SIGTERM);
        waitpid(m_process, nullptr, 0);
        m_process = 0;
    }

    pid_t m_process = 0;
};
