/*
 * Shows the guild invitations that a player holds, lets them be answered, and sends new ones from
 * a name field. A CGuildInvitationList holds one kind: it fills itself from the client's records,
 * then follows add, remove, reply and rank messages, each of which ends in UpdateButtons. An
 * answer to a member or alliance invitation begins a transaction, kept in m_pending until its
 * reply so that the invitation is not answered again meanwhile; a guest invitation broadcasts a
 * travel message instead. CGuildInviteEdit works in two steps, Ask and then the confirmed
 * question, with m_name carrying the name between them.
 */
#include <map>

#include "Base/Time.h"
#include "Frame/Controls/CtlEdit.h"
#include "Frame/Controls/CtlFrameList.h"
#include "Frame/Controls/CtlText.h"
#include "Frame/Dialog/DlgMsg.h"
#include "Game/Item/ItemCli.h"
#include "Game/Item/ItemInventory.h"
#include "Text/ConstFont.h"
#include "Ui/Controls/GmCtlEditReleaseFocus.h"
#include "Ui/Controls/UiCtlBtn.h"
#include "Ui/Controls/UiCtlDlg.h"
#include "Ui/Controls/UiCtlPage.h"
#include "Ui/Controls/UiCtlSkin.h"
#include "Ui/Controls/UiCtlStat.h"
#include "Ui/Core/UiError.h"
#include "Windows/Friend/GmFriendsList.h"
#include "Windows/Guild/GuildUiInternal.h"
#include "Windows/Item/GmGold.h"

// Invitations: those that have come, and the field that sends one.

namespace {

// ---- One that has come; value: its index ----

class CGuildInvitation : public CGuildRow {
    enum EChild : i32 { CHILD_GUILD, CHILD_INVITER, CHILD_TIME };

    void OnFrameCreate(FrameParam index) override {
        constexpr u32 TEXT_INVITER = 522;
        // The record is copied, so later refreshes do not depend on the client's own list. The
        // index must name an existing invitation, as the result is dereferenced at once.
        m_invitation = *GuildCliGetInvitation(index.Value());
        SetTitle(GuildUiCreateLine(m_frameId, CHILD_GUILD, u"TxtGuild", TEXT_STYLE_BODY,
                                   GuildUiFormatName(m_invitation.guildName, m_invitation.tag)));
        GuildUiCreateLine(m_frameId, CHILD_INVITER, u"TxtInviter", TEXT_STYLE_BODY_DEEMPHASIS,
                          TextEncodeIdArgs(TEXT_INVITER, {{TEXT_STR1, m_invitation.inviter},
                                                          {TEXT_CODED2, GuildUiFormatDate(m_invitation.date)}}));
        // Only guest invitations run out, so the other kinds get no time line and start no timer
        // here.
        if (m_invitation.kind == GUILD_INVITATION_GUEST) {
            GuildUiCreateLine(m_frameId, CHILD_TIME, u"TxtTime", TEXT_STYLE_BODY_DEEMPHASIS, nullptr,
                              CTLTEXT_STYLE_RIGHT);
            Refresh();
        }
        FrameSetForm(m_frameId, u"GuildInvitation");
    }
    void OnFrameTimer(const FrameMsgTimer&) override { Refresh(); }

    void Refresh() override {  // the time that a guest has left
        constexpr u32 TEXT_HOURS = 519, TEXT_MINUTES = 520;
        constexpr u64 GUEST_MINUTES = 480;
        constexpr f32 REFRESH_SECONDS = 30;
        // The age on arrival plus the whole minutes since then. With minutes at 100 and an arrival
        // 5 minutes ago, elapsed is 105 and left is 375. Capping elapsed at 480 keeps the unsigned
        // subtraction from wrapping, so left stops at 0.
        const u64 elapsed = u64{m_invitation.minutes} + (TimeGetMs() - m_invitation.arrivalMs) / 60000;
        const u64 left = GUEST_MINUTES - std::min(elapsed, GUEST_MINUTES);
        // Hours are rounded up: 375 minutes give (375 + 59) / 60 = 7, and exactly 60 give 1. From
        // 59 down to 0 the minutes themselves are shown.
        CtlTextSetCodedText(Child(CHILD_TIME), left < 60
                                                   ? TextEncodeIdArgs(TEXT_MINUTES, {{TEXT_NUM1, left}})
                                                   : TextEncodeIdArgs(TEXT_HOURS, {{TEXT_NUM1, (left + 59) / 60}}));
        // Each refresh starts the wait for the next one, so the text follows the clock without any
        // message.
        FrameRestartTimer(m_frameId, 0, REFRESH_SECONDS);
    }

