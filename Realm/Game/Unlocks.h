#pragma once
#include "Realm/Game/Zone.h"

// Reward points, which an account wins in fights, and what it has unlocked with them at a quartermaster: skills,
// heroes and upgrades, for all of its characters.

struct RewardPoints {
    u32 left, total;  // ever won
};
constexpr u32 MAX_REWARD_POINTS = 20000;

RewardPoints UnlocksGetPoints(const Player& player);
void UnlocksWinPoints(Player& player, u32 points);
bool UnlocksSpendPoints(Player& player, u32 points);  // false: he hasn't so many

bool UnlocksHasSkill(const Player& player, u32 skill);
void UnlocksAddSkill(Player& player, u32 skill);                // once
bool UnlocksHasHeroWith(const Player& player, u32 skill);       // who came with it, and can always take it up again
bool UnlocksHasHero(const Player& player, const Person& hero);  // true of those who were never locked
void UnlocksAddHero(Player& player, u32 hero);
bool UnlocksHasUpgrade(const Player& player, u32 upgrade);  // a row of the table of Text/ConstItem
void UnlocksAddUpgrade(Player& player, u32 upgrade);
