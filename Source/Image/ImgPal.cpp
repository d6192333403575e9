#include "Image/ImgPal.h"

#include <algorithm>
#include <array>
#include <bit>

#include "Base/Assert.h"
#include "Base/Mem.h"

namespace {

// The colour cube is cut into cells of 32 values a side that overlap by 16. Only the entries of a colour's
// own cell are compared with it, which keeps the choice short and gives the same answer for every picture.
constexpr u32 CELLS = 15;
constexpr u32 CELL_STEP = 16;

using Set = std::array<u64, IMG_PAL_COLORS / 64>;  // a bit for each palette entry

struct Rgb {
    i32 red, green, blue;
};

Rgb FromColor(GrColor color) {
    return {static_cast<i32>(color >> 16 & 0xFF), static_cast<i32>(color >> 8 & 0xFF), static_cast<i32>(color & 0xFF)};
}

u32 Distance(const Rgb& a, const Rgb& b) {
    const i32 red = a.red - b.red, green = a.green - b.green, blue = a.blue - b.blue;
    return static_cast<u32>(red * red + green * green + blue * blue);
}

// The cell whose middle lies nearest to a channel's value.
u32 CellOf(u32 value) {
    const u32 cell = (value + CELL_STEP / 2) / CELL_STEP;
    return std::min(cell ? cell - 1 : 0, CELLS - 1);
}

// Answers the first of several equally near entries.
u32 FindNearest(const std::array<Rgb, IMG_PAL_COLORS>& entries, const Set& set, const Rgb& color) {
    u32 nearest = 0, best = ~0u;
    for (u32 word = 0; word < set.size(); ++word) {
        for (u64 bits = set[word]; bits; bits &= bits - 1) {
            const u32 index = word * 64 + static_cast<u32>(std::countr_zero(bits));
            const u32 distance = Distance(entries[index], color);
            if (distance < best) best = distance, nearest = index;
        }
    }
    return nearest;
}

// The only candidate of a cell that holds no entry. Here the last of equally near entries wins.
u32 FindFiller(const std::array<Rgb, IMG_PAL_COLORS>& entries, const Set& opaque, const u32 (&cell)[3]) {
    const auto middle = [](u32 k) { return static_cast<i32>((k + 1) * CELL_STEP); };
    const Rgb center = {middle(cell[0]), middle(cell[1]), middle(cell[2])};
    u32 nearest = 0, best = ~0u;
    for (u32 index = 0; index < IMG_PAL_COLORS; ++index) {
        if (!(opaque[index / 64] >> (index % 64) & 1)) continue;
        const u32 distance = Distance(entries[index], center);
        if (distance <= best) best = distance, nearest = index;
    }
    return nearest;
}

}  // namespace

u8* ImgPalInverseCreate(const GrColor* palette) {
    u8* inverse = static_cast<u8*>(MemAlloc(IMG_PAL_INVERSE_TRANSPARENT + 1));

    u32 transparent = 0;
    for (u32 i = 1; i < IMG_PAL_COLORS; ++i) {
        if (palette[i] >> 24 < palette[transparent] >> 24) transparent = i;
    }
    inverse[IMG_PAL_INVERSE_TRANSPARENT] = static_cast<u8>(transparent);

    std::array<Rgb, IMG_PAL_COLORS> entries;
    Set opaque = {};
    Set inCell[3][CELLS] = {};  // for red, green and blue, the opaque entries that lie in a cell
    for (u32 i = 0; i < IMG_PAL_COLORS; ++i) {
        entries[i] = FromColor(palette[i]);
        if (palette[i] >> 24 < 128) continue;
        const u64 bit = u64{1} << (i % 64);
        opaque[i / 64] |= bit;
        const u32 channels[3] = {palette[i] >> 16 & 0xFF, palette[i] >> 8 & 0xFF, palette[i] & 0xFF};
        for (u32 axis = 0; axis < 3; ++axis) {
            const u32 cell = channels[axis] / CELL_STEP;
            if (cell) inCell[axis][cell - 1][i / 64] |= bit;
            if (cell < CELLS) inCell[axis][cell][i / 64] |= bit;
        }
    }
    if (opaque == Set{}) {
        std::fill(inverse, inverse + IMG_PAL_INVERSE_TRANSPARENT, static_cast<u8>(transparent));
        return inverse;
    }

    constexpr u32 NO_FILLER = IMG_PAL_COLORS;
    std::array<u16, CELLS * CELLS * CELLS> fillers;
    fillers.fill(NO_FILLER);
    u8* out = inverse;
    for (u32 red = 0; red < 32; ++red) {
        for (u32 green = 0; green < 64; ++green) {
            for (u32 blue = 0; blue < 32; ++blue) {
                const u32 color[3] = {red << 3 | red >> 2, green << 2 | green >> 4, blue << 3 | blue >> 2};
                const u32 cell[3] = {CellOf(color[0]), CellOf(color[1]), CellOf(color[2])};
                Set set;
                u64 any = 0;
                for (u32 i = 0; i < set.size(); ++i) {
                    set[i] = inCell[0][cell[0]][i] & inCell[1][cell[1]][i] & inCell[2][cell[2]][i];
                    any |= set[i];
                }
                if (any) {
                    const Rgb wanted = {static_cast<i32>(color[0]), static_cast<i32>(color[1]),
                                        static_cast<i32>(color[2])};
                    *out++ = static_cast<u8>(FindNearest(entries, set, wanted));
                } else {
                    u16& filler = fillers[(cell[0] * CELLS + cell[1]) * CELLS + cell[2]];
                    if (filler == NO_FILLER) filler = static_cast<u16>(FindFiller(entries, opaque, cell));
                    *out++ = static_cast<u8>(filler);
                }
            }
        }
    }
    return inverse;
}

void ImgPalInverseFree(u8* inverse) {
    ASSERT(inverse);
    MemFree(inverse);
}

bool ImgPalHasAlpha(const GrColor* palette) {
    for (u32 i = 0; i < IMG_PAL_COLORS; ++i) {
        if (palette[i] >> 24 != 255) return true;
    }
    return false;
}
