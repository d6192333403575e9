/*
 * Tests the probing, reading and writing of image files in several formats. A Kind joins the
 * functions for one format, so many tests run the same steps over a table: load or write a file,
 * probe it, allocate an Image from the info, read into it and compare. The probe has to come
 * first, as both the allocation and the reader need its info. Other tests patch single bytes of
 * written files, to reach variants that the writers don't produce and headers that must be
 * refused.
 */
#include "Image/ImgFile.h"

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <vector>

#include "Image/ImgBlt.h"
#include "Image/ImgMem.h"
#include "Image/ImgPal.h"

// Files that another program has written show one picture, of 13 x 7 pixels (DDS files of 16 x 8). They are the
// fuzz targets' seeds, too.

namespace {

using Probe = std::optional<ImgFileInfo> (*)(std::span<const u8> data);
using Reader = bool (*)(std::span<const u8> data, const ImgFileInfo& info, u8* const* levels, GrColor* palette);
using Writer = bool (*)(TArray<u8>& output, const u8* const* levels, const GrColor* palette, const ImgFileInfo& info);

// The name is also the folder of the samples below Tests/Fuzz. BMP and RLE share one, since they
// differ just in the writer.
struct Kind {
    const char* name;
    Probe probe;
    Reader read;
    Writer write;
};
constexpr Kind BMP = {"ImgBmp", ImgBmpProbe, ImgBmpRead, ImgBmpWrite};
constexpr Kind RLE = {"ImgBmp", ImgBmpProbe, ImgBmpRead, ImgBmpRleWrite};
constexpr Kind TGA = {"ImgTga", ImgTgaProbe, ImgTgaRead, ImgTgaWrite};
constexpr Kind PCX = {"ImgPcx", ImgPcxProbe, ImgPcxRead, ImgPcxWrite};
constexpr Kind DCX = {"ImgPcx", ImgDcxProbe, ImgDcxRead, ImgDcxWrite};
constexpr Kind PSD = {"ImgPsd", ImgPsdProbe, ImgPsdRead, ImgPsdWrite};
constexpr Kind DDS = {"ImgDds", ImgDdsReadHeader, ImgDdsReadLevels, ImgDdsWrite};

struct Image {
    Image() = default;
    // Asks for room for all levels with 0, while info.levels says how many are in use. Freeing
    // levels is the whole clean-up; the palette isn't freed separately.
    Image(const ImgFileInfo& info) : info(info), levels(ImgMemAlloc(info.format, info.dims, 0, &palette)) {}
    Image(Image&& other) { *this = std::move(other); }
    Image& operator=(Image&& other) {
        info = other.info;
        palette = other.palette;
        // The swap hands the old pixels to the other image, whose destructor frees them, so each
        // allocation keeps one owner. In the move constructor levels is still null, and null is
        // what the other gets.
        std::swap(levels, other.levels);
        return *this;
    }
    ~Image() { MemFree(levels); }

    // As ARGB 8888, whatever the format.
    GrColor At(u32 level, u32 x, u32 y) const {
        const u32 width = std::max(info.dims.x >> level, 1u);
        // Copies whole bytes into the low end of value. A block-compressed image has to go through
        // Unpack first, since its pixels have no bytes of their own.
        const u32 bytes = ImgFmtGetBitsPerPixel(info.format) / 8;
        u32 value = 0;
        std::memcpy(&value, levels[level] + (y * width + x) * bytes, bytes);
        return palette ? palette[value] : ImgFmtConvertPixel(GR_FORMAT_ARGB8888, info.format, value);
    }

