/*
 * Checks whether a template of skills or equipment suits an agent, puts it on him, and reads one
 * back from an agent. TemplateData moves a template between memory, the store and its text code,
 * and its type decides which of the two payloads counts. TemplatesCanApply gathers error bits in a
 * TemplatesCheck, which TemplatesErrorText can turn into a text, and TemplatesApply asserts that
 * the same check passes before it changes anything. TemplateSource has skills ready as soon as
 * Begin returns, while equipment has to wait for OnPvpInfo. The last part creates and arranges
 * controls that the dialogs of templates share.
 */
#include "Base/Path.h"
#include "Frame/Controls/CtlText.h"
#include "Game/Char/CharCli.h"
#include "Game/Char/CharCliSkill.h"
#include "Game/Item/ItemCli.h"
#include "Game/Item/ItemCommand.h"
#include "Game/Mission/MsCli.h"
#include "Game/Party/PartyCli.h"
#include "Text/ConstItem.h"
#include "Text/ConstMission.h"
#include "Text/TextApi.h"
#include "Ui/Controls/UiCtlBtn.h"
#include "Ui/Controls/UiCtlEdit.h"
#include "Ui/Controls/UiCtlSkin.h"
#include "Windows/Item/GmItemHelpers.h"
#include "Windows/Skill/GmSkHelpers.h"
#include "Windows/Template/TemplatesInternal.h"

namespace {

enum ETemplateText : u32 {
    TEXT_SECONDARY_LOCKED = 47352,
    TEXT_CHAPTER_CLOSED = 47353,
    TEXT_CHAPTER_ONLY_PVP = 47354,
    TEXT_CHAPTER_ONLY_PVM = 47355,
    TEXT_OTHER_PRIMARY = 47356,
    TEXT_EQUIPMENT_TEMPLATE = 54245,
    TEXT_SKILL_TEMPLATE = 54246,
    TEXT_EQUIPMENT_OF = 58903,
    TEXT_BUILD_OF = 58904,
};
// Both bits together, 0x04 | 0x08 = 0x0C. TemplatesErrorText uses it as a mask, and also compares
// with it to see that both are set.
constexpr u32 ERRORS_OF_CHAPTER = TEMPLATES_ERROR_CHAPTER_PVM | TEMPLATES_ERROR_CHAPTER_PVP;

bool IsOwnCharacter(u32 agentId) {
    return agentId == CharCliAgentGetControlled();
}

// Answers error bits for a second profession. The chapter it belongs to is looked up in the two
// masks of open chapters, and the agent must also have the profession's own bit.
u32 CheckSecondary(u32 agentId, u32 profession) {
    const u32 chapter = 1u << ConstCharGetProfessionChapter(profession);
    u32 closed = 0;
    if (!(MissionCliGetPvpChapterMask() & chapter)) closed |= TEMPLATES_ERROR_CHAPTER_PVP;
    if (!(MissionCliGetPvmChapterMask() & chapter)) closed |= TEMPLATES_ERROR_CHAPTER_PVM;
    // A closed chapter counts only if it is closed to this kind of character, but then both bits
    // are passed on, so that the text can tell "closed" from "closed to your kind". For a PvM
    // character, closed = 0x08 gives 0, 0x04 stays 0x04 and 0x0C stays 0x0C.
    u32 errors =
        closed & (CharCliIsPvpCharacter() ? TEMPLATES_ERROR_CHAPTER_PVP : TEMPLATES_ERROR_CHAPTER_PVM) ? closed : 0;
    if (!(CharCliAgentGetProfessionBits(agentId) >> profession & 1)) errors |= TEMPLATES_ERROR_SECONDARY;
    return errors;
}

TemplatesCheck CheckSkills(u32 agentId, const AccountTemplateDataSkill& data) {
    TemplatesCheck check{.primary = data.profPrimary, .secondary = data.profSecondary};
    if (CharCliAgentGetPrimaryProfession(agentId) != data.profPrimary) check.errors |= TEMPLATES_ERROR_PRIMARY;
    // For other agents the second profession isn't checked, so a template can fail for them here
    // by its primary profession alone.
    if (AccountCliTemplateUsesSecondary(data) && IsOwnCharacter(agentId))
        check.errors |= CheckSecondary(agentId, data.profSecondary);
    return check;
}

// Armor is what ties equipment to a profession, so entries in other slots are passed over.
// CHAR_PROFESSIONS stands for "any" and remains in check.primary if no piece of armor asks for
// more.
TemplatesCheck CheckEquipment(u32 agentId, const AccountTemplateDataEquip& data) {
    TemplatesCheck check{.primary = CHAR_PROFESSIONS};
    const auto needs = [&](u32 profession) {
        if (profession == CHAR_PROFESSIONS) return;
        check.primary = profession;
        if (profession != CharCliAgentGetPrimaryProfession(agentId)) check.errors |= TEMPLATES_ERROR_PRIMARY;
    };
    for (const auto& entry : std::span(data.entries, data.count)) {
        if (!GmItemEquipMaskHasArmor(1u << entry.equipSlot)) continue;
        if (entry.pvpItemIndex) {
            needs(ConstItemPvpGetItem(entry.pvpItemIndex).profession);
            continue;
        }
        // Without a PvP item index the unlocks are what can name a profession. They are walked
        // from the last to the first.
        for (u32 i = entry.unlockCount; i--;)
            needs(ConstItemPvpGetUnlock(entry.unlockIds[i]).profession);
    }
    return check;
}

// Takes the data by value because the skills are altered below before they are loaded. The second
// profession is set first, ahead of the attributes and skills that may belong to it.
void TemplatesSkillsApply(u32 agentId, AccountTemplateDataSkill data) {
    if (AccountCliTemplateUsesSecondary(data)) CharCliSetSecondaryProfession(agentId, data.profSecondary);
    CharCliAttribApply(agentId, {data.attrib, data.attribCount}, {data.attribValue, data.attribCount});
    // SKILLS is the end of the range, not a skill, so such places are loaded as 0.
    std::ranges::replace(data.skill, SKILLS, 0u);
    CharCliSkillBarLoad(agentId, data.skill);
}

// What the character has earned stays on; only PvP items are made anew.
void TemplatesEquipmentApply(u32 agentId, const AccountTemplateDataEquip& data) {
    const u32 inventoryId = GmItemGetAgentInventory(agentId);
    for (const auto& entry : std::span(data.entries, data.count)) {
        u32 isActive;
        const u32 itemId = ItemCliGetEquippedItem(inventoryId, entry.equipSlot, &isActive);
        if (itemId && !(ItemCliGetData(itemId)->flags & ITEM_FLAG_PVP)) continue;
        u32 index = entry.pvpItemIndex;
        // The entry names no PvP item, so the own character's worn one is made again with the
        // unlocks and dye of the template. If the slot is empty or the worn item has no index,
        // there is nothing to make. For other agents index 0 is passed on as it is.
        if (!index && IsOwnCharacter(agentId)) {
            index = itemId ? ItemCliGetPvpItemIndex(itemId) : 0;
            if (!index) continue;
        }
        ItemCliCreatePvpItem(inventoryId, index, {entry.unlockIds, entry.unlockCount}, entry.dye, entry.equipSlot,
                             ITEM_PVP_KEEP);
    }
}

}  // namespace

