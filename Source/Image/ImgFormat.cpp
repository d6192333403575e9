/*
 * Answers questions about pixel formats from one constant table, in which the format's number is
 * the index. Masks and pixel conversion both derive from channelBits, whose fields lie without
 * gaps from bit 0 upwards, and ImgFmtFindByMasks searches the table the other way. ImgCalcLevels
 * and ImgCalcLevelSize work out how many mip levels an image has and how many bytes each takes.
 */
#include "Image/ImgFormat.h"

#include <algorithm>
#include <bit>

#include "Base/Assert.h"
#include "Base/Math.h"

namespace {

constexpr u32 COLOR = IMG_FMT_PACKED_COLOR | IMG_FMT_COLOR;
constexpr u32 ALPHA = IMG_FMT_ALPHA | IMG_FMT_GRADED_ALPHA;
constexpr u32 ALPHA1 = IMG_FMT_ALPHA | IMG_FMT_ONE_BIT_ALPHA;
constexpr u32 LUMINANCE = IMG_FMT_PACKED_LUMINANCE | IMG_FMT_LUMINANCE;
constexpr u32 BLOCKS = IMG_FMT_COMPRESSED;
constexpr u32 REVERSED = IMG_FMT_REVERSED_ORDER;

struct FormatInfo {
    EGrFormat format;
    const char16_t* name;
    u32 flags;
    u8 bitsPerPixel;
    u8 alphaBits;
    u8 channelBits[4];  // of the packed fields from bit 0 upwards: blue, green, red, alpha
};

// The order has to be that of EGrFormat, since GetInfo uses the format as an index. Packed
// luminance formats keep their brightness in the third field, that of red, and leave blue and
// green at 0 bits.
constexpr FormatInfo s_formatInfo[] = {
    {GR_FORMAT_ARGB8888, u"ARGB 8888", COLOR | ALPHA, 32, 8, {8, 8, 8, 8}},
    {GR_FORMAT_XRGB8888, u"XRGB 8888", COLOR, 32, 8, {8, 8, 8, 0}},
    {GR_FORMAT_ARGB4444, u"ARGB 4444", COLOR | ALPHA, 16, 4, {4, 4, 4, 4}},
    {GR_FORMAT_ARGB1555, u"ARGB 1555", COLOR | ALPHA1, 16, 1, {5, 5, 5, 1}},
    {GR_FORMAT_RGB888, u"RGB 888", COLOR, 24, 0, {8, 8, 8, 0}},
    {GR_FORMAT_RGB565, u"RGB 565", COLOR, 16, 0, {5, 6, 5, 0}},
    {GR_FORMAT_RGB555, u"RGB 555", COLOR, 16, 0, {5, 5, 5, 0}},
    {GR_FORMAT_R32F, u"R 32F", IMG_FMT_LUMINANCE, 32, 0, {0, 0, 32, 0}},
    {GR_FORMAT_AL88, u"AL 88", LUMINANCE | ALPHA, 16, 8, {0, 0, 8, 8}},
    {GR_FORMAT_AL44, u"AL 44", LUMINANCE | ALPHA, 8, 4, {0, 0, 4, 4}},
    {GR_FORMAT_AL8, u"AL 8", LUMINANCE | ALPHA, 8, 8, {0, 0, 8, 0}},
    {GR_FORMAT_L8, u"L 8", LUMINANCE, 8, 0, {0, 0, 8, 0}},
    {GR_FORMAT_A8, u"A 8", IMG_FMT_PACKED_COLOR | ALPHA, 8, 8, {0, 0, 0, 8}},
    {GR_FORMAT_P8, u"P 8", IMG_FMT_PALETTED | IMG_FMT_COLOR | ALPHA1, 8, 1, {}},
    {GR_FORMAT_VU88, u"VU 88", IMG_FMT_BUMP, 16, 0, {}},
    {GR_FORMAT_DXT1, u"DXT1", BLOCKS | IMG_FMT_COLOR | ALPHA1, 4, 1, {}},
    {GR_FORMAT_DXT2, u"DXT2", BLOCKS | IMG_FMT_COLOR | ALPHA, 8, 4, {}},
    {GR_FORMAT_DXT3, u"DXT3", BLOCKS | IMG_FMT_COLOR | ALPHA, 8, 4, {}},
    {GR_FORMAT_DXT4, u"DXT4", BLOCKS | IMG_FMT_COLOR | ALPHA, 8, 4, {}},
    {GR_FORMAT_DXT5, u"DXT5", BLOCKS | IMG_FMT_COLOR | ALPHA, 8, 4, {}},
    {GR_FORMAT_DXTA, u"DXTA", BLOCKS | ALPHA, 4, 4, {}},
    {GR_FORMAT_DXTL, u"DXTL", BLOCKS | IMG_FMT_COLOR, 8, 0, {}},
    {GR_FORMAT_DXTN, u"DXTN", BLOCKS | IMG_FMT_NORMAL_MAP, 8, 0, {}},
    {GR_FORMAT_INTZ, u"INTZ", IMG_FMT_LUMINANCE, 32, 0, {24, 8, 0, 0}},
    {GR_FORMAT_ABGR8888, u"ABGR 8888", COLOR | ALPHA | REVERSED, 32, 8, {8, 8, 8, 8}},
    {GR_FORMAT_BGR888, u"BGR 888", COLOR | REVERSED, 24, 0, {8, 8, 8, 0}},
    {GR_FORMAT_UV88, u"UV 88", IMG_FMT_BUMP, 16, 0, {8, 8, 0, 0}},
};
// Stops the build when an entry is missing, doubled or out of place.
static_assert([] {
    u32 next = 0;
    for (const FormatInfo& info : s_formatInfo)
        if (info.format != next++) return false;
    return next == GR_FORMATS;
}());

const FormatInfo& GetInfo(u32 format) {
    ASSERT(format < GR_FORMATS);
    return s_formatInfo[format];
}

u64 RoundUp(u32 value, u32 multiple) {
    ASSERT(multiple);
    ASSERT(MathIsPow2(multiple));
    // The sum is taken in 64 bits, so a value near 2^32 doesn't wrap. Rounding 5 up to a multiple
    // of 4 gives 8 & ~3 = 8; the mask works for powers of two only.
    return (u64{value} + multiple - 1) & ~u64{multiple - 1};
}

// A channel that the format lacks reads as 255, so colours without alpha become opaque and A 8
// becomes white.
u32 WidenChannel(u32 value, u32 bits) {
    switch (bits) {
        case 0:
            return 255;
        case 1:
            return value ? 255 : 0;
        case 8:
            return value;
        default:
            return EQ_UP(8, bits, value);
    }
}

u32 NarrowChannel(u32 value, u32 bits) {
    switch (bits) {
        case 0:
            return 0;
        case 1:
            // The top bit decides: 127 becomes 0 and 128 becomes 1.
            return value >> 7;
        case 8:
            return value;
        default:
            return EQ_DN(bits, 8, value);
    }
}

}  // namespace

