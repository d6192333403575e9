/*
 * Decodes DXT blocks and makes halves that show one alpha or one colour. Alpha-only blocks go
 * through the alpha decoder; others are read whole, and then the colour mode is undone pixel by
 * pixel. The solid halves follow from the value by arithmetic, without a search.
 */
#include "Image/ImgDxt.h"

#include <algorithm>

#include "Base/Assert.h"
#include "Image/ImgDxtInternal.h"

MULTIVERSION void ImgDxtDecompressBlock(GrColor* pixels, const void* block, u32 alphaEnc, u32 colorMode) {
    if (alphaEnc < IMG_DXT_ALPHA_ONE_BIT || alphaEnc > IMG_DXT_ALPHA_INTERP) ASSERT_SWITCH(alphaEnc);
    if (colorMode == IMG_DXT_COLOR_ALPHA_ONLY) {
        // The alpha decoder keeps the colours it finds, so they must be 0 beforehand.
        std::fill_n(pixels, 16, 0);
        ImgDxtDecodeAlphaInterp(pixels, block);
        return;
    }
    ImgDxtReadBlock(block, alphaEnc).Store(pixels);
    for (u32 i = 0; i < 16; ++i)
        pixels[i] = ImgDxtUndoColorMode(pixels[i], colorMode);
}

static void ReplaceAlpha(GrColor* pixels, __m128i alphas) {
    const auto colors = ImgDxtRows::Make([=](u32 row) {
        return _mm_and_si128(_mm_loadu_si128(reinterpret_cast<const __m128i*>(pixels + row * DXT_BLOCK_CX)),
                             _mm_set1_epi32(0xFFFFFF));
    });
    ImgDxtAddAlpha(colors, alphas).Store(pixels);
}

void ImgDxtDecodeAlphaExplicit(GrColor* pixels, const void* block) {
    ReplaceAlpha(pixels, ImgDxtReadAlphaExplicit(ImgDxtLoadHalf(block)));
}

void ImgDxtDecodeAlphaInterp(GrColor* pixels, const void* block) {
    ReplaceAlpha(pixels, ImgDxtReadAlphaInterp(ImgDxtLoadHalf(block)));
}

void ImgDxtSolidAlphaBlock(u32* out, u32 alpha) {
    ASSERT(alpha <= 0xff);
    // Both endpoints are equal and all sixteen 3-bit indices are 0, so each pixel takes the first
    // alpha.
    out[0] = alpha | alpha << 8;
    out[1] = 0;
}

void ImgDxtSolidColorBlock(u32* out, GrColor color, bool threeColors) {
    // For each channel the colour lies between two values that can be stored, so many twelfths behind the lower
    // one. The endpoint that is nearer to it becomes "near", unless it meets a value exactly enough.
    u32 nearColor = 0, farColor = 0, distances = 0, apart = 0;
    for (const auto [shift, bits, place] : {std::array{0u, 5u, 0u}, {8u, 6u, 5u}, {16u, 5u, 11u}}) {
        const u32 value = color >> shift & 0xFF;
        const u32 lower = (value - (value >> bits)) >> (8 - bits);
        const u32 widened = EQ_UP(8, bits, lower);
        // An exact value gives 0, which also keeps lower + 1 in range: for 255 in 5 bits, lower is
        // 31 already. 103 lies between 99 and 107 and gives 4 * 12 / 8 = 6.
        const u32 twelfths = value == widened ? 0 : (value - widened) * 12 / (EQ_UP(8, bits, lower + 1) - widened);
        const u32 nearValue = lower + (twelfths >= 6),
                  farValue = lower + ((twelfths >= 2 && twelfths <= 5) || twelfths >= 10);
        nearColor |= nearValue << place;
        farColor |= farValue << place;
        if (nearValue != farValue) {
            distances += nearValue == lower ? twelfths : 12 - twelfths;
            ++apart;
        }
    }
    u32 distance = apart ? (distances + apart / 2) / apart : 0;  // of the colour from the near endpoint

    if (threeColors && (distance == 5 || distance == 6 || !apart)) {
        out[0] = std::min(nearColor, farColor) | std::max(nearColor, farColor) << 16;
        out[1] = 0xAAAAAAAA;
        return;
    }
    if (!apart) {  // four colours need two different endpoints
        // The exact colour stays one endpoint and the other moves by one. 0xFFFF can't grow, so
        // the near one shrinks, and distance 12 points at the far one; the swap below turns that
        // into 0.
        if (farColor == 0xFFFF) {
            --nearColor;
            distance = 12;
        } else {
            ++farColor;
        }
    }
    if (nearColor < farColor) {
        std::swap(nearColor, farColor);
        distance = 12 - distance;
    }
    out[0] = nearColor | farColor << 16;
    // The entries lie at 0, 4, 8 and 12 twelfths and have the indices 0, 2, 3 and 1; all 16 pixels
    // repeat the chosen index.
    out[1] = distance <= 1 ? 0 : distance <= 5 ? 0xAAAAAAAA : distance <= 9 ? 0xFFFFFFFF : 0x55555555;
}
