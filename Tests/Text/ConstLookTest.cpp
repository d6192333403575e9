#include "Text/ConstLook.h"

#include <gtest/gtest.h>

TEST(ConstLook, ChoicesLeadBackToRaceAndIndex) {
    for (u32 race = 0; race < 3; ++race) {
        const u32 count = ConstCharGetAppearanceCount(2, race, 1, 0);
        for (u32 i = 0; i < count; ++i) {
            u32 index = 99, found = 99;
            ConstCharSplitHairChoice(ConstCharGetHairStyleValue(i, race, 1, 0), 1, &index, &found, 0);
            EXPECT_EQ(index, i);
            EXPECT_EQ(found, race);
        }
    }
    u32 index = 0, race = 1;
    ConstCharSplitHairColorChoice(63, 1, &index, &race);  // no race has so many
    EXPECT_EQ(race, 1u);
}

TEST(ConstColor, DyesOfItems) {
    constexpr u32 NEW = 0x20000000;
    EXPECT_TRUE(ConstItemColorIsIdentity(0, NEW));
    EXPECT_FALSE(ConstItemColorIsIdentity(0, 0));
    EXPECT_TRUE(ConstItemColorIsIdentity(57400, 0));
    const ConstColorInfo old = ConstItemColorUnpack(57400, 0, 43);
    EXPECT_NEAR(old.brightness, 0, 0.01f);
    EXPECT_NEAR(old.contrast, 1, 0.01f);
    EXPECT_EQ(old.hue, 0);
    EXPECT_NEAR(old.saturation, 1, 0.01f);
    EXPECT_EQ(old.value, 1);

    const ConstColorInfo blue = ConstItemColorUnpack(2, NEW, 43);
    const ConstColorInfo expected = ConstColorEntryToFloats(ConstItemGetDyeHsl(2, 43));
    EXPECT_NEAR(blue.hue, expected.hue, 0.001f);
    EXPECT_NEAR(blue.saturation, expected.saturation, 0.001f);
    const ConstColorInfo twice = ConstItemColorUnpack(0x22, NEW, 43);  // the same dye again changes nothing
    EXPECT_NEAR(twice.value, blue.value, 0.001f);
    EXPECT_NEAR(twice.hue, blue.hue, 0.001f);
    const ConstColorInfo nothing = ConstItemColorUnpack(0xF000, NEW, 43);  // a dye that doesn't exist
    EXPECT_EQ(nothing.value, 1);

    const GrColor color = ConstItemDyeToRgb(ConstItemGetDyeHsl(2, 43));
    EXPECT_GT(color & 0xFF, color >> 16 & 0xFF);  // blue
}

TEST(ConstColor, GuildColorsAsOneNumber) {
    for (u32 packed = 0; packed < 256; ++packed)
        EXPECT_EQ(ConstColorPackGuild(ConstColorUnpackGuild(packed)), packed);
    EXPECT_LT(ConstColorUnpackTabard(0).brightness, ConstColorUnpackTabard(15).brightness);
}
