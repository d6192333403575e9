/*
 * A child process applies numbered changes to an archive until it is killed, while the parent
 * replays the same numbers on a map in memory and compares the two. The victim reports its number
 * only after closing the archive, so the parent first replays up to the reported number and then
 * up to one batch further, until the map matches what it reads. The number where they match starts
 * the next victim, so one archive and one map live through all kills.
 */
#include <gtest/gtest.h>

#include <atomic>
#include <filesystem>
#include <map>
#include <memory>
#include <random>
#include <string>
#include <vector>

#include "Base/ExeFile.h"
#include "Base/Io.h"
#include "Base/Log.h"
#include "Base/Victim.h"
#include "Platform/PlatBase.h"
#include "Platform/PlatTime.h"

// A program that changes an archive without end is killed at random moments. Each change follows from its
// number alone, so that the archive shows how far the program had come.

using Bytes = std::vector<u8>;
using Contents = std::map<u32, std::shared_ptr<Bytes>>;  // ids of one file share it

static constexpr u32 MAX_ID = 12;
static constexpr u32 CHANGES_BETWEEN_REPORTS = 25;

struct Change {
    u32 kind, fileId, other;
    Bytes data;

    // Both processes must draw the same values, so the order of the draws counts: a draw added or
    // moved changes what every number means. Anding two draws leaves about a quarter of the bits
    // set.
    explicit Change(u32 number) {
        std::mt19937 random(number);
        kind = random() % 8;
        fileId = 1 + random() % MAX_ID;
        other = 1 + random() % MAX_ID;
        data.resize(random() % 20'000);
        for (u8& byte : data)
            byte = static_cast<u8>(random() & random());
    }
    void Apply(HArchive archive) const {
        if (kind == 0) {
            FileDeleteId(archive, fileId);
        } else if (kind == 1) {
            (void)ExeArchiveFileLink(FileGetExeObject(archive), fileId, other);
        } else {
            const HFile file = FileOpenArchiveId(archive, fileId, 0, FILE_OPEN_WRITE);
            FileWrite(file, data);
            HandleClose(file);
        }
    }
    // Does to the map what the other Apply does to the archive. The lookup makes an empty entry
    // for an unknown id, which the last line removes if nothing filled it. A write goes into the
    // shared bytes, so if 3 was linked to 5, writing 3 changes 5 as well.
    void Apply(Contents* contents) const {
        std::shared_ptr<Bytes>& content = (*contents)[fileId];
        if (kind == 1 && contents->contains(other)) content = (*contents)[other];
        if (kind > 1 && !content) content = std::make_shared<Bytes>();
        if (kind > 1) *content = data;
        if (kind == 0 || !content) contents->erase(fileId);
    }
};

static bool IsEqual(const Contents& a, const Contents& b) {
    return std::equal(a.begin(), a.end(), b.begin(), b.end(),
                      [](const auto& x, const auto& y) { return x.first == y.first && *x.second == *y.second; });
}

// Closing a handle may leave the file open for a while, so the count of open files is polled
// before anything is reported or the archive is opened again.
static void WaitUntilClosed() {
    while (IoPerfGet(IOPERF_FILES))
        PlatSleep(1);
}

// The program that gets killed. It reports how many changes are safe.
TEST(ArchiveKill, DISABLED_Victim) {
    const std::u16string path = PlatPathFromNative(std::getenv("QZ_TEST_ARCHIVE"));
    u32 number = static_cast<u32>(std::atoi(std::getenv("QZ_TEST_CHANGE")));
    while (VictimReport(number)) {
        const HArchive archive = FileOpenArchive(path.c_str(), FILE_OPEN_READ | FILE_OPEN_WRITE);
        for (u32 i = 0; i < CHANGES_BETWEEN_REPORTS; ++i)
            Change(number++).Apply(archive);
        HandleClose(archive);
        WaitUntilClosed();
    }
}

static std::atomic<u32> s_errors;
static u32 s_repairs;

TEST(ArchiveKill, LosesNothingThatWasSafe) {
    std::string folder = testing::TempDir() + "ArchiveKillXXXXXX";
    const std::string path = mkdtemp(folder.data()) + std::string("/a.dat");
    const auto sink = [](ELogSeverity severity, const char16_t*) { s_errors += severity == LOG_ERROR; };
    LogSinkRegister(sink);
    const char* seconds = std::getenv("QZ_TEST_SECONDS");
    const u32 start = PlatTimeMs();

    std::mt19937 random(PlatTimeMs());
    Contents expected;
    u32 change = 0, kills = 0;
    const auto isEnough = [&] {
        return seconds ? PlatTimeMs() - start >= 1000u * static_cast<u32>(std::atoi(seconds))
                       : kills >= 12 && change >= 100;
    };
    while (!HasFailure() && !isEnough()) {
        ++kills;
        // The limit grows with the kills: the first draws below 60, the twelfth below 170, so
        // later victims can get further.
        const u32 safe = VictimKill("ArchiveKill.DISABLED_Victim",
                                    {"QZ_TEST_ARCHIVE=" + path, "QZ_TEST_CHANGE=" + std::to_string(change)},
                                    random() % (50 + 10 * kills), change);
        while (change < safe)
            Change(change++).Apply(&expected);

        const HArchive archive = FileOpenArchive(PlatPathFromNative(path).c_str(), FILE_OPEN_READ | FILE_OPEN_WRITE,
                                                 nullptr, [](u32, u32) { ++s_repairs; });
        ASSERT_TRUE(archive);
        Contents found;
        for (u32 fileId = 1; fileId <= MAX_ID; ++fileId) {
            const HFile file = FileOpenArchiveId(archive, fileId, 0, FILE_OPEN_READ);
            if (!file) continue;
            const std::span<const u8> data = FileLock(file);
            found[fileId] = std::make_shared<Bytes>(data.begin(), data.end());
            FileUnlock(file, data.data());
            HandleClose(file);
        }
        HandleClose(archive);
        WaitUntilClosed();
        // The victim may have got up to 25 changes past its last report. With 50 safe and a match
        // at 63, the next victim starts at 63.
        const u32 last = change + CHANGES_BETWEEN_REPORTS;
        while (!IsEqual(found, expected) && change < last)
            Change(change++).Apply(&expected);
        EXPECT_TRUE(IsEqual(found, expected)) << "after " << change << " changes and " << kills << " kills";
        EXPECT_EQ(s_errors, 0u);
        // A repair is accepted only while the archive still matches the state before the first
        // change.
        EXPECT_TRUE(!change || !s_repairs);
        s_repairs = 0;
    }
    LogSinkUnregister(sink);
    IoShutdown();
    std::filesystem::remove_all(folder);
}
