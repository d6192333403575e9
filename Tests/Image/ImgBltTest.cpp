#include "Image/ImgBlt.h"

#include <gtest/gtest.h>

#include <cstring>
#include <random>
#include <vector>

#include "Image/ImgBltInternal.h"
#include "Image/ImgFormat.h"
#include "Image/ImgPal.h"
#include "Image/ImgReference.h"

namespace {

constexpr u32 BLT_FLAGS = 6;  // sets of flags with a meaning

// Random bytes, of which one half in four of 8 bytes is opaque, transparent or flat, as blocks often are.
std::vector<u8> MakeBits(std::mt19937& random, std::size_t bytes, u32 format) {
    std::vector<u8> bits(bytes);
    for (u8& byte : bits)
        byte = static_cast<u8>(random());
    static constexpr u64 HALVES[] = {
        0, ~u64{0}, 0xFF, 0x2492'4924'9249'00FF, 0xFFFF'FFFF'0001'0000, 0xFFFF'FFFF'F800'0800};
    for (std::size_t i = 0; i + 8 <= bytes && format != GR_FORMAT_R32F; i += 8)
        if (random() % 4 == 0) std::memcpy(&bits[i], &HALVES[random() % std::size(HALVES)], 8);
    for (std::size_t i = 0; i + 4 <= bytes && format == GR_FORMAT_R32F; i += 4) {
        const f32 value = static_cast<f32>(random() % 3000) / 1000.0f;
        std::memcpy(&bits[i], &value, 4);
    }
    return bits;
}

u32 RowBytes(u32 format, u32 width) {
    u32 pitch;
    ImgBltCalcPitches(format, width, 1, &pitch);
    return pitch;
}

std::string Describe(u32 dest, u32 source, u32 flags) {
    std::string text;
    for (const u32 format : {source, dest}) {
        for (const char16_t* c = ImgFmtGetName(format); *c; ++c)
            text += static_cast<char>(*c);
        text += format == source && text.find('>') == std::string::npos ? " > " : "";
    }
    return text + ", flags " + std::to_string(flags);
}

}  // namespace

TEST(ImgBlt, ConvertsEveryPairOfFormatsAsTheSlowReferenceDoes) {
    std::mt19937 random(1);
    const CImgBltTable& table = CImgBltTable::Get();
    GrColor palette[256];
    for (GrColor& color : palette)
        color = static_cast<GrColor>(random());
    u8* const lookup = ImgPalInverseCreate(palette);

    u32 direct = 0;
    for (u32 source = 0; source < GR_FORMATS; ++source) {
        for (u32 dest = 0; dest < GR_FORMATS; ++dest) {
            for (u32 flags = 0; flags < BLT_FLAGS; ++flags) {
                const bool isDirect = table.Find(dest, source, flags);
                direct += isDirect;
                if (!isDirect &&
                    !(table.Find(GR_FORMAT_ARGB8888, source, 0) && table.Find(dest, GR_FORMAT_ARGB8888, flags)))
                    continue;
                for (const Coord2u dims : {Coord2u{37, 10}, {2, 2}, {1, 5}}) {
                    // Rows have room to spare, which must stay as it was.
                    const u32 destPitch = RowBytes(dest, dims.x) + 12, sourcePitch = RowBytes(source, dims.x) + 8;
                    std::vector<u8> sourceBits = MakeBits(random, sourcePitch * dims.y, source);
                    std::vector<u8> destBits = MakeBits(random, destPitch * dims.y, dest);
                    std::vector<u8> expected = destBits;

                    const RefImage from = {sourceBits.data(), source, sourcePitch, palette, nullptr};
                    const RefImage to = {expected.data(), dest, destPitch, palette, lookup};
                    if (isDirect) {
                        RefConvert(to, from, dims, flags);
                    } else {
                        std::vector<u8> between(dims.x * dims.y * 4);
                        const RefImage hub = {between.data(), GR_FORMAT_ARGB8888, dims.x * 4, nullptr, nullptr};
                        RefConvert(hub, from, dims, 0);
                        RefConvert(to, hub, dims, flags);
                    }

                    u8* const destLevels[] = {destBits.data()};
                    const u8* const sourceLevels[] = {sourceBits.data()};
                    const u32 passes = ImgBlt(destLevels, palette, dest, &destPitch, sourceLevels, palette, source,
                                              &sourcePitch, dims, 1, flags);
                    EXPECT_EQ(passes, isDirect ? 1u : 2u);
                    const auto differs = std::mismatch(destBits.begin(), destBits.end(), expected.begin()).first;
                    ASSERT_EQ(differs, destBits.end())
                        << Describe(dest, source, flags) << ": byte " << differs - destBits.begin() << " of " << dims.x
                        << " x " << dims.y;
                }
            }
        }
    }
    EXPECT_EQ(direct, 171u);
    ImgPalInverseFree(lookup);
}
