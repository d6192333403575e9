#include "Base/Assert.h"
#include "Base/OsSystem.h"
#include "Settings/PrefInternal.h"
#include "Text/Lang.h"

// What there is to choose. The order of the rows is that of PrefId.h.

namespace {

constexpr u8 ACCT = PREF_LOCATION_ACCT;
constexpr u8 CHAR = PREF_LOCATION_CHAR;
constexpr u8 LOCAL = PREF_LOCATION_LOCAL;
constexpr i8 KEEP = PREF_KEEP;
constexpr u32 ANY = 0xFFFFFFFF;

// The graphics card decides over the defaults of the rows marked "card".
constexpr PrefEnumInfo s_enumInfo[] = {
    {u"CharSortOrder", 7, LOCAL, 0, 3, KEEP},  {u"MultiSample", 3, LOCAL, 0, 5, 0},
    {u"Reflections", 0, LOCAL, 0, 4, KEEP},                                               // card
    {u"ShaderQuality", 6, LOCAL, 0, 4, 3},     {u"ShadowQuality", 2, LOCAL, 0, 5, KEEP},  // card
    {u"TerrainQuality", 1, LOCAL, 0, 5, KEEP},                                            // card
    {u"UiScale", 5, LOCAL, -1, 6, 1},          {u"FpsLimit", 8, LOCAL, 0, 4, 0},
};
static_assert(arrsize(s_enumInfo) == PREF_ENUMS);

constexpr PrefFlagInfo s_flagInfo[] = {
    {72, ACCT, 0},
    {73, ACCT, 0},
    {17, ACCT, 0},
    {16, ACCT, 0},
    {31, ACCT, 0},
    {35, ACCT, 0},
    {18, ACCT, 0},
    {19, ACCT, 0},
    {20, ACCT, 0},
    {21, ACCT, 0},
    {22, ACCT, 0},
    {36, CHAR, 1},
    {58, CHAR, 1},
    {10, CHAR, 1},
    {11, CHAR, 1},
    {12, CHAR, 1},
    {13, CHAR, 1},
    {48, ACCT, KEEP},
    {76, ACCT, 1},
    {49, LOCAL, 1, u"LanguageAudioMatchText"},
    {40, LOCAL, KEEP, u"AutoHideUi"},
    {9, ACCT, 1},
    {5, ACCT, 0},
    {3, ACCT, 1},
    {47, ACCT, 1},
    {38, ACCT, KEEP},
    {37, ACCT, KEEP},
    {63, ACCT, KEEP},
    {64, ACCT, KEEP},
    {65, ACCT, KEEP},
    {66, ACCT, KEEP},
    {67, ACCT, KEEP},
    {68, ACCT, KEEP},
    {69, ACCT, KEEP},
    {70, ACCT, KEEP},
    {71, ACCT, KEEP},
    {30, ACCT, 0},
    {79, ACCT, 0},
    {53, ACCT, 0},
    {54, ACCT, 0},
    {55, ACCT, 0},
    {56, ACCT, 0},
    {57, ACCT, 0},
    {52, ACCT, 0},
    {1, LOCAL, KEEP, u"PostProcess"},
    {15, LOCAL, 1, u"EmailAddress"},
    {2, LOCAL, 1, u"Windowed"},
    {4, ACCT, 1},
    {6, CHAR, 1},
    {7, CHAR, 0},
    {77, ACCT, 1},
    {43, ACCT, 0},
    {42, ACCT, 0},
    {50, ACCT, 0},
    {34, LOCAL, 0, u"SoundEax"},
    {39, LOCAL, 0, u"SoundGlobalFocus"},
    {33, LOCAL, 0, u"SoundHardware3d"},
    {60, ACCT, 1},
    {75, ACCT, 1},
    {14, ACCT, 1},
    {78, ACCT, 0},
    {25, ACCT, 1},
    {26, ACCT, 1},
    {27, ACCT, 1},
    {28, ACCT, 1},
    {29, LOCAL, 1, u"VerticalSync"},
    {8, ACCT, 0},
    {61, LOCAL, 1, u"WarnOnUrlLaunchGeneric"},
    {62, LOCAL, 1, u"WarnOnUrlLaunchWiki"},
    {41, ACCT, KEEP},
    {74, ACCT, 1},
    {80, LOCAL, 1, u"MarketplaceDelistWarning"},
    {81, LOCAL, 1, u"MarketplaceOverdraftWarning"},
    {82, LOCAL, 1, u"SealedC0"},
    {83, LOCAL, 1, u"SealedC1"},
    {84, LOCAL, 1, u"SealedC2"},
    {85, LOCAL, 1, u"SealedC3"},
    {86, LOCAL, 1, u"SealedC4"},
    {87, LOCAL, 0, u"SoundOptimizeStereo"},
    {88, ACCT, 1},
    {89, LOCAL, KEEP, u"PortalAuth"},
    {90, LOCAL, KEEP, u"DisablePortal"},
    {91, LOCAL, 0, u"PlayerResolution"},
    {92, LOCAL, 0, u"WindowedFullscreen"},
    {93, LOCAL, 0, u"NoLod"},
    {94, ACCT, 0},
    {95, ACCT, 0},
    {96, ACCT, 0},
    {97, ACCT, 0},
    {98, ACCT, 0},
    {99, ACCT, 0},
    {100, ACCT, KEEP},
    {101, ACCT, KEEP},
    {102, LOCAL, KEEP, u"EnableGamepad"},
    {103, LOCAL, 1, u"DpiScaling"},
    {104, LOCAL, KEEP, u"SavePassword"},
    {105, LOCAL, KEEP, u"SuppressUnlinkedAccount"},
    {106, LOCAL, 1, u"HdUi"},
    {109, LOCAL, 1, u"PostProcBloomHD"},
    {107, LOCAL, KEEP, u"PostProcFXAA"},
    {108, LOCAL, 1, u"PostProcSSAO"},
    {110, LOCAL, KEEP, u"GamepadAdvancedTargeting"},
    {111, LOCAL, KEEP, u"GamepadAdvancedTargetingDynamicMode"},
    {112, LOCAL, 1, u"DialogPinning"},
    {113, LOCAL, KEEP, u"PlatformAutoLogin"},
    {114, LOCAL, 0, u"StartMenuDragging"},
    {115, LOCAL, 1, u"SoundSoftware3d"},
    {116, LOCAL, 0, u"HideAccountName"},
};
static_assert(arrsize(s_flagInfo) == PREF_FLAGS);

constexpr PrefStringInfo s_stringInfo[] = {
    {u"Email", 0, LOCAL, false},
    {u"SlotOrder", 1, ACCT, true},
    {u"SecurityCharacterName", 2, LOCAL, true},
};
static_assert(arrsize(s_stringInfo) == PREF_STRINGS);

// PrefClampValue knows better ranges for three of them. Those with a mapping start with its first row.
constexpr PrefValueInfo s_valueInfo[] = {
    {u"AutoTournPartySort", 27, ACCT, false, 0, ANY, 1},
    {u"ChatState", 16, LOCAL, false, 0, ANY, 0},
    {u"ChatTab", 14, LOCAL, false, 0, ANY, 0},
    {u"DistrictLastVisitedLanguage", 29, ACCT, false, 0, ANY, 18},
    {u"DistrictLastVisitedTerritory", 30, ACCT, false, 0, ANY, 7},
    {u"DistrictLastVisitedNonInternationalLanguage", 31, ACCT, false, 0, ANY, 18},
    {u"DistrictLastVisitedNonInternationalTerritory", 32, ACCT, false, 0, ANY, 7},
    {u"FloaterScale", 21, LOCAL, true, 0, 100, 50},
    {u"FullscreenGamma", 15, LOCAL, false, 0, 0x38000, 0},
    {u"InventoryBag", 12, LOCAL, true, 0, 5, 1},
    {u"Language", 0, LOCAL, true, 0, ANY, ANY},
    {u"LanguageAudio", 20, LOCAL, true, 0, ANY, ANY},
    {u"LastDevice", 13, LOCAL, false, 0, ANY, KEEP},
    {u"Refresh", 1, LOCAL, false, 0, ANY, 0},
    {u"ScreenSizeX", 2, LOCAL, false, 640, ANY, 1024},
    {u"ScreenSizeY", 3, LOCAL, false, 480, ANY, 768},
    {u"SkillListFilterRarity", 24, ACCT, false, 0, ANY, 2},
    {u"SkillListSortMethod", 25, ACCT, false, 0, ANY, 0},
    {u"SkillListViewMode", 26, ACCT, false, 0, ANY, 2},
    {u"SoundQuality", 17, LOCAL, true, 0, 4, 2},
    {u"StorageBagPage", 23, LOCAL, false, 0, 14, KEEP},
    {u"Territory", 22, LOCAL, false, 0, 6, KEEP},
    {u"TextureLod", 4, LOCAL, false, 0, 2, KEEP},  // card
    {u"TexFilterMode", 28, LOCAL, false, 0, ANY, 0},
    {u"VolBackground", 9, LOCAL, true, 0, 100, 75},
    {u"VolDialog", 18, LOCAL, true, 0, 100, 75},
    {u"VolEffect", 10, LOCAL, true, 0, 100, 75},
    {u"VolMusic", 11, LOCAL, true, 0, 100, 75},
    {u"VolUi", 19, LOCAL, true, 0, 100, 75},
    {u"Vote", 33, ACCT, false, 0, ANY, KEEP},
    {u"WindowPosX", 5, LOCAL, false, 0, 0x7FFFFFFF, 0},
    {u"WindowPosY", 6, LOCAL, false, 0, 0x7FFFFFFF, 0},
    {u"WindowSizeX", 7, LOCAL, false, 20, ANY, 1024},
    {u"WindowSizeY", 8, LOCAL, false, 20, ANY, 768},
    {u"SealedSeed", 34, LOCAL, false, 0, ANY, 0},
    {u"SealedCount", 35, LOCAL, false, 0, ANY, 0},
    {u"CameraFov", 36, LOCAL, false, 50, 100, 75},
    {u"CameraRotationSpeed", 37, LOCAL, false, 25, 175, 100},
    {u"ScreenBorderless", 38, LOCAL, false, 0, ANY, 2},
    {u"VolMaster", 39, LOCAL, true, 0, ANY, 100},
    {u"ClockMode", 40, ACCT, true, 0, 2, 0},
    {u"MobileUiScale", 41, LOCAL, true, 0, ANY, 2},
    {u"GamepadCursorSpeed", 42, LOCAL, true, 0, ANY, KEEP},
    {u"LastLoginMethod", 43, LOCAL, false, 0, ANY, KEEP},
};
static_assert(arrsize(s_valueInfo) == PREF_VALUES);

constexpr PrefMapping s_partySorts[] = {{1, 0}, {0, 1}};
constexpr PrefMapping s_skillLists[] = {{2, 2}, {0, 0}, {1, 1}};
constexpr PrefMapping s_skillSorts[] = {{0, 0}, {1, 1}, {2, 2}, {3, 7}, {4, 3}, {5, 4}, {6, 5}, {7, 6}};
constexpr PrefMapping s_loginMethods[] = {{0, 0}, {1, 1}, {2, 2}};

constexpr u32 FIRST_HIDDEN_WINDOW = 54;
constexpr u8 s_windowKeys[] = {49, 50, 55, 44, 3,  58, 103, 0,  77, 78, 7,  82, 5,  48, 104, 56, 76, 54, 53,  105, 57,
                               59, 10, 6,  60, 4,  45, 61,  29, 62, 11, 13, 12, 8,  63, 106, 9,  1,  14, 15,  28,  18,
                               19, 20, 90, 21, 22, 23, 47,  24, 25, 80, 26, 27, 68, 69, 70,  31, 17, 39, 81,  32,  33,
                               93, 89, 34, 42, 35, 46, 36,  91, 51, 65, 66, 85, 30, 16, 84,  86, 87, 88, 79,  37,  64,
                               38, 92, 52, 83, 71, 72, 73,  74, 75, 40, 67, 43, 94, 95, 96,  97, 98, 99, 100, 101, 102};
static_assert(arrsize(s_windowKeys) == PREF_WINDOWS);

}  // namespace

