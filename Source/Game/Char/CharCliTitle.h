#pragma once
#include "Base/Array.h"
#include "Text/ConstTitle.h"

// The titles that the character has earned, and the scores of a match.

struct CharTitle {
    u32 flags;
    u32 points;
    u32 tier;
    u32 tierPoints;  // where it starts
    u32 nextTier;
    u32 nextTierPoints;  // 0xFFFFFFFF in the highest
    u32 maxPoints;       // of the highest tier, never 0
    u32 firstTier;       // that can be displayed
    u32 barTemplate;
    u32 tipTemplate;
};
struct CharTitleTier {
    u32 flags;
    u32 points;
    const char16_t* name;  // coded
};
i32 CharCliTitleEnum(u32* index);  // those with points; -1 at the end
const CharTitle* CharCliGetTitle(u32 title);
const CharTitleTier* CharCliGetTitleTier(u32 tier);
bool CharCliHasTitle(u32 title);
const char16_t* CharCliTitleTierGetName(u32 tier, u32 sex, bool withPoints);  // coded texts
const char16_t* CharCliTitleGetBarTemplate(u32 title);
const char16_t* CharCliTitleGetTipTemplate(u32 title);
const char16_t* CharCliTitleFormatPoints(u32 flags, u32 points);
void CharCliSetDisplayedTitle(u32 title);
void CharCliClearDisplayedTitle();

// ---- Scores ----
u32 CharCliScoreEnum(u32* index);      // indexes of the character's scores above 0; 0 at the end
u32 CharCliScoreEnumTeam(u32* index);  // teams with a history; 0 at the end
void CharCliScoreGetSeries(u32 team, u32 type, TArray<u32>* values);  // appends 0 to 255 for each slice of time
