#include "Windows/Skill/GmSkRequirements.h"

#include "Game/Char/CharCli.h"
#include "Game/Item/ItemCli.h"
#include "Game/Item/ItemInventory.h"
#include "Game/Mission/MsCli.h"
#include "View/AvApi.h"
#include "Windows/Item/GmItemHelpers.h"
#include "Windows/Skill/GmSkHelpers.h"

namespace {

struct ComboNeed {
    u32 bit;  // of SkillRow::comboRequirement
    u32 link;
    u32 comboState;  // of the target that meets it, or else
    u32 statusBit;
};
constexpr ComboNeed s_comboNeeds[] = {
    {0x02, SKILL_LINK_OPENER, 1, 0},      {0x04, SKILL_LINK_FOLLOWER, 2, 0}, {0x01, SKILL_LINK_FINISHER, 3, 0},
    {0x08, SKILL_LINK_BLESSING, 0, 0x80}, {0x10, SKILL_LINK_CALL, 0, 0x800},
};

struct WeaponBits {
    u32 key;
    u32 bits;  // of SkillRow::attackCompat
};
constexpr WeaponBits s_weaponMarks[] = {
    {SKILL_WEAPON_MELEE, 0xB9},  {SKILL_WEAPON_RANGED, 0x46},  {SKILL_WEAPON_AXE, 0x01},
    {SKILL_WEAPON_BOW, 0x02},    {SKILL_WEAPON_DAGGERS, 0x08}, {SKILL_WEAPON_HAMMER, 0x10},
    {SKILL_WEAPON_SCYTHE, 0x20}, {SKILL_WEAPON_SPEAR, 0x40},   {SKILL_WEAPON_SWORD, 0x80},
};
constexpr WeaponBits s_itemTypes[] = {{2, 0x01},  {5, 0x02},  {22, 0x04}, {26, 0x04}, {32, 0x08},
                                      {15, 0x10}, {35, 0x20}, {36, 0x40}, {27, 0x80}};

u32 GetProvidedLink(const SkillRow& row) {
    for (const ComboNeed& need : s_comboNeeds)
        if (need.comboState && need.comboState == row.comboState) return need.link;
    switch (row.type) {
        case SKILL_TYPE_CALL:
            return SKILL_LINK_CALL;
        case SKILL_TYPE_BLESSING:
            return SKILL_LINK_BLESSING;
        case SKILL_TYPE_WEAPON_CHARM:
            return SKILL_LINK_WEAPON_CHARM;
    }
    return SKILL_LINK_NONE;
}

bool IsMetByTarget(const ComboNeed& need) {
    const u32 target = AvGetTarget();
    if (!AvValidate(target) || !AvFindChar(target)) return false;
    const u32 allegiance = AvGetAllegiance(target);
    if (allegiance != CHAR_ALLEGIANCE_NEUTRAL && allegiance != CHAR_ALLEGIANCE_ENEMY) return false;
    return need.comboState ? AvGetComboState(target) == need.comboState : AvGetCharFlags(target) & need.statusBit;
}

u32 GetHeldWeaponBit(u32 agentId) {
    const u32 inventoryId = GmItemGetAgentInventory(agentId);
    u32 isActive = 0;
    const u32 itemId = inventoryId ? ItemCliGetEquippedItem(inventoryId, ITEM_EQUIP_PRIMARY_HAND, &isActive) : 0;
    if (!itemId || !isActive) return 0;
    for (const WeaponBits& type : s_itemTypes)
        if (type.key == ItemCliGetData(itemId)->type) return type.bits;
    return 0;
}

}  // namespace

u32 GmSkGetRequiredWeapon(u32 attackCompat) {
    for (const WeaponBits& mark : s_weaponMarks)
        if ((attackCompat & mark.bits) == mark.bits) return mark.key;
    return SKILL_STIPULATIONS_WEAPON_TYPES;
}

GmSkRequirements GmSkGetRequirements(u32 skillId, u32 agentId, bool failedOnly) {
    if (!skillId) return {};
    const SkillRow& row = ConstSkillGetData(skillId);
    GmSkRequirements result{.providedComboLink = GetProvidedLink(row)};
    if (!agentId) return result;

    bool comboFails = false;
    for (const ComboNeed& need : s_comboNeeds) {
        if (!(row.comboRequirement & need.bit) || agentId != CharCliAgentGetControlled()) continue;
        if (result.requiredComboLink == SKILL_LINK_NONE) result.requiredComboLink = need.link;
        comboFails |= !IsMetByTarget(need);
    }
    if (!failedOnly) return result;

    const u32 weapon = GmSkGetRequiredWeapon(row.attackCompat);
    const bool weaponFails = weapon != SKILL_STIPULATIONS_WEAPON_TYPES && !MissionCliIsObserver() &&
                             !(row.attackCompat & GetHeldWeaponBit(agentId));
    if (!comboFails) result.requiredComboLink = SKILL_LINK_NONE;
    if (weaponFails) result.requiredWeaponType = weapon;
    result.hasFailed = comboFails || weaponFails;
    return result;
}
