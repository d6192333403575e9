/*
 * Joins the archive engine to the file layer and hands out its streams. The free functions enter
 * the engine under ExeState().lock, and the engine comes back through CExeArchiveFile, which
 * serves as its I/O, to read, write and report deleted streams. Open streams are shared through a
 * table keyed by MFT index, each with one buffer. Data is packed before it is written, read back
 * as stored, and unpacked when it is first locked.
 */
#include "Base/Compress.h"
#include "Base/ExeFileInternal.h"
#include "Base/Log.h"
#include "Platform/PlatFile.h"

// A compressed stream that would grow this much and more is taken for damaged. What is written keeps to it.
constexpr u32 SURE_STREAM_BYTES = 64 * 1024 * 1024;
// Applies to streams above SURE_STREAM_BYTES, as unpacked bytes for one packed byte.
constexpr u32 MAX_GROWTH = 1024;

// Stands behind the packed data. The record's length counts the whole trailer, 8 bytes, not just
// the size field.
struct CompressedTrailer {
    ArchiveTrailerRecord record;
    u32 decompressedSize;
};
// The struct is copied to and from the archive byte by byte, so its layout is part of the format.
static_assert(sizeof(CompressedTrailer) == 8);

struct CExeStream : THashKeyVal<u32> {  // by its unique id
    THashLink m_hashLink;
    CExeArchiveFile* m_archive;
    u32 m_fileId;
    u8 m_stream;
    // Counts openings; each of them also holds a reference to the archive.
    u32 m_refs = 0;
    CExeBuffer* m_buffer = nullptr;

    CExeStream(u32 mftIndex, CExeArchiveFile* archive, u32 fileId, u8 stream)
        : THashKeyVal<u32>(mftIndex), m_archive(archive), m_fileId(fileId), m_stream(stream) {}
    // Needs a buffer to be there, which is why those who call AddStream set one right away.
    ~CExeStream() { m_buffer->Release(); }
    // Takes over the caller's reference to the new buffer, so the caller must not release it.
    void SetBuffer(CExeBuffer* buffer) {
        if (m_buffer) m_buffer->Release();
        m_buffer = buffer;
    }
};

class CExeArchiveFile final : public CExeFile, public IArchiveIo {
public:
    explicit CExeArchiveFile(const char16_t* fullPath) : CExeFile(fullPath, true) {}
    ~CExeArchiveFile() override;
    bool OpenArchive(u32 flags, u32* error, FileProgress progress);
    CExeStream* AddStream(u32 mftIndex, u32 fileId, u8 stream);
    void ExpectWritable() const { ASSERT(!m_openStatus); }

    CExeArchive* m_engine = nullptr;
    // Can be raised by a later ExeArchiveOpen but isn't lowered again. Decides whether corrupt
    // streams are marked in the archive.
    bool m_writable = false;
    THash<CExeStream, THashKeyVal<u32>> m_streams{&CExeStream::m_hashLink};

private:
    bool SetAside(bool (*action)(const char16_t* from, const char16_t* to));
    void OnStep(u32 code, u32 error) override { ArchiveNotify(m_engine, code, error); }
    // With the last user gone nobody would ask for a save, so unsaved changes turn automatic
    // writing on again, even if it had been switched off.
    void OnLastRef() override {
        if (m_engine && ArchiveIsDirty(m_engine)) ArchiveSetAutoWrite(m_engine, true);
    }

    void Read(u64 offset, void* buffer, u32 bytes) override {
        if (IoFileReadAtOnce(m_io, offset, buffer, bytes)) return;
        // Reached when the data can't be had at once; the engine needs it before this returns.
        IoFileRead(m_io, offset, buffer, bytes, IO_FILE_RW_SYNC, nullptr);
    }
    // The engine passes on the pointer it got from ArchiveReadStream, so that has to be the data
    // of a CExeBuffer, from which the buffer is found again.
    void ReadStream(u64 offset, void* buffer, u32) override { CExeFile::Read(offset, CExeBuffer::From(buffer)); }
    // The engine's data lies in plain memory while the file layer takes a CExeBuffer, so it is
    // copied into one. The release gives up this function's own reference.
    void Write(u64 offset, const void* data, u32 bytes) override {
        CExeBuffer* buffer = CExeBuffer::Create(bytes);
        std::memcpy(buffer->Data(), data, bytes);
        CExeFile::Write(offset, buffer, bytes);
        buffer->Release();
    }
    // Needs no copy, as stream data already lies in a CExeBuffer; a pointer to other memory must
    // not get here.
    void WriteStream(u64 offset, const void* data, u32 bytes) override {
        CExeFile::Write(offset, CExeBuffer::From(data), bytes);
    }
    void Flush(bool notify) override {
        if (notify)
            CExeFile::Flush();
        else
            IoFileFlush(m_io, false, IO_FILE_DONT_TRUNCATE, nullptr);
    }
    void Marker() override { CExeFile::Marker(); }
    // Leaves the archive where it is, unlike OpenArchive, which moves the damaged file away.
    void KeepCopy() override { SetAside(PlatFileCopy); }
    void OnStreamDeleted(u32 mftIndex) override;
};

