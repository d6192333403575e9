/*
 * Reads and writes the headers of chunks, a tag byte that is followed by a length except in
 * stripped streams.
 */
#include "Map/MsChunk.h"

namespace {

constexpr u32 HEADER_BYTES = 5;

}  // namespace

bool MsChunkReadAny(EMapStage stage, CByteReader& reader, u32* tag, u32* length) {
    if (stage == MAP_STAGE_STRIP) {
        if (reader.Left() < 1) return false;
        *tag = reader.Read<u8>();
        return true;
    }
    if (reader.Left() < HEADER_BYTES) return false;
    *tag = reader.Read<u8>();
    const u32 bytes = reader.Read<u32>();
    if (length) *length = bytes;
    // The header has been taken by now, so only the content is compared with what is left.
    return bytes <= reader.Left();
}

bool MsChunkRead(EMapStage stage, CByteReader& reader, u32 tag, u32* length) {
    ASSERT(tag < 256);
    ASSERT(stage != MAP_STAGE_STRIP || !length);
    u32 found = 0;
    // The length is stored even when the tag turns out to be another.
    return MsChunkReadAny(stage, reader, &found, length) && found == tag;
}

bool MsChunkSkip(EMapStage stage, CByteReader& reader) {
    ASSERT(stage != MAP_STAGE_STRIP);
    u32 tag = 0, length = 0;
    return MsChunkReadAny(stage, reader, &tag, &length) && reader.Skip(length);
}

void MsChunkWrite(EMapStage stage, u32 tag, u32 length, u32* lengthPosition, TArray<u8>* out) {
    ASSERT(tag < 256);
    CByteWriter writer(*out);
    writer.Write<u8>(static_cast<u8>(tag));
    if (stage == MAP_STAGE_STRIP) return;
    if (lengthPosition) *lengthPosition = writer.Position();
    writer.Write<u32>(length);
}

void MsChunkEnd(EMapStage stage, u32 lengthPosition, TArray<u8>* out) {
    ASSERT(stage != MAP_STAGE_STRIP);
    CByteWriter writer(*out);
    // The length field itself doesn't count: with the field at 9 and the end at 33, the content
    // has 33 - 9 - 4 = 20 bytes.
    writer.Overwrite<u32>(lengthPosition, writer.Position() - lengthPosition - 4);
}
