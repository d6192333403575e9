#pragma once
#include <string>

#include "Game/Account/AcctCliTemplate.h"
#include "Ui/Core/UiCtl.h"
#include "Windows/Template/Templates.h"

// What the dialogs of templates are made of. Texts that functions answer are coded, temporary ones.

constexpr u32 TEMPLATES_FIRST_COSTUME_SLOT = 7;  // costumes are no part of a template

// ---- A template of either type ----
struct TemplateData {
    u32 type = ACCOUNT_TEMPLATE_TYPES;
    AccountTemplateDataSkill skills{};
    AccountTemplateDataEquip equip{};

    bool IsSkills() const { return type == ACCOUNT_TEMPLATE_TYPE_SKILL; }
    u32 Load(u32 templateId);              // these two answer an EAccountTemplateResult
    u32 Save(const char16_t* path) const;  // over one of that name
    bool Decode(const char16_t* code);     // one of its type; empty after a failure
    const char16_t* Encode() const;        // a plain text
};

enum ETemplatesError : u32 {
    TEMPLATES_ERROR_NOT_HERE = 0x01,
    TEMPLATES_ERROR_SECONDARY = 0x02,    // may not be chosen
    TEMPLATES_ERROR_CHAPTER_PVM = 0x04,  // of the second profession: closed to such characters
    TEMPLATES_ERROR_CHAPTER_PVP = 0x08,
    TEMPLATES_ERROR_PRIMARY = 0x10,
};
struct TemplatesCheck {
    bool canApply = false;
    u32 errors = 0;
    u32 primary = 0;  // professions that it needs; of equipment CHAR_PROFESSIONS for any
    u32 secondary = 0;
};
TemplatesCheck TemplatesCanApply(u32 targetAgentId, const TemplateData& data);
bool TemplatesCanApplyNow(u32 targetAgentId, const TemplateData& data);  // skills wait while the party is busy
void TemplatesApply(u32 targetAgentId, const TemplateData& data);        // after the check
const char16_t* TemplatesErrorText(u32 targetAgentId, const TemplatesCheck& check);  // or null
const char16_t* TemplatesTypeName(u32 type);
const char16_t* TemplatesLiteral(const char16_t* plainText);
AccountTemplateDataSkill TemplatesSkillDataFromAgent(u32 agentId);

// What an agent has now. His equipment has to be asked for, and comes with UI_MSG_ITEM_PVP_INFO.
struct TemplateSource {
    TemplateData data;
    u32 agentId = 0;
    std::u16string agentName;  // coded
    bool isReady = false;

    void Begin(u32 type, u32 sourceAgentId);
    bool OnPvpInfo(u32 inventoryId);   // true: it has become ready
    const char16_t* GetTitle() const;  // null without an agent
};

// ---- What a template holds, with warnings where it doesn't fit an agent ----
u32 TemplatesSummaryProc(const FrameHdr* hdr, const void* msg, void* out);

constexpr u32 TEMPLATES_SUMMARY_STYLE_CODE_BUTTON = 0x1000;
constexpr u32 TEMPLATES_SUMMARY_STYLE_COMPACT = 0x2000;  // in a tooltip

struct TemplatesSummary {
    u32 templateId = 0;  // of the store; 0: the data, if there is any
    u32 agentId = 0;
    const TemplateData* data = nullptr;
    const char16_t* title = nullptr;  // in place of the template's name
};
void TemplatesSummaryShow(FrameId summaryId, const TemplatesSummary& summary);
void TemplatesTipSet(FrameId frameId, u32 templateId, u32 agentId);

// ---- The folders and templates of one folder. The create parameter points to a UiMsgTemplateLoad ----
u32 TemplatesListProc(const FrameHdr* hdr, const void* msg, void* out);

struct TemplatesSelection {
    u32 id = 0;  // of templates 0 is none, of folders the one above
    bool isTemplate = true;
    u32 GetTemplate() const { return isTemplate ? id : 0; }
};
enum ETemplatesListMsg : u32 {
    TEMPLATES_LIST_MSG_GET_PATH = FRAME_MSG_EX,  // out std::u16string, with a '\' at both ends
    TEMPLATES_LIST_MSG_GET_SELECTION,            // out TemplatesSelection
    TEMPLATES_LIST_MSG_OPEN_FOLDER,              // the selected one
    TEMPLATES_LIST_MSG_RELOAD,
    TEMPLATES_LIST_MSG_SELECT,     // TemplatesSelection
    TEMPLATES_LIST_MSG_SET_AGENT,  // value: what doesn't fit him is grey
};
enum ETemplatesListNotify : u32 {
    TEMPLATES_LIST_NOTIFY_DESELECT = FRAME_NOTIFY_EX,
    TEMPLATES_LIST_NOTIFY_ACTIVATE,  // a double click on a template
    TEMPLATES_LIST_NOTIFY_SELECT,
};

// ---- What the dialogs have in common ----
class CTemplatesDialog : public CUiCtl {
protected:
    static constexpr u32 TEXT_LOAD = 50491, TEXT_SAVE = 50492, TEXT_NAME = 50801;

    void CreateButton(i32 code, u32 text) const;
    void CreateField(i32 editCode, i32 labelCode, u32 labelText, u32 editStyles) const;
    std::u16string GetText(i32 editCode) const;
    void ArrangeButtons(CUiRoom& room, std::initializer_list<i32> buttons) const;  // from the right
};