// ---- Opening and closing ----

CExeArchiveFile::~CExeArchiveFile() {
    // Open streams hold references to the archive, so none can be left when it goes.
    ASSERT(!m_streams.Head());
    // Set here because the destructor of CExeFile runs after this one.
    if (m_engine) m_cutAt = ArchiveDestroy(m_engine);
}

bool CExeArchiveFile::OpenArchive(u32 flags, u32* error, FileProgress progress) {
    if (!Open(flags, error)) return false;
    m_writable = flags & FILE_OPEN_WRITE;
    m_engine = ArchiveCreate(this, m_size, m_writable, progress);
    if (!m_engine && m_writable) {
        // Nothing in it can be read, but that is no reason to overwrite it.
        Close();
        // Starts a new archive only once the old file is out of the way; if it can't be moved,
        // opening fails and the file stays untouched.
        if (SetAside(PlatFileMove) && Open(flags, error)) m_engine = ArchiveCreate(this, m_size, true, progress);
    }
    if (!m_engine) *error = FILE_ERROR_NOT_ARCHIVE;
    return m_engine;
}

bool CExeArchiveFile::SetAside(bool (*action)(const char16_t* from, const char16_t* to)) {
    char16_t aside[PATH_CHARS];
    // Tries "x.damaged", then "x.damaged2" up to "x.damaged999", and goes on only while the name
    // is taken. Any other error would meet the next name as well.
    for (u32 number = 1; number < 1000; ++number) {
        StrPrintf(aside, number == 1 ? u"%s.damaged" : u"%s.damaged%u", m_path, number);
        if (action(m_path, aside)) {
            LogMsg(LOG_ERROR, u"Archive '%s' is damaged. It is kept as '%s'", m_path, aside);
            return true;
        }
        if (PlatLastError() != PLAT_ERROR_EXISTS) break;
    }
    LogMsg(LOG_ERROR, u"Archive '%s' is damaged and can't be kept as '%s' (%u)", m_path, aside, PlatLastError());
    return false;
}

CExeArchiveFile* ExeArchiveOpen(const char16_t* fullPath, u32 flags, u32* error, FileProgress progress) {
    ExeFileState& state = ExeState();
    CAutoLock lock(state.lock);
    CExeArchiveFile* archive = static_cast<CExeArchiveFile*>(state.FindOpen(fullPath, true, flags, error));
    // Null from FindOpen has two meanings: with an error the open failed, without one the archive
    // just isn't open yet.
    if (*error) return nullptr;
    if (archive) {
        // All users share one object, so a writer who joins readers makes it writable for all of
        // them.
        archive->m_writable |= !!(flags & FILE_OPEN_WRITE);
        return archive;
    }
    archive = new CExeArchiveFile(fullPath);
    if (archive->OpenArchive(flags, error, progress)) {
        state.files.Add(archive);
        return archive;
    }
    // The archive isn't in state.files yet, so giving up the first reference is all the cleanup
    // needed.
    archive->Release();
    return nullptr;
}

void ExeArchiveAddRef(CExeArchiveFile* archive) {
    CAutoLock lock(ExeState().lock);
    archive->AddRef();
}

void ExeArchiveClose(CExeArchiveFile* archive) {
    CAutoLock lock(ExeState().lock);
    archive->Release();
}

u64 ExeArchiveGetTime(const CExeArchiveFile* archive) {
    return archive->m_writeTime;
}

void ExeArchiveSetAutoWrite(CExeArchiveFile* archive, bool on) {
    CAutoLock lock(ExeState().lock);
    ArchiveSetAutoWrite(archive->m_engine, on);
}

