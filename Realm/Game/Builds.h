#pragma once
#include "Realm/Game/Zone.h"

// What a character has learned, and how it uses that: level, professions, attributes and skill bar.

void BuildTell(CGameSession& session, const Agent& agent);
bool BuildIsUnlocked(const Player& player, u32 skill);  // for the heroes, PvP characters and tomes of his account
void BuildTellUnlocked(const Player& player);
void BuildTellProgress(Player& player);  // experience and skills
void BuildTellStats(Player& player);
void BuildNameAccount(Player& player, const char16_t* name);
void BuildRenameAccount(Account& account, const std::u16string& oldName, const std::u16string& name);  // if it is that

void BuildGainExperience(Player& player, u32 experience);
void BuildSpendFavour(Player& player, u32 points);  // that he has
bool BuildCanUse(const Build& build, u32 skill);    // it belongs to one of its professions, or to none
// Any numbers.
bool BuildIsReal(const World& world, u32 skill);  // players can learn it, and it does something
bool BuildCanLearn(const Player& player, u32 skill);
void BuildLearn(Player& player, u32 skill);
void BuildOfferPlace(Player& player, u32 skill);  // on his bar, for one that he has learned
