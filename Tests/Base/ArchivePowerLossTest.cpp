/*
 * Random changes go to an archive on a simulated disk, and after single disk steps the test builds
 * images that a power cut could leave, opens them and compares the files found with a model. A
 * write is visible at once, waits in a queue, counts as unsafe once begun, and becomes safe with
 * the next flush. The disk notes which files each table held when it was written, and a header
 * write looks up the table it points to. That is how the test knows what an image must contain.
 * The model therefore has to be updated before the archive is called.
 */
#include <gtest/gtest.h>

#include <cstdlib>
#include <cstring>
#include <deque>
#include <map>
#include <memory>
#include <random>
#include <vector>

#include "Base/Archive/ArchiveFormat.h"
#include "Base/Archive/ExeArchive.h"
#include "Base/Crc.h"
#include "Base/IoFile.h"
#include "Platform/PlatTime.h"

// An archive on a disk that can stop at any write. Of what was written since the last flush any part may be
// on the disk, sector by sector. What is found afterwards must be exactly what the table held that the
// header on the disk leads to.

using Bytes = std::vector<u8>;
using Streams = std::map<u8, Bytes>;
using Files = std::map<u32, std::shared_ptr<const Streams>>;  // ids that name the same file share it

static constexpr u32 SECTOR = 512;
// With so few ids and streams, random changes often hit files that exist or have several names.
static constexpr u32 MAX_ID = 12;
static constexpr u32 MAX_STREAM = 2;

namespace {

// Only a write uses the offset and data; the other kinds matter by their place in the queue.
struct Step {
    enum EKind { WRITE, FLUSH, FLUSH_NOTIFY, MARKER } kind;
    u64 offset = 0;
    Bytes data;
    std::shared_ptr<const Files> files;  // for a header: what it leads to
};

class CDisk : public IArchiveIo {
public:
    Bytes m_content;             // as programs see it
    Bytes m_safe;                // what is certainly on the disk
    std::vector<Step> m_unsafe;  // what may have reached it since
    std::deque<Step> m_queue;    // issued, but not begun
    std::shared_ptr<const Files> m_safeFiles = std::make_shared<Files>();
    std::shared_ptr<const Files> m_files = m_safeFiles;    // as the program sees them now
    std::vector<std::shared_ptr<const Files>> m_written;   // what tables held, from the last one that was reported safe
    std::map<u64, std::shared_ptr<const Files>> m_tables;  // by the place of the table
    u32 m_copies = 0;
    // Handed to the archive with each notified flush. The simulated disk still moves the writes to
    // the safe image.
    u32 m_error = 0;  // of every flush

    void Read(u64 offset, void* buffer, u32 bytes) override {
        ASSERT(offset + bytes <= m_content.size());
        std::memcpy(buffer, m_content.data() + offset, bytes);
    }
    void ReadStream(u64 offset, void* buffer, u32 bytes) override { Read(offset, buffer, bytes); }
    void Write(u64 offset, const void* data, u32 bytes) override {
        const u8* begin = static_cast<const u8*>(data);
        Step step{Step::WRITE, offset, Bytes(begin, begin + bytes), nullptr};
        // A write that starts inside the header must cover the table offset, because it is read
        // from the data here. An offset where no table was noted counts as an archive without
        // files.
        if (offset < sizeof(ArchiveHeader)) {
            u64 mftOffset;
            std::memcpy(&mftOffset, begin + offsetof(ArchiveHeader, mftOffset) - offset, sizeof mftOffset);
            step.files = m_tables[mftOffset];
            if (!step.files) step.files = std::make_shared<Files>();
        } else if (bytes >= 4 && !std::memcmp(begin, &ARCHIVE_SIGNATURE, 4)) {
            // The table is taken to hold the files as the model has them at this moment, so
            // callers set m_files before they call the archive.
            m_tables[offset] = m_files;
            m_written.push_back(m_files);
        }
        Apply(&m_content, step, ~u64{0});
        m_queue.push_back(std::move(step));
    }
    void WriteStream(u64 offset, const void* data, u32 bytes) override { Write(offset, data, bytes); }
    void Flush(bool notify) override { m_queue.push_back({notify ? Step::FLUSH_NOTIFY : Step::FLUSH, 0, {}, nullptr}); }
    void Marker() override { m_queue.push_back({Step::MARKER, 0, {}, nullptr}); }
    void KeepCopy() override { ++m_copies; }
    void OnStreamDeleted(u32) override {}

