/*
 * Expands a stored model chunk by chunk into two RIFFs, one for the model and one for collision,
 * and writes them as streams of the archive file. MdlBloat calls MdlExpand, which opens the stored
 * bytes in place and has MdlDecompChunks turn each stored chunk into its expanded one. The
 * geometry and the skeleton leave flags and joined names behind, from which later chunks are
 * written, so those two must go first. The pictures for the interface are copied unchanged from
 * their chunks into streams of their own.
 */
#include "Model/MdlDecomp.h"

#include "Base/File.h"
#include "Base/Lock.h"
#include "Base/Log.h"
#include "Model/MdlDecompInternal.h"

namespace {

enum EStoredChunk : u32 {
    STORED_GEOMETRY = 3000,
    STORED_SKELETON = 3001,
    STORED_PATH_POINTS = 3002,
    STORED_TEXTURE_PATHS = 3003,
    STORED_SOUND_PATHS = 3004,
    STORED_UNREAD = 3006,
    STORED_PLANES = 3007,
    STORED_AMAT_PATHS = 3008,
    STORED_SPAWN_FILES = 3009,
    STORED_UI_IMPOSTOR = 4003,
    STORED_UI_IMPOSTOR_MASK = 4010,
};
constexpr u32 EXPANDED_UNREAD = 4009;

// ---- Chunks ----
// Each of these appends to an empty chunk.

bool CopyNames(CByteReader stored, TArray<u8>* out) {
    // An empty chunk is no failure; the expanded one then stays empty, too.
    if (stored.IsAtEnd()) return true;
    if (stored.Read<u32>() != 1) return false;
    // The version word is checked and dropped: of 20 stored bytes the expanded chunk gets the last
    // 16.
    out->Append(stored.Rest());
    return true;
}

// Checks the version as CopyNames does but keeps that word, since `all` is taken before the read
// moves on.
bool CopyVersion1(CByteReader stored, TArray<u8>* out) {
    const std::span<const u8> all = stored.Rest();
    if (stored.IsAtEnd()) return true;
    if (stored.Read<u32>() != 1) return false;
    out->Append(all);
    return true;
}

bool CopyPathPoints(CByteReader stored, TArray<u8>* out) {
    constexpr u32 VERSION = 2, RECORD_BYTES = 16;
    // What is too short for a version and a count passes as empty, not as damaged.
    if (stored.Left() < 8) return true;
    const std::span<const u8> all = stored.Rest();
    if (stored.Read<u32>() != VERSION) return false;
    const u32 count = stored.Read<u32>();
    // The count is widened before the multiplication, so that with a 64-bit size_t a huge one
    // can't wrap to a small size and pass.
    if (!stored.Skip(std::size_t{count} * RECORD_BYTES)) return false;
    // Bytes behind the last record are left out: with 3 records, 8 + 3 * 16 = 56 bytes are copied.
    out->Append(all.first(stored.Position()));
    return true;
}

bool CopyPlanes(CByteReader stored, TArray<u8>* out) {
    constexpr MdlRecordLayout GROUPS = {8, 4, 16};
    if (stored.Left() <= 4) return true;
    const std::span<const u8> all = stored.Rest();
    if (stored.Read<u32>() != 1) return false;
    const u32 count = stored.Read<u32>();
    // The records are read only to bring the reader to their end, whose position tells how much to
    // copy. A count of zero fails here, while CopyPathPoints accepts it.
    MdlReadRecords(stored, count, GROUPS);
    if (!count || !stored.IsOk()) return false;
    out->Append(all.first(stored.Position()));
    return true;
}

void MdlDecompReportFailure(u32 fileId, u32 chunkId, std::span<const u8> stored, u32 flags) {
    LogMsg(LOG_ERROR, "Model Decomp failed on '%S' chunk %u size %u flags %x", MdlGetDisplayName(fileId).c_str(),
           chunkId, static_cast<u32>(stored.size()), flags);
    u32 checksum = 0xA20B56F5;
    // The sum runs modulo 2^32 and goes nowhere but into the log. A first byte of 1 gives
    // (0xA20B56F5 ^ 1 ^ 4) * 2, which is 0x4416ADE0 once the top bit has dropped out.
    for (const u32 byte : stored)
        checksum = (checksum ^ byte ^ byte * 4) * 2;
    LogMsg(LOG_ERROR, "checksum %x", checksum);
}

void WriteStream(u32 fileId, u8 stream, std::span<const u8> data) {
    if (const HFile file = FileOpenArchiveId({}, fileId, stream, FILE_OPEN_WRITE)) {
        FileWrite(file, data);
        HandleClose(file);
    }
}

// The mask is optional, and one without a picture is ignored.
bool MdlDecompUnpackUiImpostorChunks(u32 fileId, HRiff source) {
    const CRiffChunk picture(source, STORED_UI_IMPOSTOR), mask(source, STORED_UI_IMPOSTOR_MASK);
    if (picture.data.empty()) return false;
    WriteStream(fileId, MODEL_STREAM_UI_IMPOSTOR, picture.data);
    if (!mask.data.empty()) WriteStream(fileId, MODEL_STREAM_UI_IMPOSTOR_MASK, mask.data);
    return true;
}

CCritSect s_lock;  // the reduction of meshes serves one thread at a time

}  // namespace

