/*
 * Times opening a store and reading one random file, for the archive and for SQLite. Content
 * derives each file from its id alone, so MakeArchive and MakeTable fill both stores with equal
 * bytes without keeping them. Archive and Table build their store at the first call and keep it
 * for later benchmarks, in a temporary folder that is removed when the program ends.
 */
#include <benchmark/benchmark.h>
#include <sqlite3.h>

#include <cstdlib>
#include <filesystem>
#include <random>
#include <vector>

#include "Base/ExeFile.h"
#include "Base/Io.h"
#include "Platform/PlatBase.h"
#include "Platform/PlatTime.h"

// 100,000 small files in a data archive, and the same in a table of SQLite. Opening includes the first file
// read. All of it is in the system's memory. Files that compress are compressed in the archive, which takes
// half of the room. Opening takes longer than SQLite, which reads a page when it needs it: the archive's index
// stands in one piece under one checksum, and all of its rows are checked once, so that no damage is met later.

namespace {

constexpr u32 FILES = 100'000;
using Bytes = std::vector<u8>;

Bytes Content(u32 fileId) {
    std::mt19937 random(fileId);
    // The sizes run from 50 to 1549 bytes. No file is empty, which the front() and back() of the
    // readers rely on.
    Bytes data(50 + random() % 1500);
    const bool isDense = fileId % 4;  // such as a texture
    // Ids divisible by 4 get the compressible kind: in file 8, bytes 0 to 2 of each 16 are random
    // and below 32, byte 3 is 8 + 3 = 11 and byte 4 is 8 + 0 = 8.
    for (u32 i = 0; i < data.size(); ++i)
        data[i] = static_cast<u8>(isDense ? random() : i % 16 < 3 ? random() % 32 : fileId + i % 4);
    return data;
}

struct Folder {
    Folder() {
        std::string name = std::filesystem::temp_directory_path() / "ArchiveBenchXXXXXX";
        path = mkdtemp(name.data());
    }
    ~Folder() { std::filesystem::remove_all(path); }
    std::string path;
};
const std::string& TempFolder() {
    static const Folder s_folder;
    return s_folder.path;
}

std::u16string MakeArchive() {
    const std::u16string path = PlatPathFromNative(TempFolder() + "/a.dat");
    const HArchive archive = FileOpenArchive(path.c_str(), FILE_OPEN_READ | FILE_OPEN_WRITE);
    FileSetAutoWrite(archive, false);
    for (u32 fileId = 1; fileId <= FILES; ++fileId) {
        const HFile file = FileOpenArchiveId(archive, fileId, 0, FILE_OPEN_WRITE);
        FileWrite(file, Content(fileId));
        HandleClose(file);
    }
    HandleClose(archive);
    // The path is handed out only when the count of IOPERF_FILES has fallen to zero, so that no
    // benchmark starts before that.
    while (IoPerfGet(IOPERF_FILES))
        PlatSleep(1);
    return path;
}
const std::u16string& Archive() {
    static const std::u16string s_path = MakeArchive();
    return s_path;
}

std::string MakeTable() {
    const std::string path = TempFolder() + "/a.sqlite";
    sqlite3* database;
    sqlite3_open(path.c_str(), &database);
    // One transaction spans all inserts. Without the BEGIN, SQLite would commit each of the
    // 100,000 rows on its own.
    sqlite3_exec(database, "CREATE TABLE file (id INTEGER PRIMARY KEY, data BLOB); BEGIN", nullptr, nullptr, nullptr);
    sqlite3_stmt* insert;
    sqlite3_prepare_v2(database, "INSERT INTO file VALUES (?, ?)", -1, &insert, nullptr);
    for (u32 fileId = 1; fileId <= FILES; ++fileId) {
        const Bytes data = Content(fileId);
        sqlite3_bind_int64(insert, 1, fileId);
        // SQLite takes a copy, because data ends with this pass while the binding lasts until the
        // next one replaces it.
        sqlite3_bind_blob(insert, 2, data.data(), static_cast<int>(data.size()), SQLITE_TRANSIENT);
        sqlite3_step(insert);
        sqlite3_reset(insert);
    }
    sqlite3_finalize(insert);
    sqlite3_exec(database, "COMMIT", nullptr, nullptr, nullptr);
    sqlite3_close(database);
    return path;
}
const std::string& Table() {
    static const std::string s_path = MakeTable();
    return s_path;
}

u32 ReadFile(HArchive archive, u32 fileId) {
    const HFile file = FileOpenArchiveId(archive, fileId, 0, FILE_OPEN_READ);
    const std::span<const u8> data = FileLock(file);
    const u32 sum = data.front() + data.back();
    FileUnlock(file, data.data());
    HandleClose(file);
    return sum;
}

class CTable {
public:
    CTable() {
        sqlite3_open_v2(Table().c_str(), &m_database, SQLITE_OPEN_READWRITE | SQLITE_OPEN_FULLMUTEX, nullptr);
        // The connection keeps its file lock between reads instead of taking it anew for each
        // SELECT.
        sqlite3_exec(m_database, "PRAGMA locking_mode = EXCLUSIVE", nullptr, nullptr, nullptr);
        sqlite3_prepare_v2(m_database, "SELECT data FROM file WHERE id = ?", -1, &m_select, nullptr);
    }
    ~CTable() {
        sqlite3_finalize(m_select);
        sqlite3_close(m_database);
    }
    u32 Read(u32 fileId) {
        sqlite3_bind_int64(m_select, 1, fileId);
        sqlite3_step(m_select);
        const u8* data = static_cast<const u8*>(sqlite3_column_blob(m_select, 0));
        const Bytes copy(data, data + sqlite3_column_bytes(m_select, 0));  // ours stays until it is closed, too
        // The reset ends the life of the blob's memory, so the copy has to be made before it.
        sqlite3_reset(m_select);
        return copy.front() + copy.back();
    }

private:
    sqlite3* m_database;
    sqlite3_stmt* m_select;
};

void OpenOurs(benchmark::State& state) {
    const std::u16string& path = Archive();
    for (auto _ : state) {
        const HArchive archive = FileOpenArchive(path.c_str(), FILE_OPEN_READ | FILE_OPEN_WRITE);
        benchmark::DoNotOptimize(ReadFile(archive, FILES / 2));
        HandleClose(archive);
    }
}
void OpenSqlite(benchmark::State& state) {
    // Builds the table before the clock runs; otherwise the first iteration would include 100,000
    // inserts.
    Table();
    for (auto _ : state)
        benchmark::DoNotOptimize(CTable().Read(FILES / 2));
}

void ReadOurs(benchmark::State& state) {
    const HArchive archive = FileOpenArchive(Archive().c_str(), FILE_OPEN_READ | FILE_OPEN_WRITE);
    // The default seed gives this and ReadSqlite the same order of ids, from 1 to FILES.
    std::minstd_rand random;
    for (auto _ : state)
        benchmark::DoNotOptimize(ReadFile(archive, 1 + random() % FILES));
    HandleClose(archive);
}
void ReadSqlite(benchmark::State& state) {
    CTable table;
    std::minstd_rand random;
    for (auto _ : state)
        benchmark::DoNotOptimize(table.Read(1 + random() % FILES));
}

}  // namespace

BENCHMARK(OpenOurs)->Name("ArchiveOpen/ours");
BENCHMARK(OpenSqlite)->Name("ArchiveOpen/sqlite");
BENCHMARK(ReadOurs)->Name("ArchiveRead/ours");
BENCHMARK(ReadSqlite)->Name("ArchiveRead/sqlite");
