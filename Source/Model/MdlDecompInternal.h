#pragma once
#include <cmath>
#include <string>

#include "Base/ByteReader.h"
#include "Base/Coord.h"
#include "Base/Riff.h"
#include "Model/MdlFile.h"

// The steps that turn a stored model into the form that is loaded. Each reads its part of a stored chunk and appends
// to the expanded one. False: the stored bytes are no good.

class CRiffChunk {  // while it is read; empty when the file has none
public:
    CRiffChunk(HRiff riff, u32 id) : data(RiffChunkLock(riff, id)), m_riff(riff), m_id(id) {}
    ~CRiffChunk() {
        if (!data.empty()) RiffChunkUnlock(m_riff, m_id);
    }
    CRiffChunk(const CRiffChunk&) = delete;
    CRiffChunk& operator=(const CRiffChunk&) = delete;

    const std::span<const u8> data;

private:
    const HRiff m_riff;
    const u32 m_id;
};

// All chunks of one model file. `out` and `collision` become its expanded streams.
bool MdlDecompChunks(u32 fileId, HRiff source, HRiff out, HRiff collision);

// ---- Codings of animation keys ----
bool ExpandUnsignedDeltaDeltaVLEToDword(CByteReader& reader, u32 count, TArray<u8>* out);  // times
bool ExpandSignedDeltaVLEToWord(CByteReader& reader, u16 previous, u16* value);
bool ExpandRotationKeys(CByteReader& reader, u32 count, TArray<u8>* out);  // times, then quaternions

// ---- Geometry ----
bool MdlDecompGeometry(std::span<const u8> stored, TArray<u8>* out, u32* classFlags);
// `hasGroups`: every vertex tells its group. The simpler index lists may be wrong by the thresholds; 0: there are none.
bool MdlDecompMesh(CByteReader& reader, TArray<u8>* out, bool hasGroups, const f32 (&thresholds)[2]);
inline bool MdlDecompIsPlace(const Coord3f& position) {  // rather than no number at all
    constexpr f32 LIMIT = 1e8f;
    return std::abs(position.x) < LIMIT && std::abs(position.y) < LIMIT && std::abs(position.z) < LIMIT;
}
bool MdlDecompCloth(CByteReader& reader, u32 count, TArray<u8>* out);

// Pairs of vertices that hold each other, and how far apart they are at rest.
struct MeshAdjacency;
void MdlDecompClothEdges(u32 vertexSize, const u8* vertices, std::span<const u16> indices, u32 lockCount,
                         const MeshAdjacency& adjacency, bool bends, TArray<u16>* pairs, TArray<f32>* restLengths);
// Whether every part of the mesh hangs from one of the first `lockCount` vertices, and each of those is in use.
bool MdlClothValidate(u32 vertexCount, std::span<const u16> indices, u32 lockCount);

// ---- Skeleton ----
struct MdlSkeletonResult {
    u32 linkFlags = 0;
    u32 extentsCount = 0;
    TArray<u8> extents;      // MdlFileExtents
    u32 joinedCount = 0;     // other models whose sequences this one uses
    TArray<u8> joinedNames;  // terminated UTF-16
};
// `source` and `fileId` are those of the whole model.
bool MdlDecompSkeleton(HRiff source, u32 fileId, std::span<const u8> stored, TArray<u8>* out,
                       MdlSkeletonResult* result);
// Adds the sequences of the models that this one lists, with their events; its own ones win.
void MdlBloatCombineSkeletons(HRiff source, u32 fileId, const MdlFileSkeleton& header, TArray<u8>* events,
                              TArray<MdlFileSequence>* sequences, MdlSkeletonResult* result);

// Records with a header that counts the elements behind it.
struct MdlRecordLayout {
    u32 headerBytes;
    u32 countOffset;
    u32 elementBytes;
};
constexpr MdlRecordLayout MDL_DEFORMERS = {16, 12, 4}, MDL_VIS_TRACKS = {12, 4, 4};
constexpr MdlRecordLayout MDL_WORD_TRACKS = {8, 4, 8}, MDL_BYTE_TRACKS = {8, 4, 5}, MDL_VECTOR_TRACKS = {8, 4, 20};
constexpr u32 MDL_EVENT_BYTES = 5;  // all times, then all values
std::span<const u8> MdlReadRecords(CByteReader& reader, u32 count, const MdlRecordLayout& layout);

std::u16string MdlGetDisplayName(u32 fileId);  // for messages
