/*
 * Converts, blends and merges DXT blocks without unpacking whole images. AddBlocks enters the
 * converters in the table; each of them is a function for one block that ConvertBlocks runs over
 * an area. Most of these functions first ask GetCover, or test the half themselves, whether the
 * block is opaque or transparent throughout, and then skip it, copy it or write a constant. What
 * is left gets decoded to 16 colours, changed and compressed again. In blocks of 16 bytes the
 * alpha half comes first and the colour half second; a DXT1 block is a colour half alone.
 */
#include "Image/ImgAlphaInternal.h"
#include "Image/ImgBltInternal.h"
#include "Image/ImgDxtInternal.h"

// Converters between block formats. Halves of blocks move as they are wherever the destination can hold them;
// only what has to change its meaning is decoded and encoded again.

namespace {

constexpr u32 PIXELS = DXT_BLOCK_CX * DXT_BLOCK_CY;
// Blends that change only the colour or only the alpha. They serve both as template arguments and
// as flags in the table.
constexpr u32 BLEND_COLOR = GR_BLT_BLEND | GR_BLT_PRESERVE_DEST_ALPHA;
constexpr u32 BLEND_ALPHA = GR_BLT_BLEND | GR_BLT_PRESERVE_DEST_RGB;

// The first colour, 0xFFFF, is greater than the second, 0xFFFE, which stands for four colours; all
// indices are 0 and pick the first, white.
constexpr u64 WHITE_HALF = 0xFFFE'FFFF;
// The first colour is 1 and the second 0, so the block has four colours and no transparency. All
// indices are 1 and pick the second, black.
constexpr u64 OPAQUE_BLACK_HALF = 0x55555555'0000'0001;

void StoreHalf(u8* half, u64 bits) {
    // Copied as bytes, since a block need not be aligned for 64 bits.
    std::memcpy(half, &bits, sizeof bits);
}

constexpr u32 GetIndices(u64 colorHalf) {
    return static_cast<u32>(colorHalf >> 32);
}

// Bits 0 and 1 of every index that is 3 in a half of three colours, which DXT1 reads as transparent.
constexpr u32 GetTransparentPixels(u64 colorHalf) {
    // Keeps bit 0 of an index only if bit 1 is set too; the factor 3 then sets both. Indices 2 and
    // 3 in the lowest pixels are 1110 in binary: 1110 & 0111 & 0101 = 0100, times 3 is 1100.
    const u32 indices = GetIndices(colorHalf), odd = indices & indices >> 1 & 0x55555555;
    return ImgDxtHasFourColors(colorHalf) ? 0 : odd * 3;
}

// Whether all pixels of a block are opaque or transparent, as far as it shows without decoding.
enum ECover { COVER_MIXED, COVER_NONE, COVER_FULL };

// COVER_MIXED also stands for what can't be told quickly, so callers may take it only as a reason
// for the longer way, not as proof of mixed alpha.
template <u32 format>
ALWAYS_INLINE ECover GetCover(const u8* block) {
    const u64 half = ImgDxtLoadHalf(block);
    switch (ImgDxtGetCodec(format).alphaEnc) {
        case IMG_DXT_ALPHA_ONE_BIT:
            // Four colours leave no index for transparency. A block of three colours that doesn't
            // use index 3 is opaque as well, but counts as mixed.
            return ImgDxtHasFourColors(half)           ? COVER_FULL
                   : GetTransparentPixels(half) == ~0u ? COVER_NONE
                                                       : COVER_MIXED;
        case IMG_DXT_ALPHA_EXPLICIT:
            return half == ~u64{0} ? COVER_FULL : half == 0 ? COVER_NONE : COVER_MIXED;
        default:
            break;
    }
    // The 16 indices have 3 bits each, so index 1 everywhere is 001 repeated in 48 bits.
    constexpr u64 ALL_0 = 0, ALL_1 = 0x2492'4924'9249, ALL_7 = 0xFFFF'FFFF'FFFF;
    const u64 a0 = half & 0xFF, a1 = half >> 8 & 0xFF, indices = half >> 16;
    // Index 0 picks the first alpha. Index 7 means 255 only if the first alpha isn't greater than
    // the second; otherwise it is a value between them.
    if ((a0 == 255 && indices == ALL_0) || (a0 <= a1 && indices == ALL_7)) return COVER_FULL;
    // Index 1 picks the second alpha whatever the order of the two, index 0 the first.
    if ((a1 == 0 && indices == ALL_1) || (a0 == 0 && indices == ALL_0)) return COVER_NONE;
    return COVER_MIXED;
}

// Converts an area by a function for a single block.
template <u32 destFormat, u32 sourceFormat, void (*convertBlock)(u8* dest, const u8* source)>
MULTIVERSION void ConvertBlocks(const ImgBltArea& area) {
    // Counts pixels, while rows are found by blocks. A side of 6 takes two steps, so the last
    // block is converted whole.
    for (u32 y = 0; y < area.dims.y; y += DXT_BLOCK_CY) {
        u8* dest = area.DestRow(y / DXT_BLOCK_CY);
        const u8* source = area.SourceRow(y / DXT_BLOCK_CY);
        for (u32 x = 0; x < area.dims.x; x += DXT_BLOCK_CX) {
            convertBlock(dest, source);
            dest += ImgDxtGetBlockBytes(destFormat);
            source += ImgDxtGetBlockBytes(sourceFormat);
        }
    }
}

ALWAYS_INLINE void Compress(u8* block, GrColor* pixels, u32 alphaEnc, u32 colorMode) {
    u32 words[4];
    // Only as many words as the compressor reports are stored, so a block of 8 bytes doesn't spill
    // into its neighbour.
    const u32 count = ImgDxtCompressBlock(words, pixels, alphaEnc, colorMode);
    std::memcpy(block, words, count * sizeof(u32));
}

// ---- Blends ----

// An opaque source replaces what it covers, if it can be put there as it is.
template <u32 destFormat, u32 sourceFormat, u32 flags>
ALWAYS_INLINE bool CopyOpaque(u8* dest, const u8* source) {
    constexpr bool TO_DXT1 = destFormat == GR_FORMAT_DXT1;
    constexpr bool TO_PREMULTIPLIED = ImgDxtGetCodec(destFormat).colorMode == IMG_DXT_COLOR_PREMULTIPLIED;
    constexpr u32 SOURCE_BYTES = ImgDxtGetBlockBytes(sourceFormat), DEST_BYTES = ImgDxtGetBlockBytes(destFormat);
    // Opaque alpha is the greatest there is, so it replaces the old one without a comparison. Both
    // blocks need the same alpha encoding for this.
    if constexpr (flags == BLEND_ALPHA) {
        std::memcpy(dest, source, 8);
        return true;
    }
    if constexpr (flags == BLEND_COLOR) {
        // The colour must not depend on the alpha that stays.
        if (TO_PREMULTIPLIED || (TO_DXT1 && SOURCE_BYTES == 8)) return false;
        // Transparent pixels of a DXT1 block are marked in its colour half and would vanish with
        // it. Only four colours show that there are none.
        if (TO_DXT1 && !ImgDxtHasFourColors(ImgDxtLoadHalf(dest))) return false;
        // Counted from the end, the colour half is found in blocks of either size, and an alpha
        // half in front of it stays.
        std::memcpy(dest + DEST_BYTES - 8, source + SOURCE_BYTES - 8, 8);
        return true;
    }
    // From 16 bytes to 8 this skips the alpha half; with equal sizes it copies the whole block.
    // The source must not be the smaller one, or the offset would wrap.
    std::memcpy(dest, source + SOURCE_BYTES - DEST_BYTES, DEST_BYTES);
    return true;
}

template <u32 destFormat, u32 sourceFormat, u32 flags>
ALWAYS_INLINE void BlendBlock(u8* destBlock, const u8* sourceBlock) {
    constexpr ImgDxtCodec SOURCE = ImgDxtGetCodec(sourceFormat), DEST = ImgDxtGetCodec(destFormat);
    const ECover cover = GetCover<sourceFormat>(sourceBlock);
    // The block isn't even compressed again, so it loses no quality where the source shows
    // nothing.
    if (cover == COVER_NONE) return;
    if (cover == COVER_FULL && CopyOpaque<destFormat, sourceFormat, flags>(destBlock, sourceBlock)) return;

    GrColor source[PIXELS], dest[PIXELS];
    ImgDxtReadBlock(sourceBlock, SOURCE.alphaEnc).Store(source);
    ImgDxtReadBlock(destBlock, DEST.alphaEnc).Store(dest);
    for (u32 i = 0; i < PIXELS; ++i) {
        // Blending works on plain colours; Compress puts the destination's mode back at the end.
        // The source stays as it is stored, since the branch below picks the formula that fits it.
        dest[i] = ImgDxtUndoColorMode(dest[i], DEST.colorMode);
        const u32 weight = ImgAlphaToWeight(source[i] >> 24);
        GrColor color = dest[i] & 0xFFFFFF;
        if constexpr (flags != BLEND_ALPHA) {
            if constexpr (SOURCE.colorMode == IMG_DXT_COLOR_PREMULTIPLIED)
                color = ImgCombineColors(source[i], dest[i], [=](u32 s, u32 d) IMG_INLINE_LAMBDA {
                    // The source already contains its weight, so only the destination is scaled.
                    // Lossy colours can be brighter than their alpha allows: 200 + 100 is cut to
                    // 255 instead of running into the next channel.
                    return std::min(s + ImgBlendShare(IMG_FULL_WEIGHT - weight, d), 255u);
                });
            else
                color = ImgBlendColor(source[i], dest[i], weight);
        }
        // The greater alpha wins; they aren't added up. 100 over 60 stays 100, and 60 over 100
        // does too.
        const u32 alpha = flags == BLEND_COLOR ? dest[i] >> 24 : std::max(source[i] >> 24, dest[i] >> 24);
        dest[i] = color | alpha << 24;
    }
    Compress(destBlock, dest, DEST.alphaEnc, DEST.colorMode);
}

// A class around the function, because a template parameter can take a class template but not a
// function template.
template <u32 dest, u32 source, u32 flags>
struct Blend {
    static constexpr ImgBlitter* Convert = ConvertBlocks<dest, source, BlendBlock<dest, source, flags>>;
};

// ---- One half for another ----

template <u32 destFormat, u32 sourceFormat>
ALWAYS_INLINE void ReplaceAlphaHalf(u8* dest, const u8* source) {
    if constexpr (ImgDxtGetCodec(destFormat).alphaEnc == ImgDxtGetCodec(sourceFormat).alphaEnc) {
        std::memcpy(dest, source, 8);
    } else {
        // This branch reads interpolated alpha and writes explicit alpha, so it suits no other
        // pair of encodings. The colours stay 0 and aren't used.
        GrColor pixels[PIXELS] = {};
        ImgDxtDecodeAlphaInterp(pixels, source);
        u32 half[2];
        ImgDxtEncodeAlphaExplicit(half, pixels);
        std::memcpy(dest, half, 8);
    }
}

template <u32 dest, u32 source, u32>
struct ReplaceAlpha {
    static constexpr ImgBlitter* Convert = ConvertBlocks<dest, source, ReplaceAlphaHalf<dest, source>>;
};

// Opaque pixels of a block that changes show its smaller colour.
void ReplaceTransparentPixels(u8* dest, const u8* source) {
    const ECover cover = GetCover<GR_FORMAT_DXT1>(source);
    // Both are opaque or both transparent throughout, so the block can keep its colours in full.
    if (cover != COVER_MIXED && cover == GetCover<GR_FORMAT_DXT1>(dest)) return;
    const u64 color = ImgDxtLoadHalf(dest), a = color & 0xFFFF, b = color >> 16 & 0xFFFF;
    const u64 indices = GetTransparentPixels(ImgDxtLoadHalf(source));
    // With the smaller colour first, or two equal ones, the block has three colours and index 3 is
    // transparent. All other pixels get index 0, the smaller colour.
    StoreHalf(dest, std::min(a, b) | std::max(a, b) << 16 | indices << 32);
}

template <u32 dest, u32 source, u32>
struct ReplaceTransparency {
    static constexpr ImgBlitter* Convert = ConvertBlocks<dest, source, ReplaceTransparentPixels>;
};

// ---- From one format to another ----

template <u32 destFormat, u32 sourceFormat>
void TranscodeBlock(u8* dest, const u8* source);

template <>
void TranscodeBlock<GR_FORMAT_DXT3, GR_FORMAT_DXT1>(u8* dest, const u8* source) {
    const u64 color = ImgDxtLoadHalf(source);
    // Inverted, so that opaque pixels are 11 and transparent ones 00. The four steps below then
    // move the pairs apart, by half as far each time, until each lies at the bottom of its own 4
    // bits.
    u64 alphas = static_cast<u32>(~GetTransparentPixels(color));  // 2 bits for each pixel become 4
    alphas = (alphas | alphas << 16) & 0x0000'FFFF'0000'FFFF;
    alphas = (alphas | alphas << 8) & 0x00FF'00FF'00FF'00FF;
    alphas = (alphas | alphas << 4) & 0x0F0F'0F0F'0F0F'0F0F;
    alphas = (alphas | alphas << 2) & 0x3333'3333'3333'3333;
    // Repeats the pair in the two bits above it: 3 * 5 = 15 is opaque, 0 stays 0, and nothing
    // carries over to the next pixel.
    StoreHalf(dest, alphas * 5);
    StoreHalf(dest + 8, color);
}

template <>
void TranscodeBlock<GR_FORMAT_DXT5, GR_FORMAT_DXT1>(u8* dest, const u8* source) {
    const u64 color = ImgDxtLoadHalf(source);
    // Both alphas are 255 and all indices 7, which GetCover reads as opaque.
    u32 alphas[2] = {~0u, ~0u};
    if (!ImgDxtHasFourColors(color)) {
        GrColor pixels[PIXELS];
        ImgDxtReadBlock(source, IMG_DXT_ALPHA_ONE_BIT).Store(pixels);
        ImgDxtEncodeAlphaInterp(alphas, pixels);
    }
    std::memcpy(dest, alphas, 8);
    StoreHalf(dest + 8, color);
}

template <>
void TranscodeBlock<GR_FORMAT_DXT1, GR_FORMAT_DXT3>(u8* dest, const u8* source) {
    const u64 color = ImgDxtLoadHalf(source + 8);
    const ECover cover = GetCover<GR_FORMAT_DXT3>(source);
    if (cover == COVER_FULL) return StoreHalf(dest, color);
    // The factor writes the first colour twice, 0x1234 becoming 0x12341234. Equal colours stand
    // for three colours, in which the index 3 of all pixels is transparent.
    if (cover == COVER_NONE) return StoreHalf(dest, (color & 0xFFFF) * 0x10001 | u64{0xFFFFFFFF} << 32);
    GrColor pixels[PIXELS];
    ImgDxtReadBlock(source, IMG_DXT_ALPHA_EXPLICIT).Store(pixels);
    Compress(dest, pixels, IMG_DXT_ALPHA_ONE_BIT, IMG_DXT_COLOR_PLAIN);
}

template <>
void TranscodeBlock<GR_FORMAT_DXT1, GR_FORMAT_DXTL>(u8* dest, const u8* source) {
    // The alpha half is used as brightness here: full brightness leaves the colour half as it is,
    // none makes the block black.
    const ECover brightness = GetCover<GR_FORMAT_DXTL>(source);
    if (brightness == COVER_FULL) return StoreHalf(dest, ImgDxtLoadHalf(source + 8));
    if (brightness == COVER_NONE) return StoreHalf(dest, OPAQUE_BLACK_HALF);
    GrColor pixels[PIXELS];
    ImgDxtReadBlock(source, IMG_DXT_ALPHA_INTERP).Store(pixels);
    // The premultiplied mode makes the compressor scale the colours by the brightness that was
    // read as alpha, which is then left out of the block.
    Compress(dest, pixels, IMG_DXT_ALPHA_NONE, IMG_DXT_COLOR_PREMULTIPLIED);
}

template <>
void TranscodeBlock<GR_FORMAT_DXT3, GR_FORMAT_DXT5>(u8* dest, const u8* source) {
    ReplaceAlphaHalf<GR_FORMAT_DXT3, GR_FORMAT_DXT5>(dest, source);
    std::memcpy(dest + 8, source + 8, 8);
}

template <>
void TranscodeBlock<GR_FORMAT_DXT5, GR_FORMAT_DXTA>(u8* dest, const u8* source) {
    // Both formats encode alpha in the same way, so only a white colour half has to be added.
    std::memcpy(dest, source, 8);
    StoreHalf(dest + 8, WHITE_HALF);
}

template <u32 dest, u32 source, u32>
struct Transcode {
    static constexpr ImgBlitter* Convert = ConvertBlocks<dest, source, TranscodeBlock<dest, source>>;
};

}  // namespace

