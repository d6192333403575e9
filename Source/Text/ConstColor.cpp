/*
 * Turns the compact forms in which colours are kept into one set of adjustments, ConstColorInfo,
 * and in places into a plain colour. Bytes, signed hundredths, packed guild colours and item
 * colours have scales of their own, so a value must go through the function for its form. For
 * items a flag chooses between an older bit layout and up to four dyes, which are mixed into a
 * single adjustment. The neutral result is {0, 1, 0, 1, 1}.
 */
#include "Text/ConstColor.h"

#include <algorithm>

#include "Base/Assert.h"
#include "Base/Math.h"
#include "Image/ImgAdjust.h"
#include "Image/ImgFormat.h"

// Brightness is centred on 128, contrast and saturation are 1 at 64, value is 1 at 128, and 256
// steps of hue make a full turn, so hue 64 is a quarter turn.
ConstColorInfo ConstColorEntryToFloats(const ConstColorEntry& entry) {
    return {(static_cast<f32>(entry.brightness) - 128) / 255, 4 * static_cast<f32>(entry.contrast) / 256,
            2 * static_cast<f32>(entry.hue) * MATH_PI / 256, 4 * static_cast<f32>(entry.saturation) / 256,
            2 * static_cast<f32>(entry.value) / 256};
}

// ---- Teams ----

ConstColorInfo ConstColorHsvToFloats(i8 hue, i8 saturation, i8 value) {
    constexpr f32 HUNDREDTH_TURN = 0.06283186f;
    const auto toFactor = [](i8 byte) { return 1 + static_cast<f32>(byte) * 0.01f; };
    // A negative hue is moved up by a full turn: -25 becomes 75, about 4.71 radians. A saturation
    // or value of -100 gives the factor 0, and 20 gives 1.2.
    return {0, 1, static_cast<f32>(hue < 0 ? hue + 100 : hue) * HUNDREDTH_TURN, toFactor(saturation), toFactor(value)};
}

const ConstColorInfo& ConstColorGetTeamInfo(u32 colorId) {
    static constexpr ConstColorInfo TEAMS[COLOR_IDS - 1] = {
        // made from red
        {0, 1, 4.0f, 1, 1},        // blue
        {0, 1, 0, 1, 1},           // red
        {0.1f, 1, 0.8f, 1, 1.1f},  // yellow
        {0, 1, 3.1f, 0.9f, 1},     // teal
        {0, 1, 4.9f, 0.9f, 1},     // purple
        {0, 1, 2.0f, 0.9f, 1},     // green
        {0, 1, 0, 0.1f, 1},        // grey
    };
    // With 0 the subtraction below would wrap around and index far outside the table. Ids of 8 and
    // more are cut to 7 and get the last row.
    ASSERT(colorId);
    return TEAMS[std::min(colorId, COLOR_IDS - 1) - 1];
}

GrColor ConstColorGetTeam(u32 colorId) {
    static constexpr GrColor TEAMS[COLOR_IDS - 1] = {0xFF35588C, 0xFF9C3326, 0xFFC2983C, 0xFF2F6F6B,
                                                     0xFF6B4480, 0xFF55762F, 0xFF83858A};
    ASSERT(colorId);
    return TEAMS[std::min(colorId, COLOR_IDS - 1) - 1];
}

GrColor ConstColorGetTeamAlt(u32 colorId) {
    static constexpr GrColor TEAMS[COLOR_IDS - 1] = {0xFF8FB6E8, 0xFFF08A78, 0xFFF2D27A, 0xFF80CCC4,
                                                     0xFFC49ADC, 0xFFB2D488, 0xFFD0D2D6};
    ASSERT(colorId);
    return TEAMS[std::min(colorId, COLOR_IDS - 1) - 1];
}

// ---- Guilds ----

