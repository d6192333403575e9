#include "Base/File.h"

#include <fcntl.h>
#include <gtest/gtest.h>
#include <signal.h>
#include <sys/file.h>
#include <sys/syscall.h>
#include <sys/uio.h>
#include <sys/wait.h>
#include <unistd.h>

#include <atomic>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <numeric>
#include <random>
#include <thread>
#include <vector>

#include "Base/Archive/ArchiveFormat.h"
#include "Base/Crc.h"
#include "Base/ExeFile.h"
#include "Base/Io.h"
#include "Base/Log.h"
#include "Base/Profile.h"
#include "Platform/PlatBase.h"
#include "Platform/PlatTime.h"

using Bytes = std::vector<u8>;

// In place of the system's.
static std::atomic<bool> s_isDiskFailing;
extern "C" int fdatasync(int file) {
    errno = EIO;
    return s_isDiskFailing ? -1 : fsync(file);
}

static std::atomic<off_t> s_badPlace{-1};  // of every file
extern "C" ssize_t pread(int file, void* data, std::size_t bytes, off_t offset) {
    errno = EIO;
    const bool isBad = s_badPlace >= offset && s_badPlace < offset + static_cast<off_t>(bytes);
    return isBad ? -1 : syscall(SYS_pread64, file, data, bytes, offset);
}
extern "C" ssize_t preadv2(int file, const iovec* pieces, int count, off_t offset, int flags) {
    errno = EAGAIN;
    return s_badPlace >= 0 ? -1 : syscall(SYS_preadv2, file, pieces, count, offset, 0, flags);
}

namespace {

std::atomic<u32> s_errors;

class File : public testing::Test {
protected:
    File() {
        std::string name = testing::TempDir() + "FileXXXXXX";
        m_native = mkdtemp(name.data());
        s_errors = 0;
        LogSinkRegister(CountErrors);
    }
    ~File() override {
        IoShutdown();
        LogSinkUnregister(CountErrors);
        std::filesystem::remove_all(m_native);
    }
    static void CountErrors(ELogSeverity severity, const char16_t*) { s_errors += severity == LOG_ERROR; }

    std::u16string In(const char* name) const { return PlatPathFromNative(m_native + "/" + name); }
    Bytes ReadNative(const char* name) const {
        std::ifstream file(m_native + "/" + name, std::ios::binary);
        return Bytes(std::istreambuf_iterator<char>(file), {});
    }
    void WriteNative(const char* name, const Bytes& data) const {
        std::ofstream file(m_native + "/" + name, std::ios::binary);
        file.write(reinterpret_cast<const char*>(data.data()), static_cast<std::streamsize>(data.size()));
    }
    bool Exists(const char* name) const { return std::filesystem::exists(m_native + "/" + name); }

    HArchive OpenArchive(const char* name, u32 flags = FILE_OPEN_READ | FILE_OPEN_WRITE) const {
        u32 error;
        const HArchive archive = FileOpenArchive(In(name).c_str(), flags, &error);
        EXPECT_EQ(!archive, error != FILE_SUCCESS);
        return archive;
    }
    // Until everything is on disk and the files are closed.
    static void Close(std::initializer_list<HArchive> archives) {
        for (HArchive archive : archives)
            HandleClose(archive);
        while (IoPerfGet(IOPERF_FILES))
            PlatSleep(1);
    }

    // With checksums that fit.
    template <class Change>
    void ChangeTable(const char* name, const Change& change) const {
        Bytes image = ReadNative(name);
        ArchiveHeader header;
        std::memcpy(&header, image.data(), sizeof header);
        std::vector<ArchiveMftEntry> entries(header.mftBytes / sizeof(ArchiveMftEntry));
        std::memcpy(entries.data(), &image[header.mftOffset], header.mftBytes);
        change(std::span(entries));
        const auto crc = [&](u32 start, u32 first, std::size_t end) {
            return CrcCompute(start, {reinterpret_cast<const u8*>(&entries[first]), (end - first) * sizeof entries[0]});
        };
        entries[INDEX_MFT].crc = crc(crc(0, 0, INDEX_MFT), INDEX_MFT + 1, entries.size());
        std::memcpy(&image[header.mftOffset], entries.data(), header.mftBytes);
        WriteNative(name, image);
    }

