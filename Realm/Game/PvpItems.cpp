#include "Game/Account/AccountWire.h"
#include "Game/Item/ItemWire.h"
#include "Realm/Game/Items.h"
#include "Realm/Realm.h"

// PvP characters make their weapons and armour out of nothing.

namespace {

// What the items are that he wears. It also tells the client that he may go on.
void TellEquipment(Player& player) {
    ItemMsgPvpInfo info{.inventoryId = INVENTORY_OWN, .wordCount = 0, .words = {}};
    for (u32 slot = 0; slot < ITEM_EQUIP_COSTUME_1; ++slot) {
        const Item* const item = player.sheet.inventory.GetWorn(slot);
        if (!item || !ItemGetPvpIndex(*item)) continue;
        constexpr u32 NO_UPGRADES = 0;
        for (const u32 word : {slot, ItemGetPvpIndex(*item), NO_UPGRADES, 0u, 0u, 0u, item->color})
            info.words[info.wordCount++] = word;
    }
    player.session->Say(info);
}

void OnPvpInfo(Player& player, const ItemCmdPvpInfo&) {
    TellEquipment(player);
}

u32 FindFault(const Player& player, const ItemCmdCreatePvp& wish) {
    if (!player.zone->map.isOutpost) return TEXT_ONLY_IN_OUTPOSTS;
    if (wish.inventoryId != INVENTORY_OWN) return TEXT_NOT_YOURS;
    constexpr u32 FIRST_DYE = 2, LAST_DYE = 9;
    const bool isDyeKnown = !wish.dye || (wish.dye >= FIRST_DYE && wish.dye <= LAST_DYE);
    return player.sheet.chapter || wish.unlockCount || !isDyeKnown ? u32{TEXT_CANNOT_USE} : 0;
}

// Without an item the one that he wears gets another colour.
u32 Dye(Player& player, u32 slot, u32 color) {
    const Place place{BAG_WORN, slot};
    if (slot >= ITEM_EQUIP_SLOTS || !player.sheet.inventory.GetWorn(slot)) return TEXT_NOT_YOURS;
    Item& item = *player.sheet.inventory.At(place);
    if (!ItemGetPvpIndex(item)) return TEXT_CANNOT_USE;
    item.color = color;
    for (const Player* const other : player.zone->GetAudience())
        ItemDescribe(*other->session, item);
    return 0;
}

u32 Make(Player& player, const ItemCmdCreatePvp& wish) {
    constexpr u32 ANY_PROFESSION = 11;
    if (!wish.pvpItemIndex) return Dye(player, wish.equipSlot, wish.dye);
    const ItemKind* const kind =
        wish.pvpItemIndex < ITEM_PVP_ITEM_COUNT ? player.zone->realm.world.FindPvpItem(wish.pvpItemIndex) : nullptr;
    if (!kind) return TEXT_CANNOT_USE;
    const u32 profession = ConstItemPvpGetItem(wish.pvpItemIndex).profession, own = player.sheet.build.primary;
    const bool isKept = wish.equipSlot == ITEM_EQUIP_SLOTS;
    if ((profession != ANY_PROFESSION && profession != own) || (!isKept && wish.equipSlot != kind->slot))
        return TEXT_CANNOT_WEAR;

    Inventory& inventory = player.sheet.inventory;
    const std::optional<Place> place = isKept ? inventory.FindFree() : Place{BAG_WORN, kind->slot};
    if (!place) return TEXT_BAGS_FULL;
    if (!isKept && !ItemsFreeHand(player, *kind)) return 0;  // he knows why
    if (inventory.At(*place)) ItemsDestroy(player, *place, 1);
    ItemPtr item = MakeItem({kind}, own);
    item->color = wish.dye;
    ItemsPut(player, *place, std::move(item));
    ItemsSettle(player);
    return 0;
}

void OnCreate(Player& player, const ItemCmdCreatePvp& wish) {
    u32 fault = FindFault(player, wish);
    if (!fault) fault = Make(player, wish);
    if (fault) Refuse(player, fault);
    TellEquipment(player);
}

void TellUnlocks(CGameSession& session) {  // there are no upgrades to unlock
    session.Say(AccountMsgPvpUnlocks{});
}

const CGameModule s_module({GameReceive<OnPvpInfo>(), GameReceive<OnCreate>()}, {.enter = TellUnlocks});

}  // namespace
