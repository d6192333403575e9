#include "Realm/Game/Capture.h"

#include <algorithm>
#include <cmath>

#include "Game/Char/CharAskWire.h"
#include "Realm/Game/Builds.h"
#include "Realm/Game/Facts.h"
#include "Realm/Realm.h"

namespace {

const TState<CharMsgSkillCapture> s_offers;  // of players

std::span<const u32> GetSkills(const CharMsgSkillCapture& offer) {
    return {offer.skills, offer.skillCount};
}

// Whoever takes part in the fight or watches it, and the fallen; all, when they leave it to their companions.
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
    return players;
}

std::vector<u32> GetSkills(const Person& person) {
    std::vector<u32> skills;
    while (const u32 skill = person.section->Number(u"Captures", 0, static_cast<u32>(skills.size())))
        skills.push_back(skill);
    return skills;
}

void Fall(Agent& fallen, Agent&) {
    const std::vector<u32> skills = fallen.person ? GetSkills(*fallen.person) : std::vector<u32>();
    if (skills.empty()) return;
    for (const Player* const player : FindVictors(fallen)) {
        CharMsgSkillCapture offer{.bossCount = 1, .bosses = {fallen.id}};
        for (const u32 skill : skills)
            if (BuildCanUse(player->sheet.build, skill)) offer.skills[offer.skillCount++] = skill;
        s_offers[*player] = offer;
    }
}

void OnCapture(Player& player, const CharAskCapture& wish) {
    const CharMsgSkillCapture offer = std::exchange(s_offers[player], {});
    if (!std::ranges::count(GetSkills(offer), wish.skill) || !BuildCanLearn(player, wish.skill))
        return Refuse(player, TEXT_CANNOT_LEARN);
    BuildLearn(player, wish.skill);
    BuildOfferPlace(player, wish.skill);
}

void OnCancel(Player& player, const CharAskCaptureCancel&) {
    s_offers[player] = {};
}

bool CanChoose(const Player& player) {
    return std::ranges::any_of(GetSkills(s_offers[player]), [&](u32 skill) { return BuildCanLearn(player, skill); });
}

void Hold(CFacts& facts) {
    if (CanChoose(facts.player)) facts.Say(s_offers[facts.player], CharMsgSkillCapture{});
}

// Somebody still chooses one of its skills, and reads its name.
bool IsOpen(const Agent& fallen) {
    const auto& players = fallen.zone->realm.players.GetAll();
    return std::ranges::any_of(players, [&](const auto& player) {  // also who has lost his connection
        return player->zone.get() == fallen.zone && s_offers[*player].bosses[0] == fallen.id &&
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
