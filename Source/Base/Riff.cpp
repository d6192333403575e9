/*
 * Reads and builds images made of a signature, a type byte and a row of chunks, each with its id,
 * its size and its bytes. RiffOpen() indexes an image into a table by id without copying single
 * chunks; RiffChunkLock() hands out views of them. A new image takes its chunks through
 * RiffChunkLockWrite() and RiffChunkUnlockWrite(), and RiffSerialize() writes them out. The lock
 * counts catch reading and writing a chunk at the same time.
 */
#include "Base/Riff.h"

#include "Base/Hash.h"
#include "Base/Log.h"

namespace {

// Four bytes of signature and one of type.
constexpr u32 HEADER_BYTES = 5;
constexpr u32 CHUNK_HEADER_BYTES = 8;
constexpr u32 KEY = 0;

struct RiffChunk : THashKeyVal<u32> {  // by id
    explicit RiffChunk(u32 id) : THashKeyVal(id) {}
    THashLink m_hashLink;
    std::span<const u8> data;  // in the image or in the write buffer
    TArray<u8> writeBuffer;
    u32 readLock = 0;
    bool isWriteLocked = false;
};

class CRiff : public CRefObject {
public:
    CRiff(u32 type, u32 flags) : m_type(type), m_flags(flags) {}
    ~CRiff() override {
        while (RiffChunk* chunk = m_chunks.Head())
            delete chunk;
    }

    RiffChunk* FindOrAdd(u32 id) {
        RiffChunk* chunk = m_chunks.Find(id);
        if (!chunk) m_chunks.Add(chunk = new RiffChunk(id));
        return chunk;
    }
    // The chunks become views into the image, which therefore has to outlive them. When an id
    // comes twice, the later data wins, but an empty chunk doesn't replace an earlier one.
    void Index(std::span<const u8> image) {
        CByteReader reader(image);
        reader.Skip(HEADER_BYTES);
        for (;;) {
            const u32 id = reader.Read<u32>();
            const std::span<const u8> data = reader.Bytes(reader.Read<u32>());
            // This is also the regular way out: behind the last chunk, reading the next id fails.
            if (!reader.IsOk()) return;  // a chunk that was cut short, and what follows it, doesn't count
            if (data.empty())
                LogMsg(LOG_PERF, "Riff: Discarding zero byte chunk %u", id);
            else
                FindOrAdd(id)->data = data;
        }
    }

    u32 m_type;
    u32 m_flags;
    TArray<u8> m_image;  // our own copy, if any
    THash<RiffChunk, THashKeyVal<u32>> m_chunks{&RiffChunk::m_hashLink};
};

CRiff* Get(HRiff handle) {
    CRiff* riff = HandleGet<CRiff>(handle, KEY);
    ASSERT(riff);
    return riff;
}

HRiff CreateHandle(CRiff* riff) {
    return HandleCreate<HRiff>(riff, "HRiff", KEY);
}

}  // namespace

u32 RiffGetType(std::span<const u8> data) {
    CByteReader reader(data);
    const bool isRiff = reader.Read<u32>() == RIFF_SIGNATURE;
    const u8 type = reader.Read<u8>();
    return isRiff && type < RIFF_TYPES ? type : u32{RIFF_TYPE_INVALID};
}

// Asserts a valid header; RiffGetType() tests one without asserting.
HRiff RiffOpen(u32 flags, std::span<const u8> data) {
    CByteReader hdr(data);
    ASSERT(hdr.Read<u32>() == RIFF_SIGNATURE);
    const u8 type = hdr.Read<u8>();
    ASSERT(hdr.IsOk() && type < RIFF_TYPES);
    CRiff* riff = new CRiff(type, flags);
    // With RIFF_OPEN_IN_PLACE the caller's memory has to stay as long as the handle is used.
    // Otherwise data is turned to our copy before Index() takes its views.
    if (!(flags & RIFF_OPEN_IN_PLACE)) {
        riff->m_image.Assign(data);
        data = riff->m_image.Span();
    }
    riff->Index(data);
    return CreateHandle(riff);
}

HRiff RiffCreate(u32 type) {
    ASSERT(type != RIFF_TYPE_INVALID && type < RIFF_TYPES);
    return CreateHandle(new CRiff(type, RIFF_CREATE_WRITE));
}

