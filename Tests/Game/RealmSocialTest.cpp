/*
 * Drives a sample realm through test players and logins that send commands and record what they
 * hear, then checks the answers and the realm's own state. In the trade tests two players are
 * already trading when the test begins; they offer items, submit with an amount of gold and
 * accept, in that order. The friend tests change one account's login and watch the notices at
 * another. In the guild tests each command carries its own transaction number, by which its reply
 * is found. Each test builds a realm of its own, so changes made in one don't reach the next.
 */
#include "Base/Str.h"
#include "Game/Chat/ChatConstWire.h"
#include "Game/Chat/ChatWire.h"
#include "Game/Guild/GuildWire.h"
#include "Game/RealmPlay.h"
#include "Game/Trade/TradeWire.h"
#include "Realm/Game/Items.h"
#include "Text/ConstMission.h"

// Trades between players, and guilds, as the realm keeps them.

namespace {

constexpr char16_t ANNA[] = u"Anna Of The Tarn", CORIN[] = u"Corin Reedcutter", EDDA[] = u"Edda Larkspur",
                   TORMOD[] = u"Tormod Longoar", STRANGER[] = u"Una Wayfarer";

struct SampleRealm : CRealm {
    explicit SampleRealm(const std::string& accountsPath = {}) { LoadSampleWorld(*this, accountsPath); }
};

// Forgetting first matters: a success left over from an earlier command would otherwise pass for
// the answer to this one. False means only that no result with isDone 1 was heard, so it covers
// silence as well as a refusal.
template <class Command>
bool IsDone(CTestPlayer& player, const Command& command) {
    player.Forget();
    player.Ask(command);
    return player.HasHeard(TradeMsgResult{.isDone = 1});
}

class RealmTrade : public testing::Test {
protected:
    RealmTrade() {
        // The request names Corin by his agent in the zone, the consent names Anna by her player
        // number. The trade starts with the consent, and the tests of this fixture begin behind
        // that point.
        m_anna.Ask(CharAskTrade{.agentId = m_corin->agent->id});
        m_corin.Ask(TradeCmdAgree{.partnerNumber = m_anna->number});
        EXPECT_TRUE(m_anna.HasHeard(TradeMsgStarted{.partnerNumber = m_corin->number}));
    }
    static bool Offer(CTestPlayer& player, const char16_t* key, u32 count) {
        return IsDone(player, TradeCmdAddItem{.itemId = player.GetItemId(key), .count = count});
    }
    // Gold is named when submitting, not when adding items, so an offer without any passes 0.
    void Submit(u32 annasGold, u32 corinsGold) {
        EXPECT_TRUE(IsDone(m_anna, TradeCmdSubmit{.gold = annasGold}));
        EXPECT_TRUE(IsDone(m_corin, TradeCmdSubmit{.gold = corinsGold}));
    }
    // Gives Hammers one at a time until there is no free place for another. The loop ends only
    // because each gift takes up room.
    void FillBags(CTestPlayer& player) {
        while (player.GetInventory().FindFree(*m_realm.world.FindItem(u"Hammer")))
            ItemsGive(*player, MakeItem({m_realm.world.FindItem(u"Hammer"), 1}, 1));
    }

    // The players are built from the realm, so it has to be declared before them: members are
    // built in this order and destroyed in the reverse one.
    SampleRealm m_realm;
    CTestPlayer m_anna{m_realm, ANNA, 0}, m_corin{m_realm, CORIN, 0};
};

class RealmGuild : public testing::Test {
protected:
    // Sends the command under a fresh transaction number and looks for a reply with that number
    // and the given result, so older replies can stay in the record without being mistaken for
    // this one. The command is taken by value because the number and the name are written into it.
    // A command with a name field needs a name from the caller; for one without, the copy is left
    // out at compile time.
    template <class Command>
    void Expect(u32 result, CTestPlayer& player, Command command, const char16_t* name = nullptr) {
        if constexpr (requires { command.name; }) StrCopy(command.name, name, arrsize(command.name));
        command.transactionId = ++m_lastId;
        player.Ask(command);
        EXPECT_TRUE(player.HasHeard(GuildMsgReply{.transactionId = m_lastId, .result = result}))
            << "command " << m_lastId;
    }
    static GuildCmdInvite Invitation(u32 kind) { return {.name = {}, .kind = kind, .transactionId = 0}; }
    static GuildCmdAcceptInvitation Acceptance(const Guild& from, u32 kind) {
        return {.guildKey = from.key, .kind = kind, .transactionId = 0};
    }

