#pragma once
#include "Base/Archive/ArchiveFormat.h"
#include "Base/Array.h"
#include "Base/File.h"

// The engine of one open data archive: what is stored where, and how a change becomes safe. It does no
// input or output by itself: its owner, the file layer (Base/ExeFile.h), gives it an IArchiveIo and tells
// it through ArchiveNotify when a flush or a marker has ended. One thread at a time.
//
// A change takes three steps. The new data goes to free room; then a new directory and a new table go to
// free room, too, and a flush makes all that safe; then the header is led to the new table. Room that the
// old table used is free only after that.

struct CExeArchive;

class IArchiveIo {
public:
    virtual void Read(u64 offset, void* buffer, u32 bytes) = 0;  // returns at the end
    virtual void ReadStream(u64 offset, void* buffer, u32 bytes) = 0;
    // Writes take effect in the order of the calls. The first copies `data`; the second gets what
    // ArchiveWriteStream got, which stays alive by itself.
    virtual void Write(u64 offset, const void* data, u32 bytes) = 0;
    virtual void WriteStream(u64 offset, const void* data, u32 bytes) = 0;
    virtual void Flush(bool notify) = 0;  // ends in ArchiveNotify with NOTIFY_FILE_FLUSH, if asked for
    virtual void Marker() = 0;  // ends in ArchiveNotify with NOTIFY_FILE_NOTIFY after all that was issued before

    virtual void KeepCopy() = 0;                  // of a damaged file, before it is repaired
    virtual void OnStreamDeleted(u32 index) = 0;  // its unique id may from now on mean another stream

protected:
    ~IArchiveIo() = default;
};

// A file of size 0 becomes a new archive if it is writable. Null for a file that holds no archive, not even
// the remains of one.
[[nodiscard]] CExeArchive* ArchiveCreate(IArchiveIo* io, u64 fileSize, bool writable, FileProgress progress);
// Answers where the last run ends, so that what follows may be cut off. IO_FILE_DONT_TRUNCATE when nothing was written:
// an older table may still count on the disk, which ends later.
u64 ArchiveDestroy(CExeArchive* archive);

struct ArchiveStreamInfo {
    u32 mftIndex;  // the stream's unique id while it exists
    u32 size;      // stored bytes
    u32 extraBytes;
    u32 crc;  // of the stored bytes
};
[[nodiscard]] bool ArchiveGetStreamInfo(const CExeArchive* archive, u32 fileId, u8 stream, ArchiveStreamInfo* info);
[[nodiscard]] bool ArchiveFindStream(const CExeArchive* archive, u32 fileId, u8 stream, u32* mftIndex);
[[nodiscard]] bool ArchiveGetIdRange(const CExeArchive* archive, u32 fileId, u32* lowestFileId, u32* highestFileId);

struct ArchiveStreamRecord {
    u64 offset;
    u32 size;  // with its trailer counted once more
    u8 stream;
    u8 mark;  // for the caller's use
    u32 lowestFileId;
    u32 highestFileId;
};
void ArchiveListStreams(const CExeArchive* archive, TArray<ArchiveStreamRecord>* records);  // appends

void ArchiveReadStream(CExeArchive* archive, u32 mftIndex, void* buffer);  // all stored bytes

// Changes. They answer false when the existing file isn't there.
u32 ArchiveWriteStream(CExeArchive* archive, u32 fileId, u8 stream, const void* data, u32 size, u32 extraBytes);
[[nodiscard]] bool ArchiveLinkFile(CExeArchive* archive, u32 linkFileId, u32 existingFileId);
bool ArchiveDeleteFile(CExeArchive* archive, u32 fileId);
void ArchiveSetAutoWrite(CExeArchive* archive, bool on);  // writes what waits, whatever `on` says
void ArchiveSave(CExeArchive* archive);                   // the same, and goes on as before
void ArchiveMarkCorrupt(CExeArchive* archive);            // the next opening checks every stream

void ArchiveNotify(CExeArchive* archive, u32 code, u32 error);
bool ArchiveIsFailing(const CExeArchive* archive);  // its disk has failed: nothing is saved any more
bool ArchiveIsDirty(const CExeArchive* archive);    // changes wait that only ArchiveSetAutoWrite brings to disk