    ImgFileInfo info;
    // Has to stand before levels: members are initialised in this order, and ImgMemAlloc sets the
    // palette while levels is initialised. The other way round, the nullptr would overwrite it.
    GrColor* palette = nullptr;
    u8** levels = nullptr;
};

std::vector<u8> LoadFile(const std::string& name) {
    std::filesystem::path folder = std::filesystem::current_path();  // the project's or one inside it
    // Climbs until Tests/Fuzz is found; a root has no relative path, which ends the search. A file
    // that can't be opened fails the test.
    while (!exists(folder / "Tests/Fuzz") && folder.has_relative_path())
        folder = folder.parent_path();
    std::ifstream file(folder / "Tests/Fuzz" / name, std::ios::binary);
    EXPECT_TRUE(file) << name;
    return {std::istreambuf_iterator<char>(file), {}};
}

// Null levels in the result mean that the probe or the reader has refused the data.
Image Read(const Kind& kind, std::span<const u8> data) {
    const std::optional<ImgFileInfo> info = kind.probe(data);
    if (!info) return {};
    Image image(*info);
    return kind.read(data, *info, image.levels, image.palette) ? std::move(image) : Image();
}

Image Read(const Kind& kind, const TArray<u8>& data) {
    return Read(kind, data.Span());
}

Image Unpack(const Image& packed) {
    Image image({GR_FORMAT_ARGB8888, packed.info.dims, 1});
    ImgBlt(image.levels, nullptr, GR_FORMAT_ARGB8888, nullptr, packed.levels, nullptr, packed.info.format, nullptr,
           packed.info.dims, 1, 0);
    return image;
}

// No channel overflows up to 16 x 8: at x = 15 and y = 7 red is 240, green 224 and alpha 255 - 135
// - 49 = 71.
GrColor Picture(u32 x, u32 y) {
    return GrColorMake(x * 16, y * 32, (x ^ y) * 16, 255 - x * 9 - y * 7);
}

bool IsNear(GrColor a, GrColor b, i32 tolerance) {
    for (u32 shift = 0; shift < 32; shift += 8) {
        if (std::abs(static_cast<i32>(a >> shift & 0xFF) - static_cast<i32>(b >> shift & 0xFF)) > tolerance)
            return false;
    }
    return true;
}

// A picture with runs, with noise and with all values, in a format that isn't paletted or DXT.
Image MakeImage(u32 format, const Coord2u& dims, u32 levels = 1) {
    Image image({format, dims, levels});
    if (image.palette) {
        for (u32 i = 0; i < IMG_PAL_COLORS; ++i)
            image.palette[i] = GrColorMake(i, 255 - i, i / 2);
    }
    for (u32 level = 0; level < levels; ++level) {
        const u64 bytes = ImgCalcLevelSize(format, dims, level);
        // Of every 64 bytes 20 are 7, ten are 200 and the others keep changing, so packers meet
        // long runs as well as bare values.
        for (u64 i = 0; i < bytes; ++i)
            image.levels[level][i] = static_cast<u8>(i % 64 < 20 ? 7 : i % 64 < 30 ? 200 : i * i * 31 >> 3);
    }
    return image;
}

void ExpectSame(const Image& a, const Image& b) {
    // A failure leaves just this function, but before null levels would be read.
    ASSERT_TRUE(a.levels && b.levels);
    EXPECT_EQ(a.info, b.info);
    for (u32 level = 0; level < a.info.levels; ++level) {
        EXPECT_EQ(std::memcmp(a.levels[level], b.levels[level], ImgCalcLevelSize(a.info.format, a.info.dims, level)), 0)
            << "level " << level;
    }
    if (a.palette) {
        EXPECT_EQ(std::memcmp(a.palette, b.palette, IMG_PAL_COLORS * sizeof(GrColor)), 0);
    }
}

}  // namespace