    u32 m_lastId = 0;
};

}  // namespace

TEST_F(RealmTrade, EverythingChangesHandsWhenBothHaveAccepted) {
    const u32 gold = m_anna.GetInventory().gold;
    FillBags(m_anna);  // what she gives makes the room
    FillBags(m_corin);
    EXPECT_TRUE(Offer(m_anna, u"Axe", 1) && Offer(m_anna, u"Iron", 5) && Offer(m_corin, u"Shield", 1));
    Submit(100, 30);
    EXPECT_TRUE(IsDone(m_anna, TradeCmdAccept{}));
    // One acceptance moves nothing: Corin still has just the axe he came with.
    EXPECT_EQ(m_corin.Count(u"Axe"), 1u);
    EXPECT_TRUE(IsDone(m_corin, TradeCmdAccept{}));
    EXPECT_TRUE(m_anna.HasHeard(TradeMsgStatus{.status = TRADE_COMPLETE}));

    const auto holdings = [](CTestPlayer& player) {
        return std::vector{player.Count(u"Axe"), player.Count(u"Iron"), player.Count(u"Shield"),
                           player.GetInventory().gold};
    };
    // Both began with 1 axe, 20 iron, 1 shield and the same gold. Anna gives 100 gold and gets 30,
    // which leaves her 70 down and Corin 70 up; the 5 iron make it 15 and 25.
    EXPECT_EQ(holdings(m_anna), (std::vector<u32>{0, 15, 2, gold - 70}));
    EXPECT_EQ(holdings(m_corin), (std::vector<u32>{2, 25, 0, gold + 70}));
    // The finished trade is gone, so there is nothing left to accept.
    EXPECT_FALSE(IsDone(m_corin, TradeCmdAccept{}));
}

// Anna accepts once, then her belongings or Corin's bags are altered so that the exchange can't be
// carried out. Each time Corin's acceptance must be refused with nothing moved, and each obstacle
// is cleared before the next so that it stands alone. Her acceptance has to survive the refusals,
// as the last attempt succeeds without her accepting again.
TEST_F(RealmTrade, NothingMovesUnlessAllOfItCan) {
    const u32 gold = m_anna.GetInventory().gold;
    EXPECT_TRUE(Offer(m_anna, u"Axe", 1) && Offer(m_anna, u"Iron", 20));
    Submit(50, 200);
    EXPECT_TRUE(IsDone(m_anna, TradeCmdAccept{}));
    const auto expectRefusal = [&] {
        EXPECT_FALSE(IsDone(m_corin, TradeCmdAccept{}));
        EXPECT_EQ(m_anna.Count(u"Axe") + m_corin.Count(u"Axe"), 2u);
        EXPECT_EQ(m_corin.Count(u"Iron"), 20u);
        // Corin's gold can be held against what Anna started with because the two begin with equal
        // amounts.
        EXPECT_EQ(m_corin.GetInventory().gold, gold);
    };
    // With 49 she can't pay the 50 she promised. With the maximum she can, but 200 coming in for
    // 50 going out would put her 150 above it.
    for (const u32 annasGold : {49u, ITEM_GOLD_MAX}) {
        m_anna.GetInventory().gold = annasGold;
        expectRefusal();
    }
    m_anna.GetInventory().gold = gold;
    Inventory& inventory = m_anna.GetInventory();
    // The changes are made to the offered axe itself, found by its item id, so the trade meets the
    // same item in another state.
    Item& axe = *inventory.At(inventory.Find(m_anna.GetItemId(u"Axe")).value());
    axe.component = MakeItem({m_realm.world.FindItem(u"Hilt")}, 0);  // not what he has been shown
    expectRefusal();
    axe.component.reset();
    axe.owner = ANNA;  // it serves nobody else now
    expectRefusal();
    axe.owner.clear();
    const Stack oneIron{m_realm.world.FindItem(u"Iron"), 1};
    // This leaves her 19 of the 20 iron she offered. The one given back afterwards makes the offer
    // good again.
    ItemsConsume(*m_anna, oneIron);
    expectRefusal();
    ItemsGive(*m_anna, MakeItem(oneIron, 1));
    FillBags(m_corin);
    expectRefusal();
    // One Hammer less is room enough for all that Corin gets, and his iron grows from 20 to 40.
    ItemsConsume(*m_corin, {m_realm.world.FindItem(u"Hammer"), 1});
    EXPECT_TRUE(IsDone(m_corin, TradeCmdAccept{}));
    EXPECT_EQ(m_corin.Count(u"Iron"), 40u);
}

