/*
 * Derives the size and layout of a vertex from the bits of its format, and uses them to convert
 * vertices between formats and to measure them against planes. Components lie in the order of
 * their bits with the texture sets behind them, so the size function also yields offsets. A
 * conversion reads what the source has, puts defaults in place of the rest, applies the matrix of
 * the vertex's group and writes what the destination asks for.
 */
#include "Graphics/GrFvf.h"

#include <algorithm>
#include <cstring>

#include "Base/Math.h"
#include "Graphics/GrInternal.h"
#include "Graphics/GrTransform.h"

namespace {

// Entry n is the size of the component at bit n, so the table has to follow the order of the bits.
constexpr u32 FLAG_ELEMENT_BYTES[] = {12, 4, 12, 4, 12, 12, 12};
constexpr u32 TEXCOORD_BYTES = 8;

u32 OffsetOf(u32 fvf, u32 component) {
    // For a component of a single bit, component - 1 masks the bits below it: 0x4 gives 0x3, and
    // with both of those present the offset is 12 + 4 = 16.
    return GrFvfGetStride(fvf & (component - 1));
}

template <class T>
T Load(const u8* vertex, u32 offset) {
    T value;
    // Copied as bytes, because a vertex in a byte block need not be aligned for T.
    std::memcpy(&value, vertex + offset, sizeof value);
    return value;
}
template <class T>
void Store(u8* vertex, u32 offset, const T& value) {
    std::memcpy(vertex + offset, &value, sizeof value);
}

u32 PackUnitVector(const Coord3f& v) {
    // Maps -1..1 to 0..255 and cuts off the fraction: 0 gives 127.5, is stored as 127 and unpacks
    // to about -0.004.
    const auto pack = [](f32 c) { return static_cast<u32>((std::clamp(c, -1.0f, 1.0f) * 0.5f + 0.5f) * 255); };
    return pack(v.x) << 16 | pack(v.y) << 8 | pack(v.z);
}
Coord3f UnpackUnitVector(u32 word) {
    const auto unpack = [](u32 byte) { return (byte & 0xFF) / 255.0f * 2 - 1; };
    return {unpack(word >> 16), unpack(word >> 8), unpack(word)};
}

// The directions of a vertex format: each stands by itself or packed in the tangent frame.
struct Direction {
    u32 component;
    u32 place;  // in the tangent frame
    Coord3f missing;
};
constexpr Direction DIRECTIONS[] = {
    {GR_FVF_NORMAL, 0, {0, 0, -1}},
    {GR_FVF_TANGENT, 4, {1, 0, 0}},
    {GR_FVF_BITANGENT, 8, {0, -1, 0}},
};

}  // namespace

u32 GrFvfGetStride(u32 fvf) {
    u32 bytes = std::popcount(fvf & GR_FVF_TEXCOORD_MASK) * TEXCOORD_BYTES;
    for (u32 bit = 0; bit < arrsize(FLAG_ELEMENT_BYTES); ++bit)
        if (fvf & 1u << bit) bytes += FLAG_ELEMENT_BYTES[bit];
    return bytes;
}