TEST(ImgFile, ReadsWhatOthersHaveWritten) {
    const struct {
        Kind kind;
        const char* name;
        u32 format;
        i32 tolerance = 0;
        u32 grid = 1;  // all pixels of such a square are alike
    } cases[] = {
        {BMP, "rgb.bmp", GR_FORMAT_RGB888},
        {BMP, "rgb-v5.bmp", GR_FORMAT_RGB888},
        {BMP, "argb.bmp", GR_FORMAT_ARGB8888},
        {BMP, "rgb565.bmp", GR_FORMAT_RGB565, 8},
        {BMP, "argb4444.bmp", GR_FORMAT_ARGB4444, 16},
        {BMP, "palette.bmp", GR_FORMAT_P8},
        {TGA, "rgb.tga", GR_FORMAT_RGB888},
        {TGA, "argb.tga", GR_FORMAT_ARGB8888},
        {TGA, "argb-rle.tga", GR_FORMAT_ARGB8888},
        {TGA, "palette.tga", GR_FORMAT_P8},
        {PCX, "rgb.pcx", GR_FORMAT_RGB888},
        {PCX, "palette.pcx", GR_FORMAT_P8},
        {PSD, "rgb.psd", GR_FORMAT_RGB888},
        {PSD, "argb.psd", GR_FORMAT_ARGB8888},
        {PSD, "argb-rle.psd", GR_FORMAT_ARGB8888},
        {PSD, "palette.psd", GR_FORMAT_P8},
        {DDS, "rgb.dds", GR_FORMAT_RGB888},
        {DDS, "argb.dds", GR_FORMAT_ARGB8888},
        {DDS, "dxt1.dds", GR_FORMAT_DXT1, 8, 4},
        {DDS, "dxt5.dds", GR_FORMAT_DXT5, 8, 4},
    };
    for (const auto& test : cases) {
        SCOPED_TRACE(test.name);
        Image image = Read(test.kind, LoadFile(std::string(test.kind.name) + "/" + test.name));
        ASSERT_EQ(image.info.format, test.format);
        // Comes after the check of the format, because Unpack returns an image with an info of its
        // own.
        if (ImgFmtClassify(test.format) & IMG_FMT_COMPRESSED) image = Unpack(image);
        // Compares pointers, not text: the cases hold copies of DDS, so the name is the same
        // pointer.
        EXPECT_EQ(image.info.dims, (test.kind.name == DDS.name ? Coord2u{16, 8} : Coord2u{13, 7}));
        // Formats without graded alpha must come back opaque, whatever alpha the picture has
        // there.
        const u32 opaque = ImgFmtClassify(test.format) & IMG_FMT_GRADED_ALPHA ? 0 : 0xFF000000;
        for (u32 y = 0; y < image.info.dims.y; ++y) {
            for (u32 x = 0; x < image.info.dims.x; ++x) {
                // With a grid of 4 each DXT block has the colour of its upper left pixel: x = 6 is
                // compared with x = 4.
                const GrColor expected = Picture(x / test.grid * test.grid, y / test.grid * test.grid) | opaque;
                ASSERT_TRUE(IsNear(image.At(0, x, y), expected, test.tolerance))
                    << x << "," << y << ": " << std::hex << image.At(0, x, y) << " for " << expected;
            }
        }
    }
}

TEST(ImgFile, ReadsGreyAndPackedFilesOfOthers) {
    const struct {
        Kind kind;
        const char* name;
        u32 format, step;  // the picture's red, in steps of 1 or 64
    } cases[] = {{BMP, "rle.bmp", GR_FORMAT_P8, 64},
                 {TGA, "grey.tga", GR_FORMAT_L8, 1},
                 {TGA, "grey-rle.tga", GR_FORMAT_L8, 64},
                 {PSD, "grey.psd", GR_FORMAT_L8, 1}};
    for (const auto& test : cases) {
        SCOPED_TRACE(test.name);
        const Image image = Read(test.kind, LoadFile(std::string(test.kind.name) + "/" + test.name));
        ASSERT_EQ(image.info, (ImgFileInfo{test.format, {13, 7}, 1}));
        for (u32 i = 0; i < 13 * 7; ++i) {
            // At x = 5 a step of 1 gives 20, while a step of 64 gives 80 / 64 * 64 = 64. Up to
            // four neighbours are then alike, which makes runs.
            const u32 x = i % 13, grey = test.step == 1 ? x * 4 : x * 16 / 64 * 64;
            EXPECT_EQ(image.At(0, x, i / 13), GrColorMake(grey, grey, grey)) << x;
        }
    }
}

