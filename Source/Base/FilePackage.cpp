/*
 * Packs the streams of an archived file into one run of bytes, takes such a run apart and hashes
 * it into a version. FilePackageWriteFile locks the streams, gathers them as parts and has
 * FilePackageWrite lay them out. FilePackageRead returns parts that point into its input, so that
 * input must outlive them.
 */
#include "Base/FilePackage.h"

#include "Base/ByteReader.h"
#include "Base/Crypt.h"
#include "Base/ExeFile.h"

FileVersion FilePackageGetVersion(std::span<const u8> package) {
    FileVersion version;
    CptHash(CPT_SHA256, version.data(), package);
    return version;
}

void FilePackageWrite(TArray<u8>* package, std::span<const FilePackagePart> parts) {
    package->Truncate(0);
    CByteWriter writer(*package);
    writer.Write(static_cast<u32>(parts.size()));
    for (const FilePackagePart& part : parts)
        writer.Write(FilePackageStream{part.stream, static_cast<u32>(part.data.size())});
    for (const FilePackagePart& part : parts)
        writer.WriteBytes(part.data);
}

bool FilePackageRead(std::span<const u8> package, std::vector<FilePackagePart>* parts) {
    parts->clear();
    CByteReader reader(package);
    TArray<FilePackageStream> streams;
    reader.ReadArray(&streams, reader.Read<u32>());
    u32 next = 0;
    for (const FilePackageStream& stream : streams) {
        // Numbers must rise strictly: 0, 2 passes, while 2, 2 fails because next is already 3.
        // This rules out duplicates, and the upper bound makes the cast to u8 lossless.
        if (stream.stream < next || stream.stream >= FILE_STREAM_VERSION) return reader.Fail();
        next = stream.stream + 1;
        parts->push_back({static_cast<u8>(stream.stream), reader.Bytes(stream.bytes)});
    }
    // Refuses truncated input, trailing bytes and a count of 0. After a failure the list may hold
    // some parts.
    return reader.IsOk() && reader.IsAtEnd() && !parts->empty();
}

bool FilePackageWriteFile(TArray<u8>* package, CExeArchiveFile* archive, u32 fileId,
                          std::span<const FilePackageStream> streams) {
    TArray<FilePackageStream> all;
    if (streams.empty()) {
        for (u32 stream = 0; stream < FILE_STREAM_VERSION; ++stream)
            if (ExeArchiveFileExists(archive, fileId, static_cast<u8>(stream))) all.Add({stream, ~0u});
        // The span points into `all`, which is therefore declared outside this block.
        streams = all.Span();
    }
    std::vector<FilePackagePart> parts;
    std::vector<CExeStream*> opened;
    bool isWhole = !streams.empty();
    for (const FilePackageStream& stream : streams) {
        CExeStream* file = nullptr;
        const u8 number = static_cast<u8>(stream.stream);
        isWhole = isWhole && ExeArchiveStreamOpen(archive, fileId, number, FILE_OPEN_READ, &file);
        if (!isWhole) break;
        const std::span<const u8> data = ExeArchiveStreamLock(file);
        // A limit of 200 cuts a stream of 500 bytes to 200; ~0u leaves it whole. Cutting keeps the
        // start address, which the unlock below needs.
        parts.push_back({number, data.first(std::min<std::size_t>(data.size(), stream.bytes))});
        opened.push_back(file);
    }
    // The parts point into locked data, so they are packed before the unlocking.
    if (isWhole) FilePackageWrite(package, parts);
    // Runs after a failure too, for the streams opened until then; parts and opened grow in step.
    for (std::size_t i = 0; i < opened.size(); ++i) {
        ExeFileUnlock(parts[i].data.data());
        ExeArchiveStreamClose(&opened[i]);
    }
    return isWhole;
}
