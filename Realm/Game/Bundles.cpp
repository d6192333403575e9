/*
 * Moves a bundle between the ground and a carrier's hands. The item sits either in an agent that
 * lies in the zone or in the `bundle` of its carrier, and is handed over by moving the pointer, so
 * it has one owner. Players ask for a drop, falling forces one, and the pass sends heroes to what
 * lies at their flags.
 */
#include "Realm/Game/Bundles.h"

#include <cmath>

#include "Game/Char/CharAskWire.h"
#include "Game/Item/ItemWire.h"
#include "Realm/Game/Facts.h"
#include "Realm/Game/Fight.h"
#include "Realm/Game/Items.h"
#include "Realm/Game/Members.h"
#include "Realm/Game/Walking.h"

namespace {

// Keeps the flag's point: a hero who drops his bundle there doesn't take it again at once, but a
// flag set elsewhere differs and lets him fetch anew.
const TState<std::optional<Coord2f>> s_servedFlag;  // of heroes: where they have taken something already

void ShowHeld(Agent& carrier) {
    if (carrier.player)
        ItemsSettle(*carrier.player);
    else
        ItemsShowHands(carrier);
}

// ---- Heroes ----

const Agent* FindBundle(const CZone& zone, Coord2f point, f32 range) {
    for (const auto& [id, agent] : zone.agents)
        if (agent.item && agent.item->kind.type == ITEM_TYPE_BUNDLE && GetDistance(agent.point, point) <= range)
            return &agent;
    return nullptr;
}

void FetchAtFlag(Agent& hero) {
    // AT_FLAG bounds both distances: with a bundle 100 from the flag, a hero 140 from it goes, one
    // 160 from it doesn't.
    constexpr f32 AT_FLAG = 150, REACH = 70;
    const std::optional<Coord2f> flag = hero.flag;
    if (!flag || flag == s_servedFlag[hero] || hero.errand.target || hero.bundle || !FightCanAct(hero)) return;
    const Agent* const lying = FindBundle(*hero.zone, *flag, AT_FLAG);
    if (!lying || GetDistance(hero.point, *flag) > AT_FLAG) return;
    WalkToAgent(hero, {lying->id, REACH, [](Agent& self, Agent& bundle) {
                           // Marked on arrival, so that a walk that is broken off can be tried
                           // again.
                           s_servedFlag[self] = self.flag;
                           BundleTake(self, bundle);
                       }});
}

void Pass(CZone& zone, f32) {
    for (const Player* const player : zone.GetPlayers())
        for (const Companion& companion : player->companions)
            if (companion.person->hero) FetchAtFlag(*zone.Find(companion.agentId));
}

// ---- What players ask for ----

void OnDrop(Player& player, const CharAskDropBundle&) {
    BundleDrop(*player.agent);
}

void OnHeroDrop(Player& player, const CharAskHeroDropBundle& wish) {
    if (Agent* const hero = MemberFindHero(player, wish.agentId)) BundleDrop(*hero);
}

void Hold(CFacts& facts) {
    for (const auto& [id, agent] : facts.zone.agents)
        if (agent.bundle) facts.SayOf(CharMsgBundle{.agentId = id, .itemId = agent.bundle->id}, {.agentId = id});
}

const CGameModule s_module({GameReceive<OnDrop>(), GameReceive<OnHeroDrop>()},
                           {.pass = Pass, .fall = [](Agent& agent, Agent&) { BundleDrop(agent); }, .hold = Hold});

}  // namespace

void BundleLay(CZone& zone, ItemPtr bundle, Coord2f point) {
    Agent agent;
    agent.definition = QZ_AGENTDEF_ITEM;
    agent.point = point;
    agent.item = std::move(bundle);
    agent.restUntil = INFINITY;
    zone.Add(std::move(agent));
}

void BundleTake(Agent& carrier, Agent& lying) {
    CZone& zone = *carrier.zone;
    // Comes first, as the move below would overwrite what he holds. The lying agent is removed
    // only after its id has been told and its item taken out.
    BundleDrop(carrier);
    zone.SayEvent(carrier, {.event = CHAR_EVENT_PICK_UP, .value = lying.id});
    zone.Say(ItemMsgPickedUp{.agentId = lying.id, .characterAgent = carrier.id});
    carrier.bundle = std::move(lying.item);
    zone.Remove(lying);
    ShowHeld(carrier);
}

void BundleDrop(Agent& carrier) {
    ItemPtr bundle = std::move(carrier.bundle);
    if (!bundle) return;
    ShowHeld(carrier);
    constexpr f32 BEFORE_HIM = 35;
    // At (100, 50) with angle 0 this gives (135, 50).
    const Coord2f before = carrier.point + Coord2f{std::cos(carrier.angle), std::sin(carrier.angle)} * BEFORE_HIM;
    BundleLay(*carrier.zone, std::move(bundle), carrier.zone->ground.IsOpen(before) ? before : carrier.point);
}

bool BundleUse(Agent& agent, std::u16string_view kind) {
    constexpr f32 BESIDE_HIM = 300;
    for (Agent* const carrier : FightFindNear(agent, BESIDE_HIM, false)) {
        ItemPtr& bundle = carrier->bundle;
        if (!bundle || bundle->kind.key != kind) continue;
        // The first carrier with this kind pays: 3 becomes 2 and is described anew, 1 becomes 0
        // and the bundle vanishes without being laid down.
        if (--bundle->quantity) {
            for (const Player* const player : agent.zone->GetAudience())
                ItemDescribe(*player->session, *bundle);
            return true;
        }
        bundle.reset();
        ShowHeld(*carrier);
        return true;
    }
    return false;
}
