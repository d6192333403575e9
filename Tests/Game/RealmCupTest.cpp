#include "Base/Time.h"
#include "Game/Chat/ChatConstWire.h"
#include "Game/Chat/ChatWire.h"
#include "Game/Mission/MissionWire.h"
#include "Game/RingPlay.h"
#include "Realm/Game/Missions.h"

// The tournament of the Ring: for seven minutes teams register, then two rounds of four minutes follow.

namespace {

constexpr u32 SALT_MINE = 3, CUP = 3, SECOND = 1000, MINUTE = 60 * SECOND;
constexpr u32 TEXT_ROUND_BEGINS = 62257, TEXT_LEADER_JOINS = 62286, TEXT_CUP_MISSED = 62352, TEXT_CUP_GOES_ON = 62356,
              TEXT_NOT_REGISTERED = 62365;
constexpr MissionCmdTravelToMap TO_THE_QUAY{
    .mapId = QUAY, .territory = -3, .district = 0, .language = 255, .fromGame = 1};

struct CupPlay {
    CupPlay() {
        LoadSampleWorld(m_realm);
        Wait(1);
    }

    void Wait(u32 ms) { GameCall(&GameHooks::step, m_realm, m_now += ms); }
    void Register(std::initializer_list<CTestPlayer*> leaders) {
        Come(leaders);
        Wait(7 * MINUTE);
    }
    void Come(std::initializer_list<CTestPlayer*> leaders) {
        for (CTestPlayer* const leader : leaders)
            Queue(*leader, BATTLE_OF_CUP);
    }

    const Cup& GetCup() { return *CupFind(m_realm, CUP); }
    const Tournament::Party& GetTeam(u32 index) { return GetCup().tournament.parties.at(index); }
    CText GetName() { return GetCup().tournament.texts; }
    bool HasRead(CTestPlayer& player, const CText& text) {  // in the chat
        ChatMsgText line{.commType = COMM_SYSTEM, .codedText = {}};
        text.CopyTo(line.codedText);
        return player.HasHeard(line);
    }
    bool IsThrough(CTestPlayer& player) {
        return HasRead(player, {TEXT_CUP_GOES_ON, {{TEXT_CODED1, GetName().Get()}, {TEXT_NUM1, 2}, {TEXT_NUM2, 2}}});
    }

    // Whether her game, which has just begun, is offered under that heading.
    static bool IsWatchedAs(CTestPlayer& spectator, const Player& player, u32 kind) {
        spectator.Ask(MissionCmdObserveList{});
        MissionMsgObserveGame game{};
        game.gameKey = player.number;
        game.mapId = THE_RING;
        game.minutes = 1;
        game.kind = kind;
        game.teamCount = 2;
        TArray<u8> head;
        MsgEncode(&head, MissionMsgObserveGame::FIELDS, &game, sizeof game);
        constexpr u32 BYTES = 2 + 4 + 4 + 2 + 1;  // as far as the kind
        const TArray<u8> heard = spectator.TakeHeard();
        return !std::ranges::search(heard, std::span(head.Data(), BYTES)).empty();
    }

    CRealm m_realm;
    u32 m_now = 0;
};

class RealmCup : public testing::Test, protected CupPlay {};

}  // namespace