    // Copies a write piece by piece, cut at sector borders, and skips pieces whose bit in the mask
    // is clear. For 700 bytes at offset 300 the pieces are 300 to 512 and 512 to 1000; mask 2
    // takes just the second and fills the gap in an empty image with zeros. Sectors 64 apart share
    // a bit.
    static void Apply(Bytes* image, const Step& write, u64 sectors) {
        const u64 end = write.offset + write.data.size();
        for (u64 at = write.offset, next; at < end; at = next) {
            next = std::min(end, (at / SECTOR + 1) * SECTOR);
            if (!(sectors >> at / SECTOR % 64 & 1)) continue;
            if (image->size() < next) image->resize(next);
            std::memcpy(image->data() + at, write.data.data() + (at - write.offset), next - at);
        }
    }
    void Run(CExeArchive* archive) {  // the next step
        // The step leaves the queue before it is handled, since a notification can make the
        // archive issue further steps. The queue must not be empty.
        Step step = std::move(m_queue.front());
        m_queue.pop_front();
        if (step.kind == Step::WRITE) {
            m_unsafe.push_back(std::move(step));
        } else if (step.kind == Step::MARKER) {
            ArchiveNotify(archive, NOTIFY_FILE_NOTIFY, 0);
        } else {
            // In the order of issue, so that a later write to the same place wins and the last
            // header decides which files are safe.
            for (const Step& write : m_unsafe) {
                Apply(&m_safe, write, ~u64{0});
                if (write.files) m_safeFiles = write.files;
            }
            m_unsafe.clear();
            if (step.kind == Step::FLUSH_NOTIFY) ArchiveNotify(archive, NOTIFY_FILE_FLUSH, m_error);
        }
        if (!m_queue.empty()) return;
        // Once the queue is dry, tables before the first one equal to the safe state are dropped;
        // if none is equal, all are. Maps compare their pointers here, so equal means the very
        // same stream objects.
        const auto isSafe = [this](const auto& files) { return *files == *m_safeFiles; };
        m_written.erase(m_written.begin(), std::ranges::find_if(m_written, isSafe));
    }
    // The program is killed: what it had issued but not begun never happens.
    void Kill() {
        // Writes already begun outlive the program and stay in m_unsafe, so a later power cut can
        // still lose them. The files now seen are those the last begun header leads to.
        m_queue.clear();
        m_content = m_safe;
        m_files = m_safeFiles;
        for (const Step& write : m_unsafe) {
            Apply(&m_content, write, ~u64{0});
            if (write.files) m_files = write.files;
        }
    }
    void Cut(u64 size) {  // as when an archive is closed
        // Taking the smaller size keeps an image from growing when the archive's end lies beyond
        // it.
        m_content.resize(std::min<u64>(m_content.size(), size));
        m_safe.resize(std::min<u64>(m_safe.size(), size));
    }
};

class CPowerLoss {
public:
    explicit CPowerLoss(u32 seed) : m_random(seed) { Open({}); }
    // The archive works on m_disk, so it goes first; the members are destroyed after this body.
    ~CPowerLoss() { ArchiveDestroy(m_archive); }
    void Run(u32 changes);
    void RunAmongDeaths(u32 saves);
    u32 m_cuts = 0;

private:
    u32 Below(u32 limit) { return m_random() % limit; }
    void Open(Bytes image);
    void Reopen();
    void Change();
    void Write(Files files);
    void Save();
    void Lose(u32 how);
    void Expect(CDisk& disk, CExeArchive* archive, const std::vector<const Files*>& allowed, const char* when);

