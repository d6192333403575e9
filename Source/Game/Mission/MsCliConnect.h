#pragma once
#include "Base/Address.h"
#include "Base/GameKey.h"

// The way to a game server, from map to map, and back after a lost connection. An attempt ends with
// UI_MSG_CONNECT_RESULT, a game with UI_MSG_MISSION_RESET.

void MissionCliAttachUi();  // while the Game frame is there
void MissionCliDetachUi();

// ---- From outside a game, and to another server ----
void MissionCliConnectToMap(u32 categoryFlag, u32 mapId, i32 territory, u32 district, i32 language);
void MissionCliConnectByKey(u32 mode, const GameKey& key);
void MissionCliRequestCharacterCreation(u32 option);  // 1: of a PvP character
void MissionCliRetry();                               // the last of these
void MissionCliCancelRequest();
void MissionCliPendingStep();  // leaves the game, unless the player is travelling
bool MissionCliIsBusy();       // with a game, or on the way to the next one
bool MissionCliIsConnected();  // to a game; false in the creation of characters

// ---- While in a game ----
void MissionCliSendTravelByKey(const GameKey& key, u32 fromGame);
void MissionCliSendTravelToMap(u32 mapId, i32 territory, u32 district, i32 language, u32 fromGame);
void MissionCliSendTravelReturn(u32 fromGame);

// ---- The game that was lost ----
// Its record outlives the program, for ten minutes.
bool MissionCliReconnect();  // false: there is no record
bool MissionCliReconnectRecordMatches(const GameKey& key);
void MissionCliDeleteReconnectRecord();
ExeAddress MissionCliGetLastServerAddr();  // all zero: there is no record

// ---- New characters ----
struct MissionAppearance {
    u32 appearance;
    u32 reserved = 0;
};
void MissionCliCreateCharacter(const char16_t* name, const MissionAppearance& appearance);
