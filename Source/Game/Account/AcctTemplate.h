#pragma once
#include "Game/Item/ItemInventory.h"

// Templates: a character's professions, attributes and skills, or the equipment of a PvP character, which players keep
// in files and hand on as a short code in the chat. A code is Base64 text; the letters in it never end a code in a chat
// line.

enum EAccountTemplateType : u32 {
    ACCOUNT_TEMPLATE_TYPE_SKILL = 0,
    ACCOUNT_TEMPLATE_TYPE_EQUIP = 1,
    ACCOUNT_TEMPLATE_TYPES = 2,  // also: none
};
enum EAccountTemplateResult : u32 {
    ACCOUNT_TEMPLATE_BAD_CODE = 0,
    ACCOUNT_TEMPLATE_BAD_NAME = 1,
    ACCOUNT_TEMPLATE_BAD_FILE = 2,  // can't be read, written or deleted, or is there already
    ACCOUNT_TEMPLATE_SUCCESS = 3,
};

constexpr u32 TEMPLATE_ATTRIBS = 12;
constexpr u32 TEMPLATE_SKILLS = 8;
struct AccountTemplateDataSkill {
    u32 profPrimary;
    u32 profSecondary;
    u32 attribCount;
    u32 attrib[TEMPLATE_ATTRIBS];
    u32 attribValue[TEMPLATE_ATTRIBS];
    u32 skill[TEMPLATE_SKILLS];  // 0 none; read is SKILLS, too
};
static_assert(sizeof(AccountTemplateDataSkill) == 35 * sizeof(u32));

using AccountTemplateDataEquip = ItemPvpInfo;  // as an inventory has it
static_assert(sizeof(AccountTemplateDataEquip) == 50 * sizeof(u32));

// The text is valid until the next call.
const char16_t* AccountCliTemplateEncodeSkills(const AccountTemplateDataSkill& data);
const char16_t* AccountCliTemplateEncodeEquip(const AccountTemplateDataEquip& data);
bool AccountCliTemplateDecodeSkills(const char16_t* code, AccountTemplateDataSkill* data, u32* error);
bool AccountCliTemplateDecodeEquip(const char16_t* code, AccountTemplateDataEquip* data, u32* error);
u32 AcctCliTemplateGetCodeType(const char16_t* code);  // ACCOUNT_TEMPLATE_TYPES when it is no code
bool AccountCliTemplateUsesSecondary(const AccountTemplateDataSkill& data);
void AccountCliTemplateDropUnusedSecondary(AccountTemplateDataSkill* data);
