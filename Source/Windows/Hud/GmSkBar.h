#pragma once
#include "Frame/FrApi.h"

// The eight skills of the player's character or of a hero: to use them, to read about them, and to drag them about.

// ---- The bar: as many rows as suit its shape ----
u32 GmSkBarProc(const FrameHdr* hdr, const void* msg, void* out);

constexpr u32 SKILL_BAR_STYLE_BORDER = 0x8000;  // beside the first three styles of its slots
constexpr u32 SKILL_BAR_STYLE_SINGLE_ROW = 0x10000;

enum EGmSkBarMsg : u32 {
    SKILL_BAR_MSG_GET_ICON_SIZE = FRAME_MSG_EX,  // out Size2f
    SKILL_BAR_MSG_SET_AGENT,                     // value
};

struct GmSkBarGrid {
    u32 columns = 8;
    u32 rows = 1;
    f32 cell = 0;
};
GmSkBarGrid GmSkBarComputeGrid(Size2f room, f32 gap /* between its halves */, bool isSingleRow);

// ---- One slot. The create parameter is the value of its index ----
u32 GmSkSlotProc(const FrameHdr* hdr, const void* msg, void* out);

constexpr u32 SKILL_SLOT_STYLE_ALWAYS_TIP = 0x1000;           // also when the player has turned them off
constexpr u32 SKILL_SLOT_STYLE_DECK_BUILDER_BUTTON = 0x2000;  // a click opens that window
constexpr u32 SKILL_SLOT_STYLE_USE_ON_CLICK = 0x4000;
constexpr u32 SKILL_SLOT_STYLE_NO_HOTKEY_LABEL = 0x8000;

enum ESkillBarEdge : u32 {  // of the screen, to which it is nearest
    SKILL_BAR_EDGE_BOTTOM,
    SKILL_BAR_EDGE_LEFT,
    SKILL_BAR_EDGE_RIGHT,
    SKILL_BAR_EDGE_TOP,
    SKILL_BAR_MODE_EDGES,
};

enum EGmSkSlotMsg : u32 {
    SKILL_SLOT_MSG_SET_AGENT = FRAME_MSG_EX,  // value
    SKILL_SLOT_MSG_SET_EDGE,                  // value: its tooltip opens away from there
};

struct GmSkDrag {  // the data of GM_DRAG_SKILL
    u32 skillId;
    u32 agentId;
    u32 hotKeyIndex;  // CHAR_SKILL_HOTKEYS: it comes from a list
};

// Puts a skill that the agent has on its bar, and takes off those that can't be there beside it.
void GmSkSlotPlaceSkill(u32 agentId, u32 hotKey, u32 sourceSkillId);
