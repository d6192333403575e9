/*
 * Answers two commands: one asks what PvP items an inventory wears, the other makes or alters one.
 * A wish to create passes FindFault, then Make, which changes the worn item in place or puts a new
 * one on the player, into his bags or into a hero's hands. These steps return 0 or the number of
 * the text that refuses the wish. Either way TellEquipment follows. Apart from that,
 * ItemsTellPvpUnlocks sends a session the texts of the upgrades and which of them it has.
 */
#include <algorithm>

#include "Game/Account/AccountWire.h"
#include "Game/Item/ItemWire.h"
#include "Realm/Game/Items.h"
#include "Realm/Game/Unlocks.h"
#include "Realm/Realm.h"

// PvP characters make their weapons and armour out of nothing, and the weapons of their heroes.

namespace {

// Whose inventory it is; null: the player's own, or nobody's.
const Agent* FindHero(const Player& player, u32 inventoryId) {
    // A null result doesn't tell his own inventory from a foreign one, so callers also compare the
    // id with INVENTORY_OWN.
    for (const auto& [person, agentId] : player.companions)
        if (person->hero && ItemGetHeroInventory(*person) == inventoryId) return player.zone->Find(agentId);
    return nullptr;
}

Item* GetWorn(Player& player, const Agent* hero, u32 slot) {
    // Of heroes only the hands can be reached. The slot may come straight from a command, so it is
    // checked before it is used as an index.
    if (slot >= ITEM_EQUIP_SLOTS || (hero && slot > ITEM_EQUIP_SECONDARY_HAND)) return nullptr;
    return hero ? player.sheet.heroHands.at(hero->person->hero)[slot].get()
                : player.sheet.inventory.At({BAG_WORN, slot}).get();
}

// What the items are that he or his hero wears. It also tells the client that he may go on.
void TellEquipment(Player& player, u32 inventoryId) {
    const Agent* const hero = FindHero(player, inventoryId);
    if (!hero && inventoryId != INVENTORY_OWN) return Refuse(player, TEXT_NOT_YOURS);
    ItemMsgPvpInfo info{.inventoryId = inventoryId, .wordCount = 0, .words = {}};
    for (u32 slot = 0; slot < ITEM_EQUIP_COSTUME_1; ++slot) {
        const Item* const item = GetWorn(player, hero, slot);
        if (!item || !ItemGetPvpIndex(*item)) continue;
        const u32(&upgrades)[3] = item->upgrades;
        const u32 count = static_cast<u32>(std::ranges::count_if(upgrades, [](u32 upgrade) { return upgrade != 0; }));
        // Seven words for an item, empty upgrade places included, so that the width stays fixed.
        // Slot 0, index 20, upgrades 5, 0 and 7 and dye 3 become 0, 20, 2, 5, 0, 7, 3.
        for (const u32 word : {slot, ItemGetPvpIndex(*item), count, upgrades[0], upgrades[1], upgrades[2], item->color})
            info.words[info.wordCount++] = word;
    }
    player.session->Say(info);
}

void OnPvpInfo(Player& player, const ItemCmdPvpInfo& wish) {
    TellEquipment(player, wish.inventoryId);
}

// Unlocked ones, one of each kind, and none for armour on a weapon.
bool AreUpgradesRight(const Player& player, const ItemCmdCreatePvp& wish, u32 equipSlot) {
    u32 kinds = 0;
    for (const u32 upgrade : std::span(wish.unlockIds, wish.unlockCount)) {
        // The range is tested before the number is used to look up its row.
        if (!upgrade || upgrade >= PVP_UPGRADES || !UnlocksHasUpgrade(player, upgrade)) return false;
        const ItemPvpUnlockRow& row = ConstItemPvpGetUnlock(upgrade);
        // The flags are bits of kinds already taken: after 1 and 2 kinds is 3, and another 2 is
        // refused. A row type of 0 means armour, and slots below the chest are the hands, so both
        // sides must agree.
        if (kinds & row.flags || (row.type != 0) != (equipSlot < ITEM_EQUIP_CHEST)) return false;
        kinds |= row.flags;
    }
    return true;
}

u32 FindFault(const Player& player, const ItemCmdCreatePvp& wish) {
    if (!player.zone->map.isOutpost) return TEXT_ONLY_IN_OUTPOSTS;
    constexpr u32 FIRST_DYE = 2, LAST_DYE = 9;
    // Dye 0 leaves the item undyed; 2 to 9 are accepted, while 1 and 10 are refused.
    const bool isDyeKnown = !wish.dye || (wish.dye >= FIRST_DYE && wish.dye <= LAST_DYE);
    return player.sheet.chapter || !isDyeKnown ? u32{TEXT_CANNOT_USE} : 0;
}

void Finish(Item& item, const ItemCmdCreatePvp& wish) {
    item.color = wish.dye;
    // Cleared first, so that no old upgrade stays behind a shorter list: 4, 7, 9 with only 5
    // wished becomes 5, 0, 0.
    std::ranges::fill(item.upgrades, 0u);
    std::copy_n(wish.unlockIds, wish.unlockCount, item.upgrades);
}

// Without a new item the one that he wears gets another colour and other upgrades.
u32 Change(Player& player, Item& worn, const ItemCmdCreatePvp& wish) {
    if (!AreUpgradesRight(player, wish, wish.equipSlot)) return TEXT_CANNOT_USE;
    Finish(worn, wish);
    // The item keeps its id, so those who see it need only a new description.
    for (const Player* const other : player.zone->GetAudience())
        ItemDescribe(*other->session, worn);
    return 0;
}

u32 Make(Player& player, const Agent* hero, const ItemCmdCreatePvp& wish) {
    constexpr u32 ANY_PROFESSION = 11;
    const World& world = player.zone->realm.world;
    const ItemKind* kind = nullptr;
    // Index 0 asks to alter what is worn in that slot. An index beyond the table leaves kind null,
    // which is refused below.
    if (wish.pvpItemIndex) {
        if (wish.pvpItemIndex < ITEM_PVP_ITEM_COUNT) kind = world.FindPvpItem(wish.pvpItemIndex);
    } else {
        Item* const worn = GetWorn(player, hero, wish.equipSlot);
        if (!worn) return TEXT_NOT_YOURS;
        if (worn->kind.flags & ITEM_FLAG_PVP) return Change(player, *worn, wish);
        // A worn item that isn't a PvP item can't be altered. Its PvP counterpart is made anew and
        // takes its place.
        kind = world.FindPvpItem(worn->kind);  // as all that he starts with: he was asked whether it may go
    }
    // Goes by the slot of the kind, as the wished slot may only say that the item is to be kept.
    if (!kind || !AreUpgradesRight(player, wish, kind->slot)) return TEXT_CANNOT_USE;
    const u32 profession = ConstItemPvpGetItem(wish.pvpItemIndex).profession, own = player.sheet.build.primary;
    // One past the last slot means into the bags, not onto the body.
    const bool isKept = wish.equipSlot == ITEM_EQUIP_SLOTS;
    if ((profession != ANY_PROFESSION && profession != own) || (!isKept && wish.equipSlot != kind->slot))
        return TEXT_CANNOT_WEAR;
    ItemPtr item = MakeItem({kind}, own);
    Finish(*item, wish);
    if (hero) {  // he keeps what he came in
        // This also turns away a wish to keep it, whose slot lies beyond the hands.
        if (wish.equipSlot > ITEM_EQUIP_SECONDARY_HAND) return TEXT_CANNOT_WEAR;
        if (const ItemPtr former = ItemsArmHero(player, *hero, wish.equipSlot, std::move(item)))
            player.session->Say(ItemMsgGone{.itemId = former->id});
        return 0;
    }

    Inventory& inventory = player.sheet.inventory;
    const std::optional<Place> place = isKept ? inventory.FindFree(*kind) : Place{BAG_WORN, kind->slot};
    if (!place) return TEXT_BAGS_FULL;
    // Comes before the old item is destroyed, so a refusal here leaves him what he wears in that
    // slot.
    if (!isKept && !ItemsFreeHand(player, *kind)) return 0;  // he knows why
    // The place has to be empty before the new item goes in.
    if (inventory.At(*place)) ItemsDestroy(player, *place, 1);
    ItemsPut(player, *place, std::move(item));
    ItemsSettle(player);
    return 0;
}

void OnCreate(Player& player, const ItemCmdCreatePvp& wish) {
    u32 fault = FindFault(player, wish);
    const Agent* const hero = FindHero(player, wish.inventoryId);
    if (!fault) fault = hero || wish.inventoryId == INVENTORY_OWN ? Make(player, hero, wish) : u32{TEXT_NOT_YOURS};
    if (fault) Refuse(player, fault);
    // Sent after a refusal too, because the client waits for it before he may go on.
    TellEquipment(player, wish.inventoryId);
}

const CGameModule s_module({GameReceive<OnPvpInfo>(), GameReceive<OnCreate>()});

}  // namespace

