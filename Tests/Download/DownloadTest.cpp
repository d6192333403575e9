#include <gtest/gtest.h>

#include <fstream>

#include "Base/OsStore.h"
#include "Base/Path.h"
#include "Base/Prop.h"
#include "Base/Riff.h"
#include "Download/DnArchive.h"
#include "Download/DnBloat.h"
#include "Download/DnTrack.h"
#include "Download/OwnFolder.h"
#include "Platform/XServer.h"
#include "Settings/Pref.h"
#include "Setup/InInstall.h"
#include "Text/ConstFile.h"

namespace {

// Between the start of the program and its end, on the thread of the client's event context.
void RunGame(std::function<void()> body) {
    ASSERT_TRUE(DownloadStartup());
    PrefStartup();
    RunClient(std::move(body));
    DownloadShutdown();
}

void WaitForFiles() {
    do {
        ExeSleep(1);
        DownloadGetBytes();
    } while (DownloadIsBusy() || DownloadGetProgress().phase != DN_PHASE_LOADING);
}

Bytes MakeChunkFile(u8 type) {
    return {'f', 'f', 'q', 'h', type};
}

}  // namespace

TEST(Download, KnowsFilesByTheirFirstBytes) {
    const struct {
        Bytes data;
        u32 type;
    } s_cases[] = {
        {{}, DN_FILE_OTHER},
        {{'A', 'T', 'E'}, DN_FILE_OTHER},
        {{'A', 'T', 'E', 'X'}, DN_FILE_TEXTURE},
        {{'A', 'T', 'T', 'X', 0}, DN_FILE_TERRAIN_TEXTURE},
        {{'f', 'f', 'q', 'h', 99}, DN_FILE_OTHER},
        {MakeChunkFile(RIFF_TYPE_MODEL), DN_FILE_MODEL},
        {MakeChunkFile(RIFF_TYPE_PORTRAIT_MODEL), DN_FILE_PORTRAIT_MODEL},
        {MakeChunkFile(RIFF_TYPE_MAP_PART), DN_FILE_MAP_PART},
        {MakeChunkFile(RIFF_TYPE_MAP), DN_FILE_READY},
        {MakeChunkFile(RIFF_TYPE_SOUND), DN_FILE_READY},
    };
    for (const auto& row : s_cases) {
        EXPECT_EQ(DnBloatGetFileType(row.data), row.type);
        EXPECT_EQ(DnBloatIsForClient(row.data), row.type == DN_FILE_MAP_PART);
        // Whatever a server sends, the worst is that a file counts as damaged.
        TArray<u8> replacement;
        const bool isDamaged = row.type == DN_FILE_TEXTURE || row.type == DN_FILE_MAP_PART;
        EXPECT_EQ(DnBloatProcess(2, row.data, &replacement), !isDamaged) << row.type;
        EXPECT_TRUE(replacement.IsEmpty());
    }
    Bytes damaged = MakeChunkFile(RIFF_TYPE_MODEL);
    damaged.insert(damaged.end(), {0xB8, 0x0B, 0, 0, 5, 0, 0, 0, 1, 2, 3, 4, 5});  // geometry of 5 bytes
    TArray<u8> replacement;
    EXPECT_FALSE(DnBloatProcess(2, damaged, &replacement));
}

TEST(Download, ShowsABarThatOnlyMovesForward) {
    if (RunsInOwnFolder()) return;
    RunGame([] {
        const u32 former = ITrackBegin(false, false);
        FcProgress progress{};
        EXPECT_EQ(ITrackGetProgress(FILECLI_STATE_DONE, progress).value, 4096u) << "there is nothing to do";
        EXPECT_EQ(ITrackGetProgress(FILECLI_STATE_CONNECT_FAILURE, progress).phase, DN_PHASE_FAILED);

        const u32 track = ITrackBegin(true, true);
        ITrackEnd(former);  // which somebody else had begun
        EXPECT_TRUE(ITrackIsLoadingScreenActive());
        progress.totalFileCount = 20;
        progress.receivedBytes = 1'000;
        DnProgress shown = ITrackGetProgress(FILECLI_STATE_CONNECTED, progress);
        EXPECT_EQ(shown.value, 0u);
        EXPECT_EQ(shown.filesRemaining, -1);
        ITrackReleaseHold();

        // Files of very different sizes, each twice the one before until they begin anew.
        u32 last = 0, steps = 0, signature = shown.signature;
        for (u32 file = 0; file < 20; ++file) {
            progress.currentSize = 4'000 << file % 4;
            for (progress.currentBytes = 0; progress.currentBytes < progress.currentSize;) {
                ExeSleep(1);
                progress.currentBytes += 1'000;
                progress.receivedBytes += 1'000;
                shown = ITrackGetProgress(FILECLI_STATE_CONNECTED, progress);
                EXPECT_GE(shown.value, last);
                EXPECT_LT(shown.value, 4096u);
                EXPECT_EQ(shown.phase, DN_PHASE_DOWNLOADING);
                EXPECT_EQ(shown.filesRemaining, static_cast<i32>(20 - file));
                steps += shown.value != last;
                last = shown.value;
                EXPECT_NE(shown.signature, signature);
                signature = shown.signature;
            }
            progress.currentBytes = progress.currentSize = 0;
            ++progress.downloadIndex;
            ExeSleep(10);
            ++progress.bloatIndex;
        }
        EXPECT_GT(steps, 50u);
        EXPECT_GT(shown.rate, 0u);
        shown = ITrackGetProgress(FILECLI_STATE_DONE, progress);
        EXPECT_EQ(shown.percent, 100u);
        EXPECT_EQ(shown.phase, DN_PHASE_LOADING);
        EXPECT_EQ(shown.filesRemaining, 0);
        ITrackEnd(track);
        EXPECT_FALSE(ITrackIsLoadingScreenActive());
    });
}