    std::string m_native;
};

// Content that tells its file and version, and compresses.
Bytes Content(u32 fileId, u32 version) {
    std::mt19937 random(fileId * 1000 + version);
    Bytes data(random() % 3000);
    for (u32 i = 0; i < data.size(); ++i)
        data[i] = static_cast<u8>(i % 16 < 4 ? random() : fileId + i);
    return data;
}

void Write(HArchive archive, u32 fileId, const Bytes& data, u8 variant = 0) {
    const HFile file = FileOpenArchiveId(archive, fileId, variant, FILE_OPEN_WRITE);
    FileWrite(file, data);
    HandleClose(file);
}

Bytes Read(HFile file) {
    if (!file) return {'n', 'o', 'n', 'e'};
    const std::span<const u8> data = FileLock(file);
    EXPECT_EQ(data.data()[data.size()] | data.data()[data.size() + 1], 0);
    const Bytes copy(data.begin(), data.end());
    FileUnlock(file, data.data());
    HandleClose(file);
    return copy;
}
Bytes Read(HArchive archive, u32 fileId, u8 variant = 0) {
    return Read(FileOpenArchiveId(archive, fileId, variant, FILE_OPEN_READ));
}

}  // namespace

TEST_F(File, NamesArchiveFilesInCharactersThatNoPathContains) {
    struct Case {
        u32 fileId;
        u8 variant;
        std::u16string name;
    };
    const Case cases[] = {
        {1, 0, u"\x100\x100"},      {65280, 0, u"\xFFFF\x100"},
        {65281, 0, u"\x100\x101"},  {4261478400, 0, u"\xFFFF\xFFFF"},
        {1, 5, u"\x100\x100\x105"}, {7, 255, u"\x106\x100\x1FF"},
    };
    for (const Case& test : cases) {
        char16_t name[FILE_ID_MAX_PATH];
        FileIdToPathVariant(test.fileId, test.variant, name);
        EXPECT_EQ(test.name, name);
        u8 variant = 99;
        EXPECT_EQ(ExtractArchiveFileId(name, &variant), test.fileId);
        EXPECT_EQ(variant, test.variant);
    }
    for (const char16_t* path : {u"", u"C:\\x", u"\x100", u"\x100\xFF", u"\x100\x100\x41", u"\x100\x100\x100\x100"})
        EXPECT_EQ(ExtractArchiveFileId(path), 0u);
}

TEST_F(File, HasANameForMessages) {
    char16_t name[FILE_ID_MAX_PATH + 1];
    FileIdToPath(0xABCD, name);
    EXPECT_EQ(FileGetDisplayName(name), u"0x00abcd");
    EXPECT_EQ(FileGetDisplayName(u"C:\\x.txt"), u"C:\\x.txt");
}

TEST_F(File, KeepsFilesInArchives) {
    HArchive archive = OpenArchive("a.dat");
    EXPECT_FALSE(FileOpenArchiveId(archive, 5, 0, FILE_OPEN_READ));
    std::vector<Bytes> contents;
    for (u32 fileId = 1; fileId <= 300; ++fileId) {
        contents.push_back(Content(fileId, 0));
        Write(archive, fileId, contents.back());
    }
    Write(archive, 7, Content(7, 1), 2);  // another variant
    Write(archive, 8, {});
    contents[7].clear();
    EXPECT_EQ(Read(archive, 9), contents[8]);  // while it is being written
    Close({archive});

    archive = OpenArchive("a.dat", FILE_OPEN_READ);
    for (u32 fileId = 1; fileId <= 300; ++fileId)
        EXPECT_EQ(Read(archive, fileId), contents[fileId - 1]) << fileId;
    EXPECT_EQ(Read(archive, 7, 2), Content(7, 1));
    EXPECT_TRUE(FileExistsId(archive, 7, 2));
    EXPECT_FALSE(FileExistsId(archive, 8, 2));
    const u64 all = std::accumulate(contents.begin(), contents.end(), u64{0},
                                    [](u64 sum, const Bytes& data) { return sum + data.size(); });
    EXPECT_LT(std::filesystem::file_size(m_native + "/a.dat"), all);  // it compresses
    Close({archive});
    EXPECT_EQ(s_errors, 0u);
}