TEST_F(RealmCup, WhoWinsAllRoundsWinsIt) {
    constexpr u32 TEXT_CUP_WON = 62280, CUP_MATCH = 8, CUP_FINAL = 9;
    CTestPlayer anna(m_realm, ANNA, RING_FIELD), tormod(m_realm, TORMOD, RING_FIELD);
    EXPECT_EQ(GetCup().period, CUP_REGISTRATION);
    Queue(anna, BATTLE_OF_CUP);
    EXPECT_EQ(GetTeam(0).name, ANNA);
    EXPECT_FALSE(CupGetMatch(*anna));
    EXPECT_TRUE(anna.HasHeard(MissionMsgTournamentJoined{.tournamentId = CUP, .instance = 1}));

    for (const u32 round : {1, 2}) {
        Wait(7 * MINUTE);
        ASSERT_TRUE(CupGetMatch(*anna)) << round;
        EXPECT_EQ(GetCup().round, round);
        Queue(anna, BATTLE_OF_CUP);
        tormod.Forget();
        Wait(5 * MINUTE);
        EXPECT_EQ(GetCup().round, round) << "it waits for her";
        const PartyMsgBattle over{.battleId = BATTLE_OF_CUP,
                                  .type = 10,
                                  .name = {},
                                  .number = 0,
                                  .tournamentId = CUP,
                                  .numbers = {round == 1 ? 5u : 1u},  // minutes, of which this round has none left
                                  .ticketType = 0};
        EXPECT_TRUE(tormod.HasHeard(over)) << round;
        anna.Pass(WAIT + 1);
        anna.FollowTravel();
        EXPECT_TRUE(IsWatchedAs(tormod, *anna, round == 1 ? CUP_MATCH : CUP_FINAL)) << round;
        HoldFlag(anna, 150);
        EXPECT_EQ(GetTeam(0).won, round);
        EXPECT_EQ(IsThrough(anna), round == 1);
        anna.FollowTravel();
    }
    anna.CutOff();
    Wait(MINUTE);
    anna.ComeBack();
    Wait(50);
    EXPECT_TRUE(HasRead(anna, {TEXT_CUP_WON, {{TEXT_CODED1, GetName().Get()}, {TEXT_NUM1, 2000}}}));
    EXPECT_EQ(GetCup().period, CUP_OVER);
    EXPECT_EQ(GetTeam(0).status, 13u) << "the winner";
    EXPECT_TRUE(anna.HasHeard(MissionMsgTournamentJoined{.tournamentId = CUP, .instance = 0}));
    Wait(2 * MINUTE);
    EXPECT_EQ(GetCup().period, CUP_REGISTRATION);
    EXPECT_TRUE(GetCup().tournament.parties.empty());
}

TEST_F(RealmCup, ListsTheWinnerFirstAndBesideHimWhomHeBeat) {
    constexpr u32 WINNER = 13;
    CTestPlayer anna(m_realm, ANNA, RING_FIELD);
    Queue(anna, BATTLE_OF_CUP);  // and doesn't come, though she is the first of them
    while (GetCup().period != CUP_OVER)
        Wait(MINUTE);
    MissionMsgTournamentParty first{};
    first.tournamentId = CUP;
    first.instance = first.opponent = first.isCategory1 = first.place = 1;
    first.scores[0][0] = 2;
    first.scores[0][5] = 6;
    first.status = WINNER;
    const auto& parties = GetCup().tournament.parties;
    StrCopy(first.name, std::ranges::find(parties, WINNER, &Tournament::Party::status)->name.c_str(),
            arrsize(first.name));
    anna.Ask(MissionCmdTournamentParties{.tournamentId = CUP, .instance = 1, .version = 0});
    EXPECT_TRUE(anna.HasHeard(first));
}

// ---- The call ----

TEST_F(RealmCup, CallsTheWholeParty) {
    CTestPlayer anna(m_realm, ANNA, RING_FIELD), tormod(m_realm, TORMOD, RING_FIELD);
    Join(tormod, anna);
    ASSERT_EQ(tormod->party, anna->party);
    tormod.Forget();
    Register({&anna});

    const auto hasHeard = [&](MissionMsgRedirect call) {
        call.seconds = GetCup().nextTime - TimeGetSeconds();
        return tormod.HasHeard(call) || (++call.seconds, tormod.HasHeard(call));  // a second may have begun
    };
    MissionMsgRedirect call{.codedText = {}, .word = 0, .tournamentId = CUP, .seconds = 0, .flags = 4};
    CText(TEXT_LEADER_JOINS, {{TEXT_CODED1, GetName().Get()}, {TEXT_STR2, ANNA}}).CopyTo(call.codedText);
    EXPECT_TRUE(hasHeard(call));
    tormod.Forget();
    tormod.Ask(PartyCmdLeave{});
    EXPECT_TRUE(
        tormod.HasHeard(MissionMsgRedirect{.codedText = {}, .word = 0, .tournamentId = CUP, .seconds = 0, .flags = 4}));
    EXPECT_TRUE(tormod.HasHeard(MissionMsgTournamentJoined{.tournamentId = CUP, .instance = 0}));
}

