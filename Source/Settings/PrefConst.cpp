/*
 * Holds the constant tables that describe the preferences: where each is kept, under what key and
 * name, in what range and with what reset. A preference's number is its index in the table of its
 * kind, so the lookups check the bound and take the row, and the static assertions stop the build
 * when rows are missing or out of order. PrefGetMapping and PrefClampValue add what doesn't fit in
 * a row: pairs of numberings, and ranges that depend on language or sign. The tables need no
 * setting up before the first call.
 */
#include <utility>

#include "Base/Assert.h"
#include "Base/OsSystem.h"
#include "Settings/PrefInternal.h"
#include "Text/Lang.h"

// What there is to choose, in the order of PrefId.h. A preference without a name there has its number.

namespace {

constexpr u8 ACCT = PREF_LOCATION_ACCT;
constexpr u8 CHAR = PREF_LOCATION_CHAR;
constexpr u8 LOCAL = PREF_LOCATION_LOCAL;
// As an i8 it fits the reset column of enums and flags, and it widens to -1 again in the i64
// column of the values.
constexpr i8 KEEP = PREF_KEEP;
// As an upper bound it lets every u32 through. As a reset it is 4294967295 in an i64 column and so
// differs from KEEP, which is -1 there.
constexpr u32 ANY = 0xFFFFFFFF;

// Compares the first column of each row with its position at compile time: a row with pref 5 at
// index 6 gives false.
template <class Info, u32 COUNT>
constexpr bool AreInOrder(const Info (&rows)[COUNT]) {
    for (u32 i = 0; i < COUNT; ++i)
        if (rows[i].pref != i) return false;
    return true;
}

// Two with one key would be stored in each other's place.
template <class Row, u32 COUNT, class GetKey>
constexpr bool HaveOwnKeys(const Row (&rows)[COUNT], GetKey getKey) {
    // One place for each value of a u8, so no key can index past the end.
    bool isTaken[256] = {};
    // std::exchange marks the key and returns the former mark. With the keys 9, 4, 9 the third row
    // finds its mark already set.
    for (const Row& row : rows)
        if (std::exchange(isTaken[getKey(row)], true)) return false;
    return true;
}

// The graphics card decides over the defaults of the rows marked "card".
constexpr PrefEnumInfo s_enumInfo[] = {
    {PREF_ENUM_CHAR_SORT_ORDER, u"CharSortOrder", 7, LOCAL, 0, 3, KEEP},
    {PREF_ENUM_MULTI_SAMPLE, u"MultiSample", 3, LOCAL, 0, 5, 0},
    {PREF_ENUM_REFLECTIONS, u"Reflections", 0, LOCAL, 0, 4, KEEP},  // card
    {PREF_ENUM_SHADER_QUALITY, u"ShaderQuality", 6, LOCAL, 0, 4, 3},
    {PREF_ENUM_SHADOW_QUALITY, u"ShadowQuality", 2, LOCAL, 0, 5, KEEP},    // card
    {PREF_ENUM_TERRAIN_QUALITY, u"TerrainQuality", 1, LOCAL, 0, 5, KEEP},  // card
    {PREF_ENUM_UI_SCALE, u"UiScale", 5, LOCAL, -1, 6, 1},
    {PREF_ENUM_FPS_LIMIT, u"FpsLimit", 8, LOCAL, 0, 4, 0},
};
// The count catches a preference without a row, the order a row in the wrong place; PrefInfoEnum
// relies on both. In the UiScale row the indices 0 to 5 stand for the values -1 to 4, and its
// reset of 1 is an index too, so it means the value 0.
static_assert(arrsize(s_enumInfo) == PREF_ENUMS && AreInOrder(s_enumInfo));

// The loops over local flags in PrefProfile.cpp pass the name on, so a row that moves to LOCAL
// needs one. The ACCT and CHAR rows leave it null.
constexpr PrefFlagInfo s_flagInfo[] = {
    {PREF_FLAG_TOURNAMENT_COLLAPSE1, 72, ACCT, 0},
    {PREF_FLAG_TOURNAMENT_COLLAPSE2, 73, ACCT, 0},
    {PREF_FLAG_FILTER_STRONG, 17, ACCT, 0},
    {PREF_FLAG_FILTER_OFF, 16, ACCT, 0},
    {PREF_FLAG_HIDE_CHAT_ALLIANCE, 31, ACCT, 0},
    {5, 35, ACCT, 0},
    {PREF_FLAG_HIDE_CHAT_6, 18, ACCT, 0},
    {PREF_FLAG_HIDE_CHAT_GUILD, 19, ACCT, 0},
    {PREF_FLAG_HIDE_CHAT_ALL, 20, ACCT, 0},
    {PREF_FLAG_HIDE_CHAT_PARTY, 21, ACCT, 0},
    {PREF_FLAG_HIDE_CHAT_TRADE, 22, ACCT, 0},
    {PREF_FLAG_DECK_ATTRIBUTES, 36, CHAR, 1},
    {PREF_FLAG_DECK_SKILLS, 58, CHAR, 1},
    {PREF_FLAG_WEAPON_SET1, 10, CHAR, 1},
    {14, 11, CHAR, 1},
    {15, 12, CHAR, 1},
    {16, 13, CHAR, 1},
    {PREF_FLAG_SKILL_FLOATERS, 48, ACCT, KEEP},
    {PREF_FLAG_KOREAN_RATINGS, 76, ACCT, 1},
    {PREF_FLAG_LANGUAGE_AUDIO_MATCH_TEXT, 49, LOCAL, 1, u"LanguageAudioMatchText"},
    {PREF_FLAG_AUTO_HIDE_UI, 40, LOCAL, KEEP, u"AutoHideUi"},
    {PREF_FLAG_CLICK_ACTS, 9, ACCT, 1},
    {PREF_FLAG_INVERT_CAMERA, 5, ACCT, 0},
    {PREF_FLAG_CLICK_WALKS, 3, ACCT, 1},
    {PREF_FLAG_OBSERVER_CAMERA, 47, ACCT, 1},
    {PREF_FLAG_OBSERVER_HIDE_UI, 38, ACCT, KEEP},
    {PREF_FLAG_OBSERVER_NEXT_MATCH, 37, ACCT, KEEP},
    {PREF_FLAG_OBSERVER_COLLAPSE1, 63, ACCT, KEEP},
    {28, 64, ACCT, KEEP},
    {29, 65, ACCT, KEEP},
    {30, 66, ACCT, KEEP},
    {31, 67, ACCT, KEEP},
    {32, 68, ACCT, KEEP},
    {33, 69, ACCT, KEEP},
    {34, 70, ACCT, KEEP},
    {35, 71, ACCT, KEEP},
    {PREF_FLAG_OBSERVER_PARTIES, 30, ACCT, 0},
    {PREF_FLAG_CONCISE_OFFER, 79, ACCT, 0},
    {PREF_FLAG_SEARCH_COLLAPSE1, 53, ACCT, 0},
    {39, 54, ACCT, 0},
    {40, 55, ACCT, 0},
    {41, 56, ACCT, 0},
    {42, 57, ACCT, 0},
    {PREF_FLAG_SEARCH_LANGUAGES, 52, ACCT, 0},
    {PREF_FLAG_POST_PROCESS, 1, LOCAL, KEEP, u"PostProcess"},
    {PREF_FLAG_EMAIL_ADDRESS, 15, LOCAL, 1, u"EmailAddress"},
    {PREF_FLAG_WINDOWED, 2, LOCAL, 1, u"Windowed"},
    {PREF_FLAG_CHAT_HINT, 4, ACCT, 1},
    {PREF_FLAG_PICKUP_OPENS_INVENTORY, 6, CHAR, 1},
    {PREF_FLAG_LEVEL_HINT, 7, CHAR, 0},
    {PREF_FLAG_CONCISE_SKILLS, 77, ACCT, 1},
    {PREF_FLAG_HIDE_EFFECT_TIPS, 43, ACCT, 0},
    {PREF_FLAG_HIDE_SKILL_TIPS, 42, ACCT, 0},
    {53, 50, ACCT, 0},
    {PREF_FLAG_SOUND_EAX, 34, LOCAL, 0, u"SoundEax"},
    {PREF_FLAG_SOUND_GLOBAL_FOCUS, 39, LOCAL, 0, u"SoundGlobalFocus"},
    {PREF_FLAG_SOUND_HARDWARE_3D, 33, LOCAL, 0, u"SoundHardware3d"},
    {PREF_FLAG_AUTO_TARGET_COMBAT, 60, ACCT, 1},
    {PREF_FLAG_AUTO_TARGET, 75, ACCT, 1},
    {PREF_FLAG_TARGET_HIGHLIGHT, 14, ACCT, 1},
    {PREF_FLAG_TAGS_DONT_FADE, 78, ACCT, 0},
    {PREF_FLAG_VENDOR_BAG1, 25, ACCT, 1},
    {62, 26, ACCT, 1},
    {63, 27, ACCT, 1},
    {64, 28, ACCT, 1},
    {PREF_FLAG_VERTICAL_SYNC, 29, LOCAL, 1, u"VerticalSync"},
    {PREF_FLAG_WALK_DOUBLE_TAP, 8, ACCT, 0},
    {PREF_FLAG_WARN_ON_URL_LAUNCH_GENERIC, 61, LOCAL, 1, u"WarnOnUrlLaunchGeneric"},
    {PREF_FLAG_WARN_ON_URL_LAUNCH_WIKI, 62, LOCAL, 1, u"WarnOnUrlLaunchWiki"},
    {PREF_FLAG_ESCAPE_KEEPS_WINDOWS, 41, ACCT, KEEP},
    {PREF_FLAG_LOCAL_MAP, 74, ACCT, 1},
    {PREF_FLAG_MARKETPLACE_DELIST_WARNING, 80, LOCAL, 1, u"MarketplaceDelistWarning"},
    {PREF_FLAG_MARKETPLACE_OVERDRAFT_WARNING, 81, LOCAL, 1, u"MarketplaceOverdraftWarning"},
    {PREF_FLAG_SEALED_C0, 82, LOCAL, 1, u"SealedC0"},
    {74, 83, LOCAL, 1, u"SealedC1"},
    {75, 84, LOCAL, 1, u"SealedC2"},
    {76, 85, LOCAL, 1, u"SealedC3"},
    {77, 86, LOCAL, 1, u"SealedC4"},
    {PREF_FLAG_SOUND_OPTIMIZE_STEREO, 87, LOCAL, 0, u"SoundOptimizeStereo"},
    {PREF_FLAG_VENDOR_BAG5, 88, ACCT, 1},
    {PREF_FLAG_PORTAL_AUTH, 89, LOCAL, KEEP, u"PortalAuth"},
    {PREF_FLAG_DISABLE_PORTAL, 90, LOCAL, KEEP, u"DisablePortal"},
    {PREF_FLAG_PLAYER_RESOLUTION, 91, LOCAL, 0, u"PlayerResolution"},
    {PREF_FLAG_WINDOWED_FULLSCREEN, 92, LOCAL, 0, u"WindowedFullscreen"},
    {PREF_FLAG_NO_LOD, 93, LOCAL, 0, u"NoLod"},
    {PREF_FLAG_FRIENDS_WHISPER_ONLY, 94, ACCT, 0},
    {PREF_FLAG_CHAT_TIMESTAMPS, 95, ACCT, 0},
    {PREF_FLAG_COLLAPSE_BAGS, 96, ACCT, 0},
    {PREF_FLAG_SHOW_RARITY, 97, ACCT, 0},
    {PREF_FLAG_SHOW_OTHER_NAMES, 98, ACCT, 0},
    {PREF_FLAG_SHOW_TARGET_NAMES, 99, ACCT, 0},
    {91, 100, ACCT, KEEP},
    {PREF_FLAG_COMPASS_LOCK, 101, ACCT, KEEP},
    {PREF_FLAG_ENABLE_GAMEPAD, 102, LOCAL, KEEP, u"EnableGamepad"},
    {PREF_FLAG_DPI_SCALING, 103, LOCAL, 1, u"DpiScaling"},
    {PREF_FLAG_SAVE_PASSWORD, 104, LOCAL, KEEP, u"SavePassword"},
    {PREF_FLAG_SUPPRESS_UNLINKED_ACCOUNT, 105, LOCAL, KEEP, u"SuppressUnlinkedAccount"},
    {PREF_FLAG_HD_UI, 106, LOCAL, 1, u"HdUi"},
    {PREF_FLAG_POST_PROC_BLOOM_HD, 109, LOCAL, 1, u"PostProcBloomHD"},
    {PREF_FLAG_POST_PROC_FXAA, 107, LOCAL, KEEP, u"PostProcFXAA"},
    {PREF_FLAG_POST_PROC_SSAO, 108, LOCAL, 1, u"PostProcSSAO"},
    {PREF_FLAG_GAMEPAD_ADVANCED_TARGETING, 110, LOCAL, KEEP, u"GamepadAdvancedTargeting"},
    {PREF_FLAG_GAMEPAD_ADVANCED_TARGETING_DYNAMIC_MODE, 111, LOCAL, KEEP, u"GamepadAdvancedTargetingDynamicMode"},
    {PREF_FLAG_DIALOG_PINNING, 112, LOCAL, 1, u"DialogPinning"},
    {PREF_FLAG_PLATFORM_AUTO_LOGIN, 113, LOCAL, KEEP, u"PlatformAutoLogin"},
    {PREF_FLAG_START_MENU_DRAGGING, 114, LOCAL, 0, u"StartMenuDragging"},
    {PREF_FLAG_SOUND_SOFTWARE_3D, 115, LOCAL, 1, u"SoundSoftware3d"},
    {PREF_FLAG_HIDE_ACCOUNT_NAME, 116, LOCAL, 0, u"HideAccountName"},
};
static_assert(arrsize(s_flagInfo) == PREF_FLAGS && AreInOrder(s_flagInfo));
// The keys go up to 116 with gaps and in no order. A new flag with 117 compiles, one with 116
// again doesn't.
static_assert(HaveOwnKeys(s_flagInfo, [](const PrefFlagInfo& row) { return row.key; }), "two have the same key");

constexpr PrefStringInfo s_stringInfo[] = {
    {PREF_STRING_EMAIL, u"Email", 0, LOCAL, false},
    {PREF_STRING_SLOT_ORDER, u"SlotOrder", 1, ACCT, true},
    {PREF_STRING_SECURITY_CHARACTER_NAME, u"SecurityCharacterName", 2, LOCAL, true},
};
static_assert(arrsize(s_stringInfo) == PREF_STRINGS && AreInOrder(s_stringInfo));

// PrefClampValue knows better ranges for three of them. Those with a mapping start with its first row.
constexpr PrefValueInfo s_valueInfo[] = {
    {PREF_VALUE_AUTO_TOURN_PARTY_SORT, u"AutoTournPartySort", 27, ACCT, false, 0, ANY, 1},
    {PREF_VALUE_CHAT_STATE, u"ChatState", 16, LOCAL, false, 0, ANY, 0},
    {PREF_VALUE_CHAT_TAB, u"ChatTab", 14, LOCAL, false, 0, ANY, 0},
    {PREF_VALUE_DISTRICT_LANGUAGE, u"DistrictLastVisitedLanguage", 29, ACCT, false, 0, ANY, 18},
    {PREF_VALUE_DISTRICT_TERRITORY, u"DistrictLastVisitedTerritory", 30, ACCT, false, 0, ANY, 7},
    {PREF_VALUE_HOME_DISTRICT_LANGUAGE, u"DistrictLastVisitedNonInternationalLanguage", 31, ACCT, false, 0, ANY, 18},
    {PREF_VALUE_HOME_DISTRICT_TERRITORY, u"DistrictLastVisitedNonInternationalTerritory", 32, ACCT, false, 0, ANY, 7},
    {PREF_VALUE_FLOATER_SCALE, u"FloaterScale", 21, LOCAL, true, 0, 100, 50},
    {PREF_VALUE_FULLSCREEN_GAMMA, u"FullscreenGamma", 15, LOCAL, false, 0, 0x38000, 0},
    {PREF_VALUE_INVENTORY_BAG, u"InventoryBag", 12, LOCAL, true, 0, 5, 1},
    {PREF_VALUE_LANGUAGE, u"Language", 0, LOCAL, true, 0, ANY, ANY},
    {PREF_VALUE_LANGUAGE_AUDIO, u"LanguageAudio", 20, LOCAL, true, 0, ANY, ANY},
    {PREF_VALUE_LAST_DEVICE, u"LastDevice", 13, LOCAL, false, 0, ANY, KEEP},
    {PREF_VALUE_REFRESH, u"Refresh", 1, LOCAL, false, 0, ANY, 0},
    {PREF_VALUE_SCREEN_SIZE_X, u"ScreenSizeX", 2, LOCAL, false, 640, ANY, 1024},
    {PREF_VALUE_SCREEN_SIZE_Y, u"ScreenSizeY", 3, LOCAL, false, 480, ANY, 768},
    {PREF_VALUE_SKILL_LIST_FILTER_RARITY, u"SkillListFilterRarity", 24, ACCT, false, 0, ANY, 2},
    {PREF_VALUE_SKILL_LIST_SORT_METHOD, u"SkillListSortMethod", 25, ACCT, false, 0, ANY, 0},
    {PREF_VALUE_SKILL_LIST_VIEW_MODE, u"SkillListViewMode", 26, ACCT, false, 0, ANY, 2},
    {PREF_VALUE_SOUND_QUALITY, u"SoundQuality", 17, LOCAL, true, 0, 4, 2},
    {PREF_VALUE_STORAGE_BAG_PAGE, u"StorageBagPage", 23, LOCAL, false, 0, 14, KEEP},
    {PREF_VALUE_TERRITORY, u"Territory", 22, LOCAL, false, 0, 6, KEEP},
    {PREF_VALUE_TEXTURE_LOD, u"TextureLod", 4, LOCAL, false, 0, 2, KEEP},  // card
    {PREF_VALUE_TEX_FILTER_MODE, u"TexFilterMode", 28, LOCAL, false, 0, ANY, 0},
    {PREF_VALUE_VOL_BACKGROUND, u"VolBackground", 9, LOCAL, true, 0, 100, 75},
    {PREF_VALUE_VOL_DIALOG, u"VolDialog", 18, LOCAL, true, 0, 100, 75},
    {PREF_VALUE_VOL_EFFECT, u"VolEffect", 10, LOCAL, true, 0, 100, 75},
    {PREF_VALUE_VOL_MUSIC, u"VolMusic", 11, LOCAL, true, 0, 100, 75},
    {PREF_VALUE_VOL_UI, u"VolUi", 19, LOCAL, true, 0, 100, 75},
    {PREF_VALUE_VOTE, u"Vote", 33, ACCT, false, 0, ANY, KEEP},
    {PREF_VALUE_WINDOW_POS_X, u"WindowPosX", 5, LOCAL, false, 0, 0x7FFFFFFF, 0},
    {PREF_VALUE_WINDOW_POS_Y, u"WindowPosY", 6, LOCAL, false, 0, 0x7FFFFFFF, 0},
    {PREF_VALUE_WINDOW_SIZE_X, u"WindowSizeX", 7, LOCAL, false, 20, ANY, 1024},
    {PREF_VALUE_WINDOW_SIZE_Y, u"WindowSizeY", 8, LOCAL, false, 20, ANY, 768},
    {PREF_VALUE_SEALED_SEED, u"SealedSeed", 34, LOCAL, false, 0, ANY, 0},
    {PREF_VALUE_SEALED_COUNT, u"SealedCount", 35, LOCAL, false, 0, ANY, 0},
    {PREF_VALUE_CAMERA_FOV, u"CameraFov", 36, LOCAL, false, 50, 100, 75},
    {PREF_VALUE_CAMERA_ROTATION_SPEED, u"CameraRotationSpeed", 37, LOCAL, false, 25, 175, 100},
    {PREF_VALUE_SCREEN_BORDERLESS, u"ScreenBorderless", 38, LOCAL, false, 0, ANY, 2},
    {PREF_VALUE_VOL_MASTER, u"VolMaster", 39, LOCAL, true, 0, ANY, 100},
    {PREF_VALUE_CLOCK_MODE, u"ClockMode", 40, ACCT, true, 0, 2, 0},
    {PREF_VALUE_MOBILE_UI_SCALE, u"MobileUiScale", 41, LOCAL, true, 0, ANY, 2},
    {PREF_VALUE_GAMEPAD_CURSOR_SPEED, u"GamepadCursorSpeed", 42, LOCAL, true, 0, ANY, KEEP},
    {PREF_VALUE_LAST_LOGIN_METHOD, u"LastLoginMethod", 43, LOCAL, false, 0, ANY, KEEP},
};
// A value out of range becomes low, not the reset: 300 for ScreenSizeX gives 640, although the
// reset is 1024. With 0x7FFFFFFF as the upper end a negative window position falls outside, since
// -5 seen as u32 is 0xFFFFFFFB, and becomes 0.
static_assert(arrsize(s_valueInfo) == PREF_VALUES && AreInOrder(s_valueInfo));

// In each of these mappings no number repeats on either side, so it can be followed both ways.
// Where the value has a reset, that is the first number of the first row, here 1. No assertion
// compares the two, so they have to be changed together.
constexpr PrefMapping s_partySorts[] = {{1, 0}, {0, 1}};
// Serves both the rarity filter and the view mode, so a change here reaches both, and both reset
// to 2.
constexpr PrefMapping s_skillLists[] = {{2, 2}, {0, 0}, {1, 1}};
// The two sides part from the fourth row on: 3 goes with 7, and 4 to 7 go with 3 to 6.
constexpr PrefMapping s_skillSorts[] = {{0, 0}, {1, 1}, {2, 2}, {3, 7}, {4, 3}, {5, 4}, {6, 5}, {7, 6}};
constexpr PrefMapping s_loginMethods[] = {{0, 0}, {1, 1}, {2, 2}};

// The order of the windows carries meaning: 0 to 53 show by default, the later ones don't. A
// window inserted among the first moves this border by one.
constexpr u32 FIRST_HIDDEN_WINDOW = 54;
// Indexed by window number, without a column that repeats it, so no assertion notices two keys
// swapped. A key put in at the wrong place would give the windows behind it the keys of their
// neighbours.
constexpr u8 s_windowKeys[] = {49, 50, 55, 44, 3,  58, 103, 0,  77, 78, 7,  82, 5,  48, 104, 56, 76, 54, 53,  105, 57,
                               59, 10, 6,  60, 4,  45, 61,  29, 62, 11, 13, 12, 8,  63, 106, 9,  1,  14, 15,  28,  18,
                               19, 20, 90, 21, 22, 23, 47,  24, 25, 80, 26, 27, 68, 69, 70,  31, 17, 39, 81,  32,  33,
                               93, 89, 34, 42, 35, 46, 36,  91, 51, 65, 66, 85, 30, 16, 84,  86, 87, 88, 79,  37,  64,
                               38, 92, 52, 83, 71, 72, 73,  74, 75, 40, 67, 43, 94, 95, 96,  97, 98, 99, 100, 101, 102};
static_assert(arrsize(s_windowKeys) == PREF_WINDOWS, "each remembered place needs a key");
static_assert(HaveOwnKeys(s_windowKeys, [](u8 key) { return key; }), "two have the same key");

}  // namespace

