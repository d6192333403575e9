#include <algorithm>

#include "Game/Char/CharAskWire.h"
#include "Realm/Game/Builds.h"

// Skills that are learned from the fallen, one for each victory: `Captures` in People.txt lists what somebody can do.

namespace {

const TState<std::vector<u32>> s_offers;  // of players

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

void Fall(Agent& fallen, Agent&) {
    if (!fallen.person || !*fallen.person->section->Text(u"Captures")) return;
    for (const Player* const player : FindVictors(fallen)) {
        CharMsgSkillCapture offer{.bossCount = 1, .bosses = {fallen.id}};
        for (u32 i = 0; const u32 skill = fallen.person->section->Number(u"Captures", 0, i); ++i)
            if (BuildCanUse(player->sheet.build, skill)) offer.skills[offer.skillCount++] = skill;
        s_offers[*player].assign(offer.skills, offer.skills + offer.skillCount);
        const std::span skills(offer.skills, offer.skillCount);
        if (std::ranges::any_of(skills, [&](u32 skill) { return BuildCanLearn(*player, skill); }))
            player->session->Say(offer);
    }
}

void OnCapture(Player& player, const CharAskCapture& wish) {
    const std::vector<u32> offer = std::exchange(s_offers[player], {});
    if (!std::ranges::count(offer, wish.skill) || !BuildCanLearn(player, wish.skill))
        return Refuse(player, TEXT_CANNOT_LEARN);
    BuildLearn(player, wish.skill);
    BuildOfferPlace(player, wish.skill);
}

void OnCancel(Player& player, const CharAskCaptureCancel&) {
    s_offers[player].clear();
}

const CGameModule s_module({GameReceive<OnCapture>(), GameReceive<OnCancel>()}, {.fall = Fall});

}  // namespace
