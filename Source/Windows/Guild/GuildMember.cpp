/*
 * Draws one person of the guild roster as a row, with a tooltip of details and a menu of what the
 * player may do to that person. Row and tooltip keep just the member id and look the record up
 * each time, so they show current data. IsOffered alone decides by rank which commands exist, both
 * for enabling the menu button and for filling the menu. A chosen command other than a whisper is
 * stored in m_command, put to the player as a question, and begun as a transaction once confirmed.
 */
#include <algorithm>

#include "Base/Str.h"
#include "Frame/Controls/CtlText.h"
#include "Frame/Dialog/DlgMsg.h"
#include "Text/ConstFile.h"
#include "Text/ConstFont.h"
#include "Text/ConstTime.h"
#include "Ui/Controls/UiCtlDlg.h"
#include "Ui/Controls/UiCtlDropMenu.h"
#include "Ui/Controls/UiCtlPage.h"
#include "Ui/Controls/UiCtlTip.h"
#include "Windows/Friend/GmFriendsList.h"
#include "Windows/Guild/GuildUiInternal.h"

// A row of the roster, with its menu of commands and its tooltip.

namespace {

// A status without a text of its own reads as unknown.
const char16_t* GuildMemberPresenceText(const GuildMember& member) {
    const u32 text = GmFriendGetStatusText(member.onlineStatus);
    return TextEncodeId(text == TEXT_NONE ? TEXT_UNKNOWN : text);
}

// ---- The tooltip; value: member id ----

class CGuildMemberTip : public CUiCtl {
public:
    static constexpr FrameMsgProc BASE = UiCtlTipProc;

private:
    // The order is also the order from top to bottom, as Arrange walks the codes upwards. CHILDREN
    // is their count and must stay last.
    enum EChild : i32 { CHILD_NAME, CHILD_ALIAS, CHILD_JOINED, CHILD_INVITER, CHILD_TEXT, CHILD_PRESENCE, CHILDREN };

    void OnFrameCreate(FrameParam memberId) override {
        m_memberId = memberId.Value();
        // Every line is created up front, and Refresh then shows or hides it, so a member's
        // changes never call for new frames.
        for (i32 code = 0; code < CHILDREN; ++code)
            UiCreatePassive(m_frameId, UI_STYLE_IN_LAYOUT, code,
                            code == CHILD_NAME ? UiCtlHeaderTextProc : CtlTextProc);
        FrameSetMouseFlags(m_frameId, 0, FRAME_ALL_FLAGS);
        Refresh();
    }
    void OnFrameTimer(const FrameMsgTimer&) override { Refresh(); }
    void OnUpdate(const UiMsgGuildMemberUpdate& update) {
        // Updates come for other members too; the id picks out the one shown here.
        if (update.member->memberId == m_memberId) Refresh();
    }

    void Refresh() {
        constexpr u32 TEXT_INVITED = 553, TEXT_JOINED = 554, TEXT_INVITER = 555, TEXT_PRESENCE = 557, TEXT_ALIAS = 559,
                      TEXT_AWAY = 38395;
        constexpr f32 REFRESH_SECONDS = 30;
        const GuildMember* const member = GuildCliGetMember(m_memberId);
        // When the record is gone the tooltip keeps its last texts, and the timer is not started
        // again.
        if (!member) return;
        // Hiding does not spare the work: the text is built by the caller before the call, even
        // when it goes unused. It must therefore be possible to build it for any member.
        const auto set = [this](i32 code, bool isShown, const char16_t* text) {
            FrameShow(Child(code), isShown);
            if (isShown) CtlTextSetCodedText(Child(code), text);
        };
        // Below member rank the date is read as that of the invitation, and the member's text and
        // presence are left out. The alias line appears only when the two names differ, the
        // inviter only when one is recorded.
        const bool belongs = member->rank >= GUILD_RANK_MEMBER;
        set(CHILD_NAME, true, GuildUiAbout(TEXT_LITERAL, member->characterName));
        set(CHILD_ALIAS, StrCmp(member->name, member->characterName), GuildUiAbout(TEXT_ALIAS, member->name));
        set(CHILD_JOINED, true,
            TextEncodeIdArgs(belongs ? TEXT_JOINED : TEXT_INVITED,
                             {{TEXT_CODED1, GuildUiFormatDate(member->joinDate)}}));
        set(CHILD_INVITER, *member->thirdName, GuildUiAbout(TEXT_INVITER, member->thirdName));
        set(CHILD_TEXT, belongs && *member->text, member->text);
        set(CHILD_PRESENCE, belongs,
            TextEncodeIdArgs(member->offlineMinutes ? TEXT_AWAY : TEXT_PRESENCE,
                             {{TEXT_CODED1, GuildMemberPresenceText(*member)},
                              {TEXT_CODED2, ConstTimeFormatElapsed(GuildMemberGetOfflineSeconds(*member))}}));
        FrameRestartTimer(m_frameId, 0, REFRESH_SECONDS);
        // Lines may have come or gone, which moves all those below them.
        Rearrange();
    }