// Each upgrade has two texts in a row, its name and then its description: upgrade 1 has 60450 and
// 60451, upgrade 3 has 60454 and 60455. Upgrades count from 1.
u32 ItemGetPvpUpgradeText(u32 upgrade) {
    constexpr u32 TEXT_UPGRADES = 60450;
    return TEXT_UPGRADES + 2 * (upgrade - 1);
}

void ItemsTellPvpUnlocks(CGameSession& session) {
    AccountMsgPvpUnlocks unlocks{.wordCount = 1};
    for (u32 upgrade = 1; upgrade < PVP_UPGRADES; ++upgrade) {
        const u32 name = ItemGetPvpUpgradeText(upgrade);
        AccountMsgUnlockText text{.unlock = upgrade};
        CText(name).CopyTo(text.name);
        CText(name + 1,
              {{TEXT_NUM1, PVP_UPGRADE_EFFECTS[upgrade].damage}, {TEXT_NUM2, PVP_UPGRADE_EFFECTS[upgrade].armor}})
            .CopyTo(text.description);
        session.Say(text);
        // The bit number is the upgrade itself, so 5 sets 0x20 and bit 0 stays clear. A single
        // word has room only for numbers below 32.
        if (UnlocksHasUpgrade(session.GetPlayer(), upgrade)) unlocks.words[0] |= 1u << upgrade;
    }
    session.Say(unlocks);
}
