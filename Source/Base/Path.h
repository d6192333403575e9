#pragma once
#include <span>
#include <string>

#include "Base/Array.h"
#include "Base/Types.h"

// Paths, folders and the single-instance guard. Both '\' and '/' separate, '\' is written. A path has
// four parts: drive ("C:" or "\\server\share"), directory with its last slash, name, and extension with
// its dot. Destinations are always terminated and cut to fit, and may be the source.

constexpr u32 PATH_CHARS = 260;       // room for any path
constexpr u32 PATH_PART_CHARS = 256;  // room for any part of one

// ---- Composition ----
void PathSplit(const char16_t* path, char16_t* drive, char16_t* dir, char16_t* fname,
               char16_t* ext);  // any may be null
void PathMake(char16_t* path, u32 pathChars, const char16_t* drive, const char16_t* dir, const char16_t* fname,
              const char16_t* ext);
void PathJoin(char16_t* dst, const char16_t* dir, const char16_t* file, u32 dstChars);
void PathGetDir(char16_t* dst, const char16_t* src, u32 dstChars);  // with the drive
void PathExtractFileName(char16_t* dst, const char16_t* src, u32 dstChars);
void PathRemoveExt(char16_t* dst, const char16_t* src, u32 dstChars);
void PathSetExt(char16_t* dst, const char16_t* src, const char16_t* ext, u32 dstChars);
void PathSetDefaultExt(char16_t* dst, const char16_t* src, const char16_t* ext, u32 dstChars);
const char16_t* PathGetFileName(const char16_t* path);   // points into the path
const char16_t* PathGetExtension(const char16_t* path);  // its dot, or the terminator
bool PathIsRelative(const char16_t* path);

// ---- Absolute and relative forms ----
// False, and an empty dst, when there is none.
bool PathFromString(char16_t* dst, const char16_t* src, u32 dstChars);
bool PathGetFullFromDir(char16_t* dst, const char16_t* path, u32 dstChars, const char16_t* baseDir);
constexpr u32 PATH_RELATIVE_FOLDER = 2;  // `from` is a folder even without a last slash
bool PathMakeRelative(char16_t* dst, u32 fromFlags, const char16_t* from, u32 toFlags, const char16_t* to,
                      u32 dstChars);

// ---- Folders of the program ----
void PathGetProgramFile(char16_t* dst, u32 chars);
void PathGetProgramDir(char16_t* dst, u32 chars);
void PathGetTempDir(char16_t* dst, u32 chars);
u32 GetPersonalDir(char16_t* dst, u32 chars);  // the user's documents; answers the length, 0 without any
bool OsSetCurrentDirToProgram();
std::span<const std::u16string> OsGetCommandLine();  // its arguments

// ---- On disk ----
enum EPathFlags : u32 {
    PATH_FLAG_PARENTS = 1,   // create the missing parents; remove the parents that are left empty
    PATH_FLAG_NEW = 2,       // a folder that exists is an error
    PATH_FLAG_OS_ERROR = 4,  // answer the system's error
    PATH_FLAG_FILE = 8,      // the path names a file: take its folder
};
enum EPathResult : u32 {
    PATH_SUCCESS = 0,
    PATH_ERROR_OTHER = 1,
    PATH_ERROR_DENIED = 2,
    PATH_ERROR_IS_FILE = 3,
    PATH_ERROR_EXISTS = 4,
};
u32 PathCreateDirectory(const char16_t* path, u32 flags);
void PathRemoveDirectory(const char16_t* path, u32 flags);  // an empty one, never a link
bool PathDeleteFile(const char16_t* path);
bool PathIsFile(const char16_t* path);  // exists, and is no folder

enum EPathFind : u32 {
    PATH_FIND_FILES = 1,
    PATH_FIND_FOLDERS = 2,
    PATH_FIND_HIDDEN = 4,  // hidden ones too
    PATH_FIND_SYSTEM = 8,
    PATH_FIND_TREE = 0x10,  // sub-folders too, as with "**" in the pattern
};
struct PathFound {
    u32 kind;       // the PATH_FIND_ bits that describe it
    u64 size;       // bytes
    u64 writeTime;  // 100 ns since 1601
    char16_t path[PATH_CHARS];
};
void PathFindFiles(TArray<PathFound>& array, const char16_t* pattern, u32 flags);  // appends
