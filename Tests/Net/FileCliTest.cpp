#include "Base/Log.h"
#include "Net/FileCli/FileCli.h"

#include <algorithm>
#include <optional>

#include "Base/ByteReader.h"
#include "Base/Prop.h"
#include "Net/FileCli/FileCliInternal.h"
#include "Net/FileRealm.h"
#include "Net/Msg/MsgCall.h"
#include "Platform/PlatNet.h"
#include "Text/ConstFile.h"

namespace {

constexpr u32 FIRST_FILE = 5000;

std::mutex s_logLock;
std::u16string s_log;
void KeepLog(ELogSeverity severity, const char16_t* text) {
    const std::lock_guard lock(s_logLock);
    if (severity >= LOG_ERROR) s_log += text;
}

FcProgress Fetch(const CTestArchive& archive, std::span<const u32> fileIds, CExeArchiveFile* snapshot = nullptr) {
    FcStart(archive.file, snapshot, false);
    FcRequestFiles(fileIds, 1);
    FcProgress progress;
    EXPECT_EQ(WaitForFiles(&progress), FILECLI_STATE_DONE);
    EXPECT_EQ(progress.downloadIndex, fileIds.size());
    EXPECT_EQ(progress.bloatIndex, fileIds.size());
    EXPECT_EQ(progress.totalFileCount, fileIds.size());
    FcStop();
    return progress;
}

struct FileCli : testing::Test {
    FileCli() {
        g_fcPauseMs = 1;
        LogSinkRegister(KeepLog);
    }
    ~FileCli() override { LogSinkUnregister(KeepLog); }

