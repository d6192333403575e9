#include "Realm/Game/Capture.h"

#include <algorithm>
#include <cmath>

#include "Game/Char/CharAskWire.h"
#include "Realm/Game/Builds.h"
#include "Realm/Game/Facts.h"
#include "Realm/Game/Members.h"
#include "Realm/Realm.h"

namespace {

struct Offer {
    u32 agentId = 0;  // of the fallen
    const Person* person = nullptr;
};
const TState<Offer> s_offers;  // of players

// Whoever takes part in the fight or watches it, and the fallen; all, when they leave it to their companions. Also who
// is cut off from it.
std::vector<Player*> FindVictors(const Agent& fallen) {
    constexpr f32 CLOSE_BY = 800;
    const CZone& zone = *fallen.zone;
    std::vector<Player*> players = zone.GetPlayers();
    const auto isElsewhere = [&](const Player* player) {
        const Agent& agent = *player->agent;
        const auto isReady = [&](const SkillSlot& slot) { return slot.readyAt <= zone.now; };
        const bool rests = agent.IsAlive() && agent.calmAt <= zone.now && std::ranges::all_of(agent.slots, isReady);
        return rests && (player->talk.partner || GetDistance(agent.point, fallen.point) > CLOSE_BY);
    };
    if (!std::ranges::all_of(players, isElsewhere)) std::erase_if(players, isElsewhere);
    std::ranges::copy(MembersFindAway(zone), std::back_inserter(players));
    return players;
}

std::vector<u32> GetSkills(const Person& person) {
    std::vector<u32> skills;
    while (const u32 skill = person.section->Number(u"Captures", 0, static_cast<u32>(skills.size())))
        skills.push_back(skill);
    return skills;
}

void Fall(Agent& fallen, Agent&) {
    if (!fallen.person || GetSkills(*fallen.person).empty()) return;
    for (const Player* const player : FindVictors(fallen))
        s_offers[*player] = {fallen.id, fallen.person};
}

void OnCapture(Player& player, const CharAskCapture& wish) {
    const Person* const fallen = std::exchange(s_offers[player], {}).person;
    if (!fallen || !std::ranges::count(GetSkills(*fallen), wish.skill) || !BuildCanLearn(player, wish.skill))
        return Refuse(player, TEXT_CANNOT_LEARN);
    BuildLearn(player, wish.skill);
    BuildOfferPlace(player, wish.skill);
}

void OnCancel(Player& player, const CharAskCaptureCancel&) {
    s_offers[player] = {};
}

bool CanChoose(const Player& player) {
    const Person* const fallen = s_offers[player].person;
    return fallen && std::ranges::any_of(GetSkills(*fallen), [&](u32 skill) { return BuildCanLearn(player, skill); });
}

void Hold(CFacts& facts) {
    if (!CanChoose(facts.player)) return;
    const Offer& fallen = s_offers[facts.player];
    CharMsgSkillCapture offer{.bossCount = 1, .bosses = {fallen.agentId}};
    for (const u32 skill : GetSkills(*fallen.person))
        if (BuildCanUse(facts.player.sheet.build, skill)) offer.skills[offer.skillCount++] = skill;
    facts.Say(offer, CharMsgSkillCapture{});
}

// Somebody still chooses one of its skills, and reads its name.
bool IsOpen(const Agent& fallen) {
    const auto& players = fallen.zone->realm.players.GetAll();
    return std::ranges::any_of(players, [&](const auto& player) {  // also who has lost his connection
        return player->zone.get() == fallen.zone && s_offers[*player].agentId == fallen.id &&
               (!player->hasSheet || CanChoose(*player));
    });
}

void Pass(CZone& zone, f32) {
    for (auto& [id, agent] : zone.agents)
        if (agent.diedAt && agent.spawn) agent.restUntil = IsOpen(agent) ? INFINITY : 0;
}

const CGameModule s_module({GameReceive<OnCapture>(), GameReceive<OnCancel>()},
                           {.pass = Pass, .fall = Fall, .hold = Hold});

}  // namespace

bool CaptureHas(const World& world, u32 skill) {
    return std::ranges::any_of(world.people,
                               [=](const Person& person) { return std::ranges::count(GetSkills(person), skill); });
}