TEST(Download, FetchesWhatTheGameAsksFor) {
    if (RunsInOwnFolder()) return;
    const CTestFolder folder;
    {
        const CTestArchive server(folder.In("server.snapshot"));
        for (u32 fileId = 5000; fileId < 5010; ++fileId)
            server.Write(fileId, 0, {1, 2, static_cast<u8>(fileId)});
        for (const u32 fileId : ConstManifestGet(0))
            server.Write(fileId, 0, {4});
    }
    CFileRealm realm;
    realm.files.AddArchive(folder.In("server.snapshot").c_str());
    realm.Start();
    static u32 s_calls;
    RunGame([] {
        const auto request = [](u32 fileId, u32 flags) { DownloadRequest({&fileId, 1}, flags); };
        const auto has = [](u32 fileId) { return FileExistsId({}, fileId, 0); };
        DownloadStartHeadless(false, false);
        DownloadTrackBegin(false, false);
        EDownloadState state;
        while ((state = DownloadHeadlessPoll()) < DOWNLOAD_STATE_RELAUNCH)
            ExeSleep(1);
        EXPECT_EQ(state, DOWNLOAD_STATE_DONE);
        EXPECT_TRUE(has(ConstManifestGet(0)[0]));

        DownloadCallWhenDone([] { s_calls += 1; }, false);
        EXPECT_EQ(s_calls, 1u) << "nothing is on its way";
        request(5000, DOWNLOAD_FLAG_HIGH_PRIORITY);
        const DownloadCallback callback = [] { s_calls += 10; };
        DownloadCallWhenDone(callback, true);
        DownloadCallWhenDone(callback, true);
        EXPECT_EQ(s_calls, 1u);
        WaitForFiles();
        EXPECT_EQ(s_calls, 11u);
        EXPECT_TRUE(has(5000));

        // While the game does something else, requests wait for each other.
        DownloadSetMode(DOWNLOAD_MODE_MAP);
        request(5001, 0);
        request(5002, 0);
        EXPECT_FALSE(DownloadIsBusy());
        DownloadUpdate();
        EXPECT_TRUE(DownloadIsBusy());
        WaitForFiles();
        EXPECT_TRUE(has(5001) && has(5002));
        DownloadSetMode(DOWNLOAD_MODE_FAST);

        // What can be cancelled waits while downloads are suspended, and comes afterwards.
        DownloadSetSuspended(true);
        request(5003, DOWNLOAD_FLAG_CANCELABLE);
        request(5004, DOWNLOAD_FLAG_CANCELABLE_EXTRA | DOWNLOAD_FLAG_LOW_PRIORITY);
        request(5005, 0);
        WaitForFiles();
        EXPECT_TRUE(has(5005));
        EXPECT_FALSE(has(5003) || has(5004));
        DownloadSetSuspended(false);
        WaitForFiles();
        EXPECT_TRUE(has(5003) && has(5004));
        DownloadSetSuspended(true);
        request(5006, DOWNLOAD_FLAG_CANCELABLE);
        DownloadCancelAll();
        DownloadSetSuspended(false);
        WaitForFiles();
        EXPECT_FALSE(has(5006));

        // A loading screen stands still until it is known what it waits for.
        const u32 track = DownloadTrackBegin(true, true);
        EXPECT_EQ(DownloadGetProgress().value, 0u);
        DownloadRequest({}, DOWNLOAD_FLAG_TRACK_READY);
        EXPECT_EQ(DownloadGetProgress().value, 4096u);
        DownloadTrackEnd(track);
    });
}

TEST(Download, CopiesFilesFromDiscs) {
    if (RunsInOwnFolder()) return;
    const CXServer server;
    const CTestFolder folder;
    constexpr const char* TEXTS[IN_STRS] = {"Ostrevale", "", "", "", "", "", "", "", "", "", "", "", "", "", ""};
    InInstallInit(TEXTS);
    const std::u16string key = std::u16string(u"Software\\Halcyra\\") + ProductGetName();
    const OsRegKey registry = OsRegCreateKey(PlatRegRoot(PLAT_REG_USER), key.c_str());
    EXPECT_TRUE(OsRegWriteString(registry, u"CD", folder.In("Data").c_str()));
    OsRegCloseKey(registry);
    const std::string root = PlatPathToNative(folder.In("").c_str());
    std::filesystem::create_directory(root + "Data");
    CTestArchive(folder.In("Data/Qz.dat")).Write(5000, 0, {1});
    const auto describe = [root](const char* disc) {
        std::ofstream(root + "CDROM.ini") << "[CDROM]\nBytes = 100, 200\nDisc = " << disc << "\nChapter = 3\n";
    };
    RunGame([&] {
        describe("1, 1");
        EXPECT_TRUE(DownloadArchiveInstallFromDisc());
        EXPECT_TRUE(FileExistsId({}, 5000, 0));

        // The second disc never comes: the user gives up.
        describe("1, 2");
        std::thread user([] {
            ExeSleep(100);
            OsWindowEndAll();
        });
        EXPECT_FALSE(DownloadArchiveInstallFromDisc());
        user.join();
    });
}
