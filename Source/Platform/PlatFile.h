#pragma once
#include <span>
#include <string>
#include <vector>

#include "Platform/PlatBase.h"

// Files, folders and search. An operation that fails answers false or nothing and leaves its reason in
// the thread's last error. Names are found whatever their ASCII case, new ones are written as given.
// Reading and writing go through PlatAsyncFile.h.

enum EPlatFile : u32 {
    PLAT_FILE_FOLDER = 1,
    PLAT_FILE_LINK = 2,    // itself; FOLDER says what it leads to
    PLAT_FILE_HIDDEN = 4,  // its name begins with a dot
};

struct PlatFileInfo {
    u32 flags = 0;
    u64 size = 0;
    u64 writeTime = 0;  // UTC in 100 ns since 1601-01-01
};

[[nodiscard]] bool PlatFileGetInfo(const char16_t* path, PlatFileInfo* info);
bool PlatFileDelete(const char16_t* path);                                  // no folders
[[nodiscard]] bool PlatFileMove(const char16_t* from, const char16_t* to);  // the target must not exist
[[nodiscard]] bool PlatFileCopy(const char16_t* from,
                                const char16_t* to);  // the same; returns when the copy is on disk
// Writes a whole file. Whatever happens meanwhile, there is the old content or the new one; a program that runs
// from the old one goes on.
[[nodiscard]] bool PlatFileReplace(const char16_t* path, std::span<const u8> content, bool isProgram);
// The whole content; empty when it can't be read.
std::vector<u8> PlatFileRead(const char16_t* path);
// Whether this machine can run it: a whole Linux program for its processor.
bool PlatFileIsProgram(std::span<const u8> content);
bool PlatFolderCreate(const char16_t* path);                // one level; PLAT_ERROR_EXISTS when it's there
bool PlatFolderRemove(const char16_t* path);                // an empty one, never a link
std::u16string PlatPathMakeAbsolute(const char16_t* path);  // need not exist; empty when it can't be used
[[nodiscard]] bool PlatFolderSetCurrent(const char16_t* path);
std::u16string PlatFolderGetTemp();
std::u16string PlatFileGetProgram();  // the file that runs

// The folder's entries whose name fits the pattern, sorted by name, without "." and "..". '*' stands for
// any characters and '?' for one; before a dot and at the end '?' may stand for none, and ".*" for a name
// without a dot.
struct PlatFoundFile {
    std::u16string name;
    PlatFileInfo info;
};
[[nodiscard]] bool PlatFileFind(const char16_t* folder, const char16_t* pattern, std::vector<PlatFoundFile>* found);
