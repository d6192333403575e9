/*
 * Converts rows of uncompressed pixels in chunks of 16: a chunk is copied into local arrays, its
 * pixels are read, mixed and written there, and the result is copied back. The formats and the
 * mixer are template parameters, so that a table entry is one fully specialised loop. The
 * destination is loaded first only when the mixer needs it. AddPixels enters the loops by source,
 * flags and destination; an entry that no Add sets stays null.
 */
#include <cstring>

#include "Image/ImgBltInternal.h"
#include "Image/ImgPixelInternal.h"

// Converters between uncompressed formats. Every one of them reads a pixel as ARGB 8888, mixes it with the
// destination's pixel and writes the result; the compiler puts the three together.

namespace {

constexpr u32 CHUNK = 16;  // pixels that are converted together

// How a source pixel meets the destination's.
template <u32 flags>
struct ByFlags {
    static GrColor Mix(GrColor source, GrColor dest) { return ImgMixPixel<flags>(source, dest); }
};
struct Choose {
    // Takes the source where the top bit of its alpha is set, at 128 or more, and otherwise the
    // destination. An alpha of 0x7F thus leaves the colour beneath. No new colour arises, which
    // suits a paletted destination.
    static GrColor Mix(GrColor source, GrColor dest) { return source >> 31 ? source : dest; }
};

ALWAYS_INLINE void CopyPixels(void* dest, const void* source, u32 count, std::size_t size) {
    if (count == CHUNK)
        std::memcpy(dest, source, CHUNK * size);  // of a size that the compiler knows
    else
        std::memcpy(dest, source, count * size);
}

template <class Dest, class Source, class Mixer>
MULTIVERSION void ConvertPixels(const ImgBltArea& area) {
    // Without flags the result depends on the source alone, so the destination is neither loaded
    // nor read.
    constexpr bool READS_DEST = !std::is_same_v<Mixer, ByFlags<0>>;
    constexpr std::size_t DEST_SIZE = sizeof(typename Dest::Word), SOURCE_SIZE = sizeof(typename Source::Word);
    // Kept across chunks and zeroed once: behind a short chunk the loop still converts values,
    // either zeros or those of an earlier chunk, and they're never copied out.
    typename Dest::Word dest[CHUNK] = {};
    typename Source::Word source[CHUNK] = {};
    for (u32 y = 0; y < area.dims.y; ++y) {
        u8* destRow = area.DestRow(y);
        const u8* sourceRow = area.SourceRow(y);
        for (u32 x = 0; x < area.dims.x; x += CHUNK) {
            // A width of 40 gives chunks of 16, 16 and 8.
            const u32 count = std::min(CHUNK, area.dims.x - x);
            CopyPixels(source, sourceRow, count, SOURCE_SIZE);
            if constexpr (READS_DEST) CopyPixels(dest, destRow, count, DEST_SIZE);
            // Runs over the full 16 even for a short chunk, since a fixed count is easier to turn
            // into vector code.
            for (u32 i = 0; i < CHUNK; ++i) {
                GrColor under = 0;
                if constexpr (READS_DEST) under = Dest::Read(dest[i], area.destPalette);
                dest[i] = Dest::Write(Mixer::Mix(Source::Read(source[i], area.sourcePalette), under), area.destLookup);
            }
            // Writes back `count` pixels only, so nothing to the right of the area changes.
            CopyPixels(destRow, dest, count, DEST_SIZE);
            destRow += CHUNK * DEST_SIZE;
            sourceRow += CHUNK * SOURCE_SIZE;
        }
    }
}

template <u32 dest, u32 source, u32 flags>
struct MixPixels {
    static constexpr ImgBlitter* Convert = ConvertPixels<ImgPixel<dest>, ImgPixel<source>, ByFlags<flags>>;
};
template <u32 dest, u32 source, u32>
struct ChoosePixels {
    static constexpr ImgBlitter* Convert = ConvertPixels<ImgPixel<dest>, ImgPixel<source>, Choose>;
};

// The unused byte of XRGB 8888 takes part in blends of two such pixels as if it were alpha; under an ARGB 8888
// pixel it takes that one's alpha.
struct XrgbUnderArgb : ImgPixel<GR_FORMAT_ARGB8888> {
    // Hides the Read of the base, while Write is inherited. With the top byte cleared, the
    // destination counts as having no alpha of its own.
    static GrColor Read(Word word, const GrColor*) { return word & 0xFFFFFF; }
};
// The destination format is ignored, as both sides are handled as ARGB 8888; only the source
// format decides how the pixel beneath is read.
template <u32, u32 source, u32>
struct BlendXrgb {
    using Dest = std::conditional_t<source == GR_FORMAT_ARGB8888, XrgbUnderArgb, ImgPixel<GR_FORMAT_ARGB8888>>;
    static constexpr ImgBlitter* Convert = ConvertPixels<Dest, ImgPixel<GR_FORMAT_ARGB8888>, ByFlags<GR_BLT_BLEND>>;
};

}  // namespace