// ---- Files ----

bool ExeArchiveFileExists(CExeArchiveFile* archive, u32 fileId, u8 stream) {
    CAutoLock lock(ExeState().lock);
    u32 mftIndex;
    return ArchiveFindStream(archive->m_engine, fileId, stream, &mftIndex);
}

bool ExeArchiveFileLink(CExeArchiveFile* archive, u32 linkFileId, u32 existingFileId) {
    CAutoLock lock(ExeState().lock);
    archive->ExpectWritable();
    return ArchiveLinkFile(archive->m_engine, linkFileId, existingFileId);
}

bool ExeArchiveFileDelete(CExeArchiveFile* archive, u32 fileId) {
    CAutoLock lock(ExeState().lock);
    archive->ExpectWritable();
    return ArchiveDeleteFile(archive->m_engine, fileId);
}

bool ExeArchiveFileGetIdRange(CExeArchiveFile* archive, u32 fileId, u32* lowestFileId, u32* highestFileId) {
    CAutoLock lock(ExeState().lock);
    return ArchiveGetIdRange(archive->m_engine, fileId, lowestFileId, highestFileId);
}

void ExeArchiveListStreams(CExeArchiveFile* archive, TArray<ArchiveStreamRecord>* records) {
    CAutoLock lock(ExeState().lock);
    ArchiveListStreams(archive->m_engine, records);
}

// ---- Streams ----

CExeStream* CExeArchiveFile::AddStream(u32 mftIndex, u32 fileId, u8 stream) {
    // The new stream has neither buffer nor reference. The caller adds both before it leaves the
    // lock, or others could find it half made.
    CExeStream* added = new CExeStream(mftIndex, this, fileId, stream);
    m_streams.Add(added);
    return added;
}

// Whoever has it open keeps it as it is, unknown to the table.
void CExeArchiveFile::OnStreamDeleted(u32 mftIndex) {
    // Not finding it is the usual case: the table knows just the streams somebody has open.
    CExeStream* stream = m_streams.Find({mftIndex});
    if (!stream) return;
    LogMsg(LOG_PERF, "File 0x%x stream 0x%x deleted while open for reading", stream->m_fileId, stream->m_stream);
    // Frees the index for a new stream, while the old object lives until its last Release.
    // ExeArchiveStreamWrite notices the change when its lookup no longer gives the caller's
    // stream.
    m_streams.Remove(stream);
}

static void AddRef(CExeStream* stream) {
    ++stream->m_refs;
    stream->m_archive->AddRef();
}

static void Release(CExeStream* stream) {
    // Fetched first, since the stream may be gone after the next line. The archive is released
    // last because its destructor expects no streams.
    CExeArchiveFile* archive = stream->m_archive;
    if (!--stream->m_refs) delete stream;
    archive->Release();
}

bool ExeArchiveStreamOpen(CExeArchiveFile* archive, u32 fileId, u8 stream, u32 flags, CExeStream** opened) {
    ASSERT(!*opened);
    // Without the read flag nothing is opened. A writer gets true at once; with neither flag the
    // call just asks whether the stream exists.
    if (!(flags & FILE_OPEN_READ)) return flags & FILE_OPEN_WRITE || ExeArchiveFileExists(archive, fileId, stream);
    CAutoLock lock(ExeState().lock);
    ExeState().WaitForThrottle();
    ArchiveStreamInfo info;
    // A missing stream is no failure for a writer: `*opened` stays null and ExeArchiveStreamWrite
    // creates the stream.
    if (!ArchiveGetStreamInfo(archive->m_engine, fileId, stream, &info)) return flags & FILE_OPEN_WRITE;
    // Further openings share the object and its buffer, which may already be unpacked or hold
    // newer data.
    CExeStream* found = archive->m_streams.Find({info.mftIndex});
    if (!found) {
        found = archive->AddStream(info.mftIndex, fileId, stream);
        // The size includes the trailer bytes, which Unpack later takes off the end. The function
        // may return before the data has arrived; ExeArchiveStreamIsReady tells.
        CExeBuffer* buffer = CExeBuffer::Create(info.size);
        buffer->m_extraBytes = info.extraBytes;
        buffer->m_crc = info.crc;
        found->SetBuffer(buffer);
        if (info.size) ArchiveReadStream(archive->m_engine, info.mftIndex, buffer->Data());
    }
    AddRef(found);
    *opened = found;
    return true;
}

