#include "Base/Str.h"
#include "Game/GameRun.h"
#include "Game/Guild/GuildCli.h"
#include "Game/Guild/GuildWire.h"
#include "Text/ConstMission.h"

namespace {

GuildMsgRecord MakeRecord(u32 guild, u32 status, u32 faction = 0, u32 points = 0) {
    GuildMsgRecord record = {};
    record.guild = guild;
    StrCopy(record.name, u"Keepers of the Tarn", arrsize(record.name));
    StrCopy(record.tag, u"Tarn", arrsize(record.tag));
    record.status = status;
    record.faction = faction;
    record.factionPoints = points;
    return record;
}
GuildMsgOwn MakeOwn(u32 guild, u32 rank) {
    return {.guild = guild, .key = {{1, 2, 3, 4}}, .rank = rank, .playerName = u"Anna", .hallMapId = 4};
}

class GuildTest : public testing::Test {
protected:
    GuildTest() {
        run.Receive(MakeRecord(3, 20));
        run.Receive(MakeOwn(3, GUILD_RANK_OFFICER));
        run.Receive(GuildMsgLoaded{});
        run.TakeUiMsgs();
    }
    ~GuildTest() override { ClientResetLoginState(); }
    CGameRun run;
};

}  // namespace

TEST_F(GuildTest, IsKnownByIndexAndByZero) {
    EXPECT_EQ(GuildCliGetTag(0), GuildCliGetTag(3));
    EXPECT_TRUE(GuildCliGetTabard(0));
    EXPECT_EQ(GuildCliGetHallMapId(), MISSIONS);  // not yet
    run.Receive(MakeRecord(3, 40));
    EXPECT_EQ(run.TakeUiMsgs(), (MsgIds{UI_MSG_GUILD_INFO_UPDATED, UI_MSG_GUILD_STATUS_CHANGED}));
    EXPECT_EQ(GuildCliGetHallMapId(), 4u);

    run.Receive(MakeOwn(0, GUILD_RANK_NONE));
    EXPECT_EQ(run.TakeUiMsgs(), (MsgIds{UI_MSG_GUILD_RESET, UI_MSG_GUILD_RANK_CHANGED}));
    EXPECT_TRUE(GuildCliIsLoaded());
    EXPECT_FALSE(GuildCliGetTabard(0));
    EXPECT_EQ(GuildCliGetStatus(3), 40u);
}

TEST_F(GuildTest, MembersAreEnumeratedWhileTheyChange) {
    GuildMsgMember member = {};
    for (const u32 memberId : {5, 2, 9}) {
        member.memberId = memberId;
        member.rank = GUILD_RANK_MEMBER;
        run.Receive(member);
    }
    member.onlineStatus = 1;
    run.Receive(member);
    EXPECT_EQ(run.TakeUiMsgs(), (MsgIds{UI_MSG_GUILD_MEMBER_ADD, UI_MSG_GUILD_MEMBER_ADD, UI_MSG_GUILD_MEMBER_ADD,
                                        UI_MSG_GUILD_MEMBER_UPDATE}));
    MsgIds ids;
    for (const GuildMember* next = nullptr; (next = GuildCliNextMember(next));)
        ids.push_back(next->memberId);
    EXPECT_EQ(ids, (MsgIds{2, 5, 9}));
    EXPECT_EQ(GuildCliCountSeniorMembers(), 3u);
}

TEST_F(GuildTest, WhoJoinsHasNotJustComeOnline) {
    GuildMsgMember member = {};
    member.memberId = 5;
    member.rank = GUILD_RANK_INVITED;
    run.Receive(member);
    u32 before = 0;
    run.m_onUiMsg = [&](u32, const void* msg, void*) {
        before = static_cast<const UiMsgGuildMemberUpdate*>(msg)->previousOnlineStatus;
    };
    member.rank = GUILD_RANK_MEMBER;
    member.onlineStatus = 1;
    run.Receive(member);
    run.m_onUiMsg = {};
    EXPECT_EQ(before, 1u);
}

TEST_F(GuildTest, TheAllianceCountsPointsOfItsOwnFaction) {
    run.Receive(MakeRecord(3, 40, 1, 100));
    run.Receive(MakeRecord(4, 40, 1, 30));
    run.Receive(MakeRecord(5, 40, 0, 500));
    run.Receive(MakeRecord(6, 40, 1, 7));
    u32 faction, points;
    GuildCliGetAllianceFaction(&faction, &points);
    EXPECT_EQ(points, 100u);
    run.Receive(GuildMsgAlliance{.guild = 3, .joinDate = 0, .state = GUILD_ALLIANCE_MEMBER});
    run.Receive(GuildMsgAlliance{.guild = 4, .joinDate = 0, .state = GUILD_ALLIANCE_LEADER});
    run.Receive(GuildMsgAlliance{.guild = 5, .joinDate = 0, .state = GUILD_ALLIANCE_MEMBER});
    run.Receive(GuildMsgAlliance{.guild = 6, .joinDate = 0, .state = GUILD_ALLIANCE_INVITED});
    GuildCliGetAllianceFaction(&faction, &points);
    EXPECT_EQ(faction, 1u);
    EXPECT_EQ(points, 130u);
    EXPECT_FALSE(GuildCliIsAllianceLeader());
}

TEST_F(GuildTest, CommandsNeedARank) {
    MsgIds results;
    run.m_onUiMsg = [&](u32 msgId, const void* msg, void*) {
        if (msgId == UI_MSG_GUILD_TRANSACTION_REPLY)
            results.push_back(static_cast<const UiMsgGuildReply*>(msg)->result);
    };
    GuildCliDemoteOfficer(u"Bert", 1);
    GuildCliInvite(u"Others", GUILD_INVITATION_ALLIANCE, 2);
    GuildCliAcceptInvitation(77, 3);
    EXPECT_EQ(results, (MsgIds{25, 25, 17}));
    EXPECT_EQ(run.TakeSentIds(), MsgIds());
    GuildCliInvite(u"Cora", GUILD_INVITATION_MEMBER, 4);
    EXPECT_EQ(run.TakeSent<GuildCmdInvite>().transactionId, 4u);
    run.Receive(GuildMsgReply{.transactionId = 4, .result = 0});
    EXPECT_EQ(results.back(), 0u);
}
