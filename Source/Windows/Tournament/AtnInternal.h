#pragma once
#include "Frame/FrApi.h"
#include "Game/Mission/MsCliTourn.h"
#include "Windows/Party/PtParts.h"

// What the parts of the tournament window share. A server may take a tournament back at any time.

enum EAtnRoundType : u32 {
    ATN_ROUNDS_NONE,  // parties still register
    ATN_ROUNDS_AHEAD,
    ATN_ROUNDS_UNDER_WAY,
    ATN_ROUNDS_OVER,
    ATN_ROUND_TYPES,  // also: not known yet
};
EAtnRoundType AtnGetRoundType(const MissionTournament& tournament);

enum EAtnPeriod : u32 {
    ATN_PERIOD_ANNOUNCED,
    ATN_PERIOD_REGISTRATION,
    ATN_PERIOD_ROUND,
    ATN_PERIOD_NEXT_ROUND,
    ATN_PERIOD_LAST_ROUND,
    ATN_PERIOD_OVER,
};
const char16_t* AtnGetMatchText(const MissionTournament& tournament);
const char16_t* AtnFormatTournamentTitle(const MissionTournament& tournament);

// ---- The list of tournaments; SEARCH_LIST_NOTIFY_ of Windows/Party/PtSearchInternal.h come from it ----
u32 AtnTournamentListProc(const FrameHdr* hdr, const void* msg, void* out);
enum EAtnListMsg : u32 {
    ATN_LIST_MSG_REFILL = FRAME_MSG_EX,
    ATN_LIST_MSG_MARK_JOINED,
};

// ---- What is known of one ----
u32 AtnTournamentDetailProc(const FrameHdr* hdr, const void* msg, void* out);
enum EAtnDetailMsg : u32 {
    ATN_DETAIL_MSG_REFRESH = FRAME_MSG_EX,
    ATN_DETAIL_MSG_SET_TOURNAMENT,  // value
};

// ---- Its parties ----
u32 AtnViewPartiesProc(const FrameHdr* hdr, const void* msg, void* out);
enum EAtnPartiesMsg : u32 {
    ATN_PARTIES_MSG_SHOW_BACK = FRAME_MSG_EX,  // value: there is a way back to the list
    ATN_PARTIES_MSG_REFRESH,
    ATN_PARTIES_MSG_SET_INSTANCE,     // value
    ATN_PARTIES_MSG_SET_VIEW_MODE,    // value: EAtnViewMode
    ATN_PARTIES_MSG_TOURNAMENT_DATA,  // it has changed
    ATN_PARTIES_MSG_SET_TOURNAMENT,   // value
};
enum EAtnPartiesNotify : u32 {
    ATN_PARTIES_NOTIFY_BACK = FRAME_NOTIFY_EX,
    ATN_PARTIES_NOTIFY_CLOSE,
    ATN_PARTIES_NOTIFY_INSTANCE,   // param: the chosen one
    ATN_PARTIES_NOTIFY_VIEW_MODE,  // param: EAtnViewMode
};
enum EAtnViewMode : u32 { ATN_VIEW_PAIRS, ATN_VIEW_FLAT, ATN_VIEW_MODES };

u32 AtnPartyListProc(const FrameHdr* hdr, const void* msg, void* out);
enum EAtnPartyListMsg : u32 {
    ATN_PARTY_LIST_MSG_REFILL = FRAME_MSG_EX,
    ATN_PARTY_LIST_MSG_SET_INSTANCE,   // AtnInstance
    ATN_PARTY_LIST_MSG_SET_VIEW_MODE,  // value
};
struct AtnInstance {
    u32 tournamentId;
    u32 instance;
};

// ---- One category of it, or all parties without a header ----
u32 AtnPartyCategoryProc(const FrameHdr* hdr, const void* msg, void* out);
enum EAtnCategory : u32 { ATN_CATEGORY_NONE, ATN_CATEGORY_1, ATN_CATEGORY_2, ATN_CATEGORIES };
enum EAtnCategoryMsg : u32 {
    ATN_CATEGORY_MSG_ADD = FRAME_MSG_EX,  // AtnPartyRow
    ATN_CATEGORY_MSG_SET,                 // AtnCategoryKind
};
struct AtnCategoryKind {
    u32 category;
    u32 roundType;
};
constexpr u32 ATN_PAIR_NONE = 4;  // 0 and 1 make a pair, and so do 2 and 3
struct AtnPartyRow {
    u32 category;
    u32 roundType;
    u32 pairPosition;
    const MissionTournamentParty* party;
};