// ---- Data ----

u32 TemplateData::Load(u32 templateId) {
    u32 result;
    // Has to be set before the next line, where IsSkills() picks the loader and the payload to
    // fill.
    type = AccountCliTemplateGetType(templateId);
    IsSkills() ? AccountCliTemplateLoadSkills(templateId, &skills, &result)
               : AccountCliTemplateLoadEquip(templateId, &equip, &result);
    return result;
}

u32 TemplateData::Save(const char16_t* path) const {
    u32 result;
    IsSkills() ? AccountCliTemplateSaveSkills(ACCOUNT_TEMPLATE_STORE_LOCAL, path, skills, true, &result)
               : AccountCliTemplateSaveEquip(ACCOUNT_TEMPLATE_STORE_LOCAL, path, equip, true, &result);
    return result;
}

// The type must be set beforehand, since it chooses the decoder; the code isn't asked what type it
// is.
bool TemplateData::Decode(const char16_t* code) {
    u32 result;
    const bool isValid = IsSkills() ? AccountCliTemplateDecodeSkills(code, &skills, &result)
                                    : AccountCliTemplateDecodeEquip(code, &equip, &result);
    // Clears both payloads and keeps the type, so a half-decoded template can't be used and
    // another code can be tried at once.
    if (!isValid) *this = {type};
    return isValid;
}

const char16_t* TemplateData::Encode() const {
    return IsSkills() ? AccountCliTemplateEncodeSkills(skills) : AccountCliTemplateEncodeEquip(equip);
}

