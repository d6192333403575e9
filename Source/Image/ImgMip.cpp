/*
 * Builds mip levels by averaging two or four neighbouring pixels into one. Each static mipper
 * below enters itself into s_mippers through the base constructor, and ImgMipGenerate looks up the
 * one for the format. It then goes down the chain, reading each level from the one just written,
 * so the order of levels matters. All three virtual routines end in the one Shrink template, which
 * leaves the arithmetic to the pixel format's filter.
 */
#include "Image/ImgMip.h"

#include <algorithm>
#include <cstring>

#include "Base/Assert.h"
#include "Image/ImgFormat.h"
#include "Image/ImgMipInternal.h"

namespace {

const ImgMipper* s_mippers[GR_FORMATS];  // zero before any constructor runs

template <class Filter>
class CPixelMipper final : public ImgMipper {
public:
    using ImgMipper::ImgMipper;

private:
    using Pixel = typename Filter::Pixel;

    void ShrinkXY(void* dest, u32 destPitch, const Coord2u& destDims, const void* source,
                  u32 sourcePitch) const override {
        Shrink<2, 2>(dest, destPitch, destDims, source, sourcePitch);
    }
    void ShrinkX(void* dest, u32 destPitch, const Coord2u& destDims, const void* source,
                 u32 sourcePitch) const override {
        Shrink<2, 1>(dest, destPitch, destDims, source, sourcePitch);
    }
    void ShrinkY(void* dest, u32 destPitch, const Coord2u& destDims, const void* source,
                 u32 sourcePitch) const override {
        Shrink<1, 2>(dest, destPitch, destDims, source, sourcePitch);
    }

    // Sixteen pixels at a time, which the compiler turns into vector instructions.
    template <u32 CX, u32 CY>
    MULTIVERSION static void Shrink(void* dest, u32 destPitch, const Coord2u& destDims, const void* source,
                                    u32 sourcePitch) {
        constexpr u32 CHUNK = 16;
        if (!destPitch) destPitch = destDims.x * sizeof(Pixel);
        // The source is CX times as wide as the destination, so its tight pitch follows from
        // destDims alone.
        if (!sourcePitch) sourcePitch = destDims.x * CX * sizeof(Pixel);
        // Zeroed because a short last chunk fills only part of the rows, yet all 16 results are
        // computed. For a width of 20, the second chunk loads and stores 4 pixels and drops the
        // other 12 results.
        Pixel out[CHUNK], rows[CY][CHUNK * CX] = {};
        for (u32 y = 0; y < destDims.y; ++y) {
            u8* const destRow = static_cast<u8*>(dest) + std::size_t{y} * destPitch;
            const u8* const sourceRow = static_cast<const u8*>(source) + std::size_t{y} * CY * sourcePitch;
            for (u32 x = 0; x < destDims.x; x += CHUNK) {
                const u32 count = std::min(CHUNK, destDims.x - x);
                for (u32 row = 0; row < CY; ++row)
                    std::memcpy(rows[row], sourceRow + row * sourcePitch + x * CX * sizeof(Pixel),
                                count * CX * sizeof(Pixel));
                // Runs to CHUNK and not to `count`, so that the loop has a fixed length.
                for (u32 i = 0; i < CHUNK; ++i) {
                    if constexpr (CX == 2 && CY == 2)
                        out[i] = Filter::Mix(rows[0][2 * i], rows[0][2 * i + 1], rows[1][2 * i], rows[1][2 * i + 1]);
                    else if constexpr (CX == 2)
                        out[i] = Filter::Mix(rows[0][2 * i], rows[0][2 * i + 1]);
                    else
                        out[i] = Filter::Mix(rows[0][i], rows[1][i]);
                }
                std::memcpy(destRow + x * sizeof(Pixel), out, count * sizeof(Pixel));
            }
        }
    }
};

template <class Filter>
using M = const CPixelMipper<Filter>;
using Weighted8888 = ImgAlphaWeighted<u32, 8, 3>;

// A colour weighs as much as its alpha: red 200 at alpha 255 mixed with red 100 at alpha 0 gives
// red 200 * 255 / 255 = 200, and alpha 255 / 2 = 127.
M<Weighted8888> s_argb8888(GR_FORMAT_ARGB8888);
M<Weighted8888> s_abgr8888(GR_FORMAT_ABGR8888);
// The top byte acts as the weight here too; where it is equal in all mixed pixels, the colours get
// a plain rounded mean.
M<Weighted8888> s_xrgb8888(GR_FORMAT_XRGB8888);
M<ImgAlphaWeighted<u16, 4, 3>> s_argb4444(GR_FORMAT_ARGB4444);
// With two opaque pixels of four, the result is opaque and has the mean colour of those two. With
// one, it takes that pixel's colour but is transparent.
M<ImgOpaqueCount<u16, 5>> s_argb1555(GR_FORMAT_ARGB1555);
M<ImgByteAverage<3>> s_rgb888(GR_FORMAT_RGB888);
M<ImgByteAverage<3>> s_bgr888(GR_FORMAT_BGR888);
M<ImgFieldAverage<0x07E0, 0xF81F>> s_rgb565(GR_FORMAT_RGB565);
M<ImgFieldAverage<0x03E0, 0x7C1F>> s_rgb555(GR_FORMAT_RGB555);
M<ImgAlphaWeighted<u16, 8, 1>> s_al88(GR_FORMAT_AL88);
M<ImgAlphaWeighted<u8, 4, 1>> s_al44(GR_FORMAT_AL44);
M<ImgByteAverage<1>> s_al8(GR_FORMAT_AL8);
M<ImgByteAverage<1>> s_l8(GR_FORMAT_L8);
M<ImgByteAverage<1>> s_a8(GR_FORMAT_A8);

}  // namespace

