/*
 * Plays parties through a sample realm with scripted players and checks who stays together when
 * somebody hires, invites, travels, loses a connection or carries a cask. A test logs characters
 * in, sends requests through Ask as a client would, and then looks at the realm's own state or at
 * the messages a player has heard. Joining takes two steps, an invitation by one and an acceptance
 * that names the other's party. A journey takes two as well: a request sets it going and
 * FollowTravel completes it for each player, so much of what is tested lies in what happens
 * between the two.
 */
#include "Game/Chat/ChatConstWire.h"
#include "Game/Chat/ChatWire.h"
#include "Game/Party/PartyWire.h"
#include "Game/RealmPlay.h"
#include "Realm/Game/Bundles.h"
#include "Realm/Game/Companions.h"
#include "Realm/Game/Effects.h"
#include "Realm/Game/Fight.h"
#include "Realm/Game/Items.h"
#include "Realm/Game/Looks.h"
#include "Realm/Game/Mercenaries.h"
#include "Realm/Game/Missions.h"
#include "Realm/Game/Party.h"
#include "Realm/Game/Pets.h"
#include "Realm/Game/Skills.h"
#include "Realm/Game/Travel.h"
#include "Realm/Game/Walking.h"

// Who goes with a player, and what they carry.

namespace {

constexpr char16_t ANNA[] = u"Anna Of The Tarn", BJARNE[] = u"Bjarne Stonehand";
// Map ids. MissionCmdTravelReturn leads from the Hollow to LANDING, even for a party that set out
// from QUAY.
constexpr u32 LANDING = 0, QUAY = 2, SALT_MINE = 3;
constexpr u32 TEXT_TAKE_PET = 62053, TEXT_GIVE_PET_BACK = 62055;

// GoogleTest makes a new fixture for each test, so nothing done to m_realm reaches the next one.
// The players are locals of a test's body and are gone before the realm is destroyed.
class RealmCompany : public testing::Test {
protected:
    RealmCompany() { LoadSampleWorld(m_realm); }
    CRealm m_realm;
};

// Takes the asker's whole party along, whoever of them asks; the others need only FollowTravel.
// The requests below that name QUAY or LANDING part the asker from the other players instead.
constexpr MissionCmdTravelToMap TO_THE_HOLLOW{
    .mapId = 1, .territory = -3, .district = 0, .language = 255, .fromGame = 1};

// Packs 32 into the top byte and the label below it: 62053 is 0xF265, which gives 0x2000F265. A
// label has to fit into the lower 24 bits, or it would run into that byte.
CharAskChoice Answer(u32 label) {
    return {.choice = 32 << 24 | label};
}

// Whether his chat has said this about somebody.
bool Reads(CTestPlayer& player, u32 text, const char16_t* name) {
    ChatMsgText line{.commType = COMM_SYSTEM, .codedText = {}};
    // The name is a coded text of its own, wrapped as a literal and set into the outer text's
    // first coded place. Text id and name both belong to the line that is looked for.
    CText(text, {{TEXT_CODED1, CText(TEXT_LITERAL, {{TEXT_STR1, name}}).Get()}}).CopyTo(line.codedText);
    return player.HasHeard(line);
}

TEST_F(RealmCompany, NobodyStaysWhereAnotherStands) {
    CTestPlayer anna(m_realm, ANNA, QUAY);
    for (const u32 hero : {1, 2})
        CompanionHire(*anna, *m_realm.world.FindHero(hero));
    ASSERT_EQ(anna->companions.size(), 2u);
    // Companions hold only the id of their agent, so it's looked up in the player's present zone
    // each time.
    const auto get = [&](u32 i) -> Agent& { return *anna->zone->Find(anna->companions[i].agentId); };
    for (const u32 i : {0, 1})
        WalkPlace(get(i), anna->agent->point);  // as a fight leaves them
    // Both heroes share Anna's exact point until now, at distance 0, so they have to move by
    // themselves within this time.
    anna.Pass(5);
    EXPECT_GT(GetDistance(get(0).point, anna->agent->point), 50);
    EXPECT_GT(GetDistance(get(1).point, anna->agent->point), 50);
    EXPECT_GT(GetDistance(get(0).point, get(1).point), 50);
}

// ---- Bundles ----

u32 FindCask(CTestPlayer& player) {  // that lies somewhere; 0: it is carried
    // Returns the first agent whose item is a cask. A carried one is the bundle of its carrier and
    // no longer lies about as an agent, which is why callers read 0 as picked up.
    for (const auto& [id, agent] : player->zone->agents)
        if (agent.item && agent.item->kind.key == u"OilCask") return id;
    return 0;
}
// Moves the character there at once, without walking. The agent has to be in the zone, since the
// result of Find is used unchecked; a 0 from FindCask must not get here.
void GoTo(CTestPlayer& player, u32 agentId) {
    WalkPlace(*player->agent, player->zone->Find(agentId)->point);
}

}  // namespace

