#pragma once
#include "Frame/Controls/CtlBtn.h"
#include "Windows/Party/PtParts.h"
#include "Windows/Party/PtRoster.h"

// The parts of the party window.

constexpr u32 PT_TEXT_REMOVE = 1209, PT_TEXT_WITHDRAW = 1211, PT_TEXT_ACCEPT = 1219, PT_TEXT_DECLINE = 1220,
              PT_TEXT_INVITE = 68602;

// ---- What it holds in an outpost ----
u32 PtFormationProc(const FrameHdr* hdr, const void* msg, void* out);

enum EPtPlacement : u32 {
    PT_PLACEMENT_ROSTER,
    PT_PLACEMENT_OBSERVE,
    PT_PLACEMENT_FORMATION,
    PT_PLACEMENT_BUTTONS_ONLY,
    PT_PLACEMENT_INVITED,
};
enum EPtFormationMsg : u32 {
    FORMATION_MSG_GET_PLACEMENT = FRAME_MSG_EX,  // out u32
    FORMATION_MSG_GET_LIST_HEIGHT = 86,          // out f32
    FORMATION_MSG_MISSION_CHOSEN,                // {mission, foes}
    FORMATION_MSG_SELECTING,                     // value
};
enum EPtFormationNotify : u32 {
    FORMATION_NOTIFY_MISSION_LIST = FRAME_NOTIFY_EX,  // param PartyMissionList
    FORMATION_NOTIFY_JOIN_PANEL,                      // has come or gone
    FORMATION_NOTIFY_SIZE,
};

// ---- And for an observer ----
u32 PtObserveProc(const FrameHdr* hdr, const void* msg, void* out);

enum EPtObserveMsg : u32 {
    OBSERVE_MSG_GET_LIST_HEIGHT = FRAME_MSG_EX,  // out f32
    OBSERVE_MSG_SET_PARTY,                       // value
};
enum EPtObserveNotify : u32 {
    OBSERVE_NOTIFY_PARTY = FRAME_NOTIFY_EX,  // param: the one that is shown
    OBSERVE_NOTIFY_SPAWN,                    // param: the same; data: Rect4f of the button, on the screen
    OBSERVE_NOTIFY_SIZE,
};

// ---- Rows; the create parameter is a PtMember, and their styles are the roster's ----
struct PtMember {
    u32 party;
    u32 id;  // of the player, the agent or the other party
};
u32 PtPlayerProc(const FrameHdr* hdr, const void* msg, void* out);  // with his heroes
u32 PtHenchmanProc(const FrameHdr* hdr, const void* msg, void* out);
u32 PtTeamAgentProc(const FrameHdr* hdr, const void* msg, void* out);
u32 PtPartyEntryProc(const FrameHdr* hdr, const void* msg, void* out);  // an invitation

constexpr u32 ROW_STYLES = 0x7FFF;
constexpr u32 ROW_MSG_SELECT = FRAME_MSG_EX;  // PartySelection
enum EPtRowNotify : u32 {
    ROW_NOTIFY_REGROUP = FRAME_NOTIFY_EX,  // a team agent has turned out to be a pet
    ROW_NOTIFY_SELECT,                     // param PartySelection
};

// A row around the bar of one agent.
class CPtAgentRow : public CUiCtl {
protected:
    static constexpr i32 CHILD_NAME = 0;

    void CreateName(u32 agentId, u32 withoutStyles = 0) const;
    void ShowSelection(const PartySelection& selection, u32 memberType, u32 id) const;
    void PassClick(const FrameMsgNotify& notify, u32 memberType, u32 id) const;
    void OnFrameEnable(bool isEnabled) override;
};

u32 PtAgentNameProc(const FrameHdr* hdr, const void* msg, void* out);  // a GmAgentStatusProc
u32 PtAgentRowStyles(FrameId rowId);                                   // for that

// ---- Buttons ----
u32 PtActionBtnProc(const FrameHdr* hdr, const void* msg, void* out);  // the create parameter is one of these
enum EPtButtonType : u32 {
    PARTY_BUTTON_REMOVE,
    PARTY_BUTTON_LEAVE,
    PARTY_BUTTON_INVITE,
    PARTY_BUTTON_SEARCH,
    PARTY_BUTTON_TYPES,
};
enum EPtButtonMsg : u32 {
    PT_BUTTON_MSG_SET_SELECTION = CTL_BTN_MSG_GET_METRICS + 1,  // PartySelection
    PT_BUTTON_MSG_PRESS,
};
enum EPtButtonNotify : u32 {
    PT_BUTTON_NOTIFY_PRESSED = CTL_BTN_NOTIFY_UNCHECKED + 1,
    PT_BUTTON_NOTIFY_STATE,
};
u32 PtIconBtnProc(const FrameHdr* hdr, const void* msg, void* out);  // "Invite" as a picture

u32 PtModeBarProc(const FrameHdr* hdr, const void* msg, void* out);  // normal or hard
constexpr u32 MODE_BAR_MSG_REFRESH = FRAME_MSG_EX;

u32 PtJoinProc(const FrameHdr* hdr, const void* msg, void* out);  // who invites; passes ROSTER_NOTIFY_OCCUPIED on

u32 PtReadyMenuDrawProc(const FrameHdr* hdr, const void* msg, void* out);  // the create parameter is one of these
enum EPtReadyIcon : u32 { READY_ICON_CURRENT, READY_ICON_READY, READY_ICON_NOT_READY };
constexpr u32 PT_TEXT_READY = 65933, PT_TEXT_NOT_READY = 68603;

// A CtlBtnProc with a number, checked while the commander of a hero or a pet is open.
u32 PtAgentCommanderBtnProc(const FrameHdr* hdr, const void* msg, void* out);

// The arrow beside a player who calls a target: a CtlBtnProc.
u32 PtAssistButtonProc(const FrameHdr* hdr, const void* msg, void* out);
enum EPtAssistMsg : u32 {
    ASSIST_MSG_IS_RIGHT = CTL_BTN_MSG_GET_METRICS + 1,  // out u32
    ASSIST_MSG_SET_RIGHT,                               // value
    ASSIST_MSG_SET_LATEST,                              // value: nobody has called after him
};
