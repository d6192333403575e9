/*
 * Converts single pixels between their form in memory and ARGB 8888, with the format fixed at
 * compile time. Small colour fields share ImgPackedPixel, grey formats share ImgMakeGrey, and
 * writing paletted pixels goes through RGB 565. To get from one format to another, Read of the
 * first is followed by Write of the second. ImgChangePixels uses both of the same format to alter
 * an image in place.
 */
#pragma once
#include <cstring>

#include "Image/ImgAlphaInternal.h"
#include "Image/ImgFormat.h"
#include "Image/ImgPal.h"

// The uncompressed formats, each by three things: the word that a pixel takes in memory, how it's read as an
// ARGB 8888 colour and how it's written from one. Only paletted pixels look at the palette and its lookup.

template <u32 format>
struct ImgPixel;

template <>
struct ImgPixel<GR_FORMAT_ARGB8888> {
    using Word = u32;
    static GrColor Read(Word word, const GrColor*) { return word; }
    static Word Write(GrColor color, const u8*) { return color; }
};

template <>
struct ImgPixel<GR_FORMAT_XRGB8888> {
    using Word = u32;
    static GrColor Read(Word word, const GrColor*) { return word | 0xFF000000; }
    static Word Write(GrColor color, const u8*) { return color; }
};

template <>
struct ImgPixel<GR_FORMAT_ABGR8888> {
    using Word = u32;
    static GrColor Read(Word word, const GrColor*) {
        return (word & 0xFF00FF00) | (word & 0xFF) << 16 | (word >> 16 & 0xFF);
    }
    // Exchanging red and blue undoes itself, so reading serves for writing too: 0x11223344 becomes
    // 0x11443322 and back.
    static Word Write(GrColor color, const u8*) { return Read(color, nullptr); }
};

template <>
struct ImgPixel<GR_FORMAT_RGB888> {
    // Three single bytes leave no padding, so an array of words matches tightly packed pixels.
    struct Word {
        u8 blue, green, red;
    };
    static GrColor Read(Word word, const GrColor*) { return GrColorMake(word.red, word.green, word.blue); }
    static Word Write(GrColor color, const u8*) {
        return {static_cast<u8>(color), static_cast<u8>(color >> 8), static_cast<u8>(color >> 16)};
    }
};

template <>
struct ImgPixel<GR_FORMAT_BGR888> {
    struct Word {
        u8 red, green, blue;
    };
    static GrColor Read(Word word, const GrColor*) { return GrColorMake(word.red, word.green, word.blue); }
    static Word Write(GrColor color, const u8*) {
        return {static_cast<u8>(color >> 16), static_cast<u8>(color >> 8), static_cast<u8>(color)};
    }
};

// Fields of less than 8 bits; blue stands in the lowest one, alpha above red.
template <u32 redBits, u32 greenBits, u32 blueBits, u32 alphaBits>
struct ImgPackedPixel {
    using Word = u16;
    // Where each field starts, counted up from blue: 5, 11 and 16 for RGB 565, or 5, 10 and 15 for
    // ARGB 1555.
    static constexpr u32 GREEN = blueBits, RED = GREEN + greenBits, ALPHA = RED + redBits;

    template <u32 bits>
    static u32 Widen(u32 fields) {
        return EQ_UP(8, bits, fields & ((1 << bits) - 1));
    }
    static GrColor Read(u32 word, const GrColor*) {
        const u32 color =
            Widen<redBits>(word >> RED) << 16 | Widen<greenBits>(word >> GREEN) << 8 | Widen<blueBits>(word);
        if constexpr (alphaBits == 0) return color | 0xFF000000;
        // 0 - 1 has all bits set, so a set alpha bit gives 255 and a clear one 0. This needs a
        // word with no bits above ALPHA.
        if constexpr (alphaBits == 1) return color | (0 - (word >> ALPHA)) << 24;
        if constexpr (alphaBits > 1) return color | Widen<alphaBits>(word >> ALPHA) << 24;
    }
    static Word Write(GrColor color, const u8*) {
        u32 word = EQ_DN(redBits, 8, color >> 16 & 0xFF) << RED | EQ_DN(greenBits, 8, color >> 8 & 0xFF) << GREEN |
                   EQ_DN(blueBits, 8, color & 0xFF);
        // The top bit of alpha decides: 127 gives 0, 128 gives 1.
        if constexpr (alphaBits == 1) word |= color >> 31 << ALPHA;
        if constexpr (alphaBits > 1) word |= EQ_DN(alphaBits, 8, color >> 24) << ALPHA;
        return static_cast<Word>(word);
    }
};
template <>
struct ImgPixel<GR_FORMAT_ARGB4444> : ImgPackedPixel<4, 4, 4, 4> {};
template <>
struct ImgPixel<GR_FORMAT_ARGB1555> : ImgPackedPixel<5, 5, 5, 1> {};
template <>
struct ImgPixel<GR_FORMAT_RGB565> : ImgPackedPixel<5, 6, 5, 0> {};
template <>
struct ImgPixel<GR_FORMAT_RGB555> : ImgPackedPixel<5, 5, 5, 0> {};

constexpr GrColor ImgMakeGrey(u32 luminance, u32 alpha) {
    return alpha << 24 | luminance * 0x010101;
}

