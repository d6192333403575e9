#pragma once
#include <span>
#include <string>

#include "Base/Array.h"
#include "Base/ByteReader.h"
#include "Base/Handle.h"

// Chunk files: a type, then chunks that are found by their ids. They live in memory; callers read and
// write the files. One thread at a time uses a handle.
//
//   if (RiffGetType(data) != RIFF_TYPE_MAP) return false;  // RiffOpen takes nothing else than a chunk file
//   HRiff riff = RiffOpen(RIFF_OPEN_IN_PLACE, data);
//   std::span<const u8> chunk = RiffChunkLock(riff, 3);    // empty when the file has none
//   ...
//   if (!chunk.empty()) RiffChunkUnlock(riff, 3);
//   HandleClose(riff);

using HRiff = THandle<struct HRiffTag>;

constexpr u32 RIFF_SIGNATURE = 0x68716666;  // "ffqh"

enum ERiffType : u32 {
    RIFF_TYPE_INVALID = 0,
    RIFF_TYPE_MAP = 1,
    RIFF_TYPE_MODEL = 2,
    RIFF_TYPE_MAP_PART = 3,
    RIFF_TYPE_MISSION = 4,
    RIFF_TYPE_PORTRAIT_MODEL = 5,  // with a picture of itself for the interface
    RIFF_TYPE_TERRAIN_TEXTURE = 7,
    RIFF_TYPE_SOUND = 8,
    RIFF_TYPES = 9,
};

enum ERiffFlags : u32 {
    RIFF_OPEN_IN_PLACE = 1,  // the caller's buffer is used, and outlives the handle
    RIFF_CREATE_WRITE = 2,   // chunks may be written and replaced
    RIFF_CREATE_APPEND = 4,  // only new chunks may be written
};

u32 RiffGetType(std::span<const u8> data);  // RIFF_TYPE_INVALID when it's no chunk file
HRiff RiffOpen(u32 flags, std::span<const u8> data);
HRiff RiffCreate(u32 type);  // an empty one, for writing

// A chunk's data stays where it is until the chunk is written or the last handle closes. Unlock what isn't
// empty.
std::span<const u8> RiffChunkLock(HRiff riff, u32 chunkId);
void RiffChunkUnlock(HRiff riff, u32 chunkId);
TArray<u8>& RiffChunkLockWrite(HRiff riff, u32 chunkId);  // an empty buffer for the new content
void RiffChunkUnlockWrite(HRiff riff, u32 chunkId);       // a chunk left empty is gone
void RiffSerialize(HRiff riff, TArray<u8>* out);          // appends the file; chunks as they were first made

// The terminated string that comes next in a chunk. When no terminator follows the answer is null, or false,
// and the reader stays where it is.
[[nodiscard]] const char* RiffParseStrA(CByteReader& reader);  // lies in the chunk
[[nodiscard]] bool RiffParseStrW(CByteReader& reader, std::u16string* out);
