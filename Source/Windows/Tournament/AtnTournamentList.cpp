/*
 * Lists the tournaments that the mission client knows, with the details of the selected one above.
 * Each item carries the tournament's id as its child code, and the sorting, updating, marking and
 * deleting of items all rely on that. A refill matches the items to the client's data and keeps
 * those that still apply, so a selection can survive it. Selecting an item updates the detail and
 * is passed on to the parent. The marks for joined tournaments are set by a message of their own.
 */
#include <tuple>

#include "Frame/Controls/CtlText.h"
#include "Graphics/GrFont.h"
#include "Text/ConstFont.h"
#include "Ui/Controls/UiCtlPanel.h"
#include "Windows/Party/PtSearchInternal.h"
#include "Windows/Tournament/AtnInternal.h"

namespace {

// ---- One tournament; its child code is the id ----

enum EItemMsg : u32 {
    ITEM_MSG_SET = 103,    // MissionTournament
    ITEM_MSG_SHOW_JOINED,  // value
};

class CAtnTournamentItem : public CPtListItem {
    enum EChild : i32 { CHILD_TITLE = 1, CHILD_JOINED };

    // The mark for a joined tournament is created hidden and shown by ShowJoined. The closing call
    // to OnSelect gives the title its colour before any selection has taken place.
    void OnFrameCreate(FrameParam) override {
        constexpr u32 TEXT_JOINED = 65453, STYLES = CTLTEXT_STYLE_VCENTER | UI_STYLE_IN_LAYOUT;
        CtlTextSetFlags(FrameCreate(m_frameId, STYLES, CHILD_TITLE, CtlTextProc), GR_TEXT_HALO);
        FrameSetTextStyle(
            FrameCreate(m_frameId, STYLES | FRAME_STYLE_HIDDEN, CHILD_JOINED, CtlTextProc, TextEncodeId(TEXT_JOINED)),
            TEXT_STYLE_BODY_DEEMPHASIS);
        OnSelect();
    }
    void OnSelect() override {
        const GrColor color = GetColor(false);
        CtlTextSetColor(Child(CHILD_TITLE), &color);
    }
    void Arrange(CUiRoom& room) override {
        room.Inset(4);
        room.Place(CHILD_JOINED, FRAME_MARGIN_RIGHT | FRAME_MARGIN_FILL_V | FRAME_MARGIN_STACK_H);
        room.Inset(2, FRAME_MARGIN_RIGHT);
        room.Rest(CHILD_TITLE);
    }
    void OnFrameMeasure(const FrameMsgMeasure& measure) override { *measure.size = {measure.maxSize.width, 32}; }

    // Sent for new and existing items alike on each refill, as a new item has no title yet.
    void Set(const MissionTournament& tournament) {
        CtlTextSetCodedText(Child(CHILD_TITLE), AtnFormatTournamentTitle(tournament));
    }
    void ShowJoined(bool hasJoined) { Show(CHILD_JOINED, hasJoined); }

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<ITEM_MSG_SET, &CAtnTournamentItem::Set>(),
                                             UiOn<ITEM_MSG_SHOW_JOINED, &CAtnTournamentItem::ShowJoined>()};
};
constexpr FrameMsgProc AtnTournamentItemProc = UiCtlProc<CAtnTournamentItem>;

// Compares start times first and then ids, so tournaments that start together still have a fixed
// order: 100 with id 7 is greater than 100 with id 5. An item whose tournament is gone counts as
// starting at 0.
bool AtnTournamentCompare(FrameId itemA, FrameId itemB) {  // the next one first
    const auto getPlace = [](FrameId itemId) {
        const u32 tournamentId = static_cast<u32>(FrameGetChildCode(itemId));
        const MissionTournament* const tournament = MissionCliGetTournament(tournamentId);
        return std::tuple(tournament ? tournament->startTime : 0, tournamentId);
    };
    return getPlace(itemA) > getPlace(itemB);
}

// ---- The list, above it what is known of the selected one ----