TEST(ImgFile, ReadsBackWhatItWrites) {
    const struct {
        Kind kind;
        std::vector<u32> formats;
    } cases[] = {
        {BMP, {GR_FORMAT_XRGB8888, GR_FORMAT_RGB888, GR_FORMAT_RGB565, GR_FORMAT_RGB555, GR_FORMAT_P8}},
        {RLE, {GR_FORMAT_XRGB8888, GR_FORMAT_RGB888, GR_FORMAT_RGB565, GR_FORMAT_RGB555, GR_FORMAT_P8}},
        {TGA,
         {GR_FORMAT_ARGB8888, GR_FORMAT_ARGB1555, GR_FORMAT_RGB888, GR_FORMAT_RGB555, GR_FORMAT_L8, GR_FORMAT_A8,
          GR_FORMAT_P8}},
        {PCX, {GR_FORMAT_RGB888, GR_FORMAT_L8, GR_FORMAT_P8}},
        {PSD, {GR_FORMAT_ARGB8888, GR_FORMAT_RGB888, GR_FORMAT_L8, GR_FORMAT_P8}},
        {DDS,
         {GR_FORMAT_ARGB8888, GR_FORMAT_XRGB8888, GR_FORMAT_ARGB4444, GR_FORMAT_ARGB1555, GR_FORMAT_RGB888,
          GR_FORMAT_RGB565, GR_FORMAT_RGB555, GR_FORMAT_AL88, GR_FORMAT_AL44, GR_FORMAT_AL8, GR_FORMAT_L8, GR_FORMAT_A8,
          GR_FORMAT_VU88, GR_FORMAT_DXT1, GR_FORMAT_DXT5, GR_FORMAT_DXTN, GR_FORMAT_ABGR8888, GR_FORMAT_BGR888}},
    };
    TArray<u8> file;
    for (const auto& test : cases) {
        for (u32 format = 0; format < GR_FORMATS; ++format) {
            SCOPED_TRACE(testing::Message() << test.kind.name << " format " << format);
            // Formats that aren't listed are tried as well, since the writer must refuse them by
            // returning false.
            const bool isWritten = std::find(test.formats.begin(), test.formats.end(), format) != test.formats.end();
            if (test.kind.name == DDS.name && !isWritten) continue;  // some can be written, but nobody could name them
            if (test.kind.name == BMP.name && format == GR_FORMAT_BGR888) continue;  // comes back as RGB 888
            // 67 pixels of 1, 2 or 3 bytes don't fill whole words, so bitmap rows need padding.
            const Image image = MakeImage(format, {67, 5});
            EXPECT_EQ(test.kind.write(file, image.levels, image.palette, image.info), isWritten);
            if (isWritten) ExpectSame(Read(test.kind, file), image);
        }
    }
}

TEST(ImgFile, BitmapsHaveOneOrderOfColours) {
    Image image({GR_FORMAT_BGR888, {1, 2}, 1});
    // Two rows of one pixel. The first and third byte of each pixel must change places, and the
    // padding between the rows must not show.
    std::memcpy(image.levels[0], "\1\2\3\4\5\6", 6);
    TArray<u8> file;
    ASSERT_TRUE(ImgBmpWrite(file, image.levels, nullptr, image.info));
    const Image read = Read(BMP, file);
    ASSERT_EQ(read.info.format, GR_FORMAT_RGB888);
    EXPECT_EQ(std::memcmp(read.levels[0], "\3\2\1\6\5\4", 6), 0);
}