    // Files of all sizes, some with several streams; two share their content.
    std::vector<u32> FillServer() {
        const CTestArchive archive(folder.In("server.snapshot"));
        std::vector<u32> ids;
        for (u32 i = 0; i < 60; ++i) {
            ids.push_back(FIRST_FILE + i);
            archive.Write(ids[i], 0, MakeNoise(i, i % 20 ? i * 997 : i * 15'000));
            if (i % 7 == 0) archive.Write(ids[i], 2, Bytes(3000, static_cast<u8>(i)));
        }
        ids.push_back(FIRST_FILE + 60);
        EXPECT_TRUE(ExeArchiveFileLink(archive.file, ids.back(), FIRST_FILE + 3));
        return ids;
    }
    void ExpectSame(const CTestArchive& client, std::span<const u32> ids) const {
        const CTestArchive server(folder.In("server.snapshot"), SERVED);
        for (const u32 id : ids)
            for (const u8 stream : {0, 2})
                EXPECT_TRUE(client.Read(id, stream) == server.Read(id, stream)) << id;
    }

    CTestFolder folder;
};

}  // namespace

TEST_F(FileCli, FillsAnEmptyArchiveThoughTheConnectionBreaksAllTheTime) {
    EXPECT_RUN(([this] {
        const std::vector<u32> ids = FillServer();
        CFileRealm realm;
        ASSERT_TRUE(realm.files.AddArchive(folder.In("server.snapshot").c_str()));
        realm.Start();
        RunClient([&] {
            const CTestArchive whole(folder.In("whole.dat"));
            const u32 bytes = Fetch(whole, ids).receivedBytes;
            ExpectSame(whole, ids);

            // What has arrived before a cut isn't sent again: it takes not a byte more.
            const CTestArchive cut(folder.In("cut.dat"));
            realm.isCutting = true;
            const FcProgress progress = Fetch(cut, ids);
            realm.isCutting = false;
            EXPECT_GT(realm.cuts, 1u);  // how many depends on how busy the machine is
            EXPECT_EQ(progress.receivedBytes, bytes);
            EXPECT_EQ(progress.presentCount, 0u);
            ExpectSame(cut, ids);

            // Another start finds everything in place, in a read-only archive as well.
            const CTestArchive empty(folder.In("empty.dat"));
            const CTestArchive snapshot(folder.In("server.snapshot"), SERVED);
            for (const FcProgress& again : {Fetch(cut, ids), Fetch(empty, ids, snapshot.file)}) {
                EXPECT_EQ(again.receivedBytes, 0u);
                EXPECT_EQ(again.presentCount, ids.size());
            }
        });
    }()));
}

TEST_F(FileCli, TakesOnlyTheDifferenceOfAnotherVersion) {
    EXPECT_RUN(([this] {
        constexpr u32 CHANGED[] = {5000}, TWIN = 5001;
        Bytes content = MakeNoise(1, 300'000);
        CTestArchive(folder.In("old.snapshot")).Write(CHANGED[0], 0, content);
        // What the archive keeps of a file may have grown while it was processed.
        g_fcHooks.isForClient = [](std::span<const u8> data) { return data.size() % 2 == 0; };
        g_fcHooks.process = [](u32, std::span<const u8> data, TArray<u8>* replacement) {
            replacement->Assign(data);
            replacement->Add(99);
            return true;
        };
        const auto withTail = [](Bytes bytes) {
            bytes.push_back(99);
            return bytes;
        };
        RunClient([&] {
            const CTestArchive client(folder.In("client.dat"));
            {
                CFileRealm realm;
                realm.files.AddArchive(folder.In("old.snapshot").c_str());
                realm.Start();
                Fetch(client, CHANGED);
            }
            EXPECT_TRUE(client.Read(CHANGED[0], 0) == withTail(content));
            client.Write(CHANGED[0], 5, {1, 2, 3});  // made by the client, from the old content
            ASSERT_TRUE(ExeArchiveFileLink(client.file, TWIN, CHANGED[0]));

            const Bytes oldContent = content;
            content.insert(content.begin() + 1000, 77);
            CTestArchive(folder.In("new.snapshot")).Write(CHANGED[0], 0, content);
            CFileRealm realm;
            realm.files.AddArchive(folder.In("new.snapshot").c_str());
            realm.files.AddArchive(folder.In("old.snapshot").c_str());
            realm.Start();
            EXPECT_LT(Fetch(client, CHANGED).receivedBytes, 1000u);
            EXPECT_TRUE(client.Read(CHANGED[0], 0) == withTail(content));
            EXPECT_FALSE(client.Has(CHANGED[0], 5));
            EXPECT_TRUE(client.Read(TWIN, 0) == withTail(oldContent));
        });
    }()));
}

namespace {

// Greets as a server should, and then does what the test wants.
struct CLiar : CSealedSession {
    CLiar(const PlatCurveKey& secret, std::function<void(TArray<u8>* out, u32 sequence)> answer)
        : CSealedSession(secret), m_answer(std::move(answer)) {}
    std::size_t Hear(std::span<const u8> words) override {
        for (CByteReader reader(words); reader.Left();) {
            const FileRecord record = reader.Read<FileRecord>();
            reader.Skip(record.bytes);
            if (record.type == FILE_HELLO) Say(&m_out, 0, FILE_GREETING, FileGreeting{.programFileId = FILE_PROGRAM});
            if (record.type == FILE_REQUEST) m_answer(&m_out, record.sequence);
        }
        return words.size();
    }
    void Speak(TArray<u8>* out) override {
        out->Append(m_out.Span());
        m_out.Truncate(0);
    }
    template <class T>
    static void Say(TArray<u8>* out, u32 sequence, EFileRecord type, const T& content) {
        CByteWriter writer(*out);
        writer.Write(FileRecord{sequence, type, sizeof content});
        writer.Write(content);
    }

    std::function<void(TArray<u8>* out, u32 sequence)> m_answer;
    TArray<u8> m_out;
};

}  // namespace

TEST_F(FileCli, LeavesAServerThatStallsLiesOrTalksNonsense) {
    static constexpr FileHeader HONEST{FILE_WHOLE, 100, 8, 0, {1}};
    using Answer = void (*)(TArray<u8> * out, u32 sequence);
    const struct {
        const char16_t* complaint;
        Answer answer;
    } CASES[] = {
        {u"doesn't answer any more", [](TArray<u8>*, u32) {}},
        {u"talks nonsense", [](TArray<u8>* out, u32 sequence) { CLiar::Say(out, sequence, EFileRecord{99}, u32{0}); }},
        {u"talks nonsense", [](TArray<u8>* out, u32) { out->Append(Bytes(5000, 0xFF)); }},
        {u"talks nonsense",
         [](TArray<u8>* out, u32 sequence) {
             CLiar::Say(out, sequence, FILE_HEADER, FileHeader{FILE_WHOLE, 0xFFFFFFFF, 0xFFFFFFFF, 0, {1}});
         }},
        {u"talks nonsense",  // it goes on where nothing has begun
         [](TArray<u8>* out, u32 sequence) {
             CLiar::Say(out, sequence, FILE_HEADER, FileHeader{FILE_WHOLE, 100, 50, 10, {1}});
         }},
        {u"talks nonsense",  // a difference to nothing
         [](TArray<u8>* out, u32 sequence) {
             CLiar::Say(out, sequence, FILE_HEADER, FileHeader{FILE_DIFFERENCE, 100, 50, 0, {1}});
         }},
        {u"talks nonsense", [](TArray<u8>* out, u32 sequence) { CLiar::Say(out, sequence + 9, FILE_DATA, u32{0}); }},
        {u"talks nonsense",  // more than announced
         [](TArray<u8>* out, u32 sequence) {
             CLiar::Say(out, sequence, FILE_HEADER, HONEST);
             CLiar::Say(out, sequence, FILE_DATA, FileHeader{});
         }},
        {u"sends damaged files",
         [](TArray<u8>* out, u32 sequence) {
             CLiar::Say(out, sequence, FILE_HEADER, HONEST);
             CLiar::Say(out, sequence, FILE_DATA, u64{0x0123456789ABCDEF});
         }},
    };
    for (const auto& row : CASES) {
        EXPECT_RUN(([&] {
            g_fcPatienceMs = 60;
            CFileRealm realm;
            realm.makeSession = [&] { return std::make_unique<CLiar>(realm.key, row.answer); };
            realm.Start();
            RunClient([&] {
                const CTestArchive client(folder.In("client.dat"));
                FcStart(client.file, nullptr, false);
                const u32 task = FcRequestFiles(ConstManifestGet(0), 2);
                FcProgress progress;
                EXPECT_EQ(WaitForFiles(&progress), FILECLI_STATE_CONNECT_FAILURE);
                EXPECT_EQ(FcTaskGetState(task), FILECLI_STATE_CONNECT_FAILURE);
                EXPECT_EQ(progress.bloatIndex, 0u);
                FcStop();
                EXPECT_FALSE(client.Has(ConstManifestGet(0)[0]));
                EXPECT_NE(s_log.find(row.complaint), s_log.npos);
            });
        }()));
    }
}

TEST_F(FileCli, TakesNoProgramFromStrangersAndNoOldOne) {
    constexpr u32 OWN = FILE_PROGRAM, NEXT = FILE_PROGRAM + 1;
    const u32 build = ProductGetBuild();
    const struct {
        const char* what;
        u32 fileId, build;
        Bytes signature;  // none: this user's realm signs
        EFileCliState state;
        u32 expected;
    } CASES[] = {
        {"a new version of one's own", NEXT, build, {}, FILECLI_STATE_DONE, NEXT},
        {"a stranger's", NEXT, build, Bytes(32, 1), FILECLI_STATE_DONE, OWN},
        {"an older one", NEXT, build - 1, {}, FILECLI_STATE_DONE, OWN},
        {"one in the place of the settings", FILE_PREFS, build, {}, FILECLI_STATE_CONNECT_FAILURE, 0},
    };
    for (const auto& row : CASES) {
        EXPECT_RUN(([&] {
            g_fcPauseMs = 1;
            CFileRealm realm;
            realm.files.SetProgram(row.fileId, row.build, Bytes{1, 2, 3}, row.signature);
            realm.Start();
            RunClient([&] {
                const CTestArchive client(folder.In("client.dat"));
                FcStart(client.file, nullptr, false);
                u32 fileId;
                EFileCliState state;
                while ((state = FcGetProgramFileId(&fileId)) < FILECLI_STATE_DONE)
                    ExeSleep(1);
                EXPECT_EQ(state, row.state) << row.what;
                EXPECT_EQ(fileId, row.expected) << row.what;
                FcStop();
            });
        }()));
    }
}

namespace {

// An honest server that garbles what it says every now and then.
struct CGarbled : CFileSession {
    CGarbled(CFileRealm* realm, std::mt19937* random) : CFileSession(&realm->files, realm->key), m_random(random) {}
    void Speak(TArray<u8>* out) override {
        CFileSession::Speak(out);
        const u32 said = out->Count();
        if (said && (*m_random)() % 4 == 0) (*out)[(*m_random)() % said] ^= 1u << (*m_random)() % 8;
    }
    std::mt19937* m_random;
};

}  // namespace

TEST_F(FileCli, KeepsNothingThatWasGarbled) {
    EXPECT_RUN(([this] {
        const std::vector<u32> ids = FillServer();
        CFileRealm realm;
        realm.files.AddArchive(folder.In("server.snapshot").c_str());
        std::mt19937 random(11);
        realm.makeSession = [&] { return std::make_unique<CGarbled>(&realm, &random); };
        realm.Start();
        RunClient([&] {
            const CTestArchive client(folder.In("client.dat"));
            const CTestArchive server(folder.In("server.snapshot"), SERVED);
            FcProgress progress;
            g_fcPatienceMs = 200;
            for (u32 run = 0; run < 15; ++run) {
                FcStart(client.file, nullptr, false);
                FcRequestFiles(ids, 1);
                WaitForFiles(&progress);
                FcStop();
                for (const u32 id : ids)
                    EXPECT_TRUE(!client.Has(id) || client.Read(id, 0) == server.Read(id, 0)) << id;
            }
            realm.Stop();
            realm.makeSession = nullptr;
            realm.Start();
            g_fcPatienceMs = 15'000;
            Fetch(client, ids);
            ExpectSame(client, ids);
        });
    }()));
}

TEST_F(FileCli, IsCutOffWhenItAsksAndDoesNotRead) {
    EXPECT_RUN(([] {
        CFileRealm realm;
        realm.Start();
        const auto bytesOf = [](const auto& record) {
            return std::span(reinterpret_cast<const u8*>(&record), sizeof record);
        };
        const int tcp = PlatTcpConnect({0x7F000001, realm.GetPort()}, 5000);
        CMsgCall call;
        EXPECT_EQ(PlatTcpSendAll(tcp, bytesOf(call.Begin(CONNECT_FILE, *NetGetAuthServer()))), PLAT_TCP_DONE);
        u8 reply[sizeof(MsgConnectReply)];
        u32 received;
        ASSERT_EQ(PlatTcpReceiveAll(tcp, reply, &received), PLAT_TCP_DONE);
        TArray<u8> words;
        ASSERT_EQ(call.Hear(&words, reply), sizeof reply);

        CByteWriter writer(words);
        writer.Write(FileRecord{0, FILE_HELLO, sizeof(FileHello)});
        writer.Write(FileHello{.programId = 0, .build = 0, .programFileId = FILE_PROGRAM});
        u32 asked = 0;
        for (EPlatTcp result = PLAT_TCP_DONE; result == PLAT_TCP_DONE && asked < 1'000'000; asked += 1000) {
            for (u32 i = 1; i <= 1000; ++i) {
                writer.Write(FileRecord{asked + i, FILE_REQUEST, sizeof(FileRequest)});
                writer.Write(FileRequest{
                    .fileId = FIRST_FILE, .priority = 0, .has = {}, .begun = {}, .begunBytes = 0, .begunKind = 0});
            }
            TArray<u8> wire;
            call.Say(&wire, words.Span());
            words.Truncate(0);
            result = PlatTcpSendAll(tcp, wire.Span());
        }
        EXPECT_LT(asked, 1'000'000u);
        PlatTcpClose(tcp);
    }()));
}

TEST_F(FileCli, CallsNobodyAfterItsEnd) {
    EXPECT_RUN(([this] {
        const std::vector<u32> ids = FillServer();
        CFileRealm realm;
        realm.files.AddArchive(folder.In("server.snapshot").c_str());
        realm.Start();
        static std::atomic<bool> s_isProcessing{false};
        g_fcHooks.isForClient = [](std::span<const u8>) { return false; };
        g_fcHooks.process = [](u32, std::span<const u8>, TArray<u8>*) {
            s_isProcessing = true;
            usleep(50'000);  // so that it ends after the connection
            return true;
        };
        RunClient([&] {
            const CTestArchive client(folder.In("client.dat"));
            FcStart(client.file, nullptr, false);
            FcRequestFiles(ids, 1);
            while (!s_isProcessing)
                ExeSleep(1);
            FcStop();
            ExeSleep(50);
            EXPECT_EQ(realm.connections, 1u);
        });
    }()));
}

TEST_F(FileCli, RunsOnWhatItHasWhenNoServerCanBeReached) {
    EXPECT_RUN(([this] {
        CFileRealm realm;  // never started: it accepts and says nothing
        NetSetAuthServer(u"127.0.0.1:1");
        RunClient([&] {
            const CTestArchive client(folder.In("client.dat"));
            u32 programFileId;
            FcProgress progress;

            FcStart(client.file, nullptr, false);
            EXPECT_EQ(WaitForFiles(&progress), FILECLI_STATE_CONNECT_FAILURE);
            EXPECT_EQ(FcGetProgramFileId(&programFileId), FILECLI_STATE_CONNECT_FAILURE);
            FcStop();

            for (const u32 fileId : ConstManifestGet(0))
                client.Write(fileId, 0, {1});
            s_log.clear();
            constexpr u32 NOWHERE[] = {7777, 7777};
            FcStart(client.file, nullptr, false);
            const u32 task = FcRequestFiles(ConstManifestGet(0), 2);
            FcRequestFiles(NOWHERE, 0);
            EXPECT_EQ(WaitForFiles(&progress), FILECLI_STATE_DONE);
            EXPECT_EQ(FcTaskGetState(task), FILECLI_STATE_DONE);
            EXPECT_EQ(FcGetProgramFileId(&programFileId), FILECLI_STATE_DONE);
            EXPECT_EQ(programFileId, ConstGetProgramFileId());
            EXPECT_EQ(progress.bloatIndex, progress.totalFileCount);
            EXPECT_EQ(progress.presentCount, progress.totalFileCount);
            EXPECT_EQ(s_log.find(u"7777"), s_log.rfind(u"7777"));
            EXPECT_NE(s_log.find(u"7777"), s_log.npos);
            FcStop();
        });
    }()));
}

TEST_F(FileCli, GoesOnLookingForAServerAndTakesWhatItHasNow) {
    EXPECT_RUN(([this] {
        constexpr u32 MAP[] = {FIRST_FILE}, PICTURE[] = {7777};
        const Bytes before = MakeNoise(1, 3000), after = MakeNoise(2, 4000);
        CTestArchive(folder.In("old.snapshot")).Write(MAP[0], 0, before);
        CTestArchive(folder.In("new.snapshot")).Write(MAP[0], 0, after);
        RunClient([&] {
            const CTestArchive client(folder.In("client.dat"));
            for (const u32 fileId : ConstManifestGet(0))
                client.Write(fileId, 0, {1});
            std::optional<CFileRealm> realm(std::in_place);  // accepts, and says nothing yet
            g_fcPatienceMs = 50;
            FcStart(client.file, nullptr, false);
            FcRequestFiles(MAP, 1 | FC_REQUEST_NEEDED);
            const u32 picture = FcRequestFiles(PICTURE, 2);
            while (FcTaskGetState(picture) < FILECLI_STATE_DONE)
                ExeSleep(1);
            FcProgress progress;
            EXPECT_LT(FcGetProgress(&progress), FILECLI_STATE_DONE) << "nobody can do without the map";

            g_fcPatienceMs = 15'000;
            realm->files.AddArchive(folder.In("old.snapshot").c_str());
            realm->Start();
            EXPECT_EQ(WaitForFiles(&progress), FILECLI_STATE_DONE);
            EXPECT_TRUE(client.Read(MAP[0], 0) == before);

            realm.emplace();
            realm->files.AddArchive(folder.In("new.snapshot").c_str());
            realm->Start();
            for (u32 i = 0; i < 100 && client.Read(MAP[0], 0) == before; ++i) {  // it hears of the end a little later
                FcRequestFiles(MAP, 1);
                WaitForFiles(&progress);
                ExeSleep(10);
            }
            EXPECT_TRUE(client.Read(MAP[0], 0) == after);
            FcStop();
        });
    }()));
}

TEST_F(FileCli, CancelsWhatNobodyElseWants) {
    EXPECT_RUN(([this] {
        const std::vector<u32> ids = FillServer();
        CFileRealm realm;
        realm.files.AddArchive(folder.In("server.snapshot").c_str());
        RunClient([&] {
            const CTestArchive client(folder.In("client.dat"));
            FcStart(client.file, nullptr, false);
            const u32 all = FcRequestFiles(ids, 0);
            const u32 two = FcRequestFiles(std::span(ids).first(2), 2);
            EXPECT_LT(FcTaskGetState(two), FILECLI_STATE_DONE);
            FcTaskCancel(all);
            EXPECT_EQ(FcTaskGetState(all), FILECLI_STATE_DONE);
            realm.Start();
            FcProgress progress;
            EXPECT_EQ(WaitForFiles(&progress), FILECLI_STATE_DONE);
            EXPECT_EQ(progress.downloadIndex, ids.size() + 2);
            EXPECT_EQ(progress.bloatIndex, ids.size() + 2);
            EXPECT_EQ(progress.totalFileCount, ids.size() + 2);
            FcStop();
            EXPECT_TRUE(client.Has(ids[1]));
            EXPECT_FALSE(client.Has(ids[2]));
        });
    }()));
}