u32 ImgFmtClassify(u32 format) {
    return GetInfo(format).flags;
}
u32 ImgFmtGetBitsPerPixel(u32 format) {
    return GetInfo(format).bitsPerPixel;
}
u32 ImgFmtGetAlphaBits(u32 format) {
    return GetInfo(format).alphaBits;
}
const char16_t* ImgFmtGetName(u32 format) {
    return GetInfo(format).name;
}

Coord2u ImgFmtGetBlockDims(u32 format) {
    return ImgFmtClassify(format) & IMG_FMT_COMPRESSED ? Coord2u{4, 4} : Coord2u{1, 1};
}

u32 ImgFmtGetBlockBytes(u32 format) {
    const Coord2u block = ImgFmtGetBlockDims(format);
    // Other formats count as blocks of one pixel: 24 bits give 3 bytes, while DXT1 takes 4 * 16 /
    // 8 = 8.
    return ImgFmtGetBitsPerPixel(format) * block.x * block.y / 8;
}

ImgChannelMasks ImgFmtGetMasks(u32 format) {
    // AL 8 uses one byte as both brightness and alpha, which fields side by side can't express.
    if (format == GR_FORMAT_AL8) return {0, 0, 0xFF, 0xFF};
    if (format == GR_FORMAT_VU88) return {0, 0xFF00, 0xFF, 0};
    u32 masks[4], shift = 0;
    for (u32 channel = 0; channel < 4; ++channel) {
        const u32 bits = GetInfo(format).channelBits[channel];
        // RGB 565 gives 0x1F, 0x7E0 and 0xF800. The 32 bits of R 32F would be too far a shift for
        // a u32, both for its own mask and for the empty field after it.
        masks[channel] = static_cast<u32>(((u64{1} << bits) - 1) << shift);
        shift += bits;
    }
    return {masks[0], masks[1], masks[2], masks[3]};
}

