#pragma once
#include <array>
#include <vector>

#include "Base/Array.h"

// A file of an archive with all its streams as one run of bytes: so it travels, and its digest names this version of
// it. Little-endian: u32 count; for each stream u32 number, u32 bytes; then their contents.

class CExeArchiveFile;

// A stream of its own, which tells what version a downloaded file is. It belongs to no package.
constexpr u8 FILE_STREAM_VERSION = 255;

struct FilePackageStream {
    u32 stream;
    u32 bytes;
};
struct FilePackagePart {
    u8 stream;
    std::span<const u8> data;
};

using FileVersion = std::array<u8, 32>;  // all 0: none
FileVersion FilePackageGetVersion(std::span<const u8> package);

void FilePackageWrite(TArray<u8>* package, std::span<const FilePackagePart> parts);
// False unless the bytes are exactly a package. The parts lie in them.
[[nodiscard]] bool FilePackageRead(std::span<const u8> package, std::vector<FilePackagePart>* parts);

// Of the streams as the archive holds them; a damaged one is empty. With a list only those, and of each no more than
// its bytes. False when the archive lacks any.
[[nodiscard]] bool FilePackageWriteFile(TArray<u8>* package, CExeArchiveFile* archive, u32 fileId,
                                        std::span<const FilePackageStream> streams = {});
