/*
 * Keeps the lines of the cart and works out what each costs. SetPrices fills a price table that is
 * static to this file, and the price methods combine it with the promotion flags, the kind of
 * discount and the selected campaign. Changes to the lines are made first and broadcast
 * afterwards, since listeners read the cart again while they handle the message; Clear differs in
 * part. What may be bought is decided by the Shop functions from the account and the present
 * lines.
 */
#include "Pregame/Store/StoreCart.h"

#include <algorithm>
#include <optional>

#include "Frame/FrApi.h"
#include "Game/UiMsg.h"
#include "Net/NetLogin.h"
#include "Text/TextApi.h"

namespace {

// CanAdd compares the units already there: 127 still admit one more, 128 do not.
constexpr u32 MAX_UNITS = 127;             // with more the cart is full
constexpr u32 DISCOUNT_NEXT_CAMPAIGN = 2;  // the first of a pair was bought before

// Empty for an entry that the last catalog didn't hold. StorePriceGet gives zeros for it, so
// StoreIsAvailable is the way to tell it from a price of 0.
std::optional<StorePrices> s_prices[STORE_ENTRIES];

// The order matters: FindCampaign returns the first of these that has a line.
constexpr u32 s_campaignOrder[] = {STORE_THIRD, 7, 8, 9, 10, 11, 12, 31, 32, 33, 34, 35, 36};
// Entries that may need another one, in the order in which they leave with it.
constexpr u32 s_dependents[] = {87, 88, 89, 84, 80, 85, 81, 82, 86, 83, 74, 75, 76, 77, 78, 79, 73, 71, 72,
                                70, 68, 69, 61, 58, 59, 60, 62, 19, 56, 17, 49, 50, 51, 52, 53, 55, 57};

bool IsCampaign(u32 entryId) {
    return std::ranges::count(s_campaignOrder, entryId);
}

ShopAccount GetAccount() {
    return {NetGameClientAccountGetAccess(0), NetGameClientAccountGetRights(0), NetGameClientAccountGetFeature};
}

void TellQuantity(const ShopCartEntry& line) {
    const StoreMsgQuantity told{line.entry->id, line.quantity};
    FrameBroadcastMsg(STORE_MSG_CART_QUANTITY, &told);
}

}  // namespace

// ---- The catalog ----

StorePrices StorePriceGet(u32 entryId) {
    ASSERT(entryId < STORE_ENTRIES);
    return s_prices[entryId].value_or(StorePrices{});
}

StorePrices StorePriceGetHalf(u32 entryId) {
    StorePrices prices = StorePriceGet(entryId);
    for (f32& price : prices)
        price /= 2;
    return prices;
}

u32 StoreGetRegionVariant() {
    return ConstStoreGetRegionVariant(NetGameClientGetHomeTerritory(), TextGetLanguage());
}

// A regionVariant of 0 marks an entry that fits every region.
bool StoreIsInRegion(const StoreEntry& entry) {
    return !entry.regionVariant || entry.regionVariant == StoreGetRegionVariant();
}

// Region variants are separate entries that share a product id. The entry itself comes back if it
// is the first that fits.
const StoreEntry* StoreFindVariant(const StoreEntry& entry) {
    for (const StoreEntry& other : ConstStoreGetCategory(entry.category))
        if (StoreGetProductId(other.id) == StoreGetProductId(entry.id) && StoreIsInRegion(other)) return &other;
    return nullptr;
}

bool StoreIsAvailable(const StoreEntry& entry) {
    return s_prices[entry.id] && StoreIsInRegion(entry);
}

// The owner of the cart answers the broadcast by writing the pointer, so this may be called only
// while the store's frame exists.
CShopCart& StoreGetCart() {
    CShopCart* cart = nullptr;
    FrameBroadcastMsg(STORE_MSG_GET_CART, {}, &cart);
    ASSERT(cart);
    return *cart;
}

// ---- Lines ----

void CShopCart::Add(u32 entryId) {
    if (const u32 index = IndexOf(entryId); index != NO_LINE) {
        ++m_entries[index].quantity;
        return TellQuantity(m_entries[index]);
    }
    m_entries.push_back({&ConstStoreGetEntry(entryId), 1});
    // The first campaign becomes the selected one; with more, the table's order decides. Add 8 and
    // then 7, and the selection moves from 8 to 7. The line must be in the cart by now for
    // FindCampaign to see it, and the broadcast must wait, as the rows then ask for their prices.
    if (IsCampaign(entryId)) m_selectedCampaign = m_selectedCampaign == STORE_ENTRIES ? entryId : FindCampaign();
    FrameBroadcastMsg(STORE_MSG_ADD_TO_CART, entryId);
}

