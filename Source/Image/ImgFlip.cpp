/*
 * Mirrors or flips the levels of an image in place, in one of three ways. Where the turned sides
 * are whole blocks, TurnUnits moves pixels or blocks and TurnBlock then turns the inside of each
 * block. A level within a single block needs TurnBlock alone. From the first level that fits
 * neither way, ImgChangeLevels hands the rest to TurnUnits as pixels of 4 bytes.
 */
#include "Image/ImgFlip.h"

#include <algorithm>
#include <cstring>

#include "Image/ImgBltInternal.h"
#include "Image/ImgDxt.h"
#include "Image/ImgFormat.h"

namespace {

struct Turn {
    bool mirror, flip;
};

// ---- Pixels, or whole blocks taken as pixels ----

template <u32 bytes>
void TurnUnits(u8* bits, const Coord2u& count, Turn turn) {
    struct Unit {
        u8 bytes_[bytes];
    };
    Unit* const units = reinterpret_cast<Unit*>(bits);
    const auto row = [&](u32 y) { return units + std::size_t{y} * count.x; };
    // Swapping stops at half the height, so an odd count leaves the middle row where it is.
    if (turn.flip)
        for (u32 y = 0; y < count.y / 2; ++y)
            std::swap_ranges(row(y), row(y + 1), row(count.y - 1 - y));
    if (turn.mirror)
        for (u32 y = 0; y < count.y; ++y)
            std::reverse(row(y), row(y + 1));
}

void TurnUnits(u8* bits, u32 unitBytes, const Coord2u& count, Turn turn) {
    switch (unitBytes) {
        case 1:
            return TurnUnits<1>(bits, count, turn);
        case 2:
            return TurnUnits<2>(bits, count, turn);
        case 3:
            return TurnUnits<3>(bits, count, turn);
        case 4:
            return TurnUnits<4>(bits, count, turn);
        case 8:
            return TurnUnits<8>(bits, count, turn);
        case 16:
            return TurnUnits<16>(bits, count, turn);
        default:
            ASSERT_SWITCH(unitBytes);
    }
}

// ---- The inside of blocks ----

// Moves the fields of the first dims.x columns and dims.y rows of pixels; the fields begin at `shift`.
void TurnFields(u8* half, u32 shift, u32 fieldBits, const Coord2u& dims, Turn turn) {
    // Fields are read from `old` and written to `turned`, so none is overwritten before it has
    // been moved. Mirroring four columns of 2 bits from bit 32 brings bits 38 and 39 down to 32
    // and 33. Bits below `shift`, which hold the endpoints, and fields outside `dims` keep their
    // values.
    u64 old;
    std::memcpy(&old, half, sizeof old);
    u64 turned = old;
    const u64 mask = (1 << fieldBits) - 1;
    for (u32 y = 0; y < dims.y; ++y) {
        for (u32 x = 0; x < dims.x; ++x) {
            const u32 fromX = turn.mirror ? dims.x - 1 - x : x, fromY = turn.flip ? dims.y - 1 - y : y;
            const u32 to = shift + (y * DXT_BLOCK_CX + x) * fieldBits;
            const u32 from = shift + (fromY * DXT_BLOCK_CX + fromX) * fieldBits;
            turned = (turned & ~(mask << to)) | (old >> from & mask) << to;
        }
    }
    std::memcpy(half, &turned, sizeof turned);
}

void TurnBlock(u8* block, u32 format, const Coord2u& dims, Turn turn) {
    const ImgDxtCodec codec = ImgDxtGetCodec(format);
    if (codec.alphaEnc == IMG_DXT_ALPHA_EXPLICIT) TurnFields(block, 0, 4, dims, turn);
    if (codec.alphaEnc == IMG_DXT_ALPHA_INTERP) TurnFields(block, 16, 3, dims, turn);
    // The colour half is the last 8 bytes: offset 0 in a block of 8, offset 8 in one of 16. Its
    // indices begin at bit 32.
    if (codec.colorMode != IMG_DXT_COLOR_ALPHA_ONLY)
        TurnFields(block + ImgDxtGetBlockBytes(format) - 8, 32, 2, dims, turn);
}

}  // namespace

void ImgFlip(u8* const* bits, u32 format, const Coord2u& dims, u32 levels, bool mirror, bool flip) {
    if (!mirror && !flip) return;
    if (format == GR_FORMAT_DXTN) ASSERT_SWITCH(format);
    const Turn turn = {mirror, flip};
    const Coord2u block = ImgFmtGetBlockDims(format);
    const u32 unitBytes = ImgFmtGetBlockBytes(format);
    Coord2u levelDims = dims;
    u32 level = 0;

    // Only an axis that is turned has to be whole: 8 x 6 pixels can be mirrored by blocks, since
    // the rows keep their place, but not flipped.
    const auto isWhole = [&] { return (!mirror || !(levelDims.x % block.x)) && (!flip || !(levelDims.y % block.y)); };
    for (; level < levels && isWhole(); ++level, levelDims = ImgHalveDims(levelDims)) {
        const Coord2u count = {(levelDims.x + block.x - 1) / block.x, (levelDims.y + block.y - 1) / block.y};
        TurnUnits(bits[level], unitBytes, count, turn);
        if (block.x > 1)
            for (std::size_t i = 0; i < std::size_t{count.x} * count.y; ++i)
                TurnBlock(bits[level] + i * unitBytes, format, block, turn);
    }
    // Passing levelDims instead of the block's size keeps a 2 x 2 level in the top left corner of
    // its block.
    for (; level < levels && levelDims.x <= block.x && levelDims.y <= block.y;
         ++level, levelDims = ImgHalveDims(levelDims))
        TurnBlock(bits[level], format, levelDims, turn);
    if (level == levels) return;
    // `levelDims` already belongs to `level`, the first of those left.
    ImgChangeLevels(bits + level, format, levelDims, levels - level,
                    [=](u8* pixels, const Coord2u& count) { TurnUnits(pixels, sizeof(GrColor), count, turn); });
}
