#pragma once
#include <span>

#include "Base/GameKey.h"
#include "Net/NetGame.h"
#include "Text/ConstMission.h"

// Where the player wants to go: from the selection of characters into the game, or from map to map. The Game frame
// shows what comes of it.

enum EUiTravel : u32 {
    UI_TRAVEL_TO_GAME = 0,  // that the key names
    UI_TRAVEL_TO_MAP = 1,
    UI_TRAVEL_RETURN = 2,
    UI_TRAVEL_NONE = 3,
};
struct UiTravelRequest {
    GameKey gameKey{};
    u32 district = 0;   // any
    i32 language = -1;  // the default, as is the territory
    u32 mapId = MISSIONS;
    i32 territory = NET_GAME_OWN_TERRITORY;
    u32 kind = UI_TRAVEL_NONE;
};

// Begins to play with the character of that summary: on the map, in the game of the key, or where it was last.
void UiGameStartPlay(u32 mapId, const GameKey& key, u32 friendStatus, std::span<const u8> summary);
void UiGameTravel(const UiTravelRequest& request, u32 fromGame);
void UiGameTravelAgain();  // the last request, which the server has asked about

// What the account server knows of a character that returns to its game, where it doesn't begin to play.
void UiGameSetCharacterSummary(std::span<const u8> summary);
// Tells the account server what the player's character is like now, if that has changed. Without a map: where it is.
void UiGameSendCharacterSummary(u32 mapId, u32 locationWord);
