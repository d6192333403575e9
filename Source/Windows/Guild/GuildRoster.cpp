#include <tuple>

#include "Base/Str.h"
#include "Base/Time.h"
#include "Frame/Controls/CtlFrameList.h"
#include "Ui/Core/UiTabard.h"
#include "Windows/Guild/GuildUiInternal.h"

// The page of the members, by rank.

namespace {

constexpr u32 RANKS[] = {GUILD_RANK_LEADER, GUILD_RANK_OFFICER, GUILD_RANK_MEMBER, GUILD_RANK_INVITED,
                         GUILD_RANK_GUEST};

// Who is online, then who has been away the shortest, as the rows say it, then those of whom that isn't known.
auto GetPresenceOrder(const GuildMember& member) {
    TimeDuration away{};
    if (!member.onlineStatus) TimeSplitDuration(GuildMemberGetOfflineSeconds(member), &away);
    return std::tuple(!member.onlineStatus, !member.onlineStatus && !member.offlineMinutes, away.unit, away.count);
}

bool GuildMemberCompare(FrameId rowA, FrameId rowB) {
    const GuildMember *const lhsMember = GuildCliGetMember(static_cast<u32>(FrameGetChildCode(rowA))),
                             *const rhsMember = GuildCliGetMember(static_cast<u32>(FrameGetChildCode(rowB)));
    ASSERT(lhsMember && rhsMember);
    const auto a = GetPresenceOrder(*lhsMember), b = GetPresenceOrder(*rhsMember);
    return a != b ? a > b : StrCmp(lhsMember->characterName, rhsMember->characterName) > 0;
}

class CGuildMemberCategory : public CGuildCategory {
public:
    CGuildMemberCategory()
        : CGuildCategory(&GuildContextGet().memberCollapsed, GuildMemberRowProc, GuildMemberCompare) {}

private:
    Contents GetContents(u32 rank) const override {
        constexpr u32 TEXT_INVITE = 516, TEXT_OFFICERS_INVITE = 36693;
        constexpr u32 TEXT_INVITE_GUEST = 515, TEXT_OFFICERS_INVITE_GUESTS = 36694, TEXT_NO_HALL = 36695;
        Contents contents;
        u32 online = 0;
        for (const GuildMember* member = nullptr; (member = GuildCliNextMember(member));) {
            if (member->rank != rank) continue;
            contents.rows.push_back(member->memberId);
            online += member->onlineStatus != 0;
        }
        contents.title = GetTitle(rank, online, contents.rows.size());

        const bool isOfficer = GuildCliGetPlayerRank() >= GUILD_RANK_OFFICER;
        const bool hasHall = GuildCliGetStatus(0) >= GUILD_STATUS_HALL;
        contents.isKept = isOfficer && rank < GUILD_RANK_MEMBER;
        if (rank == GUILD_RANK_INVITED) {
            contents.help = isOfficer ? TEXT_INVITE : TEXT_OFFICERS_INVITE;
            if (isOfficer) contents.editor = GUILD_INVITATION_MEMBER;
        } else if (rank == GUILD_RANK_GUEST) {
            contents.help = !isOfficer ? TEXT_OFFICERS_INVITE_GUESTS : hasHall ? TEXT_INVITE_GUEST : TEXT_NO_HALL;
            if (isOfficer && hasHall) contents.editor = GUILD_INVITATION_GUEST;
        }
        return contents;
    }

    static const char16_t* GetTitle(u32 rank, u32 online, std::size_t total) {
        constexpr u32 TITLES[GUILD_RANKS] = {0, 35881, 36692, 36696, 36699, 36697};
        constexpr u32 TEXT_COUNTED = 33692, TEXT_ONLINE_OF = 35880;
        const char16_t* const title = TextEncodeId(TITLES[rank]);
        if (!total || rank == GUILD_RANK_LEADER) return title;
        if (rank == GUILD_RANK_INVITED)
            return TextEncodeIdArgs(TEXT_COUNTED, {{TEXT_CODED1, title}, {TEXT_NUM1, total}});
        return TextEncodeIdArgs(TEXT_ONLINE_OF, {{TEXT_CODED1, title}, {TEXT_NUM1, online}, {TEXT_NUM2, total}});
    }
};

class CGuildRoster : public CUiCtl {
    enum EChild : i32 { CHILD_MEMBERS, CHILD_TABARD };
    static constexpr f32 REFRESH_SECONDS = 60;

    void OnFrameCreate(FrameParam) override {
        m_listId = GuildUiCreateList(m_frameId, CHILD_MEMBERS, u"Members", CtlFrameListProc);
        m_tabardId = FrameCreate(m_frameId, UI_TABARD_STYLE_COMPACT | UI_TABARD_STYLE_FOLDS, CHILD_TABARD, UiTabardProc,
                                 {}, u"Tabard");
        FrameSetForm(m_frameId, u"GuildRoster");
        for (const u32 rank : RANKS)
            CtlFrameListAddItem(m_listId, 0, rank, UiCtlProc<CGuildMemberCategory>, rank);
        GuildUiShowTabard(m_tabardId, 0);
        FrameSetTimer(m_frameId, 0, REFRESH_SECONDS);
    }
    void OnFrameTimer(const FrameMsgTimer& timer) override {
        Refresh();
        FrameSetTimer(m_frameId, timer.code, REFRESH_SECONDS);
    }
    void Refresh() const {
        for (const u32 rank : RANKS)
            FrameSendMsg(CtlFrameListGetItemFrameId(m_listId, rank), GUILD_MSG_REFRESH);
        GuildUiShowTabard(m_tabardId, 0);
    }

    FrameId m_listId = 0, m_tabardId = 0;

public:
    static constexpr UiHandler HANDLERS[] = {UiOn<UI_MSG_GUILD_MEMBER_ADD, &CGuildRoster::Refresh>(),
                                             UiOn<UI_MSG_GUILD_MEMBER_REMOVE, &CGuildRoster::Refresh>(),
                                             UiOn<UI_MSG_GUILD_MEMBER_UPDATE, &CGuildRoster::Refresh>(),
                                             UiOn<UI_MSG_GUILD_RANK_CHANGED, &CGuildRoster::Refresh>(),
                                             UiOn<UI_MSG_GUILD_INFO_ADDED, &CGuildRoster::Refresh>(),
                                             UiOn<UI_MSG_GUILD_INFO_UPDATED, &CGuildRoster::Refresh>()};
};

}  // namespace

u32 GuildRosterProc(const FrameHdr* hdr, const void* msg, void* out) {
    return UiCtlProc<CGuildRoster>(hdr, msg, out);
}
