/*
 * Keeps an account's reward points and its unlocked skills, heroes and upgrades as lists of
 * numbers in the account's notes. Writes go through Set, which marks the accounts as changed if
 * the note reports a change. Adding an unlock takes no points: paying is a separate call,
 * UnlocksSpendPoints, whose result tells whether there were enough.
 */
#include "Realm/Game/Unlocks.h"

#include "Game/Account/AccountWire.h"
#include "Realm/Game/Builds.h"
#include "Realm/Game/Companions.h"
#include "Realm/Game/Fight.h"
#include "Realm/Game/Items.h"
#include "Realm/Game/Mercenaries.h"
#include "Realm/Realm.h"

namespace {

constexpr u32 GIFT = 1000;                      // to begin with
constexpr u32 UPGRADES_AT_FIRST = 0b0011'0110;  // bits

const CNote s_points(u"RewardPoints");  // left, total
const CNote s_skills(u"UnlockedSkills"), s_heroes(u"UnlockedHeroes"), s_upgrades(u"UnlockedUpgrades");

void Set(Player& player, const CNote& note, const std::vector<u32>& numbers) {
    if (note.Set(player.account->notes, numbers)) player.zone->realm.accounts.SetChanged();
}
// Doesn't look for duplicates. Has only asks whether a number occurs at all, so a second entry
// wouldn't change its answer.
void Add(Player& player, const CNote& list, u32 number) {
    std::vector<u32> numbers = list.GetAll(player.account->notes);
    numbers.push_back(number);
    Set(player, list, numbers);
}
bool Has(const Player& player, const CNote& list, u32 number) {
    return std::ranges::count(list.GetAll(player.account->notes), number);
}

void Reward(Agent& foe, Agent&) {  // everybody who is there when it falls
    constexpr u32 POINTS_PER_LEVEL = 20;
    for (Player* const player : FightGetVictors(foe))
        UnlocksWinPoints(*player, POINTS_PER_LEVEL * foe.level);
}

const CGameModule s_module({}, {.fall = Reward});

}  // namespace

RewardPoints UnlocksGetPoints(const Player& player) {
    const Notes& notes = player.account->notes;
    // The gift is only the default while nothing is stored, and doesn't count as won: a first win
    // of 200 stores 1200 left and 200 in total.
    return {s_points.Get(notes, GIFT), s_points.Get(notes, 0, 1)};
}

void UnlocksWinPoints(Player& player, u32 points) {
    const auto [left, total] = UnlocksGetPoints(player);
    // The limit holds for what is left, not for the total: 200 points won on top of 19900 leave
    // 20000, while the total still grows by 200.
    Set(player, s_points, {std::min(left + points, MAX_REWARD_POINTS), total + points});
    BuildTellStats(player);
}

bool UnlocksSpendPoints(Player& player, u32 points) {
    const auto [left, total] = UnlocksGetPoints(player);
    // Must come before the subtraction, which would wrap around below zero.
    if (left < points) return false;
    Set(player, s_points, {left - points, total});
    BuildTellStats(player);
    return true;
}

bool UnlocksHasSkill(const Player& player, u32 skill) {
    // BuildIsReal goes first, so that the skill's data is looked up only for a number it accepts.
    const bool isCore = BuildIsReal(player.zone->realm.world, skill) && !ConstSkillGetData(skill).chapter &&
                        player.account->holdings.Count(FEATURE_CORE_SKILLS);
    return isCore || player.sheet.skills.contains(skill) || Has(player, s_skills, skill);
}

void UnlocksAddSkill(Player& player, u32 skill) {
    if (Has(player, s_skills, skill)) return;
    Add(player, s_skills, skill);
    BuildTellUnlocked(player);
    player.session->Say(AccountMsgUnlocked{.kind = ACCOUNT_UNLOCK_SKILL, .unlock = skill});
}

bool UnlocksHasHeroWith(const Player& player, u32 skill) {
    const auto brings = [&](const Person& person) {
        return person.hero && std::ranges::count(person.build.bar, skill) && UnlocksHasHero(player, person);
    };
    return std::ranges::any_of(player.zone->realm.world.people, brings) ||
           std::ranges::any_of(MercenariesOf(player), brings);
}

bool UnlocksHasHero(const Player& player, const Person& hero) {
    return !hero.section->Number(u"Locked") || Has(player, s_heroes, hero.hero);
}

void UnlocksAddHero(Player& player, u32 hero) {
    Add(player, s_heroes, hero);
    CompanionsTellRoster(player);
    player.session->Say(AccountMsgUnlocked{.kind = ACCOUNT_UNLOCK_HERO, .unlock = hero});
}

bool UnlocksHasUpgrade(const Player& player, u32 upgrade) {
    // Upgrade 4, for example: 0b0011'0110 >> 4 is 0b11, whose lowest bit is set, so nobody needs
    // an entry for it.
    return UPGRADES_AT_FIRST >> upgrade & 1 || Has(player, s_upgrades, upgrade);
}

void UnlocksAddUpgrade(Player& player, u32 upgrade) {
    Add(player, s_upgrades, upgrade);
    ItemsTellPvpUnlocks(*player.session);
}
