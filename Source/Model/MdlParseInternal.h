#pragma once
#include <span>
#include <vector>

#include "Base/ByteReader.h"
#include "Base/Riff.h"
#include "Model/MdlData.h"

// The readers of the two large chunks. Each fills an empty object whose lists of names are there already, and answers
// why the chunk is no good. What it then holds is for the caller to reset.

enum EModelError : u32 {
    MODEL_OK = 0,
    MODEL_ERROR_SEQUENCE_FILE = 2,
    MODEL_ERROR_HEADER = 3,
    MODEL_ERROR_LENGTH = 4,
    MODEL_ERROR_VERSION = 6,
    MODEL_ERROR_SEQUENCES = 8,
    MODEL_ERROR_ACTION_POINTS = 9,
    MODEL_ERROR_MATERIALS = 11,
    MODEL_ERROR_GEO_ANIMS = 12,
    MODEL_ERROR_UV_ANIMS = 13,
    MODEL_ERROR_MESHES = 14,
    MODEL_ERROR_CLOUDS = 15,
    MODEL_ERROR_FLOAT_TRACKS = 15,
    MODEL_ERROR_CLOTHS = 16,
    MODEL_ERROR_VIS_TRACKS = 17,
    MODEL_ERROR_COLOR_TRACKS = 18,
    MODEL_ERROR_EXTENTS = 19,
    MODEL_ERROR_LIGHTS = 20,
    MODEL_ERROR_EVENTS = 23,
    MODEL_ERROR_SOUNDS = 25,
    MODEL_ERROR_LIGHTNINGS = 27,
    MODEL_ERROR_VIS_OBJECTS = 28,
    MODEL_ERROR_STREAKS = 29,
    MODEL_ERROR_CONST_FLOATS = 30,
    MODEL_ERROR_CONST_BYTES = 31,
    MODEL_ERROR_CONST_VECTORS = 32,
    MODEL_ERROR_DEFORMERS = 33,
    MODEL_ERROR_SPAWNS = 34,
};

u32 ModelGeometryParse(CModelGeometry* geometry, std::span<const u8> chunk);
u32 ModelSkeletonParse(CModelSkeleton* skeleton, MdlSkeletonData* data, std::span<const u8> chunk);

// All that an open model file holds of either, into an empty object. What is no good is logged and leaves it empty.
u32 ModelSkeletonLoad(HRiff riff, CModelSkeleton* skeleton);  // EModelError
void ModelGeometryLoad(HRiff riff, CModelGeometry* geometry);

// As many elements as a count of the file says; a count that can't be true allocates nothing.
template <class T>
bool MdlReadVector(CByteReader& reader, std::vector<T>* out, std::size_t count) {
    out->clear();
    if (count > reader.Left() / sizeof(T)) return reader.Fail();
    out->resize(count);
    return reader.ReadTo(out->data(), count * sizeof(T));
}