std::span<const u8> RiffChunkLock(HRiff handle, u32 chunkId) {
    RiffChunk* chunk = Get(handle)->m_chunks.Find(chunkId);
    if (!chunk) return {};
    ASSERT(!chunk->isWriteLocked);
    // An empty answer takes no lock and must not be unlocked: RiffChunkUnlock() would assert.
    if (!chunk->data.empty()) ++chunk->readLock;
    return chunk->data;
}

void RiffChunkUnlock(HRiff handle, u32 chunkId) {
    RiffChunk* chunk = Get(handle)->m_chunks.Find(chunkId);
    ASSERT(chunk);
    ASSERT(chunk->readLock);
    ASSERT(!chunk->isWriteLocked);
    --chunk->readLock;
}

TArray<u8>& RiffChunkLockWrite(HRiff handle, u32 chunkId) {
    CRiff* riff = Get(handle);
    ASSERT(riff->m_flags & (RIFF_CREATE_WRITE | RIFF_CREATE_APPEND));
    ASSERT(!(riff->m_flags & RIFF_CREATE_APPEND) || !riff->m_chunks.Find(chunkId));
    RiffChunk* chunk = riff->FindOrAdd(chunkId);
    ASSERT(!chunk->isWriteLocked);
    ASSERT(!chunk->readLock);
    chunk->isWriteLocked = true;
    // Dropped before the buffer is truncated, since it may be a view of it. Until the unlock, the
    // chunk is empty to readers and left out by RiffSerialize().
    chunk->data = {};
    chunk->writeBuffer.Truncate(0);
    return chunk->writeBuffer;
}

void RiffChunkUnlockWrite(HRiff handle, u32 chunkId) {
    RiffChunk* chunk = Get(handle)->m_chunks.Find(chunkId);
    ASSERT(chunk);
    ASSERT(chunk->isWriteLocked);
    chunk->isWriteLocked = false;
    // Taken only now, because the buffer may have moved while the caller filled it.
    chunk->data = chunk->writeBuffer.Span();
}

void RiffSerialize(HRiff handle, TArray<u8>* out) {
    const CRiff* riff = Get(handle);
    std::size_t bytes = HEADER_BYTES;
    const auto forEachChunk = [&](const auto& visit) {
        for (RiffChunk* chunk = riff->m_chunks.Head(); chunk; chunk = riff->m_chunks.Next(chunk))
            if (!chunk->data.empty()) visit(*chunk);
    };
    // Measures with the same filter that the writing pass uses, so that both agree. Chunks of 3
    // and 10 bytes make 5 + 11 + 18 = 34.
    forEachChunk([&](const RiffChunk& chunk) { bytes += CHUNK_HEADER_BYTES + chunk.data.size(); });
    ASSERT(bytes < MAX_ALLOC - out->Count());
    out->Reserve(out->Count() + static_cast<u32>(bytes), out->Count());

    CByteWriter writer(*out);
    writer.Write(RIFF_SIGNATURE);
    writer.Write(static_cast<u8>(riff->m_type));
    forEachChunk([&](const RiffChunk& chunk) {
        writer.Write(chunk.m_value);
        writer.Write(static_cast<u32>(chunk.data.size()));
        writer.WriteBytes(chunk.data);
    });
}

// Gives a pointer into the reader's data, without a copy, so it lives as long as that data.
// Without a terminator the answer is null and the reader stays where it was.
const char* RiffParseStrA(CByteReader& reader) {
    const std::span<const u8> rest = reader.Rest();
    const auto end = std::find(rest.begin(), rest.end(), 0);
    if (end == rest.end()) return nullptr;
    reader.Skip(static_cast<std::size_t>(end - rest.begin()) + 1);
    return reinterpret_cast<const char*>(rest.data());
}

bool RiffParseStrW(CByteReader& reader, std::u16string* out) {
    const std::span<const u8> rest = reader.Rest();
    // Goes by whole characters, so that two zero bytes from different ones don't end the text: 41
    // 00 00 01 00 00 is two characters and the terminator. Without a terminator, out is left as it
    // was.
    for (std::size_t at = 0; at + 2 <= rest.size(); at += 2) {
        if (rest[at] || rest[at + 1]) continue;
        out->resize(at / 2);
        reader.ReadTo(out->data(), at);
        return reader.Skip(2);
    }
    return false;
}