    void Arrange(CUiRoom& room) override {
        room.FitWidth();
        room.Inset(2, UI_EDGES_H);
        for (i32 code = 0; code < CHILDREN; ++code) {
            if (IsShown(code)) {
                room.Gap(2);
                room.Top(code);
                room.Gap(2);
            }
            // Sets the names apart from the details, whether or not the alias is shown. With a
            // text height of 14, the first detail stands 2 + 14 + 2 = 18 below the names, while
            // other neighbouring lines are 4 apart.
            if (code == CHILD_ALIAS) room.Gap(FrameGetTextHeight(m_frameId));
        }
    }

    u32 m_memberId = 0;

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<UI_MSG_GUILD_MEMBER_UPDATE, &CGuildMemberTip::OnUpdate>()};
};

// ---- The menu ----

struct CMenuButton : CUiCtl {
    static constexpr FrameMsgProc BASE = UiCtlMenuBtnProc;
    // The same as CELL below, so the picture is drawn unscaled. The row's Arrange reserves this
    // size too.
    static constexpr Size2f SIZE{32, 16};

    bool OnMessage(u32 msgId, FrameParam msg, void*) override {
        constexpr u32 FILE_BUTTON = 151338;
        // Offsets into a sheet of two by two cells: plain and lit in the upper row, disabled at
        // the lower left.
        constexpr Coord2u SHEET{64, 32}, CELL{32, 16}, PLAIN{0, 0}, LIT{32, 0}, DISABLED{0, 16};
        if (msgId != FRAME_MSG_DRAW_PART) return false;
        const auto& part = UiMsgAs<FrameMsgDrawPart>(msg);
        // Disabled wins over every part. Otherwise the picture part gets the plain cell and the
        // remaining parts the lit one.
        const Coord2u cell = !FrameIsEffectivelyEnabled(m_frameId)   ? DISABLED
                             : part.part == UI_MENU_BTN_PART_PICTURE ? PLAIN
                                                                     : LIT;
        // Parts below the highlight get no art here but still count as handled.
        if (part.part >= UI_MENU_BTN_PART_HIGHLIGHT)
            FrameAddArt(m_frameId, part.rect, ConstFileName(FILE_BUTTON), SHEET, cell, CELL, GR_TEXOP_BLEND, 0,
                        part.layer);
        return true;
    }
};

// Shares the command field with the transactions, so it must differ from each of those in
// s_commands.
constexpr u32 COMMAND_WHISPER = TRANSACTIONS;

