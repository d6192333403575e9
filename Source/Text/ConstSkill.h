#pragma once
#include <span>

#include "Base/Types.h"
#include "Text/TextId.h"

// Skills, and the attributes that make them stronger.

constexpr u32 SKILLS = 3434;      // also: none, where a skill is named
constexpr u32 CHAR_ATTRIBS = 51;  // also: none

// ---- Attributes ----
struct AttribRow {
    u32 profession;
    bool isPrimary;  // only for those who have the profession as their first one
    u32 name;        // string ids
    u32 description;
};
const AttribRow& ConstAttribGetData(u32 attrib);
u32 ConstAttribGetName(u32 attrib);
u32 ConstAttribGetDescription(u32 attrib);
u32 ConstAttribEnumByProfession(u32 profession, u32* cursor);  // CHAR_ATTRIBS at the end

// ---- Skills ----
enum ESkillType : u32 { SKILL_TYPE_ATTACK = 14, SKILL_TYPE_GLOBAL = 22 };

enum ESkillFlags : u32 {
    SKILLFLAG_TOUCH = 0x2,
    SKILLFLAG_ELITE = 0x4,  // one on a bar
    SKILLFLAG_HALF_RANGE = 0x8,
    SKILLFLAG_SEVERAL = 0x10,           // may be on a bar more than once
    SKILLFLAG_NOT_FOR_TEAMS = 0x80000,  // refused on maps of MISSION_TEAMS; 0x2000000, too
    SKILLFLAG_VARIANT = 0x400000,       // the row is the other form of `linked`
};

enum ESkillTarget : u32 {
    SKILL_TARGET_NONE = 0,
    SKILL_TARGET_FOE = 1,
    SKILL_TARGET_FRIEND = 2,  // or oneself
    SKILL_TARGET_OTHER_FRIEND = 3,
    SKILL_TARGET_DEAD_FRIEND = 4,
    SKILL_TARGET_ANY = 5,  // that lives
};

struct SkillValues {  // by the level of the attribute
    u32 valueAt0 = 0;
    u32 valueAt15 = 0;
};

constexpr u32 SKILL_RECHARGE_NEVER = 0x7FFFFFFF;

struct SkillRow {
    u32 type = 0;  // 0 to 29
    u32 flags = 0;
    u32 comboRequirement = 0;  // low 5 bits
    u32 attackCompat = 0;      // weapons that it needs, 0x01 to 0x80
    u8 chapter = 0;            // 0: of every campaign
    u8 profession = 0;
    u8 attribute = CHAR_ATTRIBS;
    u8 title = 48;                 // 48 none
    u32 sealedDeckSkill = SKILLS;  // its other form for PvP, or what it is the other form of
    u8 comboState = 0;             // that it leaves, 0 to 3
    u8 targetType = 0;             // ESkillTarget
    u8 stat9Value = 0;             // secondary cost
    u8 energyIndex = 0;            // for ConstSkillGetEnergyCost
    u8 stat4Value = 0;             // health that it costs
    u16 adrenalineCost = 0;
    f32 activationTime = 0;  // seconds
    u32 special = 0;         // 0x20000: holding it up costs energy
    SkillValues values[3] = {};
    u32 recharge = 0;  // seconds, or SKILL_RECHARGE_NEVER
    u32 streakClass = 0;
    u32 sequences[2] = {};  // keys of its animation
    u32 ghostEffect = 0;
    u32 preloadModels[4] = {};  // file ids
    u32 preloadEffect = 2077;   // 2077 none
    u32 icon = 0;               // file ids
    u32 iconHd = 0;
    u32 iconAlternate = 0;
    u32 name = TEXT_NONE;  // string ids
    u32 conciseDescription = TEXT_NONE;
    u32 fullDescription = TEXT_NONE;
    bool isPlayable = false;  // players can learn it
};
const SkillRow& ConstSkillGetData(u32 skill);

u32 ConstSkillGetEnergyCost(u32 energyIndex);
u32 ConstSkillScaleValue(u32 level, u32 valueAt0, u32 valueAt15);
// Bit n: the skill of slot n must leave the bar when the given one goes onto slot hotKey.
u32 ConstSkillGetBarConflicts(u32 skill, u32 hotKey, std::span<const u32, 8> slotSkills);
