#pragma once
#include "Base/Address.h"
#include "Base/GameKey.h"
#include "Net/NetGame.h"

// Where the client stands with its game server.
struct MissionConnection {
    NetGameRequest request = {};  // the last one
    bool hasRequest = false;
    bool isAsking = false;        // the auth server for a game
    bool isConnecting = false;    // to the game that was granted
    bool isOpen = false;          // a game, or a creation of characters
    bool isCreation = false;      // that is what is being opened, or open
    bool isWithdrawn = false;     // the attempt, by the player
    bool isLoadingShown = false;  // no other screen is left
    bool endsSilently = false;    // what is open: the interface has forgotten it
    bool canLeave = false;        // the interface may leave what is open
    bool isChanging = false;      // from one game to the next
    u32 recordMs = 0;             // when the reconnect record was written
};

void MissionChangeOver(u32 mapId, const ExeAddress& server, const GameKey& key);  // to a game that was granted
void MissionConnectionTick();                                                     // while a game is open

void MissionReconnectWrite(const ExeAddress& server, const GameKey& gameKey);

void MissionMapReset();  // the game has ended, and the next server sends all of it anew
