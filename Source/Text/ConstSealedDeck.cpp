/*
 * Draws a deck of skills from a seed and keeps the latest in s_deck, which serves both the full
 * list and the question about a single skill. Draw does its work again only if seed or rules
 * differ. The question takes its rules from the build before it, so the order of calls matters.
 */
#include "Text/ConstSealedDeck.h"

#include <bitset>

#include "Base/Assert.h"
#include "Base/Time.h"
#include "Text/ConstChar.h"
#include "Text/ConstSkill.h"

namespace {

struct SealedDeck {
    u32 seed = 0;
    SealedDeckRules rules;
    std::bitset<SKILLS> skills;
};
SealedDeck s_deck;  // the latest

void Draw(u32 seed, const SealedDeckRules& rules) {
    if (s_deck.seed == seed && s_deck.rules == rules) return;
    s_deck = {seed, rules, {}};
    CRandom random(seed);
    for (u32 profession = 0; profession < CHAR_PROFESSIONS; ++profession) {
        TArray<u32> skills;
        for (u32 skill = 1; skill < SKILLS; ++skill) {
            const SkillRow& row = ConstSkillGetData(skill);
            if (row.isPlayable && row.profession == profession && row.chapter < SEALED_DECK_CHAPTERS &&
                rules.hasChapter[row.chapter])
                skills.Add(skill);
        }
        // Seed, table order and the order left by DeleteUnordered together decide the deck, so
        // changing one of them can give other skills for the same seed. Removing a drawn skill
        // prevents duplicates; a profession with fewer than rules.count skills gives all of them.
        for (u32 drawn = 0; drawn < rules.count && !skills.IsEmpty(); ++drawn) {
            const u32 place = random.NextInt() % skills.Count();
            s_deck.skills.set(skills[place]);
            skills.DeleteUnordered(place);
        }
    }
}

}  // namespace

bool ConstMissionAllowsAllSkills(u32 mapId) {
    return mapId >= 721 && mapId <= 725;
}

bool ConstSealedDeckIsMap(u32 mapId) {
    return mapId == 796 || (mapId >= 823 && mapId <= 836);
}

void ConstSealedDeckBuild(TArray<u32>* skills, u32 seed, const SealedDeckRules& rules) {
    skills->Truncate(0);
    if (!seed) return;
    Draw(seed, rules);
    for (u32 skill = 1; skill < SKILLS; ++skill)
        if (s_deck.skills[skill]) skills->Add(skill);
}

bool ConstSealedDeckHasSkill(u32 skill, u32 seed, u32 profession, bool isElite) {
    ASSERT(profession < CHAR_PROFESSIONS);
    if (!seed) return true;
    // The rules are those of s_deck itself, so only another seed causes a new draw.
    Draw(seed, s_deck.rules);
    const SkillRow& row = ConstSkillGetData(skill);
    return s_deck.skills[skill] && row.profession == profession && bool(row.flags & SKILLFLAG_ELITE) == isElite;
}
