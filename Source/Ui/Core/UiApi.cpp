#include "Ui/Core/UiApi.h"

#include <algorithm>
#include <cmath>
#include <cstring>

#include "Base/Math.h"
#include "Base/Str.h"
#include "Base/Url.h"
#include "Download/DnApi.h"
#include "Event/Event.h"
#include "Frame/FrApi.h"
#include "Frame/FrFont.h"
#include "Game/Mission/MsCli.h"
#include "Game/Mission/MsCliConfig.h"
#include "Game/UiMsg.h"
#include "Graphics/GrDevice.h"
#include "Net/GmTerritory.h"
#include "Net/NetCli.h"
#include "Net/NetGame.h"
#include "Net/NetLogin.h"
#include "Settings/Param.h"
#include "Settings/Pref.h"
#include "Sound/SndMain.h"
#include "Text/ConstFile.h"
#include "Text/ConstSkill.h"
#include "Text/TextApi.h"
#include "Text/TextId.h"
#include "Ui/Core/UiLanguage.h"

void UiUpdateServices(f32 seconds) {
    DownloadUpdate();
    UiLanguageTakeLateFiles();
    TextUpdate(static_cast<u32>(MathRoundToInt(seconds * 1000)));
    TextReleaseTempBuffers();
    GcFlushMessages(static_cast<u32>(MissionCliGetConfigValue(u"MsgQueueFlushMs", 16)));
}

void UiSetWindowStyle(u32 style) {
    const auto set = [](u32 metric, u32 value) { GrDeviceSetModeMetric({}, GR_MODE_WINDOWED, metric, value); };
    set(GR_METRIC_BORDERLESS, style);
    if (style) return;
    set(GR_METRIC_WINDOW_X, PrefGetValue(PREF_VALUE_WINDOW_POS_X));
    set(GR_METRIC_WINDOW_Y, PrefGetValue(PREF_VALUE_WINDOW_POS_Y));
    set(GR_METRIC_WIDTH, PrefGetValue(PREF_VALUE_WINDOW_SIZE_X));
    set(GR_METRIC_HEIGHT, PrefGetValue(PREF_VALUE_WINDOW_SIZE_Y));
}

// Handhelds have a size of their own. It is at most the one with which all windows fit on the screen.
i32 UiGetInterfaceSize() {
    constexpr i32 SMALLEST = -1, LEAST_LINES = 390, LINES_A_SIZE = 170, LEAST_COLUMNS = 890, COLUMNS_A_SIZE = 130;
    const u32 wanted =
        GcPlatformIsSteamDeck() ? PrefGetValue(PREF_VALUE_MOBILE_UI_SCALE) : PrefGetEnum(PREF_ENUM_UI_SCALE);
    const u32 width = GrDeviceGetMetric({}, GR_METRIC_WIDTH), height = GrDeviceGetMetric({}, GR_METRIC_HEIGHT);
    if (width <= 800 || height <= 600) return SMALLEST;
    const i32 greatest = std::min((static_cast<i32>(height) - LEAST_LINES) / LINES_A_SIZE,
                                  (static_cast<i32>(width) - LEAST_COLUMNS) / COLUMNS_A_SIZE);
    return std::min(static_cast<i32>(wanted), greatest - FrameFontGetScaleStep());
}

void UiSetFrameRateLimit(u32 requested) {
    constexpr u32 MOST = 400, LEAST = 15, USUAL_RATE = 60;
    u32 rate = GrDeviceExists() ? GrDeviceGetMetric({}, GR_METRIC_DESKTOP_REFRESH) : 0;
    if (!rate) rate = USUAL_RATE;
    u32 fps = requested ? requested : MOST;
    switch (PrefGetEnum(PREF_ENUM_FPS_LIMIT)) {
        case 1:
            fps = std::min(fps, 30u);
            break;
        case 2:
            fps = std::min(fps, 60u);
            break;
        case 3:
            fps = std::min(fps, rate);
            break;
    }
    fps = std::clamp(fps, LEAST, MOST);
    // Then the display sets the pace. It doesn't for a window that it needn't show, so a limit stays above its rate.
    if (fps >= rate && GrDeviceExists() && GrDeviceGetMetric({}, GR_METRIC_VSYNC)) fps = rate + rate / 4;
    if (const u32 given = ParamGetValue(PARAM_FPS)) fps = given;
    EventSetFrameRateLimit(fps);
}

