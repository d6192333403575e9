#pragma once
#include "Frame/FrApi.h"

// Skills in groups that open and close, below a caption and the menus that choose how they are sorted and shown, and
// above a card that describes the selected one. It fills the room that it gets.

u32 GmCtlSkListProc(const FrameHdr* hdr, const void* msg, void* out);

constexpr u32 GM_CTL_SKILL_LIST_STYLE_NO_CARD = 0x1000;  // nor is the selection marked

enum EGmSkListEntryFlags : u32 {
    GM_SK_ENTRY_DESATURATED = 0x1,
    GM_SK_ENTRY_KNOWN = 0x2,  // labels; the first one wins
    GM_SK_ENTRY_UNLOCKED = 0x4,
    GM_SK_ENTRY_LABELS = GM_SK_ENTRY_KNOWN | GM_SK_ENTRY_UNLOCKED,
};
struct GmSkListEntry {
    u32 skillId = 0;
    u32 flags = 0;
};

enum EGmCtlSkListPrefType : u32 {  // each window remembers by itself which groups are open
    GM_CTL_SKILL_LIST_PREF_CAPTURE,
    GM_CTL_SKILL_LIST_PREF_DECK_BUILDER,
    GM_CTL_SKILL_LIST_PREF_TOME,
    GM_CTL_SKILL_LIST_PREF_TRAINER,
    GM_CTL_SKILL_LIST_PREF_UNLOCK,
    GM_CTL_SKILL_LIST_PREF_TYPES,  // also: none, all are open
};

enum ESkillListSort : u32 {
    SKILL_LIST_SORT_ATTRIBUTE,
    SKILL_LIST_SORT_CHAPTER,
    SKILL_LIST_SORT_COST,
    SKILL_LIST_SORT_ELITE,
    SKILL_LIST_SORT_PROFESSION,
    SKILL_LIST_SORT_RECHARGE,
    SKILL_LIST_SORT_TYPE,
    SKILL_LIST_SORT_ACTIVATION,
    SKILL_LIST_SORT_METHODS,
};
enum ESkillListView : u32 {
    SKILL_LIST_VIEW_LARGE_ICONS,
    SKILL_LIST_VIEW_SMALL_ICONS,
    SKILL_LIST_VIEW_ROWS,
    SKILL_LIST_VIEW_MODES,
};

enum EGmCtlSkListMsg : u32 {
    GM_CTL_SKILL_LIST_MSG_CLEAR = FRAME_MSG_EX,
    GM_CTL_SKILL_LIST_MSG_ADD,            // GmSkListEntry; a skill may be there several times
    GM_CTL_SKILL_LIST_MSG_REMOVE,         // value: a skill that is there; its last copy goes
    GM_CTL_SKILL_LIST_MSG_IS_EMPTY,       // out u32
    GM_CTL_SKILL_LIST_MSG_GET_SELECTION,  // out GmSkListEntry, of skill 0 for none
    GM_CTL_SKILL_LIST_MSG_COUNT_COPIES,   // value: skill; out u32
    GM_CTL_SKILL_LIST_MSG_SELECT,         // value: skill; nothing when it isn't there
    GM_CTL_SKILL_LIST_MSG_SET_AGENT,      // value: whose numbers and professions count
    GM_CTL_SKILL_LIST_MSG_SET_FILTER,     // value; without effect
    GM_CTL_SKILL_LIST_MSG_SET_PREF_TYPE,  // value
    GM_CTL_SKILL_LIST_MSG_SET_CAPTION,    // coded text
};
enum EGmCtlSkListNotify : u32 {
    GM_CTL_SKILL_LIST_NOTIFY_DRAG_SIZE = FRAME_NOTIFY_EX,  // data Size2f*: of the icon at the pointer, to be changed
    GM_CTL_SKILL_LIST_NOTIFY_MAY_DRAG,                     // data u32*: not 0 allows it
    GM_CTL_SKILL_LIST_NOTIFY_SELECT,                       // param GmSkListEntry*
    GM_CTL_SKILL_LIST_NOTIFY_ACTIVATE,                     // a double click on the selected one
};

void GmCtlSkListSetUp(FrameId listId, u32 agentId, u32 prefType, const char16_t* codedCaption);
void GmCtlSkListAdd(FrameId listId, const GmSkListEntry& entry);
GmSkListEntry GmCtlSkListGetSelection(FrameId listId);
u32 GmCtlSkListCountCopies(FrameId listId, u32 skillId);
bool GmCtlSkListIsEmpty(FrameId listId);

struct UiMsgSealedDeck {  // of UI_MSG_SEALED_DECK_SETTINGS
    u32 seed = 0;         // 0: no such deck
    u32 count = 0;
    u32 flags[5] = {};
    u32 showsAll = 0;  // also the skills of other professions
};
UiMsgSealedDeck GmCtlSkListGetSealedDeck();  // as the preferences have it