TEST_F(File, GivesOneFileSeveralIds) {
    const HArchive archive = OpenArchive("a.dat");
    CExeArchiveFile* exe = FileGetExeObject(archive);
    Write(archive, 10, Content(10, 0));
    Write(archive, 50, Content(50, 0));
    EXPECT_TRUE(ExeArchiveFileLink(exe, 12, 10));
    EXPECT_TRUE(ExeArchiveFileLink(exe, 11, 12));
    EXPECT_TRUE(ExeArchiveFileLink(exe, 11, 11));
    EXPECT_FALSE(ExeArchiveFileLink(exe, 20, 99));
    u32 lowest, highest;
    EXPECT_TRUE(FileGetIdRange(archive, 11, &lowest, &highest));
    EXPECT_EQ(lowest, 10u);
    EXPECT_EQ(highest, 12u);

    // Who reads a file keeps it, whatever becomes of its ids and of its place.
    const HFile reader = FileOpenArchiveId(archive, 50, 0, FILE_OPEN_READ);
    EXPECT_TRUE(ExeArchiveFileLink(exe, 50, 10));
    Write(archive, 51, Content(51, 0));
    EXPECT_EQ(Read(reader), Content(50, 0));
    EXPECT_EQ(Read(archive, 50), Content(10, 0));
    EXPECT_EQ(Read(archive, 51), Content(51, 0));

    for (u32 fileId : {10, 11, 50})
        EXPECT_TRUE(FileDeleteId(archive, fileId));
    EXPECT_FALSE(FileDeleteId(archive, 10));
    EXPECT_EQ(Read(archive, 12), Content(10, 0));
    EXPECT_TRUE(FileDeleteId(archive, 12));
    EXPECT_FALSE(FileGetIdRange(archive, 12, &lowest, &highest));
    EXPECT_EQ(lowest | highest, 0u);
    Close({archive});
}

TEST_F(File, SearchesTheDefaultArchiveThenTheLastAdded) {
    const HArchive main = OpenArchive("main.dat"), first = OpenArchive("1.dat"), second = OpenArchive("2.dat");
    EXPECT_FALSE(FileOpenId(1, FILE_OPEN_READ));
    FileSetDefaultArchive(main);
    FileAddArchive(first);
    FileAddArchive(second);
    Write(main, 1, Content(1, 0));
    for (const HArchive archive : {first, second}) {
        const u32 version = archive == first ? 1 : 2;
        Write(archive, 1, Content(1, version));
        Write(archive, 2, Content(2, version), 3);
    }
    EXPECT_EQ(Read(FileOpenId(1, FILE_OPEN_READ)), Content(1, 0));
    EXPECT_EQ(Read(FileOpen(u"\x101\x100\x103", FILE_OPEN_READ)), Content(2, 2));
    EXPECT_TRUE(FileExistsName({}, u"\x101\x100\x103"));
    EXPECT_FALSE(FileExistsName({}, u"\x101\x100"));

    u32 error;
    EXPECT_FALSE(FileOpenId(3, FILE_OPEN_READ, &error));
    EXPECT_EQ(error, u32{FILE_ERROR_NOT_FOUND});
    Write({}, 2, Content(2, 9), 3);  // a new file of the default archive
    EXPECT_EQ(Read(main, 2, 3), Content(2, 9));
    EXPECT_EQ(Read(second, 2, 3), Content(2, 2));
    EXPECT_TRUE(FileDelete(u"\x101\x100"));
    EXPECT_FALSE(FileDelete(u"\x101\x100", &error));
    EXPECT_EQ(error, u32{FILE_ERROR_NOT_FOUND});
    Close({main, first, second});
    EXPECT_FALSE(FileOpenId(1, FILE_OPEN_READ, &error));
    EXPECT_EQ(error, u32{FILE_ERROR_ARGUMENT});
}