// Corin accepts while Anna's axe is on offer, then she takes it back and submits anew. His
// acceptance must not carry over to the poorer offer, and a new one right after the change is
// refused too.
TEST_F(RealmTrade, AnAcceptanceCountsForNoOtherOffer) {
    // She has 20 iron, so this is one too many.
    EXPECT_FALSE(Offer(m_anna, u"Iron", 21));
    EXPECT_FALSE(Offer(m_anna, u"ClothChest", 1));  // she wears it
    EXPECT_FALSE(IsDone(m_anna, TradeCmdAddItem{.itemId = m_corin.GetItemId(u"Axe"), .count = 1}));
    EXPECT_TRUE(Offer(m_anna, u"Axe", 1));
    // Her only axe is already in the offer, so there is no second one to add.
    EXPECT_FALSE(Offer(m_anna, u"Axe", 1));
    Submit(0, 500);
    EXPECT_TRUE(IsDone(m_corin, TradeCmdAccept{}));

    const TradeCmdRemoveItem cheat{.itemId = m_anna.GetItemId(u"Axe"), .count = 1};
    // A submitted offer can't be altered. She has to revoke it first, then remove the axe and
    // submit again.
    EXPECT_FALSE(IsDone(m_anna, cheat));
    EXPECT_TRUE(IsDone(m_anna, TradeCmdRevoke{}) && IsDone(m_anna, cheat) && IsDone(m_anna, TradeCmdSubmit{.gold = 0}));
    EXPECT_TRUE(IsDone(m_anna, TradeCmdAccept{}));
    EXPECT_FALSE(IsDone(m_corin, TradeCmdAccept{}));  // it may have been on its way
    // Had the trade gone through, 500 gold would have moved and the two amounts would be 1000
    // apart.
    EXPECT_EQ(m_anna.GetInventory().gold, m_corin.GetInventory().gold);
    // After a pause the same command counts as an answer to the new offer.
    m_corin.Pass(1.5f);
    EXPECT_TRUE(IsDone(m_corin, TradeCmdAccept{}));
}

TEST_F(RealmTrade, EndsWhenOneOfThemLeaves) {
    CTestPlayer edda(m_realm, EDDA, 0);
    // Anna is already trading with Corin, so a request from a third player must not start another
    // trade.
    edda.Ask(CharAskTrade{.agentId = m_anna->agent->id});
    EXPECT_FALSE(edda->trade);
    m_corin->session->Leave();
    EXPECT_TRUE(m_anna.HasHeard(TradeMsgStatus{.status = TRADE_CLOSED}));
    EXPECT_FALSE(Offer(m_anna, u"Axe", 1));
}

TEST_F(RealmTrade, EndsWhenOneWalksAway) {
    const Coord2f start = m_anna->agent->point;
    // Measures from where Anna first stood, not from her last place, then lets a moment pass so
    // that the realm can notice. At 100 the trade goes on, at 2000 it ends for both.
    const auto stand = [&](f32 away) {
        m_anna->agent->point = start + Coord2f{away, 0};
        m_anna.Pass(0.1f);
    };
    stand(100);
    EXPECT_TRUE(m_anna->trade);
    stand(2000);
    EXPECT_TRUE(m_anna.HasHeard(TradeMsgStatus{.status = TRADE_CLOSED}));
    EXPECT_TRUE(m_corin.HasHeard(TradeMsgStatus{.status = TRADE_CLOSED}));
    EXPECT_FALSE(m_anna->trade || m_corin->trade);
}

