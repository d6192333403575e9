#pragma once
#include <span>

#include "Text/ConstStore.h"

// What an account may put into its cart, given what it has and what lies there already. The server has the last word.

struct ShopCartEntry {
    const StoreEntry* entry;
    u32 quantity;
};
using ShopCartLines = std::span<const ShopCartEntry>;

struct ShopAccount {
    u64 access;
    u64 rights;
    u32 (*getFeature)(u32 feature);
};

enum EShopGroup : u32 {  // entries that bring this campaign
    SHOP_GROUP_FIRST = 0x2,
    SHOP_GROUP_SECOND = 0x4,
    SHOP_GROUP_THIRD = 0x8,
    SHOP_GROUP_EXPANSION = 0x10,
    SHOP_GROUP_CAMPAIGNS = SHOP_GROUP_FIRST | SHOP_GROUP_SECOND | SHOP_GROUP_THIRD,
    SHOP_GROUP_ANY = SHOP_GROUP_CAMPAIGNS | SHOP_GROUP_EXPANSION,
};

enum EShopRefusal : u32 {
    SHOP_CAN_ADD = 0,
    SHOP_REFUSAL_HELD = 1,  // or at its maximum, or excluded by another entry
    SHOP_REFUSAL_NEEDS_CAMPAIGN = 2,
    SHOP_REFUSAL_NEEDS_FIRST = 3,
    SHOP_REFUSAL_NEEDS_ITS_CAMPAIGN = 4,
    SHOP_REFUSAL_CART_FULL = 5,
};

constexpr bool StoreIsAmong(u32 entryId, u32 first, u32 count) {
    return entryId - first < count;
}
constexpr bool StoreIsCostume(u32 entryId) {
    return entryId >= STORE_COSTUMES && entryId < STORE_ENTRIES && !StoreIsAmong(entryId, STORE_MERCENARY, 3);
}

bool ShopHasGroup(ShopCartLines lines, u32 groups);
// Without `countCart` the entry's own line counts for nothing.
u32 ShopGetAddable(const ShopAccount& account, ShopCartLines lines, u32 entryId, bool countCart);
EShopRefusal ShopGetRefusal(const ShopAccount& account, ShopCartLines lines, u32 entryId);  // however full the cart is
