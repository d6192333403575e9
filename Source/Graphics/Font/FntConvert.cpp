/*
 * Turns a band's coverage into colours by looking every pixel up in a ramp. FontConvert picks one
 * lookup for the requested effect, and ForEachPixel runs it over the band. Outline and halo first
 * need SumSquares, which adds up the coverage around each pixel. Both buffers of sums are static
 * and shared between calls, so two conversions must not run at the same time.
 */
#include "Base/Log.h"
#include "Graphics/Font/FntBitmapInternal.h"
#include "Graphics/GrFont.h"

namespace {

constexpr u32 EFFECT_MASK = GR_TEXT_BOLD | GR_TEXT_INVERSE | GR_TEXT_OUTLINE | GR_TEXT_SHADOW_DOWN_RIGHT |
                            GR_TEXT_SHADOW_UP_LEFT | GR_TEXT_HALO;

// Writes row after row; `color(x, y, value)` answers a pixel. `dims` is a copy: no pixel can change it.
template <class Color>
void ForEachPixel(GrColor* dest, u32 destWidth, const u8* coverage, Coord2u dims, Color color) {
    for (u32 y = 0; y < dims.y; ++y, dest += destWidth, coverage += dims.x)
#pragma GCC unroll 8
        for (u32 x = 0; x < dims.x; ++x)
            dest[x] = color(x, y, coverage[x]);
}

// Sums of the squares of 2 * reach + 1 pixels around every pixel, cut at the edges of the band.
void SumSquares(TArray<u32>* sums, const u8* coverage, const Coord2u& dims, u32 reach) {
    // The squares are areas of pixels; the values themselves are added as they are. Each row first
    // sums its columns, then slides a window along them.
    static TArray<u32> s_columns;  // sums of the rows above and below
    s_columns.SetCount(dims.x);
    sums->SetCount(dims.x * dims.y);
    for (u32 y = 0; y < dims.y; ++y) {
        s_columns.Zero(0, dims.x);
        const u32 lastRow = std::min(y + reach, dims.y - 1);
        for (u32 row = y - std::min(y, reach); row <= lastRow; ++row)
            for (u32 x = 0; x < dims.x; ++x)
                s_columns.Data()[x] += coverage[row * dims.x + x];
        u32 sum = 0;
        // Only the first `reach` columns; the loop below adds the next one before it stores. With
        // reach 1, x = 0 holds columns 0 and 1, and x = 2 adds column 3 and drops column 0.
        for (u32 x = 0; x < std::min(reach, dims.x); ++x)
            sum += s_columns.Data()[x];
        for (u32 x = 0; x < dims.x; ++x) {
            if (x + reach < dims.x) sum += s_columns.Data()[x + reach];
            if (x > reach) sum -= s_columns.Data()[x - reach - 1];
            sums->Data()[y * dims.x + x] = sum;
        }
    }
}

}  // namespace

void FontConvert(GrColor* dest, u32 destWidth, const u8* coverage, const Coord2u& dims, u32 effects,
                 const FntRamp& ramp) {
    ASSERT(destWidth >= dims.x);
    static TArray<u32> s_sums;
    const auto convert = [&](auto color) { ForEachPixel(dest, destWidth, coverage, dims, color); };
    const GrColor* plain = ramp[FONT_RAMP_NORMAL];
    // Strength 200 picks row 200 / 16 = 12 of the blended rows; 255 gives 15, the last one.
    const auto overShadow = [&](u32 strength, u8 value) {
        return strength ? ramp[FONT_RAMP_BLENDED_BLACK + strength / 16][value] : plain[value];
    };
    // Compares the whole mask, so two effects at once match no case and are logged and drawn
    // plain.
    switch (effects & EFFECT_MASK) {
        default:
            LogMsg(LOG_ERROR, "FontConvert(): No converter available for effects 0x%x", effects & EFFECT_MASK);
            [[fallthrough]];
        case 0:
            return convert([&](u32, u32, u8 value) { return plain[value]; });
        case GR_TEXT_INVERSE:
            return convert([&](u32, u32, u8 value) { return plain[255 - value]; });
        case GR_TEXT_BOLD:
            return convert([&](u32 x, u32 y, u8 value) {
                // The larger of the pixel and its left neighbour, which widens strokes by one
                // column to the right.
                return plain[x ? std::max(value, coverage[y * dims.x + x - 1]) : value];
            });
        case GR_TEXT_OUTLINE:
            SumSquares(&s_sums, coverage, dims, 1);
            return convert([&](u32 x, u32 y, u8 value) {
                const u32 sum = s_sums.Data()[y * dims.x + x];
                // Full strength from a sum of 480, about two covered pixels out of nine.
                return sum < 2 ? plain[value] : ramp[FONT_RAMP_BLENDED_BLACK + std::min(sum / 32, 15u)][value];
            });
        case GR_TEXT_HALO:
            SumSquares(&s_sums, coverage, dims, 2);
            return convert([&](u32 x, u32 y, u8 value) {
                // 25 full pixels sum to 6375, and 6375 / 12 = 531, hence the limit that keeps the
                // row inside the ramp.
                return overShadow(std::min(s_sums.Data()[y * dims.x + x] / 12, 255u), value);
            });
        case GR_TEXT_SHADOW_DOWN_RIGHT:
            return convert([&](u32 x, u32 y, u8 value) {
                // The shadow falls down and right, so a pixel looks up and left for what casts it.
                // Outside the band nothing does.
                return overShadow(x && y ? coverage[(y - 1) * dims.x + x - 1] : 0, value);
            });
        case GR_TEXT_SHADOW_UP_LEFT:
            return convert([&](u32 x, u32 y, u8 value) {
                return overShadow(x + 1 < dims.x && y + 1 < dims.y ? coverage[(y + 1) * dims.x + x + 1] : 0, value);
            });
    }
}
