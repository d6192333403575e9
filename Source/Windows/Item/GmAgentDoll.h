#pragma once
#include "Windows/Item/GmDoll.h"

// Dolls of the characters of the game.

// ---- One that looks as an agent does, and follows it. Items that are dropped on it are equipped ----
u32 GmAgentDollProc(const FrameHdr* hdr, const void* msg, void* out);

constexpr u32 AGENT_DOLL_STYLE_ENABLE_BACKGROUND = 0x1000;
constexpr u32 AGENT_DOLL_STYLE_BORDER = 0x2000;
constexpr u32 AGENT_DOLL_STYLE_NAME_TIP = 0x4000;

enum EAgentDollMsg : u32 {
    AGENT_DOLL_MSG_SET_AGENT = DOLL_MSG_EX,  // value, 0 none
    AGENT_DOLL_MSG_SET_TINT,                 // DollTint
    AGENT_DOLL_MSG_SET_HIGHLIGHT,            // value
    AGENT_DOLL_MSG_SET_SELECTED,             // value
    AGENT_DOLL_MSG_SET_CONTROL,              // DollControl
    AGENT_DOLL_MSG_SET_EMBLEM,               // GuildTabard* that is tried on, or null
    AGENT_DOLL_MSG_SET_FOCUS,                // DollFocus
};
enum EAgentDollNotify : u32 {
    AGENT_DOLL_NOTIFY_MOUSE_DOWN = DOLL_NOTIFY_HOVER + 1,  // param FrameMsgMouse
    AGENT_DOLL_NOTIFY_HOVER,                               // param 1 or 0
};

// ---- Portraits of the player's character and his heroes. All rosters have the same one selected ----
u32 GmPosseRosterProc(const FrameHdr* hdr, const void* msg, void* out);

enum EPosseRosterMsg : u32 {
    POSSE_ROSTER_MSG_GET_SELECTED = FRAME_MSG_EX,  // out u32: agent id
    POSSE_ROSTER_MSG_SELECT,                       // value: agent id
};
constexpr u32 POSSE_ROSTER_NOTIFY_SELECT = FRAME_NOTIFY_EX;  // param: agent id
