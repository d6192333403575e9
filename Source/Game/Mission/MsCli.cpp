#include "Game/Mission/MsCli.h"

#include <utility>

#include "Base/Str.h"
#include "Base/Time.h"
#include "Frame/FrApi.h"
#include "Game/Cinematic/CinematicInternal.h"
#include "Game/Guild/GuildInternal.h"
#include "Game/Item/ItemInternal.h"
#include "Game/Mission/MsCliConnect.h"
#include "Game/Mission/MsCliInternal.h"
#include "Game/Party/PartyInternal.h"
#include "Game/Trade/TradeInternal.h"
#include "Game/UiMsg.h"
#include "Net/NetLogin.h"

const TPropState<PROP_MISSION, MissionState> g_mission;

namespace {

const MissionRow& GetMapRow() {
    static constexpr MissionRow s_none;
    const u32 mapId = g_mission->facts.mapId;
    return mapId < MISSIONS ? ConstMissionGetData(mapId) : s_none;
}

bool HasPlayerFlag(EMissionPlayerFlag flag) {
    return g_mission->facts.playerFlags & flag;
}

}  // namespace

// ---- The account and its character ----

void MissionCliSetAccountName(const char16_t* name) {
    StrCopy(g_mission->accountName, name, arrsize(g_mission->accountName));
}
const char16_t* MissionCliGetAccountName() {
    return g_mission->accountName;
}
void MissionCliSetPlayerName(const char16_t* name) {
    StrCopy(g_mission->playerName, name, arrsize(g_mission->playerName));
}
const char16_t* MissionCliGetPlayerName() {
    return g_mission->playerName;
}
void MissionCliSetGameKey(const GameKey& key) {
    g_mission->gameKey = key;
}
GameKey MissionCliGetGameKey() {
    return g_mission->gameKey;
}
void MissionCliSetTextLanguage(u32 language) {
    g_mission->textLanguage = language;
}
void MissionCliSetAudioLanguage(u32 language) {
    g_mission->audioLanguage = language;
}

u32 MissionCliGetPvmChapterMask() {
    return g_mission->chapterMask;
}
u32 MissionCliGetPvpChapterMask() {
    return g_mission->chapterMask;
}
u32 MissionCliGetAccountChapterMask() {
    return g_mission->chapterMask;
}
void MissionCliResetChapterMasks() {
    constexpr u32 CAMPAIGNS = 0x3F;
    const u32 mask = static_cast<u32>(NetGameClientAccountGetAccess(0)) & CAMPAIGNS;
    if (std::exchange(g_mission->chapterMask, mask) != mask) FrameBroadcastMsg(UI_MSG_CHAPTER_MASKS_CHANGED);
}

// ---- The player on the map ----

u32 MissionCliGetPlayerId() {
    return g_mission->facts.playerId;
}
bool MissionCliIsGameMaster() {
    return HasPlayerFlag(MISSION_PLAYER_GAME_MASTER);
}
bool MissionCliIsPrivileged() {
    return HasPlayerFlag(MISSION_PLAYER_PRIVILEGED);
}
bool MissionCliIsObserver() {
    return HasPlayerFlag(MISSION_PLAYER_OBSERVER);
}

// ---- The map ----

u32 MissionCliGetMap() {
    return g_mission->facts.map;
}
u32 MissionCliGetMapId() {
    return g_mission->facts.mapId;
}
u32 MissionCliGetMapWorld() {
    return GetMapRow().world;
}
u32 MissionCliGetMapCategory() {
    return GetMapRow().category;
}
u32 MissionCliGetMapFlags() {
    return GetMapRow().flags;
}
bool MissionCliIsPvpMap() {
    return g_mission->facts.isPvp;
}
bool MissionCliIsMapChapter5() {
    return false;  // no map of the game belongs to it
}
bool MissionCliIsChatUnrestricted() {
    const u32 category = MissionCliGetMapCategory();
    return category == MISSION_CATEGORY_GUILD_HALL || g_mission->facts.territory == TERRITORY_INTERNATIONAL ||
           (g_mission->facts.district == 1 &&
            (MissionCliGetMapFlags() & MISSION_TEAMS || category == MISSION_CATEGORY_MISSION_OUTPOST));
}
bool MissionCliUsesAltAssets() {
    return g_mission->usesAltAssets;
}
u32 MissionCliGetDistrict() {
    return g_mission->facts.district;
}
u32 MissionCliGetDistrictLanguage() {
    return g_mission->facts.districtLanguage;
}
i32 MissionCliGetDistrictTerritory() {
    return g_mission->facts.territory;
}
u32 MissionCliGetDistrictKind(u32, u32) {
    return DISTRICT_KINDS;  // districts of all kinds are counted together
}
u32 MissionCliGetHomeMapId() {
    return g_mission->homeMapId;
}
u32 MissionCliGetReturnMap() {
    return g_mission->facts.returnMap;
}
u32 MissionCliGetLocationWord() {
    return g_mission->facts.locationWord;
}
ExeAddress MissionCliGetServerAddress() {
    return g_mission->server;
}

// ---- Time ----

u64 MissionCliGetServerTime() {
    return TimeGetFileTime() + static_cast<u64>(g_mission->facts.serverTimeLead);
}
u32 MissionCliGetClockMs() {
    return static_cast<u32>(g_mission->facts.clock.seconds * 1000);
}

void MissionCliTick(f32 seconds) {
    MissionTickMatch(seconds);
    MissionConnectionTick();
    if (!g_mission->isViewOpen && g_mission->facts.mapId != MISSIONS) {
        // What it needs to be told; everything else it has asked for.
        g_mission->isViewOpen = true;
        GuildShow();
        PartyShow();
        MissionShowMatch();
        if (MissionCliGetMap() == MISSION_MAP_OUTPOST && MissionCliGetMapCategory() != MISSION_CATEGORY_GUILD_HALL) {
            const UiMsgSummarySend msg{MissionCliGetMapId(), 0, MissionCliGetLocationWord()};
            FrameBroadcastMsg(UI_MSG_CHAR_SUMMARY_SEND, &msg);
        }
    }
    CinematicTick();
}
bool MissionCliIsViewOpen() {
    return g_mission->isViewOpen;
}

void MissionMapReset() {
    MissionForgetLoading();
    g_mission->facts = {};
    g_mission->server = {};
    g_mission->isViewOpen = false;
    GuildSetHall(0);
    ItemReset();
    PartyReset();
    TradeReset();
}
