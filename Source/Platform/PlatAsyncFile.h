#pragma once
#include "Base/Types.h"

class CPlatEvent;
class CPlatPort;

// Files that are read and written in the background. Every operation ends in one packet at the file's
// port. Operations on one file take effect in the order of the calls.

struct PlatAsyncFile;

enum EPlatOpen : u32 {
    PLAT_OPEN_READ = 0,     // shared with other readers
    PLAT_OPEN_WRITE = 1,    // for reading and writing, shared with nobody
    PLAT_OPEN_CREATE = 2,   // when it is missing
    PLAT_OPEN_THROUGH = 4,  // a write has ended when its data is on disk
};

struct PlatAsyncFileInfo {
    u64 size;
    u64 writeTime;  // UTC in 100 ns since 1601-01-01
};

// One read or write. It and its buffer belong to the file until the packet has come: bytes moved, the
// port's key, and this record's address as the item.
struct PlatTransfer {
    PlatTransfer* m_next = nullptr;
    u64 m_offset = 0;
    void* m_buffer = nullptr;
    u32 m_bytes = 0;
    bool m_isWrite = false;
    u32 m_error = 0;                // why fewer bytes were moved; 0 at the end of the file. Zeros stand for the rest
    CPlatEvent* m_event = nullptr;  // set at the end, besides the packet
};

// Null and the last error when it fails.
[[nodiscard]] PlatAsyncFile* PlatAsyncFileOpen(const char16_t* path, u32 openFlags, PlatAsyncFileInfo* info);
void PlatAsyncFileBind(PlatAsyncFile* file, CPlatPort* port, void* key);  // before the first transfer
// 0, or the system's error: then no packet follows.
[[nodiscard]] u32 PlatAsyncFileStart(PlatAsyncFile* file, PlatTransfer* transfer);
[[nodiscard]] bool PlatAsyncFileReadAtOnce(PlatAsyncFile* file, u64 offset, void* buffer,
                                           u32 bytes);       // false when it had to wait
[[nodiscard]] bool PlatAsyncFileFlush(PlatAsyncFile* file);  // returns when what was written is on disk
[[nodiscard]] bool PlatAsyncFileTruncate(PlatAsyncFile* file, u64 size);
void PlatAsyncFileClose(PlatAsyncFile* file);  // at once; transfers under way still run and send their packets

// Ends the threads behind all this; all files must be closed. The next file starts them again.
void PlatAsyncFileStop();

// For tests: asked before each start; an answer other than 0 is what PlatAsyncFileStart returns.
void PlatAsyncFileSetRefusal(u32 (*refusal)(const PlatTransfer& transfer));
