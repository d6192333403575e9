#include "Base/ByteReader.h"
#include "Base/Compress.h"
#include "Base/ExeFile.h"
#include "Net/FileCli/FileCliInternal.h"

// A file that was downloaded has a stream more than the server sent: its version, and the sizes of the streams as they
// came, because processing may have made them longer. Files without it are what they contain.

namespace {

struct Own {
    CExeArchiveFile* archive = nullptr;
    FileVersion version = {};
    TArray<FilePackageStream> streams;  // none: all of them, as they are
};

Own FindOwn(u32 fileId) {
    const FcState& state = FcGet();
    Own own;
    if (ExeArchiveFileExists(state.archive, fileId, 0))
        own.archive = state.archive;
    else if (state.snapshot && ExeArchiveFileExists(state.snapshot, fileId, 0))
        own.archive = state.snapshot;
    CExeStream* stream = nullptr;
    if (!own.archive || !ExeArchiveStreamOpen(own.archive, fileId, FILE_STREAM_VERSION, FILE_OPEN_READ, &stream))
        return own;
    const std::span<const u8> content = ExeArchiveStreamLock(stream);
    CByteReader reader(content);
    own.version = reader.Read<FileVersion>();
    reader.ReadArray(&own.streams, reader.Left() / sizeof(FilePackageStream));
    ExeFileUnlock(content.data());
    ExeArchiveStreamClose(&stream);
    for (const FilePackageStream& part : own.streams)
        if (!ExeArchiveFileExists(own.archive, fileId, static_cast<u8>(part.stream))) own.version = {};
    return own;
}

bool ReadOwn(u32 fileId, TArray<u8>* package) {
    const Own own = FindOwn(fileId);
    return own.archive && FilePackageWriteFile(package, own.archive, fileId, own.streams.Span());
}

void WriteStream(u32 fileId, u8 number, std::span<const u8> data) {
    CExeStream* stream = nullptr;
    ExeArchiveStreamWrite(FcGet().archive, fileId, number, data, 0, &stream);
    ExeArchiveStreamClose(&stream);
}

bool Unpack(const FcFile* file, TArray<u8>* package) {
    const FileHeader& header = file->m_header;
    TArray<u8> old;
    if (header.kind == FILE_DIFFERENCE && !ReadOwn(file->m_value, &old)) return false;
    package->SetCount(header.bytes);
    return CmpDecompress(package->Span(), file->m_data.Span(), old.Span()) &&
           FilePackageGetVersion(package->Span()) == std::to_array(header.version);
}

}  // namespace

bool FcArchiveHas(u32 fileId) {
    const FcState& state = FcGet();
    return ExeArchiveFileExists(state.archive, fileId, 0) ||
           (state.snapshot && ExeArchiveFileExists(state.snapshot, fileId, 0));
}

FileVersion FcArchiveGetVersion(u32 fileId) {
    const Own own = FindOwn(fileId);
    if (!own.archive || own.version != FileVersion{}) return own.version;
    TArray<u8> package;
    if (!FilePackageWriteFile(&package, own.archive, fileId)) return {};
    return FilePackageGetVersion(package.Span());
}

EFcResult FcArchiveStore(FcFile* file, bool isClient) {
    TArray<u8> package;
    std::vector<FilePackagePart> parts;
    if (!Unpack(file, &package) || !FilePackageRead(package.Span(), &parts)) return FC_RESULT_DAMAGED;

    // Everything is written under an id of its own, so that nobody sees half a file and those that share the old
    // content keep it.
    const u32 incoming = file->m_value | FILE_ID_RESERVED_BIT;
    CExeArchiveFile* const archive = FcGet().archive;
    ExeArchiveFileDelete(archive, incoming);  // of a program that died meanwhile

    TArray<FilePackageStream> version;
    TArray<u8> replacement;
    // Whoever sends further streams has done the processing.
    const bool isRaw = parts.size() == 1 && !parts[0].stream;
    if (isRaw && g_fcHooks.process) {
        if (!isClient && g_fcHooks.isForClient(parts[0].data)) return FC_RESULT_FOR_CLIENT;
        if (!g_fcHooks.process(incoming, parts[0].data, &replacement)) {
            ExeArchiveFileDelete(archive, incoming);
            return FC_RESULT_USELESS;
        }
    }
    for (const FilePackagePart& part : parts) {
        version.Add({part.stream, static_cast<u32>(part.data.size())});
        WriteStream(incoming, part.stream, replacement.IsEmpty() ? part.data : replacement.Span());
    }
    TArray<u8> stamp;
    CByteWriter writer(stamp);
    writer.Write(std::to_array(file->m_header.version));
    writer.WriteArray<FilePackageStream>(version.Span());
    WriteStream(incoming, FILE_STREAM_VERSION, stamp.Span());
    const bool isStored = ExeArchiveFileLink(archive, file->m_value, incoming);
    ExeArchiveFileDelete(archive, incoming);
    return isStored ? FC_RESULT_STORED : FC_RESULT_USELESS;
}