bool MdlDecompChunks(u32 fileId, HRiff source, HRiff out, HRiff collision) {
    bool isGood = true;
    // `flags` is a reference because `expand` may set the variable behind it while it runs; a copy
    // would report the value from before the call.
    const auto expandChunk = [&](u32 storedId, HRiff to, u32 id, const u32& flags, const auto& expand) {
        const CRiffChunk stored(source, storedId);
        TArray<u8>& chunk = RiffChunkLockWrite(to, id);
        if (!expand(stored.data, &chunk)) {
            MdlDecompReportFailure(fileId, storedId, stored.data, flags);  // the flags that `expand` has found
            // What was appended before the fault is thrown away, so that a damaged chunk ends up
            // empty and not half filled. The remaining chunks are still expanded.
            chunk.Truncate(0);
            isGood = false;
        }
        RiffChunkUnlockWrite(to, id);
    };
    const auto copyChunk = [&](u32 storedId, HRiff to, u32 id, bool (*copy)(CByteReader, TArray<u8>*)) {
        expandChunk(storedId, to, id, 0,
                    [copy](std::span<const u8> stored, TArray<u8>* chunk) { return copy(CByteReader(stored), chunk); });
    };
    const auto writeChunk = [](HRiff to, u32 id, std::initializer_list<u32> words, std::span<const u8> bytes) {
        CByteWriter writer(RiffChunkLockWrite(to, id));
        for (const u32 word : words)
            writer.Write(word);
        writer.WriteBytes(bytes);
        RiffChunkUnlockWrite(to, id);
    };

    u32 classFlags = 0;
    expandChunk(STORED_GEOMETRY, out, MODEL_CHUNK_GEOMETRY, classFlags,
                [&](auto stored, auto* chunk) { return MdlDecompGeometry(stored, chunk, &classFlags); });
    copyChunk(STORED_TEXTURE_PATHS, out, MODEL_CHUNK_TEXTURE_PATHS, CopyNames);
    copyChunk(STORED_SOUND_PATHS, out, MODEL_CHUNK_SOUND_PATHS, CopyNames);
    copyChunk(STORED_AMAT_PATHS, out, MODEL_CHUNK_AMAT_PATHS, CopyNames);
    copyChunk(STORED_SPAWN_FILES, out, MODEL_CHUNK_SPAWN_FILES, CopyNames);
    copyChunk(STORED_UNREAD, out, EXPANDED_UNREAD, CopyVersion1);
    MdlSkeletonResult skeleton;
    expandChunk(STORED_SKELETON, out, MODEL_CHUNK_SKELETON, skeleton.linkFlags,
                [&](auto stored, auto* chunk) { return MdlDecompSkeleton(source, fileId, stored, chunk, &skeleton); });
    // Without joined files the chunk isn't made at all.
    if (skeleton.joinedCount)
        writeChunk(out, MODEL_CHUNK_SEQUENCE_FILES, {skeleton.joinedCount}, skeleton.joinedNames.Span());

    // This needs the flags of both the geometry and the skeleton, so it can't move above either.
    // The chunk is three words, 12 bytes.
    writeChunk(collision, MODEL_CHUNK_INFO, {1, classFlags, skeleton.linkFlags}, {});
    copyChunk(STORED_PATH_POINTS, collision, MODEL_CHUNK_PATH_POINTS, CopyPathPoints);
    if (skeleton.extentsCount)
        writeChunk(collision, MODEL_CHUNK_PATH_EXTENTS, {1, skeleton.extentsCount}, skeleton.extents.Span());
    copyChunk(STORED_PLANES, collision, MODEL_CHUNK_PLANES, CopyPlanes);
    return isGood;
}

