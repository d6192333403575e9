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

// ---- Records of the messages ----
struct UiMsgMapChange {
    u32 mapId;
    u32 isSameMap;  // it is still there and can be drawn
    u32 trackFlag;  // for DownloadTrackBegin
};
struct UiMsgConnectResult {
    u32 code;
    ExeAddress server;
    u32 flag;
};
struct UiMsgMapLoad {
    const char16_t* fileName;
    u32 mapId;
    u32 mapType;
    f32 startX, startY;
    f32 startFacing;
    u32 connectFlags;
    u32 isCreated;  // for the listener to write
};
struct UiMsgCharCreated {
    GameKey gameKey;
    char16_t name[20];
    u32 mapId;
    u32 summaryBytes;
    u8 summary[64];
};
struct UiMsgSummarySend {
    u32 mapId;
    u32 reserved;
    u32 locationWord;
};
struct UiMsgQuestion {
    u32 word;
    const char16_t* text;  // coded
};
