#pragma once
#include <bit>

#include "Base/Types.h"

// The data archive on disk. A header at offset 0 leads to the master file table (MFT), which lists every
// run of bytes in use: itself, the directory, and each stream of each file. The directory maps file ids to
// first streams. Runs begin at a multiple of the block size. Nothing in use is ever overwritten but the
// second half of the header, so at any moment the header leads to a table whose runs are all intact.
// All numbers are little-endian.

static_assert(std::endian::native == std::endian::little);

constexpr u32 ARCHIVE_MAGIC = 0x1A514833;  // with the version, 1
constexpr u32 ARCHIVE_BLOCK_SIZE = 512;    // of new archives
constexpr u32 ARCHIVE_MAX_BLOCK_SIZE = 65536;

constexpr u32 HEADER_FLAG_MODIFICATION_IN_PROGRESS = 1;
constexpr u32 HEADER_FLAG_CHECK_ON_OPEN = 2;  // a stream turned out to be damaged: check them all

struct ArchiveHeader {
    u32 magic;
    u32 headerBytes;
    u32 blockSize;
    u32 headerCrc;  // of what stands before it
    u64 mftOffset;  // this and the rest are written again with every change
    u32 mftBytes;
    u32 flags;
};
static_assert(sizeof(ArchiveHeader) == 32);
constexpr u32 ARCHIVE_HEADER_TAIL = 16;

constexpr u8 FLAG_ENTRY_USED = 1;
constexpr u8 FLAG_FIRST_STREAM = 2;

struct ArchiveMftEntry {
    u64 offset;
    u32 size;        // stored bytes; 0 takes no room
    u16 extraBytes;  // the trailer at their end
    u8 flags;
    u8 stream;
    u32 nextStream;  // index of the next stream of the file, 0 for the last
    u32 crc;         // of the stored bytes
};
static_assert(sizeof(ArchiveMftEntry) == 24);

// Stands in place of entry 0.
struct ArchiveDescriptor {
    u32 signature;
    u32 generation;  // grows with every table written; 0 is left out
    u32 size;        // 0, so that it never counts as a run
    u32 entryCount;
    u32 reserved[2];
};
static_assert(sizeof(ArchiveDescriptor) == sizeof(ArchiveMftEntry));
constexpr u32 ARCHIVE_SIGNATURE = 0x1A74664D;

enum EArchiveIndex : u32 {
    INDEX_DESCRIPTOR = 0,
    INDEX_HEADER = 1,
    INDEX_DIRECTORY = 2,
    INDEX_MFT = 3,  // its CRC covers the whole table but this entry
    INDEX_FIRST_FILE = 16,
};

// Several ids may name one file.
struct ArchiveDirEntry {
    u32 fileId;  // 0 for a free slot
    u32 mftIndex;
};
static_assert(sizeof(ArchiveDirEntry) == 8);

// A trailer is a row of records.
struct ArchiveTrailerRecord {
    u16 bytes;  // with these two numbers
    u16 type;   // a reader may skip types below FILE_TRAILER_REQUIRED
};
constexpr u16 FILE_TRAILER_REQUIRED = 0x8000;
constexpr u16 FILE_TRAILER_DECOMPRESSED_SIZE = 0x8001;  // a u32 follows: the stream is compressed