// Stores the object's own address, so a second mipper for the same format would replace the first.
ImgMipper::ImgMipper(u32 format) {
    ASSERT(format < GR_FORMATS);
    s_mippers[format] = this;
}

void ImgMipGenerate(u8* const* levels, u32 format, const Coord2u& dims, const u32* pitches, u32 levelsProvided,
                    u32 levelsRequested) {
    ASSERT(!(ImgFmtClassify(format) & IMG_FMT_PALETTED));
    ASSERT(levelsProvided);
    ASSERT(levelsProvided <= levelsRequested);
    const ImgMipper* shrink = s_mippers[format];
    ASSERT(shrink);

    const auto halve = [](u32 side, u32 times = 1) { return std::max(side >> times, 1u); };
    // The last level provided is the first source: for 256 x 64 with three levels provided, that
    // is 64 x 16.
    Coord2u prevDims = {halve(dims.x, levelsProvided - 1), halve(dims.y, levelsProvided - 1)};
    for (u32 level = levelsProvided; level < levelsRequested; ++level) {
        // The box filter takes whole pairs, so an odd side above 1 would lose its last row or
        // column.
        ASSERT((prevDims.x == 1) || !(prevDims.x & 1));
        ASSERT((prevDims.y == 1) || !(prevDims.y & 1));
        const Coord2u nextDims = {halve(prevDims.x), halve(prevDims.y)};
        const u32 prevPitch = pitches ? pitches[level - 1] : 0;
        const u32 nextPitch = pitches ? pitches[level] : 0;
        // Once a side has reached 1, only the other shrinks: 8 x 2 goes to 4 x 1 by ShrinkXY, then
        // to 2 x 1 and 1 x 1 by ShrinkX.
        if (prevDims.x > nextDims.x) {
            const auto routine = prevDims.y > nextDims.y ? &ImgMipper::ShrinkXY : &ImgMipper::ShrinkX;
            (shrink->*routine)(levels[level], nextPitch, nextDims, levels[level - 1], prevPitch);
        } else {
            // Fails if the source is already 1 x 1, that is if more levels are requested than the
            // full chain has.
            ASSERT(prevDims.y > nextDims.y);
            shrink->ShrinkY(levels[level], nextPitch, nextDims, levels[level - 1], prevPitch);
        }
        prevDims = nextDims;
    }
}