    std::mt19937 m_random;
    std::unique_ptr<CDisk> m_disk;
    CExeArchive* m_archive = nullptr;
};

u32 s_repairs;

// Forgets the tables of an earlier opening and notes just the one the header points to, with the
// files in m_files, which must be set by then. The callback counts a repair when its progress
// reaches the end, so each finished repair counts once.
CExeArchive* OpenArchive(CDisk& disk) {
    disk.m_tables.clear();
    if (ArchiveHeader header; disk.m_content.size() >= sizeof header) {
        std::memcpy(&header, disk.m_content.data(), sizeof header);
        disk.m_tables[header.mftOffset] = disk.m_files;
    }
    return ArchiveCreate(&disk, disk.m_content.size(), true, [](u32 numer, u32 denom) { s_repairs += numer == denom; });
}

void CPowerLoss::Open(Bytes image) {
    m_disk = std::make_unique<CDisk>();
    m_disk->m_content = m_disk->m_safe = std::move(image);
    m_archive = OpenArchive(*m_disk);
}

void CPowerLoss::Reopen() {
    m_archive = OpenArchive(*m_disk);
    ASSERT_TRUE(m_archive);
}

void CPowerLoss::Change() {
    // Of eight draws one deletes, one links, one switches automatic writing and five write a
    // stream.
    Files files = *m_disk->m_files;
    const u32 fileId = 1 + Below(MAX_ID), other = 1 + Below(MAX_ID);
    // Called before the archive's own function, which may write a table while it runs.
    const auto publish = [&] { m_disk->m_files = std::make_shared<Files>(files); };
    switch (Below(8)) {
        case 0:
            files.erase(fileId);
            publish();
            ArchiveDeleteFile(m_archive, fileId);
            break;
        case 1:
            // A link to an id without a file leaves the model as it was.
            if (files.contains(other)) files[fileId] = files[other];
            publish();
            (void)ArchiveLinkFile(m_archive, fileId, other);
            break;
        case 2:
            ArchiveSetAutoWrite(m_archive, Below(2));
            break;
        default:
            Write(files);
    }
}

void CPowerLoss::Write(Files files) {
    const u32 fileId = 1 + Below(MAX_ID);
    const u8 stream = static_cast<u8>(Below(MAX_STREAM + 1));
    // Seven in eight are below 1536 bytes, the others below 10240, and none at all is possible.
    Bytes data(Below(8) ? Below(3 * SECTOR) : Below(20 * SECTOR));
    for (u8& byte : data)
        byte = static_cast<u8>(m_random());
    Streams streams = files.contains(fileId) ? *files[fileId] : Streams();
    streams[stream] = data;
    // A new object for each write, even if the bytes are the same; Run and Save tell states apart
    // by these pointers.
    const auto changed = std::make_shared<const Streams>(streams);
    // For a new id the lookup yields null, and the loop below must not take that for a shared
    // file.
    const auto old = files[fileId];
    files[fileId] = changed;
    for (auto& [id, file] : files)  // its other names see the change, too
        if (old && file == old) file = changed;
    m_disk->m_files = std::make_shared<Files>(files);
    ArchiveWriteStream(m_archive, fileId, stream, data.data(), static_cast<u32>(data.size()), 0);
}

void CPowerLoss::Expect(CDisk& disk, CExeArchive* archive, const std::vector<const Files*>& allowed, const char* when) {
    ASSERT_TRUE(archive) << when;
    Files found;
    // Ids are visited upwards, so a file is read at its lowest id and reused for its other names.
    // If 3 and 7 name one file, 7 finds lowest 3 and takes what was read there.
    std::map<u32, std::shared_ptr<const Streams>> byLowestId;
    for (u32 fileId = 1; fileId <= MAX_ID; ++fileId) {
        u32 lowest, highest;
        if (!ArchiveGetIdRange(archive, fileId, &lowest, &highest)) continue;
        if (lowest != fileId) {
            found[fileId] = byLowestId[lowest];
            continue;
        }
        Streams streams;
        for (u32 stream = 0; stream <= MAX_STREAM; ++stream) {
            ArchiveStreamInfo info;
            if (!ArchiveGetStreamInfo(archive, fileId, static_cast<u8>(stream), &info)) continue;
            Bytes data(info.size);
            if (info.size) ArchiveReadStream(archive, info.mftIndex, data.data());
            // Checked by stream, so that damaged data is reported with its file and not just as a
            // difference of the whole.
            ASSERT_EQ(info.crc, CrcCompute(0, data)) << when << ": file " << fileId;
            streams[static_cast<u8>(stream)] = data;
        }
        found[fileId] = byLowestId[lowest] = std::make_shared<const Streams>(streams);
    }
    // The files found are new objects, so here the contents are compared and not the pointers.
    const auto equals = [&](const Files* files) {
        return std::equal(found.begin(), found.end(), files->begin(), files->end(),
                          [](const auto& a, const auto& b) { return a.first == b.first && *a.second == *b.second; });
    };
    EXPECT_TRUE(std::any_of(allowed.begin(), allowed.end(), equals))
        << when << ": " << disk.m_content.size() << " bytes";
}

// How: 0 nothing of the unsafe writes is there, 1 all, 2 whole writes, 3 single sectors; 4 the power went
// while the header was written, and its sector is unreadable.
void CPowerLoss::Lose(u32 how) {
    // The cut happens to a copy, so the running archive and its disk go on undisturbed and many
    // cuts can be tried from one state.
    CDisk after;
    std::vector<const Files*> allowed;
    after.m_content = m_disk->m_safe;
    std::shared_ptr<const Files> expected = m_disk->m_safeFiles;
    for (const Step& write : m_disk->m_unsafe) {
        // The mask is zero for 0, all ones for 1, either of these per write for 2, and 64 random
        // bits for 3 and 4.
        const u64 sectors = how < 2 ? u64{0} - how : how == 2 ? u64{0} - Below(2) : u64{m_random()} << 32 | m_random();
        CDisk::Apply(&after.m_content, write, sectors);
        // The header lies in sector 0, so bit 0 tells whether it arrived. The last one that did
        // decides the expected files.
        if (write.files && sectors & 1) expected = write.files;
    }
    if (how == 4) {
        // Any later table will do that is whole by chance, also of a program that died before its table counted.
        for (const auto& files : m_disk->m_written)
            allowed.push_back(files.get());
        // Needs an image of at least one sector. Run and RunAmongDeaths first empty the queue of
        // the new archive before they lose anything.
        for (u32 i = 0; i < SECTOR; ++i)
            after.m_content[i] = static_cast<u8>(m_random());
    } else {
        allowed = {expected.get()};
    }
    after.m_safe = after.m_content;
    // OpenArchive ties the table in the header to these files.
    after.m_files = after.m_safeFiles = expected;
    ++m_cuts;
    const u32 repairs = s_repairs;
    CExeArchive* archive = OpenArchive(after);
    Expect(after, archive, allowed, how == 4 ? "with a damaged header" : "after a power loss");
    // Only the damaged header may cause a repair and a kept copy, and exactly one of each; the
    // other cuts must open without.
    EXPECT_EQ(s_repairs, repairs + (how == 4));
    EXPECT_EQ(after.m_copies, how == 4);
    // A failed assertion in Expect leaves only Expect, so the archive can still be null here.
    if (archive) ArchiveDestroy(archive);
}

// What it has changed has to be safe, whatever was under way.
void CPowerLoss::Save() {
    // The write gives the state a stream object of its own, so the comparison at the end cannot be
    // met by an older state with equal bytes.
    Write(*m_disk->m_files);
    ArchiveSave(m_archive);
    while (!m_disk->m_queue.empty())
        m_disk->Run(m_archive);
    EXPECT_EQ(*m_disk->m_safeFiles, *m_disk->m_files);
}

void CPowerLoss::Run(u32 changes) {
    while (!m_disk->m_queue.empty())
        m_disk->Run(m_archive);  // the first table
    for (u32 change = 0; change < changes && !testing::Test::HasFailure(); ++change) {
        Change();
        // At most 11 steps run, and what is left stays queued, so the next change meets writes
        // still under way. After each step all five kinds of loss are tried.
        for (u32 steps = Below(12); steps && !m_disk->m_queue.empty(); --steps) {
            m_disk->Run(m_archive);
            for (u32 how = 0; how < 5; ++how)
                Lose(how);
        }
        // Of 40 draws, 0 kills the program, 1 closes the archive and 2 saves.
        const u32 event = Below(40);
        if (event == 2) Save();
        if (event > 1) continue;
        if (event == 1) {  // closed, and cut at its end
            // The check below expects every change, so automatic writing is turned on and the
            // queue emptied before closing.
            ArchiveSetAutoWrite(m_archive, true);
            while (!m_disk->m_queue.empty())
                m_disk->Run(m_archive);
            m_disk->Cut(ArchiveDestroy(m_archive));
        } else {
            // Destroyed before Kill, which then also drops whatever this left in the queue.
            ArchiveDestroy(m_archive);
            m_disk->Kill();
        }
        Reopen();
        Expect(*m_disk, m_archive, {m_disk->m_files.get()}, event ? "after closing" : "after the program's death");
    }
}

// Before each save some programs die in a row, each with a whole table that nothing leads to, or not for certain.
void CPowerLoss::RunAmongDeaths(u32 saves) {
    for (Save(); saves && !testing::Test::HasFailure(); --saves) {
        for (u32 deaths = Below(5); deaths; --deaths) {
            Write(*m_disk->m_files);
            // Runs up to and including the first notified flush, with a damaged header tried after
            // each step. The kind is read before Run, which takes the step off the queue.
            for (bool isTableSafe = false; !isTableSafe; Lose(4)) {
                isTableSafe = m_disk->m_queue.front().kind == Step::FLUSH_NOTIFY;
                m_disk->Run(m_archive);
            }
            if (Below(2)) m_disk->Run(m_archive);  // the header
            ArchiveDestroy(m_archive);
            m_disk->Kill();
            Reopen();
            m_disk->Cut(ArchiveDestroy(m_archive));  // somebody who only reads
            Reopen();
            // The tables of the dead must not hide the safe state when the unsafe writes are lost.
            Lose(0);
        }
        Save();
        Lose(4);
    }
}

}  // namespace