struct Command {
    u32 command;  // EGuildTransaction, or the one above
    // A separator goes between offered commands of different sections, so rows of one section must
    // stand together.
    u32 section;  // of the menu
    // The question is 0 for a whisper, which is carried out without asking.
    u32 caption, question;
};
// The order is that of the menu. Each command may stand here once, as Choose is given the first
// match.
constexpr Command s_commands[] = {
    {COMMAND_WHISPER, 0, 443, 0},
    {TRANSACTION_CANCEL_MEMBER_INVITE, 1, 548, 616},
    {TRANSACTION_PROMOTE_OFFICER, 2, 568, 615},
    {TRANSACTION_REMOVE_GUEST, 2, 563, 611},
    {TRANSACTION_KICK_MEMBER, 2, 562, 613},
    {TRANSACTION_TRANSFER_LEADERSHIP, 2, 561, 609},
    {TRANSACTION_DEMOTE_OFFICER, 2, 560, 608},
    {TRANSACTION_LEAVE, 3, 564, 614},
    {TRANSACTION_DISBAND, 3, 567, 640},
};

bool IsPlayer(const GuildMember& member) {
    // The player's own name may still be null, and then no row counts as the player's.
    return GuildCliGetPlayerName() && !StrCmp(GuildCliGetPlayerName(), member.characterName);
}

bool IsOffered(u32 command, const GuildMember& member) {
    const u32 ownRank = GuildCliGetPlayerRank();
    // On the player's own row the only command is to leave, or for a leader to disband. Those two
    // fall to the default case for everyone else.
    if (IsPlayer(member))
        return ownRank >= GUILD_RANK_MEMBER &&
               command == (ownRank == GUILD_RANK_LEADER ? TRANSACTION_DISBAND : TRANSACTION_LEAVE);
    // Needs at least officer rank and a rank strictly above the other's. An officer thus gets
    // nothing but a whisper for another officer.
    const bool isAbove = ownRank >= GUILD_RANK_OFFICER && ownRank > member.rank;
    switch (command) {
        case COMMAND_WHISPER:
            return member.onlineStatus;
        case TRANSACTION_CANCEL_MEMBER_INVITE:
            return isAbove && member.rank == GUILD_RANK_INVITED;
        case TRANSACTION_PROMOTE_OFFICER:
            return isAbove && member.rank == GUILD_RANK_MEMBER;
        case TRANSACTION_REMOVE_GUEST:
            return isAbove && member.rank == GUILD_RANK_GUEST;
        case TRANSACTION_KICK_MEMBER:
            return isAbove && member.rank >= GUILD_RANK_MEMBER;
        case TRANSACTION_TRANSFER_LEADERSHIP:
            // The leader's own row has already returned above, so leadership cannot be handed to
            // oneself.
            return ownRank == GUILD_RANK_LEADER && member.rank >= GUILD_RANK_MEMBER;
        case TRANSACTION_DEMOTE_OFFICER:
            return isAbove && member.rank == GUILD_RANK_OFFICER;
        default:
            return false;
    }
}

u32 GetDisbandObstacle() {  // string id; 0: there is none
    constexpr u32 TEXT_HAS_MEMBERS = 641, TEXT_LEADS_ALLIANCE = 1852;
    // Leading an alliance is an obstacle only while another guild is in it; an alliance of just
    // the player's own guild passes. This is tested before the members, so it is the reason given
    // when both apply.
    for (const GuildAllianceEntry* entry = nullptr; (entry = GuildCliNextAllianceGuild(entry));)
        if (GuildCliIsAllianceLeader() && entry->guild != GuildCliGetPlayerGuild()) return TEXT_LEADS_ALLIANCE;
    // A count of one is no obstacle, two or more are.
    return GuildCliCountSeniorMembers() > 1 ? TEXT_HAS_MEMBERS : 0;
}

// ---- The row ----

class CGuildMember : public CUiCtl {
    enum EChild : i32 { CHILD_MENU, CHILD_NAME, CHILD_PRESENCE, CHILD_QUESTION };

    // The member must exist for as long as the row does. CGuildCategory::SetRows therefore deletes
    // the rows that have gone before it refreshes or sorts the others.
    const GuildMember& Member() const {
        const GuildMember* const member = GuildCliGetMember(m_memberId);
        ASSERT(member);
        return *member;
    }

