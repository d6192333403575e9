#pragma once
#include "Base/Types.h"

// Tells in the chat who has come online or gone offline. The news wait for two seconds, so that a friend who is also in
// the player's guild is named once.

void PersonNotifyFriendOnline(const char16_t* friendName, const char16_t* characterName);
void PersonNotifyFriendOffline(const char16_t* friendName, const char16_t* characterName);
void PersonNotifyGuildMemberOnline(const char16_t* guildMemberName, const char16_t* characterName);
void PersonNotifyGuildMemberOffline(const char16_t* guildMemberName, const char16_t* characterName);

void PersonUpdate(f32 elapsedSeconds);
void PersonClear();
