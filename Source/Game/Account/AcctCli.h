#pragma once
#include "Base/BitArray.h"

// What the account has bought and unlocked, as the game server tells it.

// Entries of the counted table are account features.
enum EAccountCount : u32 {
    ACCOUNT_COUNT_STORAGE_PANES = 100,
    ACCOUNT_COUNT_STYLIST = 101,      // changes of looks, without a change of sex
    ACCOUNT_COUNT_STYLIST_ANY = 102,  // any
};
u32 AccountCliGetCount(u32 entry);      // 0 for none
u32 AccountCliGetCountFree(u32 entry);  // what isn't used yet

constexpr u32 ACCOUNT_UNLOCK_TYPES = 5;  // of the unlock pages
void AccountCliGetUnlockedSkills(const CBitArray** skills);
bool AccountCliHasPvpUnlocks();  // they have arrived
const CBitArray* AccountCliGetPvpUnlocks();
// Coded texts, valid until the end of the frame; either may be null.
void AccountCliPvpUnlockText(u32 unlock, u32 flags, const char16_t** name, const char16_t** description);

constexpr u32 ACCOUNT_PROMOTIONS = 10;  // also: none
u32 AccountCliGetPromotion();           // the first that runs

struct UiMsgUnlockItem {  // of UI_MSG_UNLOCK_ITEM, for an unlock
    u32 unlock;
    const char16_t* name;  // coded texts
    const char16_t* description;
    u32 iconFileId;
};
