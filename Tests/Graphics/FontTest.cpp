#include "Graphics/GrFont.h"

#include <gtest/gtest.h>
#include <unistd.h>

#include <algorithm>
#include <filesystem>
#include <random>
#include <string>
#include <vector>

#include "Graphics/Font/FntPageInternal.h"
#include "Graphics/GeosetInternal.h"
#include "Graphics/ModelInternal.h"
#include "Graphics/Picture.h"
#include "Platform/PlatBase.h"

namespace {

constexpr f32 HEIGHT = 21;  // of the built-in font

struct FontTest : testing::Test {
    f32 Width(const std::u16string& text, f32 height = HEIGHT, u32 flags = 0) {
        f32 width;
        GrFontFitText(m_font, text.c_str(), static_cast<u32>(text.size()), 100000, height, flags, nullptr, &width);
        return width;
    }
    u32 Fit(const std::u16string& text, f32 width, f32 height = HEIGHT, u32 flags = 0) {
        u32 count;
        GrFontFitText(m_font, text.c_str(), static_cast<u32>(text.size()), width, height, flags, &count, nullptr);
        return count;
    }
    // The rectangles on the screen that a line draws.
    std::vector<Rect4f> Build(const std::u16string& text, const Rect4f& clip) {
        const HGrModel model =
            GrFontBuildModel(m_font, text.c_str(), static_cast<u32>(text.size()), HEIGHT, {}, clip, 0xFFFFFFFF, 0);
        std::vector<Rect4f> rects;
        for (const GrSubmodel& submodel : GrModelFromHandle(model)->m_submodel) {
            const CGrVertices& vertices = *static_cast<CGrGeoset*>(submodel.geometry)->m_vertices;
            for (u32 i = 0; i < vertices.m_count; i += 4) {
                const Coord3f topLeft = vertices.GetPosition(i), bottomRight = vertices.GetPosition(i + 3);
                rects.push_back({topLeft.x, bottomRight.y, bottomRight.x, topLeft.y});
            }
        }
        HandleClose(model);
        return rects;
    }
    HGrFont m_font = GrFontCreateDefault();
    ~FontTest() override { HandleClose(m_font); }
};

}  // namespace

TEST_F(FontTest, MeasuresTextByItsInk) {
    EXPECT_EQ(GrFontGetMetrics(m_font), (Coord2u{18, 21}));
    EXPECT_EQ(Width(u""), 0);
    for (u32 code = 0xC0; code <= 0x17F; ++code)  // all letters of European languages
        EXPECT_GT(Width({static_cast<char16_t>(code)}), 3) << code;
    EXPECT_GT(Width(u"\u4E00"), HEIGHT / 2) << "the system's fonts have those of other languages";
    EXPECT_LT(Width(u"AVAVAV"), Width(u"AHAHAH"));            // slants slide under each other
    EXPECT_GT(Width(u"w,w,w"), Width(u"www") + 2);            // but nothing slides under a comma
    EXPECT_EQ(Width(u"a b") - Width(u"a"), 6 + Width(u"b"));  // a space is a third of the cell
    EXPECT_EQ(Width(u"ab", HEIGHT, GR_TEXT_BOLD), Width(u"ab") + 2);
    EXPECT_FLOAT_EQ(Width(u"Tarn Hollow", 2 * HEIGHT), 2 * Width(u"Tarn Hollow"));
    EXPECT_EQ(Width(u"_Save", HEIGHT, GR_TEXT_HOTKEY), Width(u"Save"));
}

TEST_F(FontTest, FitsATextIntoTheWidthMeasuredForIt) {
    const std::u16string text = u"The quick brown fox, jumps over the lazy dog.";
    for (const f32 height : {14.0f, HEIGHT, 0.01f, 33.3f})
        for (u32 count = 0; count <= text.size(); ++count) {
            const f32 width = Width(text.substr(0, count), height);
            ASSERT_EQ(Fit(text, width, height), count) << height;
        }
    EXPECT_EQ(Fit(text, 0), 0u);
    EXPECT_EQ(Fit(text, -5), 0u);
    EXPECT_EQ(Fit(std::u16string(u"ab\0cd", 5), 1000), 2u);
}