const PrefEnumInfo& PrefInfoEnum(u32 pref) {
    ASSERT(pref < arrsize(s_enumInfo));
    return s_enumInfo[pref];
}
const PrefFlagInfo& PrefInfoFlag(u32 pref) {
    ASSERT(pref < arrsize(s_flagInfo));
    return s_flagInfo[pref];
}
const PrefStringInfo& PrefInfoString(u32 pref) {
    ASSERT(pref < arrsize(s_stringInfo));
    return s_stringInfo[pref];
}
const PrefValueInfo& PrefInfoValue(u32 pref) {
    ASSERT(pref < arrsize(s_valueInfo));
    return s_valueInfo[pref];
}
PrefWindowInfo PrefInfoWindow(u32 pref) {
    ASSERT(pref < arrsize(s_windowKeys));
    const u8 location = pref == PREF_OPTIONS_WINDOW ? LOCAL : pref == PREF_MINIONS_WINDOW ? CHAR : ACCT;
    return {s_windowKeys[pref], location, pref < FIRST_HIDDEN_WINDOW};
}

std::span<const PrefMapping> PrefGetMapping(u32 pref) {
    switch (pref) {
        case PREF_VALUE_AUTO_TOURN_PARTY_SORT:
            return s_partySorts;
        case PREF_VALUE_SKILL_LIST_FILTER_RARITY:
        case PREF_VALUE_SKILL_LIST_VIEW_MODE:
            return s_skillLists;
        case PREF_VALUE_SKILL_LIST_SORT_METHOD:
            return s_skillSorts;
        case PREF_VALUE_LAST_LOGIN_METHOD:
            return s_loginMethods;
        default:
            return {};
    }
}

u32 PrefClampValue(u32 pref, u32 value) {
    const PrefValueInfo& info = PrefInfoValue(pref);
    switch (pref) {
        case PREF_VALUE_LANGUAGE:
            if (value > LANG_RUSSIAN && value != LANG_PSEUDO) value = OsLocaleGetLanguage();
            return LangIsUsable(value) ? value : u32{LANG_ENGLISH};
        case PREF_VALUE_LANGUAGE_AUDIO:
            return LangHasAudio(value) ? value : LangGetAudioLanguage(OsLocaleGetLanguage());
        case PREF_VALUE_MOBILE_UI_SCALE:  // -1 to 2
            return value + 1 <= 3 ? value : 2;
        default:
            return value < info.low || value > info.high ? info.low : value;
    }
}