TEST_F(RealmCup, WhoeverComesBackReadsThatHisTeamIsRegistered) {
    constexpr u32 TEXT_REGISTERED = 62285;
    CTestPlayer anna(m_realm, ANNA, RING_FIELD), tormod(m_realm, TORMOD, RING_FIELD);
    Join(tormod, anna);
    Come({&anna});
    const auto hasRead = [&](u32 minutes) {
        const bool has = HasRead(tormod, {TEXT_REGISTERED, {{TEXT_CODED1, GetName().Get()}, {TEXT_NUM1, minutes}}});
        tormod.Forget();
        return has;
    };
    EXPECT_TRUE(hasRead(6));
    Wait(2 * MINUTE);
    EXPECT_FALSE(hasRead(4)) << "once";
    tormod.CutOff();
    tormod.ComeBack();
    EXPECT_TRUE(hasRead(4));
}

TEST_F(RealmCup, NobodyIsInTwoTeams) {
    CTestPlayer anna(m_realm, ANNA, RING_FIELD), tormod(m_realm, TORMOD, RING_FIELD),
        cleo(m_realm, u"Cleo", RING_FIELD);
    Come({&tormod, &anna});
    tormod.Ask(PartyCmdInvitePlayer{.playerNumber = cleo->number});
    cleo.Ask(PartyCmdAcceptInvitation{.party = tormod->party->number});
    tormod.Ask(PartyCmdLeave{});
    cleo.Ask(PartyCmdInvitePlayer{.playerNumber = tormod->number});
    tormod.Ask(PartyCmdAcceptInvitation{.party = cleo->party->number});
    Come({&cleo});
    EXPECT_EQ(GetCup().tournament.parties.size(), 2u) << "he has come with his team";
    cleo.Ask(PartyCmdInvitePlayer{.playerNumber = anna->number});
    anna.Ask(PartyCmdAcceptInvitation{.party = cleo->party->number});
    Wait(7 * MINUTE);
    EXPECT_EQ(GetTeam(0).name, TORMOD);
    EXPECT_NE(GetTeam(1).name, ANNA);
}

TEST_F(RealmCup, WhoHasLeftAPartyInBattleLeadsHisOwnTeam) {
    constexpr u32 UNRATED = 2;
    CTestPlayer anna(m_realm, ANNA, RING_FIELD), cleo(m_realm, u"Cleo Reed", RING_FIELD);
    Join(cleo, anna);
    Come({&anna});
    Queue(anna, UNRATED);
    anna.Pass(WAIT + 1);
    anna.FollowTravel();
    cleo.FollowTravel();
    ASSERT_EQ(cleo->mapId, THE_RING);
    cleo.Ask(MissionCmdTravelReturn{.fromGame = 0});
    cleo.FollowTravel();
    Register({&cleo});
    EXPECT_TRUE(CupGetMatch(*anna));
    EXPECT_TRUE(CupGetMatch(*cleo));
}

TEST_F(RealmCup, ATeamStaysWithWhoeverHasRegisteredItForHimself) {
    CTestPlayer anna(m_realm, ANNA, RING_FIELD), cleo(m_realm, u"Cleo Reed", RING_FIELD);
    Come({&cleo});
    Join(cleo, anna);
    anna.CutOff();
    anna.ComeBack();
    Wait(1);
    cleo.Ask(PartyCmdLeave{});
    const CText notRegistered(TEXT_NOT_REGISTERED, {{TEXT_CODED1, GetName().Get()}});
    EXPECT_TRUE(HasRead(anna, notRegistered));
    EXPECT_FALSE(HasRead(cleo, notRegistered));
    Wait(7 * MINUTE);
    EXPECT_TRUE(CupGetMatch(*cleo));
    EXPECT_FALSE(CupGetMatch(*anna));
}