bool MdlExpand(u32 fileId, std::span<const u8> data, TArray<u8>* model, TArray<u8>* collision) {
    const u32 type = RiffGetType(data);
    // Both arrays stay untouched here, from which MdlBloat sees that there is nothing to write.
    if (type != RIFF_TYPE_MODEL && type != RIFF_TYPE_PORTRAIT_MODEL) return true;
    CAutoLock lock(s_lock);
    // The RIFF reads straight from `data`, which therefore has to stay in memory until the handle
    // is closed.
    const HRiff source = RiffOpen(RIFF_OPEN_IN_PLACE, data);
    // The collision RIFF has the plain model type even when the source is a portrait.
    const HRiff modelRiff = RiffCreate(type), collisionRiff = RiffCreate(RIFF_TYPE_MODEL);
    const bool isGood = MdlDecompChunks(fileId, source, modelRiff, collisionRiff);
    // Both are serialized after a failure as well, with the damaged chunks empty.
    RiffSerialize(modelRiff, model);
    RiffSerialize(collisionRiff, collision);
    for (const HRiff riff : {collisionRiff, modelRiff, source})
        HandleClose(riff);
    return isGood;
}

bool MdlBloat(u32 fileId, std::span<const u8> data) {
    TArray<u8> model, collision;
    const bool isGood = MdlExpand(fileId, data, &model, &collision);
    if (model.IsEmpty()) return true;
    WriteStream(fileId, MODEL_STREAM_EXPANDED, model.Span());
    WriteStream(fileId, MODEL_STREAM_COLLISION, collision.Span());
    // MdlExpand has closed its own handle by now, so the source is opened again. A portrait
    // without a picture doesn't change the result.
    if (RiffGetType(data) == RIFF_TYPE_PORTRAIT_MODEL) {
        const HRiff source = RiffOpen(RIFF_OPEN_IN_PLACE, data);
        MdlDecompUnpackUiImpostorChunks(fileId, source);
        HandleClose(source);
    }
    return isGood;
}

bool IMdlDecompUnpackUiImpostor(u32 fileId) {
    const HFile file = FileOpenArchiveId({}, fileId, MODEL_STREAM_STORED, FILE_OPEN_READ);
    if (!file) return false;
    bool isUnpacked = false;
    const std::span<const u8> data = FileLock(file);
    if (data.empty()) {
        LogMsg(LOG_ERROR, "IMdlDecompUnpackUiImpostor: unable to lock file %x", fileId);
    } else {
        if (RiffGetType(data) != RIFF_TYPE_INVALID) {
            const HRiff source = RiffOpen(RIFF_OPEN_IN_PLACE, data);
            isUnpacked = MdlDecompUnpackUiImpostorChunks(fileId, source);
            // The RIFF lies in the locked bytes, so it is closed before they are unlocked.
            HandleClose(source);
        }
        FileUnlock(file, data.data());
    }
    HandleClose(file);
    return isUnpacked;
}
