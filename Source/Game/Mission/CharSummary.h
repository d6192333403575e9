#pragma once
#include <span>

#include "Base/Array.h"
#include "Base/GameKey.h"
#include "Game/Mission/MsCli.h"

// The little that the account server keeps of a character, so that the selection can show it: how it looks, and where
// it was seen last.

constexpr u32 CHAR_SUMMARY_ITEMS = 5;

struct CharSummary {
    struct Item {
        u32 compositeId;
        u32 color;
        u32 flag;
        bool operator==(const Item&) const = default;
    };
    u32 appearance = 0;
    u32 chapter = 1;
    GameKey guildHallKey;  // of the guild in whose hall it was
    u32 itemCount = 0;
    Item items[CHAR_SUMMARY_ITEMS] = {};
    u32 level = 0;
    u32 mapId = 0;
    u32 locationWord = MISSION_LOCATION_UNKNOWN;
    u32 isPvp = 0;
    u32 secondaryProfession = 0;
    u32 displayFlag = 0;
};

// Appends at most 62 bytes.
void CharSummaryEncode(const CharSummary& summary, TArray<u8>* bytes);

// False, and the summary stays as it was, for bytes that aren't one; `error` then tells whether they are of an older
// version. A short form brings the appearance alone, and forgets where the character was.
bool CharSummaryDecode(std::span<const u8> bytes, CharSummary* summary, u32* error);
