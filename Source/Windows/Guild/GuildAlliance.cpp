/*
 * Lists the guilds of an alliance in one category per state and offers the actions that fit the
 * selected guild. CGuildAlliance owns the selection and passes it down to the categories, whose
 * notifications come back through the list to OnCategory. A button that changes the alliance first
 * asks a question; the answer starts a transaction in Run, and the buttons stay disabled until its
 * reply. Changes in guild data lead to Refresh, which updates the categories, mends the selection
 * and ends in UpdateButtons.
 */
#include "Base/Str.h"
#include "Frame/Controls/CtlFrameList.h"
#include "Frame/Controls/CtlText.h"
#include "Frame/Dialog/DlgMsg.h"
#include "Text/ConstFont.h"
#include "Ui/Controls/UiCtlBtn.h"
#include "Ui/Controls/UiCtlDlg.h"
#include "Ui/Core/UiTabard.h"
#include "Windows/Guild/GuildUiInternal.h"

// The page of the alliance: its guilds by their state, what can be done about them, and invitations into another one.

namespace {

// A state serves as list item code and as creation parameter of its category, and it is also the
// index into TITLES in GetContents. A new state needs an entry in both tables.
constexpr u32 STATES[] = {GUILD_ALLIANCE_LEADER, GUILD_ALLIANCE_MEMBER, GUILD_ALLIANCE_INVITED};

// ---- One guild; value: its index ----

class CGuildAllianceMember : public CGuildRow {
    enum EChild : i32 { CHILD_TABARD, CHILD_FACTION, CHILD_TITLE, CHILD_JOIN_DATE };

    void OnFrameCreate(FrameParam guild) override {
        m_guild = guild.Value();
        SetTitle(GuildUiCreateLine(m_frameId, CHILD_TITLE, u"TxtTitle", TEXT_STYLE_HEADER_2));
        FrameSetMouseFlags(FrameCreate(m_frameId, UI_TABARD_STYLE_COMPACT, CHILD_TABARD, UiTabardProc, {}, u"Tabard"),
                           0, FRAME_ALL_FLAGS);
        GuildUiCreateLine(m_frameId, CHILD_FACTION, u"TxtFaction", TEXT_STYLE_BODY_DEEMPHASIS);
        GuildUiCreateLine(m_frameId, CHILD_JOIN_DATE, u"TxtJoinDate", TEXT_STYLE_BODY_DEEMPHASIS);
        FrameSetForm(m_frameId, u"GuildAllianceMember");
        Refresh();
    }

    void Refresh() override {
        constexpr u32 TEXT_POINTS = 34456, TEXT_INVITED = 31678, TEXT_JOINED = 566;
        const auto set = [this](i32 code, const char16_t* text) { CtlTextSetCodedText(Child(code), text); };
        u32 faction, points;
        GuildCliGetGuildFaction(m_guild, &faction, &points);
        set(CHILD_TITLE, GuildUiFormatName(GuildCliGetName(m_guild), GuildCliGetTag(m_guild)));
        set(CHILD_FACTION, TextEncodeIdArgs(TEXT_POINTS, {{TEXT_NUM1, points}}));
        GuildUiShowTabard(Child(CHILD_TABARD), m_guild);
        // Passing nullptr starts the walk, and a null result ends it. If the guild has no entry,
        // the date line stays as it was; an entry with date 0 hides it.
        for (const GuildAllianceEntry* entry = nullptr; (entry = GuildCliNextAllianceGuild(entry));) {
            if (entry->guild != m_guild) continue;
            FrameShow(Child(CHILD_JOIN_DATE), entry->joinDate);
            set(CHILD_JOIN_DATE, TextEncodeIdArgs(entry->state == GUILD_ALLIANCE_INVITED ? TEXT_INVITED : TEXT_JOINED,
                                                  {{TEXT_CODED1, GuildUiFormatDate(entry->joinDate)}}));
        }
    }