TEST(ImgFile, RunsAreAsShortAsTheyCanBe) {
    TArray<u8> file;
    Image image({GR_FORMAT_P8, {300, 2}, 1});
    std::memset(image.levels[0], 9, 600);
    std::fill_n(image.palette, IMG_PAL_COLORS, 0xFF000000);
    ASSERT_TRUE(ImgBmpRleWrite(file, image.levels, image.palette, image.info));
    // A count is one byte, so 300 is 255 + 45. The pair 0, 0 ends the first row, but the last one
    // is closed by 0, 1 alone, the end of the bitmap. The 1078 bytes in front are 14 + 40 of
    // headers and 1024 of palette.
    const u8 bmp[] = {255, 9, 45, 9, 0, 0, 255, 9, 45, 9, 0, 1};
    ASSERT_EQ(file.Count(), 1078 + sizeof bmp);
    EXPECT_EQ(std::memcmp(file.end() - sizeof bmp, bmp, sizeof bmp), 0);

    ASSERT_TRUE(ImgTgaWrite(file, image.levels, image.palette, {GR_FORMAT_P8, {300, 1}, 1}));
    // A run holds up to 128 pixels and stores its count less one in seven bits: 128 + 128 + 44 =
    // 300. Around the runs lie 18 bytes of header, 256 colours of 3 bytes and 26 bytes of footer.
    const u8 tga[] = {0xFF, 9, 0xFF, 9, 0xAB, 9};
    ASSERT_EQ(file.Count(), 18 + 768 + sizeof tga + 26);
    EXPECT_EQ(std::memcmp(file.begin() + 786, tga, sizeof tga), 0);

    image.palette[3] = 0xFE000000;  // a palette with alpha needs wider entries
    ASSERT_TRUE(ImgTgaWrite(file, image.levels, image.palette, {GR_FORMAT_P8, {300, 1}, 1}));
    EXPECT_EQ(file.Count(), 18 + 1024 + sizeof tga + 26);

    const u8 pixels[] = {200, 5, 5, 5, 12};
    const u8* level = pixels;
    ASSERT_TRUE(ImgPcxWrite(file, &level, nullptr, {GR_FORMAT_L8, {5, 1}, 1}));
    // A byte from 0xC0 up is taken for a count, so even a single 200 needs 0xC1 in front, while 12
    // stands bare. The 769 bytes behind are a marker and 256 colours of 3 bytes.
    const u8 pcx[] = {0xC1, 200, 0xC3, 5, 12};
    ASSERT_EQ(file.Count(), 128 + sizeof pcx + 769);
    EXPECT_EQ(std::memcmp(file.begin() + 128, pcx, sizeof pcx), 0);
}

TEST(ImgFile, BitmapRunsMayLeavePixelsOut) {
    // Keeps the headers and palette of a written file, puts the given codes behind them and
    // corrects the file size. Pixels that a jump passes over are expected as 0, those left out at
    // the end of a row, of the bitmap or of the data as 255.
    const auto read = [](std::initializer_list<u8> codes) {
        Image image({GR_FORMAT_P8, {4, 4}, 1});
        std::memset(image.levels[0], 0, 16);
        TArray<u8> file;
        EXPECT_TRUE(ImgBmpRleWrite(file, image.levels, image.palette, image.info));
        file.Truncate(1078);
        file.Append(codes.begin(), static_cast<u32>(codes.size()));
        const u32 size = file.Count(), none = 0;
        std::memcpy(&file[2], &size, 4);
        std::memcpy(&file[34], &none, 4);
        const Image packed = Read(BMP, file);
        return std::vector<u32>(packed.levels[0], packed.levels[0] + 16);
    };
    using Pixels = std::vector<u32>;
    // A full row and its end; then an empty row. The picture stands on its head.
    EXPECT_EQ(read({4, 1, 0, 0, 0, 0, 4, 2, 0, 0, 2, 3, 0, 1}),
              (Pixels{3, 3, 255, 255, 2, 2, 2, 2, 255, 255, 255, 255, 1, 1, 1, 1}));
    // A jump by one pixel and one row, then a run of different pixels.
    EXPECT_EQ(read({1, 1, 0, 2, 1, 1, 2, 2, 0, 0, 0, 3, 7, 8, 9, 0, 0, 1}),
              (Pixels{255, 255, 255, 255, 7, 8, 9, 255, 0, 0, 2, 2, 1, 0, 0, 0}));
    // What comes behind a full row is lost, but its bytes are skipped. Then the data ends.
    EXPECT_EQ(read({4, 1, 0, 3, 6, 6, 6, 0, 0, 0, 2, 2}),
              (Pixels{255, 255, 255, 255, 255, 255, 255, 255, 2, 2, 255, 255, 1, 1, 1, 1}));
}

