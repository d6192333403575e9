#pragma once
#include <span>
#include <string>

#include "Base/Handle.h"
#include "Base/Types.h"

// How the whole program reads and writes files. A file is named by a path, or by its id in a data
// archive; both are an HFile. A file is always read and written as a whole: opening starts the read,
// FileLock waits for its end if need be, FileWrite replaces the content and returns at once.
//
//   u32 error;
//   if (HFile file = FileOpen(path, FILE_OPEN_READ, &error)) {
//       std::span<const u8> data = FileLock(file);
//       ...
//       FileUnlock(file, data.data());
//       HandleClose(file);
//   }
//
// Where a path is asked for, an archive file's encoded name will do as well: FileIdToPath writes it.
// Any thread may call; one thread at a time uses a handle.

using HFile = THandle<struct HFileTag>;
using HArchive = THandle<struct HArchiveTag>;

enum EFileOpen : u32 {
    FILE_OPEN_READ = 1,         // other programs may read a file on disk, too, until somebody here writes it
    FILE_OPEN_WRITE = 2,        // a file on disk is created when it is missing
    FILE_OPEN_SAFE_WRITE = 4,   // what a crash mustn't take: neither the old content nor, in an archive, the new one
    FILE_OPEN_SHARED_READ = 8,  // never asks for write access, so that others may read an archive, too
};

enum EFileError : u32 {
    FILE_SUCCESS = 0,
    FILE_ERROR_ARGUMENT = 1,
    FILE_ERROR_NOT_FOUND = 2,
    FILE_ERROR_PATH = 3,
    FILE_ERROR_ACCESS = 4,
    FILE_ERROR_SHARING = 5,      // open elsewhere, or open here in another way
    FILE_ERROR_NOT_ARCHIVE = 6,  // and no archive could be made of it
};

constexpr u32 FILE_ID_UNUSED = 0;
constexpr u32 FILE_ID_RESERVED_BIT = 0x80000000;  // never part of an id that callers use
constexpr u32 FILE_ID_MAX_PATH = 4;               // characters of the longest encoded name

// ---- Encoded names of archive files ----
// Two or three characters, each at least 256, that no path contains. The variant is the number of one
// of the streams that a file consists of; 0 is the main one.
void FileIdToPath(u32 fileId, char16_t* path);                          // 3 characters
void FileIdToPathVariant(u32 fileId, u8 variant, char16_t* path);       // up to 4 characters
u32 ExtractArchiveFileId(const char16_t* name, u8* variant = nullptr);  // 0 for an ordinary path

std::u16string FileGetDisplayName(const char16_t* name);  // for messages: an archive file's id, else the name

// ---- Opening ----
// A null handle and an error when it fails. `error` may be null.
[[nodiscard]] HFile FileOpen(const char16_t* path, u32 flags, u32* error = nullptr);
[[nodiscard]] HFile FileOpenId(u32 fileId, u32 flags, u32* error = nullptr);
// Without an archive: the default one, and for reading then the added ones, the last added first.
[[nodiscard]] HFile FileOpenArchiveId(HArchive archive, u32 fileId, u8 variant, u32 flags, u32* error = nullptr);

// ---- Content ----
bool FileIsReady(HFile file);  // FileLock wouldn't wait
// The whole content, followed by two zero bytes; empty when it was damaged.
std::span<const u8> FileLock(HFile file);
// The same as text, which begins with the mark U+FEFF: byte-swapped text is turned, UTF-8 and 8-bit text widened.
std::span<const char16_t> FileLockText(HFile file);
void FileUnlock(HFile file, const void* data);  // once for every lock, before the handle closes
// False for an archive that can't be saved any more. What fails later is in the log.
bool FileWrite(HFile file, std::span<const u8> data);
u64 FileGetTime(HFile file);  // last write before it was opened, in 100 ns since 1601; the archive's for its files

// ---- Files by name ----
bool FileDelete(const char16_t* path, u32* error = nullptr);
bool FileExistsId(HArchive archive, u32 fileId, u8 variant);
bool FileExistsName(HArchive archive, const char16_t* encodedName);

// ---- Archives ----
// Progress of a repair: steps done, steps in all. Equal at the end.
using FileProgress = void (*)(u32 numer, u32 denom);
[[nodiscard]] HArchive FileOpenArchive(const char16_t* path, u32 flags, u32* error = nullptr,
                                       FileProgress progress = nullptr);
u64 FileGetTime(HArchive archive);
// The lists are changed only by threads without a property context, at start-up and shutdown.
void FileSetDefaultArchive(HArchive archive);
void FileAddArchive(HArchive archive);  // searched when the default archive lacks a file
// The lowest and highest of the ids that name the same stored file.
[[nodiscard]] bool FileGetIdRange(HArchive archive, u32 fileId, u32* lowestFileId, u32* highestFileId);
bool FileDeleteId(HArchive archive, u32 fileId);  // without an archive: the default one only
// Off: changes wait in memory for the next call, whatever its argument, or for the next FILE_OPEN_SAFE_WRITE.
void FileSetAutoWrite(HArchive archive, bool on);

class CExeArchiveFile;
CExeArchiveFile* FileGetExeObject(HArchive archive);  // for the operations of Base/ExeFile.h
