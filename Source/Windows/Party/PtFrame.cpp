/*
 * Keeps the party window as tall as its content, gives it a title and a tint, and asks whether the
 * current target should be invited or removed. CPtFrame makes one child when it is created, and
 * later methods branch on which child that is. Notifications from the child go on to the parent or
 * restart a timer, and the timer does the measuring. A question leaves with its texts and three
 * words; CPartyContextMenu returns those words unchanged on acceptance, and OnMenuChoice acts on
 * them.
 */
#include <algorithm>
#include <cmath>
#include <utility>

#include "Base/Time.h"
#include "Frame/Controls/CtlTextMl.h"
#include "Frame/Controls/CtlView.h"
#include "Game/Mission/MsCliMatch.h"
#include "Game/Party/PartyCli.h"
#include "Text/ConstColor.h"
#include "Text/ConstKey.h"
#include "Ui/Controls/UiCtlBtn.h"
#include "Ui/Controls/UiCtlDlg.h"
#include "Ui/Core/UiInput.h"
#include "View/AvApi.h"
#include "Windows/Core/GmViewWindows.h"
#include "Windows/Party/PtInternal.h"
#include "Windows/Party/PtWindows.h"

// The party window, that of the minions, and the question before a target is invited or removed.

namespace {

constexpr u32 FILLING = FRAME_STYLE_FILL | UI_STYLE_IN_LAYOUT;

// A window that follows the height of its one child.
class CListWindow : public CUiCtl {
protected:
    enum EChild : i32 { CHILD_ROSTER, CHILD_FORMATION, CHILD_OBSERVE };

    // The address of refuse goes along as data, which gives the parent a place to write its
    // refusal.
    void OnFrameClose(u32& refuse) override { FrameNotify(m_frameId, PARTY_WINDOW_NOTIFY_CLOSE, 0, &refuse); }
    void OnFrameNotify(const FrameMsgNotify& notify) override {
        // The roster is asked about its layout only after it reports new content, and only a
        // change of layout leads to a new size.
        if (notify.childCode == CHILD_ROSTER && notify.notifyId == CTL_VIEW_NOTIFY_CONTENT &&
            Ask(CHILD_ROSTER, ROSTER_MSG_TAKE_LAYOUT_CHANGED))
            InvalidateSize();
    }
    void Arrange(CUiRoom& room) override {
        if (!room.IsMeasuring()) {  // another size of the interface has other heights of text
            const f32 pixelSize = FrameGetPixelSize();
            // The stored size starts at 0, so the first pass that is not measuring counts as a
            // change too. The exchange stores the new value while comparing, so one change
            // restarts the timer once.
            if (std::exchange(m_pixelSize, pixelSize) != pixelSize) InvalidateSize();
            return;
        }
        // A window holds only one of these three, so naming them all serves each kind of window.
        for (const i32 child : {CHILD_ROSTER, CHILD_FORMATION, CHILD_OBSERVE})
            room.Rest(child);
    }