void GrFvfConvert(void* dest, u32 destFvf, const void* source, u32 sourceFvf, u32 count, const GrMatrix* transform) {
    // A transform uses up the group of a vertex, so the result may not carry group words as well.
    ASSERT(!transform || !(destFvf & GR_FVF_GROUP));
    const u32 destStride = GrFvfGetStride(destFvf), sourceStride = GrFvfGetStride(sourceFvf);
    if (destFvf == sourceFvf && !transform) {
        std::memcpy(dest, source, std::size_t{count} * destStride);
        return;
    }
    u8* d = static_cast<u8*>(dest);
    const u8* s = static_cast<const u8*>(source);
    const u32 sourceGroup = OffsetOf(sourceFvf, GR_FVF_GROUP), destGroup = OffsetOf(destFvf, GR_FVF_GROUP);
    const u32 sourceDiffuse = OffsetOf(sourceFvf, GR_FVF_DIFFUSE), destDiffuse = OffsetOf(destFvf, GR_FVF_DIFFUSE);
    const u32 sourceFrame = OffsetOf(sourceFvf, GR_FVF_TANGENT_FRAME);
    const u32 destFrame = OffsetOf(destFvf, GR_FVF_TANGENT_FRAME);
    const u32 sourceCoords = GrFvfGetStride(sourceFvf & ~GR_FVF_TEXCOORD_MASK);
    const u32 destCoords = GrFvfGetStride(destFvf & ~GR_FVF_TEXCOORD_MASK);
    const u32 sourceSets = std::popcount(sourceFvf & GR_FVF_TEXCOORD_MASK);
    const u32 destSets = std::popcount(destFvf & GR_FVF_TEXCOORD_MASK);

    for (; count; --count, d += destStride, s += sourceStride) {
        const u32 group = sourceFvf & GR_FVF_GROUP ? Load<u32>(s, sourceGroup) : 0;
        const GrMatrix* matrix = transform ? transform + group : nullptr;
        if (destFvf & GR_FVF_POSITION) {
            Coord3f position;
            if (sourceFvf & GR_FVF_POSITION) position = Load<Coord3f>(s, 0);
            Store(d, 0, matrix ? GrMatrixTransformPoint(*matrix, position) : position);
        }
        if (destFvf & GR_FVF_GROUP) Store(d, destGroup, group);
        if (destFvf & GR_FVF_DIFFUSE)
            Store(d, destDiffuse, sourceFvf & GR_FVF_DIFFUSE ? Load<GrColor>(s, sourceDiffuse) : GrColor{0xFFFFFFFF});
        for (const Direction& direction : DIRECTIONS) {
            // A tangent frame needs all three directions, so none is skipped when the destination
            // has one.
            if (!(destFvf & (direction.component | GR_FVF_TANGENT_FRAME))) continue;
            Coord3f v = direction.missing;
            if (sourceFvf & direction.component)
                v = Load<Coord3f>(s, OffsetOf(sourceFvf, direction.component));
            else if (sourceFvf & GR_FVF_TANGENT_FRAME)
                v = UnpackUnitVector(Load<u32>(s, sourceFrame + direction.place));
            // Normalised again because a matrix that scales would change the length, and packing
            // clamps components to -1..1. Defaults are turned too.
            if (matrix) v = MathNormalize(GrMatrixRotateVector(*matrix, v));
            if (destFvf & GR_FVF_TANGENT_FRAME)
                Store(d, destFrame + direction.place, PackUnitVector(v));
            else
                Store(d, OffsetOf(destFvf, direction.component), v);
        }
        // Sets are matched by their order: from one set to three, 8 bytes are copied and 16
        // cleared.
        const u32 common = std::min(sourceSets, destSets);
        std::memcpy(d + destCoords, s + sourceCoords, common * TEXCOORD_BYTES);
        std::memset(d + destCoords + common * TEXCOORD_BYTES, 0, (destSets - common) * TEXCOORD_BYTES);
    }
}

void GrFvfComputeDepths(f32* depths, const void* vertices, u32 fvf, u32 count, const Coord4f* planes) {
    const u32 stride = GrFvfGetStride(fvf), groupOffset = OffsetOf(fvf, GR_FVF_GROUP);
    const u8* vertex = static_cast<const u8*>(vertices);
    for (u32 i = 0; i < count; ++i, vertex += stride) {
        // Without group words every vertex uses planes[0]. The position is read at offset 0, so
        // the format must include it.
        const u32 group = fvf & GR_FVF_GROUP ? Load<u32>(vertex, groupOffset) : 0;
        depths[i] = GrPlaneDistance(planes[group], Load<Coord3f>(vertex, 0));
    }
}