TEST_F(RealmCup, ATeamThatTravelsStaysRegistered) {
    CTestPlayer anna(m_realm, ANNA, RING_FIELD), tormod(m_realm, TORMOD, RING_FIELD);
    Join(tormod, anna);
    Come({&anna});
    const auto reads = [&](CTestPlayer& player) {
        return HasRead(player, {TEXT_NOT_REGISTERED, {{TEXT_CODED1, GetName().Get()}}});
    };
    EXPECT_FALSE(reads(anna) || reads(tormod));
    anna.Ask(TO_THE_QUAY);
    ASSERT_TRUE(anna->isLeaving && tormod->isLeaving);
    EXPECT_FALSE(reads(anna) || reads(tormod));
    for (CTestPlayer* const player : {&tormod, &anna}) {
        player->FollowTravel();
        EXPECT_TRUE(player->HasHeard(MissionMsgTournamentJoined{.tournamentId = CUP, .instance = 1}));
    }
}

TEST_F(RealmCup, WhoeverLeadsTheCaptainsPartyPlaysForHisTeam) {
    CTestPlayer anna(m_realm, ANNA, RING_FIELD), cleo(m_realm, u"Cleo Reed", RING_FIELD);
    Come({&cleo});
    Join(cleo, anna);
    Wait(7 * MINUTE);
    EXPECT_TRUE(HasRead(anna, {TEXT_ROUND_BEGINS, {{TEXT_CODED1, GetName().Get()}, {TEXT_STR2, ANNA}}}));
    Queue(anna, BATTLE_OF_CUP);
    Win(anna);
    EXPECT_EQ(GetTeam(0).won, 1u);
}

TEST_F(RealmCup, APartyDoesntSetOutWithoutTheCaptainOfItsTeam) {
    CTestPlayer anna(m_realm, ANNA, RING_FIELD), cleo(m_realm, u"Cleo Reed", RING_FIELD);
    Come({&cleo});
    Join(cleo, anna);
    Wait(7 * MINUTE);
    Queue(anna, BATTLE_OF_CUP);
    cleo.Ask(PartyCmdLeave{});
    anna.Pass(WAIT + 1);
    EXPECT_FALSE(anna->isLeaving);
    Queue(cleo, BATTLE_OF_CUP);
    Win(cleo);
    EXPECT_EQ(GetTeam(0).won, 1u);
}

TEST_F(RealmCup, WhoeverIsOutCanGoOnWithAnotherTeam) {
    CTestPlayer anna(m_realm, ANNA, RING_FIELD), tormod(m_realm, TORMOD, RING_FIELD);
    Register({&tormod, &anna});
    Queue(tormod, BATTLE_OF_CUP);
    Wait(4 * MINUTE);
    Join(tormod, anna);
    ASSERT_EQ(GetCup().round, 2u);
    Queue(anna, BATTLE_OF_CUP);
    Win(anna);
    EXPECT_EQ(GetTeam(0).won, 2u);
}

TEST_F(RealmCup, APartyIsRegisteredOnceAlsoWhileItsLeaderIsAway) {
    CTestPlayer anna(m_realm, ANNA, RING_FIELD), cleo(m_realm, u"Cleo Reed", RING_FIELD);
    Join(cleo, anna);
    Come({&anna});
    anna.CutOff();
    Come({&cleo});
    EXPECT_EQ(GetCup().tournament.parties.size(), 1u);
    EXPECT_TRUE(cleo.HasHeard(PartyMsgBattle{.battleId = BATTLE_OF_CUP,
                                             .type = 7,  // which waits for its round
                                             .name = {},
                                             .number = 0,
                                             .tournamentId = CUP,
                                             .numbers = {},
                                             .ticketType = 0}));
    Wait(7 * MINUTE);
    EXPECT_TRUE(HasRead(cleo, {TEXT_ROUND_BEGINS, {{TEXT_CODED1, GetName().Get()}, {TEXT_STR2, u"Cleo Reed"}}}));
    anna.ComeBack();
    EXPECT_TRUE(CupGetMatch(*anna));
}

