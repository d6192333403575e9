#pragma once
#include "Base/ByteReader.h"

// The data of a layer is a stream of small chunks, each with a tag. Raw and bloated streams store the length of each;
// a stripped one leaves the lengths out, so a reader has to know them from the content.
//
//   CByteReader reader(data);
//   u32 length;
//   if (!MsChunkRead(MAP_STAGE_BLOAT, reader, 3, &length)) return false;

enum EMapStage : u32 {
    MAP_STAGE_RAW = 0,    // as the editor saves it
    MAP_STAGE_STRIP = 1,  // as it travels
    MAP_STAGE_BLOAT = 2,  // as it is loaded, with all that can be computed beforehand
    MAP_STAGES = 3,
};
constexpr u32 MS_CHUNK_END = 255;  // the tag that closes a stream

// False when the header doesn't fit, when the tag is another, or when the length runs past the end; a header that
// doesn't fit leaves the reader where it was, any other has been taken. Who looks for a chunk that may be missing reads
// from a copy of the reader. A stripped stream has no length to ask for.
bool MsChunkRead(EMapStage stage, CByteReader& reader, u32 tag, u32* length = nullptr);
bool MsChunkReadAny(EMapStage stage, CByteReader& reader, u32* tag, u32* length = nullptr);
bool MsChunkSkip(EMapStage stage, CByteReader& reader);  // with its content; not in stripped streams

// A length that isn't known yet is 0 here, and set by MsChunkEnd from what has been appended since.
void MsChunkWrite(EMapStage stage, u32 tag, u32 length, u32* lengthPosition, TArray<u8>* out);
void MsChunkEnd(EMapStage stage, u32 lengthPosition, TArray<u8>* out);

// What is appended while it lives becomes a chunk of a bloated stream.
class CMsChunk {
public:
    CMsChunk(u32 tag, TArray<u8>* out) : m_out(out) {
        MsChunkWrite(MAP_STAGE_BLOAT, tag, 0, &m_length, out);
        m_start = out->Count();
    }
    ~CMsChunk() { MsChunkEnd(MAP_STAGE_BLOAT, m_length, m_out); }
    CMsChunk(const CMsChunk&) = delete;
    CMsChunk& operator=(const CMsChunk&) = delete;
    std::span<const u8> Content() const { return m_out->Span().subspan(m_start); }

private:
    TArray<u8>* m_out;
    u32 m_length, m_start;
};