    GuildInvitation m_invitation{};
};

// ---- All of one kind ----

class CGuildInvitationList : public CUiCtl {
    enum EChild : i32 { CHILD_HEADER, CHILD_LIST, CHILD_ACCEPT, CHILD_DECLINE, CHILD_NOTE };
    static constexpr u32 TEXT_NO_INVITATIONS = 62291, TEXT_WAY_TO_HALLS = 62396;

    void OnFrameCreate(FrameParam kind) override {
        // Indexed by the kind, so the create parameter must be 0, 1 or 2, and a new kind needs a
        // header here.
        constexpr u32 HEADERS[] = {517, 530, 27727};
        constexpr u32 TEXT_VISIT = 518, TEXT_ACCEPT = 528, TEXT_DECLINE = 529;
        m_kind = kind.Value();
        FrameCreate(m_frameId, CTLTEXT_STYLE_SINGLE_LINE | CTLTEXT_STYLE_VCENTER, CHILD_HEADER, UiCtlHeaderTextProc,
                    TextEncodeId(HEADERS[m_kind]), u"TxtHeader");
        m_listId = GuildUiCreateList(m_frameId, CHILD_LIST, u"ListInvites", CtlFrameListSelectProc,
                                     CTL_FRAME_LIST_STYLE_SELECT_NEIGHBOUR | CTL_FRAME_LIST_STYLE_AUTO_SELECT);
        AddText(CHILD_NOTE, TEXT_NO_INVITATIONS, {.color = UI_COLOR_DISABLED, .name = u"TxtNote"});
        m_acceptId = GuildUiCreateButton(m_frameId, CHILD_ACCEPT, u"BtnAccept",
                                         m_kind == GUILD_INVITATION_GUEST ? TEXT_VISIT : TEXT_ACCEPT);
        m_declineId = GuildUiCreateButton(m_frameId, CHILD_DECLINE, u"BtnDecline", TEXT_DECLINE);
        // Null starts the walk and null ends it. The walk covers every kind and Add picks out its
        // own. The list must exist by now, and both buttons before UpdateButtons runs.
        for (const GuildInvitation* invitation = nullptr; (invitation = GuildCliNextInvitation(invitation));)
            Add(*invitation);
        UpdateButtons();
    }

    void OnInvited(const UiMsgGuildInvitation& added) const {
        Add(*added.invitation);
        UpdateButtons();
    }
    void OnWithdrawn(const u32& index) const {
        Remove(index);
        UpdateButtons();
    }
    void OnReply(const UiMsgGuildReply& reply) {
        const u32 id = reply.transactionId;
        if (id == m_acceptTransactionId) m_acceptTransactionId = 0;
        // m_pending is keyed by invitation while a reply knows just its transaction, hence the
        // search by value. The reply to a transaction begun elsewhere matches no entry.
        std::erase_if(m_pending, [id](const auto& entry) { return entry.second == id; });
        UpdateButtons();
    }

    void Add(const GuildInvitation& invitation) const {
        // An invitation that comes again replaces its row instead of standing twice. One that
        // comes back under the same index as another kind just leaves this list.
        Remove(invitation.index);
        if (invitation.kind == m_kind)
            CtlFrameListAddItem(m_listId, 0, invitation.index, UiCtlProc<CGuildInvitation>, invitation.index);
    }
    void Remove(u32 index) const {
        // An index without a row here is ignored, as with an invitation of another kind.
        if (!CtlFrameListGetItemFrameId(m_listId, index)) return;
        CtlFrameListDeleteItem(m_listId, index);
        // The list may select another row once this one is gone. A press begun for the old row
        // must not end as an answer to the new one, so presses under way are dropped.
        for (const FrameId buttonId : {m_acceptId, m_declineId})  // they may answer the next one now
            FrameInvalidatePresses(buttonId);
    }