TEST_F(RealmCup, WhoeverLeadsAPartyWhileItsLeaderIsAwayPlaysForHim) {
    for (const bool comesBack : {false, true}) {
        CupPlay play;
        CTestPlayer anna(play.m_realm, ANNA, RING_FIELD), cleo(play.m_realm, u"Cleo Reed", RING_FIELD);
        Join(cleo, anna);
        play.Register({&anna});
        anna.CutOff();
        Queue(cleo, BATTLE_OF_CUP);
        if (comesBack) {
            anna.ComeBack();
            EXPECT_TRUE(MissionIsSettingOut(*cleo->party)) << "it is her match still";
        }
        Win(cleo);
        EXPECT_EQ(play.GetTeam(0).won, 1u) << comesBack;
    }
}

TEST_F(RealmCup, APartyStaysRegisteredWhoeverOfItIsAway) {
    CTestPlayer anna(m_realm, ANNA, RING_FIELD), cleo(m_realm, u"Cleo Reed", RING_FIELD),
        tormod(m_realm, TORMOD, RING_FIELD);
    Join(cleo, anna);
    Join(tormod, anna);
    anna.CutOff();
    Come({&cleo});
    cleo.CutOff();
    Come({&tormod});
    EXPECT_EQ(GetTeam(0).name, u"Cleo Reed") << "who comes back";
    Wait(7 * MINUTE);
    tormod.CutOff();
    for (CTestPlayer* const leader : {&tormod, &cleo, &anna}) {
        leader->ComeBack();
        EXPECT_TRUE(CupGetMatch(**leader)) << PlatToUtf8((*leader)->character.c_str());
    }
}

TEST_F(RealmCup, DoesntTakeAnotherBattleForItsMatch) {
    constexpr u32 TEXT_COME_TO_FIELD = 62258;
    CTestPlayer anna(m_realm, ANNA, RING_FIELD);
    Queue(anna, BATTLE_OF_CUP);
    Queue(anna);
    anna.Pass(WAIT + 1);
    anna.FollowTravel();
    ASSERT_EQ(anna->zone->map.id, THE_RING);
    Wait(7 * MINUTE);
    EXPECT_TRUE(HasRead(anna, {TEXT_COME_TO_FIELD, {{TEXT_CODED1, GetName().Get()}, {TEXT_STR2, ANNA}}}));
    Wait(5 * MINUTE);
    EXPECT_EQ(GetTeam(0).lost, 1u);
}

TEST_F(RealmCup, CallsWhoeverWatchesAMatch) {
    constexpr u32 TEXT_COME_TO_FIELD = 62258;
    CTestPlayer anna(m_realm, ANNA, RING_FIELD), cleo(m_realm, u"Cleo Reed", SALT_MINE);
    Come({&anna});
    anna.Ask(MissionCmdObserveJoin{.gameKey = cleo->number});
    anna.FollowTravel();
    ASSERT_TRUE(anna->isObserver);
    Wait(7 * MINUTE);
    EXPECT_TRUE(HasRead(anna, {TEXT_COME_TO_FIELD, {{TEXT_CODED1, GetName().Get()}}}));
}

TEST_F(RealmCup, CallsAPartyThatIsOnItsWay) {
    CTestPlayer anna(m_realm, ANNA, RING_FIELD), tormod(m_realm, TORMOD, RING_FIELD);
    Join(tormod, anna);
    Register({&anna});
    ASSERT_TRUE(CupGetMatch(*anna));
    anna.Ask(TO_THE_QUAY);
    ASSERT_TRUE(anna->isLeaving && tormod->isLeaving);
    tormod.FollowTravel();  // she has yet to come
    anna.FollowTravel();
    anna.Ask(MissionCmdTravelToMap{.mapId = 0, .territory = -3, .district = 0, .language = 255, .fromGame = 1});
    Wait(5 * MINUTE);
    EXPECT_EQ(GetTeam(0).lost, 1u);
}

