#include "Image/ImgMip.h"

#include <algorithm>

#include "Base/Assert.h"
#include "Image/ImgFormat.h"

namespace {

const ImgMipper* s_mippers[GR_FORMATS];  // zero before any constructor runs

// Every filter mixes four pixels or two.

template <u32 BYTES>
struct ByteAverage {
    struct Pixel {
        u8 bytes[BYTES];
    };
    template <u32 N>
    static Pixel Mix(const Pixel (&in)[N]) {
        Pixel out;
        for (u32 i = 0; i < BYTES; ++i) {
            u32 sum = N / 2;
            for (const Pixel& pixel : in)
                sum += pixel.bytes[i];
            out.bytes[i] = static_cast<u8>(sum / N);
        }
        return out;
    }
};

// 16-bit colours, with green moved to the upper half of a word so that every field has room for a sum.
template <u32 GREEN, u32 RED_BLUE>
struct FieldAverage {
    using Pixel = u16;
    static constexpr u32 SPREAD = GREEN << 16 | RED_BLUE;
    static constexpr u32 UNITS = SPREAD & ~(SPREAD << 1);  // the lowest bit of each field

    template <u32 N>
    static Pixel Mix(const Pixel (&in)[N]) {
        u32 sum = UNITS * (N / 2);
        for (const Pixel pixel : in)
            sum += (pixel | u32{pixel} << 16) & SPREAD;
        sum = sum / N & SPREAD;
        return static_cast<Pixel>(sum | sum >> 16);
    }
};

// COLORS fields of BITS bits below an alpha field of the same width. A colour counts as much as it shows.
template <class PIXEL, u32 BITS, u32 COLORS>
struct AlphaWeighted {
    using Pixel = PIXEL;
    static constexpr u32 MASK = (1 << BITS) - 1;
    static constexpr u32 ALPHA_SHIFT = BITS * COLORS;

    template <u32 N>
    static Pixel Mix(const Pixel (&in)[N]) {
        const u32 alpha = in[0] >> ALPHA_SHIFT;
        u32 alphaSum = 0;
        bool isEven = true;
        for (const Pixel pixel : in) {
            alphaSum += pixel >> ALPHA_SHIFT;
            isEven &= pixel >> ALPHA_SHIFT == alpha;
        }
        u32 out = (isEven ? alpha : alphaSum / N) << ALPHA_SHIFT;
        for (u32 shift = 0; shift < ALPHA_SHIFT; shift += BITS) {
            u32 sum = 0;
            if (isEven) {
                for (const Pixel pixel : in)
                    sum += pixel >> shift & MASK;
                out |= (sum + N / 2) / N << shift;
            } else {
                for (const Pixel pixel : in)
                    sum += (pixel >> shift & MASK) * (pixel >> ALPHA_SHIFT);
                out |= sum / alphaSum << shift;
            }
        }
        return static_cast<Pixel>(out);
    }
};

struct OpaqueCount1555 {
    using Pixel = u16;
    template <u32 N>
    static Pixel Mix(const Pixel (&in)[N]) {
        u32 opaque = 0;
        for (const Pixel pixel : in)
            opaque += pixel >> 15;
        const bool isEven = !opaque || opaque == N;
        const u32 count = isEven ? N : opaque;
        u32 out = (isEven ? in[0] >> 15 : opaque * 2 >= N) << 15;
        for (u32 shift = 0; shift < 15; shift += 5) {
            u32 sum = isEven ? N / 2 : 0;
            for (const Pixel pixel : in) {
                if (isEven || pixel >> 15) sum += pixel >> shift & 31;
            }
            out |= sum / count << shift;
        }
        return static_cast<Pixel>(out);
    }
};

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

    template <u32 CX, u32 CY>
    static void Shrink(void* dest, u32 destPitch, const Coord2u& destDims, const void* source, u32 sourcePitch) {
        if (!destPitch) destPitch = destDims.x * sizeof(Pixel);
        if (!sourcePitch) sourcePitch = destDims.x * CX * sizeof(Pixel);
        for (u32 y = 0; y < destDims.y; ++y) {
            Pixel* out = reinterpret_cast<Pixel*>(static_cast<u8*>(dest) + std::size_t{y} * destPitch);
            const u8* top = static_cast<const u8*>(source) + std::size_t{y} * CY * sourcePitch;
            const Pixel* row0 = reinterpret_cast<const Pixel*>(top);
            const Pixel* row1 = reinterpret_cast<const Pixel*>(top + sourcePitch);
            for (u32 x = 0; x < destDims.x; ++x) {
                if constexpr (CX == 2 && CY == 2)
                    out[x] = Filter::Mix({row0[2 * x], row0[2 * x + 1], row1[2 * x], row1[2 * x + 1]});
                else if constexpr (CX == 2)
                    out[x] = Filter::Mix({row0[2 * x], row0[2 * x + 1]});
                else
                    out[x] = Filter::Mix({row0[x], row1[x]});
            }
        }
    }
};

template <class Filter>
using M = const CPixelMipper<Filter>;
using Weighted8888 = AlphaWeighted<u32, 8, 3>;

M<Weighted8888> s_argb8888(GR_FORMAT_ARGB8888);
M<Weighted8888> s_abgr8888(GR_FORMAT_ABGR8888);
M<Weighted8888> s_xrgb8888(GR_FORMAT_XRGB8888);
M<AlphaWeighted<u16, 4, 3>> s_argb4444(GR_FORMAT_ARGB4444);
M<OpaqueCount1555> s_argb1555(GR_FORMAT_ARGB1555);
M<ByteAverage<3>> s_rgb888(GR_FORMAT_RGB888);
M<ByteAverage<3>> s_bgr888(GR_FORMAT_BGR888);
M<FieldAverage<0x07E0, 0xF81F>> s_rgb565(GR_FORMAT_RGB565);
M<FieldAverage<0x03E0, 0x7C1F>> s_rgb555(GR_FORMAT_RGB555);
M<AlphaWeighted<u16, 8, 1>> s_al88(GR_FORMAT_AL88);
M<AlphaWeighted<u8, 4, 1>> s_al44(GR_FORMAT_AL44);
M<ByteAverage<1>> s_al8(GR_FORMAT_AL8);
M<ByteAverage<1>> s_l8(GR_FORMAT_L8);
M<ByteAverage<1>> s_a8(GR_FORMAT_A8);

}  // namespace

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
    Coord2u prevDims = {halve(dims.x, levelsProvided - 1), halve(dims.y, levelsProvided - 1)};
    for (u32 level = levelsProvided; level < levelsRequested; ++level) {
        ASSERT((prevDims.x == 1) || !(prevDims.x & 1));
        ASSERT((prevDims.y == 1) || !(prevDims.y & 1));
        const Coord2u nextDims = {halve(prevDims.x), halve(prevDims.y)};
        const u32 prevPitch = pitches ? pitches[level - 1] : 0;
        const u32 nextPitch = pitches ? pitches[level] : 0;
        if (prevDims.x > nextDims.x) {
            const auto routine = prevDims.y > nextDims.y ? &ImgMipper::ShrinkXY : &ImgMipper::ShrinkX;
            (shrink->*routine)(levels[level], nextPitch, nextDims, levels[level - 1], prevPitch);
        } else {
            ASSERT(prevDims.y > nextDims.y);
            shrink->ShrinkY(levels[level], nextPitch, nextDims, levels[level - 1], prevPitch);
        }
        prevDims = nextDims;
    }
}
