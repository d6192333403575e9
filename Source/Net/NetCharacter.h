#pragma once
#include "Base/GameKey.h"
#include "Net/NetConst.h"

// The characters of the account that is logged in.

enum ECharacterState : u32 { CHARACTER_LISTED = 0, CHARACTER_DELETED = 3600 };
struct CharacterInfo {
    u32 state;
    u32 summaryBytes;
    GameKey gameKey;
    char16_t characterName[NET_NAME_CHARS];
    u8 summary[NET_CHARACTER_SUMMARY_MAX];  // how it looks and where it was seen last
    u32 status;                             // 0: it can play; NET_ERR_RENAME_CHARACTER, or another error
};
static_assert(sizeof(CharacterInfo) == 132);

// They fill the record with zeros and answer false when there is no such character.
bool NetGameClientCharacterEnum(u32 index, CharacterInfo* info);
bool NetGameClientCharacterGetSummary(const char16_t* name, CharacterInfo* info);  // null: of the current one

void NetGameClientCharacterPlay(const char16_t* name);    // makes it the current one: NET_EVENT_CHARACTER_PLAYED
void NetGameClientCharacterDelete(const char16_t* name);  // NET_EVENT_CHARACTER_DELETED
void NetGameClientCharacterRename(const char16_t* oldName, const char16_t* newName);  // NET_EVENT_CHARACTER_RENAMED
// NET_EVENT_CHARACTER_PAID_RENAME
void NetGameClientCharacterPaidRename(const char16_t* oldName, const char16_t* newName);

void NetGameClientSendCharacterSummary(const char16_t* name, const GameKey& gameKey, u32 bytes, const void* summary);
