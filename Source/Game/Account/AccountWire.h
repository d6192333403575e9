#pragma once
#include "Net/Msg/MsgField.h"
#include "Text/ConstItem.h"

// What a game server tells of the player's account. Texts are coded ones.

struct AccountMsgCount {
    static constexpr MsgField FIELDS[] = {192, MsgBelow(132), MSG_U32, MSG_U32};
    u32 id = FIELDS[0];
    u32 entry = 0;  // an account feature, below 132
    u32 total = 0;
    u32 used = 0;
};

struct AccountMsgSkills {
    static constexpr MsgField FIELDS[] = {193, MsgList(108)};
    u32 id = FIELDS[0];
    u32 wordCount = 0;
    u32 words[108] = {};  // a bit for each unlocked skill
};

struct AccountMsgPvpUnlocks {
    static constexpr MsgField FIELDS[] = {194, MsgList(13)};
    u32 id = FIELDS[0];
    u32 wordCount = 0;
    u32 words[13] = {};  // a bit for each unlock
};

struct AccountMsgUnlockText {
    static constexpr MsgField FIELDS[] = {195, MsgBelow(ITEM_PVP_UNLOCK_COUNT), MsgCoded(128), MsgCoded(512)};
    u32 id = FIELDS[0];
    u32 unlock = 0;
    char16_t name[128] = {};
    char16_t description[512] = {};
};

enum EAccountUnlock : u32 {
    ACCOUNT_UNLOCK_HERO,
    ACCOUNT_UNLOCK_ITEM,  // a PvP unlock
    ACCOUNT_UNLOCK_MAP,
    ACCOUNT_UNLOCK_SKILL,
};
struct AccountMsgUnlocked {  // something new
    static constexpr MsgField FIELDS[] = {196, MSG_U32, MSG_U32, MSG_FILE};
    u32 id = FIELDS[0];
    u32 kind = 0;  // EAccountUnlock
    u32 unlock = 0;
    u32 iconFileId = 0;  // of an item
};

struct AccountMsgChanged {  // the allowed chapters, or what else the account page shows
    static constexpr MsgField FIELDS[] = {197};
    u32 id = FIELDS[0];
};

struct AccountMsgPromotions {
    static constexpr MsgField FIELDS[] = {198, MsgList(10, MsgBelow(10))};
    u32 id = FIELDS[0];
    u32 promotionCount = 0;
    u32 promotions[10] = {};  // those that run
};

enum EAccountAnnounce : u32 {
    ACCOUNT_ANNOUNCE,
    ACCOUNT_ANNOUNCE_TIMED,
    ACCOUNT_ANNOUNCE_AGAIN,  // with `current` the first that runs, in place of the named one
};
struct AccountMsgAnnounce {
    static constexpr MsgField FIELDS[] = {199, MSG_U32, MsgBelow(10), MSG_U32, MSG_U32, MSG_U32};
    u32 id = FIELDS[0];
    u32 kind = 0;  // EAccountAnnounce
    u32 promotion = 0;
    u32 secondsLeft = 0;
    u32 endTime = 0;  // seconds since 2001
    u32 current = 0;
};