TEST_F(FontTest, KeepsWhatADamagedFileStillHas) {
    const std::string path = testing::TempDir() + "DamagedFont" + std::to_string(getpid());
    const std::filesystem::path whole = PlatPathToNative(TestFilePath("Graphics/Fonts/Body").c_str());
    std::filesystem::copy_file(whole, path, std::filesystem::copy_options::overwrite_existing);
    std::filesystem::resize_file(path, std::filesystem::file_size(whole) / 2);
    HandleClose(m_font);
    m_font = GrFontCreate(false, {14, 14});
    GrFontAddFile(m_font, '!', '~', u"no such file");
    EXPECT_EQ(Width(u"ABC", 14), 0);
    GrFontAddFile(m_font, '!', '~', PlatPathFromNative(path).c_str());
    EXPECT_GT(Width(u"ABC", 14), 15);
    EXPECT_EQ(Width(u"xyz", 14), 0);
    std::filesystem::remove(path);
}

TEST_F(FontTest, DrawsOnlyWhatIsInsideTheLine) {
    const std::u16string text = u"Minimum";
    const f32 width = Width(text);
    // One more column has room for the effects of the last letter.
    EXPECT_EQ(Build(text, {0, 0, width, HEIGHT}), (std::vector<Rect4f>{{0, 0, width + 1, HEIGHT}}));
    EXPECT_EQ(Build(text, {10, 5, 30, 15}), (std::vector<Rect4f>{{10, 5, 31, 15}}));
    EXPECT_TRUE(Build(text, {width + 10, 0, width + 20, HEIGHT}).empty());
    EXPECT_TRUE(Build(u"", {0, 0, 100, HEIGHT}).empty());

    // A long line consists of several pictures without a gap.
    std::u16string longText;
    while (Width(longText) < 5000)
        longText += text;
    const std::vector<Rect4f> parts = Build(longText, {0, 0, 10000, HEIGHT});
    ASSERT_GT(parts.size(), 15u);
    for (u32 i = 1; i < parts.size(); ++i)
        EXPECT_EQ(parts[i].left, parts[i - 1].right);
    EXPECT_EQ(parts.back().right, Width(longText) + 1);
}

// A line of several bands looks as if it were one.
TEST(FontBand, EffectsRunOnFromBandToBand) {
    constexpr Coord2u LINE = {700, 9};
    std::mt19937 random(1);
    std::vector<u8> whole((LINE.x + 1) * LINE.y);  // with room for effects
    for (u32 i = 0; i < LINE.x * LINE.y; ++i)
        whole[i / LINE.x * (LINE.x + 1) + i % LINE.x] = random() % 3 ? 0 : static_cast<u8>(random());
    const FntRamp& ramp = FntColorGetRamp(0xFFFFFFFF, {0, 255, 255, 255});
    FntBand band;
    band.Init(LINE.y, {}, {0, 0, 10000, LINE.y}, LINE);
    EXPECT_EQ(band.GetCount(), 3u);
    EXPECT_EQ(band.GetShown(2).right, i32{LINE.x + 1});
    for (const u32 effects : {0u, u32{GR_TEXT_BOLD}, u32{GR_TEXT_OUTLINE}, u32{GR_TEXT_HALO},
                              u32{GR_TEXT_SHADOW_DOWN_RIGHT}, u32{GR_TEXT_SHADOW_UP_LEFT}}) {
        std::vector<GrColor> expected(whole.size());
        FontConvert(expected.data(), LINE.x + 1, whole.data(), {LINE.x + 1, LINE.y}, effects, ramp);
        u32 column = 0;
        for (u32 i = 0; i < band.GetCount(); ++i) {
            const Rect4i rect = band.GetRect(i), shown = band.GetShown(i);
            const Coord2u dims = band.GetDims(i);
            EXPECT_LE(dims.x, 256u);
            u8* const coverage = band.Clear(dims);
            for (u32 y = 0; y < LINE.y; ++y)
                std::copy_n(&whole[y * (LINE.x + 1) + static_cast<u32>(rect.left)], dims.x, coverage + y * dims.x);
            std::vector<GrColor> pixels(dims.x * dims.y);
            FontConvert(pixels.data(), dims.x, coverage, dims, effects, ramp);
            for (i32 x = shown.left; x < shown.right; ++x, ++column)
                for (u32 y = 0; y < LINE.y; ++y)
                    ASSERT_EQ(pixels[y * dims.x + static_cast<u32>(x - rect.left)], expected[y * (LINE.x + 1) + column])
                        << effects << ": " << x << ',' << y;
        }
        EXPECT_EQ(column, LINE.x + 1);
    }
    FntColorAge(true);
}

