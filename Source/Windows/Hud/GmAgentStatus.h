#pragma once
#include "Frame/FrApi.h"

// One agent or player as the HUD and the lists of parties show him. The procedures take no create parameter, except
// where one is named.

// ---- His name over bars of health and energy. The create parameter is the value of an agent id ----
u32 GmAgentStatusProc(const FrameHdr* hdr, const void* msg, void* out);

constexpr u32 AGENT_STATUS_STYLE_NO_DOTS = 0x1000;    // nor a level
constexpr u32 AGENT_STATUS_STYLE_BAR_SIZE = 0x2000;   // measures as a bar does, and has its wide border
constexpr u32 AGENT_STATUS_STYLE_ACTIONS = 0x4000;    // what can be done with him
constexpr u32 AGENT_STATUS_STYLE_HIGHLIGHT = 0x8000;  // while targeted or under the pointer
constexpr u32 AGENT_STATUS_STYLE_SHOW_ENERGY = 0x10000;
constexpr u32 AGENT_STATUS_STYLE_SHOW_HEALTH = 0x20000;
constexpr u32 AGENT_STATUS_STYLE_TRACK_RANGE = 0x40000;
constexpr u32 AGENT_STATUS_STYLE_NUMBERS = 0x80000;  // in place of the name; clicks call them out
constexpr u32 AGENT_STATUS_STYLE_TEAM_COLOR = 0x100000;
constexpr u32 AGENT_STATUS_STYLE_DIM = 0x200000;
constexpr u32 AGENT_STATUS_STYLE_ABSENT = 0x400000;  // a character that has no agent yet: a full bar
constexpr u32 AGENT_STATUS_STYLE_OPEN_RIGHT = 0x800000;
constexpr u32 AGENT_STATUS_STYLE_OPEN_LEFT = 0x1000000;

struct GmProfessionLevel {
    static constexpr u32 NO_LEVEL = 0xFFFFFFFF;
    u32 primary = 0;
    u32 secondary = 0;
    u32 level = NO_LEVEL;
};

enum EGmAgentStatusMsg : u32 {
    AGENT_STATUS_MSG_SET_AGENT = FRAME_MSG_EX,  // value
    AGENT_STATUS_MSG_SET_ENABLED,               // value
    AGENT_STATUS_MSG_SET_PLAYER,                // value: player number
    AGENT_STATUS_MSG_SET_TARGETED,              // value
    AGENT_STATUS_MSG_SET_NAME,                  // coded text
    AGENT_STATUS_MSG_SET_PROFESSIONS,           // GmProfessionLevel
};
constexpr u32 AGENT_STATUS_NOTIFY_SELECTED = FRAME_NOTIFY_EX;  // in outposts; param 1

// ---- Marks of what he is under ----
u32 GmAgentStatusDotProc(const FrameHdr* hdr, const void* msg, void* out);
constexpr u32 AGENT_STATUS_DOT_MSG_SET_AGENT = FRAME_MSG_EX;  // value

// ---- His professions and level, and his name ----
u32 GmPartyEntryProc(const FrameHdr* hdr, const void* msg, void* out);

constexpr u32 PARTY_ENTRY_STYLE_NO_LEVEL = 0x1000;
constexpr u32 PARTY_ENTRY_STYLE_NO_NAME = 0x2000;
constexpr u32 PARTY_ENTRY_STYLE_DIM = 0x4000;
constexpr u32 PARTY_ENTRY_STYLE_CHARACTER = 0x8000;  // also while it has no view

enum EGmPartyEntryMsg : u32 {
    PARTY_ENTRY_MSG_SET_AGENT = FRAME_MSG_EX,  // value
    PARTY_ENTRY_MSG_SET_COLOR,                 // value
    PARTY_ENTRY_MSG_SET_VISIBLE,               // value; 0: it keeps what it shows
    PARTY_ENTRY_MSG_SET_TEXT_FLAGS,            // value
    PARTY_ENTRY_MSG_SET_PLAYER,                // value: player number
    PARTY_ENTRY_MSG_SET_NAME,                  // coded text
    PARTY_ENTRY_MSG_SET_PROFESSIONS,           // GmProfessionLevel
    PARTY_ENTRY_MSG_SET_TEXT_STYLE,            // value
};

const char16_t* GmProfessionLevelText(const GmProfessionLevel& character);  // coded, temporary
const char16_t* GmAgentProfessionLevelText(u32 agentId, bool withLevel);
const char16_t* GmPlayerProfessionLevelText(u32 player, bool withLevel);  // also while he has no agent

// ---- The player's target; hidden while he has none ----
u32 GmAgentSelectionProc(const FrameHdr* hdr, const void* msg, void* out);
constexpr u32 AGENT_SELECTION_STYLE_TIGHT = 0x1000;
