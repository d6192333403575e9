#include "Realm/Game/Loot.h"

#include <cmath>
#include <set>

#include "Base/Math.h"
#include "Game/Char/CharAskWire.h"
#include "Game/Item/ItemWire.h"
#include "Realm/Game/Bundles.h"
#include "Realm/Game/Fight.h"
#include "Realm/Game/Gadgets.h"
#include "Realm/Game/Items.h"
#include "Realm/Game/Walking.h"
#include "Realm/Realm.h"

namespace {

constexpr f32 PICK_UP_REACH = 70, SCATTER = 50;
constexpr f32 LIES_SECONDS = 600;
constexpr u32 MAX_LYING = 200;  // in a zone, of what players drop

Agent& Drop(const Agent& source, ItemPtr item, u32 ownerAgent) {
    CZone& zone = *source.zone;
    const Agent* const opener = source.gadget ? zone.Find(ownerAgent) : nullptr;  // it falls before his feet
    const Coord2f way = opener ? opener->point - source.point : Coord2f{};
    const f32 angle = opener ? std::atan2(way.y, way.x) : 2 * MATH_PI * zone.Roll();
    const Coord2f beside = source.point + Coord2f{std::cos(angle), std::sin(angle)} * SCATTER;
    Agent agent;
    agent.definition = QZ_AGENTDEF_ITEM;
    agent.point = zone.ground.IsOpen(beside) ? beside : source.point;
    agent.angle = angle;
    agent.item = std::move(item);
    agent.ownerAgent = ownerAgent;
    agent.sourceAgent = source.id;
    agent.restUntil = zone.now + LIES_SECONDS;
    Agent& lying = zone.Add(std::move(agent));
    lying.sourceAgent = 0;  // who comes later doesn't see it fall
    return lying;
}

// Until somebody picks it up it is his who has dropped it.
struct Dropper {
    Account* account = nullptr;
    std::u16string character;
};
const TState<Dropper> s_droppers;

void DropOwn(const Player& player, ItemPtr item) {
    s_droppers[Drop(*player.agent, std::move(item), 0)] = {player.account, player.character};
}

void PickUp(Agent& self, Agent& lying) {
    Player& player = *self.player;
    CZone& zone = *self.zone;
    const Item& item = *lying.item;
    const bool isGold = item.kind.type == ITEM_TYPE_COINS;
    if (item.kind.type == ITEM_TYPE_BUNDLE) return BundleTake(self, lying);
    if (lying.ownerAgent != self.id && zone.Find(lying.ownerAgent)) return Refuse(player, TEXT_RESERVED);
    if (isGold && !ItemsCanHoldGold(player, item.quantity)) return Refuse(player, TEXT_TOO_MUCH_GOLD);
    if (!isGold && !player.sheet.inventory.HasRoom({&item.kind, item.quantity})) return Refuse(player, TEXT_BAGS_FULL);
    TellPlayer(player, CText(TEXT_PICKED_UP, {{TEXT_CODED1, ItemGetName(item.kind, item.quantity).Get()}}));
    zone.SayEvent(self, {.event = CHAR_EVENT_PICK_UP, .value = lying.id});
    zone.Say(ItemMsgPickedUp{.agentId = lying.id, .characterAgent = self.id});
    ItemPtr taken = std::move(lying.item);
    zone.Remove(lying);
    if (isGold) {
        constexpr u32 COLOR_GOLD = 2;
        player.session->Say(CharMsgEvent{
            .agentId = self.id, .event = CHAR_EVENT_COLOR_TEXT, .value = taken->quantity, .word = COLOR_GOLD});
        return ItemsAddGold(player, static_cast<i32>(taken->quantity));
    }
    ItemsGive(player, std::move(taken));
}

void OnPickUp(Player& player, const CharAskPickUp& wish) {
    const Agent* const target = player.zone->Find(wish.agentId);
    if (!target || target->definition != QZ_AGENTDEF_ITEM) return Refuse(player, TEXT_BAD_TARGET);
    if (FightBegin(*player.agent)) WalkToAgent(*player.agent, {wish.agentId, PICK_UP_REACH, PickUp});
}

u32 FindDropFault(const Player& player) {
    if (player.zone->map.isOutpost) return TEXT_NOT_IN_OUTPOSTS;
    return player.agent->IsAlive() && player.zone->agents.size() < MAX_LYING ? 0 : u32{TEXT_NOT_NOW};
}

void OnDrop(Player& player, const CharAskDrop& wish) {
    if (const u32 fault = FindDropFault(player)) return Refuse(player, fault);
    const std::optional<Place> place = ItemsReach(player, wish.itemId);
    if (!place) return;
    const Item& item = *player.sheet.inventory.At(*place);
    if (item.kind.flags & ITEM_FLAG_BOUND) return Refuse(player, TEXT_BOUND);
    if (wish.quantity > item.quantity) return Refuse(player, TEXT_NOT_YOURS);
    DropOwn(player, ItemsTake(player, *place, wish.quantity ? wish.quantity : item.quantity));
}

void OnDropGold(Player& player, const CharAskDropGold& wish) {
    if (const u32 fault = FindDropFault(player)) return Refuse(player, fault);
    if (!wish.amount || wish.amount > player.sheet.inventory.gold) return Refuse(player, TEXT_NO_GOLD);
    const u32 amount = std::min(wish.amount, ITEM_LYING_COINS_MAX);
    ItemsAddGold(player, -static_cast<i32>(amount));
    DropOwn(player, MakeItem({player.zone->realm.world.coins, amount}, 0));
}

void Open(Player& player, Agent& chest) {
    if (!chest.item) return Refuse(player, TEXT_CHEST_EMPTY);
    GadgetOpen(chest);  // it doesn't stay the target of whoever wants to pick that up
    Drop(chest, std::move(chest.item), player.agent->id);
}
const Gadget CHEST{
    .modelFileId = FILE_PROPS + PROP_CHEST, .name = TEXT_CHEST, .openedName = TEXT_CHEST_OPENED, .use = Open};

void PlaceChest(CZone& zone) {
    if (zone.map.treasure.kind) GadgetPlace(zone, CHEST, zone.map.chest).item = MakeItem(zone.map.treasure, 1);
}

const TState<u32> s_turns;  // of zones: players take turns

void Leave(Agent& foe, Agent&) {
    constexpr f32 FURTHER_CHANCE = 0.35f;
    if (!foe.person) return;
    CZone& zone = *foe.zone;
    const std::vector<Player*> players = FightGetVictors(foe);
    for (const Stack& stack : foe.person->goods) {
        if (players.empty() || (&stack != &foe.person->goods.front() && zone.Roll() >= FURTHER_CHANCE)) continue;
        const Player& owner = *players[s_turns[zone]++ % players.size()];
        Drop(foe, MakeItem(stack, owner.sheet.build.primary), players.size() > 1 ? owner.agent->id : 0);
    }
}

const CGameModule s_module({GameReceive<OnPickUp>(), GameReceive<OnDrop>(), GameReceive<OnDropGold>()},
                           {.begin = PlaceChest, .fall = Leave});

}  // namespace

void LootStep(Agent& agent) {
    if (agent.definition == QZ_AGENTDEF_ITEM && agent.zone->now >= agent.restUntil) agent.zone->Remove(agent);
}

void LootKeep(CRealm& realm) {
    std::map<const Character*, std::vector<u8>> lying;
    std::set<const CZone*> zones;
    for (const auto& player : realm.players.GetAll()) {
        if (!player->zone || !zones.insert(player->zone.get()).second) continue;
        for (const auto& [id, agent] : player->zone->agents) {
            if (agent.definition != QZ_AGENTDEF_ITEM) continue;
            const auto& [account, name] = s_droppers[agent];
            if (!account || account->characters.empty()) continue;
            const Character* const character = account->Find(name.c_str());  // null: it has another name now
            SheetWriteItem(agent.item, &lying[character ? character : &account->characters.front()]);
        }
    }
    for (const auto& account : realm.accounts.GetAll())
        for (Character& character : account->characters) {
            if (character.status == RESULT_LOCKED || character.lying == lying[&character]) continue;
            character.lying = lying[&character];
            realm.accounts.SetChanged();
        }
}
