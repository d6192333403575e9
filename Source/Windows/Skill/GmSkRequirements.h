#pragma once
#include "Base/Types.h"

// What a skill offers to those that follow it, and what it needs of its target and of its user's weapon.

enum ESkillComboLink : u32 {
    SKILL_LINK_FINISHER,  // the three attacks of a chain
    SKILL_LINK_OPENER,
    SKILL_LINK_FOLLOWER,
    SKILL_LINK_BLESSING,
    SKILL_LINK_CALL,
    SKILL_LINK_WEAPON_CHARM,  // is never needed
    SKILL_LINK_NONE,
};

enum ESkillWeapon : u32 {
    SKILL_WEAPON_AXE,
    SKILL_WEAPON_BOW,
    SKILL_WEAPON_DAGGERS,
    SKILL_WEAPON_HAMMER,
    SKILL_WEAPON_MELEE,
    SKILL_WEAPON_RANGED,
    SKILL_WEAPON_SCYTHE,
    SKILL_WEAPON_SPEAR,
    SKILL_WEAPON_SWORD,
    SKILL_STIPULATIONS_WEAPON_TYPES,  // also: none
};

struct GmSkRequirements {
    u32 providedComboLink = SKILL_LINK_NONE;
    u32 requiredComboLink = SKILL_LINK_NONE;
    u32 requiredWeaponType = SKILL_STIPULATIONS_WEAPON_TYPES;
    bool hasFailed = false;
    bool operator==(const GmSkRequirements&) const = default;
};

// With `failedOnly` it names those needs that aren't met now; without, no weapon and no failure. Either id may be 0.
GmSkRequirements GmSkGetRequirements(u32 skillId, u32 agentId, bool failedOnly);
u32 GmSkGetRequiredWeapon(u32 attackCompat);  // ESkillWeapon
