#include "Game/Mission/MsCli.h"

#include "Base/Str.h"
#include "Base/Time.h"
#include "Game/Mission/MsCliInternal.h"

const TPropState<PROP_MISSION, MissionState> g_mission;

namespace {

const MissionRow& GetMapRow() {
    static constexpr MissionRow s_none;
    const u32 mapId = g_mission->facts.mapId;
    return mapId < MISSIONS ? ConstMissionGetData(mapId) : s_none;
}

bool HasPlayerFlag(EMissionPlayer flag) {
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
    return static_cast<u32>(g_mission->facts.clockSeconds * 1000);
}
bool MissionCliIsViewOpen() {
    return g_mission->isViewOpen;
}