    const GuildInvitation* GetOpenSelection() const {  // null also while it is being answered
        u32 index;
        // The order of the tests matters: index has no value until CtlFrameListGetSelection has
        // returned true.
        return CtlFrameListGetSelection(m_listId, &index) && !m_pending.contains(index) ? GuildCliGetInvitation(index)
                                                                                        : nullptr;
    }

    // Works out from scratch what is shown and enabled, so it can be called after any change. It
    // must follow each change to the rows, the selection, m_pending or m_acceptTransactionId.
    void UpdateButtons() const {
        // A member invitation can always be declined, an alliance one only by the guild's leader,
        // and a guest one not at all.
        const bool mayDecline = m_kind == GUILD_INVITATION_MEMBER ||
                                (m_kind == GUILD_INVITATION_ALLIANCE && GuildCliGetPlayerRank() == GUILD_RANK_LEADER);
        const bool mayAccept = m_kind == GUILD_INVITATION_GUEST ? GuildUiCanTravel() : mayDecline;
        const bool isEmpty = CtlFrameListIsEmpty(m_listId);
        // Guest invitations are there but cannot be used from this place. The note then tells the
        // way to the halls instead of saying that there are none, and stands beside a list that
        // has rows.
        const bool isFarAway = m_kind == GUILD_INVITATION_GUEST && !mayAccept && !isEmpty;
        CtlTextSetCodedText(Child(CHILD_NOTE), TextEncodeId(isFarAway ? TEXT_WAY_TO_HALLS : TEXT_NO_INVITATIONS));
        FrameShow(Child(CHILD_NOTE), isEmpty || isFarAway);
        FrameShow(m_acceptId, mayAccept);
        FrameShow(m_declineId, mayDecline);
        // One acceptance at a time for the whole list, whichever row is selected. Declining is
        // held back only for the invitation that is being answered, so several can be declined in
        // a row.
        FrameEnable(m_acceptId, mayAccept && GetOpenSelection() && !m_acceptTransactionId);
        FrameEnable(m_declineId, mayDecline && GetOpenSelection());
        // The order of the tests picks the form: decline implies accept for the kinds that have
        // it, so Accept alone means a guest list. The last form is left for a guest list that is
        // empty and out of reach, and for an alliance list seen by someone who is not the leader.
        FrameSetForm(m_frameId, mayDecline  ? u"GuildInvitationList-AcceptDecline"
                                : mayAccept ? u"GuildInvitationList-Accept"
                                : isFarAway ? u"GuildInvitationList-FarAway"
                                            : u"GuildInvitationList");
    }

    void OnFrameNotify(const FrameMsgNotify& notify) override {
        // The Decline button is created last, so a zero m_declineId means that the controls are
        // not all there yet and UpdateButtons would work on missing ones.
        if (notify.notifyId < FRAME_NOTIFY_EX || !m_declineId) return;
        if (notify.childCode == CHILD_ACCEPT || notify.childCode == CHILD_DECLINE) {
            if (notify.notifyId == CTL_BTN_NOTIFY_CLICK) Answer(notify.childCode == CHILD_ACCEPT);
        } else if (notify.childCode != CHILD_LIST) {
            return;
        } else if (notify.notifyId == CTL_FRAME_LIST_NOTIFY_ITEM) {
            // Acting on a row counts as pressing Accept, and therefore only while that button is
            // enabled.
            if (FrameIsEnabled(m_acceptId)) Answer(true);
        } else if (notify.notifyId == CTL_FRAME_LIST_NOTIFY_SELECT ||
                   notify.notifyId == CTL_FRAME_LIST_NOTIFY_DESELECT) {
            UpdateButtons();
        }
    }

