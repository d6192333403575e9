#pragma once
#include <unistd.h>

#include <atomic>
#include <filesystem>
#include <functional>
#include <random>
#include <string>
#include <thread>
#include <vector>

#include "Base/ExeFile.h"
#include "Base/ExeTime.h"
#include "Base/Io.h"
#include "Event/Event.h"
#include "Event/ProgramRun.h"
#include "Net/FileCli/FileCli.h"
#include "Net/Msg/ServerKey.h"
#include "Net/NetCli.h"
#include "Platform/PlatBase.h"
#include "Realm/Files.h"

// A file server of the realm in the test's own process, on a port that is free, and a folder for its archives.

using Bytes = std::vector<u8>;

inline Bytes MakeNoise(u32 seed, u32 bytes) {
    std::mt19937 random(seed);
    Bytes noise(bytes);
    for (u8& byte : noise)
        byte = static_cast<u8>(random());
    return noise;
}

class CTestFolder {
public:
    CTestFolder() {
        std::string name = testing::TempDir() + "FilesXXXXXX";
        m_path = mkdtemp(name.data());
    }
    ~CTestFolder() { std::filesystem::remove_all(m_path); }
    std::u16string In(const char* name) const { return PlatPathFromNative(m_path + "/" + name); }

private:
    std::string m_path;
};

// What a server has open can only be read: it has no write access, unless the file was still being written.
constexpr u32 SERVED = FILE_OPEN_READ | FILE_OPEN_SHARED_READ;

class CTestArchive {
public:
    explicit CTestArchive(const std::u16string& path, u32 flags = FILE_OPEN_READ | FILE_OPEN_WRITE) {
        u32 error;
        file = ExeArchiveOpen(path.c_str(), flags, &error, nullptr);
        if (!file) ExeFatalMessage("'%S' can't be opened (%u)", path.c_str(), error);
    }
    ~CTestArchive() { ExeArchiveClose(file); }
    void Write(u32 fileId, u8 stream, const Bytes& data) const {
        CExeStream* opened = nullptr;
        ExeArchiveStreamWrite(file, fileId, stream, data, 0, &opened);
        ExeArchiveStreamClose(&opened);
    }
    Bytes Read(u32 fileId, u8 stream) const {
        CExeStream* opened = nullptr;
        if (!ExeArchiveStreamOpen(file, fileId, stream, FILE_OPEN_READ, &opened)) return {};
        const std::span<const u8> data = ExeArchiveStreamLock(opened);
        const Bytes copy(data.begin(), data.end());
        ExeFileUnlock(data.data());
        ExeArchiveStreamClose(&opened);
        return copy;
    }
    bool Has(u32 fileId, u8 stream = 0) const { return ExeArchiveFileExists(file, fileId, stream); }

    CExeArchiveFile* file;
};

class CFileRealm : public ISessions {
public:
    CFileRealm() : m_server(this) {
        if (!ServerKeyGetSecret(&key, true)) ExeFatalMessage("There is no key for the server");
        m_server.Listen({0x7F000001, 0});
        char16_t address[32];
        StrPrintf(address, u"127.0.0.1:%u", u32{m_server.GetPort()});
        NetSetAuthServer(address);
    }
    ~CFileRealm() { Stop(); }
    void Start() {
        m_isEnding = false;
        m_thread = std::thread([this] {
            std::mt19937 random(7);
            u32 untilCut = 0;
            while (!m_isEnding) {
                m_server.Run(5);
                if (!isCutting || m_said < untilCut) continue;
                m_server.CutConnections();
                ++cuts;
                m_said = 0;
                untilCut = 2000 + random() % 200'000;
            }
        });
    }
    void Stop() {
        m_isEnding = true;
        if (m_thread.joinable()) m_thread.join();
        m_server.CutConnections();
    }
    u16 GetPort() const { return m_server.GetPort(); }
    std::unique_ptr<CSession> Create(u8 protocol) override {
        ++connections;
        if (makeSession) return makeSession();
        return protocol == CONNECT_FILE ? std::make_unique<CSpokenSession>(this) : nullptr;
    }

    CFileStore files;
    PlatCurveKey key;                                        // secret: by it clients know the server
    std::function<std::unique_ptr<CSession>()> makeSession;  // in place of the real one
    std::atomic<bool> isCutting{false};                      // the connection, after some bytes, again and again
    std::atomic<u32> cuts{0};
    std::atomic<u32> connections{0};

private:
    struct CSpokenSession : CFileSession {  // counts what it says
        explicit CSpokenSession(CFileRealm* realm) : CFileSession(&realm->files, realm->key), m_realm(realm) {}
        void Speak(TArray<u8>* out) override {
            CFileSession::Speak(out);
            m_realm->m_said += out->Count();
        }
        CFileRealm* m_realm;
    };

    CServer m_server;
    u32 m_said = 0;
    std::thread m_thread;
    std::atomic<bool> m_isEnding{false};
};

// Until everything that was asked for is there, or can't be had.
inline EFileCliState WaitForFiles(FcProgress* progress) {
    const u32 start = ExeTimeGetMs();
    EFileCliState state;
    while ((state = FcGetProgress(progress)) < FILECLI_STATE_DONE && ExeTimeGetMs() - start < 30'000) {
        FcArchiveWork();
        ExeSleep(1);
    }
    return state;
}

// Calls the procedure on the thread of a client's event context, which ends after that. Within EXPECT_RUN.
inline void RunClient(std::function<void()> body) {
    static std::function<void()> s_body;
    s_body = std::move(body);
    EventContextCreate(
        [](const EventInfo&, const void*) {
            s_body();
            NetClientShutdown();
            EventQuit();
        },
        {}, nullptr);
    IoWaitForExit();
}