    void OnFrameCreate(FrameParam memberId) override {
        m_memberId = memberId.Value();
        GuildUiCreateLine(m_frameId, CHILD_NAME, nullptr, TEXT_STYLE_BODY);
        // An invited person has no presence line. Refresh and Arrange test for the child instead
        // of asking for the rank again.
        if (Member().rank != GUILD_RANK_INVITED)
            GuildUiCreateLine(m_frameId, CHILD_PRESENCE, nullptr, TEXT_STYLE_BODY, nullptr, CTLTEXT_STYLE_RIGHT);
        const UiCtlDropMenuCreate menu{UiCtlProc<CMenuButton>, {}};
        FrameCreate(m_frameId, 0, CHILD_MENU, UiCtlDropMenuProc, &menu);
        FrameSetTip(m_frameId, 0, UiCtlProc<CGuildMemberTip>, m_memberId);
        // Right clicks have to reach the row, for OnFrameMouseDown opens the menu on them.
        FrameSetMouseFlags(m_frameId, FRAME_MOUSE_RIGHT, 0);
        Refresh();
    }

    void Refresh() {
        const GuildMember& member = Member();
        CtlTextSetCodedText(Child(CHILD_NAME), GuildUiAbout(TEXT_LITERAL, member.characterName));
        // With no command on offer the menu would open empty, so its button is disabled.
        Enable(CHILD_MENU,
               std::ranges::any_of(s_commands, [&](const Command& row) { return IsOffered(row.command, member); }));
        // The picture depends on the enabled state just set, so the button inside the menu control
        // has to be drawn again.
        FrameInvalidate(FrameGetRelative(Child(CHILD_MENU), FRAME_REL_CHILD_FIRST));
        if (!Child(CHILD_PRESENCE)) return;
        TimeDuration away;
        TimeSplitDuration(GuildMemberGetOfflineSeconds(member), &away);
        // Someone offline for less than the smallest unit that TimeSplitDuration yields has a
        // count of 0, and gets the presence text instead of a time.
        CtlTextSetCodedText(Child(CHILD_PRESENCE), member.onlineStatus || !away.count
                                                       ? GuildMemberPresenceText(member)
                                                       : ConstTimeFormatSimpleElapsed(away));
        for (const i32 code : {CHILD_NAME, CHILD_PRESENCE})
            CtlTextSetColor(Child(code), member.onlineStatus ? &PERSON_COLOR_ONLINE : &PERSON_COLOR_OFFLINE);
    }

    void OnFrameNotify(const FrameMsgNotify& notify) override {
        if (notify.childCode == CHILD_MENU && notify.notifyId == UI_DROP_MENU_NOTIFY_FILL) return FillMenu();
        // The result is dereferenced directly: the menu's values come from FillMenu, which adds
        // only commands of this table.
        if (notify.childCode == CHILD_MENU && notify.notifyId == UI_DROP_MENU_NOTIFY_CHOOSE)
            return Choose(*std::ranges::find(s_commands, notify.param.Value(), &Command::command));
        if (notify.childCode != CHILD_QUESTION || notify.notifyId != DLG_MSG_NOTIFY_BTN_6) return;
        const bool isAboutGuild = m_command == TRANSACTION_DISBAND || m_command == TRANSACTION_LEAVE;
        // Leaving and disbanding name the guild, the others the member. The transaction takes
        // name, while the caption and question show characterName.
        GuildTransactionBegin(m_command, isAboutGuild ? GuildCliGetName(0) : Member().name);
    }