// About a second in every run; QZ_TEST_SECONDS asks for more.
TEST(Archive, SurvivesPowerLossAtEveryWrite) {
    const char* seconds = std::getenv("QZ_TEST_SECONDS");
    const u32 start = PlatTimeMs();
    u32 cuts = 0;
    // The seed fixes the whole course, so the printed number is enough to repeat a failure. The
    // time is checked after a seed, so at least one runs.
    for (u32 seed = 1; !HasFailure(); ++seed) {
        CPowerLoss test(seed);
        test.Run(150);
        cuts += test.m_cuts;
        if (HasFailure()) std::printf("seed %u\n", seed);
        if (PlatTimeMs() - start >= 1000 * static_cast<u32>(seconds ? std::atoi(seconds) : 1)) break;
    }
    // Guards against a run that passes because hardly anything was cut.
    EXPECT_GT(cuts, 1000u);
}

TEST(Archive, FindsTheLastSaveAmongTheTablesOfDeadPrograms) {
    for (u32 seed = 1; seed <= 50 && !HasFailure(); ++seed)
        CPowerLoss(seed).RunAmongDeaths(20);
}

// Each round writes one id and deletes the one two below. Before the flushes begin to fail at 5, 1
// to 4 were written and 1 and 2 deleted, so 3 and 4 must remain.
TEST(Archive, KeepsTheLastSafeTableWhenTheDiskFails) {
    CDisk disk;
    CExeArchive* archive = OpenArchive(disk);
    const u8 data[1000] = {1, 2, 3};
    for (u32 fileId = 1; fileId < 10; ++fileId) {
        if (fileId == 5) disk.m_error = FILE_ERROR_ACCESS;
        ArchiveWriteStream(archive, fileId, 0, data, sizeof data, 0);
        // For 2 the difference would be 0, so the unused id 99 is deleted instead; for 1 it wraps
        // to a huge id that has no file.
        ArchiveDeleteFile(archive, fileId - 2 ? fileId - 2 : 99);
        while (!disk.m_queue.empty())
            disk.Run(archive);
    }
    ArchiveDestroy(archive);
    // The image also holds what was written after the failed flushes, so the result depends on
    // which table the header still leads to.
    archive = OpenArchive(disk);
    for (u32 fileId = 1; fileId < 10; ++fileId) {
        u32 mftIndex;
        EXPECT_EQ(ArchiveFindStream(archive, fileId, 0, &mftIndex), fileId == 3 || fileId == 4) << fileId;
    }
    ArchiveDestroy(archive);
}