TEST_F(RealmCompany, ACharacterServesTheOthersOfItsAccount) {
    constexpr u32 GRUFFLY = 2;
    {
        CTestPlayer anna(m_realm, ANNA, QUAY);
        anna.Ask(CharAskMercenary{.hero = HERO_MERCENARY, .chatter = GRUFFLY});
        EXPECT_TRUE(MercenariesOf(*anna).empty()) << "without the recruiter";
        anna.TalkTo(u"Recruiter");
        // Four requests fill one place: a plain hero's number and the second mercenary's number
        // get none, and asking twice for the first one doesn't count twice.
        for (const u32 hero : {1u, HERO_MERCENARY + 1, HERO_MERCENARY, HERO_MERCENARY})
            anna.Ask(CharAskMercenary{.hero = hero, .chatter = GRUFFLY});
        EXPECT_EQ(MercenariesOf(*anna).size(), 1u) << "one place has been bought";
        anna.Ask(CharAskHeroAdd{.hero = HERO_MERCENARY});
        EXPECT_TRUE(anna->companions.empty()) << "nobody goes with himself";
    }
    {
        CTestPlayer bjarne(m_realm, BJARNE, QUAY);
        bjarne.Ask(CharAskHeroAdd{.hero = HERO_MERCENARY});
        ASSERT_EQ(bjarne->companions.size(), 1u);
        // The bubble that the mercenary is expected to say when he's hired, after Anna chose
        // GRUFFLY for him.
        CharMsgSpeech gruffWords{.agentId = bjarne->companions[0].agentId, .kind = CHAR_SPEECH_BUBBLE};
        CText(62061).CopyTo(gruffWords.text);
        EXPECT_TRUE(bjarne.HasHeard(gruffWords));
        bjarne.Ask(TO_THE_HOLLOW);
        bjarne.FollowTravel();
        ASSERT_EQ(bjarne->companions.size(), 1u);
        // The journey has led to another zone, so the mercenary is looked up there only now.
        Agent& mercenary = *bjarne->zone->Find(bjarne->companions[0].agentId);
        EXPECT_EQ(mercenary.person->plainName, ANNA);
        EXPECT_EQ(mercenary.level, 12u);
        EXPECT_TRUE(ItemGetHeld(mercenary));
        bjarne.Ask(CharAskHeroEquip{.agentId = mercenary.id, .itemId = bjarne.GetItemId(u"Axe")});
        EXPECT_EQ(ItemGetHeld(mercenary)->kind.key, u"Axe");
        // Far more than he can bear. Bjarne's login below still expects the mercenary among his
        // companions, so a death out there doesn't end the hiring.
        FightHurt(mercenary, bjarne.Find(u"Boar"), 10'000, 0);
        EXPECT_FALSE(mercenary.IsAlive());
    }
    CTestPlayer bjarne(m_realm, BJARNE, QUAY);
    ASSERT_EQ(bjarne->companions.size(), 1u);
    bjarne.TalkTo(u"Recruiter");
    // Chatter 0 empties the place. The account shares it, so Bjarne can clear what Anna set: the
    // mercenary leaves him at once, the axe goes back to its owner, and Anna finds her list empty
    // too.
    bjarne.Ask(CharAskMercenary{.hero = HERO_MERCENARY, .chatter = 0});
    EXPECT_TRUE(bjarne->companions.empty());
    EXPECT_EQ(bjarne.Count(u"Axe"), 1u) << "it was lent";
    CTestPlayer anna(m_realm, ANNA, QUAY);
    EXPECT_TRUE(MercenariesOf(*anna).empty());
}

TEST_F(RealmCompany, WhoTakesAnothersPlaceBringsHisOwnBuild) {
    constexpr u32 ATTRIB = 1, PLAIN = 1, LEARNED = 5;
    // Logs the named character in, and has it take the first mercenary's place with this chatter,
    // or give it up with 0. The recruiter has to be spoken to first, as the realm refuses the
    // request otherwise.
    const auto change = [&](const char16_t* name, u32 chatter) {
        CTestPlayer player(m_realm, name, QUAY);
        player.TalkTo(u"Recruiter");
        player.Ask(CharAskMercenary{.hero = HERO_MERCENARY, .chatter = chatter});
    };
    // Logs Bjarne in with the mercenary, sets the attribute to 5 if asked to, and returns the
    // level it then has. He is gone again at the end of each call, so a 5 returned by a later
    // getLevel(false) must have been kept between logins.
    const auto getLevel = [&](bool isSet) {
        CTestPlayer bjarne(m_realm, BJARNE, QUAY);
        bjarne.Ask(CharAskHeroAdd{.hero = HERO_MERCENARY});
        const u32 hero = bjarne->companions.at(0).agentId;
        if (isSet)
            bjarne.Ask(CharAskAttribs{
                .agentId = hero, .attribCount = 1, .attribs = {ATTRIB}, .valueCount = 1, .values = {LEARNED}});
        return bjarne->zone->Find(hero)->build->attribs[ATTRIB];
    };
    // Gives Anna's account a second character with a copy of the first one's summary, so that
    // another can take the same place.
    m_realm.accounts.Find(u"anna@example.org")
        ->characters.push_back({u"Anna Of The Fens", m_realm.accounts.FindByCharacter(ANNA)->characters[0].summary});
    change(ANNA, PLAIN);
    // Read before anything is changed: the newcomer is expected to start from this level and not
    // from the 5 that Bjarne set for her predecessor.
    const u32 level = getLevel(false);
    ASSERT_EQ(getLevel(true), LEARNED);
    ASSERT_EQ(getLevel(false), LEARNED);
    change(ANNA, 0);
    change(u"Anna Of The Fens", PLAIN);
    EXPECT_EQ(getLevel(false), level);

    // Now the second character gets the 5 as well. What follows changes her name, and she has to
    // be recognized as the same person, unlike the newcomer above.
    ASSERT_EQ(getLevel(true), LEARNED);
    Account& account = *m_realm.accounts.FindByCharacter(BJARNE);
    // The paid rename needs one of these in the account's holdings.
    account.holdings.features[FEATURE_RENAMES] = 1;
    AuthCharacterPaidRename request{};
    StrCopy(request.oldName, u"Anna Of The Fens", AUTH_NAME);
    StrCopy(request.newName, u"Anna Oak", AUTH_NAME);
    CTestLogin(m_realm, account).Ask(request);
    ASSERT_TRUE(account.Find(u"Anna Oak"));
    EXPECT_EQ(getLevel(false), LEARNED) << "she has only another name";
    // Takes the note about mercenaries out of Bjarne's sheet and stores the sheet again, as if it
    // had never been written. The level must survive without it.
    Sheet sheet = SheetLoad(m_realm.world, account, *account.Find(BJARNE)).value();
    sheet.notes.erase(u"Mercenaries");
    SheetKeep(sheet, &account, account.Find(BJARNE));
    EXPECT_EQ(getLevel(false), LEARNED) << "older realms didn't keep whom he knows";
}

TEST_F(RealmCompany, TwoWhoHaveBroughtTheSameHenchmanGoOnWithOne) {
    CTestPlayer anna(m_realm, ANNA, QUAY), cleo(m_realm, u"Cleo Reed", QUAY);
    const Person& garrick = *m_realm.world.FindPerson(10);
    for (CTestPlayer* const player : {&anna, &cleo})
        CompanionHire(**player, garrick);
    // Counts the agents in Anna's zone that stand for this very Person. It compares addresses,
    // which works because both hirings refer to the one object in the realm's world.
    const auto count = [&] {
        return std::ranges::count(anna->zone->agents, &garrick, [](const auto& entry) { return entry.second.person; });
    };
    ASSERT_EQ(count(), 2) << "he doesn't live here";
    anna.Ask(PartyCmdInvitePlayer{.playerNumber = cleo->number});
    cleo.Ask(PartyCmdAcceptInvitation{.party = anna->party->number});
    EXPECT_EQ(count(), 1);
}

TEST_F(RealmCompany, HenchmenMakeRoomForOthers) {
    CTestPlayer anna(m_realm, ANNA, LANDING), cleo(m_realm, u"Cleo Reed", LANDING);
    for (const char16_t* const name : {u"Garrick", u"Elin", u"Rook"})
        CompanionHire(*anna, *m_realm.world.FindPerson(name));
    // Anna and three henchmen fill the party. When Cleo joins, one henchman has to go: two players
    // and two henchmen are four again, and both players' looks must show that number.
    ASSERT_EQ(LooksOfPlayer(*anna).groupCount, 4u);
    anna.Ask(PartyCmdInvitePlayer{.playerNumber = cleo->number});
    cleo.Ask(PartyCmdAcceptInvitation{.party = anna->party->number});
    EXPECT_EQ(anna->party->players.size(), 2u);
    EXPECT_EQ(anna->companions.size(), 2u);
    EXPECT_EQ(LooksOfPlayer(*cleo).groupCount, 4u);
}

TEST_F(RealmCompany, HeroesHaveALineForWhoTalksToThem) {
    constexpr u32 TEXT_LEFT_SIDE = 62390;
    CTestPlayer anna(m_realm, ANNA, LANDING), cleo(m_realm, u"Cleo Reed", LANDING);
    CompanionHire(*anna, *m_realm.world.FindHero(1));
    const u32 hero = anna->companions[0].agentId;
    CharMsgSpeech speech{.agentId = hero, .kind = CHAR_SPEECH_BUBBLE};
    CText(TEXT_LEFT_SIDE).CopyTo(speech.text);
    // The stranger asks first. After Anna's turn the hero would have spoken anyway, and it would
    // be unclear whom he answered.
    cleo.Ask(CharAskInteract{.agentId = hero});
    cleo.Pass(3);
    EXPECT_FALSE(cleo.HasHeard(speech)) << "he isn't hers";
    anna.Ask(CharAskInteract{.agentId = hero});
    anna.Pass(3);
    EXPECT_TRUE(anna.HasHeard(speech));
}

TEST_F(RealmCompany, HenchmenStayWithThePartyWhenSomebodyGoesAlone) {
    CTestPlayer anna(m_realm, ANNA, QUAY), cleo(m_realm, u"Cleo Reed", QUAY);
    // Reads Anna's party when it's called, not when it's defined, so it also serves for the second
    // joining, after both have been apart.
    const auto join = [&] {
        anna.Ask(PartyCmdInvitePlayer{.playerNumber = cleo->number});
        cleo.Ask(PartyCmdAcceptInvitation{.party = anna->party->number});
    };
    join();
    const Person& garrick = *m_realm.world.FindPerson(10);
    CompanionHire(*cleo, garrick);
    CompanionHire(*cleo, *m_realm.world.FindHero(1));
    anna.Ask(TO_THE_HOLLOW);
    cleo.FollowTravel();
    anna.FollowTravel();
    ASSERT_EQ(cleo->companions.size(), 2u);
    // Cleo goes alone from here. Her hero belongs to her and comes along, but the henchman she
    // hired belongs to the party and passes to Anna, who becomes his leader.
    cleo.Ask(MissionCmdTravelToMap{.mapId = QUAY, .territory = 0, .district = 0, .language = 0, .fromGame = 0});
    cleo.FollowTravel();
    ASSERT_EQ(cleo->companions.size(), 1u) << "her hero";
    EXPECT_TRUE(cleo->companions[0].person->hero);
    ASSERT_EQ(anna->companions.size(), 1u);
    EXPECT_EQ(anna->zone->Find(anna->companions[0].agentId)->leader, &*anna);
    // Anna is alone with the henchman now and takes him back to the quay, so he is treated as if
    // she had hired him herself.
    anna.Ask(MissionCmdTravelToMap{.mapId = QUAY, .territory = 0, .district = 0, .language = 0, .fromGame = 0});
    anna.FollowTravel();
    ASSERT_EQ(anna->companions.size(), 1u);
    EXPECT_EQ(anna->companions[0].person, &garrick);
    join();
    // This time the one who leaves is Anna, and the henchman stays with Cleo: her hero and he make
    // two, and Anna has none.
    anna.Ask(PartyCmdLeave{});
    EXPECT_TRUE(anna->companions.empty());
    EXPECT_EQ(cleo->companions.size(), 2u);
}

TEST_F(RealmCompany, HeroesLeaveAFightForTheirFlag) {
    CTestPlayer anna(m_realm, ANNA, QUAY);
    CompanionHire(*anna, *m_realm.world.FindHero(1));
    anna.Ask(TO_THE_HOLLOW);
    anna.FollowTravel();
    Agent& hero = *anna->zone->Find(anna->companions[0].agentId);
    Agent& boar = anna.Find(u"Boar");
    // Kept before Anna is moved to the boar, so that the flag lies well away from the fight.
    const Coord2f home = anna->agent->point;
    WalkPlace(*anna->agent, boar.point + Coord2f{100, 0});
    WalkPlace(hero, boar.point + Coord2f{100, 50});
    // Enough health to outlast the fight. If the boar died, the hero would lose his foe without
    // any flag.
    boar.vitals[VITAL_HEALTH] = {100'000, 100'000};
    anna.Ask(CharAskAttack{.agentId = boar.id});
    anna.Pass(1);
    ASSERT_EQ(hero.foe, boar.id);
    anna.Ask(CharAskPartyFlag{.point = {home.x, home.y}, .plane = 0});
    anna.Pass(1);
    EXPECT_FALSE(hero.foe);
    // Looks at where his walk ends and not at where he is, since he needn't have arrived yet.
    EXPECT_LT(GetDistance(WalkGetEnd(hero), home), 300);
}

TEST_F(RealmCompany, HeroesGoToAFlagThatStandsAStepAway) {
    CTestPlayer anna(m_realm, ANNA, QUAY);
    CompanionHire(*anna, *m_realm.world.FindHero(1));
    anna.Ask(TO_THE_HOLLOW);
    anna.FollowTravel();
    const Agent& hero = *anna->zone->Find(anna->companions[0].agentId);
    // Short ways in both directions: first 60 one way, then 30 back from wherever he stands by
    // then. He has to end within 10 of each flag, so staying put would fail both times.
    for (const f32 step : {60, -30}) {
        // The point is fixed before the request, because hero refers to the living agent, whose
        // place changes while time passes.
        const Coord2f place = hero.point + Coord2f{0, step};
        anna.Ask(CharAskHeroFlag{.agentId = hero.id, .point = {place.x, place.y}, .plane = 0});
        anna.Pass(2);
        EXPECT_LT(GetDistance(hero.point, place), 10);
    }
}

TEST_F(RealmCompany, WhoeverTravelsOnBelongsToItNoMore) {
    CTestPlayer anna(m_realm, ANNA, QUAY), cleo(m_realm, u"Cleo Reed", QUAY);
    anna.Ask(PartyCmdInvitePlayer{.playerNumber = cleo->number});
    cleo.Ask(PartyCmdAcceptInvitation{.party = anna->party->number});
    ASSERT_EQ(anna->party->members.size(), 2u);
    cleo.Ask(MissionCmdTravelToMap{.mapId = LANDING, .territory = 0, .district = 0, .language = 0, .fromGame = 0});
    cleo.FollowTravel();
    // The party lists its members by account, so this shows that Cleo's account is struck off and
    // not only her presence on the map.
    EXPECT_EQ(anna->party->members, std::vector<const Account*>{anna.GetAccount()});
}

TEST_F(RealmCompany, NobodyJoinsWhoeverHasSetOut) {
    CTestPlayer anna(m_realm, ANNA, LANDING), cleo(m_realm, u"Cleo Reed", LANDING);
    // Asks for the number anew each time, so the second attempt names the party that Anna has
    // after her return.
    const auto accept = [&] { cleo.Ask(PartyCmdAcceptInvitation{.party = anna->party->number}); };
    const auto areApart = [&] { return anna->party->players.size() == 1 && cleo->party->players.size() == 1; };
    anna.Ask(PartyCmdInvitePlayer{.playerNumber = cleo->number});
    // She has asked to go but hasn't followed yet, so she still seems to stand there. The
    // invitation is void from the request on.
    anna.Ask(TO_THE_HOLLOW);
    accept();
    EXPECT_TRUE(areApart()) << "her client hasn't heard yet that she goes";
    anna.FollowTravel();
    anna.Ask(MissionCmdTravelToMap{.mapId = LANDING, .territory = 0, .district = 0, .language = 0, .fromGame = 0});
    anna.FollowTravel();
    anna.Ask(PartyCmdInvitePlayer{.playerNumber = cleo->number});
    // The same from the other side: here the one who was invited sets out before she accepts.
    cleo.Ask(TO_THE_HOLLOW);
    accept();
    EXPECT_TRUE(areApart()) << "it was too late for that";
}

TEST_F(RealmCompany, WhoeverLosesHisConnectionStillBelongsToIt) {
    CTestPlayer anna(m_realm, ANNA, QUAY), cleo(m_realm, u"Cleo Reed", QUAY), dora(m_realm, u"Dora Reed", QUAY);
    for (CTestPlayer* const guest : {&cleo, &dora}) {
        anna.Ask(PartyCmdInvitePlayer{.playerNumber = (*guest)->number});
        guest->Ask(PartyCmdAcceptInvitation{.party = anna->party->number});
    }
    // Copied while Anna is connected, because the checks below need both after her session has
    // gone.
    const u32 party = anna->party->number, number = anna->number;
    // Anna's row as Cleo's client is told of it: flags of 0 mean that she still belongs to the
    // party but isn't there, PARTY_PLAYER_PRESENT that she is.
    const auto hasHeard = [&](u32 flags) {
        return cleo.HasHeard(PartyMsgPlayer{.party = party, .playerNumber = number, .calledTarget = 0, .flags = flags});
    };
    const PartyMsgPlayerGone gone{.party = party, .playerNumber = number};
    // Comes back by hand: the realm's record of her gets a new key, and she enters with that same
    // key.
    const auto comeBack = [&] {
        Player& player = *m_realm.players.Find(*anna.GetAccount());
        player.key = MakeKey();
        anna.Return(player.key);
    };
    // Clears what Cleo has heard so far, so that an earlier row of Anna's can't satisfy the next
    // check.
    cleo.Forget();
    anna->session->Leave();  // it breaks
    EXPECT_TRUE(hasHeard(0));
    // Cleo leads only while Anna is away. The leadership goes back to Anna as soon as she returns.
    EXPECT_TRUE(PartyIsLeader(*cleo));
    cleo.Forget();
    comeBack();
    EXPECT_TRUE(hasHeard(PARTY_PLAYER_PRESENT));
    EXPECT_TRUE(PartyIsLeader(*anna));

    // Chosen while she leads, and checked after she has been removed in her absence: she comes
    // back to a party of her own that still has this mode.
    anna.Ask(PartyCmdMode{.mode = 1});
    anna->session->Leave();
    cleo.Forget();
    dora.Ask(PartyCmdKickPlayer{.playerNumber = number});
    EXPECT_FALSE(cleo.HasHeard(gone)) << "only the leader may";
    cleo.Ask(PartyCmdKickPlayer{.playerNumber = number});
    EXPECT_TRUE(cleo.HasHeard(gone));
    comeBack();
    EXPECT_NE(anna->party, cleo->party);
    EXPECT_EQ(anna->party->mode, 1u) << "which she had chosen";

    // Dora is away but belongs to the party when Cleo leaves it. Cleo's new party must hold her
    // alone and not take Dora along.
    dora->session->Leave();
    cleo.Ask(PartyCmdLeave{});
    EXPECT_EQ(cleo->party->members.size(), 1u);
}

TEST_F(RealmCompany, WhoeverComesBackHasNotJoinedIt) {
    constexpr char16_t CLEO[] = u"Cleo Reed", DORA[] = u"Dora Reed", TORMOD[] = u"Tormod Longoar";
    CTestPlayer anna(m_realm, ANNA, QUAY), cleo(m_realm, CLEO, QUAY), dora(m_realm, DORA, QUAY),
        tormod(m_realm, TORMOD, QUAY);
    const auto join = [&](CTestPlayer& guest) {
        anna.Ask(PartyCmdInvitePlayer{.playerNumber = guest->number});
        guest.Ask(PartyCmdAcceptInvitation{.party = anna->party->number});
    };
    join(cleo);
    join(dora);
    const PartyMsgPlayerGone doraGone{.party = anna->party->number, .playerNumber = dora->number};
    CharMsgPlayer looks = LooksOfPlayer(*cleo);
    // Otherwise the message expected below could be empty of what makes the row useful, and
    // finding it would prove nothing.
    ASSERT_TRUE(looks.primary && looks.level);
    // The row of somebody who is away carries none of these four, but the rest of her looks
    // unchanged.
    looks.agentId = looks.guild = looks.groupCount = looks.titleTier = 0;
    // Their real joinings lie before this point and would otherwise be found by the loop at the
    // end, which looks for the same lines.
    for (CTestPlayer* const player : {&anna, &cleo})
        player->Forget();
    cleo.CutOff();
    EXPECT_TRUE(Reads(anna, TEXT_IS_GONE, CLEO));
    EXPECT_TRUE(anna.HasHeard(looks)) << "her row in the party's window still says who she is";
    dora.CutOff();  // at the same time
    dora.ComeBack();
    EXPECT_TRUE(Reads(anna, TEXT_IS_BACK, DORA));
    // Joins while Cleo is cut off, so she can learn of it only when she returns.
    join(tormod);
    cleo.ComeBack();
    EXPECT_TRUE(Reads(anna, TEXT_IS_BACK, CLEO));
    EXPECT_TRUE(Reads(tormod, TEXT_IS_BACK, CLEO));
    EXPECT_FALSE(anna.HasHeard(doraGone)) << "nobody's row moves";
    EXPECT_TRUE(Reads(cleo, TEXT_JOINED_YOU, TORMOD)) << "while she was away";
    // Of the four only Tormod has joined since then, so his name isn't among those looked for. A
    // return must be told as a return, never as a joining.
    for (CTestPlayer* const reader : {&anna, &cleo, &dora, &tormod})
        for (const char16_t* const name : {ANNA, CLEO, DORA})
            EXPECT_FALSE(Reads(*reader, TEXT_JOINED_YOU, name));
}

TEST_F(RealmCompany, WhoeverHasLostHisConnectionGoesOnWithIt) {
    constexpr u32 HOLLOW = 1;
    constexpr MissionCmdTravelReturn BACK{.fromGame = 1};
    for (const u32 lost : {0, 1}) {  // also its leader
        // New logins for each round. The first always invites, so with lost = 0 the leader drops
        // out and Cleo guides, and with lost = 1 Cleo drops out and Anna guides.
        CTestPlayer players[]{{m_realm, ANNA, QUAY}, {m_realm, u"Cleo Reed", QUAY}, {m_realm, u"Dora Reed", QUAY}};
        CTestPlayer &gone = players[lost], &guide = players[1 - lost], &dora = players[2];
        for (CTestPlayer* const guest : {&players[1], &dora}) {
            players[0].Ask(PartyCmdInvitePlayer{.playerNumber = (*guest)->number});
            guest->Ask(PartyCmdAcceptInvitation{.party = players[0]->party->number});
        }
        // Checks more than a shared party: the same zone, three members, and the first player as
        // leader, even if he was the one who was away.
        const auto isTogether = [&] {
            return gone->party == guide->party && dora->party == guide->party && gone->zone == guide->zone &&
                   PartyIsLeader(*players[0]) && guide->party->members.size() == 3;
        };
        const auto hears = [&](u32 text) { return Reads(guide, text, lost ? u"Cleo Reed" : ANNA); };
        gone.CutOff();
        guide.Ask(TO_THE_HOLLOW);
        // The party has set out but nobody has arrived yet. He must still enter the Hollow and not
        // the quay where he was cut off.
        gone.ComeBack();  // before the others
        guide.FollowTravel();
        dora.FollowTravel();
        EXPECT_EQ(gone->mapId, HOLLOW);
        EXPECT_TRUE(isTogether());

        gone.CutOff();
        // Starts in the Hollow, so the journeys go back, out and back again. The party counts two
        // players throughout, while the third keeps his place for the return.
        for (const u32 mapId : {LANDING, HOLLOW, LANDING}) {
            mapId == LANDING ? guide.Ask(BACK) : guide.Ask(TO_THE_HOLLOW);
            dora.FollowTravel();
            guide.FollowTravel();
            EXPECT_EQ(guide->mapId, mapId);
            EXPECT_EQ(guide->party->players.size(), 2u);
        }
        gone.ComeBack();
        EXPECT_TRUE(isTogether());
        EXPECT_TRUE(hears(TEXT_IS_BACK));

        gone.CutOff();
        guide.Ask(TO_THE_HOLLOW);
        dora.FollowTravel();
        guide.FollowTravel();
        // Entering another game gives up the place that was kept for him, so the others hear that
        // he has left and two members remain.
        m_realm.players.Admit(*gone.GetAccount(), u"Somebody", QUAY);  // he doesn't want to come back
        EXPECT_TRUE(hears(TEXT_LEFT_YOU));
        EXPECT_EQ(guide->party->members.size(), 2u);
    }
}

TEST_F(RealmCompany, WhoeverStillLoadsAMapGoesOnWithIt) {
    CTestPlayer anna(m_realm, ANNA, QUAY), cleo(m_realm, u"Cleo Reed", QUAY);
    anna.Ask(PartyCmdInvitePlayer{.playerNumber = cleo->number});
    cleo.Ask(PartyCmdAcceptInvitation{.party = anna->party->number});
    anna.Ask(TO_THE_HOLLOW);
    // A copy of the key meant for the Hollow. Cleo uses it only after the party has moved on to
    // the landing, and it has to lead her to where the party is now.
    const GameKey key = m_realm.players.Find(*cleo.GetAccount())->key;
    anna.FollowTravel();
    anna.Ask(MissionCmdTravelReturn{.fromGame = 1});
    anna.FollowTravel();
    cleo.Return(key);  // which she was given for the Hollow
    EXPECT_EQ(cleo->mapId, LANDING);
    EXPECT_EQ(cleo->party, anna->party);
}

TEST_F(RealmCompany, WhoeverArrivesWhenHisPartyHasLeftIsAmongStrangers) {
    constexpr u32 RING_FIELD = 5;
    CTestPlayer anna(m_realm, ANNA, QUAY), cleo(m_realm, u"Cleo Reed", QUAY), guest(m_realm, u"Nils Guest", QUAY);
    anna.Ask(PartyCmdInvitePlayer{.playerNumber = cleo->number});
    cleo.Ask(PartyCmdAcceptInvitation{.party = anna->party->number});
    // Anna and Cleo are both sent on, but Cleo doesn't follow until the end of the test. In
    // between, Anna arrives, leaves the party and goes away again, so nobody is left there to wait
    // for Cleo.
    TravelTo(*anna, *m_realm.world.FindMap(RING_FIELD), {});
    anna.FollowTravel();
    anna.Ask(PartyCmdLeave{});
    TravelTo(*anna, *m_realm.world.FindMap(QUAY), {});
    anna.FollowTravel();
    TravelTo(*guest, *m_realm.world.FindMap(RING_FIELD), {});  // which begins anew with him
    guest.FollowTravel();
    cleo.FollowTravel();
    ASSERT_EQ(cleo->zone, guest->zone);
    // The number is what clients name a party by. Were it given out twice in this zone, Cleo and
    // the guest would seem to be together.
    EXPECT_NE(cleo->party->number, guest->party->number);
}

TEST_F(RealmCompany, WhoeverHasLostHisConnectionJoinsOthersWithIt) {
    CTestPlayer anna(m_realm, ANNA, QUAY), cleo(m_realm, u"Cleo Reed", QUAY), dora(m_realm, u"Dora Reed", QUAY);
    // The first argument is the one who joins, the second the one who invites.
    const auto join = [](CTestPlayer& guest, CTestPlayer& host) {
        host.Ask(PartyCmdInvitePlayer{.playerNumber = guest->number});
        guest.Ask(PartyCmdAcceptInvitation{.party = host->party->number});
    };
    join(cleo, anna);
    cleo.CutOff();
    // Anna accepts for her whole party, so Cleo moves to Dora's along with her although she is cut
    // off.
    join(anna, dora);
    EXPECT_TRUE(Reads(dora, TEXT_JOINED_YOU, u"Cleo Reed"));
    cleo.ComeBack();
    EXPECT_EQ(cleo->party, dora->party);
    EXPECT_TRUE(Reads(cleo, TEXT_YOU_JOINED, u"Dora Reed"));
    EXPECT_TRUE(Reads(dora, TEXT_IS_BACK, u"Cleo Reed"));

    cleo.CutOff();
    anna.Ask(MissionCmdTravelToMap{.mapId = LANDING, .territory = 0, .district = 0, .language = 0, .fromGame = 0});
    // Cleo has no session to ask for her number, so it comes from the realm's record of her.
    dora.Ask(PartyCmdKickPlayer{.playerNumber = m_realm.players.Find(*cleo.GetAccount())->number});
    cleo.ComeBack();
    cleo.Pass(0.1f);
    // Both lines tell of things that happened while she was away: Anna went off by herself, and
    // then Dora removed Cleo. She gets to read them after her return.
    EXPECT_TRUE(Reads(cleo, TEXT_LEFT_YOU, ANNA));
    EXPECT_TRUE(Reads(cleo, TEXT_REMOVED_YOU, u"Dora Reed"));
}

TEST_F(RealmCompany, WhoeverCantReachTheNextMapAsksForTheWayAgain) {
    CTestPlayer anna(m_realm, ANNA, LANDING), cleo(m_realm, u"Cleo Reed", LANDING);
    anna.Ask(PartyCmdInvitePlayer{.playerNumber = cleo->number});
    cleo.Ask(PartyCmdAcceptInvitation{.party = anna->party->number});
    anna.Ask(TO_THE_HOLLOW);
    anna.FollowTravel();
    // Cut off between the request and the arrival: the party is in the Hollow, and she holds a key
    // for it that she hasn't used.
    cleo.CutOff();
    CTestLogin login(m_realm, *cleo.GetAccount());
    AuthCharacterPlay play{};
    StrCopy(play.name, u"Cleo Reed", arrsize(play.name));
    // She goes through the login again: first she names the character to play, then she asks for
    // the game by the key she already has. FollowTravel must then bring her to the party as if
    // nothing had happened.
    login.Ask(play);
    AuthGameRequest again{};
    again.kind = NET_GAME_BY_KEY;
    again.key = m_realm.players.Find(*cleo.GetAccount())->key;  // which she was given for it
    login.Ask(again);
    cleo.FollowTravel();
    EXPECT_EQ(cleo->party, anna->party);
}

TEST_F(RealmCompany, ItHearsThatSomebodyWontComeBack) {
    CTestPlayer anna(m_realm, ANNA, QUAY), cleo(m_realm, u"Cleo Reed", QUAY);
    anna.Ask(PartyCmdInvitePlayer{.playerNumber = cleo->number});
    cleo.Ask(PartyCmdAcceptInvitation{.party = anna->party->number});
    cleo.CutOff();
    // Losing the connection alone isn't leaving. The party is told so only when she begins another
    // game, even with the same character on the same map.
    EXPECT_FALSE(Reads(anna, TEXT_LEFT_YOU, u"Cleo Reed"));
    m_realm.players.Admit(*cleo.GetAccount(), u"Cleo Reed", QUAY);  // another game
    EXPECT_TRUE(Reads(anna, TEXT_LEFT_YOU, u"Cleo Reed"));
}

TEST_F(RealmCompany, ACallAndAnOrderEndWithTheFoe) {
    CTestPlayer anna(m_realm, ANNA, QUAY);
    anna.Ask(CharAskHeroAdd{.hero = 1});
    anna.Ask(TO_THE_HOLLOW);
    anna.FollowTravel();
    Agent& boar = anna.Find(u"Boar");
    const u32 hero = anna->companions.at(0).agentId;
    const auto knowsCall = [&](u32 target) {
        return anna.HasHeard(PartyMsgPlayer{.party = anna->party->number,
                                            .playerNumber = anna->number,
                                            .calledTarget = target,
                                            .flags = PARTY_PLAYER_PRESENT});
    };
    // Takes the hero's present aiMode, so that only the target decides whether the message
    // matches.
    const auto knowsOrder = [&](u32 target) {
        return anna.HasHeard(
            CharMsgOrder{.agentId = hero, .aiMode = anna->zone->Find(hero)->aiMode, .lockedTarget = target});
    };
    anna.Ask(CharAskHeroTarget{.agentId = hero, .targetAgent = boar.id});
    anna.Ask(CharAskAttack{.agentId = boar.id, .callout = 1});
    EXPECT_TRUE(knowsCall(boar.id) && knowsOrder(boar.id));
    // From here on only what is sent after this counts: first the two zeros that clear call and
    // order, then nothing that names the boar again.
    anna.Forget();
    FightHurt(boar, *anna->agent, 10'000, 0);
    EXPECT_TRUE(knowsCall(0) && knowsOrder(0));
    anna.Pass(0.1f);
    // The boar rises as the same agent with the same id. A call or an order that had only been
    // hidden and not ended would point at it again.
    FightRaise(boar, 1);  // as foes do in a battle
    anna.Pass(0.1f);
    EXPECT_FALSE(knowsCall(boar.id) || knowsOrder(boar.id));
}

TEST_F(RealmCompany, WhoeverComesBackHearsWhoHasInvitedHisParty) {
    CTestPlayer anna(m_realm, ANNA, QUAY), cleo(m_realm, u"Cleo Reed", QUAY), tormod(m_realm, u"Tormod Longoar", QUAY);
    anna.Ask(PartyCmdInvitePlayer{.playerNumber = cleo->number});
    cleo.Ask(PartyCmdAcceptInvitation{.party = anna->party->number});
    ASSERT_EQ(cleo->party, anna->party);
    tormod.Ask(PartyCmdInvitePlayer{.playerNumber = anna->number});
    anna->session->Leave();  // her connection breaks
    Player& back = *m_realm.players.Find(*anna.GetAccount());
    back.key = MakeKey();
    anna.Return(back.key);
    EXPECT_TRUE(anna.HasHeard(PartyMsgInvitation{.party = tormod->party->number, .isOutgoing = 0}));
    // Accepting takes the whole party over, so Cleo changes to Tormod's party without asking for
    // anything.
    anna.Ask(PartyCmdAcceptInvitation{.party = tormod->party->number});
    EXPECT_EQ(cleo->party, tormod->party);
}

TEST_F(RealmCompany, WhoeverIsAwayKeepsHisPlaceAndThoseOfHisHeroes) {
    CTestPlayer anna(m_realm, ANNA, LANDING), cleo(m_realm, u"Cleo Reed", LANDING),
        dora(m_realm, u"Dora Reed", LANDING);
    CTestPlayer others[]{{m_realm, u"Emil Reed", LANDING}, {m_realm, u"Tormod Longoar", LANDING}};
    const auto join = [](CTestPlayer& guest, CTestPlayer& host) {
        host.Ask(PartyCmdInvitePlayer{.playerNumber = guest->number});
        guest.Ask(PartyCmdAcceptInvitation{.party = host->party->number});
    };
    join(cleo, anna);
    cleo.Ask(CharAskHeroAdd{.hero = 1});
    cleo.CutOff();
    // Four places: Anna, Cleo, who is cut off, and Cleo's hero take three. Only the first henchman
    // fits, since those who are away still count.
    for (const char16_t* const name : {u"Garrick", u"Elin"})
        CompanionHire(*anna, *m_realm.world.FindPerson(name));
    EXPECT_EQ(anna->companions.size(), 1u) << "there is room for one";
    EXPECT_EQ(LooksOfPlayer(*anna).groupCount, 4u);
    EXPECT_TRUE(dora.HasHeard(PartyMsgExtraSize{.party = anna->party->number, .count = 1}));

    // With Dora the party would have five. The henchman gives way, not Cleo or her hero, and that
    // makes four again.
    join(dora, anna);
    EXPECT_EQ(dora->party, anna->party) << "the henchman makes room";
    // A party of two, which can't fit with a full party of four.
    join(others[1], others[0]);
    others[0].Ask(PartyCmdSearchPost{.type = 0, .description = u"Two of us", .targetId = 0});
    // Tries each way to bring the parties together: an invitation from Anna, a request through the
    // search, and an invitation from the other side. None may leave an invitation behind.
    for (CTestPlayer& other : others) {
        anna.Ask(PartyCmdInvitePlayer{.playerNumber = other->number});
        anna.Ask(PartyCmdSearchRequest{.searchId = other->party->number});
        other.Ask(PartyCmdInvitePlayer{.playerNumber = anna->number});
    }
    EXPECT_TRUE(anna->party->invited.empty() && others[0]->party->invited.empty());

    cleo.ComeBack();
    anna.Ask(TO_THE_HOLLOW);
    // The count has to be four from the first arrival on, so those who are still under way are
    // included. The leader comes last and must lead nevertheless.
    for (CTestPlayer* const player : {&cleo, &dora, &anna}) {  // the leader last
        player->FollowTravel();
        EXPECT_EQ((*player)->party->CountMembers(), 4u);
    }
    EXPECT_TRUE(PartyIsLeader(*anna));
    EXPECT_EQ(anna->party->players.size(), 3u);
    EXPECT_EQ(cleo->companions.size(), 1u);
}

TEST(RealmCompanyAway, AHenchmanWhoWasSentAwayTakesNoHerosPlace) {
    // Tries both orders of hiring, so that the hero is kept for being a hero and not for his place
    // in the list.
    for (const bool isHeroFirst : {true, false}) {
        CRealm realm;
        LoadSampleWorld(realm);
        CTestPlayer anna(realm, ANNA, LANDING), cleo(realm, u"Cleo Reed", LANDING), dora(realm, u"Dora Reed", LANDING);
        anna.Ask(PartyCmdInvitePlayer{.playerNumber = cleo->number});
        cleo.Ask(PartyCmdAcceptInvitation{.party = anna->party->number});
        anna.CutOff();
        // Anna, though cut off, Cleo, the hero and the henchman fill the four places. Dora then
        // needs one while Cleo is away as well, and it's the henchman's, so Cleo must find only
        // her hero on her return.
        const Person *const hero = realm.world.FindHero(1), *const garrick = realm.world.FindPerson(u"Garrick");
        CompanionHire(*cleo, isHeroFirst ? *hero : *garrick);
        CompanionHire(*cleo, isHeroFirst ? *garrick : *hero);
        cleo.CutOff();
        anna.ComeBack();
        anna.Ask(PartyCmdInvitePlayer{.playerNumber = dora->number});
        dora.Ask(PartyCmdAcceptInvitation{.party = anna->party->number});
        cleo.ComeBack();
        ASSERT_EQ(cleo->companions.size(), 1u);
        EXPECT_EQ(cleo->companions[0].person, hero) << isHeroFirst;
    }
}

TEST(RealmCompanyAway, AHenchmanWhoWasSentAwayAfterARestartDoesntComeBack) {
    constexpr char16_t CLEO[] = u"Cleo Reed";
    // The process id keeps runs at the same time from sharing one store.
    const std::string path = testing::TempDir() + "RealmHenchman" + std::to_string(getpid());
    {
        CRealm realm;
        LoadSampleWorld(realm, path);
        CTestPlayer anna(realm, ANNA, LANDING), cleo(realm, CLEO, LANDING);
        anna.Ask(PartyCmdInvitePlayer{.playerNumber = cleo->number});
        cleo.Ask(PartyCmdAcceptInvitation{.party = anna->party->number});
        CompanionHire(*cleo, *realm.world.FindHero(1));
        CompanionHire(*cleo, *realm.world.FindPerson(u"Garrick"));
        // Both are cut off and don't leave, so the party, the hero and the henchman go into the
        // store as they stand. The end of the block ends this realm.
        anna.CutOff();
        cleo.CutOff();
    }
    {
        // Another realm over the same store, as after a restart. Dora takes the henchman's place
        // before Cleo comes back, so the realm must know of Cleo's companions without her being
        // there.
        CRealm realm;
        LoadSampleWorld(realm, path);
        CTestPlayer anna(realm, ANNA), dora(realm, u"Dora Reed", LANDING);
        anna.Ask(PartyCmdInvitePlayer{.playerNumber = dora->number});
        dora.Ask(PartyCmdAcceptInvitation{.party = anna->party->number});
        CTestPlayer cleo(realm, CLEO);
        ASSERT_EQ(cleo->companions.size(), 1u);
        EXPECT_EQ(cleo->companions[0].person, realm.world.FindHero(1));
    }
    RemoveAccounts(path);
}

TEST_F(RealmCompany, InvitationsOutlastALostConnection) {
    CTestPlayer anna(m_realm, ANNA, QUAY), cleo(m_realm, u"Cleo Reed", QUAY);
    // Once the one who invited drops out, once the one who was invited. The invitation has to hold
    // in both cases.
    for (CTestPlayer* const lost : {&anna, &cleo}) {
        anna.Ask(PartyCmdInvitePlayer{.playerNumber = cleo->number});
        lost->CutOff();
        CTestPlayer dora(m_realm, u"Dora Reed", QUAY);  // whose party is another one
        EXPECT_FALSE(dora.HasHeard(PartyMsgInvitation{.party = 1, .isOutgoing = 0}));
        lost->ComeBack();
        EXPECT_TRUE(cleo.HasHeard(PartyMsgInvitation{.party = anna->party->number, .isOutgoing = 0}));
        cleo.Ask(PartyCmdAcceptInvitation{.party = anna->party->number});
        EXPECT_EQ(cleo->party, anna->party);
        // Undoes the round, so that the next one starts from two separate parties and no
        // remembered messages.
        cleo.Ask(PartyCmdLeave{});
        cleo.Forget();
    }
}

TEST_F(RealmCompany, HeroesKeepWhatTheyWereToldAndGiven) {
    constexpr u32 GUARD = 1;
    CTestPlayer anna(m_realm, ANNA, QUAY);
    CompanionHire(*anna, *m_realm.world.FindHero(1));
    // The journey gives the hero another agent, so a reference kept from the quay would no longer
    // be his.
    const auto getHero = [&]() -> Agent& { return *anna->zone->Find(anna->companions[0].agentId); };
    const u32 spared = getHero().build->bar[0], other = getHero().build->bar[1];
    // Slot 0 is switched off and then swapped with slot 1. After the journey it's the skill that
    // must still be off, wherever it lies now, and not whatever moved into slot 0.
    anna.Ask(CharAskHeroToggleSkill{.agentId = getHero().id, .hotKey = 0});
    anna.Ask(CharAskSkillSwap{.agentId = getHero().id, .from = 0, .to = 1});
    anna.Ask(CharAskHeroAiMode{.agentId = getHero().id, .mode = GUARD});
    anna.Ask(CharAskHeroEquip{.agentId = getHero().id, .itemId = anna.GetItemId(u"Shield")});
    anna.Ask(TO_THE_HOLLOW);
    anna.FollowTravel();
    EXPECT_TRUE(SkillIsSpared(getHero(), spared));
    EXPECT_FALSE(SkillIsSpared(getHero(), other));
    EXPECT_TRUE(anna.HasHeard(
        CharMsgSkillSlot{.agentId = getHero().id, .event = CHAR_SLOT_DISABLED, .skill = spared, .value = 1}));
    EXPECT_EQ(getHero().aiMode, GUARD);
    constexpr u32 HEARTH = 13;
    EffectAdd(getHero(), getHero(), HEARTH, 0);
    // The hero has put this on himself. His player can end it with the effect's own id, though it
    // isn't on her own character.
    anna.Ask(CharAskUpkeepDrop{.buffId = EffectFind(getHero(), HEARTH)->id});
    EXPECT_FALSE(EffectFind(getHero(), HEARTH));
    ASSERT_TRUE(ItemGetShown(getHero(), ITEM_EQUIP_SECONDARY_HAND));
    // The shield from before the journey is still on his arm. Taking up the bow has to push it
    // off, and it must go back to Anna and not get lost.
    ItemsGive(*anna, MakeItem({m_realm.world.FindItem(u"Bow")}, 0));
    anna.Ask(CharAskHeroEquip{.agentId = getHero().id, .itemId = anna.GetItemId(u"Bow")});
    EXPECT_FALSE(ItemGetShown(getHero(), ITEM_EQUIP_SECONDARY_HAND)) << "that takes both hands";
    EXPECT_EQ(anna.Count(u"Shield"), 1u);
}

TEST_F(RealmCompany, APetTakesOrdersAndTravelsAlong) {
    CTestPlayer anna(m_realm, ANNA, QUAY);
    anna.TalkTo(u"Tamer");
    anna.Ask(Answer(TEXT_TAKE_PET));
    // She is alone, so there is no party to leave, but the request still dismisses hired
    // companions. The pet has to stay.
    anna.Ask(PartyCmdLeave{});  // which sends heroes away
    ASSERT_TRUE(anna->zone->Find(PetGetAgent(*anna)));
    EXPECT_TRUE(
        anna.HasHeard(PartyMsgTeamAgent{.party = anna->party->number, .agentId = PetGetAgent(*anna), .isMember = 1}));
    CTestPlayer cleo(m_realm, u"Cleo Reed", QUAY);
    anna.Ask(PartyCmdInvitePlayer{.playerNumber = cleo->number});
    cleo.Ask(PartyCmdAcceptInvitation{.party = anna->party->number});
    EXPECT_TRUE(cleo.HasHeard(CharMsgMember{.agentId = PetGetAgent(*anna), .isMember = 1}));
    cleo.Forget();
    cleo.Ask(PartyCmdLeave{});
    EXPECT_TRUE(cleo.HasHeard(CharMsgMember{.agentId = PetGetAgent(*anna), .isMember = 0}));
    anna.Ask(TO_THE_HOLLOW);
    anna.FollowTravel();

    Agent& hound = *anna->zone->Find(PetGetAgent(*anna));
    Agent& boar = anna.Find(u"Boar");
    // Copied because the boar may die and vanish while time passes. The check below therefore
    // accepts either no boar or one that has lost health.
    const u32 boarId = boar.id;
    WalkPlace(*anna->agent, boar.point + Coord2f{200, 0});
    anna.Ask(CharAskHeroTarget{.agentId = hound.id, .targetAgent = boarId});
    EXPECT_TRUE(anna.HasHeard(CharMsgOrder{.agentId = hound.id, .aiMode = hound.aiMode, .lockedTarget = boarId}));
    anna.Pass(20);
    const Agent* const bitten = anna->zone->Find(boarId);
    EXPECT_TRUE(!bitten || bitten->vitals[VITAL_HEALTH].value < bitten->vitals[VITAL_HEALTH].most);

    CTestPlayer home(m_realm, ANNA, QUAY);
    home.TalkTo(u"Tamer");
    home.Ask(Answer(TEXT_GIVE_PET_BACK));
    EXPECT_TRUE(home->companions.empty());
}

TEST_F(RealmCompany, ACaskIsCarriedByOneAtATimeAndNeverLost) {
    CTestPlayer anna(m_realm, ANNA, SALT_MINE);
    Player& player = *anna;
    // Clears the mine of foes, so that no fight disturbs the carrying.
    for (Agent* const foe : FightFindNear(*anna->agent, 20'000, true))
        FightHurt(*foe, *anna->agent, 10'000, 0);
    GoTo(anna, FindCask(anna));
    anna.Ask(CharAskPickUp{.agentId = FindCask(anna)});
    ASSERT_FALSE(FindCask(anna));
    // Once carried, the cask is known by its item's id, which the messages and the hand that shows
    // it refer to.
    const u32 cask = anna->agent->bundle->id;
    EXPECT_TRUE(anna.HasHeard(CharMsgBundle{.agentId = anna->agent->id, .itemId = cask}));
    EXPECT_TRUE(anna.HasHeard(CharMsgCounter{.agentId = anna->agent->id, .counter = 3, .percent = 100}));
    EXPECT_EQ(ItemGetShown(*player.agent, ITEM_EQUIP_PRIMARY_HAND)->id, cask);
    anna.Ask(CharAskDropBundle{});
    ASSERT_TRUE(FindCask(anna));

    CompanionHire(player, *m_realm.world.FindHero(1));
    Agent& hero = *anna->zone->Find(anna->companions[0].agentId);
    const Coord2f at = anna->agent->point;
    // Nobody tells the hero to pick anything up: a flag on the spot where a cask lies is enough to
    // make him take it.
    anna.Ask(CharAskHeroFlag{.agentId = hero.id, .point = {at.x, at.y}, .plane = 0});
    anna.Pass(5);
    ASSERT_TRUE(hero.bundle);
    anna.Ask(CharAskHeroDropBundle{.agentId = hero.id});
    anna.Pass(5);
    EXPECT_FALSE(hero.bundle) << "he took it again";
    // As long as his flag stays the same he leaves alone what he was told to drop. A new flag,
    // even 10 units off, lets him take it again.
    anna.Ask(CharAskHeroFlag{.agentId = hero.id, .point = {at.x + 10, at.y}, .plane = 0});
    anna.Pass(5);
    ASSERT_TRUE(hero.bundle);

    EXPECT_TRUE(BundleUse(*anna->agent, u"OilCask")) << "her hero stands beside her";
    // A carrier who is sent away leaves his cask on the ground. It holds two more uses after the
    // one above, and it can't be used while it lies there.
    CompanionDismiss(player, hero.id);
    ASSERT_TRUE(FindCask(anna));
    EXPECT_EQ(anna->zone->Find(FindCask(anna))->item->quantity, 2u);
    EXPECT_FALSE(BundleUse(*anna->agent, u"OilCask"));
    anna.Ask(CharAskPickUp{.agentId = FindCask(anna)});
    // The last two uses: after the first she still holds the cask, after the second it's used up
    // and gone from her hands.
    for (const bool isLeft : {true, false}) {
        EXPECT_TRUE(BundleUse(*anna->agent, u"OilCask"));
        EXPECT_EQ(anna->agent->bundle != nullptr, isLeft);
    }
}

TEST_F(RealmCompany, OneOfThoseWhoStandAtACaskTakesIt) {
    CTestPlayer anna(m_realm, ANNA, SALT_MINE);
    for (Agent* const foe : FightFindNear(*anna->agent, 20'000, true))
        FightHurt(*foe, *anna->agent, 10'000, 0);
    const Coord2f at = anna->zone->Find(FindCask(anna))->point;
    for (const u32 hero : {1, 2})
        CompanionHire(*anna, *m_realm.world.FindHero(hero));
    for (const Companion& companion : anna->companions) {
        // Both stand on the cask with a flag there, so both could take it in the same moment.
        // Exactly one may end up with it.
        WalkPlace(*anna->zone->Find(companion.agentId), at);
        anna.Ask(CharAskHeroFlag{.agentId = companion.agentId, .point = {at.x, at.y}, .plane = 0});
    }
    anna.Pass(0.1f);
    const auto carries = [&](const Companion& companion) {
        return anna->zone->Find(companion.agentId)->bundle != nullptr;
    };
    ASSERT_EQ(std::ranges::count_if(anna->companions, carries), 1);
    const u32 carrier = std::ranges::find_if(anna->companions, carries)->agentId;
    const u32 axe = anna.GetItemId(u"Axe");
    // The axe is worn at once, but no message shows it in his hand as long as the cask is there.
    // What he wears and what others see are kept apart.
    anna.Ask(CharAskHeroEquip{.agentId = carrier, .itemId = axe});
    EXPECT_FALSE(anna.HasHeard(CharMsgEquip{.agentId = carrier, .slot = 0, .itemId = axe})) << "he holds a cask";
    EXPECT_EQ(ItemGetWorn(*anna->zone->Find(carrier), 0)->id, axe);
}

TEST_F(RealmCompany, TheMinersComeBackToWhoeverIsAlone) {
    CTestPlayer anna(m_realm, ANNA, SALT_MINE);
    ItemsGive(*anna, MakeItem({m_realm.world.FindItem(u"LampOil"), 1}, 0));  // for the first lamp
    for (Agent* const foe : FightFindNear(*anna->agent, 20'000, true))
        FightHurt(*foe, *anna->agent, 10'000, 0);
    const CSection& mine = *MissionFind(*anna->zone);
    // The single flask serves the first lamp and is used up by it. Before the second she fetches a
    // cask, which has to last for the remaining two.
    for (u32 lamp = 0; lamp < 3; ++lamp) {
        if (lamp == 1) {
            EXPECT_EQ(anna.Count(u"LampOil"), 0u);
            GoTo(anna, FindCask(anna));
            anna.Ask(CharAskPickUp{.agentId = FindCask(anna)});
        }
        // Lamps stand at every other point of the list, 0, 2 and 4. She is put exactly on the
        // point, which lets isHere find the lamp by comparing the places for equality.
        WalkPlace(*anna->agent, mine.Point(u"Lamps", 2 * lamp));
        const auto isHere = [&](const auto& entry) {
            return entry.second.gadget && entry.second.point == anna->agent->point;
        };
        anna.Ask(CharAskUse{.agentId = std::ranges::find_if(anna->zone->agents, isHere)->first});
    }
    ASSERT_EQ(anna->companions.size(), 3u);
    // With a new key FollowTravel enters the game again, as after a lost connection. Each lamp had
    // brought a companion, and all three have to be with her again.
    m_realm.players.Find(*anna->account)->key = MakeKey();  // her connection breaks
    anna.FollowTravel();
    EXPECT_EQ(anna->companions.size(), 3u);
}
