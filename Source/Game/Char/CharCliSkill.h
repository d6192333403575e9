#pragma once
#include <span>

#include "Game/Char/CharConst.h"
#include "Text/ConstSkill.h"

// Professions, attributes, skills and their effects, of the player's character and of the heroes. Agents without such
// a state have unknown professions and empty bars.

// ---- Professions ----
u32 CharCliAgentGetPrimaryProfession(u32 agentId);  // CHAR_PROFESSIONS: unknown
u32 CharCliAgentGetSecondaryProfession(u32 agentId);
u32 CharCliAgentGetProfessionBits(u32 agentId);  // bit n: profession n may be chosen as the secondary one
void CharCliSetSecondaryProfession(u32 agentId, u32 profession);

// ---- Attributes ----
struct CharAttrib {
    u32 attrib = 0;
    u32 base = 0;        // points put in
    i32 effective = 0;   // level
    u32 lowerGives = 0;  // points for lowering it by one
    u32 raiseCosts = 0;  // or CHAR_ATTRIB_NO_RAISE
};
const CharAttrib* CharCliAttribEnum(u32 agentId, u32* index);  // the active ones; null at the end
const CharAttrib* CharCliAttribGet(u32 agentId, u32 attrib);   // any
bool CharCliHasAttribs(u32 agentId);  // only those have a total
u32 CharCliAttribGetPointsFree(u32 agentId);
u32 CharCliAttribGetPointsTotal(u32 agentId);
bool CharCliAttribIsWaiting(u32 agentId, u32 attrib);  // for what the next step costs: only the server knows
// Change the client's copy at once, and back when the server refuses. Nothing while it is waiting.
void CharCliAttribIncrease(u32 agentId, u32 attrib);
void CharCliAttribDecrease(u32 agentId, u32 attrib);
void CharCliAttribApply(u32 agentId, std::span<const u32> attribs, std::span<const u32> values);

// ---- Skill bars ----
struct CharSkillInfo {  // a skill that somebody asked to be used
    u32 skill;
    u32 copy;
};
void CharCliSkillBarGetSkill(u32 agentId, u32 hotKey, u32* skill, u32* copy);  // 0: the slot is empty
void CharCliSkillBarSetSkill(u32 agentId, u32 hotKey, u32 skill, u32 copy);    // only outside game maps
void CharCliSkillBarSwap(u32 agentId, u32 from, u32 to);
void CharCliSkillBarLoad(u32 agentId, std::span<const u32> skills);  // all 8
u32 CharCliSkillBarGetAdrenaline(u32 agentId, u32 hotKey);
bool CharCliSkillBarIsDisabled(u32 agentId, u32 hotKey);               // a hero doesn't use it by itself
const CharSkillInfo* CharCliSkillBarGetInfo(u32 agentId, u32 hotKey);  // while its use is pending, else null
bool CharCliSkillBarIsActive(u32 agentId, u32 hotKey);
u32 CharCliSkillBarGetRechargeMs(u32 agentId, u32 hotKey);  // 0 ready, 0x7FFFFFFF never

enum ECharUseSkill : u32 {  // or the type of a map where skills don't work
    CHAR_USE_SKILL_SENT = 0,
    CHAR_USE_SKILL_CANNOT_ACT = 2,
    CHAR_USE_SKILL_CHAPTER = 3,
};
u32 CharCliUseSkill(u32 agentId, u32 hotKey, u32 targetAgent, u32 callout);

bool CharCliSkillCanTarget(u32 targetType, u32 agentId);  // ESkillTarget

// ---- Learned skills ----
u32 CharCliIsSkillLearned(u32 skill);  // copies, 0 none
bool CharCliSkillEnumOwned(u32* index, u32* skill, u32* count);
void CharCliSendSkillCapture(u32 skill);
void CharCliSendSkillCaptureCancel();
void CharCliSendSkillPlace(i32 slot);  // -1: nowhere

// ---- Effects ----
struct CharEffect {
    u32 skill;
    u32 levelKey;
    u32 effectId;
    u32 sourceAgent;
    f32 seconds;  // 0 without end
    u32 startMs;  // TimeGetMs
};
struct CharUpkeep {
    u32 skill;
    u32 word;
    u32 buffId;
    u32 targetAgent;
};
const CharEffect* CharCliEnumEffects(u32 agentId, u32* index);
const CharUpkeep* CharCliEnumUpkeeps(u32 agentId, u32* index);
void CharCliDropUpkeep(u32 buffId);