    void FillMenu() const {
        const Command* last = nullptr;
        for (const Command& row : s_commands) {
            if (!IsOffered(row.command, Member())) continue;
            // Compares with the last command really added, so skipped sections leave no stray
            // separators. An online member seen by someone of higher rank may give whisper, then
            // promote and kick: one separator, after the whisper.
            if (last && last->section != row.section) Send(CHILD_MENU, UI_DROP_MENU_MSG_ADD_SEPARATOR);
            last = &row;
            // Disbanding stays in the menu when something prevents it, but greyed out and with the
            // reason as its caption.
            const u32 obstacle = row.command == TRANSACTION_DISBAND ? GetDisbandObstacle() : 0;
            const char16_t* const caption = obstacle ? GuildUiAbout(obstacle, GuildCliGetName(0))
                                                     : GuildUiAbout(row.caption, Member().characterName);
            UiCtlDropMenuAdd(Child(CHILD_MENU), {row.command, nullptr, nullptr, {}, caption}, !obstacle);
        }
    }

    void Choose(const Command& row) {
        if (row.command == COMMAND_WHISPER) return Whisper();
        // Kept until the question is confirmed, as the dialog's notice does not say which command
        // it was about.
        m_command = row.command;
        UiAsk(m_frameId, CHILD_QUESTION, DLG_MSG_STYLE_IMAGE_0, GuildUiAbout(row.question, Member().characterName));
    }
    void Whisper() const {
        // A double click comes here without passing IsOffered, and the member may have gone
        // offline since the menu was filled.
        if (Member().onlineStatus) FrameBroadcastMsg(UI_MSG_CHAT_WHISPER, Member().characterName);
    }
    void OnFrameMouseDown(const FrameMsgMouse& mouse) override {
        if (mouse.button) return Send(CHILD_MENU, UI_DROP_MENU_MSG_OPEN);
        if (UiIsDoubleClick(mouse)) Whisper();
    }

    void OnFrameRectChanged(const FrameMsgRect& rect) override {  // the tooltip goes where the screen has more room
        // The middle of the row decides. On a screen 1600 wide, a middle at 900 lies beyond 800
        // and counts as right.
        const bool isRight =
            FrameMapPoint(m_frameId, {rect.size.width / 2, 0}, FRAME_ROOT).x > FrameGetScreenSize().width / 2;
        FrameSetTipPlacement(m_frameId, FRAME_TIP_BOTTOM | (isRight ? FRAME_TIP_LEFT : FRAME_TIP_RIGHT),
                             FRAME_TIP_TOP | (isRight ? FRAME_TIP_RIGHT : FRAME_TIP_LEFT), {});
    }
    void OnFrameGetInsets(Rect4f& insets) override { insets = {0, 1, 0, 1}; }
    void Arrange(CUiRoom& room) override {
        constexpr f32 PRESENCE_WIDTH = 100;
        room.Inset(2, FRAME_MARGIN_LEFT);
        room.Left(CHILD_MENU, {CMenuButton::SIZE.width, CMenuButton::SIZE.height});
        room.Inset(4, FRAME_MARGIN_LEFT);
        if (Child(CHILD_PRESENCE)) room.Inset(8, FRAME_MARGIN_RIGHT);
        room.Right(CHILD_PRESENCE, {.width = PRESENCE_WIDTH});
        // Has to come last, as the name takes what the menu and the presence have left.
        room.RestOfRow(CHILD_NAME);
    }

    u32 m_memberId = 0;
    u32 m_command = TRANSACTION_NONE;  // that the player is being asked about

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<GUILD_MSG_REFRESH, &CGuildMember::Refresh>()};
};

}  // namespace

u32 GuildMemberRowProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CGuildMember>(hdr, msg, out);
}

// Adds the time since the record arrived to the minutes it came with, so the figure grows without
// new messages. With 5 minutes and an arrival 90000 ms ago it gives 90 + 300 = 390. A record with
// 0 minutes stays at 0. The sum is made in 64 bits and capped, so it cannot wrap in the u32
// result.
u32 GuildMemberGetOfflineSeconds(const GuildMember& member) {
    if (!member.offlineMinutes) return 0;
    const u64 seconds = (TimeGetMs() - member.arrivalMs) / 1000 + u64{member.offlineMinutes} * 60;
    return static_cast<u32>(std::min<u64>(seconds, ~0u));
}
