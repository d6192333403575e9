#pragma once
#include "Base/Array.h"
#include "Text/ConstSkill.h"

// What every window that shows skills says and asks about them. Coded texts are temporary ones (Text/TextApi.h).

enum EGmSkillType : u32 {  // those that the interface tells apart, beside ESkillType
    SKILL_TYPE_STANCE = 3,
    SKILL_TYPE_CALL = 4,
    SKILL_TYPE_SPELL = 5,
    SKILL_TYPE_BLESSING = 6,
    SKILL_TYPE_CONDITION = 8,
    SKILL_TYPE_WEAPON_CHARM = 25,
    SKILL_TYPE_DISGUISE = 29,
    SKILL_TYPES = 30,
};

constexpr u32 SKILLFLAG_FLASH = 0x800000;     // of a blessing
constexpr u32 SKILLFLAG_SPECIAL = 0x2000000;  // its name has a colour of its own
constexpr u32 SKILLFLAGS_NOT_FOR_TEAMS = SKILLFLAG_NOT_FOR_TEAMS | SKILLFLAG_SPECIAL;

// ---- Texts ----
// With the lines of its type and its attribute; numbers that differ between the two levels show as a range.
const char16_t* GmSkGetDescription(u32 skillId, u32 levelLow, u32 levelHigh, bool isConcise);
u32 GmSkGetDefaultTopLevel(u32 skillId);                 // where the range of an untrained skill ends
const char16_t* GmSkGetDescriptionDefault(u32 skillId);  // these two as concise as the player wants them
const char16_t* GmSkGetDescriptionAtLevel(u32 skillId, u32 level);
const char16_t* GmSkGetDescriptionFor(u32 skillId, u32 agentId);  // at its level; without one the default
void GmSkAppendScaledValue(TArray<char16_t>& buffer, u32 valueAt0, u32 valueAt15, u32 levelLow, u32 levelHigh);

u32 GmSkGetTypeText(u32 skillId, bool isPlain);  // string ids; plain: without "elite", "touch" and "half range"
u32 GmSkGetTypeTextByType(u32 type, u32 skillFlags, u32 skillId);
u32 GmSkGetAttackTypeText(u32 attackCompat, u32 comboState, u32 skillFlags, u32 skillId);
const char16_t* GmSkGetBaseTypeText(u32 skillId);
const char16_t* GmSkGetAttributeText(u32 skillId);
const char16_t* GmSkFormatQuarters(f32 value);          // "1½"
const char16_t* GmSkGetProfessionText(u32 profession);  // takes any value
const char16_t* GmSkTextInColor(const char16_t* openingTag /* plain: "<c=@Label>" */, const char16_t* codedText);

// ---- Rules ----
TArray<u32> GmSkGetUnlocked();                        // for the account, in ascending order
u32 GmSkGetFormForMap(u32 skillId);                   // its other form where teams compete, else itself
u32 GmSkGetAttributeLevel(u32 skillId, u32 agentId);  // at which the agent's numbers are shown
f32 GmSkGetActivationTime(u32 skillId);
u32 GmSkGetStrikes(u32 skillId);  // that fill it with adrenaline
bool GmSkIsAllowedInMap(u32 skillId);
u32 GmSkGetOriginal(u32 skillId);                 // of which it is the other form, else itself
bool GmSkIsInSealedDeck(u32 skillId);             // that the player has drawn
u32 GmSkUseHotkey(u32 agentId, u32 hotkeyIndex);  // on the best of the player's targets; ECharUseSkill
