#pragma once
#include "Base/GameKey.h"
#include "Base/Types.h"

// The friend list that the account server keeps: categories 1 friend, 2 ignored, 3 other. Its answers, and what it
// tells by itself, come as NET_EVENT_FRIEND_CHANGED, _REMOVED and _RENAMED.

void NetGameClientFriendUpdate(const char16_t* characterName, const char16_t* friendName, u32 category);
void NetGameClientFriendUpdate(const GameKey& user, u32 category);  // 0 removes the entry
void NetGameClientFriendRename(const GameKey& user, const char16_t* newName);
void NetGameClientFriendSetStatus(u32 status);  // the player's own, below 4