// ---- Those who are late, gone, or alone ----

TEST_F(RealmCup, APartyWaitsForTheLeaderWhomItHasCalled) {
    CTestPlayer anna(m_realm, ANNA, RING_FIELD), tormod(m_realm, TORMOD, RING_FIELD);
    Join(tormod, anna);
    Register({&anna});
    Queue(anna, BATTLE_OF_CUP);
    ASSERT_TRUE(MissionIsSettingOut(*tormod->party));
    anna->session->Leave();  // her connection breaks
    tormod.Pass(WAIT + 1);
    EXPECT_FALSE(tormod->isLeaving);
    Player& back = *m_realm.players.Find(*anna.GetAccount());
    back.key = MakeKey();
    anna.Return(back.key);
    Queue(anna, BATTLE_OF_CUP);
    Win(anna);
    EXPECT_EQ(GetTeam(0).won, 1u);
}

TEST_F(RealmCup, NobodyMeetsAPartyWhoseLeaderHasJustGone) {
    CTestPlayer anna(m_realm, ANNA, RING_FIELD), cleo(m_realm, u"Cleo Reed", RING_FIELD),
        tormod(m_realm, TORMOD, RING_FIELD);
    Join(cleo, anna);
    Register({&anna, &tormod});
    Queue(anna, BATTLE_OF_CUP);
    ASSERT_TRUE(MissionIsSettingOut(*cleo->party));
    anna->session->Leave();  // her connection breaks
    Queue(tormod, BATTLE_OF_CUP);
    EXPECT_FALSE(cleo->isLeaving || tormod->isLeaving);
    EXPECT_TRUE(MissionIsSettingOut(*tormod->party));
}

TEST(RealmCupTeams, WaitForEachOther) {
    for (const bool doesCome : {true, false}) {
        CupPlay play;
        CTestPlayer anna(play.m_realm, ANNA, RING_FIELD), tormod(play.m_realm, TORMOD, RING_FIELD);
        play.Register({&anna, &tormod});
        ASSERT_EQ(CupGetMatch(*anna), CupGetMatch(*tormod));
        Queue(anna, BATTLE_OF_CUP);
        anna.Pass(WAIT + 1);
        EXPECT_FALSE(anna->isLeaving);
        if (doesCome) {
            Queue(tormod, BATTLE_OF_CUP);
            tormod.FollowTravel();
            anna.FollowTravel();
            ASSERT_EQ(anna->zone, tormod->zone);
            HoldFlag(anna, 170);
        } else {
            play.Wait(4 * MINUTE);
            EXPECT_FALSE(MissionIsSettingOut(*anna->party));
        }
        EXPECT_EQ(play.GetTeam(0).won, 1u) << doesCome;
        EXPECT_EQ(play.GetTeam(1).lost, 1u) << doesCome;
    }
}

TEST_F(RealmCup, GoesOnWithoutThoseWhoHaveLeftTheirMatch) {
    CTestPlayer anna(m_realm, ANNA, RING_FIELD), tormod(m_realm, TORMOD, RING_FIELD);
    Register({&anna, &tormod});
    Come({&anna, &tormod});
    tormod.FollowTravel();
    anna.FollowTravel();
    ASSERT_EQ(anna->zone, tormod->zone);
    anna.Pass(0.1f);
    anna->session->Leave();  // her connection breaks
    m_realm.players.Remove(*tormod.GetAccount());
    Wait(5 * MINUTE);
    EXPECT_EQ(GetTeam(0).won, 1u);
}

