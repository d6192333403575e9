#pragma once
#include <span>
#include <utility>

#include "Base/Types.h"

// Works on textures while they are compressed: blocks of 4 x 4 texels as DXT stores them. The land puts its pictures
// together from these, and no texel is ever unpacked into an image.

struct TrnColorBlock {  // DXT1, and the second half of the others
    u16 colors[2];      // RGB 5-6-5
    u32 indices;        // two bits for each texel, row by row; all four colours are always opaque
    bool operator==(const TrnColorBlock&) const = default;
    // So that it looks the same as DXT1, where a lower first colour means that the last index is transparent.
    void Order() {
        if (colors[0] < colors[1]) {
            std::swap(colors[0], colors[1]);
            indices ^= 0x55555555;
        }
        if (colors[0] == colors[1]) indices = 0;
    }
};
struct TrnTileBlock {  // DXT3
    u64 alpha;         // four bits for each texel
    TrnColorBlock color;
};
struct TrnLightBlock {  // DXT5
    u8 alphas[2];
    u8 alphaIndices[6];
    TrnColorBlock color;
};
static_assert(sizeof(TrnColorBlock) == 8 && sizeof(TrnTileBlock) == 16 && sizeof(TrnLightBlock) == 16);

// 4 x 4 light values at `stride` become darkness in the alpha; `color` is the shadow's, in both halves of the word. The
// means of 2 x 2 values go to `smaller`, at the same stride.
void TrnBlockEncodeLight(const u8* light, u32 stride, u32 color, TrnLightBlock* out, u8* smaller);

// Blocks one over the other, from the lowest, whose alpha doesn't count.
TrnColorBlock TrnBlockComposite(std::span<const TrnTileBlock* const> blocks);
TrnColorBlock TrnBlockComposite3(const TrnTileBlock& low, const TrnTileBlock& middle, const TrnTileBlock& top);

// Two blocks side by side and the two under them, `stride` blocks further, at half their size.
TrnColorBlock TrnBlockHalve(const TrnColorBlock* source, u32 stride);