TEST(RealmFriends, DontFindWhoAppearsOffline) {
    SampleRealm realm;
    CTestPlayer corin(realm, CORIN, 2);
    Account& anna = *realm.accounts.FindByCharacter(ANNA);
    anna.friends = {{corin->account->key, CATEGORY_FRIEND, u"My Friend", u"Another"}};
    CTestLogin annas(realm, anna);
    // An optional lets the test end this login and open another while the player himself stays in
    // the realm.
    std::optional<CTestLogin> corins(std::in_place, realm, *corin->account);
    AuthFriend shown{};
    shown.category = CATEGORY_FRIEND;
    shown.onlineStatus = 1;
    shown.user = corin->account->key;
    shown.mapId = 2;
    StrCopy(shown.friendName, u"My Friend", AUTH_NAME);
    StrCopy(shown.characterName, CORIN, AUTH_NAME);
    corins->Ask(AuthFriendStatus{.status = 1});
    EXPECT_TRUE(annas.HasHeard(shown));
    shown.onlineStatus = 0;
    // Without an online status there is no map to tell, and MISSIONS stands in its place.
    shown.mapId = MISSIONS;
    corins.reset();  // his connection breaks
    EXPECT_TRUE(annas.HasHeard(shown)) << "it is the same who came and who goes";
    corins.emplace(realm, *corin->account);
    // When he appears offline, the notice falls back on the character name kept in Anna's entry,
    // although he is still playing another.
    StrCopy(shown.characterName, u"Another", AUTH_NAME);
    corins->Ask(AuthFriendStatus{.status = 0});
    EXPECT_TRUE(annas.HasHeard(shown));
}

// Status 1 alone is no news while Corin plays no character. Anna is told once he enters a map, and
// then with that map and the name of the character.
TEST(RealmFriends, HearOfSomebodyOnceHePlays) {
    SampleRealm realm;
    Account &anna = *realm.accounts.FindByCharacter(ANNA), &corin = *realm.accounts.FindByCharacter(CORIN);
    anna.friends = {{corin.key, CATEGORY_FRIEND, u"My Friend", u"Another"}};
    CTestLogin annas(realm, anna);
    std::optional<CTestLogin> corins(std::in_place, realm, corin);
    AuthFriend shown{};
    shown.category = CATEGORY_FRIEND;
    shown.onlineStatus = 1;
    shown.user = corin.key;
    shown.mapId = MISSIONS;
    StrCopy(shown.friendName, u"My Friend", AUTH_NAME);
    StrCopy(shown.characterName, u"Another", AUTH_NAME);
    corins->Ask(AuthFriendStatus{.status = 1});
    EXPECT_FALSE(annas.HasHeard(shown)) << "he has yet to come";
    CTestPlayer player(realm, CORIN, 2);
    shown.mapId = 2;
    StrCopy(shown.characterName, CORIN, AUTH_NAME);
    EXPECT_TRUE(annas.HasHeard(shown));
    player.CutOff();
    corins.reset();
    // Dropping what Anna heard so far makes the empty record below speak of the new login alone.
    annas.Forget();
    corins.emplace(realm, corin);
    EXPECT_TRUE(annas.TakeHeard().IsEmpty()) << "whether he still appears online isn't known yet";
}