TEST_F(RealmCup, ATeamFightsOnWithoutItsLeader) {
    CTestPlayer anna(m_realm, ANNA, RING_FIELD), cleo(m_realm, u"Cleo Reed", RING_FIELD),
        tormod(m_realm, TORMOD, RING_FIELD);
    Join(cleo, anna);
    Register({&anna, &tormod});
    Come({&anna, &tormod});
    for (CTestPlayer* const player : {&anna, &cleo, &tormod})
        player->FollowTravel();
    anna.Return(m_realm.players.Admit(*anna.GetAccount(), ANNA, RING_FIELD).key);  // she doesn't want to go on
    Queue(anna, BATTLE_OF_CUP);
    EXPECT_FALSE(MissionIsSettingOut(*anna->party)) << "she would play it twice";
    m_realm.players.Remove(*anna.GetAccount());
    Wait(4 * MINUTE + 1);
    EXPECT_EQ(GetCup().round, 1u);
    HoldFlag(cleo, 170);
    EXPECT_EQ(GetTeam(0).won, 1u);
    EXPECT_EQ(GetTeam(1).lost, 1u);
}

TEST_F(RealmCup, PaysThoseWhoHaveWonItAlsoWithoutTheirLeader) {
    constexpr u32 TEXT_CUP_WON = 62280;
    CTestPlayer anna(m_realm, ANNA, RING_FIELD), cleo(m_realm, u"Cleo Reed", RING_FIELD);
    Join(cleo, anna);
    Register({&anna});
    for (const bool isFinal : {false, true}) {
        Queue(anna, BATTLE_OF_CUP);
        anna.Pass(WAIT + 1);
        anna.FollowTravel();
        cleo.FollowTravel();
        if (isFinal) anna.Return(m_realm.players.Admit(*anna.GetAccount(), ANNA, RING_FIELD).key);
        HoldFlag(cleo, 150);
        if (!isFinal) anna.FollowTravel();
        cleo.FollowTravel();
        if (!isFinal) Wait(4 * MINUTE);
    }
    Wait(MINUTE);
    ASSERT_EQ(GetCup().period, CUP_OVER);
    EXPECT_EQ(GetTeam(0).status, 13u);
    const CText won(TEXT_CUP_WON, {{TEXT_CODED1, GetName().Get()}, {TEXT_NUM1, 2000}});
    EXPECT_TRUE(HasRead(cleo, won));
    EXPECT_TRUE(HasRead(anna, won));
}

TEST_F(RealmCup, AWinnerIsPaidAlsoWhenTheNextOneIsOver) {
    constexpr u32 TEXT_CUP_WON = 62280;
    CTestPlayer anna(m_realm, ANNA, RING_FIELD), tormod(m_realm, TORMOD, RING_FIELD);
    const CText won(TEXT_CUP_WON, {{TEXT_CODED1, GetName().Get()}, {TEXT_NUM1, 2000}});
    for (CTestPlayer* const leader : {&anna, &tormod}) {
        Register({leader});
        for (const u32 round : {1, 2}) {
            ASSERT_EQ(GetCup().round, round);
            Queue(*leader, BATTLE_OF_CUP);
            Win(*leader);
            if (round == 2) leader->CutOff();
            Wait(4 * MINUTE);
        }
        while (GetCup().period != CUP_REGISTRATION)
            Wait(MINUTE);
    }
    anna.ComeBack();
    Wait(50);
    EXPECT_TRUE(HasRead(anna, won));
}

TEST(RealmCupTeams, PlayAlsoWhenAFriendOfTheirLeaderHasRegisteredThem) {
    constexpr u32 TEXT_REGISTERED = 62285;
    for (const bool returns : {false, true}) {
        CupPlay play;
        CTestPlayer anna(play.m_realm, ANNA, RING_FIELD), cleo(play.m_realm, u"Cleo Reed", RING_FIELD);
        Join(cleo, anna);
        anna.CutOff();
        play.Come({&cleo});
        EXPECT_TRUE(play.HasRead(cleo, {TEXT_REGISTERED, {{TEXT_CODED1, play.GetName().Get()}, {TEXT_NUM1, 6}}}));
        if (returns) anna.ComeBack();
        play.Wait(7 * MINUTE);
        play.Come({returns ? &anna : &cleo});
        cleo.Pass(WAIT + 1);
        cleo.FollowTravel();
        if (returns) anna.FollowTravel();
        HoldFlag(cleo, 150);
        EXPECT_EQ(play.GetTeam(0).won, 1u) << returns;
    }
}