// The reference points into a table that lasts as long as the program. The number must be one of
// an enum preference: a flag's number below PREF_ENUMS would pass the assertion and return an
// unrelated row.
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
// Puts the row together from the key table and two rules, so it returns a value and not a
// reference. Window 0 gives key 49, the account and visible; window 96 gives key 94, the character
// and hidden.
PrefWindowInfo PrefInfoWindow(u32 pref) {
    ASSERT(pref < arrsize(s_windowKeys));
    // A new window belongs to the account unless it is named here. The two exceptions are plain
    // numbers in PrefInternal.h and have to follow when a window is inserted before them.
    const u8 location = pref == PREF_OPTIONS_WINDOW ? LOCAL : pref == PREF_MINIONS_WINDOW ? CHAR : ACCT;
    return {s_windowKeys[pref], location, pref < FIRST_HIDDEN_WINDOW};
}

// An empty span means that there is no second numbering to translate to. The arrays are constants,
// so the span stays valid.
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

// Corrects a bad value without reporting it; a caller that wants to know must compare the result
// with what it passed in.
u32 PrefClampValue(u32 pref, u32 value) {
    const PrefValueInfo& info = PrefInfoValue(pref);
    switch (pref) {
        case PREF_VALUE_LANGUAGE:
            // Numbers above LANG_RUSSIAN, other than LANG_PSEUDO, give way to the language of the
            // system.
            if (value > LANG_RUSSIAN && value != LANG_PSEUDO) value = OsLocaleGetLanguage();
            // The system's language has to pass this check as well. A number up to LANG_RUSSIAN
            // that isn't usable goes straight to English, without asking the system.
            return LangIsUsable(value) ? value : u32{LANG_ENGLISH};
        case PREF_VALUE_LANGUAGE_AUDIO:
            // The system's language may have no audio either, so it isn't taken as it is but goes
            // through LangGetAudioLanguage.
            return LangHasAudio(value) ? value : LangGetAudioLanguage(OsLocaleGetLanguage());
        case PREF_VALUE_MOBILE_UI_SCALE:  // -1 to 2
            // Adding 1 in u32 shifts the range to 0 to 3, so one comparison covers both ends: -1
            // is 0xFFFFFFFF and wraps to 0, 2 gives 3, while -2 gives 0xFFFFFFFF and fails. What
            // fails becomes 2, which is also the reset in the table.
            return value + 1 <= 3 ? value : 2;
        default:
            // Too large a value drops to the lower end, not to the upper one: CameraFov runs from
            // 50 to 100, so 120 becomes 50.
            return value < info.low || value > info.high ? info.low : value;
    }
}
