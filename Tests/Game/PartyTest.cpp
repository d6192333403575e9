/*
 * Plays party messages to a client and checks the UI messages, the commands sent and the PartyCli
 * getters. The fixture first makes party 4, with player 1 in it, the client's own and leaves no UI
 * message behind, so each test sees only its own. Getters take 0 for the own party. Many tests
 * send the own party's message again with a field changed, since that is how the server answers a
 * request. Handlers set in m_onUiMsg mostly cast without looking at the id, so only messages of
 * the expected type may come while they are in place.
 */
#include "Game/GameRun.h"
#include "Game/Mission/MissionWire.h"
#include "Game/Party/PartyCli.h"
#include "Game/Party/PartyEnter.h"
#include "Game/Party/PartySearch.h"
#include "Game/Party/PartyWire.h"

namespace {

// Number, leader and mode stay the same, so a repeated message differs from the fixture's only in
// the two arguments.
PartyMsgOwn MakeOwn(u32 isActive = 0, u32 entering = 0) {
    return {.party = 4, .isLeader = 1, .isActive = isActive, .mode = 0, .entering = entering};
}

class PartyTest : public testing::Test {
protected:
    PartyTest() {
        run.Receive(PartyMsgPlayer{.party = 4, .playerNumber = 1, .calledTarget = 0, .flags = PARTY_PLAYER_PRESENT});
        run.Receive(MakeOwn());
        run.TakeUiMsgs();
    }
    CGameRun run;
};

}  // namespace

TEST_F(PartyTest, MembersComeAndGo) {
    run.Receive(PartyMsgPlayer{.party = 4, .playerNumber = 2, .calledTarget = 0, .flags = 0});
    // One message that changes three things raises a UI message for each, in the order present,
    // ready, target.
    run.Receive(PartyMsgPlayer{
        .party = 4, .playerNumber = 2, .calledTarget = 55, .flags = PARTY_PLAYER_PRESENT | PARTY_PLAYER_READY});
    EXPECT_EQ(run.TakeUiMsgs(), (MsgIds{UI_MSG_PARTY_PLAYER_ADDED, UI_MSG_PARTY_PLAYER_PRESENT,
                                        UI_MSG_PARTY_PLAYER_READY, UI_MSG_PARTY_CALLED_TARGET}));
    EXPECT_EQ(PartyCliGetPlayerCount(0), 2u);
    EXPECT_TRUE(PartyCliIsPlayerReady(0, 2));
    EXPECT_EQ(PartyCliGetLatestCaller()->playerNumber, 2u);

    run.Receive(PartyMsgHenchman{.party = 4, .agentId = 80, .name = u"Ida", .words = {}});
    run.Receive(PartyMsgHero{.party = 4, .agentId = 90, .ownerNumber = 1, .heroId = 3, .level = 20});
    run.TakeUiMsgs();
    u32 state, id;
    MsgIds slots;
    // The order is not that of arrival: player 1 is followed by his hero 90, then comes player 2,
    // and the henchman 80 is last though he came before the hero.
    for (u32 slot = 0; PartyCliGetSlot(slot, &state, &id); ++slot)
        slots.push_back(id);
    EXPECT_EQ(slots, (MsgIds{1, 90, 2, 80}));  // the players have no agents here

    // The call ends before its caller is removed, so the interface can still look him up by then.
    run.Receive(PartyMsgPlayerGone{.party = 4, .playerNumber = 2});
    EXPECT_EQ(run.TakeUiMsgs(), (MsgIds{UI_MSG_PARTY_CALLED_TARGET, UI_MSG_PARTY_PLAYER_REMOVED}));
    EXPECT_FALSE(PartyCliGetLatestCaller());
    // An agent id of 0 takes the henchman away although his own is 80.
    run.Receive(PartyMsgHenchmanGone{.party = 4, .agentId = 0});
    EXPECT_EQ(PartyCliGetHenchmanCount(0), 0u);

    // Another party shows by its number.
    run.m_onUiMsg = [](u32, const void* msg, void*) {
        EXPECT_EQ(static_cast<const UiMsgPartyPlayer*>(msg)->party, 5u);
    };
    run.Receive(PartyMsgPlayer{.party = 5, .playerNumber = 9, .calledTarget = 0, .flags = 0});
}