TEST(RealmCupTeams, ReadThatTheyAreOutWhenTheyHaveLeft) {
    for (const bool logsOut : {false, true}) {
        CupPlay play;
        CRealm& realm = play.m_realm;
        CTestPlayer anna(realm, ANNA, RING_FIELD), tormod(realm, TORMOD, RING_FIELD);
        play.Register({&anna, &tormod});
        play.Come({&anna, &tormod});
        tormod.FollowTravel();
        anna.FollowTravel();
        tormod.Pass(1);
        if (logsOut) {
            realm.players.Remove(*anna.GetAccount());
            tormod.Pass(1);
            anna.Return(realm.players.Admit(*anna.GetAccount(), ANNA, QUAY).key);
        } else {
            anna.Ask(MissionCmdTravelReturn{.fromGame = 1});
            anna.FollowTravel();
            tormod.Pass(1);
        }
        play.Wait(50);
        MissionMsgServerText notice{.codedText = {}};
        CText(TEXT_CUP_MISSED, {{TEXT_CODED1, play.GetName().Get()}}).CopyTo(notice.codedText);
        EXPECT_TRUE(anna.HasHeard(notice)) << logsOut;
        EXPECT_FALSE(tormod.HasHeard(notice)) << logsOut;
    }
}

// ---- How long a match lasts ----

TEST_F(RealmCup, AMatchIsPlayedUntilSomebodyHasWon) {
    constexpr f32 THREE_ROUNDS = 3 * 51;
    CTestPlayer anna(m_realm, ANNA, RING_FIELD), tormod(m_realm, TORMOD, RING_FIELD);
    Register({&anna, &tormod});
    Come({&anna, &tormod});
    tormod.FollowTravel();
    anna.FollowTravel();
    anna.Pass(INTRODUCTION + THREE_ROUNDS);  // nobody has taken a flag
    ASSERT_FALSE(anna->isLeaving);
    HoldFlag(anna, 60);
    EXPECT_EQ(GetTeam(0).won, 1u);
    EXPECT_EQ(GetTeam(1).lost, 1u);
}

TEST_F(RealmCup, WhoeverGoesOnAfterADrawReadsSo) {
    CTestPlayer anna(m_realm, ANNA, RING_FIELD), tormod(m_realm, TORMOD, RING_FIELD);
    Register({&anna, &tormod});
    Come({&anna, &tormod});
    tormod.FollowTravel();
    anna.FollowTravel();
    anna.Pass(360);  // nobody ever takes a flag
    EXPECT_EQ(GetTeam(0).won + GetTeam(1).won, 1u);
    EXPECT_EQ(IsThrough(anna), GetTeam(0).isStillIn);
    EXPECT_EQ(IsThrough(tormod), GetTeam(1).isStillIn);
}

TEST_F(RealmCup, ALateMatchCountsForItsOwnRound) {
    CTestPlayer anna(m_realm, ANNA, RING_FIELD), tormod(m_realm, TORMOD, RING_FIELD);
    Register({&anna, &tormod});
    Queue(tormod, BATTLE_OF_CUP);
    Wait(3 * MINUTE);
    Queue(anna, BATTLE_OF_CUP);
    tormod.FollowTravel();
    anna.FollowTravel();
    ASSERT_EQ(anna->zone, tormod->zone);
    Wait(2 * MINUTE);
    EXPECT_EQ(GetCup().round, 1u);
    anna.Ask(TO_THE_QUAY);
    anna.FollowTravel();
    Wait(50);
    Wait(50);
    EXPECT_EQ(GetTeam(0).lost, 1u);
    EXPECT_EQ(GetTeam(1).won, 1u);
    EXPECT_EQ(GetCup().round, 1u);
    EXPECT_TRUE(IsThrough(tormod));
}
