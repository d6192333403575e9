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
    const Person* person = nullptr;        // who has fallen
    u32 agentId = 0;                       // the same,
    std::weak_ptr<const CZone> zone = {};  // as long as that one's name can be read there
};
const TState<Offer> s_offers;  // of characters: until they choose, though the others go on meanwhile

Offer& GetOffer(const Player& player) {
    return s_offers[MemberGetCharacter(player)];
}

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
        GetOffer(*player) = {fallen.person, fallen.id, player->zone};
}

void OnCapture(Player& player, const CharAskCapture& wish) {
    const Person* const fallen = std::exchange(GetOffer(player), {}).person;
    if (!fallen || !std::ranges::count(GetSkills(*fallen), wish.skill) || !BuildCanLearn(player, wish.skill))
        return Refuse(player, TEXT_CANNOT_LEARN);
    BuildLearn(player, wish.skill);
    BuildOfferPlace(player, wish.skill);
}

void OnCancel(Player& player, const CharAskCaptureCancel&) {
    GetOffer(player) = {};
}

bool CanChoose(const Player& player) {
    const Person* const fallen = GetOffer(player).person;
    return fallen && std::ranges::any_of(GetSkills(*fallen), [&](u32 skill) { return BuildCanLearn(player, skill); });
}

bool IsHere(const Player& player, const Offer& fallen) {
    return fallen.zone.lock() == player.zone;
}

// What he can't learn when he comes elsewhere isn't offered to him later, when he has changed his calling.
void Arrive(Player& player) {
    Offer& fallen = GetOffer(player);
    if (!IsHere(player, fallen) && !CanChoose(player)) fallen = {};
}

void Hold(CFacts& facts) {
    if (facts.player.isObserver || !CanChoose(facts.player)) return;
    const Offer& fallen = GetOffer(facts.player);
    CharMsgSkillCapture offer{.bossCount = 1, .bosses = {IsHere(facts.player, fallen) ? fallen.agentId : 0}};
    for (const u32 skill : GetSkills(*fallen.person))
        if (BuildCanUse(facts.player.sheet.build, skill)) offer.skills[offer.skillCount++] = skill;
    facts.Say(offer, CharMsgSkillCapture{});
}

// Somebody still chooses one of its skills, and reads its name.
bool IsOpen(const Agent& fallen) {
    const auto& players = fallen.zone->realm.players.GetAll();
    return std::ranges::any_of(players, [&](const auto& player) {  // also who has lost his connection
        if (player->zone.get() != fallen.zone || player->isObserver) return false;
        const Offer& offer = GetOffer(*player);
        return IsHere(*player, offer) && offer.agentId == fallen.id && (!player->hasSheet || CanChoose(*player));
    });
}

void Pass(CZone& zone, f32) {
    for (auto& [id, agent] : zone.agents)
        if (agent.diedAt && agent.spawn) agent.restUntil = IsOpen(agent) ? INFINITY : 0;
}

const CGameModule s_module({GameReceive<OnCapture>(), GameReceive<OnCancel>()},
                           {.pass = Pass, .arrive = Arrive, .fall = Fall, .hold = Hold});

}  // namespace

bool CaptureHas(const World& world, u32 skill) {
    return std::ranges::any_of(world.people,
                               [=](const Person& person) { return std::ranges::count(GetSkills(person), skill); });
}