TEST_F(File, RecoversAnArchiveWithADamagedHeader) {
    HArchive archive = OpenArchive("a.dat");
    for (u32 fileId = 1; fileId <= 100; ++fileId)
        Write(archive, fileId, Content(fileId, 0));
    Close({archive});

    Bytes image = ReadNative("a.dat");
    std::iota(image.begin(), image.begin() + 512, u8{3});
    WriteNative("a.dat", image);
    EXPECT_FALSE(OpenArchive("a.dat", FILE_OPEN_READ));  // a reader changes nothing
    EXPECT_EQ(ReadNative("a.dat"), image);

    static std::string s_copy;
    s_copy = m_native + "/a.dat.damaged";
    const auto progress = [](u32 done, u32 total) {  // the window that shows it closes at the end
        EXPECT_EQ(std::filesystem::exists(s_copy), done == total);
    };
    archive = FileOpenArchive(In("a.dat").c_str(), FILE_OPEN_WRITE, nullptr, progress);
    ASSERT_TRUE(archive);
    EXPECT_EQ(ReadNative("a.dat.damaged"), image);
    EXPECT_GT(s_errors, 0u);
    for (u32 round = 0; round < 2; ++round) {
        for (u32 fileId = 1; fileId <= 100; ++fileId)
            EXPECT_EQ(Read(archive, fileId), Content(fileId, 0)) << fileId;
        Close({archive});
        archive = OpenArchive("a.dat");
    }
    Close({archive});
    EXPECT_FALSE(Exists("a.dat.damaged2"));
}

TEST_F(File, NeverOverwritesWhatItCantRead) {
    HArchive damaged = OpenArchive("table.dat");
    for (u32 fileId = 1; fileId <= 100; ++fileId)
        Write(damaged, fileId, Content(fileId, 0));
    Close({damaged});
    Bytes image = ReadNative("table.dat");
    ArchiveHeader header;
    std::memcpy(&header, image.data(), sizeof header);
    image[header.mftOffset + 1000] ^= 1;
    WriteNative("table.dat", image);
    damaged = OpenArchive("table.dat");  // with an older table, if there is one
    EXPECT_TRUE(damaged);
    EXPECT_EQ(ReadNative("table.dat.damaged"), image);
    Close({damaged});

    const Bytes text = Content(1, 1);
    WriteNative("a.dat", text);
    WriteNative("a.dat.damaged", {});
    const HArchive archive = OpenArchive("a.dat");
    ASSERT_TRUE(archive);
    EXPECT_EQ(ReadNative("a.dat.damaged2"), text);
    Write(archive, 1, text);
    EXPECT_EQ(Read(archive, 1), text);
    Close({archive});
}

TEST_F(File, LosesOnlyTheFilesThatAreDamaged) {
    HArchive archive = OpenArchive("a.dat");
    for (u32 fileId = 1; fileId <= 50; ++fileId)
        Write(archive, fileId, Content(fileId, 0));
    Write(archive, 3, Bytes(2000, 'x'), 1);
    TArray<ArchiveStreamRecord> records;
    ExeArchiveListStreams(FileGetExeObject(archive), &records);
    Close({archive});
    Bytes image = ReadNative("a.dat");
    for (const ArchiveStreamRecord& record : records) {
        if (record.lowestFileId == 3 && record.stream == 1) image[record.offset + 1] ^= 1;
        if (record.lowestFileId == 9) image[record.offset] ^= 1;
    }
    WriteNative("a.dat", image);

    archive = OpenArchive("a.dat");
    EXPECT_EQ(Read(archive, 3, 1), Bytes());
    EXPECT_EQ(s_errors, 1u);
    EXPECT_EQ(Read(archive, 3), Content(3, 0));
    Close({archive});

    archive = OpenArchive("a.dat");  // checks everything now
    for (u32 fileId = 1; fileId <= 50; ++fileId) {
        const bool isDamaged = fileId == 3 || fileId == 9;
        EXPECT_EQ(FileExistsId(archive, fileId, 0), !isDamaged) << fileId;
        EXPECT_EQ(Read(archive, fileId) == Content(fileId, 0), !isDamaged);
    }
    Close({archive});
}

TEST_F(File, LosesOnlyWhatTheDiskCantRead) {
    HArchive archive = OpenArchive("a");
    for (u32 fileId = 1; fileId <= 20; ++fileId)
        Write(archive, fileId, Content(fileId, 0));
    TArray<ArchiveStreamRecord> records;
    ExeArchiveListStreams(FileGetExeObject(archive), &records);
    Close({archive});
    for (const ArchiveStreamRecord& record : records)
        if (record.lowestFileId == 9) s_badPlace = static_cast<off_t>(record.offset);

    archive = OpenArchive("a");
    EXPECT_EQ(Read(archive, 9), Bytes());
    Close({archive});
    archive = OpenArchive("a");  // checks everything now
    for (u32 fileId = 1; fileId <= 20; ++fileId)
        EXPECT_EQ(Read(archive, fileId) == Content(fileId, 0), fileId != 9) << fileId;
    EXPECT_FALSE(FileExistsId(archive, 9, 0));
    Close({archive});
    s_badPlace = -1;
}

