/*
 * Runs the asynchronous file layer against real files in a temporary folder. Operations are issued
 * on a file and get rising ids; workers carry them out and report to the procedure given at
 * opening, while synchronous calls return when done and report nothing. A refusal hook makes the
 * system turn down transfers, to force the retry and splitting paths. Each file must be closed
 * before IoShutdown, which the fixture calls after every test.
 */
#include "Base/IoFile.h"

#include <fcntl.h>
#include <gtest/gtest.h>
#include <sys/file.h>
#include <unistd.h>

#include <atomic>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <thread>
#include <vector>

#include "Base/Io.h"
#include "Platform/PlatAsyncFile.h"
#include "Platform/PlatBase.h"
#include "Platform/PlatTime.h"

namespace {

class IoFile : public testing::Test {
protected:
    IoFile() {
        std::string name = testing::TempDir() + "IoFileXXXXXX";
        // mkdtemp replaces the X letters inside the buffer, so it needs a string that can be
        // written to.
        m_native = mkdtemp(name.data());
    }
    ~IoFile() override {
        // The hook is shared by the whole process and would otherwise reach into the next test.
        // The workers end before their folder is removed.
        PlatAsyncFileSetRefusal(nullptr);
        IoShutdown();
        std::filesystem::remove_all(m_native);
    }
    std::u16string In(const char* name) const { return PlatPathFromNative(m_native + "/" + name); }
    CNtFile* Open(const char* name, u32 flags, IoFileProc proc, void* user = nullptr) const {
        u32 error;
        return IoFileOpen(In(name).c_str(), proc, &error, flags, user, nullptr, nullptr);
    }

    std::string m_native;
};

u32 Ignore(CNtFile*, u32, const IoFileRecord*, void**) {
    return 0;
}

// What one file has reported.
struct Reports {
    std::atomic<u32> count{0};
    std::atomic<u32> outOfOrder{0};
    std::atomic<u32> lastId{0};
    std::atomic<bool> isInside{false};

    static u32 Take(CNtFile*, u32 code, const IoFileRecord* record, void** user) {
        Reports* reports = static_cast<Reports*>(*user);
        // Counts a report that starts while another for the same file is still running, or whose
        // id does not follow the last one. Ids start at 1, which is why lastId begins at 0.
        reports->outOfOrder += reports->isInside.exchange(true) || record->ioId != reports->lastId + 1;
        reports->lastId = record->ioId;
        if (code == NOTIFY_FILE_READ) {  // it sees the write before it
            // Each write fills its block with the round number and passes the same number as user
            // data. A read in round 5 must therefore find 5; a 4 or 6 means that it ran before its
            // own write or after a later one.
            u32 found;
            std::memcpy(&found, record->buffer, sizeof found);
            reports->outOfOrder += found != static_cast<u32>(reinterpret_cast<std::uintptr_t>(record->userData));
        }
        reports->isInside = false;
        ++reports->count;
        return 0;
    }
};

std::atomic<u32> s_starts;
u32 RefuseOften(const PlatTransfer&) {
    // The counter lets numbers 0, 3, 6 and so on through and refuses the two after each, so a
    // repeated attempt gets through in the end.
    return s_starts++ % 3 ? u32{PLAT_ERROR_NO_RESOURCES} : 0;
}

}  // namespace

