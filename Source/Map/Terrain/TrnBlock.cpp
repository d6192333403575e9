/*
 * Makes and combines compressed 4 x 4 blocks on the processor. Compositing and halving unpack
 * blocks into sixteen values per channel, still at 5-6-5 depth, calculate on those, and let Pack
 * choose two end colours and the indices anew. Packing loses detail, so it is done once at the
 * end, and a block that hides all others is returned as it was stored. Light goes its own way,
 * from plain values into the alpha half of a block.
 */
#include "Map/Terrain/TrnBlock.h"

#include <algorithm>
#include <array>
#include <cstring>
#include <iterator>

namespace {

constexpr u32 TEXELS = 16;

// Loops over all texels have a length that the compiler knows, so that it takes several at a time.
struct Texels {
    alignas(16) u16 red[TEXELS], green[TEXELS], blue[TEXELS];  // 0 to 31, 63 and 31
};

struct Palette {
    u16 red[4], green[4], blue[4];
};

// Indices 0 and 1 are the stored colours, 2 and 3 lie one and two thirds of the way from the first
// to the second. For 31 and 0 that gives 31, 0, 21, 10.
Palette MakePalette(const TrnColorBlock& block) {
    Palette palette;
    const auto split = [&](u16* channel, u32 a, u32 b) {
        channel[0] = static_cast<u16>(a);
        channel[1] = static_cast<u16>(b);
        channel[2] = static_cast<u16>((2 * a + b + 1) / 3);
        channel[3] = static_cast<u16>((a + 2 * b + 1) / 3);
    };
    const u32 a = block.colors[0], b = block.colors[1];
    split(palette.red, a >> 11, b >> 11);
    split(palette.green, a >> 5 & 63, b >> 5 & 63);
    split(palette.blue, a & 31, b & 31);
    return palette;
}

void Unpack(const TrnColorBlock& block, Texels* out) {
    const Palette palette = MakePalette(block);
    for (u32 i = 0, indices = block.indices; i < TEXELS; ++i, indices >>= 2) {
        out->red[i] = palette.red[indices & 3];
        out->green[i] = palette.green[indices & 3];
        out->blue[i] = palette.blue[indices & 3];
    }
}

// From the level of a texel between the two colours, 0 to 3, to the block's index, for the four of a row.
constexpr std::array<u8, 256> ROW_INDICES = [] {
    // Levels run from dark to bright, but a block numbers its two ends 0 and 1. A row with levels
    // 0, 1, 2, 3 is the byte 0xE4 and becomes 0x78, the indices 0, 2, 3, 1.
    constexpr u8 indices[] = {0, 2, 3, 1};
    std::array<u8, 256> table{};
    for (u32 row = 0; row < 256; ++row)
        for (u32 i = 0; i < 8; i += 2)
            table[row] = static_cast<u8>(table[row] | indices[row >> i & 3] << i);
    return table;
}();

// One more than the largest key, 439, so that any range of keys is a valid place in the table.
constexpr u32 MAX_KEY = 31 + 5 * 63 + 3 * 31 + 1;
constexpr u32 MIN_RANGE = 7;  // below it all texels get one colour
struct Scale {
    u16 scale, bias;
};
constexpr std::array<Scale, MAX_KEY> SCALES = [] {  // by the range of keys, to levels of 0 to 3
    std::array<Scale, MAX_KEY> table{};
    for (u32 range = MIN_RANGE; range < MAX_KEY; ++range) {
        // Fixed point with 16 bits of fraction; the bias is half a level, measured in keys. For a
        // range of 30 the scale is 6553 and the bias 5, so a key 10 above the darkest gives 15 *
        // 6553 >> 16 = 1. The brightest stays below 4, which keeps levels in two bits.
        const u32 scale = 0x30000 / range;
        table[range] = {static_cast<u16>(scale), static_cast<u16>(0x8000 / scale)};
    }
    return table;
}();

// The darkest and the brightest texel give the two colours.
TrnColorBlock Pack(const Texels& texels) {
    u16 keys[TEXELS];
    for (u32 i = 0; i < TEXELS; ++i)
        keys[i] = static_cast<u16>(texels.blue[i] + 5 * texels.green[i] + 3 * texels.red[i]);
    // Of equal keys the first in column order is the darkest, the last one the brightest.
    constexpr u16 ranks[TEXELS] = {0, 4, 8, 12, 1, 5, 9, 13, 2, 6, 10, 14, 3, 7, 11, 15};
    u16 low = 0xFFFF, high = 0;
    for (u32 i = 0; i < TEXELS; ++i) {
        // The rank sits under the key, so one minimum and one maximum find both the key and its
        // texel. 439 << 4 still fits in 16 bits.
        const u16 ranked = static_cast<u16>(keys[i] << 4 | ranks[i]);
        low = std::min(low, ranked);
        high = std::max(high, ranked);
    }
    const auto colorOf = [&](u32 ranked) {
        // Rank 1 belongs to texel 4 and rank 4 to texel 1, so the table is its own inverse.
        const u32 i = ranks[ranked & 15];  // rows and columns change places both ways
        return static_cast<u16>(texels.red[i] << 11 | texels.green[i] << 5 | texels.blue[i]);
    };
    TrnColorBlock out = {{colorOf(low), colorOf(high)}, 0};
    const u32 darkest = low >> 4, range = (high >> 4) - darkest;
    // Otherwise the indices stay 0 and all texels show the darkest colour.
    if (range >= MIN_RANGE) {
        const Scale scale = SCALES[range];
        u32 levels[TEXELS];
        for (u32 i = 0; i < TEXELS; ++i)
            levels[i] = (keys[i] - darkest + scale.bias) * scale.scale >> 16;
        for (u32 i = 0; i < TEXELS; i += 4) {
            const u32 row = levels[i] | levels[i + 1] << 2 | levels[i + 2] << 4 | levels[i + 3] << 6;
            out.indices |= u32{ROW_INDICES[row]} << i * 2;
        }
    }
    // Has to come after the indices are set, because swapping the colours flips them too: 0 with
    // 1, and 2 with 3.
    out.Order();
    return out;
}

}  // namespace

