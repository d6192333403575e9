#include "Realm/Game/Titles.h"

#include <algorithm>

#include "Game/Char/CharAskWire.h"
#include "Realm/Game/Explore.h"
#include "Realm/Game/Members.h"

namespace {

constexpr u32 RANKS = 3;
constexpr u32 NO_NEXT_TIER = ~0u;

// In the order of Text/ConstTitle.
struct Title {
    u32 (*count)(const Sheet& sheet);
    u32 ranks[RANKS];  // the points that each takes
};
constexpr Title s_titles[PLAYER_TITLES] = {
    {ExploreCount, {15, 25, 40}},
    {[](const Sheet& sheet) { return sheet.boars; }, {5, 25, 100}},
    {[](const Sheet& sheet) {
         return static_cast<u32>(
             std::ranges::count_if(sheet.quests, [](const auto& quest) { return quest.second.isRewarded; }));
     },
     {1, 2, 3}},
};

u32 GetRank(u32 title, u32 points) {  // 0: none yet
    return static_cast<u32>(std::ranges::upper_bound(s_titles[title].ranks, points) - s_titles[title].ranks);
}

u32 GetTier(u32 title, u32 rank) {  // the client numbers the ranks of all titles in one row
    return rank ? title * RANKS + rank : 0;
}

void Tell(const Player& player, u32 title, u32 points) {
    const u32(&ranks)[RANKS] = s_titles[title].ranks;
    const u32 rank = GetRank(title, points);
    player.session->Say(CharMsgTitle{.title = title,
                                     .points = points,
                                     .tier = GetTier(title, rank),
                                     .tierPoints = rank ? ranks[rank - 1] : 0,
                                     .nextTier = GetTier(title, std::min(rank + 1, RANKS)),
                                     .nextTierPoints = rank < RANKS ? ranks[rank] : NO_NEXT_TIER,
                                     .maxPoints = ranks[RANKS - 1],
                                     .firstTier = GetTier(title, 1),
                                     .barTemplate = TEXT_TITLE_POINTS + title,
                                     .tipTemplate = TEXT_TITLE_NEXT + title});
}

void OnTitle(Player& player, const CharAskTitle& wish) {
    if (wish.title >= PLAYER_TITLES || !GetRank(wish.title, s_titles[wish.title].count(player.sheet)))
        return Refuse(player, TEXT_NOT_NOW);
    player.sheet.shownTitle = wish.title + 1;
}

void OnNoTitle(Player& player, const CharAskNoTitle&) {
    player.sheet.shownTitle = 0;
}

// What he has gained, if he has.
void TellNews(Player& player) {
    for (u32 title = 0; title < PLAYER_TITLES; ++title) {
        const u32 points = s_titles[title].count(player.sheet);
        const u32 before = std::exchange(player.titlePoints[title], points);
        if (points == before) continue;
        Tell(player, title, points);
    }
}

void Pass(CZone& zone, f32) {
    for (Player* const player : zone.GetPlayers())
        TellNews(*player);
}

void TellAll(Player& player) {
    for (u32 title = 0; title < PLAYER_TITLES; ++title) {
        for (u32 rank = 1; rank <= RANKS; ++rank) {
            CharMsgTitleTier tier{.tier = GetTier(title, rank), .points = s_titles[title].ranks[rank - 1]};
            CText(TEXT_TITLE_TIERS + tier.tier).CopyTo(tier.name);
            player.session->Say(tier);
        }
    }
    std::ranges::fill(player.titlePoints, 0);
    TellNews(player);
}

void Count(Agent& fallen, Agent&) {
    if (!fallen.person || (fallen.person->key != u"Boar" && fallen.person->key != u"YoungBoar")) return;
    for (Player* const member : MembersFindAll(*fallen.zone))
        MemberGain(*member, [](Player& player) { ++player.sheet.boars; });
}

const CGameModule s_module({GameReceive<OnTitle>(), GameReceive<OnNoTitle>()},
                           {.pass = Pass, .arrive = TellAll, .fall = Count});

}  // namespace

u32 TitleGetShownTier(const Sheet& sheet) {
    if (!sheet.shownTitle) return 0;
    const u32 title = sheet.shownTitle - 1;
    return GetTier(title, GetRank(title, s_titles[title].count(sheet)));
}