    // Members come and go several at a time, and the rows may hear of it after the window: so it waits for the frame.
    void InvalidateSize() const { FrameRestartTimer(m_frameId, 0, 0); }
    void OnFrameTimer(const FrameMsgTimer&) override { PtFrameUpdateSize(); }

private:
    // Sets the default size first, then fits the present size to the content without going below
    // that default. It runs from the timer, when the children have settled.
    void PtFrameUpdateSize() const {
        constexpr f32 LEAST_WIDTH = 200, LEAST_HEIGHT = 50, LEAST_LIST_HEIGHT = 50;
        f32 height = LEAST_HEIGHT;
        // A window with a plain roster skips this block and keeps the least height of 50.
        if (const FrameId id = Child(CHILD_FORMATION) ? Child(CHILD_FORMATION) : Child(CHILD_OBSERVE)) {
            f32 listHeight = 0;
            FrameSendMsg(id, Child(CHILD_FORMATION) ? u32{FORMATION_MSG_GET_LIST_HEIGHT} : OBSERVE_MSG_GET_LIST_HEIGHT,
                         {}, &listHeight);
            // The list is taken out of the child's height and counted as 50 at least, so a long
            // list does not force a tall default. A child 300 high with a list of 180 gives 50 +
            // 300 - 180 + 50 = 220; without a list it gives 350.
            height += FrameMeasure(id, {}).height - listHeight + (listHeight ? LEAST_LIST_HEIGHT : 0);
        }
        // The formation is allowed to be narrower, 150 instead of 200, where the map has no
        // parties.
        const f32 leastWidth = Child(CHILD_FORMATION) && !PtMapAllowsParty() ? 150 : LEAST_WIDTH;
        FrameSetDefSize(m_frameId, {static_cast<i16>(leastWidth), static_cast<i16>(std::lround(height))});
        Size2f size;
        FrameGetGeometry(m_frameId, nullptr, &size);
        // Without a width there is nothing to measure the content against, so only the default
        // size is set.
        if (!size.width) return;
        // The content is measured at the width the window has now, and each side is then raised to
        // its minimum. A wanted 240 by 130 against a least 200 by 220 becomes 240 by 220.
        const Size2f wanted = FrameMeasure(m_frameId, {size.width, 0});
        FrameSetSize(m_frameId, {std::max(wanted.width, leastWidth), std::max(wanted.height, height)});
    }

    f32 m_pixelSize = 0;
};

// Its only child is a roster, so the sizing in CListWindow works with its fixed minimum of 200 by
// 50.
class CPtMinionWindow : public CListWindow {
    void OnFrameCreate(FrameParam) override {
        PtCreateView(m_frameId, FILLING, CHILD_ROSTER, UI_STYLE_IN_LAYOUT, PtMinionRosterProc, PT_OWN_PARTY);
        InvalidateSize();
    }
};

// These values travel as the first of the three words and come back in OnMenuChoice. They start at
// 1, so a word of 0 selects no action.
enum ETargetAction : u32 { ACTION_INVITE = 1, ACTION_REMOVE };

// The window of the player's own party or of an observed one. Creation decides between observer,
// roster and formation, and the child is not exchanged afterwards.
class CPtFrame : public CListWindow {
    static constexpr u32 MSG_GET_PLACEMENT = 86;  // out u32: EPtPlacement

    void OnFrameCreate(FrameParam) override {
        // The observer is tested first, so an observer gets the observing child even on a game
        // map.
        if (MissionCliIsObserver())
            FrameCreate(m_frameId, FILLING, CHILD_OBSERVE, PtObserveProc);
        else if (HudIsGameMap())
            PtCreateView(m_frameId, FILLING, CHILD_ROSTER, UI_STYLE_IN_LAYOUT, PtRosterProc, PT_OWN_PARTY);
        else
            FrameCreate(m_frameId, FILLING, CHILD_FORMATION, PtFormationProc);
        InvalidateSize();
    }
    // Runs after OnFrameCreate, because styles, tint and title depend on which child exists. The
    // dialog class has to be added before the tint, which is sent as a message of that dialog.
    void Dress() const {
        constexpr u32 SIZABLE = UI_DLG_TITLE | UI_DLG_SIZE_WIDTH | UI_DLG_SIZE_HEIGHT;
        FrameSubclass(m_frameId, UiCtlDlgProc,
                      !HudIsOutpost()      ? SIZABLE | UI_DLG_CLOSE | UI_DLG_NO_CLOSE_KEYS
                      : PtMapAllowsParty() ? SIZABLE
                                           : UI_DLG_TITLE);
        // With a formation inside, no tint is set here. An observer's party is already in
        // m_observed, reported while the child was being created.
        if (!Child(CHILD_FORMATION)) PtFrameSetTeamColor(Child(CHILD_OBSERVE) ? m_observed : PartyCliGetPartyId());
        PtFrameUpdateTitle();
    }