// A pair that isn't entered here or elsewhere in the table goes through ARGB 8888, so a missing
// line costs time and quality rather than the conversion itself.
void CImgBltTable::AddBlocks() {
    // converter, source, flags, destinations; plain copies stand in ImgBlt.cpp
    Add<Blend, GR_FORMAT_DXT1, GR_BLT_BLEND, GR_FORMAT_DXT1>();
    Add<Blend, GR_FORMAT_DXT2, GR_BLT_BLEND, GR_FORMAT_DXT2, GR_FORMAT_DXT3, GR_FORMAT_DXT1>();
    Add<Blend, GR_FORMAT_DXT3, GR_BLT_BLEND, GR_FORMAT_DXT3, GR_FORMAT_DXT1>();
    Add<Blend, GR_FORMAT_DXT4, GR_BLT_BLEND, GR_FORMAT_DXT4>();
    Add<Blend, GR_FORMAT_DXT5, GR_BLT_BLEND, GR_FORMAT_DXT5>();
    Add<Blend, GR_FORMAT_DXT1, BLEND_COLOR, GR_FORMAT_DXT1>();
    Add<Blend, GR_FORMAT_DXT2, BLEND_COLOR, GR_FORMAT_DXT2, GR_FORMAT_DXT3>();
    Add<Blend, GR_FORMAT_DXT3, BLEND_COLOR, GR_FORMAT_DXT3>();
    Add<Blend, GR_FORMAT_DXT4, BLEND_COLOR, GR_FORMAT_DXT4>();
    Add<Blend, GR_FORMAT_DXT5, BLEND_COLOR, GR_FORMAT_DXT5, GR_FORMAT_DXT1>();
    // CopyOpaque copies the alpha half under these flags without looking at the formats, so any
    // further pair must share its alpha encoding.
    Add<Blend, GR_FORMAT_DXT5, BLEND_ALPHA, GR_FORMAT_DXT5>();

    Add<ReplaceTransparency, GR_FORMAT_DXT1, GR_BLT_PRESERVE_DEST_RGB, GR_FORMAT_DXT1>();
    Add<ReplaceAlpha, GR_FORMAT_DXT3, GR_BLT_PRESERVE_DEST_RGB, GR_FORMAT_DXT3>();
    Add<ReplaceAlpha, GR_FORMAT_DXT5, GR_BLT_PRESERVE_DEST_RGB, GR_FORMAT_DXT5>();
    // The same half is decoded and encoded again for DXT3 but moves unchanged to DXT5.
    Add<ReplaceAlpha, GR_FORMAT_DXTA, GR_BLT_PRESERVE_DEST_RGB, GR_FORMAT_DXT3, GR_FORMAT_DXT5>();

    // Each pair needs its own specialization of TranscodeBlock; the general template has no body,
    // so a pair without one fails to link.
    Add<Transcode, GR_FORMAT_DXT1, 0, GR_FORMAT_DXT3, GR_FORMAT_DXT5>();
    Add<Transcode, GR_FORMAT_DXT3, 0, GR_FORMAT_DXT1>();
    Add<Transcode, GR_FORMAT_DXT5, 0, GR_FORMAT_DXT3>();
    Add<Transcode, GR_FORMAT_DXTA, 0, GR_FORMAT_DXT5>();
    Add<Transcode, GR_FORMAT_DXTL, 0, GR_FORMAT_DXT1>();
}