// Anna leads the guild, Corin is an officer, Edda a plain member; Tormod belongs to another guild
// and Una to none. The refusals come first, while those ranks still hold.
TEST_F(RealmGuild, RanksDecideWhoMayDoWhat) {
    SampleRealm realm;
    CTestPlayer anna(realm, ANNA, 0), corin(realm, CORIN, 0), edda(realm, EDDA, 0), una(realm, STRANGER, 0);
    Guild& guild = realm.accounts.guilds.all[1];
    const u32 gold = corin.GetInventory().gold;
    Expect(GUILD_ERR_UNKNOWN_INVITATION, una, Acceptance(guild, GUILD_INVITATION_MEMBER));
    Expect(GUILD_ERR_RANK, una, GuildCmdKickMember{}, EDDA);
    Expect(GUILD_ERR_RANK, edda, Invitation(GUILD_INVITATION_MEMBER), STRANGER);
    Expect(GUILD_ERR_RANK, corin, GuildCmdKickMember{}, ANNA);
    Expect(GUILD_ERR_RANK, corin, GuildCmdTransferLeadership{}, CORIN);
    Expect(GUILD_ERR_OTHER_GUILD, corin, Invitation(GUILD_INVITATION_MEMBER), TORMOD);
    Expect(GUILD_SUCCESS, corin, Invitation(GUILD_INVITATION_MEMBER), STRANGER);
    Expect(GUILD_ERR_INVITED, corin, Invitation(GUILD_INVITATION_MEMBER), STRANGER);
    // The repeated invitation was refused and cost nothing, so only one has been paid for, at 100
    // gold.
    EXPECT_EQ(corin.GetInventory().gold, gold - 100);
    Expect(GUILD_SUCCESS, una, Acceptance(guild, GUILD_INVITATION_MEMBER));
    EXPECT_EQ(una->guild, 1u);

    const auto hears = [](CTestPlayer& player, EGuildEvent event, const char16_t* name) {
        ChatMsgText line{.commType = COMM_SYSTEM, .codedText = {}};
        CText(event, {{TEXT_STR1, name}}).CopyTo(line.codedText);
        return player.HasHeard(line);
    };
    EXPECT_TRUE(hears(anna, GUILD_EVENT_JOINED, STRANGER));
    Expect(GUILD_SUCCESS, corin, GuildCmdKickMember{}, EDDA);
    EXPECT_TRUE(hears(edda, GUILD_EVENT_DISMISSED, EDDA));
    EXPECT_TRUE(hears(una, GUILD_EVENT_DISMISSED, EDDA));
    // The @ sends the line to the guild and is cut off before the others see it. Edda has just
    // been dismissed and gets nothing.
    una.Ask(ChatCmdSend{.text = u"@Hello", .targetAgent = 0});
    const ChatMsgName line{.commType = COMM_GUILD, .text = u"Hello", .sender = u"Una Wayfarer", .second = {}};
    EXPECT_TRUE(anna.HasHeard(line));
    EXPECT_FALSE(edda.HasHeard(line));

    // She can't leave while she leads the guild at the head of an alliance. Once Corin has taken
    // over, she can.
    Expect(GUILD_ERR_LEADS_ALLIANCE, anna, GuildCmdLeave{});
    Expect(GUILD_SUCCESS, anna, GuildCmdTransferLeadership{}, CORIN);
    Expect(GUILD_SUCCESS, anna, GuildCmdLeave{});
    EXPECT_EQ(guild.Find(CORIN)->rank, GUILD_RANK_LEADER);
    // Five at the start, Una joined, Edda and Anna gone: 5 + 1 - 2 = 4.
    EXPECT_EQ(guild.members.size(), 4u);
}

// A watcher is refused a change of title or a bow, but guild commands go through. Edda isn't
// connected here, so members can be dismissed and invited in their absence.
TEST_F(RealmGuild, IsLedAlsoByWhoeverWatchesAMatch) {
    constexpr u32 HOLLOW = 1;
    SampleRealm realm;
    CTestPlayer anna(realm, ANNA, 0), tormod(realm, TORMOD, HOLLOW);
    const u32 gold = anna.GetInventory().gold;
    anna.Ask(MissionCmdObserveJoin{.gameKey = tormod->number});
    anna.FollowTravel();
    ASSERT_TRUE(anna->isObserver);
    Expect(GUILD_SUCCESS, anna, GuildCmdKickMember{}, EDDA);
    Expect(GUILD_SUCCESS, anna, Invitation(GUILD_INVITATION_MEMBER), EDDA);

    ChatMsgText refusal{.commType = COMM_ERROR, .codedText = {}};
    CText(TEXT_NOT_WHILE_WATCHING).CopyTo(refusal.codedText);
    // Checked before the title is asked for, so it shows that neither guild command brought the
    // refusal.
    EXPECT_FALSE(anna.HasHeard(refusal));
    anna.Ask(CharAskTitle{.title = 0});
    EXPECT_TRUE(anna.HasHeard(refusal));
    // Otherwise the refusal of the title would answer for the bow as well.
    anna.Forget();
    anna.Ask(ChatCmdSend{.text = u"/bow", .targetAgent = 0});
    EXPECT_TRUE(anna.HasHeard(refusal));

    // Removing Tormod and taking a step ends the match, and Anna travels back. The 100 gold paid
    // while watching must still be missing from the inventory she returns to.
    realm.players.Remove(*tormod.GetAccount());
    GameCall(&GameHooks::step, realm, 1u);
    anna.FollowTravel();
    EXPECT_EQ(anna.GetInventory().gold, gold - 100);
}

