#include "Game/Char/CharConst.h"

#include <algorithm>

#include "Base/Math.h"
#include "Text/ConstSkill.h"

// ---- The appearance word ----

struct AppearanceField {
    u8 shift;
    u8 bits;
};
constexpr AppearanceField s_appearance[CHAR_APPEARANCES] = {{15, 5}, {10, 5}, {24, 6}, {20, 4},
                                                            {30, 2}, {1, 4},  {0, 1},  {5, 5}};

u32 CharCliAppearanceGet(u32 slot, u32 appearance) {
    ASSERT(slot < CHAR_APPEARANCES);
    return appearance >> s_appearance[slot].shift & MathBitMaskCreate(s_appearance[slot].bits);
}

u32 CharCliAppearanceSet(u32 slot, i32 value) {
    ASSERT(slot < CHAR_APPEARANCES);
    return (static_cast<u32>(value) & MathBitMaskCreate(s_appearance[slot].bits)) << s_appearance[slot].shift;
}

// ---- Tables ----

bool SkillIterNext(u32 campaign, u32 profession, u32* index, u32* skill) {
    while (++*index < SKILLS) {
        const SkillRow& row = ConstSkillGetData(*index);
        if (!row.isPlayable || row.chapter != campaign || row.profession != profession) continue;
        *skill = *index;
        return true;
    }
    return false;
}

u32 SkillPriceTable(u32 pointsSpent) {
    constexpr u32 PRICES[] = {50,  60,  70,  80,  90,  100, 125, 150, 175, 200, 250,
                              300, 350, 400, 475, 550, 625, 700, 800, 900, 1000};
    return PRICES[std::min(pointsSpent, arrsize(PRICES) - 1)];
}

void CharCliGetExperienceRange(u32 experience, u32* start, u32* next) {
    constexpr u32 STEP = 1000, MAX_STEP = 20 * STEP;
    u32 from = 0, step = STEP;
    for (; step < MAX_STEP && experience - from >= step; step += STEP)
        from += step;
    if (step == MAX_STEP) from += (experience - from) / MAX_STEP * MAX_STEP;
    *start = from;
    *next = from > 0xFFFFFFFF - step ? 0xFFFFFFFF : from + step;
}