AccountTemplateDataSkill TemplatesSkillDataFromAgent(u32 agentId) {
    AccountTemplateDataSkill data{};
    // Leaves values below CHAR_PROFESSIONS alone and turns CHAR_PROFESSIONS itself into 0.
    data.profPrimary = CharCliAgentGetPrimaryProfession(agentId) % CHAR_PROFESSIONS;  // unknown is none
    data.profSecondary = CharCliAgentGetSecondaryProfession(agentId) % CHAR_PROFESSIONS;
    u32 index = 0;
    while (const CharAttrib* entry = CharCliAttribEnum(agentId, &index)) {
        // Attributes without base points are left out. Once TEMPLATE_ATTRIBS are stored, the rest
        // are still enumerated but dropped, which keeps the index within the arrays.
        if (!entry->base || data.attribCount == TEMPLATE_ATTRIBS) continue;
        data.attrib[data.attribCount] = entry->attrib;
        data.attribValue[data.attribCount++] = entry->base;
    }
    for (u32 hotKey = 0, skillId, copy; hotKey < TEMPLATE_SKILLS; ++hotKey) {
        CharCliSkillBarGetSkill(agentId, hotKey, &skillId, &copy);
        data.skill[hotKey] = GmSkGetOriginal(skillId);
    }
    // Comes last because it is given the finished data, with attributes and skills filled in.
    AccountCliTemplateDropUnusedSecondary(&data);
    return data;
}

void TemplateSource::Begin(u32 type, u32 sourceAgentId) {
    ASSERT(type < ACCOUNT_TEMPLATE_TYPES);
    data.type = type;
    agentId = sourceAgentId;
    // Ready at once without an agent, where data is left for the caller to fill, and for skills,
    // which are read below. Equipment of an agent stays unready until OnPvpInfo accepts an answer.
    isReady = !agentId || data.IsSkills();
    if (!agentId) return;
    const char16_t* name = CharCliAgentGetName(agentId);
    agentName = name ? name : TextEncodeId(TEXT_UNKNOWN);
    if (data.IsSkills())
        data.skills = TemplatesSkillDataFromAgent(agentId);
    else if (const u32 inventoryId = GmItemGetAgentInventory(agentId))
        ItemCliRequestPvpInfo(inventoryId);
}

bool TemplateSource::OnPvpInfo(u32 inventoryId) {
    // Answers about other inventories are ignored. A second answer is refused as well, because the
    // loop below appends to data.equip and would enter the same items twice.
    if (isReady || !agentId || inventoryId != GmItemGetAgentInventory(agentId)) return false;
    ItemPvpInfo info;
    const u32 count = ItemCliGetPvpInfo(inventoryId, &info);
    for (const auto& entry : std::span(info.entries, count))
        if (entry.equipSlot < TEMPLATES_FIRST_COSTUME_SLOT) data.equip.entries[data.equip.count++] = entry;
    return isReady = true;
}

const char16_t* TemplateSource::GetTitle() const {
    if (agentName.empty()) return nullptr;
    return TextEncodeIdArgs(data.IsSkills() ? TEXT_BUILD_OF : TEXT_EQUIPMENT_OF, {{TEXT_CODED1, agentName.c_str()}});
}

// ---- Putting one on ----

TemplatesCheck TemplatesCanApply(u32 targetAgentId, const TemplateData& data) {
    // Leaves before the agent is looked up, as there may be none. canApply stays false by default.
    if (MissionCliIsObserver() || !targetAgentId) return {.errors = TEMPLATES_ERROR_NOT_HERE};
    // Neither allowed nor an error: canApply is false with no bits set, so TemplatesErrorText
    // answers null and no reason is shown.
    if (!data.IsSkills() && IsOwnCharacter(targetAgentId) && !CharCliIsPvpCharacter()) return {};
    TemplatesCheck check =
        data.IsSkills() ? CheckSkills(targetAgentId, data.skills) : CheckEquipment(targetAgentId, data.equip);
    // Added to what the checks found rather than replacing it, so that outside an outpost the
    // misfits are still reported.
    if (MissionCliGetMap() != MISSION_MAP_OUTPOST) check.errors |= TEMPLATES_ERROR_NOT_HERE;
    check.canApply = !check.errors;
    return check;
}

// Kept apart from TemplatesCanApply because a busy party is no misfit: the entries of the list use
// the plain check and don't turn grey for it.
bool TemplatesCanApplyNow(u32 targetAgentId, const TemplateData& data) {
    return TemplatesCanApply(targetAgentId, data).canApply && !(data.IsSkills() && PartyCliIsBusy());
}