TEST_F(PartyTest, CallsAreHeardByTheirPartyAndByWhoeverWatches) {
    const auto call = [this](u32 party, u32 playerNumber, u32 target) {
        run.Receive(PartyMsgPlayer{
            .party = party, .playerNumber = playerNumber, .calledTarget = target, .flags = PARTY_PLAYER_PRESENT});
        return run.TakeUiMsgs();
    };
    // Brings the opponent in without a target, so that his next message changes nothing but the
    // call.
    call(5, 9, 0);
    call(4, 1, 55);
    EXPECT_EQ(call(5, 9, 66), MsgIds()) << "of an opponent";
    EXPECT_EQ(PartyCliGetLatestCaller()->playerNumber, 1u);

    // An empty message leaves the client without a party of its own, and the observer flag lets it
    // hear the calls of others.
    run.Receive(PartyMsgOwn{});
    run.Receive(MissionMsgPlayer{.playerNumber = 3, .flags = MISSION_PLAYER_OBSERVER, .serverTime = 800'000'060});
    run.TakeUiMsgs();
    // The target 66 was kept even though nobody was told, so 0 is already a change, and so are the
    // two after it.
    for (const u32 target : {0u, 77u, 78u})
        EXPECT_EQ(call(5, 9, target), (MsgIds{UI_MSG_PARTY_CALLED_TARGET})) << target;
    EXPECT_EQ(PartyCliGetLatestCaller(4)->playerNumber, 1u);
    EXPECT_EQ(PartyCliGetLatestCaller(5)->playerNumber, 9u);
    run.Receive(PartyMsgPlayerGone{.party = 5, .playerNumber = 9});
    EXPECT_EQ(run.TakeUiMsgs(), (MsgIds{UI_MSG_PARTY_CALLED_TARGET, UI_MSG_PARTY_PLAYER_REMOVED}));
    EXPECT_FALSE(PartyCliGetLatestCaller(5));
}

TEST_F(PartyTest, InvitationsNeedKnownMembersAndEndWithEitherParty) {
    // Nobody of party 6 is known yet, so there is no one to show and the invitation raises
    // nothing.
    run.Receive(PartyMsgInvitation{.party = 6, .isOutgoing = 1});
    EXPECT_EQ(run.TakeUiMsgs(), MsgIds());
    run.Receive(PartyMsgPlayer{.party = 6, .playerNumber = 9, .calledTarget = 0, .flags = 0});
    run.Receive(PartyMsgInvitation{.party = 6, .isOutgoing = 1});
    EXPECT_EQ(run.TakeUiMsgs(), (MsgIds{UI_MSG_PARTY_PLAYER_ADDED, UI_MSG_PARTY_INVITE_OUT_ADDED}));
    // False asks for invitations sent, true for those received. The second argument is a place in
    // the list, and the answer 0 means none.
    EXPECT_EQ(PartyCliGetInvitation(false, 0), 6u);
    EXPECT_TRUE(PartyCliIsPlayerInvited(9));
    run.Receive(PartyMsgGone{.party = 6});
    EXPECT_EQ(run.TakeUiMsgs(), (MsgIds{UI_MSG_PARTY_INVITE_REMOVED}));
    EXPECT_EQ(PartyCliGetInvitation(false, 0), 0u);

    run.Receive(PartyMsgPlayer{.party = 7, .playerNumber = 9, .calledTarget = 0, .flags = 0});
    run.Receive(PartyMsgInvitation{.party = 7, .isOutgoing = 0});
    EXPECT_EQ(PartyCliGetInvitation(true, 0), 7u);
    // The invitation was to party 4. With the own party now 8 it goes, although party 7 is still
    // there.
    run.Receive(PartyMsgOwn{.party = 8, .isLeader = 1, .isActive = 0, .mode = 0, .entering = 0});
    EXPECT_EQ(PartyCliGetInvitation(true, 0), 0u);
}

TEST_F(PartyTest, OneRequestAtATimeAndALockWhileItHolds) {
    PartyCliRequestActivate();
    EXPECT_EQ(run.TakeSentIds(), (MsgIds{PartyCmdActivate::FIELDS[0]}));
    // The activation has no answer yet, so both calls are refused on the spot, each with its own
    // UI message, and nothing is sent.
    PartyCliEnterMission(1);
    EXPECT_EQ(run.TakeUiMsgs(), (MsgIds{UI_MSG_PARTY_ENTER_ANSWER}));
    PartyCliCancelEnter();
    EXPECT_EQ(run.TakeUiMsgs(), (MsgIds{UI_MSG_PARTY_REFUSED}));
    EXPECT_EQ(run.TakeSentIds(), MsgIds());

    // A window joins its battle from inside the answer.
    run.Receive(PartyMsgBattle{
        .battleId = 3, .type = 1, .name = u"Tarn", .number = 0, .tournamentId = 0, .numbers = {}, .ticketType = 0});
    run.TakeUiMsgs();
    run.m_onUiMsg = [](u32 msgId, const void*, void*) {
        // This works only if the client forgets the answered request before it raises the message.
        // Otherwise the join would be refused as a second request.
        if (msgId == UI_MSG_PARTY_ACTIVE_CHANGED) PartyCliJoinBattle(3, u"");
    };
    run.Receive(MakeOwn(1));
    EXPECT_EQ(run.TakeUiMsgs(), (MsgIds{UI_MSG_PARTY_LOCK_CHANGED, UI_MSG_PARTY_ACTIVE_CHANGED}));
    EXPECT_EQ(run.TakeSentIds(), (MsgIds{PartyCmdJoinBattle::FIELDS[0]}));
    EXPECT_TRUE(PartyCliIsBusy());
    // The lock holds while either isActive or entering is set, so passing from one to the other
    // must not open it.
    run.Receive(MakeOwn(0, 1));  // from one into the other
    EXPECT_TRUE(PartyCliIsBusy());
    run.Receive(MakeOwn());
    EXPECT_FALSE(PartyCliIsBusy());

    PartyCliRequestActivate();  // and joins friends before the answer, which is then nobody's
    run.Receive(PartyMsgOwn{.party = 8, .isLeader = 0, .isActive = 0, .mode = 0, .entering = 0});
    run.Receive(PartyMsgOwn{.party = 8, .isLeader = 1, .isActive = 0, .mode = 0, .entering = 0});
    // Drops what was sent before the change of party, so that the command found below can only be
    // the new one. It goes out because the change from 4 to 8 ended the wait for the old answer.
    run.TakeSentIds();
    PartyCliRequestActivate();
    EXPECT_EQ(run.TakeSentIds(), (MsgIds{PartyCmdActivate::FIELDS[0]}));
}