TEST_F(File, TrustsNoTableThatContradictsItself) {
    HArchive archive = OpenArchive("a.dat");
    for (const u32 fileId : {1, 2, 3})
        Write(archive, fileId, Bytes(700, static_cast<u8>(fileId)));
    Write(archive, 1, Bytes(700, 'x'), 1);
    Close({archive});
    const Bytes image = ReadNative("a.dat");

    using Entries = std::span<ArchiveMftEntry>;
    constexpr u32 FIRST = INDEX_FIRST_FILE;
    void (*const changes[])(Entries) = {
        [](Entries) {},  // the only good one
        [](Entries entries) { entries[FIRST].nextStream = FIRST; },
        [](Entries entries) { entries[FIRST + 1].nextStream = FIRST + 3; },  // shared with the first file
        [](Entries entries) { entries[FIRST].nextStream = 1000; },
        [](Entries entries) { entries[FIRST].offset = entries[FIRST + 1].offset; },
        [](Entries entries) { entries[FIRST].offset += 1; },
        [](Entries entries) { entries[FIRST].offset = u64{0} - ARCHIVE_BLOCK_SIZE; },
        [](Entries entries) { entries[FIRST].size = 0xFFFFFFFF; },
        [](Entries entries) { entries[INDEX_HEADER].size = 64; },
        [](Entries entries) { entries[INDEX_DIRECTORY].size -= 1; },
    };
    for (const auto& change : changes) {
        WriteNative("a.dat", image);
        ChangeTable("a.dat", change);
        static bool s_isRepaired;
        s_isRepaired = false;
        const auto progress = [](u32, u32) { s_isRepaired = true; };
        archive = FileOpenArchive(In("a.dat").c_str(), FILE_OPEN_READ, nullptr, progress);
        EXPECT_EQ(s_isRepaired, &change != changes) << &change - changes;
        if (archive) Close({archive});
    }
}

TEST_F(File, ReadsEveryTrailer) {
    struct Case {
        Bytes trailer;  // behind four bytes of content
        bool isValid;
    };
    const Case cases[] = {
        {{6, 0, 2, 0, 'a', 'b'}, true},
        {{8, 0, 1, 0x80, 0, 0, 0, 0}, true},  // not compressed
        {{6, 0, 2, 0, 'a', 'b', 8, 0, 1, 0x80, 0, 0, 0, 0}, true},
        {{8, 0, 1, 0x80, 4, 0, 0, 0}, true},
        {{8, 0, 1, 0x80, 3, 0, 0, 0}, false},  // less than it is stored in
        {{8, 0, 1, 0x80, 50, 0, 0, 0}, false},
        {{8, 0, 1, 0x80, 0xFF, 0xFF, 0xFF, 0xFF}, false},
        {{8, 0, 1, 0x80, 0, 0, 0}, false},  // cut short
        {{9, 0, 1, 0x80, 0, 0, 0, 0, 0}, false},
        {{0, 0, 2, 0}, false},
        {{4, 0, 2, 0x80}, false},  // nobody knows it, but it matters
        {{4, 0, 2, 0, 1}, false},
    };
    HArchive archive = OpenArchive("a.dat");
    u32 fileId = 0;
    for (const Case& test : cases) {
        Bytes stored = {'t', 'e', 'x', 't'};
        stored.insert(stored.end(), test.trailer.begin(), test.trailer.end());
        CExeStream* stream = nullptr;
        ExeArchiveStreamWrite(FileGetExeObject(archive), ++fileId, 0, stored, EXE_STREAM_AS_GIVEN, &stream);
        ExeArchiveStreamClose(&stream);
    }
    Close({archive});

    // The length of a trailer stands in the table.
    ChangeTable("a.dat", [&](std::span<ArchiveMftEntry> entries) {
        for (u32 i = 0; i < arrsize(cases); ++i)
            entries[INDEX_FIRST_FILE + i].extraBytes = static_cast<u16>(cases[i].trailer.size());
    });
    archive = OpenArchive("a.dat", FILE_OPEN_READ);
    for (u32 i = 0; i < arrsize(cases); ++i)
        EXPECT_EQ(Read(archive, i + 1), cases[i].isValid ? Bytes({'t', 'e', 'x', 't'}) : Bytes()) << i;
    Close({archive});
}

