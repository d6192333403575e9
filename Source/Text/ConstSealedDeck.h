#pragma once
#include "Base/Array.h"

// Maps that decide for themselves which skills may be used: all of them, or those of a deck that is drawn from a seed.

bool ConstMissionAllowsAllSkills(u32 mapId);
bool ConstSealedDeckIsMap(u32 mapId);

constexpr u32 SEALED_DECK_CHAPTERS = 5;  // 0: the skills of every campaign
struct SealedDeckRules {
    u32 count = 20;  // skills of each profession
    bool hasChapter[SEALED_DECK_CHAPTERS] = {true, true, true, true, true};
    bool operator==(const SealedDeckRules&) const = default;
};
// Everybody who draws with the same seed and rules holds the same skills. Seed 0 gives none.
void ConstSealedDeckBuild(TArray<u32>* skills, u32 seed, const SealedDeckRules& rules);
// By the rules of the latest deck. Profession 0 asks for the skills that are common to all. Without a seed the deck
// holds every skill.
bool ConstSealedDeckHasSkill(u32 skill, u32 seed, u32 profession, bool isElite);