void CShopCart::Remove(u32 entryId) {
    const u32 index = IndexOf(entryId);
    ASSERT(index != NO_LINE);
    // The last line fills the gap, so the order of lines isn't kept and an index is stale after a
    // removal.
    m_entries[index] = m_entries.back();
    m_entries.pop_back();
    if (entryId == m_selectedCampaign) m_selectedCampaign = FindCampaign();
    FrameBroadcastMsg(STORE_MSG_REMOVE_FROM_CART, entryId);
    // What can't be bought without the removed entry goes too. Each removal runs this loop again
    // for its own dependents, hence the fresh HasLine test at every step. The comparison relies on
    // the order of EShopRefusal: refusals up to SHOP_REFUSAL_HELD let a line stay.
    for (const u32 dependent : s_dependents)
        if (HasLine(dependent) && ShopGetRefusal(GetAccount(), m_entries, dependent) > SHOP_REFUSAL_HELD)
            Remove(dependent);
}

void CShopCart::SetQuantity(u32 entryId, u32 quantity) {
    const u32 index = IndexOf(entryId);
    ASSERT(index != NO_LINE);
    // A quantity of 0 is allowed and keeps the line, though IsComplete is then false. The new
    // quantity replaces the old one, so the limit is asked for without counting the cart.
    m_entries[index].quantity = std::min(quantity, GetAddable(entryId, false));
    TellQuantity(m_entries[index]);
}

void CShopCart::Clear() {
    // The copy keeps the loop valid if a listener changes the lines. They are still in the cart
    // during these messages; the last one, with NO_LINE, is sent when the cart is empty, so that
    // listeners can see that it is.
    for (const ShopCartEntry& line : std::vector(m_entries))
        FrameBroadcastMsg(STORE_MSG_REMOVE_FROM_CART, line.entry->id);
    m_entries.clear();
    FrameBroadcastMsg(STORE_MSG_REMOVE_FROM_CART, NO_LINE);
    if (m_selectedCampaign == STORE_ENTRIES) return;
    m_selectedCampaign = STORE_ENTRIES;
    // Once a cart with a campaign is cleared, the next campaign counts as the second of a pair,
    // unless a checkout has already given the discount. The next SetPrices overwrites this with
    // the server's answer.
    if (!m_checkoutFlag) m_discountKind = DISCOUNT_NEXT_CAMPAIGN;
}

void CShopCart::UpdateRegion() {
    // An empty cart goes on as well, so that STORE_MSG_CART_REGION_UPDATED is still sent.
    if (!IsEmpty() && m_entries[0].entry->regionVariant == StoreGetRegionVariant()) return;
    for (ShopCartEntry& line : m_entries) {
        const StoreEntry* const variant = StoreFindVariant(*line.entry);
        if (!variant) continue;
        // The old id must be noted before the line changes, because listeners find their row by
        // it. A selected campaign stays selected under its new id.
        const StoreMsgReplaced replaced{line.entry->id, variant->id};
        line.entry = variant;
        if (replaced.oldEntryId == m_selectedCampaign) m_selectedCampaign = variant->id;
        FrameBroadcastMsg(STORE_MSG_CART_ENTRY_REPLACED, &replaced);
    }
    FrameBroadcastMsg(STORE_MSG_CART_REGION_UPDATED);
}

bool CShopCart::IsComplete() const {
    return !IsEmpty() && std::ranges::all_of(m_entries, &ShopCartEntry::quantity);
}

u32 CShopCart::IndexOf(u32 entryId) const {
    const auto found = std::ranges::find(m_entries, entryId, [](const ShopCartEntry& line) { return line.entry->id; });
    return found == m_entries.end() ? NO_LINE : static_cast<u32>(found - m_entries.begin());
}

u32 CShopCart::GetQuantity(u32 entryId) const {
    const u32 index = IndexOf(entryId);
    return index == NO_LINE ? 0 : m_entries[index].quantity;
}

u32 CShopCart::GetAddable(u32 entryId, bool countCart) const {
    return ShopGetAddable(GetAccount(), m_entries, entryId, countCart);
}

EShopRefusal CShopCart::CanAdd(u32 entryId) const {
    u32 units = 0;
    for (const ShopCartEntry& line : m_entries)
        units += line.quantity;
    return units > MAX_UNITS ? SHOP_REFUSAL_CART_FULL : ShopGetRefusal(GetAccount(), m_entries, entryId);
}

u32 CShopCart::FindCampaign(u32 except) const {
    for (const u32 entryId : s_campaignOrder)
        if (entryId != except && HasLine(entryId)) return entryId;
    return STORE_ENTRIES;
}

// ---- Prices ----