u32 UiGetState() {
    i32 state = UI_STATE_NONE;
    FrameBroadcastMsg(UI_MSG_GET_STATE, {}, &state);
    return static_cast<u32>(state);
}

u32 UiGetSkillIconFileId(u32 skillId, bool allowHd) {
    const SkillRow& skill = ConstSkillGetData(skillId);
    if (allowHd && skill.iconHd && FeatureIsEnabled(FEATURE_HD_UI) && PrefGetFlag(PREF_FLAG_HD_UI)) return skill.iconHd;
    return MissionCliUsesAltAssets() ? skill.iconAlternate : skill.icon;
}

void UiPlaySound(u32 fileId, bool isAlone) {
    SndPlay(ConstFileName(fileId),
            SND_TYPE_UI | SND_FLAG_NO_HANDLE | SND_FLAG_PRIORITY | (isAlone ? u32{SND_FLAG_UNIQUE} : 0));
}

// ---- Web pages ----

void UiOpenUrl(u32 urlId) {
    ASSERT(urlId != URL_ID_NONE);
    ASSERT(urlId < URL_IDS);
    char url[256];
    UrlGet(urlId, arrsize(url), url);
    ASSERT(url[0]);
    UiOpenUrlText(url);
}

void UiOpenUrlText(const char* address) {
    FrameBroadcastMsg(UI_MSG_OPEN_URL, address);
}

void UiOpenUrlWide(const char16_t* address) {
    TArray<char> text;
    text.SetCount(StrUtf8Bytes(address));
    StrToUtf8(text.begin(), address, text.Count());
    UiOpenUrlText(text.begin());
}

bool UrlIsWiki(const char* address) {
    ASSERT(address);
    return std::strstr(address, "wiki.");
}

// ---- Places ----

static bool IsDistrictLanguage(u32 language, i32 territory) {
    constexpr u32 SPOKEN = 11;  // those that a player can choose
    return language < SPOKEN && std::ranges::count(GmTerritoryGetLanguages(territory), language);
}

void UiGetPreferredDistrict(u32 mission, i32* territory, u32* language) {
    ASSERT(MISSIONS != mission);
    *territory = static_cast<i32>(PrefGetValue(PREF_VALUE_DISTRICT_TERRITORY));
    *language = PrefGetValue(PREF_VALUE_DISTRICT_LANGUAGE);
    if (*territory >= TERRITORIES) *territory = NetGameClientGetTerritory();
    if (*territory >= TERRITORIES) *territory = NetGameClientGetHomeTerritory();
    if (!IsDistrictLanguage(*language, *territory))
        *language = GmDistrictLanguage(*territory, MissionCliGetDistrictLanguage());
    if (ConstMissionGetData(mission).category == MISSION_CATEGORY_INTERNATIONAL &&
        GmTerritoryIsCompatible(NetGameClientGetHomeTerritory(), TERRITORY_INTERNATIONAL)) {
        *territory = TERRITORY_INTERNATIONAL;
        *language = GmDistrictLanguage(TERRITORY_INTERNATIONAL, *language);
    }
}

u32 UiErrorTypeGetText(i32 territory) {
    switch (territory) {
        case TERRITORY_INTERNATIONAL:
            return 2575;
        case TERRITORY_AMERICA:
            return 2576;
        case TERRITORY_CHS:
        case TERRITORY_CHINA:
            return 2577;
        case TERRITORY_EUROPE:
            return 2578;
        case TERRITORY_JAPAN:
            return 2579;
        case TERRITORY_KOREA:
            return 2580;
        case TERRITORY_CHT:
            return 2581;
        default:
            return TEXT_NONE;
    }
}

u32 UiPlacementGetSides(Coord2f offset, Size2f size, Size2f outerSize, bool noCenter) {
    const auto choose = [&](f32 place, f32 extent, f32 outer, u32 nearSide, u32 farSide) -> u32 {
        const f32 near = std::fabs(place), far = std::fabs(place + extent - outer);
        const f32 center = std::fabs(place + (extent - outer) / 2);
        if (!noCenter && center < near && center < far) return 0;
        return near > far ? farSide : nearSide;
    };
    return choose(offset.x, size.width, outerSize.width, FRAME_ANCHOR_LEFT, FRAME_ANCHOR_RIGHT) |
           choose(offset.y, size.height, outerSize.height, FRAME_ANCHOR_BOTTOM, FRAME_ANCHOR_TOP);
}