    u32 m_guild = 0;
};

// The child code of a row is its guild index. True means that the name of rowA sorts after that of
// rowB, so Wolves against Bears gives true; a guild without a name gives false in either order.
bool GuildAllianceCompare(FrameId rowA, FrameId rowB) {
    const char16_t *const a = GuildCliGetName(static_cast<u32>(FrameGetChildCode(rowA))),
                          *const b = GuildCliGetName(static_cast<u32>(FrameGetChildCode(rowB)));
    return a && b && StrCmp(a, b) > 0;
}

class CGuildAllianceCategory : public CGuildCategory {
public:
    // Hands over the address of the collapsed state in the guild context, so it is shared by the
    // three categories and survives the closing of the page.
    CGuildAllianceCategory()
        : CGuildCategory(&GuildContextGet().allianceCollapsed, UiCtlProc<CGuildAllianceMember>, GuildAllianceCompare) {}

private:
    Contents GetContents(u32 state) const override {
        constexpr u32 TITLES[] = {0, 506, 505, 504};
        constexpr u32 TEXT_COUNTED = 33692;
        constexpr u32 TEXT_INVITE = 514, TEXT_NO_FACTION = 33162, TEXT_NOT_LEADER = 33164, TEXT_NO_TABARD = 33165;
        Contents contents{.title = TextEncodeId(TITLES[state])};
        for (const GuildAllianceEntry* entry = nullptr; (entry = GuildCliNextAllianceGuild(entry));)
            if (entry->state == state) contents.rows.push_back(entry->guild);
        // One guild keeps the plain title; three get TEXT_COUNTED with the number 3. The plain
        // title is encoded into the new one before the assignment replaces it.
        if (contents.rows.size() > 1)
            contents.title =
                TextEncodeIdArgs(TEXT_COUNTED, {{TEXT_CODED1, contents.title}, {TEXT_NUM1, contents.rows.size()}});
        if (state != GUILD_ALLIANCE_INVITED) return contents;

        u32 faction, points;
        GuildCliGetGuildFaction(0, &faction, &points);
        contents.isKept = GuildCliIsAllianceLeader();
        // The first obstacle found is the one shown: an alliance leader with neither tabard nor
        // faction reads TEXT_NO_TABARD. TEXT_INVITE is left when none applies, and this alone
        // brings up the editor below.
        contents.help = !GuildCliIsAllianceLeader()                  ? TEXT_NOT_LEADER
                        : GuildCliGetStatus(0) < GUILD_STATUS_TABARD ? TEXT_NO_TABARD
                        : faction == GUILD_NO_FACTION                ? TEXT_NO_FACTION
                                                                     : TEXT_INVITE;
        if (contents.help == TEXT_INVITE) contents.editor = GUILD_INVITATION_ALLIANCE;
        return contents;
    }
};

class CGuildAlliance : public CUiCtl {
    enum EChild : i32 {
        CHILD_LIST,
        CHILD_TABARD,
        CHILD_INVITATIONS,
        CHILD_REMOVE,
        CHILD_LEAVE,
        CHILD_LEAVE_HALL,
        CHILD_CANCEL,
        CHILD_TRAVEL,
        CHILD_QUESTION,
    };

    void OnFrameCreate(FrameParam) override {
        constexpr u32 TEXT_REMOVE = 507, TEXT_TRAVEL = 508, TEXT_CANCEL_INVITATION = 509, TEXT_LEAVE_HALL = 512,
                      TEXT_LEAVE = 565;
        GuildUiCreateList(m_frameId, CHILD_LIST, nullptr, CtlFrameListProc);
        FrameCreate(m_frameId, UI_TABARD_STYLE_COMPACT | UI_TABARD_STYLE_FOLDS, CHILD_TABARD, UiTabardProc);
        GuildUiCreateButton(m_frameId, CHILD_CANCEL, nullptr, TEXT_CANCEL_INVITATION);
        GuildUiCreateButton(m_frameId, CHILD_REMOVE, nullptr, TEXT_REMOVE);
        GuildUiCreateButton(m_frameId, CHILD_LEAVE, nullptr, TEXT_LEAVE);
        // These two buttons exist only if the condition holds when the page is created, so code
        // that uses them has to check Child first.
        if (GuildUiIsVisitingHall()) GuildUiCreateButton(m_frameId, CHILD_LEAVE_HALL, nullptr, TEXT_LEAVE_HALL);
        if (GuildUiCanTravel()) GuildUiCreateButton(m_frameId, CHILD_TRAVEL, nullptr, TEXT_TRAVEL);
        for (const u32 state : STATES)
            CtlFrameListAddItem(Child(CHILD_LIST), 0, state, UiCtlProc<CGuildAllianceCategory>, state);
        Refresh();
    }

    void TellCategories(u32 msgId, FrameParam msg = {}) const {
        for (const u32 state : STATES)
            FrameSendMsg(CtlFrameListGetItemFrameId(Child(CHILD_LIST), state), msgId, msg);
    }