template <>
struct ImgPixel<GR_FORMAT_AL88> {
    using Word = u16;
    static GrColor Read(u32 word, const GrColor*) { return ImgMakeGrey(word & 0xFF, word >> 8); }
    static Word Write(GrColor color, const u8*) { return static_cast<Word>(ImgGetLuminance(color) | color >> 24 << 8); }
};

template <>
struct ImgPixel<GR_FORMAT_AL44> {
    using Word = u8;
    // Times 17 repeats the four bits: 0xA becomes 0xAA, and 0xF becomes 255.
    static GrColor Read(u32 word, const GrColor*) { return ImgMakeGrey((word & 0xF) * 17, (word >> 4) * 17); }
    static Word Write(GrColor color, const u8*) {
        return static_cast<Word>(EQ_DN(4, 8, ImgGetLuminance(color)) | EQ_DN(4, 8, color >> 24) << 4);
    }
};

template <>
struct ImgPixel<GR_FORMAT_L8> {
    using Word = u8;
    static GrColor Read(u32 word, const GrColor*) { return ImgMakeGrey(word, 255); }
    static Word Write(GrColor color, const u8*) { return static_cast<Word>(ImgGetLuminance(color)); }
};

// One byte serves as both brightness and alpha when read. Write comes from L8, so it stores the
// luminance and the colour's alpha is lost.
template <>
struct ImgPixel<GR_FORMAT_AL8> : ImgPixel<GR_FORMAT_L8> {
    static GrColor Read(u32 word, const GrColor*) { return ImgMakeGrey(word, word); }
};

template <>
struct ImgPixel<GR_FORMAT_A8> {
    using Word = u8;
    static GrColor Read(u32 word, const GrColor*) { return word << 24 | 0xFFFFFF; }
    static Word Write(GrColor color, const u8*) { return static_cast<Word>(color >> 24); }
};

template <>
struct ImgPixel<GR_FORMAT_P8> {
    using Word = u8;
    static GrColor Read(u32 word, const GrColor* palette) { return palette[word]; }
    // The lookup is indexed by RGB 565 colour, while a colour with an alpha under 128 gets the
    // entry at IMG_PAL_INVERSE_TRANSPARENT.
    static Word Write(GrColor color, const u8* lookup) {
        const u32 rgb565 = ImgPixel<GR_FORMAT_RGB565>::Write(color, nullptr);
        return lookup[color >> 31 ? rgb565 : IMG_PAL_INVERSE_TRANSPARENT];
    }
};

// Signed numbers: what stands for 0 in them stands for 128 in a colour.
template <>
struct ImgPixel<GR_FORMAT_VU88> {
    using Word = u16;
    // Flipping the top bit maps signed to unsigned: 0 to 128, -128 to 0 and 127 to 255. Blue has
    // no place in the word and reads as 255.
    static GrColor Read(u32 word, const GrColor*) { return GrColorMake((word & 0xFF) ^ 0x80, (word >> 8) ^ 0x80, 255); }
    static Word Write(GrColor color, const u8*) {
        return static_cast<Word>((color >> 16 & 0xFF) | (color & 0xFF00)) ^ 0x8080;
    }
};

template <>
struct ImgPixel<GR_FORMAT_UV88> {
    using Word = u16;
    // Red goes to the high byte and green to the low one, the reverse of VU88. There's no Read, so
    // this format can only be a target.
    static Word Write(GrColor color, const u8*) { return static_cast<Word>(color >> 8) ^ 0x8080; }
};

// Only the low byte of a brightness above 1 remains. Negative ones are black.
template <>
struct ImgPixel<GR_FORMAT_R32F> {
    using Word = f32;
    static GrColor Read(Word word, const GrColor*) {
        // The limit below is the largest f32 under 2^31, since casting more to i32 is undefined.
        // NaN fails the comparison and becomes 0. A word of 1.5 gives 382, whose low byte is 126.
        const f32 level = 255 * word;
        return ImgMakeGrey(static_cast<u32>(static_cast<i32>(level > 0 ? std::min(level, 2147483520.0f) : 0.0f)) & 0xFF,
                           255);
    }
};

// Changes tightly packed pixels in place.
template <class Pixel, class F>
ALWAYS_INLINE void ImgChangePixels(u8* bits, const Coord2u& dims, F change) {
    // Each pass changes all 16 words but copies back only those that hold pixels: 20 pixels take
    // two passes, and the second changes 12 leftover words for nothing. So the result of change
    // mustn't depend on how often it's called. Palette and lookup are null, which rules out P8.
    constexpr u32 CHUNK = 16;
    typename Pixel::Word words[CHUNK] = {};
    for (std::size_t left = std::size_t{dims.x} * dims.y; left;) {
        const std::size_t count = std::min<std::size_t>(left, CHUNK), bytes = count * sizeof(words[0]);
        std::memcpy(words, bits, bytes);
        for (u32 i = 0; i < CHUNK; ++i)
            words[i] = Pixel::Write(change(Pixel::Read(words[i], nullptr)), nullptr);
        std::memcpy(bits, words, bytes);
        bits += bytes;
        left -= count;
    }
}