TEST(ImgFile, TgaRowsRunAsTheHeaderSays) {
    const Image image = MakeImage(GR_FORMAT_L8, {3, 2});
    const u8 pixels[] = {1, 2, 3, 4, 5, 6};
    std::memcpy(image.levels[0], pixels, 6);
    TArray<u8> file;
    ASSERT_TRUE(ImgTgaWrite(file, image.levels, nullptr, image.info));
    const auto readWith = [&](u8 descriptor) {
        // In this byte 0x20 says that the top row is stored first, and 0x10 that rows run from
        // right to left. The pixel data stays as written, bottom row first, so 0x20 turns the
        // picture over.
        file[17] = descriptor;
        const Image read = Read(TGA, file);
        return std::vector<u32>(read.levels[0], read.levels[0] + 6);
    };
    EXPECT_EQ(readWith(0x00), (std::vector<u32>{1, 2, 3, 4, 5, 6}));
    EXPECT_EQ(readWith(0x20), (std::vector<u32>{4, 5, 6, 1, 2, 3}));
    EXPECT_EQ(readWith(0x10), (std::vector<u32>{3, 2, 1, 6, 5, 4}));
}

TEST(ImgFile, DcxPagesFormAChain) {
    const Image image = MakeImage(GR_FORMAT_RGB888, {8, 4}, 4);
    TArray<u8> file;
    file.SetChunk(65536);
    ASSERT_TRUE(ImgDcxWrite(file, image.levels, nullptr, image.info));
    ExpectSame(Read(DCX, file), image);

    const u8* twice[] = {image.levels[0], image.levels[0]};  // the second has the size of a half
    ASSERT_TRUE(ImgDcxWrite(file, twice, nullptr, {GR_FORMAT_RGB888, {8, 4}, 2}));
    EXPECT_TRUE(ImgDcxProbe(file.Span()));
    // The offset of the second page, from the table behind the magic number. Each page must be
    // half as large as the one before, or the chain is refused.
    u32 second;
    std::memcpy(&second, &file[8], 4);
    file[second + 8] = 7;  // as wide as the first
    file[second + 66] = 8;
    EXPECT_FALSE(ImgDcxProbe(file.Span()));

    const u8 pixel = 5;
    const std::vector<const u8*> pixels(1024, &pixel);  // more levels than the image has
    // The writer takes the number of levels as given; it is the probe that refuses it.
    ASSERT_TRUE(ImgDcxWrite(file, pixels.data(), nullptr, {GR_FORMAT_L8, {1, 1}, 1024}));
    EXPECT_FALSE(ImgDcxProbe(file.Span()));
}

TEST(ImgFile, DdsLevelsAreThoseThatTheDataHolds) {
    const Image image = MakeImage(GR_FORMAT_DXT5, {256, 256}, 9);
    TArray<u8> file;
    ASSERT_TRUE(ImgDdsWrite(file, image.levels, nullptr, image.info));
    ExpectSame(Read(DDS, file), image);
    // One byte less costs the 1 x 1 level, but the eight before it are whole. With 65535 bytes not
    // even the first level, of 65536, is complete.
    file.Truncate(file.Count() - 1);
    EXPECT_EQ(ImgDdsReadHeader(file.Span())->levels, 8u);
    file.Truncate(128 + 65535);
    EXPECT_FALSE(ImgDdsReadHeader(file.Span()));

    ASSERT_TRUE(ImgDdsWrite(file, image.levels, nullptr, {GR_FORMAT_DXT5, {4, 4}, 1}));
    EXPECT_EQ(file.Count(), 144u);
    // The header now claims far more levels than there are, but the 16 bytes of data hold one.
    const u32 manyLevels = 0xFFFFFFFF, flags = 0x2100F;
    std::memcpy(&file[8], &flags, 4);
    std::memcpy(&file[28], &manyLevels, 4);
    EXPECT_EQ(ImgDdsReadHeader(file.Span())->levels, 1u);
}