TEST_F(File, ReadsTextOfAllKinds) {
    struct Case {
        Bytes bytes;
        std::u16string text;
    };
    const Case cases[] = {
        {{'h', 'i'}, u"\xFEFFhi"},
        {{'h'}, u"\xFEFFh"},
        {{}, u"\xFEFF"},
        {{'M', 0xC3, 0xBC, 'l', 'l'}, u"\xFEFFMüll"},
        {{0xEF, 0xBB, 0xBF, 0xC3, 0xBC}, u"\xFEFFü"},
        {{'M', 0xFC, 'l', 'l'}, u"\xFEFFMüll"},  // in the code page of Western Europe
        {{0xFF, 0xFE, 0x41, 0x00},
         u"\xFEFF"
         u"A"},
        {{0xFE, 0xFF, 0x00, 0x41},
         u"\xFEFF"
         u"A"},
    };
    for (const Case& test : cases) {
        WriteNative("text", test.bytes);
        const HFile file = FileOpen(In("text").c_str(), FILE_OPEN_READ);
        const std::span<const char16_t> text = FileLockText(file);
        EXPECT_EQ(std::u16string(text.begin(), text.end()), test.text);
        EXPECT_EQ(text.data()[text.size()], 0);
        FileUnlock(file, text.data());
        HandleClose(file);
    }
}

TEST_F(File, TellsOfAnArchiveThatCantBeSavedAnyMore) {
    const HArchive archive = OpenArchive("a");
    FileSetDefaultArchive(archive);
    char16_t name[FILE_ID_MAX_PATH];
    FileIdToPath(5, name);
    const HProfile profile = ProfileCreate();
    ProfileSetUnsigned(profile, u"Section", u"key", 1);
    EXPECT_TRUE(ProfileSave(profile, name));
    s_isDiskFailing = true;
    while (ProfileSave(profile, name))
        PlatSleep(1);
    EXPECT_EQ(s_errors, 1u);
    HandleClose(profile);
    Close({archive});
    s_isDiskFailing = false;
}