u32 ConstColorPackGuild(const ConstColorGuild& colorGuild) {
    ASSERT(colorGuild.colorId < COLOR_COUNT_GUILD);
    ASSERT(colorGuild.brightness < COLOR_COUNT_GUILD_BRIGHTNESS);
    // The colour takes the upper four bits and the brightness the lower four: colour 3 with
    // brightness 5 gives 53, and the highest result is 255.
    return colorGuild.colorId * COLOR_COUNT_GUILD_BRIGHTNESS + colorGuild.brightness;
}

ConstColorGuild ConstColorUnpackGuild(u32 packed) {
    // The limit keeps the unpacked colorId below 16, as ConstColorGetGuildColor demands.
    ASSERT(packed < 256);
    return {packed / COLOR_COUNT_GUILD_BRIGHTNESS, packed % COLOR_COUNT_GUILD_BRIGHTNESS};
}

ConstColorInfo ConstColorGetGuildColor(const ConstColorGuild& colorGuild) {
    ASSERT(colorGuild.colorId < COLOR_COUNT_GUILD);
    ASSERT(colorGuild.brightness < COLOR_COUNT_GUILD_BRIGHTNESS);
    // Fourteen hues of the cloth around the circle, a dull one and grey.
    constexpr u32 HUES = COLOR_COUNT_GUILD - 2;
    // Colours 0 to 13 are spaced evenly, so 7 is half a turn; 14 is the dull one with half the
    // saturation, and 15 is the grey with none.
    const f32 hue = colorGuild.colorId < HUES ? static_cast<f32>(colorGuild.colorId) * 2 * MATH_PI / HUES : 0.2f;
    const f32 saturation = colorGuild.colorId < HUES ? 1.0f : colorGuild.colorId == HUES ? 0.5f : 0.0f;
    constexpr f32 DARKEST = -0.3f, LIGHTEST = 0.3f;
    // Dividing by 15 rather than 16 lets the steps reach both ends: 0 gives -0.3, 5 gives -0.1 and
    // 15 gives 0.3.
    const f32 part = static_cast<f32>(colorGuild.brightness) / (COLOR_COUNT_GUILD_BRIGHTNESS - 1);
    return {DARKEST + (LIGHTEST - DARKEST) * part, 1, hue, saturation, 1};
}

ConstColorInfo ConstColorUnpackTabard(u32 packed) {
    return ConstColorGetGuildColor(ConstColorUnpackGuild(packed));
}

GrColor ConstColorGuildToRgb(const ConstColorGuild& colorGuild) {
    const ConstColorInfo info = ConstColorGetGuildColor(colorGuild);
    ImgAdjMatrix matrix;
    ImgAdjMatrixIdentity(&matrix);
    ImgAdjMatrixBrightness(info.brightness, info.contrast, &matrix);
    ImgAdjMatrixHsv(info.hue, info.saturation, info.value, &matrix);
    GrColor cloth = 0xFFB8402E;
    // The single colour is handed over as a picture of one pixel and changed in place, so cloth
    // holds the result afterwards.
    u8* const bits = reinterpret_cast<u8*>(&cloth);
    ImgAdjApply(&bits, GR_FORMAT_ARGB8888, {1, 1}, 1, matrix);
    return cloth;
}

// ---- Items ----

namespace {

constexpr u32 ITEM_NEW_COLOR = 0x20000000;  // flag of an item
// In the older layout this number is neutral: its fields are 3, 2, 0, 14 and 0, which give
// brightness 0, contrast 1, hue 0, saturation just under 1 and value 1.
constexpr u32 OLD_COLOR_IDENTITY = 57400;

constexpr ConstColorEntry s_dyes[ITEM_COLORS] = {
    {128, 64, 0, 64, 128},    // none: the cloth as it is
    {128, 64, 18, 10, 183},   // ash
    {128, 64, 144, 55, 112},  // blue
    {128, 64, 53, 45, 100},   // green
    {128, 64, 189, 38, 121},  // violet
    {128, 64, 250, 81, 98},   // red
    {128, 64, 26, 86, 162},   // yellow
    {128, 64, 9, 36, 96},     // brown
    {128, 64, 7, 89, 130},    // orange
    {128, 64, 19, 8, 234},    // silver
    {128, 64, 182, 3, 53},    // black
    {128, 64, 116, 45, 106},  // teal
    {128, 64, 22, 9, 255},    // white
    {128, 64, 237, 50, 182},  // rose
};

}  // namespace

