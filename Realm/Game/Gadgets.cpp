/*
 * Lets players use things in the land, hand items to them and answer what they ask. A use or a
 * gift is checked at once, then left to WalkToAgent, which gets the callback that runs the
 * gadget's own function. GadgetSay notes in s_readings what a player was asked, and OnChoice
 * accepts only an answer noted there. Opened and disabled gadgets are reported through the hold
 * hook.
 */
#include "Realm/Game/Gadgets.h"

#include <algorithm>

#include "Game/Char/CharAskWire.h"
#include "Realm/Game/Facts.h"
#include "Realm/Game/Fight.h"
#include "Realm/Game/Looks.h"
#include "Realm/Game/Walking.h"

static void OnUse(Player& player, const CharAskUse& wish) {
    const Agent* const target = player.zone->Find(wish.agentId);
    if (!target || !target->gadget || !target->gadget->use) return Refuse(player, TEXT_BAD_TARGET);
    const auto use = [](Agent& self, Agent& gadget) { gadget.gadget->use(*self.player, gadget); };
    if (FightBegin(*player.agent)) WalkToAgent(*player.agent, {wish.agentId, TALK_REACH, use});
}

static void OnUseOn(Player& player, const CharAskUseOn& wish) {
    const Agent* const target = player.zone->Find(wish.agentId);
    if (!target || !target->gadget || !target->gadget->take) return Refuse(player, TEXT_BAD_TARGET);
    // The item's id is copied into the closure, since wish is only a reference and may be gone
    // when the walk calls it.
    const auto give = [itemId = wish.value](Agent& self, Agent& gadget) {
        gadget.gadget->take(*self.player, gadget, itemId);
    };
    if (FightBegin(*player.agent)) WalkToAgent(*player.agent, {wish.agentId, TALK_REACH, give});
}

struct Reading {
    u32 gadget = 0;
    std::vector<u32> answers;
};
static const TState<Reading> s_readings;  // of players

static void OnChoice(Player& player, const CharAskGadgetChoice& wish) {
    // Taken out before any check, so one talk takes one choice: a second one finds no answers and
    // is refused. It also lets choose call GadgetSay, whose new answers then stay.
    const Reading reading = std::exchange(s_readings[player], {});
    Agent* const gadget = player.zone->Find(reading.gadget);
    if (!gadget || !std::ranges::count(reading.answers, wish.choice)) return Refuse(player, TEXT_NOT_NOW);
    if (GetDistance(gadget->point, player.agent->point) > 2 * TALK_REACH) return Refuse(player, TEXT_TOO_FAR);
    player.session->Say(GadgetMsgTalk{.agentId = gadget->id});
    gadget->gadget->choose(player, *gadget, wish.choice);
}

static const TState<bool> s_isDisabled;  // of gadgets

static void Hold(CFacts& facts) {
    for (const auto& [id, agent] : facts.zone.agents)
        if (agent.gadget && (agent.isOpened || s_isDisabled[agent]))
            facts.SayOf(GadgetMsgEvent{.agentId = id, .event = GADGET_EVENT_DISABLED, .value = 1},
                        {.agentId = id, .event = GADGET_EVENT_DISABLED, .value = 0});
}

static const CGameModule s_module({GameReceive<OnUse>(), GameReceive<OnChoice>(), GameReceive<OnUseOn>()},
                                  {.hold = Hold});

Agent& GadgetPlace(CZone& zone, const Gadget& gadget, Coord2f point, f32 angle) {
    Agent agent;
    agent.definition = QZ_AGENTDEF_GADGET;
    agent.gadget = &gadget;
    agent.point = point;
    agent.angle = angle;
    return zone.Add(std::move(agent));
}

void GadgetDisable(const Agent& gadget) {
    s_isDisabled[gadget] = true;
}

void GadgetOpen(Agent& gadget) {
    // Those who are here see it opening. For Hold, isOpened alone then counts as disabled, without
    // an entry in s_isDisabled.
    gadget.isOpened = true;
    for (const Player* const player : gadget.zone->GetAudience())
        LooksShowOpened(*player->session, gadget, GADGET_PLAY_OPENING);
}

void GadgetSay(Player& player, const Agent& gadget, const CText& text, const std::vector<u32>& answers) {
    GadgetMsgTalk talk{.agentId = gadget.id};
    text.CopyTo(talk.text);
    player.session->Say(talk);
    // Replaces what he was asked before, so old answers no longer count. With no answers, whatever
    // he chooses is refused.
    s_readings[player] = {gadget.id, answers};
    for (const u32 label : answers) {
        CharMsgAnswer answer{.icon = ICON_TALK, .choice = label};
        CText(label).CopyTo(answer.label);
        player.session->Say(answer);
    }
}
