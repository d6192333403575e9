#pragma once
#include "Ui/Controls/UiCtlRow.h"
#include "Windows/Skill/GmCtlSkList.h"

// The parts of a skill list: its groups, their entries, and its menus.

// ---- Grouping ----
struct GmSkGrouping {
    u32 groupCode;
    u32 sortCode;           // groups are in its order, then in that of their titles
    const char16_t* title;  // coded, temporary
};
GmSkGrouping GmSkListGetGrouping(u32 sortMethod, u32 skillId, u32 agentId);

// ---- A group. The create parameter is a GmSkGrouping ----
u32 GmCtlSkListGroupProc(const FrameHdr* hdr, const void* msg, void* out);
bool GmCtlSkListGroupFollows(FrameId groupA, FrameId groupB);

enum EGmSkGroupMsg : u32 {
    GM_SK_GROUP_MSG_ADD = CTL_FRAME_LIST_ITEM_MSG_SELECTED + 1,  // GmSkListEntry
    GM_SK_GROUP_MSG_REMOVE,                                      // value: skill
    GM_SK_GROUP_MSG_IS_EMPTY,                                    // out u32
    GM_SK_GROUP_MSG_GET_TITLE,                                   // out TArray<char16_t>
    GM_SK_GROUP_MSG_GET_SELECTION,                               // out GmSkListEntry
    GM_SK_GROUP_MSG_COUNT_COPIES,                                // value: skill; out u32
    GM_SK_GROUP_MSG_COLLECT,                                     // out TArray<GmSkListEntry>, appended
    GM_SK_GROUP_MSG_GET_SORT_CODE,                               // out u32
    GM_SK_GROUP_MSG_SELECT,                                      // value: skill
    GM_SK_GROUP_MSG_SET_AGENT,                                   // values
    GM_SK_GROUP_MSG_SET_VIEW_MODE,
    GM_SK_GROUP_MSG_SET_EXPANDED,
};
enum EGmSkGroupNotify : u32 {
    GM_SK_GROUP_NOTIFY_DESELECT = CTL_FRAME_LIST_ITEM_NOTIFY_SELECT + 1,
    GM_SK_GROUP_NOTIFY_DRAG_SIZE,  // both as the list's
    GM_SK_GROUP_NOTIFY_MAY_DRAG,
    GM_SK_GROUP_NOTIFY_TOGGLE,
    GM_SK_GROUP_NOTIFY_TITLE,   // is decoded
    GM_SK_GROUP_NOTIFY_SELECT,  // param GmSkListEntry*
    GM_SK_GROUP_NOTIFY_ACTIVATE,
};

// ---- An entry, a CUiRow. The create parameter is a GmSkListEntry ----
u32 GmCtlSkListEntryProc(const FrameHdr* hdr, const void* msg, void* out);

enum EGmSkEntryMsg : u32 {
    GM_SK_ENTRY_MSG_GET_NAME = UI_ROW_MSG_EX,  // out TArray<char16_t>
    GM_SK_ENTRY_MSG_GET_ENTRY,                 // out GmSkListEntry
    GM_SK_ENTRY_MSG_SET_AGENT,                 // values
    GM_SK_ENTRY_MSG_SET_VIEW_MODE,
};
enum EGmSkEntryNotify : u32 {
    GM_SK_ENTRY_NOTIFY_DRAG_SIZE = UI_ROW_NOTIFY_EX,
    GM_SK_ENTRY_NOTIFY_MAY_DRAG,
    GM_SK_ENTRY_NOTIFY_NAME,  // is decoded
};

// Of entries and of the card.
const char16_t* GmSkEntryGetLabel(u32 flags);  // coded; one of GM_SK_ENTRY_LABELS is set
void GmSkEntryShowOn(FrameId imageId, const GmSkListEntry& entry);
// Asks the parent whether it may, and how large. The source may be gone afterwards.
void GmSkEntryBeginDrag(FrameId sourceId, GmSkListEntry entry, u32 agentId, u32 mayDragNotify, u32 sizeNotify);

// ---- A button with a menu. A message says what it chooses, and its value what is chosen now ----
u32 GmCtlSkListMenuProc(const FrameHdr* hdr, const void* msg, void* out);

enum EGmSkMenuMsg : u32 {
    GM_SK_MENU_MSG_RARITY = FRAME_MSG_EX,
    GM_SK_MENU_MSG_FLAG,
    GM_SK_MENU_MSG_SORT_METHOD,
    GM_SK_MENU_MSG_VIEW_MODE,
    GM_SK_MENU_MSG_SEALED_DECK,
};
enum EGmSkMenuNotify : u32 {  // param: what the player chose
    GM_SK_MENU_NOTIFY_RARITY = FRAME_NOTIFY_EX,
    GM_SK_MENU_NOTIFY_FLAG,
    GM_SK_MENU_NOTIFY_SORT_METHOD,
    GM_SK_MENU_NOTIFY_VIEW,  // a view mode, or the setting of a sealed deck
};

// ---- Talking to items ----
inline void GmSkListTellItems(FrameId listId, u32 msgId, FrameParam msg, void* out = nullptr) {
    UiForEachChild(listId, [=](FrameId itemId) { FrameSendMsg(itemId, msgId, msg, out); });
}
inline GmSkListEntry GmSkListAskSelected(FrameId listId, u32 msgId) {
    u32 code;
    if (!CtlFrameListGetSelection(listId, &code)) return {};
    return UiGet<GmSkListEntry>(CtlFrameListGetItemFrameId(listId, code), msgId);
}
