#include "Base/OsSystem.h"

#include <gtest/gtest.h>

#include <cstdlib>

#include "Base/Key.h"
#include "Base/OsHardwareTest.h"
#include "Base/OsTime.h"
#include "Base/Str.h"

namespace {

TEST(OsSystem, TheLocaleGivesLanguageAndRegion) {
    struct {
        const char* locale;
        u32 language;
        i32 region;
    } const cases[] = {
        {"en_US.UTF-8", 0, 0},  {"fr_CA.UTF-8", 2, 0},  {"de_CH", 3, -1},
        {"ko_KR.UTF-8", 1, 1},  {"zh_HK.UTF-8", 6, -1}, {"zh_CN", 7, -1},
        {"pt_BR.UTF-8", 0, -1}, {"C", 0, -1},           {"ca_ES@valencia", 5, -1},
    };
    const char* const old = std::getenv("LC_ALL");
    const std::string kept = old ? old : "";
    for (const auto& row : cases) {
        setenv("LC_ALL", row.locale, 1);
        EXPECT_EQ(OsLocaleGetLanguage(), row.language) << row.locale;
        EXPECT_EQ(OsLocaleGetRegion(), row.region) << row.locale;
    }
    setenv("LC_ALL", kept.c_str(), 1);
}

TEST(OsSystem, TheDescriptionHoldsMachineAndDevices) {
    OsAdapterInfo adapter = {0x1002, 0x73BF, 64, "Card", "Driver"};
    OsSetAdapterInfo(adapter);
    OsSetSoundInfo("A sound device with a very long name", "Driver", 1, 2, 3);
    OsSystemInfo info;
    OsQuerySystemInfo(&info);
    EXPECT_EQ(info.version, 3);
    EXPECT_EQ(info.size, 180);
    EXPECT_GT(info.processors, 0);
    EXPECT_GT(info.cpuMhz, 100);
    EXPECT_EQ(info.cpuFeatures & (OS_CPU_SSE2 | OS_CPU_TIME_STAMP), OS_CPU_SSE2 | OS_CPU_TIME_STAMP);
    EXPECT_GT(info.memoryMb, 100u);
    EXPECT_EQ(info.adapterWord1, 0x1002u);
    EXPECT_STREQ(info.adapterText2, "Driver");
    EXPECT_EQ(StrLen(info.soundDevice), 23u);
    EXPECT_EQ(info.soundWord, (2u << 12 | 1) << 4 | 3);
}

TEST(OsSystem, KeysAreKnownByTheirPlace) {
    EXPECT_EQ(OsKeyFromVirtual('A'), 65u);
    EXPECT_EQ(OsKeyFromVirtual(0x25), 99u);                    // on the number pad
    EXPECT_EQ(OsKeyFromVirtual(OS_KEY_EXTENDED | 0x25), 29u);  // the arrow beside it
    EXPECT_EQ(OsKeyToVirtual(99), 0x64u) << "the digit stands for the key";
    EXPECT_EQ(OsKeyFromVirtual(0xFF), u32{KEY_UNKNOWN});
}

TEST(OsTime, DatesGoThereAndBack) {
    OsTimeDesc desc;
    OsTimeToDesc(OsTimeFromCompact(0), &desc);
    EXPECT_EQ(desc.year, 1900u);
    EXPECT_EQ(desc.month, 1u);
    EXPECT_EQ(desc.day, 1u);
    EXPECT_EQ(desc.dayOfWeek, 1u);
    OsTimeToDesc(OsTimeFromCompact(61 << 16 | 1), &desc);
    EXPECT_EQ(desc.day, 2u);
    EXPECT_EQ(desc.hour * 100 + desc.minute, 101u);

    OsTimeDesc leap = {2024, 2, 29, 0, 23, 59, 58};
    const u64 time = OsTimeFromDesc(leap);
    OsTimeToDesc(time + 20'000'000, &desc);
    EXPECT_EQ(desc.month * 100 + desc.day, 301u);
    leap.year = 2023;
    EXPECT_EQ(OsTimeFromDesc(leap), 0u);
    leap.day = 300;
    EXPECT_EQ(OsTimeFromDesc(leap), 0u);
}

TEST(OsHardware, ASoundMachinePassesAWholeCycle) {
    constexpr u32 STEPS = 8 + 1024 * 8;
    for (u32 i = 0; i < STEPS; i += 10)
        ASSERT_TRUE(OsHardwareTest(0));

    const auto fail = [] {
        unsetenv("DISPLAY");
        OsSetAppCaption("Ostrevale");
        OsHardwareFailure();
    };
    EXPECT_EXIT(fail(), testing::ExitedWithCode(1), "Ostrevale: Ostrevale detected a possible hardware malfunction");
}

}  // namespace
