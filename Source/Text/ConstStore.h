#pragma once
#include <span>

#include "Base/Types.h"

// All that the store knows how to show. What is sold, and at which price, the server's catalog says: it names products,
// and the regional variants of one product are entries of their own here.

enum EStoreEntry : u32 {  // those with _VARIANTS: the first of STORE_REGION_VARIANTS in a row
    STORE_FIRST_PLAIN_VARIANTS = 0,
    STORE_FIRST_COLLECTORS = 6,
    STORE_SECOND_VARIANTS = 7,
    STORE_SECOND_COLLECTORS = 13,
    STORE_THIRD = 14,
    STORE_THIRD_COLLECTORS = 15,
    STORE_EXPANSION_PREVIEW = 16,
    STORE_EXPANSION = 17,
    STORE_STARTER_BUNDLE = 18,  // the first campaign and the expansion
    STORE_CHARACTER_SLOT = 19,
    STORE_SKILLS_WITH_CORE = 27,  // + campaign - 1, for the three
    STORE_FIRST_VARIANTS = 31,
    STORE_FIRST_UPGRADE_VARIANTS = 37,
    STORE_FIRST_DELUXE_VARIANTS = 43,
    STORE_SKILLS = 49,  // + campaign: 0 the core skills, 4 those of the expansion
    STORE_ARENA_PASS = 54,
    STORE_ITEM_UNLOCKS = 55,
    STORE_MISSION_PACK = 56,
    STORE_PET_UNLOCKS = 57,
    STORE_MAKEOVER = 58,
    STORE_FULL_MAKEOVER = 59,
    STORE_RENAME = 60,
    STORE_STORAGE_PANE = 61,
    STORE_TOURNAMENT_TOKENS = 62,
    STORE_TRILOGY = 63,
    STORE_WITH_EXPANSION = 64,  // + campaign - 1, for the three
    STORE_COMPLETE = 67,
    STORE_COSTUMES = 68,  // up to the mercenaries, and again behind them
    STORE_MERCENARY = 87,
    STORE_THREE_MERCENARIES = 88,
    STORE_ALL_MERCENARIES = 89,
    STORE_MORE_COSTUMES = 90,
    STORE_COSTUME_COLLECTION = 99,
    STORE_ENTRIES = 100,  // also: none
};
constexpr u32 STORE_REGION_VARIANTS = 6;

enum EStoreCategory : u32 { STORE_CATEGORY_CAMPAIGNS, STORE_CATEGORY_UPGRADES, STORE_CATEGORIES };  // the last: none

enum EStoreDetails : u32 {
    STORE_DETAILS_PLAIN = 0,
    STORE_DETAILS_BOX = 1,  // with a narrow picture
    STORE_DETAILS_NO_TEXT = 2,
    STORE_DETAILS_SKILLS = 3,  // with a narrow picture and the list of the skills
};

// Entries of a kind share their description and their picture.
enum EStoreKind : u32 {
    STORE_KIND_FIRST,
    STORE_KIND_SECOND,
    STORE_KIND_THIRD,
    STORE_KIND_EXPANSION,
    STORE_KIND_BUNDLE,
    STORE_KIND_SKILLS,
    STORE_KIND_SLOT,
    STORE_KIND_RENAME,
    STORE_KIND_MAKEOVER,
    STORE_KIND_STORAGE,
    STORE_KIND_MERCENARY,
    STORE_KIND_COSTUME,
    STORE_KIND_UNLOCK,
    STORE_KINDS,
};
constexpr u32 FILE_STORE_PICTURES = 409000;  // + kind, 256 x 256
constexpr u32 FILE_STORE_SKILLS_PREVIEW = FILE_STORE_PICTURES + 99;

struct StoreEntry {
    u32 id;
    u8 category;
    u8 maxCount;        // in one cart
    u32 regionVariant;  // 0: offered everywhere
    u32 nameText;
    u32 descText;
    u32 detailsKind;
    u32 detailsText;    // puts the description and the pictures together
    u32 detailsArt[3];  // file ids, or 0
    u32 previewArt;
};
const StoreEntry& ConstStoreGetEntry(u32 index);
std::span<const StoreEntry> ConstStoreGetCategory(u32 category);
u32 ConstStoreGetRegionVariant(i32 homeTerritory, u32 textLanguage);

u32 StoreGetProductId(u32 entryId);  // by which the server knows it
