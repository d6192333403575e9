#pragma once
#include "Platform/PlatThread.h"

// Files that are read and written in the background. All operations of one file end, and are reported,
// in the order in which they were issued. This is the ground of Base/File.h, which everybody else uses.

struct CNtFile;

enum EIoFileOpen : u32 {
    IO_FILE_OPEN_WRITE = 1,       // for reading and writing only; made when it is missing
    IO_FILE_OPEN_UNBUFFERED = 2,  // writes go straight to the disk; all numbers are multiples of the sector size
    IO_FILE_OPEN_EXISTING = 4,    // with IO_FILE_OPEN_WRITE: not made when it is missing
    IO_FILE_OPEN_READONLY = 8,    // doesn't try for write access first; not with IO_FILE_OPEN_WRITE
};
enum EIoFileTransfer : u32 {
    IO_FILE_RW_NOTIFY = 1,  // call the notify procedure at the end
    IO_FILE_RW_SYNC = 2,    // return at the end; not both
};
constexpr u64 IO_FILE_DONT_TRUNCATE = ~u64{0};

enum EIoFileNotify : u32 {
    NOTIFY_FILE_FLUSH = 0,
    NOTIFY_FILE_READ = 1,
    NOTIFY_FILE_NOTIFY = 2,  // everything issued before the marker has ended
    NOTIFY_FILE_WRITE = 3,
};
struct IoFileRecord {
    void* userData;
    u32 ioId;
    u32 error;   // flush and read: 0, or why it failed (codes of EFileError)
    u64 offset;  // read and write; flush: the size to cut at, or IO_FILE_DONT_TRUNCATE
    void* buffer;
    u32 bytes;
};
// On a worker thread, which must not block, in the order of issue. `user` is the place of the value given
// to IoFileOpen. The procedure may close the file when nothing else of it would notify.
using IoFileProc = u32 (*)(CNtFile* file, u32 code, const IoFileRecord* record, void** user);

// Null when it fails. `error` may be set though the file was opened: it then tells why it is read-only.
[[nodiscard]] CNtFile* IoFileOpen(const char16_t* fullPath, IoFileProc notifyProc, u32* error, u32 openFlags,
                                  void* user, u64* size, u64* writeTime);
// Nothing that would notify may be under way. A size other than IO_FILE_DONT_TRUNCATE cuts the file.
void IoFileClose(CNtFile* file, u64 truncateSize);
[[nodiscard]] bool IoFileDelete(const char16_t* path);

// Answer the operation's id, which is never 0.
u32 IoFileRead(CNtFile* file, u64 offset, void* buffer, u32 bytes, u32 flags, void* userData);
u32 IoFileWrite(CNtFile* file, u64 offset, const void* buffer, u32 bytes, u32 flags, void* userData);
u32 IoFileFlush(CNtFile* file, bool notify, u64 truncateSize, void* userData);  // puts everything before it on disk
u32 IoFileNotify(CNtFile* file, bool notify, void* userData);                   // a marker

// Reads what the system holds in memory, on the calling thread. False when that takes a disk, or when writes
// are under way.
[[nodiscard]] bool IoFileReadAtOnce(CNtFile* file, u64 offset, void* buffer, u32 bytes);

bool IoFileWait(CNtFile* file, u32 ioId, u32 waitMs = PLAT_FOREVER);  // false when the time ran out; not on a worker