void CImgBltTable::AddPixels() {
    // converter, source, flags, destinations; plain copies stand in ImgBlt.cpp
    Add<MixPixels, GR_FORMAT_ARGB8888, 0, GR_FORMAT_XRGB8888, GR_FORMAT_ARGB4444, GR_FORMAT_ARGB1555, GR_FORMAT_RGB888,
        GR_FORMAT_RGB565, GR_FORMAT_RGB555, GR_FORMAT_AL88, GR_FORMAT_AL44, GR_FORMAT_AL8, GR_FORMAT_L8, GR_FORMAT_A8,
        GR_FORMAT_P8, GR_FORMAT_VU88, GR_FORMAT_ABGR8888, GR_FORMAT_BGR888>();
    Add<MixPixels, GR_FORMAT_XRGB8888, 0, GR_FORMAT_ARGB8888>();
    Add<MixPixels, GR_FORMAT_ARGB4444, 0, GR_FORMAT_ARGB8888, GR_FORMAT_ABGR8888>();
    Add<MixPixels, GR_FORMAT_ARGB1555, 0, GR_FORMAT_ARGB8888>();
    Add<MixPixels, GR_FORMAT_RGB888, 0, GR_FORMAT_ARGB8888, GR_FORMAT_BGR888>();
    Add<MixPixels, GR_FORMAT_RGB565, 0, GR_FORMAT_ARGB8888>();
    Add<MixPixels, GR_FORMAT_RGB555, 0, GR_FORMAT_ARGB8888>();
    Add<MixPixels, GR_FORMAT_R32F, 0, GR_FORMAT_ARGB8888>();
    Add<MixPixels, GR_FORMAT_AL88, 0, GR_FORMAT_ARGB8888>();
    Add<MixPixels, GR_FORMAT_AL44, 0, GR_FORMAT_ARGB8888>();
    Add<MixPixels, GR_FORMAT_AL8, 0, GR_FORMAT_ARGB8888>();
    Add<MixPixels, GR_FORMAT_L8, 0, GR_FORMAT_ARGB8888, GR_FORMAT_RGB565>();
    Add<MixPixels, GR_FORMAT_A8, 0, GR_FORMAT_ARGB8888, GR_FORMAT_ARGB4444>();
    Add<MixPixels, GR_FORMAT_P8, 0, GR_FORMAT_ARGB8888, GR_FORMAT_RGB888, GR_FORMAT_ABGR8888>();
    Add<MixPixels, GR_FORMAT_VU88, 0, GR_FORMAT_ARGB8888, GR_FORMAT_UV88>();
    Add<MixPixels, GR_FORMAT_ABGR8888, 0, GR_FORMAT_ARGB8888>();
    Add<MixPixels, GR_FORMAT_BGR888, 0, GR_FORMAT_ARGB8888>();

    Add<MixPixels, GR_FORMAT_ARGB8888, GR_BLT_BLEND, GR_FORMAT_ARGB8888, GR_FORMAT_ARGB4444, GR_FORMAT_ARGB1555,
        GR_FORMAT_RGB888, GR_FORMAT_RGB565, GR_FORMAT_RGB555, GR_FORMAT_AL88, GR_FORMAT_AL44, GR_FORMAT_AL8,
        GR_FORMAT_L8, GR_FORMAT_A8, GR_FORMAT_P8>();
    Add<MixPixels, GR_FORMAT_ARGB8888, GR_BLT_PRESERVE_DEST_ALPHA, GR_FORMAT_ARGB8888>();
    Add<MixPixels, GR_FORMAT_ARGB8888, GR_BLT_PRESERVE_DEST_RGB, GR_FORMAT_ARGB8888>();
    Add<MixPixels, GR_FORMAT_ARGB8888, GR_BLT_BLEND | GR_BLT_PRESERVE_DEST_ALPHA, GR_FORMAT_ARGB8888>();
    Add<MixPixels, GR_FORMAT_ARGB8888, GR_BLT_BLEND | GR_BLT_PRESERVE_DEST_RGB, GR_FORMAT_ARGB8888>();
    Add<MixPixels, GR_FORMAT_ARGB4444, GR_BLT_BLEND, GR_FORMAT_ARGB4444>();
    Add<MixPixels, GR_FORMAT_ARGB1555, GR_BLT_BLEND, GR_FORMAT_ARGB1555>();
    Add<MixPixels, GR_FORMAT_AL88, GR_BLT_BLEND, GR_FORMAT_AL88>();
    Add<MixPixels, GR_FORMAT_AL44, GR_BLT_BLEND, GR_FORMAT_AL44>();
    Add<MixPixels, GR_FORMAT_AL8, GR_BLT_BLEND, GR_FORMAT_AL8>();
    Add<MixPixels, GR_FORMAT_A8, GR_BLT_BLEND, GR_FORMAT_A8>();
    Add<BlendXrgb, GR_FORMAT_ARGB8888, GR_BLT_BLEND, GR_FORMAT_XRGB8888>();
    Add<BlendXrgb, GR_FORMAT_XRGB8888, GR_BLT_BLEND, GR_FORMAT_XRGB8888>();
    // Indices can't be blended, so each pixel is taken from one side or the other; both are looked
    // up as colours first, and the result goes through `destLookup`.
    Add<ChoosePixels, GR_FORMAT_P8, GR_BLT_BLEND, GR_FORMAT_P8>();
}
