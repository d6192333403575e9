#pragma once
#include "Windows/Party/PtUtil.h"

// The members of one party as a list that keeps itself up to date. The create parameter is the value of the party.

u32 PtRosterProc(const FrameHdr* hdr, const void* msg, void* out);
u32 PtMinionRosterProc(const FrameHdr* hdr, const void* msg, void* out);  // only what its members have called up

constexpr u32 ROSTER_STYLE_COMPACT = 0x1000;  // no levels and marks, and of the allies only the important ones
constexpr u32 ROSTER_STYLE_TEAM_COLOR = 0x2000;
constexpr u32 ROSTER_STYLE_DIM = 0x4000;
constexpr u32 ROSTER_STYLE_INCOMING_INVITES_ONLY = 0x8000;
constexpr u32 ROSTER_STYLE_PARTY_NAME = 0x10000;

enum EPtRosterMsg : u32 {
    ROSTER_MSG_GET_PARTY = FRAME_MSG_EX,  // out u32
    ROSTER_MSG_GET_SELECTION,             // out PartySelection
    ROSTER_MSG_TAKE_LAYOUT_CHANGED,       // out u32: rows have come or gone since it was last asked
};
enum EPtRosterNotify : u32 {
    ROSTER_NOTIFY_OCCUPIED = FRAME_NOTIFY_EX,  // param 1: it has its first row; 0: it has none left
    ROSTER_NOTIFY_SELECTION,                   // param PartySelection
};