bool ConstItemColorIsIdentity(u32 color, u32 itemFlags) {
    return color == (itemFlags & ITEM_NEW_COLOR ? 0 : OLD_COLOR_IDENTITY);
}

ConstColorInfo ConstItemColorUnpack(u32 color, u32 itemFlags, u32 material) {
    ConstColorInfo info = {};
    if (!(itemFlags & ITEM_NEW_COLOR)) {
        // Spreads a field of the given width evenly from min to max, both ends included: two bits
        // holding 2 in the range 0.5 to 1.25 give 1.
        const auto field = [color](u32 bits, u32 shift, f32 min, f32 max) {
            const u32 mask = (1u << bits) - 1;
            return min + static_cast<f32>(color >> shift & mask) * (max - min) / static_cast<f32>(mask);
        };
        return {field(2, 14, -0.25f, 0), field(2, 12, 0.5f, 1.25f), field(5, 7, 0, 2 * MATH_PI), field(5, 2, 0, 2.214f),
                field(2, 0, 1, 1.3f)};
    }
    // Several dyes are mixed: the hue is that of the sum of their colours.
    f32 count = 0, x = 0, y = 0;
    // Takes the lowest four bits first and stops once the rest is zero. Empty places and numbers
    // without a row are skipped and don't count in the average.
    for (u32 dyes = color & 0xFFFF; dyes; dyes >>= 4) {
        const u32 dye = dyes & 15;
        if (!dye || dye >= ITEM_COLORS) continue;
        const ConstColorInfo one = ConstColorEntryToFloats(ConstItemGetDyeHsl(dye, material));
        info.brightness += one.brightness;
        info.contrast += one.contrast;
        info.value += one.value;
        // Hues are angles, so they are added as arrows with the saturation as length. A plain
        // average of two reds on either side of 0 would land on the opposite side of the circle.
        // Opposite hues weaken each other and leave a duller mix.
        x += one.saturation * std::cos(one.hue);
        y += one.saturation * std::sin(one.hue);
        ++count;
    }
    // Without a dye the divisions below would be by zero.
    if (count == 0) return {0, 1, 0, 1, 1};
    // atan2 also returns negative angles, which are moved up by a full turn.
    const f32 hue = std::atan2(y, x);
    return {info.brightness / count, info.contrast / count, hue < 0 ? hue + 2 * MATH_PI : hue,
            std::sqrt(x * x + y * y) / count, info.value / count};
}

const ConstColorEntry& ConstItemGetDyeHsl(u32 dye, u32 material) {
    ASSERT(dye < ITEM_COLORS);
    ASSERT(material < ITEM_DYE_MATERIALS);  // all materials take a dye alike
    return s_dyes[dye];
}

GrColor ConstItemDyeToRgb(const ConstColorEntry& dye) {
    const f32 hue = static_cast<f32>(dye.hue) / 255, saturation = std::min(static_cast<f32>(dye.saturation) / 64, 1.0f);
    // Lightness only runs from 0.25 to 0.75, so even the darkest and lightest dyes keep some
    // colour when saturated.
    const f32 lightness = static_cast<f32>(dye.value) / 510 + 0.25f;
    const f32 chroma = (1 - std::fabs(2 * lightness - 1)) * saturation;
    // One formula serves all channels, each shifted by a third of the circle. At hue 0 the first
    // has place 0 and gets the full +0.5, while the others have places 4 and 2 and get -0.5.
    const auto channel = [&](f32 offset) {
        const f32 place = std::fmod(hue + offset, 1.0f) * 6;
        const f32 part = std::clamp(std::fabs(place - 3) - 1, 0.0f, 1.0f) - 0.5f;
        return static_cast<u32>(std::clamp(std::lround((lightness + chroma * part) * 255), 0l, 255l));
    };
    return GrColorMake(channel(0), channel(2.0f / 3), channel(1.0f / 3));
}
