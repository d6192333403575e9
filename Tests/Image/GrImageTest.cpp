/*
 * Writes images to memory or to disk, reads them back and compares pixels, and checks scaling,
 * smaller levels and flipping on pictures of a few pixels. The Image struct holds the result of a
 * read or the source of a write and frees the bits at its end. Reading takes pointers for what the
 * caller wants to know: a null palette asks for plain colours, and null bits ask for the format
 * and size alone. The levels of an image lie in one block with the smallest first.
 */
#include "Image/GrImage.h"

#include <gtest/gtest.h>

#include <sys/resource.h>
#include <unistd.h>

#include <csignal>
#include <filesystem>

namespace {

// Either allocates its own bits or starts empty and is filled by a read through pointers to its
// fields. The palette has no release of its own.
struct Image {
    GrColor* palette = nullptr;  // comes first, because the next one sets it
    u8** bits = nullptr;
    u32 format = GR_FORMATS;
    Coord2u dims;
    u32 levels = 0;

    Image() = default;
    Image(u32 format, const Coord2u& dims, u32 levels = 1)
        : bits(GrImageAlloc(format, dims, levels, &palette)), format(format), dims(dims), levels(levels) {}
    // Two copies would free the same bits.
    Image(const Image&) = delete;
    ~Image() { GrImageFree(bits); }

    // Fits formats of four bytes a pixel only.
    u32* Pixels(u32 level = 0) const { return reinterpret_cast<u32*>(bits[level]); }
};

// Two colours in a palette, of which the second has the given alpha.
TArray<u8> WritePaletted(const char16_t* extension, u32 alpha) {
    const Image image(GR_FORMAT_P8, {4, 2});
    std::fill_n(image.palette, 256, GrColorMake(1, 2, 3));
    image.palette[9] = GrColorMake(40, 50, 60, alpha);
    // \11 is octal for 9, so the rows hold the indices 0 9 0 9 and 9 0 9 0.
    std::memcpy(image.bits[0], "\0\11\0\11\11\0\11\0", 8);
    TArray<u8> file;
    EXPECT_TRUE(GrImageWrite(file, extension, image.bits, image.palette, image.format, image.dims, 1));
    return file;
}

}  // namespace

TEST(GrImage, PalettesAreExpandedWhenNobodyAsksForThem) {
    // The last dot alone counts, and capitals make no difference.
    const TArray<u8> file = WritePaletted(u"picture.one.TGA", 128);
    Image paletted, expanded;
    ASSERT_TRUE(GrImageRead(file.Span(), &paletted.bits, &paletted.palette, &paletted.format, &paletted.dims));
    EXPECT_EQ(paletted.format, GR_FORMAT_P8);
    EXPECT_EQ(paletted.palette[9], GrColorMake(40, 50, 60, 128));
    ASSERT_TRUE(GrImageRead(file.Span(), &expanded.bits, nullptr, &expanded.format, &expanded.dims, &expanded.levels));
    EXPECT_EQ(expanded.format, GR_FORMAT_ARGB8888);
    EXPECT_EQ(expanded.dims, (Coord2u{4, 2}));
    EXPECT_EQ(expanded.levels, 1u);
    EXPECT_EQ(expanded.Pixels()[0], GrColorMake(1, 2, 3));
    // Pixel 4 begins the second row, where the index is 9.
    EXPECT_EQ(expanded.Pixels()[4], GrColorMake(40, 50, 60, 128));

    Image opaque;
    // The file is a temporary that lives until the end of this statement, long enough for the
    // read.
    ASSERT_TRUE(GrImageRead(WritePaletted(u"bmp", 255).Span(), &opaque.bits, nullptr, &opaque.format, &opaque.dims));
    EXPECT_EQ(opaque.format, GR_FORMAT_RGB888);
    // With alpha 255 throughout, three bytes a pixel are enough. Byte 3 begins the second pixel,
    // and blue comes first in memory.
    EXPECT_EQ(opaque.bits[0][3], 60);

    u32 format;
    Coord2u dims;
    ASSERT_TRUE(GrImageRead(file.Span(), nullptr, nullptr, &format, &dims));
    EXPECT_EQ(dims, (Coord2u{4, 2}));
    // The header of a TGA file has 18 bytes, so 17 are too few even for the size.
    EXPECT_FALSE(GrImageRead(file.Span().first(17), nullptr, nullptr, &format, &dims));
}

TEST(GrImage, TheExtensionChoosesTheKindOfFile) {
    const Image image(GR_FORMAT_DXT1, {8, 8}, 4);
    // Four levels of 8x8 in DXT1 take 4 + 1 + 1 + 1 = 7 blocks of 8 bytes. Starting at the
    // smallest level clears them all in one go.
    std::memset(image.bits[3], 0, 8 * 7);
    TArray<u8> file;
    const auto write = [&](const char16_t* name, u32 levels) {
        return GrImageWrite(file, name, image.bits, nullptr, image.format, image.dims, levels);
    };
    ASSERT_TRUE(write(u"a\\b.c\\d.dds", 0));
    // A DDS header takes 128 bytes. A level count of 0 writes all four levels, and 99 below is
    // accepted although there are no more than four.
    EXPECT_EQ(file.Count(), 128 + 8 * 7u);
    ASSERT_TRUE(write(u"atex", 99));
    EXPECT_EQ(std::memcmp(file.Data(), "ATEXDXT1", 8), 0);
    ASSERT_TRUE(write(u"ATTX", 1));
    EXPECT_EQ(std::memcmp(file.Data(), "ATTXDXT1", 8), 0);
    EXPECT_FALSE(write(u"png", 1));
    EXPECT_FALSE(write(u"bmp", 1));
    // The dot belongs to the folder, so this name has no extension. A name without any dot or
    // folder, such as atex, is taken as the extension itself.
    EXPECT_FALSE(write(u"a.b\\c", 1));
}