// The first match in table order wins, so the masks of ARGB 8888 never lead to ABGR 8888, which
// has the same ones. Without a match the result is GR_FORMATS.
u32 ImgFmtFindByMasks(const ImgChannelMasks& masks, bool luminance) {
    const u32 wanted = luminance ? IMG_FMT_PACKED_LUMINANCE : IMG_FMT_PACKED_COLOR;
    u32 format = 0;
    while (format < GR_FORMATS && !(ImgFmtClassify(format) & wanted && ImgFmtGetMasks(format) == masks))
        ++format;
    return format;
}

// Unpacks the value into four channels, evens out colour against luminance and packs them again.
// 0x80 of L 8 becomes 0xFF808080 in ARGB 8888; 0xFF0000 of XRGB 8888 becomes 255 / 3 = 85 in L 8.
u32 ImgFmtConvertPixel(u32 destFormat, u32 sourceFormat, u32 value) {
    const FormatInfo& dest = GetInfo(destFormat);
    const FormatInfo& source = GetInfo(sourceFormat);
    ASSERT(dest.flags & (IMG_FMT_PACKED_COLOR | IMG_FMT_PACKED_LUMINANCE));
    // Packed formats have at most 8 bits in a channel, which keeps the shifts below in range; R
    // 32F with its 32 is kept out.
    ASSERT(source.flags & (IMG_FMT_PACKED_COLOR | IMG_FMT_PACKED_LUMINANCE));

    u32 channels[4];  // blue, green, red, alpha, each of 8 bits
    for (u32 i = 0, rest = value; i < 4; ++i) {
        const u32 bits = source.channelBits[i];
        channels[i] = WidenChannel(rest & ((1u << bits) - 1), bits);
        rest >>= bits;
    }

    const bool fromLuminance = source.flags & IMG_FMT_PACKED_LUMINANCE;
    const bool toLuminance = dest.flags & IMG_FMT_PACKED_LUMINANCE;
    // Red holds the brightness; blue and green have no bits in the source and were widened to 255.
    if (fromLuminance && !toLuminance) channels[0] = channels[1] = channels[2];
    if (toLuminance && !fromLuminance)
        channels[0] = channels[1] = channels[2] = (channels[0] + channels[1] + channels[2]) / 3;

    u32 result = 0;
    for (u32 i = 0, shift = 0; i < 4; ++i) {
        const u32 bits = dest.channelBits[i];
        if (bits) result |= NarrowChannel(channels[i], bits) << shift;
        shift += bits;
    }
    return result;
}

u32 ImgCalcLevels(const Coord2u& dims) {
    ASSERT(dims.x);
    ASSERT(dims.y);
    const u32 side = std::max(dims.x, dims.y);
    const u32 log2 = std::bit_width(side) - 1;
    // Adds a level when the side is at least one and a half times the power of two below it: 5 has
    // 3 levels, 6 has 4. A side of 1 must skip the test, whose shift would be by -1.
    const bool roundUp = log2 && !MathIsPow2(side) && side >> (log2 - 1) & 1;
    return log2 + 1 + roundUp;
}

// Each side is halved, kept at 1 or more and rounded up to whole blocks: level 1 of a 10 x 10 DXT1
// image is 5 x 5, stored as 8 x 8, thus 32 bytes.
u64 ImgCalcLevelSize(u32 bitsPerPixel, const Coord2u& blockDims, const Coord2u& dims, u32 level) {
    const auto side = [level](u32 side, u32 block) {
        // Shifting a u32 by 32 or more is undefined, so such levels are set to 0 before the
        // minimum of 1 applies.
        return RoundUp(std::max(level < 32 ? side >> level : 0, 1u), block);
    };
    // Two sides near 2^32 times the bits overflow 64 bits, so the product is taken in 128 and the
    // result capped at 2^56.
    const auto bits =
        static_cast<unsigned __int128>(side(dims.x, blockDims.x)) * side(dims.y, blockDims.y) * bitsPerPixel;
    return static_cast<u64>(std::min<unsigned __int128>(bits / 8, u64{1} << 56));
}

u64 ImgCalcLevelSize(u32 format, const Coord2u& dims, u32 level) {
    return ImgCalcLevelSize(ImgFmtGetBitsPerPixel(format), ImgFmtGetBlockDims(format), dims, level);
}
