#pragma once
#include "Base/Archive/ExeArchive.h"

// Whole files, read and written in the background: files on disk, and streams of data archives. Most rooms
// use Base/File.h, which stands on this. The operations on archives are also for those who fill them:
//
//   CExeArchiveFile* archive = FileGetExeObject(hArchive);
//   CExeStream* stream = nullptr;
//   ExeArchiveStreamWrite(archive, fileId, 0, data, 0, &stream);
//   ExeArchiveStreamClose(&stream);
//
// Any thread may call. Errors are codes of EFileError.

class CExeArchiveFile;
class CExeDiskFile;
struct CExeStream;

// ---- Archives ----
// The same path opened twice is the same archive. What a damaged file still holds is recovered when it is
// opened for writing; the damaged file itself is kept under another name.
[[nodiscard]] CExeArchiveFile* ExeArchiveOpen(const char16_t* fullPath, u32 flags, u32* error, FileProgress progress);
void ExeArchiveAddRef(CExeArchiveFile* archive);
void ExeArchiveClose(CExeArchiveFile* archive);  // changes that wait are written first, in the background
u64 ExeArchiveGetTime(const CExeArchiveFile* archive);
void ExeArchiveSetAutoWrite(CExeArchiveFile* archive, bool on);

bool ExeArchiveFileExists(CExeArchiveFile* archive, u32 fileId, u8 stream);
[[nodiscard]] bool ExeArchiveFileLink(CExeArchiveFile* archive, u32 linkFileId, u32 existingFileId);
bool ExeArchiveFileDelete(CExeArchiveFile* archive, u32 fileId);
[[nodiscard]] bool ExeArchiveFileGetIdRange(CExeArchiveFile* archive, u32 fileId, u32* lowestFileId,
                                            u32* highestFileId);

// ---- Streams ----
constexpr u32 EXE_STREAM_AS_GIVEN = 1;  // never compress
constexpr u32 EXE_STREAM_AT_ONCE = 2;   // isn't among the changes that wait

// For reading it must exist; the read begins. For writing alone there is nothing to open yet. An open stream
// keeps its content when its file is deleted.
[[nodiscard]] bool ExeArchiveStreamOpen(CExeArchiveFile* archive, u32 fileId, u8 stream, u32 flags,
                                        CExeStream** opened);
void ExeArchiveStreamClose(CExeStream** opened);
bool ExeArchiveStreamIsReady(const CExeStream* stream);
std::span<const u8> ExeArchiveStreamLock(CExeStream* stream);  // empty when the stream is damaged
// Opens the stream for the caller, too. False when the archive can't be saved any more.
bool ExeArchiveStreamWrite(CExeArchiveFile* archive, u32 fileId, u8 stream, std::span<const u8> data, u32 flags,
                           CExeStream** opened);

// ---- Files on disk ----
[[nodiscard]] CExeDiskFile* ExeFileOpen(const char16_t* fullPath, u32 flags, u32* error);
void ExeFileClose(CExeDiskFile* file);
bool ExeFileDelete(const char16_t* fullPath, u32* error);
u64 ExeFileGetTime(const CExeDiskFile* file);
bool ExeFileIsReady(const CExeDiskFile* file);
std::span<const u8> ExeFileLock(CExeDiskFile* file);
// Safe: the beginning of the old content is overwritten only when all that follows it is on disk.
void ExeFileWrite(CExeDiskFile* file, std::span<const u8> data, bool safe);

// ---- Locked data of both kinds ----
void ExeFileUnlock(const void* data);
std::span<const char16_t> ExeFileToText(std::span<const u8> data);  // unlocks the data, and locks the text

// ---- From one archive to another ----
void ExeArchiveListStreams(CExeArchiveFile* archive, TArray<ArchiveStreamRecord>* records);  // appends
// Copies what `dst` lacks of the listed streams of `src`, and tells after each how many bytes are done. The
// list changes its order. False when `progress` answered false, which ends it.
using ExeCopyProgress = bool (*)(void* user, u64 bytesDone, u64 bytesToCopy);
[[nodiscard]] bool ExeArchiveCopyStreams(CExeArchiveFile* src, CExeArchiveFile* dst,
                                         TArray<ArchiveStreamRecord>* srcFiles, ExeCopyProgress progress, void* user);