    // The categories reread their guilds before Select tells them which one is selected. A
    // selected guild that has left the alliance gives way to the leading guild.
    void Refresh() {
        TellCategories(GUILD_MSG_REFRESH);
        GuildUiShowTabard(Child(CHILD_TABARD), GuildCliGetAllianceLeaderGuild());
        // The list of invitations exists only while there are some. One already there is kept, not
        // created again.
        if (!GuildCliGetInvitationCount(GUILD_INVITATION_ALLIANCE))
            UiDestroyChild(m_frameId, CHILD_INVITATIONS);
        else if (!Child(CHILD_INVITATIONS))
            FrameCreate(m_frameId, 0, CHILD_INVITATIONS, GuildInvitationListProc, GUILD_INVITATION_ALLIANCE,
                        u"InviteList");
        const bool isStillThere = m_selectedGuildId && GuildCliGetAllianceState(m_selectedGuildId);
        Select(isStillThere ? m_selectedGuildId : GuildCliGetAllianceLeaderGuild());
    }

    // Replies to transactions begun elsewhere arrive here too, so only a matching id ends the
    // wait. Refresh then reaches UpdateButtons, which enables the buttons again.
    void OnReply(const UiMsgGuildReply& reply) {
        if (reply.transactionId == m_transactionId) m_transactionId = 0;
        Refresh();
    }

    // An open question must go when the selection changes, because Run acts on the guild selected
    // at the time of the answer. The categories are told even if the guild is the same, as Refresh
    // may have changed their rows.
    void Select(u32 guild) {
        if (std::exchange(m_selectedGuildId, guild) != guild)
            UiDestroyChild(m_frameId, CHILD_QUESTION);  // it was about another one
        TellCategories(GUILD_CATEGORY_MSG_SELECT, guild);
        UpdateButtons();
    }

    void UpdateButtons() const {
        // While nothing is selected or a transaction is under way, the buttons may be shown but
        // none is enabled.
        const bool isReady = m_selectedGuildId && !m_transactionId;
        const auto set = [&](i32 code, bool isShown, bool isPossible = true) {
            if (!Child(code)) return;
            FrameShow(Child(code), isShown);
            Enable(code, isShown && isReady && isPossible);
        };
        // A player who leads the leading guild and selects it sees the leave button disabled,
        // since isPossible is false, and no remove button, since the guild is his own. For his own
        // guild the travel button also gives way to the one for leaving the hall, if that exists.
        const u32 state = m_selectedGuildId ? GuildCliGetAllianceState(m_selectedGuildId) : GUILD_ALLIANCE_NONE;
        const bool isOwn = m_selectedGuildId && m_selectedGuildId == GuildCliGetPlayerGuild();
        const bool isInvited = state == GUILD_ALLIANCE_INVITED;
        set(CHILD_REMOVE, GuildCliIsAllianceLeader() && !isOwn && !isInvited);
        set(CHILD_LEAVE, isOwn && GuildCliGetPlayerRank() == GUILD_RANK_LEADER, state != GUILD_ALLIANCE_LEADER);
        set(CHILD_LEAVE_HALL, isOwn);
        set(CHILD_CANCEL, GuildCliIsAllianceLeader() && isInvited);
        set(CHILD_TRAVEL, !(isOwn && Child(CHILD_LEAVE_HALL)),
            GuildCliGetStatus(m_selectedGuildId) >= GUILD_STATUS_HALL && !isInvited);
        // Arrange skips hidden buttons, so a change in what is shown moves the others.
        FrameInvalidateLayout(m_frameId);
    }

    void OnFrameNotify(const FrameMsgNotify& notify) override {
        if (notify.childCode == CHILD_LIST) {
            // The list wraps what a category reports: the parameter of its own notification points
            // to the inner one.
            if (notify.notifyId == CTL_FRAME_LIST_NOTIFY_ITEM) OnCategory(*notify.param.As<const FrameMsgNotify>());
        } else if (notify.childCode == CHILD_QUESTION) {
            if (notify.notifyId == DLG_MSG_NOTIFY_BTN_6) Run();
        } else if (notify.notifyId == CTL_BTN_NOTIFY_CLICK) {
            OnClick(notify.childCode);
        }
    }

    void OnCategory(const FrameMsgNotify& notify) {
        if (notify.notifyId == GUILD_CATEGORY_NOTIFY_SELECT) {
            if (notify.param.Value() != m_selectedGuildId) Select(notify.param.Value());
            return;
        }
        // Any notification other than a selection acts like a click on the button shown for the
        // hall, and only if that is enabled. For an invited guild travel is disabled, so nothing
        // happens.
        const i32 code = IsShown(CHILD_LEAVE_HALL) ? CHILD_LEAVE_HALL : CHILD_TRAVEL;
        if (Child(code) && FrameIsEnabled(Child(code))) OnClick(code);
    }