    void Answer(bool accepts) {
        // Asked again here, as it gives null when nothing is selected or the invitation already
        // has an answer under way.
        const GuildInvitation* const invite = GetOpenSelection();
        if (!invite) return;
        // A guest accepts by travelling. No transaction begins, so nothing is marked as pending
        // and the invitation stays open.
        if (m_kind == GUILD_INVITATION_GUEST) return FrameBroadcastMsg(UI_MSG_GUILD_TRAVEL_HALL, &invite->guildKey);
        const u32 type = m_kind == GUILD_INVITATION_MEMBER
                             ? (accepts ? TRANSACTION_ACCEPT_MEMBERSHIP : TRANSACTION_DECLINE_MEMBERSHIP)
                             : (accepts ? TRANSACTION_ACCEPT_ALLIANCE_INVITE : TRANSACTION_DECLINE_ALLIANCE_INVITE);
        const u32 id = GuildTransactionBegin(type, invite->guildName, invite->index);
        // An id of 0 counts as nothing begun: no entry is made, and after a failed acceptance
        // m_acceptTransactionId is 0 too, so the buttons stay usable.
        if (id) m_pending[invite->index] = id;
        if (accepts) m_acceptTransactionId = id;
        UpdateButtons();
    }

    u32 m_kind = 0;
    FrameId m_listId = 0, m_acceptId = 0, m_declineId = 0;
    // 0 while no acceptance is awaiting its reply.
    u32 m_acceptTransactionId = 0;
    std::map<u32, u32> m_pending;  // transactions, by invitation

public:
    // A change of rank matters because only the leader may answer alliance invitations.
    static constexpr UiHandler HANDLERS[] = {UiOn<UI_MSG_GUILD_INVITATION_ADD, &CGuildInvitationList::OnInvited>(),
                                             UiOn<UI_MSG_GUILD_INVITATION_REMOVE, &CGuildInvitationList::OnWithdrawn>(),
                                             UiOn<UI_MSG_GUILD_TRANSACTION_REPLY, &CGuildInvitationList::OnReply>(),
                                             UiOn<UI_MSG_GUILD_RANK_CHANGED, &CGuildInvitationList::UpdateButtons>()};
};

// ---- Sending one ----

constexpr struct InviteDef {
    // The row is chosen by the invite type given at creation, which also indexes
    // GUILD_INVITATION_COSTS, so the two tables must keep the same order.
    u32 maxChars;
    u32 transaction;
    u32 tooPoor, question;  // texts
} s_inviteDef[] = {{32, TRANSACTION_INVITE_ALLIANCE, 28231, 523},
                   {20, TRANSACTION_INVITE_GUEST, 28232, 524},
                   {20, TRANSACTION_INVITE_MEMBER, 28233, 525}};

class CGuildInviteEdit : public CUiCtl {
    enum EChild : i32 { CHILD_INVITE, CHILD_EDIT, CHILD_GOLD, CHILD_TOO_POOR, CHILD_QUESTION };
    // Size of m_name and the limit for reading the field, so it must not be less than the largest
    // maxChars in s_inviteDef.
    static constexpr u32 MOST_CHARS = 32;

    void OnFrameCreate(FrameParam createParam) override {
        const u32 inviteType = createParam.Value();
        ASSERT(inviteType < arrsize(s_inviteDef));
        m_def = &s_inviteDef[inviteType];
        m_cost = GUILD_INVITATION_COSTS[inviteType];
        // Starts disabled because the field is empty; the edit's change notice enables it once
        // there is text.
        m_buttonId = FrameCreate(m_frameId, FRAME_STYLE_DISABLED, CHILD_INVITE, UiCtlPlusBtnProc, {}, u"BtnInvite");
        m_editId =
            FrameCreate(m_frameId, PERSON_NAME_EDIT_STYLES, CHILD_EDIT, GmCtlEditReleaseFocusProc, {}, u"EditInvite");
        CtlEditSetMaxChars(m_editId, m_def->maxChars);
        FrameSendMsg(
            FrameCreate(m_frameId, GM_GOLD_STYLE_LEFT | GM_GOLD_STYLE_PRICE, CHILD_GOLD, GmGoldProc, {}, u"Gold"),
            GM_GOLD_MSG_SET_AMOUNT, m_cost);
        FrameSetForm(m_frameId, u"GuildInviteEdit");
        FrameSetMouseFlags(m_frameId, 0, FRAME_ALL_FLAGS);
    }