class CAtnTournamentList : public CUiCtl {
    enum EChild : i32 { CHILD_LIST, CHILD_DETAIL };
    void OnFrameCreate(FrameParam) override {
        constexpr u32 STYLES = CTL_FRAME_LIST_STYLE_AUTO_SELECT | CTL_FRAME_LIST_STYLE_SELECT_NEIGHBOUR;
        FrameCreate(m_frameId, UI_STYLE_IN_LAYOUT, CHILD_DETAIL, AtnTournamentDetailProc);
        const FrameId listId = PtCreateView(m_frameId, 0, CHILD_LIST, STYLES, CtlFrameListSelectProc);
        FrameSubclass(listId, UiCtlPanelProc);
        CtlFrameListSetSortFunc(listId, AtnTournamentCompare);
    }
    void OnFrameNotify(const FrameMsgNotify& notify) override {
        if (notify.childCode != CHILD_LIST) return;
        if (notify.notifyId == CTL_FRAME_LIST_NOTIFY_SELECT) {
            // If the selection leads to no known tournament, the parent is told 0 and the detail
            // is left untouched. Nothing is passed on below in that case.
            if (!MissionCliGetTournament(notify.param.Value()))
                return FrameNotify(m_frameId, SEARCH_LIST_NOTIFY_SELECT, 0);
            Send(CHILD_DETAIL, ATN_DETAIL_MSG_SET_TOURNAMENT, notify.param);
            Send(CHILD_DETAIL, ATN_DETAIL_MSG_REFRESH);
        }
        // Reached by valid selections, after the detail was updated, and by all other
        // notifications of the list.
        PtPassListNotify(m_frameId, notify);
    }
    void Arrange(CUiRoom& room) override {
        // The detail is measured at the full width and shown only if it takes no more than half
        // the height, so the list keeps the rest. Of 400 it may use 200; at 201 it is hidden and
        // the list gets everything. While the frame itself is being measured the detail always
        // counts.
        const Rect4f offered = room.GetRect();
        const f32 height = FrameMeasure(Child(CHILD_DETAIL), {offered.Width(), 0}).height;
        if (room.IsMeasuring() || height <= offered.Height() / 2) {
            FrameShow(Child(CHILD_DETAIL), true);
            room.Top(CHILD_DETAIL, {.height = height});
            room.Gap(FrameGetTextHeight(m_frameId));
        } else {
            FrameShow(Child(CHILD_DETAIL), false);
        }
        room.Rest(CHILD_LIST);
    }

    void MarkJoined() const {
        for (const FrameId itemId : CtlFrameListGetItems(Child(CHILD_LIST))) {
            const u32 tournamentId = static_cast<u32>(FrameGetChildCode(itemId));
            // An instance of 0 means that the player is not in this tournament.
            FrameSendMsg(itemId, ITEM_MSG_SHOW_JOINED, MissionCliGetJoinedTournamentInstance(tournamentId) != 0);
        }
    }
    void AtnTournamentListRefill() const {
        const FrameId listId = Child(CHILD_LIST);
        // Asked before anything is deleted or added. Only a list that had no items at the start
        // gets its first one selected below, so a refill does not move an existing selection to
        // the top.
        const bool wasEmpty = CtlFrameListIsEmpty(listId);
        for (const FrameId itemId : CtlFrameListGetItems(listId)) {
            const u32 tournamentId = static_cast<u32>(FrameGetChildCode(itemId));
            if (!MissionCliGetTournament(tournamentId)) CtlFrameListDeleteItem(listId, tournamentId);
        }

        // The cursor starts at 0 and is advanced by the client until it returns null. Items that
        // already exist are reused, and only their title is set anew.
        for (u32 cursor = 0; const MissionTournament* const tournament = MissionCliGetNextTournament(&cursor);) {
            FrameId itemId = CtlFrameListGetItemFrameId(listId, tournament->tournamentId);
            if (!itemId) itemId = CtlFrameListAddItem(listId, 0, tournament->tournamentId, AtnTournamentItemProc);
            FrameSendMsg(itemId, ITEM_MSG_SET, tournament);
        }
        // Has to follow the additions and precede the question for the first item, which would
        // otherwise not be the first as shown.
        CtlFrameListSortItems(listId);
        u32 first = 0;
        CtlFrameListGetRelatedItem(listId, CTL_FRAME_LIST_FIRST, 0, nullptr, &first);
        // first stays 0 if the list is empty, which works because 0 is not used as an id.
        if (wasEmpty && first) CtlFrameListSelect(listId, first);
        // The selected tournament may have new data although the selection did not change, so the
        // detail is refreshed in any case.
        if (first) Send(CHILD_DETAIL, ATN_DETAIL_MSG_REFRESH);
    }

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<ATN_LIST_MSG_REFILL, &CAtnTournamentList::AtnTournamentListRefill>(),
                                             UiOn<ATN_LIST_MSG_MARK_JOINED, &CAtnTournamentList::MarkJoined>()};
};

}  // namespace

u32 AtnTournamentListProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CAtnTournamentList>(hdr, msg, out);
}