TEST(GrImage, ScalesFromAnyFormatToAnyOther) {
    const Image source(GR_FORMAT_RGB565, {4, 4}), dest(GR_FORMAT_L8, {2, 2});
    for (u32 i = 0; i < 16; ++i)
        reinterpret_cast<u16*>(source.bits[0])[i] = i % 4 < 2 ? 0xFFFF : 0;
    GrImageScale({.destBits = dest.bits,
                  .destFormat = dest.format,
                  .destDims = dest.dims,
                  .sourceBits = source.bits,
                  .sourceFormat = source.format,
                  .sourceDims = source.dims,
                  .sharpness = 0});
    // The left half is white and the right half black, so each pixel of dest covers one colour and
    // nothing may bleed across.
    EXPECT_EQ(std::memcmp(dest.bits[0], "\xFF\0\xFF\0", 4), 0);
}

TEST(GrImage, BuildsMipsFromTheLastLevelThatIsThere) {
    const Image image(GR_FORMAT_ARGB8888, {8, 2}, 4);
    for (u32 i = 0; i < 4; ++i)
        image.Pixels(1)[i] = 0xFF000000 | i * 0x101010;
    // Two levels count as present, so level 1 is the source and the unset level 0 does not matter.
    // Its greys 00, 10, 20 and 30 average to 08 and 28, and those to 18.
    GrImageBuildMips(image.bits, nullptr, image.format, 8, 2, 2, 0, 0);
    EXPECT_EQ(image.Pixels(2)[0], 0xFF080808);
    EXPECT_EQ(image.Pixels(2)[1], 0xFF282828);
    EXPECT_EQ(image.Pixels(3)[0], 0xFF181818);
}

TEST(GrImage, FlipsAllLevels) {
    const Image image(GR_FORMAT_L8, {2, 2}, 2);
    std::memcpy(image.bits[0], "\1\2\3\4", 4);
    // The flips add up: 1 swaps the columns, and 2 then swaps the rows of that result.
    GrImageFlip(image.bits, image.format, image.dims, 0, 1);
    EXPECT_EQ(std::memcmp(image.bits[0], "\2\1\4\3", 4), 0);
    GrImageFlip(image.bits, image.format, image.dims, 0, 2);
    EXPECT_EQ(std::memcmp(image.bits[0], "\4\3\2\1", 4), 0);
}

TEST(GrImage, FilesComeBackAsTheyWereWritten) {
    const std::filesystem::path path =
        std::filesystem::temp_directory_path() / ("image" + std::to_string(getpid()) + ".psd");
    const std::u16string name = path.u16string();
    const Image image(GR_FORMAT_ARGB8888, {3, 2});
    for (u32 i = 0; i < 6; ++i)
        image.Pixels()[i] = i * 0x12345678;
    ASSERT_TRUE(GrImageWriteFile(name.c_str(), image.bits, nullptr, image.format, image.dims, 1));
    Image read;
    ASSERT_TRUE(GrImageReadFile(name.c_str(), &read.bits, nullptr, &read.format, &read.dims));
    ASSERT_EQ(read.dims, image.dims);
    EXPECT_EQ(std::memcmp(read.bits[0], image.bits[0], 24), 0);
    std::filesystem::remove(path);
    EXPECT_FALSE(GrImageReadFile(u"missing.psd", nullptr, nullptr, &read.format, &read.dims));
    EXPECT_FALSE(GrImageWriteFile(u"missing/folder/a.psd", image.bits, nullptr, image.format, image.dims, 1));
}

TEST(GrImage, AFullDiskCostsThePictureOnly) {
    const std::filesystem::path path =
        std::filesystem::temp_directory_path() / ("full" + std::to_string(getpid()) + ".bmp");
    const Image image(GR_FORMAT_RGB888, {64, 64});
    // Going over the limit raises SIGXFSZ, which would end the process. Ignored, it leaves a write
    // that fails as on a full disk.
    const auto onTooLarge = std::signal(SIGXFSZ, SIG_IGN);
    rlimit limit;
    getrlimit(RLIMIT_FSIZE, &limit);
    // The pixels take 64 * 64 * 3 = 12288 bytes, so the file fails partway. The hard limit is
    // kept, because an ordinary process could not raise it again.
    const rlimit full = {4096, limit.rlim_max};
    setrlimit(RLIMIT_FSIZE, &full);
    EXPECT_FALSE(GrImageWriteFile(path.u16string().c_str(), image.bits, nullptr, image.format, image.dims, 1));
    setrlimit(RLIMIT_FSIZE, &limit);
    std::signal(SIGXFSZ, onTooLarge);
    // The part that was written before the failure must not stay behind.
    EXPECT_FALSE(std::filesystem::exists(path));
}