    void OnClick(i32 code) {
        constexpr u32 TEXT_ASK_LEAVE = 597, TEXT_ASK_REMOVE = 612, TEXT_ASK_CANCEL = 1850;
        switch (code) {
            case CHILD_REMOVE:
                return Ask(TRANSACTION_REMOVE_ALLIANCE_GUILD, TEXT_ASK_REMOVE);
            case CHILD_LEAVE:
                return Ask(TRANSACTION_LEAVE_ALLIANCE, TEXT_ASK_LEAVE);
            case CHILD_CANCEL:
                return Ask(TRANSACTION_CANCEL_ALLIANCE_INVITE, TEXT_ASK_CANCEL);
            case CHILD_LEAVE_HALL:
                return FrameBroadcastMsg(UI_MSG_GUILD_LEAVE_HALL);
            case CHILD_TRAVEL:
                // Without a key for the guild no request goes out. Travelling and leaving the hall
                // need no question, unlike the three cases above.
                if (const GameKey* const key = GuildCliGetAllianceGuildKey(m_selectedGuildId))
                    FrameBroadcastMsg(UI_MSG_GUILD_TRAVEL_HALL, key);
        }
    }
    // The answer arrives later as a notification without the transaction, so it is kept in
    // m_askedTransaction for Run.
    void Ask(u32 transaction, u32 question) {
        m_askedTransaction = transaction;
        UiAsk(m_frameId, CHILD_QUESTION, DLG_MSG_STYLE_IMAGE_1,
              GuildUiAbout(question, GuildCliGetName(m_selectedGuildId)));
    }
    // Leaving names the leading guild of the alliance, while removing and cancelling name the
    // selected one. The selected guild is passed as the last argument in all three cases.
    // UpdateButtons then blocks further actions at once.
    void Run() {
        const u32 named =
            m_askedTransaction == TRANSACTION_LEAVE_ALLIANCE ? GuildCliGetAllianceLeaderGuild() : m_selectedGuildId;
        m_transactionId = GuildTransactionBegin(m_askedTransaction, GuildCliGetName(named), m_selectedGuildId);
        UpdateButtons();
    }

    // The order matters, as each part takes its place from what the earlier ones left: invitations
    // at the bottom, the buttons above them, the tabard at the right, and the list in the rest.
    void Arrange(CUiRoom& room) override {
        constexpr UiSize BUTTON{150, 24}, TABARD{64, 128}, INVITATIONS{.height = 130};
        room.Bottom(CHILD_INVITATIONS, INVITATIONS);
        for (const i32 code : {CHILD_TRAVEL, CHILD_LEAVE_HALL, CHILD_LEAVE, CHILD_REMOVE, CHILD_CANCEL}) {
            if (!IsShown(code)) continue;
            room.BottomLeft(code, BUTTON);
            room.Inset(4, FRAME_MARGIN_LEFT);
        }
        room.EndRow(FRAME_MARGIN_BOTTOM);
        room.Inset(4, FRAME_MARGIN_BOTTOM);
        if (IsShown(CHILD_TABARD)) {
            // Works on a copy, so that the gap above the tabard does not lower the list. The room
            // itself gives up 64 + 4 = 68 at the right.
            CUiRoom side = room;
            side.Gap(4);
            side.TopRight(CHILD_TABARD, TABARD);
            room.Inset(TABARD.width + 4, FRAME_MARGIN_RIGHT);
        }
        room.Rest(CHILD_LIST);
    }

    // Zero means that no guild is selected.
    u32 m_selectedGuildId = 0;
    u32 m_askedTransaction = TRANSACTION_NONE;
    u32 m_transactionId = 0;  // that is under way

public:
    // Rank and invitations are among the messages because the leave button depends on the player's
    // rank and the invitation list on their count.
    static constexpr UiHandler HANDLERS[] = {UiOn<UI_MSG_GUILD_ALLIANCE_ADD, &CGuildAlliance::Refresh>(),
                                             UiOn<UI_MSG_GUILD_ALLIANCE_REMOVE, &CGuildAlliance::Refresh>(),
                                             UiOn<UI_MSG_GUILD_ALLIANCE_CLEAR, &CGuildAlliance::Refresh>(),
                                             UiOn<UI_MSG_GUILD_RANK_CHANGED, &CGuildAlliance::Refresh>(),
                                             UiOn<UI_MSG_GUILD_INFO_UPDATED, &CGuildAlliance::Refresh>(),
                                             UiOn<UI_MSG_GUILD_INFO_ADDED, &CGuildAlliance::Refresh>(),
                                             UiOn<UI_MSG_GUILD_INVITATION_ADD, &CGuildAlliance::Refresh>(),
                                             UiOn<UI_MSG_GUILD_INVITATION_REMOVE, &CGuildAlliance::Refresh>(),
                                             UiOn<UI_MSG_GUILD_TRANSACTION_REPLY, &CGuildAlliance::OnReply>()};
};

}  // namespace

u32 GuildAllianceProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CGuildAlliance>(hdr, msg, out);
}
