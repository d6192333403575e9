#pragma once
#include "Base/ExeFile.h"
#include "Base/Hash.h"
#include "Base/IoFile.h"
#include "Base/Lock.h"
#include "Base/Path.h"
#include "Base/Str.h"

// What files on disk and archives share. One lock guards all of it, the archive engines included. It is
// never held while somebody waits, computes much, or runs a caller's procedure.

class CExeFile;

enum EExeBufferOp : u8 { OP_READY, OP_READING, OP_WRITING };

// Some data and what is being done with it. The data follows the record in memory and ends with two more
// bytes, both zero. Everybody who needs it holds a reference.
struct alignas(16) CExeBuffer {
    u32 m_refs;
    u32 m_lockCount;
    u32 m_totalBytes;
    u32 m_extraBytes;  // of them, a trailer that tells how the rest is stored
    u32 m_crc;         // that the data read must have; 0: any
    u32 m_ioId;
    CExeFile* m_owner;  // of the operation under way
    EExeBufferOp m_op;
    bool m_isDamaged;

    static CExeBuffer* Create(std::size_t bytes);  // with one reference
    static CExeBuffer* From(const void* data) { return reinterpret_cast<CExeBuffer*>(const_cast<void*>(data)) - 1; }
    u8* Data() { return reinterpret_cast<u8*>(this + 1); }
    std::span<u8> Bytes() { return {Data(), m_totalBytes}; }
    void Release();

    std::span<const u8> Lock();
    void Unlock();
    void WaitUntilReady();  // lets go of the lock meanwhile
    void SetDamaged();
};

struct ExePathKey {
    char16_t m_path[PATH_CHARS];
    u32 GetHash() const { return StrHashI(m_path); }
    bool operator==(const ExePathKey& other) const { return !StrCmpI(m_path, other.m_path); }
};

// An open file, known by its path. It closes when the last reference goes; operations under way hold one.
class CExeFile : public ExePathKey {
public:
    THashLink m_hashLink;
    const bool m_isArchive;
    CNtFile* m_io = nullptr;
    u32 m_openStatus = 0;  // why it can't be written
    u64 m_size = 0;
    u64 m_writeTime = 0;
    u32 m_waiters = 0;  // for operations of m_io

    void AddRef() { ++m_refs; }
    void Release();

    // They take a buffer that nothing else is being done with, and hold it until the end.
    void Read(u64 offset, CExeBuffer* buffer);
    void Write(u64 offset, CExeBuffer* buffer, u32 bytes);
    void Flush(u64 truncateSize = IO_FILE_DONT_TRUNCATE);  // ends in OnStep
    void Marker();                                         // ends in OnStep

protected:
    CExeFile(const char16_t* fullPath, bool isArchive);
    virtual ~CExeFile();
    bool Open(u32 flags, u32* error);
    void Close();

    virtual void OnStep(u32 code, u32 error) = 0;
    virtual void OnLastRef() = 0;  // may begin more operations, which keep the file open

    u64 m_cutAt = IO_FILE_DONT_TRUNCATE;  // when it closes

private:
    static u32 OnNotify(CNtFile* io, u32 code, const IoFileRecord* record, void** user);
    u32 m_refs = 1;
};

struct ExeFileState {
    CCritSect lock;
    THash<CExeFile, ExePathKey> files{&CExeFile::m_hashLink};
    u64 bytesInFlight = 0;
    u64 throttle = 0;  // while not 0, who wants to begin an operation waits until less is in flight

    // A file that is open already, with one more reference. Null and no error when there is none.
    CExeFile* FindOpen(const char16_t* fullPath, bool isArchive, u32 flags, u32* error);
    void WaitForThrottle();  // lets go of the lock meanwhile
};
ExeFileState& ExeState();
void ExeSetThrottle(u64 bytes);

// Takes the stored bytes as they are. False when they are damaged or gone.
bool ExeArchiveStreamCopy(CExeArchiveFile* src, u32 srcFileId, u8 stream, CExeArchiveFile* dst, u32 dstFileId);
