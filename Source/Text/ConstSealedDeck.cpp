#include "Text/ConstSealedDeck.h"

#include "Base/Assert.h"
#include "Text/ConstChar.h"
#include "Text/ConstSkill.h"

bool ConstMissionAllowsAllSkills(u32 mapId) {
    return mapId >= 721 && mapId <= 725;
}

bool ConstSealedDeckIsMap(u32 mapId) {
    return mapId == 796 || (mapId >= 823 && mapId <= 836);
}

// A deck holds about half of the skills. Each is drawn by itself, so that no list has to be kept.
bool ConstSealedDeckHasSkill(u32 skill, u32 seed, u32 profession, bool isElite) {
    ASSERT(profession < CHAR_PROFESSIONS);
    if (!seed) return true;
    const SkillRow& row = ConstSkillGetData(skill);
    if (!row.isPlayable || row.profession != profession || bool(row.flags & SKILLFLAG_ELITE) != isElite) return false;
    constexpr u32 GOLDEN_RATIO = 0x9E3779B1;
    const u32 mixed = (seed ^ skill * GOLDEN_RATIO) * GOLDEN_RATIO;
    return (mixed ^ mixed >> 15) * GOLDEN_RATIO >> 31;
}