    void OnFrameNotify(const FrameMsgNotify& notify) override {
        // Numbers below FRAME_NOTIFY_EX belong to the common controls, and what the roster reports
        // is dealt with by the base class.
        if (notify.childCode == CHILD_ROSTER || notify.notifyId < FRAME_NOTIFY_EX)
            return CListWindow::OnFrameNotify(notify);
        // Both children number their notifications from FRAME_NOTIFY_EX, so a mission list and an
        // observed party share one value. Only the child code tells them apart.
        const bool isFormation = notify.childCode == CHILD_FORMATION;
        if (isFormation && notify.notifyId == FORMATION_NOTIFY_MISSION_LIST) {
            FrameNotify(m_frameId, PARTY_WINDOW_NOTIFY_SELECT_MISSION, notify.param);
        } else if (!isFormation && notify.notifyId == OBSERVE_NOTIFY_PARTY) {
            // Stored before the check below, because the first report arrives while the window is
            // still being created and has no dialog class. Dress then uses the stored party for
            // tint and title.
            m_observed = notify.param.Value();
            if (!FrameHasClass(m_frameId, UiCtlDlgProc)) return;
            PtFrameSetTeamColor(m_observed);
            PtFrameUpdateTitle();
            InvalidateSize();
        } else if (!isFormation && notify.notifyId == OBSERVE_NOTIFY_SPAWN) {
            const Rect4f& button = *notify.data.As<const Rect4f>();
            // The rectangle arrives in screen coordinates, and the parent gets it in those of this
            // window. Only the lower left corner is mapped, and the size is added again: a 24 by
            // 24 button whose corner maps to (10, 300) becomes 10, 300, 34, 324.
            const Coord2f corner = FrameMapPoint(FRAME_ROOT, {button.left, button.bottom}, m_frameId);
            const Rect4f rect{corner.x, corner.y, corner.x + button.Width(), corner.y + button.Height()};
            FrameNotify(m_frameId, PARTY_WINDOW_NOTIFY_SPAWN, notify.param, &rect);
        } else {
            // What remains are reports of a changed size or a join panel that came or went, and
            // both mean measuring again.
            InvalidateSize();
        }
    }

    // ---- What it is told ----

    u32 GetPlacement() const {
        // Only the formation has placements of its own to tell apart; for the other two the kind
        // of child is the answer.
        return Child(CHILD_FORMATION) ? Ask(CHILD_FORMATION, FORMATION_MSG_GET_PLACEMENT)
               : Child(CHILD_OBSERVE) ? PT_PLACEMENT_OBSERVE
                                      : PT_PLACEMENT_ROSTER;
    }
    // Takes the words in the order in which PtFrameAskTargetAction packed them. For an invitation
    // the id is an agent and the type is not read.
    void OnMenuChoice(const u32 (&words)[3]) const {
        const auto& [action, type, id] = words;
        if (id && action == ACTION_INVITE) PtInviteAgent(id);
        // The right to remove is checked again, as the party may have changed while the question
        // was open.
        if (action == ACTION_REMOVE && PtCanActOnSelection({type, true, id})) PtRemoveSelection({type, true, id});
    }
    void OnMissionChosen(const void* choice) const { Send(CHILD_FORMATION, FORMATION_MSG_MISSION_CHOSEN, choice); }
    void SetSelecting(u32 isSelecting) const { Send(CHILD_FORMATION, FORMATION_MSG_SELECTING, isSelecting); }
    void SetParty(u32 party) const { Send(CHILD_OBSERVE, OBSERVE_MSG_SET_PARTY, party); }
    void OnMembership(const u32& party) const {
        // The title can show the size of the own party, so only that party renews it; the height
        // is renewed for whichever party changed.
        if (party == PT_OWN_PARTY) PtFrameUpdateTitle();
        InvalidateSize();
    }

    // The remainder is 0 to 7, so the colour is 1 to 8 and never 0, which would take the tint
    // away.
    void ChangeTint() const { SetTint(RandU32() % 8 + 1); }
    void SetTint(u32 colorId) const {
        constexpr GrColor ALPHA = 190u << 24;
        // The team colour keeps its lower 24 bits and gets a fixed alpha of 190, or 0xBE:
        // 0xFF3366CC becomes 0xBE3366CC. Colour 0 sends 0.
        const GrColor color = colorId ? (ConstColorGetTeam(colorId) & 0xFFFFFF) | ALPHA : 0;
        FrameSendMsg(m_frameId, UI_DLG_MSG_SET_TINT, &color);
    }
    void PtFrameSetTeamColor(u32 partyIndex) const { SetTint(partyIndex ? MissionCliGetPartyColor(partyIndex) : 0); }