TEST_F(PartyTest, TheModeIsConfirmed) {
    PartyCliSetMode(1);
    // The choice shows at once, before the server has confirmed it. The choice and two equal
    // confirmations raise one UI message in all.
    EXPECT_EQ(PartyCliGetMode(), 1u);
    PartyMsgOwn own = MakeOwn();
    own.mode = 1;
    run.Receive(own);
    run.Receive(own);
    EXPECT_EQ(run.TakeUiMsgs(), (MsgIds{UI_MSG_PARTY_MODE_CHANGED}));
}

TEST_F(PartyTest, TheMissionListIsAskedForOnce) {
    run.Receive(PartyMsgMissionList{.mapCount = 1,
                                    .mapIds = {1},
                                    .foeCount = 0,
                                    .foes = {},
                                    .nameCount = 0,
                                    .names = {},
                                    .descriptionCount = 0,
                                    .descriptions = {}});
    EXPECT_EQ(run.TakeUiMsgs(), (MsgIds{UI_MSG_PARTY_ENTER_ANSWER}));  // nothing to choose from
    // The list without foes was not kept as an answer, so this request has to go to the server.
    PartyCliRequestMissionList();
    EXPECT_EQ(run.TakeSentIds(), (MsgIds{PartyCmdMissionList::FIELDS[0]}));
    run.Receive(PartyMsgMissionList{.mapCount = 1,
                                    .mapIds = {1},
                                    .foeCount = 1,
                                    .foes = {7},
                                    .nameCount = 1,
                                    .names = {100},
                                    .descriptionCount = 1,
                                    .descriptions = {101}});
    EXPECT_EQ(run.TakeUiMsgs(), (MsgIds{UI_MSG_MISSION_LIST}));
    run.m_onUiMsg = [](u32, const void* msg, void*) {
        const PartyMissionList& list = *static_cast<const UiMsgMissionList*>(msg)->list;
        EXPECT_EQ(list.mapIds.Count(), 1u);
        // Foes, names and descriptions come in arrays of their own and are joined by their place:
        // foe 7 gets the description 101.
        EXPECT_EQ(list.foes[0].description, 101u);
    };
    // Now the kept list is shown again and no command is sent.
    PartyCliRequestMissionList();
    EXPECT_EQ(run.TakeUiMsgs(), (MsgIds{UI_MSG_MISSION_LIST}));
    EXPECT_EQ(run.TakeSentIds(), MsgIds());
}

TEST_F(PartyTest, TheSearchBoardTellsWhatMoved) {
    PartyMsgSearchEntry entry = {};
    entry.searchId = 12;
    run.Receive(entry);
    run.Receive(PartyMsgSearchRequest{.searchId = 12, .request = PARTY_SEARCH_REQUEST_FROM});
    EXPECT_TRUE(PartyCliSearchHasRequestFrom(12));
    run.TakeUiMsgs();
    MsgIds changes;
    run.m_onUiMsg = [&](u32, const void* msg, void*) {
        changes.push_back(static_cast<const UiMsgSearchEntry*>(msg)->changes);
    };
    entry.size = 2;
    run.Receive(entry);
    // The size stays at 2, so the added SEARCH_ENTRY_MOVED is due to the sort key alone.
    entry.sortKey = 5;
    run.Receive(entry);
    EXPECT_EQ(changes, (MsgIds{SEARCH_ENTRY_REDRAW, SEARCH_ENTRY_REDRAW | SEARCH_ENTRY_MOVED}));
    run.m_onUiMsg = nullptr;
    // The request goes with its entry, so that a later one with the same number doesn't inherit
    // it.
    run.Receive(PartyMsgSearchGone{.searchId = 12});
    EXPECT_FALSE(PartyCliSearchHasRequestFrom(12));
    EXPECT_FALSE(PartyCliGetSearchEntry(12));
}