    void OnFrameNotify(const FrameMsgNotify& notify) override {
        const auto is = [&](i32 code, u32 notifyId) { return notify.childCode == code && notify.notifyId == notifyId; };
        // The length serves as the flag: 0 disables the button, anything else enables it.
        if (is(CHILD_EDIT, CTL_EDIT_NOTIFY_CHANGED)) return FrameEnable(m_buttonId, CtlEditGetTextLength(m_editId));
        if (is(CHILD_EDIT, CTL_EDIT_NOTIFY_ENTER) || is(CHILD_INVITE, CTL_BTN_NOTIFY_CLICK)) return Ask();
        if (!is(CHILD_QUESTION, DLG_MSG_NOTIFY_BTN_6)) return;
        // The field can be emptied before the transaction begins because m_name holds its own
        // copy, taken by Ask. The name sent is thus the one in the question, not what the field
        // holds now.
        CtlEditSetText(m_editId, u"");
        FrameEnable(m_buttonId, false);
        GuildTransactionBegin(m_def->transaction, m_name);
    }

    void Ask() {
        CtlEditGetText(m_editId, MOST_CHARS, m_name);
        // Enter reaches this point even when the button is disabled, so an empty field has to be
        // turned away here.
        if (!*m_name) return;
        FrameSetFocus(0);  // else it comes back when the question is answered
        // Both go, whichever was shown last, so that an old error or question does not stand
        // beside the new one and its child code is free again.
        UiDestroyChild(m_frameId, CHILD_TOO_POOR);
        UiDestroyChild(m_frameId, CHILD_QUESTION);
        const auto about = [this](u32 text, u32 gold) {
            return TextEncodeIdArgs(text, {{TEXT_CODED1, ItemCliFormatGold(gold, 0)}, {TEXT_STR2, m_name}});
        };
        // The error names what is missing, the question the full price. With a cost of 100 and 70
        // gold the error says 30. The comparison also keeps the unsigned subtraction from
        // wrapping.
        if (ItemCliGetGold() < m_cost)
            UiErrorShowText(m_frameId, CHILD_TOO_POOR, about(m_def->tooPoor, m_cost - ItemCliGetGold()), false, false);
        else
            UiAsk(m_frameId, CHILD_QUESTION, DLG_MSG_STYLE_IMAGE_1, about(m_def->question, m_cost));
    }

    const InviteDef* m_def = nullptr;
    u32 m_cost = 0;
    FrameId m_buttonId = 0, m_editId = 0;
    // Written by Ask and read when the question is confirmed.
    char16_t m_name[MOST_CHARS] = {};  // that the player is being asked about
};

class CInvitationsPage : public CUiCtl {
    enum EChild : i32 { CHILD_TITLE, CHILD_TEXT, CHILD_MEMBER, CHILD_GUEST };

    void OnFrameCreate(FrameParam) override {
        constexpr u32 TEXT_TITLE = 526, TEXT_HOW = 527;
        // Guest invitations are for everyone, so this list comes before the test for a guild. A
        // player in a guild gets nothing more, as the title, the text and the member invitations
        // are for those without one. The choice is made once, at creation.
        FrameCreate(m_frameId, 0, CHILD_GUEST, GuildInvitationListProc, GUILD_INVITATION_GUEST, u"InviteGuest");
        if (GuildCliGetPlayerGuild()) return FrameSetForm(m_frameId, u"GuildInviteIncoming-Guilded");
        CtlTextSetColor(
            GuildUiCreateLine(m_frameId, CHILD_TITLE, u"TxtCreateTitle", TEXT_STYLE_HEADER_2, TextEncodeId(TEXT_TITLE)),
            &PERSON_COLOR_ONLINE);
        FrameCreate(m_frameId, 0, CHILD_TEXT, CtlTextProc, TextEncodeId(TEXT_HOW), u"TxtCreate");
        FrameCreate(m_frameId, 0, CHILD_MEMBER, GuildInvitationListProc, GUILD_INVITATION_MEMBER, u"InviteMember");
        FrameSetForm(m_frameId, u"GuildInviteIncoming-Unguilded");
    }
};

}  // namespace

// The classes above are local to this file; this proc and the two below are how frames of them are
// created from outside.
u32 GuildInvitationsPageProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CInvitationsPage>(hdr, msg, out);
}

u32 GuildInvitationListProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CGuildInvitationList>(hdr, msg, out);
}

u32 GuildInviteEditProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CGuildInviteEdit>(hdr, msg, out);
}