void ExeArchiveStreamClose(CExeStream** opened) {
    if (!*opened) return;
    CAutoLock lock(ExeState().lock);
    Release(*opened);
    *opened = nullptr;
}

bool ExeArchiveStreamIsReady(const CExeStream* stream) {
    ASSERT(stream);
    CAutoLock lock(ExeState().lock);
    // Says nothing about whether the data is intact; that comes out in ExeArchiveStreamLock.
    return stream->m_buffer->m_op != OP_READING;
}

static bool IsGrowthPlausible(std::size_t packedBytes, u32 bytes) {
    // A stream of 128 MB must have at least 131072 packed bytes, while up to 64 MB any ratio
    // passes. Unpack asks before it allocates, so a damaged size can't demand a huge buffer.
    return packedBytes <= bytes && (bytes <= SURE_STREAM_BYTES || bytes / MAX_GROWTH <= packedBytes);
}

// The content of stored data whose trailer says how it is stored; null when anything is wrong with it.
static CExeBuffer* Unpack(CExeBuffer* stored) {
    // Splits the stored bytes: 108 bytes of which 8 are extra give 100 bytes of payload and one
    // trailer. The trailer is a row of records, each beginning with its own length and type.
    const std::span<const u8> bytes = stored->Bytes();
    if (stored->m_extraBytes > bytes.size()) return nullptr;
    const std::span payload = bytes.first(bytes.size() - stored->m_extraBytes);
    std::span trailer = bytes.last(stored->m_extraBytes);
    u32 decompressedSize = 0;
    while (!trailer.empty()) {
        CompressedTrailer found;
        if (trailer.size() < sizeof found.record) return nullptr;
        std::memcpy(&found.record, trailer.data(), sizeof found.record);
        // A length below the record's own size, zero above all, would keep the loop from
        // advancing, and one beyond the rest would run past the end.
        if (found.record.bytes < sizeof found.record || found.record.bytes > trailer.size()) return nullptr;
        if (found.record.type == FILE_TRAILER_DECOMPRESSED_SIZE) {
            if (found.record.bytes != sizeof found) return nullptr;
            std::memcpy(&found, trailer.data(), sizeof found);
            decompressedSize = found.decompressedSize;
        } else if (found.record.type >= FILE_TRAILER_REQUIRED) {
            // Unknown records below this type are skipped; from it on, the data can't be
            // understood without knowing them.
            return nullptr;
        }
        trailer = trailer.subspan(found.record.bytes);
    }
    if (decompressedSize && !IsGrowthPlausible(payload.size(), decompressedSize)) return nullptr;
    // A size of 0 means the payload isn't compressed and is copied without its trailer.
    CExeBuffer* content = CExeBuffer::Create(decompressedSize ? decompressedSize : payload.size());
    if (!decompressedSize) {
        std::copy(payload.begin(), payload.end(), content->Data());
    } else if (!CmpDecompress(content->Bytes(), payload)) {
        content->Release();
        return nullptr;
    }
    return content;
}

std::span<const u8> ExeArchiveStreamLock(CExeStream* stream) {
    ASSERT(stream);
    ExeFileState& state = ExeState();
    CAutoLock lock(state.lock);
    // The stream's buffer can be replaced while this thread waits or unpacks, so it is compared
    // again after both. A round that ends with another buffer in place unlocks the old one and
    // starts over.
    for (;;) {
        CExeBuffer* buffer = stream->m_buffer;
        buffer->Lock();
        buffer->WaitUntilReady();
        if (buffer == stream->m_buffer && buffer->m_extraBytes && !buffer->m_isDamaged) {
            // Unpacking can take long, so the lock is left meanwhile. Two threads may then unpack
            // the same data, and the first to return wins.
            state.lock.Leave();
            CExeBuffer* content = Unpack(buffer);
            state.lock.Enter();
            if (!content) {
                content = CExeBuffer::Create(0);
                // An empty, damaged buffer takes the place of data that can't be unpacked, so the
                // next lock doesn't try again.
                content->m_isDamaged = true;
            }
            if (buffer == stream->m_buffer)
                stream->SetBuffer(content);
            else
                content->Release();  // somebody else was quicker
        }
        if (buffer == stream->m_buffer) {
            if (buffer->m_isDamaged) {
                LogMsg(LOG_ERROR, "File 0x%x stream 0x%x is corrupt", stream->m_fileId, stream->m_stream);
                if (stream->m_archive->m_writable) ArchiveMarkCorrupt(stream->m_archive->m_engine);
            }
            // The buffer stays locked on return, which keeps the span valid for the caller.
            return buffer->Bytes();
        }
        buffer->Unlock();
    }
}

