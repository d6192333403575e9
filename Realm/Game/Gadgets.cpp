#include "Realm/Game/Gadgets.h"

#include <algorithm>

#include "Game/Char/CharAskWire.h"
#include "Realm/Game/Fight.h"
#include "Realm/Game/Walking.h"

static void OnUse(Player& player, const CharAskUse& wish) {
    const Agent* const target = player.zone->Find(wish.agentId);
    if (!target || !target->gadget || !target->gadget->use) return Refuse(player, TEXT_BAD_TARGET);
    const auto use = [](Agent& self, Agent& gadget) { gadget.gadget->use(*self.player, gadget); };
    if (FightBegin(*player.agent)) WalkToAgent(*player.agent, {wish.agentId, TALK_REACH, use});
}

static const CGameModule s_module({GameReceive<OnUse>(), GameReceive<GameDecline<CharAskGadgetChoice>>(),
                                   GameReceive<GameDecline<CharAskUseOn>>()});

Agent& GadgetPlace(CZone& zone, const Gadget& gadget, Coord2f point, f32 angle) {
    Agent agent;
    agent.definition = QZ_AGENTDEF_GADGET;
    agent.gadget = &gadget;
    agent.point = point;
    agent.angle = angle;
    return zone.Add(std::move(agent));
}

u32 GadgetGetKind(const Gadget& gadget) {
    static std::vector<const Gadget*> s_kinds;
    const auto found = std::ranges::find(s_kinds, &gadget);
    const u32 kind = static_cast<u32>(found - s_kinds.begin());
    if (found == s_kinds.end()) s_kinds.push_back(&gadget);
    return kind;
}