    void PtFrameUpdateTitle() const {
        constexpr u32 TEXT_PARTY = 1207, TEXT_PARTY_WITH_SIZE = 52068;
        // Starts as an empty string rather than null, because the first character is read below to
        // choose the plain title.
        const char16_t* title = m_observed ? PtGetPartyTitle(m_observed) : u"";
        if (Child(CHILD_FORMATION) && PtMapAllowsParty())
            title = TextEncodeIdArgs(TEXT_PARTY_WITH_SIZE,
                                     {{TEXT_NUM1, PtGetPartySize(PT_OWN_PARTY)}, {TEXT_NUM2, PtGetMapMaxPartySize()}});
        FrameSetTitle(m_frameId, title[0] ? title : TextEncodeId(TEXT_PARTY));
        if (HudIsGameMap()) UiInputShowHotkey(m_frameId, CONST_KEY_PARTY);
    }

    // Asks about the current target when it is a player or a hero. The answer comes later through
    // OnMenuChoice, so nothing in the party changes here.
    void PtFrameAskTargetAction() const {
        constexpr u32 TEXT_INVITE_PLAYER = 79597, TEXT_INVITE_AGENT = 79598, TEXT_REMOVE_PLAYER = 79599,
                      TEXT_REMOVE_AGENT = 79600;
        if (HudIsGameMap() || !PtMapAllowsParty()) return;
        const u32 target = AvGetTarget(), playerId = target ? AvGetPlayerId(target) : 0;
        // Without a target, or with one that is neither player nor hero, the request toggles the
        // party search instead.
        if (!target || (!playerId && !AvIsHero(target))) return FrameBroadcastMsg(UI_MSG_PARTY_SEARCH_TOGGLE);
        if (!Child(CHILD_FORMATION)) return;

        const auto ask = [&](u32 question, u32 accept, u32 action, u32 type, u32 id) {
            const char16_t* const name = playerId ? PtGetPlayerName(playerId) : PtGetAgentName(target);
            const PartyContextOptions options{TextEncodeIdArgs(question, {{TEXT_CODED1, name}}),
                                              TextEncodeId(accept),
                                              TextEncodeId(TEXT_CANCEL),
                                              {action, type, id}};
            FrameNotify(m_frameId, PARTY_WINDOW_NOTIFY_MENU, &options);
        };
        // A player is looked up by player id, a hero by agent id, and the type has to match the
        // kind of id.
        const PartySelection member = playerId ? PartySelection{MEMBER_TYPE_PLAYER, true, playerId}
                                               : PartySelection{MEMBER_TYPE_HENCHMAN, true, target};
        // A member who may not be removed gets no question at all; the invitation is only for
        // those outside the party.
        if (playerId ? PartyCliFindPlayer(PT_OWN_PARTY, playerId) : PartyCliFindHenchman(PT_OWN_PARTY, target)) {
            if (PtCanActOnSelection(member))
                ask(playerId ? TEXT_REMOVE_PLAYER : TEXT_REMOVE_AGENT, PT_TEXT_REMOVE, ACTION_REMOVE, member.memberType,
                    member.id);
        } else if (PtCanInviteAgent(target)) {
            // An invitation carries the agent id even for a player. For player 7 with agent 41 the
            // last word is 41 here, but 7 in a removal.
            ask(playerId ? TEXT_INVITE_PLAYER : TEXT_INVITE_AGENT, PT_TEXT_INVITE, ACTION_INVITE, MEMBER_TYPE_PLAYER,
                target);
        }
    }