// Whatever comes and goes, no two pictures touch one another or what is left of the dead, whose room serves the living.
TEST(FontPage, HasRoomForTextsThatComeAndGo) {
    struct Picture {
        FntPlace place;
        Coord2u dims;
        GrColor color;
    };
    std::vector<Picture> pictures;
    std::mt19937 random(1);
    u32 pages = 0;
    const auto isWhole = [](const Picture& picture) {
        const GrColor* row = FntPageGetPixels(picture.place);
        const Coord2u& corner = picture.place.position;
        const auto isClear = [&](const GrColor* r) { return std::count(r, r + picture.dims.x, 0) == picture.dims.x; };
        if (corner.y && !isClear(row - FONT_PAGE_SIDE)) return false;
        for (u32 y = 0; y < picture.dims.y; ++y, row += FONT_PAGE_SIDE)
            if (std::count(row, row + picture.dims.x, picture.color) != picture.dims.x || row[picture.dims.x] ||
                (corner.x && row[-1]))
                return false;
        return isClear(row);
    };
    for (u32 i = 0; i < 4000; ++i) {
        if (pictures.size() == 300) {
            std::swap(pictures[random() % pictures.size()], pictures.back());
            EXPECT_TRUE(isWhole(pictures.back()));
            FntPageGiveBack(pictures.back().place);
            pictures.pop_back();
        }
        Picture picture = {{}, {u32(1 + random() % 150), u32(10 + random() % 3 * 5)}, 0xFF000000 + i};
        picture.place = FntPageTake(picture.dims);
        GrColor* row = FntPageGetPixels(picture.place);
        for (u32 y = 0; y < picture.dims.y; ++y, row += FONT_PAGE_SIDE)
            std::fill_n(row, picture.dims.x, picture.color);
        FntPageShow(picture.place, picture.dims);
        pages = std::max(pages, picture.place.page + 1);
        pictures.push_back(picture);
    }
    EXPECT_LE(pages, 3u);  // they'd fill one and a half
    for (const Picture& picture : pictures) {
        EXPECT_TRUE(isWhole(picture));
        FntPageGiveBack(picture.place);
    }
    const FntPlace all = FntPageTake({FONT_PAGE_SIDE - 1, FONT_PAGE_SIDE - 1});
    EXPECT_LT(all.page, pages);
    FntPageGiveBack(all);
    FntPagesFreeUnused(true);
}

TEST(FontColor, GoesFromClearOverTheTextsColorToLight) {
    const FntThresholds thresholds = {50, 100, 200, 250};
    const FntRamp& ramp = FntColorGetRamp(0x80204060, thresholds);
    EXPECT_EQ(ramp[0][50] >> 24, 0u);
    EXPECT_EQ(ramp[0][75], 0x40102030u);  // half as strong, and half as light as the base
    EXPECT_EQ(ramp[0][200], 0x80204060u);
    EXPECT_EQ(ramp[0][250], 0x80558AB5u);
    // Over a shadow: as strong as both together, and darker where the text is faint.
    EXPECT_EQ(ramp[1][200], ramp[0][200]);
    EXPECT_EQ(ramp[16][0], 0x80000000u);
    EXPECT_EQ(ramp[16][200] >> 24, 0xC0u);
    EXPECT_EQ(&FntColorGetRamp(0x80204060, thresholds), &ramp);
    FntColorAge(true);
}

TEST(FontConvert, AddsShadowsAndOutlines) {
    constexpr Coord2u DIMS = {8, 8};
    u8 coverage[64] = {};
    coverage[3 * 8 + 3] = 255;
    const FntRamp& ramp = FntColorGetRamp(0xFFFFFFFF, {0, 255, 255, 255});
    const struct {
        u32 effects;
        u32 shown;  // pixels that aren't clear
        u32 x, y;   // one of them
    } cases[] = {
        {0, 1, 3, 3},
        {GR_TEXT_HOTKEY | GR_TEXT_STRIKE, 1, 3, 3},
        {GR_TEXT_BOLD, 2, 4, 3},
        {GR_TEXT_INVERSE, 63, 0, 0},
        {GR_TEXT_SHADOW_DOWN_RIGHT, 2, 4, 4},
        {GR_TEXT_SHADOW_UP_LEFT, 2, 2, 2},
        {GR_TEXT_OUTLINE, 9, 2, 4},
        {GR_TEXT_HALO, 25, 1, 5},
        {GR_TEXT_BOLD | GR_TEXT_OUTLINE, 1, 3, 3},  // only one at a time
    };
    for (const auto& c : cases) {
        GrColor pixels[64];
        FontConvert(pixels, 8, coverage, DIMS, c.effects, ramp);
        u32 shown = 0;
        for (const GrColor pixel : pixels)
            shown += pixel >> 24 != 0;
        EXPECT_EQ(shown, c.shown) << c.effects;
        EXPECT_TRUE(pixels[c.y * 8 + c.x] >> 24) << c.effects;
    }
    FntColorAge(true);
}
