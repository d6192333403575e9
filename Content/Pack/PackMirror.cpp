#include "Base/Math.h"
#include "Image/GrImage.h"
#include "Pack/Art/Palette.h"
#include "Pack/Pack.h"
#include "Pack/PackMap.h"
#include "Pack/Shore.h"
#include "Text/ConstFile.h"

// What shining things mirror: the sky above a dark ground. A map can have pictures of its own, taken at some places;
// where it has none, there is a file for all of them.

namespace {

constexpr u32 SIDE = 64, FACES = 6;

GrColor GetSeen(const Coord3f& way) {
    const Coord3f sun = MathNormalize(Coord3f{-0.6f, -0.8f, -0.7f});
    const f32 up = -way.z;
    Ink ink = up > 0 ? Mix(INK_HORIZON, INK_SKY, std::pow(up, 0.6f))
                     : Mix(Mix(INK_GRASS, INK_HORIZON, 0.35f), Mix(INK_EARTH, {0, 0, 0}, 0.5f), std::pow(-up, 0.35f));
    ink = Mix(ink, INK_SUN, std::pow(std::max(MathDot(way, sun), 0.0f), 24.0f));
    const auto toByte = [](f32 value) { return static_cast<u32>(std::lround(value * 255)); };
    return GrColorMake(toByte(ink.red), toByte(ink.green), toByte(ink.blue));
}

Coord3f GetWay(u32 face, f32 u, f32 v) {  // the faces as cube pictures order them
    const Coord3f ways[FACES] = {{1, -v, -u}, {-1, -v, u}, {u, 1, v}, {u, -1, -v}, {u, -v, 1}, {-u, -v, -1}};
    return MathNormalize(ways[face]);
}

PackData DrawMirror() {
    TArray<u8> file;
    u8** const bits = GrImageAlloc(GR_FORMAT_XRGB8888, {SIDE, SIDE}, 1);
    for (u32 face = 0; face < FACES; ++face) {
        for (u32 i = 0; i < SIDE * SIDE; ++i) {
            const auto middle = [](u32 pixel) { return (static_cast<f32>(pixel) + 0.5f) * 2 / SIDE - 1; };
            reinterpret_cast<GrColor*>(bits[0])[i] = GetSeen(GetWay(face, middle(i % SIDE), middle(i / SIDE)));
        }
        if (!face) GrImageWrite(file, u"dds", bits, nullptr, GR_FORMAT_XRGB8888, {SIDE, SIDE}, 1);
        if (face) file.Append(bits[0], SIDE * SIDE * sizeof(GrColor));
    }
    GrImageFree(bits);
    constexpr u32 CAPS = 112, CUBE_WITH_ALL_FACES = 0xFE00;  // in the header of the first one
    std::memcpy(file.Data() + CAPS, &CUBE_WITH_ALL_FACES, sizeof(u32));
    return {file.begin(), file.end()};
}

}  // namespace

void PackMirror() {
    PackAddJob([] { PackStore(FILE_ENVIRONMENT_CUBE, DrawMirror()); });
}

StoredChunk PackShoreMirror() {
    return StoreCubeMap({SHORE_QUAY.x, SHORE_QUAY.y, -ShoreHeight(SHORE_QUAY)}, DrawMirror());
}