void TemplatesApply(u32 targetAgentId, const TemplateData& data) {
    ASSERT(TemplatesCanApply(targetAgentId, data).canApply);
    if (data.IsSkills())
        TemplatesSkillsApply(targetAgentId, data.skills);
    else
        TemplatesEquipmentApply(targetAgentId, data.equip);
}

// ---- Texts ----

const char16_t* TemplatesErrorText(u32 targetAgentId, const TemplatesCheck& check) {
    // A wrong primary profession goes before the other errors, and its text is the one returned
    // even if the second profession fails too.
    if (check.errors & TEMPLATES_ERROR_PRIMARY) {
        const char16_t* name = CharCliAgentGetName(targetAgentId);
        return TextEncodeIdArgs(TEXT_OTHER_PRIMARY,
                                {{TEXT_CODED1, GmSkGetProfessionText(check.primary)},
                                 {TEXT_CODED2, GmSkGetProfessionText(CharCliAgentGetPrimaryProfession(targetAgentId))},
                                 {TEXT_CODED3, name ? name : TextEncodeId(TEXT_UNKNOWN)}});
    }
    const u32 closed = check.errors & ERRORS_OF_CHAPTER;
    if (!closed && !(check.errors & TEMPLATES_ERROR_SECONDARY)) return nullptr;
    // The bits say to whom the chapter is closed, the texts to whom it is open, hence the
    // crossing: 0x04 (closed to PvM) gives TEXT_CHAPTER_ONLY_PVP, 0x08 the other, 0x0C
    // TEXT_CHAPTER_CLOSED. A closed chapter outranks a locked profession.
    const u32 text = !closed                                 ? TEXT_SECONDARY_LOCKED
                     : closed == ERRORS_OF_CHAPTER           ? TEXT_CHAPTER_CLOSED
                     : closed == TEMPLATES_ERROR_CHAPTER_PVM ? TEXT_CHAPTER_ONLY_PVP
                                                             : TEXT_CHAPTER_ONLY_PVM;
    const u32 chapterName = ConstChapterGetName(ConstCharGetProfessionChapter(check.secondary));
    return TextEncodeIdArgs(
        text, {{TEXT_CODED1, GmSkGetProfessionText(check.secondary)}, {TEXT_CODED2, TextEncodeId(chapterName)}});
}

const char16_t* TemplatesTypeName(u32 type) {
    ASSERT(type < ACCOUNT_TEMPLATE_TYPES);
    return TextEncodeId(type == ACCOUNT_TEMPLATE_TYPE_SKILL ? TEXT_SKILL_TEMPLATE : TEXT_EQUIPMENT_TEMPLATE);
}

// Wraps plain text as the argument of a coded one, for places that expect coded text.
const char16_t* TemplatesLiteral(const char16_t* plainText) {
    return TextEncodeIdArgs(TEXT_LITERAL, {{TEXT_STR1, plainText}});
}

// ---- Dialogs ----

void CTemplatesDialog::CreateButton(i32 code, u32 text) const {
    FrameCreate(m_frameId, UI_STYLE_IN_LAYOUT | CTL_BTN_STYLE_NO_BOX, code, UiCtlBtnProc, TextEncodeId(text));
}

void CTemplatesDialog::CreateField(i32 editCode, i32 labelCode, u32 labelText, u32 editStyles) const {
    // The limit is the size of the buffer that GetText reads into, so change both together.
    CtlEditSetMaxChars(FrameCreate(m_frameId, UI_STYLE_IN_LAYOUT | editStyles, editCode, UiCtlEditProc), PATH_CHARS);
    CtlTextSetColor(FrameCreate(m_frameId, UI_STYLE_IN_LAYOUT | CTLTEXT_STYLE_SINGLE_LINE, labelCode, CtlTextProc,
                                TextEncodeId(labelText)),
                    &UI_COLOR_SELECTED);
}

void CTemplatesDialog::ArrangeButtons(CUiRoom& room, std::initializer_list<i32> buttons) const {
    // The first button listed ends up rightmost, and each further one goes to its left.
    for (const i32 button : buttons)
        room.BottomRight(button, {.minWidth = 100});
    room.EndRow(FRAME_MARGIN_BOTTOM);
}

std::u16string CTemplatesDialog::GetText(i32 editCode) const {
    char16_t text[PATH_CHARS];
    CtlEditGetText(Child(editCode), PATH_CHARS, text);
    return text;
}
