#pragma once
#include "Base/Address.h"
#include "Base/GameKey.h"
#include "Text/ConstMission.h"

// Who plays, and where: the account and its character, the map that the game server has given the player, and what
// that map allows. All of it is there before UI_MSG_MAP_LOAD and stays until after UI_MSG_MISSION_RESET.

// ---- The account and its character ----
void MissionCliSetAccountName(const char16_t* name);  // keeps 63 characters
const char16_t* MissionCliGetAccountName();           // empty before a login
void MissionCliSetPlayerName(const char16_t* name);   // keeps 19 characters
const char16_t* MissionCliGetPlayerName();
void MissionCliSetGameKey(const GameKey& key);  // of the chosen character's record
GameKey MissionCliGetGameKey();
void MissionCliSetTextLanguage(u32 language);  // what a new connection asks for
void MissionCliSetAudioLanguage(u32 language);

// The chapters that are open to the account: bit n stands for chapter n, bit 0 for any.
u32 MissionCliGetPvmChapterMask();  // to role-playing characters; 0: it may create none
u32 MissionCliGetPvpChapterMask();  // to PvP characters
u32 MissionCliGetAccountChapterMask();
void MissionCliResetChapterMasks();  // after a login and a purchase; UI_MSG_CHAPTER_MASKS_CHANGED when they changed

// ---- The player on the map ----
u32 MissionCliGetPlayerId();  // player number, 0 none
bool MissionCliIsGameMaster();
bool MissionCliIsPrivileged();
bool MissionCliIsObserver();  // watches the map instead of playing it

// ---- The map ----
enum EMissionMap : u32 {
    MISSION_MAP_OUTPOST = 0,
    MISSION_MAP_GAME = 1,  // to explore, or a mission
    MISSION_MAP_NONE = 2,
};
u32 MissionCliGetMap();          // EMissionMap
u32 MissionCliGetMapId();        // row of the mission table, MISSIONS for none
u32 MissionCliGetMapWorld();     // these three as the row says
u32 MissionCliGetMapCategory();  // EMissionCategory
u32 MissionCliGetMapFlags();     // EMissionFlags
bool MissionCliIsPvpMap();
bool MissionCliIsMapChapter5();
bool MissionCliIsChatUnrestricted();  // chat takes characters that the territory would refuse
bool MissionCliUsesAltAssets();       // effects and skill icons show their other file
u32 MissionCliGetDistrict();
u32 MissionCliGetDistrictLanguage();
i32 MissionCliGetDistrictTerritory();
constexpr u32 DISTRICT_KINDS = 17;                           // also: none
u32 MissionCliGetDistrictKind(u32 mapId, u32 reserved = 0);  // for NetGameClientQueryDistrictCounts
u32 MissionCliGetHomeMapId();                                // the last map that the player didn't only observe
u32 MissionCliGetReturnMap();                                // MISSIONS for none
constexpr u32 MISSION_LOCATION_UNKNOWN = 0x6E657762;
u32 MissionCliGetLocationWord();          // goes with the map id into the character's summary
ExeAddress MissionCliGetServerAddress();  // of the game server; family 0: none

// ---- Time ----
u64 MissionCliGetServerTime();     // as TimeGetFileTime, by the server's clock
u32 MissionCliGetClockMs();        // how long the mission has lasted
void MissionCliTick(f32 seconds);  // once a frame, by the game view
bool MissionCliIsViewOpen();       // it has done so since the last change of map: it hears messages

// ---- Records of the messages; texts are coded ----
struct UiMsgText {
    const char16_t* text;
};
struct UiMsgDistrict {
    u32 mapId;
    i32 territory;
    u32 language;
    u32 district;
};
struct UiMsgSkillIcons {
    u32 count;
    const u32* fileIds;
};
