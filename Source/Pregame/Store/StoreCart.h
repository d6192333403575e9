#pragma once
#include <array>
#include <vector>

#include "Net/NetEvent.h"
#include "Pregame/Store/StoreRules.h"

// The shopping cart and the prices of the catalog. The store's frame owns the cart; every change is broadcast as a
// store message (Game/UiMsg.h). It never talks to the server.

enum EStoreFlag : u32 {              // the server's promotions; others only choose a banner
    STORE_FLAG_CAMPAIGN_PAIR = 0x4,  // the second campaign in a cart costs half
    STORE_FLAG_STORAGE = 0x8,
    STORE_FLAG_CAMPAIGNS = 0x10,
    STORE_FLAG_SKILLS = 0x800,
    STORE_FLAG_COSTUMES = 0x1000,
    STORE_FLAG_ROOM = 0x2000,  // slots and storage
};

struct StoreMsgQuantity {  // STORE_MSG_CART_QUANTITY
    u32 entryId, quantity;
};
struct StoreMsgReplaced {  // STORE_MSG_CART_ENTRY_REPLACED
    u32 oldEntryId, newEntryId;
};

// ---- The catalog ----
using StorePrices = std::array<f32, NET_SHOP_CURRENCIES>;
StorePrices StorePriceGet(u32 entryId);
StorePrices StorePriceGetHalf(u32 entryId);
struct StorePriceInfo {
    StorePrices prices{};
    u32 currency = 0;
    f32 listPrice = 0;  // what it costs when it isn't on sale; 0: it isn't
};

u32 StoreGetRegionVariant();  // of the player
bool StoreIsInRegion(const StoreEntry& entry);
const StoreEntry* StoreFindVariant(const StoreEntry& entry);  // the same product for the player's region, or null
bool StoreIsAvailable(const StoreEntry& entry);               // for the player's region, and in the server's catalog

class CShopCart {
public:
    static constexpr u32 NO_LINE = 0xFFFFFFFF;

    void Add(u32 entryId);                        // one unit; ask CanAdd first
    void Remove(u32 entryId);                     // and what could only be bought with it
    void SetQuantity(u32 entryId, u32 quantity);  // or as many as may be
    void Clear();
    void UpdateRegion();

    ShopCartLines GetLines() const { return m_entries; }
    bool IsEmpty() const { return m_entries.empty(); }
    bool IsComplete() const;  // can be bought
    u32 IndexOf(u32 entryId) const;
    bool HasLine(u32 entryId) const { return IndexOf(entryId) != NO_LINE; }
    u32 GetQuantity(u32 entryId) const;
    u32 GetAddable(u32 entryId, bool countCart) const;
    EShopRefusal CanAdd(u32 entryId) const;
    bool HasGroup(u32 mask) const { return ShopHasGroup(m_entries, mask); }

    void SetFlags(u32 flags) { m_flags = flags; }
    u32 TestFlags(u32 mask) const { return m_flags & mask; }
    void SetPrices(const NetShopCatalogReply& reply);
    void NoteCheckoutReply(const NetShopCheckoutReply& reply);
    u32 GetCurrency() const { return m_currency; }
    bool IsOnSale(u32 entryId, bool forCart) const;
    f32 GetListPrice(f32 salePrice) const;
    StorePriceInfo GetOfferPrice(u32 entryId) const;  // of a unit, before it is in the cart
    StorePriceInfo GetLinePrice(u32 entryId) const;   // and there
    f32 GetTotal() const;

private:
    u32 FindCampaign(u32 except = STORE_ENTRIES) const;  // the first that has a line, or STORE_ENTRIES
    StorePriceInfo GetPrice(u32 entryId, bool isOnSale, bool isHalved) const;

    std::vector<ShopCartEntry> m_entries;
    u32 m_currency = 0;
    u32 m_discountKind = 0;
    u32 m_flags = 0;
    u32 m_selectedCampaign = STORE_ENTRIES;  // of a pair, the one at the full price
    bool m_checkoutFlag = false;             // a discount was given
};

CShopCart& StoreGetCart();  // for the frames in the store

enum EStoreAmount : u32 {  // NetShopCheckoutReply::amounts
    STORE_AMOUNT_GOODS,
    STORE_AMOUNT_TAX,
    STORE_AMOUNT_DISCOUNT,
    STORE_AMOUNT_FEES,
    STORE_AMOUNT_TOTAL,
    STORE_AMOUNTS,
};
