#pragma once
#include "Base/Archive/ArchiveDir.h"
#include "Base/Archive/ArchiveSpace.h"
#include "Base/Archive/ExeArchive.h"

enum EArchiveWriteState : u32 {
    STATE_READY,
    STATE_MFT_WRITTEN,     // directory and table are on their way to disk
    STATE_HEADER_WRITTEN,  // and so is the header that leads to them
};

u32 ArchiveMftCrc(std::span<const ArchiveMftEntry> entries);

struct CExeArchive {
    explicit CExeArchive(IArchiveIo* io) : m_io(io) {}

    IArchiveIo* m_io;
    ArchiveHeader m_header{};
    bool m_isHeaderDamaged = false;  // on disk: the next write replaces it as a whole
    bool m_isTableFound = true;      // not written by this program
    u32 m_newestGeneration = 0;      // of the tables that were found or written

    TArray<ArchiveMftEntry> m_entryArray;
    TArray<u32> m_freeEntries;  // unused ones, taken from the end
    CArchiveSpace m_space;
    CArchiveDir m_dir;

    bool m_autoWrite = true;
    bool m_dirty = false;      // something changed since the last table was written
    bool m_isSaveDue = false;  // whatever m_autoWrite says, as soon as the write under way has ended
    EArchiveWriteState m_writeState = STATE_READY;
    bool m_isDiskFailing = false;  // a flush failed: what is on disk stays as it is

    u32 FindStream(u32 fileId, u8 stream) const;  // 0 when there is none
    u32 AddEntry(u32 firstMftIndex, u8 stream);
    void SetAllocation(u32 mftIndex, u32 size, u32 extraBytes, u32 crc);
    void DeleteFile(u32 firstMftIndex);

    void BeginChange();
    void EndChange();
    void WriteHeaderTail();
    void WriteMft();
};