void CShopCart::SetPrices(const NetShopCatalogReply& reply) {
    m_currency = reply.currency;
    m_discountKind = reply.discount;
    // The reply lists products, and each entry with that product id gets the price, region
    // variants included. Entries that the reply lacks end up empty.
    for (u32 entryId = 0; entryId < STORE_ENTRIES; ++entryId) {
        s_prices[entryId].reset();
        for (u32 item = 0; item < reply.itemCount; ++item) {
            if (reply.productIds[item] != StoreGetProductId(entryId)) continue;
            StorePrices& prices = s_prices[entryId].emplace();
            for (u32 currency = 0; currency < NET_SHOP_CURRENCIES; ++currency)
                prices[currency] = reply.prices[currency][item];
        }
    }
}

void CShopCart::NoteCheckoutReply(const NetShopCheckoutReply& reply) {
    // Once set, the flag stays for the life of the cart.
    if (reply.amounts[STORE_AMOUNT_DISCOUNT] > 0) m_checkoutFlag = true;
}

bool CShopCart::IsOnSale(u32 entryId, bool forCart) const {
    if (IsCampaign(entryId)) {
        if (TestFlags(STORE_FLAG_CAMPAIGNS)) return true;
        if (!TestFlags(STORE_FLAG_CAMPAIGN_PAIR)) return false;
        if (!forCart) return true;
        const bool isAnySelected = m_selectedCampaign != STORE_ENTRIES;
        if (m_discountKind == DISCOUNT_NEXT_CAMPAIGN) return entryId == m_selectedCampaign || !isAnySelected;
        if (entryId == m_selectedCampaign) return false;
        // The selected campaign pays in full and the first other one in the table's order is on
        // sale. With 7, 8 and 9 in the cart and 7 selected, 8 is on sale, 7 and 9 are not. If
        // there is no second yet, any other campaign would be it.
        const u32 second = FindCampaign(m_selectedCampaign);
        return second == STORE_ENTRIES ? isAnySelected : second == entryId;
    }
    if (StoreIsAmong(entryId, STORE_SKILLS, 5) || entryId == STORE_MERCENARY) return TestFlags(STORE_FLAG_SKILLS);
    switch (entryId) {
        case STORE_EXPANSION:
        case STORE_TRILOGY:
            return TestFlags(STORE_FLAG_CAMPAIGNS);
        case STORE_CHARACTER_SLOT:
            return TestFlags(STORE_FLAG_ROOM);
        case STORE_STORAGE_PANE:
            return TestFlags(STORE_FLAG_STORAGE | STORE_FLAG_ROOM);
        case 70:  // the packs of the collection
        case 79:
        case 98:
            return TestFlags(STORE_FLAG_COSTUMES);
    }
    return false;
}

f32 CShopCart::GetListPrice(f32 salePrice) const {
    constexpr struct {
        u32 currencies;  // a bit for each
        f32 sale, list;
    } PRICES[] = {{0x3, 4.95f, 9.95f}, {0x3, 4.99f, 9.99f}, {0x3, 7.49f, 9.99f}, {0x4, 4.49f, 8.99f},
                  {0x4, 6.74f, 8.99f}, {0x8, 2.99f, 5.99f}, {0x8, 4.49f, 5.99f}};
    // The prices are compared exactly, so the argument must be the catalog's own value and not a
    // computed one. The currency is needed too: 4.49 stands for 8.99 in currency 2 and for 5.99 in
    // currency 3. An unknown price gives 0.
    for (const auto& price : PRICES)
        if (price.currencies >> m_currency & 1 && price.sale == salePrice) return price.list;
    return 0;
}

// The catalog holds the full price of what is halved, and the sale's price of everything else.
StorePriceInfo CShopCart::GetPrice(u32 entryId, bool isOnSale, bool isHalved) const {
    const StorePrices prices = StorePriceGet(entryId);
    if (!isOnSale) return {prices, m_currency, 0};
    // A catalog price of 10 gives 5 with a list price of 10 here. Below, the catalog price stays
    // and the list price is looked up.
    if (isHalved) return {StorePriceGetHalf(entryId), m_currency, prices[m_currency]};
    return {prices, m_currency, GetListPrice(prices[m_currency])};
}

StorePriceInfo CShopCart::GetOfferPrice(u32 entryId) const {
    return GetPrice(entryId, IsOnSale(entryId, false), entryId == STORE_TRILOGY);
}

StorePriceInfo CShopCart::GetLinePrice(u32 entryId) const {
    return GetPrice(entryId, IsOnSale(entryId, true),
                    IsCampaign(entryId) || entryId == STORE_EXPANSION || entryId == STORE_TRILOGY);
}

f32 CShopCart::GetTotal() const {
    // Summed as double, so that rounding doesn't build up from line to line.
    double total = 0;
    for (const ShopCartEntry& line : m_entries)
        total += double{GetLinePrice(line.entry->id).prices[m_currency]} * line.quantity;
    return static_cast<f32>(total);
}