// The data as it will stand in the archive: compressed, when that saves the trailer's room at least.
static CExeBuffer* Pack(std::span<const u8> data, u32 flags) {
    CExeBuffer* buffer = CExeBuffer::Create(data.size());
    if (!(flags & EXE_STREAM_AS_GIVEN)) {
        const u32 bytes = static_cast<u32>(data.size());
        const u32 packedBytes = CmpCompress(buffer->Bytes(), data);
        // Of 1000 bytes, 992 packed ones are the most that still pay, as the trailer takes 8. The
        // growth check keeps Unpack from later rejecting what is written here.
        if (packedBytes + sizeof(CompressedTrailer) <= bytes && IsGrowthPlausible(packedBytes, bytes)) {
            const CompressedTrailer trailer{{sizeof trailer, FILE_TRAILER_DECOMPRESSED_SIZE}, bytes};
            std::memcpy(buffer->Data() + packedBytes, &trailer, sizeof trailer);
            buffer->m_totalBytes = packedBytes + sizeof trailer;
            buffer->m_extraBytes = sizeof trailer;
            return buffer;
        }
    }
    // Overwrites what a fruitless attempt to compress has left; without extra bytes the buffer is
    // taken as plain content.
    std::copy(data.begin(), data.end(), buffer->Data());
    return buffer;
}

bool ExeArchiveStreamWrite(CExeArchiveFile* archive, u32 fileId, u8 stream, std::span<const u8> data, u32 flags,
                           CExeStream** opened) {
    // Done before the lock is taken, so that others needn't wait for the compression.
    CExeBuffer* buffer = Pack(data, flags);
    CAutoLock lock(ExeState().lock);
    ExeState().WaitForThrottle();
    archive->ExpectWritable();
    const u32 mftIndex = ArchiveWriteStream(archive->m_engine, fileId, stream, buffer->Data(), buffer->m_totalBytes,
                                            buffer->m_extraBytes);
    if (flags & EXE_STREAM_AT_ONCE) ArchiveSave(archive->m_engine);
    CExeStream* written = archive->m_streams.Find({mftIndex});
    if (!written) written = archive->AddStream(mftIndex, fileId, stream);
    // Everyone who has the stream open gets the new data at the next ExeArchiveStreamLock. The
    // table's stream now owns the buffer, so nothing is released here.
    written->SetBuffer(buffer);
    if (*opened != written) {
        // Comes before the release of the old stream, so the archive's count can't drop to zero in
        // between.
        AddRef(written);
        if (*opened) Release(*opened);  // it was deleted meanwhile
        *opened = written;
    }
    // Tells whether the engine is failing at all, not how this one write went.
    return !ArchiveIsFailing(archive->m_engine);
}

bool ExeArchiveStreamCopy(CExeArchiveFile* src, u32 srcFileId, u8 stream, CExeArchiveFile* dst, u32 dstFileId) {
    CExeStream* opened = nullptr;
    // Copies the data as it is held, without packing it anew. If a reader has already unpacked it,
    // the copy is stored plain; the extra bytes come from the same buffer, so both forms stay
    // consistent.
    if (!ExeArchiveStreamOpen(src, srcFileId, stream, FILE_OPEN_READ, &opened)) return false;
    CAutoLock lock(ExeState().lock);
    opened->m_buffer->WaitUntilReady();
    // Read again after the wait, during which the stream may have got another buffer.
    CExeBuffer* stored = opened->m_buffer;
    const bool isIntact = !stored->m_isDamaged;
    if (isIntact) {
        CExeBuffer* copy = CExeBuffer::Create(stored->m_totalBytes);
        std::memcpy(copy->Data(), stored->Data(), stored->m_totalBytes);
        dst->ExpectWritable();
        ArchiveWriteStream(dst->m_engine, dstFileId, stream, copy->Data(), copy->m_totalBytes, stored->m_extraBytes);
        copy->Release();
    }
    // Enters ExeState().lock a second time, so the lock has to admit the thread that already holds
    // it.
    ExeArchiveStreamClose(&opened);
    return isIntact;
}
