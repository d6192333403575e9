#pragma once
#include "Base/GameKey.h"

// The player's friends, and those he doesn't want to hear of. The auth server keeps these two; whom he played or traded
// with is known until the next login. Names have at most 19 characters.

enum EFriendCategory : u32 {
    FRIEND_CATEGORY_NONE = 0,
    FRIEND_CATEGORY_FRIEND = 1,
    FRIEND_CATEGORY_IGNORED = 2,
    FRIEND_CATEGORY_PARTY = 3,  // from here on not kept
    FRIEND_CATEGORY_TRADE = 4,
    FRIEND_CATEGORIES = 5,
};
enum EFriendStatus : u32 {
    FRIEND_STATUS_OFFLINE = 0,
    FRIEND_STATUS_ONLINE = 1,
    FRIEND_STATUSES = 4,  // also: none
};

struct FriendRecord {
    u32 category;
    u32 status;  // FRIEND_STATUSES: not known
    GameKey userGuid;
    char16_t friendName[20];
    char16_t characterName[20];
    u32 friendId;
    u32 mapId;  // MISSIONS: none
};

void FriendAttachUi();  // while the Game frame is there
void FriendDetachUi();
void FriendListClear();  // before a login

void FriendSetStatus(u32 status);  // the player's own
u32 FriendGetStatus();

const FriendRecord* FriendEnum(u32* iterator);  // from 0 on; null at the end
const FriendRecord* FriendGet(u32 friendId);    // must exist
const FriendRecord* FriendFindByName(const char16_t* friendName);
const FriendRecord* FriendFindByUserGuid(const GameKey& userGuid);
u32 FriendGetCategoryCount(u32 category);

// Answered by UI_MSG_FRIEND_ADDED, _CHANGED, _REMOVED, _RENAMED or _REFUSED.
void FriendAdd(const char16_t* characterName, const char16_t* friendName, u32 category);
void FriendSetCategory(u32 friendId, u32 category);
void FriendRemove(u32 friendId);
void FriendRename(u32 friendId, const char16_t* newName);

// ---- Records of the messages ----
struct UiMsgFriend {
    const FriendRecord* record;
};
struct UiMsgFriendChanged {
    const FriendRecord* record;
    u32 word;
    u32 previousStatus;
};
struct UiMsgFriendRenamed {
    const char16_t* name;
    u32 result;  // 0 success
};
