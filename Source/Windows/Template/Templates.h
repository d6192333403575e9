#pragma once
#include "Frame/FrApi.h"
#include "Game/Account/AcctTemplate.h"

// The dialogs of templates, and the small menu that opens them. Each dialog takes the record of its UI message.

struct UiMsgTemplateLoad {
    u32 type;
    u32 agentId;
};
struct UiMsgTemplateSave {
    u32 type;
    u32 agentId;  // 0: the data of the type is saved, not his
    union {
        AccountTemplateDataEquip equip = {};
        AccountTemplateDataSkill skills;
    };
};

u32 TemplatesLoadProc(const FrameHdr* hdr, const void* msg, void* out);
u32 TemplatesSaveProc(const FrameHdr* hdr, const void* msg, void* out);
u32 TemplatesManageProc(const FrameHdr* hdr, const void* msg, void* out);  // u32*: the type to begin with, or none
u32 TemplatesCodeProc(const FrameHdr* hdr, const void* msg, void* out);    // UiMsgTemplateCode

enum ETemplatesChild : i32 {  // each has those that it needs
    TEMPLATES_CHILD_CLOSE,
    TEMPLATES_CHILD_MAIN,    // loads, saves or deletes
    TEMPLATES_CHILD_SECOND,  // renames, or saves a code
    TEMPLATES_CHILD_OPEN,
    TEMPLATES_CHILD_BACK,
    TEMPLATES_CHILD_RELOAD,
    TEMPLATES_CHILD_CHAT,
    TEMPLATES_CHILD_LIST,
    TEMPLATES_CHILD_SUMMARY,
    TEMPLATES_CHILD_NAME,
    TEMPLATES_CHILD_NAME_LABEL,
    TEMPLATES_CHILD_CODE,
    TEMPLATES_CHILD_CODE_LABEL,
    TEMPLATES_CHILD_POPUP,  // asks for a new name, or says that the hero has left
};

u32 TemplatesStorageMenuProc(const FrameHdr* hdr, const void* msg, void* out);

enum ETemplatesMenuMsg : u32 {
    TEMPLATES_MENU_MSG_SET_AGENT = FRAME_MSG_EX,  // values
    TEMPLATES_MENU_MSG_SET_TYPE,
};