// Una holds two invitations, to join Corin's guild and to be a guest of Tormod's. Accepting the
// first changes her guild, and the second must not be announced again because of it.
TEST_F(RealmGuild, AnInvitationIsAnnouncedOnce) {
    SampleRealm realm;
    CTestPlayer tormod(realm, TORMOD, 0), una(realm, STRANGER, 0), corin(realm, CORIN, 0);
    Guild& host = *realm.accounts.guilds.Find(*tormod->account);
    host.status = GUILD_STATUS_HALL;
    tormod.GetInventory().gold = 1000;
    Expect(GUILD_SUCCESS, corin, Invitation(GUILD_INVITATION_MEMBER), STRANGER);
    Expect(GUILD_SUCCESS, tormod, Invitation(GUILD_INVITATION_GUEST), STRANGER);
    GuildMsgInvitation guests{};
    // Each guild takes up three numbers, told apart by the kind: for guild 2 it is 6 plus the
    // kind.
    guests.index = host.index * 3 + GUILD_INVITATION_GUEST;
    const auto hears = [&] {
        // Only the first two fields are encoded and searched for among all the bytes heard, so the
        // rest of the message needn't be known. Taking the record empties it, and the second call
        // sees only what came after the first.
        const TArray<u8> heard = una.TakeHeard();
        TArray<u8> start;
        MsgEncode(&start, std::span(GuildMsgInvitation::FIELDS).first(2), &guests, 2 * sizeof(u32));
        return !std::ranges::search(heard, start).empty();
    };
    EXPECT_TRUE(hears());
    Expect(GUILD_SUCCESS, una, Acceptance(realm.accounts.guilds.all[1], GUILD_INVITATION_MEMBER));
    EXPECT_EQ(una->guild, 1u);
    EXPECT_FALSE(hears());
}

TEST_F(RealmGuild, ChangesOutlastARestart) {
    // The process id keeps test runs going on at the same time out of each other's files.
    const std::string path = testing::TempDir() + "Guilds" + std::to_string(getpid()) + ".txt";
    // The signs in this text could upset a text file that gives them a meaning. It must come back
    // whole, save that the straight quotes return as curly ones.
    const GuildCmdSetMotd motd{.text = u"Say \"when\"; then [go], all = 5", .transactionId = 0};
    {
        SampleRealm realm(path);
        CTestPlayer anna(realm, ANNA, 0), tormod(realm, TORMOD, 0);
        // Anna's guild leads the alliance and so can't leave it, while Tormod's can. The new
        // alliance comes from Tormod's invitation, which puts guild 2 at its head.
        Expect(GUILD_ERR_LEADER, anna, GuildCmdLeaveAlliance{});
        Expect(GUILD_SUCCESS, tormod, GuildCmdLeaveAlliance{});
        EXPECT_TRUE(anna.HasHeard(GuildMsgAllianceGone{.guild = 2}));
        Expect(GUILD_SUCCESS, tormod, Invitation(GUILD_INVITATION_ALLIANCE), u"keepers of the tarn");
        Expect(GUILD_SUCCESS, anna, Acceptance(realm.accounts.guilds.all[2], GUILD_INVITATION_ALLIANCE));
        Expect(GUILD_SUCCESS, anna, GuildCmdPromoteOfficer{}, EDDA);
        Expect(GUILD_SUCCESS, anna, motd);
    }
    // The first realm is gone by now, so what this one knows of the changes comes from the file.
    SampleRealm realm(path);
    Guild& guild = realm.accounts.guilds.all[1];
    EXPECT_EQ(realm.accounts.guilds.GetAllianceLeader(guild).index, 2u);
    EXPECT_EQ(guild.Find(EDDA)->rank, GUILD_RANK_OFFICER);
    EXPECT_TRUE(guild.motd == u"Say ”when”; then [go], all = 5");
    EXPECT_EQ(guild.history.size(), 10u);
    RemoveAccounts(path);
}