    u32 m_observed = 0;  // the party that an observer sees here

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<FRAME_MSG_POST_CREATE, &CPtFrame::Dress>(),
                                             UiOn<FRAME_MSG_KEYMAP_CHANGED, &CPtFrame::PtFrameUpdateTitle>(),
                                             UiOn<PARTY_WINDOW_MSG_ASK_TARGET, &CPtFrame::PtFrameAskTargetAction>(),
                                             UiOn<PARTY_WINDOW_MSG_MENU_CHOICE, &CPtFrame::OnMenuChoice>(),
                                             UiOn<MSG_GET_PLACEMENT, &CPtFrame::GetPlacement>(),
                                             UiOn<PARTY_WINDOW_MSG_MISSION_CHOSEN, &CPtFrame::OnMissionChosen>(),
                                             UiOn<PARTY_WINDOW_MSG_SET_PARTY, &CPtFrame::SetParty>(),
                                             UiOn<PARTY_WINDOW_MSG_SELECTING, &CPtFrame::SetSelecting>(),
                                             UiOn<UI_MSG_PARTY_TINT, &CPtFrame::ChangeTint>(),
                                             PtOnMembership<&CPtFrame::OnMembership>()};
};

// The question itself, with a header and two buttons. Accepting only notifies the parent, while
// cancelling closes this frame.
class CPartyContextMenu : public CUiCtl {
    enum EChild : i32 { CHILD_HEADER, CHILD_ACCEPT, CHILD_CANCEL };

    void OnFrameCreate(FrameParam createParam) override {
        constexpr u32 BUTTON = CTL_BTN_STYLE_NO_BOX | CTL_BTN_STYLE_ASPECT_4_5;
        const auto& contextOptions = UiMsgAs<PartyContextOptions>(createParam.As<const void>());
        ASSERT(contextOptions.headerText);
        // The words are copied because the options belong to the sender and the choice is made
        // later.
        std::ranges::copy(contextOptions.words, m_words);
        const FrameId headerId = FrameCreate(m_frameId, UI_STYLE_IN_LAYOUT | CTL_TEXT_ML_STYLE_LIST_ANCHORS,
                                             CHILD_HEADER, CtlTextMlProc, contextOptions.headerText);
        CtlTextMlSetThirdColor(headerId, &UI_COLOR_TEXT);
        FrameCreate(m_frameId, BUTTON | CTL_BTN_STYLE_KEYS, CHILD_ACCEPT, UiCtlBtnProc, contextOptions.acceptText,
                    u"Accept");
        FrameCreate(m_frameId, BUTTON | CTL_BTN_STYLE_KEY_9, CHILD_CANCEL, UiCtlBtnProc, contextOptions.cancelText,
                    u"Cancel");
    }
    void OnFrameNotify(const FrameMsgNotify& notify) override {
        if (notify.notifyId != CTL_BTN_NOTIFY_CLICK) return;
        if (notify.childCode == CHILD_ACCEPT)
            FrameNotify(m_frameId, PARTY_MENU_NOTIFY_CHOICE, m_words);
        else if (notify.childCode == CHILD_CANCEL)
            FrameClose(m_frameId);
    }
    void Arrange(CUiRoom& room) override {
        room.Top(CHILD_HEADER);
        room.Gap(FrameGetTextHeight(m_frameId));
        // Buttons are placed from the right edge inwards, so cancel is outermost and accept stands
        // to its left.
        for (const i32 button : {CHILD_CANCEL, CHILD_ACCEPT})
            room.Right(button, {.minWidth = 100});
    }
    void OnFrameMeasure(const FrameMsgMeasure& measure) override {
        // The width offered is replaced by 300, so the header wraps there, while the height limit
        // is passed on.
        CUiCtl::OnFrameMeasure({{300, measure.maxSize.height}, measure.size});
    }

    u32 m_words[3] = {};
};

}  // namespace

u32 PtFrameProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CPtFrame>(hdr, msg, out);
}

u32 PtMinionWindowProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CPtMinionWindow>(hdr, msg, out);
}

u32 PartyContextMenuProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CPartyContextMenu>(hdr, msg, out);
}