TEST_F(File, ReplacesTheContentOfFilesOnDisk) {
    Bytes last;
    for (const u32 flags : {u32{FILE_OPEN_WRITE}, FILE_OPEN_WRITE | FILE_OPEN_SAFE_WRITE}) {
        for (const u32 bytes : {10u, 4u, 10u, 0u, 300'000u, 5000u, 5000u}) {
            const HFile file = FileOpen(In("x").c_str(), flags | FILE_OPEN_READ);
            last.resize(bytes);
            std::iota(last.begin(), last.end(), static_cast<u8>(bytes + flags));
            FileWrite(file, last);
            EXPECT_EQ(Read(file), last);
            Close({});
            EXPECT_EQ(ReadNative("x"), last) << bytes;
        }
    }
    u32 error;
    const HFile file = FileOpen(In("x").c_str(), FILE_OPEN_READ);
    EXPECT_FALSE(FileDelete(In("x").c_str(), &error));
    EXPECT_EQ(error, u32{FILE_ERROR_SHARING});
    EXPECT_FALSE(FileOpenArchive(In("x").c_str(), FILE_OPEN_READ, &error));
    EXPECT_EQ(error, u32{FILE_ERROR_SHARING});
    EXPECT_EQ(Read(file), last);
    EXPECT_TRUE(FileDelete(In("x").c_str(), &error));
    EXPECT_FALSE(FileOpen(In("x").c_str(), FILE_OPEN_READ, &error));
    EXPECT_EQ(error, u32{FILE_ERROR_NOT_FOUND});
}

TEST_F(File, IsReadByAllAndWrittenByOne) {
    const Bytes old(200'000, 'a'), latest(10, 'b');
    WriteNative("x", old);
    const std::u16string path = In("x");
    const int other = open((m_native + "/x").c_str(), O_RDONLY);  // another program's
    const auto lock = [other](int kind) { return !flock(other, kind | LOCK_NB); };
    const auto write = [&] {
        u32 error;
        const HFile file = FileOpen(path.c_str(), FILE_OPEN_WRITE, &error);
        if (!file) return error;
        FileWrite(file, latest);
        HandleClose(file);
        return error;
    };

    const HFile reader = FileOpen(path.c_str(), FILE_OPEN_READ);
    EXPECT_TRUE(lock(LOCK_SH));
    EXPECT_EQ(write(), u32{FILE_ERROR_SHARING});
    EXPECT_EQ(Read(FileOpen(path.c_str(), FILE_OPEN_READ)), old);
    EXPECT_FALSE(lock(LOCK_EX));
    lock(LOCK_UN);
    EXPECT_EQ(write(), u32{FILE_SUCCESS});
    EXPECT_FALSE(lock(LOCK_SH));
    EXPECT_EQ(Read(reader), latest);
    Close({});
    EXPECT_EQ(ReadNative("x"), latest);

    EXPECT_TRUE(lock(LOCK_SH));  // the other one came first
    EXPECT_EQ(Read(FileOpen(path.c_str(), FILE_OPEN_READ)), latest);
    EXPECT_TRUE(lock(LOCK_EX));
    u32 error;
    EXPECT_FALSE(FileOpen(path.c_str(), FILE_OPEN_READ, &error));
    EXPECT_EQ(error, u32{FILE_ERROR_SHARING});
    lock(LOCK_UN);

    const HFile shared = FileOpen(path.c_str(), FILE_OPEN_READ | FILE_OPEN_SHARED_READ);
    EXPECT_EQ(write(), u32{FILE_ERROR_SHARING});  // never asks for more
    EXPECT_EQ(Read(shared), latest);
    close(other);
}

TEST_F(File, StaysWithItsReadersWhenItIsGone) {
    const Bytes old(200'000, 'a'), latest(10, 'b');
    const auto create = [&](const Bytes& content) {
        std::filesystem::create_directory(m_native + "/folder");
        WriteNative("folder/x", content);
    };
    const std::u16string path = In("folder/x");
    create(old);
    const HFile reader = FileOpen(path.c_str(), FILE_OPEN_READ);
    std::filesystem::remove_all(m_native + "/folder");
    u32 error;
    EXPECT_FALSE(FileOpen(path.c_str(), FILE_OPEN_WRITE, &error));
    EXPECT_EQ(error, u32{FILE_ERROR_PATH});
    create(latest);
    EXPECT_EQ(Read(FileOpen(path.c_str(), FILE_OPEN_READ)), latest);
    EXPECT_EQ(Read(reader), old);
}

TEST_F(File, CanBeWrittenAgainAtOnceHoweverShortItHasBecome) {
    const Bytes contents[] = {Bytes(40, 'a'), Bytes(4, 'b')};
    for (u32 i = 0; i < 300; ++i) {
        const HFile file = FileOpen(In("x").c_str(), FILE_OPEN_WRITE);
        ASSERT_TRUE(file) << i;
        FileWrite(file, contents[i % 2]);
        HandleClose(file);
        std::this_thread::sleep_for(std::chrono::microseconds(i));  // meet each moment of its closing
    }
    Close({});
    EXPECT_EQ(ReadNative("x"), contents[1]);
}

TEST_F(File, CanBeWrittenAgainRightAfterItWasDeleted) {
    const std::u16string path = In("x");
    for (u32 i = 0; i < 300; ++i) {
        const Bytes content(i % 2 ? 4 : 40, 'a' + i % 7);
        const HFile file = FileOpen(path.c_str(), FILE_OPEN_WRITE);
        ASSERT_TRUE(file) << i;
        FileWrite(file, content);
        u32 error = 0;
        EXPECT_FALSE(FileDelete(path.c_str(), &error));
        EXPECT_EQ(error, u32{FILE_ERROR_SHARING});
        HandleClose(file);
        if (i == 299) break;
        EXPECT_TRUE(FileDelete(path.c_str(), &error)) << i;
    }
    Close({});
    EXPECT_EQ(ReadNative("x").size(), 4u);
}

TEST_F(File, CopiesWhatTheOtherArchiveLacks) {
    const HArchive disc = OpenArchive("disc.dat"), main = OpenArchive("main.dat");
    for (u32 fileId = 1; fileId <= 20; ++fileId)
        for (u8 variant = 0; variant < 3; ++variant)
            Write(disc, fileId, Content(fileId, variant), variant);
    ASSERT_TRUE(ExeArchiveFileLink(FileGetExeObject(disc), 105, 5));
    Write(main, 1, Content(1, 9));                // has not all of it: replaced as a whole
    for (u8 variant = 0; variant < 4; ++variant)  // has all, and more
        Write(main, 2, Content(2, 5 + variant), variant);
    Write(main, 3, Content(3, 9));  // a newer one
    ASSERT_TRUE(ExeArchiveFileLink(FileGetExeObject(main), 103, 3));

    const auto copy = [&](bool (*progress)(void*, u64, u64), u64* seen) {
        TArray<ArchiveStreamRecord> list;
        ExeArchiveListStreams(FileGetExeObject(disc), &list);
        return ExeArchiveCopyStreams(FileGetExeObject(disc), FileGetExeObject(main), &list, progress, seen);
    };
    u64 calls = 0;
    const auto cancel = [](void* user, u64, u64) { return ++*static_cast<u64*>(user) < 3; };
    EXPECT_FALSE(copy(cancel, &calls));
    EXPECT_EQ(calls, 3u);
    u64 left = 1;
    const auto watch = [](void* user, u64 done, u64 all) {
        *static_cast<u64*>(user) = all - done;
        return true;
    };
    EXPECT_TRUE(copy(watch, &left));
    EXPECT_EQ(left, 0u);

    for (u32 fileId = 1; fileId <= 20; ++fileId)
        for (u8 variant = 0; variant < 3; ++variant) {
            const bool isKept = fileId == 2 || (fileId == 3 && !variant);
            if (fileId == 3 && variant)
                EXPECT_FALSE(FileExistsId(main, fileId, variant));
            else
                EXPECT_EQ(Read(main, fileId, variant),
                          Content(fileId, isKept ? (fileId == 2 ? 5 : 9) + variant : variant));
        }
    EXPECT_EQ(Read(main, 105), Content(5, 0));
    TArray<ArchiveStreamRecord> after;
    ExeArchiveListStreams(FileGetExeObject(main), &after);
    for (const ArchiveStreamRecord& record : after)
        EXPECT_LT(record.highestFileId, FILE_ID_RESERVED_BIT);
    Close({disc, main});
}

TEST_F(File, ServesManyThreads) {
    const HArchive archive = OpenArchive("a.dat");
    {
        std::vector<std::jthread> threads;
        for (u32 t = 0; t < 4; ++t)
            threads.emplace_back([&, t] {
                for (u32 i = 0; i < 100; ++i) {
                    const u32 own = 1 + t + 4 * (i % 10);
                    Write(archive, own, Content(own, 0));
                    EXPECT_EQ(Read(archive, own), Content(own, 0));
                    const u32 other = 1 + i % 40;
                    const HFile file = FileOpenArchiveId(archive, other, 0, FILE_OPEN_READ);
                    EXPECT_TRUE(!file || Read(file) == Content(other, 0));
                    if (i % 7 == 0) FileDeleteId(archive, own);
                }
            });
    }
    Close({archive});
    EXPECT_EQ(s_errors, 0u);
}

TEST_F(File, OneReadsWhileAnotherBeginsToWrite) {
    WriteNative("x", Bytes(64 * 1024 + 1, 'a'));
    const std::u16string path = In("x");
    std::atomic<u32> round{0}, read{0}, written{0}, opened{0};
    constexpr u32 ROUNDS = 40'000;
    HFile shared{};
    std::thread reader([&] {
        for (u32 next = 1; next <= ROUNDS; ++next) {
            while (round != next)
                std::this_thread::yield();
            const std::span<const u8> data = FileLock(shared);
            if (data.size() != 64 * 1024 + 1) std::abort();
            FileUnlock(shared, data.data());
            read = next;
        }
    });
    std::thread writer([&] {
        for (u32 next = 1; next <= ROUNDS; ++next) {
            while (round != next)
                std::this_thread::yield();
            if (const HFile file = FileOpen(path.c_str(), FILE_OPEN_WRITE)) {
                ++opened;
                HandleClose(file);
            }
            written = next;
        }
    });
    for (u32 next = 1; next <= ROUNDS; ++next) {
        u32 error = 0;
        while (!(shared = FileOpen(path.c_str(), FILE_OPEN_READ, &error))) {
        }
        round = next;
        while (read != next || written != next)
            std::this_thread::yield();
        HandleClose(shared);
    }
    reader.join();
    writer.join();
    EXPECT_EQ(opened, ROUNDS);
}