void TrnBlockEncodeLight(const u8* light, u32 stride, u32 color, TrnLightBlock* out, u8* smaller) {
    static constexpr std::array<u32, 256> RECIPS = [] {
        std::array<u32, 256> table{};
        for (u32 i = 1; i < 256; ++i)
            table[i] = 0x70000 / i;
        return table;
    }();
    // Copied before anything is written, so `smaller` may overlap these light values.
    u8 values[TEXELS];
    for (u32 row = 0; row < 4; ++row)
        std::memcpy(values + row * 4, light + row * stride, 4);
    for (u32 row = 0; row < 2; ++row)
        for (u32 column = 0; column < 2; ++column) {
            const u8* const v = values + row * 8 + column * 2;
            smaller[row * stride + column] = static_cast<u8>((v[0] + v[1] + v[4] + v[5]) / 4);
        }

    const u32 low = *std::min_element(values, std::end(values)), high = *std::max_element(values, std::end(values));
    u64 indices = 0;
    if (low != high) {  // most of the land is lit evenly
        // Spreads the range over 0 to 7, rounded by 0x8000. From 55 to 195 the factor is 3276, and
        // a light of 95 gives step 2, index 3, which decodes to (5 * 200 + 2 * 60) / 7 = 160, just
        // 255 - 95.
        const u32 recip = RECIPS[high - low];
        for (u32 i = 0; i < TEXELS; ++i) {
            constexpr u8 order[] = {0, 2, 3, 4, 5, 6, 7, 1};
            indices |= u64{order[((values[i] - low) * recip + 0x8000) >> 16]} << i * 3;
        }
    }
    // Where the light differs, the first alpha is the larger, and this order is what gives DXT5
    // six steps between the two instead of four.
    out->alphas[0] = static_cast<u8>(255 - low);
    out->alphas[1] = static_cast<u8>(255 - high);
    // Sixteen indices of three bits fill the low 48 bits, which come first in memory on a
    // little-endian machine.
    std::memcpy(out->alphaIndices, &indices, sizeof out->alphaIndices);
    out->color = {{static_cast<u16>(color), static_cast<u16>(color >> 16)}, 0};
}

// Needs at least one block, as the first is unpacked unasked.
TrnColorBlock TrnBlockComposite(std::span<const TrnTileBlock* const> blocks) {
    Texels texels, upper;
    Unpack(blocks[0]->color, &texels);
    for (const TrnTileBlock* block : blocks.subspan(1)) {
        if (!block->alpha) continue;
        Unpack(block->color, &upper);
        u16 alphas[TEXELS];
        for (u32 i = 0; i < TEXELS; ++i)
            alphas[i] = static_cast<u16>((block->alpha >> i * 4 & 15) * 17);
        const auto blend = [&](u16* under, const u16* over) {
            // 258 rather than 257 makes up for the cut fraction: an opaque 1 gives 255 * 258 >> 16
            // = 1, while 255 * 257 = 65535 would drop to 0.
            for (u32 i = 0; i < TEXELS; ++i)
                under[i] = static_cast<u16>((over[i] * alphas[i] + under[i] * (255 - alphas[i])) * 258u >> 16);
        };
        blend(texels.red, upper.red);
        blend(texels.green, upper.green);
        blend(texels.blue, upper.blue);
    }
    return Pack(texels);
}

TrnColorBlock TrnBlockComposite3(const TrnTileBlock& low, const TrnTileBlock& middle, const TrnTileBlock& top) {
    constexpr u64 OPAQUE = ~u64{0};
    if (top.alpha == OPAQUE) return top.color;
    const TrnTileBlock* const blocks[] = {&low, &middle, &top};
    const std::span all(blocks);
    // An opaque middle hides the low block and can itself be the lowest, whose alpha is ignored.
    if (top.alpha) return TrnBlockComposite(middle.alpha == OPAQUE ? all.subspan(1) : all);
    if (middle.alpha == OPAQUE) return middle.color;
    return middle.alpha ? TrnBlockComposite(all.first(2)) : low.color;
}

TrnColorBlock TrnBlockHalve(const TrnColorBlock* source, u32 stride) {
    Texels half;
    const TrnColorBlock* const quarters[] = {source, source + 1, source + stride, source + stride + 1};
    for (u32 q = 0; q < 4; ++q) {
        Texels texels;
        Unpack(*quarters[q], &texels);
        // The first texel of this quarter's 2 x 2 corner: 0, 2, 8 and 10.
        const u32 to = q / 2 * 8 + q % 2 * 2;
        const auto shrink = [&](u16* out, const u16* in) {
            for (u32 row = 0; row < 2; ++row)
                for (u32 column = 0; column < 2; ++column) {
                    const u16* const at = in + row * 8 + column * 2;
                    out[to + row * 4 + column] = static_cast<u16>((at[0] + at[1] + at[4] + at[5]) / 4);
                }
        };
        shrink(half.red, texels.red);
        shrink(half.green, texels.green);
        shrink(half.blue, texels.blue);
    }
    return Pack(half);
}