TEST(ImgFile, DdsCubesNeedAllTheirFaces) {
    Image image = MakeImage(GR_FORMAT_L8, {4, 4}, 3);
    TArray<u8> file;
    ASSERT_TRUE(ImgDdsWrite(file, image.levels, nullptr, image.info));
    EXPECT_FALSE(ImgDdsReadCubeHeader(file.Span()));
    // The faces follow one another, each with all its levels, here of 16, 4 and 1 bytes. The
    // writer has made the first; the other five are filled with their own number.
    for (u8 face = 1; face < 6; ++face) {
        for (const u32 bytes : {16, 4, 1})
            std::memset(file.Append(bytes), face, bytes);
    }
    // The flag of a cube together with those of its six faces.
    const u32 cube = 0xFE00;
    std::memcpy(&file[112], &cube, 4);
    const std::optional<ImgFileInfo> info = ImgDdsReadCubeHeader(file.Span());
    ASSERT_TRUE(info);
    EXPECT_EQ(*info, image.info);
    u8*** faces = ImgMemAllocCube(info->format, info->dims, 0);
    EXPECT_TRUE(ImgDdsReadCubeLevels(file.Span(), *info, faces));
    EXPECT_EQ(faces[0][0][0], image.levels[0][0]);
    EXPECT_EQ(faces[4][1][3], 4);
    EXPECT_EQ(faces[5][2][0], 5);
    MemFree(faces);

    file.Truncate(file.Count() - 1);  // then the last level of every face is dropped
    EXPECT_EQ(ImgDdsReadCubeHeader(file.Span())->levels, 2u);
    // Takes away the flag of one face. The file must then not pass for an ordinary image either.
    file[113] = 0xFA;
    EXPECT_FALSE(ImgDdsReadCubeHeader(file.Span()));
    EXPECT_FALSE(ImgDdsReadHeader(file.Span()));
}

TEST(ImgFile, RefusesHugeImagesWithoutTheirData) {
    const struct {
        Kind kind;
        u32 at, bytes;  // the first of the two sizes, and how wide they are
        u32 distance;
    } cases[] = {{BMP, 18, 4, 4}, {TGA, 12, 2, 2}, {PCX, 8, 2, 2}, {PSD, 14, 4, 4}, {DDS, 12, 4, 4}};
    for (const auto& test : cases) {
        SCOPED_TRACE(test.kind.name);
        const Image image = MakeImage(GR_FORMAT_RGB888, {40, 40});
        TArray<u8> file;
        ASSERT_TRUE(test.kind.write(file, image.levels, nullptr, image.info));
        ASSERT_TRUE(test.kind.probe(file.Span()));
        // Expects no particular answer: the probe just has to return for a file cut at any of
        // these places.
        for (u32 bytes = 0; bytes < file.Count(); bytes += 7)
            test.kind.probe(file.Span().first(bytes));
        for (const u32 side : {0u, 0xFFFFu, 0x7FFFFFFFu, 0xFFFFFFFFu}) {
            // Copies as many low bytes as the field has, so in 2-byte fields the last two sides
            // are 0xFFFF as well. PSD stores the high byte first and sees 0xFFFF as 0xFFFF0000.
            std::memcpy(&file[test.at], &side, test.bytes);
            std::memcpy(&file[test.at + test.distance], &side, test.bytes);
            EXPECT_FALSE(test.kind.probe(file.Span())) << side;
        }
    }
}

TEST(ImgFile, WritesBarePixelsAndJpeg) {
    TArray<u8> file;
    const Image small = MakeImage(GR_FORMAT_RGB565, {2, 2});
    EXPECT_TRUE(ImgRawWrite(file, small.levels, nullptr, small.info));
    // Four pixels of 2 bytes, without a header. A palette would have no place in such a file, so
    // P8 is refused.
    EXPECT_EQ(file.Count(), 8u);
    const Image paletted = MakeImage(GR_FORMAT_P8, {2, 2});
    EXPECT_FALSE(ImgRawWrite(file, paletted.levels, paletted.palette, paletted.info));

    // Emptied first, so that the two bytes at either end are the JPEG's own markers for start and
    // end.
    file.Truncate(0);
    const Image pixel = MakeImage(GR_FORMAT_XRGB8888, {1, 1});
    ASSERT_TRUE(ImgJpegWrite(file, pixel.levels, nullptr, pixel.info));
    EXPECT_EQ(file[0] << 8 | file[1], 0xFFD8);
    EXPECT_EQ(file[file.Count() - 2] << 8 | file[file.Count() - 1], 0xFFD9);
    EXPECT_FALSE(ImgJpegWrite(file, pixel.levels, nullptr, {GR_FORMAT_ARGB8888, {1, 1}, 1}));
    EXPECT_FALSE(ImgJpegWrite(file, pixel.levels, nullptr, {GR_FORMAT_XRGB8888, {0, 1}, 1}));
}