// Several threads write, read, flush and mark several files, once with a system that refuses most
// transfers. Everything is reported once, in the order of issue, and reads see the writes before them.
TEST_F(IoFile, ReportsInTheOrderOfIssue) {
    constexpr u32 FILES = 6, ROUNDS = 200, BYTES = 512;
    for (const bool refuse : {false, true}) {
        PlatAsyncFileSetRefusal(refuse ? RefuseOften : nullptr);
        const u32 rounds = refuse ? ROUNDS / 10 : ROUNDS;
        Reports reports[FILES];
        std::vector<std::jthread> threads;
        for (u32 f = 0; f < FILES; ++f) {
            threads.emplace_back([&, f] {
                CNtFile* file = Open(std::to_string(f).c_str(), IO_FILE_OPEN_WRITE, Reports::Take, &reports[f]);
                // Every round has its own 128 words in both buffers, because a transfer may still
                // use its memory long after the call that issued it has returned.
                std::vector<u32> written(rounds * BYTES / 4), read(rounds * BYTES / 4);
                u32 lastId = 0;
                for (u32 i = 0; i < rounds; ++i) {
                    void* mark = reinterpret_cast<void*>(std::uintptr_t{i});
                    u32* data = &written[i * BYTES / 4];
                    std::fill(data, data + BYTES / 4, i);
                    if (i % 16 == 7) IoFileFlush(file, true, IO_FILE_DONT_TRUNCATE, mark);
                    IoFileWrite(file, 0, data, BYTES, IO_FILE_RW_NOTIFY, mark);  // always the same place
                    if (i % 16 == 3) IoFileNotify(file, true, mark);
                    // The read is the last operation of a round, so its id from the final round
                    // covers everything issued on this file.
                    lastId = IoFileRead(file, 0, &read[i * BYTES / 4], BYTES, IO_FILE_RW_NOTIFY, mark);
                }
                EXPECT_TRUE(IoFileWait(file, lastId, 60'000));
                // An operation that has already been reported counts as done even with no time to
                // wait.
                EXPECT_TRUE(IoFileWait(file, 1, 0));
                EXPECT_EQ(reports[f].lastId, lastId);
                IoFileClose(file, IO_FILE_DONT_TRUNCATE);
            });
        }
        // Destroying the threads joins them, so all files are closed before the reports and
        // counters are read.
        threads.clear();
        for (const Reports& r : reports) {
            // Every operation asks for a report, so the last id equals their number. 200 rounds
            // give 200 writes, 200 reads, 13 flushes and 13 marks: 426. The 20 rounds with
            // refusals give 43.
            EXPECT_EQ(r.count, r.lastId);
            EXPECT_EQ(r.outOfOrder, 0u);
        }
        EXPECT_EQ(IoPerfGet(IOPERF_FILES), 0);
        EXPECT_EQ(IoPerfGet(IOPERF_FILE_BYTES_WRITING), 0);
    }
}

// The refusal hook takes no user pointer, so its lambda can't capture and records the accepted
// sizes here.
static std::vector<u32> s_pieces;

TEST_F(IoFile, GoesInPiecesWhenTheSystemRefusesTheWhole) {
    constexpr u32 MIB = 1024 * 1024;
    std::vector<u8> data(10 * MIB), copy(10 * MIB);
    // The first term alone repeats every 256 bytes and would look the same in each MiB. Adding the
    // MiB number makes pieces that land in the wrong place visible.
    for (u32 i = 0; i < data.size(); ++i)
        data[i] = static_cast<u8>(i * 7 + i / MIB);
    PlatAsyncFileSetRefusal([](const PlatTransfer& transfer) {
        // Only accepted transfers are recorded: 10 MiB has to arrive as 4, 4 and 2.
        if (transfer.m_bytes > 4 * MIB) return u32{PLAT_ERROR_OUT_OF_MEMORY};
        s_pieces.push_back(transfer.m_bytes / MIB);
        return 0u;
    });
    Reports reports;
    CNtFile* file = Open("x", IO_FILE_OPEN_WRITE, Reports::Take, &reports);
    s_pieces.clear();
    IoFileWrite(file, 0, data.data(), 10 * MIB, IO_FILE_RW_SYNC, nullptr);
    EXPECT_EQ(s_pieces, (std::vector<u32>{4, 4, 2}));
    // The synchronous write used id 1, so Take must expect 2 for the read.
    reports.lastId = 1;  // that one was not reported
    s_pieces.clear();
    // Take compares the first word of the buffer with the user data, so that word is passed along
    // with the read.
    u32 first;
    std::memcpy(&first, data.data(), sizeof first);
    const u32 id =
        IoFileRead(file, 0, copy.data(), 10 * MIB, IO_FILE_RW_NOTIFY, reinterpret_cast<void*>(std::uintptr_t{first}));
    EXPECT_TRUE(IoFileWait(file, id, 60'000));
    EXPECT_EQ(s_pieces, (std::vector<u32>{4, 4, 2}));
    EXPECT_EQ(reports.count, 1u);
    EXPECT_EQ(reports.outOfOrder, 0u);
    EXPECT_TRUE(data == copy);
    // A size given at closing cuts the file there, here to 3 bytes.
    IoFileClose(file, 3);
    EXPECT_EQ(std::filesystem::file_size(m_native + "/x"), 3u);
}

// The flush cuts the file to 2 bytes between two writes. If the cut ran late, it would remove the
// 45 written at offset 4; if it ran early, 23 would remain at offset 2. In the right order the gap
// between reads as zeros. Twenty repetitions give the workers chances to mix them up.
TEST_F(IoFile, WritesBehindACutStayWhole) {
    CNtFile* file = Open("x", IO_FILE_OPEN_WRITE, Ignore);
    const char text[] = "0123456789";
    for (u32 i = 0; i < 20; ++i) {
        IoFileWrite(file, 0, text, 10, 0, nullptr);
        IoFileFlush(file, false, 2, nullptr);
        IoFileWrite(file, 4, text + 4, 2, 0, nullptr);
    }
    // The id of a mark issued last stands for all operations before it.
    IoFileWait(file, IoFileNotify(file, false, nullptr));
    char found[7] = {};
    IoFileRead(file, 0, found, 6, IO_FILE_RW_SYNC, nullptr);
    // The second zero is spelled with three octal digits, so that the 4 behind it stays a
    // character of its own.
    EXPECT_EQ(std::memcmp(found, "01\0\00045", 6), 0);
    IoFileClose(file, IO_FILE_DONT_TRUNCATE);
}

TEST_F(IoFile, OpensByTheRules) {
    std::ofstream(m_native + "/there") << "four";
    std::ofstream(m_native + "/locked") << "x";
    std::filesystem::create_directory(m_native + "/folder");
    const int other = open((m_native + "/locked").c_str(), O_RDONLY);
    flock(other, LOCK_SH);  // as another program that reads it

    // The rows run in order and build on each other: new can't be opened until the row that may
    // create it, and afterwards opens without any flag. THERE finds the file in lower case. An
    // error may be set although the file opens, so success has to be judged by the returned
    // pointer. A missing folder gives another error than a missing file.
    const struct {
        const char* name;
        u32 flags;
        bool opens;
        u32 error;
    } rows[] = {
        {"there", 0, true, 0},
        {"THERE", 0, true, 0},
        {"there", IO_FILE_OPEN_READONLY, true, 5},
        {"new", 0, false, 2},
        {"new", IO_FILE_OPEN_WRITE | IO_FILE_OPEN_EXISTING, false, 2},
        {"new", IO_FILE_OPEN_WRITE, true, 0},
        {"new", 0, true, 0},
        {"no/new", IO_FILE_OPEN_WRITE, false, 3},
        {"locked", IO_FILE_OPEN_WRITE, false, 5},
        {"locked", 0, true, 5},  // for reading only
        {"folder", IO_FILE_OPEN_WRITE, false, 4},
        {"folder", IO_FILE_OPEN_READONLY, false, 2},
    };
    for (const auto& row : rows) {
        u32 error;
        // 99 is larger than any of these files, so a size that was never filled in fails the check
        // below.
        u64 size = 99, writeTime = 0;
        CNtFile* file = IoFileOpen(In(row.name).c_str(), Ignore, &error, row.flags, nullptr, &size, &writeTime);
        EXPECT_EQ(file != nullptr, row.opens) << row.name;
        EXPECT_EQ(error, row.error) << row.name << " " << row.flags;
        if (!file) continue;
        EXPECT_LE(size, 4u);
        // The difference is unsigned: a write time in the future wraps to a huge number and fails
        // as well.
        EXPECT_LT(PlatTimeFile() - writeTime, 600'000'000u);
        IoFileClose(file, IO_FILE_DONT_TRUNCATE);
    }
    close(other);
}

// A file can be opened again as soon as it is closed, whatever the workers still have to do.
TEST_F(IoFile, IsFreeWhenItIsClosed) {
    char text[] = "abc";
    for (u32 i = 0; i < 100; ++i) {
        CNtFile* file = Open("x", IO_FILE_OPEN_WRITE, Ignore);
        ASSERT_TRUE(file);
        IoFileWrite(file, 0, text, 3, IO_FILE_RW_SYNC, nullptr);
        IoFileRead(file, 0, text, 3, IO_FILE_RW_SYNC, nullptr);  // and its packet may still be on its way
        IoFileClose(file, IO_FILE_DONT_TRUNCATE);

        CPlatEvent closed;
        // The procedure closes the very file it is called for. The event comes after the close,
        // because the test opens the same file again as soon as it wakes.
        const auto close = [](CNtFile* file, u32, const IoFileRecord*, void** user) {
            IoFileClose(file, IO_FILE_DONT_TRUNCATE);
            static_cast<CPlatEvent*>(*user)->Set();
            return 0u;
        };
        file = Open("x", IO_FILE_OPEN_WRITE, close, &closed);
        ASSERT_TRUE(file);
        // Odd rounds close from the report of a flush, even rounds from that of a write.
        if (i % 2)
            IoFileFlush(file, true, 1, nullptr);
        else
            IoFileWrite(file, 0, text, 3, IO_FILE_RW_NOTIFY, nullptr);
        closed.Wait();
    }
}

// Nothing can be read at the beginning of the system's own memory: so it stands for a bad disk.
TEST_F(IoFile, TellsWhatCantBeRead) {
    // The error is stored before the event is set, so the test may read it once the wait returns.
    struct Reading {
        u32 error = 0;
        CPlatEvent event;
    } reading;
    const auto take = [](CNtFile*, u32, const IoFileRecord* record, void** user) {
        Reading* const reading = static_cast<Reading*>(*user);
        reading->error = record->error;
        reading->event.Set();
        return 0u;
    };
    u32 error;
    CNtFile* const file =
        IoFileOpen(u"\\proc\\self\\mem", take, &error, IO_FILE_OPEN_READONLY, &reading, nullptr, nullptr);
    ASSERT_TRUE(file);
    char text[] = "abcdefg", same[] = "abcdefg";
    IoFileRead(file, 0, text, sizeof text, IO_FILE_RW_NOTIFY, nullptr);
    reading.event.Wait();
    EXPECT_NE(reading.error, 0u);
    IoFileRead(file, 0, same, sizeof same, IO_FILE_RW_SYNC, nullptr);
    // A failed read clears the whole buffer, here all 8 bytes with the terminator, so old contents
    // can't pass for file data.
    for (const char* const found : {text, same})
        EXPECT_EQ(std::string_view(found, sizeof text), std::string_view("\0\0\0\0\0\0\0", 8));
    IoFileClose(file, IO_FILE_DONT_TRUNCATE);
}

TEST_F(IoFile, BrokenContractsEndTheProgram) {
    // This style starts the test program afresh for each death, since forking a process that
    // already has threads is unreliable.
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    char text[8] = {};
    // Closing while reports are still outstanding breaks the contract, because they would arrive
    // for a closed file.
    EXPECT_DEATH(
        {
            CNtFile* file = Open("x", IO_FILE_OPEN_WRITE, Ignore);
            IoFileFlush(file, false, IO_FILE_DONT_TRUNCATE, nullptr);
            for (u32 i = 0; i < 1000; ++i)  // more than can have ended
                IoFileWrite(file, 0, text, 3, IO_FILE_RW_NOTIFY, nullptr);
            IoFileClose(file, IO_FILE_DONT_TRUNCATE);
        },
        "IoFileClose");
    // Reading past the end is fatal, unlike the failed read above. The sleep keeps the process
    // alive in case a worker is the one to end it.
    EXPECT_DEATH(
        {
            CNtFile* file = Open("x", IO_FILE_OPEN_WRITE, Ignore);
            IoFileRead(file, 0, text, 3, IO_FILE_RW_SYNC, nullptr);  // the file is empty
            PlatSleep(60'000);
        },
        "Disk read failed: there is no more");
    // The message includes the end of the path, which tells which file was forgotten.
    EXPECT_DEATH(
        {
            Open("x", IO_FILE_OPEN_WRITE, Ignore);
            IoShutdown();
        },
        "x' still open");
}
